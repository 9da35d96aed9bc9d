#ifndef PORTABILITY_COMPOUND_KVLOLE_H
#define PORTABILITY_COMPOUND_KVLOLE_H

/*
 * Reads compound files, the older office documents: open the file, then storages and streams in it by name.
 * Close each of them before the storage or file from which it was opened. Names are Shift_JIS and must match
 * exactly. Handles of one file must be used by one thread at a time.
 */

#include <stdint.h>

#include "portability/export.h"

#ifdef __cplusplus
extern "C" {
#endif

typedef struct Kvl2OleFile Kvl2OleFile; /* a file, or a storage in it */
typedef struct Kvl2OleStream Kvl2OleStream;

/* Returns null on any failure, also for a file that contains nothing. */
KVL_EXPORT Kvl2OleFile* KVL_2OLEopen(const char* path);
/* Returns 1. While something that was opened from the file is still open, returns 4096 and does nothing. */
KVL_EXPORT int KVL_2OLEclose(Kvl2OleFile* file);

KVL_EXPORT Kvl2OleFile* KVL_2OLEopenStorage(Kvl2OleFile* parent, const char* name);
/* Returns 1. While something that was opened from the storage is still open, returns 0 and does nothing. */
KVL_EXPORT int KVL_2OLEcloseStorage(Kvl2OleFile* storage);

KVL_EXPORT Kvl2OleStream* KVL_2OLEopenStream(Kvl2OleFile* parent, const char* name);
KVL_EXPORT int KVL_2OLEcloseStream(Kvl2OleStream* stream);
/* Returns the number of bytes read. */
KVL_EXPORT int32_t KVL_2OLEreadStream(Kvl2OleStream* stream, void* buffer, int32_t count);
/* Moves the position by `offset` bytes, counted from the start (`origin` 0), from the present position (1) or
 * from the end (2). The position never leaves the stream: it stops at the start or at the end. Returns the
 * new position. Returns -1 on failure, and the position then stays. */
KVL_EXPORT int64_t KVL_2OLEseekStream(Kvl2OleStream* stream, int64_t offset, int16_t origin);

/* Copies the 16 bytes of the class id, and returns 1. */
KVL_EXPORT int KVL_2OLEGetClassID(const Kvl2OleFile* storage, void* classId);

#ifdef __cplusplus
}
#endif

#endif
