#include "pdfbase/codecs/memoryBlock.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <limits>
#include <utility>

#include "pdfbase/codecs/filterTypes.h"

namespace {

constexpr std::int64_t largestBlock = std::numeric_limits<std::int32_t>::max();

// Makes room for `count` bytes behind the position. The block grows in large steps, so that it isn't moved
// each time that a few bytes are appended. Returns false when the block can't grow.
bool makeRoom(FtCMemBlockTD& block, std::int64_t count) {
    const std::int64_t end = block.position + count;
    if (count < 0 || end > largestBlock) {
        return false;
    }
    const bool isNew = block.data == nullptr;
    if (!isNew && end < block.capacity) {
        return true;
    }
    const std::int64_t wanted = isNew ? (end / 32 + 1) * 32 : (end / 1024 + 1) * 5120;
    const std::int64_t capacity = std::min(wanted, largestBlock);
    void* data = isNew ? std::calloc(static_cast<std::size_t>(capacity), 1)
                       : std::realloc(block.data, static_cast<std::size_t>(capacity));
    if (data == nullptr) {
        return false;
    }
    block.data = static_cast<std::uint8_t*>(data);
    block.capacity = static_cast<std::int32_t>(capacity);
    return true;
}

void advance(FtCMemBlockTD& block, std::int64_t count) {
    block.position += static_cast<std::int32_t>(count);
    block.length = block.position;
}

}  // namespace

int FtCMemBlockInit(FtCMemBlockTD* block, int size) {
    FtCMemBlockTD fresh;
    if (size > 0) {
        fresh.data = static_cast<std::uint8_t*>(std::calloc(static_cast<std::size_t>(size), 1));
        if (fresh.data == nullptr) {
            return FILTER_NO_MEMORY;
        }
        fresh.capacity = size;
    }
    *block = fresh;
    return FILTER_SUCCESS;
}

int FtCMemBlockAppend(FtCMemBlockTD* block, const void* bytes, int count) {
    if (!makeRoom(*block, count)) {
        return FILTER_NO_MEMORY;
    }
    if (count > 0) {
        std::memcpy(block->data + block->position, bytes, static_cast<std::size_t>(count));
    }
    advance(*block, count);
    return FILTER_SUCCESS;
}

int FtCMemBlockRead(FtCMemBlockTD* block, void* destination, int count) {
    const int read = std::clamp(count, 0, std::max(0, block->length - block->position));
    if (read > 0) {
        std::memcpy(destination, block->data + block->position, static_cast<std::size_t>(read));
    }
    block->position += read;
    return read;
}

FtCMemBlockTD* FtCMemBlockRewind(FtCMemBlockTD* block, int flag) {
    block->position = 0;
    if (flag == 1) {
        block->length = 0;
    }
    return block;
}

FtCMemBlockTD* FtCMemBlockSwap(FtCMemBlockTD* first, FtCMemBlockTD* second) {
    std::swap(*first, *second);
    return first;
}

int FtCMemBlockFree(FtCMemBlockTD* block) {
    std::free(block->data);
    *block = {};
    return FILTER_SUCCESS;
}
