#pragma once

#include <unicode/unistr.h>

#include <cstddef>
#include <cstdint>
#include <istream>
#include <memory>
#include <vector>

namespace TrelCommon {

// The bytes of an XML document or entity, decoded into blocks of UTF-16. Every line end becomes a line feed.
// Invalid bytes in UTF-8 and UTF-32 become U+FFFF. In UTF-16, a surrogate without its partner stays as it is.
// When the bytes at the end are too few for a character, they become one U+FFFF. The encoding is found out
// from the first bytes. When these show neither UTF-16 nor UTF-32, the XML declaration may name another
// encoding for the text behind it.
class ByteInput {
public:
    static constexpr char16_t invalid = 0xFFFF;

    struct EncodingRules {
        bool builtinOnly = false;        // report every character set that is not Unicode, ASCII or Latin-1
        bool ignoreUnsupported = false;  // keep the present encoding when the named one is unknown
    };

    explicit ByteInput(std::istream& stream) : stream_(&stream) {}
    explicit ByteInput(std::unique_ptr<std::istream> stream)
        : stream_(stream.get()), owned_(std::move(stream)) {}

    // Throws when there is no first byte.
    void check();
    // Sets the encoding by its name. Returns false when the caller has to report the name as unsupported.
    // After detectEncoding(), UTF-16 and UTF-32 can neither be set nor be replaced any more: the first bytes
    // have shown whether the text has such an encoding.
    bool setEncoding(const icu::UnicodeString& name, EncodingRules rules);
    // Finds the encoding from the first bytes. Returns false when the data begins with FE or FF, but not with
    // a whole byte-order mark of UTF-16 or UTF-32.
    bool detectEncoding();
    const icu::UnicodeString& encodingName() const { return name_; }

    // Writes the next units to `units`, and returns their number. The number is 0 only at the end. Throws
    // when the stream has failed. A surrogate pair is never divided. `room` is the size of `units`, at least
    // 16.
    std::size_t decode(char16_t* units, std::size_t room);
    std::int64_t bytesRead() const { return bytesRead_; }

private:
    enum class Encoding { unknown, utf8, utf16, utf16le, utf16be, utf32, utf32le, utf32be, singleByte };
    struct Output;
    struct BuiltinName;

    static const BuiltinName* findBuiltin(const icu::UnicodeString& name);
    bool openCharset(const icu::UnicodeString& name);
    bool fill();
    void throwIfBroken() const;
    void take(std::size_t count, Encoding encoding, const char16_t* name);
    bool isWide() const { return encoding_ >= Encoding::utf16le && encoding_ != Encoding::singleByte; }
    std::size_t available() const { return raw_.size() - start_; }
    std::size_t decodableBytes() const;

    void decodeUtf8(Output& output, const unsigned char*& from, const unsigned char* to) const;
    void decodeUtf16(Output& output, const unsigned char*& from, const unsigned char* to) const;
    void decodeUtf32(Output& output, const unsigned char*& from, const unsigned char* to) const;

    std::istream* stream_;
    std::unique_ptr<std::istream> owned_;
    std::vector<std::unique_ptr<std::istream>>
        converters_;  // each stream reads the one before it; stream_ is the last
    std::vector<unsigned char> raw_;
    std::size_t start_ = 0;  // the start of the bytes that are not decoded yet
    bool atEnd_ = false;
    bool declarationIsNext_ = false;
    bool isAfterReturn_ = false;
    Encoding encoding_ = Encoding::unknown;
    icu::UnicodeString name_;
    std::int64_t bytesRead_ = 0;
};

}  // namespace TrelCommon
