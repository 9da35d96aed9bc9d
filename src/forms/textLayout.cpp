// Widths are integers in thousandths of the font size, so that a text is measured once for all sizes.

#include "forms/textLayout.h"

#include <algorithm>
#include <numeric>
#include <optional>

#include "fonts/standardWidths.h"
#include "platform/textEncoding.h"

namespace PDF_Acroform {

namespace {

constexpr float sizeStep = 0.25F;
constexpr const auto& helveticaWidths = (*qmf::findStandardFont("Helvetica")).widths;
constexpr int blankWidth = helveticaWidths[0];
// Below this part of the size with broken words nobody wants them whole.
constexpr float unbrokenShare = 0.6F;

int widthOf(char character) {
    const auto code = static_cast<unsigned char>(character);
    return code < 32 ? 0 : helveticaWidths[code - 32];
}

int widthOf(std::string_view text) {
    return std::accumulate(text.begin(), text.end(), 0, [](int sum, char c) { return sum + widthOf(c); });
}

struct Wrapped {
    std::vector<std::string> lines;
    bool isComplete = true;
    bool hasBrokenWords = false;
};

// How much of the word fits into the width; at least one character.
std::size_t fittingPart(std::string_view word, int width) {
    std::size_t count = 0;
    for (int used = 0; count < word.size() && (used += widthOf(word[count])) <= width;) {
        ++count;
    }
    return std::max<std::size_t>(count, 1);
}

Wrapped wrap(const std::vector<std::string>& paragraphs, int width, std::size_t mostLines) {
    Wrapped result;
    for (const std::string& paragraph : paragraphs) {
        int used = 0;
        bool isStart = true;
        for (std::string_view rest = paragraph; !rest.empty();) {
            rest.remove_prefix(std::min(rest.find_first_not_of(' '), rest.size()));
            const std::string_view word = rest.substr(0, rest.find(' '));
            if (word.empty()) {
                break;
            }
            const int wordWidth = widthOf(word);
            if (!isStart && used + blankWidth + wordWidth <= width) {
                result.lines.back() += ' ';
                result.lines.back() += word;
                used += blankWidth + wordWidth;
                rest.remove_prefix(word.size());
                continue;
            }
            if (result.lines.size() == mostLines) {
                result.isComplete = false;
                return result;
            }
            const std::size_t part = fittingPart(word, width);
            result.hasBrokenWords |= part < word.size();
            result.lines.emplace_back(word.substr(0, part));
            used = widthOf(result.lines.back());
            isStart = false;
            rest.remove_prefix(part);
        }
    }
    return result;
}

// How many lines can be seen whole; one is always shown.
std::size_t wholeLines(float height, float size) {
    const float room = height / size - TextBlock::ascent - TextBlock::descent;
    return 1 + static_cast<std::size_t>(std::max(room, 0.0F) / TextBlock::lineDistance);
}

}  // namespace

std::string winAnsiText(std::u16string_view text) {
    std::u16string printable(text);
    std::replace_if(
        printable.begin(), printable.end(), [](char16_t c) { return c < 0x20 || (c >= 0x7F && c < 0xA0); },
        u' ');
    std::string bytes = quillmark::encodeText(printable, "windows-1252").value_or(std::string());
    std::replace(bytes.begin(), bytes.end(), '\x1A', '?');
    return bytes;
}

float TextBlock::height() const {
    return lines.empty() ? 0
                         : size * (ascent + descent + lineDistance * static_cast<float>(lines.size() - 1));
}

TextBlock fitText(const std::vector<std::string>& paragraphs, float width, float height, FontSizes sizes) {
    std::optional<TextBlock> broken;
    for (float size = sizes.largest; size >= sizes.smallest; size -= sizeStep) {
        if (broken && !sizes.keepsWords && size < broken->size * unbrokenShare) {
            return *broken;
        }
        Wrapped text = wrap(paragraphs, static_cast<int>(width * 1000 / size), wholeLines(height, size));
        TextBlock block{std::move(text.lines), size};
        if (!text.isComplete || block.height() > height) {
            continue;
        }
        if (!text.hasBrokenWords) {
            return block;
        }
        if (!broken) {
            broken = std::move(block);
        }
    }
    if (broken) {
        return *broken;
    }
    const float size = sizes.smallest;
    return {wrap(paragraphs, static_cast<int>(width * 1000 / size), wholeLines(height, size)).lines, size};
}

}  // namespace PDF_Acroform
