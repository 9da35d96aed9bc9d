#pragma once

#include <cstdint>
#include <iostream>
#include <string>

#include "common/streams/LxMemStreamBuf.h"

namespace TrelCommon {

// A stream in memory. It can take its data from other streams, its sources. They are read only as far as
// needed, and their data can then be read again from any position. Without a source, data is written to the
// stream and then read back. Reading and writing have separate positions. Both begin at 0, so the first write
// replaces the first bytes of the sources' data. Callers rely on it. When a source ends in an error, the
// bytes that arrived can still be read. Reading further, seeking to the end and asking for the length then
// fail or set badbit, so that incomplete data never looks complete.
class TRELCOMMON_EXPORT LxMemStream : public std::iostream {
public:
    explicit LxMemStream(std::istream* source = nullptr, unsigned int blockSize = 8192,
                         bool ownSource = false);
    // Copies all the data and both positions. For this, `other` reads its sources to their end.
    LxMemStream(const LxMemStream& other);
    ~LxMemStream() override;
    LxMemStream& operator=(const LxMemStream&) = delete;

    std::int64_t length() const;
    std::int64_t size() const { return length(); }
    bool isEmpty() const { return length() == 0; }
    bool empty() const { return isEmpty(); }

    void remove();
    LxMemStream& erase();
    LxMemStream& append(const std::string& bytes);
    LxMemStream& operator+=(const std::string& bytes) { return append(bytes); }
    LxMemStream& writeStr(const char* text);
    void close() const {}  // no effect

    // See LxMemStreamBuf for these functions.
    void setKeepMemory(bool keep) { buffer_.setKeepMemory(keep); }
    void setSource(std::istream* source, bool ownSource) { buffer_.setSource(source, ownSource); }
    void setGrowBytes(unsigned int blockSize) { buffer_.setGrowBytes(blockSize); }
    bool searchSeek(const char* pattern, unsigned int patternLength = 0) {
        return buffer_.searchSeek(pattern, patternLength);
    }
    bool skipSeek(const char* pattern, unsigned int patternLength = 0) {
        return buffer_.skipSeek(pattern, patternLength);
    }
    void seekEOL() { buffer_.seekEOL(); }
    std::int64_t copyStream(std::istream& source, std::int64_t maximum) {
        return buffer_.copyStream(source, maximum);
    }
    void abandonBuffer() { buffer_.abandonBuffer(); }
    void trim(std::int64_t newSize) { buffer_.trim(newSize); }
    unsigned int getBuffer(const char*& bytes);
    void appendToString(std::string& text);

private:
    void tellCutOff() const;

    mutable LxMemStreamBuf buffer_;  // mutable, since asking for the length reads the sources
};

}  // namespace TrelCommon
