/*
 * Implements the memory and file functions of the C interface, for the most part by passing the
 * arguments on to the C library. Only opening by a wide path, measuring a file, and reading or
 * writing numbers of fixed size take steps of their own.
 */
#include <cstdlib>
#include <optional>
#include <string>

#include "platform/paths.h"
#include "portability/kvl.h"

namespace {

// Reads one element of `size` bytes, so a file that ends too early counts as a failure. The bytes
// keep the order of the file.
int readExactly(std::FILE* file, void* buffer, std::size_t size) {
    return std::fread(buffer, size, 1, file) == 1 ? 1 : 0;
}

// Shifting makes the result independent of the byte order of the machine: 0x1234 with size 2 is
// written as 34 12. `size` must not exceed 4.
int putLittleEndian(std::FILE* file, std::uint32_t value, std::size_t size) {
    unsigned char bytes[4];
    for (unsigned char& byte : bytes) {
        byte = static_cast<unsigned char>(value);
        value >>= 8;
    }
    return std::fwrite(bytes, size, 1, file) == 1 ? 1 : 0;
}

}  // namespace

void* KVL_malloc(size_t size) {
    return std::malloc(size);
}

void KVL_free(void* block) {
    std::free(block);
}

void* KVL_realloc(void* block, size_t size) {
    return std::realloc(block, size);
}

void* KVL_calloc(size_t count, size_t size) {
    return std::calloc(count, size);
}

void KVL_memend() {}

int KVL_Is_NT() {
    return 0;
}

FILE* KVL_FileOpen(const char* path, const char* mode) {
    return std::fopen(path, mode);
}

FILE* KVL_FileWOpen(const char16_t* path, const char16_t* mode) {
    const std::optional<std::string> narrowPath = quillmark::pathFromUtf16(path);
    const std::optional<std::string> narrowMode = quillmark::pathFromUtf16(mode);
    // When the path or the mode can't be converted, no file is opened.
    return narrowPath && narrowMode ? std::fopen(narrowPath->c_str(), narrowMode->c_str()) : nullptr;
}

int KVL_FileClose(FILE* file) {
    return std::fclose(file);
}

size_t KVL_FileRead(void* buffer, size_t size, size_t count, FILE* file) {
    return std::fread(buffer, size, count, file);
}

size_t KVL_FileWrite(const void* buffer, size_t size, size_t count, FILE* file) {
    return std::fwrite(buffer, size, count, file);
}

char* KVL_FileReadLine(char* buffer, int size, FILE* file) {
    return std::fgets(buffer, size, file);
}

int KVL_FileSeek(FILE* file, long offset, int origin) {
    return std::fseek(file, offset, origin);
}

long KVL_FileTell(FILE* file) {
    return std::ftell(file);
}

long KVL_FileTellSize(FILE* file) {
    const long position = std::ftell(file);
    if (position < 0 || std::fseek(file, 0, SEEK_END) != 0) {
        return -1;
    }
    const long size = std::ftell(file);
    // If the old position can't be restored, the size is withheld, since the caller would go on at
    // the wrong place.
    return std::fseek(file, position, SEEK_SET) == 0 ? size : -1;
}

int KVL_FileGetByte(FILE* file, void* buffer) {
    return readExactly(file, buffer, 1);
}

int KVL_FileGetWord(FILE* file, void* buffer) {
    return readExactly(file, buffer, 2);
}

int KVL_FileGetDWord(FILE* file, void* buffer) {
    return readExactly(file, buffer, 4);
}

int KVL_FilePutByte(FILE* file, uint8_t value) {
    return putLittleEndian(file, value, 1);
}

int KVL_FilePutWord(FILE* file, uint16_t value) {
    return putLittleEndian(file, value, 2);
}

int KVL_FilePutDWord(FILE* file, uint32_t value) {
    return putLittleEndian(file, value, 4);
}

// Uses up `arguments`; a caller that needs them again must copy them before.
int KVL_VfPrintf(FILE* file, const char* format, va_list arguments) {
    return std::vfprintf(file, format, arguments);
}
