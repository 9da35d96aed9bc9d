#include "portability/conversionTable.h"

#include <algorithm>
#include <iostream>
#include <new>
#include <optional>
#include <span>

#include "platform/fileReplacement.h"
#include "platform/hexText.h"
#include "platform/storedNumber.h"
#include "portability/cconv.h"

// A table is loaded from its cache if there is one. Otherwise it is loaded from its source, which holds pairs
// of a code and a code point. These pairs are then written to the cache. A cache file appears only when it is
// complete, since nobody checks it later.

namespace quillmark {

namespace {

std::atomic<std::uint16_t> blockSize = 0;

std::string cachePath(const std::string& sourcePath) {
    const std::size_t dot = sourcePath.rfind('.');
    const std::size_t slash = sourcePath.rfind('/');
    const bool hasExtension = dot != std::string::npos && (slash == std::string::npos || dot > slash);
    return sourcePath.substr(0, hasExtension ? dot : std::string::npos) + ".cmp";
}

// Reads the next hexadecimal number. Skips all other characters before the number, and everything from "<" to
// ">".
std::optional<std::uint32_t> nextNumber(std::u32string_view& text) {
    while (!text.empty() && hexDigitValue(text.front()) < 0) {
        const std::size_t end = text.front() == U'<' ? text.find(U'>') : 0;
        text.remove_prefix(end == std::u32string_view::npos ? text.size() : end + 1);
    }
    if (text.empty()) {
        return std::nullopt;
    }
    std::uint32_t number = 0;
    for (; !text.empty() && hexDigitValue(text.front()) >= 0; text.remove_prefix(1)) {
        number = number << 4 | static_cast<std::uint32_t>(hexDigitValue(text.front()));
    }
    return number;
}

}  // namespace

void ConversionTable::setSource(std::string file, TableTextForm form) {
    sourceFile_ = std::move(file);
    sourceForm_ = form;
}

bool ConversionTable::ensureLoaded(const std::string& folder, std::mutex& building) {
    if (loaded_.load(std::memory_order_acquire)) {
        return true;
    }
    if (sourceFile_.empty()) {
        return false;
    }
    const std::lock_guard lock(building);
    if (loaded_.load(std::memory_order_relaxed)) {
        return true;
    }
    if (!wasBuilt_) {
        wasBuilt_ = true;
        build(folder);
        if (minKey_ == maxKey_ && (maxKey_ == 0 || maxKey_ >= 0x10000000)) {
            blocks_.clear();
            return false;
        }
    }
    loaded_.store(true, std::memory_order_release);
    return true;
}

bool ConversionTable::mayHold(std::uint32_t first, std::uint32_t last) const {
    if (!loaded_.load(std::memory_order_acquire)) {
        return sourceFile_.empty();
    }
    return !blocks_.empty() && first <= maxKey_ && last >= minKey_;
}

// When memory runs out, the part of the table that was already read is used. A table whose cache can't be
// written is used, too.
void ConversionTable::build(const std::string& folder) try {
    const std::string sourcePath = tablePath(folder, sourceFile_);
    if (const std::optional<std::string> cache = readTableFile(cachePath(sourcePath))) {
        readCache(*cache);
    } else if (const std::optional<std::string> source = readTableFile(sourcePath)) {
        const std::string pairs = readSource(decodeTableText(*source, sourceForm_));
        FileReplacement file(cachePath(sourcePath));
        file.stream().write(pairs.data(), static_cast<std::streamsize>(pairs.size()));
        static_cast<void>(file.commit());  // after a failure, the next process tries again
    }
} catch (const std::exception&) {
}

void ConversionTable::readCache(std::string_view cache) {
    std::span bytes(reinterpret_cast<const std::uint8_t*>(cache.data()), cache.size());
    for (; bytes.size() >= 8; bytes = bytes.subspan(8)) {
        store(storedNumber<std::uint32_t>(bytes, 0), storedNumber<std::uint32_t>(bytes, 4));
    }
}

// Reads the pairs of the source, and returns them in the form of the cache.
std::string ConversionTable::readSource(std::u32string_view source) {
    std::string pairs;
    while (const std::optional<std::uint32_t> code = nextNumber(source)) {
        const std::optional<std::uint32_t> codePoint = nextNumber(source);
        if (!codePoint) {
            break;
        }
        store(*code, *codePoint);
        for (std::uint32_t number : {*code, *codePoint}) {
            for (int shift = 0; shift < 32; shift += 8) {
                pairs += static_cast<char>(number >> shift);
            }
        }
    }
    return pairs;
}

void ConversionTable::store(std::uint32_t code, std::uint32_t codePoint) {
    const std::uint32_t key = direction_ == Direction::decode ? code : codePoint;
    const std::uint32_t value = direction_ == Direction::decode ? codePoint : code;
    auto block =
        std::find_if(blocks_.begin(), blocks_.end(), [key](const Block& each) { return each.covers(key); });
    if (block == blocks_.end()) {
        minKey_ = blocks_.empty() ? key : std::min(minKey_, key);
        const std::uint16_t size = blockSize;
        blocks_.push_back({key, std::vector<std::uint32_t>(size == 0 ? 4096 : size)});
        block = blocks_.end() - 1;
    }
    block->values[key - block->firstKey] = width_ < 4 ? value & ((1U << 8 * width_) - 1) : value;
    maxKey_ = std::max(maxKey_, key);
}

}  // namespace quillmark

std::uint16_t setBlockSize(std::uint16_t size) {
    quillmark::blockSize = size;
    return size;
}
