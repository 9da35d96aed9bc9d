#pragma once

#include <unicode/unistr.h>

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "pdfbase/fonts/sharedHandles.h"
#include "pdfbase/fonts/variant.h"
#include "pdfbase/object/dictionary.h"
#include "pdfbase/object/stream.h"

namespace qmf {
class CFS_FontInfo;
}

namespace PDF_Base {

// The dictionary of a font that text is written with, and the installed font that it stands for. The font
// measures text and turns text into the bytes to show; writeFont() then completes the dictionary with what
// the text needed. Use this class through Font, which also adds the font to the document.
class PDFCORE_EXPORT BaseFont : public PDFDictionary {
public:
    static constexpr const char* COURIER = "Courier";
    static constexpr const char* COURIER_BOLD = "Courier-Bold";
    static constexpr const char* COURIER_OBLIQUE = "Courier-Oblique";
    static constexpr const char* COURIER_BOLDOBLIQUE = "Courier-BoldOblique";
    static constexpr const char* HELVETICA = "Helvetica";
    static constexpr const char* HELVETICA_BOLD = "Helvetica-Bold";
    static constexpr const char* HELVETICA_OBLIQUE = "Helvetica-Oblique";
    static constexpr const char* HELVETICA_BOLDOBLIQUE = "Helvetica-BoldOblique";
    static constexpr const char* TIMES_ROMAN = "Times-Roman";
    static constexpr const char* TIMES_BOLD = "Times-Bold";
    static constexpr const char* TIMES_ITALIC = "Times-Italic";
    static constexpr const char* TIMES_BOLDITALIC = "Times-BoldItalic";
    static constexpr const char* SYMBOL = "Symbol";
    static constexpr const char* ZAPFDINGBATS = "ZapfDingbats";
    // The standard fonts, which every PDF viewer has; they are never embedded.
    static constexpr std::array<std::string_view, 14> BuiltinFonts14 = {
        COURIER,     COURIER_BOLD,   COURIER_OBLIQUE,   COURIER_BOLDOBLIQUE,
        HELVETICA,   HELVETICA_BOLD, HELVETICA_OBLIQUE, HELVETICA_BOLDOBLIQUE,
        TIMES_ROMAN, TIMES_BOLD,     TIMES_ITALIC,      TIMES_BOLDITALIC,
        SYMBOL,      ZAPFDINGBATS};

    static constexpr const char* IDENTITY_H = "Identity-H";
    static constexpr const char* IDENTITY_V = "Identity-V";
    static constexpr const char* CP1250 = "Cp1250";
    static constexpr const char* CP1252 = "Cp1252";
    static constexpr const char* CP1257 = "Cp1257";
    static constexpr const char* WINANSI = "Cp1252";
    static constexpr const char* MACROMAN = "MacRoman";
    static constexpr const char* notdef = ".notdef";
    static constexpr char16_t CID_NEWLINE = 13;
    static constexpr bool EMBEDDED = true, NOT_EMBEDDED = false;
    static constexpr bool CACHED = true, NOT_CACHED = false;
    // Ranges of characters: the first and the last character of each range.
    static constexpr std::array CHAR_RANGE_LATIN = {0, 383, 8192, 8303, 8352, 8399, 64256, 64262};
    static constexpr std::array CHAR_RANGE_ARABIC = {0,    127,   1536,  1663,  8352,
                                                     8399, 64336, 64511, 65136, 65279};
    static constexpr std::array CHAR_RANGE_HEBREW = {0, 127, 1424, 1535, 8352, 8399, 64285, 64335};
    static constexpr std::array CHAR_RANGE_CYRILLIC = {0, 127, 1024, 1327, 8192, 8303, 8352, 8399};

    enum FontKind : int { TYPE1_FONT = 0, TRUETYPE_FONT = 1, COMPOSITE_FONT = 2 };

    // Returns an object for the installed font that fits the arguments best; null when no font was found.
    // Without a document the font can only measure text.
    static PDFSmartPtr<BaseFont> createFont(PDFDocument* document, const char16_t* family, int weight,
                                            bool italic, bool vertical, bool embed);
    ~BaseFont() override;

    virtual int getFontType() const = 0;  // a FontKind

    // Whether the font can show the character that this unit of UTF-16 stands for. For one half of a
    // character above U+FFFF, the answer tells only whether the font can have such characters at all.
    virtual bool charExists(char16_t unit) const = 0;
    // Whether the font can show this character. In a text, a character that the font can't show becomes a
    // blank.
    virtual bool hasCharacter(char32_t character) const = 0;
    // Returns the string to show. A simple font returns single bytes. A composite font returns a byte-order
    // mark and then codes of two bytes; the mark must not be shown. A composite font also notes the
    // characters, because writeFont() needs them.
    virtual PDFString convertToBytes(const icu::UnicodeString& text) = 0;
    // Completes the dictionary, and adds the objects that it needs to the document. Later calls fill the
    // same objects again. Throws a std::runtime_error when the font can't be embedded.
    virtual void writeFont(const std::vector<Variant>& parameters) = 0;

    // The width of the text as viewers show it, in thousandths of the font size.
    virtual float getWidth(const icu::UnicodeString& text) const = 0;
    float getWidth(char16_t unit) const { return getWidth(icu::UnicodeString(unit)); }
    // The width of a unit of UTF-16; the second argument has no effect.
    float getRawWidth(int code, const std::uint16_t*) const { return getWidth(static_cast<char16_t>(code)); }
    float getWidthPoint(const icu::UnicodeString& text, float size) const {
        return getWidth(text) * 0.001F * size;
    }
    // How far the letters of the font reach above the base line, in points.
    float ascentPoint(float size) const;
    // The widths of the codes of a simple font; 0 for those without a character.
    std::array<float, 256> getWidths() const;

    PDFDocument* getDocument() const { return document_; }
    qmf::CFS_FontInfo* getCFS_FontInfo() const { return info_.get(); }
    std::array<char, 100> getPostscriptFontName() const;
    // The font's name in the document, such as "/Arial", or "/ABCDEF+Arial" when the font is embedded.
    const char* getBaseFontName() const { return baseFontName_.c_str(); }
    static std::array<char, 8> createSubsetPrefix();

    // Whether the font lacks a style that was asked for, so that text has to be drawn bolder or slanted.
    bool getSimulateBold() const { return simulateBold_; }
    bool setSimulateBold(bool simulate) { return simulateBold_ = simulate; }
    bool getSimulateItalic() const { return simulateItalic_; }
    bool setSimulateItalic(bool simulate) { return simulateItalic_ = simulate; }

    bool isForceWidthsOutput() const { return forceWidthsOutput_; }
    void setForceWidthsOutput(bool force) { forceWidthsOutput_ = force; }
    bool isDirectTextToByte() const { return directTextToByte_; }
    void setDirectTextToByte(bool direct) { directTextToByte_ = direct; }
    bool isSubset() const { return subset_; }
    void setSubset(bool subset) { subset_ = subset; }

    // The next functions give the same answer for every font; the setters have no effect.
    const char* getEncoding() const { return ""; }
    std::array<char, 256> getDifferences() const { return {}; }
    multi_array<char, 1> getUnicodeDifferences() const { return {}; }
    char getUnicodeDifferences(int) const { return ' '; }
    char getUnicodeEquivalent(char character) const { return character; }
    char getCidCode(char character) const { return character; }
    bool setCharAdvance(char, int) { return true; }
    multi_array<int, 1> getCharBBox(char) const { return multi_array<int, 1>(10); }
    float getAscent(const icu::UnicodeString&) const { return 0; }
    float getDescent(const icu::UnicodeString&) const { return 0; }
    float getAscentPoint(const icu::UnicodeString&, float) const { return 0; }
    float getDescentPoint(const icu::UnicodeString&, float) const { return 0; }
    float getFontDescriptor(int, float) const { return 0; }
    void setPostscriptFontName(const std::string&) {}
    bool isEmbedded() const { return false; }
    bool isFontSpecific() const { return false; }
    static multi_array<std::string, 1> getAllFontNames(const std::string&, const char*, const char*) {
        return multi_array<std::string, 1>(3);
    }
    static std::vector<std::vector<std::string>> getFullFontName(const std::string&, const char*,
                                                                 const char*) {
        return {};
    }
    static std::string getBaseName(const std::string&) { return {}; }
    static std::string normalizeEncoding(const std::string&) { return " "; }

protected:
    BaseFont(PDFDocument* document, std::unique_ptr<qmf::CFS_FontInfo> info, bool embed);

    bool hasProgram() const { return hasProgram_; }
    int widthOfCode(std::uint8_t code) const;
    // Returns the indirect object at the key. When there is none yet, adds a new object to the document. So
    // a font that is saved again uses the objects of the first save.
    template <class T>
    T& indirectAt(PDFDictionary& holder, const PDFName& key);
    // Writes the /FontDescriptor of `holder`, with a font program for these glyphs when the font is embedded.
    // Standard fonts get no /FontDescriptor.
    void writeDescriptor(PDFDictionary& holder, const std::vector<std::uint16_t>& glyphs);
    // Compresses the bytes and sets them as the stream's content.
    static void fill(PDFStream& stream, std::span<const std::uint8_t> bytes);

private:
    std::unique_ptr<qmf::CFS_FontInfo> info_;
    PDFDocument* document_;
    bool isStandard_;
    bool hasProgram_;  // embedded
    std::string baseFontName_;
    bool simulateBold_ = false;
    bool simulateItalic_ = false;
    bool forceWidthsOutput_ = false;
    bool directTextToByte_ = false;
    bool subset_ = false;
};

}  // namespace PDF_Base
