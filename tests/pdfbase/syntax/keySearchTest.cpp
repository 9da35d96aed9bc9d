#include "pdfbase/syntax/keySearch.h"

#include <gtest/gtest.h>

#include <string>

using namespace PDF_Base;

// A few kilobytes unpack to millions of brackets, and each open one takes memory.
TEST(KeySearch, StopsWhereNoParserFollows) {
    for (const auto& [depth, isDoubtful] : {std::pair(500U, false), {100'000U, true}}) {
        const std::string text = std::string(depth, '[') + std::string(depth, ']');
        ByteCursor cursor{std::string_view(text)};
        EXPECT_EQ(KeySearch(1).isDoubtful(cursor), isDoubtful);
        EXPECT_LT(cursor.position(), 2000);
    }
}
