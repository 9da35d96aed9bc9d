#pragma once

// For the project's own sources; not installed.

#include <cstdint>
#include <iosfwd>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "pdfbase/object/dictionary.h"
#include "pdfbase/object/reference.h"
#include "pdfbase/signature/byteRange.h"
#include "pdfbase/signature/signedData.h"

namespace PDF_Base {

class PDFAcroform;
class PDFObject;
struct JudgingState;
struct SignedRange;

// Counts the time that the work on a document's signatures takes, for as long as this object exists. The time
// is limited, because a small file from a stranger can hold thousands of signatures.
class PDFCORE_EXPORT SignatureTime {
public:
    explicit SignatureTime(PDFDocument& document);
    bool isOver() const { return isOver_; }

private:
    const bool isOver_;
    const quillmark::TimeAllowance::Use use_;
};

// The contents of a signature dictionary, and whether they are a signature over the document that holds it.
// Everybody who verifies a document's signatures asks here.
struct PDFCORE_EXPORT DocumentSignature {
    // `dictionary` must have been read without decryption. `value` is the object that leads to the
    // dictionary, mostly a reference. Returns null when the dictionary has no /Contents, or when the time for
    // the document's signatures is used up. A signature that many fields name is read and judged only once.
    static std::shared_ptr<const DocumentSignature> read(PDFDocument& document, PDFDictionary& dictionary,
                                                         PDFObject* value);
    // Reads the signature of a field. `dictionary` is what the field's getSignature() gives without
    // decryption.
    static std::shared_ptr<const DocumentSignature> read(const PDFAcroform& field, PDFDictionary& dictionary);

    // Whether the document is still open. Otherwise nothing more can be found out about the signature.
    bool isOpen() const { return !state_.expired(); }
    // Judges the signature. Only the first call reads the signed bytes.
    SignatureVerdict judge(PDFDocument& document) const;
    // Whether the signature stands at a place in the document where a signature may stand. Its contents
    // aren't checked.
    bool isInPlace(PDFDocument& document) const;
    // Whether nothing follows the signed bytes, except for a line end, which changes nothing.
    bool isLast(PDFDocument& document) const;

    std::string contents;                   // as stored, with the padding
    std::optional<CheckedByteRange> range;  // empty when it isn't acceptable
    std::optional<SignedContent> kind;  // empty when unknown, or when decoding the signature costs too much
    std::unique_ptr<SignedData> data;   // null when the contents can't be decoded
    // The signature's time-stamp token, or the signature itself when it is such a token; may be empty.
    std::vector<unsigned char> timeStampToken;
    // The signature's time stamp. Null when there is none, or when it is of a vendor's own kind.
    std::unique_ptr<SignedData> timeStamp;
    PDFSmartPtr<PDFDictionary> dictionary;
    std::optional<IndirectObj> reference;  // leads to the dictionary, if that is an object of its own

private:
    SignatureVerdict findVerdict(PDFDocument& document) const;

    std::weak_ptr<const JudgingState> state_;  // belongs to the document
    mutable std::optional<SignatureVerdict> verdict_;
};

// Whether a signature that was just made is valid for everybody who verifies the file. `position` is the
// position of the object with the signature dictionary, as PDFDocument::getSourceFileIndPos() gives it.
// Protected files need no password. `digested` is the result of signing. With this result, the signed bytes
// aren't read again.
[[nodiscard]] PDFCORE_EXPORT bool isValidSignatureAt(std::istream& file, std::int64_t position,
                                                     const SignedRange* digested = nullptr);
// Whether the signature that is still missing at `position` can become valid, once somebody has made it.
[[nodiscard]] PDFCORE_EXPORT bool canBeSignedAt(std::istream& file, std::int64_t position);

}  // namespace PDF_Base
