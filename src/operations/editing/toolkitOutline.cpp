// The members of QmToolkit for bookmarks and annotations. They work on the document that inputOutline() has
// opened.

#include "operations/documentFrame.h"
#include "operations/editing/editingContext.h"
#include "operations/toolkit.h"
#include "portability/narrowText.h"

namespace QMPlexaCP {

namespace {

template <typename Step>
auto edit(Step&& step) {
    return withFailures(failures::outline, step);
}

template <typename Input, typename Password>
void open(EditingContext& context, std::string& warning, Input& input, const Password& password) {
    warning.clear();
    edit([&] {
        context.close();
        context.open(std::make_shared<InputDocument>(input), callerPassword(password));
    });
}

}  // namespace

void QmToolkit::inputOutline(const char* path, const char* password) {
    open(*outlineEditing_, warning_, path, password);
}
void QmToolkit::inputOutline(const char16_t* path, const char16_t* password) {
    open(*outlineEditing_, warning_, path, password);
}
void QmToolkit::inputOutline(const std::string& path, const std::string& password) {
    open(*outlineEditing_, warning_, path, password);
}
void QmToolkit::inputOutline(const std::u16string& path, const std::u16string& password) {
    open(*outlineEditing_, warning_, path, password);
}
void QmToolkit::inputOutline(std::istream& input, const std::string& password) {
    open(*outlineEditing_, warning_, input, password);
}
void QmToolkit::inputOutline(std::istream& input, const std::u16string& password) {
    open(*outlineEditing_, warning_, input, password);
}
void QmToolkit::inputOutline(std::istream& input, const char* password) {
    open(*outlineEditing_, warning_, input, password);
}
void QmToolkit::inputOutline(std::istream& input, const char16_t* password) {
    open(*outlineEditing_, warning_, input, password);
}
void QmToolkit::inputOutline(const char* path, const unsigned char* password, int length) {
    open(*outlineEditing_, warning_, path, PasswordBytes{password, length});
}
void QmToolkit::inputOutline(const char16_t* path, const unsigned char* password, int length) {
    open(*outlineEditing_, warning_, path, PasswordBytes{password, length});
}
void QmToolkit::inputOutline(std::istream& input, const unsigned char* password, int length) {
    open(*outlineEditing_, warning_, input, PasswordBytes{password, length});
}
void QmToolkit::closeOutline() {
    edit([&] { outlineEditing_->close(); });
}

void QmToolkit::outputOutlineSub(std::ostream& output, const QmFileInfo& settings) {
    warning_.clear();
    withFailures(failures::settings, [&] { outlineEditing_->write(output, settings); });
    warning_ = outlineEditing_->warning();
}
void QmToolkit::outputOutline(const char* path, const QmFileInfo& settings) {
    writeDocument(failures::outline, path,
                  [&](OutputDocument& output) { outputOutlineSub(output.stream(), settings); });
}
void QmToolkit::outputOutline(const char16_t* path, const QmFileInfo& settings) {
    writeDocument(failures::outline, path,
                  [&](OutputDocument& output) { outputOutlineSub(output.stream(), settings); });
}
void QmToolkit::outputOutline(const std::string& path, const QmFileInfo& settings) {
    writeDocument(failures::outline, path,
                  [&](OutputDocument& output) { outputOutlineSub(output.stream(), settings); });
}
void QmToolkit::outputOutline(const std::u16string& path, const QmFileInfo& settings) {
    writeDocument(failures::outline, path,
                  [&](OutputDocument& output) { outputOutlineSub(output.stream(), settings); });
}
void QmToolkit::outputOutline(std::ostream& stream, const QmFileInfo& settings) {
    writeDocument(failures::outline, stream, [&](OutputDocument& output) {
        output.refuseSource(*outlineEditing_->editor().getDocument()->getIstream());
        outputOutlineSub(output.stream(), settings);
    });
}

int QmToolkit::getOutlineMaxpage() const {
    return edit([&] { return outlineEditing_->editor().PdfGetPDFPageNum(); });
}
void QmToolkit::getOutlinePaperSize(int page, float& width, float& height) const {
    edit([&] {
        if (outlineEditing_->editor().PdfGetPageSize(width, height, page) != 0) {
            throwError(QM_ERROR_OUTLINE);
        }
    });
}
int QmToolkit::getOutlineRotate(int page) const {
    return edit([&] {
        int rotation = 0;
        if (outlineEditing_->editor().getPageRotation(page, rotation) != 0) {
            throwError(QM_ERROR_OUTLINE);
        }
        return rotation;
    });
}

int QmToolkit::getOutlineMaxIndex() const {
    return edit([&] { return static_cast<int>(outlineEditing_->editor().getMaxOutlineIndex()); });
}
bool QmToolkit::enumOutline(int index, QmOutlineInfo& info) {
    return edit([&] { return outlineEditing_->enumOutline(index, info); });
}
bool QmToolkit::nextOutline(QmOutlineInfo& info) {
    return edit([&] { return outlineEditing_->nextOutline(info); });
}
bool QmToolkit::modifyOutline(const QmOutlineInfo& info) {
    return edit([&] { return outlineEditing_->modifyOutline(info); });
}
bool QmToolkit::deleteOutline(int index) {
    return edit([&] { return outlineEditing_->deleteOutline(index); });
}
bool QmToolkit::addOutline(const QmOutlineInfo& info) {
    return addOutline(0, info);
}
bool QmToolkit::addOutline(int index, const QmOutlineInfo& info) {
    return edit([&] { return outlineEditing_->addOutline(index, info); });
}
bool QmToolkit::insertOutline(int index, const QmOutlineInfo& info) {
    return edit([&] { return outlineEditing_->insertOutline(index, info); });
}
bool QmToolkit::appendOutline(int index, const QmOutlineInfo& info) {
    return edit([&] { return outlineEditing_->appendOutline(index, info); });
}

bool QmToolkit::enumAnnot(int page, QmAnnotInfo& info) {
    return edit([&] { return outlineEditing_->enumAnnot(page, info); });
}
bool QmToolkit::nextAnnot(QmAnnotInfo& info) {
    return edit([&] { return outlineEditing_->nextAnnot(info); });
}
bool QmToolkit::createAnnot(int page, const QmAnnotInfo& info) {
    return edit([&] { return outlineEditing_->createAnnot(page, info); });
}
bool QmToolkit::modifyAnnot(int page, const QmAnnotInfo& info) {
    return edit([&] { return outlineEditing_->modifyAnnot(page, info); });
}
bool QmToolkit::deleteAnnot(int page, const QmAnnotInfo& info) {
    return edit([&] { return outlineEditing_->deleteAnnot(page, info); });
}
bool QmToolkit::deleteAllAnnots(int page) {
    return edit([&] { return outlineEditing_->deleteAllAnnots(page); });
}

bool QmToolkit::addEncryptDictionaryData(const std::string& name, QmStringObject& values) {
    return edit([&] { return outlineEditing_->addEncryptStrings(name, values); });
}
bool QmToolkit::addEncryptDictionaryData(const std::string& name, QmStreamObject& values) {
    return edit([&] { return outlineEditing_->addEncryptStreams(name, values); });
}
bool QmToolkit::addEncryptDictionaryData(const char* name, QmStringObject& values) {
    return edit([&] { return outlineEditing_->addEncryptStrings(callerText(name), values); });
}
bool QmToolkit::addEncryptDictionaryData(const char* name, QmStreamObject& values) {
    return edit([&] { return outlineEditing_->addEncryptStreams(callerText(name), values); });
}
bool QmToolkit::addEncryptDictionaryData(const char16_t* name, QmStringObject& values) {
    return edit([&] { return outlineEditing_->addEncryptStrings(callerText(name), values); });
}
bool QmToolkit::addEncryptDictionaryData(const char16_t* name, QmStreamObject& values) {
    return edit([&] { return outlineEditing_->addEncryptStreams(callerText(name), values); });
}

void QmToolkit::outputTopPagePreviewData(const char*, const char*, const char*, int) {}

}  // namespace QMPlexaCP
