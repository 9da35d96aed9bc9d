// The signature dictionary and what the page shows of it.

#include <array>
#include <cstdio>
#include <fstream>
#include <stdexcept>

#include "contents/mark.h"
#include "forms/passingSignature.h"
#include "forms/textLayout.h"
#include "forms/widgetAppearance.h"
#include "pdfbase/document/archiveMetadata.h"
#include "pdfbase/document/document.h"
#include "pdfbase/document/documentVersion.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/failure.h"
#include "pdfbase/page/pageGeometry.h"
#include "pdfbase/signature/placeholder.h"
#include "pdfbase/signature/x509Name.h"
#include "pdfcommon/date.h"
#include "platform/language.h"
#include "platform/textEncoding.h"

namespace PDF_Acroform {

using namespace PDF_Base;

namespace {

// The name without control characters, which could hide a part of the name or reverse its direction. The
// length is limited, because a stranger's certificate may hold a very long name, and every installed font
// would be searched for its characters.
std::u16string toText(const icu::UnicodeString& name) {
    constexpr std::int32_t longestName = 1000;
    return quillmark::printableText(
        {name.getBuffer(), static_cast<std::size_t>(name.getChar32Limit(longestName))});
}

// Writes the text as hexadecimal digits, so that it can't contain "/Contents": the signature is written
// behind the first "/Contents" that is found.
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

// Returns a text such as "2024-03-31 09:05:00 +09:00", with "UTC" in place of the offset when the date has
// none. The blank behind the time is a no-break space.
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

CSigField::CSigField(PDFAcroform* field) : CBaseField(field) {}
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
    // When an earlier attempt to sign has failed, /DocMDP may still refer to this signature.
    auto* const permissions = entry<PDFDictionary>(document->getCatalog(), "/Perms", document);
    if (entry<PDFDictionary>(permissions, "/DocMDP", document) == signature_.get()) {
        permissions->remove("/DocMDP");
    }
    signature_->clear();
    date_.clear();
    reason_.clear();
    location_.clear();
    name_ = toText(ownerName(certificate));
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
    if (isCovered_) {
        keepLooks();
    }
}

void CSigField::keepLooks() {
    PDFDictionary& widget = *getacroform()->getAcroformDic();
    drawnLooks_ = makeObject<PDFDictionary>();
    for (const char* const key : {"/MK", "/BS", "/DA"}) {
        if (PDFObject* const value = widget.getValueOf(key)) {
            drawnLooks_->put(key, value->clone(true));
        }
    }
}

void CSigField::setSignatureSize(std::size_t bytes) {
    signature().put("/Contents", makePlaceholder(SignatureRoom::zerosFor(bytes)).get());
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

    neededEntry(*catalog, "/Perms", document).put("/DocMDP", reference_->clone(true));
}

// --- its looks

void CSigField::setSigCfgTextGraphic(int textBits, PL_SignatureCfgGraphic graphic) {
    textBits_ = textBits;
    graphic_ = graphic;
}

void CSigField::setImage(const char* path) {
    const std::string wanted = path ? path : "";
    if (wanted == imagePath_) {
        return;  // a new mark would add the same picture to the document again
    }
    std::unique_ptr<Mark> image;
    if (!wanted.empty()) {
        std::ifstream file(wanted, std::ios::binary);
        if (!file) {
            throw Failure(Failure::PICTURE, "The picture file cannot be opened");
        }
        image = std::make_unique<Mark>(getacroform()->getDoc(), file);
    }
    image_ = std::move(image);
    imagePath_ = wanted;
}

void CSigField::setImportPdf(PDFPage* page) {
    if (page != importedPage_) {
        importedPageMark_ = page ? std::make_unique<Mark>(getacroform()->getDoc(), page) : nullptr;
        importedPage_ = page;
    }
}

Mark* CSigField::graphicToShow() const {
    if (graphic_ != GRAPHIC_IMAGE && graphic_ != GRAPHIC_PDF_PAGE) {
        return nullptr;
    }
    Mark* const graphic = graphic_ == GRAPHIC_IMAGE ? image_.get() : importedPageMark_.get();
    if (!graphic) {
        throw Failure(Failure::PICTURE, "There is nothing to show as the signature's graphic");
    }
    return graphic;
}

int CSigField::shownRotation() const {
    int degrees = 0;
    getRotate(degrees);
    return degrees != 0
               ? degrees
               : PageGeometry(getacroform()->getDoc()->getPage(getacroform()->getPageNo())).rotation();
}

bool CSigField::reachesBeyondPage() const {
    constexpr double tolerance = 1;
    PL_RectangleTD place;
    const PageGeometry page(getacroform()->getDoc()->getPage(getacroform()->getPageNo()));
    if (!getRectangle(place) || place.x1 == place.x2 || !(page.width() > 0)) {
        return false;
    }
    const RectangleAnnot seen =
        page.toReader({place.x1, place.y2, place.x2, place.y1}, PageGeometry::TURNING);
    return seen.left < -tolerance || seen.bottom < -tolerance || seen.right > page.width() + tolerance ||
           seen.top > page.height() + tolerance;
}

void CSigField::buildAppearance() {
    PDFDocument* const document = getacroform()->getDoc();
    WidgetAppearance looks;
    static_cast<WidgetFrame&>(looks) = frameOf(*this);
    looks.rotation = shownRotation();
    int flags = 0;
    if (looks.width > 0 && looks.height > 0 && getFflag(flags) && (flags & invisible) != 0) {
        setFflag(flags & ~invisible);
    }

    if (signature_) {
        looks.graphic = graphicToShow();
        if (looks.graphic && looks.graphic->hasAlpha() &&
            outputVersion(*document) < PdfCommon::PdfVersion::V1_4 && archivePart(*document) != 1) {
            document->setVersion("%PDF-1.4");
        }
        PL_uFontTD font;
        getFont(font);
        looks.fontFamily = fontFamily_;
        looks.fontWeight = fontWeight_;
        looks.fontSize = font.size;
        looks.textColor = font.color;
        looks.hasPen = (textBits_ & TEXT_PEN) != 0;
        looks.name = shownText(graphic_ == GRAPHIC_NAME ? name_ : std::u16string());
        const struct {
            int bit;
            const std::u16string& text;
            const char16_t* label;
            const char16_t* japaneseLabel;
        } lines[] = {{TEXT_NAME, name_, u"Name", u"名前"},
                     {TEXT_DATE, date_, u"Date", u"日付"},
                     {TEXT_REASON, reason_, u"Reason", u"理由"},
                     {TEXT_LOCATION, location_, u"Location", u"場所"},
                     {TEXT_ISSUER, issuer_, u"Issuer", u"発行者"}};
        for (const auto& [bit, text, label, japaneseLabel] : lines) {
            if ((textBits_ & bit) != 0 && !text.empty()) {
                const std::u16string before = quillmark::isJapaneseUser() ? japaneseLabel : label;
                looks.lines.push_back(
                    shownText((textBits_ & TEXT_LABELS) != 0 ? before + u": " + text : text));
            }
        }
    }

    if (!appearance_) {
        appearance_ = makeObject<PDFStream>(makeObject<PDFDictionary>().get());
        ownDictionary("/AP").clear();
        ownDictionary("/AP").put("/N", document->addObject(appearance_.get()).get());
    }
    flaws_ = drawAppearance(looks, *appearance_, *document);
    flaws_.isOutsidePage = reachesBeyondPage();
}

// --- signatures for one output

PassingSignature::PassingSignature(PDFDocument& document, CSigField& field)
    : field_(field),
      name_(field.getacroform()->getContents("/T")),
      nameBefore_(name_ ? name_->bytes() : ""),
      appearance_(field.appearance_),
      flaws_(field.flaws_),
      changes_(document) {}

PassingSignature::~PassingSignature() {
    field_.signature_ = nullptr;
    field_.reference_ = nullptr;
    field_.appearance_ = appearance_;
    field_.flaws_ = flaws_;
    field_.drawnLooks_ = nullptr;
    field_.image_.reset();
    field_.imagePath_.clear();
    field_.importedPageMark_.reset();
    field_.importedPage_ = nullptr;
    if (name_ && name_->bytes() != nameBefore_) {
        try {
            name_->putString(nameBefore_);
        } catch (const std::bad_alloc&) {  // the name in the document is right all the same
        }
    }
}

}  // namespace PDF_Acroform
