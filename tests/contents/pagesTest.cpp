/*
 * Small documents are built from text, get contents through a page writer or placed templates, and
 * are read back as bytes, dictionaries or rendered dots. The first tests follow a page writer from
 * its constructor to outputContents, which attaches the stream to the page. The next ones check
 * the matrix that each kind of object gets when it is placed. The last turn whole pages into
 * forms, whose object is built when its reference is asked for, and compare the result with the
 * page it came from.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <optional>
#include <stdexcept>

#include "contents/drawnForm.h"
#include "contents/pageContents.h"
#include "contents/pageForm.h"
#include "pdfbase/codecs/filterChain.h"
#include "pdfbase/document/savedDocument.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/stream.h"
#include "pdfbase/page/page.h"
#include "plainWriter.h"
#include "support/pdfBuilder.h"
#include "support/shownPages.h"

using namespace PDF_Base;

namespace {

const std::string unbalanced = "Unbalanced save/restore state operators.";

std::string contentOf(const PDFStream& stream) {
    // Gives the bytes as they are stored, so a packed stream stays packed until a filter has run
    // over it.
    const auto bytes = stream.bytes();
    return std::string(bytes.begin(), bytes.end());
}

PDFStream& made(PDFTemplate& object) {
    // Asking for the reference is what builds the object, so errors in a page's contents come up
    // here and not in the constructor.
    PDFIndirect reference = object.getIndirectReference();
    return *objectAs<PDFStream>(reference.parse(object.getDocument()));
}

// A document with one page, whose dictionary has these entries. Object 4 is a stream that the entries can
// name as /Contents. Tests can add their own objects from number 10 on.
PdfBuilder onePage(const std::string& entries) {
    PdfBuilder pdf = PdfBuilder::withPages(1);
    pdf.objects[3] = "<</Type/Page/Parent 2 0 R" + entries + ">>";
    return pdf;
}

TEST(PageContents, turnsItsContentsForTurnedPages) {
    // A turned box wraps the contents in a matrix; 45 is no quarter turn and changes nothing. At
    // 90 degrees (x, y) goes to (792 - y, x), so the 612 by 792 area lands on one 792 wide and 612
    // high. The inner q comes from the writer itself, and its Q is missing because outputContents
    // has not run.
    const struct {
        int rotation;
        std::string stream;
    } cases[] = {
        {0, " q\n f\n"},
        {45, " q\n f\n"},
        {90, "q\n0 1 -1 0  792 0 cm\n q\n f\nQ\n"},
        {180, "q\n-1 0 0 -1  612  792 cm\n q\n f\nQ\n"},
        {270, "q\n0 -1 1 0 0  612 cm\n q\n f\nQ\n"},
    };
    for (const auto& [rotation, expected] : cases) {
        OpenDocument file(onePage("").build());
        PDFContents contents(&file.document, 1, Rectangle(0, 0, 612, 792, rotation));
        contents.fill();
        EXPECT_EQ(contentOf(*PDFSmartPtr<PDFStream>(contents.getContentsStream())), expected);
    }
}

TEST(PageContents, addsOneStreamToThePage) {
    OpenDocument file(onePage("/Contents 4 0 R").build());
    PDFPage& page = *file.document.getPage(1);
    PDFContents contents(&file.document, 1, Rectangle(100, 50));
    EXPECT_TRUE(page.getResource());

    // The failed call must leave the page as it was, with /Contents still a plain reference. After
    // that the writer can be balanced and used again.
    contents.saveState();
    EXPECT_EQ(failureOf([&] { contents.outputContents(); }), unbalanced);
    EXPECT_TRUE(page.getObject("/Contents", false)->isA(OBJ_INDIRECT));
    contents.restoreState();
    contents.outputContents();
    // The first successful call has already closed the writer's own saved state, so a second one
    // is refused as unbalanced.
    EXPECT_EQ(failureOf([&] { contents.outputContents(); }), unbalanced);

    const auto* const streams = objectAs<PDFObjectArray>(page.getObject("/Contents", false));
    ASSERT_TRUE(streams);
    ASSERT_EQ(streams->elements.size(), 2U);
    EXPECT_EQ(contentOf(*followed<PDFStream>(streams->elements[1].get())), " q\n q\n Q\n Q\n");
}

TEST(PageContents, reportsWhatIsMissing) {
    PDFDocument document;
    // A page number that does not exist is accepted at first and reported on output. Without a
    // document there are no resources either, so placing an object fails too.
    PDFContents noPage(&document, 7, Rectangle(1, 1));
    EXPECT_TRUE(noPage.getResources());
    EXPECT_EQ(failureOf([&] { noPage.outputContents(); }), "The document has no such page");

    PDFContents noDocument(nullptr, 1, Rectangle(1, 1));
    EXPECT_FALSE(noDocument.getResources());
    EXPECT_EQ(PDFSmartPtr<PDFStream>(noDocument.getContentsStream())->getLength(), 0);
    PDFTemplate object(nullptr);
    EXPECT_EQ(failureOf([&] { noDocument.addTemplate(&object, 1, 1); }), "The content has no resources");
    EXPECT_EQ(failureOf([&] { noDocument.outputContents(); }), "The document has no such page");
}

// A template that stands for a picture.
class Square : public PDFTemplate {
public:
    using PDFTemplate::PDFTemplate;
    float getOriginWidth() const override { return 30; }
    float getOriginHeight() const override { return 20; }
    Extent getExtent() const override { return PICTURE; }
    int getOrientation() const override { return orientation; }
    int orientation = 1;
};

TEST(Placing, fitsEachKindOfObject) {
    PDFDocument document;
    const Rectangle box(10, 20, 110, 70, 0);
    Square fresh(&document);
    Square sized(&document);
    sized.setBoundingBox(box);
    PDFTemplate plain(&document);
    plain.setBoundingBox(box);
    DrawnForm form(&document);
    form.setBoundingBox(box);
    DrawnForm reversed(&document);
    reversed.setBoundingBox(Rectangle(110, 70, 10, 20, 0));
    // The box is 100 by 50 with its corner at (10, 20). Pictures fill the unit square, so their
    // matrix holds the full size: 210 - 10 = 200 and 110 - 10 = 100. Drawn forms keep their own
    // coordinates, so they are scaled by 200 / 100 = 2 and moved by 10 - 2 * 10 = -10 and 10 - 2 *
    // 20 = -30. At a single point they keep their size and shift by 5 - 10 = -5 and 6 - 20 = -14.
    const struct {
        PDFTemplate* object;
        std::string at5And6;
        std::string in10To210And110;
    } cases[] = {
        {&fresh, "30  0  0  20  5  6", "200  0  0  100  10  10"},
        {&sized, "100  0  0  50  5  6", "200  0  0  100  10  10"},
        {&plain, "100  0  0  50  5  6", "2  0  0  2  -10  -30"},
        {&form, "1  0  0  1  -5  -14", "2  0  0  2  -10  -30"},
        {&reversed, "1  0  0  1  -5  -14", "2  0  0  2  -10  -30"},
    };
    for (const auto& [object, matrix, fitted] : cases) {
        DrawnForm target(&document);
        target.addTemplate(object, 5, 6);
        target.addTemplate(object, 10, 10, 210, 110);
        target.addTemplate(object, Rectangle(10, 10, 210, 110, 0));
        const std::string line = "  cm /Im0  Do Q\n";
        EXPECT_EQ(target.getInternalBuffer().toString(),
                  " q  " + matrix + line + " q  " + fitted + line + " q  " + fitted + line);
    }
    DrawnForm target(&document);
    // Swapped corners give a half turn: x goes to 120 - x and y to 90 - y, so the corner (10, 20)
    // lands on (110, 70).
    target.addTemplate(&form, 110, 70, 10, 20);
    // Six numbers are taken as the matrix itself; the object's size is not worked in.
    target.addTemplate(&sized, 1, 0, 0, 1, 0, 0);
    Square photo(&document);
    photo.orientation = 6;  // the upper edge of the picture is the right side of what people see
    // The upper edge of the unit square, y = 1, goes to x = 200 * 1 + 10 = 210, the right side of
    // the target.
    target.addTemplate(&photo, 10, 10, 210, 110);
    EXPECT_EQ(target.getInternalBuffer().toString(),
              " q  -1  0  0  -1  120  90  cm /Im0  Do Q\n q  1  0  0  1  0  0  cm /Im1  Do Q\n"
              " q  0  -100  200  0  10  110  cm /Im1  Do Q\n");
}

TEST(Placing, refusesWhatCannotBeShown) {
    PDFDocument document;
    PDFDocument other;
    DrawnForm target(&document);
    DrawnForm foreign(&other);
    DrawnForm empty(&document);
    EXPECT_EQ(failureOf([&] { target.addTemplate(&foreign, 1, 1); }),
              "The template belongs to another document");
    // Fitting divides by the size of the object, so an empty box has to be refused.
    EXPECT_EQ(failureOf([&] { target.addTemplate(&empty, 0, 0, 1, 1); }), "The template has no size");
    EXPECT_EQ(failureOf([&] { target.addTemplate(&empty, NAN, 1); }), "Not a finite number");
    EXPECT_EQ(target.size(), 0U);
}

TEST(PageForm, joinsThePagesStreams) {
    std::string blanks(150'000'000, ' ');
    // One round of Flate shrinks data by about 1000 to 1 at best, so 150 million blanks would
    // still take some 150 kB. A second round makes them much smaller, and the string then holds
    // the packed bytes.
    for (int i = 0; i < 2; ++i) {
        const auto packed =
            packWithFlate({reinterpret_cast<const std::uint8_t*>(blanks.data()), blanks.size()}, 1);
        blanks.assign(packed->begin(), packed->end());
    }
    // No expected text means that the form must fail as a whole instead of losing a stream. A
    // missing object counts as empty. Streams are joined with a line feed, so that operators
    // cannot run together. The same stream may come twice in a row, yet an array that contains
    // itself is entered once, so a guard against loops cannot simply skip whatever was seen
    // before.
    const struct {
        std::string contents;
        std::optional<std::string> expected;
    } cases[] = {
        {"", ""},
        {"/Contents 16 0 R", std::nullopt},  // unpacks to 150 million blanks
        {"/Contents 99 0 R", ""},
        {"/Contents 10 0 R", "q"},
        {"/Contents[10 0 R 11 0 R 12 0 R]", "q\nBT ET\nQ"},  // object 11 already ends with a line feed
        {"/Contents[10 0 R 14 0 R 12 0 R]", "q\nQ"},         // object 14 is empty
        {"/Contents[10 0 R 10 0 R]", "q\nq"},
        {"/Contents 20 0 R", "q\nBT ET\nQ"},
        {"/Contents 21 0 R", "q\nQ"},  // object 21 is an array that contains itself
        {"/Contents 22 0 R", ""},      // object 22 is a reference to itself
        {"/Contents[10 0 R 13 0 R]", std::nullopt},
        {"/Contents[15 0 R]", std::nullopt},
    };
    for (const auto& [contents, expected] : cases) {
        PdfBuilder pdf = onePage("/MediaBox[0 0 612 792]" + contents);
        pdf.objects[10] = streamObject("", "q");
        pdf.objects[11] = streamObject("/Filter/ASCIIHexDecode", "42542045540A>");
        pdf.objects[12] = streamObject("", "Q");
        pdf.objects[13] = streamObject("/Filter/FlateDecode", "not packed");
        pdf.objects[14] = streamObject("", "");
        pdf.objects[15] = streamObject("/Filter/Unheard", "q");
        pdf.objects[16] = streamObject("/Filter[/FlateDecode/FlateDecode]", blanks);
        pdf.objects[20] = "[10 0 R[11 0 R 12 0 R]]";
        pdf.objects[21] = "[10 0 R 21 0 R 12 0 R]";
        pdf.objects[22] = "22 0 R";
        OpenDocument source(pdf.build());
        PDFDocument target;
        PDFPageXObject form(&target, source.document.getPage(1));
        if (!expected) {
            EXPECT_EQ(failureOf([&] { made(form); }), "The page's contents cannot be decoded") << contents;
            continue;
        }
        PDFStream& stream = made(form);
        EXPECT_EQ(integerOf(stream.getParam(), "/Length"), contentOf(stream).size());
        PDFFilter packing;
        packing.read(stream.getParam());
        packing.filterStream(stream);
        const std::string text = contentOf(stream);
        // The first line only sets the graphics state that a page starts with.
        EXPECT_EQ(text.substr(text.find('\n') + 1), *expected) << contents;
        // Asking again gives the same object; the form is built once.
        EXPECT_EQ(&made(form), &stream);
    }
}

TEST(PageForm, takesTheSizeOfTheMediaBox) {
    const struct {
        std::string box;
        std::vector<float> expected;
    } cases[] = {
        {"[10 20 110 220]", {10, 20, 110, 220}},
        {"[110 220 10 20]", {10, 20, 110, 220}},
        {"[1 2]", {0, 0, 0, 0}},
    };
    // Swapped corners are put in order, and a box with too few numbers counts as empty. The origin
    // size is the right and upper edge, 110 and 220 here, not the width of 100 and the height of
    // 200.
    for (const auto& [box, expected] : cases) {
        OpenDocument source(onePage("/MediaBox" + box).build());
        PDFDocument target;
        PDFPageXObject form(&target, source.document.getPage(1));
        EXPECT_EQ(numbersOf(made(form).getParam(), "/BBox"), expected);
        EXPECT_EQ(form.getOriginWidth(), expected[2]);
        EXPECT_EQ(form.getOriginHeight(), expected[3]);
    }
}

// A page is placed on itself, and on the same page of another document. Both pages then show their contents
// twice.
TEST(PageForm, takesResourcesAndGroupAlong) {
    PdfBuilder pdf = onePage(
        "/MediaBox[0 0 100 100]/Contents 4 0 R/Resources 10 0 R"
        "/Group<</S/Transparency/CS/DeviceRGB>>");
    pdf.objects[4] = streamObject("", "/X Do");
    pdf.objects[10] = "<</XObject 11 0 R/ProcSet[/PDF]>>";
    pdf.objects[11] = "<</X 12 0 R>>";
    pdf.objects[12] = streamObject("/Type/XObject/Subtype/Form/BBox[0 0 9 9]", "1 0 0 rg 0 0 9 9 re f");
    const std::string bytes = pdf.build();
    OpenDocument source(bytes);
    OpenDocument other(bytes);
    for (PDFDocument* const target : {&source.document, &other.document}) {
        PDFPageXObject form(target, source.document.getPage(1));
        PDFContents contents(target, 1, Rectangle(100, 100));
        contents.addTemplate(&form, 50, 50);
        contents.outputContents();
        EXPECT_TRUE(entry<PDFDictionary>(made(form).getParam(), "/Group") || target != &source.document);
        const std::string file = saved(*target, false);
        expectClean(file);
        const std::string text = qpdf(file, {"--qdf", "--object-streams=disable", "IN", "OUT"});
        // The group has to appear twice, once for the page and once for the form made from it.
        EXPECT_NE(text.find("/S /Transparency", text.find("/S /Transparency") + 1), std::string::npos);

        const TemporaryFolder folder;
        writeFile(folder.file("in.pdf"), file);
        const ToolResult shown = runTool({"pdftoppm", "-r", "72", folder.file("in.pdf")});
        EXPECT_EQ(shown.errors, "");
        // The last 100 * 100 * 3 bytes are the dots. Rows run from the top while y counts from the
        // bottom, so (4, 4) lies in row 95. The red square is 9 wide and its copy starts at (50,
        // 50), which puts (54, 54) inside the copy and (30, 30) in neither.
        const std::string pixels = shown.output.substr(shown.output.size() - 30000);
        const auto isRed = [&](std::size_t x, std::size_t y) {
            return pixels.substr(((99 - y) * 100 + x) * 3, 3) == std::string("\xFF\0\0", 3);
        };
        EXPECT_TRUE(isRed(4, 4));
        EXPECT_TRUE(isRed(54, 54));
        EXPECT_FALSE(isRed(30, 30));
    }
}

// A placed page looks like the page itself, whatever its resources are called and whatever was drawn before
// it. Hidden layers stay hidden.
TEST(PageForm, looksLikeThePage) {
    const std::string font = "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>";
    const std::string layer = "<</Type/OCG/Name(Hidden)>>";
    // The names are chosen to disturb the copying: /Parent and /Page also have a meaning in the
    // page tree, and /D turns up as a font, a glyph and a layer. Character 68 is the letter D.
    // Layers are hidden once by a list and once by the default state.
    const struct {
        const char* resources;
        const char* content;
        std::string object10;
        std::string catalog;
    } cases[] = {
        {"/Font<</D 10 0 R>>", "BT /D 40 Tf 10 10 Td (font) Tj ET", font, ""},
        {"/Font<</Parent 10 0 R/Page 10 0 R>>", "BT /Page 40 Tf 10 10 Td (font) Tj ET", font, ""},
        {"/Font<</F 10 0 R>>", "BT /F 40 Tf 10 10 Td (D) Tj ET",
         "<</Type/Font/Subtype/Type3/FontBBox[0 0 1 1]/FontMatrix[1 0 0 1 0 0]/FirstChar 68/LastChar "
         "68/Widths[1]"
         "/Encoding<</Differences[68/D]>>/CharProcs<</D 11 0 R>>/Resources<<>>>>",
         ""},
        {"/Properties<</L 10 0 R>>", "0 0 20 20 re f /OC/L BDC 50 0 20 20 re f EMC", layer,
         "/OCProperties<</OCGs[10 0 R]/D<</OFF[10 0 R]>>>>"},
        {"/Properties<</D 10 0 R>>", "0 0 20 20 re f /OC/D BDC 50 0 20 20 re f EMC", layer,
         "/OCProperties<</OCGs[10 0 R]/D<</BaseState/OFF>>>>"},
    };
    for (const auto& c : cases) {
        PdfBuilder pdf =
            onePage(std::string("/MediaBox[0 0 100 100]/Contents 4 0 R/Resources<<") + c.resources + ">>");
        pdf.objects[1] = "<</Type/Catalog/Pages 2 0 R" + c.catalog + ">>";
        pdf.objects[4] = streamObject("", c.content);
        pdf.objects[10] = c.object10;
        pdf.objects[11] = streamObject("", "1 0 d0 0 0 1 1 re f");
        const std::string page = pdf.build();
        OpenDocument source(page);
        // The target starts with a blank page and no layer settings, so what hides object 10 has
        // to come along with the form.
        OpenDocument target(onePage("/MediaBox[0 0 100 100]").build());
        PDFPageXObject form(&target.document, source.document.getPage(1));
        PDFContents contents(&target.document, 1, Rectangle(100, 100));
        // Yellow and a thick line are in force when the form is drawn. It must set its own
        // starting state, or the black text would come out yellow.
        contents.setLiteral("1 1 0 rg 9 w\n");
        contents.addTemplate(&form, 0, 0);
        contents.outputContents();
        // Saves in full, as an update and in full again, since one way of saving must not spoil
        // the next.
        for (const bool incremental : {false, true, false}) {
            const std::string file = saved(target.document, incremental);
            expectClean(file);
            EXPECT_EQ(picture(file, 1), picture(page, 1)) << c.resources << incremental;
            EXPECT_EQ(colorAt(picture(page, 1), 99, 1), "ffffff");
        }
    }
}

TEST(PageForm, givesAPageWithoutResourcesEmptyOnes) {
    OpenDocument source(onePage("").build());
    PDFDocument target;
    // A form with no /Resources of its own would leave names to the page it is placed on, so an
    // empty dictionary is expected, both in another document and in the page's own.
    for (PDFDocument* const document : {&target, &source.document}) {
        PDFPageXObject form(document, source.document.getPage(1));
        const auto* const resources = entry<PDFDictionary>(made(form).getParam(), "/Resources");
        ASSERT_TRUE(resources);
        EXPECT_EQ(resources->size(), 0);
    }
    PDFPageXObject none(&target, nullptr);
    EXPECT_EQ(failureOf([&] { none.getIndirectReference(); }), "The document has no such page");
}

}  // namespace
