#pragma once

#include <cstdint>
#include <iosfwd>
#include <vector>

#include "pdfbase/export.h"
#include "pdfbase/object/failure.h"
#include "pdfbase/signature/byteRange.h"
#include "pdfbase/signature/placeholder.h"
#include "pdfbase/signature/rangeSearch.h"
#include "platform/cryptoHandle.h"
#include "platform/cryptoObjects.h"

namespace PDF_Base {

class TimeStamp;
struct DocumentSignature;

// A signature that was made, but has no room in the file. The file is as it was.
struct PDFCORE_EXPORT SignatureTooLong : Failure {
    explicit SignatureTooLong(std::size_t bytes);
    std::size_t size;  // the size of the signature
};

// The entries of /ByteRange: all of a file but the hole that the signature goes into.
struct SignatureByteRange {
    // The hole begins at the offset `start`. Behind it stand the room for /ByteRange, and then `rest` more
    // bytes. Without `room`, the hole and the room for /ByteRange have their usual sizes.
    SignatureByteRange(std::int64_t start, std::int64_t rest);
    SignatureByteRange(std::int64_t start, std::int64_t rest, const SignatureRoom& room);

    std::int64_t offset1, length1, offset2, length2;
};

// What signing found out about the signed file. With it, the new signature can be judged in less time.
struct SignedRange {
    SignatureByteRange range{0, 0};
    quillmark::DigestContextOwner digest;  // when null, judging reads the signed bytes again
    std::vector<StatedRange> ranges;       // all values of /ByteRange in the file
};

// Completes the signature of a PDF that was written with a placeholder: "/Contents", a blank, and what
// makePlaceholder() gives. Also verifies signatures. The time stamp and the certificates must exist as long
// as this object, which only borrows them.
class PDFCORE_EXPORT SignatureContext {
public:
    // `timeStamp` may be null. `certificates` go into the signature behind the signer's certificate. A handle
    // of 0 is skipped. `digestKind`: 1 SHA-256, 2 SHA-384, 3 SHA-512, any other SHA-1.
    SignatureContext(const TimeStamp* timeStamp, const CryptoHandle* certificates, unsigned count,
                     int digestKind);
    SignatureContext();
    ~SignatureContext();

    // Fills the placeholder. The first /Contents behind offset `pos` must be that of the signature. Throws a
    // std::exception when the signature cannot be made or placed. The file is then unchanged, unless the
    // failure came while the result was written to the file. Without key or certificate only /ByteRange is
    // written, and a missing placeholder is no error.
    void signByteRange(std::iostream& stream, std::int64_t pos, CryptoHandle key, CryptoHandle certificate);

    const SignedRange& signedRange() const { return signedRange_; }  // the result of signByteRange()

    // Signs the two ranges of the bytes in `output`, and writes the signature to `der`. Returns false when
    // signing fails, or when the key doesn't belong to the certificate. Throws a Failure when the time stamp
    // can't be added.
    [[nodiscard]] bool sign(CryptoHandle key, CryptoHandle certificate, const char* output, std::ostream& der,
                            const SignatureByteRange& range);

    // Returns true when the DER signature was made over the data. Throws a std::exception when it wasn't, or
    // when that can't be found out. Whether to trust the signer is not decided here: errors in the
    // certificate paths and in the time stamp are only written to the report. But when the signer's
    // path has more than five issuers, an error in the sixth or a later one also throws.
    [[nodiscard]] bool verify(const char* data, std::int64_t length, std::istream& signature,
                              const CryptoHandle* trusted, int count, std::ostream& report);
    // Verifies a signature over the signed bytes of a file in the same way. The bytes are read in blocks.
    [[nodiscard]] bool verify(std::istream& file, const CheckedByteRange& range, std::istream& signature,
                              const CryptoHandle* trusted, int count, std::ostream& report);
    // Verifies a signature of the document in the same way.
    [[nodiscard]] bool verify(PDFDocument& document, const DocumentSignature& signature,
                              const CryptoHandle* trusted, int count, std::ostream& report);

private:
    [[nodiscard]] bool signContent(CryptoHandle key, CryptoHandle certificate, const GiveContent& content,
                                   std::ostream& der);

    const TimeStamp* timeStamp_ = nullptr;
    const CryptoHandle* certificates_ = nullptr;
    unsigned count_ = 0;
    int digestKind_ = 0;
    SignedRange signedRange_;
};

}  // namespace PDF_Base
