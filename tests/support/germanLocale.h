#pragma once

#include <locale>

#include "support/environmentVariable.h"
#include "support/temporaryFolder.h"

// Makes de_DE.UTF-8 the locale of the process, for C and for new streams, until the end of the scope: "1.5"
// is "1,5" there, and thousands are grouped. The locale is compiled for the purpose, so none needs to be
// installed.
class GermanLocale {
public:
    GermanLocale();  // throws when the locale cannot be made
    ~GermanLocale();
    GermanLocale(const GermanLocale&) = delete;
    GermanLocale& operator=(const GermanLocale&) = delete;

private:
    TemporaryFolder folder_;
    EnvironmentVariable path_;
    std::locale old_;
};
