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

// Counts, as long as it exists, what somebody does with a document's signatures. Strangers made them, and a
// small file has room for thousands, or for a long text that all of them name.
class PDFCORE_EXPORT SignatureTime {
public:
    explicit SignatureTime(PDFDocument& document);
    bool isOver() const { return isOver_; }

private:
    const bool isOver_;
    const quillmark::TimeAllowance::Use use_;
};

// What a signature dictionary says, and whether it is a signature over the document that it stands in.
// Everybody who verifies a document's signatures asks here.
struct PDFCORE_EXPORT DocumentSignature {
    // `dictionary` is one that was read without decryption, and `value` what leads to it, mostly a reference.
    // Null when it has no /Contents. One that many fields name is read and judged once.
    static std::shared_ptr<const DocumentSignature> read(PDFDocument& document, PDFDictionary& dictionary,
                                                         PDFObject* value);
    // That of a field, as its getSignature() gives it.
    static std::shared_ptr<const DocumentSignature> read(const PDFAcroform& field, PDFDictionary& dictionary);

    // Whether the document still is. Otherwise nothing more can be found out about the signature.
    bool isOpen() const { return !state_.expired(); }
    // Reads the signed bytes when it is first called.
    SignatureVerdict judge(PDFDocument& document) const;
    // Whether its place in the document is one for a signature, whatever the contents are.
    bool isInPlace(PDFDocument& document) const;
    // Whether nothing came after it, but for a line end that changes nothing.
    bool isLast(PDFDocument& document) const;

    std::string contents;                   // as stored, with the padding
    std::optional<CheckedByteRange> range;  // none when it is not acceptable
    std::optional<SignedContent> kind;      // none for one that we don't know, or that takes too long to read
    std::unique_ptr<SignedData> data;       // null when the contents are something else
    std::vector<unsigned char> timeStampToken;  // of the signature, or itself; empty when there is none
    std::unique_ptr<SignedData> timeStamp;      // of the signature; null for a vendor's own kind
    PDFSmartPtr<PDFDictionary> dictionary;
    std::optional<IndirectObj> reference;  // to the dictionary, if it is an object of its own

private:
    SignatureVerdict findVerdict(PDFDocument& document) const;

    std::weak_ptr<const JudgingState> state_;  // of the document
    mutable std::optional<SignatureVerdict> verdict_;
};

// For whoever has just signed: whether everybody who verifies the file will call it valid. `position` is that
// of the object with the signature dictionary, as PDFDocument::getSourceFileIndPos() gives it. The file is
// read in blocks, and a protected one needs no password. What was `digested` when signing isn't read for that
// again.
[[nodiscard]] PDFCORE_EXPORT bool isValidSignatureAt(std::istream& file, std::int64_t position,
                                                     const SignedRange* digested = nullptr);
// Whether they will do so once somebody has made the signature that is still missing there.
[[nodiscard]] PDFCORE_EXPORT bool canBeSignedAt(std::istream& file, std::int64_t position);

}  // namespace PDF_Base
