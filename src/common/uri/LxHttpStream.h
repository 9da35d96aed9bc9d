#pragma once

#include <unicode/unistr.h>

#include <istream>
#include <memory>
#include <streambuf>
#include <vector>

#include "common/export.h"

namespace quillmark {
class HttpDownload;
}

namespace TrelCommon {

// Reads the body of a web address, as far as its reader has come. A transfer that breaks off hands out what
// arrived and then throws, which gives the stream badbit: it is never taken for the end.
class TRELCOMMON_EXPORT LxHttpStreamBuf : public std::streambuf {
public:
    explicit LxHttpStreamBuf(const icu::UnicodeString& url);
    ~LxHttpStreamBuf() override;

    // True when the server answered with a status of 200 to 299.
    bool is_open() const { return !buffer_.empty(); }
    const icu::UnicodeString& getContentType() const { return contentType_; }
    // Why it is not open; may be empty.
    const icu::UnicodeString& getErrorText() const { return errorText_; }

protected:
    int_type underflow() override;

private:
    std::unique_ptr<quillmark::HttpDownload> download_;
    std::vector<char> buffer_;  // begins with the last characters read, for putting them back
    icu::UnicodeString contentType_;
    icu::UnicodeString errorText_;
};

class TRELCOMMON_EXPORT LxHttpStream : public std::istream {
public:
    explicit LxHttpStream(const icu::UnicodeString& url) : std::istream(nullptr), buffer_(url) {
        std::istream::rdbuf(&buffer_);
    }

    const LxHttpStreamBuf* rdbuf() const { return &buffer_; }

private:
    LxHttpStreamBuf buffer_;
};

}  // namespace TrelCommon
