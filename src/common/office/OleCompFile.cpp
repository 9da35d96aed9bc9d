/*
 * Opens a compound file on a device, copies its directory into OleDirInfo entries and finds
 * streams in it by name. Opening builds a chain in which each link reads from the one before: the
 * device, a DeviceSource on it, and the CompoundFile. A path is followed from the root entry down
 * to an id, and openEntry() turns this id into an OleStream that the caller owns. The kind of a
 * document is told in the same way, by trying streams with known names.
 */
#include "common/office/OleCompFile.h"

#include <unicode/locid.h>

#include <algorithm>
#include <cstdio>
#include <istream>
#include <string>

#include "portability/compound/compoundFile.h"
#include "portability/narrowText.h"

namespace TrelCommon {

namespace {

class DeviceSource : public quillmark::ByteSource {
public:
    explicit DeviceSource(JZIOobj& device) : device_(device) {}

    std::int64_t size() override { return device_.Seek(0, 2) ? device_.Tell() : -1; }
    std::size_t read(std::int64_t offset, std::span<std::uint8_t> bytes) override {
        std::size_t done = 0;
        // The device may deliver less than was asked for, so the loop goes on at `done` and seeks
        // anew each time. One request is limited to 1 << 30 bytes because Read() takes an int.
        // After an error, the bytes read so far still count.
        while (done < bytes.size() && device_.Seek(offset + static_cast<std::int64_t>(done), 0)) {
            const int wanted = static_cast<int>(std::min<std::size_t>(bytes.size() - done, 1 << 30));
            const int count = device_.Read(bytes.data() + done, wanted);
            if (count <= 0) {
                break;
            }
            done += static_cast<std::size_t>(count);
        }
        return done;
    }

private:
    JZIOobj& device_;
};

icu::UnicodeString upperCase(icu::UnicodeString text) {
    // The root locale makes the result independent of the user's language. With Turkish rules, "i"
    // would become a dotted capital letter and names would no longer match.
    return text.toUpper(icu::Locale::getRoot());
}

icu::UnicodeString upperName(const char* name) {
    const std::u16string text = quillmark::narrowToUtf16(name);
    return upperCase({text.data(), static_cast<std::int32_t>(text.size())});
}

const quillmark::CompoundHeader& headerOf(const std::unique_ptr<quillmark::CompoundFile>& file) {
    // Serves the getters while no file is open. It is static because a reference to it is
    // returned.
    static const quillmark::CompoundHeader none;
    return file ? file->header() : none;
}

std::int32_t toSigned(std::uint32_t number) {
    return static_cast<std::int32_t>(number);
}

}  // namespace

bool OleDirInfo::parse(const unsigned char* entry, bool littleEndian) {
    const std::span<const std::uint8_t, quillmark::CompoundEntry::storedSize> slot(
        entry, quillmark::CompoundEntry::storedSize);
    const auto parsed = quillmark::CompoundEntry::parse(slot, !littleEndian, false);
    // The length counts bytes, two for each unit of the name. It has to be checked before take(),
    // whose loop would otherwise read behind the array. On failure, the object keeps its old
    // content.
    if (parsed.nameLength > 2 * parsed.name.size()) {
        return false;
    }
    take(parsed);
    return true;
}

void OleDirInfo::take(const quillmark::CompoundEntry& entry) {
    name_.remove();
    for (std::size_t index = 0; index < entry.nameLength / 2U; ++index) {
        // Zeros are dropped, among them the one that ends the name: 10 bytes are 5 units, of which
        // "Book" and its zero leave 4.
        if (entry.name[index] != 0) {
            name_.append(entry.name[index]);
        }
    }
    upperName_ = upperCase(name_);
    type_ = entry.type <= OLE_ROOT ? static_cast<OleStorageType>(entry.type) : OLE_STORAGE_NONE;
    left_ = entry.left;
    right_ = entry.right;
    child_ = entry.child;
    start_ = isStream() || isRoot() ? toSigned(entry.start) : -1;
    size_ = entry.size;
}

bool OleDirInfo::compareName(const char* name) const {
    return upperName_ == upperName(name);
}

OleCompFile::OleCompFile() = default;

OleCompFile::~OleCompFile() {
    close();
}

void OleCompFile::close() {
    // The order goes from the user to the used, since the file reads through the source and the
    // source refers to the device. A borrowed device is closed as well, but only an owned one is
    // destroyed.
    directory_.clear();
    file_.reset();
    source_.reset();
    if (device_) {
        device_->Close();
    }
    device_ = nullptr;
    ownDevice_.reset();
}

bool OleCompFile::OLEopen(const char* path) {
    close();
    ownDevice_ = std::make_unique<JZFileIOobj>(path, "rb");
    device_ = ownDevice_.get();
    return OLEopenSub();
}

bool OleCompFile::OLEopen(JZIOobj* device) {
    close();
    device_ = device;
    return OLEopenSub();
}

bool OleCompFile::OLEopenSub() {
    directory_.clear();
    file_.reset();
    if (!device_ || !device_->Open()) {
        return false;
    }
    source_ = std::make_unique<DeviceSource>(*device_);
    auto file = quillmark::CompoundFile::open(*source_, quillmark::CompoundFile::ByteOrder::asHeaderSays);
    if (!file) {
        return false;
    }
    // A sector number with the top bit set, such as 0x80000000, is refused unless it is one of the
    // two marks for an absent sector.
    const auto isAbsentOrGood = [](std::uint32_t sector) {
        return toSigned(sector) >= 0 || sector == quillmark::endOfChain || sector == quillmark::noSector;
    };
    if (!isAbsentOrGood(file->header().firstMiniFatSector) ||
        !isAbsentOrGood(file->header().firstDifatSector)) {
        return false;
    }
    directory_.resize(file->entryCount());
    for (std::size_t id = 0; id < directory_.size(); ++id) {
        directory_[id].take(file->entry(id));
        directory_[id].setDirID(static_cast<std::int32_t>(id));
    }
    // Set last, so a failed opening leaves neither entries nor a file behind.
    file_ = std::move(file);
    return true;
}

const OleDirInfo* OleCompFile::getDirInfo(std::int64_t id) const {
    return id >= 0 && id < getDirCount() ? &directory_[static_cast<std::size_t>(id)] : nullptr;
}

std::int32_t OleCompFile::findDirEntryByName(std::int32_t child, const char* name) const {
    // The wanted name is converted once for all comparisons. The caller has to make sure that
    // file_ is set, as getDirIndex() does.
    const icu::UnicodeString wanted = upperName(name);
    return file_->find(child, [&](std::size_t id) { return directory_[id].upperName_ == wanted; });
}

std::int32_t OleCompFile::getDirIndex(const OleDirPath* path) const {
    // Id 0 is the root, where a path starts. For {2, {"PP97_DUALSTORAGE", "Current User"}}, the
    // first step searches below the root and the second below the storage just found. A name that
    // isn't found gives a negative id, which ends the loop. A count above the size of the array is
    // cut to that size.
    std::int32_t id = file_ && path && path->count > 0 ? 0 : -1;
    for (int index = 0; id >= 0 && index < std::min(path->count, static_cast<int>(path->names.size()));
         ++index) {
        id = findDirEntryByName(directory_[static_cast<std::size_t>(id)].getChildID(),
                                path->names[static_cast<std::size_t>(index)]);
    }
    return id;
}

OleStream* OleCompFile::openEntry(std::int32_t id) {
    auto stream = std::make_unique<OleStream>(this);
    // The seek tests whether the first sector can be reached, so damage there shows at once. The
    // unique_ptr frees the stream if either call fails; otherwise release() hands it to the
    // caller, who can free it with OLEcloseStream().
    return stream->GetStreamChain(id) && stream->OLEseek(0, 0) == 0 ? stream.release() : nullptr;
}

OleStream* OleCompFile::OLEopenStream(const OleDirPath* path) {
    return openEntry(getDirIndex(path));
}

OleStream* OleCompFile::OLEopenObject(const OleDirPath* path) {
    const OleDirInfo* const storage = getDirInfo(getDirIndex(path));
    const OleDirInfo* entry = storage ? getDirInfo(storage->getChildID()) : nullptr;
    if (!entry) {
        return nullptr;
    }
    // Searches the chain of right siblings for the entry with the picture, but doesn't look at the last entry
    // of the chain. When the search fails, the last entry but one is chosen. When the chain has only one
    // entry, this entry is chosen. More steps than there are entries mean a loop.
    const OleDirInfo* chosen = entry;
    // In a chain A, B, C without a match, `chosen` is A after the first step and B after the
    // second. C has no right sibling, so the loop ends and B is opened.
    for (std::int32_t steps = 0; const OleDirInfo* const next = getDirInfo(entry->getRightSiblingID());
         ++steps) {
        if (steps > getDirCount()) {
            return nullptr;
        }
        chosen = entry;
        if (entry->compareName("\2OlePres000")) {
            break;
        }
        entry = next;
    }
    return openEntry(chosen->getDirID());
}

void OleCompFile::OLEcloseStream(OleStream* stream) {
    delete stream;
}

bool OleCompFile::isLittleEndian() const {
    return file_ && !file_->header().isBigEndian;
}

icu::UnicodeString OleCompFile::getVersion() const {
    std::array<char, 8> text{};
    if (file_) {
        const auto& version = file_->header().majorVersion;
        std::snprintf(text.data(), text.size(), "%02x %02x", version[0], version[1]);
    }
    return icu::UnicodeString::fromUTF8(text.data());
}

int OleCompFile::getBlockShift(bool mini) const {
    return mini ? headerOf(file_).miniShift : headerOf(file_).sectorShift;
}

std::int32_t OleCompFile::getDirStartBlock() const {
    return toSigned(headerOf(file_).firstDirectorySector);
}

std::int64_t OleCompFile::getMiniFatCutoff() const {
    return headerOf(file_).miniCutoff;
}

std::int32_t OleCompFile::getMiniFatStartBlock() const {
    return toSigned(headerOf(file_).firstMiniFatSector);
}

std::int32_t OleCompFile::getMiniFatBlockCount() const {
    return toSigned(headerOf(file_).miniFatSectors);
}

std::int32_t OleCompFile::getIndirectFatStartBlock() const {
    return toSigned(headerOf(file_).firstDifatSector);
}

std::int32_t OleCompFile::getIndirectFatBlockCount() const {
    return toSigned(headerOf(file_).difatSectors);
}

std::int32_t OleCompFile::getFatBlockCount() const {
    return toSigned(headerOf(file_).fatSectors);
}

std::int32_t OleCompFile::getMiniStartSect() const {
    const auto root = std::ranges::find_if(directory_, &OleDirInfo::isRoot);
    return root == directory_.end() ? -1 : root->getStartSect();
}

std::int32_t OleCompFile::getNextBlock(std::int64_t sector, bool mini) const {
    // The range is checked before the number is cut to 32 bits. Otherwise 0x100000000 would pass
    // as sector 0.
    const bool isSector = file_ && sector >= 0 && sector <= quillmark::lastSector;
    return isSector ? toSigned(file_->next(static_cast<std::uint32_t>(sector), mini)) : -1;
}

bool OleCompFile::isOLEUri(const LxUri& uri) {
    try {
        constexpr std::array<unsigned char, 8> signature = {0xD0, 0xCF, 0x11, 0xE0, 0xA1, 0xB1, 0x1A, 0xE1};
        const std::unique_ptr<std::istream> stream(uri.getStream());
        std::array<char, 512> header{};
        // Fewer than 512 bytes make read() fail, although just the first 8 are compared. They are
        // compared as unsigned, because 0xD0 in a signed char is -48 and wouldn't equal 208.
        return stream && stream->read(header.data(), header.size()) &&
               std::equal(signature.begin(), signature.end(),
                          reinterpret_cast<unsigned char*>(header.data()));
    } catch (...) {
        return false;
    }
}

OleCompFile::OLEDOCUMENT_TYPE OleCompFile::detectOLEDocument(const LxUri& uri) {
    const std::unique_ptr<std::istream> stream(uri.getStream());
    return stream ? detectOLEDocument(*stream) : OLE_UNKNOWN;
}

OleCompFile::OLEDOCUMENT_TYPE OleCompFile::detectOLEDocument(std::istream& stream) {
    // Has to be declared before `file`, whose destructor still closes this device.
    JZStreamIOobj device(&stream);
    OleCompFile file;
    if (!file.OLEopen(&device)) {
        return OLE_UNKNOWN;
    }
    // The result is -1 for a missing entry, for a storage with this name and for a stream whose
    // start can't be reached. An empty stream gives 0 and counts as present.
    const auto sizeOf = [&](const OleDirPath& path) -> std::int64_t {
        const std::unique_ptr<OleStream> found(file.OLEopenStream(&path));
        return found ? found->GetStreamSize() : -1;
    };
    if (sizeOf({1, {"WordDocument"}}) >= 0) {
        return OLE_WORD_DOCUMENT;
    }
    if (sizeOf({1, {"Workbook"}}) >= 0) {
        return OLE_WORKBOOK;
    }
    // Some files contain a presentation in two formats, for PowerPoint 95 and for PowerPoint 97. This storage
    // has the newer format.
    constexpr const char* storage = "PP97_DUALSTORAGE";
    constexpr const char* presentation = "PowerPoint Document";
    const bool isDual = sizeOf({2, {storage, "Current User"}}) >= 0;
    // In a dual file, the outer streams aren't looked at. In others, a "Current User" of 19 bytes
    // is too short to count.
    if (isDual ? sizeOf({2, {storage, presentation}}) >= 0
               : sizeOf({1, {"Current User"}}) >= 20 && sizeOf({1, {presentation}}) >= 0) {
        return OLE_PRESENTATION;
    }
    return sizeOf({1, {"DocumentViewStyles"}}) >= 0 ? OLE_VIEW_STYLES_DOCUMENT : OLE_UNKNOWN;
}

}  // namespace TrelCommon
