// The next byte decides which object is read. Where a number stands, the parser first looks for a reference.

#include "pdfbase/io/objectParser.h"

#include <charconv>
#include <limits>

#include "pdfbase/io/characterClass.h"
#include "pdfbase/io/unpackingBudget.h"
#include "pdfbase/object/array.h"
#include "pdfbase/object/dictionary.h"
#include "pdfbase/object/hexText.h"
#include "pdfbase/object/reference.h"

namespace PDF_Base {

namespace {

constexpr int deepestNesting = 500;
constexpr std::size_t longestToken = 4096;  // only ever compared with short words

// Between keywords some control characters count as white space, too.
bool isKeywordSpace(int c) {
    return isWhite(c) || c == '\a' || c == '\b' || c == '\v';
}

void skipComment(ByteCursor& cursor) {
    for (int c = cursor.peek(); c != '\n' && c != '\r' && c != ByteCursor::atEnd; c = cursor.peek()) {
        cursor.get();
    }
}

class FileParser {
public:
    FileParser(ByteCursor& cursor, PDFDocument* document, UnpackingBudget* budget)
        : cursor_(cursor), document_(document), budget_(budget) {}

    // False when no object starts here: at the end of the enclosing one, which is then read past, and of the
    // input. True without an object for something to leave out.
    bool object(PDFSmartPtr<PDFObject>& result);
    bool isTooDeep() const { return tooDeep_; }

private:
    PDFSmartPtr<PDFObject> literalString();
    PDFSmartPtr<PDFObject> hexString();
    PDFSmartPtr<PDFObject> array();
    PDFSmartPtr<PDFObject> dictionary();
    bool referenceOrNumber(PDFSmartPtr<PDFObject>& result);
    void escape(std::string& text);
    std::string word(std::size_t longest);

    ByteCursor& cursor_;
    PDFDocument* document_;
    UnpackingBudget* budget_;
    int depth_ = 0;
    bool tooDeep_ = false;  // ends all enclosing objects
};

bool FileParser::object(PDFSmartPtr<PDFObject>& result) {
    constexpr std::size_t smallestObject = 64;  // with the pointer to it
    result = nullptr;
    skipSpace(cursor_);
    if (budget_) {
        budget_->take(smallestObject);
    }
    switch (cursor_.peek()) {
        case ByteCursor::atEnd:
            return false;
        case ')':
        case ']':
            cursor_.get();
            return false;
        case '>':
            cursor_.get();
            return !cursor_.skip('>');
        case '(':
            cursor_.get();
            result = literalString();
            return true;
        case '/':
            result = makeObject<PDFName>(readNameText(cursor_));
            return true;
        case '<':
        case '[': {
            const bool isArray = cursor_.get() == '[';
            if (!isArray && !cursor_.skip('<')) {
                result = hexString();
                return true;
            }
            if (depth_ == deepestNesting) {
                tooDeep_ = true;
                return false;
            }
            ++depth_;
            result = isArray ? array() : dictionary();
            --depth_;
            return !tooDeep_;
        }
        case 't':
        case 'f':
            result = makeObject<PDFBoolean>(word(cursor_.peek() == 't' ? 4 : 5) != "false");
            return true;
        case 'n':
            word(4);
            result = makeObject<PDFNull>();
            return true;
        default:
            return referenceOrNumber(result);
    }
}

std::string FileParser::word(std::size_t longest) {
    std::string text;
    while (text.size() < longest && isRegular(cursor_.peek())) {
        text += static_cast<char>(cursor_.get());
    }
    return text;
}

PDFSmartPtr<PDFObject> FileParser::literalString() {
    std::string text;
    for (int open = 1;;) {
        cursor_.appendUntil(text, [](char c) { return c == '(' || c == ')' || c == '\\'; });
        const int c = cursor_.get();
        if (c == ByteCursor::atEnd) {
            return makeFileString({}, false);  // what was read is no string but the rest of the file
        }
        if (c == '\\') {
            escape(text);
            continue;
        }
        open += c == '(' ? 1 : c == ')' ? -1 : 0;
        if (open == 0) {
            return makeFileString(std::move(text), false);
        }
        text += static_cast<char>(c);
    }
}

void FileParser::escape(std::string& text) {
    if (cursor_.peek() >= '0' && cursor_.peek() <= '7') {
        text += readOctalEscape(cursor_);
        return;
    }
    const int c = cursor_.get();
    constexpr std::string_view letters = "nrtbf";
    const std::size_t known = letters.find(static_cast<char>(c));
    if (c == '\r') {
        cursor_.skip('\n');
    } else if (c != '\n' && c != ByteCursor::atEnd) {
        text += known == std::string_view::npos ? static_cast<char>(c) : "\n\r\t\b\f"[known];
    }
}

PDFSmartPtr<PDFObject> FileParser::hexString() {
    std::string digits;
    for (int c = cursor_.get(); c != '>'; c = cursor_.get()) {
        if (c == ByteCursor::atEnd) {
            return makeFileString({}, true);
        }
        if (hexDigitValue(static_cast<char>(c)) >= 0) {
            digits += static_cast<char>(c);
        }
    }
    return makeFileString(readHexText(digits, false), true);
}

PDFSmartPtr<PDFObject> FileParser::array() {
    const auto array = makeObject<PDFObjectArray>();
    PDFSmartPtr<PDFObject> element;
    while (object(element)) {
        if (element) {
            storeIn(*array, element.get());
        }
    }
    return array;
}

PDFSmartPtr<PDFObject> FileParser::dictionary() {
    const auto dictionary = makeObject<PDFDictionary>();
    for (skipSpace(cursor_); cursor_.peek() == '/'; skipSpace(cursor_)) {
        const PDFName name(readNameText(cursor_));
        PDFSmartPtr<PDFObject> value;
        if (!object(value)) {
            return dictionary;  // the closing ">>" is taken already
        }
        if (value) {
            dictionary->store(name, value.get());
        }
    }
    if (cursor_.skip('>')) {
        cursor_.skip('>');
    }
    return dictionary;
}

bool FileParser::referenceOrNumber(PDFSmartPtr<PDFObject>& result) {
    const std::int64_t start = cursor_.position();
    if (isDecimalDigit(cursor_.peek())) {
        const auto number = readInteger(cursor_);
        if (isWhite(cursor_.peek()) || cursor_.peek() == '%') {
            skipSpace(cursor_);
            if (isDecimalDigit(cursor_.peek())) {
                const auto generation = readInteger(cursor_);
                if (readToken(cursor_) == "R") {
                    constexpr std::int64_t largest = std::numeric_limits<std::int32_t>::max();
                    if (number && generation && *number <= largest && *generation <= largest) {
                        result = makeObject<PDFIndirect>(static_cast<unsigned>(*number),
                                                         static_cast<unsigned>(*generation), document_);
                    }
                    return true;
                }
            }
        }
        cursor_.seek(start);
    }
    const auto number = makeObject<PDFNumeric>();
    if (!readNumber(cursor_, *number)) {
        return false;
    }
    result = number;
    return true;
}

}  // namespace

void skipSpace(ByteCursor& cursor) {
    for (cursor.skipWhite(); cursor.peek() == '%'; cursor.skipWhite()) {
        skipComment(cursor);
    }
}

std::string readToken(ByteCursor& cursor) {
    for (skipSpace(cursor); isKeywordSpace(cursor.peek()); skipSpace(cursor)) {
        cursor.get();
    }
    const int first = cursor.get();
    if (first == ByteCursor::atEnd) {
        return {};
    }
    std::string token(1, static_cast<char>(first));
    if ((first == '<' || first == '>') && cursor.skip(first)) {
        token += static_cast<char>(first);
    } else if (first == '/' || isRegular(first)) {
        while (isRegular(cursor.peek()) && !isKeywordSpace(cursor.peek()) && token.size() < longestToken) {
            token += static_cast<char>(cursor.get());
        }
    }
    return token;
}

std::optional<std::int64_t> readInteger(ByteCursor& cursor) {
    skipSpace(cursor);
    std::string digits(cursor.skip('-') ? "-" : "");
    bool tooLong = false;
    for (; isDecimalDigit(cursor.peek()); cursor.get()) {
        tooLong = tooLong || digits.size() > 40;
        if (!tooLong) {
            digits += static_cast<char>(cursor.peek());
        }
    }
    std::int64_t value = 0;
    const auto error = std::from_chars(digits.data(), digits.data() + digits.size(), value).ec;
    return !tooLong && error == std::errc() ? std::optional(value) : std::nullopt;
}

PDFSmartPtr<PDFObject> readFileObject(ByteCursor& cursor, PDFDocument* document, UnpackingBudget* budget) {
    FileParser parser(cursor, document, budget);
    PDFSmartPtr<PDFObject> object;
    return parser.object(object) && !parser.isTooDeep() ? object : nullptr;
}

PDFSmartPtr<PDFObject> makeFileString(std::string bytes, bool hexadecimal) {
    const auto string = makeObject<PDFString>(std::string_view(bytes));
    string->putStringType(hexadecimal);
    // Rarely a text, mostly binary: exchanging its bytes would destroy it.
    string->setWirteNotToBigEndian(bytes.starts_with("\xFF\xFE"));
    return string;
}

std::optional<std::int64_t> integerIn(PDFObject* object) {
    const PDFNumeric* const number = numberIn(object);
    // Integers that exceed 32 bits are kept as reals.
    if (!number ||
        (number->isA(OBJ_REAL) && number->getReal() < 2147483648.0f && number->getReal() > -2147483649.0f)) {
        return std::nullopt;
    }
    return number->getInt();
}

}  // namespace PDF_Base
