#pragma once

#include <unicode/unistr.h>

#include <cstdint>
#include <istream>
#include <map>
#include <memory>
#include <optional>
#include <span>

#include "common/base/LxPtr.h"
#include "common/base/LxRCObject.h"
#include "common/base/typeIdentity.h"
#include "common/office/LxInflaterStream.h"

namespace TrelCommon {

// A record of a ZIP archive. Its signature is the number at its start, which tells the kind of the record.
class TRELCOMMON_EXPORT LxZipEntry : public LxRCObject {
public:
    TRELCOMMON_TYPE(LxZipEntry, LxRCObject, 0xB84B5A40)

    std::uint32_t getSignature() const { return signature_; }
    // Returns the signature in the next four bytes, and leaves the position of the stream as it was. When
    // fewer than four bytes are left, returns 0 and leaves the stream at its end.
    static std::uint32_t getSignature(std::istream& stream);

protected:
    explicit LxZipEntry(std::istream& stream) : stream_(&stream) {}

    std::istream* stream_;  // not owned
    std::uint32_t signature_ = 0;
};

// The relationships of an office document's package, or of one part of the package. Each relationship names a
// target: another part, or an address outside of the package.
struct PackageRelationships {
    bool isRead = false;
    std::map<icu::UnicodeString, icu::UnicodeString> targetsById, targetsByType, modesByTarget;
};

// A member of a ZIP archive. Its bytes are read when somebody first asks for them, and then stay in memory.
// Until then the archive's stream has to exist.
class TRELCOMMON_EXPORT LxZipFileEntry : public LxZipEntry {
public:
    enum CMETHOD : std::uint16_t { STORED = 0, DEFLATED = 8 };

    TRELCOMMON_TYPE(LxZipFileEntry, LxZipEntry, 0x1E3480DF)

    // Reads the header that stands in front of a member, and leaves the stream behind the member. Some
    // headers don't have the size of their member. The stream is then left behind the header.
    explicit LxZipFileEntry(std::istream& stream);
    ~LxZipFileEntry() override;

    CMETHOD getCompressionMethod() const { return static_cast<CMETHOD>(method_); }
    const icu::UnicodeString& getFileName() const { return name_; }
    std::uint64_t getCompressedSize() const { return compressedSize_; }
    std::uint64_t getUncompressedSize() const { return size_; }

    // The first function returns the member's bytes as they are stored, the second one returns them unpacked.
    // With `copy` the stream belongs to the caller and needs neither the entry nor the archive. Without
    // `copy` it belongs to the entry, and each call sets it back to its start. Both functions return null
    // when the bytes can't be found in the archive. The second one also returns null when the member is
    // encrypted, or packed by a method that CMETHOD lacks. When the length or the checksum is wrong, the
    // stream gets badbit at its end.
    std::istream* getCompressedStream(bool copy);
    std::istream* getUncompressedStream(bool copy);

private:
    friend class LxZipFile;

    // Reads a record of the central directory. `shift` has to be added to all offsets in the archive.
    static LxPtr<LxZipFileEntry> fromDirectory(std::istream& stream, std::int64_t shift);
    explicit LxZipFileEntry(std::istream& stream, std::int64_t headerPosition)
        : LxZipEntry(stream), headerPosition_(headerPosition) {}

    std::uint64_t takeHeader(std::span<const std::uint8_t> fields, std::uint64_t offset);
    bool load();
    std::optional<PackedContent> content(bool unpacked);
    std::unique_ptr<LxInflaterStream> openPart(std::uint64_t limit);

    std::int64_t headerPosition_;
    std::uint16_t flags_ = 0;
    std::uint16_t method_ = 0;
    std::uint32_t checksum_ = 0;
    std::uint64_t compressedSize_ = 0;
    std::uint64_t size_ = 0;
    icu::UnicodeString name_;

    std::shared_ptr<const std::uint8_t[]> bytes_;
    std::size_t loaded_ = 0;  // less than the compressed size when the archive is cut short
    std::unique_ptr<LxInflaterStream> compressedStream_, uncompressedStream_;

    icu::UnicodeString contentType_;
    PackageRelationships relationships_;
};

}  // namespace TrelCommon
