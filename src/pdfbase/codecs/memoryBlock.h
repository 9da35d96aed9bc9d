#pragma once

#include <cstdint>

#include "pdfbase/export.h"

// The byte block through which callers of the filter engine pass data. Callers may also set the fields
// themselves: `data` must then come from malloc, calloc or realloc. A block whose fields are all 0 is empty.
struct FtCMemBlockTD {
    std::int32_t capacity = 0;
    std::int32_t position = 0;
    std::int32_t length = 0;
    std::uint8_t* data = nullptr;
};

// FtCMemBlockInit() gives the block new storage, but doesn't free the old storage. FtCMemBlockInit() and
// FtCMemBlockAppend() return 0 for success. They return 2, and leave the block as it was, when memory runs
// out. FtCMemBlockAppend() does the same when `count` is negative, or when the block would become larger than
// 2,147,483,647 bytes. FtCMemBlockRead() returns the number of bytes that it has read.
extern "C" {
PDFCORE_EXPORT int FtCMemBlockInit(FtCMemBlockTD* block, int size);
// Writes at the position; the block then ends behind the written bytes.
PDFCORE_EXPORT int FtCMemBlockAppend(FtCMemBlockTD* block, const void* bytes, int count);
PDFCORE_EXPORT int FtCMemBlockRead(FtCMemBlockTD* block, void* destination, int count);
// Moves the position to the start. With flag 1 the block is empty afterwards and keeps its storage.
PDFCORE_EXPORT FtCMemBlockTD* FtCMemBlockRewind(FtCMemBlockTD* block, int flag);
PDFCORE_EXPORT FtCMemBlockTD* FtCMemBlockSwap(FtCMemBlockTD* first, FtCMemBlockTD* second);
PDFCORE_EXPORT int FtCMemBlockFree(FtCMemBlockTD* block);
}
