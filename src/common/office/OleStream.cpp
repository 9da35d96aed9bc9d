/*
 * Reads one stream of an open compound file through a position that seeking and reading move.
 * GetStreamChain() has to succeed first; before that, seeking fails and reading gives nothing. A
 * read result of 0 can mean the end or damage, so callers here compare the position with the size
 * to tell them apart.
 */
#include "common/office/OleStream.h"

#include <algorithm>
#include <climits>

#include "common/office/OleCompFile.h"
#include "platform/fileReplacement.h"
#include "platform/storedNumber.h"
#include "portability/compound/compoundFile.h"

namespace TrelCommon {

OleStream::~OleStream() = default;

bool OleStream::GetStreamChain(std::int64_t id) {
    const OleDirInfo* const info = file_->getDirInfo(id);
    if (!info || !info->isStream()) {
        return false;
    }
    quillmark::CompoundFile& file = *file_->file_;
    stream_ = std::make_shared<quillmark::CompoundStream>(file, file.entry(static_cast<std::size_t>(id)));
    position_ = 0;
    // The data of a mini stream lies inside the root's stream. Without a start sector for the
    // root, only an empty mini stream can be used.
    return !stream_->isMini() || file_->getMiniStartSect() >= 0 || stream_->size() == 0;
}

bool OleStream::GetStreamChainIndex(std::int64_t index) {
    return stream_ && index >= 0 &&
           (stream_->chain().isWhole || index < static_cast<std::int64_t>(stream_->chain().sectors.size()));
}

std::int64_t OleStream::OLEseek(std::int64_t offset, int origin) {
    if (!stream_ || origin < 0 || origin > 2) {
        return -1;
    }
    // With a size of 1000, an offset of 100 from the end leads to 900. From position 300, an
    // offset of 5000 is first cut to 700, which also keeps the sum from overflowing.
    const std::int64_t size = stream_->size();
    // From the end, a positive offset goes backwards. Callers rely on it.
    const std::int64_t target = origin == 0   ? std::clamp<std::int64_t>(offset, 0, size)
                                : origin == 1 ? position_ + std::clamp(offset, -position_, size - position_)
                                              : size - std::clamp<std::int64_t>(offset, 0, size);
    // No sector belongs to the position behind the last byte, so the last byte is looked for instead.
    if (size > 0 && !stream_->locate(std::min(target, size - 1))) {
        return -1;
    }
    // Reached only after the checks, so a failed seek leaves the old position.
    return position_ = target;
}

int OleStream::OLEread(unsigned char* buffer, unsigned length) {
    if (!stream_) {
        return 0;
    }
    const std::size_t count = stream_->read(position_, {buffer, std::min<std::size_t>(length, INT_MAX)});
    position_ += static_cast<std::int64_t>(count);
    return static_cast<int>(count);
}

std::int64_t OleStream::GetStreamSize() {
    return stream_ ? stream_->size() : 0;
}

bool OleStream::CopyToFile(const unsigned char* path) {
    std::array<unsigned char, 65536> block;
    if (OLEseek(0, 0) != 0 || OLEread(block.data(), 2) != 2 ||
        OLEseek(quillmark::storedNumber<std::uint16_t>(block, 0), 0) < 0) {
        return false;
    }
    quillmark::FileReplacement file(reinterpret_cast<const char*>(path));
    while (const int count = OLEread(block.data(), block.size())) {
        file.stream().write(reinterpret_cast<const char*>(block.data()), count);
    }
    // The loop also ends at damaged sectors. Then the position is short of the size and commit()
    // isn't called.
    return position_ == GetStreamSize() && file.stream().good() && file.commit();
}

LxOleStreamBuf::~LxOleStreamBuf() = default;

std::span<const std::uint8_t> LxOleStreamBuf::nextPiece() {
    const auto wanted = static_cast<unsigned>(std::min<std::int64_t>(left_, block_.size()));
    const int count = source_->OLEread(block_.data(), wanted);
    // Bytes in front of the damage are delivered first, and the next call throws. When the limit
    // is used up, `wanted` is 0 and the empty piece is a normal end.
    if (count == 0 && wanted > 0 && source_->OLEtell() < source_->GetStreamSize()) {
        throw std::ios_base::failure("The stream of the compound file is damaged.");
    }
    left_ -= count;
    return std::span(block_).first(static_cast<std::size_t>(count));
}

LxOleStream::~LxOleStream() = default;

}  // namespace TrelCommon
