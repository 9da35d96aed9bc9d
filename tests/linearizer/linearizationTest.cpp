// Tests whether other programs can read web-optimised files, and whether the hints in these files are right.

#include <gmock/gmock.h>

#include <algorithm>
#include <map>
#include <vector>

#include "linearizer/optimized.h"
#include "support/faults.h"
#include "support/pageTree.h"
#include "support/pdfBuilder.h"
#include "support/texts.h"

using PDF_Linearizer::LinearizationOptions;
using testing::HasSubstr;

namespace {

// A page tree of three levels. All pages inherit the resources and the /MediaBox of the root. Two pages also
// inherit a rotation, and the other two a /CropBox.
PdfBuilder inheriting() {
    PdfBuilder builder;
    builder.objects[1] = "<</Type/Catalog/Pages 2 0 R>>";
    builder.objects[2] =
        "<</Type/Pages/Count 4/Kids[3 0 R 4 0 R]/MediaBox[0 0 200 100]/Resources<</Font<</F 20 0 R>>>>>>";
    builder.objects[3] = "<</Type/Pages/Parent 2 0 R/Count 2/Rotate 90/Kids[5 0 R 6 0 R]>>";
    // This node has no /Type, and its /Kids is a reference to the array in object 9. A reader has
    // to know the node by its other entries and to resolve the reference before it finds the pages
    // 7 and 8.
    builder.objects[4] = "<</Parent 2 0 R/Count 2/CropBox[0 0 50 50]/Kids 9 0 R>>";
    builder.objects[9] = "[7 0 R 8 0 R]";
    for (int page = 5; page <= 8; ++page) {
        // Pages 5 and 6 belong to node 3, pages 7 and 8 to node 4. Their contents are the objects
        // 11 to 14, which leaves 9 free for the array above.
        builder.objects[page] = "<</Type/Page/Parent " + std::to_string(page < 7 ? 3 : 4) + " 0 R/Contents " +
                                std::to_string(page + 6) + " 0 R>>";
        builder.objects[page + 6] =
            streamObject("", "BT /F 12 Tf 5 5 Td (page " + std::to_string(page) + ") Tj ET");
    }
    builder.objects[20] = "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>";
    return builder;
}

// The pages 1, 3 and 4 have thumbnails. Two of the thumbnails share a colour space. An article runs over the
// same three pages.
PdfBuilder withThumbnails() {
    PdfBuilder builder = PdfBuilder::withPages(5);
    for (const int page : {0, 2, 3}) {
        const int image = 50 + page;
        // The builder numbers its objects in pairs: the page with index 0 is object 3 and its
        // content object 4, the next page is object 5, and so on. The indices 0, 2 and 3 therefore
        // mean the objects 3, 7 and 9.
        std::string& text = builder.objects[3 + 2 * page];
        // The text ends with ">>", so an insertion two characters before the end still lands
        // inside the dictionary. Several builders below rely on this.
        text.insert(text.size() - 2,
                    "/Thumb " + std::to_string(image) + " 0 R/B[" + std::to_string(60 + page) + " 0 R]");
        builder.objects[image] = streamObject("/Width 1/Height 1/BitsPerComponent 8/ColorSpace " +
                                                  std::string(page == 0 ? "/DeviceGray" : "40 0 R"),
                                              "a");
        const auto bead = [](int number) { return std::to_string(number) + " 0 R"; };
        // The beads form a ring: /N leads from 60 to 62, to 63 and back to 60, and /V leads the
        // other way round. Index 1 has no bead, so the neighbours can't be calculated as page + 1
        // and page - 1.
        builder.objects[60 + page] = "<</T 59 0 R/N " +
                                     bead(page == 0   ? 62
                                          : page == 2 ? 63
                                                      : 60) +
                                     "/V " +
                                     bead(page == 0   ? 63
                                          : page == 2 ? 60
                                                      : 62) +
                                     "/P " + bead(3 + 2 * page) + "/R[0 0 10 10]>>";
    }
    builder.objects[40] = "[/Indexed/DeviceRGB 0<000000>]";
    builder.objects[59] = "<</F 60 0 R/I<</Title(An article)>>>>";
    builder.objects[1] = "<</Type/Catalog/Pages 2 0 R/Threads[59 0 R]>>";
    return builder;
}

// Each page shows a picture. The page's thumbnail uses the same colour space object as the picture, as some
// programs write it. The picture of the last page is also the thumbnail of this page.
PdfBuilder withThumbnailsOfPictures() {
    PdfBuilder builder = PdfBuilder::withPages(4);
    for (int page = 0; page < 4; ++page) {
        // Each page takes three numbers: page 0 has the picture 50, the thumbnail 51 and the
        // colour space 52. On page 3 picture and thumbnail are both 59, and nothing refers to the
        // copy in object 60.
        const int picture = 50 + 3 * page;
        const int thumbnail = page == 3 ? picture : picture + 1;
        const std::string colors = std::to_string(picture + 2) + " 0 R";
        builder.objects[picture] = builder.objects[picture + 1] = streamObject(
            "/Subtype/Image/Width 1/Height 1/BitsPerComponent 8/ColorSpace " + colors, std::string(1, '0'));
        // The colour space is an object of its own, though a direct name would do. Because of
        // this, picture and thumbnail of a page share an object even where they are different
        // images.
        builder.objects[picture + 2] = "/DeviceGray";
        builder.objects[3 + 2 * page].insert(2, "/Resources<</XObject<</I " + std::to_string(picture) +
                                                    " 0 R>>>>/Thumb " + std::to_string(thumbnail) + " 0 R");
        builder.objects[4 + 2 * page] = streamObject("", "50 0 0 50 9 9 cm /I Do");
    }
    return builder;
}

PdfBuilder withEverything() {
    PdfBuilder builder = PdfBuilder::withPages(3);
    // The form and the name dictionary stand directly in the catalog, while the outlines, page
    // labels and structure are separate objects. So both ways of storing such parts occur in one
    // document.
    builder.objects[1] =
        "<</Type/Catalog/Pages 2 0 R/Outlines 20 0 R/AcroForm<</Fields[30 0 R]>>/Names<</Dests 40 0 R"
        "/Templates<</Names[(t) 70 0 R]>>>>/PageLabels 45 0 R/StructTreeRoot 50 0 R/OpenAction 55 0 R"
        "/ViewerPreferences 56 0 R/Metadata 57 0 R>>";
    builder.objects[20] = "<</Type/Outlines/First 21 0 R/Last 22 0 R/Count 2>>";
    builder.objects[21] = "<</Title(One)/Parent 20 0 R/Next 22 0 R/A 23 0 R>>";
    // The title contains words that also mark the parts of a PDF file. Code that searches the
    // bytes for "endobj" or "xref" without regard to strings would stop in the middle of this
    // object.
    builder.objects[22] = "<</Title(stream 12 0 R endobj xref)/Parent 20 0 R/Prev 21 0 R/Dest[5 0 R/Fit]>>";
    builder.objects[23] = "<</S/JavaScript/JS 24 0 R>>";
    builder.objects[24] = streamObject("", "app.alert\\(1\\)");
    // A widget whose parent field is missing in the form's /Fields.
    std::string& page = builder.objects[5];
    page.insert(page.size() - 2, "/Annots[31 0 R]");
    builder.objects[30] = "<</T(listed)/FT/Tx/V(a)>>";
    builder.objects[31] = "<</Type/Annot/Subtype/Widget/Rect[0 0 9 9]/Parent 32 0 R/P 5 0 R>>";
    builder.objects[32] = "<</T(hidden)/FT/Tx/Kids[31 0 R]/V(\\(nested \\(text)>>";
    // The escaped brackets stand for the unbalanced text "(nested (text". A writer that forgot to
    // escape them again would leave the string without an end.
    builder.objects[40] = "<</Names[(a)[3 0 R/Fit]]>>";
    builder.objects[45] = "<</Nums[0<</S/r>>]>>";
    builder.objects[50] = "<</Type/StructTreeRoot/K 51 0 R>>";
    builder.objects[51] = "<</Type/StructElem/S/P/P 50 0 R/Pg 3 0 R/K 0>>";
    builder.objects[55] = "[3 0 R/Fit]";
    builder.objects[56] = "<</HideMenubar true>>";
    builder.objects[57] = streamObject("/Type/Metadata/Subtype/XML", "<x/>");
    // A template outside the page tree, with an object of its own.
    builder.objects[70] = "<</Type/Template/Contents 71 0 R/MediaBox[0 0 9 9]>>";
    builder.objects[71] = streamObject("", "0 0 1 1 re f");
    // The trailer has to name /Root as well, because this text takes the place of the builder's
    // own entries.
    builder.trailer = "/Root 1 0 R/Info 80 0 R";
    builder.objects[80] = "<</Title(stream\\nendstream 1 0 obj)>>";
    return builder;
}

// 300 pages that share 400 fonts. Each page uses ten of them.
PdfBuilder withSharedFonts() {
    PdfBuilder builder = PdfBuilder::withPages(300);
    constexpr int firstFont = 1000;
    for (int font = 0; font < 400; ++font) {
        // /N gives each font a different text, so none of the 400 can be taken for a copy of
        // another.
        builder.objects[firstFont + font] =
            "<</Type/Font/Subtype/Type1/BaseFont/Helvetica/N " + std::to_string(font) + ">>";
    }
    for (int page = 0; page < 300; ++page) {
        std::string fonts;
        for (int i = 0; i < 10; ++i) {
            // For i from 0 to 9, i * 39 runs from 0 to 351 and stays below 400, so the ten fonts
            // of a page are different. Page 0 uses 1000, 1039 and so on up to 1351; page 1 uses
            // the same pattern moved by 7. Pages thus share fonts in overlapping sets.
            fonts += "/F" + std::to_string(i) + " " + std::to_string(firstFont + (page * 7 + i * 39) % 400) +
                     " 0 R";
        }
        std::string& text = builder.objects[3 + 2 * page];
        text.insert(text.size() - 2, "/Resources<</Font<<" + fonts + ">>>>");
    }
    return builder;
}

// The six contents have the same bytes but are separate objects. Code that went by the bytes
// instead of the object numbers would mix up which page owns which stream.
PdfBuilder withEqualPages() {
    PdfBuilder builder = PdfBuilder::withPages(6);
    for (int page = 0; page < 6; ++page) {
        builder.objects[4 + 2 * page] = streamObject("", "0 0 1 1 re f");
    }
    return builder;
}

// Object 3 is both the first and the third page, and /Count counts it twice. One object thus has
// two places in the document, although a linearized file has a separate group of objects for each
// page.
PdfBuilder withPageTwice() {
    PdfBuilder builder = PdfBuilder::withPages(2);
    builder.objects[2] =
        "<</Type/Pages/Count 3/Kids[3 0 R 5 0 R 3 0 R]/MediaBox[0 0 200 100]/Resources<<>>>>";
    return builder;
}

// The document's list of attached files has a file that is also attached to two pages.
PdfBuilder withSharedAttachment() {
    PdfBuilder builder = PdfBuilder::withPages(3);
    builder.objects[1] = "<</Type/Catalog/Pages 2 0 R/Names<</EmbeddedFiles<</Names[(a)20 0 R]>>>>>>";
    builder.objects[20] = "<</Type/Filespec/F(a)/EF<</F 21 0 R>>>>";
    builder.objects[21] = streamObject("/Type/EmbeddedFile", "content");
    for (const int page : {5, 7}) {
        // The annotations are direct parts of the pages, so the file specification 20 and its
        // stream 21 are what the two pages and the catalog have in common.
        builder.objects[page].insert(builder.objects[page].size() - 2,
                                     "/Annots[<</Subtype/FileAttachment/Rect[0 0 9 9]/FS 20 0 R>>]");
    }
    return builder;
}

PdfBuilder withEntriesThatAreNull() {
    PdfBuilder builder = PdfBuilder::withPages(2);
    // The second page leads over object 21 to object 20, which is null. In PDF, an entry whose
    // value is null counts as absent, so a program may drop the reference without changing the
    // document.
    builder.objects[5].insert(2, "/Unknown 21 0 R");
    builder.objects[20] = "null";
    builder.objects[21] = "<</C 20 0 R>>";
    return builder;
}

// The outlines have no object number of their own here, and the bookmark has no /Parent that leads
// back to them. Only the catalog tells where the bookmarks begin.
PdfBuilder withDirectOutlines() {
    PdfBuilder builder = PdfBuilder::withPages(2);
    builder.objects[1] = "<</Type/Catalog/Pages 2 0 R/Outlines<</First 20 0 R/Last 20 0 R/Count 1>>>>";
    builder.objects[20] = "<</Title(One)/Dest[3 0 R/Fit]>>";
    return builder;
}

// Links on two pages have the same target as a bookmark, which is an object of its own.
PdfBuilder withSharedTargets() {
    PdfBuilder builder = PdfBuilder::withPages(3);
    builder.objects[1] = "<</Type/Catalog/Pages 2 0 R/Outlines 20 0 R>>";
    builder.objects[20] = "<</First 21 0 R/Last 21 0 R/Count 1>>";
    builder.objects[21] = "<</Title(One)/Parent 20 0 R/A 22 0 R>>";
    // The bookmark and the link on the second page go through this action, while the link on the
    // third page names the target 23 directly. So 22 and 23 are shared by different groups of
    // users.
    builder.objects[22] = "<</S/GoTo/D 23 0 R>>";
    builder.objects[23] = "[3 0 R/Fit]";
    builder.objects[5].insert(2, "/Annots[<</Subtype/Link/Rect[0 0 9 9]/A 22 0 R>>]");
    builder.objects[7].insert(2, "/Annots[<</Subtype/Link/Rect[0 0 9 9]/Dest 23 0 R>>]");
    return builder;
}

// The opening action, the bookmark and a link on each page name parts of the document's structure. Four fonts
// have the keys that tell such names.
PdfBuilder withNamedStructure(const std::string& catalogEntries) {
    PdfBuilder builder = PdfBuilder::withPages(3);
    builder.objects[1] =
        "<</Type/Catalog/Pages 2 0 R/StructTreeRoot 50 0 R"
        "/OpenAction<</S/GoTo/D[3 0 R/Fit]/SD[51 0 R/Fit]>>" +
        catalogEntries + ">>";
    for (const int page : {3, 5, 7}) {
        builder.objects[page].insert(2, "/Annots[<</Subtype/Link/Rect[0 0 9 9]/A 22 0 R>>]");
    }
    std::string& pageTree = builder.objects[2];
    // "/Resources<<" has 12 characters, so the fonts land right behind the opening brackets. This
    // depends on the builder writing the root's resources with exactly this text.
    pageTree.insert(pageTree.find("/Resources<<") + 12,
                    "/Font<</SD 30 0 R/D 31 0 R/SE 32 0 R/Title 33 0 R>>");
    builder.objects[20] = "<</First 21 0 R/Last 21 0 R/Count 1>>";
    // The bookmark reaches the structure in two ways: directly with /SE, which names 51, and
    // through the action 22, whose /SD names 52.
    builder.objects[21] = "<</Title(One)/Parent 20 0 R/A 22 0 R/SE 51 0 R>>";
    builder.objects[22] = "<</S/GoTo/D[5 0 R/Fit]/SD[52 0 R/Fit]>>";
    for (const int font : {30, 31, 32, 33}) {
        builder.objects[font] = "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>";
    }
    builder.objects[50] = "<</Type/StructTreeRoot/K[51 0 R 52 0 R]>>";
    builder.objects[51] = "<</Type/StructElem/S/P/P 50 0 R/Pg 3 0 R/K 0>>";
    builder.objects[52] = "<</Type/StructElem/S/P/P 50 0 R/Pg 5 0 R/K 0>>";
    return builder;
}

// Joins the text of the document with pictures of its pages, which pdftoppm writes to its standard
// output when it gets no name for them. Two files with equal results agree in both. The low
// resolution of 30 dpi keeps the strings short.
std::string textOf(const std::string& file) {
    const TemporaryFolder folder;
    writeFile(folder.file("file.pdf"), file);
    return runTool({"pdftotext", folder.file("file.pdf"), "-"}).output +
           runTool({"pdftoppm", "-r", "30", folder.file("file.pdf")}).output;
}

// The file without its identifiers and dates, which depend on the time.
std::string withoutTimes(std::string file) {
    const std::pair<const char*, std::size_t> parts[] = {{"(D:", 23}, {"/ID [", 72}};
    for (const auto& [beginning, length] : parts) {
        for (std::size_t at = file.find(beginning); at != std::string::npos;
             at = file.find(beginning, at + 1)) {
            // Blanks replace the same number of bytes, so the rest of the file keeps its
            // positions. The first character of the marker stays, but the marker as a whole is
            // gone. A date such as D:20240131120000+01'00' has exactly 23 characters.
            file.replace(at + 1, length, length, ' ');
        }
    }
    return file;
}

// --- reading the file back

long number(const std::string& file, const std::string& key) {
    const std::size_t at = file.find(key);
    EXPECT_NE(at, std::string::npos) << key;
    return at == std::string::npos ? -1 : std::stol(file.substr(at + key.size()));
}

// Reads the hint stream of a linearized file. The constructor finds the stream with /H, keeps the
// text of its dictionary and lets qpdf undo the compression; the methods then look up a table in
// the dictionary and read its numbers from the bytes.
struct Hints {
    // "/H [ " has 5 characters, so the search for a blank starts at the first number and ends
    // behind it. In "/H [ 610 842 ]" this gives the start 610 and the length 842.
    explicit Hints(const std::string& file)
        : start(number(file, "/H [ ")),
          length(std::stol(file.substr(file.find(' ', file.find("/H [ ") + 5)))) {
        const std::string object =
            file.substr(static_cast<std::size_t>(start), static_cast<std::size_t>(length));
        // The dictionary is everything in front of the word "stream", so the searches for keys
        // can't hit the compressed data.
        dictionary = object.substr(0, object.find("stream"));
        const TemporaryFolder folder;
        writeFile(folder.file("file.pdf"), file);
        // The object begins with its own number, as in "12 0 obj", and std::stol stops at the
        // first blank. That is the number qpdf needs.
        bytes = runTool({"qpdf", "--show-object=" + std::to_string(std::stol(object)),
                         "--filtered-stream-data", folder.file("file.pdf")})
                    .output;
    }

    // The blank behind the key keeps "/L" from matching "/Length".
    bool has(const std::string& key) const { return dictionary.find(key + " ") != std::string::npos; }
    // Puts the bytes together with the highest first: the bytes 1 and 2 give 1 * 256 + 2 = 258.
    // `bits` has to be a multiple of 8, because the division drops the rest. Reading past the end
    // throws an exception.
    long read(std::size_t from, int bits) const {
        long value = 0;
        for (std::size_t i = from; i < from + static_cast<std::size_t>(bits / 8); ++i) {
            value = value * 256 + static_cast<unsigned char>(bytes.at(i));
        }
        return value;
    }
    // Returns the 32-bit number at `offset` in one of the hint tables. `key` is the entry of the dictionary
    // that tells where this table begins.
    long at(const std::string& key, std::size_t offset) const {
        // If the dictionary says "/O 120", the offset 4 means the bytes 124 to 127.
        return read(static_cast<std::size_t>(number(dictionary, key + " ")) + offset, 32);
    }

    long start;
    // Counts the whole hint stream object, not just its data. The tests add it to positions from
    // the hints to get positions in the file.
    long length;
    std::string dictionary;
    std::string bytes;
};

}  // namespace

TEST(Linearization, IsAcceptedByOtherReaders) {
    const struct {
        const char* what;
        PdfBuilder builder;
    } cases[] = {{"one page", PdfBuilder::withPages(1)},
                 {"inherited entries", inheriting()},
                 {"thumbnails and articles", withThumbnails()},
                 {"thumbnails of pictures", withThumbnailsOfPictures()},
                 {"bookmarks, forms, names, structure", withEverything()},
                 {"shared fonts", withSharedFonts()},
                 {"equal pages", withEqualPages()},
                 {"a page twice", withPageTwice()},
                 {"a file attached to two pages", withSharedAttachment()},
                 {"entries that are null", withEntriesThatAreNull()},
                 {"outlines inside the catalog", withDirectOutlines()},
                 {"bookmarks and links with the same targets", withSharedTargets()}};
    for (const auto& [what, builder] : cases) {
        // The expected result comes from the source before /PageMode is added, since the way the
        // document opens must not change the text or the look of its pages.
        const std::string expected = textOf(builder.build());
        for (const bool opensWithBookmarks : {false, true}) {
            PdfBuilder changed = builder;
            if (opensWithBookmarks) {
                // This is also done for documents without bookmarks, so the linearizer meets a
                // catalog that asks for outlines it does not have.
                changed.objects[1].insert(changed.objects[1].size() - 2, "/PageMode/UseOutlines");
            }
            for (const bool packs : {false, true}) {
                SCOPED_TRACE(std::string(what) + (opensWithBookmarks ? ", bookmarks" : "") +
                             (packs ? ", packed" : ""));
                const std::string file = optimized(changed.build(), {.packsObjects = packs});
                EXPECT_EQ(complaintsAbout(file), "");
                EXPECT_EQ(textOf(file), expected);
                // The second run gets a file that is already linearized, and asks for the other
                // form. So hints and object streams of an earlier run are also tested as input, in
                // both directions.
                const std::string again = optimized(file, {.packsObjects = !packs});
                EXPECT_EQ(complaintsAbout(again), "");
                EXPECT_EQ(textOf(again), expected);
            }
        }
    }
}

TEST(Linearization, KeepsWhatNoPageNeeds) {
    for (const bool packs : {false, true}) {
        const std::string file = optimized(withEverything().build(), {.packsObjects = packs});
        const TemporaryFolder folder;
        writeFile(folder.file("file.pdf"), file);
        // qpdf lists the objects no matter whether they are packed, so the same searches work for
        // both forms. It shows strings without their PDF escapes, and JSON writes the line break
        // in the /Info title as a backslash and an n.
        const std::string objects = runTool({"qpdf", "--json", folder.file("file.pdf")}).output;
        for (const char* text : {"hidden", "(nested (text", "stream 12 0 R endobj xref", "/JavaScript",
                                 "/Template", "/StructElem", "/Metadata", "stream\\nendstream 1 0 obj"}) {
            EXPECT_THAT(objects, HasSubstr(text));
        }
    }
}

// From one part of the structure, references lead to all of it, so it would make the part of the file long
// that has to arrive before the first page is shown.
TEST(Linearization, StructureStandsBehindTheFirstPage) {
    const struct {
        const char* catalogEntries;
        // Bookmarks have to arrive early only if the viewer shows them on opening. So the one
        // title is expected in front with /UseOutlines, and behind the first page without it.
        int bookmarksInFront;
    } cases[] = {{"/Outlines 20 0 R", 0}, {"/Outlines 20 0 R/PageMode/UseOutlines", 1}};
    for (const auto& [catalogEntries, bookmarksInFront] : cases) {
        SCOPED_TRACE(catalogEntries);
        const std::string source = withNamedStructure(catalogEntries).build();
        const std::string file = optimized(source);
        // /E is the position where the first page ends, so `front` is what a viewer has loaded
        // when it can show this page.
        const std::string front = file.substr(0, static_cast<std::size_t>(number(file, "/E ")));
        // The first page inherits the four fonts and needs them, although their names /SD, /D, /SE
        // and /Title are also keys of actions and bookmarks. Code that went by the key alone would
        // move them behind the page.
        EXPECT_EQ(countOf(front, "/BaseFont"), 4);
        // The bracket tells the bookmark's title from the font with the name /Title, which is
        // followed by a reference.
        EXPECT_EQ(countOf(front, "/Title ("), bookmarksInFront);
        EXPECT_EQ(countOf(front, "/StructElem"), 0);
        EXPECT_EQ(countOf(file, "/StructElem"), 2);
        EXPECT_EQ(textOf(file), textOf(source));
        // All objects that pages share are those of the first page.
        const Hints hints(file);
        // In the table of shared objects, offset 8 holds the number of entries for the first page
        // and offset 12 the number of all entries.
        EXPECT_EQ(hints.at("/S", 12), hints.at("/S", 8));
        // qpdf expects the structure beside the bookmarks and links that name it.
        if (bookmarksInFront == 0) {
            EXPECT_EQ(complaintsAbout(file), "");
        }
    }
}

// Other tools check only the hints for pages, shared objects and bookmarks. So this test reads the hints
// itself.
TEST(Linearization, HintsNameTheFirstByteOfEachGroup) {
    const struct {
        PdfBuilder builder;
        // Each group of objects has a key in the dictionary of the hints: the bookmarks have /O, for example.
        // Beside the key stands a text that the first object of the group contains.
        std::vector<std::pair<const char*, std::string>> groups;
    } cases[] = {{withEverything(),
                  {{"/O", "/Type /Outlines"},
                   {"/V", "/FT /Tx"},
                   {"/E", "/Names"},
                   {"/I", "/Title"},
                   {"/C", "/Type /StructTreeRoot"},
                   {"/L", "/Nums"}}},
                 {withThumbnails(), {{"/T", "/BitsPerComponent"}, {"/A", "/F "}}}};
    for (const auto& [builder, groups] : cases) {
        const std::string file = optimized(builder.build());
        const Hints hints(file);
        for (const auto& [key, beginning] : groups) {
            SCOPED_TRACE(key);
            ASSERT_TRUE(hints.has(key));
            // These tables begin with four numbers of 32 bits: the number of the first object, its
            // position, the count of objects and their length in bytes. They stand at the offsets
            // 0, 4, 8 and 12.
            const std::string first = std::to_string(hints.at(key, 0)) + " 0 obj";
            // The hints give positions as if the file had no hint stream.
            const std::string object = file.substr(static_cast<std::size_t>(hints.at(key, 4) + hints.length));
            EXPECT_EQ(object.substr(0, first.size()), first);
            // The search ends at the first "endobj", so a text from a later object of the group
            // can't satisfy it.
            EXPECT_THAT(object.substr(0, object.find("endobj")), HasSubstr(beginning));
            // The table for thumbnails has another layout, in which the offsets 8 and 12 mean
            // something else. It is checked separately below.
            if (key != std::string("/T")) {
                const std::string group = object.substr(0, static_cast<std::size_t>(hints.at(key, 12)));
                EXPECT_EQ(countOf(group, "endobj\n"), hints.at(key, 8));
                // Together with the count, this shows that the length covers whole objects and
                // cuts none off.
                EXPECT_TRUE(group.ends_with("endobj\n"));
            }
        }
    }
    const Hints none(optimized(PdfBuilder::withPages(2).build()));
    EXPECT_FALSE(none.has("/T") || none.has("/O") || none.has("/A") || none.has("/V"));

    // The pages 1, 3 and 4 have thumbnails. Two of the thumbnails share an object.
    const std::string file = optimized(withThumbnails().build());
    const Hints hints(file);
    EXPECT_EQ(hints.at("/T", 8), 3);
    // The table for thumbnails mixes fields of 16 and 32 bits, so its later offsets are not
    // multiples of 4. The shared objects have their first number at 26, their position at 30 and
    // their count at 34.
    EXPECT_EQ(hints.at("/T", 34), 1);
    // Ten characters have room for an object number of four digits and " 0 obj". The result 0
    // means that the object begins exactly at this position.
    EXPECT_EQ(file.substr(static_cast<std::size_t>(hints.at("/T", 30) + hints.length), 10)
                  .find(std::to_string(hints.at("/T", 26)) + " 0 obj"),
              0U);
}

// The hints have the order of the file, which begins with the page that is shown first. The entry /P names
// this page. Some tools ignore /P, and expect the order of the document instead.
TEST(Linearization, HintsBeginWithThePageThatIsShownFirst) {
    constexpr std::size_t pageCount = 4;
    PdfBuilder builder = PdfBuilder::withPages(pageCount);
    for (std::size_t page = 0; page < pageCount; ++page) {
        std::string more;
        // The page with index n gets n more streams, so the four pages differ in their number of
        // objects. With equal pages, hints in the wrong order would not be noticed. Page 3 gets
        // the objects 50 to 52.
        for (std::size_t i = 0; i < page; ++i) {
            const int number = static_cast<int>(20 + 10 * page + i);
            builder.objects[number] = streamObject("", "more");
            more += std::to_string(number) + " 0 R ";
        }
        builder.objects[static_cast<int>(3 + 2 * page)].insert(
            2, "/More[" + more + "]/Page(" + std::to_string(page + 1) + ")");
    }
    for (const std::size_t first : {1U, 2U, 4U}) {
        for (const bool packs : {false, true}) {
            SCOPED_TRACE(std::to_string(first) + (packs ? " packed" : ""));
            const std::string file = optimized(builder.build(), {.firstPage = first, .packsObjects = packs});
            const Hints hints(file);
            // The page table stores the smallest count and the smallest length once, and for each
            // page only the difference to them. The offsets 8 and 14 tell how many bits such a
            // difference has.
            const int countBits = static_cast<int>(hints.read(8, 16));
            const int lengthBits = static_cast<int>(hints.read(14, 16));
            // A header of 36 bytes comes first, then the differences of all counts, then those of
            // all lengths. With 8 bits per count, the lengths begin at 36 + 4 * 1 = 40.
            constexpr std::size_t counts = 36;
            const std::size_t lengths = counts + pageCount * static_cast<std::size_t>(countBits / 8);
            std::string order;
            std::string expected = std::to_string(first);
            long start = hints.read(4, 32) + hints.length;
            for (std::size_t i = 0; i < pageCount; ++i) {
                const long count =
                    hints.read(0, 32) +
                    hints.read(counts + i * static_cast<std::size_t>(countBits / 8), countBits);
                const long length =
                    hints.read(10, 32) +
                    hints.read(lengths + i * static_cast<std::size_t>(lengthBits / 8), lengthBits);
                const std::string page =
                    file.substr(static_cast<std::size_t>(start), static_cast<std::size_t>(length));
                EXPECT_EQ(countOf(page, "endobj"), count);
                // This also requires that the page object can be read directly in the file when
                // other objects are packed.
                EXPECT_EQ(countOf(page, "/Page ("), 1);
                // "/Page (" has 7 characters, and the one character behind it is the page's
                // number. So the test works with at most nine pages.
                order += page.substr(page.find("/Page (") + 7, 1);
                // Other parts of the file may stand between the page that is shown first and the
                // remaining pages, so the second group is looked for at /E. From there on, the
                // groups follow one another without gaps.
                start = i == 0 ? number(file, "/E ") : start + length;
                // The page that is shown first moves to the front, and the others keep their
                // order: for `first` = 2 the result is "2134".
                expected += i + 1 == first ? "" : std::to_string(i + 1);
            }
            EXPECT_EQ(order, expected);
        }
    }
}

TEST(Linearization, TakesPagesOfOtherDocuments) {
    std::istringstream first(inheriting().build());
    std::istringstream second(withEverything().build());
    std::istringstream third(withThumbnails().build());
    PDF_Base::PDFDocument sources[2];
    ASSERT_EQ(sources[0].load(second), PDF_Base::LOAD_DONE);
    ASSERT_EQ(sources[1].load(third), PDF_Base::LOAD_DONE);
    // The pages go once into a loaded document and once into an empty one. The stream `first` is
    // read only in the first round, so it needs no rewinding.
    for (const bool isNew : {false, true}) {
        PDF_Base::PDFDocument target;
        if (!isNew) {
            ASSERT_EQ(target.load(first), PDF_Base::LOAD_DONE);
        }
        for (PDF_Base::PDFDocument& source : sources) {
            // The order differs from that in the source, and page 1 is added twice, so the target
            // gets the same source page in two places.
            for (const int page : {3, 1, 2, 1}) {
                ASSERT_TRUE(target.addPage(source.getPage(page)));
            }
        }
        // The last page added comes from the document with thumbnails. At the front, it makes the
        // linearizer build the part for the first page from objects of another document.
        target.movePage(target.getPageNum(), 1);
        std::ostringstream plain;
        // The ordinary file serves as the reference. The same target is then saved twice more, so
        // a save that changed the document would show up in a later comparison.
        target.save(plain, false);
        for (const bool packs : {false, true}) {
            SCOPED_TRACE(packs);
            PDF_Linearizer::Linearization arrangement({.packsObjects = packs});
            std::ostringstream out;
            target.save(out, arrangement);
            EXPECT_EQ(complaintsAbout(out.str()), "");
            EXPECT_EQ(textOf(out.str()), textOf(plain.str()));
        }
    }
}

// A node of the page tree that has many pages gets branches, wherever the node stands. This is also true when
// pages of other documents were added.
TEST(Linearization, LongPageTreesGetBranches) {
    PdfBuilder nested = PdfBuilder::withPages(25);
    nested.objects[2] = "<</Type/Pages/Count 25/Kids[100 0 R 101 0 R]/MediaBox[0 0 200 100]/Resources<<>>>>";
    for (int node = 100; node < 102; ++node) {
        std::string kids;
        // Node 100 gets the pages with the indices 0 to 11, node 101 those from 12 to 24. So the
        // many pages stand below the root instead of directly in it.
        for (int page = node == 100 ? 0 : 12; page < (node == 100 ? 12 : 25); ++page) {
            const int number = 3 + 2 * page;
            kids += std::to_string(number) + " 0 R ";
            std::string& text = nested.objects[number];
            // "/Parent 2 " has 10 characters. The blank at its end makes sure that the whole
            // number is replaced.
            text.replace(text.find("/Parent 2 "), 10, "/Parent " + std::to_string(node) + ' ');
        }
        nested.objects[node] = "<</Type/Pages/Parent 2 0 R/Rotate 90/Count " +
                               std::to_string(node == 100 ? 12 : 13) + "/Kids[" + kids + "]>>";
    }
    const struct {
        PdfBuilder builder;
        // The number of pages before any are added; the test expects `pages` + `added` in the
        // result.
        int pages;
    } cases[] = {{PdfBuilder::withPages(10), 10}, {PdfBuilder::withPages(1001), 1001}, {nested, 25}};
    std::istringstream others(PdfBuilder::withPages(30).build());
    PDF_Base::PDFDocument other;
    ASSERT_EQ(other.load(others), PDF_Base::LOAD_DONE);
    for (const auto& [builder, pages] : cases) {
        SCOPED_TRACE(pages);
        // With 0 the tree comes from one document alone. With 30, even the document of 10 pages
        // gets 40, and the linearizer has to arrange nodes from two sources.
        for (const int added : {0, 30}) {
            std::istringstream source(builder.build());
            PDF_Base::PDFDocument document;
            ASSERT_EQ(document.load(source), PDF_Base::LOAD_DONE);
            for (int page = 1; page <= added; ++page) {
                ASSERT_TRUE(document.addPage(other.getPage(page)));
            }
            PDF_Linearizer::Linearization arrangement;
            std::ostringstream out;
            document.save(out, arrangement);
            EXPECT_EQ(complaintsAbout(out.str()), "");
            std::istringstream saved(out.str());
            PDF_Base::PDFDocument result;
            ASSERT_EQ(result.load(saved), PDF_Base::LOAD_DONE);
            expectBranches(result, pages + added);
        }
    }
}

// A document whose objects were packed gets packed objects again, because otherwise its size could double.
// Documents that old viewers for PDF 1.4 can read stay unpacked. Callers may ask for the other form.
TEST(Linearization, PacksWhatWasPacked) {
    for (const auto form : {PdfBuilder::TABLE, PdfBuilder::HYBRID, PdfBuilder::OBJECT_STREAMS}) {
        // A hybrid file also has object streams, but its table lets old viewers read it. It
        // therefore counts as not packed.
        const bool wasPacked = form == PdfBuilder::OBJECT_STREAMS;
        const std::string source = PdfBuilder::withPages(3).build(form);
        EXPECT_EQ(optimized(source).find("/ObjStm") != std::string::npos, wasPacked);
        EXPECT_EQ(optimized(source, {.packsObjects = !wasPacked}).find("/ObjStm") != std::string::npos,
                  !wasPacked);
    }
}

// Some viewers fetch the cross references of the whole document before they show the first page.
TEST(Linearization, PacksLargeDocumentsThatMayBePacked) {
    // The three cases that stay unpacked each differ from "large" in one respect: the number of
    // pages, the version or the PDF/A part. Object streams exist since PDF 1.5, and PDF/A-1 is
    // based on PDF 1.4 and forbids them.
    const struct {
        const char* what;
        int pages;
        const char* header;
        const char* archivePart;
        bool isPacked;
    } cases[] = {{"large", 2500, "%PDF-1.5", "", true},
                 {"small", 100, "%PDF-1.5", "", false},
                 {"old", 2500, "%PDF-1.4", "", false},
                 {"PDF/A-1", 2500, "%PDF-1.5", "1", false},
                 {"PDF/A-2", 2500, "%PDF-1.7", "2", true}};
    for (const auto& [what, pages, header, archivePart, isPacked] : cases) {
        SCOPED_TRACE(what);
        PdfBuilder builder = PdfBuilder::withPages(pages);
        builder.header = header;
        builder.objects[1] = "<</Type/Catalog/Pages 2 0 R/Metadata 9000 0 R>>";
        // The prefixes r and a are not the usual ones, and the prefix a is declared behind its
        // first use. So the part is found only by code that goes by the namespaces. The number
        // 9000 lies above the last object of 2500 pages, 4 + 2 * 2499 = 5002.
        builder.objects[9000] = streamObject(
            "/Type/Metadata/Subtype/XML",
            "<r:RDF xmlns:r='http://www.w3.org/1999/02/22-rdf-syntax-ns#'><r:Description r:about='' "
            "a:part='" +
                std::string(archivePart) + "' xmlns:a='http://www.aiim.org/pdfa/ns/id/'/></r:RDF>");
        const std::string file = optimized(builder.build());
        EXPECT_EQ(file.find("/ObjStm") != std::string::npos, isPacked);
        EXPECT_EQ(complaintsAbout(file), "");
    }
}

TEST(Linearization, PackingMakesTextSmaller) {
    const std::string source = PdfBuilder::withPages(500).build();
    // The packed file has to be smaller by more than a tenth, so a gain of a few bytes is not
    // enough.
    EXPECT_LT(optimized(source, {.packsObjects = true}).size(), optimized(source).size() * 9 / 10);
}

TEST(Linearization, FailsAsAWhole) {
    const std::string source = PdfBuilder::withPages(3).build();
    // One run of loading and saving, with the faults either in the input or in the output; the
    // other side then uses an ordinary stream in memory. The streams are declared before the
    // document and so outlive it.
    const auto save = [&](Faults& faults, bool isInput) {
        std::istringstream good(source);
        FaultyInput bad(faults, source);
        PDF_Base::PDFDocument document;
        // The cast gives both branches the type std::istream&, without which the conditional
        // expression would not compile. The same is true of the output below.
        if (document.load(isInput ? static_cast<std::istream&>(bad) : good) != PDF_Base::LOAD_DONE) {
            // A failed load is only a return value, so it is turned into an exception here.
            // Otherwise the run would go on and save a document that was not loaded.
            throw std::runtime_error("load");
        }
        PDF_Linearizer::Linearization arrangement;
        FaultyOutput output(faults);
        std::ostringstream memory;
        document.save(isInput ? static_cast<std::ostream&>(memory) : output, arrangement);
        const std::string bytes = isInput ? memory.str() : output.bytes();
        // Runs take place at different times, so their results can be compared only without dates
        // and identifiers.
        return withoutTimes(bytes);
    };
    failAtEveryPoint("optimised output", [&](Faults& faults) { return save(faults, false); });
    failAtEveryPoint("source of an optimised output", [&](Faults& faults) { return save(faults, true); });
}
