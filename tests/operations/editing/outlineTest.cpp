/*
 * Checks that bookmarks can be built, found, changed and deleted, and that other readers see the
 * same tree. One test builds a large tree from leadingTo() and compares it three times: in the
 * toolkit, after writing and reopening, and as outlineOf() reports it. The other edits a small
 * existing tree and follows the indexes of its bookmarks. In both, walk() turns the toolkit's tree
 * into a list that can be compared.
 */
#include <gmock/gmock.h>

#include <algorithm>

#include "openToolkit.h"
#include "pdfbase/outlines/outlineFile.h"

using namespace QMPlexaCP;
using testing::HasSubstr;

namespace {

// The bookmarks in the order in which people read them, each as "depth title".
std::vector<std::string> walk(QmToolkit& toolkit) {
    std::vector<std::string> found;
    QmOutlineInfo info;
    std::size_t depth = 0;
    bool isFound = toolkit.enumOutline(0, info);
    // Goes down to the first child where there is one, and otherwise on to the next sibling. When
    // a level ends, nextOutline() fails but leaves `info` so that the following call goes on after
    // the parent. Leaving two levels thus takes two failures, and a failure at depth 0 ends the
    // walk.
    while (true) {
        if (isFound) {
            found.push_back(std::to_string(depth) + " " + info.getTitle());
            if (info.getHasChildren()) {
                ++depth;
                isFound = toolkit.enumOutline(info.getCurrentIndex(), info);
            } else {
                isFound = toolkit.nextOutline(info);
            }
        } else if (depth-- == 0) {
            return found;
        } else {
            isFound = toolkit.nextOutline(info);
        }
    }
}

// Makes a bookmark of one of four kinds. `targets` below has what outlineOf() tells about the target of each
// kind.
QmOutlineInfo leadingTo(int kind, const std::string& title) {
    QmOutlineInfo info;
    info.setTitle(title);
    switch (kind) {
        case 0:
            info.setViewStyle(VIEW_XYZ);
            info.setViewParam(1, 2, 3, 4);
            // The third value is marked as null, so the 3 set above isn't written and the target
            // reads "/XYZ 1 2 None".
            info.setViewParamNullState(false, false, true, false);
            info.setCurrentPage(2);
            break;
        case 1:
            info.setDestType(DEST_TYPE_OTHER_PDF);
            info.setLinkedFileName("C:\\docs\\a.pdf", FILE_SYSTEM_ANY);
            info.setViewStyle(VIEW_FIT);
            // The toolkit counts pages from 1, but a link into another PDF stores them from 0, so
            // 4 is expected as 3.
            info.setCurrentPage(4);
            info.setLinkedNewWindowType(LINKED_NEW_WINDOW_YES);
            break;
        case 2:
            info.setDestType(DEST_TYPE_LAUNCH);
            info.setFileNameToLaunch("run.exe", FILE_SYSTEM_ANY);
            break;
        default:
            info.setDestType(DEST_TYPE_WEB_PAGE);
            info.setWebPageURI("http://example.com/");
    }
    return info;
}
// Ordered by kind. The second and third texts stop before the closing brace, so further entries of
// the file's dictionary don't matter.
constexpr const char* targets[] = {"page 2 /XYZ 1 2 None", "/GoToR 3 /Fit {'/F': 'u:/C/docs/a.pdf'",
                                   "/Launch {'/F': 'u:run.exe'", "/URI http://example.com/"};

}  // namespace

TEST(Outline, HoldsATreeThatReadersUnderstand) {
    OpenToolkit open(withBookmarks({}).build());
    QmToolkit& toolkit = open.toolkit;
    std::vector<std::string> expected;
    // Makes eleven chapters with three sections each. addOutline() makes the third section, insertOutline()
    // the first, and appendOutline() the second. Below each section are five more bookmarks.
    int number = 0;
    // The number in the title also decides the kind, so the expected target can be worked out from
    // the title alone. A chapter uses 19 numbers: itself, three sections and fifteen leaves.
    const auto make = [&] {
        const int current = number++;
        return leadingTo(current % 4, "第" + std::to_string(current) + "章");
    };
    for (int chapter = 0; chapter < 11; ++chapter) {
        const QmOutlineInfo top = make();
        ASSERT_TRUE(toolkit.addOutline(top));
        QmOutlineInfo sections[] = {make(), make(), make()};
        // The third section goes in first because the other two are placed relative to it: one
        // before it, then one after that. Each call leaves the new bookmark's index in the object
        // it was given, and the next call relies on it.
        sections[2].setParentIndex(top.getCurrentIndex());
        ASSERT_TRUE(toolkit.addOutline(sections[2]));
        ASSERT_TRUE(toolkit.insertOutline(sections[2].getCurrentIndex(), sections[0]));
        ASSERT_TRUE(toolkit.appendOutline(sections[0].getCurrentIndex(), sections[1]));
        expected.push_back("0 " + top.getTitle());
        for (const QmOutlineInfo& section : sections) {
            expected.push_back("1 " + section.getTitle());
            for (int i = 0; i < 5; ++i) {
                QmOutlineInfo leaf = make();
                leaf.setParentIndex(section.getCurrentIndex());
                ASSERT_TRUE(toolkit.addOutline(leaf));
                expected.push_back("2 " + leaf.getTitle());
            }
        }
    }
    EXPECT_EQ(walk(toolkit), expected);
    const std::string file = open.write();
    OpenToolkit again(file);
    EXPECT_EQ(walk(again.toolkit), expected);

    std::istringstream seen(outlineOf(file));
    std::string line;
    for (const std::string& item : expected) {
        ASSERT_TRUE(std::getline(seen, line));
        // Drops the depth and the space. The first character of the title takes three bytes in
        // UTF-8, so the number starts at byte 3: "2 第6章" gives 6 and kind 2, a launch.
        const std::string title = item.substr(2);
        EXPECT_THAT(line, HasSubstr(title));
        const int kind = std::stoi(title.substr(3)) % 4;
        EXPECT_THAT(line, HasSubstr(targets[kind]));
    }
    EXPECT_FALSE(std::getline(seen, line)) << line;
}

TEST(Outline, ChangesOnlyWhatIsMeant) {
    // The bookmarks get the indexes 1 to 4 in this order, with C below B.
    OpenToolkit open(withBookmarks({{0, "(A)", "/A<</S/JavaScript/JS(app.beep\\(\\))>>"},
                                    {0, "(B)", "/A<</S/GoToR/F(b.pdf)/D[0/Fit]/NewWindow true>>"},
                                    {1, "(C)", "/Dest[5 0 R/Fit]"},
                                    {0, "(D)", "/Dest[7 0 R/Fit]"}})
                         .build());
    QmToolkit& toolkit = open.toolkit;
    QmOutlineInfo info;
    ASSERT_TRUE(toolkit.enumOutline(0, info));
    // Changing the title must leave the JavaScript action alone, as the output below confirms.
    info.setTitle("Renamed");
    EXPECT_TRUE(toolkit.modifyOutline(info));
    ASSERT_TRUE(toolkit.nextOutline(info));
    EXPECT_EQ(info.getLinkedNewWindowType(), LINKED_NEW_WINDOW_YES);
    EXPECT_TRUE(info.getHasChildren());
    EXPECT_EQ(info.getCurrentIndex(), 2);
    ASSERT_TRUE(toolkit.enumOutline(2, info));
    EXPECT_EQ(info.getParentIndex(), 2);
    info.setCurrentPage(3);
    EXPECT_TRUE(toolkit.modifyOutline(info));
    EXPECT_EQ(
        outlineOf(open.write()),
        "Renamed: /JavaScript app.beep()\nB (-1): /GoToR 0 /Fit b.pdf\n  C: page 3 /Fit\nD: page 3 /Fit\n");

    QmOutlineInfo added;
    added.setTitle("E");
    // Refused calls use up no index: the next bookmark gets 5, right after the four from the file.
    EXPECT_FALSE(toolkit.addOutline(4, added));
    EXPECT_FALSE(toolkit.addOutline(-1, added));
    EXPECT_TRUE(toolkit.addOutline(added));
    EXPECT_EQ(added.getCurrentIndex(), 5);
    // Adding the same object again makes a second bookmark, although the object already holds the
    // index of the first.
    EXPECT_TRUE(toolkit.addOutline(added));
    EXPECT_EQ(added.getCurrentIndex(), 6);
    // Deleting B takes its child C along, so 3 is gone as well. The remaining indexes don't move
    // up: 5 still means the first E.
    EXPECT_TRUE(toolkit.deleteOutline(2));
    EXPECT_FALSE(toolkit.deleteOutline(3));
    EXPECT_TRUE(toolkit.deleteOutline(5));
    EXPECT_EQ(walk(toolkit), (std::vector<std::string>{"0 Renamed", "0 D", "0 E"}));
    // Index 0 stands for the whole tree, so this deletes every bookmark.
    EXPECT_TRUE(toolkit.deleteOutline(0));
    // A search that finds nothing must leave the caller's object untouched.
    info.setTitle("kept");
    EXPECT_FALSE(toolkit.enumOutline(0, info));
    EXPECT_EQ(info.getTitle(), "kept");
}
