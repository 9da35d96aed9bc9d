/*
 * Compares the records that describe how a widget looks. Each operator< turns its fields into -1,
 * 0 or 1, in order of importance, and isLess() lets the first difference decide. Records that
 * contain others rely on the operators of their parts, from patterns and colours through lines up
 * to fonts. Numbers are mostly compared with a tolerance, and parts that a colour or font doesn't
 * use are left out.
 */
#include "pdfbase/annotations/widgetRecords.h"

#include <algorithm>
#include <initializer_list>
#include <span>

namespace PDF_Base {

namespace {

constexpr float tolerance = 0.001F;

// Returns 0 when the values differ by no more than the tolerance. Otherwise returns -1 when the first value
// is less, and 1 when it is greater.
int order(float a, float b) {
    return b - a > tolerance ? -1 : a - b > tolerance ? 1 : 0;
}

// Needs only operator<, so it serves for numbers, enums and whole records. Records whose own
// operator< has a tolerance keep it here.
template <class T>
int strictOrder(const T& a, const T& b) {
    return a < b ? -1 : b < a ? 1 : 0;
}

// Each element is the result of comparing one field. The first result that isn't 0 decides.
bool isLess(std::initializer_list<int> orders) {
    const auto* const decisive = std::find_if(orders.begin(), orders.end(), [](int o) { return o != 0; });
    return decisive != orders.end() && *decisive < 0;
}

// Not the same as order() being 0 when a value is NaN: nothing equals NaN here, while order()
// returns 0 for it.
bool areEqual(float a, float b) {
    return a - b <= tolerance && b - a <= tolerance;
}

int componentsOf(PL_ColorType type) {
    switch (type) {
        case COLOR_NONE:
            return 0;
        case COLOR_GRAY:
            return 1;
        case COLOR_RGB:
            return 3;
        case COLOR_CMYK:
            return 4;
    }
    // Reached by values that the enum doesn't list. Then operator< of a colour compares the types
    // alone, and operator!= returns true.
    return -1;
}

// Ties each bit to the line it switches on. operator!= of the font goes through the whole table,
// but operator< names the indexes 0 to 2 itself, so a further line needs a change there, too.
constexpr struct {
    PL_Font_Type bit;
    PL_LineTD PL_uFontTD::*line;
} fontLines[] = {
    {FONT_LINE_1, &PL_uFontTD::line1}, {FONT_LINE_2, &PL_uFontTD::line2}, {FONT_LINE_3, &PL_uFontTD::line3}};

}  // namespace

bool PL_RectangleTD::isEmpty() const {
    // Empty means that all four coordinates are about 0. A rectangle without area elsewhere, such
    // as one with 5 for all coordinates, isn't empty.
    return *this == PL_RectangleTD();
}

bool PL_RectangleTD::operator<(const PL_RectangleTD& other) const {
    return isLess({order(x1, other.x1), order(x2, other.x2), order(y1, other.y1), order(y2, other.y2)});
}

bool PL_RectangleTD::operator==(const PL_RectangleTD& other) const {
    // Corners aren't sorted first, so the same area given by its other corners counts as
    // different.
    return areEqual(x1, other.x1) && areEqual(y1, other.y1) && areEqual(x2, other.x2) &&
           areEqual(y2, other.y2);
}

PL_LinePatternTD::PL_LinePatternTD(const float* values, int count, float startPhase) : phase(startPhase) {
    // Without values the line is solid, but it still keeps the phase.
    if (values && count > 0) {
        dashes.assign(values, values + count);
    }
}

bool PL_LinePatternTD::operator<(const PL_LinePatternTD& other) const {
    return isLess({strictOrder(dashes, other.dashes), order(phase, other.phase)});
}

bool PL_LinePatternTD::operator!=(const PL_LinePatternTD& other) const {
    // The phase only shifts dashes, so solid lines are equal whatever their phase.
    return dashes != other.dashes || (!dashes.empty() && !areEqual(phase, other.phase));
}

bool PL_BorderTD::operator<(const PL_BorderTD& other) const {
    return isLess({strictOrder(subtype, other.subtype), order(width, other.width),
                   strictOrder(pattern, other.pattern)});
}

bool PL_ColorTD::operator<(const PL_ColorTD& other) const {
    // It is enough to ask this colour's type: when the types differ, they decide before any
    // component does. For gray, only c1 counts.
    const int used = componentsOf(type);
    return isLess({strictOrder(type, other.type), used > 0 ? order(c1, other.c1) : 0,
                   used > 1 ? order(c2, other.c2) : 0, used > 2 ? order(c3, other.c3) : 0,
                   used > 3 ? order(c4, other.c4) : 0});
}

bool PL_ColorTD::operator!=(const PL_ColorTD& other) const {
    const int used = componentsOf(type);
    return type != other.type || used < 0 || (used > 0 && !areEqual(c1, other.c1)) ||
           (used > 1 && !areEqual(c2, other.c2)) || (used > 2 && !areEqual(c3, other.c3)) ||
           (used > 3 && !areEqual(c4, other.c4));
}

bool PL_LineTD::operator<(const PL_LineTD& other) const {
    return isLess({strictOrder(type, other.type), order(width, other.width), strictOrder(color, other.color),
                   strictOrder(pattern, other.pattern)});
}

bool PL_LineTD::operator!=(const PL_LineTD& other) const {
    // A colour of an unlisted type differs even from itself, and so does a line that has it.
    return color != other.color || pattern != other.pattern || type != other.type ||
           !areEqual(width, other.width);
}

bool PL_uFontTD::operator<(const PL_uFontTD& other) const {
    const auto lineOrder = [&](std::size_t index) {
        const auto& [bit, line] = fontLines[index];
        // Only this font's bits are tested. When the other font has different bits, `type` stands
        // earlier in the list and has decided already.
        return (type & bit) != 0 ? strictOrder(this->*line, other.*line) : 0;
    };
    return isLess({strictOrder(name.bytes(), other.name.bytes()), strictOrder(type, other.type),
                   strictOrder(weight, other.weight), strictOrder(unused, other.unused),
                   strictOrder(size, other.size), strictOrder(color, other.color), lineOrder(0), lineOrder(1),
                   lineOrder(2)});
}

bool PL_uFontTD::operator!=(const PL_uFontTD& other) const {
    return color != other.color || name.bytes() != other.name.bytes() || type != other.type ||
           !areEqual(unused, other.unused) || !areEqual(size, other.size) || weight != other.weight ||
           std::any_of(std::begin(fontLines), std::end(fontLines), [&](const auto& entry) {
               return (type & entry.bit) != 0 && this->*entry.line != other.*entry.line;
           });
}

}  // namespace PDF_Base
