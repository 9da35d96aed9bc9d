#include "operations/editing/annotInfo.h"

#include <algorithm>
#include <limits>

#include "operations/documentFrame.h"
#include "operations/editing/descriptionRecords.h"
#include "operations/values/dateRecord.h"
#include "pdfbase/document/document.h"
#include "pdfbase/io/copyStream.h"
#include "platform/paths.h"

namespace QMPlexaCP {

using PdfCommon::AnnotBaseData;
using PdfCommon::MarkUpAnnot;

namespace {

constexpr std::size_t mostDashes = 256;

// The modes of highlighting, by LINK_HIGHLIGHT_MODE_TYPE.
constexpr PdfCommon::HighlightMode highlights[] = {PdfCommon::HIGHLIGHT_NONE, PdfCommon::HIGHLIGHT_INVERT,
                                                   PdfCommon::HIGHLIGHT_OUTLINE, PdfCommon::HIGHLIGHT_PUSH};
// The types of annotations, by ANNOT_TYPE.
constexpr PdfCommon::AnnotsType types[] = {PdfCommon::ANNOT_OTHER, PdfCommon::ANNOT_LINK,
                                           PdfCommon::ANNOT_TEXT, PdfCommon::ANNOT_STAMP,
                                           PdfCommon::ANNOT_FILE_ATTACHMENT};

// codeIn() returns the index of a value in one of the two tables above, or 0 when the value isn't there.
// valueIn() returns the value at an index, or the first value when there is no such index.
template <typename Code, typename Value, std::size_t size>
Code codeIn(const Value (&table)[size], Value value) {
    const auto* const found = std::find(std::begin(table), std::end(table), value);
    return static_cast<Code>(found == std::end(table) ? 0 : found - std::begin(table));
}
template <typename Code, typename Value, std::size_t size>
Value valueIn(const Value (&table)[size], Code code) {
    const auto index = static_cast<std::size_t>(code);
    return table[index < size ? index : 0];
}

void copyCorners(const PdfCommon::RectangleAnnot& from, float& left, float& top, float& right,
                 float& bottom) {
    left = from.left;
    top = from.top;
    right = from.right;
    bottom = from.bottom;
}

// Returns the popup for a setter to fill. Makes the popup first when there is none.
PdfCommon::PopUpAnnot& popupOf(qm_AnnotInfo& record) {
    std::optional<PdfCommon::PopUpAnnot>& popup = record.markUp.popup;
    return popup ? *popup : popup.emplace();
}

}  // namespace

// --- the record

qm_AnnotInfo::qm_AnnotInfo() {
    base.dashValues = {3};
    note.icon.clear();
    stamp.name.clear();
    file.icon.clear();
}

qm_LinkInfo::Place qm_AnnotInfo::find(Text which, FILE_SYSTEM_CODE_TYPE code) {
    switch (which) {
        case CONTENTS:
            return {nullptr, &base.contents};
        case AUTHOR:
            return {nullptr, &markUp.title};
        case SUBJECT:
            return {nullptr, &markUp.subject};
        case NOTE_ICON:
            return {&note.icon};
        case STAMP_NAME:
            return {&stamp.name};
        case ATTACHMENT_ICON:
            return {&file.icon};
        case ATTACHED_FILE:
            return nameIn(file, code, Place::NAME_OF_PATH);
        default:
            return qm_LinkInfo::find(which, code);
    }
}

bool qm_AnnotInfo::read(PDF_Base::CAnnotsOperation& from) {
    qm_AnnotInfo found;
    if (!from.getBaseData(found.base)) {
        return false;
    }
    found.type = from.getAnnotsType();
    bool isRead = false;
    switch (found.type) {
        case PdfCommon::ANNOT_LINK: {
            PdfCommon::LinkAnnot link;
            isRead = from.getLinkData(link);
            found.highlight = link.highlight;
            if (const auto* const known = std::get_if<PdfCommon::LinkTarget>(&link.action)) {
                found.qm_LinkInfo::take(*known);
            } else {
                found.target.action.kind = PdfCommon::ACTION_OTHER;
                found.otherAction = std::move(link.action);
            }
            break;
        }
        case PdfCommon::ANNOT_TEXT:
            isRead = from.getMarkUpData(found.markUp) && from.getTextData(found.note);
            break;
        case PdfCommon::ANNOT_STAMP:
            isRead = from.getMarkUpData(found.markUp) && from.getStampData(found.stamp);
            break;
        case PdfCommon::ANNOT_FILE_ATTACHMENT:
            from.getFAttachData(found.file);  // annotations without a file can be listed, too
            isRead = from.getMarkUpData(found.markUp);
            break;
        default:
            break;
    }
    if (isRead) {
        found.standFor(from);
        *this = std::move(found);
    }
    return isRead;
}

void qm_AnnotInfo::standFor(PDF_Base::CAnnotsOperation& annotation) {
    operation = annotation.weak_from_this();
    const PDF_Base::PDFIndirect* const indirect = annotation.getAnnot()->getIndirect();
    const auto found = indirect ? indirect->getReference() : PDF_Base::IndirectObj();
    if (!history || reference != found) {
        history = std::make_shared<AnnotHistory>();
    }
    reference = found;
    history->add(AnnotFeatures(annotation));
}

void qm_AnnotInfo::attach(const CallerPath& path) {
    content = std::make_shared<InputDocument>(path);
    const bool isNamedByPath =
        file.mask == PdfCommon::OLFileSpecTD::FILE_NAME && file.fileName == nameOfContent;
    if (file.mask == 0 || isNamedByPath) {
        put(ATTACHED_FILE, quillmark::pathToUtf16(path).value_or(u""), FILE_SYSTEM_ANY);
        nameOfContent = file.fileName;
    }
}

bool qm_AnnotInfo::setFileOf(PDF_Base::CAnnotsOperation& to) {
    PdfCommon::AnnotFAttach data = file;
    if (content) {
        std::istream& input = content->fromStart();
        input.seekg(0, std::ios::end);
        const auto length = static_cast<std::int64_t>(input.tellg());
        if (length < 0) {
            return false;
        }
        data.contentLength2 = length;
        data.contentStream2 = std::shared_ptr<std::istream>(content, &content->fromStart());
    }
    return to.setFAttachData(data) && to.getFAttachData(file);
}

bool qm_AnnotInfo::write(PDF_Base::CAnnotsOperation& to) {
    const bool isWritten = setDataOf(to);
    if (isWritten) {
        standFor(to);
    }
    return isWritten;
}

bool qm_AnnotInfo::setDataOf(PDF_Base::CAnnotsOperation& to) {
    AnnotBaseData common = base;
    common.type = type;
    if (common.borderStyle != PdfCommon::BORDER_STYLE_DASHED) {
        common.dashValues.clear();
    }
    if (!to.setBaseData(common)) {
        return false;
    }
    if (type == PdfCommon::ANNOT_LINK) {
        const bool isOther = target.action.kind == PdfCommon::ACTION_OTHER;
        return to.setLinkData({isOther ? otherAction : PdfCommon::LinkAnnot::Action(written()), highlight});
    }
    MarkUpAnnot shared = markUp;
    if (shared.popup && (shared.popup->rect.left == shared.popup->rect.right ||
                         shared.popup->rect.top == shared.popup->rect.bottom)) {
        // Browsers write windows without a place. Such a window stays.
        MarkUpAnnot before;
        const bool isStored =
            to.getMarkUpData(before) && before.popup && before.popup->rect == shared.popup->rect;
        if (!isStored) {
            shared.popup.reset();
        }
    }
    if (!to.setMarkUpData(shared)) {
        return false;
    }
    switch (type) {
        case PdfCommon::ANNOT_TEXT:
            return to.setTextData(note);
        case PdfCommon::ANNOT_STAMP:
            return to.setStampData(stamp);
        case PdfCommon::ANNOT_FILE_ATTACHMENT:
            return setFileOf(to);
        default:
            return false;
    }
}

// --- the value

QmAnnotInfo::QmAnnotInfo() : QmLinkInfo(std::make_unique<qm_AnnotInfo>()) {}
QmAnnotInfo::QmAnnotInfo(const QmAnnotInfo& other)
    : QmLinkInfo(std::make_unique<qm_AnnotInfo>(*other.getAnnotInfo())) {}
QmAnnotInfo& QmAnnotInfo::operator=(const QmAnnotInfo& other) {
    *getAnnotInfo() = *other.getAnnotInfo();
    return *this;
}
QmAnnotInfo::~QmAnnotInfo() = default;

qm_AnnotInfo* QmAnnotInfo::getAnnotInfo() const {
    return static_cast<qm_AnnotInfo*>(record_.get());
}

ANNOT_TYPE QmAnnotInfo::getAnnotType() const {
    return codeIn<ANNOT_TYPE>(types, getAnnotInfo()->type);
}
void QmAnnotInfo::setAnnotType(ANNOT_TYPE type) {
    getAnnotInfo()->type = valueIn(types, type);
}

void QmAnnotInfo::getCommRect(float& left, float& top, float& right, float& bottom) const {
    copyCorners(getAnnotInfo()->base.rect, left, top, right, bottom);
}
void QmAnnotInfo::setCommRect(float left, float top, float right, float bottom) {
    getAnnotInfo()->base.rect = {left, top, right, bottom};
}

void QmAnnotInfo::getCommColor(float& red, float& green, float& blue) const {
    const auto& color = getAnnotInfo()->base.color;
    red = color[0];
    green = color[1];
    blue = color[2];
}
void QmAnnotInfo::setCommColor(float red, float green, float blue) {
    getAnnotInfo()->base.color = {red, green, blue};
    getAnnotInfo()->base.mask |= AnnotBaseData::COLOR;
}

void QmAnnotInfo::getCommDate(QmDateInfo& date) const {
    date = dateInfo(getAnnotInfo()->base.modDate);
}
void QmAnnotInfo::setCommDate(const QmDateInfo& date) {
    getAnnotInfo()->base.modDate = dateRecord(date);
    getAnnotInfo()->base.mask |= AnnotBaseData::CHANGE_DATE;
}

int QmAnnotInfo::getCommFlag() const {
    return static_cast<int>(getAnnotInfo()->base.flags);
}
void QmAnnotInfo::setCommFlag(int flags) {
    getAnnotInfo()->base.flags = static_cast<std::uint32_t>(flags);
}

// BORDER_STYLE_TYPE begins with "no border", but the styles of PdfCommon end with it. So the numbers of all
// other styles differ by 1.
BORDER_STYLE_TYPE QmAnnotInfo::getCommBorderStyle() const {
    const std::int32_t style = getAnnotInfo()->base.borderStyle;
    if (style == PdfCommon::BORDER_STYLE_NONE) {
        return BORDER_NONE;
    }
    return style > 0 && style < PdfCommon::BORDER_STYLE_NONE ? static_cast<BORDER_STYLE_TYPE>(style + 1)
                                                             : BORDER_SOLID;
}
void QmAnnotInfo::setCommBorderStyle(BORDER_STYLE_TYPE style) {
    AnnotBaseData& base = getAnnotInfo()->base;
    base.borderStyle = style == BORDER_NONE                                 ? PdfCommon::BORDER_STYLE_NONE
                       : style >= BORDER_SOLID && style <= BORDER_UNDERLINE ? style - 1
                                                                            : PdfCommon::BORDER_STYLE_SOLID;
    base.mask |= AnnotBaseData::BORDER_DICTIONARY;
}
float QmAnnotInfo::getCommBorderWidth() const {
    return getAnnotInfo()->base.borderWidth;
}
void QmAnnotInfo::setCommBorderWidth(float width) {
    getAnnotInfo()->base.borderWidth = width;
    getAnnotInfo()->base.mask |= AnnotBaseData::BORDER_DICTIONARY;
}
int QmAnnotInfo::getCommBorderPatternCounter() const {
    return static_cast<int>(getAnnotInfo()->base.dashValues.size());
}
float* QmAnnotInfo::getCommBorderPattern(float* buffer, int count) const {
    const std::vector<float>& dashes = getAnnotInfo()->base.dashValues;
    if (buffer && count > 0) {
        std::copy_n(dashes.begin(), std::min(dashes.size(), static_cast<std::size_t>(count)), buffer);
    }
    return buffer;
}
void QmAnnotInfo::setCommBorderPattern(const float* values, int count) {
    const std::size_t kept = values && count > 0 ? std::min(static_cast<std::size_t>(count), mostDashes) : 0;
    getAnnotInfo()->base.dashValues.assign(values, values + kept);
    getAnnotInfo()->base.mask |= AnnotBaseData::BORDER_DICTIONARY;
}

void QmAnnotInfo::getMarkUpDate(QmDateInfo& date) const {
    date = dateInfo(getAnnotInfo()->markUp.creationDate);
}
void QmAnnotInfo::setMarkUpDate(const QmDateInfo& date) {
    getAnnotInfo()->markUp.creationDate = dateRecord(date);
    getAnnotInfo()->markUp.mask |= MarkUpAnnot::CREATION_DATE;
}
float QmAnnotInfo::getMarkUpCA() const {
    const MarkUpAnnot& markUp = getAnnotInfo()->markUp;
    return markUp.mask & MarkUpAnnot::OPACITY ? markUp.opacity : 1;
}
void QmAnnotInfo::setMarkUpCA(float opacity) {
    getAnnotInfo()->markUp.opacity = opacity;
    getAnnotInfo()->markUp.mask |= MarkUpAnnot::OPACITY;
}

bool QmAnnotInfo::getPopUpRect(float& left, float& top, float& right, float& bottom) const {
    const std::optional<PdfCommon::PopUpAnnot>& popup = getAnnotInfo()->markUp.popup;
    copyCorners(popup ? popup->rect : PdfCommon::RectangleAnnot(), left, top, right, bottom);
    return popup.has_value();
}
void QmAnnotInfo::setPopUpRect(float left, float top, float right, float bottom) {
    popupOf(*getAnnotInfo()).rect = {left, top, right, bottom};
}
bool QmAnnotInfo::getPopUpOpen() const {
    const std::optional<PdfCommon::PopUpAnnot>& popup = getAnnotInfo()->markUp.popup;
    return popup && popup->open;
}
void QmAnnotInfo::setPopUpOpen(bool open) {
    popupOf(*getAnnotInfo()).open = open;
}

LINK_ANNOT_TYPE QmAnnotInfo::getLinkType() const {
    const PdfCommon::OLActionKind kind = record_->target.action.kind;
    return kind == PdfCommon::ACTION_OTHER ? LINK_ANNOT_PAGE : static_cast<LINK_ANNOT_TYPE>(kind);
}
void QmAnnotInfo::setLinkType(LINK_ANNOT_TYPE type) {
    const bool isKnown = type >= LINK_ANNOT_PAGE && type <= LINK_ANNOT_WEB_PAGE;
    record_->target.action.kind =
        isKnown ? static_cast<PdfCommon::OLActionKind>(type) : PdfCommon::ACTION_GOTO;
}
LINK_HIGHLIGHT_MODE_TYPE QmAnnotInfo::getLinkHighlight() const {
    return codeIn<LINK_HIGHLIGHT_MODE_TYPE>(highlights, getAnnotInfo()->highlight);
}
void QmAnnotInfo::setLinkHighlight(LINK_HIGHLIGHT_MODE_TYPE mode) {
    getAnnotInfo()->highlight = valueIn(highlights, mode);
}

// --- the attached file

namespace {

int attach(qm_AnnotInfo& record, const CallerPath& path) {
    record.attach(path);
    return 0;
}

template <typename Output>
int writeContent(const qm_AnnotInfo& record, Output& output) {
    const PdfCommon::AnnotFAttach& file = record.file;
    // The length is 0 when there is no file, and -1 when the file can't be read.
    if (!file.contentStream && file.contentLength == 0) {
        return 0;
    }
    try {
        OutputDocument target(output);
        const auto annotation = record.operation.lock();
        if (annotation && annotation->getAnnot()) {
            target.refuseSource(*annotation->getAnnot()->getDoc()->getIstream());
        }
        if (!file.contentStream || !PDF_Base::copyAll(*file.contentStream, target.stream())) {
            return QM_ERROR_OUTLINE;
        }
        target.handOut();
        return 0;
    } catch (const QmToolException&) {
        return QM_ERROR_OUTLINE;
    }
}

}  // namespace

int QmAnnotInfo::readAttachedFile(const std::string& path) {
    return attach(*getAnnotInfo(), path);
}
int QmAnnotInfo::readAttachedFile(const char* path) {
    return attach(*getAnnotInfo(), path);
}
int QmAnnotInfo::readAttachedFileW(const std::u16string& path) {
    return attach(*getAnnotInfo(), path);
}
int QmAnnotInfo::readAttachedFileW(const char16_t* path) {
    return attach(*getAnnotInfo(), path);
}
int QmAnnotInfo::readAttachedFile(std::istream& input) {
    getAnnotInfo()->content = std::make_shared<InputDocument>(input);
    return 0;
}

int QmAnnotInfo::writeAttachedFile(const std::string& path) const {
    return writeContent(*getAnnotInfo(), path);
}
int QmAnnotInfo::writeAttachedFile(const char* path) const {
    return writeContent(*getAnnotInfo(), path);
}
int QmAnnotInfo::writeAttachedFileW(const std::u16string& path) const {
    return writeContent(*getAnnotInfo(), path);
}
int QmAnnotInfo::writeAttachedFileW(const char16_t* path) const {
    return writeContent(*getAnnotInfo(), path);
}
int QmAnnotInfo::writeAttachedFile(std::ostream& output) const {
    return writeContent(*getAnnotInfo(), output);
}

}  // namespace QMPlexaCP
