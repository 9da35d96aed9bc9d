#include "pdfbase/signature/documentSignature.h"

#include <algorithm>
#include <istream>
#include <utility>

#include "pdfbase/document/documentState.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/signature/signatureContext.h"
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

// Some programs encrypt the zeros of the hole and put the value over their beginning. The key alone decides
// what the others look like, so nobody can hide anything there.
bool isEncryptedPadding(PDFDocument& document, const IndirectObj& own, std::string_view contents,
                        std::size_t start) {
    const PDFEncrypt& security = document.getDocImpl()->security;
    if (security.sourceMethod(own) == ENCRYPT_AES) {  // the value also spoils what it cuts
        constexpr std::size_t block = 16;
        start = (start + block - 1) / block * block;
    }
    const auto plain = security.decrypt(own, contents);
    return plain && start < plain->size() && plain->find_first_not_of('\0', start) == std::string::npos;
}

}  // namespace

std::optional<DocumentSignature> DocumentSignature::read(PDFDocument& document, PDFDictionary& dictionary,
                                                         PDFObject* value) {
    auto contents = storedContents(document, dictionary);
    if (!contents) {
        return std::nullopt;
    }
    DocumentSignature signature;
    signature.contents = std::move(*contents);
    signature.kind = kindOf(document, dictionary);
    signature.data = SignedData::read(signature.contents, [&](std::size_t start) {
        const auto* const reference = objectAs<PDFIndirect>(value);
        return reference && document.isEncrypted() &&
               isEncryptedPadding(document, reference->getReference(), signature.contents, start);
    });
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

namespace {

// `judge(PDFDocument&, DocumentSignature&)` about the signature in the object that begins there.
template <typename Judge>
bool judgeAt(std::istream& file, std::int64_t position, Judge&& judge) {
    PDFDocument document;
    document.acceptLaterVersions();
    document.setLoadOption(0);
    try {
        file.clear();
        file.seekg(0);
        if (foundNoDocument(document.getDocImpl()->load(file))) {
            return false;
        }
        const auto found =
            std::ranges::find_if(document.getDocImpl()->source.xrefEntries, [position](const auto& entry) {
                return entry.second.kind == XRefEntry::AT_OFFSET && entry.second.location == position;
            });
        if (found == document.getDocImpl()->source.xrefEntries.end()) {
            return false;
        }
        PDFIndirect reference(found->first);
        const PDFSmartPtr<PDFDictionary> dictionary(document.parseIndirectObj(&reference, false));
        auto signature =
            dictionary ? DocumentSignature::read(document, *dictionary, &reference) : std::nullopt;
        return signature && signature->range && judge(document, *signature);
    } catch (const std::bad_alloc&) {  // says nothing about the signature
        throw;
    } catch (const std::exception&) {
    }
    return false;
}

}  // namespace

bool isValidSignatureAt(std::istream& file, std::int64_t position, const SignedRange* digested) {
    return judgeAt(file, position, [&](PDFDocument& document, DocumentSignature& signature) {
        const CheckedByteRange& range = *signature.range;
        if (signature.data && digested && digested->digest && range.length1 == digested->range.length1 &&
            range.offset2 == digested->range.offset2 && range.length2 == digested->range.length2) {
            signature.data->useDigest(*digested->digest);
            document.getDocImpl()->source.parts = digested->parts;
        }
        return signature.judge(document) == SignatureVerdict::VALID;
    });
}

bool canBeSignedAt(std::istream& file, std::int64_t position) {
    return judgeAt(file, position, [](PDFDocument& document, DocumentSignature& signature) {
        return !isReadAsContent(document, *signature.range);
    });
}

}  // namespace PDF_Base
