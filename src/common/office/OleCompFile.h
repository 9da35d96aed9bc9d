#pragma once

#include <unicode/unistr.h>

#include <array>
#include <cstdint>
#include <iosfwd>
#include <memory>
#include <vector>

#include "common/export.h"
#include "common/office/OleStream.h"
#include "common/streams/JZIOobj.h"
#include "common/uri/LxUri.h"

namespace quillmark {
class ByteSource;
class CompoundFile;
struct CompoundEntry;
}  // namespace quillmark

namespace TrelCommon {

enum OleStorageType : std::uint8_t {
    OLE_STORAGE_NONE = 0,
    OLE_STORAGE = 1,
    OLE_STREAM = 2,
    OLE_LOCK_BYTES = 3,
    OLE_PROPERTY = 4,
    OLE_ROOT = 5,
};

// One entry of a compound file's directory: a storage, which has other entries below it, or a stream. An id
// of -1 means that there is no such entry.
class TRELCOMMON_EXPORT OleDirInfo {
public:
    OleDirInfo() = default;

    // Reads the 128 bytes of the entry. Returns false when the stated length of the name is too large.
    bool parse(const unsigned char* entry, bool littleEndian);
    // Whether the entry has this name. Upper and lower case make no difference. `name` is in the encoding
    // that narrowEncoding() in platform/textEncoding.h names.
    bool compareName(const char* name) const;

    const icu::UnicodeString& getName() const { return name_; }
    OleStorageType getStorageType() const { return type_; }
    bool isStorage() const { return type_ == OLE_STORAGE; }
    bool isStream() const { return type_ == OLE_STREAM; }
    bool isRoot() const { return type_ == OLE_ROOT; }
    std::int32_t getDirID() const { return id_; }
    void setDirID(std::int32_t id) { id_ = id; }
    std::int32_t getLeftSiblingID() const { return left_; }
    std::int32_t getRightSiblingID() const { return right_; }
    std::int32_t getChildID() const { return child_; }
    std::int32_t getStartSect() const { return start_; }
    std::int64_t getStreamSize() const { return size_; }

private:
    friend class OleCompFile;
    void take(const quillmark::CompoundEntry& entry);

    icu::UnicodeString name_;
    icu::UnicodeString upperName_;
    OleStorageType type_ = OLE_STORAGE_NONE;
    std::int32_t id_ = -1, left_ = -1, right_ = -1, child_ = -1, start_ = -1;
    std::int64_t size_ = 0;
};

// The path of an entry: the names of the storages above it, without the root, and its own name.
struct OleDirPath {
    int count = 0;
    std::array<const char*, 4> names{};
};

// Reads a compound file, the container of the older office documents: open the file, then its streams by
// their path. Failures are reported as false, null or a negative number. A file and its streams must be used
// by one thread at a time, and the file has to outlive the streams.
class TRELCOMMON_EXPORT OleCompFile {
public:
    enum OLEDOCUMENT_TYPE {
        OLE_UNKNOWN = 0,
        OLE_WORD_DOCUMENT = 1,
        OLE_WORKBOOK = 2,
        OLE_PRESENTATION = 3,
        OLE_VIEW_STYLES_DOCUMENT = 4,
    };

    OleCompFile();
    virtual ~OleCompFile();
    OleCompFile(const OleCompFile&) = delete;
    OleCompFile& operator=(const OleCompFile&) = delete;

    static bool isOLEUri(const LxUri& uri);
    static OLEDOCUMENT_TYPE detectOLEDocument(const LxUri& uri);
    static OLEDOCUMENT_TYPE detectOLEDocument(std::istream& stream);

    bool OLEopen(const char* path);  // UTF-8
    bool OLEopen(JZIOobj* device);   // the caller keeps the device, which has to outlive this object
    bool OLEopenSub();               // reads the directory; both functions above call it

    OleStream* OLEopenStream(const OleDirPath* path);
    // Opens the stream with the picture that stands for an embedded object. When this stream isn't found,
    // opens another stream of the object. `path` leads to the object's storage.
    OleStream* OLEopenObject(const OleDirPath* path);
    void OLEcloseStream(OleStream* stream);

    std::int32_t getDirIndex(const OleDirPath* path) const;  // negative when there is no such entry
    const OleDirInfo* getDirInfo(std::int64_t id) const;     // null when there is none
    std::int32_t getDirCount() const { return static_cast<std::int32_t>(directory_.size()); }
    const std::vector<OleDirInfo>& getDirVec() const { return directory_; }

    // These functions tell how the file is stored. Their results mean nothing before the file is opened. A
    // negative sector number means that there is no such sector.
    bool isLittleEndian() const;
    icu::UnicodeString getVersion() const;  // such as "03 00"
    int getBlockShift(bool mini) const;
    std::int32_t getDirStartBlock() const;
    std::int64_t getMiniFatCutoff() const;
    std::int32_t getMiniFatStartBlock() const;
    std::int32_t getMiniFatBlockCount() const;
    std::int32_t getIndirectFatStartBlock() const;
    std::int32_t getIndirectFatBlockCount() const;
    std::int32_t getFatBlockCount() const;
    int getBytesPerBlock() const { return 1 << getBlockShift(false); }
    int getBytesPerMini() const { return 1 << getBlockShift(true); }
    int getMinisPerBlock() const { return getBytesPerBlock() / getBytesPerMini(); }
    int getLongsPerBlock() const { return getBytesPerBlock() / 4; }
    std::int32_t getMiniStartSect() const;
    std::int32_t getNextBlock(std::int64_t sector, bool mini) const;  // negative when no sector follows

    bool SeekIO(std::int64_t offset, int origin) { return device_ && device_->Seek(offset, origin); }
    int ReadIO(char* buffer, int length) { return device_ ? device_->Read(buffer, length) : -1; }

private:
    friend class OleStream;

    void close();
    std::int32_t findDirEntryByName(std::int32_t child, const char* name) const;
    OleStream* openEntry(std::int32_t id);

    std::unique_ptr<JZIOobj> ownDevice_;
    JZIOobj* device_ = nullptr;
    std::unique_ptr<quillmark::ByteSource> source_;
    std::unique_ptr<quillmark::CompoundFile> file_;
    std::vector<OleDirInfo> directory_;
};

}  // namespace TrelCommon
