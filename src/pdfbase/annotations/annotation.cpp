#include "pdfbase/annotations/annotation.h"

#include <algorithm>
#include <array>
#include <iterator>
#include <span>

#include "pdfbase/document/dateText.h"
#include "pdfbase/document/destinations.h"
#include "pdfbase/document/document.h"
#include "pdfbase/object/entries.h"

namespace PDF_Base {

namespace {

// The names of the subtypes, indexed by AnnotsType. Null for a type without a name.
constexpr const char* subtypes[] = {"/Link",      "/Text",   nullptr,           nullptr,      "/Stamp",
                                    "/Line",      "/Square", "/Circle",         "/StrikeOut", "/Highlight",
                                    "/Underline", "/Ink",    "/FileAttachment", "/FreeText",  "/Popup",
                                    "/Squiggly",  nullptr,   nullptr,           nullptr,      "/Widget"};
constexpr const char* highlightModes[] = {"/I", "/N", "/O", "/P"};
constexpr const char* lineStyles[] = {"/None",    "/Square",    "/Circle",
                                      "/Diamond", "/OpenArrow", "/ClosedArrow"};

const char* nameOf(std::span<const char* const> names, int value, const char* fallback) {
    return value >= 0 && value < static_cast<int>(names.size()) ? names[static_cast<std::size_t>(value)]
                                                                : fallback;
}

template <class Value>
Value valueOf(std::span<const char* const> names, const PDFName& name, Value fallback) {
    const auto found = std::find_if(names.begin(), names.end(),
                                    [&name](const char* known) { return known && name == known; });
    return found == names.end() ? fallback : static_cast<Value>(found - names.begin());
}

bool isFraction(float value) {
    return value >= 0 && value <= 1;
}

}  // namespace

PDFAnnotation::PDFAnnotation(PDFDocument* document) : PDFAnnotation(nullptr, document) {}

PDFAnnotation::PDFAnnotation(const PDFSmartPtr<PDFDictionary>& dictionary, PDFDocument* document)
    : document_(document),
      dictionary_(dictionary ? dictionary : makeObject<PDFDictionary>()),
      popup_(dictionary_->getValueOf("/Popup")) {}

PDFAnnotation::PDFAnnotation(const PDFAnnotation& other)
    : document_(other.document_), indirect_(other.indirect_), dictionary_(other.dictionary_) {}

PDFAnnotation& PDFAnnotation::operator=(const PDFAnnotation& other) {
    document_ = other.document_;
    indirect_ = other.indirect_;
    dictionary_ = other.dictionary_;
    return *this;
}

PDFAnnotation::~PDFAnnotation() = default;

int PDFAnnotation::CheckPDFVersion() const {
    return document_ ? document_->CheckDestFilePDFVersion() : 0;
}

// --- reading and writing entries

// Adds a copy of the dictionary to the document and returns its reference; null without a document.
PDFSmartPtr<PDFIndirect> PDFAnnotation::addCopy(const PDFDictionary& dictionary) {
    if (!document_) {
        return nullptr;
    }
    const auto copy = makeObject<PDFDictionary>();
    for (const auto& [key, value] : dictionary.entries()) {
        copy->put(key, value->clone(true));
    }
    return document_->addObject(copy.get());
}

// Returns how many numbers were read.
std::size_t PDFAnnotation::getNumbers(const PDFName& key, std::initializer_list<float*> numbers) const {
    return readNumbers(dictionary_->getValueOf(key), {numbers.begin(), numbers.size()}, document_);
}

void PDFAnnotation::setDate(const PDFName& key, const B_DateDic& date) {
    if (PdfCommon::isValidDate(date) && date != B_DateDic()) {
        dictionary_->put(key, new PDFString(std::string_view(PdfCommon::dateText(date))));
    }
}

void PDFAnnotation::getDate(const PDFName& key, B_DateDic& date) const {
    if (const auto* const string = entry<PDFString>(dictionary_.get(), key, document_)) {
        PdfCommon::readDate(dateIn(*string), PdfCommon::DateReading::CAREFUL, date);
    }
}

void PDFAnnotation::setText(const PDFName& key, const char16_t* text, int count) {
    if (!text || count <= 0) {
        return;
    }
    const char16_t* const end = std::find(text, text + count, u'\0');
    if (end != text) {
        dictionary_->put(key, new PDFString(text, static_cast<int>(end - text)));
    }
}

void PDFAnnotation::getText(const PDFName& key, char16_t* buffer, int size) const {
    const auto* const string = entry<PDFString>(dictionary_.get(), key, document_);
    if (string && buffer && size > 0) {
        const std::u16string text = string->text();
        const std::size_t count = std::min(text.size() + 1, static_cast<std::size_t>(size));
        std::copy_n(text.c_str(), count, buffer);
    }
}

void PDFAnnotation::setText(const PDFName& key, std::u16string_view text) {
    if (text.empty()) {
        dictionary_->remove(key);
        return;
    }
    dictionary_->put(key, textForFile(text).get());
}

// --- the entries

void PDFAnnotation::setType() {
    dictionary_->put("/Type", new PDFName("/Annot"));
}

void PDFAnnotation::setSubtype(AnnotsType type) {
    if (const char* const name = nameOf(subtypes, type, nullptr)) {
        dictionary_->put("/Subtype", new PDFName(name));
    }
}

void PDFAnnotation::getSubtype(AnnotsType& type) const {
    if (const auto* const name = entry<PDFName>(dictionary_.get(), "/Subtype", document_)) {
        type = valueOf(subtypes, *name, ANNOT_OTHER);
        if (type == ANNOT_WIDGET) {
            type = ANNOT_OTHER;
        }
    }
}

void PDFAnnotation::setValue(const PDFName& name, PDFObject* value, bool markModified) {
    dictionary_->setValue(name, value, markModified);
}

void PDFAnnotation::clear() {
    dictionary_->clear();
}

void PDFAnnotation::setBS(const PDFDictionary& borderStyle) {
    if (const auto reference = addCopy(borderStyle)) {
        dictionary_->put("/BS", reference);
    }
}

void PDFAnnotation::setAction(const PDFDictionary& action) {
    if (const auto reference = addCopy(action)) {
        dictionary_->put("/A", reference);
    }
}

void PDFAnnotation::setFS(const PDFDictionary& fileSpecification) {
    if (const auto reference = addCopy(fileSpecification)) {
        dictionary_->put("/FS", reference);
    }
}

void PDFAnnotation::getBS(PDFDictionary*& borderStyle) const {
    if (auto* const found = entry<PDFDictionary>(dictionary_.get(), "/BS", document_)) {
        borderStyle = found;
    }
}

void PDFAnnotation::getAction(PDFDictionary*& action) const {
    if (auto* const found = entry<PDFDictionary>(dictionary_.get(), "/A", document_)) {
        action = found;
    }
}

void PDFAnnotation::getFS(PDFDictionary*& fileSpecification) const {
    if (auto* const found = entry<PDFDictionary>(dictionary_.get(), "/FS", document_)) {
        fileSpecification = found;
    }
}

void PDFAnnotation::setColor(float red, float green, float blue) {
    if (isFraction(red) && isFraction(green) && isFraction(blue)) {
        putNumbers(*dictionary_, "/C", {red, green, blue});
    }
}

void PDFAnnotation::getColor(float& red, float& green, float& blue) const {
    getNumbers("/C", {&red, &green, &blue});
}

void PDFAnnotation::getColor(PDFColor& color) const {
    PDFColor read;
    if (getNumbers("/C", {&read.red, &read.green, &read.blue}) == 3) {
        color = read;
    }
}

void PDFAnnotation::setIC(float red, float green, float blue) {
    putNumbers(*dictionary_, "/IC", {red, green, blue});
}

void PDFAnnotation::getIC(float& red, float& green, float& blue) const {
    getNumbers("/IC", {&red, &green, &blue});
}

void PDFAnnotation::setCA(float opacity) {
    if (isFraction(opacity)) {
        dictionary_->setValue("/CA", opacity);
    }
}

void PDFAnnotation::getCA(float& opacity) const {
    if (const auto* const number = numberIn(dictionary_->getValueOf("/CA"))) {
        opacity = number->getReal();
    }
}

void PDFAnnotation::setRect(float left, float bottom, float right, float top) {
    putNumbers(*dictionary_, "/Rect", {left, bottom, right, top});
}

void PDFAnnotation::getRect(float& left, float& bottom, float& right, float& top) const {
    getNumbers("/Rect", {&left, &bottom, &right, &top});
}

void PDFAnnotation::setL(float startX, float startY, float endX, float endY) {
    putNumbers(*dictionary_, "/L", {startX, startY, endX, endY});
}

void PDFAnnotation::getL(float& startX, float& startY, float& endX, float& endY) const {
    getNumbers("/L", {&startX, &startY, &endX, &endY});
}

void PDFAnnotation::setQuadPoints(float x1, float y1, float x2, float y2, float x3, float y3, float x4,
                                  float y4) {
    putNumbers(*dictionary_, "/QuadPoints", {x1, y1, x2, y2, x3, y3, x4, y4});
}

void PDFAnnotation::getQuadPoints(float& x1, float& y1, float& x2, float& y2, float& x3, float& y3, float& x4,
                                  float& y4) const {
    getNumbers("/QuadPoints", {&x1, &y1, &x2, &y2, &x3, &y3, &x4, &y4});
}

void PDFAnnotation::setLE(const LineStyle& start, const LineStyle& end) {
    const auto array = makeObject<PDFObjectArray>();
    for (const LineStyle style : {start, end}) {
        storeIn(*array, new PDFName(nameOf(lineStyles, style, "/None")));
    }
    dictionary_->put("/LE", array);
}

void PDFAnnotation::getLE(LineStyle& start, LineStyle& end) const {
    const auto* const array = entry<PDFObjectArray>(dictionary_.get(), "/LE", document_);
    for (std::size_t i = 0; array && i < std::min<std::size_t>(2, array->elements.size()); ++i) {
        const auto* const name = objectAs<PDFName>(array->elements[i].get());
        if (!name) {
            return;
        }
        (i == 0 ? start : end) = valueOf(lineStyles, *name, LINE_END_NONE);
    }
}

void PDFAnnotation::setInkList(const PDFSmartPtr<PDFObjectArray>& strokes) {
    dictionary_->put("/InkList", strokes.get());
}

void PDFAnnotation::getInkList(PDFSmartPtr<PDFObjectArray>& strokes) const {
    if (document_) {
        strokes = entry<PDFObjectArray>(dictionary_.get(), "/InkList", document_);
    }
}

void PDFAnnotation::setBorder(const PDFSmartPtr<PDFObjectArray>& border) {
    dictionary_->put("/Border", border.get());
}

void PDFAnnotation::getBorder(PDFSmartPtr<PDFObjectArray>& border) const {
    if (document_) {
        border = entry<PDFObjectArray>(dictionary_.get(), "/Border", document_);
    }
}

// A value with a flag that isn't known changes nothing. Callers rely on it.
void PDFAnnotation::setF(unsigned flags) {
    constexpr unsigned allKnown = 511;
    if (flags <= allKnown) {
        dictionary_->setValue("/F", static_cast<int>(flags));
    }
}

void PDFAnnotation::getF(unsigned& flags) const {
    if (const auto* const number = numberIn(dictionary_->getValueOf("/F"))) {
        flags = static_cast<unsigned>(number->getInt());
    }
}

void PDFAnnotation::setOpen(bool isOpen) {
    dictionary_->setValue("/Open", isOpen);
}

void PDFAnnotation::getOpen(bool& isOpen) const {
    if (const auto* const value = entry<PDFBoolean>(dictionary_.get(), "/Open", document_)) {
        isOpen = value->getValue();
    }
}

void PDFAnnotation::setH(const HighlightMode& mode) {
    dictionary_->put("/H", new PDFName(nameOf(highlightModes, mode, "/N")));
}

void PDFAnnotation::getH(HighlightMode& mode) const {
    if (const auto* const name = entry<PDFName>(dictionary_.get(), "/H", document_)) {
        mode = valueOf(highlightModes, *name, HIGHLIGHT_NONE);
    }
}

void PDFAnnotation::setName(const char* name) {
    if (name) {
        dictionary_->put("/Name", new PDFName(name));
    }
}

const char* PDFAnnotation::getName() const {
    const auto* const name = entry<PDFName>(dictionary_.get(), "/Name", document_);
    return name ? name->getName() : nullptr;
}

void PDFAnnotation::setMDate(const B_DateDic& date) {
    setDate("/M", date);
}

void PDFAnnotation::getMDate(B_DateDic& date) const {
    getDate("/M", date);
}

void PDFAnnotation::setCreationDate(const B_DateDic& date) {
    setDate("/CreationDate", date);
}

void PDFAnnotation::getCreationDate(B_DateDic& date) const {
    getDate("/CreationDate", date);
}

std::u16string PDFAnnotation::getContents() const {
    return textOf(dictionary_.get(), "/Contents", document_).value_or(std::u16string());
}

void PDFAnnotation::setContents(std::u16string_view text) {
    setText("/Contents", text);
}

void PDFAnnotation::setContents(const char16_t* text, int count) {
    setText("/Contents", text, count);
}

void PDFAnnotation::getContents(char16_t* buffer, int size) const {
    getText("/Contents", buffer, size);
}

std::u16string PDFAnnotation::getT() const {
    return textOf(dictionary_.get(), "/T", document_).value_or(std::u16string());
}

void PDFAnnotation::setT(std::u16string_view text) {
    setText("/T", text);
}

void PDFAnnotation::setT(const char16_t* text, int count) {
    setText("/T", text, count);
}

void PDFAnnotation::getT(char16_t* buffer, int size) const {
    getText("/T", buffer, size);
}

std::u16string PDFAnnotation::getSubj() const {
    return textOf(dictionary_.get(), "/Subj", document_).value_or(std::u16string());
}

void PDFAnnotation::setSubj(std::u16string_view text) {
    setText("/Subj", text);
}

void PDFAnnotation::setSubj(const char16_t* text, int count) {
    setText("/Subj", text, count);
}

void PDFAnnotation::getSubj(char16_t* buffer, int size) const {
    getText("/Subj", buffer, size);
}

void PDFAnnotation::setPopup(const PDFDictionary& popup) {
    if (!popup_) {
        popup_ = addCopy(popup);
        if (popup_ && pageArray_) {
            appendTo(*pageArray_, popup_->clone(true));
        }
    }
    if (popup_) {
        dictionary_->put("/Popup", popup_->clone(true));
    }
}

void PDFAnnotation::getPopup(PDFDictionary*& popup) const {
    popup = document_ ? followed<PDFDictionary>(popup_.get(), document_) : nullptr;
}

void PDFAnnotation::getPopup(PDFIndirect*& popup) const {
    popup = popup_.get();
}

void PDFAnnotation::setPopupParent(const PDFIndirect& annotation) {
    dictionary_->put("/Parent", new PDFIndirect(annotation));
}

void PDFAnnotation::setV(const PDFIndirect& signature) {
    dictionary_->put("/FT", new PDFName("/Sig"));
    dictionary_->put("/V", new PDFIndirect(signature));
}

// --- destinations

// The value of `key`, or that of `otherKey` when there is none.
PDFObject* PDFAnnotation::firstOf(const char* key, const char* otherKey) const {
    PDFObject* const value = entry(dictionary_.get(), key, document_);
    return value ? value : entry(dictionary_.get(), otherKey, document_);
}

void PDFAnnotation::getDestArr(PDFSmartPtr<PDFObjectArray>& destination) const {
    if (auto* const action = entry<PDFDictionary>(dictionary_.get(), "/A", document_)) {
        destination = destinationArray(document_, action);
        return;
    }
    PDFObject* const value = firstOf("/D", "/Dest");
    PDFObject* const named = findNamedDestination(document_, value);
    if (named || objectAs<PDFDictionary>(value) || objectAs<PDFObjectArray>(value)) {
        destination = destinationArray(document_, named ? named : value);
    }
}

void PDFAnnotation::getDest(PDFObject*& destination) const {
    if (!document_) {
        return;
    }
    PDFObject* const value = firstOf("/Dest", "/D");
    PDFObject* const named = findNamedDestination(document_, value);
    if (named || objectAs<PDFDictionary>(value)) {
        destination = named ? named : value;
    }
}

void PDFAnnotation::translateDest(PDFObject*& destination) {
    getDest(destination);
    PDFObject* const named = findNamedDestination(document_, firstOf("/Dest", "/D"));
    if (auto* const array = destinationArray(document_, named)) {
        dictionary_->put(entry(dictionary_.get(), "/Dest", document_) ? "/Dest" : "/D", array->clone(true));
    }
}

}  // namespace PDF_Base
