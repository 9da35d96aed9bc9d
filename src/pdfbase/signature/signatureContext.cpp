// signByteRange() reads the part of the file that ends with the placeholder, and writes /ByteRange into this
// part in memory. Then it signs this part together with the rest of the file. The changed part is written to
// the file only after all this has succeeded.

#include "pdfbase/signature/signatureContext.h"

#include <algorithm>
#include <iostream>
#include <optional>
#include <sstream>
#include <string>
#include <string_view>

#include "pdfbase/signature/documentSignature.h"
#include "pdfbase/signature/encryptionSignature.h"
#include "pdfbase/signature/rangeSearch.h"
#include "pdfbase/signature/timeStamp.h"
#include "platform/hexText.h"
#include "platform/silentStream.h"

namespace PDF_Base {

namespace {

constexpr std::string_view contentsKey = "/Contents";

[[noreturn]] void throwWrong() {
    throw Failure(Failure::SIGNATURE, "Error:calculate signature is wrong.\n");
}

// A part of a file that ends with the placeholder.
struct FilePart {
    std::int64_t start = 0;
    std::int64_t behind = 0;  // the number of bytes that follow
    std::string bytes;
    std::size_t key = 0;  // where /Contents stands in `bytes`
    SignatureRoom room = {};
};

// The value of the first /Contents behind the offset counts as the placeholder. Returns no value when there
// is no such key, when the file ends too early, or when the stream can't tell its length. Throws a Failure
// when reading fails.
std::optional<FilePart> readPlaceholder(std::iostream& stream, std::int64_t offset) {
    const std::int64_t fileLength = lengthOf(stream);
    if (offset < 0 || offset >= fileLength) {
        return std::nullopt;
    }
    FilePart part{.start = offset, .behind = 0, .bytes = {}, .key = std::string::npos};
    const auto holeStart = [&part] { return part.key + contentsKey.size() + 1; };
    const auto isComplete = [&] {
        if (part.key == std::string::npos || part.bytes.size() <= holeStart()) {
            return false;
        }
        const auto room = SignatureRoom::in(std::string_view(part.bytes).substr(holeStart()));
        part.room = room.value_or(part.room);
        return room && part.bytes.size() >= holeStart() + room->size();
    };
    const bool isWholeFile = readRange(stream, offset, fileLength - offset, [&](std::string_view block) {
        if (part.key == std::string::npos) {  // what was searched isn't kept
            const std::size_t searched =
                part.bytes.size() - std::min(part.bytes.size(), contentsKey.size() - 1);
            part.bytes.erase(0, searched);
            part.start += static_cast<std::int64_t>(searched);
        }
        part.bytes += block;
        if (part.key == std::string::npos) {
            part.key = part.bytes.find(contentsKey);
        }
        return !isComplete();
    });
    if (!isComplete()) {
        if (!isWholeFile) {
            throwWrong();
        }
        return std::nullopt;
    }
    part.bytes.resize(holeStart() + part.room.size());
    part.behind = fileLength - part.start - static_cast<std::int64_t>(part.bytes.size());
    // A placeholder stands inside an object, so there are bytes in front of its key and behind its value.
    const bool isInObject = part.start + static_cast<std::int64_t>(part.key) > offset;
    return isInObject && part.behind > 0 ? std::optional(std::move(part)) : std::nullopt;
}

std::string byteRangeText(const SignatureByteRange& range, std::size_t room) {
    std::string text = "/ByteRange[" + std::to_string(range.offset1) + ' ' + std::to_string(range.length1) +
                       ' ' + std::to_string(range.offset2) + ' ' + std::to_string(range.length2) + ']';
    if (text.size() > room) {
        throwWrong();
    }
    text.resize(room, ' ');
    return text;
}

// `verifyData` checks the signature over the signed bytes.
template <typename VerifyData>
bool verifyAndReport(VerifyData verifyData, std::istream& signature, const CryptoHandle* trusted, int count,
                     std::ostream& report) {
    PDFEncryptionSignature checked;
    checked.readSignature(signature);
    checked.makeCertificateList(false);
    for (int index = 0; trusted && index < count; ++index) {
        checked.addCertificate(false, trusted[index]);
    }
    std::ostringstream paths;
    if (!verifyData(checked, paths)) {
        throw Failure(Failure::SIGNATURE, checked.getErrorText());
    }
    report << "verify signature,build certificate path and data complete:\n" << paths.str();
    paths.str({});
    if (checked.verifyTimeStamps(paths)) {
        report << "verify signature time stamp,build certificate path and data complete:\n" << paths.str();
    } else {
        report << checked.getErrorText();
    }
    return true;
}

}  // namespace

SignatureTooLong::SignatureTooLong(std::size_t bytes)
    : Failure(Failure::SIGNATURE, "Error:Signature contents exceed the limit.\n"), size(bytes) {}

SignatureByteRange::SignatureByteRange(std::int64_t start, std::int64_t rest)
    : SignatureByteRange(start, rest, SignatureRoom()) {}
SignatureByteRange::SignatureByteRange(std::int64_t start, std::int64_t rest, const SignatureRoom& room)
    : offset1(0),
      length1(start),
      offset2(start + static_cast<std::int64_t>(room.hole)),
      length2(rest + static_cast<std::int64_t>(room.rangeField)) {}

SignatureContext::SignatureContext(const TimeStamp* timeStamp, const CryptoHandle* certificates,
                                   unsigned count, int digestKind)
    : timeStamp_(timeStamp), certificates_(certificates), count_(count), digestKind_(digestKind) {}
SignatureContext::SignatureContext() = default;
SignatureContext::~SignatureContext() = default;

void SignatureContext::signByteRange(std::iostream& stream, std::int64_t pos, CryptoHandle key,
                                     CryptoHandle certificate) {
    const quillmark::SilentStream silent(stream);
    const bool signs = key != 0 && certificate != 0;
    std::optional<FilePart> part = readPlaceholder(stream, pos);
    if (!part) {
        if (signs) {
            throwWrong();
        }
        return;
    }

    char* const start = part->bytes.data() + part->key;
    char* const hole = start + contentsKey.size() + 1;
    char* const field = hole + part->room.hole;
    const std::string_view beforeHole(part->bytes.data(),
                                      static_cast<std::size_t>(hole - part->bytes.data()));
    const std::int64_t end = part->start + static_cast<std::int64_t>(part->bytes.size());
    signedRange_.range = {part->start + static_cast<std::int64_t>(beforeHole.size()), part->behind,
                          part->room};
    const std::string rangeText = byteRangeText(signedRange_.range, part->room.rangeField);
    hole[-1] = ' ';
    hole[0] = '<';
    hole[part->room.hole - 1] = '>';
    std::copy(rangeText.begin(), rangeText.end(), field);

    if (signs) {
        std::ostringstream der;
        // Judging the signature needs all /ByteRange values in the file. The search for them runs here,
        // because the file is being read anyway.
        RangeSearch search;
        const auto giveSignedBytes = [&](const TakeBlock& take) {
            const auto takeAndSearch = [&](std::string_view block) {
                search.take(block);
                return take(block);
            };
            return readRange(stream, 0, part->start, takeAndSearch) && takeAndSearch(beforeHole) &&
                   (search.take({hole, part->room.hole}), takeAndSearch(rangeText)) &&
                   readRange(stream, end, part->behind, takeAndSearch);
        };
        if (!signContent(key, certificate, giveSignedBytes, der)) {
            throwWrong();
        }
        signedRange_.ranges = search.finish();
        const std::string bytes = der.str();
        const std::string digits = quillmark::hexText(
            {reinterpret_cast<const unsigned char*>(bytes.data()), bytes.size()}, quillmark::HexCase::lower);
        if (bytes.size() > part->room.longestSignature()) {
            throw SignatureTooLong(bytes.size());
        }
        std::copy(digits.begin(), digits.end(), hole + 1);
    }

    stream.clear();
    stream.seekp(part->start + static_cast<std::int64_t>(part->key), std::ios::beg);
    stream.write(start, static_cast<std::streamsize>(part->bytes.size() - part->key));
    stream.flush();
    if (!stream.good()) {
        throwWrong();
    }
}

bool SignatureContext::sign(CryptoHandle key, CryptoHandle certificate, const char* output, std::ostream& der,
                            const SignatureByteRange& range) {
    const auto giveSignedBytes = [&](const TakeBlock& take) {
        return take({output + range.offset1, static_cast<std::size_t>(range.length1)}) &&
               take({output + range.offset2, static_cast<std::size_t>(range.length2)});
    };
    return signContent(key, certificate, giveSignedBytes, der);
}

bool SignatureContext::signContent(CryptoHandle key, CryptoHandle certificate, const GiveContent& content,
                                   std::ostream& der) {
    PDFEncryptionSignature signature;
    if (!signature.setSigner(certificate, key)) {
        return false;
    }
    if (certificates_ && count_ > 0) {
        signature.makeCertificateList(true);
        std::for_each_n(certificates_, count_,
                        [&](CryptoHandle extra) { signature.addCertificate(true, extra); });
    }
    if (!signature.signContent(content, digestKind_)) {
        return false;
    }
    signedRange_.digest = signature.takeContentDigest();
    if (timeStamp_) {
        (*timeStamp_)(signature);
    }
    return signature.writeSignature(der) != 0;
}

bool SignatureContext::verify(const char* data, std::int64_t length, std::istream& signature,
                              const CryptoHandle* trusted, int count, std::ostream& report) {
    return verifyAndReport([&](PDFEncryptionSignature& checked,
                               std::ostream& paths) { return checked.verifyData(data, length, paths); },
                           signature, trusted, count, report);
}

bool SignatureContext::verify(std::istream& file, const CheckedByteRange& range, std::istream& signature,
                              const CryptoHandle* trusted, int count, std::ostream& report) {
    return verifyAndReport([&](PDFEncryptionSignature& checked,
                               std::ostream& paths) { return checked.verifyData(file, range, paths); },
                           signature, trusted, count, report);
}

bool SignatureContext::verify(PDFDocument& document, const DocumentSignature& signature,
                              const CryptoHandle* trusted, int count, std::ostream& report) {
    std::istringstream contents(signature.contents);
    return verifyAndReport(
        [&](PDFEncryptionSignature& checked, std::ostream& paths) {
            const SignatureVerdict verdict = signature.judge(document);
            return signature.data && checked.verifyJudged(*signature.data, verdict, paths);
        },
        contents, trusted, count, report);
}

}  // namespace PDF_Base
