#pragma once

#include <map>
#include <memory>
#include <string>
#include <unordered_set>

#include "editing/pages/export.h"
#include "pdfbase/fonts/color.h"

namespace PDF_Base {
class PDFContents;
class PDFDocument;
class PDFPage;
class Rectangle;
class TextFonts;
}  // namespace PDF_Base

namespace PDFPageEdit {

struct CFontInfo {
    std::u16string name;  // of a family; Helvetica when it is empty
    float size = 10;
    PDF_Base::Color color;
    float wordSpace = 0;  // between words; not in fonts with more than 256 characters
    float charSpace = 0;
    bool embed = true;  // so that people without the font see the text, too
};

// Changes the pages of a document, and writes and draws on them. Pages count from 1. Places and sizes are as
// the reader sees the page: its visible area, turned by its rotation, with the origin at the lower left.
//
// False means that nothing has changed: there is no such page or font, or a number that can't be.
class PDFPAGES_EXPORT CPDFPageEdit {
public:
    explicit CPDFPageEdit(PDF_Base::PDFDocument& document);  // which must outlive this
    ~CPDFPageEdit();
    CPDFPageEdit(const CPDFPageEdit&) = delete;
    CPDFPageEdit& operator=(const CPDFPageEdit&) = delete;

    // With all that is on the page.
    [[nodiscard]] bool setPageSize(int page, float width, float height);
    // Clockwise: 0 to 3 quarter turns, or a multiple of 90 degrees; on top of the present rotation, or in its
    // place.
    [[nodiscard]] bool setPageRotation(int page, int rotation, bool isRelative);
    // In front of that page; behind all for the page count + 1. The size is that before turning.
    [[nodiscard]] bool insertBlankPage(int page, float width, float height, int rotation);
    [[nodiscard]] bool deletePage(const unsigned& page);  // never the only one

    // One line, which begins in the upper left corner of the rectangle and touches its upper edge. A rotation
    // turns it clockwise: by 90 degrees it begins in the upper right corner and runs down. Nothing is wrapped
    // or cut off, so measure before. Line ends become blanks. What the font lacks is taken from other
    // installed ones.
    [[nodiscard]] bool WriteString(int page, PDF_Base::Rectangle rectangle, const CFontInfo& font,
                                   int rotation, const char16_t* text);
    // Whether a "?" stands for something in the last string, because no installed font has it.
    bool lacksCharacters() const { return lacksCharacters_; }
    // Fills with the first colour, and draws an edge of 1 point inside with the second, unless they are
    // equal.
    [[nodiscard]] bool FillRect(int page, PDF_Base::Rectangle rectangle, PDF_Base::Color fill,
                                PDF_Base::Color edge);
    // In points; 0 without the font.
    static float getStringWidth(const char16_t* text, const CFontInfo& font);

    void SetTextAndLineArtCompress(bool compress);

private:
    template <typename Draw>
    bool drawOn(int page, Draw draw);

    PDF_Base::PDFDocument& document_;
    bool lacksCharacters_ = false;
    std::map<std::u16string, std::unique_ptr<PDF_Base::TextFonts>> textFonts_;  // by the family asked for
    // Whose own contents can't disturb new ones.
    std::unordered_set<const PDF_Base::PDFPage*> fenced_;
};

}  // namespace PDFPageEdit
