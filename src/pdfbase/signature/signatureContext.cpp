// The file's end, from the given offset on, is read into a buffer. There the placeholder is found and
// /ByteRange written. The signature is made over everything in front, which is read in blocks, and the rest
// of the buffer. Only when all that has succeeded, the changed part is written back.

#include "pdfbase/signature/signatureContext.h"

#include <algorithm>
#include <iostream>
#include <memory>
#include <optional>
#include <sstream>
#include <string>
#include <string_view>

#include "pdfbase/object/failure.h"
#include "pdfbase/signature/documentSignature.h"
#include "pdfbase/signature/encryptionSignature.h"
#include "pdfbase/signature/timeStamp.h"
#include "platform/hexText.h"

namespace PDF_Base {

namespace {

constexpr std::string_view contentsKey = "/Contents";
constexpr std::int64_t holeSize = 20000;
constexpr std::int64_t rangeFieldSize = 40;
constexpr std::size_t mostDigits = 19960;

[[noreturn]] void throwWrong() {
    throw Failure(Failure::SIGNATURE, "Error:calculate signature is wrong.\n");
}

// A file's bytes from `start` on.
struct FileEnd {
    std::int64_t start = 0;
    std::int64_t size = 0;
    std::unique_ptr<char[]> bytes;

    std::string_view text() const { return {bytes.get(), static_cast<std::size_t>(size)}; }
};

// Empty when nothing is there, or when the stream cannot tell its length.
FileEnd readEnd(std::iostream& stream, std::int64_t start) {
    if (start < 0) {
        return {};
    }
    FileEnd file{.start = start, .size = 0, .bytes = nullptr};
    stream.clear();  // an end-of-file bit from earlier reading is no error
    stream.seekp(0, std::ios::end);
    file.size = std::max<std::int64_t>(stream.tellp() - std::streamoff(start), 0);
    if (file.size == 0) {
        return {};
    }
    file.bytes = std::make_unique_for_overwrite<char[]>(static_cast<std::size_t>(file.size));
    stream.seekg(start, std::ios::beg);
    if (!stream.read(file.bytes.get(), file.size)) {
        throwWrong();
    }
    return file;
}

// Where in the buffer the key of the first placeholder stands, when there is room for it.
std::optional<std::int64_t> findPlaceholder(const FileEnd& file) {
    const std::size_t key = file.text().find(contentsKey);
    if (key == std::string_view::npos || key == 0) {
        return std::nullopt;
    }
    const std::int64_t hole = static_cast<std::int64_t>(key + contentsKey.size()) + 1;
    return file.size - hole > holeSize + rangeFieldSize ? std::optional<std::int64_t>(key) : std::nullopt;
}

std::string byteRangeText(const SignatureByteRange& range) {
    std::string text = "/ByteRange[" + std::to_string(range.offset1) + ' ' + std::to_string(range.length1) +
                       ' ' + std::to_string(range.offset2) + ' ' + std::to_string(range.length2) + ']';
    if (text.size() > rangeFieldSize) {
        throwWrong();
    }
    text.resize(rangeFieldSize, ' ');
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

SignatureByteRange::SignatureByteRange(std::int64_t start, std::int64_t rest)
    : offset1(0), length1(start), offset2(start + holeSize), length2(rest + rangeFieldSize) {}

SignatureContext::SignatureContext(const TimeStamp* timeStamp, const CryptoHandle* certificates,
                                   unsigned count, int digestKind)
    : timeStamp_(timeStamp), certificates_(certificates), count_(count), digestKind_(digestKind) {}
SignatureContext::SignatureContext() = default;
SignatureContext::~SignatureContext() = default;

void SignatureContext::signByteRange(std::iostream& stream, std::int64_t pos, CryptoHandle key,
                                     CryptoHandle certificate) {
    const bool signs = key != 0 && certificate != 0;
    const FileEnd file = readEnd(stream, pos);
    const std::optional<std::int64_t> placeholder = findPlaceholder(file);
    if (!placeholder) {
        if (signs) {
            throwWrong();
        }
        return;
    }

    char* const start = file.bytes.get() + *placeholder;
    char* const hole = start + contentsKey.size() + 1;
    char* const field = hole + holeSize;
    char* const end = field + rangeFieldSize;
    const std::string_view beforeHole(file.bytes.get(), static_cast<std::size_t>(hole - file.bytes.get()));
    const std::string_view behindHole = file.text().substr(beforeHole.size() + holeSize);
    const SignatureByteRange range(file.start + (hole - file.bytes.get()),
                                   file.bytes.get() + file.size - end);
    const std::string rangeText = byteRangeText(range);
    hole[-1] = ' ';
    hole[0] = '<';
    hole[holeSize - 1] = '>';
    std::copy(rangeText.begin(), rangeText.end(), field);

    if (signs) {
        std::ostringstream der;
        const auto giveSignedBytes = [&](const TakeBlock& take) {
            return readRange(stream, 0, file.start, take) && take(beforeHole) && take(behindHole);
        };
        if (!signContent(key, certificate, giveSignedBytes, der)) {
            throwWrong();
        }
        const std::string bytes = der.str();
        const std::string digits = quillmark::hexText(
            {reinterpret_cast<const unsigned char*>(bytes.data()), bytes.size()}, quillmark::HexCase::lower);
        if (digits.size() > mostDigits) {
            throw Failure(Failure::SIGNATURE, "Error:Signature contents exceed the limit.\n");
        }
        std::copy(digits.begin(), digits.end(), hole + 1);
    }

    stream.clear();
    stream.seekp(file.start + *placeholder, std::ios::beg);
    stream.write(start, end - start);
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
