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

// Each signature covers most of the file, and a small one has room for thousands. Honest ones with some
// dozens of them stay below.
bool mayRead(PDFDocument& document, const CheckedByteRange& range) {
    constexpr std::int64_t always = std::int64_t{1} << 29, mostTimes = 64;
    std::int64_t& read = document.getDocImpl()->source.judgedBytes;
    read += range.length1 + range.length2;
    return read <= std::max(always, mostTimes * lengthOf(*document.getIstream()));
}

// Thousands of fields may name the same signature, and thousands of signatures the same text of megabytes.
// Those that people write never count, however often somebody reads them.
bool mayDescribe(PDFDocument& document, const PDFDictionary& dictionary) {
    constexpr std::int64_t always = std::int64_t{1} << 26, mostTimes = 4, element = 64, usual = 4096;
    std::int64_t size = 0;
    for (const auto& [key, value] : dictionary.entries()) {
        PDFObject* const object = key == "/Contents" ? nullptr : followed(value.get(), &document);
        const auto* const text = objectAs<PDFString>(object);
        const auto* const list = objectAs<PDFObjectArray>(object);
        size += text ? std::ssize(text->bytes()) : list ? element * std::ssize(list->elements) : 0;
    }
    std::int64_t& described = document.getDocImpl()->source.describedBytes;
    described += size > usual ? size : 0;
    return size <= usual || described <= std::max(always, mostTimes * lengthOf(*document.getIstream()));
}

}  // namespace

std::shared_ptr<const DocumentSignature> DocumentSignature::read(PDFDocument& document,
                                                                 PDFDictionary& dictionary,
                                                                 PDFObject* value) {
    if (!mayDescribe(document, dictionary)) {
        return nullptr;
    }
    auto& known = document.getDocImpl()->source.signatures;
    if (const auto found = known.find(&dictionary); found != known.end()) {
        return found->second;
    }
    auto contents = storedContents(document, dictionary);
    if (!contents) {
        return nullptr;
    }
    const auto read = std::make_shared<DocumentSignature>();
    DocumentSignature& signature = *read;
    signature.dictionary = &dictionary;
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
    if (signature.data) {
        const bool isToken = signature.kind == SignedContent::TIME_STAMP;
        const std::string token = isToken ? signature.data->encoding() : signature.data->timeStampToken();
        signature.timeStampToken.assign(token.begin(), token.end());
        signature.timeStamp = isToken ? nullptr : SignedData::read(token);
    }
    known.emplace(&dictionary, read);
    return read;
}

SignatureVerdict DocumentSignature::judge(PDFDocument& document) const {
    if (!kind) {
        return SignatureVerdict::NOT_JUDGED;
    }
    if (!range || !data || isReadAsContent(document, *range)) {
        return SignatureVerdict::INVALID;
    }
    if (!data->isJudged() && !mayRead(document, *range)) {
        return SignatureVerdict::NOT_JUDGED;
    }
    return data->judge(
        *kind, [&](const TakeBlock& take) { return readSignedBytes(*document.getIstream(), *range, take); });
}

namespace {

// `judge(PDFDocument&, const DocumentSignature&)` about the signature in the object that begins there.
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
        const auto signature =
            dictionary ? DocumentSignature::read(document, *dictionary, &reference) : nullptr;
        return signature && signature->range && judge(document, *signature);
    } catch (const std::bad_alloc&) {  // says nothing about the signature
        throw;
    } catch (const std::exception&) {
    }
    return false;
}

}  // namespace

bool isValidSignatureAt(std::istream& file, std::int64_t position, const SignedRange* digested) {
    return judgeAt(file, position, [&](PDFDocument& document, const DocumentSignature& signature) {
        const CheckedByteRange& range = *signature.range;
        if (signature.data && digested && digested->digest && range.length1 == digested->range.length1 &&
            range.offset2 == digested->range.offset2 && range.length2 == digested->range.length2) {
            signature.data->useDigest(*digested->digest);
            document.getDocImpl()->source.parts = digested->parts;
        }
        return signature.judge(document) == SignatureVerdict::VALID && !hasDoubtfulContents(document);
    });
}

bool canBeSignedAt(std::istream& file, std::int64_t position) {
    return judgeAt(file, position, [](PDFDocument& document, const DocumentSignature& signature) {
        return !isReadAsContent(document, *signature.range) && !hasDoubtfulContents(document);
    });
}

}  // namespace PDF_Base
