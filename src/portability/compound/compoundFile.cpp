// How a file is opened: first the header is read, then the FAT, which tells the next sector for each sector.
// The FAT leads to the other tables: the FAT of the mini sectors, the directory and the sectors of the mini
// stream.
#include "portability/compound/compoundFile.h"

#include <algorithm>

#include "platform/storedNumber.h"

namespace quillmark {

namespace {

constexpr std::size_t headerSize = 512;
constexpr std::size_t idsInHeader = 109;

bool isEnd(std::uint32_t sector) {
    // The last two numbers are wrong, but some programs write them.
    return sector == endOfChain || sector == 0xFFFFFFFD || sector == 0xCFFFFFFE;
}

// When a chain leads back to itself, cuts it in front of the first sector that comes again.
void cutLoop(std::vector<std::uint32_t>& sectors, std::size_t tableSize) {
    // Each sector serves as an index here, so it must be below `tableSize`; chain() adds no
    // others. The chain 5, 6, 7, 6 becomes 5, 6, 7.
    std::vector<bool> seen(tableSize);
    const auto again = std::ranges::find_if(sectors, [&](std::uint32_t sector) {
        const bool wasSeen = seen[sector];
        seen[sector] = true;
        return wasSeen;
    });
    sectors.erase(again, sectors.end());
}

}  // namespace

ByteSource::~ByteSource() = default;

// Returns fewer bytes than asked at the end of the data, which readSector() takes as a failure.
std::size_t MemorySource::read(std::int64_t offset, std::span<std::uint8_t> bytes) {
    if (offset < 0 || offset >= size()) {
        return 0;
    }
    const auto found = bytes_.subspan(static_cast<std::size_t>(offset));
    const std::size_t length = std::min(found.size(), bytes.size());
    std::copy_n(found.data(), length, bytes.data());  // quicker than a copy between spans
    return length;
}

std::unique_ptr<CompoundFile> CompoundFile::open(ByteSource& source, ByteOrder order) {
    std::unique_ptr<CompoundFile> file(new CompoundFile(source));
    std::vector<std::uint32_t> fatIds;
    if (!file->readHeader(order, fatIds) || !file->readFat(std::move(fatIds))) {
        return nullptr;
    }
    const CompoundHeader& header = file->header_;
    if (header.miniFatSectors > 0) {
        SectorChain chain = file->chain(header.firstMiniFatSector, false);
        std::vector<std::uint8_t> bytes;
        if (chain.sectors.size() < header.miniFatSectors) {
            return nullptr;
        }
        chain.sectors.resize(header.miniFatSectors);
        if (!file->readChain(chain, bytes)) {
            return nullptr;
        }
        file->appendNumbers(bytes, file->miniFat_);
    }
    const SectorChain chain = file->chain(header.firstDirectorySector, false);
    if (chain.sectors.empty() || !chain.isWhole || !file->readChain(chain, file->directory_)) {
        return nullptr;
    }
    bool hasRoot = false;
    for (std::size_t id = 0; id < file->entryCount(); ++id) {
        const CompoundEntry entry = file->entry(id);
        // `nameLength` counts bytes, and each unit of the name has two. After this check, a reader
        // of the name can rely on a length that stays within the array.
        if (entry.nameLength > 2 * entry.name.size()) {
            return nullptr;
        }
        // Only the first root counts. Its chain names the sectors in which the mini sectors lie,
        // so without a root this list stays empty and locate() finds no place for small streams.
        if (!hasRoot && entry.type == CompoundEntry::root) {
            hasRoot = true;
            file->miniStream_ = file->chain(entry.start, false).sectors;
        }
    }
    return file;
}

bool CompoundFile::readHeader(ByteOrder order, std::vector<std::uint32_t>& fatIds) {
    constexpr std::array<std::uint8_t, 8> signature = {0xD0, 0xCF, 0x11, 0xE0, 0xA1, 0xB1, 0x1A, 0xE1};
    std::array<std::uint8_t, headerSize> bytes{};
    if (source_.read(0, bytes) != bytes.size() ||
        !std::ranges::equal(signature, std::span(bytes).first(signature.size()))) {
        return false;
    }
    // `number` takes the byte order from the header record, so it must be settled before the first
    // use. The mark 0xFFFE means little-endian and any other value big-endian, but only if the
    // caller leaves the choice to the header.
    header_.isBigEndian =
        order == ByteOrder::asHeaderSays && storedNumber<std::uint16_t>(bytes, 0x1C) != 0xFFFE;
    const auto number = [&](std::size_t offset) {
        return storedNumber<std::uint32_t>(bytes, offset, header_.isBigEndian);
    };
    header_.majorVersion = {bytes[0x1A], bytes[0x1B]};
    header_.sectorShift = storedNumber<std::uint16_t>(bytes, 0x1E, header_.isBigEndian);
    header_.miniShift = storedNumber<std::uint16_t>(bytes, 0x20, header_.isBigEndian);
    header_.fatSectors = number(0x2C);
    header_.firstDirectorySector = number(0x30);
    header_.miniCutoff = number(0x38);
    header_.firstMiniFatSector = number(0x3C);
    header_.miniFatSectors = number(0x40);
    header_.firstDifatSector = number(0x44);
    header_.difatSectors = number(0x48);
    // Sectors have 128 to 65536 bytes, so numbers of 4 bytes fill them without a rest. A mini
    // sector is never larger than a sector and so lies within a single one, as locate() expects.
    if (header_.sectorShift < 7 || header_.sectorShift > 16 || header_.miniShift < 2 ||
        header_.miniShift > header_.sectorShift) {
        return false;
    }
    const auto fileSize = static_cast<std::uint64_t>(std::max<std::int64_t>(source_.size(), 0));
    // Rounds up, so a partial last sector counts: with sectors of 512 bytes, a file of 1600 bytes
    // has 4 places, which makes 3 sectors behind the header.
    const std::uint64_t places = (fileSize + header_.sectorSize() - 1) >> header_.sectorShift;
    sectorCount_ = places > 0 ? places - 1 : 0;  // the first place is that of the header
    if (header_.fatSectors > sectorCount_ || header_.miniFatSectors > sectorCount_ ||
        header_.difatSectors > sectorCount_) {
        return false;
    }
    for (std::size_t index = 0; index < std::min<std::size_t>(header_.fatSectors, idsInHeader); ++index) {
        fatIds.push_back(number(0x4C + 4 * index));
    }
    return true;
}

bool CompoundFile::readFat(std::vector<std::uint32_t> fatIds) {
    std::vector<std::uint8_t> bytes(header_.sectorSize());
    std::vector<std::uint32_t> visited;
    std::uint32_t sector = header_.firstDifatSector;
    // The header names at most 109 sectors of the FAT. Each sector read here names more: 127 and a
    // link when it has 512 bytes. Every round adds numbers, so the loop ends even when the links
    // form a circle, which the search for duplicates then finds.
    while (fatIds.size() < header_.fatSectors) {
        if (!readSector(sector, bytes)) {
            return false;
        }
        visited.push_back(sector);
        appendNumbers(bytes, fatIds);
        sector = fatIds.back();  // the last number leads to the next sector with such numbers
        fatIds.pop_back();
    }
    std::ranges::sort(visited);
    if (std::ranges::adjacent_find(visited) != visited.end()) {
        return false;
    }
    // The FAT needs only one number for each sector of the file: further FAT sectors aren't read.
    const std::uint64_t numbers = header_.sectorSize() / 4;
    // With 512 bytes, a sector holds 128 numbers, so a file of 1000 sectors needs (1000 + 127) /
    // 128 = 8 FAT sectors.
    const std::uint64_t useful = (sectorCount_ + numbers - 1) / numbers;
    fatIds.resize(std::min<std::uint64_t>(header_.fatSectors, useful));
    fat_.reserve(fatIds.size() * numbers);
    return std::ranges::all_of(fatIds, [&](std::uint32_t id) {
        const bool isRead = readSector(id, bytes);
        appendNumbers(bytes, fat_);
        return isRead;
    });
}

bool CompoundFile::readSector(std::uint32_t sector, std::span<std::uint8_t> bytes) {
    // The header takes the first place, so sector 0 begins at 1 << sectorShift. The cast comes
    // first because the sum and the shift could overflow in 32 bits. A partial sector at the end
    // of the file counts as unreadable.
    const std::int64_t offset = (static_cast<std::int64_t>(sector) + 1) << header_.sectorShift;
    return sector <= lastSector && source_.read(offset, bytes) == bytes.size();
}

bool CompoundFile::readChain(const SectorChain& chain, std::vector<std::uint8_t>& bytes) {
    // A small file may name thousands of sectors that it doesn't have.
    if (std::ranges::any_of(chain.sectors, [this](std::uint32_t id) { return id >= sectorCount_; })) {
        return false;
    }
    // The check above comes first, so that numbers beyond the file can't make this buffer huge.
    bytes.resize(chain.sectors.size() * header_.sectorSize());
    std::span<std::uint8_t> rest(bytes);
    return std::ranges::all_of(chain.sectors, [&](std::uint32_t sector) {
        const auto place = rest.first(header_.sectorSize());
        rest = rest.subspan(place.size());
        return readSector(sector, place);
    });
}

void CompoundFile::appendNumbers(std::span<const std::uint8_t> bytes,
                                 std::vector<std::uint32_t>& numbers) const {
    for (std::size_t offset = 0; offset < bytes.size(); offset += 4) {
        numbers.push_back(storedNumber<std::uint32_t>(bytes, offset, header_.isBigEndian));
    }
}

CompoundEntry CompoundEntry::parse(std::span<const std::uint8_t, storedSize> slot, bool isBigEndian,
                                   bool isVersion4) {
    const auto number = [&](std::size_t offset) {
        return storedNumber<std::uint32_t>(slot, offset, isBigEndian);
    };
    CompoundEntry entry;
    for (std::size_t index = 0; index < entry.name.size(); ++index) {
        entry.name[index] = storedNumber<std::uint16_t>(slot, 2 * index, isBigEndian);
    }
    entry.nameLength = storedNumber<std::uint16_t>(slot, 64, isBigEndian);
    entry.type = slot[66];
    entry.colour = slot[67];
    // A link of 0xFFFFFFFF becomes -1, which find() passes over.
    entry.left = static_cast<std::int32_t>(number(68));
    entry.right = static_cast<std::int32_t>(number(72));
    entry.child = static_cast<std::int32_t>(number(76));
    if (entry.isStorage()) {
        std::ranges::copy(slot.subspan(80, 16), entry.classId.begin());
    }
    if (entry.type == CompoundEntry::stream || entry.type == CompoundEntry::root) {
        // Before version 4, only four bytes of the size are used. The limit keeps a huge value
        // from turning negative.
        const auto size = isVersion4 ? storedNumber<std::uint64_t>(slot, 120, isBigEndian) : number(120);
        entry.start = number(116);
        entry.size = static_cast<std::int64_t>(std::min<std::uint64_t>(size, INT64_MAX));
    }
    return entry;
}

// `id` must be below entryCount(); the callers here keep to that.
CompoundEntry CompoundFile::entry(std::size_t id) const {
    const auto slot = std::span(directory_).subspan(id * CompoundEntry::storedSize);
    return CompoundEntry::parse(slot.first<CompoundEntry::storedSize>(), header_.isBigEndian,
                                header_.isVersion4());
}

// Walks the tree of siblings from `child` with its own stack, in the order entry, left, right, and
// returns the first wanted ID or -1. The order of the names isn't used, so a badly sorted tree is
// still searched in full. Visited entries are passed over, so links in a circle can't keep the
// loop running.
std::int32_t CompoundFile::find(std::int32_t child, const std::function<bool(std::size_t)>& isWanted) const {
    std::vector<bool> visited(entryCount());
    std::vector<std::int32_t> waiting = {child};
    while (!waiting.empty()) {
        const std::int32_t id = waiting.back();
        waiting.pop_back();
        const auto index = static_cast<std::size_t>(id);
        if (id < 0 || index >= visited.size() || visited[index]) {
            continue;
        }
        visited[index] = true;
        if (isWanted(index)) {
            return id;
        }
        const CompoundEntry found = entry(index);
        waiting.push_back(found.right);
        waiting.push_back(found.left);
    }
    return -1;
}

std::uint32_t CompoundFile::next(std::uint32_t sector, bool isMini) const {
    const std::vector<std::uint32_t>& table = isMini ? miniFat_ : fat_;
    return sector < table.size() ? table[sector] : noSector;
}

SectorChain CompoundFile::chain(std::uint32_t start, bool isMini) const {
    const std::vector<std::uint32_t>& table = isMini ? miniFat_ : fat_;
    SectorChain result;
    std::uint32_t sector = start;
    // Without a repeat, a chain has at most as many sectors as the table, so one more proves a
    // loop. In a table of 4 where 0 leads to 1, 1 to 2 and 2 back to 1, the list grows to 0, 1, 2,
    // 1, 2, and cutLoop() leaves 0, 1, 2. Such a chain isn't whole, since it stopped at an
    // ordinary sector.
    while (sector < table.size() && result.sectors.size() <= table.size()) {
        result.sectors.push_back(sector);
        sector = table[sector];
    }
    result.isWhole = isEnd(sector);
    if (result.sectors.size() > table.size()) {
        cutLoop(result.sectors, table.size());
    }
    return result;
}

// Streams below the cutoff lie in mini sectors, and their start is then an index in the mini FAT.
// An empty stream gets no chain, whatever its start says. The stream keeps a pointer to the file,
// which must live longer.
CompoundStream::CompoundStream(CompoundFile& file, const CompoundEntry& entry)
    : file_(&file), size_(entry.size), isMini_(entry.size < file.header().miniCutoff) {
    if (size_ > 0) {
        chain_ = file.chain(entry.start, isMini_);
    }
}

// Turns a position in the stream into an offset in the file, or returns nothing when the chain is
// too short. `position` must not be negative.
std::optional<std::int64_t> CompoundStream::locate(std::int64_t position) const {
    const CompoundHeader& header = file_->header();
    const auto place = static_cast<std::uint64_t>(position);
    const std::uint64_t index = place >> (isMini_ ? header.miniShift : header.sectorShift);
    if (index >= chain_.sectors.size()) {
        return std::nullopt;
    }
    std::uint64_t sector = chain_.sectors[index];
    std::uint64_t within = place & ((isMini_ ? header.miniSize() : header.sectorSize()) - 1);
    if (isMini_) {
        // Mini sectors are counted within the mini stream, which is itself spread over sectors.
        // With shifts of 6 and 9, position 100 is byte 36 of the second mini sector. If that has
        // the number 10, this is byte 10 * 64 + 36 = 676 of the mini stream, or byte 164 of its
        // second sector. If that is sector 20, the offset is 21 * 512 + 164 = 10916.
        within += sector << header.miniShift;
        sector = within >> header.sectorShift;
        if (sector >= file_->miniStream_.size()) {
            return std::nullopt;
        }
        sector = file_->miniStream_[sector];
        within &= header.sectorSize() - 1;
    }
    return static_cast<std::int64_t>(((sector + 1) << header.sectorShift) + within);
}

// Returns fewer bytes than asked at the end of the stream, and also when the chain or the file
// ends too early.
std::size_t CompoundStream::read(std::int64_t position, std::span<std::uint8_t> bytes) const {
    if (position < 0 || position >= size_) {
        return 0;
    }
    const auto unit =
        static_cast<std::int64_t>(isMini_ ? file_->header().miniSize() : file_->header().sectorSize());
    const std::int64_t wanted = std::min(size_ - position, static_cast<std::int64_t>(bytes.size()));
    std::int64_t done = 0;
    while (done < wanted) {
        const std::int64_t from = position + done;
        const std::optional<std::int64_t> offset = locate(from);
        if (!offset) {
            break;
        }
        // Sectors that follow each other in the file are read together.
        std::int64_t length = unit - from % unit;
        // With the sectors 7, 8 and 20 of 512 bytes, the first two are read at once from offset
        // 4096, and the last one alone from 10752. The length grows by whole units, so it is cut
        // to the wanted number afterwards.
        while (done + length < wanted && locate(from + length) == *offset + length) {
            length += unit;
        }
        length = std::min(length, wanted - done);
        const std::size_t count = file_->source_.read(
            *offset, bytes.subspan(static_cast<std::size_t>(done), static_cast<std::size_t>(length)));
        done += static_cast<std::int64_t>(count);
        if (count < static_cast<std::size_t>(length)) {
            break;
        }
    }
    return static_cast<std::size_t>(done);
}

}  // namespace quillmark
