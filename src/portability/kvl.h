#ifndef PORTABILITY_KVL_H
#define PORTABILITY_KVL_H

/*
 * Memory, files, folders, and text in Shift_JIS and UCS-2, for the libraries that convert text. The functions
 * for memory and files are those of the C library, with the same arguments and results; differences are noted
 * beside them. Narrow paths are bytes as the system has them, wide paths are converted to UTF-8.
 */

#include <stdarg.h>
#include <stddef.h>
#include <stdint.h>
#include <stdio.h>
#include <sys/stat.h>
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
KVL_EXPORT void KVL_memend(void); /* no effect */

/* Always 0 on this system. */
KVL_EXPORT int KVL_Is_NT(void);

KVL_EXPORT FILE* KVL_FileOpen(const char* path, const char* mode);
KVL_EXPORT FILE* KVL_FileWOpen(const char16_t* path, const char16_t* mode);
KVL_EXPORT int KVL_FileClose(FILE* file);
KVL_EXPORT size_t KVL_FileRead(void* buffer, size_t size, size_t count, FILE* file);
KVL_EXPORT size_t KVL_FileWrite(const void* buffer, size_t size, size_t count, FILE* file);
KVL_EXPORT char* KVL_FileReadLine(char* buffer, int size, FILE* file);
KVL_EXPORT int KVL_FileSeek(FILE* file, long offset, int origin);
KVL_EXPORT long KVL_FileTell(FILE* file);
KVL_EXPORT long KVL_FileTellSize(FILE* file); /* the position stays; returns -1 on failure */

/* Read or write 1, 2 or 4 bytes, the least significant byte first. Return 1 on success, else 0. */
KVL_EXPORT int KVL_FileGetByte(FILE* file, void* buffer);
KVL_EXPORT int KVL_FileGetWord(FILE* file, void* buffer);
KVL_EXPORT int KVL_FileGetDWord(FILE* file, void* buffer);
KVL_EXPORT int KVL_FilePutByte(FILE* file, uint8_t value);
KVL_EXPORT int KVL_FilePutWord(FILE* file, uint16_t value);
KVL_EXPORT int KVL_FilePutDWord(FILE* file, uint32_t value);

/* Read or write numbers in memory, the most significant byte first. */
KVL_EXPORT uint16_t KVL_GetW_x(const void* bytes);
KVL_EXPORT uint32_t KVL_GetDW_x(const void* bytes);
KVL_EXPORT void KVL_PutW_x(void* bytes, uint16_t value);
KVL_EXPORT void KVL_PutDW_x(void* bytes, uint32_t value);

/*
 * A file that stores words (2 bytes) and double words (4 bytes) in a chosen byte order. Functions that read
 * such a number write it into the buffer with the least significant byte first. Closing the file also
 * releases the handle.
 */
typedef struct KvlOrderedFile {
    FILE* file;
    uint32_t littleEndian;
} KvlOrderedFile;

KVL_EXPORT KvlOrderedFile* KVL_X_FileOpen(const char* path, const char* mode, uint32_t littleEndian);
KVL_EXPORT KvlOrderedFile* KVL_X_FileWOpen(const char16_t* path, const char16_t* mode, uint32_t littleEndian);
KVL_EXPORT int KVL_X_FileClose(KvlOrderedFile* file);
KVL_EXPORT size_t KVL_X_FileRead(void* buffer, size_t size, size_t count, KvlOrderedFile* file);
KVL_EXPORT size_t KVL_X_FileWrite(const void* buffer, size_t size, size_t count, KvlOrderedFile* file);
KVL_EXPORT char* KVL_X_FileReadLine(char* buffer, int size, KvlOrderedFile* file);
KVL_EXPORT int KVL_X_FileSeek(KvlOrderedFile* file, long offset, int origin);
KVL_EXPORT int KVL_X_FileGetByte(KvlOrderedFile* file, void* buffer);
KVL_EXPORT int KVL_X_FileGetWord(KvlOrderedFile* file, void* buffer);
KVL_EXPORT int KVL_X_FileGetDWord(KvlOrderedFile* file, void* buffer);
KVL_EXPORT int KVL_X_FilePutByte(KvlOrderedFile* file, uint8_t value);
KVL_EXPORT int KVL_X_FilePutWord(KvlOrderedFile* file, uint16_t value);
KVL_EXPORT int KVL_X_FilePutDWord(KvlOrderedFile* file, uint32_t value);

/*
 * A log file is only written when the flags have bit 0x10000. GetLogFileName puts the first three characters
 * of `number` and ".log" in place of the extension: trace.txt and 0012 give trace001.log. Only the first 150
 * bytes of `base` are used. A buffer of 159 bytes is always large enough.
 */
KVL_EXPORT FILE* kvl_logfopen(uint32_t flags, const char* path);
KVL_EXPORT int kvl_logfclose(uint32_t flags, FILE* file);
KVL_EXPORT int kvl_logfprintf(uint32_t flags, FILE* file, const char* format, ...);
KVL_EXPORT int GetLogFileName(const char* base, const char* number, char* buffer);

/* Copy the name of a charset, or a number, by its index. Return 0 when there is none. A name that had to be
 * cut has no terminator. */
KVL_EXPORT int KVL_GetResouceString(int index, char* buffer, int size);
KVL_EXPORT int KVL_GetResouceInteger(int index, int* value);

/*
 * Take paths apart and put them together. "/" separates the parts, a drive has no effect, and "\" is an
 * ordinary character. The folder ends with "/", and the extension begins with ".": when a path is put
 * together, both are added if they are missing. Any argument but the path may be null. Each buffer must have
 * room for the whole path and its terminator.
 */
KVL_EXPORT void KVL_splitpath(const char* path, char* drive, char* folder, char* name, char* extension);
KVL_EXPORT void KVL_makepath(char* path, const char* drive, const char* folder, const char* name,
                             const char* extension);
KVL_EXPORT void KVL_WIN_ASC_splitpath(const char* path, char* drive, char* folder, char* name,
                                      char* extension);
KVL_EXPORT void KVL_WIN_ASC_makepath(char* path, const char* drive, const char* folder, const char* name,
                                     const char* extension);
KVL_EXPORT void KVL_WIN_splitpath(const char16_t* path, char16_t* drive, char16_t* folder, char16_t* name,
                                  char16_t* extension);
KVL_EXPORT void KVL_WIN_makepath(char16_t* path, const char16_t* drive, const char16_t* folder,
                                 const char16_t* name, const char16_t* extension);
KVL_EXPORT int KVL_nextPathDelimiter(const char* path);      /* index of the first "/", or the length */
KVL_EXPORT int KVL_nextDrivePathDelimiter(const char* path); /* the same for "/" or ":" */
KVL_EXPORT int KVL_getPathBreak(const char* path);           /* index of the last "/", or 0 */

/*
 * Lists the files and folders that match a pattern such as "folder/a*.txt", sorted by name. Opening returns 1
 * when there is a match; reading returns 0 at the end. Wide functions skip names that are not UTF-8. After a
 * successful opening, call the closing function.
 */
typedef struct KvlDir {
    void* search;
    uint32_t first; /* 1 until an entry was read */
} KvlDir;
typedef struct KvlDirEntry {
    uint32_t reserved[3]; /* never changed */
    char16_t name[260];
} KvlDirEntry;
typedef struct KvlNarrowDirEntry {
    uint32_t reserved[3];
    char name[260];
} KvlNarrowDirEntry;

KVL_EXPORT int KVL_opendir(const char16_t* pattern, KvlDir* scan);
KVL_EXPORT int KVL_readdir(KvlDir* scan, KvlDirEntry* entry);
KVL_EXPORT int KVL_closedir(KvlDir* scan);
KVL_EXPORT int KVL_ASC_opendir(const char* pattern, KvlDir* scan);
KVL_EXPORT int KVL_ASC_readdir(KvlDir* scan, KvlNarrowDirEntry* entry);
KVL_EXPORT int KVL_ASC_closedir(KvlDir* scan);
KVL_EXPORT int KVL_FindFile(const char* pattern); /* returns 0 when something matches, else -1 */

KVL_EXPORT int KVL_STAT(const char* path, struct stat* status);
KVL_EXPORT int KVL_MkDir(const char* path);
KVL_EXPORT int KVL_RmDir(const char* path);
KVL_EXPORT int KVL_ChDir(const char* path);
KVL_EXPORT char* KVL_GetCwd(char* buffer, int size);
KVL_EXPORT int KVL_ASC_remove(const char* path); /* files only */

/*
 * Make an empty file with a new name, and write its path into the buffer, which must have room for 260
 * characters. KVL_ASC_tmpnam1 makes the file in the folder of `path`, the other functions in the temporary
 * folder. Return null when no file can be made. KVL_tmpnam(NULL) uses a buffer that belongs to the thread.
 */
KVL_EXPORT char16_t* KVL_tmpnam(char16_t* buffer);
KVL_EXPORT char* KVL_ASC_tmpnam(char* buffer);
KVL_EXPORT char* KVL_ASC_tmpnam1(const char* path, char* buffer);

KVL_EXPORT int KVL_VfPrintf(FILE* file, const char* format, va_list arguments);

/* Convert one code of JIS X 0208, ASCII or half-width kana. Return 0 when the code has no counterpart. */
KVL_EXPORT uint16_t KVL_sjistounicode(uint16_t code);
KVL_EXPORT uint16_t KVL_unicodetosjis(uint16_t codePoint);

/*
 * Convert a text that ends with a zero between UCS-2 and WINDOWS31J; line ends become CR LF. The result gets
 * no terminator: fill the destination with zeros before. For a source of n units or bytes, the destination
 * must have room for 2 * n + 2 bytes. More is never written, so a result in UCS-2 may end early when its line
 * ends have become longer. Return 1 when the whole source was read, else 0.
 */
KVL_EXPORT int KVL_ucs2sjisstr(char* destination, const char16_t* source);
KVL_EXPORT int KVL_sjis2ucsstr(char16_t* destination, const char* source);

/*
 * Classes of UCS-2 characters. The first four functions return 1, the others the character itself; all return
 * 0 when the character isn't of that class. KVL_isjis takes double-byte codes of Shift_JIS, KVL_isank its
 * single bytes.
 */
KVL_EXPORT int KVL_isucs2alnum(uint16_t character);
KVL_EXPORT int KVL_isucs2ascii(uint16_t character);
KVL_EXPORT int KVL_isucs2cntrl(uint16_t character);
KVL_EXPORT int KVL_isucs2digit(uint16_t character);
KVL_EXPORT int KVL_isucs2jis(uint16_t character);
KVL_EXPORT int KVL_isucs2ank(uint16_t character);
KVL_EXPORT int KVL_isucs2zenhira(uint16_t character); /* full-width hiragana */
KVL_EXPORT int KVL_isucs2zenkata(uint16_t character); /* full-width katakana */
KVL_EXPORT uint32_t KVL_isjis(uint32_t code);
KVL_EXPORT uint32_t KVL_isank(uint32_t code); /* the high 16 bits have no effect and stay in the result */

/*
 * Functions for UCS-2 strings, like those of the C library for char, with three differences: KVL_ucs2strncmp
 * compares one unit more than `count`, KVL_ucs2strncpy always writes exactly one terminator behind the copied
 * units, and KVL_ucs2strchr never finds the terminator. Callers rely on it.
 */
KVL_EXPORT char16_t* KVL_ucs2strcat(char16_t* destination, const char16_t* source);
KVL_EXPORT char16_t* KVL_ucs2strchr(const char16_t* text, char16_t unit);
KVL_EXPORT int KVL_ucs2strcmp(const char16_t* left, const char16_t* right);
KVL_EXPORT char16_t* KVL_ucs2strcpy(char16_t* destination, const char16_t* source);
KVL_EXPORT int KVL_ucs2strncmp(const char16_t* left, const char16_t* right, size_t count);
KVL_EXPORT char16_t* KVL_ucs2strncpy(char16_t* destination, const char16_t* source, size_t count);
KVL_EXPORT char16_t* KVL_ucs2strlwr(char16_t* text); /* changes A to Z only */
KVL_EXPORT char16_t* KVL_ucs2strupr(char16_t* text);
KVL_EXPORT size_t KVL_ucs2strlen(const char16_t* text);

#ifdef __cplusplus
}
#endif

#endif
