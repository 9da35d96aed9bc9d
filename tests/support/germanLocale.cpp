/*
 * Compiles the locale into a temporary folder, points LOCPATH there and makes the locale global.
 * The folder and the variable outlive the destructor's body, which puts the old locale back.
 */
#include "support/germanLocale.h"

#include <stdexcept>

#include "support/runTool.h"

#ifdef __SANITIZE_ADDRESS__
#include <sanitizer/lsan_interface.h>
#endif

GermanLocale::GermanLocale() : path_("LOCPATH", folder_.path()) {
    const ToolResult made = runTool({"localedef", "-i", "de_DE", "-f", "UTF-8", folder_.file("de_DE.UTF-8")});
    if (made.exitCode != 0) {
        throw std::runtime_error("localedef: " + made.errors);
    }
#ifdef __SANITIZE_ADDRESS__
    const __lsan::ScopedDisabler quiet;  // the C library never frees its copy of LOCPATH
#endif
    // Throws when the C library can't load the locale.
    old_ = std::locale::global(std::locale("de_DE.UTF-8"));
}

GermanLocale::~GermanLocale() {
    std::locale::global(old_);
}
