#pragma once

#include <QString>
#include <string_view>

// Texts for windows: the program's own texts in two languages, and texts from strangers in a form that is
// safe to show.
namespace quillmark::certui {

// Returns the Japanese text for Japanese users, and the English text for all others.
QString text(std::u16string_view english, std::u16string_view japanese);

// Returns the text without line ends, and without characters that change the direction of writing. When the
// text is longer than 400 characters, its middle is left out. Names in certificates may hold anything, even a
// megabyte of text.
QString lineOf(const QString& foreign);

// The text of lineOf() as escaped HTML, because Qt shows a tool tip as HTML when the text looks like HTML.
QString toolTipOf(const QString& foreign);

// Returns the date of a time such as "20301231235959Z": "2030-12-31".
// Texts of fewer than 8 characters stay as they are.
QString expirationDate(const QString& notAfter);

}  // namespace quillmark::certui
