/*
 * Parses the words once by the older option rules, then copies the values into StartOptions, with
 * defaults for missing numbers.
 */
#include "apps/setting/startOptions.h"

#include <algorithm>

#include "apps/cmd/commandLine.h"

namespace quillmark::setting {

StartOptions readStartOptions(std::span<const std::string> words) {
    cmd::CommandLine line(cmd::OptionRules::older);
    line.parse(words);
    const auto number = [&](const char* name, int otherwise) {
        // A missing option and one with an empty value both give the default.
        const std::string value = line.get(name);
        return value.empty() ? otherwise : cmd::decimalNumber(value);
    };

    StartOptions options;
    options.owner = cmd::decimalNumber<std::uint32_t>(line.get("pw"));
    // A settings file is taken only when there is no owner window.
    if (options.owner == 0) {
        options.settingsFile = line.get("");
    }
    // A negative page becomes 0, whereas the positions below may stay at -1.
    options.page = std::max(number("page", 0), 0);
    options.signPosition = number("bp", -1);
    options.certPosition = number("lp", -1);
    options.outputPosition = number("sp", -1);
    options.isSecurityOff = line.has("secoff");
    options.isImport = line.has("import");
    return options;
}

}  // namespace quillmark::setting
