#pragma once

// For the library's own sources.

#include <cstdint>
#include <map>
#include <optional>
#include <string>

#include "forms/lookFont.h"
#include "pdfbase/codecs/filterChain.h"

namespace PDF_Base {
class PDFDictionary;
class PDFDocument;
class PDFStream;
}  // namespace PDF_Base

namespace PDF_Acroform {

// The filters that the stream's contents still have to go through.
PDF_Base::PDFFilter filtersOf(const PDF_Base::PDFStream& stream);

// Returns the decoded contents of a stream. Returns nothing when the stream can't be decoded, or when one of
// its filters gives more than `limit` bytes. The contents of a stream without filters are always whole.
std::optional<std::string> contentOf(const PDF_Base::PDFStream& stream, std::size_t limit);

// What a viewer shows that draws a widget's look as it is.
struct Look {
    // Whether the look has a size and all its fonts, and its text has a size, too. Otherwise some viewers
    // show nothing, or no text. A box to the left of the origin, or below it, counts as none, because the
    // text then lies beside it.
    bool isWhole = false;
    bool isSeen = false;  // whether it paints anything
    bool isMark = false;  // whether its text is a single tick or cross of ZapfDingbats
    // Whether it writes with an embedded font of thousands of characters. Some programs embed such a font
    // without some of the letters that they write, or write Hebrew from left to right.
    bool hasLargeFont = false;
    // U+FFFD stands for characters that its fonts may show differently, and for the text of a look that
    // is very long or damaged.
    std::u16string text;
    float textWidth = 0;      // how wide the text is, compared with its room
    bool hasPicture = false;  // whether it paints images
    bool hasForm = false;     // whether it paints form XObjects, which may have more text
};

// Reads the looks of one document.
class LookReader {
public:
    explicit LookReader(PDF_Base::PDFDocument& document) : document_(document) {}

    // Without a stream, the result shows nothing.
    const Look& at(const PDF_Base::PDFStream* stream);

private:
    const LookFont& font(PDF_Base::PDFDictionary* font);

    PDF_Base::PDFDocument& document_;
    std::int64_t left_ = std::int64_t{1} << 24;  // how many bytes may still be read
    // The looks that were read. Each look is read only once, because thousands of fields may share a large
    // one.
    std::map<const PDF_Base::PDFStream*, Look> known_;
    std::map<const PDF_Base::PDFDictionary*, LookFont> fonts_;
};

}  // namespace PDF_Acroform
