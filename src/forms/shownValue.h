#pragma once

// For the library's own sources.

#include <unicode/unistr.h>

#include <cstddef>
#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "forms/lookReader.h"
#include "forms/textStyle.h"

namespace PDF_Base {
class PDFDictionary;
class PDFDocument;
class PDFObject;
class PDFStream;
class PDFString;
}  // namespace PDF_Base

namespace PDF_Acroform {

// The value of a field as its widget is to show it. All texts are ready to be drawn. The look of a widget is
// its appearance stream.
struct ShownValue {
    enum Kind { LINE, PARAGRAPHS, COMB, LIST, MARK };
    enum Outcome {
        STAYS,     // the widget's look already shows the value, which isn't drawn again
        DRAWN,     // all viewers write this text, or show this mark
        UNCERTAIN  // viewers may show another text or mark than this one
    };

    Kind kind = LINE;
    Outcome outcome = DRAWN;
    std::vector<icu::UnicodeString> texts;  // the line, the paragraphs, or the rows of the list
    std::vector<bool> isChosen;             // for each row, or for the button
    std::size_t firstRow = 0;               // the first row that is seen; the rows above are scrolled away
    std::size_t cells = 0;                  // how many cells a comb has, one for each character
    char16_t mark = 0;                      // shown by a chosen button; a character of ZapfDingbats
    std::string chosenState;                // the name of the look that shows the mark; may be empty
    bool looksChosen = false;               // whether the old look shows a mark though the button is empty
    bool hasStates = false;                 // whether the button has looks for its states, and not too many
    int alignment = 0;                      // as in /Q: 0 is left, 1 is centred, 2 is right
    TextStyle style;
    PDF_Base::PDFDictionary* font = nullptr;  // the font that the style names; null when it isn't found
};

// Whether the widget belongs to a text field, a choice field or a button.
bool showsValue(PDF_Base::PDFDictionary& widget, PDF_Base::PDFDocument& document);

// Reads the values of one document.
class ValueReader {
public:
    explicit ValueReader(PDF_Base::PDFDocument& document);

    // Returns the value of a widget for which showsValue() is true. Returns nothing when this value and those
    // before it are too large together. In forms that people fill in, this never happens.
    std::optional<ShownValue> read(PDF_Base::PDFDictionary& widget);

private:
    class Field;

    std::u16string format(const Field& field, const std::u16string& value, ShownValue& shown);
    bool mayHaveDecimalCommas();
    bool readText(const Field& field, ShownValue& shown);
    bool readChoice(const Field& field, ShownValue& shown);
    bool readButton(const Field& field, ShownValue& shown);
    void readState(const Field& field, ShownValue& shown);
    bool isOtherChosen(const Field& field, const std::string& state);
    std::u16string readString(const PDF_Base::PDFString& string);
    std::u16string readStream(const PDF_Base::PDFStream& stream);
    std::vector<std::u16string> textsIn(PDF_Base::PDFObject* value);
    bool take(std::size_t count) {
        left_ -= static_cast<std::int64_t>(count);
        return left_ >= 0 && textBytesLeft_ >= 0;
    }

    PDF_Base::PDFDocument& document_;
    PDF_Base::PDFDictionary* form_;
    std::int64_t left_ = std::int64_t{1} << 22;  // how many characters and rows may still be shown
    LookReader looks_;
    // The states of the buttons that are chosen, for each full name of a field. Read when first needed.
    std::optional<std::map<std::string, std::set<std::string>>> chosenStates_;
    std::optional<bool> mayHaveDecimalCommas_;  // read when first needed
    // How many bytes of texts may still be read and unpacked. Thousands of fields may name one text that
    // isn't shown, or one small stream that unpacks to much data.
    std::int64_t textBytesLeft_ = std::int64_t{1} << 25;
};

}  // namespace PDF_Acroform
