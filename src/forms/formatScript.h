#pragma once

// For the library's own sources.
//
// What can be told about the script that formats a field's value, without running it.

#include <string>
#include <string_view>
#include <vector>

namespace PDF_Acroform {

// The script without its comments. All functions below expect such a script.
std::u16string withoutComments(std::u16string_view script);

// Whether viewers can run the script. LibreOffice writes "\u24" in place of "\u0024" for a currency, which is
// no JavaScript, so all viewers show the value as it is.
bool isRunnable(std::u16string_view script);

// Whether the currency in such a script of LibreOffice is that of a country with decimal points: "\ua3" is £,
// and "\ua5" is ¥. Many countries with a "$" write decimal commas.
bool hasPoundsOrYen(std::u16string_view script);

// The arguments of a script that is one call of the function: "AF...(1, "EUR", true);" gives 1, EUR and true.
// The result is empty for all other scripts, when an argument is a variable, and when an argument has an
// escape that isn't understood.
std::vector<std::u16string> argumentsOf(std::u16string_view script, std::u16string_view function);

// Whether a script of the form's own multiplies by 100, to write 0.19 as 19 %. Scripts that round to cents
// also divide by 100.
bool writesPercentage(std::u16string_view script);

// Whether a script of the form's own may show nothing or a dash for a zero, as order forms do in empty lines.
// Such a script compares with 0, and gives the value an empty text or a dash. Other scripts compare with 0
// only to write negative numbers in red.
bool mayHideZero(std::u16string_view script);

}  // namespace PDF_Acroform
