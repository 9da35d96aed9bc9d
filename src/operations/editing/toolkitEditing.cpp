// Applies a list of edits to a document.

#include "operations/documentFrame.h"
#include "operations/editing/editItem.h"
#include "operations/editing/editRecord.h"
#include "operations/missingCharacters.h"
#include "operations/settings/fileInfoRecord.h"
#include "operations/settings/settingsRecords.h"
#include "operations/toolkit.h"

namespace QMPlexaCP {

std::string editDocument(std::istream& input, const std::string& password, std::ostream& output,
                         const QmEditItem& edits, const QmFileInfo& settings) {
    std::string incomplete;  // the numbers of the edits with characters that no font has
    std::u16string missing;
    const auto source = openDocument(input, password, NeededPassword::OF_OWNER);
    withFailures(failures::pageEdit, [&] {
        // Copied pages now get annotations of their own. Their numbers must be those that the descriptions in
        // the list have, so no edit may make an object before.
        source->document().getPage(1);
        EditedDocument edited(source->document());
        int number = 0;
        for (const qm_EditItem::Edit& edit : edits.getEditItem()->edits) {
            ++number;
            edited.missingCharacters.clear();
            if (!edit(edited)) {
                throw QmToolException(
                    QM_ERROR_PAGE_EDIT,
                    "Edit " + std::to_string(number) + " of the list names what isn't there or can't be.");
            }
            if (!edited.missingCharacters.empty()) {
                incomplete += (incomplete.empty() ? "" : ", ") + std::to_string(number);
                missing += edited.missingCharacters;
            }
        }
        edited.pages.SetTextAndLineArtCompress(settings.getPdfInfo()->textAndLineArtCompress);
        edited.context().write(output, settings);
    });
    std::string warning = source->warning();
    if (!incomplete.empty()) {
        warning += std::string(warning.empty() ? "" : " ") +
                   "No installed font has all characters of these edits of the list: " + incomplete + ". " +
                   adviceFor(missing);
    }
    return warning;
}

void QmToolkit::editPDFSub(std::istream& input, const std::string& password, int length, std::ostream& output,
                           const QmEditItem& edits, const QmFileInfo& settings) {
    warning_.clear();
    warning_ = editDocument(input, usedPassword(password, length), output, edits, settings);
}

}  // namespace QMPlexaCP
