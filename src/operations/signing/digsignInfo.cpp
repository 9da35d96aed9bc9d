#include "operations/signing/digsignInfo.h"

#include <algorithm>
#include <limits>
#include <type_traits>

#include "operations/signing/digsignRecord.h"
#include "operations/signing/signatureCertificates.h"
#include "operations/textBuffer.h"

namespace QMPlexaCP {

namespace {

void setUnlessNull(std::string& target, const char* text) {
    if (text) {
        target = text;
    }
}

// Sets a value that may have been read of a signature. From then on it is the caller's.
template <typename Value, typename Given>
void setOwn(qm_DigsignInfo& record, SignatureValue which, Value qm_DigsignInfo::*member, const Given& value) {
    if constexpr (std::is_pointer_v<Given>) {
        if (!value) {
            return;
        }
    }
    record.*member = value;
    record.readValues &= ~static_cast<unsigned>(which);
}

}  // namespace

QmDigsignInfo::QmDigsignInfo() : record_(std::make_unique<qm_DigsignInfo>()) {}
QmDigsignInfo::QmDigsignInfo(const QmDigsignInfo& other)
    : record_(std::make_unique<qm_DigsignInfo>(*other.record_)) {}
QmDigsignInfo& QmDigsignInfo::operator=(const QmDigsignInfo& other) {
    *record_ = *other.record_;
    return *this;
}
QmDigsignInfo::~QmDigsignInfo() = default;

void QmDigsignInfo::clear() {
    *record_ = qm_DigsignInfo();
}

qm_DigsignInfo* QmDigsignInfo::getDigsignInfo() const {
    return record_.get();
}

std::string QmDigsignInfo::getFilter() const {
    return record_->filter;
}
char* QmDigsignInfo::getFilter(char* buffer, int size) const {
    return copyToBuffer(record_->filter, buffer, size);
}
void QmDigsignInfo::setFilter(const std::string& text) {
    setOwn(*record_, VALUE_FILTER, &qm_DigsignInfo::filter, text);
}
void QmDigsignInfo::setFilter(const char* text) {
    setOwn(*record_, VALUE_FILTER, &qm_DigsignInfo::filter, text);
}

std::string QmDigsignInfo::getSubFilter() const {
    return record_->subFilter;
}
char* QmDigsignInfo::getSubFilter(char* buffer, int size) const {
    return copyToBuffer(record_->subFilter, buffer, size);
}
void QmDigsignInfo::setSubFilter(const std::string& text) {
    setOwn(*record_, VALUE_SUB_FILTER, &qm_DigsignInfo::subFilter, text);
}
void QmDigsignInfo::setSubFilter(const char* text) {
    setOwn(*record_, VALUE_SUB_FILTER, &qm_DigsignInfo::subFilter, text);
}

std::string QmDigsignInfo::getSigLocation() const {
    return record_->location;
}
char* QmDigsignInfo::getSigLocation(char* buffer, int size) const {
    return copyToBuffer(record_->location, buffer, size);
}
void QmDigsignInfo::setSigLocation(const std::string& text) {
    setOwn(*record_, VALUE_LOCATION, &qm_DigsignInfo::location, text);
}
void QmDigsignInfo::setSigLocation(const char* text) {
    setOwn(*record_, VALUE_LOCATION, &qm_DigsignInfo::location, text);
}

std::string QmDigsignInfo::getSigContactInfo() const {
    return record_->contactInfo;
}
char* QmDigsignInfo::getSigContactInfo(char* buffer, int size) const {
    return copyToBuffer(record_->contactInfo, buffer, size);
}
void QmDigsignInfo::setSigContactInfo(const std::string& text) {
    setOwn(*record_, VALUE_CONTACT, &qm_DigsignInfo::contactInfo, text);
}
void QmDigsignInfo::setSigContactInfo(const char* text) {
    setOwn(*record_, VALUE_CONTACT, &qm_DigsignInfo::contactInfo, text);
}

std::string QmDigsignInfo::getSigReason() const {
    return record_->reason;
}
char* QmDigsignInfo::getSigReason(char* buffer, int size) const {
    return copyToBuffer(record_->reason, buffer, size);
}
void QmDigsignInfo::setSigReason(const std::string& text) {
    setOwn(*record_, VALUE_REASON, &qm_DigsignInfo::reason, text);
}
void QmDigsignInfo::setSigReason(const char* text) {
    setOwn(*record_, VALUE_REASON, &qm_DigsignInfo::reason, text);
}

std::string QmDigsignInfo::getName() const {
    return record_->name;
}
char* QmDigsignInfo::getName(char* buffer, int size) const {
    return copyToBuffer(record_->name, buffer, size);
}
void QmDigsignInfo::setName(const std::string& text) {
    record_->name = text;
    record_->hasChosenName = false;
}
void QmDigsignInfo::setName(const char* text) {
    if (text) {
        setName(std::string(text));
    }
}

void QmDigsignInfo::setPropBuild(const char* text) {
    record_->propBuild = text ? text : "";
}
std::string QmDigsignInfo::getSigName() const {
    return record_->signerName;
}
char* QmDigsignInfo::getSigName(char* buffer, int size) const {
    return copyToBuffer(record_->signerName, buffer, size);
}

QmDateInfo* QmDigsignInfo::getSigDate() const {
    return &record_->date;
}
void QmDigsignInfo::setSigDate(const QmDateInfo& date) {
    setOwn(*record_, VALUE_DATE, &qm_DigsignInfo::date, date);
}
std::string QmDigsignInfo::getSigDateStr() const {
    std::string text = record_->date.getYear() < 0 ? std::string() : record_->date.getDateString();
    std::erase(text, '\'');
    return text;
}
char* QmDigsignInfo::getSigDateStr(char* buffer, int size) const {
    return copyToBuffer(getSigDateStr(), buffer, size);
}

void QmDigsignInfo::getByteRange(std::int64_t& offset1, std::int64_t& length1, std::int64_t& offset2,
                                 std::int64_t& length2) const {
    offset1 = record_->byteRange[0];
    length1 = record_->byteRange[1];
    offset2 = record_->byteRange[2];
    length2 = record_->byteRange[3];
}
void QmDigsignInfo::getByteRange(int& offset1, int& length1, int& offset2, int& length2) const {
    int* const target[] = {&offset1, &length1, &offset2, &length2};
    for (std::size_t index = 0; index < std::size(target); ++index) {
        using Limits = std::numeric_limits<int>;
        *target[index] = static_cast<int>(
            std::clamp<std::int64_t>(record_->byteRange[index], Limits::min(), Limits::max()));
    }
}

bool QmDigsignInfo::getVisible() const {
    float x1, y1, x2, y2;
    record_->rectangle.getRect(&x1, &y1, &x2, &y2);
    return x1 != 0 || y1 != 0 || x2 != 0 || y2 != 0;
}
void QmDigsignInfo::getRect(int& page, float& x1, float& y1, float& x2, float& y2) const {
    page = record_->page;
    record_->rectangle.getRect(&x1, &y1, &x2, &y2);
}
void QmDigsignInfo::setRect(int page, float x1, float y1, float x2, float y2) {
    record_->page = page;
    record_->rectangle.setRect(x1, y1, x2, y2);
}
int QmDigsignInfo::getPage() const {
    return record_->page;
}
void QmDigsignInfo::setPage(int page) {
    setRect(page, 0, 0, 0, 0);
}

int QmDigsignInfo::getFlag() const {
    return record_->annotationFlags;
}
void QmDigsignInfo::setFlag(int flags) {
    record_->annotationFlags = flags;
}
int QmDigsignInfo::getFieldFlag() const {
    return record_->fieldFlags;
}
void QmDigsignInfo::setFieldFlag(int flags) {
    record_->fieldFlags = flags;
}
int QmDigsignInfo::getRotate() const {
    return record_->rotation;
}
void QmDigsignInfo::setRotate(int degrees) {
    setOwn(*record_, VALUE_ROTATION, &qm_DigsignInfo::rotation, degrees);
}
LINK_HIGHLIGHT_MODE_TYPE QmDigsignInfo::getHighlight() const {
    return record_->highlight;
}
void QmDigsignInfo::setHighlight(LINK_HIGHLIGHT_MODE_TYPE mode) {
    record_->highlight = mode;
}

void QmDigsignInfo::getBackColor(float& red, float& green, float& blue) const {
    record_->backColor.getColor(&red, &green, &blue);
}
void QmDigsignInfo::setBackColor(float red, float green, float blue) {
    record_->backColor.setColor(red, green, blue);
}
void QmDigsignInfo::getBorderColor(float& red, float& green, float& blue) const {
    record_->borderColor.getColor(&red, &green, &blue);
}
void QmDigsignInfo::setBorderColor(float red, float green, float blue) {
    record_->borderColor.setColor(red, green, blue);
}
BORDER_STYLE_TYPE QmDigsignInfo::getBorderStyle() const {
    return record_->borderStyle;
}
void QmDigsignInfo::setBorderStyle(BORDER_STYLE_TYPE style) {
    record_->borderStyle = style;
}
float QmDigsignInfo::getBorderWidth() const {
    return record_->borderWidth;
}
void QmDigsignInfo::setBorderWidth(float width) {
    record_->borderWidth = width;
}
int QmDigsignInfo::getBorderPatternCounter() const {
    return record_->borderPatternCount;
}
float* QmDigsignInfo::getBorderPattern(float* values, int count) const {
    if (values) {
        std::copy_n(record_->borderPattern.begin(), std::clamp(count, 0, maximumPattern), values);
    }
    return values;
}
void QmDigsignInfo::setBorderPattern(const float* values, int count) {
    record_->borderPatternCount = std::clamp(count, 0, maximumPattern);
    if (values && record_->borderPatternCount > 0) {
        std::copy_n(values, record_->borderPatternCount, record_->borderPattern.begin());
    } else {
        record_->borderPattern.front() = 0;
    }
}

int QmDigsignInfo::getDisplayInfo() const {
    return record_->displayInfo;
}
void QmDigsignInfo::setDisplayInfo(int bits) {
    record_->displayInfo = bits;
}
std::string QmDigsignInfo::getFontName() const {
    return record_->font.getFontName();
}
char* QmDigsignInfo::getFontName(char* buffer, int size) const {
    return copyToBuffer(record_->font.getFontName(), buffer, size);
}
void QmDigsignInfo::setFontName(std::string& name) {
    record_->font.setFontName(name);
    record_->readValues &= ~static_cast<unsigned>(VALUE_FONT_NAME);
}
void QmDigsignInfo::setFontName(const char* name) {
    if (name) {
        std::string text = name;
        setFontName(text);
    }
}
float QmDigsignInfo::getFontSize() const {
    return record_->font.getFontSize();
}
void QmDigsignInfo::setFontSize(float size) {
    record_->font.setFontSize(size);
}
int QmDigsignInfo::getFontWeight() const {
    return record_->fontWeight;
}
void QmDigsignInfo::setFontWeight(int weight) {
    setOwn(*record_, VALUE_FONT_WEIGHT, &qm_DigsignInfo::fontWeight, weight);
}
void QmDigsignInfo::getFontColor(float& red, float& green, float& blue) const {
    record_->font.getFontColor(&red, &green, &blue);
}
void QmDigsignInfo::setFontColor(float red, float green, float blue) {
    record_->font.setFontColor(red, green, blue);
}

DIGSIGN_GRAP_TYPE QmDigsignInfo::getGraphic() const {
    return record_->graphic;
}
void QmDigsignInfo::setGraphic(DIGSIGN_GRAP_TYPE graphic) {
    record_->graphic = graphic;
}
void QmDigsignInfo::setImage(const std::string& text) {
    record_->imagePath = text;
}
void QmDigsignInfo::setImage(const char* text) {
    setUnlessNull(record_->imagePath, text);
}
void QmDigsignInfo::setImportPdf(const std::string& path, int page) {
    record_->importPath = path;
    record_->importPage = page;
}
void QmDigsignInfo::setImportPdf(const char* path, int page) {
    if (path) {
        setImportPdf(std::string(path), page);
    }
}
void QmDigsignInfo::setBackImage(std::string path) {
    record_->backImagePath = std::move(path);
}
void QmDigsignInfo::setBackImage(const char* text) {
    setUnlessNull(record_->backImagePath, text);
}
bool QmDigsignInfo::getBackImage(std::ostream&) const {
    return false;
}
bool QmDigsignInfo::getImage(std::ostream&) const {
    return false;
}
bool QmDigsignInfo::getImportPdf(std::ostream&) const {
    return false;
}

bool QmDigsignInfo::getPermission(DIGSIGN_PERMS_TYPE& permission, bool& flag) const {
    permission = record_->permission;
    flag = record_->permissionFlag;
    return record_->certifies;
}
void QmDigsignInfo::setPermission(DIGSIGN_PERMS_TYPE permission, bool flag) {
    setOwn(*record_, VALUE_PERMISSION, &qm_DigsignInfo::certifies, true);
    record_->permission = permission;
    record_->permissionFlag = flag;
}

QmCertInfo* QmDigsignInfo::getCertInfo() const {
    return &record_->certificate;
}
void QmDigsignInfo::setCertInfo(const QmCertInfo& certificate, DIGSIGN_CERTADD_TYPE chain) {
    record_->certificate = certificate;
    record_->chain = chain;
    record_->signerChain = QmCertInfos();
}
void setSignerChain(QmDigsignInfo& signature, const QmCertInfos& chain) {
    signature.getDigsignInfo()->signerChain = chain;
}
int QmDigsignInfo::getDigestMethod() const {
    return record_->digestMethod;
}
void QmDigsignInfo::setDigestMethod(int method) {
    record_->digestMethod = method;
}

void QmDigsignInfo::setTimeStampServer(const std::string& url, const std::string& userId,
                                       const std::string& password, DIGSIGN_TIMESTAMP_TYPE type) {
    record_->timeStampServer = {type, url, userId, password};
}
void QmDigsignInfo::setTimeStampServer(const char* url, const char* userId, const char* password,
                                       DIGSIGN_TIMESTAMP_TYPE type) {
    const auto textOf = [](const char* text) { return std::string(text ? text : ""); };
    record_->timeStampServer = {type, textOf(url), textOf(userId), textOf(password)};
}
void QmDigsignInfo::clearTimeStampServer() {
    record_->timeStampServer = {TIMESTAMP_RFC3161_SHA1, {}, {}, {}};
}

}  // namespace QMPlexaCP
