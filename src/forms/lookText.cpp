#include "forms/lookText.h"

#include <algorithm>
#include <array>
#include <charconv>

#include "pdfbase/syntax/hexText.h"
#include "pdfbase/syntax/tokens.h"

namespace PDF_Acroform {

using namespace PDF_Base;

LookContent readLook(std::string_view operators,
                     const std::function<void(const std::string& font, const std::string& codes)>& addText) {
    LookContent content;
    std::string name, font, previous;
    int dictionaries = 0;  // how many are open: their strings aren't shown, such as that of /ActualText
    ByteCursor cursor(operators);
    for (std::string token = readToken(cursor); !token.empty(); token = readToken(cursor)) {
        if (token == "<" || token == "(") {
            const std::string codes =
                token == "<" ? readHexString(cursor) : readLiteralString(cursor).value_or(std::string());
            if (!codes.empty() && dictionaries == 0) {
                content.isSeen = true;
                addText(font, codes);
            }
        } else if (token == "<<" || token == ">>") {
            dictionaries += token == "<<" ? 1 : -1;
        } else if (token == "Tf") {
            font = name;
            content.fonts.insert(name);
            std::from_chars(previous.data(), previous.data() + previous.size(), content.textSize);
        } else if (token.front() == '/') {
            name = token;
        } else if (isPaintingOperator(token)) {
            content.isSeen = true;
            if (token == "Do") {
                content.objects.insert(name);
            }
        }
        previous = token;
    }
    return content;
}

std::string readHexString(ByteCursor& cursor) {
    std::string digits;
    cursor.appendUntil(digits, [](char c) { return c == '>'; });
    std::erase_if(digits, [](char c) { return hexDigitValue(c) < 0; });
    return readHexText(digits, false);
}

bool isPaintingOperator(std::string_view word) {
    constexpr std::array<std::string_view, 12> operators = {"f",  "F", "f*", "S",  "s",  "B",
                                                            "B*", "b", "b*", "Do", "sh", "BI"};
    return std::ranges::find(operators, word) != operators.end();
}

}  // namespace PDF_Acroform
