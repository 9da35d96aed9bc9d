#include "pdfbase/signature/documentSignature.h"

#include <algorithm>
#include <istream>
#include <iterator>
#include <utility>

#include "pdfbase/document/documentState.h"
#include "pdfbase/fields/acroform.h"
#include "pdfbase/fields/signatureSearch.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/signature/judgingState.h"
#include "pdfbase/signature/signatureContext.h"
#include "pdfbase/signature/signaturePlace.h"
#include "platform/decodingCost.h"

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

// Whether the bytes of `contents` from `start` on are encrypted zeros. Some programs fill the room for the
// signature with zeros, encrypt these, and then write the signature over the first of them. Nobody can hide
// data in bytes that decrypt to zeros.
bool isEncryptedPadding(PDFDocument& document, const IndirectObj& own, std::string_view contents,
                        std::size_t start) {
    const PDFEncrypt& security = document.getDocImpl()->security;
    // AES can't decrypt the block where the signature ends, nor the block behind it. Neither is looked at.
    if (security.sourceMethod(own) == ENCRYPT_AES) {
        constexpr std::size_t block = 16;
        start = (start + block - 1) / block * block;
    }
    const auto plain = security.decrypt(own, contents);
    return plain && start < plain->size() && plain->find_first_not_of('\0', start) == std::string::npos;
}

// Whether the signature may be decoded. If so, the memory for it is taken from the document's budget: decoded
// signatures stay in memory, and a few kilobytes of compressed objects can hold thousands of signatures.
bool mayDecode(PDFDocument& document, std::string_view contents) {
    constexpr std::size_t elementSize = 100;
    UnpackingBudget& memory = document.getDocImpl()->source.unpacking;
    const std::size_t size = elementSize * static_cast<std::size_t>(quillmark::decodingCost(contents));
    const bool isAllowed = quillmark::mayDecode(contents) && size <= memory.left();
    memory.take(isAllowed ? size : 0);
    return isAllowed;
}

// Each SignatureTime begins to count only after this much time, so that many small signatures don't use up
// the time for a document's signatures.
constexpr std::chrono::microseconds freeTime(100);

}  // namespace

SignatureTime::SignatureTime(PDFDocument& document)
    : isOver_(judgingState(document).time->isOver()), use_(*judgingState(document).time, freeTime) {}

std::shared_ptr<const DocumentSignature> DocumentSignature::read(PDFDocument& document,
                                                                 PDFDictionary& dictionary,
                                                                 PDFObject* value) {
    const SignatureTime time(document);
    if (time.isOver()) {
        return nullptr;
    }
    auto& known = judgingState(document).signatures;
    if (const auto found = known.find(&dictionary); found != known.end()) {
        return found->second;
    }
    auto contents = storedContents(document, dictionary);
    if (!contents) {
        return nullptr;
    }
    const auto read = std::make_shared<DocumentSignature>();
    DocumentSignature& signature = *read;
    signature.state_ = document.getDocImpl()->source.judging;
    signature.dictionary = &dictionary;
    if (const auto* const reference = objectAs<PDFIndirect>(value)) {
        signature.reference = lastReference(document, reference->getReference());
    }
    signature.contents = std::move(*contents);
    signature.kind = kindOf(document, dictionary);
    signature.range = checkedByteRange(document, dictionary, signature.contents);
    if (mayDecode(document, signature.contents)) {
        signature.data = SignedData::read(signature.contents, [&](std::size_t start) {
            return signature.reference && document.isEncrypted() &&
                   isEncryptedPadding(document, *signature.reference, signature.contents, start);
        });
    } else if (signature.range) {
        signature.kind.reset();
    }
    if (signature.data) {
        const bool isToken = signature.kind == SignedContent::TIME_STAMP;
        const std::string token = isToken ? signature.data->encoding() : signature.data->timeStampToken();
        signature.timeStampToken.assign(token.begin(), token.end());
        signature.timeStamp = isToken ? nullptr : SignedData::read(token);
    }
    for (SignedData* const data : {signature.data.get(), signature.timeStamp.get()}) {
        if (data) {
            data->countTimeOn(judgingState(document).time);
        }
    }
    known.emplace(&dictionary, read);
    return read;
}

std::shared_ptr<const DocumentSignature> DocumentSignature::read(const PDFAcroform& field,
                                                                 PDFDictionary& dictionary) {
    PDFObject* const above = field.above_.value.get();
    return read(*field.document_, dictionary, above ? above : field.dictionary_->getValueOf("/V"));
}

bool DocumentSignature::isInPlace(PDFDocument& document) const {
    return range && PDF_Base::isInPlace(document, *this);
}

bool DocumentSignature::isLast(PDFDocument& document) const {
    return range && isOpen() && coversWholeInput(*document.getIstream(), *range);
}

SignatureVerdict DocumentSignature::judge(PDFDocument& document) const {
    if (!verdict_) {
        if (!isOpen()) {
            return SignatureVerdict::NOT_JUDGED;
        }
        const SignatureVerdict found = findVerdict(document);
        // When the file can't be read any more, the signature may be valid: only the disk has failed.
        if (found == SignatureVerdict::INVALID && !textAt(*document.getIstream(), 0, 1)) {
            throw Failure(Failure::READING, "The document can't be read any more");
        }
        verdict_ = found;
    }
    return *verdict_;
}

SignatureVerdict DocumentSignature::findVerdict(PDFDocument& document) const {
    if (!kind) {
        return SignatureVerdict::NOT_JUDGED;
    }
    if (!range || !data) {
        return SignatureVerdict::INVALID;
    }
    const SignatureTime time(document);
    if (time.isOver()) {
        return SignatureVerdict::NOT_JUDGED;
    }
    if (!isInPlace(document)) {
        return judgingState(document).time->isOver() ? SignatureVerdict::NOT_JUDGED
                                                     : SignatureVerdict::INVALID;
    }
    std::istream& file = *document.getIstream();
    const EVP_MD* const algorithm = *kind == SignedContent::DETACHED ? data->wantedDigest() : nullptr;
    const auto digest =
        algorithm ? judgingState(document).digestedStarts.digest(file, *range, *algorithm) : nullptr;
    if (digest) {
        data->useDigest(*digest);
    }
    return data->judge(*kind, [&](const TakeBlock& take) { return readSignedBytes(file, *range, take); });
}

namespace {

// Calls `judge(PDFDocument&, const DocumentSignature&)` for the signature in the object that begins at
// `position`.
template <typename Judge>
bool judgeAt(std::istream& file, std::int64_t position, bool isNew, Judge&& judge) {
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
        if (isNew) {  // no annotation refers to a new signature, so the pages needn't be searched
            judgingState(document).shownObjects.emplace();
        }
        PDFIndirect reference(found->first);
        const PDFSmartPtr<PDFDictionary> dictionary(document.parseIndirectObj(&reference, false));
        const auto signature =
            dictionary ? DocumentSignature::read(document, *dictionary, &reference) : nullptr;
        return signature && signature->range && judge(document, *signature);
    } catch (const std::bad_alloc&) {  // a lack of memory says nothing about the signature
        throw;
    } catch (const std::exception&) {
    }
    return false;
}

}  // namespace

bool isValidSignatureAt(std::istream& file, std::int64_t position, const SignedRange* digested) {
    return judgeAt(file, position, digested, [&](PDFDocument& document, const DocumentSignature& signature) {
        const CheckedByteRange& range = *signature.range;
        if (signature.data && digested && digested->digest && range.length1 == digested->range.length1 &&
            range.offset2 == digested->range.offset2 && range.length2 == digested->range.length2) {
            signature.data->useDigest(*digested->digest);
            judgingState(document).ranges = digested->ranges;
        }
        return signature.judge(document) == SignatureVerdict::VALID;
    });
}

bool canBeSignedAt(std::istream& file, std::int64_t position) {
    return judgeAt(file, position, true, [](PDFDocument& document, const DocumentSignature& signature) {
        return signature.isInPlace(document);
    });
}

}  // namespace PDF_Base
