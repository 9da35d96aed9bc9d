#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>

#include "platform/export.h"

namespace quillmark {

// Undoes the "deflate" compression of PDF streams, PNG, gzip and ZIP, piece by piece. A megabyte can
// become a gigabyte, so next() returns no more than `limit` bytes in all.
//
//     Inflater inflater(Inflater::Format::ZLIB, limit);
//     for (std::span<const std::uint8_t> block : blocks) {
//         inflater.give(block);
//         for (auto piece = inflater.next(); !piece.empty(); piece = inflater.next()) {
//             take(piece);
//         }
//     }
//     if (inflater.state() != Inflater::State::END) ...
class QUILLMARK_PLATFORM_EXPORT Inflater {
public:
    enum class Format { ZLIB, GZIP, RAW };  // RAW: without header and checksum, as in ZIP
    enum class State {
        HUNGRY,      // needs more input; if there is none, the data was cut short
        BUSY,        // next() may have more
        END,         // complete; the checksum is right, if there is one
        OVER_LIMIT,  // there is more data than the limit allows
        DAMAGED,
        NO_MEMORY,
    };

    Inflater(Format format, std::uint64_t limit);
    ~Inflater();
    Inflater(Inflater&&) noexcept;
    Inflater& operator=(Inflater&&) noexcept;

    // Sets the next input, and drops what is left of the old input. The new input is not copied: it has to
    // stay until next() has given everything.
    void give(std::span<const std::uint8_t> input);

    // The next bytes, valid until next() is called again. Empty when more input is needed, or when nothing
    // follows: see state(). The good bytes in front of a damaged place are still given.
    [[nodiscard]] std::span<const std::uint8_t> next();

    [[nodiscard]] State state() const;
    // The input that was not used yet, such as the bytes behind the end of the compressed data.
    [[nodiscard]] std::span<const std::uint8_t> rest() const;

private:
    struct Impl;
    std::unique_ptr<Impl> impl_;
};

}  // namespace quillmark
