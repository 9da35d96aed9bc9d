// All values are read before the first one is drawn, because the form may have to stay as it is.

#include "forms/fieldDrawing.h"

#include <algorithm>
#include <map>
#include <set>
#include <sstream>
#include <utility>

#include "contents/contentWriter.h"
#include "forms/fewNumbers.h"
#include "forms/lookText.h"
#include "forms/shownValue.h"
#include "forms/valueDrawing.h"
#include "pdfbase/document/document.h"
#include "pdfbase/fields/acroformList.h"
#include "pdfbase/fields/fieldTree.h"
#include "pdfbase/fields/inheritedEntry.h"
#include "pdfbase/fields/signatureSearch.h"
#include "pdfbase/fonts/font.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/page/pageResources.h"

namespace PDF_Acroform {

using namespace PDF_Base;
using icu::UnicodeString;

namespace {

// --- fonts

struct Family {
    std::u16string name;
    int weight;
};

// Returns a font family that looks like this font of the form. The standard fonts can't be embedded, so
// families with the same look take their place.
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

// --- the widget

// The part of a field's look that is drawn before the text, such as a border that the field describes nowhere
// else. The result is empty when there is no such part, when it shows nothing, and when it is very long or
// damaged.
std::string beforeText(const std::string& look) {
    constexpr std::size_t longest = 1 << 12;  // thousands of fields may share one look, and each gets a copy
    const std::size_t end = look.find("/Tx BMC");
    if (end == std::string::npos || end > longest) {
        return {};
    }
    std::string frame = look.substr(0, end);
    std::istringstream words(frame);
    int savedStates = 0;
    bool isSeen = false;
    for (std::string word; words >> word && savedStates >= 0;) {
        savedStates += word == "q" ? 1 : word == "Q" ? -1 : 0;
        isSeen |= isPaintingOperator(word);
    }
    for (; savedStates > 0; --savedStates) {
        frame += " Q";
    }
    return isSeen && savedStates == 0 ? frame : std::string();
}

// The results of oldFrame() for the looks that were read.
using OldFrames = std::map<const PDFStream*, PDFSmartPtr<PDFIndirect>>;

// The part of the old look that is drawn before the text, as a form XObject of its own. Null when there is
// none, or when it doesn't fit the widget. Each look is read only once, because thousands of fields may share
// a large one.
PDFSmartPtr<PDFIndirect> oldFrame(PDFDictionary& widget, const WidgetFrame& place, OldFrames& frames,
                                  PDFDocument& document) {
    constexpr std::size_t longestLook = 1 << 16;
    auto* const look = entry<PDFStream>(entry<PDFDictionary>(&widget, "/AP", &document), "/N", &document);
    const std::vector<float> box =
        look ? edgesOf(look->getParam(), "/BBox", &document) : std::vector<float>();
    const bool isOnSide = place.rotation % 180 != 0;
    const float width = isOnSide ? place.height : place.width, height = isOnSide ? place.width : place.height;
    if (box.size() != 4 || std::abs(box[0]) + std::abs(box[1]) > 1 || std::abs(box[2] - width) > 1 ||
        std::abs(box[3] - height) > 1) {
        return nullptr;
    }
    const auto [known, isNew] = frames.try_emplace(look);
    if (!isNew) {
        return known->second;
    }
    const std::string drawing = beforeText(contentOf(*look, longestLook).value_or(""));
    if (drawing.empty()) {
        return nullptr;
    }
    const PDFSmartPtr<PDFDictionary> parameters(look->getParam()->clone(true).get());
    for (const char* const key : {"/Filter", "/DecodeParms", "/Matrix"}) {
        parameters->remove(key);
    }
    const auto frame =
        makeObject<PDFStream>(parameters.get(), drawing.data(), static_cast<long>(drawing.size()));
    return known->second = document.addObject(frame.get());
}

// Draws a new look and returns the reference to it.
PDFSmartPtr<PDFIndirect> draw(const WidgetFrame& frame, PDFIndirect* oldFrame, const ShownValue& value,
                              TextFonts& fonts, PDFDocument& document) {
    const auto look = makeObject<PDFStream>(makeObject<PDFDictionary>().get());
    drawWidget(frame, *look, document, [&](PDFContentByte& canvas, const Box& inner) {
        if (oldFrame) {
            const PDFName name = canvas.getResources()->addXObject("/Frame", oldFrame);
            canvas.setLiteral(name.text());
            canvas.setLiteral(" Do\n");
        }
        drawValue(canvas, oldFrame ? inner.inset(frame.border.width) : inner, value, fonts);
    });
    return document.addObject(look.get());
}

// `fonts` may be null for a look that stays.
void drawField(PDFDictionary& widget, ShownValue value, TextFonts* fonts, OldFrames& oldFrames,
               PDFDocument& document) {
    if (value.kind == ShownValue::MARK && !value.chosenState.empty()) {
        const std::string state = value.isChosen[0] ? value.chosenState : "/Off";
        if (nameOf(&widget, "/AS", &document) != state) {
            putName(widget, "/AS", state);
        }
    }
    // When it isn't certain which state a button has, its looks are still the right ones.
    if (value.outcome == ShownValue::STAYS || (value.outcome == ShownValue::UNCERTAIN && value.hasStates)) {
        // Some viewers show no button whose list of looks is an object of its own.
        auto* const looks = entry<PDFDictionary>(&widget, "/AP", &document);
        if (value.hasStates && objectAs<PDFIndirect>(looks->getValueOf("/N"))) {
            const auto states = makeObject<PDFDictionary>();
            for (const auto& [name, look] : entry<PDFDictionary>(looks, "/N", &document)->entries()) {
                if (objectAs<PDFIndirect>(look.get())) {
                    states->put(name, look->clone(true).get());
                }
            }
            looks->put("/N", states.get());
        }
        return;
    }
    PDFAcroform dictionary(PDFSmartPtr<PDFDictionary>(&widget), &document);
    WidgetFrame frame = frameOf(CBaseField(&dictionary));
    // The old look of a list may have its mark in front of the text, on a row that is no longer chosen.
    const PDFSmartPtr<PDFIndirect> old =
        value.kind == ShownValue::LIST ? nullptr : oldFrame(widget, frame, oldFrames, document);
    if (old) {
        const float widest = std::min(frame.width, frame.height) / 4;
        frame.border.width =
            frame.borderColor.type == COLOR_NONE ? 0 : std::clamp(frame.border.width, 0.0F, widest);
        frame.background = frame.borderColor = PL_ColorTD();
    }
    if (value.kind == ShownValue::MARK && !value.isChosen[0] && !value.looksChosen &&
        frame.background.type == COLOR_NONE && frame.borderColor.type == COLOR_NONE) {
        return;  // the widget shows nothing
    }
    const auto looks = makeObject<PDFDictionary>();
    if (value.kind == ShownValue::MARK) {
        const auto states = makeObject<PDFDictionary>();
        for (const bool isChosen : {false, true}) {
            value.isChosen[0] = isChosen;
            states->put(isChosen ? value.chosenState : "/Off",
                        draw(frame, nullptr, value, *fonts, document).get());
        }
        looks->put("/N", states.get());
    } else {
        looks->put("/N", draw(frame, old.get(), value, *fonts, document).get());
    }
    widget.put("/AP", looks.get());
}

// --- the form

PDFDictionary* formOf(PDFDocument& document) {
    return entry<PDFDictionary>(document.getCatalog(), "/AcroForm", &document);
}

// Keeps the fonts open, because opening a font takes longer than writing a value with it. Each field may
// name a font of its own, but most of these fonts are of the same family.
class FormFonts {
public:
    explicit FormFonts(PDFDocument& document) : document_(document) {}

    TextFonts& like(PDFDictionary* font) {
        auto known = families_.find(font);
        if (known == families_.end()) {
            known = families_.emplace(font, familyLike(font, document_)).first;
        }
        const Family& family = known->second;
        constexpr bool italic = false, isForFields = true;
        return fonts_
            .try_emplace({family.name, family.weight}, family.name, family.weight, italic, isForFields)
            .first->second;
    }

private:
    PDFDocument& document_;
    std::map<const PDFDictionary*, Family> families_;
    std::map<std::pair<std::u16string, int>, TextFonts> fonts_;
};

struct Drawing {
    PDFSmartPtr<PDFDictionary> widget;
    std::optional<ShownValue> value;  // nothing when the values of the form are too large together
    TextFonts* fonts = nullptr;       // stays null when the look does: searching for fonts takes time
    bool hasAllLetters = true;        // whether there are fonts for the whole value

    bool isCertain() const { return value && hasAllLetters && value->outcome != ShownValue::UNCERTAIN; }
};

Drawing drawingOf(const PDFSmartPtr<PDFDictionary>& widget, ValueReader& reader, FormFonts& fonts) {
    Drawing drawing{widget, reader.read(*widget)};
    if (drawing.value && drawing.value->outcome != ShownValue::STAYS) {
        drawing.fonts = &fonts.like(drawing.value->font);
        drawing.hasAllLetters = std::ranges::all_of(drawing.value->texts, [&](const UnicodeString& text) {
            return drawing.fonts->missingFrom(text).isEmpty();
        });
    }
    return drawing;
}

// Returns the drawings of all fields of the form, or nothing when it has to stay as it is.
std::optional<std::vector<Drawing>> drawingsFor(PDFDocument& document, FormFonts& fonts,
                                                UncertainForm uncertain) {
    std::vector<Drawing> drawings;
    std::set<const PDFDictionary*> visited;  // a widget may be listed twice
    ValueReader reader(document);
    bool mayDraw = true;
    visitAnnotations(document, [&](PDFPage&, PDFObject* element) {
        const PDFSmartPtr<PDFDictionary> widget(followed(element, &document));
        if (widget && showsValue(*widget, document) && visited.insert(widget.get()).second) {
            drawings.push_back(drawingOf(widget, reader, fonts));
            mayDraw = drawings.back().isCertain() || uncertain == UncertainForm::DRAWN;
        }
        return mayDraw;
    });
    return mayDraw ? std::optional(std::move(drawings)) : std::nullopt;
}

}  // namespace

bool asksForDrawing(PDFDocument& document) {
    const auto* const request = entry<PDFBoolean>(formOf(document), "/NeedAppearances", &document);
    return request && request->getValue();
}

bool isDrawnFromXml(PDFDocument& document) {
    const auto* const request = entry<PDFBoolean>(document.getCatalog(), "/NeedsRendering", &document);
    if (!request || !request->getValue() || !entry(formOf(document), "/XFA", &document)) {
        return false;
    }
    PDFAcroformList fields(&document);
    fields.init();
    return std::all_of(fields.begin(0), fields.end(0), [](const PDFAcroform* field) {
        float x1 = 0, y1 = 0, x2 = 0, y2 = 0;
        static_cast<void>(field->getRect(x1, y1, x2, y2));
        return field->getAcroformType() == FIELD_SIGNATURE && x1 == 0 && y1 == 0 && x2 == 0 && y2 == 0;
    });
}

bool hasValues(PDFDocument& document) {
    const auto* const fields = entry<PDFObjectArray>(formOf(document), "/Fields", &document);
    return fields && !std::ranges::all_of(fields->elements, [&](const auto& field) {
               return nameOf(followed<PDFDictionary>(field.get(), &document), "/FT", &document) == "/Sig";
           });
}

DrawnForm drawFields(PDFDocument& document, UncertainForm uncertain) {
    DrawnForm result;
    if (!asksForDrawing(document)) {
        return result;
    }
    findFieldsAbove(document);
    FormFonts fonts(document);
    if (const auto drawings = drawingsFor(document, fonts, uncertain)) {
        OldFrames oldFrames;
        for (const Drawing& drawing : *drawings) {
            if (drawing.value && drawing.hasAllLetters) {
                drawField(*drawing.widget, *drawing.value, drawing.fonts, oldFrames, document);
                result.hasStoredValues |= drawing.value->outcome == ShownValue::UNCERTAIN;
            } else if (drawing.value) {
                drawing.widget->remove("/AP");  // it may show an older value
            }
            if (!drawing.value || !drawing.hasAllLetters) {
                const auto* const name = inheritedEntry<PDFString>(drawing.widget.get(), "/T", &document);
                result.undrawnFields.push_back(name ? name->text() : std::u16string());
            }
        }
        formOf(document)->remove("/NeedAppearances");
    }
    return result;
}

}  // namespace PDF_Acroform
