#include <ctime>

#include "operations/documentFrame.h"
#include "operations/signing/signingContext.h"
#include "portability/narrowText.h"

namespace QMPlexaCP {

using PDF_Acroform::CBaseField;
using PDF_Acroform::CSigField;

namespace {

constexpr int mostNames = 102400;

icu::UnicodeString unicode(const std::u16string& text) {
    return icu::UnicodeString(text.data(), static_cast<std::int32_t>(text.size()));
}

}  // namespace

SigningContext::FormEdit& SigningContext::form() const {
    if (!state_.form) {
        throw QmToolException(QM_ERROR_DIGSIGN, "No document is open: inputDigsign() opens one.");
    }
    return *state_.form;
}

const std::shared_ptr<PDF_Base::OpenedDocument>& SigningContext::document() const {
    static_cast<void>(form());
    return state_.document;
}

std::shared_ptr<CSigField> SigningContext::handleOf(CBaseField* field) {
    if (!field || field->getKind() != CBaseField::SIGNATURE) {
        return nullptr;
    }
    auto* const signatureField = static_cast<CSigField*>(field);
    auto& handle = state_.fields[signatureField];
    if (!handle) {
        handle = std::shared_ptr<CSigField>(signatureField, [](CSigField*) {});
    }
    return handle;
}

std::shared_ptr<CSigField> SigningContext::signatureFrom(CBaseField* field) {
    while (field &&
           (!field->getacroform() || field->getacroform()->getAcroformType() != PDF_Base::FIELD_SIGNATURE)) {
        field = state_.form->findNextAcroform();
    }
    return handleOf(field);
}

bool SigningContext::first(int page, QmDigsignInfo& info) {
    forgetSignature(*info.getDigsignInfo());
    const auto field = signatureFrom(form().findFirstAcroform(page));
    return field && readField(field, *info.getDigsignInfo());
}

// Behind the last field, `info` keeps this field, because some loops look at it afterwards.
bool SigningContext::next(QmDigsignInfo& info) {
    if (info.getDigsignInfo()->field.expired()) {
        forgetSignature(*info.getDigsignInfo());
    }
    const auto field = signatureFrom(form().findNextAcroform());
    return field && readField(field, *info.getDigsignInfo());
}

bool SigningContext::find(const std::u16string& name, QmDigsignInfo& info) {
    forgetSignature(*info.getDigsignInfo());
    const auto field = handleOf(form().findSignature(unicode(name)));
    return field && readField(field, *info.getDigsignInfo());
}

int SigningContext::find(int number, QmDigsignInfo& info) {
    forgetSignature(*info.getDigsignInfo());
    const int wanted = std::max(number, 1);
    auto field = signatureFrom(form().findFirstAcroform(0));
    for (int passed = 1; field && passed < wanted; ++passed) {
        field = signatureFrom(form().findNextAcroform());
    }
    return field && readField(field, *info.getDigsignInfo()) ? wanted : 0;
}

// Finds a name that no field has yet: "DigSign" and a number. The first number that is tried is the current
// time in seconds.
bool SigningContext::chooseName(std::string& name) const {
    std::int64_t number = std::time(nullptr);
    for (int tries = 0; tries <= mostNames; ++tries, ++number) {
        name = "DigSign" + std::to_string(number);
        if (isFree(name)) {
            return true;
        }
    }
    return false;
}

bool SigningContext::isFree(const std::string& name) const {
    return !name.empty() && !form().findTcontents(PDF_Base::PDFString(quillmark::narrowToUtf16(name)));
}

bool SigningContext::create(qm_DigsignInfo& wanted) {
    forgetSignature(wanted);
    FormEdit& fields = form();
    if (state_.isCertified()) {
        throwError(QM_ERROR_CERTIFIED);
    }
    std::string name = wanted.name;
    const bool isChosen = name.empty() || (wanted.hasChosenName && !isFree(name));
    if (isChosen && !chooseName(name)) {
        return false;
    }
    if (!isFree(name)) {
        throwError(QM_ERROR_FIELD_NAME);
    }
    const auto field = handleOf(fields.createNewAcroform(PDF_Base::FIELD_SIGNATURE, wanted.page));
    if (!field) {
        return false;
    }
    wanted.name = name;
    wanted.hasChosenName |= isChosen;
    wanted.field = field;
    float x1, y1, x2, y2;
    wanted.rectangle.getRect(&x1, &y1, &x2, &y2);
    field->setRectangle({x1, x2, y1, y2}, true);
    field->setFflag(5);  // Invisible and Print; buildAppearance() removes Invisible when the field has a size
    field->setTcontents(PDF_Base::PDFString(quillmark::narrowToUtf16(name)));
    field->setRotate(wanted.rotation);
    field->buildAppearance();
    fields.addTAcroform(field->getacroform());
    return true;
}

bool SigningContext::remove(qm_DigsignInfo& info) {
    FormEdit& fields = form();
    CSigField* const field = info.field.lock().get();
    if (!field) {
        throwError(QM_ERROR_DIGSIGN);
    }
    if (state_.isCertified()) {
        throwError(QM_ERROR_CERTIFIED);
    }
    if (!fields.deleteAcroform(field, info.page)) {
        return false;
    }
    state_.fields.erase(field);
    info = qm_DigsignInfo();
    return true;
}

}  // namespace QMPlexaCP
