// Prints the charsets that a fresh process finds, and whether it can convert. Run by installationTest.

#include <iostream>

#include "portability/cconv.h"
#include "portability/narrowText.h"

int main(int argumentCount, char** arguments) {
    if (argumentCount > 1) {
        KVL_setCharsetPath(arguments[1]);
    }
    CconvContext context = {};
    std::cout << cconvInitConvert(&context, nullptr, "UTF-8");
    KVL_setCharsetPath("/");  // too late to have an effect
    char name[260];
    for (int i = 0; cconvEnumGroup(i, name); ++i) {
        std::cout << ' ' << name;
    }
    std::cout << ' ' << quillmark::utf16ToNarrow(quillmark::narrowToUtf16("\xE6\xBC\xA2")) << '\n';
}
