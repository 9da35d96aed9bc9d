#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "portability/export.h"

// Compound files contain storages and streams as a file system contains folders and files. Older office
// documents are such files. The bytes of a stream are in sectors. Small streams are in mini sectors, many of
// which fit into one sector.

namespace quillmark {

// The source from which the bytes of the file are read.
class KVL_EXPORT ByteSource {
public:
    virtual ~ByteSource();
    virtual std::int64_t size() = 0;
    // Returns the number of bytes that could be read.
    virtual std::size_t read(std::int64_t offset, std::span<std::uint8_t> bytes) = 0;
};

class KVL_EXPORT MemorySource : public ByteSource {
public:
    explicit MemorySource(std::span<const std::uint8_t> bytes) : bytes_(bytes) {}
    std::int64_t size() override { return static_cast<std::int64_t>(bytes_.size()); }
    std::size_t read(std::int64_t offset, std::span<std::uint8_t> bytes) override;

private:
    std::span<const std::uint8_t> bytes_;
};

// `lastSector` is the largest number that a sector can have. Larger numbers, such as `endOfChain`, mean that
// there is no sector.
constexpr std::uint32_t endOfChain = 0xFFFFFFFE;
constexpr std::uint32_t noSector = 0xFFFFFFFF;
constexpr std::uint32_t lastSector = 0xFFFFFFFA;

struct CompoundHeader {
    bool isBigEndian = false;
    std::array<std::uint8_t, 2> majorVersion{};  // its bytes in the order of the file
    std::uint16_t sectorShift = 0;
    std::uint16_t miniShift = 0;
    std::uint32_t fatSectors = 0;
    std::uint32_t firstDirectorySector = 0;
    std::uint32_t miniCutoff = 0;  // smaller streams are in mini sectors
    std::uint32_t firstMiniFatSector = 0;
    std::uint32_t miniFatSectors = 0;
    std::uint32_t firstDifatSector = 0;
    std::uint32_t difatSectors = 0;

    std::size_t sectorSize() const { return std::size_t{1} << sectorShift; }
    std::size_t miniSize() const { return std::size_t{1} << miniShift; }
    bool isVersion4() const { return majorVersion[isBigEndian ? 1 : 0] >= 4; }
};

struct KVL_EXPORT CompoundEntry {
    enum Type : std::uint8_t { unused = 0, storage = 1, stream = 2, root = 5 };
    static constexpr std::size_t storedSize = 128;

    // Sizes have 64 bits only in files of version 4; in older files the upper half may hold anything.
    static CompoundEntry parse(std::span<const std::uint8_t, storedSize> slot, bool isBigEndian,
                               bool isVersion4);

    std::uint16_t nameLength = 0;  // in bytes, with the terminator
    std::array<char16_t, 32> name{};
    std::uint8_t type = unused;
    std::uint8_t colour = 0;
    std::int32_t left = -1, right = -1, child = -1;  // the ids of other entries; -1 for none
    std::array<std::uint8_t, 16> classId{};
    std::uint32_t start = endOfChain;
    std::int64_t size = 0;

    bool isStorage() const { return type == storage || type == root; }
};

// The sectors of a stream, in order.
struct SectorChain {
    std::vector<std::uint32_t> sectors;
    bool isWhole = true;  // false when the chain is damaged, so that no end mark follows the last sector
};

class CompoundStream;

// Reads the tables of a compound file once. The bytes of a stream are read from the source only when somebody
// asks for them.
class KVL_EXPORT CompoundFile {
public:
    enum class ByteOrder { littleEndian, asHeaderSays };

    // Returns null when the source is no compound file, or is too damaged to be read. The source has to
    // outlive the result.
    static std::unique_ptr<CompoundFile> open(ByteSource& source, ByteOrder order);

    const CompoundHeader& header() const { return header_; }
    std::size_t entryCount() const { return directory_.size() / CompoundEntry::storedSize; }
    CompoundEntry entry(std::size_t id) const;

    // Searches the entries of one storage. `child` is the number that the entry of this storage has in its
    // field `child`. The order is: an entry, then the entries to its left, then those to its right. Returns
    // the first entry for which `isWanted` is true, or -1. Entries of storages inside the storage aren't
    // searched.
    std::int32_t find(std::int32_t child, const std::function<bool(std::size_t id)>& isWanted) const;

    // Returns the number that the file stores for a sector: the next sector of the chain, or `endOfChain` for
    // the last sector. Damaged files may have any other number there. When the file stores nothing for this
    // sector, the result is above `lastSector`.
    std::uint32_t next(std::uint32_t sector, bool isMini) const;
    SectorChain chain(std::uint32_t start, bool isMini) const;

private:
    friend class CompoundStream;

    explicit CompoundFile(ByteSource& source) : source_(source) {}
    bool readHeader(ByteOrder order, std::vector<std::uint32_t>& fatIds);
    bool readFat(std::vector<std::uint32_t> fatIds);
    bool readChain(const SectorChain& chain, std::vector<std::uint8_t>& bytes);
    bool readSector(std::uint32_t sector, std::span<std::uint8_t> bytes);
    void appendNumbers(std::span<const std::uint8_t> bytes, std::vector<std::uint32_t>& numbers) const;

    ByteSource& source_;
    CompoundHeader header_;
    std::uint64_t sectorCount_ = 0;  // the number of sectors in the file
    std::vector<std::uint32_t> fat_;
    std::vector<std::uint32_t> miniFat_;
    std::vector<std::uint8_t> directory_;
    std::vector<std::uint32_t> miniStream_;  // the sectors of the root entry, which contain the mini sectors
};

// The bytes of one stream.
class KVL_EXPORT CompoundStream {
public:
    // The entry must be a stream.
    CompoundStream(CompoundFile& file, const CompoundEntry& entry);

    std::int64_t size() const { return size_; }
    const SectorChain& chain() const { return chain_; }
    bool isMini() const { return isMini_; }
    // Returns the number of bytes that were read. There are fewer than wanted at the end of the stream, and
    // where its chain or the file breaks off.
    std::size_t read(std::int64_t position, std::span<std::uint8_t> bytes) const;
    // Converts a position in the stream to the position of the same byte in the file. Returns nothing when no
    // sector of the stream contains this byte.
    std::optional<std::int64_t> locate(std::int64_t position) const;

private:
    CompoundFile* file_;
    std::int64_t size_;
    bool isMini_;
    SectorChain chain_;
};

}  // namespace quillmark
