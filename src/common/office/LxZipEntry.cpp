#include "common/office/LxZipEntry.h"

#include <zlib.h>

#include <algorithm>
#include <array>
#include <string>

#include "common/office/zipRecords.h"
#include "common/uri/uriText.h"
#include "platform/silentStream.h"
#include "platform/storedNumber.h"
#include "platform/textEncoding.h"

namespace TrelCommon {

namespace {

constexpr std::uint16_t encryptedFlag = 1;
constexpr std::uint16_t sizesBehindFlag = 8;
constexpr std::uint16_t utf8Flag = 0x800;
constexpr std::size_t localHeaderSize = 30;

using quillmark::storedNumber;

// Names must stay different, or a member would get the content of another one. So bytes that aren't valid are
// read in the code page that Windows uses for archives in Western Europe. It has a letter for each byte.
icu::UnicodeString decodeName(std::string_view bytes, bool isUtf8) {
    const auto name = quillmark::decodeText(bytes, isUtf8 ? "UTF-8" : quillmark::narrowEncoding(),
                                            quillmark::Unmappable::refuse);
    return uriText::toText(name ? *name : quillmark::decodeText(bytes, "ibm-850").value_or(std::u16string()));
}

// Packers may write the name in Unicode beside the old one. `field` has a version, the checksum of the old
// name and the name in UTF-8. The checksum differs when a program has changed only the old name.
std::optional<std::string_view> unicodeName(std::span<const std::uint8_t> field, const std::string& oldName) {
    constexpr std::size_t nameStart = 5;
    const auto* const old = reinterpret_cast<const Bytef*>(oldName.data());
    if (field.size() <= nameStart || field[0] != 1 ||
        storedNumber<std::uint32_t>(field, 1) != crc32_z(0, old, oldName.size())) {
        return std::nullopt;
    }
    const auto name = field.subspan(nameStart);
    return std::string_view(reinterpret_cast<const char*>(name.data()), name.size());
}

}  // namespace

std::size_t readRecord(std::istream& stream, std::span<std::uint8_t> bytes) {
    stream.read(reinterpret_cast<char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
    return static_cast<std::size_t>(stream.gcount());
}

bool moveTo(std::istream& stream, std::int64_t position) {
    if (stream.bad() || position < 0) {
        return false;
    }
    stream.clear();
    return stream.seekg(position).good();
}

std::int64_t lengthOf(std::istream& stream) {
    if (stream.bad()) {
        return -1;
    }
    stream.clear();
    return stream.seekg(0, std::ios_base::end).tellg();
}

std::uint32_t LxZipEntry::getSignature(std::istream& stream) {
    const quillmark::SilentStream silent(stream);
    std::array<std::uint8_t, 4> bytes{};
    const std::istream::pos_type position = stream.tellg();
    if (readRecord(stream, bytes) != bytes.size()) {
        return 0;
    }
    stream.seekg(position);
    return storedNumber<std::uint32_t>(bytes, 0);
}

// Reads the fields that the header in front of a member has in common with a record of the directory, and
// then the name and the extra field. In large archives, the extra field has the numbers that are too large
// for their own fields. Returns `offset`, or the number that replaces it in the extra field.
std::uint64_t LxZipFileEntry::takeHeader(std::span<const std::uint8_t> fields, std::uint64_t offset) {
    constexpr std::uint32_t elsewhere = 0xFFFFFFFF;
    constexpr std::uint16_t largeNumbers = 1;
    constexpr std::uint16_t unicodeNameField = 0x7075;
    flags_ = storedNumber<std::uint16_t>(fields, 2);
    method_ = storedNumber<std::uint16_t>(fields, 4);
    checksum_ = storedNumber<std::uint32_t>(fields, 10);
    compressedSize_ = storedNumber<std::uint32_t>(fields, 14);
    size_ = storedNumber<std::uint32_t>(fields, 18);
    std::string name(storedNumber<std::uint16_t>(fields, 22), '\0');
    stream_->read(name.data(), static_cast<std::streamsize>(name.size()));
    name.resize(static_cast<std::size_t>(stream_->gcount()));
    name_ = decodeName(name, (flags_ & utf8Flag) != 0);

    std::vector<std::uint8_t> extra(storedNumber<std::uint16_t>(fields, 24));
    extra.resize(readRecord(*stream_, extra));
    std::span<const std::uint8_t> rest(extra);
    while (rest.size() >= 4) {
        const auto id = storedNumber<std::uint16_t>(rest, 0);
        const std::size_t length =
            std::min<std::size_t>(storedNumber<std::uint16_t>(rest, 2), rest.size() - 4);
        std::span<const std::uint8_t> numbers = rest.subspan(4, length);
        rest = rest.subspan(4 + length);
        if (const auto whole = id == unicodeNameField ? unicodeName(numbers, name) : std::nullopt) {
            name_ = decodeName(*whole, true);
        }
        for (std::uint64_t* const number : {&size_, &compressedSize_, &offset}) {
            if (id == largeNumbers && *number == elsewhere && numbers.size() >= 8) {
                *number = storedNumber<std::uint64_t>(numbers, 0);
                numbers = numbers.subspan(8);
            }
        }
    }
    return offset;
}

LxZipFileEntry::LxZipFileEntry(std::istream& stream) : LxZipEntry(stream), headerPosition_(stream.tellg()) {
    const quillmark::SilentStream silent(stream);
    std::array<std::uint8_t, localHeaderSize> header{};
    readRecord(stream, header);
    signature_ = storedNumber<std::uint32_t>(header, 0);
    takeHeader(std::span(header).subspan(4), 0);
    stream.seekg(static_cast<std::int64_t>(std::min<std::uint64_t>(compressedSize_, INT64_MAX)),
                 std::ios_base::cur);
}

LxZipFileEntry::~LxZipFileEntry() = default;

LxPtr<LxZipFileEntry> LxZipFileEntry::fromDirectory(std::istream& stream, std::int64_t shift) {
    std::array<std::uint8_t, directoryRecordSize> header{};
    if (readRecord(stream, header) != header.size() ||
        storedNumber<std::uint32_t>(header, 0) != directoryRecordSignature) {
        return {};
    }
    LxPtr<LxZipFileEntry> entry(new LxZipFileEntry(stream, 0));
    const std::uint64_t offset =
        entry->takeHeader(std::span(header).subspan(6), storedNumber<std::uint32_t>(header, 42));
    entry->signature_ = directoryRecordSignature;
    // An impossible position becomes -1, where no member is found.
    entry->headerPosition_ = offset > static_cast<std::uint64_t>(INT64_MAX - shift)
                                 ? -1
                                 : static_cast<std::int64_t>(offset) + shift;
    entry->flags_ &= static_cast<std::uint16_t>(~sizesBehindFlag);  // the directory has the sizes
    stream.seekg(storedNumber<std::uint16_t>(header, 32), std::ios_base::cur);
    return stream ? entry : LxPtr<LxZipFileEntry>();
}

bool LxZipFileEntry::load() {
    if (bytes_) {
        return true;
    }
    const quillmark::SilentStream silent(*stream_);
    std::array<std::uint8_t, localHeaderSize> header{};
    const std::int64_t end = lengthOf(*stream_);
    if (!moveTo(*stream_, headerPosition_) || readRecord(*stream_, header) != header.size() ||
        storedNumber<std::uint32_t>(header, 0) != memberSignature) {
        return false;
    }
    const std::int64_t start = headerPosition_ + static_cast<std::int64_t>(localHeaderSize) +
                               storedNumber<std::uint16_t>(header, 26) +
                               storedNumber<std::uint16_t>(header, 28);
    if (start > end || !moveTo(*stream_, start)) {
        return false;
    }
    const auto there = static_cast<std::uint64_t>(end - start);
    const std::size_t length = static_cast<std::size_t>(std::min(compressedSize_, there));
    auto bytes = std::make_shared_for_overwrite<std::uint8_t[]>(length);
    loaded_ = readRecord(*stream_, {bytes.get(), length});
    bytes_ = std::move(bytes);
    return true;
}

std::optional<PackedContent> LxZipFileEntry::content(bool unpacked) {
    // The size of a member with this flag is stored behind the member. So the end of the member can't be
    // found without the directory.
    if ((flags_ & sizesBehindFlag) != 0 || !load()) {
        return std::nullopt;
    }
    PackedContent content;
    content.owner = bytes_;
    content.bytes = {bytes_.get(), loaded_};
    content.isDeflated = unpacked && method_ == DEFLATED;
    content.size = unpacked ? size_ : compressedSize_;
    if (unpacked) {
        content.checksum = checksum_;
    }
    return content;
}

std::istream* LxZipFileEntry::getCompressedStream(bool copy) {
    if (!copy && compressedStream_) {
        compressedStream_->reset();
        return compressedStream_.get();
    }
    std::optional<PackedContent> bytes = content(false);
    if (!bytes) {
        return nullptr;
    }
    auto stream = std::make_unique<LxInflaterStream>(std::move(*bytes));
    return copy ? stream.release() : (compressedStream_ = std::move(stream)).get();
}

std::istream* LxZipFileEntry::getUncompressedStream(bool copy) {
    if (!copy && uncompressedStream_) {
        uncompressedStream_->reset();
        return uncompressedStream_.get();
    }
    auto stream = openPart(UINT64_MAX);
    if (!stream) {
        return nullptr;
    }
    return copy ? stream.release() : (uncompressedStream_ = std::move(stream)).get();
}

std::unique_ptr<LxInflaterStream> LxZipFileEntry::openPart(std::uint64_t limit) {
    const bool isReadable = (flags_ & encryptedFlag) == 0 && (method_ == STORED || method_ == DEFLATED);
    std::optional<PackedContent> bytes = isReadable ? content(true) : std::nullopt;
    if (!bytes) {
        return nullptr;
    }
    bytes->limit = limit;
    return std::make_unique<LxInflaterStream>(std::move(*bytes));
}

}  // namespace TrelCommon
