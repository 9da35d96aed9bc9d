#include "forms/textStyle.h"

#include <algorithm>
#include <vector>

#include "pdfbase/object/numberText.h"
#include "pdfbase/object/scalars.h"

namespace PDF_Acroform {

using namespace PDF_Base;

PL_ColorTD rgb(std::span<const float> c) {
    switch (c.size()) {
        case 1:
            return {COLOR_RGB, c[0], c[0], c[0], 0};
        case 3:
            return {COLOR_RGB, c[0], c[1], c[2], 0};
        case 4: {
            const auto mixed = [&](float ink) { return 1 - std::min(1.0F, ink + c[3]); };
            return {COLOR_RGB, mixed(c[0]), mixed(c[1]), mixed(c[2]), 0};
        }
        default:
            return {};
    }
}

std::optional<TextStyle> readTextStyle(std::string_view text) {
    constexpr std::size_t longest = 4096;  // thousands of fields may use the same long text
    if (text.size() > longest) {
        return std::nullopt;
    }
    TextStyle style;
    std::vector<float> numbers;
    for (constexpr std::string_view blanks = " \t\r\n\f"; !text.empty();) {
        const std::string_view word = text.substr(0, text.find_first_of(blanks));
        text.remove_prefix(std::min(text.size(), word.size() + 1));
        PDFNumeric number;
        if (word.empty()) {
            continue;
        }
        if (readNumber(word, number) == word.size()) {
            numbers.push_back(number.getReal());
            continue;
        }
        const auto* const color = std::ranges::find(colorOperators, word, &ColorOperator::name);
        if (word.front() == '/') {
            style.font = word;
        } else if (word == "Tf" && !numbers.empty()) {
            style.size = numbers.back();
        } else if (color != colorOperators.end() && numbers.size() >= color->components) {
            style.color = rgb(std::span(numbers).last(color->components));
        }
        numbers.clear();
    }
    return style;
}

}  // namespace PDF_Acroform
