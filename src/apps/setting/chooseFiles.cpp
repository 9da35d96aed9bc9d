#include "apps/setting/chooseFiles.h"

#include <QFileDialog>

namespace quillmark::setting {

QStringList chooseFiles(QWidget* owner, const QString& title, const QStringList& filters, HowMany howMany,
                        const QString& initial) {
    QFileDialog dialog(owner, title);
    dialog.setFileMode(howMany == HowMany::one ? QFileDialog::ExistingFile : QFileDialog::ExistingFiles);
    dialog.setNameFilters(filters);
    if (!initial.isEmpty()) {
        const QFileInfo file(initial);
        dialog.setDirectory(file.absolutePath());
        dialog.selectFile(file.fileName());
    }
    return dialog.exec() == QDialog::Accepted ? dialog.selectedFiles() : QStringList();
}

}  // namespace quillmark::setting
