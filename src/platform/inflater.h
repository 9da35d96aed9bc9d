#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>

#include "platform/export.h"

namespace quillmark {

// Undoes the "deflate" compression of PDF streams, PNG, gzip and ZIP, a piece at a time. A few kilobytes can
// stand for terabytes, so nothing comes out beyond `limit` bytes.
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
        HUNGRY,      // wants more input; in the end: the data was cut short
        BUSY,        // next() may have more
        END,         // complete, its checksum is right
        OVER_LIMIT,  // would go on beyond the limit
        DAMAGED,
        NO_MEMORY,
    };

    Inflater(Format format, std::uint64_t limit);
    ~Inflater();
    Inflater(Inflater&&) noexcept;
    Inflater& operator=(Inflater&&) noexcept;

    // The input is not copied: it has to stay until next() has given everything. Replaces what was left.
    void give(std::span<const std::uint8_t> input);

    // The next bytes, valid until the next call. Empty when there are none before more input, or none at all:
    // see state(). What was good before a damaged place is still handed out.
    [[nodiscard]] std::span<const std::uint8_t> next();

    [[nodiscard]] State state() const;
    // The input that was not used yet, such as what follows behind the end.
    [[nodiscard]] std::span<const std::uint8_t> rest() const;

private:
    struct Impl;
    std::unique_ptr<Impl> impl_;
};

}  // namespace quillmark
