// The next byte decides which object is read. Where a number stands, the parser first looks for a reference.

#include "pdfbase/io/objectParser.h"

#include <algorithm>
#include <limits>
#include <string_view>
#include <utility>

#include "pdfbase/document/documentState.h"
#include "pdfbase/io/unpackingBudget.h"
#include "pdfbase/object/array.h"
#include "pdfbase/object/dictionary.h"
#include "pdfbase/object/numberText.h"
#include "pdfbase/object/reference.h"
#include "pdfbase/signature/signatureHole.h"
#include "pdfbase/syntax/characterClass.h"
#include "pdfbase/syntax/hexText.h"

namespace PDF_Base {

namespace {

constexpr int deepestNesting = 500;

// Without the escapes that a name doesn't need. One with a stray number sign stays as it is.
std::string plainName(const std::string& written) {
    constexpr int lastOdd = 0xA0;  // from 0x7F on, some readers take bytes for white space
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

bool isEqual(PDFObject* first, PDFObject* second) {
    if (const auto* const name = objectAs<PDFName>(first)) {
        const auto* const other = objectAs<PDFName>(second);
        return other && other->text() == name->text();
    }
    if (const auto* const text = objectAs<PDFString>(first)) {
        const auto* const other = objectAs<PDFString>(second);
        return other && other->bytes() == text->bytes();
    }
    if (const auto* const flag = objectAs<PDFBoolean>(first)) {
        const auto* const other = objectAs<PDFBoolean>(second);
        return other && other->getValue() == flag->getValue();
    }
    if (const auto* const number = numberIn(first)) {
        const auto* const other = numberIn(second);
        return other && other->getReal() == number->getReal();
    }
    if (const auto* const dictionary = objectAs<PDFDictionary>(first)) {
        const auto* const other = objectAs<PDFDictionary>(second);
        return other &&
               std::ranges::equal(dictionary->entries(), other->entries(), [](const auto& a, const auto& b) {
                   return a.first == b.first && isEqual(a.second.get(), b.second.get());
               });
    }
    const auto* const array = objectAs<PDFObjectArray>(first);
    const auto* const other = objectAs<PDFObjectArray>(second);
    return array && other
               ? std::ranges::equal(array->elements, other->elements,
                                    [](const auto& a, const auto& b) { return isEqual(a.get(), b.get()); })
               : isSameObject(first, second);
}

// Names that matter to a reader consist of letters and digits. Some undo escapes, others know only the plain
// name.
bool isEscapedKey(std::string_view name) {
    constexpr std::string_view oddBlanks = "\x80\xFF";  // end names for some
    if (!hidesLetters(name) && name.find_first_of(oddBlanks) == std::string_view::npos) {
        return false;
    }
    std::string text = withWholeEscapes(name.substr(1, name.find_first_of(oddBlanks) - 1));
    std::ranges::replace(text, '#', '%');  // which cannot stand in a name
    text = quillmark::withoutEscapes(text);
    return !text.empty() && std::all_of(text.begin(), std::ranges::find(text, '\0'), [](char c) {
        return isDecimalDigit(c) || ((c | 0x20) >= 'a' && (c | 0x20) <= 'z');
    });
}

// Whether somebody sees another document who takes the earlier of two entries. Many programs repeat others,
// such as /Group, /ProcSet or /AcroForm.
bool isDecisive(const PDFName& name, PDFObject* earlier) {
    constexpr std::string_view decisive =
        " /AP /AS /Annots /BBox /CharProcs /Contents /Count /CropBox /DecodeParms "
        "/DescendantFonts /Encoding /Encrypt /F /Filter /Font /FontDescriptor /FontFile "
        "/FontFile2 /FontFile3 /Index /Kids /Length /Matrix /MediaBox /N /OC /OCProperties /Pages "
        "/Parent /Pattern /Prev /Rect /Resources /Root /Rotate /SMask /Size /Subtype "
        "/UserUnit /XObject /XRefStm ";
    const auto* const widths =
        name == "/W" ? objectAs<PDFObjectArray>(earlier) : nullptr;  // of cross references
    return (widths && widths->elements.size() == 3) ||
           decisive.find(" " + name.text() + " ") != std::string_view::npos;
}

// Whether nobody sees another document who takes the earlier of two entries. Programs repeat these.
bool isHarmless(const PDFName& name) {
    constexpr std::string_view harmless[] = {"/AcroForm", "/Author",   "/CreationDate", "/Creator",
                                             "/Group",    "/Keywords", "/ModDate",      "/PageMode",
                                             "/ProcSet",  "/Producer", "/Subject",      "/Title"};
    return std::ranges::find(harmless, name.text()) != std::end(harmless);
}

// Whether nobody shows anything of a dictionary with these entries, wherever it is referred to.
bool isStructureRoot(const PDFDictionary& dictionary) {
    constexpr std::string_view known[] = {
        "/AF",         "/ClassMap",          "/IDTree",  "/K",   "/Namespaces",
        "/ParentTree", "/ParentTreeNextKey", "/RoleMap", "/Type"};
    return std::ranges::all_of(dictionary.entries(), [&](const auto& entry) {
        return std::ranges::find(known, entry.first) != std::end(known);
    });
}

class FileParser {
public:
    FileParser(ByteCursor& cursor, PDFDocument* document, UnpackingBudget* budget, Spelling spelling)
        : cursor_(cursor), document_(document), budget_(budget), spelling_(spelling) {}

    // False when no object starts here: at the end of the enclosing one, which is then read past, and of the
    // input. True without an object for something to leave out.
    bool object(PDFSmartPtr<PDFObject>& result);
    bool isTooDeep() const { return tooDeep_; }
    // Readers take the first or the last of two values, and go on or not where an object breaks off.
    bool isAmbiguous() const { return ambiguous_; }
    // Whether an entry came again with another value, or somebody sees such a one in a text.
    bool isRepeating() const { return repeating_; }
    // Whether one of these matters.
    bool isUnsettled() const { return unsettled_; }

private:
    PDFSmartPtr<PDFObject> literalString();
    PDFSmartPtr<PDFObject> hexString();
    PDFSmartPtr<PDFObject> array();
    PDFSmartPtr<PDFObject> dictionary();
    bool referenceOrNumber(PDFSmartPtr<PDFObject>& result);
    bool keepOddNumber(std::int64_t start, PDFNumeric& number);
    bool unknownWord();
    bool areEntriesNext();
    void escape(std::string& text);
    std::string plain(std::string name) const;
    std::string word(std::size_t longest);

    ByteCursor& cursor_;
    PDFDocument* document_;
    UnpackingBudget* budget_;
    Spelling spelling_;
    int depth_ = 0;
    bool inArray_ = false;
    bool ambiguous_ = false;
    bool repeating_ = false;
    bool unsettled_ = false;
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
            ambiguous_ = ambiguous_ || depth_ > 0;
            return false;
        case ')':
        case ']':
            ambiguous_ = ambiguous_ || !inArray_ || cursor_.peek() == ')';
            cursor_.get();
            return false;
        case '>':
            cursor_.get();
            if (!cursor_.skip('>')) {
                ambiguous_ = true;
                return true;
            }
            ambiguous_ = ambiguous_ || inArray_;
            return false;
        case '(':
            cursor_.get();
            result = literalString();
            return true;
        case '/':
            result = makeObject<PDFName>(plain(readNameText(cursor_)));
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
            const bool isOuterArray = std::exchange(inArray_, isArray);
            result = isArray ? array() : dictionary();
            inArray_ = isOuterArray;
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

std::string FileParser::plain(std::string name) const {
    const bool isPlain = spelling_ == Spelling::WRITTEN || name.find('#') == std::string::npos;
    return isPlain ? name : plainName(name);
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
            ambiguous_ = true;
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
        if (c == ')' && seemsToEndText(cursor_)) {  // written anew, it has escapes
            repeating_ = unsettled_ = true;
        }
        text += static_cast<char>(c);
    }
}

void FileParser::escape(std::string& text) {
    if (cursor_.skip('\r')) {
        cursor_.skip('\n');
    } else if (!cursor_.skip('\n')) {
        readEscape(cursor_, text);
    }
}

PDFSmartPtr<PDFObject> FileParser::hexString() {
    std::string digits;
    for (int c = cursor_.get(); c != '>'; c = cursor_.get()) {
        if (c == ByteCursor::atEnd) {
            ambiguous_ = true;
            return makeFileString({}, true);
        }
        if (hexDigitValue(static_cast<char>(c)) >= 0) {
            digits += static_cast<char>(c);
        } else if (!isWhite(c) && !isRegular(c)) {
            ambiguous_ = true;  // is it a text at all?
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
    bool holdsStray = false, hasOddTree = false;
    for (;;) {
        skipSpace(cursor_);
        const bool isEntry = cursor_.peek() == '/';
        std::string key = readNameText(cursor_);
        skipSpace(cursor_);
        if (cursor_.skip(']') || cursor_.skip(')')) {  // belongs to nothing
            ambiguous_ = true;
            continue;
        }
        PDFSmartPtr<PDFObject> value;
        // Something that belongs to nothing, but for the rest of "0,5".
        const bool isStray = !isEntry && cursor_.peek() != '>' && cursor_.peek() != ',';
        // Old programs write "<< <</O/Table>> >>", where nobody finds anything.
        const bool isEnclosed = isStray && cursor_.peek() == '<';
        holdsStray = holdsStray || isEnclosed;
        const bool wasAmbiguous = std::exchange(ambiguous_, ambiguous_ || (isStray && !isEnclosed));
        const std::int64_t start = cursor_.position();
        if (!object(value)) {
            // Some go on behind ">>" in place of a value. An empty object that breaks off is no page: old
            // programs leave such things behind.
            const bool isLeft = dictionary->size() == 0 && (cursor_.position() > start || !areEntriesNext());
            ambiguous_ = isEntry || (isLeft ? wasAmbiguous : ambiguous_ || holdsStray) ||
                         (hasOddTree && !isStructureRoot(*dictionary));
            return dictionary;  // the closing ">>" is taken already
        }
        if (key == "/IDTree" && objectAs<PDFIndirect>(value.get())) {  // some programs write "5 0R"
            hasOddTree = std::exchange(ambiguous_, wasAmbiguous);
        }
        if (value && isEntry) {
            ambiguous_ = ambiguous_ || isEscapedKey(key);
            const PDFName name(plain(std::move(key)));
            PDFObject* const earlier = dictionary->getValueOf(name);
            if (earlier && !isEqual(earlier, value.get())) {
                repeating_ = true;
                unsettled_ = unsettled_ || !isHarmless(name);
                const bool areOthers = objectAs<PDFIndirect>(earlier) && objectAs<PDFIndirect>(value.get());
                ambiguous_ = ambiguous_ || isDecisive(name, earlier) || (areOthers && !isHarmless(name));
            }
            dictionary->store(name, value.get());
        }
    }
}

// Behind a word that ends objects.
bool FileParser::areEntriesNext() {
    const PositionGuard guard(cursor_);
    readToken(cursor_);
    skipSpace(cursor_);
    return cursor_.peek() == '/';
}

// As other readers do, goes on behind it: whoever saves the object would lose all that follows.
bool FileParser::unknownWord() {
    constexpr std::string_view behindObjects[] = {"endobj", "obj",     "stream",   "endstream",
                                                  "xref",   "trailer", "startxref"};
    const std::int64_t start = cursor_.position();
    const std::string token = readToken(cursor_);
    if (token.empty() || std::ranges::find(behindObjects, token) != std::end(behindObjects)) {
        ambiguous_ = ambiguous_ || depth_ > 0;
        cursor_.seek(start);
        return false;
    }
    // Has it a place of its own, does it begin something else, or is it a part of a name?
    const bool isBrace = spelling_ == Spelling::MEANT && (token == "{" || token == "}");
    ambiguous_ = ambiguous_ || inArray_ || depth_ == 0 || isBrace;
    return true;
}

// Each reader makes something else of "--5", "792-1" or "3e2", and goes on doing so when that is written
// again.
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
                const bool isApart = !isRegular(cursor_.peek());
                if (readToken(cursor_) == "R") {
                    ambiguous_ = ambiguous_ || hasSign || !isApart;
                    constexpr std::int64_t largest = std::numeric_limits<std::int32_t>::max();
                    if (number && generation && *number <= largest && *generation <= largest) {
                        result = makeObject<PDFIndirect>(static_cast<unsigned>(*number),
                                                         static_cast<unsigned>(*generation), document_);
                        if (document_) {
                            document_->getDocImpl()->source.noteReference(static_cast<unsigned>(*number));
                        }
                        // Older trailers name older objects.
                        const bool counts = document_ && (*generation > 0 || spelling_ == Spelling::MEANT);
                        const SourceState* const source = counts ? &document_->getDocImpl()->source : nullptr;
                        ambiguous_ = ambiguous_ ||
                                     (source && source->isOutdated(
                                                    objectAs<PDFIndirect>(result.get())->getReference()));
                    } else {
                        ambiguous_ = true;  // for some it starts again with 0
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
    const int next = cursor_.peek();
    if (isNumber ? (isRegular(next) && next != ',') || next == '{'
                 : next == '+' || next == '-' || next == '.') {  // such as "5-3", "1.2.3" and "--5"
        const PositionGuard guard(cursor_);
        ambiguous_ = ambiguous_ || depth_ > 0 || readToken(cursor_) != "endobj";
    }
    if (spelling_ == Spelling::MEANT && isRegular(next)) {
        isNumber = keepOddNumber(start, *number) || isNumber;
    }
    if (!isNumber) {
        return unknownWord();
    }
    result = number;
    return true;
}

}  // namespace

PDFSmartPtr<PDFObject> readFileObject(ByteCursor& cursor, PDFDocument* document, UnpackingBudget* budget,
                                      bool* isAmbiguous, Spelling spelling) {
    FileParser parser(cursor, document, budget, spelling);
    PDFSmartPtr<PDFObject> object;
    const bool isRead = parser.object(object) && !parser.isTooDeep();
    if (isAmbiguous) {
        *isAmbiguous = *isAmbiguous || (isRead && parser.isAmbiguous());
    }
    SourceState* const source = spelling == Spelling::MEANT ? &document->getDocImpl()->source : nullptr;
    if (isRead && object && parser.isRepeating() && source && source->settlesOddities) {
        object->setModified(true);
        source->isUnsettled |= parser.isUnsettled();
    }
    return isRead ? object : nullptr;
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
