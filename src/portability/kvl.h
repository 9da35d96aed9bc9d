#ifndef PORTABILITY_KVL_H
#define PORTABILITY_KVL_H

/*
 * Memory, files and Shift_JIS codes for the libraries that convert text. The memory and file functions are
 * those of the C library with the same arguments and results; what differs stands beside them. Narrow paths
 * are the bytes that the system has, wide ones are converted to UTF-8.
 */

#include <stdarg.h>
#include <stddef.h>
#include <stdint.h>
#include <stdio.h>
#ifndef __cplusplus
#include <uchar.h>
#endif

#include "portability/export.h"

#ifdef __cplusplus
extern "C" {
#endif

KVL_EXPORT void* KVL_malloc(size_t size);
KVL_EXPORT void KVL_free(void* block);
KVL_EXPORT void* KVL_realloc(void* block, size_t size);
KVL_EXPORT void* KVL_calloc(size_t count, size_t size);
KVL_EXPORT void KVL_memend(void); /* does nothing */

/* Always 0 here. */
KVL_EXPORT int KVL_Is_NT(void);

KVL_EXPORT FILE* KVL_FileOpen(const char* path, const char* mode);
KVL_EXPORT FILE* KVL_FileWOpen(const char16_t* path, const char16_t* mode);
KVL_EXPORT int KVL_FileClose(FILE* file);
KVL_EXPORT size_t KVL_FileRead(void* buffer, size_t size, size_t count, FILE* file);
KVL_EXPORT size_t KVL_FileWrite(const void* buffer, size_t size, size_t count, FILE* file);
KVL_EXPORT char* KVL_FileReadLine(char* buffer, int size, FILE* file);
KVL_EXPORT int KVL_FileSeek(FILE* file, long offset, int origin);
KVL_EXPORT long KVL_FileTell(FILE* file);
KVL_EXPORT long KVL_FileTellSize(FILE* file); /* the position stays; -1 on failure */

/* 1, 2 or 4 bytes, least significant first; 1 on success, else 0. */
KVL_EXPORT int KVL_FileGetByte(FILE* file, void* buffer);
KVL_EXPORT int KVL_FileGetWord(FILE* file, void* buffer);
KVL_EXPORT int KVL_FileGetDWord(FILE* file, void* buffer);
KVL_EXPORT int KVL_FilePutByte(FILE* file, uint8_t value);
KVL_EXPORT int KVL_FilePutWord(FILE* file, uint16_t value);
KVL_EXPORT int KVL_FilePutDWord(FILE* file, uint32_t value);

KVL_EXPORT int KVL_VfPrintf(FILE* file, const char* format, va_list arguments);

/* One code of JIS X 0208, ASCII or half-width kana; 0 when there is none. */
KVL_EXPORT uint16_t KVL_sjistounicode(uint16_t code);
KVL_EXPORT uint16_t KVL_unicodetosjis(uint16_t codePoint);

/*
 * Convert a text that ends with a zero between UCS-2 and WINDOWS31J; line ends become CR LF. The result gets
 * no terminator, so the destination is filled with zeros before. It holds twice the source's units plus one
 * (for UCS-2: twice its bytes plus one) and may end early when that is too short. 1 when all was converted.
 */
KVL_EXPORT int KVL_ucs2sjisstr(char* destination, const char16_t* source);
KVL_EXPORT int KVL_sjis2ucsstr(char16_t* destination, const char* source);

#ifdef __cplusplus
}
#endif

#endif
