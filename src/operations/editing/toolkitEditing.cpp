// The members of the toolkit that apply a list of edits to a document.

#include "operations/documentFrame.h"
#include "operations/editing/editItem.h"
#include "operations/editing/editRecord.h"
#include "operations/settings/fileInfoRecord.h"
#include "operations/settings/settingsRecords.h"
#include "operations/toolkit.h"
#include "pdfbase/document/document.h"

namespace QMPlexaCP {

using PDF_Base::PDFDocument;

namespace {

void load(PDFDocument& document, std::istream& input, const std::string& password) {
    document.acceptLaterVersions();
    const int result = document.load(input, reinterpret_cast<const unsigned char*>(password.c_str()),
                                     static_cast<unsigned>(password.size()));
    if (result != PDF_Base::LOAD_DONE) {
        throwError(result == PDF_Base::LOAD_WRONG_PASSWORD ? QM_ERROR_PASSWORD : QM_ERROR_NO_PDF);
    }
}

}  // namespace

void QmToolkit::editPDFSub(std::istream& input, const std::string& password, int length, std::ostream& output,
                           const QmEditItem& edits, const QmFileInfo& settings) {
    withFailures(failures::pageEdit, [&] {
        const std::string used = usedPassword(password, length);
        PDFDocument document;
        load(document, input, used);
        PDFPageEdit::CPDFPageEdit pages(document);
        EditingContext context;
        context.attach(document, used);
        EditedDocument edited{pages, context};
        int number = 0;
        for (const qm_EditItem::Edit& edit : edits.getEditItem()->edits) {
            ++number;
            if (!edit(edited)) {
                throw QmToolException(
                    QM_ERROR_PAGE_EDIT,
                    "Edit " + std::to_string(number) + " of the list names what isn't there or can't be.");
            }
        }
        pages.SetTextAndLineArtCompress(settings.getPdfInfo()->textAndLineArtCompress);
        writeEdited(context, output, settings);
    });
}

// The work of the exported members.
auto QmToolkit::editWith(const QmEditItem& edits, const QmFileInfo& settings) {
    return [&](InputDocument& document, const std::string& password, std::ostream& result) {
        const int length = static_cast<int>(password.size());
        QmFileInfo found;
        getFileInfoSub(document.fromStart(), password, length, found);
        if (found.getHaveOwnerPassword() && !found.getHaveOpenOwnerPassword()) {
            throwError(QM_ERROR_OWNER_PASSWORD);
        }
        editPDFSub(document.fromStart(), password, length, result, edits, settings);
    };
}

void QmToolkit::editPDF(const char* input, const char* password, const char* output, const QmEditItem& edits,
                        const QmFileInfo& settings) {
    rewriteDocument(failures::settings, input, password, output, editWith(edits, settings));
}
void QmToolkit::editPDF(const char16_t* input, const char16_t* password, const char16_t* output,
                        const QmEditItem& edits, const QmFileInfo& settings) {
    rewriteDocument(failures::settings, input, password, output, editWith(edits, settings));
}
void QmToolkit::editPDF(const std::string& input, const std::string& password, const std::string& output,
                        const QmEditItem& edits, const QmFileInfo& settings) {
    rewriteDocument(failures::settings, input, password, output, editWith(edits, settings));
}
void QmToolkit::editPDF(const std::u16string& input, const std::u16string& password,
                        const std::u16string& output, const QmEditItem& edits, const QmFileInfo& settings) {
    rewriteDocument(failures::settings, input, password, output, editWith(edits, settings));
}
void QmToolkit::editPDF(std::istream& input, const std::string& password, std::ostream& output,
                        const QmEditItem& edits, const QmFileInfo& settings) {
    rewriteDocument(failures::settings, input, password, output, editWith(edits, settings));
}
void QmToolkit::editPDF(std::istream& input, const std::u16string& password, std::ostream& output,
                        const QmEditItem& edits, const QmFileInfo& settings) {
    rewriteDocument(failures::settings, input, password, output, editWith(edits, settings));
}
void QmToolkit::editPDF(std::istream& input, const char* password, std::ostream& output,
                        const QmEditItem& edits, const QmFileInfo& settings) {
    rewriteDocument(failures::settings, input, password, output, editWith(edits, settings));
}
void QmToolkit::editPDF(std::istream& input, const char16_t* password, std::ostream& output,
                        const QmEditItem& edits, const QmFileInfo& settings) {
    rewriteDocument(failures::settings, input, password, output, editWith(edits, settings));
}
void QmToolkit::editPDF(const char* input, const unsigned char* password, int length, const char* output,
                        const QmEditItem& edits, const QmFileInfo& settings) {
    rewriteDocument(failures::settings, input, PasswordBytes{password, length}, output,
                    editWith(edits, settings));
}
void QmToolkit::editPDF(const char16_t* input, const unsigned char* password, int length,
                        const char16_t* output, const QmEditItem& edits, const QmFileInfo& settings) {
    rewriteDocument(failures::settings, input, PasswordBytes{password, length}, output,
                    editWith(edits, settings));
}
void QmToolkit::editPDF(std::istream& input, const unsigned char* password, int length, std::ostream& output,
                        const QmEditItem& edits, const QmFileInfo& settings) {
    rewriteDocument(failures::settings, input, PasswordBytes{password, length}, output,
                    editWith(edits, settings));
}

}  // namespace QMPlexaCP
