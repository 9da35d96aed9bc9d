// The members of the toolkit that apply a list of edits to a document.

#include "operations/documentFrame.h"
#include "operations/editing/editItem.h"
#include "operations/editing/editRecord.h"
#include "operations/settings/fileInfoRecord.h"
#include "operations/settings/settingsRecords.h"
#include "operations/toolkit.h"

namespace QMPlexaCP {

namespace {

void edit(std::istream& input, const std::string& password, std::ostream& output, const QmEditItem& edits,
          const QmFileInfo& settings) {
    const auto source = openDocument(input, password, NeededPassword::OF_OWNER);
    withFailures(failures::pageEdit, [&] {
        PDFPageEdit::CPDFPageEdit pages(source->document());
        EditingContext context;
        context.attach(source->document());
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
        context.write(output, settings);
    });
}

// The work of the exported members.
auto editWith(const QmEditItem& edits, const QmFileInfo& settings) {
    return [&](InputDocument& document, const std::string& password, std::ostream& result) {
        edit(document.fromStart(), password, result, edits, settings);
    };
}

}  // namespace

void QmToolkit::editPDFSub(std::istream& input, const std::string& password, int length, std::ostream& output,
                           const QmEditItem& edits, const QmFileInfo& settings) {
    edit(input, usedPassword(password, length), output, edits, settings);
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
