// Files that store numbers in a chosen byte order, numbers in memory whose most significant byte comes first,
// log files, and the names of charsets.
#include <algorithm>
#include <array>
#include <cstdlib>
#include <cstring>
#include <string>
#include <string_view>

#include "portability/kvl.h"

namespace {

// One bit of the flags that the log functions take. They test it alone, so other bits may be set
// beside it.
constexpr std::uint32_t writesLog = 0x10000;

// Takes over the open file: the result owns it until KVL_X_FileClose. A null file gives null, so a
// failed open passes straight through.
KvlOrderedFile* withOrder(std::FILE* file, std::uint32_t littleEndian) {
    auto* const ordered = file ? static_cast<KvlOrderedFile*>(KVL_malloc(sizeof(KvlOrderedFile))) : nullptr;
    if (ordered) {
        *ordered = {file, littleEndian};
    } else if (file) {
        // Without the structure nobody could close the file later, so it is closed here.
        std::fclose(file);
    }
    return ordered;
}

// Reads a number as one item of `size` bytes, so a number cut off by the end of the file counts as
// not read and gives 0.
int readOrdered(KvlOrderedFile* file, void* buffer, std::size_t size) {
    auto* const bytes = static_cast<unsigned char*>(buffer);
    if (std::fread(bytes, size, 1, file->file) != 1) {
        return 0;
    }
    if (!file->littleEndian) {
        // Turns the bytes of a big-endian file into the order of a little-endian machine: 12 34 in
        // the file becomes 34 12 in memory, the number 0x1234.
        std::reverse(bytes, bytes + size);
    }
    return 1;
}

}  // namespace

// Puts the number together from single bytes, so `bytes` needs no alignment and the byte order of
// the machine doesn't matter: 12 34 gives 0x1234.
uint16_t KVL_GetW_x(const void* bytes) {
    const auto* const from = static_cast<const unsigned char*>(bytes);
    return static_cast<std::uint16_t>(from[0] << 8 | from[1]);
}

uint32_t KVL_GetDW_x(const void* bytes) {
    // The high half is widened before the shift. As a 16-bit value it would be promoted to a
    // signed int, and a half of 0x8000 or more would reach the sign bit.
    return static_cast<std::uint32_t>(KVL_GetW_x(bytes)) << 16 |
           KVL_GetW_x(static_cast<const unsigned char*>(bytes) + 2);
}

void KVL_PutW_x(void* bytes, uint16_t value) {
    auto* const to = static_cast<unsigned char*>(bytes);
    to[0] = static_cast<unsigned char>(value >> 8);
    to[1] = static_cast<unsigned char>(value);
}

// Stores the high half first: 0x12345678 becomes the bytes 12 34 56 78, which KVL_GetDW_x reads
// back.
void KVL_PutDW_x(void* bytes, uint32_t value) {
    KVL_PutW_x(bytes, static_cast<std::uint16_t>(value >> 16));
    KVL_PutW_x(static_cast<unsigned char*>(bytes) + 2, static_cast<std::uint16_t>(value));
}

KvlOrderedFile* KVL_X_FileOpen(const char* path, const char* mode, uint32_t littleEndian) {
    return withOrder(KVL_FileOpen(path, mode), littleEndian);
}

KvlOrderedFile* KVL_X_FileWOpen(const char16_t* path, const char16_t* mode, uint32_t littleEndian) {
    return withOrder(KVL_FileWOpen(path, mode), littleEndian);
}

// Frees the structure even when fclose reports an error, so `file` must not be used again after
// any result.
int KVL_X_FileClose(KvlOrderedFile* file) {
    const int result = std::fclose(file->file);
    KVL_free(file);
    return result;
}

// Blocks and lines pass unchanged in both directions; the byte order concerns just the functions
// for words and double words.
size_t KVL_X_FileRead(void* buffer, size_t size, size_t count, KvlOrderedFile* file) {
    return std::fread(buffer, size, count, file->file);
}

size_t KVL_X_FileWrite(const void* buffer, size_t size, size_t count, KvlOrderedFile* file) {
    return std::fwrite(buffer, size, count, file->file);
}

char* KVL_X_FileReadLine(char* buffer, int size, KvlOrderedFile* file) {
    return std::fgets(buffer, size, file->file);
}

int KVL_X_FileSeek(KvlOrderedFile* file, long offset, int origin) {
    return std::fseek(file->file, offset, origin);
}

// A single byte is the same in both orders, so the reversal has no effect here.
int KVL_X_FileGetByte(KvlOrderedFile* file, void* buffer) {
    return readOrdered(file, buffer, 1);
}

int KVL_X_FileGetWord(KvlOrderedFile* file, void* buffer) {
    return readOrdered(file, buffer, 2);
}

int KVL_X_FileGetDWord(KvlOrderedFile* file, void* buffer) {
    return readOrdered(file, buffer, 4);
}

int KVL_X_FilePutByte(KvlOrderedFile* file, uint8_t value) {
    return KVL_FilePutByte(file->file, value);
}

int KVL_X_FilePutWord(KvlOrderedFile* file, uint16_t value) {
    // The number is swapped before it is written: for a big-endian file, 0x1234 is passed on as
    // 0x3412.
    return KVL_FilePutWord(file->file, file->littleEndian ? value : __builtin_bswap16(value));
}

int KVL_X_FilePutDWord(KvlOrderedFile* file, uint32_t value) {
    return KVL_FilePutDWord(file->file, file->littleEndian ? value : __builtin_bswap32(value));
}

// An existing log is emptied. Without the bit no file is touched, and the null result can be given
// to the other log functions, which then do nothing.
FILE* kvl_logfopen(uint32_t flags, const char* path) {
    return flags & writesLog ? std::fopen(path, "wb+") : nullptr;
}

int kvl_logfclose(uint32_t flags, FILE* file) {
    return flags & writesLog && file ? std::fclose(file) : 0;
}

int kvl_logfprintf(uint32_t flags, FILE* file, const char* format, ...) {
    if (flags & writesLog && file) {
        va_list arguments;
        va_start(arguments, format);
        std::vfprintf(file, format, arguments);
        va_end(arguments);
    }
    return 0;
}

// Builds the log's path from `base` without its extension, up to three characters of `number`, and
// ".log": "out/job.txt" and "0012" give "out/job001.log". The buffer needs up to 158 bytes: 150 +
// 3 + 4 and the final zero.
int GetLogFileName(const char* base, const char* number, char* buffer) {
    constexpr std::size_t longestBase = 150;
    std::string_view stem(base);
    if (stem.size() > longestBase) {
        std::size_t end = longestBase;
        // Bytes of the form 10xxxxxx continue a UTF-8 character. If a character takes bytes 149 to
        // 151, byte 150 is such a byte, so the cut moves back to 149.
        while (end > 0 && (static_cast<unsigned char>(stem[end]) & 0xC0) == 0x80) {
            --end;  // a character of several bytes must not be cut
        }
        stem = stem.substr(0, end);
    }
    const std::size_t slash = stem.rfind('/');
    const std::size_t name = slash == std::string_view::npos ? 0 : slash + 1;
    const std::size_t dot = stem.rfind('.');
    // A dot in a folder name, as in "a.b/c", or at the start of the file name, as in ".profile",
    // doesn't begin an extension.
    if (dot != std::string_view::npos && dot > name) {
        stem = stem.substr(0, dot);
    }
    const std::string path = std::string(stem).append(std::string_view(number).substr(0, 3)).append(".log");
    std::memcpy(buffer, path.c_str(), path.size() + 1);
    return 0;
}

int KVL_GetResouceString(int index, char* buffer, int size) {
    constexpr std::array names = {"org", "ISO-2022-JP", "ISO-10646-UCS-2", "WINDOWS31J", "EUC-JP"};
    if (index < 0 || index >= static_cast<int>(names.size())) {
        return 0;
    }
    const char* const name = names[static_cast<std::size_t>(index)];
    // A negative size counts as 0; converted directly, it would become a huge unsigned number.
    std::memcpy(buffer, name, std::min(std::strlen(name) + 1, static_cast<std::size_t>(std::max(size, 0))));
    return 1;
}

int KVL_GetResouceInteger(int index, int* value) {
    // Other indexes leave `*value` unchanged.
    if (index != 0 && index != 1) {
        return 0;
    }
    *value = 0;
    return 1;
}
