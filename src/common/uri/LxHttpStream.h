#pragma once

#include <unicode/unistr.h>

#include <istream>
#include <memory>
#include <span>
#include <vector>

#include "common/streams/PieceStreamBuf.h"

namespace quillmark {
class HttpDownload;
}

namespace TrelCommon {

struct AddressUse;

// Reads the data at a web address. The data is downloaded while it is read. When a transfer breaks off, the
// stream gives all bytes that arrived and then gets badbit, so that incomplete data never looks complete.
class TRELCOMMON_EXPORT LxHttpStreamBuf : public PieceStreamBuf {
public:
    explicit LxHttpStreamBuf(const icu::UnicodeString& url);
    ~LxHttpStreamBuf() override;

    // True when the server answered with a status of 200 to 299.
    bool is_open() const { return !piece_.empty(); }
    const icu::UnicodeString& getContentType() const { return contentType_; }
    // Why the stream is not open; may be empty.
    const icu::UnicodeString& getErrorText() const { return errorText_; }

protected:
    std::span<const std::uint8_t> nextPiece() override;

private:
    friend class LxHttpStream;

    TRELCOMMON_NO_EXPORT LxHttpStreamBuf(const icu::UnicodeString& url, const icu::UnicodeString& folder);

    std::unique_ptr<quillmark::HttpDownload> download_;
    std::vector<char> piece_;
    icu::UnicodeString contentType_;
    icu::UnicodeString errorText_;
    icu::UnicodeString redirectedTo_;
    bool hasLeftFolder_ = false;
};

class TRELCOMMON_EXPORT LxHttpStream : public std::istream {
public:
    explicit LxHttpStream(const icu::UnicodeString& url) : std::istream(nullptr), buffer_(url) {
        buffer_.reportTo(this);
        std::istream::rdbuf(&buffer_);
    }

    const LxHttpStreamBuf* rdbuf() const { return &buffer_; }

private:
    friend std::unique_ptr<std::istream> openWebAddress(const icu::UnicodeString& url, const AddressUse& use);

    // Redirects may only lead to the folder of the address `folder`, or anywhere when it is empty.
    LxHttpStream(const icu::UnicodeString& url, const icu::UnicodeString& folder)
        : std::istream(nullptr), buffer_(url, folder) {
        buffer_.reportTo(this);
        std::istream::rdbuf(&buffer_);
    }
    const icu::UnicodeString& redirectedTo() const { return buffer_.redirectedTo_; }
    bool hasLeftFolder() const { return buffer_.hasLeftFolder_; }  // so the stream isn't open

    LxHttpStreamBuf buffer_;
};

}  // namespace TrelCommon
