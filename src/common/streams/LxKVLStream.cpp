// A round of reading fills up the raw bytes behind those that the converter left, and converts. Rounds
// without a result, such as 4,096 invalid bytes, are followed by more until there is text or the source has
// ended.
#include "common/streams/LxKVLStream.h"

#include <cstring>

#include "common/base/LxCStr.h"
#include "common/streams/readSome.h"
#include "common/uri/LxUri.h"
#include "common/values/LxName.h"
#include "platform/textEncoding.h"
#include "portability/cconv.h"

namespace TrelCommon {

using icu::UnicodeString;

namespace {

constexpr std::int32_t rawSize = 4096;
constexpr std::int32_t decodedSize = 4096;

// The names that documents use for what the converter knows under another one.
struct OtherName {
    const char* name;
    const char* charset;
};
constexpr OtherName otherNames[] = {
    {"windows-31j", "WINDOWS31J"},  {"windows31j", "WINDOWS31J"}, {"shift_jis", "WINDOWS31J"},
    {"shift-jis", "WINDOWS31J"},    {"euc-jp", "EUC-JP"},         {"iso-2022-jp", "ISO-2022-JP"},
    {"euc-jp-fix", "EUC-JP-FIX"},   {"koreanksc", "KoreanKSC"},   {"ks_c_5601-1987", "KoreanKSC"},
    {"korean", "KoreanKSC"},        {"iso-ir-149", "KoreanKSC"},  {"gbk", "ChineseGBK"},
    {"chinesegbk", "ChineseGBK"},   {"gb2312", "ChineseGBK"},     {"big5", "ChineseBIG5"},
    {"chinesebig5", "ChineseBIG5"},
};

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

}  // namespace

LxKVLStreamBuf::LxKVLStreamBuf(std::istream* source, const char* charset) : source_(source) {
    bool bigEndian = true;
    UnicodeString detected;
    if (charset) {
        context_ = openDecoder(charset, bigEndian);
    } else if (LxKVLStream::detectEncoding(source, detected, bigEndian)) {
        context_ = openDecoder(LxCStr(detected).getCString().c_str(), bigEndian);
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
        if (!source_->good()) {
            if (source_->bad()) {
                throw std::ios_base::failure("The source of the text ended in an error.");
            }
            break;
        }
        if (context_->sourceUsed == 0 && context_->sourceLength == rawSize) {
            context_->sourceUsed = 1;  // the converter is stuck: there must be progress
        }
    }
    return {};
}

bool LxKVLStream::detectEncoding(std::istream* stream, UnicodeString& charset, bool& bigEndian) {
    constexpr std::int32_t fewBytes = 128;
    char sample[2048];
    std::int32_t count = 0;
    if (stream->good()) {
        stream->read(sample, sizeof sample);
        count = static_cast<std::int32_t>(stream->gcount());
    }
    stream->clear();
    stream->seekg(0);
    CconvDetectBlock block{};
    block.data = sample;
    block.count = count;
    if (count == 0 || cconvChkEncode(&block) != 1) {
        return false;
    }
    charset = UnicodeString(block.charset, -1, US_INV);
    bigEndian = block.bigEndian != 0;
    if (count <= fewBytes) {
        return true;
    }
    // Bytes that are no text look like one of the character sets here and there, but not from the start.
    CconvDetectBlock beginning{};
    beginning.data = sample;
    beginning.count = fewBytes;
    return cconvChkEncode(&beginning) != 0;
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
