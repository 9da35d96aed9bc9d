/*
 * Checks that names and ids map to each other, that new names take the next free id, and that name
 * lists and SVG names follow their own numbering rules. The tests share one table, which the
 * fixture renews before each of them so that exact ids can be expected. Within a test the order of
 * calls matters, because each new name shifts the ids of those after it.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <set>
#include <thread>
#include <vector>

#include "common/values/LxNameList.h"
#include "common/values/LxNameTable.h"
#include "common/values/LxUtil.h"
#include "common/values/LxValue.h"
#include "common/values/SVGName.h"

using icu::UnicodeString;
using namespace TrelCommon;

namespace {

// Gives each test a name table of its own, so that the ids of new names begin at 1886.
class Names : public testing::Test {
protected:
    // Releasing the last reference forgets the new names, so the first pair of calls clears what
    // earlier code left behind. The third call takes the reference that the destructor gives back.
    Names() {
        LxNameTable::addRefSharedNameTable();
        LxNameTable::releaseSharedNameTable();
        LxNameTable::addRefSharedNameTable();
    }
    ~Names() override { LxNameTable::releaseSharedNameTable(); }
};

LxNameEnum id(int number) {
    return static_cast<LxNameEnum>(number);
}

}  // namespace

TEST_F(Names, BuiltinNamesKeepTheirIds) {
    const std::pair<int, const char16_t*> known[] = {
        {1, u"basic-link"},
        {3, u"block"},
        {354, u"z-index"},
        {665, u"#text"},
        {675, u"xml"},
        {682, u"xlink"},
        {1229, u"black"},
        {1395, u"Times New Roman"},
        {1471, u"utf-8"},
        {1496, u"shift_jis"},
        {1885, u"maligngroup-point"},
    };
    for (const auto& [number, text] : known) {
        EXPECT_EQ(LxNameTable::getBuiltinNameEnum(text), id(number));
        EXPECT_EQ(LxName(id(number)).toString(), UnicodeString(text));
        EXPECT_TRUE(LxName(text).isBuiltin());
    }
    EXPECT_EQ(LxName(LxNameEnum::xmlNamespace).toString(), u"http://www.w3.org/XML/1998/namespace");
    // 1886 is the first id not yet given out. Such ids have an empty text instead of reading
    // outside the table.
    for (const int number : {0, -5, 1886, 2000000000}) {
        EXPECT_TRUE(LxName(id(number)).toString().isEmpty()) << number;
    }
    EXPECT_EQ(LxName(u""), LxNameEnum::none);
}

TEST_F(Names, NewNamesAreNumberedAndGoWithTheLastHolder) {
    // Case counts: "block" is the built-in name 3, so "Block" is new.
    const LxName first(u"Block");
    EXPECT_EQ(first, id(1886));
    EXPECT_FALSE(first.isBuiltin());
    EXPECT_EQ(LxName(u"second"), id(1887));
    EXPECT_EQ(LxName(u"Block"), first);
    // Bound by reference, so the comparison below would notice if 5000 further names moved or
    // changed the stored text.
    const UnicodeString& text = first.toString();
    for (int i = 0; i < 5000; ++i) {
        LxName(u"name" + LxUtil::toString(i));
    }
    EXPECT_EQ(text, u"Block");
    // Gives back the fixture's reference early, which drops id 1886. The table must be taken again
    // below, or the destructor's release would have no match.
    LxNameTable::releaseSharedNameTable();
    EXPECT_TRUE(LxName(id(1886)).toString().isEmpty());
    LxNameTable::addRefSharedNameTable();
    EXPECT_EQ(LxName(u"third"), id(1886));
}

TEST_F(Names, GeneratedNamesAreNew) {
    EXPECT_EQ(LxName::generateID(u"").toString(), u"N1886");
    // Takes id 1887. The next generated name would be N1888 after its own id, but that text is in
    // use, so the number goes up to N1889. That name has id 1888, which is why x1889 follows.
    LxName(u"N1888");
    EXPECT_EQ(LxName::generateID(u"").toString(), u"N1889");
    EXPECT_EQ(LxName::generateID(u"x").toString(), u"x1889");
}

TEST_F(Names, ThreadsAgreeOnNames) {
    constexpr int count = 50000;
    std::vector<LxName> names[2];
    std::vector<UnicodeString> generated[2];
    std::vector<std::thread> threads;
    for (int which = 0; which < 2; ++which) {
        threads.emplace_back([&, which] {
            for (int i = 0; i < count; ++i) {
                // Each thread fills only its own vectors, so the name table is the only thing both
                // change.
                names[which].emplace_back(u"shared" + LxUtil::toString(i));
                if (i % 50 == 0) {
                    generated[which].push_back(LxName::generateID(u"").toString());
                }
            }
        });
    }
    for (std::thread& thread : threads) {
        thread.join();
    }
    EXPECT_EQ(names[0], names[1]);
    std::set<UnicodeString> different(generated[0].begin(), generated[0].end());
    different.insert(generated[1].begin(), generated[1].end());
    // Each thread generates 1000 names, so 2000 different ones are expected.
    EXPECT_EQ(different.size(), generated[0].size() * 2);
}

TEST_F(Names, SvgNamesHaveTheirOwnIds) {
    EXPECT_EQ(SVGName(LxName(u"rect")), static_cast<SVGNameEnum>(2));
    EXPECT_EQ(SVGName(LxValue(UnicodeString(u"mask"))), static_cast<SVGNameEnum>(134));
    EXPECT_TRUE(SVGName(LxName(u"block")).isEmpty());
    EXPECT_EQ(LxName(SVGName(static_cast<SVGNameEnum>(2))).toString(), u"rect");
    for (const int number : {0, -1, 135}) {
        EXPECT_TRUE(LxName(SVGName(static_cast<SVGNameEnum>(number))).isEmpty());
    }
}

TEST_F(Names, ListsEndAtZeroOrAtTheirCount) {
    const LxNameEnum items[] = {id(5), id(7), id(0), id(9)};
    // Without a count, the list ends before the first zero and id 9 is out of reach. With the
    // count 4, the zero is an ordinary item and id 9 has index 3.
    const LxNameList open(items);
    EXPECT_EQ(open.getCount(), 2);
    EXPECT_TRUE(open.getItem(2).isEmpty());
    EXPECT_EQ(open.indexOf(id(7)), 1);
    EXPECT_FALSE(open.hasItem(id(9)));
    EXPECT_EQ(LxNameList(items, 4).indexOf(id(9)), 3);
    EXPECT_EQ(LxNameList(nullptr, 4).getCount(), 0);
}
