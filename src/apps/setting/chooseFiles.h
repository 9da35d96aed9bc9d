#pragma once

#include <QStringList>

class QWidget;

namespace quillmark::setting {

enum class HowMany { one, several };

// Lets the user choose existing files. Returns an empty list when the user chose none. `filters` has the form
// that QFileDialog takes. The dialog starts at the path `initial`.
QStringList chooseFiles(QWidget* owner, const QString& title, const QStringList& filters, HowMany howMany,
                        const QString& initial = {});

// The same for a PKCS#12 file.
QStringList choosePkcs12Files(QWidget* owner);

}  // namespace quillmark::setting
