// How an archive is read: the end record tells where the directory is, and the directory lists the members.
// All offsets count from the start of the archive, but other bytes may stand in front of the archive in the
// file. The number of these bytes is the difference between the directory's place in the file and the offset
// that the end record has for the directory. An archive without a usable directory is read from member to
// member.
#include "common/office/LxZipFile.h"

#include <algorithm>
#include <array>
#include <limits>
#include <optional>
#include <utility>

#include "common/base/sharedTexts.h"
#include "common/office/zipRecords.h"
#include "common/streams/LxFileStream.h"
#include "common/uri/LxUri.h"
#include "common/uri/uriText.h"
#include "platform/paths.h"
#include "platform/silentStream.h"
#include "platform/storedNumber.h"

namespace TrelCommon {

namespace {

using quillmark::storedNumber;

constexpr std::size_t endSize = 22;

std::unique_ptr<std::istream> openFile(const char* path) {
    return std::make_unique<LxIFileStream>(path);
}

std::unique_ptr<std::istream> openFile(const icu::UnicodeString& path) {
    const std::optional<std::string> bytes = quillmark::pathFromUtf16(uriText::view(path));
    return openFile(bytes ? bytes->c_str() : "");
}

struct Directory {
    std::uint64_t count = 0;
    std::uint64_t size = 0;
    std::uint64_t offset = 0;
    std::int64_t end = 0;  // the position in the file where the directory ends
};

// Large archives have a second end record, which has room for larger numbers. In the file, the second
// record comes first, then a pointer to it, and then the usual end record.
void readLargeEnd(std::istream& stream, Directory& directory) {
    constexpr std::int64_t pointerSize = 20;
    constexpr std::int64_t recordSize = 56;
    std::array<std::uint8_t, recordSize + pointerSize> bytes{};
    const std::int64_t start = directory.end - static_cast<std::int64_t>(bytes.size());
    if (moveTo(stream, start) && readRecord(stream, bytes) == bytes.size() &&
        storedNumber<std::uint32_t>(bytes, 0) == 0x06064B50 &&
        storedNumber<std::uint32_t>(bytes, recordSize) == 0x07064B50) {
        directory = {storedNumber<std::uint64_t>(bytes, 32), storedNumber<std::uint64_t>(bytes, 40),
                     storedNumber<std::uint64_t>(bytes, 48), start};
    }
}

}  // namespace

LxZipFile::~LxZipFile() = default;

void LxZipFile::open(const UnicodeString& path) {
    open(openFile(path).release(), true);
}

void LxZipFile::open(const char* path) {
    open(openFile(path).release(), true);
}

void LxZipFile::open(std::istream* stream, bool ownStream) {
    entriesByName_.clear();
    entries_.clear();
    hasContentTypes_ = false;
    relationships_ = {};
    owner_.reset(ownStream ? stream : nullptr);
    stream_ = stream;
    if (stream_) {
        init();
    }
}

void LxZipFile::init() {
    const quillmark::SilentStream silent(*stream_);
    const std::int64_t start = stream_->tellg();
    if (!readDirectory()) {
        entries_.clear();
        if (moveTo(*stream_, start)) {
            walkMembers();
        }
    }
    for (const LxPtr<LxZipFileEntry>& entry : entries_) {
        entriesByName_.emplace(entry->getFileName(), entry.get());
    }
}

bool LxZipFile::readDirectory() {
    constexpr std::int64_t longestComment = 65535;
    const std::int64_t length = lengthOf(*stream_);
    const std::int64_t start =
        std::max<std::int64_t>(0, length - longestComment - static_cast<std::int64_t>(endSize));
    std::vector<std::uint8_t> tail(static_cast<std::size_t>(std::max<std::int64_t>(0, length - start)));
    if (tail.size() < endSize || !moveTo(*stream_, start) || readRecord(*stream_, tail) != tail.size()) {
        return false;
    }
    // Takes the last end record whose directory can be read. The comment behind the real end record may hold
    // anything, even bytes that look like another end record. The search gives up after 4 directories that
    // had readable entries, but also damage. A comment could be full of end records, and each of them could
    // lead to a long directory.
    int attempts = 4;
    for (std::size_t at = tail.size() - endSize + 1; at-- > 0 && attempts > 0;) {
        if (storedNumber<std::uint32_t>(tail, at) == endSignature) {
            if (readDirectoryBefore(start + static_cast<std::int64_t>(at))) {
                return true;
            }
            attempts -= entries_.empty() ? 0 : 1;
        }
    }
    return false;
}

bool LxZipFile::readDirectoryBefore(std::int64_t endPosition) {
    entries_.clear();
    std::array<std::uint8_t, endSize> end{};
    if (!moveTo(*stream_, endPosition) || readRecord(*stream_, end) != end.size()) {
        return false;
    }
    Directory directory = {storedNumber<std::uint16_t>(end, 10), storedNumber<std::uint32_t>(end, 12),
                           storedNumber<std::uint32_t>(end, 16), endPosition};
    readLargeEnd(*stream_, directory);
    const auto before = static_cast<std::uint64_t>(directory.end);
    if (directory.size > before || directory.offset > before - directory.size ||
        directory.count > directory.size / directoryRecordSize) {
        return false;
    }
    const auto start = static_cast<std::int64_t>(before - directory.size);
    const std::int64_t shift = start - static_cast<std::int64_t>(directory.offset);
    if (!moveTo(*stream_, start)) {
        return false;
    }
    for (std::uint64_t index = 0; index < directory.count; ++index) {
        LxPtr<LxZipFileEntry> entry = LxZipFileEntry::fromDirectory(*stream_, shift);
        if (!entry) {
            return false;
        }
        entries_.push_back(std::move(entry));
    }
    std::ranges::stable_sort(entries_, {}, [](const auto& entry) { return entry->headerPosition_; });
    return true;
}

void LxZipFile::walkMembers() {
    for (;;) {
        const std::uint32_t signature = LxZipEntry::getSignature(*stream_);
        if (signature == memberSignature) {
            entries_.emplace_back(new LxZipFileEntry(*stream_));
        } else if (signature == sizesSignature) {
            stream_->seekg(16, std::ios_base::cur);
        } else {
            break;
        }
    }
}

LxZipFileEntry* LxZipFile::getFileEntry(unsigned index) const {
    return index < entries_.size() ? entries_[index].get() : nullptr;
}

LxZipFileEntry* LxZipFile::getFileEntry(const UnicodeString& name) const {
    const auto found = entriesByName_.find(name);
    return found == entriesByName_.end() ? nullptr : found->second;
}

LxZipFileEntry* LxZipFile::findFileEntry(const UnicodeString& reference) const {
    LxZipFileEntry* const entry = getFileEntry(reference);
    return entry ? entry : getFileEntry(LxUri::unescape(reference));
}

bool LxZipFile::isZipFile(std::istream* stream) {
    const std::uint32_t signature = LxZipEntry::getSignature(*stream);
    return signature == memberSignature || signature == directoryRecordSignature || signature == endSignature;
}

bool LxZipFile::isZipFile(const UnicodeString& path) {
    return isZipFile(openFile(path).get());
}

bool LxZipFile::isZipFile(const char* path) {
    return isZipFile(openFile(path).get());
}

}  // namespace TrelCommon
