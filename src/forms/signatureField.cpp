// The signature dictionary and what the page shows of it.

#include <array>
#include <cstdio>
#include <stdexcept>

#include "forms/formField.h"
#include "forms/textLayout.h"
#include "forms/widgetAppearance.h"
#include "pdfbase/document/document.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/failure.h"
#include "pdfbase/signature/placeholder.h"
#include "pdfbase/signature/x509Name.h"
#include "pdfcommon/date.h"

namespace PDF_Acroform {

using namespace PDF_Base;

namespace {

std::u16string toText(const icu::UnicodeString& text) {
    return {text.getBuffer(), static_cast<std::size_t>(text.length())};
}

// As hexadecimal digits, in which the key /Contents cannot appear: the filler takes the first one it finds.
void putText(PDFDictionary& dictionary, const char* key, const std::u16string& text) {
    if (text.empty()) {
        dictionary.remove(key);
        return;
    }
    const auto string = makeObject<PDFString>(text);
    string->putStringType(true);
    dictionary.put(key, string.get());
}

void putName(PDFDictionary& dictionary, const char* key, const char* name) {
    if (name && *name != '\0') {
        dictionary.setValue(key, name, true);
    }
}

// "2024-03-31 09:05:00 +09:00", with a blank before the offset that doesn't break the line.
std::u16string shownDate(const B_DateDic& date) {
    std::array<char, 160> text{};
    int length = std::snprintf(text.data(), text.size(), "%04d-%02d-%02d %02d:%02d:%02d", date.year,
                               date.month, date.day, date.hour, date.minute, date.second);
    if (date.offsetSign == '+' || date.offsetSign == '-') {
        length += std::snprintf(text.data() + length, text.size() - static_cast<std::size_t>(length),
                                "\xA0%c%02d:%02d", date.offsetSign, date.offsetHours, date.offsetMinutes);
    } else {
        length +=
            std::snprintf(text.data() + length, text.size() - static_cast<std::size_t>(length), "\xA0UTC");
    }
    return std::u16string(reinterpret_cast<const unsigned char*>(text.data()),
                          reinterpret_cast<const unsigned char*>(text.data()) + length);
}

}  // namespace

CSigField::~CSigField() = default;

int CSigField::getKind() const {
    return SIGNATURE;
}

// --- the signature

PDFDictionary& CSigField::signature() const {
    if (!signature_) {
        throw std::logic_error("The field has no signature yet.");
    }
    return *signature_;
}

void CSigField::setSigKey(CryptoHandle certificate, const char* buildProperties, const char* type,
                          const char* filter, const char* subFilter) {
    PDFDocument* const document = getacroform()->getDoc();
    if (!document) {
        throw std::logic_error("The field belongs to no document.");
    }
    if (!signature_) {
        signature_ = makeObject<PDFDictionary>();
        reference_ = document->addObject(signature_.get());
    }
    signature_->clear();
    date_.clear();
    reason_.clear();
    location_.clear();
    name_ = toText(X509_Name(certificate).getsigner());
    issuer_ = toText(issuerName(certificate));

    putName(*signature_, "/Type", type);
    putName(*signature_, "/Filter", filter);
    putName(*signature_, "/SubFilter", subFilter);
    signature_->put("/Contents", makePlaceholder().get());
    putText(*signature_, "/Name", name_);
    if (buildProperties && *buildProperties != '\0') {
        const auto properties = makeObject<PDFDictionary>();
        properties->setContent(buildProperties,
                               static_cast<long>(std::char_traits<char>::length(buildProperties)));
        if (properties->size() > 0) {
            signature_->put("/Prop_Build", properties.get());
        }
    }
    fieldDictionary().put("/V", reference_->clone(true));
}

void CSigField::setMCreateDate(const B_DateDic& date) {
    signature().put("/M", new PDFString(std::string_view(PdfCommon::dateText(date))));
    date_ = shownDate(date);
}

std::u16string CSigField::setText(const char* key, const PDFString& text) {
    std::u16string units = text.text();
    putText(signature(), key, units);
    return units;
}

void CSigField::setLocation(const PDFString& location) {
    location_ = setText("/Location", location);
}

void CSigField::setContactInfo(const PDFString& contact) {
    setText("/ContactInfo", contact);
}

void CSigField::setReason(const PDFString& reason) {
    reason_ = setText("/Reason", reason);
}

void CSigField::setPermission(PL_VerifyDocPerm permission, bool) {
    if (permission < 0 || permission > 2) {
        throw std::invalid_argument("There is no such permission for a certified document.");
    }
    PDFDocument* const document = getacroform()->getDoc();
    PDFDictionary* const catalog = document->getCatalog();
    if (!catalog) {
        throw Failure(Failure::READING, "The document has no catalog.");
    }
    const auto parameters = makeObject<PDFDictionary>("/TransformParams");
    parameters->setValue("/P", permission + 1);
    putName(*parameters, "/V", "/1.2");
    const auto reference = makeObject<PDFDictionary>("/SigRef");
    putName(*reference, "/TransformMethod", "/DocMDP");
    reference->put("/TransformParams", parameters.get());
    const auto references = makeObject<PDFObjectArray>();
    appendTo(*references, reference.get());
    signature().put("/Reference", references.get());

    if (!entry<PDFDictionary>(catalog, "/Perms", document)) {
        catalog->put("/Perms", new PDFDictionary);
    }
    entry<PDFDictionary>(catalog, "/Perms", document)->put("/DocMDP", reference_->clone(true));
}

// --- its looks

void CSigField::setSigCfgTextGraphic(int textBits, PL_SignatureCfgGraphic graphic) {
    textBits_ = textBits;
    graphic_ = graphic;
}

void CSigField::buildAppearance() {
    if (graphic_ != GRAPHIC_NONE && graphic_ != GRAPHIC_NAME) {
        throw Failure(Failure::UNSUPPORTED, "Images and PDF pages cannot be drawn into a signature yet.");
    }
    WidgetAppearance looks;
    PL_RectangleTD rectangle;
    getRectangle(rectangle);
    looks.width = std::abs(rectangle.x2 - rectangle.x1);
    looks.height = std::abs(rectangle.y2 - rectangle.y1);
    getRotate(looks.rotation);
    getBGcolor(looks.background);
    getBCcolor(looks.borderColor);
    looks.border.width = 1;
    getBorder(looks.border);

    if (signature_) {
        PL_uFontTD font;
        getFont(font);
        looks.fontSize = font.size;
        looks.textColor = font.color;
        looks.hasPen = (textBits_ & TEXT_PEN) != 0;
        looks.name = graphic_ == GRAPHIC_NAME ? winAnsiText(name_) : std::string();
        const struct {
            int bit;
            const std::u16string& text;
            const char* label;
        } lines[] = {{TEXT_NAME, name_, "Name: "},
                     {TEXT_DATE, date_, "Date: "},
                     {TEXT_REASON, reason_, "Reason: "},
                     {TEXT_LOCATION, location_, "Location: "},
                     {TEXT_ISSUER, issuer_, "Issuer: "}};
        for (const auto& [bit, text, label] : lines) {
            if ((textBits_ & bit) != 0 && !text.empty()) {
                looks.lines.push_back(((textBits_ & TEXT_LABELS) != 0 ? label : "") + winAnsiText(text));
            }
        }
    }

    PDFDocument* const document = getacroform()->getDoc();
    if (!appearance_) {
        appearance_ = makeObject<PDFStream>(new PDFDictionary);
        ownDictionary("/AP").clear();
        ownDictionary("/AP").put("/N", document->addObject(appearance_.get()).get());
    }
    drawAppearance(looks, *appearance_, *document);
}

}  // namespace PDF_Acroform
