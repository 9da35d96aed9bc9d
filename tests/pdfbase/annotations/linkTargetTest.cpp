/*
 * Follows link actions from a dictionary into a record with readTarget() and back with
 * writeTarget(). The record holds text in the encoding that PLX_MBCS_ENCODING names, while the
 * dictionary holds escaped addresses and UTF-16 file names, so both directions convert. The tests
 * change one field at a time and check that the other entries keep their bytes.
 */
#include "pdfbase/annotations/linkTarget.h"

#include <gtest/gtest.h>

#include "pdfbase/document/document.h"
#include "support/environmentVariable.h"

using namespace PDF_Base;

namespace {

// The text needs its own << and >>, as the callers write them.
PDFSmartPtr<PDFDictionary> dictionaryOf(const std::string& text) {
    const auto dictionary = makeObject<PDFDictionary>();
    dictionary->setContent(text.c_str(), static_cast<long>(text.size()));
    return dictionary;
}

// The text at a path of keys: {"/A", "/URI"} is the entry /URI of the dictionary /A.
std::string bytesAt(PDFDictionary& dictionary, const std::vector<const char*>& path) {
    PDFObject* value = &dictionary;
    for (const char* key : path) {
        // A missing step gives a null pointer, which passes through the remaining keys and ends as
        // "none".
        value = objectAs<PDFDictionary>(value) ? objectAs<PDFDictionary>(value)->getValueOf(key) : nullptr;
    }
    const auto* const string = objectAs<PDFString>(value);
    return string ? std::string(string->bytes()) : "none";
}

}  // namespace

TEST(LinkTarget, AddressesSurviveTheWayThroughTheRecord) {
    const EnvironmentVariable encoding("PLX_MBCS_ENCODING", "UTF-8");
    PDFDocument document;
    // %E3%81%82 is one character in UTF-8 and becomes readable in the record. %20, %26 and %2F
    // stay escaped, because as plain characters they could change the meaning of the address. The
    // long tail shows that nothing is cut off.
    const std::string uri = "http://a/%E3%81%82%20b?c%26d%2F" + std::string(2000, 'x');
    const auto link = dictionaryOf("<</A<</S/URI/URI(" + uri + ")>>>>");
    LinkTarget target{readTarget(*link, document).action, {}};
    EXPECT_EQ(target.action.uri, "http://a/あ%20b?c%26d%2F" + std::string(2000, 'x'));
    EXPECT_EQ(bytesAt(*link, {"/A", "/URI"}), uri);

    // Only the flag changes, so the address has to come back byte for byte.
    target.action.isMap = true;
    writeTarget(*link, document, target, true);
    EXPECT_EQ(bytesAt(*link, {"/A", "/URI"}), uri);
    // The new character is escaped, but the %26 already there must not become %2526.
    target.action.uri = "http://b/い%26";
    writeTarget(*link, document, target, true);
    EXPECT_EQ(bytesAt(*link, {"/A", "/URI"}), "http://b/%E3%81%84%26");
}

TEST(LinkTarget, FileNamesBeyondAsciiAreUtf16) {
    const EnvironmentVariable encoding("PLX_MBCS_ENCODING", "WINDOWS31J");
    PDFDocument document;
    // FEFF3042 is UTF-16 with its byte order mark. The bytes \202\240 are the same character in
    // the encoding set above, so both names read alike.
    const auto link =
        dictionaryOf("<</A<</S/Launch/F<</F(a.pdf)/UF<FEFF3042>/Unix(\202\240)/Desc(kept)>>>>>>");
    LinkTarget target{readTarget(*link, document).action, {}};
    EXPECT_EQ(target.action.fileSpec.fileName, "\x82\xA0");  // the name in /UF, not the one in /F
    EXPECT_EQ(target.action.fileSpec.unixName, "\x82\xA0");  // the bytes of /Unix, which aren't UTF-16
    // The mark EFBBBF announces UTF-8, which is converted too.
    const auto inUtf8 = dictionaryOf("<</A<</S/Launch/F<</UF<EFBBBFE38182>>>>>>>");
    EXPECT_EQ(readTarget(*inUtf8, document).action.fileSpec.fileName, "\x82\xA0");

    target.action.fileSpec.fileName = "\x82\xA2.pdf";
    writeTarget(*link, document, target, true);
    // The name contains null bytes, so its length is given: two bytes for the mark and two for
    // each of the five characters, which makes 12.
    const std::string name("\xFE\xFF\x30\x44\0.\0p\0d\0f", 12);
    EXPECT_EQ(bytesAt(*link, {"/A", "/F", "/F"}), name);
    EXPECT_EQ(bytesAt(*link, {"/A", "/F", "/UF"}), name);
    EXPECT_EQ(bytesAt(*link, {"/A", "/F", "/Unix"}), "\x82\xA0");
    EXPECT_EQ(bytesAt(*link, {"/A", "/F", "/Desc"}), "kept");

    // With this mask only the file name counts, and the entry /Unix is dropped. A plain ASCII name
    // is written without UTF-16.
    target.action.fileSpec.mask = OLFileSpecTD::FILE_NAME;
    target.action.fileSpec.fileName = "b.pdf";
    writeTarget(*link, document, target, true);
    EXPECT_EQ(bytesAt(*link, {"/A", "/F", "/UF"}), "b.pdf");
    EXPECT_EQ(bytesAt(*link, {"/A", "/F", "/Unix"}), "none");
}
