#include "operations/editing/linkInfo.h"

#include <tuple>

#include "operations/editing/descriptionRecords.h"
#include "pdfbase/annotations/fileNames.h"
#include "portability/narrowText.h"

namespace QMPlexaCP {

using PdfCommon::DestParameter;
using PdfCommon::LinkTarget;
using PdfCommon::OLFileSpecTD;
using PdfCommon::OLWinLaunchTD;
using quillmark::narrowToUtf16;
using quillmark::utf16ToNarrow;

namespace {

// Two positions in a path. The directory begins at `directory`, behind a drive such as "C:". The file's name
// begins at `name`.
struct PathParts {
    explicit PathParts(const std::u16string& path) {
        const bool hasDrive = path.size() > 1 && path[1] == u':' &&
                              ((path[0] >= u'A' && path[0] <= u'Z') || (path[0] >= u'a' && path[0] <= u'z'));
        directory = hasDrive ? 2 : 0;
        const std::size_t slash = path.find_last_of(u"\\/");
        name = slash == std::u16string::npos ? directory : slash + 1;
    }

    std::size_t directory;
    std::size_t name;
};

std::u16string pdfPath(const std::u16string& path) {
    const PathParts parts(path);
    std::u16string result = parts.directory > 0 ? std::u16string{u'/', path[0]} : std::u16string();
    for (std::size_t i = parts.directory; i < parts.name; ++i) {
        const bool isPair = path[i] == u'\\' && i + 1 < parts.name && path[i + 1] == u'\\';
        result += path[i] == u'\\' || path[i] == u':' ? u'/' : path[i];
        i += isPair ? 1 : 0;
    }
    return result + path.substr(parts.name);
}

// Returns the member `part` of each of the destination's four parameters.
template <typename Part>
std::tuple<Part&, Part&, Part&, Part&> partsOf(LinkTarget& target, Part DestParameter::*part) {
    DestParameter(&all)[4] = target.destination.parameters;
    return {all[0].*part, all[1].*part, all[2].*part, all[3].*part};
}

std::string ruled(const std::u16string& text, qm_LinkInfo::Place::Rule rule) {
    switch (rule) {
        case qm_LinkInfo::Place::PDF_PATH:
            return utf16ToNarrow(pdfPath(text));
        case qm_LinkInfo::Place::NAME_OF_PATH:
            return PDF_Base::nameInFolder(utf16ToNarrow(text));
        default:
            return utf16ToNarrow(text);
    }
}

}  // namespace

// --- the record

qm_LinkInfo::qm_LinkInfo() {
    target.action.newWindow = PdfCommon::NEW_WINDOW_NO;
}

qm_LinkInfo::Place qm_LinkInfo::nameIn(OLFileSpecTD& file, FILE_SYSTEM_CODE_TYPE code, Place::Rule rule) {
    switch (code) {
        case FILE_SYSTEM_ANY:
            return {&file.fileName, nullptr, rule, &file, OLFileSpecTD::FILE_NAME};
        case FILE_SYSTEM_MAC:
            return {&file.macName, nullptr, rule, &file, OLFileSpecTD::MAC_NAME};
        case FILE_SYSTEM_DOS:
            return {&file.dosName, nullptr, rule, &file, OLFileSpecTD::DOS_NAME};
        case FILE_SYSTEM_UNIX:
            return {&file.unixName, nullptr, rule, &file, OLFileSpecTD::UNIX_NAME};
        default:
            return {};
    }
}

qm_LinkInfo::Place qm_LinkInfo::find(Text which, FILE_SYSTEM_CODE_TYPE code) {
    switch (which) {
        case LINKED_FILE:
            return nameIn(target.action.fileSpec, code, Place::PDF_PATH);
        case FILE_TO_LAUNCH:
            return nameIn(fileToLaunch, code, Place::PDF_PATH);
        case WEB_PAGE:
            return {&target.action.uri};
        default:
            return {};
    }
}

void qm_LinkInfo::put(Text which, const std::u16string& text, FILE_SYSTEM_CODE_TYPE code) {
    const Place place = find(which, code);
    if (place.wide) {
        *place.wide = text;
    } else if (place.narrow) {
        *place.narrow = ruled(text, place.rule);
    }
    if (place.file) {
        place.file->mask |= place.bit;
    }
}

LinkTarget& qm_LinkInfo::ownTarget() {
    if (target.action.kind == PdfCommon::ACTION_OTHER) {
        target.action.kind = PdfCommon::ACTION_GOTO;
    }
    return target;
}

LinkTarget qm_LinkInfo::written() const {
    LinkTarget result = target;
    if (target.action.kind == PdfCommon::ACTION_LAUNCH) {
        result.action.fileSpec = fileToLaunch;
    }
    return result;
}

void qm_LinkInfo::take(const LinkTarget& read) {
    target = read;
    fileToLaunch = {};
    if (read.action.kind == PdfCommon::ACTION_LAUNCH) {
        std::swap(fileToLaunch, target.action.fileSpec);
    }
}

// --- texts

QmLinkInfo::QmLinkInfo(std::unique_ptr<qm_LinkInfo> record) : record_(std::move(record)) {}
QmLinkInfo::~QmLinkInfo() = default;

std::string QmLinkInfo::narrow(Text which, FILE_SYSTEM_CODE_TYPE code) const {
    const qm_LinkInfo::Place place = record_->find(which, code);
    return place.narrow ? *place.narrow : place.wide ? utf16ToNarrow(*place.wide) : std::string();
}

std::u16string QmLinkInfo::wide(Text which, FILE_SYSTEM_CODE_TYPE code) const {
    const qm_LinkInfo::Place place = record_->find(which, code);
    return place.wide ? *place.wide : place.narrow ? narrowToUtf16(*place.narrow) : std::u16string();
}

void QmLinkInfo::put(Text which, const std::string& text, FILE_SYSTEM_CODE_TYPE code) {
    const qm_LinkInfo::Place place = record_->find(which, code);
    if (place.narrow && place.rule == qm_LinkInfo::Place::AS_IT_IS) {
        *place.narrow = text;
    } else {
        put(which, narrowToUtf16(text), code);
    }
}

void QmLinkInfo::put(Text which, const std::u16string& text, FILE_SYSTEM_CODE_TYPE code) {
    record_->put(which, text, code);
}

// --- values

LINKED_NEW_WINDOW_TYPE QmLinkInfo::getLinkedNewWindowType() const {
    const PdfCommon::OLActionTD& action = record_->target.action;
    const bool hasFile = action.kind == PdfCommon::ACTION_GOTO_R || action.kind == PdfCommon::ACTION_LAUNCH;
    return hasFile ? static_cast<LINKED_NEW_WINDOW_TYPE>(action.newWindow) : LINKED_NEW_WINDOW_NO;
}
void QmLinkInfo::setLinkedNewWindowType(LINKED_NEW_WINDOW_TYPE type) {
    const bool isKnown = type == LINKED_NEW_WINDOW_NOT_GIVEN || type == LINKED_NEW_WINDOW_YES;
    record_->target.action.newWindow = isKnown ? static_cast<std::int32_t>(type) : PdfCommon::NEW_WINDOW_NO;
}

void QmLinkInfo::getWinAppLaunchInfo(std::string& file, std::string& directory,
                                     WINAPP_LAUNCH_INFO_TYPE& operation, std::string& parameters) const {
    const OLWinLaunchTD& launch = record_->target.action.winLaunch;
    file = launch.file;
    directory = launch.directory;
    operation = launch.print ? WINAPP_PRINT : WINAPP_OPEN;
    parameters = launch.parameters;
}
void QmLinkInfo::getWinAppLaunchInfoW(std::u16string& file, std::u16string& directory,
                                      WINAPP_LAUNCH_INFO_TYPE& operation, std::u16string& parameters) const {
    const OLWinLaunchTD& launch = record_->target.action.winLaunch;
    file = narrowToUtf16(launch.file);
    directory = narrowToUtf16(launch.directory);
    operation = launch.print ? WINAPP_PRINT : WINAPP_OPEN;
    parameters = narrowToUtf16(launch.parameters);
}
void QmLinkInfo::getWinAppLaunchInfo(char* file, int fileSize, char* directory, int directorySize,
                                     WINAPP_LAUNCH_INFO_TYPE& operation, char* parameters,
                                     int parametersSize) const {
    if (file && directory && parameters && fileSize > 0 && directorySize > 0 && parametersSize > 0) {
        std::string texts[3];
        getWinAppLaunchInfo(texts[0], texts[1], operation, texts[2]);
        copyToBuffer(texts[0], file, fileSize);
        copyToBuffer(texts[1], directory, directorySize);
        copyToBuffer(texts[2], parameters, parametersSize);
    }
}
void QmLinkInfo::getWinAppLaunchInfoW(char16_t* file, int fileSize, char16_t* directory, int directorySize,
                                      WINAPP_LAUNCH_INFO_TYPE& operation, char16_t* parameters,
                                      int parametersSize) const {
    if (file && directory && parameters && fileSize > 0 && directorySize > 0 && parametersSize > 0) {
        std::u16string texts[3];
        getWinAppLaunchInfoW(texts[0], texts[1], operation, texts[2]);
        copyToBuffer(texts[0], file, fileSize);
        copyToBuffer(texts[1], directory, directorySize);
        copyToBuffer(texts[2], parameters, parametersSize);
    }
}
void QmLinkInfo::setWinAppLaunchInfo(const std::string& file, const std::string& directory,
                                     WINAPP_LAUNCH_INFO_TYPE operation, const std::string& parameters) {
    record_->target.action.winLaunch = {file, directory, operation == WINAPP_PRINT, parameters};
}
void QmLinkInfo::setWinAppLaunchInfo(const char* file, const char* directory,
                                     WINAPP_LAUNCH_INFO_TYPE operation, const char* parameters) {
    setWinAppLaunchInfo(orEmpty(file), orEmpty(directory), operation, orEmpty(parameters));
}
void QmLinkInfo::setWinAppLaunchInfoW(const std::u16string& file, const std::u16string& directory,
                                      WINAPP_LAUNCH_INFO_TYPE operation, const std::u16string& parameters) {
    setWinAppLaunchInfo(utf16ToNarrow(file), utf16ToNarrow(directory), operation, utf16ToNarrow(parameters));
}
void QmLinkInfo::setWinAppLaunchInfoW(const char16_t* file, const char16_t* directory,
                                      WINAPP_LAUNCH_INFO_TYPE operation, const char16_t* parameters) {
    setWinAppLaunchInfoW(orEmpty(file), orEmpty(directory), operation, orEmpty(parameters));
}

OUTLINE_VIEW_TYPE QmLinkInfo::viewStyle() const {
    return static_cast<OUTLINE_VIEW_TYPE>(record_->target.destination.kind);
}
void QmLinkInfo::setView(OUTLINE_VIEW_TYPE style) {
    const bool isKnown = style >= VIEW_XYZ && style <= VIEW_FIT_BV;
    record_->ownTarget().destination.kind =
        isKnown ? static_cast<PdfCommon::DestKind>(style) : PdfCommon::DEST_NONE;
}

void QmLinkInfo::viewParameters(float& first, float& second, float& third, float& fourth) const {
    std::tie(first, second, third, fourth) = partsOf(record_->target, &DestParameter::value);
}
void QmLinkInfo::setViewParameters(float first, float second, float third, float fourth) {
    partsOf(record_->ownTarget(), &DestParameter::value) = std::tie(first, second, third, fourth);
}

void QmLinkInfo::nullStates(bool& first, bool& second, bool& third, bool& fourth) const {
    std::tie(first, second, third, fourth) = partsOf(record_->target, &DestParameter::isNull);
}
void QmLinkInfo::setNullStates(bool first, bool second, bool third, bool fourth) {
    partsOf(record_->ownTarget(), &DestParameter::isNull) = std::tie(first, second, third, fourth);
}

int QmLinkInfo::page() const {
    return record_->target.destination.page;
}
void QmLinkInfo::setPage(int page) {
    record_->ownTarget().destination.page = page;
}

}  // namespace QMPlexaCP
