#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace PdfDigSigSub {

// The form in which the settings file keeps passwords. It is no encryption: anybody who has this code can
// read the passwords. The same text is scrambled differently each time.
std::u16string scramble(std::u16string_view text);
// Returns nothing when the text can't have this form. Passwords that somebody wrote into the file by hand
// rarely have it.
std::optional<std::u16string> unscramble(std::u16string_view scrambled);

}  // namespace PdfDigSigSub
