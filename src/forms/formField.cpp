// The properties that all kinds of fields have, as entries of the widget's and the field's dictionaries.

#include "forms/formField.h"

#include <algorithm>
#include <array>
#include <span>
#include <string_view>
#include <vector>

#include "forms/fewNumbers.h"
#include "forms/textStyle.h"
#include "pdfbase/document/archiveMetadata.h"
#include "pdfbase/document/document.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/numberText.h"
#include "pdfbase/object/unsharedEntries.h"

namespace PDF_Acroform {

using namespace PDF_Base;

namespace {

// The names of the border styles. The index is the PL_BorderSubtype.
constexpr std::array<std::string_view, 5> borderStyles = {"/S", "/D", "/B", "/I", "/U"};

std::vector<float> components(const PL_ColorTD& color) {
    switch (color.type) {
        case COLOR_GRAY:
            return {color.c1};
        case COLOR_RGB:
            return {color.c1, color.c2, color.c3};
        case COLOR_CMYK:
            return {color.c1, color.c2, color.c3, color.c4};
        default:
            return {};
    }
}

bool readInteger(PDFObject* object, int& value) {
    const PDFNumeric* const number = numberIn(object);
    if (number) {
        value = static_cast<int>(number->getInt());
    }
    return number != nullptr;
}

// Writes ASCII letters as single bytes, because some programs can't read a field's name in UTF-16. They would
// give the same name to a field of their own.
PDFString* storedName(std::u16string_view name) {
    const bool isAscii = std::ranges::all_of(name, [](char16_t unit) { return unit >= ' ' && unit <= '~'; });
    return isAscii ? new PDFString(std::string_view(std::string(name.begin(), name.end())))
                   : new PDFString(name);
}

// Removes the entry when the value is 0, because a missing entry means 0.
void putInteger(PDFDictionary& dictionary, const char* key, int value) {
    if (value == 0) {
        dictionary.remove(key);
    } else {
        dictionary.setValue(key, value);
    }
}

}  // namespace

CBaseField::~CBaseField() = default;

void CBaseField::buildAppearance() {}

int CBaseField::getKind() const {
    return OTHER;
}

PDFDictionary& CBaseField::fieldDictionary() const {
    PDFDictionary& widget = *field_->getAcroformDic();
    auto* const above = entry<PDFDictionary>(&widget, "/Parent", field_->getDoc());
    return above && !widget.getValueOf("/T") ? *above : widget;
}

PDFDictionary& CBaseField::ownDictionary(const char* key) {
    return unsharedDictionary(*field_->getAcroformDic(), key, field_->getDoc());
}

// --- name

bool CBaseField::getTcontents(PDFString& name) const {
    const auto* const found = objectAs<PDFString>(field_->getContents("/T"));
    if (found) {
        name = *found;
    }
    return found != nullptr;
}

void CBaseField::setTcontents(const PDFString& name) {
    auto* const present = objectAs<PDFString>(field_->getContents("/T"));
    const std::u16string wanted = name.text();
    if (present && present->text() == wanted) {
        return;
    }
    PDFDictionary& field = fieldDictionary();
    const PDFSmartPtr<PDFString> own(entry(&field, "/T", field_->getDoc()));
    std::u16string_view stored = wanted;
    if (present && own && present != own.get()) {
        const std::u16string before = present->text();
        const std::u16string_view above = std::u16string_view(before).substr(
            0, before.size() - std::min(before.size(), own->text().size()));
        if (stored.starts_with(above)) {
            stored.remove_prefix(above.size());
        }
        // getContents() keeps the full name in `present`, and returns the same object next time.
        present->putUniStr(wanted.data(), static_cast<long>(wanted.size()));
    }
    field.put("/T", storedName(stored));
}

// --- place and flags

bool CBaseField::getRectangle(PL_RectangleTD& rectangle) const {
    PL_RectangleTD found;
    const bool isComplete = field_->getRect(found.x1, found.y1, found.x2, found.y2);
    if (isComplete) {
        rectangle = found;
    }
    return isComplete;
}

void CBaseField::setRectangle(const PL_RectangleTD& rectangle, bool) {
    const auto [left, right] = std::minmax(rectangle.x1, rectangle.x2);
    const auto [bottom, top] = std::minmax(rectangle.y1, rectangle.y2);
    PL_RectangleTD present;
    if (!getRectangle(present) || std::minmax(present.x1, present.x2) != std::minmax(left, right) ||
        std::minmax(present.y1, present.y2) != std::minmax(bottom, top)) {
        field_->setRect(left, bottom, right, top);
    }
}

bool CBaseField::getFflag(int& flags) const {
    return readInteger(field_->getContents("/F"), flags);
}

// PDF/A forbids fields that people can't see on the screen or on paper. So this function doesn't hide a
// visible field of a PDF/A document. A field that is already hidden can stay hidden.
void CBaseField::setFflag(int flags) {
    constexpr int hidden = 2, print = 4, noView = 32;
    int present = 0;
    getFflag(present);
    const bool staysHidden = (flags & present & (hidden | noView)) != 0;
    if (!staysHidden && field_->getDoc() && archivePart(*field_->getDoc()) != 0) {
        flags = (flags & ~(invisible | hidden | noView)) | print;
    }
    putInteger(*field_->getAcroformDic(), "/F", flags);
}

bool CBaseField::getFfflag(int& flags) const {
    return readInteger(entry(&fieldDictionary(), "/Ff", field_->getDoc()), flags);
}

void CBaseField::setFfflag(int flags) {
    putInteger(fieldDictionary(), "/Ff", flags);
}

// --- looks

PDFDictionary& CBaseField::looks() const {
    return drawnLooks_ ? *drawnLooks_ : *field_->getAcroformDic();
}

bool CBaseField::getColor(const char* key, PL_ColorTD& color) const {
    auto* const colors = entry<PDFDictionary>(&looks(), "/MK", field_->getDoc());
    const PL_ColorTD found = rgb(fewNumbers(colors, key, field_->getDoc()));
    if (found.type != COLOR_NONE) {
        color = found;
    }
    return found.type != COLOR_NONE;
}

void CBaseField::setColor(const char* key, const PL_ColorTD& color) {
    const std::vector<float> values = components(color);
    PDFDictionary& colors = unsharedDictionary(looks(), "/MK", field_->getDoc());
    if (values.empty()) {
        colors.remove(key);
    } else {
        putNumbers(colors, key, values);
    }
}

bool CBaseField::getBGcolor(PL_ColorTD& color) const {
    return getColor("/BG", color);
}

void CBaseField::setBGcolor(const PL_ColorTD& color) {
    setColor("/BG", color);
}

bool CBaseField::getBCcolor(PL_ColorTD& color) const {
    return getColor("/BC", color);
}

void CBaseField::setBCcolor(const PL_ColorTD& color) {
    setColor("/BC", color);
}

bool CBaseField::getBorder(PL_BorderTD& border) const {
    auto* const style = entry<PDFDictionary>(&looks(), "/BS", field_->getDoc());
    if (!style) {
        return false;
    }
    const std::string name = nameOf(style, "/S", field_->getDoc()).value_or("/S");
    const auto known = std::find(borderStyles.begin(), borderStyles.end(), name);
    border = PL_BorderTD();
    border.width = static_cast<float>(numberOf(style, "/W", field_->getDoc()).value_or(1));
    border.subtype = border.width == 0             ? BORDER_OFF
                     : known == borderStyles.end() ? BORDER_SOLID
                                                   : PL_BorderSubtype(known - borderStyles.begin());
    border.pattern.dashes = fewNumbers(style, "/D", field_->getDoc());
    return true;
}

void CBaseField::setBorder(const PL_BorderTD& border) {
    const bool isDrawn = border.subtype >= BORDER_SOLID && border.subtype <= BORDER_UNDERLINED;
    PDFDictionary& style = unsharedDictionary(looks(), "/BS", field_->getDoc());
    style.clear();
    style.setValue("/W", isDrawn ? std::max(border.width, 0.0F) : 0.0F);
    if (isDrawn) {
        style.put("/S", new PDFName(std::string(borderStyles[static_cast<std::size_t>(border.subtype)])));
        if (!border.pattern.dashes.empty()) {
            putNumbers(style, "/D", border.pattern.dashes);
        }
    }
}

bool CBaseField::getFont(PL_uFontTD& font) const {
    const auto* const text = entry<PDFString>(&looks(), "/DA", field_->getDoc());
    const auto style = text ? readTextStyle(text->bytes()) : std::nullopt;
    if (!style) {
        return false;
    }
    font = PL_uFontTD();
    font.weight = 400;
    font.size = style->size;
    font.color = style->color;
    if (!style->font.empty()) {
        font.name.putString(style->font == "/Helv" ? "Helvetica" : std::string_view(style->font).substr(1));
    }
    return true;
}

void CBaseField::setFont(const PL_uFontTD& font) {
    fontFamily_ = font.name.text();
    fontWeight_ = font.weight;
    std::string text = "/Helv " + numberText(std::max(font.size, 0.0F)) + " Tf";
    std::vector<float> color = components(font.color);
    if (color.empty()) {
        color = {0};
    }
    for (const float component : color) {
        text += ' ' + numberText(component);
    }
    const auto* const used = std::ranges::find(colorOperators, color.size(), &ColorOperator::components);
    text += ' ';
    text += used->name;
    looks().put("/DA", new PDFString(std::string_view(text)));
}

bool CBaseField::getRotate(int& degrees) const {
    auto* const turned = entry<PDFDictionary>(&looks(), "/MK", field_->getDoc());
    return turned && readInteger(entry(turned, "/R", field_->getDoc()), degrees);
}

void CBaseField::setRotate(int degrees) {
    putInteger(unsharedDictionary(looks(), "/MK", field_->getDoc()), "/R", degrees);
}

}  // namespace PDF_Acroform
