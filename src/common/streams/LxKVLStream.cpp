// How it works: each round of reading adds new bytes behind the bytes that the converter has not used yet,
// and calls the converter. When a round gives no text, for example after 4,096 invalid bytes, more rounds
// follow until there is text or the source has ended.
#include "common/streams/LxKVLStream.h"

#include <algorithm>
#include <cstring>
#include <optional>
#include <string>
#include <string_view>

#include "common/base/LxCStr.h"
#include "common/streams/readSome.h"
#include "common/uri/LxUri.h"
#include "common/values/LxName.h"
#include "platform/silentStream.h"
#include "platform/textEncoding.h"
#include "portability/cconv.h"

namespace TrelCommon {

using icu::UnicodeString;

namespace {

constexpr std::int32_t rawSize = 4096;
constexpr std::int32_t decodedSize = 4096;

// Names of character sets in documents, with the names that the converter uses for these character sets.
struct OtherName {
    const char* name;
    const char* charset;
};
constexpr OtherName otherNames[] = {
    {"windows-31j", "WINDOWS31J"}, {"windows31j", "WINDOWS31J"},   {"shift_jis", "WINDOWS31J"},
    {"shift-jis", "WINDOWS31J"},   {"euc-jp", "EUC-JP"},           {"iso-2022-jp", "ISO-2022-JP"},
    {"euc-jp-fix", "EUC-JP-FIX"},  {"koreanksc", "KoreanKSC"},     {"ks_c_5601-1987", "KoreanKSC"},
    {"korean", "KoreanKSC"},       {"iso-ir-149", "KoreanKSC"},    {"euc-kr", "KoreanKSC"},
    {"gbk", "ChineseGBK"},         {"chinesegbk", "ChineseGBK"},   {"gb2312", "ChineseGBK"},
    {"big5", "ChineseBIG5"},       {"chinesebig5", "ChineseBIG5"}, {"sjis", "WINDOWS31J"},
    {"x-sjis", "WINDOWS31J"},      {"x-euc-jp", "EUC-JP"},         {"utf8", "UTF-8"},
};

// The name that the detection gives to a text of nothing but ASCII.
constexpr std::string_view asciiName = "ISO-646IRV";
constexpr std::size_t sampleSize = 2048;

const char* converterName(const char* charset) {
    for (const OtherName& other : otherNames) {
        if (strcasecmp(charset, other.name) == 0) {
            return other.charset;
        }
    }
    return charset;
}

std::unique_ptr<CconvContext> openDecoder(const char* charset, bool bigEndian) {
    auto context = std::make_unique<CconvContext>();
    CconvDestAttr destination{};
    destination.substitute = 1;
    destination.lineEnd = 3;
    const CconvSourceAttr source{bigEndian, 1, 1};
    const bool isKnown = cconvInitConvert(context.get(), &destination, "UTF-16") == CCONV_DONE &&
                         cconvChgCharset(context.get(), &source, converterName(charset)) == CCONV_DONE;
    return isKnown ? std::move(context) : nullptr;
}

// Returns whether the converter stopped at an escape sequence that it doesn't know. It stops there as it does
// at a character that needs more bytes. But no character that begins with this byte has more than four bytes.
bool isAtUnknownEscape(const CconvContext& context) {
    return context.status == CCONV_SOURCE_CUT && context.sourceLength - context.sourceUsed >= 4 &&
           static_cast<const char*>(context.source)[context.sourceUsed] == '\x1B';
}

std::string readSample(std::istream& stream) {
    std::string sample(sampleSize, '\0');
    if (stream.good()) {
        stream.read(sample.data(), static_cast<std::streamsize>(sample.size()));
        sample.resize(static_cast<std::size_t>(stream.gcount()));
        return sample;
    }
    return "";
}

std::optional<CconvDetectBlock> examine(std::string_view sample) {
    CconvDetectBlock block{};
    block.data = sample.data();
    block.count = static_cast<std::int32_t>(sample.size());
    if (sample.size() >= sampleSize) {
        // A character that the end of the sample cuts in two is left out: otherwise the text would not look
        // like UTF-8.
        block.count = CutStr(sample.data(), block.count, block.count, "UTF-8");
    }
    return !sample.empty() && cconvChkEncode(&block) == 1 ? std::optional(block) : std::nullopt;
}

// Returns the character set of a text that begins with ASCII only. Such a beginning says little, so the text
// behind the plain ASCII is examined. Returns an empty text when the first 4 MiB show no character set.
std::string charsetBehindAscii(std::istream& stream) {
    constexpr int mostSamples = 2048;
    for (int count = 0; count < mostSamples; ++count) {
        std::string sample = readSample(stream);
        const auto isOther = [](char letter) { return (letter & 0x80) != 0 || letter == '\x1B'; };
        const auto other = std::find_if(sample.begin(), sample.end(), isOther);
        if (other != sample.end()) {
            sample.erase(sample.begin(), other);
            sample += readSample(stream);
            const auto found = examine(sample);
            return found && !cconvIsEndianAware(found->charset) ? found->charset : "";
        }
        if (sample.size() < sampleSize) {
            break;
        }
    }
    return "";
}

}  // namespace

LxKVLStreamBuf::LxKVLStreamBuf(std::istream* source, const char* charset) : source_(source) {
    bool bigEndian = true;
    UnicodeString detected;
    if (charset) {
        context_ = openDecoder(charset, bigEndian);
    } else if (LxKVLStream::detectEncoding(source, detected, bigEndian)) {
        const std::string name = LxCStr(detected).getCString();
        // Only a part of the text was examined. The rest may have characters that ASCII lacks, most likely in
        // UTF-8.
        context_ = openDecoder(name == asciiName ? "UTF-8" : name.c_str(), bigEndian);
    }
    if (context_) {
        raw_ = std::make_unique<char[]>(rawSize);
        decoded_ = std::make_unique<char[]>(decodedSize);
        context_->source = raw_.get();
        context_->dest = decoded_.get();
        context_->destCapacity = decodedSize;
    }
}

LxKVLStreamBuf::~LxKVLStreamBuf() = default;

void LxKVLStreamBuf::fillRaw() {
    const std::int32_t left = context_->sourceLength - context_->sourceUsed;
    std::memmove(raw_.get(), raw_.get() + context_->sourceUsed, static_cast<std::size_t>(left));
    context_->sourceUsed = 0;
    context_->sourceLength = left;
    if (source_->good() && left < rawSize) {
        context_->sourceLength += static_cast<std::int32_t>(
            readSome(*source_, raw_.get() + left, static_cast<std::size_t>(rawSize - left)));
    }
}

std::span<const std::uint8_t> LxKVLStreamBuf::nextPiece() {
    while (is_open()) {
        fillRaw();
        context_->destUsed = 0;
        cconvConvert(context_.get());
        if (context_->destUsed > 0) {
            return {reinterpret_cast<const std::uint8_t*>(decoded_.get()),
                    static_cast<std::size_t>(context_->destUsed)};
        }
        if (isAtUnknownEscape(*context_)) {
            ++context_->sourceUsed;
            continue;
        }
        if (!source_->good()) {
            if (context_->status == CCONV_SOURCE_CUT && context_->srcAttr.detectBom) {
                context_->srcAttr.detectBom = 0;  // the text is too short for a byte-order mark
                continue;
            }
            if (source_->bad()) {
                throw std::ios_base::failure("The source of the text ended in an error.");
            }
            break;
        }
        if (context_->sourceUsed == 0 && context_->sourceLength == rawSize) {
            context_->sourceUsed = 1;  // the converter doesn't move on: skip a byte, so that this loop ends
        }
    }
    return {};
}

bool LxKVLStream::detectEncoding(std::istream* stream, UnicodeString& charset, bool& bigEndian) {
    constexpr std::size_t fewBytes = 128;
    const quillmark::SilentStream silent(*stream);
    const std::string sample = readSample(*stream);
    const std::optional<CconvDetectBlock> found = examine(sample);
    const std::string further = found && found->charset == asciiName ? charsetBehindAscii(*stream) : "";
    stream->clear();
    stream->seekg(0);
    if (!found) {
        return false;
    }
    charset = UnicodeString(further.empty() ? found->charset : further.c_str(), -1, US_INV);
    bigEndian = found->bigEndian != 0;
    // Data that isn't text can look like text in some character set by chance. Therefore its first bytes
    // alone must look like text, too.
    return sample.size() <= fewBytes || examine(std::string_view(sample).substr(0, fewBytes));
}

bool LxKVLStream::detectEncoding(const char* uri, UnicodeString& charset, bool& bigEndian) {
    const std::unique_ptr<std::istream> stream(LxUri(UnicodeString::fromUTF8(uri)).getStream());
    return stream && detectEncoding(stream.get(), charset, bigEndian);
}

void LxKVLStream::setKVLTablePath(const UnicodeString& path) {
    std::string bytes;
    KVL_setCharsetPath(path.toUTF8String(bytes).c_str());
}

}  // namespace TrelCommon
