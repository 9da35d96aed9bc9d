#pragma once

#include <QStringList>

class QWidget;

namespace quillmark::setting {

enum class HowMany { one, several };

// Lets the user choose existing files; empty when none was chosen. `filters` is in the form of QFileDialog,
// the dialog starts at `initial`.
QStringList chooseFiles(QWidget* owner, const QString& title, const QStringList& filters, HowMany howMany,
                        const QString& initial = {});

}  // namespace quillmark::setting
