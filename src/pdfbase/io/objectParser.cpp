// The next byte decides which object is read. When it begins a number, the parser first looks for a
// reference.

#include "pdfbase/io/objectParser.h"

#include <algorithm>
#include <limits>
#include <string_view>
#include <utility>

#include "pdfbase/io/unpackingBudget.h"
#include "pdfbase/object/array.h"
#include "pdfbase/object/dictionary.h"
#include "pdfbase/object/numberText.h"
#include "pdfbase/object/reference.h"
#include "pdfbase/syntax/characterClass.h"
#include "pdfbase/syntax/hexText.h"

namespace PDF_Base {

namespace {

constexpr int deepestNesting = 500;

// The name without the escapes that it doesn't need. A name with a "#" that begins no escape stays as it is.
std::string plainName(std::string written) {
    if (written.find('#') == std::string::npos) {
        return written;
    }
    constexpr int lastOdd = 0xA0;  // some programs take bytes from 0x7F to 0xA0 for white space
    std::string name;
    for (std::size_t at = 0; at < written.size(); ++at) {
        if (written[at] != '#') {
            name += written[at];
            continue;
        }
        const int high = hexDigitValue(written.c_str()[at + 1]);
        const int low = high < 0 ? -1 : hexDigitValue(written[at + 2]);
        if (low < 0) {
            return written;
        }
        const int c = high * 16 + low;
        const bool isPlain = isRegular(c) && c != '#' && c > ' ' && c < 0xFF && (c < 0x7F || c > lastOdd);
        name += isPlain ? std::string(1, static_cast<char>(c)) : written.substr(at, 3);
        at += 2;
    }
    return name;
}

class FileParser {
public:
    FileParser(ByteCursor& cursor, PDFDocument* document, UnpackingBudget* budget)
        : cursor_(cursor), document_(document), budget_(budget) {}

    // Reads the next object. Returns true with a null result when an object is left out. Returns false when
    // no object starts here, or when the object is nested too deeply. If a closing bracket stands here, the
    // cursor then stands behind the bracket.
    bool object(PDFSmartPtr<PDFObject>& result);
    bool isTooDeep() const { return tooDeep_; }

private:
    PDFSmartPtr<PDFObject> literalString();
    PDFSmartPtr<PDFObject> hexString();
    PDFSmartPtr<PDFObject> array();
    PDFSmartPtr<PDFObject> dictionary();
    bool referenceOrNumber(PDFSmartPtr<PDFObject>& result);
    bool keepOddNumber(std::int64_t start, PDFNumeric& number);
    bool unknownWord();
    std::string word(std::size_t longest);

    ByteCursor& cursor_;
    PDFDocument* document_;
    UnpackingBudget* budget_;
    int depth_ = 0;
    bool tooDeep_ = false;  // ends all enclosing objects
};

bool FileParser::object(PDFSmartPtr<PDFObject>& result) {
    result = nullptr;
    skipSpace(cursor_);
    if (budget_) {
        budget_->take(UnpackingBudget::smallestObject);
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
            result = makeObject<PDFName>(plainName(readNameText(cursor_)));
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
    // A string without an end is empty, because its bytes would be the rest of the file.
    return makeFileString(readLiteralString(cursor_).value_or(std::string()), false);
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
    for (;;) {
        skipSpace(cursor_);
        const bool isEntry = cursor_.peek() == '/';
        const std::string key = readNameText(cursor_);
        skipSpace(cursor_);
        if (cursor_.skip(']') || cursor_.skip(')')) {  // a bracket that closes nothing
            continue;
        }
        PDFSmartPtr<PDFObject> value;
        if (!object(value)) {
            return dictionary;  // object() has already read the closing ">>", if there is one
        }
        if (value && isEntry) {
            dictionary->store(PDFName(plainName(key)), value.get());
        }
    }
}

// Skips an unknown word, as other programs do. If the object ended there, a save would lose everything behind
// the word. Returns false at the end of the input, and for words that stand behind objects, such as "endobj".
bool FileParser::unknownWord() {
    constexpr std::string_view behindObjects[] = {"endobj", "obj",     "stream",   "endstream",
                                                  "xref",   "trailer", "startxref"};
    const std::int64_t start = cursor_.position();
    const std::string token = readToken(cursor_);
    if (token.empty() || std::ranges::find(behindObjects, token) != std::end(behindObjects)) {
        cursor_.seek(start);
        return false;
    }
    return true;
}

// Keeps the text of odd numbers such as "--5", "792-1" or "3e2". Each program understands them in its own
// way, so a save must write the same text again. For other texts, returns false and keeps nothing.
bool FileParser::keepOddNumber(std::int64_t start, PDFNumeric& number) {
    constexpr std::size_t longest = 64;
    const std::int64_t end = cursor_.position();
    cursor_.seek(start);
    const std::string text = word(longest);
    const std::size_t digits = text.find_first_not_of("+-.");
    const bool isOdd =
        digits != std::string::npos && isDecimalDigit(text[digits]) && text.find("end") == std::string::npos;
    if (isOdd) {
        number.keepSourceText(text);
    } else {
        cursor_.seek(end);
    }
    return isOdd;
}

bool FileParser::referenceOrNumber(PDFSmartPtr<PDFObject>& result) {
    const std::int64_t start = cursor_.position();
    const bool hasSign = cursor_.skip('+');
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
    } else if (hasSign) {
        cursor_.seek(start);
    }
    const auto number = makeObject<PDFNumeric>();
    bool isNumber = readNumber(cursor_, *number);
    if (isRegular(cursor_.peek())) {
        isNumber = keepOddNumber(start, *number) || isNumber;
    }
    if (!isNumber) {
        return unknownWord();
    }
    result = number;
    return true;
}

}  // namespace

PDFSmartPtr<PDFObject> readFileObject(ByteCursor& cursor, PDFDocument* document, UnpackingBudget* budget) {
    FileParser parser(cursor, document, budget);
    PDFSmartPtr<PDFObject> object;
    return parser.object(object) && !parser.isTooDeep() ? object : nullptr;
}

PDFSmartPtr<PDFObject> makeFileString(std::string bytes, bool hexadecimal) {
    const auto string = makeObject<PDFString>(std::string_view(bytes));
    string->putStringType(hexadecimal);
    // Little-endian text begins with FF FE. But most strings that begin with these two bytes are binary data,
    // so the writer must not change their byte order.
    string->setWirteNotToBigEndian(bytes.starts_with("\xFF\xFE"));
    return string;
}

std::optional<std::int64_t> integerIn(PDFObject* object) {
    const PDFNumeric* const number = numberIn(object);
    // Integers outside the range of std::int32_t are stored as reals.
    if (!number ||
        (number->isA(OBJ_REAL) && number->getReal() < 2147483648.0f && number->getReal() > -2147483649.0f)) {
        return std::nullopt;
    }
    return number->getInt();
}

}  // namespace PDF_Base
