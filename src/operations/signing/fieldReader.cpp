#include "operations/signing/signingContext.h"
#include "operations/values/dateRecord.h"
#include "pdfbase/signature/documentSignature.h"
#include "portability/narrowText.h"

namespace QMPlexaCP {

using PDF_Base::PDFAcroform;
using PDF_Base::PL_ColorTD;
using quillmark::utf16ToNarrow;

namespace {

// Returns the text or the name under a key. Returns an empty text when there is neither.
std::string textIn(PDFAcroform& dictionary, const char* key) {
    PDF_Base::PDFObject* const value = dictionary.getContents(key);
    if (const auto* const name = PDF_Base::objectAs<PDF_Base::PDFName>(value)) {
        return name->text();
    }
    const auto* const text = PDF_Base::objectAs<PDF_Base::PDFString>(value);
    return text ? utf16ToNarrow(text->text()) : std::string();
}

QmDateInfo dateOf(const std::string& text) {
    PdfCommon::DateDic date;
    return PdfCommon::readDate(text, PdfCommon::DateReading::BY_PLACE, date) ? dateInfo(date) : QmDateInfo();
}

void readSignature(PDFAcroform& signature, qm_DigsignInfo& record) {
    record.filter = textIn(signature, "/Filter");
    record.subFilter = textIn(signature, "/SubFilter");
    record.date = dateOf(textIn(signature, "/M"));
    record.signerName = textIn(signature, "/Name");
    const auto* const name = PDF_Base::objectAs<PDF_Base::PDFString>(signature.getContents("/Name"));
    record.signerText = name ? name->text() : std::u16string();
    record.location = textIn(signature, "/Location");
    record.contactInfo = textIn(signature, "/ContactInfo");
    record.reason = textIn(signature, "/Reason");
    long range[4] = {};
    signature.getByteRange(range[0], range[1], range[2], range[3]);
    std::copy(std::begin(range), std::end(range), record.byteRange.begin());
    record.readValues = ALL_VALUES;

    PDF_Acroform::PL_VerifyDocPerm permission{};
    bool locksFields = false;
    // When the permission is 0, the signature doesn't certify the document.
    if (record.verifier.getPermission(permission, locksFields) && permission != 0) {
        record.certifies = true;
        record.permission = static_cast<DIGSIGN_PERMS_TYPE>(permission);
        record.permissionFlag = locksFields;
    }
}

QmPDFColor colorOf(const PL_ColorTD& color) {
    return {color.c1, color.c2, color.c3};
}

void readBorder(const PDF_Acroform::CSigField& field, qm_DigsignInfo& record) {
    PL_ColorTD color;
    PDF_Base::PL_BorderTD border;
    if (!field.getBCcolor(color)) {
        return;
    }
    record.borderColor = colorOf(color);
    if (!field.getBorder(border)) {
        return;
    }
    record.borderStyle = static_cast<BORDER_STYLE_TYPE>(border.subtype + 1);
    record.borderWidth = border.width;
    if (record.borderStyle == BORDER_DASHED) {
        const auto& dashes = border.pattern.dashes;
        record.borderPatternCount =
            static_cast<int>(std::min(dashes.size(), static_cast<std::size_t>(maximumPattern)));
        std::copy_n(dashes.begin(), record.borderPatternCount, record.borderPattern.begin());
    }
}

void readAppearance(const PDF_Acroform::CSigField& field, qm_DigsignInfo& record) {
    PDF_Base::PL_RectangleTD place;
    if (field.getRectangle(place)) {
        record.rectangle.setRect(place.x1, place.y1, place.x2, place.y2);
    }
    field.getFflag(record.annotationFlags);
    field.getFfflag(record.fieldFlags);
    PL_ColorTD background;
    if (field.getBGcolor(background)) {
        record.backColor = colorOf(background);
    }
    readBorder(field, record);
    PDF_Base::PL_uFontTD font;
    if (field.getFont(font)) {
        record.font.setFontName(utf16ToNarrow(font.name.text()));
        record.font.setFontSize(font.size);
        record.font.setFontColor(colorOf(font.color));
        record.fontWeight = font.weight;
    }
    field.getRotate(record.rotation);
}

}  // namespace

bool readField(const std::shared_ptr<PDF_Acroform::CSigField>& field, qm_DigsignInfo& record) {
    record = qm_DigsignInfo();
    PDF_Base::PDFDocument* const document =
        field && field->getacroform() ? field->getacroform()->getDoc() : nullptr;
    if (!document) {
        return false;
    }
    const PDF_Base::SignatureTime time(*document);
    if (!record.verifier.parse(field.get())) {
        return false;
    }
    record.field = field;
    PDF_Base::PDFString name;
    if (field->getTcontents(name)) {
        record.name = utf16ToNarrow(name.text());
    }
    if (PDFAcroform* const signature = record.verifier.getSigDict()) {
        readSignature(*signature, record);
    }
    record.page = record.verifier.getPageNum();
    readAppearance(*field, record);
    return true;
}

void forgetSignature(qm_DigsignInfo& record) {
    const qm_DigsignInfo unread;
    const auto forget = [&](SignatureValue value, auto qm_DigsignInfo::*member) {
        if (record.readValues & value) {
            record.*member = unread.*member;
        }
    };
    forget(VALUE_FILTER, &qm_DigsignInfo::filter);
    forget(VALUE_SUB_FILTER, &qm_DigsignInfo::subFilter);
    forget(VALUE_DATE, &qm_DigsignInfo::date);
    forget(VALUE_LOCATION, &qm_DigsignInfo::location);
    forget(VALUE_CONTACT, &qm_DigsignInfo::contactInfo);
    forget(VALUE_REASON, &qm_DigsignInfo::reason);
    forget(VALUE_PERMISSION, &qm_DigsignInfo::certifies);
    forget(VALUE_PERMISSION, &qm_DigsignInfo::permission);
    forget(VALUE_PERMISSION, &qm_DigsignInfo::permissionFlag);
    forget(VALUE_FONT_WEIGHT, &qm_DigsignInfo::fontWeight);
    forget(VALUE_ROTATION, &qm_DigsignInfo::rotation);
    if (record.readValues & VALUE_FONT_NAME) {
        record.font.setFontName(unread.font.getFontName());
    }
    record.readValues = 0;
    record.signerName.clear();
    record.signerText.clear();
    record.byteRange = {};
    record.field.reset();
    record.verifier = unread.verifier;
}

bool isSignedField(const PDF_Acroform::CSigField& field) {
    PDF_Base::PDFSmartPtr<PDF_Base::PDFDictionary> signature;
    return field.getacroform() &&
           field.getacroform()->getSignature(signature, false) != PDFAcroform::SignatureState::NONE;
}

std::int64_t endOf(const std::array<std::int64_t, 4>& byteRange) {
    std::int64_t end = 0;
    return byteRange[2] < 0 || byteRange[3] < 0 || __builtin_add_overflow(byteRange[2], byteRange[3], &end)
               ? -1
               : end;
}

}  // namespace QMPlexaCP
