#pragma once

#include <cstddef>
#include <cstdint>
#include <deque>
#include <istream>
#include <memory>
#include <streambuf>
#include <string>
#include <string_view>

#include "common/export.h"

namespace TrelCommon {

// The buffer of LxMemStream: its data is in a chain of blocks of the same size. Blocks never move, so
// pointers into them stay valid as long as the blocks are kept. Data can come from other streams, the
// sources. A new block is filled from them only when an operation needs it. Positions count from the first
// block that is still kept.
class TRELCOMMON_EXPORT LxMemStreamBuf : public std::streambuf {
public:
    LxMemStreamBuf(std::istream* source, unsigned int blockSize, bool ownSource);
    LxMemStreamBuf(const LxMemStreamBuf& other);  // copies the settings only, neither data nor sources
    ~LxMemStreamBuf() override;
    LxMemStreamBuf& operator=(const LxMemStreamBuf&) = delete;

    // When `keep` is false, only the last two blocks are kept while the data is read in order. Seeks,
    // searches and writes still keep all blocks that they load. These blocks are freed when the reading goes
    // on and needs a new block.
    void setKeepMemory(bool keep) { keepMemory_ = keep; }
    // Adds a source. Its bytes follow the data that is already there, and the bytes of earlier sources. When
    // an earlier source has ended in an error, the new source is ignored. An owned source is deleted when it
    // is no longer needed.
    void setSource(std::istream* source, bool ownSource);
    unsigned int getGrowBytes() const { return blockSize_; }
    void setGrowBytes(unsigned int blockSize);  // has an effect only while there is no block

    std::int64_t length();  // reads all sources
    // True when a source has ended in an error: the data stops there, but it isn't complete.
    bool isCutOff() const { return cutOff_; }

    void remove();                 // empties the buffer and forgets the sources
    void trim(std::int64_t size);  // cuts the data to this size; a larger size changes nothing
    void abandonBuffer();          // frees the blocks in front of the block with the read position

    // Looks for `pattern` from the read position on, and moves the read position to the first byte of
    // `pattern`. Returns false, and keeps the position, when `pattern` isn't found. With length 0, `pattern`
    // is a C string.
    bool searchSeek(const char* pattern, unsigned int length);
    // Moves the read position behind `pattern` when `pattern` stands right at the read position. Otherwise
    // returns false, and keeps the position. With length 0, `pattern` is a C string.
    bool skipSeek(const char* pattern, unsigned int length);
    void seekEOL();  // moves to the start of the next line that isn't empty, or to the end

    unsigned int getRemains() const { return static_cast<unsigned int>(egptr() - gptr()); }
    // Points `bytes` to the next bytes, moves the read position behind them, and returns their number, at
    // most the size of a block. Returns 0 at the end.
    unsigned int getBuffer(const char*& bytes);
    void appendToString(std::string& text);
    // Writes up to `maximum` bytes of `in` at the write position, and returns their number.
    std::int64_t copyStream(std::istream& in, std::int64_t maximum);

protected:
    int_type underflow() override;
    std::streamsize xsgetn(char* target, std::streamsize size) override;
    int_type overflow(int_type character) override;
    int_type pbackfail(int_type character) override;
    pos_type seekoff(off_type offset, std::ios_base::seekdir direction,
                     std::ios_base::openmode which) override;
    pos_type seekpos(pos_type position, std::ios_base::openmode which) override;

private:
    friend class LxMemStream;

    struct Source {
        Source(std::istream* source, bool own) : stream(source), owner(own ? source : nullptr) {}
        std::istream* stream;
        std::unique_ptr<std::istream> owner;
    };
    // The place of a byte in the data. The offset may be the end of the block.
    struct Place {
        std::size_t block;
        std::size_t offset;
    };

    void appendBuffer(bool allocate);
    void fillLastBlock();
    void dropFront(std::size_t count);
    void flushBuffer();
    void loadAll();

    std::size_t validBytes(std::size_t block) const;
    std::int64_t loadedLength() const;
    std::int64_t position(Place place) const;
    Place readPlace() const { return {readBlock_, static_cast<std::size_t>(gptr() - eback())}; }
    Place writePlace() const { return {writeBlock_, static_cast<std::size_t>(pptr() - pbase())}; }
    std::int64_t readPosition() const { return eback() ? position(readPlace()) : 0; }
    std::int64_t writePosition() const { return pbase() ? position(writePlace()) : 0; }

    void readFrom(Place place);
    void writeFrom(Place place);
    bool load(std::int64_t position);
    std::int64_t moveTo(std::int64_t position, std::ios_base::openmode which);
    Place startReading();
    bool findByte(Place& place);
    bool passText(Place& place, std::string_view text);
    void copyContent(LxMemStreamBuf& other);

    std::deque<std::unique_ptr<char[]>> blocks_;  // all blocks except the last are full
    std::size_t used_ = 0;                        // valid bytes of the last block
    std::deque<Source> sources_;                  // while there are sources, the last block is full, too
    std::size_t readBlock_ = 0;                   // the block of the get area, if there is one
    std::size_t writeBlock_ = 0;                  // the same for the put area
    unsigned int blockSize_;
    bool keepMemory_ = true;
    bool cutOff_ = false;
    std::ios* stream_ = nullptr;  // the stream that uses this buffer
};

}  // namespace TrelCommon
