#include "pdfbase/object/numberText.h"

#include "pdfbase/object/scalars.h"
#include "pdfbase/syntax/characterClass.h"

namespace PDF_Base {

std::string numberText(const PDFNumeric& number) {
    if (const std::string_view source = number.getSourceText(); !source.empty()) {
        return std::string(source);
    }
    return number.isA(OBJ_REAL) ? numberText(number.getReal()) : std::to_string(number.getInt());
}

std::size_t readNumber(std::string_view text, PDFNumeric& number) {
    const NumberReading found = readNumber(text);
    if (found.whole) {
        number.store(static_cast<long>(*found.whole));
    } else if (found.length > 0) {
        number.store(found.real);
        if (found.digits > 6) {  // PDFWriter writes up to 6 digits exactly
            number.keepSourceText(text.substr(0, found.length));
        }
    }
    return found.length;
}

bool readNumber(ByteCursor& cursor, PDFNumeric& number) {
    const std::int64_t start = cursor.position();
    std::string text;
    bool hasPoint = false;
    for (int c = cursor.peek();
         isDecimalDigit(c) || (c == '.' && !hasPoint) || ((c == '+' || c == '-') && text.empty());
         c = cursor.peek()) {
        hasPoint = hasPoint || c == '.';
        text += static_cast<char>(cursor.get());
    }
    if (readNumber(text, number) == 0) {
        cursor.seek(start);
        return false;
    }
    return true;
}

}  // namespace PDF_Base
