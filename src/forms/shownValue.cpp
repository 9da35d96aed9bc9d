#include "forms/shownValue.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <set>
#include <string>

#include "forms/fewNumbers.h"
#include "forms/lookText.h"
#include "forms/numberFormat.h"
#include "forms/textLayout.h"
#include "pdfbase/codecs/filterChain.h"
#include "pdfbase/codecs/filterEngine.h"
#include "pdfbase/document/document.h"
#include "pdfbase/fields/inheritedEntry.h"
#include "pdfbase/object/numberText.h"
#include "pdfbase/object/stream.h"

namespace PDF_Acroform {

using namespace PDF_Base;
using icu::UnicodeString;

namespace {

enum FieldFlag : long {
    MULTILINE = 1 << 12,
    PASSWORD = 1 << 13,
    RADIO = 1 << 15,
    PUSH_BUTTON = 1 << 16,
    COMBO = 1 << 17,
    COMB_OF_CELLS = 1 << 24
};

PDFObject* lookOf(PDFDictionary& widget, PDFDocument& document) {
    return entry(entry<PDFDictionary>(&widget, "/AP", &document), "/N", &document);
}

// Whether the widget has a look. A button has one for each state. When there are very many states, the result
// is true without a search: thousands of buttons may share them, and each search would take long.
bool hasLook(PDFDictionary& widget, PDFDocument& document) {
    constexpr std::size_t most = 100;
    PDFObject* const look = lookOf(widget, document);
    const auto* const states = objectAs<PDFDictionary>(look);
    return objectAs<PDFStream>(look) ||
           (states && (states->entries().size() > most ||
                       std::ranges::any_of(states->entries(), [&](const auto& state) {
                           return followed<PDFStream>(state.second.get(), &document);
                       })));
}

PDFFilter filtersOf(const PDFStream& stream) {
    PDFFilter filters;
    if (!stream.isDecodedStream()) {
        filters.read(stream.getParam());
    }
    return filters;
}

// Replaces the blanks before the position `end` by no-break spaces, because ordinary blanks are removed at
// the beginning and at the end of a line.
UnicodeString withFirmBlanks(const UnicodeString& text, std::int32_t end) {
    UnicodeString result = text;
    for (std::int32_t i = 0; i < end; ++i) {
        if (u_isWhitespace(result[i])) {
            result.setCharAt(i, u'\u00A0');
        }
    }
    return result;
}

// Divides a text into paragraphs. Empty lines and indents stay.
std::vector<UnicodeString> paragraphsOf(const std::u16string& text) {
    std::vector<UnicodeString> paragraphs;
    for (std::size_t begin = 0; begin <= text.size();) {
        const std::size_t end = std::min(text.find_first_of(u"\r\n", begin), text.size());
        const UnicodeString shown = shownText(std::u16string_view(text).substr(begin, end - begin));
        std::int32_t indent = 0;
        while (indent < shown.length() && shown[indent] == u' ') {
            ++indent;
        }
        paragraphs.push_back(UnicodeString(shown).trim().isEmpty() ? UnicodeString(u'\u00A0')
                                                                   : withFirmBlanks(shown, indent));
        begin = end + (text.compare(end, 2, u"\r\n") == 0 ? 2 : 1);
    }
    return paragraphs;
}

}  // namespace

std::string contentOf(const PDFStream& stream, std::size_t limit) {
    std::vector<std::uint8_t> bytes;  // stays empty when the stream can't be decoded
    static_cast<void>(filtersOf(stream).decode(stream.bytes(), bytes, limit));
    return {bytes.begin(), bytes.end()};
}

// Reads an entry of a widget. When the widget lacks the entry, it is taken from the fields above the widget,
// or else from the form.
class ValueReader::Field {
public:
    Field(PDFDictionary& widget, PDFDictionary* form, PDFDocument& document)
        : widget_(widget), form_(form), document_(document) {}

    template <class T>
    T* get(const char* key) const {
        T* const own = inheritedEntry<T>(&widget_, key, &document_);
        return own ? own : entry<T>(form_, key, &document_);
    }
    long number(const char* key) const {
        const auto* const found = get<PDFNumeric>(key);
        return found ? found->getInt() : 0;
    }
    bool has(FieldFlag flag) const { return (number("/Ff") & flag) != 0; }
    PDFObject* value() const {
        PDFObject* value = get<PDFString>("/V");
        for (PDFObject* const other : std::initializer_list<PDFObject*>{
                 get<PDFObjectArray>("/V"), get<PDFStream>("/V"), get<PDFName>("/V")}) {
            if (!value) {
                value = other;
            }
        }
        for (PDFDictionary* const level : levels()) {
            value = value ? value : entry(level, "/V", &document_);  // /V may be a number
        }
        return value;
    }
    // The widget's look. Null when there is none, or when it has no size.
    const PDFStream* look() const {
        const auto* const look = objectAs<PDFStream>(lookOf(widget_, document_));
        const std::vector<float> box =
            look ? fewNumbers(look->getParam(), "/BBox", &document_) : std::vector<float>();
        const bool hasSize = box.size() == 4 && box[0] != box[2] && box[1] != box[3];
        return hasSize ? look : nullptr;
    }
    // Whether the widget's look has these fonts. Without them, some viewers show no text.
    bool hasFonts(const std::set<std::string>& names) const {
        const auto* const look = objectAs<PDFStream>(lookOf(widget_, document_));
        auto* const resources =
            look ? entry<PDFDictionary>(look->getParam(), "/Resources", &document_) : nullptr;
        auto* const fonts = entry<PDFDictionary>(resources, "/Font", &document_);
        return std::ranges::all_of(names, [&](const std::string& name) {
            return entry<PDFDictionary>(fonts, name, &document_) != nullptr;
        });
    }
    // Whether the widget's look can paint XObjects of this kind. When there are very many XObjects, the
    // result is true without a search: thousands of fields may share them, and each search would take long.
    bool hasXObjects(std::string_view subtype) const {
        const auto* const look = objectAs<PDFStream>(lookOf(widget_, document_));
        auto* const resources =
            look ? entry<PDFDictionary>(look->getParam(), "/Resources", &document_) : nullptr;
        const auto* const objects = entry<PDFDictionary>(resources, "/XObject", &document_);
        constexpr std::size_t most = 100;
        const auto isOfKind = [&](const auto& object) {
            const auto* const stream = followed<PDFStream>(object.second.get(), &document_);
            return stream && nameOf(stream->getParam(), "/Subtype", &document_) == subtype;
        };
        return objects &&
               (objects->entries().size() > most || std::ranges::any_of(objects->entries(), isOfKind));
    }
    // The start of the script that formats the value. The script may be in the actions of a field above the
    // widget, even when the widget has actions, too.
    std::u16string script() const {
        constexpr std::size_t longest = 4096;  // thousands of fields may use the same long script
        for (PDFDictionary* const level : levels()) {
            auto* const actions = entry<PDFDictionary>(level, "/AA", &document_);
            if (auto* const action = entry<PDFDictionary>(actions, "/F", &document_)) {
                const auto* const text = entry<PDFString>(action, "/JS", &document_);
                return text ? PDFString(text->bytes().substr(0, longest)).text() : std::u16string();
            }
        }
        return {};
    }
    PDFDictionary& widget() const { return widget_; }
    // The font that has this name in the resources of the widget's look, of the field, or of the form; null
    // when there is none.
    PDFDictionary* font(const std::string& name) const {
        const auto* const look = objectAs<PDFStream>(lookOf(widget_, document_));
        for (PDFDictionary* const resources :
             {look ? entry<PDFDictionary>(look->getParam(), "/Resources", &document_) : nullptr,
              inheritedEntry<PDFDictionary>(&widget_, "/DR", &document_),
              entry<PDFDictionary>(form_, "/DR", &document_)}) {
            auto* const fonts = entry<PDFDictionary>(resources, "/Font", &document_);
            if (auto* const font = entry<PDFDictionary>(fonts, name, &document_)) {
                return font;
            }
        }
        return nullptr;
    }

private:
    // The widget and the fields above it.
    std::vector<PDFDictionary*> levels() const {
        constexpr std::size_t deepestTree = 100;  // so the loop also ends when fields form a circle
        std::vector<PDFDictionary*> found;
        for (PDFDictionary* field = &widget_; field && found.size() < deepestTree;
             field = entry<PDFDictionary>(field, "/Parent", &document_)) {
            found.push_back(field);
        }
        return found;
    }

    PDFDictionary& widget_;
    PDFDictionary* form_;
    PDFDocument& document_;
};

bool showsValue(PDFDictionary& widget, PDFDocument& document) {
    const auto* const type = inheritedEntry<PDFName>(&widget, "/FT", &document);
    if (!type || nameOf(&widget, "/Subtype", &document) != "/Widget") {
        return false;
    }
    const bool isText = *type == "/Tx" || *type == "/Ch";
    const bool isBarcode = inheritedEntry<PDFDictionary>(&widget, "/PMD", &document) != nullptr;
    return (isText && !isBarcode) || ((isText || *type == "/Btn") && !hasLook(widget, document));
}

ValueReader::ValueReader(PDFDocument& document)
    : document_(document), form_(entry<PDFDictionary>(document.getCatalog(), "/AcroForm", &document)) {}

std::u16string ValueReader::readString(const PDFString& string) {
    textBytesLeft_ -= static_cast<std::int64_t>(string.bytes().size());
    return textBytesLeft_ >= 0 ? string.text() : std::u16string();
}

// Returns the text in a stream. It is empty when the stream can't be decoded.
std::u16string ValueReader::readStream(const PDFStream& stream) {
    if (textBytesLeft_ < 0) {
        return {};
    }
    std::vector<std::uint8_t> bytes;
    const auto [outcome, work] =
        CountedDecoding(filtersOf(stream), stream.bytes(), bytes, static_cast<std::size_t>(textBytesLeft_));
    textBytesLeft_ = outcome == FILTER_NO_MEMORY
                         ? -1
                         : textBytesLeft_ - static_cast<std::int64_t>(std::max(work, stream.bytes().size()));
    return readString(PDFString(std::string_view(reinterpret_cast<const char*>(bytes.data()), bytes.size())));
}

// The texts in a field's value: one for a text field, several for a list in which people have chosen several
// rows.
std::vector<std::u16string> ValueReader::textsIn(PDFObject* value) {
    std::vector<std::u16string> texts;
    if (const auto* const string = objectAs<PDFString>(value)) {
        texts.push_back(readString(*string));
    } else if (const auto* const number = dynamic_cast<const PDFNumeric*>(value)) {
        const std::string digits = numberText(*number);
        texts.emplace_back(digits.begin(), digits.end());
    } else if (const auto* const name = objectAs<PDFName>(value); name && !name->text().empty()) {
        texts.emplace_back(name->text().begin() + 1, name->text().end());
    } else if (const auto* const stream = objectAs<PDFStream>(value)) {
        texts.push_back(readStream(*stream));
    } else if (const auto* const array = objectAs<PDFObjectArray>(value)) {
        for (const auto& element : array->elements) {
            const auto* const part = followed<PDFString>(element.get(), &document_);
            texts.push_back(part ? readString(*part) : std::u16string());
        }
    }
    return texts;
}

std::optional<ShownValue> ValueReader::read(PDFDictionary& widget) {
    const Field field(widget, form_, document_);
    ShownValue shown;
    shown.alignment = static_cast<int>(field.number("/Q"));
    if (const auto* const style = field.get<PDFString>("/DA")) {
        shown.style = readTextStyle(style->bytes()).value_or(TextStyle());
        shown.style.size = std::clamp(shown.style.size, 0.0F, 1000.0F);
    }
    shown.font = field.font(shown.style.font);
    const PDFName& type = *field.get<PDFName>("/FT");
    const bool isRead = type == "/Tx"   ? readText(field, shown)
                        : type == "/Ch" ? readChoice(field, shown)
                                        : readButton(field, shown);
    return isRead ? std::optional(std::move(shown)) : std::nullopt;
}

// Returns the decoded contents of a look. They are empty when `look` is null, when its filters give very many
// bytes, and when too much was read before.
std::string ValueReader::readLook(const PDFStream* look) {
    constexpr std::size_t longestLook = 1 << 16;
    if (!look || looksLeft_ <= 0) {
        return {};
    }
    const auto [known, isNew] = looks_.try_emplace(look);
    if (isNew) {
        known->second = contentOf(*look, longestLook);
    }
    looksLeft_ -= static_cast<std::int64_t>(known->second.size());
    return known->second;
}

// Returns the value as the field's script formats it. When the script isn't understood, the value is returned
// as it is. Sets `shown.isDrawn` when the widget's look already shows the value.
std::u16string ValueReader::format(const Field& field, const std::u16string& value, ShownValue& shown) {
    const std::u16string script = field.script();
    const std::optional<std::u16string> formatted = formattedValue(value, script);
    const std::u16string text = formatted.value_or(value);
    const std::string look = readLook(field.look());
    if (!look.empty() && field.hasFonts(fontsOfLook(look))) {
        const std::u16string seen = textOfLook(look);
        const bool hasOwnFormat = !formatted || field.get<PDFString>("/RV") || field.get<PDFStream>("/RV");
        // A look without text is right in two cases: the value is empty, or an image shows it, such as a
        // barcode.
        const bool hasNoText = seen.empty() && !field.hasXObjects("/Form");
        shown.isDrawn = (!text.empty() && seen == text) ||
                        (hasNoText && (text.empty() || field.hasXObjects("/Image"))) ||
                        (hasOwnFormat && showsFormatted(seen, value, script));
    }
    return text;
}

bool ValueReader::readText(const Field& field, ShownValue& shown) {
    const std::vector<std::u16string> values = textsIn(field.value());
    const std::u16string value = values.empty() ? std::u16string() : values.front();
    if (!take(values.size() + value.size())) {
        return false;
    }
    if (field.has(PASSWORD)) {
        shown.texts = {UnicodeString(static_cast<std::int32_t>(value.size()), u'*',
                                     static_cast<std::int32_t>(value.size()))};
        return true;
    }
    constexpr long mostCells = 1000;  // a longer text would get a long drawing that nobody can read
    const long cells = field.number("/MaxLen");
    const bool fitsCells = cells > 0 && cells <= mostCells && value.size() <= std::size_t{mostCells};
    const std::u16string text = format(field, value, shown);
    if (field.has(MULTILINE)) {
        shown.kind = ShownValue::PARAGRAPHS;
        shown.texts = paragraphsOf(text);
    } else if (field.has(COMB_OF_CELLS) && fitsCells) {
        shown.kind = ShownValue::COMB;
        shown.cells = static_cast<std::size_t>(cells);
        shown.texts = {shownText(value)};
        shown.texts[0] = withFirmBlanks(shown.texts[0], shown.texts[0].length());
    } else {
        shown.texts = {shownText(text)};
    }
    return true;
}

bool ValueReader::readChoice(const Field& field, ShownValue& shown) {
    const std::vector<std::u16string> values = textsIn(field.value());
    const std::set<std::u16string> chosen(values.begin(), values.end());
    const auto* const options = field.get<PDFObjectArray>("/Opt");
    const std::u16string value = values.empty() ? std::u16string() : values.front();
    // The numbers of the chosen rows tell apart rows that have the same value.
    const auto* const numbers = field.get<PDFObjectArray>("/I");
    std::set<std::size_t> chosenRows;
    for (std::size_t i = 0; numbers && i < numbers->elements.size() && take(1); ++i) {
        if (const auto* const row = followed<PDFNumeric>(numbers->elements[i].get(), &document_)) {
            // A negative number becomes one that no row has.
            chosenRows.insert(static_cast<std::size_t>(row->getInt()));
        }
    }
    std::optional<std::u16string> text;
    bool isNumbered = false;  // the text is that of a row in `chosenRows`
    if (!take(values.size() + value.size())) {
        return false;
    }
    for (std::size_t row = 0; options && row < options->elements.size(); ++row) {
        // An option is its value, or an array of the value and the text that people see.
        const std::vector<std::u16string> option =
            textsIn(followed(options->elements[row].get(), &document_));
        const std::u16string optionText = option.empty() ? std::u16string() : option.back();
        // An empty row takes room, too.
        if (!take(std::max<std::size_t>(option.size(), 1) + optionText.size())) {
            return false;
        }
        const bool hasNumber = chosenRows.contains(row);
        const bool isChosen = !option.empty() && chosen.contains(option.front());
        if (isChosen && (!text || (hasNumber && !isNumbered)) && option.front() == value) {
            text = optionText;
            isNumbered = hasNumber;
        }
        shown.texts.push_back(shownText(optionText));
        shown.isChosen.push_back(isChosen);
    }
    if (field.has(COMBO)) {
        shown.texts = {shownText(format(field, text.value_or(value), shown))};
        return true;
    }
    if (std::ranges::find(shown.isChosen, true) == shown.isChosen.end() && !values.empty()) {
        // Some programs store the text that people see in place of the row's value.
        const UnicodeString seen = shownText(value);
        for (std::size_t row = 0; row < shown.texts.size(); ++row) {
            shown.isChosen[row] = shown.texts[row] == seen;
        }
    }
    for (const std::u16string& own : shown.texts.empty() ? values : std::vector<std::u16string>()) {
        shown.texts.push_back(shownText(own));  // without options, only the chosen rows are known
        shown.isChosen.push_back(true);
    }
    shown.kind = ShownValue::LIST;
    shown.firstRow = static_cast<std::size_t>(std::max(field.number("/TI"), 0L));
    return true;
}

bool ValueReader::readButton(const Field& field, ShownValue& shown) {
    const std::u16string caption =
        textOf(entry<PDFDictionary>(&field.widget(), "/MK", &document_), "/CA", &document_).value_or(u"");
    if (!take(caption.size())) {
        return false;
    }
    if (field.has(PUSH_BUTTON)) {
        shown.alignment = 1;
        shown.texts = {shownText(caption)};
        return true;
    }
    shown.kind = ShownValue::MARK;
    shown.mark = !caption.empty() ? caption.front() : field.has(RADIO) ? u'l' : u'4';
    const auto* const value = field.get<PDFName>("/V");
    const std::string state = nameOf(&field.widget(), "/AS", &document_)
                                  .value_or(value && !field.has(RADIO) ? value->text() : "/Off");
    shown.isChosen = {state != "/Off" && state != "/"};
    shown.chosenState = shown.isChosen[0] ? state : "/Yes";
    if (const auto* const states = objectAs<PDFDictionary>(lookOf(field.widget(), document_))) {
        for (const auto& [name, look] : states->entries()) {
            if (name != "/Off") {
                shown.chosenState = name;
            }
        }
    }
    return true;
}

}  // namespace PDF_Acroform
