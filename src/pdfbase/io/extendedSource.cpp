#include "pdfbase/io/extendedSource.h"

#include <algorithm>
#include <streambuf>
#include <vector>

namespace PDF_Base {

class ExtendedSource::Buffer : public std::streambuf {
public:
    Buffer(std::istream& source, std::int64_t length, std::string rest)
        : source_(source.rdbuf()),
          rest_(std::move(rest)),
          length_(std::max<off_type>(length, 0)),
          area_(64 * 1024) {}

protected:
    int_type underflow() override {
        showFrom(position());
        std::streamsize count = 0;
        if (start_ < length_) {
            source_.clear();
            source_.seekg(start_);
            source_.read(area_.data(), std::min<off_type>(length_ - start_, std::ssize(area_)));
            count = source_.gcount();
            if (count == 0) {
                throw std::ios_base::failure("the source broke off");
            }
        } else {
            count = static_cast<std::streamsize>(
                rest_.copy(area_.data(), area_.size(),
                           std::min(static_cast<std::size_t>(start_ - length_), rest_.size())));
        }
        setg(area_.data(), area_.data(), area_.data() + count);
        return count > 0 ? traits_type::to_int_type(*gptr()) : traits_type::eof();
    }

    pos_type seekoff(off_type offset, std::ios_base::seekdir direction, std::ios_base::openmode) override {
        const off_type end = length_ + std::ssize(rest_);
        const off_type from = direction == std::ios_base::beg   ? 0
                              : direction == std::ios_base::end ? end
                                                                : position();
        if (offset < -from || offset > end - from) {
            return pos_type(off_type(-1));
        }
        showFrom(from + offset);
        return pos_type(start_);
    }
    pos_type seekpos(pos_type position, std::ios_base::openmode which) override {
        return seekoff(off_type(position), std::ios_base::beg, which);
    }

private:
    off_type position() const { return start_ + (gptr() - eback()); }
    void showFrom(off_type position) {
        start_ = position;
        setg(area_.data(), area_.data(), area_.data());
    }

    std::istream source_;  // the caller's stream may throw exceptions
    const std::string rest_;
    const off_type length_;  // how many bytes the source gives
    off_type start_ = 0;     // where the area begins
    std::vector<char> area_;
};

ExtendedSource::ExtendedSource(std::istream& source, std::int64_t length, std::string rest)
    : std::istream(nullptr), buffer_(std::make_unique<Buffer>(source, length, std::move(rest))) {
    rdbuf(buffer_.get());
}

ExtendedSource::~ExtendedSource() = default;

}  // namespace PDF_Base
