// The members of the toolkit that apply a list of edits to a document, one for each way to name a file and a
// password.

#include "operations/documentFrame.h"
#include "operations/editing/editRecord.h"
#include "operations/toolkit.h"

namespace QMPlexaCP {

namespace {

auto editWith(const QmEditItem& edits, const QmFileInfo& settings, std::string& warning) {
    warning.clear();
    return [&](InputDocument& document, const std::string& password, OutputDocument& result) {
        for (const auto& file : edits.getEditItem()->files) {
            result.refuseSource(file->stream());
        }
        warning = editDocument(document.fromStart(), password, result.stream(), edits, settings);
    };
}

}  // namespace

void QmToolkit::editPDF(const char* input, const char* password, const char* output, const QmEditItem& edits,
                        const QmFileInfo& settings) {
    rewriteDocument(failures::settings, input, password, output, editWith(edits, settings, warning_));
}
void QmToolkit::editPDF(const char16_t* input, const char16_t* password, const char16_t* output,
                        const QmEditItem& edits, const QmFileInfo& settings) {
    rewriteDocument(failures::settings, input, password, output, editWith(edits, settings, warning_));
}
void QmToolkit::editPDF(const std::string& input, const std::string& password, const std::string& output,
                        const QmEditItem& edits, const QmFileInfo& settings) {
    rewriteDocument(failures::settings, input, password, output, editWith(edits, settings, warning_));
}
void QmToolkit::editPDF(const std::u16string& input, const std::u16string& password,
                        const std::u16string& output, const QmEditItem& edits, const QmFileInfo& settings) {
    rewriteDocument(failures::settings, input, password, output, editWith(edits, settings, warning_));
}
void QmToolkit::editPDF(std::istream& input, const std::string& password, std::ostream& output,
                        const QmEditItem& edits, const QmFileInfo& settings) {
    rewriteDocument(failures::settings, input, password, output, editWith(edits, settings, warning_));
}
void QmToolkit::editPDF(std::istream& input, const std::u16string& password, std::ostream& output,
                        const QmEditItem& edits, const QmFileInfo& settings) {
    rewriteDocument(failures::settings, input, password, output, editWith(edits, settings, warning_));
}
void QmToolkit::editPDF(std::istream& input, const char* password, std::ostream& output,
                        const QmEditItem& edits, const QmFileInfo& settings) {
    rewriteDocument(failures::settings, input, password, output, editWith(edits, settings, warning_));
}
void QmToolkit::editPDF(std::istream& input, const char16_t* password, std::ostream& output,
                        const QmEditItem& edits, const QmFileInfo& settings) {
    rewriteDocument(failures::settings, input, password, output, editWith(edits, settings, warning_));
}
void QmToolkit::editPDF(const char* input, const unsigned char* password, int length, const char* output,
                        const QmEditItem& edits, const QmFileInfo& settings) {
    rewriteDocument(failures::settings, input, PasswordBytes{password, length}, output,
                    editWith(edits, settings, warning_));
}
void QmToolkit::editPDF(const char16_t* input, const unsigned char* password, int length,
                        const char16_t* output, const QmEditItem& edits, const QmFileInfo& settings) {
    rewriteDocument(failures::settings, input, PasswordBytes{password, length}, output,
                    editWith(edits, settings, warning_));
}
void QmToolkit::editPDF(std::istream& input, const unsigned char* password, int length, std::ostream& output,
                        const QmEditItem& edits, const QmFileInfo& settings) {
    rewriteDocument(failures::settings, input, PasswordBytes{password, length}, output,
                    editWith(edits, settings, warning_));
}

std::string QmToolkit::getEditWarning() const {
    return getWarning();
}

}  // namespace QMPlexaCP
