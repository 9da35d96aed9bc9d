#include "operations/editing/outlineInfo.h"

#include "operations/editing/descriptionRecords.h"

namespace QMPlexaCP {

using PdfCommon::OutlineTD;

qm_LinkInfo::Place qm_OutlineInfo::find(Text which, FILE_SYSTEM_CODE_TYPE code) {
    return which == TITLE ? Place{nullptr, &item.common.title} : qm_LinkInfo::find(which, code);
}

OutlineTD qm_OutlineInfo::toRecord() const {
    OutlineTD record = item;
    static_cast<PdfCommon::LinkTarget&>(record) = written();
    return record;
}

void qm_OutlineInfo::take(const OutlineTD& record) {
    item = record;
    qm_LinkInfo::take(record);
}

QmOutlineInfo::QmOutlineInfo() : QmLinkInfo(std::make_unique<qm_OutlineInfo>()) {}
QmOutlineInfo::QmOutlineInfo(const QmOutlineInfo& other)
    : QmLinkInfo(std::make_unique<qm_OutlineInfo>(*other.getOutlineInfo())) {}
QmOutlineInfo& QmOutlineInfo::operator=(const QmOutlineInfo& other) {
    *getOutlineInfo() = *other.getOutlineInfo();
    return *this;
}
QmOutlineInfo::~QmOutlineInfo() = default;

qm_OutlineInfo* QmOutlineInfo::getOutlineInfo() const {
    return static_cast<qm_OutlineInfo*>(record_.get());
}

void QmOutlineInfo::getColor(float& red, float& green, float& blue) const {
    const PdfCommon::OLCommTD& common = getOutlineInfo()->item.common;
    red = common.red;
    green = common.green;
    blue = common.blue;
}
void QmOutlineInfo::setColor(float red, float green, float blue) {
    PdfCommon::OLCommTD& common = getOutlineInfo()->item.common;
    common.red = red;
    common.green = green;
    common.blue = blue;
}

int QmOutlineInfo::getFontType() const {
    return getOutlineInfo()->item.common.style;
}
void QmOutlineInfo::setFontType(int type) {
    getOutlineInfo()->item.common.style = type & 3;
}

bool QmOutlineInfo::getOutlineExpand() const {
    return getOutlineInfo()->item.common.open;
}
void QmOutlineInfo::setOutlineExpand(bool expand) {
    getOutlineInfo()->item.common.open = expand;
}

int QmOutlineInfo::getParentIndex() const {
    return static_cast<int>(getOutlineInfo()->item.parentIndex);
}
void QmOutlineInfo::setParentIndex(int index) {
    getOutlineInfo()->item.parentIndex = static_cast<std::uint32_t>(index);
}
int QmOutlineInfo::getCurrentIndex() const {
    return static_cast<int>(getOutlineInfo()->item.index);
}
bool QmOutlineInfo::getHasChildren() const {
    return getOutlineInfo()->item.hasChildren;
}

LINK_DEST_TYPE QmOutlineInfo::getDestType() const {
    const PdfCommon::OLActionKind kind = record_->target.action.kind;
    return kind == PdfCommon::ACTION_OTHER ? DEST_TYPE_PAGE : static_cast<LINK_DEST_TYPE>(kind);
}
void QmOutlineInfo::setDestType(LINK_DEST_TYPE type) {
    const bool isAction = type >= DEST_TYPE_OTHER_PDF && type <= DEST_TYPE_WEB_PAGE;
    record_->target.action.kind =
        isAction ? static_cast<PdfCommon::OLActionKind>(type) : PdfCommon::ACTION_GOTO;
    getOutlineInfo()->item.isAction = isAction;
}

}  // namespace QMPlexaCP
