// All values are read before the first one is drawn: a form that keeps some old looks must keep its request.

#include "forms/fieldDrawing.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <map>
#include <set>
#include <utility>

#include "contents/contentWriter.h"
#include "forms/shownValue.h"
#include "forms/widgetAppearance.h"
#include "pdfbase/codecs/filterChain.h"
#include "pdfbase/document/document.h"
#include "pdfbase/fields/fieldTree.h"
#include "pdfbase/fields/signatureSearch.h"
#include "pdfbase/fonts/font.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/page/pageResources.h"

namespace PDF_Acroform {

using namespace PDF_Base;
using icu::UnicodeString;

namespace {

constexpr float smallestText = 4, usualText = 12;
constexpr float halfOfCapitals = 0.35F;  // of the size: fields in a row have one base line

// --- fonts

struct Family {
    std::u16string name;
    int weight;
};

// An installed one that looks like the font of the form. The standard fonts have twins that can be embedded.
Family familyLike(PDFDictionary* font, PDFDocument& document) {
    constexpr long fixedWidth = 1, serifs = 2;
    std::string name = nameOf(font, "/BaseFont", &document).value_or("/Helvetica").substr(1);
    if (name.size() > 7 && name[6] == '+') {
        name = name.substr(7);
    }
    const int weight = name.find("Bold") != std::string::npos ? 700 : 400;
    name.resize(std::min(name.find_first_of("-,"), name.size()));
    for (const std::string_view ending : {"MT", "PS"}) {
        name.resize(name.size() - (name.ends_with(ending) ? ending.size() : 0));
    }
    const std::u16string family(name.begin(), name.end());
    const bool isStandard = name == "Helvetica" || name == "Times" || name == "Courier";
    if (!isStandard && Font(nullptr, family.c_str(), weight, false, false, true).good()) {
        return {family, weight};
    }
    const long flags =
        integerOf(entry<PDFDictionary>(font, "/FontDescriptor", &document), "/Flags", &document).value_or(0);
    return {name == "Courier" || (flags & fixedWidth) != 0 ? u"Courier New"
            : name == "Times" || (flags & serifs) != 0     ? u"Times New Roman"
                                                           : u"Arial",
            weight};
}

// --- a value inside its widget

// The size that was asked for, or a smaller one in which the text can be seen whole.
float sizeOfLine(const UnicodeString& text, TextFonts& fonts, const Box& box, float asked) {
    const float highest = box.height() / (asked > 0 ? 1.0F : 1.35F);
    const float width = fonts.widthOf(text, 1, 0, 0);
    const float size =
        std::min({asked > 0 ? asked : highest, highest, width > 0 ? box.width() / width : highest});
    return std::max(size, std::min(smallestText, highest));
}

void drawLine(PDFContentByte& canvas, const Box& box, const UnicodeString& text, TextFonts& fonts,
              const TextStyle& style, Alignment alignment) {
    const TextBlock line = inOneLine(text, fonts, sizeOfLine(text, fonts, box, style.size));
    const float top = (box.top + box.bottom) / 2 + line.size * (line.ascent() - halfOfCapitals);
    drawText(canvas, style.color, fonts, box, line, top, alignment);
}

void drawComb(PDFContentByte& canvas, const Box& box, const ShownValue& value, TextFonts& fonts) {
    std::vector<UnicodeString> characters;
    const UnicodeString text = inOneLine(value.texts.front(), fonts, 1).lines.front();
    for (std::int32_t at = 0; at < text.length(); at = text.moveIndex32(at, 1)) {
        const UChar32 character = text.char32At(at);
        if (characters.empty() || (U_GET_GC_MASK(character) & U_GC_M_MASK) == 0) {
            characters.emplace_back();
        }
        characters.back().append(character);
    }
    const std::size_t cells = std::max(value.cells, characters.size());
    const std::size_t free = cells - characters.size();
    const Box cell{0, box.bottom, box.width() / static_cast<float>(cells), box.top};
    float size = value.style.size;
    for (const UnicodeString& character : characters) {
        size = sizeOfLine(character, fonts, cell, size);
    }
    const float middle = (box.bottom + box.top) / 2;
    float left = box.left + cell.right * static_cast<float>(value.alignment == 1   ? free / 2
                                                            : value.alignment == 2 ? free
                                                                                   : 0);
    canvas.beginText();
    canvas.setRGBColorFillF(value.style.color.c1, value.style.color.c2, value.style.color.c3);
    for (const UnicodeString& character : characters) {
        canvas.setTextMatrix(left + (cell.right - fonts.widthOf(character, size, 0, 0)) / 2,
                             middle - size * halfOfCapitals);
        fonts.show(character, size, canvas);
        left += cell.right;
    }
    canvas.endText();
}

// From the row on that people have scrolled to, unless none of those that they chose would be seen.
void drawList(PDFContentByte& canvas, const Box& box, const ShownValue& value, TextFonts& fonts,
              Alignment alignment) {
    TextStyle style = value.style;
    style.size = style.size > 0 ? style.size : usualText;
    const float height = style.size * TextBlock::lineDistance;
    const auto seen = static_cast<std::size_t>(std::max(box.height() / height, 1.0F));
    const auto firstChosen =
        static_cast<std::size_t>(std::ranges::find(value.isChosen, true) - value.isChosen.begin());
    const auto isSeen = [&](std::size_t row) { return row >= value.firstRow && row - value.firstRow < seen; };
    bool isAnySeen = false;
    for (std::size_t row = firstChosen; row < value.texts.size(); ++row) {
        isAnySeen = isAnySeen || (value.isChosen[row] && isSeen(row));
    }
    std::size_t row = isAnySeen || firstChosen == value.texts.size() ? value.firstRow : firstChosen;
    for (float top = box.top; top - height >= box.bottom && row < value.texts.size(); top -= height, ++row) {
        const Box place{box.left, top - height, box.right, top};
        if (value.isChosen[row]) {
            canvas.saveState();
            canvas.setRGBColorFillF(0.6F, 0.75F, 0.85F);
            canvas.rectangle(place.left, place.bottom, place.width(), place.height());
            canvas.fill();
            canvas.restoreState();
        }
        drawLine(canvas, place, value.texts[row], fonts, style, alignment);
    }
}

void drawValue(PDFContentByte& canvas, const Box& inner, const ShownValue& value, TextFonts& fonts) {
    const float margin = std::min(2.0F, std::min(inner.width(), inner.height()) / 10);
    const Box box = inner.inset(margin);
    const Alignment alignment = value.alignment == 1   ? Alignment::CENTRED
                                : value.alignment == 2 ? Alignment::RIGHT
                                                       : Alignment::LEFT;
    canvas.beginTextState();
    if (value.kind == ShownValue::LIST) {
        drawList(canvas, box, value, fonts, alignment);
    } else if (value.kind == ShownValue::PARAGRAPHS) {
        const float size = value.style.size > 0 ? value.style.size : usualText;
        const TextBlock text = fitText(value.texts, fonts, box.width(), box.height(),
                                       {std::min(smallestText, size), size, false});
        const float free = std::max(0.0F, box.height() - text.height());
        drawText(canvas, value.style.color, fonts, box, text, box.top - std::min(free, text.size / 8),
                 alignment);
    } else if (value.texts.front().isEmpty()) {
        // Nobody has filled it in.
    } else if (value.kind == ShownValue::COMB) {
        drawComb(canvas, inner, value, fonts);
    } else {
        drawLine(canvas, box, value.texts.front(), fonts, value.style, alignment);
    }
    canvas.endTextState();
}

// --- the widget

// What viewers keep of an old look: all but the text between its marks, such as a border that is written
// nowhere else. Null when there is no such thing.
PDFSmartPtr<PDFStream> oldFrame(PDFDictionary& widget, const WidgetFrame& place, PDFDocument& document) {
    constexpr std::size_t longestLook = 1 << 20;
    constexpr std::string_view begin = "/Tx BMC", end = "EMC";
    auto* const look = entry<PDFStream>(entry<PDFDictionary>(&widget, "/AP", &document), "/N", &document);
    const std::vector<float> box =
        look ? numbersOf(look->getParam(), "/BBox", &document).value_or(std::vector<float>())
             : std::vector<float>();
    const bool isOnSide = place.rotation % 180 != 0;
    const float width = isOnSide ? place.height : place.width, height = isOnSide ? place.width : place.height;
    if (box.size() != 4 || std::abs(box[0]) + std::abs(box[1]) > 1 || std::abs(box[2] - width) > 1 ||
        std::abs(box[3] - height) > 1) {
        return nullptr;
    }
    PDFFilter filters;
    if (!look->isDecodedStream()) {
        filters.read(look->getParam());
    }
    std::vector<std::uint8_t> bytes;  // stays empty when it can't be decoded
    static_cast<void>(filters.decode(look->bytes(), bytes, longestLook));
    std::string drawing(bytes.begin(), bytes.end());
    const std::size_t from = drawing.find(begin), to = drawing.rfind(end);
    if (from == std::string::npos || to == std::string::npos || to < from) {
        return nullptr;
    }
    drawing.erase(from, to + end.size() - from);
    if (drawing.find_first_not_of(" \t\r\nqQ") == std::string::npos) {
        return nullptr;
    }
    const PDFSmartPtr<PDFDictionary> parameters(look->getParam()->clone(true).get());
    for (const char* const key : {"/Filter", "/DecodeParms", "/Matrix"}) {
        parameters->remove(key);
    }
    return makeObject<PDFStream>(parameters.get(), drawing.data(), static_cast<long>(drawing.size()));
}

void readFrame(const CBaseField& field, PDFDictionary& widget, PDFDocument& document, WidgetFrame& frame) {
    field.getBGcolor(frame.background);
    field.getBCcolor(frame.borderColor);
    const std::vector<float> border = numbersOf(&widget, "/Border", &document).value_or(std::vector<float>());
    frame.border.width = border.size() >= 3 ? border[2] : 1;
    field.getBorder(frame.border);
}

void drawField(PDFDictionary& widget, const ShownValue& value, TextFonts& fonts, PDFDocument& document) {
    PDFAcroform dictionary(PDFSmartPtr<PDFDictionary>(&widget), &document);
    const CBaseField field(&dictionary);
    PL_RectangleTD place;
    field.getRectangle(place);
    WidgetFrame frame;
    frame.width = std::abs(place.x2 - place.x1);
    frame.height = std::abs(place.y2 - place.y1);
    field.getRotate(frame.rotation);
    const PDFSmartPtr<PDFStream> old = oldFrame(widget, frame, document);
    if (!old) {
        readFrame(field, widget, document, frame);
    }
    const auto look = makeObject<PDFStream>(makeObject<PDFDictionary>().get());
    drawWidget(frame, *look, document, [&](PDFContentByte& canvas, const Box& inner) {
        if (old) {
            const PDFName name =
                canvas.getResources()->addXObject("/Frame", document.addObject(old.get()).get());
            canvas.setLiteral(name.text());
            canvas.setLiteral(" Do\n");
        }
        drawValue(canvas, inner, value, fonts);
    });
    const auto looks = makeObject<PDFDictionary>();
    looks->put("/N", document.addObject(look.get()).get());
    widget.put("/AP", looks.get());
}

// --- the form

PDFDictionary* formOf(PDFDocument& document) {
    return entry<PDFDictionary>(document.getCatalog(), "/AcroForm", &document);
}

// Some widgets don't name the field that has them, and with it their value.
void findFieldsAbove(PDFDocument& document) {
    const auto nameField = [](PDFDictionary& part, const FieldLevel& level) {
        if (level.reference && !part.getValueOf("/Parent")) {
            part.store("/Parent", level.reference->clone(true).get());
        }
    };
    if (auto* const fields = entry<PDFObjectArray>(formOf(document), "/Fields", &document)) {
        walkFields(document, *fields,
                   {[&](const FieldLevel& level, const FieldLevel* above) {
                        if (above) {
                            nameField(*level.holder, *above);
                        }
                    },
                    [&](const PDFIndirect&, PDFDictionary& field, const FieldLevel& level) {
                        nameField(field, level);
                    }});
    }
}

// Opening one takes longer than writing a value with it.
class FormFonts {
public:
    explicit FormFonts(PDFDocument& document) : document_(document) {}

    TextFonts& like(PDFDictionary* font) {
        auto known = fonts_.find(font);
        if (known == fonts_.end()) {
            const Family family = familyLike(font, document_);
            known = fonts_.try_emplace(font, family.name, family.weight).first;
        }
        return known->second;
    }

private:
    PDFDocument& document_;
    std::map<const PDFDictionary*, TextFonts> fonts_;
};

struct Drawing {
    PDFSmartPtr<PDFDictionary> widget;
    ShownValue value;
    TextFonts& fonts;

    bool hasAllCharacters() const {
        return std::ranges::all_of(value.texts,
                                   [&](const UnicodeString& text) { return fonts.haveAll(text); });
    }
};

// Nothing when there is a value that can't be written.
std::optional<std::vector<Drawing>> drawingsFor(PDFDocument& document, FormFonts& fonts) {
    std::vector<Drawing> drawings;
    std::set<const PDFDictionary*> visited;  // a widget may be listed twice
    ValueReader reader(document);
    bool isPossible = true;
    visitAnnotations(document, [&](PDFPage&, PDFObject* element) {
        const PDFSmartPtr<PDFDictionary> widget(followed(element, &document));
        if (widget && showsValue(*widget, document) && visited.insert(widget.get()).second) {
            const std::optional<ShownValue> value = reader.read(*widget);
            isPossible = value.has_value();
            if (value) {
                drawings.push_back({widget, *value, fonts.like(value->font)});
                isPossible = drawings.back().hasAllCharacters();
            }
        }
        return isPossible;
    });
    return isPossible ? std::optional(std::move(drawings)) : std::nullopt;
}

}  // namespace

bool asksForDrawing(PDFDocument& document) {
    const auto* const request = entry<PDFBoolean>(formOf(document), "/NeedAppearances", &document);
    return request && request->getValue();
}

void drawFields(PDFDocument& document) {
    if (!asksForDrawing(document)) {
        return;
    }
    findFieldsAbove(document);
    FormFonts fonts(document);
    if (const auto drawings = drawingsFor(document, fonts)) {
        for (const Drawing& drawing : *drawings) {
            drawField(*drawing.widget, drawing.value, drawing.fonts, document);
        }
        formOf(document)->remove("/NeedAppearances");
    }
}

}  // namespace PDF_Acroform
