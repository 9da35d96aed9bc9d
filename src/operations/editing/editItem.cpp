#include "operations/editing/editItem.h"

#include <algorithm>

#include "contents/rectangle.h"
#include "operations/editing/descriptionRecords.h"
#include "operations/editing/editRecord.h"
#include "operations/errors.h"
#include "portability/narrowText.h"

namespace QMPlexaCP {

using PDFPageEdit::CFontInfo;
using PDFPageEdit::CPDFPageEdit;
using quillmark::narrowToUtf16;

namespace {

PDF_Base::Color colorOf(const QmPDFColor& color) {
    const auto byte = [](float part) { return static_cast<int>(std::clamp(part, 0.0F, 1.0F) * 255 + 0.5F); };
    return PDF_Base::Color(byte(color.getColorR()), byte(color.getColorG()), byte(color.getColorB()));
}

PDF_Base::Rectangle rectangleOf(const QmPDFRect& rectangle) {
    return {rectangle.setRectLeft(), rectangle.setRectBottom(), rectangle.setRectRight(),
            rectangle.setRectTop(), 0};
}

CFontInfo fontOf(const QmPDFFont& font) {
    QmPDFColor color;
    font.getFontColor(color);
    return {narrowToUtf16(font.getFontName()),
            font.getFontSize(),
            colorOf(color),
            font.getWordSpace(),
            font.getCharSpace(),
            font.getEmbedFlag()};
}

void checkSize(const QmPDFSize& size) {
    const float shorter = std::min(size.getWidth(), size.getHeight());
    if (!(shorter > 0)) {
        throw QmToolException(QM_ERROR_PAGE_EDIT, "A page needs a width and a height above 0.");
    }
}

bool record(qm_EditItem& list, qm_EditItem::Edit edit) {
    list.edits.push_back(std::move(edit));
    return true;
}

// Returns an edit that calls the function `edit` with a copy of `info`. The call changes only this copy, so
// the list stays as it is.
template <typename Info>
auto withCopy(bool (EditingContext::*edit)(int, const Info&), int number, const Info& info) {
    return [=](EditedDocument& to) { return (to.context().*edit)(number, Info(info)); };
}

bool recordAnnot(bool (EditingContext::*edit)(int, const QmAnnotInfo&), qm_EditItem& list, int page,
                 const QmAnnotInfo& info) {
    const qm_AnnotInfo& description = *info.getAnnotInfo();
    if (description.type == PdfCommon::ANNOT_FILE_ATTACHMENT && description.content) {
        list.files.push_back(description.content);
    }
    return record(list, withCopy(edit, page, info));
}

}  // namespace

QmEditItem::QmEditItem() : record_(std::make_unique<qm_EditItem>()) {}
QmEditItem::QmEditItem(const QmEditItem& other) : record_(std::make_unique<qm_EditItem>(*other.record_)) {}
QmEditItem& QmEditItem::operator=(const QmEditItem& other) {
    *record_ = *other.record_;
    return *this;
}
QmEditItem::~QmEditItem() = default;

qm_EditItem* QmEditItem::getEditItem() const {
    return record_.get();
}

bool QmEditItem::changePageSize(int page, const QmPDFSize& size) {
    return record(*record_, [=](EditedDocument& to) {
        checkSize(size);
        return to.pages.setPageSize(page, size.getWidth(), size.getHeight());
    });
}
bool QmEditItem::rotatePage(int page, PAGE_ROTATE_TYPE rotation, VALUE_TYPE type) {
    return record(*record_, [=](EditedDocument& to) {
        return to.pages.setPageRotation(page, rotation, type == VALUE_RELATIVE);
    });
}
bool QmEditItem::insertBlankPage(int page, const QmPDFSize& size, PAGE_ROTATE_TYPE rotation) {
    return record(*record_, [=](EditedDocument& to) {
        checkSize(size);
        return to.pages.insertBlankPage(page, size.getWidth(), size.getHeight(), rotation);
    });
}
bool QmEditItem::deletePage(int page) {
    return record(*record_, [=](EditedDocument& to) {
        return page >= 1 && to.pages.deletePage(static_cast<unsigned>(page));
    });
}
// The text gets the colour of the font, not the one beside the place. Callers rely on it.
bool QmEditItem::writeShortString(int page, const QmPDFRect& place, const QmPDFColor&, const QmPDFFont& font,
                                  PAGE_ROTATE_TYPE rotation, const std::u16string& text) {
    return record(*record_, [=, info = fontOf(font)](EditedDocument& to) {
        const bool isWritten = to.pages.WriteString(page, rectangleOf(place), info, rotation, text.c_str());
        to.missingCharacters = to.pages.missingCharacters();
        return isWritten;
    });
}
bool QmEditItem::writeShortString(int page, const QmPDFRect& place, const QmPDFColor& unused,
                                  const QmPDFFont& font, PAGE_ROTATE_TYPE rotation, const std::string& text) {
    return writeShortString(page, place, unused, font, rotation, narrowToUtf16(text));
}
bool QmEditItem::fillRect(int page, const QmPDFRect& place, const QmPDFColor& fill, const QmPDFColor& edge) {
    return record(*record_, [=](EditedDocument& to) {
        return to.pages.FillRect(page, rectangleOf(place), colorOf(fill), colorOf(edge));
    });
}

bool QmEditItem::addOutline(int index, const QmOutlineInfo& info) {
    return record(*record_, withCopy(&EditingContext::addOutline, index, info));
}
bool QmEditItem::addOutline(const QmOutlineInfo& info) {
    return addOutline(0, info);
}
bool QmEditItem::modifyOutline(const QmOutlineInfo& info) {
    return record(*record_, [=](EditedDocument& to) { return to.context().modifyOutline(info); });
}
bool QmEditItem::deleteOutline(int index) {
    return record(*record_, [=](EditedDocument& to) { return to.context().deleteOutline(index); });
}
bool QmEditItem::insertOutline(int index, const QmOutlineInfo& info) {
    return record(*record_, withCopy(&EditingContext::insertOutline, index, info));
}
bool QmEditItem::appendOutline(int index, const QmOutlineInfo& info) {
    return record(*record_, withCopy(&EditingContext::appendOutline, index, info));
}
bool QmEditItem::createAnnot(int page, const QmAnnotInfo& info) {
    return recordAnnot(&EditingContext::createAnnot, *record_, page, info);
}
bool QmEditItem::modifyAnnot(int page, const QmAnnotInfo& info) {
    return recordAnnot(&EditingContext::modifyAnnot, *record_, page, info);
}
bool QmEditItem::deleteAnnot(int page, const QmAnnotInfo& info) {
    return record(*record_, withCopy(&EditingContext::deleteAnnot, page, info));
}
bool QmEditItem::deleteAllAnnots(int page) {
    return record(*record_, [=](EditedDocument& to) { return to.context().deleteAllAnnots(page); });
}

float QmEditItem::getStringWidth(const QmPDFFont& font, const std::u16string& text) const {
    return CPDFPageEdit::getStringWidth(text.c_str(), fontOf(font));
}
float QmEditItem::getStringWidth(const QmPDFFont& font, const std::string& text) const {
    return getStringWidth(font, narrowToUtf16(text));
}

}  // namespace QMPlexaCP
