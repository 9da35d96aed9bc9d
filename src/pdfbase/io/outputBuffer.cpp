#include "pdfbase/io/outputBuffer.h"

#include <algorithm>
#include <string>

#include "pdfbase/object/failure.h"

namespace PDF_Base {

// A buffer that only counts is small, because it is often made for a single short object.
OutputBuffer::OutputBuffer(std::ostream* target) : target_(target), area_(target ? 256 * 1024 : 1024) {
    setp(area_.data() + tail_, area_.data() + area_.size());
}

void OutputBuffer::passOn() {
    const std::ptrdiff_t count = pptr() - pbase();
    if (target_ && !target_->write(pbase(), count)) {
        throw Failure(Failure::WRITING, "The output can't be written");
    }
    passedOn_ += count;
    std::copy(pptr() - tail_, pptr(), area_.data());
    setp(area_.data() + tail_, area_.data() + area_.size());
}

void OutputBuffer::coverRest() {
    std::string end(area_.data(), tail_);
    const std::size_t start = end.rfind("startxref");
    if (start == std::string::npos) {
        return;
    }
    end.erase(0, start);
    std::streambuf& buffer = *target_->rdbuf();
    const std::streamoff position = buffer.pubseekoff(0, std::ios::cur, std::ios::out);
    const std::streamoff rest = buffer.pubseekoff(0, std::ios::end, std::ios::out) - position;
    if (position < 0 || rest <= 0 || buffer.pubseekpos(position, std::ios::out) != position) {
        return;  // nothing is left of an earlier file, or the stream can't tell
    }
    const auto size = static_cast<std::streamoff>(end.size());
    for (std::streamoff i = size; i < rest; ++i) {
        target_->put(' ');
    }
    *target_ << end << std::flush;
}

OutputBuffer::int_type OutputBuffer::overflow(int_type character) {
    passOn();
    return traits_type::eq_int_type(character, traits_type::eof())
               ? traits_type::not_eof(character)
               : sputc(traits_type::to_char_type(character));
}

void OutputBuffer::finish() {
    passOn();
    if (target_ && target_->flush()) {  // the position is only right when everything is written
        coverRest();
    }
    if (target_ && !*target_) {
        throw Failure(Failure::WRITING, "The output can't be written");
    }
}

}  // namespace PDF_Base
