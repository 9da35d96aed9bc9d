#include "pdfbase/object/objectText.h"

#include <charconv>
#include <limits>
#include <optional>

#include "pdfbase/object/numberText.h"
#include "pdfbase/syntax/characterClass.h"
#include "pdfbase/syntax/hexText.h"
#include "pdfbase/syntax/tokens.h"

// The next byte decides which object is read. When it is none of the known bytes, the parser first tries to
// read a reference such as "1 0 R", and then a number. The parser reads through a ByteCursor. Afterwards, the
// functions of the header move the stream to the place where the cursor stopped.

namespace PDF_Base {

namespace {

constexpr int deepestNesting = 500;

class TextParser {
public:
    explicit TextParser(ByteCursor& cursor) : cursor_(cursor) {}

    bool object(PDFSmartPtr<PDFObject>& result);

    void fill(PDFBoolean& boolean);
    void fill(PDFNumeric& number);
    void fill(PDFString& string);
    void fill(PDFName& name);
    void fill(PDFObjectArray& array);
    void fill(PDFDictionary& dictionary);
    void fill(PDFNull&) { take(4); }
    bool fill(PDFIndirect& reference);

private:
    template <class T>
    bool make(PDFSmartPtr<PDFObject>& result) {
        const auto made = makeObject<T>();
        fill(*made);
        result = made;
        return true;
    }
    std::string take(int count);
    std::optional<unsigned> unsignedNumber();
    std::string literalText();
    void escape(std::string& text);

    ByteCursor& cursor_;
    int depth_ = 0;
    bool tooDeep_ = false;  // if true, the enclosing objects can't be read either
};

bool TextParser::object(PDFSmartPtr<PDFObject>& result) {
    result = nullptr;
    cursor_.skipWhite();
    const std::int64_t start = cursor_.position();
    switch (cursor_.peek()) {
        case ByteCursor::atEnd:
            return false;
        case ')':
        case ']':
            cursor_.get();
            return false;
        case '>':
            cursor_.get();
            return cursor_.get() != '>';
        case '(':
            return make<PDFString>(result);
        case '/':
            return make<PDFName>(result);
        case '<':
            cursor_.get();
            if (cursor_.peek() != '<') {
                cursor_.seek(start);
                return make<PDFString>(result);
            }
            cursor_.seek(start);
            [[fallthrough]];
        case '[': {
            if (depth_ == deepestNesting) {
                tooDeep_ = true;
                return false;
            }
            ++depth_;
            cursor_.peek() == '[' ? make<PDFObjectArray>(result) : make<PDFDictionary>(result);
            --depth_;
            if (tooDeep_) {
                result = nullptr;
            }
            return !tooDeep_;
        }
        case 't':
        case 'f':
            return make<PDFBoolean>(result);
        case 'n':
            return make<PDFNull>(result);
        default:
            break;
    }
    if (const auto reference = makeObject<PDFIndirect>(); fill(*reference)) {
        result = reference;
        return true;
    }
    cursor_.seek(start);
    make<PDFNumeric>(result);
    if (cursor_.position() == start) {  // no number either; going on here would never end
        result = nullptr;
        return false;
    }
    return true;
}

std::string TextParser::take(int count) {
    std::string text;
    for (int i = 0; i < count && cursor_.peek() != ByteCursor::atEnd; ++i) {
        text += static_cast<char>(cursor_.get());
    }
    return text;
}

void TextParser::fill(PDFBoolean& boolean) {
    cursor_.skipWhite();
    const int first = cursor_.peek();
    const std::string word = take(first == 't' ? 4 : first == 'f' ? 5 : 1);
    if (word == "true" || word == "false") {
        boolean.setValue(word == "true");
    }
}

void TextParser::fill(PDFNumeric& number) {
    cursor_.skipWhite();
    if (!readNumber(cursor_, number)) {
        number.store(0.0f);
    }
}

void TextParser::fill(PDFString& string) {
    cursor_.skipWhite();
    if (cursor_.skip('(')) {
        string.putString(literalText());
    } else if (cursor_.skip('<')) {
        std::string digits;
        for (int c = cursor_.get(); c != '>' && c != ByteCursor::atEnd; c = cursor_.get()) {
            digits += static_cast<char>(c);
        }
        string.putStringType(true);
        string.putString(readHexText(digits, true));
    }
}

std::string TextParser::literalText() {
    std::string text;
    for (int c = cursor_.get(); c != ')' && c != '\n' && c != ByteCursor::atEnd; c = cursor_.get()) {
        if (c == '\\') {
            escape(text);
        } else {
            text += static_cast<char>(c);
        }
    }
    return text;
}

void TextParser::escape(std::string& text) {
    if (cursor_.skip('\n')) {
        cursor_.skip('\r');
    } else if (!cursor_.skip('\r')) {
        readEscape(cursor_, text);
    }
}

void TextParser::fill(PDFName& name) {
    cursor_.skipWhite();
    name.putName(readNameText(cursor_).c_str());
}

void TextParser::fill(PDFObjectArray& array) {
    cursor_.skipWhite();
    if (!cursor_.skip('[')) {
        return;
    }
    PDFSmartPtr<PDFObject> element;
    while (object(element)) {
        if (element) {
            array.elements.push_back(element);
        }
        cursor_.skipWhite();
        if (cursor_.skip(']')) {
            return;
        }
    }
}

void TextParser::fill(PDFDictionary& dictionary) {
    cursor_.skipWhite();
    if (!cursor_.skip('<') || !cursor_.skip('<')) {
        return;
    }
    PDFName name;
    for (fill(name); !name.text().empty(); fill(name)) {
        PDFSmartPtr<PDFObject> value;
        if (!object(value)) {
            return;  // the closing ">>" may already be taken
        }
        if (value) {
            dictionary.store(name, value.get());
        }
    }
    cursor_.skipWhite();
    if (cursor_.skip('>')) {
        cursor_.get();
    }
}

std::optional<unsigned> TextParser::unsignedNumber() {
    cursor_.skipWhite();
    const std::string_view longest = "4294967295";
    std::string digits;
    while (isDecimalDigit(cursor_.peek()) && digits.size() <= longest.size()) {
        digits += static_cast<char>(cursor_.get());
    }
    unsigned number = 0;
    const auto error = std::from_chars(digits.data(), digits.data() + digits.size(), number).ec;
    return error == std::errc() ? std::optional(number) : std::nullopt;
}

bool TextParser::fill(PDFIndirect& reference) {
    const auto number = unsignedNumber();
    const auto generation = number && isWhite(cursor_.peek()) ? unsignedNumber() : std::nullopt;
    if (!generation || !isWhite(cursor_.peek())) {
        return false;
    }
    cursor_.skipWhite();
    if (!cursor_.skip('R') || isRegular(cursor_.peek())) {
        return false;
    }
    reference.setValue(*number, *generation);
    return true;
}

// Calls `read` with a parser that begins at the position of the stream. Then moves the stream behind the
// bytes that were read.
template <class Read>
auto readFrom(std::istream& source, Read read) {
    source.clear();  // a stream at its end tells no position
    ByteCursor cursor(source, source.tellg());
    TextParser parser(cursor);
    const auto result = read(parser);
    source.clear();
    source.seekg(cursor.position());
    return result;
}

template <class T>
std::istream& fillFrom(std::istream& source, T& object) {
    readFrom(source, [&object](TextParser& parser) {
        parser.fill(object);
        return true;
    });
    return source;
}

}  // namespace

bool readObject(std::istream& source, PDFSmartPtr<PDFObject>& object) {
    return readFrom(source, [&object](TextParser& parser) { return parser.object(object); });
}

std::istream& readBoolean(std::istream& source, PDFBoolean& boolean) {
    return fillFrom(source, boolean);
}

std::istream& readNumeric(std::istream& source, PDFNumeric& number) {
    return fillFrom(source, number);
}

std::istream& readString(std::istream& source, PDFString& string) {
    return fillFrom(source, string);
}

std::istream& readName(std::istream& source, PDFName& name) {
    return fillFrom(source, name);
}

std::istream& readArray(std::istream& source, PDFObjectArray& array) {
    return fillFrom(source, array);
}

std::istream& readDictionary(std::istream& source, PDFDictionary& dictionary) {
    return fillFrom(source, dictionary);
}

std::istream& readNull(std::istream& source, PDFNull& null) {
    return fillFrom(source, null);
}

std::istream& readReference(std::istream& source, PDFIndirect& reference) {
    return fillFrom(source, reference);
}

}  // namespace PDF_Base
