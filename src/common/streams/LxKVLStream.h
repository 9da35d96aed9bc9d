#pragma once

#include <unicode/unistr.h>

#include <istream>
#include <memory>
#include <span>

#include "common/streams/PieceStreamBuf.h"

struct CconvContext;

namespace TrelCommon {

// Reads text in a character set such as Shift_JIS from another stream, and gives this text as UTF-16: two
// bytes for each unit, the lower byte first. Invalid bytes are left out, but in UTF-8 they can also become
// wrong characters. In ISO-2022-JP, only the first byte of an unknown escape sequence is left out. When the
// source ends in an error, this stream gets badbit behind the last character. When `charset` is null,
// detectEncoding() guesses the character set, and the source must be able to go back to its start. When the
// guess is ASCII, the text is read as UTF-8. The stream isn't open, and is empty, when the character set is
// unknown or no tables of character sets are installed.
class TRELCOMMON_EXPORT LxKVLStreamBuf : public PieceStreamBuf {
public:
    LxKVLStreamBuf(std::istream* source, const char* charset);  // the source must outlive this object
    ~LxKVLStreamBuf() override;
    LxKVLStreamBuf(const LxKVLStreamBuf&) = delete;
    LxKVLStreamBuf& operator=(const LxKVLStreamBuf&) = delete;

    bool is_open() const { return context_ != nullptr; }

protected:
    std::span<const std::uint8_t> nextPiece() override;

private:
    void fillRaw();

    std::istream* source_;
    std::unique_ptr<CconvContext> context_;
    std::unique_ptr<char[]> raw_;
    std::unique_ptr<char[]> decoded_;
};

class TRELCOMMON_EXPORT LxKVLStream : public std::istream {
public:
    LxKVLStream(std::istream* source, const char* charset) : std::istream(nullptr), buffer_(source, charset) {
        buffer_.reportTo(this);
        rdbuf(&buffer_);
    }

    bool is_open() const { return buffer_.is_open(); }

    // Guesses the character set, and sets the stream back to its start. Returns false when no character set
    // fits. When the text has an XML declaration, the declaration decides. Otherwise the guess is good only
    // for Unicode, ASCII and Japanese character sets. For a text in any other character set, such as German
    // in Latin-1, the guess may be wrong.
    static bool detectEncoding(std::istream* stream, icu::UnicodeString& charset, bool& bigEndian);
    static bool detectEncoding(const char* uri, icu::UnicodeString& charset, bool& bigEndian);

    // Sets the folder with the tables of the character sets. Call this function before any character set is
    // used.
    static void setKVLTablePath(const icu::UnicodeString& path);

private:
    LxKVLStreamBuf buffer_;
};

}  // namespace TrelCommon
