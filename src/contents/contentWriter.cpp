/*
 * Holds the basic steps that the drawing functions share: clearing the writer, getting the
 * resources and writing one line with an operator.
 */
#include "contents/contentWriter.h"

#include "pdfbase/object/failure.h"

namespace PDF_Base {

PDFContentByte::~PDFContentByte() = default;

// The document and the fonts in otherFonts_ are kept. The font in state_ is not, so it has to be
// set again before text is shown.
void PDFContentByte::reset() {
    content_.reset();
    stateList_.clear();
    state_ = GraphicState();
    paint_ = PaintState();
    position_ = TextPosition();
}

PageResources& PDFContentByte::needResources() const {
    PageResources* const resources = getResources();
    if (!resources) {
        throw Failure(Failure::DRAWING, "The content has no resources");
    }
    return *resources;
}

void PDFContentByte::writeLine(std::span<const double> numbers, std::string_view word,
                               std::string_view before) {
    // All numbers are checked before the first byte is appended, so a bad last number can't leave
    // half a line behind.
    for (const double number : numbers) {
        requireFinite(number);
    }
    content_.append(before);
    for (std::size_t index = 0; index < numbers.size(); ++index) {
        if (index > 0) {
            content_.append(ByteBuffer::SPACE);
        }
        content_.append(numbers[index]);
    }
    content_.append(ByteBuffer::SPACE).append(word).append(separator);
}

}  // namespace PDF_Base
