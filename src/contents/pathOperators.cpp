// Operators with numbers have two blanks in front of their word: one from writeLine(), and one that belongs
// to the word, as in " cm".

#include "contents/contentWriter.h"
#include "pdfbase/object/failure.h"

namespace PDF_Base {

// Copies paint_ next to the q operator, so that restoreState() can bring back in memory what Q
// brings back for a viewer.
void PDFContentByte::saveState() {
    writeLine("q");
    stateList_.push_back(paint_);
}

void PDFContentByte::restoreState() {
    // The operator stays in the stream also when the function throws. Callers rely on it.
    writeLine("Q");
    // An empty list makes requireSavedStates(1) throw, since 0 isn't 1. So back() and pop_back()
    // below always have an entry.
    if (stateList_.empty()) {
        requireSavedStates(1);
    }
    paint_ = stateList_.back();
    stateList_.pop_back();
}

// Throws unless exactly `count` states are saved. A count of 0 asks whether each saveState() has
// had its restoreState().
void PDFContentByte::requireSavedStates(std::size_t count) const {
    if (stateList_.size() != count) {
        throw Failure(Failure::DRAWING, "Unbalanced save/restore state operators.");
    }
}

// The matrix is multiplied onto the present one and isn't recorded in paint_. To undo it, put the
// call between saveState() and restoreState().
void PDFContentByte::concatCTM(float a, float b, float c, float d, float e, float f) {
    writeLine({a, b, c, d, e, f}, " cm");
}

// The width is also kept in paint_, so it follows saveState() and restoreState(). Cap, join, miter
// limit, flatness and dash go to the stream only.
void PDFContentByte::setLineWidth(float width) {
    writeLine({width}, " w");
    paint_.lineWidth = width;
}

// 0 is a butt cap, 1 a round one, 2 a projecting square. Other values are dropped silently, and
// the former cap stays in force.
void PDFContentByte::setLineCap(int style) {
    if (style >= 0 && style <= 2) {
        writeLine({static_cast<double>(style)}, " J");
    }
}

// 0 is a mitred join, 1 a round one, 2 a bevel. Other values are dropped as in setLineCap().
void PDFContentByte::setLineJoin(int style) {
    if (style >= 0 && style <= 2) {
        writeLine({static_cast<double>(style)}, " j");
    }
}

// A limit of 1 or less is ignored without a message.
void PDFContentByte::setMiterLimit(float limit) {
    if (!(limit <= 1)) {
        writeLine({limit}, " M");
    }
}

void PDFContentByte::setFlatness(float flatness) {
    if (!(flatness < 0 || flatness > 100)) {
        writeLine({flatness}, " i");
    }
}

void PDFContentByte::setLineDash(float phase) {
    writeLine({phase}, " d", " [] ");
}

void PDFContentByte::setLineDash(float on, float phase) {
    setLineDash(std::vector{on}, phase);
}

void PDFContentByte::setLineDash(float on, float off, float phase) {
    setLineDash(std::vector{on, off}, phase);
}

void PDFContentByte::setLineDash(const std::vector<float>& array, float phase) {
    ByteBuffer end;
    end.append("] ").append(phase).append(" d");
    const std::vector<double> numbers(array.begin(), array.end());
    writeLine(numbers, std::string_view(end.toString()).substr(1), " [");
}

void PDFContentByte::moveTo(float x, float y) {
    writeLine({x, y}, " m");
}

void PDFContentByte::lineTo(float x, float y) {
    writeLine({x, y}, " l");
}

void PDFContentByte::curveTo(float x1, float y1, float x2, float y2, float x3, float y3) {
    writeLine({x1, y1, x2, y2, x3, y3}, " c");
}

// The present point serves as the first control point, so the path must have begun.
void PDFContentByte::curveTo(float x2, float y2, float x3, float y3) {
    writeLine({x2, y2, x3, y3}, " v");
}

// The end point x3, y3 serves as the second control point too.
void PDFContentByte::curveFromTo(float x1, float y1, float x3, float y3) {
    writeLine({x1, y1, x3, y3}, " y");
}

void PDFContentByte::rectangle(float x, float y, float width, float height) {
    writeLine({x, y, width, height}, " re");
}

void PDFContentByte::closePath() {
    writeLine("h");
}

// Ends the path without painting it. After clip() or eoClip() this sets the clipping area and
// leaves no mark.
void PDFContentByte::newPath() {
    writeLine("n");
}

void PDFContentByte::stroke() {
    writeLine("S");
}

void PDFContentByte::closePathStroke() {
    writeLine("s");
}

void PDFContentByte::fill() {
    writeLine("f");
}

// Uses the even-odd rule: of two nested rectangles drawn in the same direction, the inner one
// stays empty, while fill() would cover it.
void PDFContentByte::eoFill() {
    writeLine("f*");
}

void PDFContentByte::fillStroke() {
    writeLine("B");
}

void PDFContentByte::closePathFillStroke() {
    writeLine("b");
}

void PDFContentByte::eoFillStroke() {
    writeLine("B*");
}

void PDFContentByte::closePathEoFillStroke() {
    writeLine("b*");
}

// The clipping area changes only with the painting operator or newPath() that has to follow.
void PDFContentByte::clip() {
    writeLine("W");
}

void PDFContentByte::eoClip() {
    writeLine("W*");
}

// Writes the word alone. The name of the XObject must already stand before it in the stream.
void PDFContentByte::setDo() {
    writeLine("Do");
}

}  // namespace PDF_Base
