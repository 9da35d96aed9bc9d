/*
 * Rewrites small PDFs through changeInformation and checks what the new file contains and which
 * error codes come back. Most tests build a source with PdfBuilder, pass it through the toolkit in
 * memory, then read the result back with infoOf and protectionOf or with qpdf as a second opinion.
 * Sources are protected by protectPdf where an existing protection matters. Two tests work with
 * paths on disk, to cover the path overloads and to see that a refused call leaves the old output
 * file alone.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <fstream>
#include <functional>
#include <set>
#include <sstream>
#include <stdexcept>

#include "operations/settings/fileInfo.h"
#include "operations/signing/signedFile.h"
#include "operations/values/dateInfo.h"
#include "support/environmentVariable.h"
#include "support/pdfBuilder.h"
#include "support/protectedPdf.h"
#include "support/qpdfCheck.h"
#include "support/runTool.h"
#include "support/temporaryFolder.h"

using namespace QMPlexaCP;
using testing::HasSubstr;

namespace {

// Three pages with a bookmark, a creation date and a title to look for afterwards. Object 5 is the
// second page, so the bookmark has to lead to page 2 in the output as well.
std::string sourcePdf() {
    PdfBuilder builder = PdfBuilder::withPages(3);
    builder.objects[1] = "<</Type/Catalog/Pages 2 0 R/Outlines 20 0 R>>";
    builder.objects[20] = "<</Type/Outlines/First 21 0 R/Last 21 0 R/Count 1>>";
    builder.objects[21] = "<</Title(A bookmark)/Parent 20 0 R/Dest[5 0 R/Fit]>>";
    builder.objects[22] = "<</Title(Old)/CreationDate(D:20010203040506+09'00')/Trapped/True>>";
    builder.trailer = "/Root 1 0 R/Info 22 0 R";
    return builder.build();
}

// Works in memory with a new toolkit for each call, so no state passes from one call to the next.
// A QmToolException goes through to the caller.
std::string change(const std::string& file, const char* password, const QmFileInfo& settings) {
    std::istringstream in(file);
    std::ostringstream out;
    QmToolkit().changeInformation(in, password, out, settings);
    return out.str();
}

// Gives the date as PDF text without the "D:" in front, for example 20010203040506+09'00'.
std::string dateOf(const QmFileInfo& info, DATE_TYPE type) {
    QmDateInfo date;
    info.getDateData(type, date);
    return date.getDateString();
}

}  // namespace

// The parameter says whether the output is arranged for the web. Each TEST_P of this suite runs
// once with false and once with true.
class EachKindOfFile : public testing::TestWithParam<bool> {};
INSTANTIATE_TEST_SUITE_P(ChangeSettings, EachKindOfFile, testing::Bool(),
                         [](const auto& test) { return test.param ? "Optimised" : "Plain"; });

TEST_P(EachKindOfFile, HasAllThatCanBeSet) {
    // The narrow strings below are UTF-8, so the owner's password "ßö" reaches the toolkit as four
    // bytes. The encoding has to be set before the settings take it.
    const EnvironmentVariable encoding("PLX_MBCS_ENCODING", "UTF-8");
    QmFileInfo settings;
    // 4000 characters are 8000 bytes in UTF-16. The title must come back whole, which shows that
    // the limit met by the producer below counts characters and not bytes.
    const std::u16string title(4000, u'題');
    settings.setStringDataW(STRING_TITLE, title);
    settings.setStringDataW(STRING_PRODUCER, std::u16string(5000, u'p'));
    settings.setStringData(STRING_AUTHOR, "Author");
    // The page layout set below came with PDF 1.5, so the file is expected to say 1.5 although 1.4
    // is asked for here.
    settings.setPdfVersion(VERSION_1_4);
    settings.setViewPreference(0x21);
    settings.setNonFullScreen(NON_FULLSCREEN_THUMBS);
    settings.setPageLayout(PAGE_LAYOUT_TWO_PAGE_RIGHT);
    settings.setPageMode(PAGE_MODE_OUTLINES);
    // An optimised file begins with the page that is shown first. When that isn't page 1, qpdf complains.
    const int openingPage = GetParam() ? 1 : 2;
    settings.setOpenFirstPage(openingPage);
    settings.setOpenActionFirstPage(OPEN_ACTION_FIT_WIDTH);
    settings.setURIActionsURI("http://example.com/base/");
    settings.setPDFHeaderString("%user\n");
    settings.setHaveUserPassword(true);
    settings.setUserPassword("u");
    settings.setHaveOwnerPassword(true);
    settings.setOwnerPassword("ßö");
    settings.setDocPrint(PRINT_LOW_RESOLUTION);
    settings.setDocEdit(EDIT_ALL_BUT_ASSEMBLE);
    settings.setAccessPermission(false);

    settings.setWebOptimize(GetParam());

    const std::string file = change(sourcePdf(), "", settings);
    expectClean(file, "u");
    // The user's header text stands before the PDF header, so the document doesn't begin at byte 0
    // and offsets have to allow for that.
    EXPECT_TRUE(file.starts_with("%user\n%PDF-1.5"));
    // -4 would allow everything. Printing in high resolution (2048), assembling (1024) and access
    // (512) are taken away: -4 - 2048 - 1024 - 512 = -3588.
    EXPECT_EQ(protectionOf(file, "u"), "R3 P-3588 user");
    // These are the Latin-1 codes of "ßö", two bytes in place of the four that were set. They must
    // open the document as its owner.
    const QmFileInfo info = infoOf(file, "\xDF\xF6");
    EXPECT_EQ(info.getStringDataW(STRING_TITLE), title);
    // 5000 characters were set and 4095 come back: longer texts are cut off without an error.
    EXPECT_EQ(info.getStringDataW(STRING_PRODUCER), std::u16string(4095, u'p'));
    EXPECT_EQ(info.getStringData(STRING_AUTHOR), "Author");
    EXPECT_EQ(info.getPdfVersion(), VERSION_1_5);
    EXPECT_EQ(info.getWebOptimize(), GetParam());
    EXPECT_EQ(info.getViewPreference(), 0x21);
    EXPECT_EQ(info.getNonFullScreen(), NON_FULLSCREEN_THUMBS);
    EXPECT_EQ(info.getPageLayout(), PAGE_LAYOUT_TWO_PAGE_RIGHT);
    EXPECT_EQ(info.getPageMode(), PAGE_MODE_OUTLINES);
    EXPECT_EQ(info.getOpenFirstPage(), openingPage);
    EXPECT_EQ(info.getOpenActionFirstPage(), OPEN_ACTION_FIT_WIDTH);
    EXPECT_EQ(info.getURIActionsURI(), "http://example.com/base/");
    EXPECT_EQ(info.getDocPrint(), PRINT_LOW_RESOLUTION);
    EXPECT_EQ(info.getDocEdit(), EDIT_ALL_BUT_ASSEMBLE);
    EXPECT_FALSE(info.getAccessPermission());

    // What was read can be written again, passwords included.
    const std::string again = change(file, "ßö", info);
    // The settings came from reading the first output, so this shows that both passwords survive a
    // round of reading and writing.
    EXPECT_EQ(protectionOf(again, "ßö"), "R3 P-3588 owner");
    EXPECT_EQ(protectionOf(again, "u"), "R3 P-3588 user");
    EXPECT_EQ(infoOf(again, "ßö").getStringDataW(STRING_TITLE), title);
}

// The type is set before the address here, while everyOperationTest.cpp sets it after. Both orders
// must work.
TEST_P(EachKindOfFile, HasABaseGivenInDigits) {
    QmFileInfo settings;
    settings.setWebOptimize(GetParam());
    settings.setURIActionsType(URI_HEX_DIGITS);
    settings.setURIActionsURI("687474703A2F2F612F");
    const std::string file = change(sourcePdf(), "", settings);
    expectClean(file, "");
    const TemporaryFolder folder;
    writeFile(folder.file("file.pdf"), file);
    EXPECT_THAT(runTool({"qpdf", "--json", folder.file("file.pdf")}).output, HasSubstr("http://a/"));
}

// One settings object serves both sources. It gives a title only, so the creation date, the
// bookmark and the protection have to come from the source.
TEST(ChangeSettings, LeavesWhatIsNotGiven) {
    QmFileInfo settings;
    settings.setStringData(STRING_TITLE, "New");
    for (const bool isProtected : {false, true}) {
        const std::string source = isProtected ? protectPdf(sourcePdf(), "u", "o") : sourcePdf();
        // False means that the protection of the source stays as it is, not that the output is
        // open.
        settings.setEncryption(false);
        // The plain source gets the password "o" too. A password that isn't needed must not be
        // refused.
        const std::string file = change(source, "o", settings);
        const std::string password = isProtected ? "u" : "";
        expectClean(file, password);
        // With an empty password the protected file must stay closed, since its user password "u"
        // was kept.
        EXPECT_EQ(protectionOf(file, ""), isProtected ? "closed" : "plain");
        const QmFileInfo info = infoOf(file, password.c_str());
        EXPECT_EQ(info.getStringData(STRING_TITLE), "New");
        EXPECT_EQ(dateOf(info, DATE_CREATION), "20010203040506+09'00'");
        EXPECT_NE(dateOf(info, DATE_MODIFICATION), "");

        const TemporaryFolder folder;
        writeFile(folder.file("file.pdf"), file);
        const ToolResult seen = runTool(
            {"qpdf", "--password=" + password, "--json", "--json-key=outlines", folder.file("file.pdf")});
        EXPECT_THAT(seen.output, HasSubstr("A bookmark"));
        EXPECT_THAT(seen.output, HasSubstr("\"destpageposfrom1\": 2"));
    }

    QmDateInfo date;
    date.setYear(1999);
    date.setMonth(12);
    date.setDay(31);
    // The offset is in minutes: -330 is 5 hours and 30 minutes behind, written as -05'30'. The
    // time of day isn't set and becomes 000000.
    date.setOffset(-330);
    settings.setDateData(DATE_CREATION, date);
    EXPECT_EQ(dateOf(infoOf(change(sourcePdf(), "", settings)), DATE_CREATION), "19991231000000-05'30'");
    // The settings still hold the title "New". With this switch off it must be ignored, and the
    // source's title stays.
    settings.setDocInfo(false);
    EXPECT_EQ(infoOf(change(sourcePdf(), "", settings)).getStringData(STRING_TITLE), "Old");
}

// Many viewers show what the XMP metadata say, in place of /Info.
TEST(ChangeSettings, ReachesTheMetadataToo) {
    // The prefixes r and p stand where rdf and pdf are customary. Metadata are only understood
    // here by going after the namespaces, not the prefixes.
    const std::string
        start =
            "<?xpacket begin='' id='W5M0MpCehiHzreSzNTczkc9d'?><x:xmpmeta xmlns:x='adobe:ns:meta/'>"
            "<r:RDF xmlns:r='http://www.w3.org/1999/02/22-rdf-syntax-ns#'>",
        end = "</r:RDF></x:xmpmeta><?xpacket end='w'?>",
        schemas =
            "<r:Description r:about='' xmlns:dc='http://purl.org/dc/elements/1.1/' "
            "xmlns:p='http://ns.adobe.com/pdf/1.3/' xmlns:xap='http://ns.adobe.com/xap/1.0/' ";
    // Whatever must vanish says "Gone", so one search over the output covers old titles, keywords,
    // producers and tools, whether they are elements or attributes.
    const struct {
        const char* name;
        std::string metadata;
        // Texts that the output contains beside the new title. The list is empty for damaged metadata, which
        // the output leaves out.
        std::vector<const char*> kept;
    } cases[] = {
        {"elements",
         start + schemas +
             "><dc:title><r:Alt><r:li xml:lang='x-default'>Gone</r:li><r:li xml:lang='de'>Gone, "
             "too</r:li></r:Alt>"
             "</dc:title><dc:creator><r:Seq><r:li>Ann</r:li><r:li>Bob</r:li></r:Seq></"
             "dc:creator><dc:subject><r:Bag>"
             "<r:li>Gone</r:li></r:Bag></dc:subject><dc:rights>Kept</dc:rights><xap:Title>Gone</xap:Title>"
             "</r:Description>" +
             end,
         {"<r:li>Ann</r:li><r:li>Bob</r:li>", "Kept", "<dc:title"}},
        {"attributes",
         start + schemas + "p:Keywords='Gone' p:Producer='Gone' xap:CreatorTool='Gone' dc:rights='Kept'/>" +
             end,
         {"Ann; Bob", "Kept", "<dc:title"}},
        {"nothing", start + end, {"Ann; Bob", "<dc:title"}},
        {"damaged", start + "Gone", {}},
    };
    QmFileInfo settings;
    settings.setStringData(STRING_TITLE, "New & <better>");
    // The same authors as in the source. Where the metadata list them as two entries, the list
    // must stay as it is and not become one entry "Ann; Bob".
    settings.setStringData(STRING_AUTHOR, "Ann; Bob");
    for (const auto& c : cases) {
        PdfBuilder pdf = PdfBuilder::withPages(1);
        pdf.objects[1] = "<</Type/Catalog/Pages 2 0 R/Metadata 5 0 R>>";
        pdf.objects[5] = streamObject("/Type/Metadata/Subtype/XML", c.metadata);
        // The settings give no keywords, and still the old ones must go, unlike the creation date
        // in the test above.
        pdf.objects[6] = "<</Title(Gone)/Keywords(Gone)/Author(Ann; Bob)>>";
        // Nothing refers to this object, so a writer that copies all objects would carry the old
        // title along.
        pdf.objects[7] = "<</Title(Gone)>>";  // the /Info of an earlier revision
        pdf.trailer += "/Info 6 0 R";
        for (const bool isProtected : {false, true}) {
            SCOPED_TRACE(std::string(c.name) + (isProtected ? ", protected" : ""));
            settings.setEncryption(false);
            const std::string file =
                change(isProtected ? protectPdf(pdf.build(), "u", "o") : pdf.build(), "o", settings);
            expectClean(file, "o");
            const TemporaryFolder folder;
            writeFile(folder.file("in.pdf"), file);
            // The streams are unpacked and decrypted so that their text can be searched. Without
            // --preserve-unreferenced qpdf would drop leftover objects, and the search for "Gone"
            // would miss them.
            const std::string found =
                runTool({"qpdf", "--password=o", "--decrypt", "--stream-data=uncompress",
                         "--preserve-unreferenced", folder.file("in.pdf"), "-"})
                    .output;
            EXPECT_THAT(found, testing::Not(HasSubstr("Gone")));
            // The title has this escaped form only in XML, so finding it proves that metadata were
            // written, not just /Info. With damaged metadata it must be absent.
            EXPECT_EQ(found.find("New &amp; &lt;better&gt;") != std::string::npos, !c.kept.empty());
            for (const char* const text : c.kept) {
                EXPECT_THAT(found, HasSubstr(text));
            }
        }
    }
}

TEST(ChangeSettings, RefusesWithTheRightCode) {
    // An empty text means that the password isn't set at all, so its flag stays off.
    const auto withPasswords = [](const std::string& user, const std::string& owner) {
        QmFileInfo settings;
        settings.setHaveUserPassword(!user.empty());
        settings.setUserPassword(user);
        settings.setHaveOwnerPassword(!owner.empty());
        settings.setOwnerPassword(owner);
        return settings;
    };
    // The call turns both flags on, then the two setters below replace the equal passwords. A
    // comparison that stops at the zero byte would see "a" twice and refuse with 5002.
    QmFileInfo bytes = withPasswords("x", "x");
    bytes.setBinaryUserPassword(reinterpret_cast<const unsigned char*>("a\0b"), 3);
    bytes.setBinaryOwnerPassword(reinterpret_cast<const unsigned char*>("a\0c"), 3);
    QmFileInfo optimized;
    optimized.setWebOptimize(true);
    const std::string plain = sourcePdf();
    const std::string locked = protectPdf(plain, "u", "o");
    const std::string unlocked = protectPdf(plain, "", "o");
    const struct {
        const char* what;
        // The error code that the call must throw, or 0 when it must succeed.
        int code;
        std::string file;
        const char* password;
        QmFileInfo settings;
    } cases[] = {
        {"longest password", 0, plain, "", withPasswords(std::string(32, 'x'), "")},
        {"user's password too long", 3001, plain, "", withPasswords(std::string(33, 'x'), "")},
        {"user's password in Japanese", 3001, plain, "", withPasswords("\x82\xa0", "")},
        {"owner's password too long", 3002, plain, "", withPasswords("", std::string(33, 'x'))},
        {"same passwords", 5002, plain, "", withPasswords("x", "x")},
        {"passwords that differ only behind a zero byte", 0, plain, "", bytes},
        {"wrong password", 5002, locked, "x", QmFileInfo()},
        {"opened with the user's password", 3002, locked, "u", QmFileInfo()},
        {"no password needed to open", 3002, unlocked, "", QmFileInfo()},
        {"opened with the user's password, optimised", 3002, locked, "u", optimized},
        {"optimised", 0, plain, "", optimized},
        {"wrong password, optimised", 5002, locked, "x", optimized},
        {"no PDF, optimised", 1000, "text", "", optimized},
        {"no PDF", 1000, "text", "", QmFileInfo()},
    };
    const TemporaryFolder folder;
    const std::string in = folder.file("in.pdf");
    const std::string out = folder.file("out.pdf");
    // Turns the outcome into a number for the table. Only QmToolException is caught, so another
    // exception fails the test.
    const auto run = [&](const std::string& from, const char* password, const std::string& to,
                         const QmFileInfo& settings) {
        try {
            QmToolkit().changeInformation(from.c_str(), password, to.c_str(), settings);
            return 0;
        } catch (const QmToolException& error) {
            return static_cast<int>(error.getErrorCode());
        }
    };
    for (const auto& expected : cases) {
        SCOPED_TRACE(expected.what);
        writeFile(in, expected.file);
        // The mark "old" has to survive a refused call and to disappear after a successful one.
        // The output may therefore not be emptied before the input has been accepted.
        writeFile(out, "old");
        EXPECT_EQ(run(in, expected.password, out, expected.settings), expected.code);
        EXPECT_EQ(readFile(out) == "old", expected.code != 0);
    }
    writeFile(in, plain);
    EXPECT_EQ(run(folder.file("missing.pdf"), "", out, QmFileInfo()), 1005);
    EXPECT_EQ(run(in, "", folder.file("missing/out.pdf"), QmFileInfo()), 1003);
    // On Linux this device can be opened, but writing to it fails for want of space. The error
    // shows up only when data are really written out.
    EXPECT_EQ(run(in, "", "/dev/full", QmFileInfo()), 1003);
    std::istringstream source(plain);
    // The stream keeps data in its own buffer first, so the failure may not show before that
    // buffer is flushed. The call must still report it.
    std::ofstream full("/dev/full");
    try {
        QmToolkit().changeInformation(source, "", full, QmFileInfo());
        ADD_FAILURE();
    } catch (const QmToolException& error) {
        EXPECT_EQ(error.getErrorCode(), 1003);
    }
}

// The narrow encoding has no "ä" and "ö", and puts "?" in their place. A document may be protected with the
// letters or with the question marks. The password with the letters must open both.
TEST(ChangeSettings, TakesLettersThatTheEncodingLacks) {
    const EnvironmentVariable encoding("PLX_MBCS_ENCODING", "WINDOWS31J");
    const std::u16string password = u"pässwörd";
    QmFileInfo settings;
    settings.setHaveOwnerPassword(true);
    settings.setOwnerPasswordW(password);
    // "p?ssw?rd" is what the narrow encoding makes of the password. The first call must find that
    // form by itself.
    std::istringstream source(protectPdf(sourcePdf(), "u", "p?ssw?rd"));
    std::stringstream once, twice;
    QmToolkit().changeInformation(source, password, once, settings);
    // E4 and F6 are the Latin-1 codes of "ä" and "ö". The output is protected with the real
    // letters, although the source had question marks.
    EXPECT_EQ(protectionOf(once.str(), "p\xE4ssw\xF6rd"), "R3 P-4 owner");
    // Now the source is protected with the letters, so this call covers the other of the two
    // forms.
    QmToolkit().changeInformation(once, password, twice, settings);
    EXPECT_EQ(protectionOf(twice.str(), "p\xE4ssw\xF6rd"), "R3 P-4 owner");
}

// A source whose disk fails after the given number of reads.
class FailingSource : public std::stringbuf {
public:
    FailingSource(const std::string& content, int reads)
        : std::stringbuf(content, std::ios::in), left_(reads) {}

protected:
    // Block reads arrive here. Single characters come straight from the string buffer and aren't
    // counted.
    std::streamsize xsgetn(char* buffer, std::streamsize count) override {
        // With left_ at 2 the first two reads succeed and the third throws. The counter goes on
        // falling, so later reads fail as well.
        if (left_-- <= 0) {
            throw std::runtime_error("disk error");  // the stream turns this into badbit
        }
        return std::stringbuf::xsgetn(buffer, count);
    }

private:
    int left_;
};

TEST(ChangeSettings, NeverTakesAFailingSourceForAWholeOne) {
    PdfBuilder builder = PdfBuilder::withPages(8);
    for (int page = 0; page < 8; ++page) {
        builder.objects[4 + 2 * page] = streamObject("", std::string(20000, ' '));
    }
    const std::string file = builder.build();
    std::set<int> codes;
    std::string whole;
    // Each round lets one more read succeed, so the failure wanders through the whole process
    // until a call gets by without one. The limit of 1000 ends the loop if that never happens.
    for (int reads = 0; whole.empty() && reads < 1000; ++reads) {
        FailingSource buffer(file, reads);
        std::istream in(&buffer);
        std::ostringstream out;
        try {
            QmToolkit().changeInformationSub(in, "", 0, out, QmFileInfo());
            whole = out.str();
        } catch (const QmToolException& error) {
            codes.insert(error.getErrorCode());
        }
    }
    expectClean(whole);
    // Each page has 20000 bytes of contents. Losing those of a single page would go far beyond the
    // margin of 2000.
    EXPECT_GT(whole.size(), file.size() - 2000);
    // The set is sorted and has no duplicates. Both codes must have occurred, and no other.
    EXPECT_THAT(codes, testing::ElementsAre(170, 1000));
}

TEST(ChangeSettings, TakesInputAndOutputInEveryForm) {
    const TemporaryFolder folder;
    const std::string in = folder.file("入力.pdf");
    const std::string out = folder.file("out.pdf");
    // The folder's path is widened byte by byte, which is right for ASCII only. That's why the
    // Japanese name is added as a literal and not taken from the narrow path.
    const std::u16string in16 =
        u"" + std::u16string(folder.path().begin(), folder.path().end()) + u"/入力.pdf";
    const std::u16string out16(out.begin(), out.end());
    // No zero byte is counted on: the calls below pass the length 1.
    const auto* const bytes = reinterpret_cast<const unsigned char*>("o");
    writeFile(in, protectPdf(sourcePdf(), "u", "o"));
    const QmFileInfo settings;
    QmToolkit toolkit;
    const std::function<void()> forms[] = {
        [&] { toolkit.changeInformation(in.c_str(), "o", out.c_str(), settings); },
        [&] { toolkit.changeInformation(in, std::string("o"), out, settings); },
        [&] { toolkit.changeInformation(in16.c_str(), u"o", out16.c_str(), settings); },
        [&] { toolkit.changeInformation(in16, std::u16string(u"o"), out16, settings); },
        [&] { toolkit.changeInformation(in.c_str(), bytes, 1, out.c_str(), settings); },
        [&] { toolkit.changeInformation(in16.c_str(), bytes, 1, out16.c_str(), settings); },
    };
    for (const auto& form : forms) {
        // Empties the output, so that the result of one form can't pass for that of the next.
        writeFile(out, "");
        form();
        // The source is protected, but settings without passwords are expected to give an open
        // document.
        EXPECT_EQ(protectionOf(readFile(out), ""), "plain");
    }
}
