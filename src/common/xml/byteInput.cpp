// How bytes are decoded. When the first block begins with an XML declaration, only the bytes up to the first
// ">" are decoded at first: the bytes behind it can then be read in the encoding that the declaration names.
// Old character sets are decoded by an LxKVLStream. This stream gets the bytes that were read but not decoded
// yet, and then the rest of the source.
#include "common/xml/byteInput.h"

#include <unicode/locid.h>

#include <algorithm>
#include <cstring>
#include <sstream>
#include <utility>

#include "common/base/LxCStr.h"
#include "common/base/sharedTexts.h"
#include "common/base/throwError.h"
#include "common/streams/LxKVLStream.h"
#include "common/streams/LxMemStream.h"
#include "common/streams/readSome.h"

namespace TrelCommon {

using icu::UnicodeString;

namespace {

constexpr std::size_t blockSize = 16384;
constexpr int checkStreamSource = 10;

bool isContinuation(unsigned char byte) {
    return (byte & 0xC0) == 0x80;
}

constexpr std::ptrdiff_t plainBlock = 16;

// Copies a block of 16 bytes. Returns false when the copy is wrong, because a byte isn't ASCII or is a
// carriage return. Most text has neither.
bool copyPlain(const unsigned char* bytes, char16_t* units) {
    unsigned char block[plainBlock];  // a copy, because the compiler makes the loops faster for it
    std::memcpy(block, bytes, sizeof block);
    unsigned char found = 0;
    for (const unsigned char byte : block) {
        found |= static_cast<unsigned char>((byte >= 0x80) | (byte == '\r'));
    }
    for (int i = 0; i < plainBlock; ++i) {
        units[i] = block[i];
    }
    return found == 0;
}

}  // namespace

struct ByteInput::BuiltinName {
    const char16_t* name;
    Encoding encoding;
};

const ByteInput::BuiltinName* ByteInput::findBuiltin(const UnicodeString& name) {
    static constexpr BuiltinName names[] = {
        {u"unicode", Encoding::utf16},
        {u"utf-16", Encoding::utf16},
        {u"iso-10646-ucs-2", Encoding::utf16},
        {u"ucs-2", Encoding::utf16},
        {u"utf-8", Encoding::utf8},
        {u"utf8", Encoding::utf8},
        {u"utf-16be", Encoding::utf16be},
        {u"utf-16le", Encoding::utf16le},
        {u"utf-32", Encoding::utf32},
        {u"iso-10646-ucs-4", Encoding::utf32},
        {u"ucs-4", Encoding::utf32},
        {u"utf-32be", Encoding::utf32be},
        {u"utf-32le", Encoding::utf32le},
        {u"us-ascii", Encoding::singleByte},
        {u"ascii", Encoding::singleByte},
        {u"iso_646.irv", Encoding::singleByte},
        {u"iso_646.irv:1991", Encoding::singleByte},
        {u"iso646-us", Encoding::singleByte},
        {u"ansi_x3.4", Encoding::singleByte},
        {u"ansi_x3.4-1968", Encoding::singleByte},
        {u"ansi_x3.4-1986", Encoding::singleByte},
        {u"iso-8859-1", Encoding::singleByte},
        {u"iso_8859-1", Encoding::singleByte},
        {u"iso_8859-1:1987", Encoding::singleByte},
        {u"latin1", Encoding::singleByte},
    };
    UnicodeString lower = name;
    lower.toLower(icu::Locale::getRoot());
    const auto found = std::find_if(std::begin(names), std::end(names),
                                    [&](const BuiltinName& builtin) { return lower == builtin.name; });
    return found == std::end(names) ? nullptr : found;
}

bool ByteInput::fill() {
    if (atEnd_) {
        return false;
    }
    const std::size_t left = available();
    std::copy(raw_.begin() + static_cast<std::ptrdiff_t>(start_), raw_.end(), raw_.begin());
    start_ = 0;
    raw_.resize(left + blockSize);
    std::size_t count = 0;
    while (count < blockSize && !atEnd_) {
        const std::streamsize more =
            readSome(*stream_, reinterpret_cast<char*>(raw_.data() + left + count), blockSize - count);
        atEnd_ = more <= 0;
        count += static_cast<std::size_t>(more);
    }
    raw_.resize(left + count);
    bytesRead_ += static_cast<std::int64_t>(count);
    return count > 0;
}

// Called when there are no more bytes: missing data must not look like the end.
void ByteInput::throwIfBroken() const {
    if (stream_->bad()) {
        throwIOError(4102, checkStreamSource, LxEmptyString::EMPTY_VALUE);
    }
}

void ByteInput::check() {
    if (available() == 0 && !fill()) {
        throwIfBroken();
        throwIOError(4100, checkStreamSource, LxEmptyString::EMPTY_VALUE);
    }
}

bool ByteInput::openCharset(const UnicodeString& name) {
    auto ahead = std::make_unique<std::istringstream>(
        std::string(raw_.begin() + static_cast<std::ptrdiff_t>(start_), raw_.end()));
    auto joined = std::make_unique<LxMemStream>(ahead.release(), 4096, true);
    // stream_ is passed on even after its end, because it may have ended in an error that must be reported.
    joined->setSource(stream_, false);
    joined->setKeepMemory(false);
    auto converter = std::make_unique<LxKVLStream>(joined.get(), LxCStr(name).getCString("US-ASCII").c_str());
    if (!converter->is_open()) {
        return false;
    }
    stream_ = converter.get();
    converters_.push_back(std::move(joined));
    converters_.push_back(std::move(converter));
    raw_.clear();
    start_ = 0;
    atEnd_ = false;
    encoding_ = Encoding::utf16le;
    return true;
}

bool ByteInput::setEncoding(const UnicodeString& name, EncodingRules rules) {
    if (name.isEmpty() || !converters_.empty()) {
        return true;
    }
    const BuiltinName* builtin = findBuiltin(name);
    if (!builtin && rules.builtinOnly) {
        return false;
    }
    // An encoding that the first bytes have shown is certain. The name in the document may be wrong.
    if (isWide()) {
        const bool isSame =
            builtin && (builtin->encoding == encoding_ ||
                        (builtin->encoding == Encoding::utf16 && encoding_ < Encoding::utf32) ||
                        (builtin->encoding == Encoding::utf32 && encoding_ > Encoding::utf32));
        if (isSame) {
            name_ = name;
        }
        return true;
    }
    const bool isDetected = encoding_ != Encoding::unknown;
    if (!builtin) {
        if (!openCharset(name)) {
            return rules.ignoreUnsupported;
        }
        name_ = name;
    } else if (!isDetected || builtin->encoding == Encoding::utf8 ||
               builtin->encoding == Encoding::singleByte) {
        encoding_ = builtin->encoding;
        name_ = name;
    }
    return true;
}

void ByteInput::take(std::size_t count, Encoding encoding, const char16_t* name) {
    start_ += count;
    encoding_ = encoding;
    name_ = name;
}

bool ByteInput::detectEncoding() {
    if (available() < 4) {
        fill();
    }
    const unsigned char* bytes = raw_.data() + start_;
    const std::size_t count = available();
    const auto startsWith = [&](std::initializer_list<int> start) {
        return count >= start.size() && std::equal(start.begin(), start.end(), bytes);
    };
    const bool isOpen =
        encoding_ == Encoding::unknown || encoding_ == Encoding::utf16 || encoding_ == Encoding::utf32;
    if (!converters_.empty()) {
        return true;
    }
    if (startsWith({0, 0, 0xFE, 0xFF})) {
        take(4, Encoding::utf32be, u"UTF-32");
    } else if (startsWith({0, 0})) {
        take(0, Encoding::utf32be, u"UTF-32BE");
    } else if (startsWith({0})) {
        take(0, Encoding::utf16be, u"UTF-16BE");
    } else if (startsWith({0xEF, 0xBB, 0xBF})) {
        take(3, Encoding::utf8, u"UTF-8");
    } else if (startsWith({0xFF, 0xFE, 0, 0})) {
        take(4, Encoding::utf32le, u"UTF-32");
    } else if (startsWith({0xFF, 0xFE})) {
        take(2, Encoding::utf16le, u"UTF-16");
    } else if (startsWith({0xFE, 0xFF})) {
        take(2, Encoding::utf16be, u"UTF-16");
    } else if (startsWith({0xFE}) || startsWith({0xFF})) {
        ++start_;
        return false;
    } else if (isOpen && startsWith({'<', 0, 0, 0})) {
        take(0, Encoding::utf32le, u"UTF-32LE");
    } else if (isOpen && startsWith({'<', 0})) {
        take(0, Encoding::utf16le, u"UTF-16LE");
    } else if (isOpen) {
        take(0, Encoding::utf8, u"UTF-8");
    }
    bytes = raw_.data() + start_;
    declarationIsNext_ = !isWide() && available() > 5 && std::memcmp(bytes, "<?xml", 5) == 0;
    return true;
}

// Takes characters one after the other, and turns all line ends into line feeds.
struct ByteInput::Output {
    char16_t* position;
    char16_t* end;
    bool isAfterReturn;

    bool hasRoom() const { return end - position >= 8; }

    void put(char32_t character) {
        const bool wasReturn = std::exchange(isAfterReturn, character == u'\r');
        if (wasReturn && (character == u'\n' || character == 0x85)) {
            return;
        }
        if (character > 0xFFFF) {
            *position++ = static_cast<char16_t>(0xD7C0 + (character >> 10));
            *position++ = static_cast<char16_t>(0xDC00 + (character & 0x3FF));
        } else {
            // U+0085 and U+2028 become line feeds, as XML 1.1 has it, in XML 1.0 as well. Callers rely on it.
            const bool isLineEnd = character == u'\r' || character == 0x85 || character == 0x2028;
            *position++ = isLineEnd ? u'\n' : static_cast<char16_t>(character);
        }
    }
};

std::size_t ByteInput::decodableBytes() const {
    if (!declarationIsNext_) {
        return available();
    }
    const auto from = raw_.begin() + static_cast<std::ptrdiff_t>(start_);
    const auto end = std::find(from, raw_.end(), '>');
    return static_cast<std::size_t>(end - from) + (end != raw_.end() ? 1 : 0);
}

std::size_t ByteInput::decode(char16_t* units, std::size_t room) {
    Output output{units, units + room, isAfterReturn_};
    while (output.position == units) {
        // A character has up to four bytes. When fewer bytes are left, the end of the last character may be
        // missing, so more bytes are read.
        if (available() < 4 && !fill() && available() == 0) {
            throwIfBroken();
            break;
        }
        const std::size_t count = decodableBytes();
        declarationIsNext_ = false;
        const unsigned char* from = raw_.data() + start_;
        const unsigned char* const to = from + count;
        switch (encoding_) {
            case Encoding::utf16le:
            case Encoding::utf16be:
                decodeUtf16(output, from, to);
                break;
            case Encoding::utf32le:
            case Encoding::utf32be:
                decodeUtf32(output, from, to);
                break;
            case Encoding::singleByte:
                while (from != to && output.hasRoom()) {
                    output.put(*from++);
                }
                break;
            default:
                decodeUtf8(output, from, to);
        }
        start_ = static_cast<std::size_t>(from - raw_.data());
        if (atEnd_ && from != to && output.hasRoom()) {
            if (!stream_->bad()) {
                output.put(invalid);  // the last character is cut off
                start_ = raw_.size();
            } else if (output.position == units) {
                throwIfBroken();
            }
        }
    }
    isAfterReturn_ = output.isAfterReturn;
    return static_cast<std::size_t>(output.position - units);
}

void ByteInput::decodeUtf8(Output& output, const unsigned char*& from, const unsigned char* to) const {
    while (from != to && output.hasRoom()) {
        while (to - from >= plainBlock && output.end - output.position >= plainBlock &&
               !output.isAfterReturn && copyPlain(from, output.position)) {
            output.position += plainBlock;
            from += plainBlock;
        }
        if (from == to || !output.hasRoom()) {
            return;
        }
        const unsigned char first = *from;
        if (first < 0x80) {
            output.put(first);
            ++from;
            continue;
        }
        const int length = first >= 0xC2 && first < 0xE0   ? 2
                           : (first & 0xF0) == 0xE0        ? 3
                           : first >= 0xF0 && first < 0xF5 ? 4
                                                           : 1;
        char32_t character = first & (0x7F >> length);
        int used = 1;
        for (; used < length && from + used != to && isContinuation(from[used]); ++used) {
            character = character << 6 | (from[used] & 0x3F);
        }
        if (used < length && from + used == to) {
            return;  // decode() reads more bytes, unless these are the last ones
        }
        // These are wrong: incomplete characters, bytes that begin no character, forms that are longer than
        // needed, surrogates, and numbers above U+10FFFF.
        const bool isWrong = used < length || length == 1 || (length == 3 && character < 0x800) ||
                             (character >= 0xD800 && character < 0xE000) ||
                             (length == 4 && (character < 0x10000 || character > 0x10FFFF));
        output.put(isWrong ? char32_t{invalid} : character);
        from += used;
    }
}

void ByteInput::decodeUtf16(Output& output, const unsigned char*& from, const unsigned char* to) const {
    const int high = encoding_ == Encoding::utf16be ? 0 : 1;
    const auto unitAt = [&](const unsigned char* bytes) {
        return static_cast<char32_t>(bytes[high] << 8 | bytes[1 - high]);
    };
    while (to - from >= 2 && output.hasRoom()) {
        char32_t character = unitAt(from);
        if (character >= 0xD800 && character < 0xDC00) {
            if (to - from < 4 && !atEnd_) {
                return;
            }
            const char32_t second = to - from < 4 ? 0 : unitAt(from + 2);
            if (second >= 0xDC00 && second < 0xE000) {
                character = 0x10000 + ((character - 0xD800) << 10) + (second - 0xDC00);
                from += 2;
            }
        }
        output.put(character);
        from += 2;
    }
}

void ByteInput::decodeUtf32(Output& output, const unsigned char*& from, const unsigned char* to) const {
    for (; to - from >= 4 && output.hasRoom(); from += 4) {
        char32_t character = 0;
        for (int i = 0; i < 4; ++i) {
            character = character << 8 | from[encoding_ == Encoding::utf32be ? i : 3 - i];
        }
        const bool isWrong = character > 0x10FFFF || (character >= 0xD800 && character < 0xE000);
        output.put(isWrong ? char32_t{invalid} : character);
    }
}

}  // namespace TrelCommon
