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
// is limited, because a small file from a stranger can hold thousands of signatures. isOver() tells whether
// the time was used up before this object was made.
class PDFCORE_EXPORT SignatureTime {
public:
    explicit SignatureTime(PDFDocument& document);
    bool isOver() const { return isOver_; }

private:
    const bool isOver_;
    const quillmark::TimeAllowance::Use use_;
};

// A signature of a document, as its dictionary holds it. judge() decides whether it is valid. All code that
// verifies the signatures of a document uses this struct.
struct PDFCORE_EXPORT DocumentSignature {
    // `dictionary` is the signature dictionary, which must have been read without decryption. `value` is the
    // object that led to it: mostly a reference, otherwise the dictionary itself. Returns null when /Contents
    // is missing or no string, or when the time for the document's signatures is used up. A signature that
    // many fields name is read and judged only once.
    static std::shared_ptr<const DocumentSignature> read(PDFDocument& document, PDFDictionary& dictionary,
                                                         PDFObject* value);
    // Reads the signature of a field. `dictionary` is what the field's getSignature() gives without
    // decryption.
    static std::shared_ptr<const DocumentSignature> read(const PDFAcroform& field, PDFDictionary& dictionary);

    // Whether the document is still open. Otherwise nothing more can be found out about the signature.
    bool isOpen() const { return !state_.expired(); }
    // Decides whether the signature is valid. Later calls return the same verdict. Throws a Failure when the
    // document is open, but its file can't be read any more.
    SignatureVerdict judge(PDFDocument& document) const;
    // Whether the signature stands at a place in the document where a signature may stand. Its contents
    // aren't checked.
    bool isInPlace(PDFDocument& document) const;
    // Whether at most one line end follows the signed bytes, so that nothing was added after signing. Returns
    // false when the document is closed, or when `range` is empty.
    bool isLast(PDFDocument& document) const;

    std::string contents;                   // as stored, with the padding
    std::optional<CheckedByteRange> range;  // see checkedByteRange()
    std::optional<SignedContent> kind;      // when empty, judge() returns NOT_JUDGED
    std::unique_ptr<SignedData> data;       // null when the contents are damaged or too costly to decode
    // The signature's time-stamp token, or the signature itself when it is such a token; may be empty.
    std::vector<unsigned char> timeStampToken;
    // The token of the signature's time stamp, decoded. Null when there is no token, when the token can't be
    // decoded, and when the signature itself is the token.
    std::unique_ptr<SignedData> timeStamp;
    PDFSmartPtr<PDFDictionary> dictionary;
    std::optional<IndirectObj> reference;  // leads to the dictionary, if that is an object of its own

private:
    SignatureVerdict findVerdict(PDFDocument& document) const;

    std::weak_ptr<const JudgingState> state_;  // belongs to the document
    mutable std::optional<SignatureVerdict> verdict_;
};

// Whether the signature at `position` in the file is valid. `position` is where the object with the signature
// dictionary begins, as PDFDocument::getSourceFileIndPos() gives it. No password is needed for a protected
// file. Directly after signing, `digested` may be the result of SignatureContext::signedRange(). The signed
// bytes are then read again only when `digested` holds no digest of them.
[[nodiscard]] PDFCORE_EXPORT bool isValidSignatureAt(std::istream& file, std::int64_t position,
                                                     const SignedRange* digested = nullptr);
// Like isValidSignatureAt(), but for an object that has only room for a signature so far. Tells whether a
// signature that is written there later can be valid.
[[nodiscard]] PDFCORE_EXPORT bool canBeSignedAt(std::istream& file, std::int64_t position);

}  // namespace PDF_Base
