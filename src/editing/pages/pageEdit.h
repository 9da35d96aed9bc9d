#pragma once

#include <map>
#include <memory>
#include <string>
#include <unordered_set>
#include <utility>

#include "editing/pages/export.h"
#include "pdfbase/fonts/color.h"

namespace PDF_Base {
class Font;
class PDFContents;
class PDFDocument;
class PDFPage;
class Rectangle;
class TextFonts;
}  // namespace PDF_Base

namespace PDFPageEdit {

struct CFontInfo {
    std::u16string name;  // the name of a font family; empty for Helvetica
    float size = 10;
    PDF_Base::Color color;
    // Added between words. It has no effect in fonts with codes of two bytes, such as embedded TrueType
    // fonts.
    float wordSpace = 0;
    float charSpace = 0;  // added between characters
    // Whether the font is embedded, so that people without the font see the text, too. Even if this is false,
    // the font is embedded when the document's first text in this font embedded it, or when the font lacks a
    // character of the text.
    bool embed = true;
};

// Changes the pages of a document, and writes and draws on them. Pages count from 1. Places and sizes are as
// the reader sees the page: its visible area, turned by its rotation, with the origin at the lower left.
//
// When an edit returns false, all pages look as before. An edit fails, for example, when the page or the font
// doesn't exist, or when a number is impossible.
class PDFPAGES_EXPORT CPDFPageEdit {
public:
    explicit CPDFPageEdit(PDF_Base::PDFDocument& document);  // the document must outlive this object
    ~CPDFPageEdit();
    CPDFPageEdit(const CPDFPageEdit&) = delete;
    CPDFPageEdit& operator=(const CPDFPageEdit&) = delete;

    // Scales the page with everything that is on it.
    [[nodiscard]] bool setPageSize(int page, float width, float height);
    // Turns the page clockwise. `rotation` is a number of quarter turns, 0 to 3, or a multiple of 90 degrees.
    // When `isRelative` is true, this rotation is added to the present one. Otherwise it replaces the present
    // one.
    [[nodiscard]] bool setPageRotation(int page, int rotation, bool isRelative);
    // Inserts an empty page in front of the page with the number `page`. To add it at the end, give the
    // number of pages + 1. `width` and `height` are the size before the page is turned.
    [[nodiscard]] bool insertBlankPage(int page, float width, float height, int rotation);
    [[nodiscard]] bool deletePage(const unsigned& page);  // false for the only page

    // Writes one line, which begins in the upper left corner of the rectangle and touches its upper edge.
    // `rotation` turns the line clockwise: with 90 degrees, the line begins in the upper right corner and
    // runs down. Nothing is wrapped or cut off, so measure the text first, with getStringWidth(). Line ends
    // become blanks. Characters that the font lacks are taken from other installed fonts.
    [[nodiscard]] bool WriteString(int page, PDF_Base::Rectangle rectangle, const CFontInfo& font,
                                   int rotation, const char16_t* text);
    // The characters of the last string that no installed font has. The page shows "?" for them.
    const std::u16string& missingCharacters() const { return missingCharacters_; }
    bool lacksCharacters() const { return !missingCharacters_.empty(); }
    // Fills the rectangle. When the two colours differ, also draws an edge of at most 1 point inside the
    // rectangle.
    [[nodiscard]] bool FillRect(int page, PDF_Base::Rectangle rectangle, PDF_Base::Color fill,
                                PDF_Base::Color edge);
    // The width of the text in points; 0 when there is no such font.
    static float getStringWidth(const char16_t* text, const CFontInfo& font);

    void SetTextAndLineArtCompress(bool compress);

private:
    template <typename Draw>
    bool drawOn(int page, Draw draw);

    PDF_Base::PDFDocument& document_;
    std::u16string missingCharacters_;
    std::map<std::pair<std::u16string, bool>, PDF_Base::Font*> fonts_;  // by CFontInfo::name and `embed`
    std::map<std::u16string, std::unique_ptr<PDF_Base::TextFonts>> textFonts_;  // the key is CFontInfo::name
    // The pages whose old contents are already enclosed in "q" and "Q", so that they don't change how new
    // contents are drawn.
    std::unordered_set<const PDF_Base::PDFPage*> fenced_;
};

}  // namespace PDFPageEdit
