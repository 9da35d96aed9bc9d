// The members of the toolkit that write a document with other settings.

#include "editing/guard/encryptFile.h"
#include "linearizer/linearizer.h"
#include "operations/documentFrame.h"
#include "operations/settings/applySettings.h"
#include "operations/settings/fileInfoRecord.h"
#include "operations/settings/settingsRecords.h"
#include "operations/toolkit.h"
#include "platform/hexText.h"

namespace QMPlexaCP {

using PDF_Linearizer::CPDFLinearizer;
using PDF_Linearizer::PDFSTATE;
using PLEXO_ENCRYPT::CPDFEncryptFile;

namespace {

// The work of the exported members.
auto changeWith(QmToolkit& toolkit, const QmFileInfo& settings) {
    return [&](InputDocument& document, const std::string& password, std::ostream& result) {
        const int length = static_cast<int>(password.size());
        QmFileInfo found;
        toolkit.getFileInfoSub(document.fromStart(), password, length, found);
        if (found.getHaveOwnerPassword() && !found.getHaveOpenOwnerPassword()) {
            throwError(QM_ERROR_OWNER_PASSWORD);
        }
        toolkit.changeInformationSub(document.fromStart(), password, length, result, settings);
    };
}

void rewrite(std::istream& input, const std::string& password, int length, std::ostream& output,
             const QmFileInfo& settings) {
    auto document = withFailures(failures::settings,
                                 [&] { return openWithPassword<CPDFEncryptFile>(input, password, length); });
    checkSourcePassword(document.SetSourcePassword(), true);
    withFailures(failures::rewriteSecurity, [&] {
        applySettings(document, settings);
        throwError(document.DoEncryptFile(output));
    });
}

void optimize(std::istream& input, const std::string& password, int length, std::ostream& output,
              const QmFileInfo& settings) {
    const std::string used = usedPassword(password, length);
    PDFSTATE state = PDF_Linearizer::LINEARIZER_NOT_READABLE;
    CPDFLinearizer document(input, state, reinterpret_cast<const unsigned char*>(used.c_str()),
                            static_cast<unsigned>(used.size()));
    if (state != PDF_Linearizer::LINEARIZER_OPEN && state != PDF_Linearizer::LINEARIZER_OPEN_OPTIMIZED) {
        throwError(state == PDF_Linearizer::LINEARIZER_LOCKED ? QM_ERROR_PASSWORD : QM_ERROR_NO_PDF);
    }
    checkSourcePassword(document.SetSourcePassword(), settings.getDocInfo() || settings.getEncryption());
    applySettings(document, settings);
    // This writer takes no digits for the base of links, only what they stand for.
    const PdfCommon::URIEntry uri = fileInfoToUriEntry(settings);
    if (const auto bytes = quillmark::bytesOfHex(uri.uriIsHex == 1 && uri.uriText ? uri.uriText : "")) {
        document.SetUriEntry(
            {reinterpret_cast<const char*>(bytes->data()), static_cast<std::int32_t>(bytes->size()), 0});
    }
    switch (document.DoLinearizePDF(&output)) {
        case PDF_Linearizer::LINEARIZE_DONE:
            break;
        case PDF_Linearizer::LINEARIZE_NOT_WRITTEN:
            throwError(QM_ERROR_WRITE);
            break;
        default:
            throwError(QM_ERROR_ALREADY_OPTIMIZED);
    }
}

}  // namespace

void QmToolkit::changeInformationSub(std::istream& input, const std::string& password, int length,
                                     std::ostream& output, const QmFileInfo& settings) {
    if (settings.getWebOptimize()) {
        withFailures(failures::linearize, [&] { optimize(input, password, length, output, settings); });
    } else {
        rewrite(input, password, length, output, settings);
    }
}

void QmToolkit::changeInformation(const char* input, const char* password, const char* output,
                                  const QmFileInfo& settings) {
    rewriteDocument(failures::settings, input, password, output, changeWith(*this, settings));
}
void QmToolkit::changeInformation(const char16_t* input, const char16_t* password, const char16_t* output,
                                  const QmFileInfo& settings) {
    rewriteDocument(failures::settings, input, password, output, changeWith(*this, settings));
}
void QmToolkit::changeInformation(const std::string& input, const std::string& password,
                                  const std::string& output, const QmFileInfo& settings) {
    rewriteDocument(failures::settings, input, password, output, changeWith(*this, settings));
}
void QmToolkit::changeInformation(const std::u16string& input, const std::u16string& password,
                                  const std::u16string& output, const QmFileInfo& settings) {
    rewriteDocument(failures::settings, input, password, output, changeWith(*this, settings));
}
void QmToolkit::changeInformation(std::istream& input, const std::string& password, std::ostream& output,
                                  const QmFileInfo& settings) {
    rewriteDocument(failures::settings, input, password, output, changeWith(*this, settings));
}
void QmToolkit::changeInformation(std::istream& input, const std::u16string& password, std::ostream& output,
                                  const QmFileInfo& settings) {
    rewriteDocument(failures::settings, input, password, output, changeWith(*this, settings));
}
void QmToolkit::changeInformation(std::istream& input, const char* password, std::ostream& output,
                                  const QmFileInfo& settings) {
    rewriteDocument(failures::settings, input, password, output, changeWith(*this, settings));
}
void QmToolkit::changeInformation(std::istream& input, const char16_t* password, std::ostream& output,
                                  const QmFileInfo& settings) {
    rewriteDocument(failures::settings, input, password, output, changeWith(*this, settings));
}
void QmToolkit::changeInformation(const char* input, const unsigned char* password, int length,
                                  const char* output, const QmFileInfo& settings) {
    rewriteDocument(failures::settings, input, PasswordBytes{password, length}, output,
                    changeWith(*this, settings));
}
void QmToolkit::changeInformation(const char16_t* input, const unsigned char* password, int length,
                                  const char16_t* output, const QmFileInfo& settings) {
    rewriteDocument(failures::settings, input, PasswordBytes{password, length}, output,
                    changeWith(*this, settings));
}
void QmToolkit::changeInformation(std::istream& input, const unsigned char* password, int length,
                                  std::ostream& output, const QmFileInfo& settings) {
    rewriteDocument(failures::settings, input, PasswordBytes{password, length}, output,
                    changeWith(*this, settings));
}

}  // namespace QMPlexaCP
