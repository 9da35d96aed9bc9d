#pragma once

#include <QStringList>

class QWidget;

namespace quillmark::setting {

enum class HowMany { one, several };

// Existing files that the user chooses; empty when there are none. `filters` is in the form of QFileDialog,
// the dialog starts at `initial`.
QStringList chooseFiles(QWidget* owner, const QString& title, const QStringList& filters, HowMany howMany,
                        const QString& initial = {});

}  // namespace quillmark::setting
