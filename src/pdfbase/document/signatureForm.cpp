// What a document needs for a signature: before saving a form in which viewers look for signatures and find
// the fonts of fields, and afterwards the signature in the saved bytes.

#include <fstream>
#include <sstream>

#include "pdfbase/document/documentState.h"
#include "pdfbase/io/copyStream.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/failure.h"
#include "pdfbase/object/fontEncoding.h"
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

}  // namespace

// Adds what is missing and replaces nothing, so that a second save doesn't count the form as changed.
void PDFDocImpl::prepareSignatureForm() {
    PDFDictionary* const catalog = output.hasSig ? getCatalog() : nullptr;
    auto* const form = entry<PDFDictionary>(catalog, "/AcroForm", owner);
    const auto* const fields = entry<PDFObjectArray>(form, "/Fields", owner);
    if (!fields || fields->elements.empty()) {
        return;
    }
    const PDFNumeric* const flags = numberIn(form->getParsedValueOf(owner, "/SigFlags"));
    if (!flags || flags->getInt() != 3) {
        form->setValue("/SigFlags", 3);  // signatures exist; append only
    }
    if (!form->getValueOf("/DA")) {
        form->put("/DA", new PDFString("/Helv 0 Tf 0 g "));
    }
    PDFDictionary& resources = neededEntry(*form, "/DR", owner);
    PDFDictionary& fonts = neededEntry(resources, "/Font", owner);
    if (!fonts.getValueOf("/Helv")) {
        const auto encoding = addObject(dictionaryOf(encodingOfFonts).get());
        const auto font = dictionaryOf(helvetica);
        font->put("/Encoding", encoding->clone(true));
        fonts.put("/Helv", addObject(font.get()).get());
        PDFDictionary& encodings = neededEntry(resources, "/Encoding", owner);
        if (!encodings.getValueOf("/PDFDocEncoding")) {
            encodings.put("/PDFDocEncoding", encoding.get());
        }
    }
    if (!fonts.getValueOf("/ZaDb")) {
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
