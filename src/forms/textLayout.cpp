// Each paragraph is measured once, in thousandths of the font size, and then wrapped in different font sizes,
// to find a size in which all paragraphs fit. Lines are wrapped in the order in which people read the text.
// Only then are the letters of each line put in the order from left to right.

#include "forms/textLayout.h"

#include <unicode/brkiter.h>
#include <unicode/ubidi.h>
#include <unicode/uchar.h>

#include <algorithm>
#include <memory>
#include <numeric>
#include <optional>

namespace PDF_Acroform {

using icu::UnicodeString;
using PDF_Base::inOrderOfPage;

namespace {

constexpr float sizeStep = 0.25F;
// A text can be larger when its words are broken. Words stay whole if the text still reaches at least this
// part of the larger size.
constexpr float unbrokenShare = 0.6F;

bool isBlank(char16_t unit) {
    return unit == u' ';
}

// A part of a paragraph between two places where a line may end, such as a word with the blanks behind it.
// Only a part that is wider than a line is divided.
struct Piece {
    int begin, end;
    int wordWidth;  // the width without the blanks at the end
    int width;
    int wholeWidth;  // the width up to the next blank, if a blank stands before the piece; else wordWidth
};

struct Paragraph {
    UnicodeString text;
    std::vector<int> widths;  // the width of each UTF-16 unit; 0 for the second half of a character
    std::vector<Piece> pieces;
    UBiDiLevel direction = 0;
    int indent = 0;  // the number of wide Japanese blanks (U+3000) at the beginning
};

int sumOf(const std::vector<int>& widths, int begin, int end) {
    return std::accumulate(widths.begin() + begin, widths.begin() + end, 0);
}

std::vector<int> lineBreaks(const UnicodeString& text) {
    UErrorCode error = U_ZERO_ERROR;
    const std::unique_ptr<icu::BreakIterator> iterator(
        icu::BreakIterator::createLineInstance(icu::Locale::getRoot(), error));
    std::vector<int> breaks;
    if (U_SUCCESS(error)) {
        iterator->setText(text);
        iterator->first();
        for (int end = iterator->next(); end != icu::BreakIterator::DONE; end = iterator->next()) {
            breaks.push_back(end);
        }
    }
    if (breaks.empty() || breaks.back() != text.length()) {
        breaks.push_back(text.length());
    }
    return breaks;
}

Paragraph measured(const UnicodeString& text, TextFonts& fonts) {
    Paragraph paragraph{text, fonts.widthsOf(text), {}, 0};
    int begin = 0;
    for (const int end : lineBreaks(text)) {
        int wordEnd = end;
        while (wordEnd > begin && isBlank(text[wordEnd - 1])) {
            --wordEnd;
        }
        const int wordWidth = sumOf(paragraph.widths, begin, wordEnd);
        paragraph.pieces.push_back({begin, end, wordWidth, sumOf(paragraph.widths, begin, end), wordWidth});
        begin = end;
    }
    int whole = 0;
    for (std::size_t i = paragraph.pieces.size(); i-- > 0;) {
        Piece& piece = paragraph.pieces[i];
        whole = isBlank(text[piece.end - 1]) ? piece.wordWidth : whole + piece.width;
        if (piece.begin > 0 && isBlank(text[piece.begin - 1])) {
            piece.wholeWidth = whole;
        }
    }
    while (paragraph.indent < text.length() && text[paragraph.indent] == u'\u3000') {
        ++paragraph.indent;
    }
    paragraph.direction =
        ubidi_getBaseDirection(text.getBuffer(), text.length()) == UBIDI_RTL ? UBiDiLevel{1} : UBiDiLevel{0};
    return paragraph;
}

// Whether a line may begin here when a word is broken. What is joined to the letter before it has no width of
// its own.
bool isCharacterStart(const Paragraph& paragraph, int at) {
    const UnicodeString& text = paragraph.text;
    return text.getChar32Start(at) == at && (U_GET_GC_MASK(text.char32At(at)) & U_GC_M_MASK) == 0 &&
           paragraph.widths[static_cast<std::size_t>(at)] != 0;
}

// Returns the end of the part that begins at `begin` and fits into the width. The part has at least one
// character, even when this character is too wide.
int fittingPart(const Paragraph& paragraph, int begin, int end, int width) {
    int part = begin;
    int used = 0;
    for (int next = begin + 1; next <= end; ++next) {
        used += paragraph.widths[static_cast<std::size_t>(next) - 1];
        if (next < end && !isCharacterStart(paragraph, next)) {
            continue;
        }
        if (used > width && part > begin) {
            break;
        }
        part = next;
        if (used > width) {
            break;
        }
    }
    return part;
}

struct Wrapped {
    std::vector<UnicodeString> lines;
    bool isComplete = true;
    bool hasBrokenWords = false;
    bool hasPartedWords = false;  // a line ends within a word where that is usual, such as behind a hyphen
};

// Divides the paragraphs into lines. With `keepsWords`, a word that could be divided, such as a word with a
// hyphen, stays whole if it fits into one line.
Wrapped wrap(const std::vector<Paragraph>& paragraphs, int width, std::size_t mostLines, bool keepsWords) {
    Wrapped result;
    const auto addLine = [&](const Paragraph& paragraph, int begin, int end) {
        UnicodeString line = paragraph.text.tempSubStringBetween(begin, end);
        line.trim();
        if (line.isEmpty()) {
            return true;
        }
        if (begin == 0) {
            line.insert(0, paragraph.text, 0, paragraph.indent);  // Japanese paragraphs begin with a blank
        }
        if (result.lines.size() == mostLines) {
            result.isComplete = false;
            return false;
        }
        result.lines.push_back(inOrderOfPage(line, paragraph.direction));
        return true;
    };
    for (const Paragraph& paragraph : paragraphs) {
        int begin = 0;
        int used = 0;
        for (const Piece& piece : paragraph.pieces) {
            const bool staysWhole = keepsWords && piece.wholeWidth <= width;
            const int needed = staysWhole ? piece.wholeWidth : piece.wordWidth;
            if (piece.begin > begin && used + needed > width) {
                if (!addLine(paragraph, begin, piece.begin)) {
                    return result;
                }
                result.hasPartedWords |= !isBlank(paragraph.text[piece.begin - 1]);
                begin = piece.begin;
                used = 0;
            }
            used += piece.width;
            if (begin != piece.begin || piece.wordWidth <= width) {
                continue;
            }
            for (int left = piece.wordWidth; left > width;) {
                const int part = fittingPart(paragraph, begin, piece.end, width);
                if (part == piece.end) {
                    break;
                }
                result.hasBrokenWords = true;
                if (!addLine(paragraph, begin, part)) {
                    return result;
                }
                const int taken = sumOf(paragraph.widths, begin, part);
                left -= taken;
                used -= taken;
                begin = part;
            }
        }
        if (!addLine(paragraph, begin, paragraph.text.length())) {
            return result;
        }
    }
    return result;
}

// The number of lines that can be seen whole; at least 1, because one line is always shown.
std::size_t wholeLines(float height, const TextBlock& block) {
    const float room = height / block.size - block.ascent() - block.descent();
    return 1 + static_cast<std::size_t>(std::max(room, 0.0F) / TextBlock::lineDistance);
}

// Returns the largest size at which the text fits. When it fits at no size, the result is smaller than
// `sizes.smallest`. Only a few sizes are tried, so a text that fits in one size must also fit in all smaller
// ones.
template <typename Fits>
float largestFitting(const FontSizes& sizes, const Fits& fits) {
    const auto sizeAfter = [&](int steps) { return sizes.largest - sizeStep * static_cast<float>(steps); };
    int tooFew = -1;
    int enough = static_cast<int>((sizes.largest - sizes.smallest) / sizeStep) + 1;
    for (int steps = 0; enough - tooFew > 1; steps = (tooFew + enough) / 2) {
        (fits(sizeAfter(steps)) ? enough : tooFew) = steps;
    }
    return sizeAfter(enough);
}

// Returns the width of the widest word that can be broken. This word is broken when the lines are narrower. A
// single character can't be broken.
int widestWord(const std::vector<Paragraph>& paragraphs) {
    int widest = 0;
    for (const Paragraph& paragraph : paragraphs) {
        for (const Piece& piece : paragraph.pieces) {
            if (piece.wordWidth > widest && fittingPart(paragraph, piece.begin, piece.end, 0) != piece.end) {
                widest = piece.wordWidth;
            }
        }
    }
    return widest;
}

TextBlock fitParagraphs(const std::vector<Paragraph>& paragraphs, bool isTall, PDF_Base::Reach reach,
                        float width, float height, FontSizes sizes) {
    const auto lineWidth = [width](float size) { return static_cast<int>(width * 1000 / size); };
    const auto wrapped = [&](TextBlock& block) {
        Wrapped text = wrap(paragraphs, lineWidth(block.size), wholeLines(height, block), sizes.keepsWords);
        block.lines = std::move(text.lines);
        text.isComplete = text.isComplete && block.height() <= height;
        return text;
    };
    const auto fits = [&](float size) {
        TextBlock block{{}, size, isTall, reach};
        return wrapped(block).isComplete;
    };
    // In a smaller size, the text may need more lines when words stay whole, or when a paragraph begins with
    // blanks. Then all sizes are tried, from the largest down.
    const bool isSteady =
        !sizes.keepsWords && std::ranges::none_of(paragraphs, [](const Paragraph& paragraph) {
            return paragraph.text.startsWith(UnicodeString(u' '));
        });
    const int widest = widestWord(paragraphs);
    std::optional<TextBlock> compromise, lastResort;
    for (float size = isSteady ? largestFitting(sizes, fits) : sizes.largest; size >= sizes.smallest;
         size -= sizeStep) {
        if (compromise && size < compromise->size * unbrokenShare) {
            return *compromise;
        }
        if (compromise && lineWidth(size) < widest) {
            continue;  // a word would be broken in this size
        }
        TextBlock block{{}, size, isTall, reach};
        const Wrapped text = wrapped(block);
        if (!text.isComplete) {
            continue;
        }
        if (!text.hasBrokenWords && !(sizes.keepsWords && text.hasPartedWords)) {
            return block;
        }
        std::optional<TextBlock>& kept = sizes.keepsWords && text.hasBrokenWords ? lastResort : compromise;
        if (!kept) {
            kept = std::move(block);
        }
    }
    if (compromise || lastResort) {
        return compromise ? *compromise : *lastResort;
    }
    TextBlock smallest{{}, sizes.smallest, isTall, reach, true};
    wrapped(smallest);
    return smallest;
}

}  // namespace

float TextBlock::height() const {
    return lines.empty()
               ? 0
               : size * (ascent() + descent() + lineDistance * static_cast<float>(lines.size() - 1));
}

TextBlock fitText(const std::vector<UnicodeString>& texts, TextFonts& fonts, float width, float height,
                  FontSizes sizes) {
    std::vector<Paragraph> paragraphs;
    bool isTall = false;
    PDF_Base::Reach reach;
    for (const UnicodeString& text : texts) {
        const PDF_Base::Reach ofText = fonts.reachOf(text);
        reach = {paragraphs.empty() ? ofText.above : reach.above, ofText.below};
        paragraphs.push_back(measured(text, fonts));
        isTall = isTall || std::any_of(text.getBuffer(), text.getBuffer() + text.length(),
                                       [](char16_t unit) { return unit > 0xA0; });
    }
    const TextBlock block = fitParagraphs(paragraphs, isTall, reach, width, height, sizes);
    const bool isCutForMarks = block.isCut && (reach.above > 0 || reach.below > 0);
    // In a very small place, whole lines matter more than whole marks.
    return isCutForMarks ? fitParagraphs(paragraphs, isTall, {}, width, height, sizes) : block;
}

TextBlock inOneLine(const UnicodeString& text, TextFonts& fonts, float size) {
    constexpr float widest = 1'000'000;  // as a multiple of the font size
    return fitText({text}, fonts, widest * size, size, {size, size, true});
}

}  // namespace PDF_Acroform
