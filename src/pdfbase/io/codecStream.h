#pragma once

#include <cstddef>

#include "pdfbase/codecs/memoryBlock.h"
#include "pdfbase/export.h"
#include "pdfbase/io/memoryStream.h"

// A memory stream with functions like those of C files (fread, fseek), for image codecs that need such
// functions. Seeking moves the read position only: writing always goes on where it stopped.
struct PDFCORE_EXPORT FtCMemStream : PDF_Base::PDFMemStream {
    explicit FtCMemStream(int blockSize) : PDFMemStream(nullptr, blockSize, false) {}
};

extern "C" {
PDFCORE_EXPORT FtCMemStream* FtCMemStreamOpen();
// `sizeHint` is the expected number of bytes, or 0 when nobody knows it. Returns null when there is no
// memory.
PDFCORE_EXPORT FtCMemStream* FtCMemStreamCreate(unsigned sizeHint);
PDFCORE_EXPORT int FtCMemStreamClose(FtCMemStream* stream);
// Reading and writing return the number of bytes, not of items.
PDFCORE_EXPORT std::size_t FtCMemStreamRead(void* destination, std::size_t size, std::size_t count,
                                            FtCMemStream* stream);
PDFCORE_EXPORT std::size_t FtCMemStreamWrite(const void* source, std::size_t size, std::size_t count,
                                             FtCMemStream* stream);
// Returns 1 for an unknown `whence`, else 0. A position outside the data also gives 0, but has no effect.
// After a read beyond the end, no seek has an effect.
PDFCORE_EXPORT int FtCMemStreamSeek(FtCMemStream* stream, long offset, int whence);
PDFCORE_EXPORT long FtCMemStreamTell(FtCMemStream* stream);
PDFCORE_EXPORT int FtCMemStreamFlush(FtCMemStream* stream);
PDFCORE_EXPORT int FtCMemStreamError(FtCMemStream* stream);
// Appends the rest of the stream, from its read position on, to the block. Returns 0, or 2 when not all bytes
// could be appended.
PDFCORE_EXPORT int FtCMemBlockAppendStream(FtCMemBlockTD* block, FtCMemStream* stream);
}

namespace PDF_Base {

PDFCORE_EXPORT unsigned codecBlockSize(unsigned sizeHint);

}  // namespace PDF_Base
