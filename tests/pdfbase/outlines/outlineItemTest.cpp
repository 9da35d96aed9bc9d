/*
 * Checks how a single bookmark is turned into a record and back. Reading is tested with small
 * files whose one bookmark has a given title or target, writing by changing a record or the item
 * and comparing the saved file. The rule behind the tests is that what a record can't express, or
 * what nobody changed, stays in the file as it was. Named destinations get a document of their
 * own, as they are looked up outside the bookmark.
 */
#include "pdfbase/outlines/outlineItem.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "outlineFile.h"
#include "pdfbase/outlines/outlineEditor.h"

using namespace PDF_Base;
using namespace PdfCommon;

namespace {

// The document is gone by the time the caller looks at the record, so the record may not depend on
// it.
OutlineTD recordOf(const std::string& target, const std::string& title = "(A)") {
    LoadedFile file(withBookmarks({{0, title, target}}).build());
    OutlineTD record;
    EXPECT_EQ(file.document.getOutlineEdit()->PDFOutlineFindFirst(0, record), TRACK_FOUND);
    return record;
}

// A document whose bookmarks give their destinations by name, in several ways. The name in the last bookmark
// has no destination.
PdfBuilder withNames() {
    PdfBuilder builder = withBookmarks({{0, "(string)", "/Dest(one)"},
                                        {0, "(in kid)", "/A<</S/GoTo/D(two)>>"},
                                        {0, "(UTF-16)", "/Dest<FEFF0041>"},
                                        {0, "(name)", "/Dest/old"},
                                        {0, "(shared action)", "/A 90 0 R"},
                                        {0, "(unknown)", "/Dest(nowhere)"}});
    builder.objects[1] =
        "<</Type/Catalog/Pages 2 0 R/Outlines 100 0 R/Dests<</old[7 0 R/Fit]>>/Names<</Dests 80 0 R>>>>";
    // The name "two" lies in a kid that is written directly and reaches its destination through a
    // dictionary and a further reference. "one" and the UTF-16 names lie in object 81, and /old is
    // found in the catalog's own dictionary instead.
    builder.objects[80] = "<</Kids[81 0 R<</Names[(two)<</D 83 0 R>>]/Limits[(two)(two)]>>]>>";
    builder.objects[81] =
        "<</Names[<FEFF0041>[3 0 R/FitH 8]<FEFF0042>[5 0 R/Fit](one)[5 0 R/XYZ null 70 null]]"
        "/Limits[<FEFF0041>(one)]>>";
    builder.objects[83] = "[7 0 R/FitB]";
    builder.objects[90] = "<</S/GoTo/D(one)>>";
    return builder;
}

}  // namespace

TEST(OutlineItem, ReadsTitles) {
    EXPECT_EQ(recordOf("", "(A\\200b)").common.title, u"A\u2022b");
    // The code 200 (octal) is the bullet in PDF's own encoding. FEFF and FFFE at the start tell
    // the byte order of UTF-16, so E565 after FFFE is the same character as 65E5 after FEFF. A
    // zero character belongs to the title, hence the explicit length 3.
    EXPECT_EQ(recordOf("", "<FEFF65E5672C0000>").common.title, std::u16string(u"日本\0", 3));
    EXPECT_EQ(recordOf("", "<FFFEE5652C67>").common.title, u"日本");
}

TEST(OutlineItem, ReadsDestinations) {
    // Pages count from 1, and 0 means that the target is no page of this document. For another
    // file the number is stored from 0, so 4 is read as page 5. A null parameter is kept apart
    // from a real 0 by its flag, and FitR ignores the fifth number.
    const struct {
        std::string target;
        DestAnnot expected;
    } cases[] = {
        {"/Dest[5 0 R/XYZ null 700 null]", {DEST_XYZ, {{0, true}, {700, false}, {0, true}}, 2}},
        {"/Dest[7 0 R/FitR 1 2 3.5 4 5]", {DEST_FIT_R, {{1}, {2}, {3.5}, {4}}, 3}},
        {"/A<</S/GoTo/D[3 0 R/FitB]>>", {DEST_FIT_B, {}, 1}},
        {"/A<</S/GoToR/F(b.pdf)/D[4/Fit]>>", {DEST_FIT, {}, 5}},
        {"/Dest[99 0 R/Fit]", {DEST_FIT, {}, 0}},
        {"/Dest[]", {}},
        {"", {}},
    };
    for (const auto& test : cases) {
        EXPECT_EQ(recordOf(test.target).destination, test.expected) << test.target;
    }
}

TEST(OutlineItem, ReadsActions) {
    const std::string longText(3000, 'x');
    OLActionTD expected;
    expected.kind = ACTION_URI;
    expected.uri = "http://" + longText;
    expected.isMap = true;
    EXPECT_EQ(recordOf("/A<</S/URI/IsMap true/URI(http://" + longText + ")>>").action, expected);

    expected = {};
    expected.kind = ACTION_LAUNCH;
    expected.fileSpec.mask = OLFileSpecTD::FILE_NAME | OLFileSpecTD::UNIX_NAME;
    expected.fileSpec.fileName = "a";
    expected.fileSpec.unixName = "b";
    expected.newWindow = NEW_WINDOW_YES;
    expected.winLaunch = {"c", "d", true, "e"};
    EXPECT_EQ(
        recordOf("/A<</S/Launch/F<</F(a)/Unix(b)>>/NewWindow true/Win<</F(c)/D(d)/O(print)/P(e)>>>>").action,
        expected);

    // An action that is unknown, empty, no dictionary or without its address still counts as an
    // action. The kind and the result of read tell callers that the record doesn't hold all of it.
    for (const std::string unknown : {"/A<</S/Named/N/NextPage>>", "/A<<>>", "/A 5", "/A<</S/URI>>"}) {
        const OutlineTD record = recordOf(unknown);
        EXPECT_TRUE(record.isAction) << unknown;
        EXPECT_EQ(record.action.kind, ACTION_OTHER) << unknown;
        LoadedFile file(withBookmarks({{0, "(A)", unknown}}).build());
        EXPECT_FALSE(file.document.getOutlineEdit()->getFirst()->read()) << unknown;
    }
}

TEST(OutlineItem, FollowsNamesAndWritesTheirDestinationsInWholeFiles) {
    const std::string source = withNames().build();
    LoadedFile file(source);
    std::vector<int> pages;
    OutlineTD record;
    PDFOutlineEdit& editor = *file.document.getOutlineEdit();
    for (auto state = editor.PDFOutlineFindFirst(0, record); state == TRACK_FOUND;
         state = editor.PDFOutlineFindNext(record)) {
        pages.push_back(record.destination.page);
    }
    EXPECT_THAT(pages, testing::ElementsAre(2, 3, 1, 3, 2, 0));

    const std::string named =
        "string: one\nin kid: /GoTo two\nUTF-16: A\nname: /old\n"
        "shared action: /GoTo one\nunknown: nowhere\n";
    EXPECT_EQ(outlineOf(saved(file.document, true)), named);
    // An update leaves the names in place, while a whole file gets the destinations they stand
    // for. The shared action is an object of its own and keeps its name, as does the name without
    // a destination.
    EXPECT_EQ(outlineOf(saved(file.document, false)),
              "string: page 2 /XYZ None 70 None\nin kid: /GoTo page 3 /FitB\nUTF-16: page 1 /FitH 8\n"
              "name: page 3 /Fit\nshared action: /GoTo one\nunknown: nowhere\n");
    // Looking at the bookmarks has changed none.
    const std::string update = saved(file.document, true).substr(source.size());
    EXPECT_THAT(update, testing::Not(testing::HasSubstr("/Title (")));
}

TEST(OutlineItem, ChangesOnlyWhatTheRecordChanges) {
    // The title changes in each case, so the bookmark is written in any case and the target shows
    // whether it was left alone. The empty edits keep an action of kind ACTION_OTHER, a lost name
    // and a missing page. Page 4 doesn't exist among three pages, so that destination is dropped;
    // in another file it can't be checked, and page 9 is written as 8.
    const struct {
        std::string target;
        void (*edit)(OutlineTD&);
        std::string expected;
    } cases[] = {
        {"/A<</S/JavaScript/JS(x)>>", [](OutlineTD&) {}, "/JavaScript x"},
        {"/A<</S/GoTo/D(lost)>>", [](OutlineTD&) {}, "/GoTo lost"},
        {"/Dest[99 0 R/Fit]", [](OutlineTD&) {}, "99 0 R /Fit"},
        {"/Dest[3 0 R/XYZ null 7 null]", [](OutlineTD& record) { record.destination.page = 2; },
         "page 2 /XYZ None 7 None"},
        {"/Dest[3 0 R/Fit]", [](OutlineTD& record) { record.destination.page = 4; }, ""},
        {"/Dest[3 0 R/Fit]", [](OutlineTD& record) { record.isAction = true; }, "/GoTo page 1 /Fit"},
        {"/A<</S/GoToR/F(a)/D(there)>>", [](OutlineTD& record) { record.action.fileSpec.fileName = "b"; },
         "/GoToR there {'/F': 'u:b', '/Type': '/Filespec'}"},
        {"/A<</S/GoToR/F(a)/D[0/Fit]>>", [](OutlineTD& record) { record.destination.page = 9; },
         "/GoToR 8 /Fit a"},
        {"/A<</S/JavaScript/JS(x)>>",
         [](OutlineTD& record) {
             record.action.kind = ACTION_URI;
             record.action.uri = "http://a/";
         },
         "/URI http://a/"},
    };
    for (const auto& test : cases) {
        LoadedFile file(withBookmarks({{0, "(A)", test.target}}).build());
        PDFOutlineEdit& editor = *file.document.getOutlineEdit();
        OutlineTD record;
        editor.PDFOutlineFindFirst(0, record);
        record.common.title = u"日本";
        test.edit(record);
        EXPECT_EQ(editor.PdfModifyOutline(record), OUTLINE_DONE);
        EXPECT_EQ(outlineOf(saved(file.document, true)), "日本: " + test.expected + "\n") << test.target;
    }
}

TEST(OutlineItem, RewritesTheSharedDestination) {
    LoadedFile file(withNames().build());
    PDFOutline& item = *file.document.getOutlineEdit()->getFirst();
    CDest destination;
    item.returnPageDest(destination);
    EXPECT_EQ(destination.page, IndirectObj(5, 0));
    // This destination is an array in the name tree, not in the bookmark. Its second parameter
    // goes from 70 to 35 there. The empty destination is refused and must leave the 35 in place,
    // which the last check confirms.
    destination.dest.parameters[1].value = 35;
    EXPECT_TRUE(item.setDest(destination));
    EXPECT_FALSE(item.setDest(CDest()));
    EXPECT_THAT(saved(file.document, true), testing::HasSubstr("null 35"));
    item.returnPageDest(destination);
    EXPECT_EQ(destination.dest.parameters[1].value, 35);
}

TEST(OutlineItem, ChangesItsHalvesAlone) {
    const struct {
        std::string target;
        std::string expected;
    } cases[] = {{"/Dest[3 0 R/Fit]", "page 2 /FitB"},
                 {"/A<</S/GoTo/D[3 0 R/Fit]>>", "/GoTo page 2 /FitB"},
                 {"/A<</S/URI/URI(http://a/)>>", "/URI http://a/"}};
    for (const auto& [target, expected] : cases) {
        LoadedFile file(withBookmarks({{0, "(A)", target}}).build());
        PDFOutline& item = *file.document.getOutlineEdit()->getFirst();
        item.setOL_DestTD({DEST_FIT_B, {}, 2});
        EXPECT_EQ(outlineOf(saved(file.document, true)), "A: " + expected + "\n");
        OutlineTD record;
        item.getOutlineTD(record);
        record.common.style = 2;
        item.setOLCommTD(record.common);
        // Setting the style with an unchanged title must leave the bytes of the title as they
        // were.
        EXPECT_EQ(objectAs<PDFString>(item.getOutlineDic()->getValueOf("/Title"))->bytes(), "A");
        record.common.title = u"B";
        item.setOLCommTD(record.common);
        EXPECT_EQ(outlineOf(saved(file.document, true)), "B: " + expected + "\n");
    }
}
