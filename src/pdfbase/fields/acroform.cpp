// Typed access to the keys of a field's dictionary, and to the values that the field takes over from the
// field above.

#include "pdfbase/fields/acroform.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <string_view>

#include "pdfbase/document/document.h"
#include "pdfbase/document/documentState.h"
#include "pdfbase/fields/fieldName.h"
#include "pdfbase/object/entries.h"

namespace PDF_Base {

namespace {

struct TypeName {
    PL_AcroFormType type;
    std::string_view name;
};
// When a name is read, the first type that has it counts.
constexpr TypeName typeNames[] = {
    {FIELD_TEXT, "/Tx"},          {FIELD_BUTTON, "/Btn"}, {PL_AcroFormType(3), "/Btn"},
    {PL_AcroFormType(4), "/Btn"}, {FIELD_CHOICE, "/Ch"},  {PL_AcroFormType(6), "/Ch"},
    {FIELD_SIGNATURE, "/Sig"},
};

// The names stand in the order of PL_HighlightMode.
constexpr std::array<std::string_view, 4> highlightNames = {"/I", "/N", "/O", "/P"};

}  // namespace

PDFAcroform::PDFAcroform(PDFDocument* document) : PDFAcroform(nullptr, document) {}

PDFAcroform::PDFAcroform(PDFSmartPtr<PDFDictionary> dictionary, PDFDocument* document)
    : document_(document), dictionary_(dictionary ? std::move(dictionary) : makeObject<PDFDictionary>()) {}

PDFAcroform::PDFAcroform(const PDFAcroform& other)
    : document_(other.document_),
      page_(other.page_),
      pageNumber_(other.pageNumber_),
      reference_(other.reference_),
      dictionary_(other.dictionary_) {}

PDFAcroform& PDFAcroform::operator=(const PDFAcroform& other) {
    if (this != &other) {
        document_ = other.document_;
        page_ = other.page_;
        pageNumber_ = other.pageNumber_;
        reference_ = other.reference_;
        dictionary_ = other.dictionary_;
        above_ = KidsContent();
    }
    return *this;
}

PDFAcroform::~PDFAcroform() = default;

void PDFAcroform::setKidsContent(const KidsContent& content) {
    above_ = content;
    above_.state = 1;
}

void PDFAcroform::setPageIndirect(PDFIndirect* page) {
    page_ = page;
    PDFDocImpl* const document = document_ ? document_->getDocImpl() : nullptr;
    pageNumber_ =
        document && page ? document->outline.pageNumbers.find(*document, page->getReference(), document) : 0;
}

void PDFAcroform::getParent() {
    setPageIndirect(objectAs<PDFIndirect>(dictionary_->getValueOf("/P")));
}

void PDFAcroform::setParent() {
    dictionary_->put("/P", page_.get());
}

// --- typed keys

void PDFAcroform::setType() {
    dictionary_->setValue("/Type", "/Annot", true);
}

void PDFAcroform::setSubtype() {
    dictionary_->setValue("/Subtype", "/Widget", true);
}

void PDFAcroform::setFT(const PL_AcroFormType& type) {
    dictionary_->setValue("/FT", parseAcroformType(type).c_str(), true);
}

bool PDFAcroform::getFT(PL_AcroFormType& type) const {
    if (above_.fieldType != FIELD_UNKNOWN) {
        type = above_.fieldType;
        return true;
    }
    const auto* const name = objectAs<PDFName>(dictionary_->getValueOf("/FT"));
    if (name) {
        type = formatAcroformType(name->text());
    }
    return name != nullptr;
}

PL_AcroFormType PDFAcroform::getAcroformType() const {
    PL_AcroFormType type = FIELD_UNKNOWN;
    getFT(type);
    return type;
}

void PDFAcroform::setH(const PL_HighlightMode& mode) {
    dictionary_->setValue("/H", parseHighlightMode(mode).c_str(), true);
}

bool PDFAcroform::getH(PL_HighlightMode& mode) const {
    const auto* const name = objectAs<PDFName>(dictionary_->getValueOf("/H"));
    if (name) {
        mode = formatHighlightMode(name->text());
    }
    return name != nullptr;
}

// 0 leaves the old flags. Callers rely on it.
void PDFAcroform::setFlag(const char* key, unsigned value) {
    if (key && value != 0) {
        dictionary_->setValue(key, static_cast<std::int32_t>(value));  // a file's integers have a sign
    }
}

bool PDFAcroform::getFlag(const char* key, unsigned& value) const {
    const PDFNumeric* const number = key ? numberIn(dictionary_->getValueOf(key)) : nullptr;
    if (number) {
        value = static_cast<unsigned>(number->getInt());
    }
    return number != nullptr;
}

const PDFObjectArray* PDFAcroform::arrayOf(const char* key) const {
    return document_ && key ? entry<PDFObjectArray>(dictionary_.get(), key, document_) : nullptr;
}

bool PDFAcroform::readNumbers(const char* key, std::span<float* const> values) const {
    return key && PDF_Base::readNumbers(dictionary_->getValueOf(key), values, document_) == values.size();
}

void PDFAcroform::setColor(const char* key, float red, float green, float blue) {
    const std::array components = {red, green, blue};
    if (key && std::all_of(components.begin(), components.end(), [](float c) { return c >= 0 && c <= 1; })) {
        putNumbers(*dictionary_, key, components);
    }
}

bool PDFAcroform::getColor(const char* key, float& red, float& green, float& blue) const {
    return readNumbers(key, std::array{&red, &green, &blue});
}

bool PDFAcroform::getRect(float& x1, float& y1, float& x2, float& y2) const {
    return readNumbers("/Rect", std::array{&x1, &y1, &x2, &y2});
}

void PDFAcroform::setRect(float x1, float y1, float x2, float y2) {
    putNumbers(*dictionary_, "/Rect", {x1, y1, x2, y2});
}

void PDFAcroform::getByteRange(long& offset1, long& length1, long& offset2, long& length2) const {
    const PDFObjectArray* const array = arrayOf("/ByteRange");
    std::size_t index = 0;
    for (long* const value : {&offset1, &length1, &offset2, &length2}) {
        const PDFNumeric* const number =
            array && index < array->elements.size() ? numberIn(array->elements[index].get()) : nullptr;
        if (!number) {
            return;
        }
        *value = number->getInt();
        ++index;
    }
}

// --- dictionaries, references, any key

// The value becomes a part of the document, although callers pass it as a constant object.
void PDFAcroform::putCounted(const char* key, const PDFObject& value) {
    dictionary_->put(key, const_cast<PDFObject*>(&value));
}

void PDFAcroform::setMK(const PDFDictionary& dictionary) {
    if (document_) {
        putCounted("/MK", dictionary);
    }
}

void PDFAcroform::setAP(const PDFDictionary& dictionary) {
    if (document_) {
        putCounted("/AP", dictionary);
    }
}

void PDFAcroform::setBS(const PDFDictionary& dictionary) {
    if (document_) {
        putCounted("/BS", dictionary);
    }
}

void PDFAcroform::setAction(const PDFDictionary& action) {
    if (document_) {
        dictionary_->put("/A", document_->addObject(const_cast<PDFDictionary*>(&action)).get());
    }
}

void PDFAcroform::setBorder(const PDFSmartPtr<PDFObjectArray>& border) {
    dictionary_->put("/Border", border.get());
}

void PDFAcroform::setV(const PDFIndirect& value) {
    putCounted("/V", value);
}

void PDFAcroform::readDictionary(const char* key, PDFDictionary*& dictionary) const {
    if (document_) {
        dictionary = entry<PDFDictionary>(dictionary_.get(), key, document_);
    }
}

void PDFAcroform::getMK(PDFDictionary*& dictionary) const {
    readDictionary("/MK", dictionary);
}

void PDFAcroform::getAP(PDFDictionary*& dictionary) const {
    readDictionary("/AP", dictionary);
}

void PDFAcroform::getBS(PDFDictionary*& dictionary) const {
    readDictionary("/BS", dictionary);
}

void PDFAcroform::getAction(PDFDictionary*& action) const {
    readDictionary("/A", action);
}

void PDFAcroform::getBorder(PDFSmartPtr<PDFObjectArray>& border) const {
    if (document_) {
        border = entry(dictionary_.get(), "/Border", document_);
    }
}

void PDFAcroform::getV(PDFDictionary*& value) const {
    readDictionary("/V", value);
    if (document_ && value) {
        document_->setHasSig(true);
    }
}

void PDFAcroform::setContents(const char* key, PDFObject* value) {
    dictionary_->put(key, value);
}

void PDFAcroform::setValue(const PDFName& key, PDFObject* value, bool modified) {
    dictionary_->setValue(key, value, modified);
}

// The full name is made at the first call and then kept, because callers may hold the string.
PDFObject* PDFAcroform::fullName() {
    if (above_.state != 2 && above_.fullName) {
        above_.fullName = nameBelow(above_.fullName, ownName(document_, *dictionary_));
        above_.state = 2;
    }
    return above_.fullName ? above_.fullName.get() : dictionary_->getValueOf("/T");
}

// A value of the field above wins over the field's own. Callers rely on it.
PDFObject* PDFAcroform::getContents(const char* key) {
    if (!key) {
        return nullptr;
    }
    const std::string_view name = key;
    PDFObject* value = nullptr;
    if (name == "/T") {
        value = fullName();
    } else if (name == "/V") {
        value = above_.value.get();
    } else if (name == "/TU") {
        value = above_.alternateName.get();
    } else if (name == "/DV") {
        value = above_.defaultValue.get();
    }
    return followed(value ? value : dictionary_->getValueOf(key), document_);
}

// --- names of types

std::string PDFAcroform::parseAcroformType(const PL_AcroFormType& type) {
    const auto found = std::ranges::find(typeNames, type, &TypeName::type);
    return found == std::end(typeNames) ? std::string() : std::string(found->name);
}

PL_AcroFormType PDFAcroform::formatAcroformType(const std::string& name) {
    const auto found = std::ranges::find(typeNames, name, &TypeName::name);
    return found == std::end(typeNames) ? FIELD_UNKNOWN : found->type;
}

std::string PDFAcroform::parseHighlightMode(const PL_HighlightMode& mode) {
    const bool known = mode >= HIGHLIGHT_INVERT && mode <= HIGHLIGHT_PUSH;
    return std::string(highlightNames[known ? mode : HIGHLIGHT_NONE]);
}

PL_HighlightMode PDFAcroform::formatHighlightMode(const std::string& name) {
    const auto found = std::ranges::find(highlightNames, name);
    return found == highlightNames.end() ? HIGHLIGHT_NONE : PL_HighlightMode(found - highlightNames.begin());
}

}  // namespace PDF_Base
