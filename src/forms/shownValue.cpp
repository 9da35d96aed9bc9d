#include "forms/shownValue.h"

#include <algorithm>
#include <set>
#include <string>

#include "forms/fewNumbers.h"
#include "forms/formatScript.h"
#include "forms/textLayout.h"
#include "forms/valueFormat.h"
#include "pdfbase/codecs/filterChain.h"
#include "pdfbase/codecs/filterEngine.h"
#include "pdfbase/document/document.h"
#include "pdfbase/fields/inheritedEntry.h"
#include "pdfbase/fields/signatureSearch.h"
#include "pdfbase/object/documentEncoding.h"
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

// Whether people can see the widget. Scripts calculate with hidden fields, and some programs make one without
// a size for a group of option buttons.
bool isSeen(PDFDictionary& widget, PDFDocument& document) {
    constexpr std::int64_t hidden = 1 << 1;
    const std::vector<float> place = fewNumbers(&widget, "/Rect", &document);
    return place.size() == 4 && place[0] != place[2] && place[1] != place[3] &&
           (integerOf(&widget, "/F", &document).value_or(0) & hidden) == 0;
}

// Whether the font has signs in the places of letters, such as ticks or the bars of a barcode. Another font
// would show the letters.
bool hasSignsForLetters(PDFDictionary* font, PDFDocument& document) {
    constexpr std::int64_t symbolic = 1 << 2;
    auto* const descriptor = entry<PDFDictionary>(font, "/FontDescriptor", &document);
    // Many programs call their ordinary fonts symbolic, but these fonts tell which letters they show.
    return (integerOf(descriptor, "/Flags", &document).value_or(0) & symbolic) != 0 &&
           !font->getValueOf("/Encoding") && !font->getValueOf("/ToUnicode");
}

// The text of a string without what viewers don't show: its language, and bytes that stand for nothing, such
// as a zero at the end.
std::u16string readableText(const PDFString& string) {
    std::string bytes(string.bytes());
    if (string.isPDFDocEncoding()) {
        std::erase_if(bytes, [](char byte) {
            return byte != '?' && CDocCode().getUnicode(static_cast<unsigned char>(byte)) == u'?';
        });
    }
    PDFString readable{std::string_view(bytes)};
    readable.treatUnicodeStr();
    return readable.text();
}

bool haveSameContent(const PDFStream* one, const PDFStream* other) {
    constexpr std::size_t longest = 1 << 16;  // thousands of buttons may share longer ones
    return one == other || (one && other && one->bytes().size() <= longest &&
                            std::ranges::equal(one->bytes(), other->bytes()));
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
        std::vector<PDFDictionary*> levels = this->levels();
        // The first level with a name is the field. Its value comes before that of a widget below it.
        std::rotate(levels.begin(),
                    std::ranges::find_if(levels, [this](auto* level) { return isNamed(*level); }),
                    levels.end());
        const auto found = std::ranges::find_if(levels, [this](auto* level) { return valueIn(*level); });
        return found == levels.end() ? nullptr : valueIn(**found);
    }
    // The value that a widget has besides its field; null when it has none.
    PDFObject* valueOfWidget() const { return isNamed(widget_) ? nullptr : valueIn(widget_); }
    // The script that formats the value. The script may be in the actions of a field above the widget, even
    // when the widget has actions, too.
    std::u16string script() const {
        constexpr std::size_t longest = 4096;  // thousands of fields may use the same long script
        for (PDFDictionary* const level : levels()) {
            auto* const actions = entry<PDFDictionary>(level, "/AA", &document_);
            if (auto* const action = entry<PDFDictionary>(actions, "/F", &document_)) {
                PDFObject* const text = entry(action, "/JS", &document_);
                if (!text) {
                    return {};
                }
                const auto* const string = objectAs<PDFString>(text);
                const auto* const stream = objectAs<PDFStream>(text);
                const std::string bytes = string ? std::string(string->bytes().substr(0, longest))
                                          : stream && stream->bytes().size() <= longest
                                              ? contentOf(*stream, longest).value_or("?")
                                              : "?";  // a script that isn't understood
                std::u16string script = withoutComments(PDFString(std::string_view(bytes)).text());
                if (bytes.size() == longest) {
                    script += u'?';  // the rest isn't read, so nobody may take this for the whole script
                }
                return script.substr(std::min(script.find_first_not_of(u" \t\r\n"), script.size()));
            }
        }
        return {};
    }
    // The full name. For viewers, fields of one name are one field, even when the file has several.
    std::string name() const {
        constexpr std::size_t longest = 256;  // thousands of fields may share a longer part
        std::string name;
        for (PDFDictionary* const level : levels()) {
            if (const auto* const part = entry<PDFString>(level, "/T", &document_)) {
                name = std::string(part->bytes().substr(0, longest)) + '.' + name;
            }
        }
        return name;
    }
    // The widget's look; null when it has none, or one for each state.
    const PDFStream* look() const { return objectAs<PDFStream>(lookOf(widget_, document_)); }
    PDFDictionary& widget() const { return widget_; }
    // The font that has this name in the resources of the widget's look, of the field, or of the form; null
    // when there is none.
    PDFDictionary* font(const std::string& name) const {
        const PDFStream* const look = this->look();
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

    bool isNamed(PDFDictionary& level) const { return entry<PDFString>(&level, "/T", &document_); }
    PDFObject* valueIn(PDFDictionary& level) const {
        PDFObject* const value = entry(&level, "/V", &document_);
        return objectAs<PDFNull>(value) ? nullptr : value;
    }

    PDFDictionary& widget_;
    PDFDictionary* form_;
    PDFDocument& document_;
};

bool showsValue(PDFDictionary& widget, PDFDocument& document) {
    const auto* const type = inheritedEntry<PDFName>(&widget, "/FT", &document);
    return type && (*type == "/Tx" || *type == "/Ch" || *type == "/Btn") &&
           nameOf(&widget, "/Subtype", &document) == "/Widget";
}

ValueReader::ValueReader(PDFDocument& document)
    : document_(document),
      form_(entry<PDFDictionary>(document.getCatalog(), "/AcroForm", &document)),
      looks_(document) {}

std::u16string ValueReader::readString(const PDFString& string) {
    textBytesLeft_ -= static_cast<std::int64_t>(string.bytes().size());
    return textBytesLeft_ >= 0 ? readableText(string) : std::u16string();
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
    // Some programs change only the value of the field, and others only that of its widget.
    PDFObject* const other = type == "/Btn" ? nullptr : field.valueOfWidget();
    const bool hasText = !std::ranges::all_of(shown.texts, &UnicodeString::isEmpty);
    if ((other && textsIn(other) != textsIn(field.value())) ||
        (shown.outcome == ShownValue::DRAWN && hasText && hasSignsForLetters(shown.font, document_))) {
        shown.outcome = ShownValue::UNCERTAIN;
    }
    if (shown.outcome == ShownValue::UNCERTAIN && !isSeen(widget, document_)) {
        shown.outcome = ShownValue::STAYS;
    }
    return isRead ? std::optional(std::move(shown)) : std::nullopt;
}

// Returns the text to write for the value.
std::u16string ValueReader::format(const Field& field, const std::u16string& value, ShownValue& shown) {
    const std::u16string script = field.script();
    const Look& look = looks_.at(field.look());
    const bool isRichText = field.get<PDFString>("/RV") || field.get<PDFStream>("/RV");
    const bool isReadable = !look.text.empty() || (look.isWhole && !look.hasForm);
    const bool isFormatted = !script.empty() && isReadable && showsFormatted(look.text, value, script);
    const bool isByScript = isFormatted && !isSameText(look.text, value);
    NumberStyle style = isByScript ? NumberStyle::ROUNDED : NumberStyle::FULL;
    if (!script.empty() && !isByScript && (isFormatted || mayHaveDecimalCommas())) {
        style = NumberStyle::PLAIN;  // people haven't seen thousands commas, or may take them for others
    }
    auto [text, isCertain] = formattedValue(value, isRunnable(script) ? script : std::u16string(), style);
    constexpr std::size_t longest = 100;  // thousands of fields may share a longer look
    if (isFormatted && text == value && look.text.size() <= longest && !isSameText(look.text, text) &&
        !field.has(MULTILINE) && !field.has(COMB_OF_CELLS) &&
        std::ranges::none_of(look.text, [](char16_t c) { return c == u'\uFFFD' || isFromTheRight(c); })) {
        // We can't write the format of this script. But when the look can't stay, its text is drawn anew.
        text = look.text;
        isCertain = true;
    }
    const bool hasValue =
        text.empty() ? look.text.empty() && !look.hasForm
                     : look.text == text || isFormatted || (isRichText && isSameText(look.text, text));
    // Some programs write text beyond the end of the field, where nobody sees it. Turned text may run
    // upwards.
    const auto rotation =
        integerOf(entry<PDFDictionary>(&field.widget(), "/MK", &document_), "/R", &document_).value_or(0);
    const bool isCut = look.textWidth > 1 && !isRichText && rotation % 180 == 0;
    const bool isSame = hasValue && !isCut;
    // A picture may stand for the value, such as a barcode.
    const bool mayBePicture = !isSame && look.hasPicture && look.text.empty();
    shown.outcome = isSame && look.isWhole && !look.hasLargeFont               ? ShownValue::STAYS
                    : (isSame && text.empty()) || (isCertain && !mayBePicture) ? ShownValue::DRAWN
                                                                               : ShownValue::UNCERTAIN;
    return text;
}

// Whether people may take a comma between thousands for one before the decimals, because the form has such
// commas. LibreOffice's scripts, some of which can't run, ask for thousands commas in all countries.
bool ValueReader::mayHaveDecimalCommas() {
    constexpr std::size_t longest = 100;  // of the values that are looked at
    if (!mayHaveDecimalCommas_) {
        mayHaveDecimalCommas_ = false;
        visitAnnotations(document_, [&](PDFPage&, PDFObject* element) {
            if (auto* const widget = followed<PDFDictionary>(element, &document_)) {
                const Field field(*widget, form_, document_);
                const auto* const value = objectAs<PDFString>(field.value());
                const std::u16string script = field.script();
                mayHaveDecimalCommas_ =
                    (!isRunnable(script) && !hasPoundsOrYen(script)) || writesDecimalComma(script) ||
                    (value && value->bytes().size() <= longest && mayHaveDecimalComma(readString(*value)));
            }
            return !*mayHaveDecimalCommas_;
        });
    }
    return *mayHaveDecimalCommas_;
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
    if (field.get<PDFDictionary>("/PMD")) {
        // The look of a barcode can't be read, and a text doesn't replace it.
        shown.outcome = looks_.at(field.look()).isWhole ? ShownValue::STAYS : ShownValue::UNCERTAIN;
    }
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
    std::vector<std::u16string> values = textsIn(field.value());
    const auto* const options = field.get<PDFObjectArray>("/Opt");
    // The numbers of the chosen rows tell apart rows that have the same value.
    const auto* const numbers = field.get<PDFObjectArray>("/I");
    std::set<std::size_t> chosenRows;
    for (std::size_t i = 0; numbers && i < numbers->elements.size() && take(1); ++i) {
        if (const auto* const row = followed<PDFNumeric>(numbers->elements[i].get(), &document_)) {
            // A negative number becomes one that no row has.
            chosenRows.insert(static_cast<std::size_t>(row->getInt()));
        }
    }
    // Some programs store only these numbers.
    for (const std::size_t row : field.value() ? std::set<std::size_t>() : chosenRows) {
        if (options && row < options->elements.size()) {
            const std::vector<std::u16string> option =
                textsIn(followed(options->elements[row].get(), &document_));
            values.push_back(option.empty() ? std::u16string() : option.front());
        }
    }
    const std::set<std::u16string> chosen(values.begin(), values.end());
    const std::u16string value = values.empty() ? std::u16string() : values.front();
    // The texts of the rows that have the value. When some of them are in `chosenRows`, only those count.
    std::set<std::u16string> texts;
    bool isNumbered = false;
    const bool isList = !field.has(COMBO);  // otherwise only the chosen text is seen
    if (!take(values.size() + value.size())) {
        return false;
    }
    for (std::size_t row = 0; options && row < options->elements.size(); ++row) {
        // An option is its value, or an array of the value and the text that people see.
        const std::vector<std::u16string> option =
            textsIn(followed(options->elements[row].get(), &document_));
        const std::u16string optionText = option.empty() ? std::u16string() : option.back();
        // An empty row takes room, too.
        if (!take(std::max<std::size_t>(option.size(), 1) + (isList ? optionText.size() : 0))) {
            return false;
        }
        const bool hasNumber = chosenRows.contains(row);
        const bool isChosen = !option.empty() && chosen.contains(option.front());
        if (isChosen && option.front() == value && hasNumber >= isNumbered) {
            if (hasNumber > isNumbered) {
                texts.clear();
            }
            texts.insert(optionText);
            isNumbered = hasNumber;
        }
        if (isList) {
            shown.texts.push_back(shownText(optionText));
            shown.isChosen.push_back(isChosen);
        }
    }
    if (!isList) {
        const std::u16string& seen = looks_.at(field.look()).text;
        const bool isClear = texts.size() <= 1 || texts.contains(seen);
        const std::u16string text = texts.empty() ? value : texts.contains(seen) ? seen : *texts.begin();
        shown.texts = {shownText(format(field, text, shown))};
        shown.outcome = isClear ? shown.outcome : ShownValue::UNCERTAIN;
        return true;
    }
    if (std::ranges::find(shown.isChosen, true) == shown.isChosen.end() && !values.empty()) {
        // Some programs store the text that people see in place of the row's value.
        const UnicodeString seen = shownText(value);
        for (std::size_t row = 0; row < shown.texts.size(); ++row) {
            shown.isChosen[row] = shown.texts[row] == seen;
        }
    }
    // Of rows with the same value, /I tells which one is chosen.
    const auto countChosen = [&] { return std::ranges::count(shown.isChosen, true); };
    if (countChosen() > std::ssize(chosen)) {
        for (std::size_t row = 0; !chosenRows.empty() && row < shown.isChosen.size(); ++row) {
            shown.isChosen[row] = shown.isChosen[row] && chosenRows.contains(row);
        }
        shown.outcome = countChosen() == std::ssize(chosen) ? ShownValue::DRAWN : ShownValue::UNCERTAIN;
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
    const Look& look = looks_.at(field.look());
    if (field.has(PUSH_BUTTON)) {
        // A drawing has only the caption.
        const bool stays = look.isWhole || look.hasPicture || look.hasForm;
        shown.outcome = stays ? ShownValue::STAYS : ShownValue::DRAWN;
        shown.alignment = 1;
        shown.texts = {shownText(caption)};
        return true;
    }
    shown.kind = ShownValue::MARK;
    shown.mark = !caption.empty() ? caption.front() : field.has(RADIO) ? u'l' : u'4';
    if (look.isWhole) {
        shown.outcome = ShownValue::STAYS;
    } else {
        readState(field, shown);
    }
    return true;
}

// Reads whether the button is chosen. A button has a look for each of its states.
void ValueReader::readState(const Field& field, ShownValue& shown) {
    constexpr std::size_t mostStates = 100;  // thousands of buttons may share a longer list
    const auto* const states = objectAs<PDFDictionary>(lookOf(field.widget(), document_));
    const auto* const value = objectAs<PDFName>(field.value());
    const std::optional<std::string> named = nameOf(&field.widget(), "/AS", &document_);
    std::string state = named ? *named : value ? value->text() : "/Off";
    const bool areMany = states && states->entries().size() > mostStates;
    bool areWhole = true;
    std::map<std::string, const Look*> looks;
    static const auto& none = *new PDFDictionary::Entries;
    for (const auto& [name, object] : states && !areMany ? states->entries() : none) {
        if (const auto* const stream = followed<PDFStream>(object.get(), &document_)) {
            looks[name] = &looks_.at(stream);
            areWhole = areWhole && looks[name]->isWhole;
        }
    }
    const auto look = looks.find(state);
    if (!named && !looks.empty() && look == looks.end()) {
        state = "/Off";  // the value is that of another button
    }
    // Some programs give the chosen state an empty name. Without looks, this name chooses nothing.
    const bool isOn = state != "/Off" && (state != "/" || !looks.empty());
    const auto other = std::ranges::find_if(looks, [](const auto& each) { return each.first != "/Off"; });
    const auto off = looks.find("/Off");
    // Some programs give both states the same look: a mark, or only a frame.
    const bool areSame = off != looks.end() && other != looks.end() &&
                         haveSameContent(followed<PDFStream>(states->getValueOf("/Off"), &document_),
                                         followed<PDFStream>(states->getValueOf(other->first), &document_)) &&
                         !off->second->hasPicture && !off->second->hasForm;
    // Other programs write a cross into the look of an empty button.
    shown.looksChosen =
        !isOn && off != looks.end() && (off->second->isMark || (areSame && !off->second->text.empty()));
    shown.hasStates = !looks.empty();
    shown.isChosen = {isOn};
    shown.chosenState = isOn ? state : other != looks.end() ? other->first : "/Yes";
    // Whether viewers mark the button, or leave it empty, as `isOn` says.
    bool isClear = !isOn;
    if (isOn && looks.empty()) {
        // Without looks, only /AS tells which of several radio buttons is meant. A single look can't tell
        // anything.
        isClear = (named ? !isOtherChosen(field, state) : !field.has(RADIO)) && !field.look();
    } else if (isOn) {
        // Without /AS, most viewers show the look of the empty state when there is one.
        isClear = look != looks.end() && (named || (off == looks.end() && !isOtherChosen(field, state)));
    }
    const bool isShown = isOn ? look != looks.end() && look->second->isSeen && !areSame : !shown.looksChosen;
    shown.outcome = areMany || (isClear && !looks.empty() && areWhole && isShown) ? ShownValue::STAYS
                    : isClear                                                     ? ShownValue::DRAWN
                                                                                  : ShownValue::UNCERTAIN;
    if (!named && shown.outcome == ShownValue::UNCERTAIN) {
        shown.isChosen = {false};  // or all buttons of the name would be marked
    }
}

// Whether a button of the same name has another state than this one, and is chosen.
bool ValueReader::isOtherChosen(const Field& field, const std::string& state) {
    if (!chosenStates_) {
        chosenStates_.emplace();
        visitAnnotations(document_, [&](PDFPage&, PDFObject* element) {
            auto* const widget = followed<PDFDictionary>(element, &document_);
            const std::string other = nameOf(widget, "/AS", &document_).value_or("/Off");
            if (widget && other != "/Off") {
                (*chosenStates_)[Field(*widget, form_, document_).name()].insert(other);
            }
            return true;
        });
    }
    const std::set<std::string>& chosen = (*chosenStates_)[field.name()];
    return std::ranges::any_of(chosen, [&](const std::string& other) { return other != state; });
}

}  // namespace PDF_Acroform
