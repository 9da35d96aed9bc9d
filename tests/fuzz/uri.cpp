// Reads any text as a URI, and looks for the file to which it leads. When the text has a line break, the part
// behind it is a reference, which is resolved against the part in front of it.
#include "common/uri/LxUri.h"

#include <cstdint>
#include <cstdlib>
#include <string_view>

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    using icu::UnicodeString;
    using TrelCommon::LxUri;
    const std::string_view input(reinterpret_cast<const char*>(data), size);
    const UnicodeString text = UnicodeString::fromUTF8({input.data(), static_cast<std::int32_t>(size)});
    const std::int32_t lineBreak = text.indexOf(u'\n');
    const LxUri base(lineBreak < 0 ? text : UnicodeString(text, 0, lineBreak));
    LxUri resolved(base, lineBreak < 0 ? text : UnicodeString(text, lineBreak + 1));
    for (const LxUri& uri : {base, resolved}) {
        uri.getLocalPath();
        uri.getBaseString();
        uri.getFileName();
        uri.isFileExists();
    }
    resolved.removeFragment();
    resolved.setExtension(u".pdf");

    // When a path becomes a URI, and the text of this URI is read again, the result must have the same path.
    if (!input.empty() && input[0] == '/' && (size == 1 || input[1] != '/') &&
        input.find('\0') == std::string_view::npos && text.indexOf(char16_t{0xFFFD}) < 0 &&
        LxUri(LxUri::fromPath(input).toString()).getLocalPath() != text) {
        std::abort();
    }
    return 0;
}
