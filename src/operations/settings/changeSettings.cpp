// The members of the toolkit that write a document with other settings.

#include "operations/documentFrame.h"
#include "operations/settings/outputSettings.h"
#include "operations/settings/settingsRecords.h"
#include "operations/toolkit.h"

namespace QMPlexaCP {

namespace {

// Writes the document with other settings. Returns a warning, usually empty.
[[nodiscard]] std::string change(std::istream& input, const std::string& password, std::ostream& output,
                                 const QmFileInfo& settings, NeededPassword needed) {
    // Bookmarks and named destinations aren't loaded, because they are only copied.
    const auto document =
        openDocument(input, password, needed, failures::settings, PDF_Base::LOAD_PAGES_FOR_OPEN_ACTION);
    saveDocument(document->document(), output, requestFor(settings, document->document()),
                 failures::rewriteSecurity);
    return document->warning();
}

// Returns the function that does the work of changeInformation(). rewriteDocument() calls this function.
auto changeWith(const QmFileInfo& settings, std::string& warning) {
    warning.clear();
    return [&](InputDocument& document, const std::string& password, OutputDocument& result) {
        warning = change(document.fromStart(), password, result.stream(), settings, NeededPassword::OF_OWNER);
    };
}

}  // namespace

void QmToolkit::changeInformationSub(std::istream& input, const std::string& password, int length,
                                     std::ostream& output, const QmFileInfo& settings) {
    warning_.clear();
    refuseSameStream(input, output);
    // The user's password is enough, too, when the output is arranged for the web and keeps the information
    // and the protection of the document.
    const bool isChange = !settings.getWebOptimize() || settings.getDocInfo() || settings.getEncryption();
    warning_ = change(input, usedPassword(password, length), output, settings,
                      isChange ? NeededPassword::OF_OWNER : NeededPassword::ANY);
}

void QmToolkit::changeInformation(const char* input, const char* password, const char* output,
                                  const QmFileInfo& settings) {
    rewriteDocument(failures::settings, input, password, output, changeWith(settings, warning_));
}
void QmToolkit::changeInformation(const char16_t* input, const char16_t* password, const char16_t* output,
                                  const QmFileInfo& settings) {
    rewriteDocument(failures::settings, input, password, output, changeWith(settings, warning_));
}
void QmToolkit::changeInformation(const std::string& input, const std::string& password,
                                  const std::string& output, const QmFileInfo& settings) {
    rewriteDocument(failures::settings, input, password, output, changeWith(settings, warning_));
}
void QmToolkit::changeInformation(const std::u16string& input, const std::u16string& password,
                                  const std::u16string& output, const QmFileInfo& settings) {
    rewriteDocument(failures::settings, input, password, output, changeWith(settings, warning_));
}
void QmToolkit::changeInformation(std::istream& input, const std::string& password, std::ostream& output,
                                  const QmFileInfo& settings) {
    rewriteDocument(failures::settings, input, password, output, changeWith(settings, warning_));
}
void QmToolkit::changeInformation(std::istream& input, const std::u16string& password, std::ostream& output,
                                  const QmFileInfo& settings) {
    rewriteDocument(failures::settings, input, password, output, changeWith(settings, warning_));
}
void QmToolkit::changeInformation(std::istream& input, const char* password, std::ostream& output,
                                  const QmFileInfo& settings) {
    rewriteDocument(failures::settings, input, password, output, changeWith(settings, warning_));
}
void QmToolkit::changeInformation(std::istream& input, const char16_t* password, std::ostream& output,
                                  const QmFileInfo& settings) {
    rewriteDocument(failures::settings, input, password, output, changeWith(settings, warning_));
}
void QmToolkit::changeInformation(const char* input, const unsigned char* password, int length,
                                  const char* output, const QmFileInfo& settings) {
    rewriteDocument(failures::settings, input, PasswordBytes{password, length}, output,
                    changeWith(settings, warning_));
}
void QmToolkit::changeInformation(const char16_t* input, const unsigned char* password, int length,
                                  const char16_t* output, const QmFileInfo& settings) {
    rewriteDocument(failures::settings, input, PasswordBytes{password, length}, output,
                    changeWith(settings, warning_));
}
void QmToolkit::changeInformation(std::istream& input, const unsigned char* password, int length,
                                  std::ostream& output, const QmFileInfo& settings) {
    rewriteDocument(failures::settings, input, PasswordBytes{password, length}, output,
                    changeWith(settings, warning_));
}

}  // namespace QMPlexaCP
