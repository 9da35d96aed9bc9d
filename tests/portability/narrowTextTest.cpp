#include "portability/narrowText.h"

#include <gtest/gtest.h>

#include "support/environmentVariable.h"

using quillmark::narrowToUtf16;
using quillmark::utf16ToNarrow;

TEST(NarrowText, ComesBackWholeInEveryEncoding) {
    const std::u16string common = u"a\u3042\uFF71\u6F22\u5B57";
    for (const char* encoding : {"UTF-8", "WINDOWS31J", "EUC-JP"}) {
        SCOPED_TRACE(encoding);
        EnvironmentVariable chosen("PLX_MBCS_ENCODING", encoding);
        EXPECT_EQ(narrowToUtf16(utf16ToNarrow(common)), common);
    }
    EnvironmentVariable chosen("PLX_MBCS_ENCODING", "UTF-8");
    const std::u16string name = u"\U00020BB7\u91CE\u5BB6";
    EXPECT_EQ(narrowToUtf16(utf16ToNarrow(name)), name);
    EXPECT_EQ(utf16ToNarrow(std::u16string_view(u"ab\0c", 4)), "ab");
}
