#include "signmodule/records/names.h"

#include <algorithm>

namespace PdfDigSigSub {

WynNamesSet& WynNamesSet::operator=(const WynNamesSet& other) {
    if (this != &other) {
        allocate(other.count);
        std::copy_n(other.names, count, names);
    }
    return *this;
}

int WynNamesSet::find(const char16_t* text) const {
    const WynWString sought(text);
    const WynWString* found = sought.empty() ? names + count : std::find(names, names + count, sought);
    return found == names + count ? -1 : static_cast<int>(found - names);
}

void WynNamesSet::allocate(int number) {
    WynWString* fresh = number > 0 ? new WynWString[static_cast<std::size_t>(number)] : nullptr;
    delete[] names;
    names = fresh;
    count = std::max(number, 0);
}

}  // namespace PdfDigSigSub
