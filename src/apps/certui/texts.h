#pragma once

#include <QString>
#include <string_view>

// The texts of windows: the program's own in two languages, and foreign ones made fit to be shown.
namespace quillmark::certui {

// The one that the user reads.
QString text(std::u16string_view english, std::u16string_view japanese);

// For one line of a window: without line ends or characters that turn the direction of what follows, and at
// most 400 characters, the middle left out. Names in certificates may hold anything, and a megabyte of it.
QString lineOf(const QString& foreign);

// For QWidget::setToolTip(), which would otherwise follow the markup in a foreign text.
QString toolTipOf(const QString& foreign);

// "20301231235959Z", the end of a validity: "12/31/2030Z", for Japanese users "2030/12/31Z". Texts of fewer
// than 8 characters stay as they are.
QString expirationDate(const QString& notAfter);

}  // namespace quillmark::certui
