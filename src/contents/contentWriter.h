#pragma once

#include <unicode/unistr.h>

#include <array>
#include <cstddef>
#include <initializer_list>
#include <map>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <tuple>
#include <vector>

#include "contents/byteBuffer.h"
#include "contents/rectangle.h"
#include "pdfbase/object/reference.h"

namespace PDF_Base {

class Font;
class FontDetails;
class PDFTemplate;
class PageResources;
class TextFonts;

// The settings with which the writer shows the next text.
struct GraphicState {
    FontDetails* fontDetails = nullptr;  // not owned
    Font* font = nullptr;                // not owned
    float size = 10;
    float xTLM = 0;  // where the line begins
    float yTLM = 0;
    float leading = 0;
    float scale = 100;  // percent
    float charSpace = 0;
    float wordSpace = 0;
};

// Writes a content stream. Draw with a subclass: PDFContents puts the drawing on a page. DrawnForm makes an
// object that shows the drawing, and that can be placed many times.
//
// Infinity and NaN are never written. Most functions throw "Not a finite number" for them. A function that
// limits its numbers treats infinity like any other number outside of its limits.
class PDFCONTENT_EXPORT PDFContentByte {
public:
    static constexpr char separator = '\n';  // ends every line
    // For all angles. A better value would change what is written. Callers rely on it.
    static constexpr float PI = 3.1415F;

    explicit PDFContentByte(PDFDocument* document) : document_(document) {}
    virtual ~PDFContentByte();
    PDFContentByte(const PDFContentByte&) = delete;
    PDFContentByte& operator=(const PDFContentByte&) = delete;

    PDFDocument* getDocument() const { return document_; }
    const ByteBuffer& getInternalBuffer() const { return content_; }
    std::size_t size() const { return content_.size(); }
    virtual PageResources* getResources() const = 0;  // where fonts and objects get their names; may be null

    // add() and setLiteral() add their argument to the stream without an operator. A number gets a blank in
    // front.
    void add(const PDFContentByte& other) { content_.append(other.content_); }
    void setLiteral(const std::string& text) { content_.append(std::string_view(text)); }
    void setLiteral(char byte) { content_.append(byte); }
    void setLiteral(float number) { content_.append(number); }
    void reset();  // makes the writer empty again

    // These two functions always return an empty result. They are kept for callers. PDFTemplate has a
    // getIndirectReference() of its own.
    const std::string& getFontName() const { return fontName_; }
    PDFSmartPtr<PDFIndirect> getIndirectReference() const { return {}; }

    // --- graphics state (pathOperators.cpp)

    void saveState();
    // Throws "Unbalanced save/restore state operators." when no state is saved. The operator has then been
    // written nevertheless.
    void restoreState();
    // Throws the same error unless exactly `count` states are saved.
    void requireSavedStates(std::size_t count) const;
    void concatCTM(float a, float b, float c, float d, float e, float f);
    void setLineWidth(float width);
    // The next four write nothing when the value is out of range.
    void setLineCap(int style);
    void setLineJoin(int style);
    void setMiterLimit(float limit);  // has to be above 1
    void setFlatness(float flatness);
    void setLineDash(float phase);  // a solid line
    void setLineDash(float on, float phase);
    void setLineDash(float on, float off, float phase);
    void setLineDash(const std::vector<float>& array, float phase);

    // --- paths

    void moveTo(float x, float y);
    void lineTo(float x, float y);
    void curveTo(float x1, float y1, float x2, float y2, float x3, float y3);
    void curveTo(float x2, float y2, float x3, float y3);      // the first control point is the current point
    void curveFromTo(float x1, float y1, float x3, float y3);  // the second control point is the end
    void rectangle(float x, float y, float width, float height);
    void closePath();
    void newPath();
    void stroke();
    void closePathStroke();
    void fill();
    void eoFill();
    void fillStroke();
    void closePathFillStroke();
    void eoFillStroke();
    void closePathEoFillStroke();
    void clip();
    void eoClip();
    void setDo();

    // --- colours (colorOperators.cpp). A float component below 0 counts as 0, and one above 1 as 1. Only the
    // lowest byte of an integer component is used. A colour with equal red, green and blue is written as a
    // gray.

    // These two functions set black when color.isNULL() is true. Callers rely on it. An alpha from 1 to 254
    // lets the page show through, until the next colour is set. This makes the document at least PDF 1.4. In
    // PDF/A-1, which forbids it, the colour covers the page. So does every colour with alpha 0.
    void setColorFill(const Color& color);
    void setColorStroke(const Color& color);
    void setRGBColorFill(int red, int green, int blue);
    void setRGBColorStroke(int red, int green, int blue);
    void setRGBColorFillF(float red, float green, float blue);
    void setRGBColorStrokeF(float red, float green, float blue);
    void setGrayFill(float gray);  // these two write the number as it is, even below 0 or above 1
    void setGrayStroke(float gray);
    void setCMYKColorFillF(float cyan, float magenta, float yellow, float black);
    void setCMYKColorStrokeF(float cyan, float magenta, float yellow, float black);
    // The next six functions set the colour back to black.
    void resetGrayFill();
    void resetGrayStroke();
    void resetRGBColorFill() { resetGrayFill(); }
    void resetRGBColorStroke() { resetGrayStroke(); }
    void resetCMYKColorFill();
    void resetCMYKColorStroke();
    // Writes red, green and blue without an operator, even when the colour is a gray. The tint has no effect.
    void outputColorNumbers(const Color& color, float tint);
    static bool compareColors(const Color& first, const Color& second) { return first.equals(second); }

    // --- shapes (shapes.cpp). rectangle(box) and drawTextField() paint at once. The other functions make a
    // path to stroke or fill.

    void rectangle(const Rectangle& box);
    // Adds a part of the ellipse in this box. The part begins at the angle `start` and is `extent` long, in
    // degrees. When (x1, y1) is the lower left corner, a positive extent goes clockwise.
    void arc(float x1, float y1, float x2, float y2, float start, float extent);
    void ellipse(float x1, float y1, float x2, float y2);
    void circle(float x, float y, float radius);
    void roundRectangle(float x, float y, float width, float height, float radius);
    void drawTextField(float x1, float y1, float x2, float y2);  // an empty text field

    // --- text (textOperators.cpp), between beginText() and endText()

    void beginText();
    void endText();
    void beginTextState();  // these two write the marks around the text of a form field
    void endTextState();
    void setCharacterSpacing(float spacing);
    void setWordSpacing(float spacing);
    void setHorizontalScaling(float percent);
    void setLeading(float leading);
    void setTextRenderingMode(int mode);
    void setTextRise(float rise);
    // The next functions set the place where a line of text begins.
    void setTextMatrix(float a, float b, float c, float d, float x, float y);
    void setTextMatrix(float x, float y);
    void moveText(float x, float y);  // these three move from the beginning of the present line
    void moveTextWithLeading(float x, float y);
    void newlineText();

    // Sets the font of showText(). The text gets the size of the font, see Font::setSize(). It gets the
    // colour of the writer, not that of the font. Callers rely on it.
    void setFont(Font* font);
    Font* getFont() const { return state_.font; }
    // Sets the font and the size for text that is written with setLiteral().
    void setFontAndSize(FontDetails* font, float size);
    // Sets the size with which getEffectiveStringWidth() measures, until a text is shown or a font is set. It
    // has no effect on the size of shown text. Callers rely on it.
    void setFontSize(float size) { state_.size = size; }

    // showText() and showTextAligned() throw "Font and size must be set before writing any text" when no font
    // is set. Characters that the font lacks are shown in other installed fonts. When no font has a
    // character, a similar plain letter or "?" is shown. In vertical text, all characters that the font lacks
    // become blanks. A slant or weight that the font lacks is imitated. The text stands
    // from left to right as it is given. So put texts in Hebrew or Arabic into this order before, for example
    // with ubidi_writeReordered() of ICU. CPDFPageEdit::WriteString() does this itself.
    void showText(const icu::UnicodeString& text);
    // `alignment` 0 lets the text begin at x, 1 centres the text on x, and 2 lets the text end at x. The
    // rotation is in degrees, counter-clockwise.
    void showTextAligned(int alignment, const icu::UnicodeString& text, float x, float y, float rotation);
    float getEffectiveStringWidth(const icu::UnicodeString& text) const;

    float getXTLM() const { return state_.xTLM; }
    float getYTLM() const { return state_.yTLM; }
    float getLeading() const { return state_.leading; }
    float getHorizontalScaling() const { return state_.scale; }
    float getCharacterSpacing() const { return state_.charSpace; }
    float getWordSpacing() const { return state_.wordSpace; }

    // --- pictures, drawings and pages (placing.cpp)

    // Places an object with this matrix. Throws for an object of another document.
    void addTemplate(PDFTemplate* object, float a, float b, float c, float d, float e, float f);
    // Places an object in its own size, with its lower left corner at this point. A picture has the size that
    // was set with setWidth() and setHeight(). When neither was called, it gets one point for each pixel.
    void addTemplate(PDFTemplate* object, float x, float y);
    // Places an object so that it fills the target; swapped corners mirror it.
    void addTemplate(PDFTemplate* object, float x1, float y1, float x2, float y2);
    void addTemplate(PDFTemplate* object, const Rectangle& target);

protected:
    // Writes one line: `before` as it is, the numbers, a blank and the word. When it throws, nothing was
    // written.
    void writeLine(std::span<const double> numbers, std::string_view word, std::string_view before = {});
    void writeLine(std::initializer_list<double> numbers, std::string_view word,
                   std::string_view before = {}) {
        writeLine(std::span(numbers.begin(), numbers.size()), word, before);
    }
    void writeLine(std::string_view word) { writeLine(std::span<const double>(), word); }

    // Returns the resources. Throws when there are none.
    PageResources& needResources() const;

private:
    friend class ItalicSimulation;
    friend class BoldSimulation;

    // A colour: one component is a gray, three are RGB, four CMYK.
    struct Paint {
        std::array<double, 4> components = {};
        std::size_t count = 1;
        float opacity = 1;
    };
    // The colours, the line width and the ways of showing text that the functions of this class have set.
    // saveState() keeps these values, and restoreState() brings them back.
    struct PaintState {
        Paint fill;
        Paint stroke;
        double lineWidth = 1;
        int textMode = 0;
        double textRise = 0;
    };
    // The position of the next text. `matrix` still has to be applied to the other members.
    struct TextPosition {
        std::array<double, 6> matrix = {1, 0, 0, 1, 0, 0};  // the matrix of the line, as the viewer has it
        double shownX = 0;  // the distance from the origin of the matrix to the end of the shown text
        double shownY = 0;
        // Behind artificially slanted text, the matrix gets its origin at the end of this text. The gap is
        // the distance from the beginning of the line to this origin.
        double gapX = 0;
        double gapY = 0;

        void move(double x, double y);
    };

    static Paint rgb(float red, float green, float blue);
    static Paint paintOf(const Color& color);
    static Paint cmyk(float cyan, float magenta, float yellow, float black);
    void fillWith(const Paint& paint);
    void strokeWith(const Paint& paint);
    void setFill(const Paint& paint);  // these two write the opacity, but not the colour
    void setStroke(const Paint& paint);
    void writeOpacity(const char* key, float opacity);
    using Segment = std::array<float, 8>;  // start, two control points, end
    static std::vector<Segment> bezierArc(float x1, float y1, float x2, float y2, float start, float extent);
    void variableRectangle(const Rectangle& box);
    void moveLine(float x, float y, std::string_view word);
    TextFonts* otherFontsFor(const icu::UnicodeString& text) const;
    void showText2(const icu::UnicodeString& text);
    bool showArranged(const icu::UnicodeString& piece);
    void advance(const icu::UnicodeString& text, std::string_view codes);

    GraphicState state_;
    PaintState paint_;
    TextPosition position_;
    ByteBuffer content_;
    PDFDocument* document_;  // not owned
    std::vector<PaintState> stateList_;
    std::string fontName_;
    // Other fonts for the characters that the font of a text lacks. The key is the family, the weight and the
    // slant of the font that lacks them.
    mutable std::map<std::tuple<std::u16string, int, bool>, std::shared_ptr<TextFonts>> otherFonts_;
};

}  // namespace PDF_Base
