// Most of these tests read what the catalog of a document refers to: the pages, the open action, the names
// and the article threads.

#include <gmock/gmock.h>

#include <sstream>

#include "pdfbase/document/articleThreads.h"
#include "pdfbase/document/documentState.h"
#include "pdfbase/io/structureReader.h"
#include "pdfbase/object/failure.h"
#include "support/pdfBuilder.h"
#include "support/runTool.h"
#include "support/temporaryFolder.h"

using namespace PDF_Base;
using testing::ElementsAre;
using testing::Pair;

namespace {

// Holds a document together with the stream it is loaded from. Objects are still read after
// load(), so the stream has to live as long as the document: it is declared first and therefore
// destroyed last. The option has to be set before load().
struct LoadedDocument {
    explicit LoadedDocument(const std::string& file, int option = 7) : source(file) {
        document.setLoadOption(option);
        EXPECT_EQ(document.load(source), LOAD_DONE);
    }
    // Leads to the internal state, so `document->view` is short for the state, while
    // `document.document` is the public interface.
    PDFDocImpl* operator->() { return document.getDocImpl(); }

    std::istringstream source;
    PDFDocument document;
};

// Returns the object number of each page, or 0 for a page that is no object of its own.
std::vector<unsigned> pageObjects(PDFDocument& document) {
    std::vector<unsigned> numbers;
    // Asking for a page first makes sure that the pages are read before their number limits the
    // loop.
    document.getPage(1);
    for (int i = 1; i <= document.getPageNum(); ++i) {
        const auto* const reference = objectAs<PDFIndirect>(document.getPage(i)->getPageIndObj());
        numbers.push_back(reference ? reference->getNumber() : 0);
    }
    return numbers;
}

// `entries` is put directly behind `2 0 R`, so it has to be empty or begin with a delimiter such
// as the slash of a key.
PdfBuilder withCatalog(const std::string& entries, int pages = 3) {
    PdfBuilder builder = PdfBuilder::withPages(pages);
    builder.objects[1] = "<</Type/Catalog/Pages 2 0 R" + entries + ">>";
    return builder;
}

// Returns the value of each named destination. These tests use plain numbers as values.
std::map<std::string, int> destinations(const PdfBuilder& builder) {
    LoadedDocument document(builder.build());
    // The map is filled on demand, so this call has to come before the loop.
    needNamedDestinations(*document.document.getDocImpl());
    std::map<std::string, int> found;
    for (const auto& [name, value] : document->outline.namedDests) {
        found[name] = static_cast<int>(numberIn(value.get())->getInt());
    }
    return found;
}

}  // namespace

TEST(PageTree, ListsPagesInTheirOrder) {
    // A page counts as often as it is listed, but a node is entered only once: `[22 0 R 22 0 R]`
    // gives two pages, whereas the second `10 0 R` and the root in its own kids add nothing.
    // Without /Type, the entries decide: object 11 has /Kids and is a node, object 23 has none and
    // is a page.
    const struct {
        const char* fault;
        const char* kids;
        std::vector<unsigned> pages;
    } cases[] = {
        {"none", "[10 0 R 22 0 R]", {20, 21, 22}},
        {"a page listed twice", "[22 0 R 22 0 R]", {22, 22}},
        {"a node listed twice, and the root itself", "[10 0 R 2 0 R 10 0 R 22 0 R]", {20, 21, 22}},
        {"no /Type", "[11 0 R 23 0 R]", {20, 23}},
        {"no references to the kids", "[<</Type/Page>> <</Type/Pages/Kids[20 0 R]>>]", {0, 20}},
        {"kids that are no pages", "[1 0 R 99 0 R 30 0 R null 7 22 0 R]", {22}},
    };
    for (const auto& c : cases) {
        PdfBuilder builder;
        // /Count is 9 in each case and never right, so a reader that relied on it would fail all
        // of them.
        builder.objects = {{1, "<</Type/Catalog/Pages 2 0 R>>"},
                           {2, std::string("<</Type/Pages/Count 9/Kids") + c.kids + ">>"},
                           {10, "<</Type/Pages/Kids[20 0 R 21 0 R]>>"},
                           {11, "<</Kids[20 0 R]>>"},
                           {20, "<</Type/Page>>"},
                           {21, "<</Type/Page>>"},
                           {22, "<</Type/Page>>"},
                           {23, "<</MediaBox[0 0 9 9]>>"},
                           {30, "(text)"}};
        for (const int option : {0, 7}) {
            LoadedDocument document(builder.build(), option);
            EXPECT_EQ(document.document.getPageNum(), static_cast<int>(c.pages.size())) << c.fault;
            EXPECT_EQ(pageObjects(document.document), c.pages) << c.fault;
            // Reading the tree must not look like an edit, even where faulty kids are skipped.
            EXPECT_FALSE(
                document.document.getCatalog()->getParsedValueOf(&document.document, "/Pages")->isModified());
        }
    }
}

TEST(PageTree, CountsThePagesWhateverTheFileSays) {
    // The counts include a missing one, the largest 32-bit integer, a negative one, a name and a
    // number beyond 32 bits. The only page is listed twice, so the answer is 2 each time.
    for (const char* count :
         {"", "/Count 1", "/Count 2147483647", "/Count -1", "/Count/A", "/Count 9999999999"}) {
        PdfBuilder builder = PdfBuilder::withPages(1);
        builder.objects[2] = std::string("<</Type/Pages/Kids[3 0 R 3 0 R]") + count + ">>";
        LoadedDocument document(builder.build(), 0);
        EXPECT_EQ(document.document.getPageNum(), 2) << count;
    }
}

TEST(PageTree, KnowsItsPages) {
    LoadedDocument document(withCatalog("").build());
    // Both documents have the same bytes and thus the same object numbers. isThisPageInDoc() can
    // tell them apart only by looking at the document, not just at the number.
    LoadedDocument other(withCatalog("").build());
    document.document.getPage(1);
    PDFPage* const page = document.document.getPage(2);
    auto* const reference = objectAs<PDFIndirect>(page->getPageIndObj());
    EXPECT_EQ(page->getSourceFilePageNo(), 2);
    EXPECT_EQ(page->getPagesIndex(), 2);
    EXPECT_TRUE(document.document.isThisPageInDoc(&document.document, *reference));
    EXPECT_FALSE(document.document.isThisPageInDoc(&other.document, *reference));
    // Object 2 exists in this document, but it is the page tree and no page.
    EXPECT_FALSE(document.document.isThisPageInDoc(&document.document, PDFIndirect(2, 0, nullptr)));

    document.document.setPageNum(7);
    EXPECT_EQ(document.document.getPageNum(), 3);  // setPageNum() has no effect once the pages are read
    // No page of this document has been read yet, so here the number is taken over.
    other.document.setPageNum(7);
    EXPECT_EQ(other.document.getPageNum(), 7);
}

TEST(OpenAction, TellsPageAndFit) {
    // A destination that cannot be resolved, such as the name "chapter", still counts as an open
    // action, but leaves the document on page 1. The key /Dest is understood as well as /D, and
    // `/FitH null` as well as a position.
    const struct {
        const char* entry;
        int number;
        bool isPresent, fit, fitH, fitV;
    } cases[] = {
        {"", 1, false, false, false, false},
        {"/OpenAction[PAGE/FitH null]", 3, true, false, true, false},
        {"/OpenAction<</S/GoTo/D[PAGE/Fit]>>", 3, true, true, false, false},
        {"/OpenAction<</Dest[PAGE/FitV 7]>>", 3, true, false, false, true},
        {"/OpenAction(chapter)", 1, true, false, false, false},
    };
    for (const auto& c : cases) {
        // This first document only serves to find the object number of the last page. The second
        // is built in the same way, so the number is valid there too and can replace PAGE.
        LoadedDocument pages(withCatalog("").build());
        const unsigned last = pageObjects(pages.document)[2];
        std::string entry = c.entry;
        if (const auto at = entry.find("PAGE"); at != std::string::npos) {
            entry.replace(at, 4, std::to_string(last) + " 0 R");
        }
        LoadedDocument document(withCatalog(entry).build());
        const B_DisplayPos& position = document->view.displayPos;
        EXPECT_EQ(document->view.openActionPresent, c.isPresent) << c.entry;
        EXPECT_EQ(document->view.openPageNo, c.number) << c.entry;
        EXPECT_EQ(document->view.openPageRef.number, pageObjects(document.document)[c.number - 1]) << c.entry;
        EXPECT_EQ(position.fit, c.fit) << c.entry;
        EXPECT_EQ(position.fitH, c.fitH) << c.entry;
        EXPECT_EQ(position.fitV, c.fitV) << c.entry;
    }
}

TEST(NameTrees, FillOneMap) {
    // Several trees have the same names. "direct" is 4 from /Dests, not 8 from /AP, and "a" is 1
    // from /AP, not 9 from /Z. "odd" has no value and is dropped. /Other is no tree and is passed
    // over.
    PdfBuilder builder = withCatalog(
        "/Names<</AP<</Names[(a) 1(b\\000c) 2(direct) 8(odd)]>>/Dests 50 0 R/Other(bad)/Z 52 0 R>>");
    // The node lists itself, and object 51 twice, which must neither loop nor add anything. Both
    // the array of names and a key in it may be references, as objects 53 and 54 show.
    builder.objects[50] = "<</Kids[51 0 R 50 0 R<</Names[(direct) 4]>> 51 0 R null]>>";
    builder.objects[51] = "<</Names 53 0 R>>";
    builder.objects[52] = "<</Names[(a) 9(z) 5/bad 6(behind) 7]>>";
    // The key /bad is no string. Reading this array ends there, so "behind" is not found, but "z"
    // before it is kept.
    builder.objects[53] = "[54 0 R 3]";
    builder.objects[54] = "(indirect)";
    // ElementsAre can expect a fixed order because the map is sorted by name. The length 3 is
    // needed because a zero byte would end the literal early.
    EXPECT_THAT(destinations(builder), ElementsAre(Pair("a", 1), Pair(std::string("b\0c", 3), 2),
                                                   Pair("direct", 4), Pair("indirect", 3), Pair("z", 5)));
}

TEST(ArticleThreads, FollowTheBeadsOnce) {
    // The beads run from 60 over 61 to 62. A link back to a bead already seen ends the thread,
    // wherever it leads, so all 3 count. A last bead without /N is left out, which makes 2, and
    // without a page for the first bead there are none.
    const struct {
        const char* fault;
        const char* firstPage;
        const char* lastLink;
        int beads;
    } cases[] = {{"none", "/P 3 0 R", "/N 60 0 R", 3},
                 {"the last bead leads back to the second", "/P 3 0 R", "/N 61 0 R", 3},
                 {"the last bead names no next bead", "/P 3 0 R", "", 2},
                 {"the first bead has no page", "", "/N 60 0 R", 0}};
    for (const auto& c : cases) {
        PdfBuilder builder = withCatalog("/Threads[50 0 R 50 0 R 7]");
        builder.objects[50] = "<</F 60 0 R>>";
        builder.objects[60] = std::string("<</T 50 0 R/N 61 0 R/V 62 0 R/R[0 0 9 9]") + c.firstPage + ">>";
        builder.objects[61] = "<</N 62 0 R/V 60 0 R/P 3 0 R/R[0 0 9 9]>>";
        builder.objects[62] = std::string("<</V 61 0 R/P 3 0 R/R[0 0 9 9]") + c.lastLink + ">>";
        LoadedDocument document(builder.build());
        // The thread is listed twice and kept twice; the number 7 is no thread and is skipped.
        ASSERT_EQ(document->pages.threads->threads().size(), 2U);
        EXPECT_EQ(document->pages.threads->threads()[0]->beadCount(), c.beads) << c.fault;
    }
}

TEST(Linearization, CountsAsLongAsTheFileHasNotGrown) {
    const TemporaryFolder folder;
    writeFile(folder.file("plain.pdf"), PdfBuilder::withPages(3).build());
    ASSERT_EQ(runTool({"qpdf", "--linearize", folder.file("plain.pdf"), folder.file("linear.pdf")}).exitCode,
              0);
    const std::string linear = readFile(folder.file("linear.pdf"));
    // A linearized file states its own length. The 9 bytes in front of it do no harm, but 100 more
    // at the end mean that something has been appended. Each temporary document lives until the
    // end of its statement, long enough for the question.
    EXPECT_TRUE(LoadedDocument(linear).document.isLinearized());
    EXPECT_TRUE(LoadedDocument("preamble\n" + linear).document.isLinearized());
    EXPECT_FALSE(LoadedDocument(linear + std::string(100, '\n')).document.isLinearized());
    EXPECT_FALSE(LoadedDocument(readFile(folder.file("plain.pdf"))).document.isLinearized());
}

// These trees have nearly 100,000 levels, and each node also refers back to the root. Reading them still
// ends, and finds all entries.
TEST(Structure, EndsOnLargeAndCircularTrees) {
    constexpr int depth = 100000;
    PdfBuilder builder = withCatalog("/Names<</Dests 10 0 R>>");
    builder.objects[2] = "<</Type/Pages/Count 1/Kids[10 0 R]>>";
    // The same nodes serve as page tree and as name tree: the page tree ignores /Names, and the
    // name tree ignores /Type. Objects 10 to 99,999 carry one name each, which makes the 99,990
    // destinations expected below, while object 100,000 is the only page.
    for (int i = 10; i < depth; ++i) {
        const std::string next = std::to_string(i + 1) + " 0 R";
        builder.objects[i] = "<</Type/Pages/Names[(" + std::to_string(i) + ") 1]/Kids[" + next + " 2 0 R]>>";
    }
    builder.objects[depth] = "<</Type/Page/Parent 2 0 R>>";
    LoadedDocument document(builder.build());
    EXPECT_THAT(pageObjects(document.document), ElementsAre(depth));
    needNamedDestinations(*document.document.getDocImpl());
    EXPECT_EQ(document->outline.namedDests.size(), depth - 10U);
}

// Thousands of nodes refer to the same branches. Reading a branch again for each of these nodes would take
// gigabytes or minutes.
TEST(Structure, EndsOnBranchesThatAreShared) {
    constexpr int many = 20'000;
    PdfBuilder builder = withCatalog("/Names<</Dests<</Kids 5 0 R>>>>");
    std::string nodes, pages, names;
    for (int i = 10; i < 10 + many; ++i) {
        builder.objects[i] = "<</Type/Pages/Kids 6 0 R>>";
        nodes += std::to_string(i) + " 0 R ";
        pages += "7 0 R ";
        names += "8 0 R 1 ";
    }
    // All 20,000 nodes share the kids in object 6, which lists page 7 as often. That makes 400
    // million pages in a small file.
    builder.objects[2] = "<</Type/Pages/Kids[" + nodes + "]>>";
    // The key has 20 million bytes and is used 20,000 times in object 7, which the name tree in
    // turn reaches 20,000 times. Since it is the same key each time, one destination remains.
    builder.objects[8] = '(' + std::string(20'000'000, 'a') + ')';
    builder.objects[5] = builder.objects[6] = "[" + pages + "]";
    builder.objects[7] = "<</Type/Page/Names[" + names + "]>>";
    LoadedDocument document(builder.build());
    needNamedDestinations(*document.document.getDocImpl());
    EXPECT_EQ(document->outline.namedDests.size(), 1U);
    // Loading succeeds, but so many pages cannot be listed. The count is refused with a Failure
    // instead of filling the memory.
    EXPECT_THROW(document.document.getPageNum(), Failure);
}

TEST(Structure, EndsOnLengthsThatHaveLengths) {
    PdfBuilder builder = PdfBuilder::withPages(1);
    // The length of each stream is the next stream, so reading the first would nest almost 30,000
    // levels deep. The last one refers to object 30,000, which does not exist.
    for (int i = 10; i < 30'000; ++i) {
        builder.objects[i] = "<</Length " + std::to_string(i + 1) + " 0 R>>stream\n\nendstream";
    }
    LoadedDocument document(builder.build());
    PDFIndirect first(IndirectObj(10, 0)), contents(IndirectObj(4, 0));
    EXPECT_THROW(document.document.parseIndirectObj(&first), Failure);
    // After the Failure the document is still usable: an object outside the chain can be read.
    EXPECT_NE(document.document.parseIndirectObj(&contents), nullptr);
}
