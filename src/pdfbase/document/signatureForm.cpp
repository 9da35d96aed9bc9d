// What a document needs for a signature: before saving a form in which viewers look for signatures and find
// the fonts of fields, and afterwards the signature in the saved bytes.

#include <fstream>
#include <sstream>

#include "pdfbase/document/documentState.h"
#include "pdfbase/io/copyStream.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/failure.h"
#include "pdfbase/signature/signatureContext.h"
#include "platform/fileReplacement.h"

namespace PDF_Base {

namespace {

constexpr std::string_view helvetica = "<</Subtype/Type1/Name/Helv/BaseFont/Helvetica/Type/Font>>";
constexpr std::string_view zapfDingbats = "<</Subtype/Type1/Name/ZaDb/BaseFont/ZapfDingbats/Type/Font>>";
constexpr std::string_view documentEncoding =
    "<</Differences[24/breve/caron/circumflex/dotaccent/hungarumlaut/ogonek/ring/tilde 39/quotesingle 96/"
    "grave 128/bullet/dagger/daggerdbl/ellipsis/emdash/endash/florin/fraction/guilsinglleft/guilsinglright/"
    "minus/perthousand/quotedblbase/quotedblleft/quotedblright/quoteleft/quoteright/quotesinglbase/trademark/"
    "fi/fl/Lslash/OE/Scaron/Ydieresis/Zcaron/dotlessi/lslash/oe/scaron/zcaron 160/Euro 164/currency 166/"
    "brokenbar 168/dieresis/copyright/ordfeminine 172/logicalnot/.notdef/registered/macron/degree/plusminus/"
    "twosuperior/threesuperior/acute/mu 183/periodcentered/cedilla/onesuperior/ordmasculine 188/onequarter/"
    "onehalf/threequarters 192/Agrave/Aacute/Acircumflex/Atilde/Adieresis/Aring/AE/Ccedilla/Egrave/Eacute/"
    "Ecircumflex/Edieresis/Igrave/Iacute/Icircumflex/Idieresis/Eth/Ntilde/Ograve/Oacute/Ocircumflex/Otilde/"
    "Odieresis/multiply/Oslash/Ugrave/Uacute/Ucircumflex/Udieresis/Yacute/Thorn/germandbls/agrave/aacute/"
    "acircumflex/atilde/adieresis/aring/ae/ccedilla/egrave/eacute/ecircumflex/edieresis/igrave/iacute/"
    "icircumflex/idieresis/eth/ntilde/ograve/oacute/ocircumflex/otilde/odieresis/divide/oslash/ugrave/uacute/"
    "ucircumflex/udieresis/yacute/thorn/ydieresis]/Type/Encoding>>";

PDFSmartPtr<PDFDictionary> dictionaryOf(std::string_view content) {
    auto dictionary = makeObject<PDFDictionary>();
    dictionary->setContent(content.data(), static_cast<long>(content.size()));
    return dictionary;
}

// The dictionary below this key; a new direct one when there is none.
PDFDictionary& neededDictionary(PDFDocument* document, PDFDictionary& parent, const char* key) {
    if (!entry<PDFDictionary>(&parent, key, document)) {
        parent.put(key, new PDFDictionary);
    }
    return *entry<PDFDictionary>(&parent, key, document);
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
    PDFDictionary& resources = neededDictionary(owner, *form, "/DR");
    PDFDictionary& fonts = neededDictionary(owner, resources, "/Font");
    if (!fonts.getValueOf("/Helv")) {
        const auto encoding = addObject(dictionaryOf(documentEncoding).get());
        const auto font = dictionaryOf(helvetica);
        font->put("/Encoding", encoding->clone(true));
        fonts.put("/Helv", addObject(font.get()).get());
        PDFDictionary& encodings = neededDictionary(owner, resources, "/Encoding");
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
