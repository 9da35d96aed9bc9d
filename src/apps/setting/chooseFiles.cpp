/*
 * Runs a modal file dialog and hands back the chosen paths. choosePkcs12Files() only supplies a
 * title and two filters, so a cancelled dialog gives an empty list there too.
 */
#include "apps/setting/chooseFiles.h"

#include <QFileDialog>

#include "apps/certui/texts.h"
#include "apps/setting/sentences.h"

namespace quillmark::setting {

QStringList chooseFiles(QWidget* owner, const QString& title, const QStringList& filters, HowMany howMany,
                        const QString& initial) {
    QFileDialog dialog(owner, title);
    dialog.setFileMode(howMany == HowMany::one ? QFileDialog::ExistingFile : QFileDialog::ExistingFiles);
    dialog.setNameFilters(filters);
    if (!initial.isEmpty()) {
        // The dialog takes folder and file name separately: "/a/b.pdf" opens /a with b.pdf
        // selected. A relative path is resolved against the current directory.
        const QFileInfo file(initial);
        dialog.setDirectory(file.absolutePath());
        dialog.selectFile(file.fileName());
    }
    return dialog.exec() == QDialog::Accepted ? dialog.selectedFiles() : QStringList();
}

QStringList choosePkcs12Files(QWidget* owner) {
    return chooseFiles(owner, sentence(SELECT_PKCS12_FILE),
                       {certui::text(u"PFX/P12 Files (*.pfx *.p12)", u"PFX/P12ファイル (*.pfx *.p12)"),
                        certui::text(u"All Files (*)", u"すべてのファイル (*)")},
                       HowMany::one);
}

}  // namespace quillmark::setting
