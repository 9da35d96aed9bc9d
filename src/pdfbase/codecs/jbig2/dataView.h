#pragma once

#include "pdfbase/codecs/bigEndianField.h"
#include "pdfbase/codecs/filterOutput.h"
#include "pdfbase/codecs/jbig2/genericRegion.h"

namespace jbig2 {

// Reads JBIG2 data field by field. Throws JBIG2_BAD_DATA when a field is missing.
class DataView {
public:
    explicit DataView(ByteView data) : data_(data) {}

    std::uint32_t next(int width) {
        std::uint64_t value = 0;
        require(PDF_Base::readBigEndianField(data_, position_, width, value));
        return static_cast<std::uint32_t>(value);
    }
    std::int32_t nextSigned() { return static_cast<std::int32_t>(next(4)); }
    // Reads the places of `count` adaptive pixels, see GenericParams.
    template <std::size_t Count>
    void readOffsets(std::array<Offset, Count>& offsets, int count) {
        for (std::size_t i = 0; i < static_cast<std::size_t>(count); ++i) {
            offsets[i].x = static_cast<std::int8_t>(next(1));
            offsets[i].y = static_cast<std::int8_t>(next(1));
        }
    }
    void skip(std::uint64_t count) {
        require(count <= rest().size());
        position_ += static_cast<std::size_t>(count);
    }
    ByteView rest() const { return data_.subspan(position_); }
    std::size_t position() const { return position_; }

private:
    ByteView data_;
    std::size_t position_ = 0;
};

}  // namespace jbig2
