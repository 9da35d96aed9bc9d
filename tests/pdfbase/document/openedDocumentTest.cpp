// What OpenedDocument finds in damaged and odd documents, and what such documents hold after a save has
// written them anew.

#include "pdfbase/document/openedDocument.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <sstream>

#include "pdfbase/codecs/filterChain.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/stream.h"
#include "pdfbase/page/page.h"
#include "savedDocument.h"
#include "support/pdfBuilder.h"

using namespace PDF_Base;

namespace {

struct Opened {
    // The stream is declared before the document that reads from it, so it is made first and
    // destroyed last.
    explicit Opened(const std::string& file, OpenedFor use = OpenedFor::REWRITING)
        : source(file), document(source, DocumentKey(), use) {}

    std::istringstream source;
    OpenedDocument document;
};

// The values of /Mark in all pages, in the order of the pages, such as "AB" for two pages.
std::string pagesOf(PDFDocument& document) {
    std::string marks;
    for (int number = 1; number <= document.getPageNum(); ++number) {
        // A page without a mark counts as "?", so a lost mark can't go unnoticed.
        marks += nameOf(document.getPage(number)->getPageDic(), "/Mark", &document).value_or("/?").substr(1);
    }
    return marks;
}

// Like pagesOf(), but for a viewer that accepts only what the standard allows. When the page tree has a
// fault, the result tells of a fault.
std::string pagesByTheBook(PDFDocument& document, PDFDictionary* node,
                           const PDFDictionary* parent = nullptr) {
    // The root is called without a parent and so must not have a /Parent. This also ends the walk
    // in a tree that leads back to its root. Comparing addresses is enough, since the same
    // reference leads to the same object in memory.
    if (!node || entry<PDFDictionary>(node, "/Parent", &document) != parent) {
        return "a wrong parent";
    }
    const std::string type = nameOf(node, "/Type", &document).value_or("");
    if (type == "/Page") {
        return nameOf(node, "/Mark", &document).value_or("/?").substr(1);
    }
    std::string marks;
    const auto* const kids = entry<PDFObjectArray>(node, "/Kids", &document);
    // A node that is neither a page nor of type /Pages gives no marks, so it fails the check of
    // the count unless it claims none.
    for (std::size_t i = 0; type == "/Pages" && kids && i < kids->elements.size(); ++i) {
        PDFObject* const kid = kids->elements[i].get();
        marks += objectAs<PDFIndirect>(kid)
                     ? pagesByTheBook(document, followed<PDFDictionary>(kid, &document), node)
                     : "a page held directly";
    }
    // Each page has a mark of one letter, so the length of the text is the number of pages: "AB"
    // needs /Count 2. A fault text from a kid is longer than that and usually ends here as a wrong
    // count.
    return integerOf(node, "/Count", &document) == std::ssize(marks) ? marks : "a wrong count";
}

// The page brings its own size and resources, so it stays complete wherever the tree puts it. A
// case can pass another type, or none.
std::string page(const std::string& entries, const std::string& type = "/Type/Page") {
    return "<<" + type + "/Parent 2 0 R/MediaBox[0 0 9 9]/Resources<<>>" + entries + ">>";
}

}  // namespace

TEST(OpenedDocument, GetsAPageTreeForAllReaders) {
    const std::string a = page("/Mark/A/Contents 4 0 R"), b = page("/Mark/B/Contents 4 0 R");
    // Each case gives the entries of the root, objects to add or replace, and the marks expected
    // both after opening and after a save. A page that is listed twice counts twice. In the case
    // of a node without type, for example, node 10 gives A and B, and the root then lists A again:
    // ABA.
    const struct {
        const char* what;
        std::string root;
        std::map<int, std::string> objects = {};
        std::string pages = "AB";
    } cases[] = {
        {"nothing odd", "/Kids[3 0 R 5 0 R]/Count 2"},
        {"a page twice", "/Kids[3 0 R 5 0 R 3 0 R]/Count 3", {}, "ABA"},
        {"a node with a wrong /Count",
         "/Kids[10 0 R]/Count 2",
         {{10, "<</Type/Pages/Parent 2 0 R/Kids[3 0 R 5 0 R]/Count 1>>"}}},
        {"a node without type",
         "/Kids[10 0 R 3 0 R]/Count 3",
         {{10, "<</Parent 2 0 R/Kids[3 0 R 5 0 R]/Count 2>>"}},
         "ABA"},
        {"a page in two nodes",
         "/Kids[10 0 R 3 0 R]/Count 3",
         {{10, "<</Type/Pages/Parent 2 0 R/Kids[3 0 R 5 0 R]/Count 2>>"},
          {5, "<</Type/Page/Parent 10 0 R/MediaBox[0 0 9 9]/Resources<<>>/Mark/B/Contents 4 0 R>>"}},
         "ABA"},
        {"a page with a wrong parent",
         "/Kids[10 0 R 5 0 R]/Count 2",
         {{3, "<</Type/Page/Parent 10 0 R/MediaBox[0 0 9 9]/Resources<<>>/Mark/A/Contents 4 0 R>>"},
          {5, "<</Type/Page/Parent 10 0 R/MediaBox[0 0 9 9]/Resources<<>>/Mark/B/Contents 4 0 R>>"},
          {10, "<</Type/Pages/Parent 2 0 R/Kids[3 0 R]/Count 1>>"}}},
        {"no page counted", "/Kids[3 0 R 5 0 R]/Count 0"},
        {"too many pages counted", "/Kids[3 0 R 5 0 R]/Count 9999999999"},
        {"a tree that lists itself as a kid", "/Kids[3 0 R 5 0 R 2 0 R]/Count 2"},
        {"a missing object between the pages", "/Kids[3 0 R 99 0 R 5 0 R]/Count 2"},
        {"pages inside /Kids, without references", "/Kids[" + a + b + "]/Count 2"},
        {"a page with kids", "/Kids[3 0 R 5 0 R]/Count 2", {{5, page("/Mark/B/Kids[3 0 R]")}}},
        {"a page with the type /Pages",
         "/Kids[3 0 R 5 0 R]/Count 2",
         {{5, page("/Mark/B/Contents 4 0 R", "/Type/Pages")}}},
        {"the root of the tree with the type /Page", "/Kids[3 0 R 5 0 R]/Count 2/Type/Page"},
        {"a page without type", "/Kids[3 0 R 5 0 R]/Count 2", {{5, page("/Mark/B", "")}}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        PdfBuilder pdf;
        pdf.objects = {{1, "<</Type/Catalog/Pages 2 0 R>>"},
                       {2, "<</Type/Pages" + c.root + ">>"},
                       {3, a},
                       {4, streamObject("", "0 0 9 9 re f")},
                       {5, b}};
        // An object with a number from the basic file replaces the one there. Number 10 adds a
        // node between the root and the pages.
        for (const auto& [number, object] : c.objects) {
            pdf.objects[number] = object;
        }
        Opened source(pdf.build());
        // The library has to see the right pages as soon as the file is open. The saved file is
        // then read by the stricter rules of pagesByTheBook().
        EXPECT_EQ(pagesOf(source.document.document()), c.pages);
        Opened result(saved(source.document.document(), false), OpenedFor::UPDATING);
        PDFDocument& document = result.document.document();
        EXPECT_EQ(pagesByTheBook(document, entry<PDFDictionary>(document.getCatalog(), "/Pages", &document)),
                  c.pages);
    }
}

// A signed document must go on looking as it did, unless all of it is written anew.
TEST(OpenedDocument, LeavesWhatIsSigned) {
    PdfBuilder pdf = PdfBuilder::withPages(1);
    // The cross references give a wrong place for the page's contents, so some viewers don't find them.
    pdf.wrongOffsets[4] = 3;
    // The order matters: the second round adds a signature to the same builder, and it stays
    // there.
    for (const bool isSigned : {false, true}) {
        if (isSigned) {
            // Position 2 is right behind the opening brackets of the catalog.
            pdf.objects[1].insert(2, "/AcroForm<</Fields[90 0 R]>>");
            pdf.objects[90] = "<</FT/Sig/T(A)/V<</Type/Sig/Contents<00>/ByteRange[0 1 2 3]>>>>";
        }
        for (const OpenedFor use : {OpenedFor::UPDATING, OpenedFor::REWRITING}) {
            Opened source(pdf.build(), use);
            PDFDocument& document = source.document.document();
            // Only a signed document that is to be updated keeps the contents hidden. Finding them
            // would change how the signed pages look.
            EXPECT_EQ(entry<PDFStream>(document.getPage(1)->getPageDic(), "/Contents", &document) != nullptr,
                      !isSigned || use == OpenedFor::REWRITING);
        }
    }
}

// A new page tree doesn't repeat a large inherited value in each page.
TEST(OpenedDocument, KeepsOnceWhatPagesInherit) {
    const std::string large = "/X(" + std::string(100'000, 'x') + ")";
    PdfBuilder pdf = PdfBuilder::withPages(50);
    std::string& root = pdf.objects[2];
    // The 12 characters of "/Resources<<" are skipped, so the large value becomes an entry of the
    // resources that all pages inherit from the root.
    root.insert(root.find("/Resources<<") + 12, large);
    // A count of 51 for 50 pages is wrong, which calls for a new page tree.
    root.replace(root.find("/Count 50"), 9, "/Count 51");
    Opened source(pdf.build());
    // The limit is about 300,000 bytes. A copy of the value in each of the 50 pages would take
    // 5,000,000.
    EXPECT_LT(saved(source.document.document(), false).size(), 3 * large.size());
}

// A page tree may list the same page 20,000 times. Opening the document would take minutes if the page were
// read again each time.
TEST(OpenedDocument, TakesAPageOnceThatComesOften) {
    constexpr int many = 20'000;
    std::string kids, parts;
    for (int i = 0; i < many; ++i) {
        kids += "3 0 R ";
        parts += "4 0 R ";
    }
    PdfBuilder pdf = PdfBuilder::withPages(1);
    // The page is listed 20,000 times, and its contents name the same stream 20,000 times. Reading
    // all of it for each entry would mean 400,000,000 streams.
    pdf.objects[2] =
        "<</Type/Pages/MediaBox[0 0 9 9]/Count " + std::to_string(many) + "/Kids[" + kids + "]>>";
    pdf.objects[3] = "<</Type/Page/Parent 2 0 R/Contents[" + parts + "]>>";
    for (const OpenedFor use : {OpenedFor::UPDATING, OpenedFor::REWRITING}) {
        EXPECT_EQ(Opened(pdf.build(), use).document.pageCount(), many);
    }
}

// Contents that some viewers don't find are kept, even when a save writes everything anew.
TEST(OpenedDocument, KeepsContentsThatAreHardToFind) {
    const PdfBuilder plain = PdfBuilder::withPages(1);
    PdfBuilder blank = plain;
    std::string& contents = blank.objects[4];
    // Blanks go between the word "stream" and its line end, where the standard allows none.
    contents.insert(contents.find("stream") + 6, " \t");
    const std::string file = plain.build();
    // The row of the cross references that says where the contents stand.
    const std::string place = std::to_string(file.find("\n4 0 obj") + 1);
    // A row gives the place with ten digits, so 345 becomes 0000000345. The search further down
    // starts from the end of the file, where the cross references stand.
    const std::string row = std::string(10 - place.size(), '0') + place;
    std::string otherGeneration = file;
    // The 16 characters are the place, a blank and the generation. The new text is just as long,
    // so no other object moves. The row now says generation 1, while the object and the page still
    // say 0.
    otherGeneration.replace(file.rfind(row), 16, row + " 00001");
    std::string named = otherGeneration;  // the page refers to generation 1, too
    named.replace(named.find("4 0 R"), 5, "4 1 R");
    for (const std::string& odd : {file, blank.build(), otherGeneration, named}) {
        for (const OpenedFor use : {OpenedFor::UPDATING, OpenedFor::REWRITING}) {
            Opened source(odd, use);
            // Reopening the saved file shows that the contents were really written, not merely
            // found in memory.
            Opened result(saved(source.document.document(), false), OpenedFor::UPDATING);
            PDFDocument& document = result.document.document();
            EXPECT_TRUE(entry<PDFStream>(document.getPage(1)->getPageDic(), "/Contents", &document));
        }
    }
}

// Many viewers show an object even when the reference to it has a wrong generation.
TEST(OpenedDocument, KeepsOtherGenerationsWhenAPageGoes) {
    PdfBuilder pdf = PdfBuilder::withPages(2);
    pdf.objects[4] = streamObject("", "%contents");
    std::string file = pdf.build();
    const std::size_t object = file.find("\n4 0 obj") + 1;
    // Two characters behind the start of "4 0 obj" is the generation. The object now calls itself
    // 4 1, while page 1 still refers to 4 0.
    file[object + 2] = '1';
    const std::size_t row = file.rfind(std::to_string(object) + " 00000 n");
    // Behind the place come a blank and five digits, so this is the last digit of the generation.
    // The row now agrees with the object, and only the reference is wrong.
    file[row + std::to_string(object).size() + 5] = '1';
    const Opened source(file, OpenedFor::REWRITING);
    // The contents belong to page 1, which stays. They must not be dropped along with page 2
    // because the reference to them doesn't match exactly.
    ASSERT_TRUE(source.document.document().deletePage(2));
    EXPECT_NE(saved(source.document.document(), false).find("%contents"), std::string::npos);
}

// OpenedDocument warns when the end of the file is missing, and when objects are missing that the pages need.
// It doesn't warn of odd files that have lost nothing.
TEST(OpenedDocument, WarnsOfLosses) {
    PdfBuilder pdf = PdfBuilder::withPages(2);
    PdfBuilder wrong = pdf;
    wrong.wrongOffsets[4] = 3;
    PdfBuilder noteless = wrong;
    // Object 99 doesn't exist. An article isn't needed to show the page, so its loss brings no
    // warning, unlike that of the picture in the next file.
    noteless.objects[3].insert(2, "/B[99 0 R]");
    PdfBuilder bare = wrong;
    bare.objects[3].insert(2, "/Resources<</XObject<</A 99 0 R>>>>");
    const std::string file = pdf.build(), packed = pdf.build(PdfBuilder::OBJECT_STREAMS);
    PdfBuilder later = pdf;
    // The update writes page 1 again and adds one object. Everything else stays in the first part
    // of the file.
    later.objects = {{3, pdf.objects[3]}, {50, "(later)"}};
    const std::string updated = later.update(file);
    std::string holed = file;
    const std::size_t contents = holed.find("\n6 0 obj");
    // The zeros replace the contents of page 2 without changing the length, so the offsets of the
    // other objects remain right.
    std::fill_n(holed.begin() + static_cast<std::ptrdiff_t>(contents),
                holed.find("endobj", contents) - contents, '\0');
    // The squares make 500 different lines. As plain contents they survive a changed line end,
    // which only adds white space. Once packed, an extra byte in the data breaks them.
    std::string drawing;
    for (int number = 0; number < 500; ++number) {
        drawing += std::to_string(number * number) + " w\n";
    }
    // A transfer as text has changed the ends of all lines.
    const auto transferred = [&pdf](const std::string& stream) {
        PdfBuilder sent = pdf;
        sent.objects[4] = stream;
        std::string bytes = sent.build();
        // Each step goes two characters on, past the new "\r" and the "\n" behind it. With a
        // smaller step the search would find the same line end again and never finish.
        for (std::size_t at = 0; (at = bytes.find('\n', at)) != std::string::npos; at += 2) {
            bytes.insert(at, "\r");
        }
        return bytes;
    };
    const auto flate =
        packWithFlate({reinterpret_cast<const std::uint8_t*>(drawing.data()), drawing.size()}).value();
    const std::string packedContents = streamObject("/Filter/FlateDecode", {flate.begin(), flate.end()});
    const std::string end = "The end of the file is missing", damaged = "The file is damaged";
    // A lost end and lost parts give different warnings. A missing %%EOF alone is no loss, since
    // the cross references are still there. In the last case page 2 becomes object 7, a number
    // that nothing refers to, so the reference to object 5 leads nowhere.
    const struct {
        const char* what;
        std::string file, warning;
    } cases[] = {
        {"sound", file, ""},
        {"an update", updated, ""},
        {"object streams", packed, ""},
        {"a wrong offset", wrong.build(), ""},
        {"a wrong offset, and an article that isn't there", noteless.build(), ""},
        {"many bytes behind the end", file + std::string(5000, '\0') + "<html>", ""},
        {"without %%EOF", file.substr(0, file.rfind("%%EOF")), ""},
        {"without cross references", file.substr(0, file.rfind("\nxref")), end},
        {"an update without its own cross references", updated.substr(0, updated.rfind("\nxref")), end},
        {"contents full of zeros", holed, damaged},
        {"other line ends", transferred(streamObject("", drawing)), ""},
        {"other line ends in packed contents", transferred(packedContents), damaged},
        {"a picture called /A that isn't there", bare.build(), damaged},
        {"a page that isn't there", std::string(file).replace(file.find("\n5 0 obj"), 2, "\n7"), damaged},
    };
    for (const auto& c : cases) {
        for (const OpenedFor use : {OpenedFor::UPDATING, OpenedFor::REWRITING}) {
            const Opened opened(c.file, use);
            // Even a damaged file has to open. The warning comes in addition and doesn't replace
            // the document.
            EXPECT_TRUE(opened.document.isOpen()) << c.what;
            const std::string& warning = opened.document.warning();
            // Only the text before the first colon is compared, so details behind it may change.
            // Without a colon, the whole warning counts.
            EXPECT_EQ(warning.substr(0, warning.find(':')), c.warning) << c.what;
        }
    }
}
