#pragma once

#include <cstdint>
#include <vector>

#include "pdfbase/object/text.h"

namespace PDF_Base {

// How a form field's widget looks: small values that a caller builds and hands to the form library.
//
// Lengths, and the components of colours, count as equal up to a difference of 0.001. operator< is therefore
// no strict order: use it neither for sorting nor for the keys of a map.

struct PDFCORE_EXPORT PL_RectangleTD {
    float x1 = 0, y1 = 0, x2 = 0, y2 = 0;  // any two opposite corners

    PL_RectangleTD() = default;
    // Both x coordinates come first, then both y coordinates.
    PL_RectangleTD(float firstX, float secondX, float firstY, float secondY)
        : x1(firstX), y1(firstY), x2(secondX), y2(secondY) {}

    bool isEmpty() const;
    bool operator<(const PL_RectangleTD& other) const;
    bool operator==(const PL_RectangleTD& other) const;
};

// The pattern of a dashed line: the lengths of dashes and gaps in turn. A solid line has no lengths.
struct PDFCORE_EXPORT PL_LinePatternTD {
    std::vector<float> dashes;
    float phase = 0;

    PL_LinePatternTD() = default;
    PL_LinePatternTD(const float* values, int count, float startPhase);

    // The dashes are compared exactly.
    bool operator<(const PL_LinePatternTD& other) const;
    bool operator!=(const PL_LinePatternTD& other) const;
};

enum PL_BorderSubtype : std::int32_t {
    BORDER_OFF = -1,
    BORDER_SOLID = 0,
    BORDER_DASHED = 1,
    BORDER_BEVELED = 2,
    BORDER_INSET = 3,
    BORDER_UNDERLINED = 4,
};

struct PDFCORE_EXPORT PL_BorderTD {
    PL_BorderSubtype subtype = BORDER_SOLID;
    float width = 0;
    PL_LinePatternTD pattern;

    PL_BorderTD() = default;
    PL_BorderTD(PL_BorderSubtype style, float lineWidth, const float* dashes, int count, float phase)
        : subtype(style), width(lineWidth), pattern(dashes, count, phase) {}

    bool operator<(const PL_BorderTD& other) const;
};

enum PL_ColorType : std::int32_t {
    COLOR_NONE = 0,
    COLOR_RGB = -100,
    COLOR_GRAY = -99,
    COLOR_CMYK = -98,
};

// A colour. Its components go from 0 to 1. The type tells how many of them are used.
struct PDFCORE_EXPORT PL_ColorTD {
    PL_ColorType type = COLOR_NONE;
    float c1 = 0, c2 = 0, c3 = 0, c4 = 0;

    PL_ColorTD() = default;
    PL_ColorTD(PL_ColorType kind, float first, float second, float third, float fourth)
        : type(kind), c1(first), c2(second), c3(third), c4(fourth) {}

    bool operator<(const PL_ColorTD& other) const;
    bool operator!=(const PL_ColorTD& other) const;  // always true when PL_ColorType doesn't list the type
};

enum PL_LineType : std::int32_t {};

struct PDFCORE_EXPORT PL_LineTD {
    PL_LineType type = PL_LineType(0);
    float width = 0;
    PL_ColorTD color;
    PL_LinePatternTD pattern;

    PL_LineTD() = default;
    PL_LineTD(PL_LineType kind, float lineWidth, const PL_ColorTD& lineColor, const float* dashes, int count,
              float phase)
        : type(kind), width(lineWidth), color(lineColor), pattern(dashes, count, phase) {}

    bool operator<(const PL_LineTD& other) const;
    bool operator!=(const PL_LineTD& other) const;
};

// Bits that say which of its lines a PL_uFontTD uses: `line1`, `line2` or `line3`.
enum PL_Font_Type : std::int32_t { FONT_LINE_1 = 0x10, FONT_LINE_2 = 4, FONT_LINE_3 = 8 };

struct PDFCORE_EXPORT PL_uFontTD {
    PDFString name;
    PL_Font_Type type = PL_Font_Type(0);
    int weight = 0;
    float unused = 0;
    float size = 0;
    PL_ColorTD color;
    PL_LineTD line1, line2, line3;

    PL_uFontTD() = default;
    PL_uFontTD(const PDFString& fontName, int fontWeight, float unusedValue, float fontSize,
               const PL_ColorTD& textColor, PL_Font_Type lines, const PL_LineTD& first,
               const PL_LineTD& second, const PL_LineTD& third)
        : name(fontName),
          type(lines),
          weight(fontWeight),
          unused(unusedValue),
          size(fontSize),
          color(textColor),
          line1(first),
          line2(second),
          line3(third) {}

    // Lines that are not in use don't count. operator< compares `unused` and `size` exactly.
    bool operator<(const PL_uFontTD& other) const;
    bool operator!=(const PL_uFontTD& other) const;
};

}  // namespace PDF_Base
