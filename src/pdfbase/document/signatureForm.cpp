// Two steps of signing. When the document is saved, the form first gets what viewers need to find signatures
// and to draw fields. After the save, the signature is put into the saved bytes.

#include <algorithm>
#include <fstream>
#include <sstream>

#include "pdfbase/document/documentState.h"
#include "pdfbase/fields/inheritedEntry.h"
#include "pdfbase/fields/signatureSearch.h"
#include "pdfbase/io/copyStream.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/failure.h"
#include "pdfbase/object/fontEncoding.h"
#include "pdfbase/object/unsharedEntries.h"
#include "pdfbase/signature/signatureContext.h"
#include "platform/fileReplacement.h"

namespace PDF_Base {

namespace {

constexpr std::string_view helvetica = "<</Subtype/Type1/Name/Helv/BaseFont/Helvetica/Type/Font>>";
constexpr std::string_view zapfDingbats = "<</Subtype/Type1/Name/ZaDb/BaseFont/ZapfDingbats/Type/Font>>";
PDFSmartPtr<PDFDictionary> dictionaryOf(std::string_view content) {
    auto dictionary = makeObject<PDFDictionary>();
    dictionary->setContent(content.data(), static_cast<long>(content.size()));
    return dictionary;
}

// Whether the texts of fields could look different if the form got a default style (/DA) and fonts. The
// signer has seen the texts as they look now, so they must not change. Annotations that are no fields need no
// check, because the fonts can only help them: when a comment has no appearance of its own, Chromium needs
// the form's fonts to show it.
bool wouldChangeTexts(PDFDocument& document, PDFDictionary& form, const PDFDictionary* fonts) {
    const auto* const common = entry<PDFString>(&form, "/DA", &document);
    const auto hasFont = [&](PDFDictionary* text) {
        const auto* const own = inheritedEntry<PDFString>(text, "/DA", &document);
        const std::string_view style = own ? own->bytes() : common ? common->bytes() : std::string_view();
        const std::size_t name = std::min(style.find('/'), style.size());
        const std::size_t end = std::min(style.find_first_of(" \t\r\n\f", name), style.size());
        return fonts && fonts->getValueOf(PDFName(std::string(style.substr(name, end - name))));
    };
    bool isChanged = false;
    visitAnnotations(document, [&](PDFPage&, PDFObject* element) {
        auto* const annotation = followed<PDFDictionary>(element, &document);
        const auto* const type = inheritedEntry<PDFName>(annotation, "/FT", &document);
        const bool isText =
            nameOf(annotation, "/Subtype", &document) == "/Widget" && !(type && *type == "/Sig");
        isChanged = isText && !hasFont(annotation);
        return !isChanged;
    });
    return isChanged;
}

}  // namespace

// Adds only what the form lacks, and replaces only wrong /SigFlags. So a second save doesn't count the form
// as changed.
void PDFDocImpl::prepareSignatureForm() {
    PDFDictionary* const catalog = output.hasSig ? getCatalog() : nullptr;
    auto* const form = entry<PDFDictionary>(catalog, "/AcroForm", owner);
    const auto* const fields = entry<PDFObjectArray>(form, "/Fields", owner);
    if (!fields || fields->elements.empty()) {
        return;
    }
    const PDFNumeric* const flags = numberIn(entry(form, "/SigFlags", owner));
    if (!flags || flags->getInt() != 3) {
        form->setValue("/SigFlags", 3);  // the flags SignaturesExist and AppendOnly
    }
    auto* const known = entry<PDFDictionary>(entry<PDFDictionary>(form, "/DR", owner), "/Font", owner);
    const bool hasStyle = form->getValueOf("/DA");
    const bool hasHelvetica = known && known->getValueOf("/Helv");
    const bool hasDingbats = known && known->getValueOf("/ZaDb");
    if ((hasStyle && hasHelvetica && hasDingbats) || wouldChangeTexts(*owner, *form, known)) {
        return;
    }
    if (!hasStyle) {
        form->put("/DA", new PDFString("/Helv 0 Tf 0 g "));
    }
    if (hasHelvetica && hasDingbats) {
        return;
    }
    PDFDictionary& resources = unsharedDictionary(*form, "/DR", owner);
    PDFDictionary& fonts = unsharedDictionary(resources, "/Font", owner);
    if (!hasHelvetica) {
        const auto encoding = addObject(dictionaryOf(encodingOfFonts).get());
        const auto font = dictionaryOf(helvetica);
        font->put("/Encoding", encoding->clone(true));
        fonts.put("/Helv", addObject(font.get()).get());
        PDFDictionary& encodings = unsharedDictionary(resources, "/Encoding", owner);
        if (!encodings.getValueOf("/PDFDocEncoding")) {
            encodings.put("/PDFDocEncoding", encoding.get());
        }
    }
    if (!hasDingbats) {
        fonts.put("/ZaDb", addObject(dictionaryOf(zapfDingbats).get()).get());
    }
}

void PDFDocument::signaturesave(std::iostream& file, std::int64_t offset, CryptoHandle key,
                                CryptoHandle certificate, const TimeStamp* timeStamp,
                                const CryptoHandle* certificates, unsigned certificateCount, int digestKind) {
    SignatureContext(timeStamp, certificates, certificateCount, digestKind)
        .signByteRange(file, offset, key, certificate);
}

void PDFDocument::signaturesave(const char* path, std::int64_t offset, CryptoHandle key,
                                CryptoHandle certificate, const TimeStamp* timeStamp,
                                const CryptoHandle* certificates, unsigned certificateCount, int digestKind) {
    const auto sign = [&](std::iostream& file) {
        signaturesave(file, offset, key, certificate, timeStamp, certificates, certificateCount, digestKind);
    };
    std::ifstream unsignedFile(path ? path : "", std::ios::binary);
    if (!unsignedFile || unsignedFile.peek() == std::ifstream::traits_type::eof()) {
        std::stringstream nothing;
        sign(nothing);
        return;
    }
    quillmark::FileReplacement replacement(path);
    if (!copyAll(unsignedFile, replacement.stream())) {
        throw Failure(Failure::WRITING, "The file can't be written", path);
    }
    sign(replacement.stream());
    if (!replacement.commit()) {
        throw Failure(Failure::WRITING, "The file can't be written", path);
    }
}

}  // namespace PDF_Base
