#include "pdfbase/signature/documentSignature.h"

#include <algorithm>
#include <utility>

#include "pdfbase/document/document.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/signature/signatureHole.h"

namespace PDF_Base {

namespace {

std::optional<SignedContent> kindOf(PDFDocument& document, PDFDictionary& dictionary) {
    constexpr std::pair<std::string_view, SignedContent> kinds[] = {
        {"/adbe.pkcs7.detached", SignedContent::DETACHED},
        {"/ETSI.CAdES.detached", SignedContent::DETACHED},
        {"/adbe.pkcs7.sha1", SignedContent::DIGEST},
        {"/ETSI.RFC3161", SignedContent::TIME_STAMP},
    };
    if (!dictionary.getValueOf("/SubFilter")) {
        return SignedContent::DETACHED;
    }
    const std::string name = nameOf(&dictionary, "/SubFilter", &document).value_or("");
    const auto* const found =
        std::ranges::find(kinds, name, &std::pair<std::string_view, SignedContent>::first);
    return found == std::end(kinds) ? std::nullopt : std::optional(found->second);
}

// The contents belong to the signature alone. An annotation would show them as its text, and so would
// whatever else refers to an object that holds them.
bool keepsContents(PDFDictionary& dictionary) {
    return std::ranges::none_of(dictionary.entries(),
                                [](const auto& entry) { return isReadAs(entry.first, "/Subtype"); }) &&
           !objectAs<PDFIndirect>(dictionary.getValueOf("/Contents"));
}

}  // namespace

std::optional<DocumentSignature> DocumentSignature::read(PDFDocument& document, PDFDictionary& dictionary) {
    auto contents = storedContents(document, dictionary);
    if (!contents) {
        return std::nullopt;
    }
    DocumentSignature signature;
    signature.contents = std::move(*contents);
    signature.kind = kindOf(document, dictionary);
    signature.data = SignedData::read(signature.contents);
    if (keepsContents(dictionary)) {
        signature.range = checkedByteRange(document, dictionary, signature.contents);
    }
    return signature;
}

SignatureVerdict DocumentSignature::judge(PDFDocument& document) const {
    if (!kind) {
        return SignatureVerdict::NOT_JUDGED;
    }
    if (!range || !data || isReadAsContent(document, *range)) {
        return SignatureVerdict::INVALID;
    }
    return data->judge(
        *kind, [&](const TakeBlock& take) { return readSignedBytes(*document.getIstream(), *range, take); });
}

}  // namespace PDF_Base
