#pragma once

#include <unicode/unistr.h>

#include <cstdint>
#include <memory>
#include <ostream>
#include <streambuf>

#include "common/export.h"

struct CconvContext;

namespace TrelCommon {

// Converts text to a character set, and writes it to another stream. The text must come as UTF-16: two bytes
// for each unit, the lower byte first. `bigEndian` only matters for UTF-16, UCS-2 and UCS-4. Every line end
// is written as `lineEnd`. Characters that the character set lacks become a substitute such as "?". When the
// target fails, this stream gets badbit. The destructor also flushes the text, but it cannot report a
// failure. So call flush() before.
//
// A U+0000 directly before a line feed (U+000A) becomes a blank. A flush keeps back the last unit when this
// is U+0000 or the first half of a surrogate pair. Such a unit is written when more text follows. At the very
// end of the text it is never written.
class TRELCOMMON_EXPORT LxKVLOStreamBuf : public std::streambuf {
public:
    // The last two are for Unicode character sets. In any other character set they mean CRLF.
    enum LF_CONVERT { CRLF = 1, CR = 2, LF = 3, LINE_SEPARATOR = 4, PARAGRAPH_SEPARATOR = 5 };

    LxKVLOStreamBuf(std::ostream* target, const char* charset, bool bigEndian, LF_CONVERT lineEnd,
                    bool writeBOM);
    ~LxKVLOStreamBuf() override;
    LxKVLOStreamBuf(const LxKVLOStreamBuf&) = delete;
    LxKVLOStreamBuf& operator=(const LxKVLOStreamBuf&) = delete;

    bool is_open() const { return context_ != nullptr; }

    // Sets the largest number of bytes to write; 0 means no limit. When there are more bytes, they are not
    // written, and getOutputLength() becomes greater than the limit.
    void setLimit(unsigned int limit) { limit_ = limit; }
    bool isLimitOver();
    std::ostream* getOutputStream();
    std::int64_t getOutputLength() const { return outputLength_; }

    // These functions write bytes without converting them. They return false when an error has ended the
    // reading or writing, but not when the limit was reached. When there is no limit, getOutputLength()
    // doesn't count the bytes of writeRawStream().
    bool writeRawBuffer(const char* bytes, std::size_t length);
    bool writeRawStream(std::istream& input);

protected:
    int_type overflow(int_type character) override;
    int sync() override;

private:
    bool isOver() const { return limit_ != 0 && outputLength_ > limit_; }
    bool convert(const char* text, std::size_t length);
    bool convertPart(const char* text, std::size_t length);
    bool writeConverted();

    std::ostream* target_;
    std::unique_ptr<CconvContext> context_;
    std::unique_ptr<char[]> pending_;  // the put area
    std::int64_t outputLength_ = 0;
    std::int64_t limit_ = 0;
};

class TRELCOMMON_EXPORT LxKVLOStream : public std::ostream {
public:
    using LF_CONVERT = LxKVLOStreamBuf::LF_CONVERT;

    LxKVLOStream(std::ostream* target, const char* charset, bool bigEndian, LF_CONVERT lineEnd, bool writeBOM)
        : std::ostream(nullptr), buffer_(target, charset, bigEndian, lineEnd, writeBOM) {
        rdbuf(&buffer_);
    }

    bool is_open() const { return buffer_.is_open(); }
    LxKVLOStream& writeString(const icu::UnicodeString& text);

    void setLimit(unsigned int limit) { buffer_.setLimit(limit); }
    bool isLimitOver() { return buffer_.isLimitOver(); }
    std::ostream* getOutputStream() { return buffer_.getOutputStream(); }
    std::int64_t getOutputLength() const { return buffer_.getOutputLength(); }
    LxKVLOStream& writeRawBuffer(const char* bytes, std::size_t length);
    LxKVLOStream& writeRawStream(std::istream& input);

private:
    LxKVLOStreamBuf buffer_;
};

}  // namespace TrelCommon
