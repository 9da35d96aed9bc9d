#include "pdfbase/io/outputBuffer.h"

#include "pdfbase/object/failure.h"

namespace PDF_Base {

OutputBuffer::OutputBuffer(std::ostream* target) : target_(target), area_(256 * 1024) {
    setp(area_.data(), area_.data() + area_.size());
}

void OutputBuffer::passOn() {
    const std::ptrdiff_t count = pptr() - pbase();
    if (target_ && !target_->write(pbase(), count)) {
        throw Failure(Failure::WRITING, "wrong write!");
    }
    passedOn_ += count;
    setp(area_.data(), area_.data() + area_.size());
}

OutputBuffer::int_type OutputBuffer::overflow(int_type character) {
    passOn();
    return traits_type::eq_int_type(character, traits_type::eof())
               ? traits_type::not_eof(character)
               : sputc(traits_type::to_char_type(character));
}

void OutputBuffer::finish() {
    passOn();
    if (target_ && !target_->flush()) {
        throw Failure(Failure::WRITING, "wrong write!");
    }
}

}  // namespace PDF_Base
