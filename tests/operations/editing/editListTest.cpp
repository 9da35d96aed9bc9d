/*
 * Checks lists of edits: a QmEditItem records them, and editPDF() applies them in order to a file
 * and writes the result. Page numbers in an edit mean the pages as the earlier edits left them,
 * whereas bookmarks and annotations are named by what was read from the source. The tests build
 * small files, run a list on them, and judge the output by reading it again or by external tools
 * that give its words, fonts and pixels. An edit that can't be made ends the whole call with an
 * error code.
 */
#include <gmock/gmock.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <filesystem>
#include <fstream>
#include <functional>

#include "openToolkit.h"
#include "operations/editing/editItem.h"
#include "pdfbase/copy/mergedFile.h"
#include "support/processorTime.h"
#include "support/protectedPdf.h"
#include "support/shownPages.h"

using namespace QMPlexaCP;

namespace {

// Runs a list on a file in memory, with an empty password. The toolkit exists only for this call,
// so its warnings can't be asked for afterwards. Exceptions pass through to the caller, where
// codeOf() or reasonOf() turns them into a value.
std::string edited(const std::string& file, const QmEditItem& edits, const QmFileInfo& settings = {}) {
    std::istringstream in(file);
    std::ostringstream out;
    QmToolkit().editPDF(in, "", out, edits, settings);
    return out.str();
}

// The edits are recorded outside codeOf(), so the code is that of the run and not of the
// recording. 0 means that the list was applied.
int codeOfEdit(const std::string& file, const std::function<void(QmEditItem&)>& record) {
    QmEditItem edits;
    record(edits);
    return codeOf([&] { edited(file, edits); });
}

// The order is left, bottom, right, top. Rectangles of annotations take the top before the bottom,
// so numbers can't be moved from one to the other unchanged.
QmPDFRect rectangle(float left, float bottom, float right, float top) {
    QmPDFRect result;
    result.setRect(left, bottom, right, top);
    return result;
}

// A picture as pdftoppm writes it.
struct Pixels {
    explicit Pixels(const std::string& ppm) {
        std::istringstream in(ppm);
        std::string magic;
        int most = 0;
        in >> magic >> width >> height >> most;
        // Exactly one blank separates the header from the pixels. Skipping more would be wrong, as
        // the first pixel byte may have the value of a blank. If the header can't be read, tellg()
        // gives -1 and substr() throws.
        in.get();
        bytes = ppm.substr(static_cast<std::size_t>(in.tellg()));
    }

    // Rows run from the top down with 3 bytes for each pixel. In a picture 200 wide, the pixel at
    // x 3 and y 2 starts at byte (2 * 200 + 3) * 3 = 1209.
    std::string at(int x, int y) const {
        return bytes.substr(static_cast<std::size_t>(y * width + x) * 3, 3);
    }
    // Adds up how far each colour value is from 255, so a white picture gives 0. The cast is
    // needed because char may be signed.
    double darkness() const {
        double sum = 0;
        for (const char c : bytes) {
            sum += 255 - static_cast<unsigned char>(c);
        }
        return sum;
    }

    int width = 0;
    int height = 0;
    std::string bytes;
};

// Renders one page, cut to its crop box. At a resolution of 72 one pixel is one point, so that
// coordinates of the page can be used for pixels directly.
Pixels shown(const std::string& file, const char* resolution, int page = 1) {
    const TemporaryFolder folder;
    writeFile(folder.file("in.pdf"), file);
    const std::string number = std::to_string(page);
    return Pixels(
        runTool({"pdftoppm", "-cropbox", "-r", resolution, "-f", number, "-l", number, folder.file("in.pdf")})
            .output);
}

// Left, top, right and bottom of a word, from the upper left corner of the page.
std::array<double, 4> boxOf(const std::string& file, const std::string& word) {
    const TemporaryFolder folder;
    writeFile(folder.file("in.pdf"), file);
    const std::string text = runTool({"pdftotext", "-cropbox", "-bbox", folder.file("in.pdf"), "-"}).output;
    // The brackets around the word make sure that a longer word containing it isn't taken. The
    // text stands behind its attributes, so the search then goes back to the start of the tag.
    const std::size_t end = text.find(">" + word + "<");
    std::array<double, 4> box{};
    if (end == std::string::npos) {
        ADD_FAILURE() << word << " isn't in " << text;
        return box;
    }
    std::size_t at = text.rfind("<word", end);
    // The four numbers are the quoted attributes of the tag, in the order of the array. Each round
    // steps behind an opening quote, reads up to the closing one, and steps behind that.
    for (double& number : box) {
        at = text.find('"', at) + 1;
        number = std::stod(text.substr(at));
        at = text.find('"', at) + 1;
    }
    return box;
}

// A page that measures 200 x 100 before it is turned. Its contents change the coordinates with "cm", and
// don't change them back.
std::string placedPage(int rotation, const std::string& annotations = "") {
    PdfBuilder pdf = PdfBuilder::withPages(1);
    // The crop box starts at 10, 20 and not at the origin. Edits that counted from the media box
    // or from 0 would land in the wrong place.
    pdf.objects[3] =
        "<</Type/Page/Parent 2 0 R/Contents 4 0 R/MediaBox[0 0 300 200]/CropBox[10 20 210 120]/Rotate " +
        std::to_string(rotation) + "/Annots[" + annotations + "]/Resources<</Font<</F 50 0 R>>>>>>";
    // The matrix at the end stretches what follows by 3 and flattens it to a fifth. Added contents
    // come out right only if this is undone before them.
    pdf.objects[4] = streamObject("", "0.9 0.9 0.5 rg 30 40 50 30 re f 3 0 0 0.2 50 50 cm");
    pdf.objects[50] = "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>";
    return pdf.build();
}

}  // namespace

TEST(EditList, MakesEachEditOnTheResultOfTheOneBefore) {
    PdfBuilder pdf = textPages("A", 3);
    pdf.objects[1] = "<</Type/Catalog/Pages 2 0 R/Outlines 60 0 R>>";
    pdf.objects[60] = "<</Type/Outlines/First 61 0 R/Last 62 0 R/Count 2>>";
    pdf.objects[61] = "<</Title(One)/Parent 60 0 R/Next 62 0 R/Dest[3 0 R/Fit]>>";
    pdf.objects[62] = "<</Title(Two)/Parent 60 0 R/Prev 61 0 R/Dest[7 0 R/Fit]>>";
    pdf.objects[70] = "<</Subtype/Text/Rect[0 0 20 20]/Contents(first)>>";
    pdf.objects[71] = "<</Subtype/Text/Rect[20 0 40 20]/Contents(second)>>";
    std::string& last = pdf.objects[7];
    // Object 7 is page 3. Two of its notes are objects of their own, the third stands directly in
    // the array and has no object number by which it could be found.
    last.insert(last.size() - 2, "/Annots[70 0 R 71 0 R<</Subtype/Text/Rect[0 0 9 9]/Contents(direct)>>]");
    const std::string source = pdf.build();

    OpenToolkit open(source);
    QmAnnotInfo first, second, direct;
    ASSERT_TRUE(open.toolkit.enumAnnot(3, first) && open.toolkit.nextAnnot(second) &&
                open.toolkit.nextAnnot(direct));
    // This changes only the description. The file follows when the list applies modifyAnnot() with
    // it.
    second.setCommContents("changed");
    QmOutlineInfo bookmark;
    bookmark.setTitle("New");
    bookmark.setViewStyle(VIEW_FIT);
    bookmark.setCurrentPage(2);
    QmOutlineInfo two;
    ASSERT_TRUE(open.toolkit.enumOutline(0, two) && open.toolkit.nextOutline(two));
    two.setTitle("Renamed");
    QmAnnotInfo stamp;
    stamp.setAnnotType(ANNOT_TYPE_STAMP);
    stamp.setCommRect(10, 90, 90, 50);
    QmPDFFont font;

    // The pages A1, A2, A3 become A2, A3 and then blank, A2, A3, so the notes of the former page 3
    // are on page 3 again. The blank page is inserted with a quarter turn and gets another one,
    // which makes the 180 checked below.
    const std::function<void(QmEditItem&)> steps[] = {
        [&](QmEditItem& list) { list.deletePage(1); },
        [&](QmEditItem& list) {
            list.insertBlankPage(1, {300, 200}, PAGE_ROTATE_QUARTER);
        },
        [&](QmEditItem& list) { list.rotatePage(1, PAGE_ROTATE_QUARTER, VALUE_RELATIVE); },
        [&](QmEditItem& list) {
            list.changePageSize(1, {600, 400});
        },
        [&](QmEditItem& list) {
            list.fillRect(1, rectangle(0, 0, 600, 40), {1, 1, 0}, {1, 0, 0});
        },
        [&](QmEditItem& list) {
            list.writeShortString(1, rectangle(0, 0, 600, 40), {}, font, PAGE_ROTATE_NONE, u"Written");
        },
        [&](QmEditItem& list) { list.addOutline(bookmark); },
        [&](QmEditItem& list) { list.insertOutline(3, bookmark); },
        [&](QmEditItem& list) { list.appendOutline(4, bookmark); },
        [&](QmEditItem& list) { list.deleteOutline(1); },
        [&](QmEditItem& list) { list.deleteOutline(5); },
        [&](QmEditItem& list) { list.modifyOutline(two); },
        [&](QmEditItem& list) { list.createAnnot(1, stamp); },
        [&](QmEditItem& list) { list.deleteAnnot(3, direct); },
        [&](QmEditItem& list) { list.deleteAnnot(3, first); },
        [&](QmEditItem& list) { list.modifyAnnot(3, second); },
    };
    QmEditItem all;
    std::string oneByOne = source;
    for (const auto& step : steps) {
        step(all);
        QmEditItem single;
        step(single);
        // Each output numbers bookmarks and annotations anew. The edits behind the ninth use the old numbers,
        // so they can't be made one by one.
        if (&step - steps < 9) {
            oneByOne = edited(oneByOne, single);
        }
    }
    const QmEditItem copy = all;
    // The list is run twice, the second time as a copy. Running must not use it up, and the copy
    // must hold all its edits.
    for (int times = 0; times < 2; ++times) {
        const std::string file = edited(source, times == 0 ? all : copy);
        EXPECT_EQ(wordsOf(file), "Written A2 A3 ");
        // The old bookmarks count as 1 and 2, the three added ones as 3, 4 and 5. Deleting 1 and 5
        // leaves the renamed one and two new ones, which is what the outline shows.
        EXPECT_EQ(outlineOf(file), "Renamed: page 3 /Fit\nNew: page 2 /Fit\nNew: page 2 /Fit\n");
        OpenToolkit result(file);
        QmAnnotInfo info;
        EXPECT_TRUE(result.toolkit.enumAnnot(1, info));
        EXPECT_EQ(info.getAnnotType(), ANNOT_TYPE_STAMP);
        EXPECT_TRUE(result.toolkit.enumAnnot(3, info));
        EXPECT_EQ(info.getCommContents(), "changed");
        // Only the second note is left on this page: the first and the direct one were deleted.
        EXPECT_FALSE(result.toolkit.nextAnnot(info));
        float width = 0, height = 0;
        result.toolkit.getOutlinePaperSize(1, width, height);
        EXPECT_EQ(std::pair(width, height), std::pair(600.0F, 400.0F));
        EXPECT_EQ(result.toolkit.getOutlineRotate(1), 180);
    }
    QmEditItem upToHere;
    // The same nine edits that went into `oneByOne`, but in a single run. Both ways must give the
    // same picture and the same words.
    for (std::size_t i = 0; i < 9; ++i) {
        steps[i](upToHere);
    }
    const std::string together = edited(source, upToHere);
    EXPECT_EQ(picture(together, 1), picture(oneByOne, 1));
    EXPECT_EQ(wordsOf(together), wordsOf(oneByOne));

    QmEditItem clear;
    // 0 means all pages.
    clear.deleteAllAnnots(0);
    EXPECT_EQ(countOf(edited(source, clear), "/Contents ("), 0);
}

TEST(EditList, RefusesWhatCannotBe) {
    const std::string source = textPages("A", 2).build();
    QmAnnotInfo unknown;
    unknown.setAnnotType(ANNOT_TYPE_TEXT);
    QmPDFFont font;
    QmPDFFont missing;
    missing.setFontName("No Such Family 4711");
    // Comparisons with this value are false, so a check that only looks for numbers that are too
    // small or too large would let it pass.
    const float nan = std::nanf("");
    // The source has two pages and no bookmarks or notes. Each entry therefore names something
    // that isn't there or can't be, such as page 3, page 0, deleting the only page left, or a turn
    // by 45 degrees.
    const std::function<void(QmEditItem&)> edits[] = {
        [](QmEditItem& list) { list.deletePage(3); },
        [](QmEditItem& list) { list.deletePage(0); },
        [](QmEditItem& list) { list.deletePage(1), list.deletePage(1); },
        [](QmEditItem& list) {
            list.insertBlankPage(4, {10, 10}, PAGE_ROTATE_NONE);
        },
        [](QmEditItem& list) {
            list.insertBlankPage(1, {0, 10}, PAGE_ROTATE_NONE);
        },
        [](QmEditItem& list) { list.rotatePage(1, static_cast<PAGE_ROTATE_TYPE>(45), VALUE_ABSOLUTE); },
        [](QmEditItem& list) { list.rotatePage(3, PAGE_ROTATE_HALF, VALUE_ABSOLUTE); },
        [](QmEditItem& list) {
            list.changePageSize(1, {-1, 10});
        },
        [&](QmEditItem& list) { list.fillRect(1, rectangle(0, 0, nan, 1), {}, {}); },
        [&](QmEditItem& list) { list.writeShortString(3, {}, {}, font, PAGE_ROTATE_NONE, "a"); },
        [](QmEditItem& list) { list.deleteOutline(1); },
        [&](QmEditItem& list) { list.deleteAnnot(1, unknown); },
        [&](QmEditItem& list) { list.modifyAnnot(1, unknown); },
    };
    for (const auto& edit : edits) {
        // The difference of the addresses prints the index of the failing entry.
        EXPECT_EQ(codeOfEdit(source, edit), 162) << &edit - edits;
    }
    QmEditItem flat, absent;
    flat.changePageSize(1, {0, 10});
    // The first deletion is fine, but it leaves one page, so the second finds no page 2. The
    // message counts edits from 1 and must name the second.
    absent.deletePage(2);
    absent.deletePage(2);
    EXPECT_EQ(reasonOf([&] { edited(source, flat); }), "A page needs a width and a height above 0.");
    EXPECT_EQ(reasonOf([&] { edited(source, absent); }),
              "Edit 2 of the list names what isn't there or can't be.");
    EXPECT_EQ(codeOfEdit("rubbish", [](QmEditItem&) {}), 1000);
    const std::string locked = protectPdf(source, "", "o", {"128", "--modify=all"});
    // The file opens with its empty user password and even permits changes, yet editing is refused
    // without the owner password.
    EXPECT_EQ(codeOfEdit(locked, [](QmEditItem&) {}), 3002);
    const QmEditItem none;
    // A list without edits isn't an error: the file is written with all its pages.
    EXPECT_EQ(wordsOf(edited(source, none)), "A1 A2 ");
}

// New notes in two copies of a file often have the same object number.
TEST(EditList, ChangesOnlyTheNoteThatWasRead) {
    // Builds copies of one file that differ only in the note. It is object 70 in all of them, so
    // its number can't tell the copies apart.
    const auto commented = [](const std::string& note) {
        PdfBuilder pdf = textPages("A", 1);
        pdf.objects[3].insert(pdf.objects[3].size() - 2, "/Annots[70 0 R]");
        pdf.objects[70] = "<</Subtype/Text" + note + ">>";
        return pdf.build();
    };
    const std::string source = commented("/Rect[20 20 40 40]/T(Ann)/Contents(text)");
    OpenToolkit open(source);
    QmAnnotInfo note;
    ASSERT_TRUE(open.toolkit.enumAnnot(1, note));
    // A note counts as the same if its place, author and contents agree. A shift by 0.01 is
    // tolerated and a colour is ignored, but a missing author is as different as another one.
    const struct {
        const char* note;
        bool isSame;
    } cases[] = {
        {"/Rect[20.01 20 40.01 40]/T(Ann)/Contents(text)/C[1 0 0]", true},
        {"/Rect[20 20 40 40]/T(Bob)/Contents(text)", false},
        {"/Rect[20 20 40 40]/T(Ann)/Contents(other)", false},
        {"/Rect[20 30 40 50]/T(Ann)/Contents(text)", false},
        {"/Rect[20 20 40 40]/Contents(text)", false},
    };
    for (const auto& [other, isSame] : cases) {
        const std::string copy = commented(other);
        EXPECT_EQ(codeOfEdit(copy, [&](QmEditItem& list) { list.deleteAnnot(1, note); }), isSame ? 0 : 162);
        EXPECT_EQ(codeOfEdit(copy, [&](QmEditItem& list) { list.modifyAnnot(1, note); }), isSame ? 0 : 162);
    }

    // A program goes on with what it has read once, in the same list and in later ones.
    const QmAnnotInfo asRead = note;
    std::string file = source;
    for (const std::string text : {"first", "second"}) {
        QmEditItem edits;
        note.setCommContents(text);
        note.setMarkUpText(text);
        note.setCommRect(50, 50, 70, 30);
        // The note is changed twice in a row, and once more after the page was turned. The second
        // and third edit find a note that no longer looks as it did in the source.
        edits.modifyAnnot(1, note);
        edits.modifyAnnot(1, note);
        edits.rotatePage(1, PAGE_ROTATE_QUARTER, VALUE_RELATIVE);
        edits.modifyAnnot(1, note);
        // The output is the source of the next round, while `note` still comes from the very first
        // file.
        file = edited(file, edits);
        OpenToolkit result(file);
        QmAnnotInfo changed;
        ASSERT_TRUE(result.toolkit.enumAnnot(1, changed));
        EXPECT_EQ(changed.getCommContents(), text);
    }
    EXPECT_EQ(codeOfEdit(file, [&](QmEditItem& list) { list.deleteAnnot(1, asRead); }), 0);
}

// Two pages share a note, as some programs copy them. A program reads the note of the second page, and makes
// other edits first.
TEST(EditList, FindsTheNotesOfCopiedPages) {
    PdfBuilder pdf = textPages("A", 2);
    for (const int page : {3, 5}) {
        // Behind the opening "<<", both pages get a reference to the same object 70. The note's
        // object therefore doesn't tell which page is meant.
        pdf.objects[page].insert(2, "/Annots[70 0 R]");
    }
    pdf.objects[70] = "<</Subtype/Text/Rect[20 20 40 40]/Contents(text)>>";
    const std::string source = pdf.build();
    OpenToolkit open(source);
    QmAnnotInfo note;
    ASSERT_TRUE(open.toolkit.enumAnnot(2, note));
    note.setCommContents("changed");
    QmOutlineInfo bookmark;
    bookmark.setTitle("New");
    // Each function records an edit and returns the number that the second page has afterwards: 3
    // behind an inserted page, otherwise 2. If recording fails it returns 0, which is no page.
    const std::function<int(QmEditItem&)> firstEdits[] = {
        [](QmEditItem&) { return 2; },
        [](QmEditItem& list) {
            return list.insertBlankPage(1, {300, 200}, PAGE_ROTATE_NONE) ? 3 : 0;
        },
        [&](QmEditItem& list) { return list.addOutline(bookmark) ? 2 : 0; },
    };
    for (const auto& edit : firstEdits) {
        SCOPED_TRACE(&edit - firstEdits);
        QmEditItem edits;
        // The argument is evaluated before the call, so the first edit is in the list ahead of the
        // change of the note.
        edits.modifyAnnot(edit(edits), note);
        OpenToolkit result(edited(source, edits));
        std::string notes;
        for (int page = 1; page <= 3; ++page) {
            QmAnnotInfo found;
            notes += result.toolkit.enumAnnot(page, found) ? found.getCommContents() + " " : "";
        }
        // The note of the other page keeps its text. An inserted blank page adds nothing to the
        // string, so the same result holds for all three.
        EXPECT_EQ(notes, "text changed ");
    }
}

TEST(EditList, TakesEveryFormAndSetting) {
    const TemporaryFolder folder;
    const std::string path = folder.file("a.pdf"), result = folder.file("b.pdf");
    const std::u16string widePath(path.begin(), path.end()), wideResult(result.begin(), result.end());
    writeFile(path, protectPdf(textPages("A", 2).build(), "u", "o"));
    // This one stream serves all the forms that read from a stream. They have to start at its
    // beginning, wherever the form before has left it.
    std::ifstream in(path, std::ios::binary);
    // Used with a length of 1 below, so only the "o" is the password. A form that read up to the
    // terminating zero would fail.
    const auto* const o = reinterpret_cast<const unsigned char*>("o!");
    QmToolkit toolkit;
    QmEditItem edits;
    edits.deletePage(1);
    QmFileInfo settings;
    settings.setStringData(STRING_TITLE, "Edited");
    settings.setPageLayout(PAGE_LAYOUT_TWO_PAGE_LEFT);
    settings.setHaveUserPassword(true);
    settings.setUserPassword("new");
    // The output file is closed when the inner function returns, so it is complete before it is
    // read. The edit is captured by value, because it is a temporary that is gone when the form
    // runs.
    const auto toStream = [&](const auto& edit) {
        return [&, edit] {
            std::ofstream out(result, std::ios::binary);
            edit(out);
        };
    };
    const std::function<void()> forms[] = {
        [&] { toolkit.editPDF(path.c_str(), "o", result.c_str(), edits, settings); },
        [&] { toolkit.editPDF(widePath.c_str(), u"o", wideResult.c_str(), edits, settings); },
        [&] { toolkit.editPDF(path, "o", result, edits, settings); },
        [&] { toolkit.editPDF(widePath, u"o", wideResult, edits, settings); },
        toStream([&](std::ostream& out) { toolkit.editPDF(in, std::string("o"), out, edits, settings); }),
        toStream([&](std::ostream& out) { toolkit.editPDF(in, std::u16string(u"o"), out, edits, settings); }),
        toStream([&](std::ostream& out) { toolkit.editPDF(in, "o", out, edits, settings); }),
        toStream([&](std::ostream& out) { toolkit.editPDF(in, u"o", out, edits, settings); }),
        [&] { toolkit.editPDF(path.c_str(), o, 1, result.c_str(), edits, settings); },
        [&] { toolkit.editPDF(widePath.c_str(), o, 1, wideResult.c_str(), edits, settings); },
        toStream([&](std::ostream& out) { toolkit.editPDF(in, o, 1, out, edits, settings); }),
    };
    for (std::size_t i = 0; i < std::size(forms); ++i) {
        SCOPED_TRACE(i);
        // Alternates between the forms, so both values of the setting are carried into a file and
        // read back.
        settings.setWebOptimize(i % 2 == 1);
        forms[i]();
        const std::string file = readFile(result);
        EXPECT_TRUE(file.starts_with("%PDF-1.5"));
        // The source was protected with other passwords. The result opens with the new user
        // password, so the protection comes from the settings.
        EXPECT_EQ(protectionOf(file, "new"), "R3 P-4 owner user");
        std::istringstream written(file);
        QmFileInfo info;
        toolkit.getFileInfo(written, "new", info);
        EXPECT_EQ(info.getMaxPageNumber(), 1);
        EXPECT_EQ(info.getStringData(STRING_TITLE), "Edited");
        EXPECT_EQ(info.getWebOptimize(), i % 2 == 1);
        // Without this, a form that writes nothing would pass with the file of the form before.
        std::filesystem::remove(result);
    }
    EXPECT_EQ(codeOf([&] { toolkit.editPDF(path, "o", "/dev/full", edits, {}); }), 1003);
}

TEST(EditList, WritesAndFillsWhereTheReaderLooks) {
    QmPDFFont latin;
    latin.setFontSize(12);
    latin.setCharSpace(0.5F);
    QmPDFFont japanese;
    japanese.setFontName("IPAMincho");
    japanese.setEmbedFlag(true);
    const QmPDFColor red(1, 0, 0), blue(0, 0, 1);
    for (const int rotation : {0, 90, 180, 270}) {
        for (const float size : {1.0F, 1.5F}) {
            SCOPED_TRACE(std::to_string(rotation) + " " + std::to_string(size));
            const bool isTurned = rotation % 180 != 0;
            // A quarter turn swaps the sides of a page that measures 200 x 100. With a rotation of
            // 90 and a size of 1.5, the page is shown as 150 x 300.
            const float width = (isTurned ? 100 : 200) * size, height = (isTurned ? 200 : 100) * size;
            QmEditItem edits;
            // The corners are given in reverse, with left 60 and right 40, and must be put in
            // order. The edit comes before the change of size, so the rectangle has to grow with
            // the page, while the texts below it use the new size.
            edits.fillRect(1, rectangle(60, 50, 40, 30), red, blue);
            edits.changePageSize(1, {width, height});
            edits.writeShortString(1, rectangle(10, 10, 90, 90), {}, latin, PAGE_ROTATE_NONE, "Word\n");
            edits.writeShortString(1, rectangle(10, 10, 90, 60), {}, japanese, PAGE_ROTATE_NONE, u"日本語");
            const std::string file = edited(placedPage(rotation), edits);

            const std::array word = boxOf(file, "Word");
            EXPECT_NEAR(word[0], 10, 0.1);
            // boxOf() counts from the top and the edit from the bottom, so the upper edge at 90 is
            // expected at height - 90.
            EXPECT_NEAR(word[1], height - 90, 3);
            // The tolerance is just above the character space of 0.5, so it doesn't matter whether
            // that is counted behind the last letter. The line break in the text adds no width.
            EXPECT_NEAR(word[2] - word[0], edits.getStringWidth(latin, "Word"), 0.6);
            const std::array sign = boxOf(file, "日本語");
            EXPECT_NEAR(sign[0], 10, 0.1);
            EXPECT_NEAR(sign[1], height - 60, 3);
            EXPECT_NEAR(sign[2] - sign[0], edits.getStringWidth(japanese, u"日本語"), 0.3);

            const Pixels pixels = shown(file, "72");
            ASSERT_EQ(std::pair(pixels.width, pixels.height),
                      std::pair(static_cast<int>(width), static_cast<int>(height)));
            // Takes a point of the page before it was resized, from the lower left corner, and
            // finds its pixel. With a size of 1.5 and a height of 150, the point 50, 40 is the
            // pixel at x 75 and y 150 - 1 - 60 = 89.
            const auto at = [&](float x, float y) {
                return pixels.at(static_cast<int>(x * size), pixels.height - 1 - static_cast<int>(y * size));
            };
            // The length is given because a literal alone would end at its first zero byte.
            EXPECT_EQ(at(50, 40), std::string("\xFF\0\0", 3));
            // A point just inside the left edge has the colour of the border. The point at 38 must
            // not, so the border doesn't spread out of the rectangle.
            EXPECT_EQ(at(40.4F, 40), std::string("\0\0\xFF", 3));
            EXPECT_NE(at(38, 40), std::string("\0\0\xFF", 3));
        }
    }
}

TEST(EditList, TakesFromOtherFontsWhatTheOneAskedForLacks) {
    const std::string missing =
        "No installed font has all characters of these edits of the list: 2. Missing: U+10F123. Installing a "
        "font that has them helps.";
    // `shown` is the word as pdftotext gives it. It can differ from the text: Hebrew and Arabic
    // come in the order seen on the page, a space without width vanishes, and a character that no
    // font has becomes a question mark.
    const struct {
        const char* font;
        bool embeds;
        std::u16string text;
        const char* shown;
        std::string warning;
    } cases[] = {
        {"Liberation Sans", false, u"検査済", "検査済", ""},
        {"Liberation Sans", true, u"検査済", "検査済", ""},
        {"", false, u"OK検査済OK", "OK検査済OK", ""},
        {"Liberation Sans", false, u"Łódź", "Łódź", ""},
        {"DejaVu Sans", true, u"\u05D0\u05D1", "\u05D1\u05D0",
         ""},  // Hebrew: the first letter is on the right
        {"DejaVu Sans", true, u"\u0628\u062A", "\uFE96\uFE91", ""},  // Arabic letters are joined, too
        {"", false, u"a\u200Bb\U0010F123c", "ab?c", missing},
    };
    QmToolkit toolkit;
    for (const auto& c : cases) {
        SCOPED_TRACE(std::string(c.font) + " " + c.shown);
        QmPDFFont font;
        font.setFontName(c.font);
        font.setEmbedFlag(c.embeds);
        font.setCharSpace(1);
        QmEditItem edits;
        edits.insertBlankPage(1, {200, 100}, PAGE_ROTATE_NONE);
        edits.writeShortString(1, rectangle(20, 20, 90, 90), {}, font, PAGE_ROTATE_NONE, c.text);
        // A third edit behind the text. The warning has to name edit 2, counted from 1, and not
        // the last one.
        edits.fillRect(1, rectangle(0, 0, 10, 10), {}, {});
        std::istringstream in(placedPage(0));
        std::ostringstream out;
        // The toolkit is called directly, because it keeps the warning of the run and edited()
        // discards its own.
        toolkit.editPDF(in, "", out, edits, {});
        EXPECT_EQ(toolkit.getEditWarning(), c.warning);
        const std::array box = boxOf(out.str(), c.shown);
        // The width told beforehand has to include the characters taken from other fonts. The
        // tolerance again leaves room for one character space.
        EXPECT_NEAR(box[2] - box[0], edits.getStringWidth(font, c.text), 1.1);
    }
}

TEST(EditList, EmbedsAFontThatAnEarlierTextOnlyNames) {
    QmPDFFont font;
    font.setFontName("Liberation Sans");
    QmEditItem edits;
    // The order matters: the first text only names the font, and the second must not reuse that
    // entry but needs one with the font embedded.
    for (const bool embeds : {false, true}) {
        font.setEmbedFlag(embeds);
        edits.writeShortString(1, rectangle(10, 10, 90, 90), {}, font, PAGE_ROTATE_NONE, "Word");
    }
    const TemporaryFolder folder;
    writeFile(folder.file("in.pdf"), edited(placedPage(0), edits));
    // The list of fonts must have both. A name at the start of a line has no prefix, while the
    // plus sign follows the prefix of an embedded subset.
    EXPECT_THAT(
        runTool({"pdffonts", folder.file("in.pdf")}).output,
        testing::AllOf(testing::HasSubstr("\nLiberationSans "), testing::HasSubstr("+LiberationSans ")));
}

TEST(EditList, TurnsLinesClockwise) {
    QmPDFFont font;
    font.setFontSize(20);
    // The text is 42 long and 15 high in every case. It starts in the upper left corner of the
    // rectangle, and each quarter turn moves it to the next corner clockwise. The half turn is
    // given as 2 and the last turn as -90, so these forms must be understood, too.
    constexpr struct {
        int rotation;
        std::array<float, 4> box;  // of the text: left, bottom, right, top
    } cases[] = {
        {0, {20, 76, 62, 91}}, {90, {76, 48, 91, 90}}, {2, {48, 20, 90, 35}}, {-90, {20, 20, 35, 62}}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.rotation);
        QmEditItem edits;
        edits.insertBlankPage(1, {200, 100}, PAGE_ROTATE_NONE);
        edits.writeShortString(1, rectangle(20, 20, 90, 90), {}, font,
                               static_cast<PAGE_ROTATE_TYPE>(c.rotation), "HHH");
        const Pixels pixels = shown(edited(placedPage(0), edits), "72");
        // The limits start at the opposite sides, so the first dark pixel sets all four. A page
        // without text would leave them there and fail the checks.
        int left = 200, bottom = 100, right = 0, top = 0;
        for (int y = 0; y < pixels.height; ++y) {
            for (int x = 0; x < pixels.width; ++x) {
                if (pixels.at(x, y) != "\xFF\xFF\xFF") {
                    left = std::min(left, x);
                    // Right and top are the outer edges of a pixel, hence the 1. Rows count from
                    // the top, so row 10 of 100 reaches from 89 to 90 above the lower edge.
                    right = std::max(right, x + 1);
                    bottom = std::min(bottom, pixels.height - y - 1);
                    top = std::max(top, pixels.height - y);
                }
            }
        }
        EXPECT_NEAR(left, c.box[0], 3);
        EXPECT_NEAR(bottom, c.box[1], 3);
        EXPECT_NEAR(right, c.box[2], 3);
        EXPECT_NEAR(top, c.box[3], 3);
    }
}

TEST(EditList, ResizesEverythingOnThePage) {
    const std::string form =
        streamObject("/Type/XObject/Subtype/Form/BBox[0 0 10 10]", "1 0 0 rg 0 0 10 10 re f");
    // The form field and the stamp share this one appearance, so the page has two annotations that
    // are drawn by the same object.
    const std::string appearance = "/AP<</N 60 0 R>>";
    for (const int rotation : {0, 90}) {
        const std::string source = [&] {
            PdfBuilder pdf = PdfBuilder::withPages(1);
            pdf.objects[1] = "<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[61 0 R]>>>>";
            pdf.objects[3] =
                "<</Type/Page/Parent 2 0 R/Contents 4 0 R/MediaBox[-10 0 300 200]/CropBox[10 20 210 "
                "120]/Rotate " +
                std::to_string(rotation) + "/Annots[61 0 R 62 0 R 63 0 R 64 0 R]>>";
            pdf.objects[4] = streamObject("", "0 0 1 rg 30 40 50 30 re f");
            pdf.objects[60] = form;
            pdf.objects[61] = "<</Subtype/Widget/FT/Tx/T(a)/Rect[100 40 140 60]/F 4" + appearance + ">>";
            // The highlight and the ink below have no appearance. Viewers draw them from their
            // points, so these must be resized along with the rectangles.
            pdf.objects[62] =
                "<</Subtype/Highlight/Rect[100 70 140 80]/QuadPoints[100 80 140 80 100 70 140 70]/C[1 1 0]/F "
                "4>>";
            pdf.objects[63] =
                "<</Subtype/Ink/Rect[150 40 200 110]/InkList[[150 40 180 100 200 110]]/C[0 1 0]/F 4>>";
            pdf.objects[64] = "<</Subtype/Stamp/Rect[30 80 60 110]/F 4" + appearance + ">>";
            return pdf.build();
        }();
        const Pixels original = shown(source, "72");
        for (const float factor : {1.0F, 0.5F, 1.5F}) {
            SCOPED_TRACE(std::to_string(rotation) + " " + std::to_string(factor));
            QmEditItem edits;
            // The new size is the one that the reader sees, so the sides are swapped for the
            // turned page.
            edits.changePageSize(1, {(rotation ? 100 : 200) * factor, (rotation ? 200 : 100) * factor});
            const std::string file = edited(source, edits);
            // The resolution undoes the change of size: half the page at 144 and one and a half
            // times the page at 48 give as many pixels as the original at 72. The pictures can
            // then be compared byte by byte.
            const Pixels pixels = shown(file, factor == 1.0F ? "72" : factor < 1 ? "144" : "48");
            ASSERT_EQ(std::pair(pixels.width, pixels.height), std::pair(original.width, original.height));
            double difference = 0;
            for (std::size_t i = 0; i < pixels.bytes.size(); ++i) {
                difference += std::abs(static_cast<unsigned char>(pixels.bytes[i]) -
                                       static_cast<unsigned char>(original.bytes[i]));
            }
            // At the same size nothing may change at all. Otherwise edges fall differently on the
            // pixels, which is allowed up to a twentieth of the darkness of the original.
            EXPECT_LE(difference, factor == 1.0F ? 0 : original.darkness() / 20);
        }
    }
}

// Each link of the document only names its place on page 1.
TEST(EditList, ResizesAllPagesOfAManualInTime) {
    constexpr int pages = 800;
    PdfBuilder pdf = PdfBuilder::withPages(pages);
    // The two names are kept in the two ways that PDF has for them, a dictionary of the catalog
    // and a name tree. Both have to be found and adjusted when page 1 changes.
    pdf.objects[1] =
        "<</Type/Catalog/Pages 2 0 R/Dests<</old[3 0 R/XYZ 120 60 0]>>"
        "/Names<</Dests<</Names[(new)[3 0 R/XYZ 80 40 0]]>>>>>>";
    std::string links;
    // Two links in each round make 100 on a page and 80000 in the file. Going through all of them
    // for each of the 800 pages would take far too long.
    for (int i = 0; i < 50; ++i) {
        links +=
            "<</Subtype/Link/Rect[0 0 9 9]/A<</S/GoTo/D(new)>>>><</Subtype/Link/Rect[0 0 9 9]/Dest/old>>";
    }
    for (int page = 1; page <= pages; ++page) {
        std::string& object = pdf.objects[2 * page + 1];
        object.insert(object.size() - 2, "/Annots[" + links + "]");
    }
    QmAnnotInfo added;
    added.setAnnotType(ANNOT_TYPE_LINK);
    added.setLinkPage(1);
    added.setLinkViewStyle(VIEW_XYZ);
    added.setLinkViewParam(20, 10, 0, 0);
    QmEditItem edits;
    for (int page = 1; page <= pages; ++page) {
        edits.changePageSize(page, {100, 50});
    }
    // Created between the two changes of page 1, so only the second may move its place.
    edits.createAnnot(2, added);
    edits.changePageSize(1, {50, 25});

    // Building the file, editing it and opening the result all count towards the limit.
    const ProcessorTime time;
    OpenToolkit result(edited(pdf.build(), edits));
    EXPECT_LT(time.seconds(), 5);
    std::vector<std::pair<float, float>> places;
    QmAnnotInfo link;
    for (bool isFound = result.toolkit.enumAnnot(2, link); isFound;
         isFound = result.toolkit.nextAnnot(link)) {
        float left = 0, top = 0, unused = 0;
        link.getLinkViewParam(left, top, unused, unused);
        places.emplace_back(left, top);
    }
    ASSERT_EQ(places.size(), 101U);
    // Page 1 is halved twice, so the named places shrink to a quarter: 80, 40 becomes 20, 10 and
    // 120, 60 becomes 30, 15. The added link, last in the list, is halved once, from 20, 10 to 10,
    // 5.
    EXPECT_EQ(places[0], std::pair(20.0F, 10.0F));
    EXPECT_EQ(places[1], std::pair(30.0F, 15.0F));
    EXPECT_EQ(places[100], std::pair(10.0F, 5.0F));
}
