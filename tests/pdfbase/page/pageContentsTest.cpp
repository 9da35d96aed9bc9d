#include <gmock/gmock.h>

#include "pdfbase/codecs/filterChain.h"
#include "pdfbase/document/document.h"
#include "pdfbase/document/savedDocument.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/failure.h"
#include "pdfbase/object/stream.h"
#include "pdfbase/page/page.h"
#include "pdfbase/page/pageResources.h"
#include "support/pdfBuilder.h"
#include "support/texts.h"

using namespace PDF_Base;

namespace {

// A document with two pages, which are the objects 3 and 5. `entries` is added to both pages, for example
// "/Contents 4 0 R". The objects 4 and 6 are streams with contents. Object 10 is an array of both streams,
// and object 11 is a reference to the first one. The objects 12 and 13 refer only to each other.
PdfBuilder twoPages(const std::string& entries) {
    PdfBuilder pdf = PdfBuilder::withPages(2);
    for (const int number : {3, 5}) {
        pdf.objects[number] = "<</Type/Page/Parent 2 0 R" + entries + ">>";
    }
    pdf.objects[10] = "[4 0 R 6 0 R]";
    pdf.objects[11] = "4 0 R";
    pdf.objects[12] = "13 0 R";
    pdf.objects[13] = "12 0 R";
    return pdf;
}

std::vector<unsigned> contentsOf(PDFPage& page) {
    std::vector<unsigned> numbers;
    PDFObject* const entry = page.getObject("/Contents", true);
    if (const auto* const array = objectAs<PDFObjectArray>(entry)) {
        for (const auto& element : array->elements) {
            numbers.push_back(objectAs<PDFIndirect>(element.get())->getNumber());
        }
    } else if (entry) {
        numbers.push_back(objectAs<PDFIndirect>(page.getObject("/Contents", false))->getNumber());
    }
    return numbers;
}

std::string textOf(PDFDocument& document, unsigned number) {
    PDFIndirect reference(number, 0, &document);
    const auto* const stream = objectAs<PDFStream>(document.parseIndirectObj(&reference));
    return stream ? std::string(stream->bytes().begin(), stream->bytes().end()) : "no stream";
}

}  // namespace

TEST(PageContents, AddAndBracket) {
    constexpr unsigned next = 14;  // the first new object
    const struct {
        const char* contents;
        std::vector<unsigned> added;
        std::vector<unsigned> bracketed;
    } cases[] = {
        {"", {next}, {}},
        {"/Contents 4 0 R", {4, next}, {next, 4, next + 1}},
        {"/Contents 11 0 R", {11, next}, {next, 11, next + 1}},
        {"/Contents[4 0 R]", {4, next}, {next, 4, next + 1}},
        {"/Contents 10 0 R", {4, 6, next}, {next, 4, 6, next + 1}},
        {"/Contents 12 0 R", {next}, {}},
        {"/Contents 99 0 R", {next}, {}},
    };
    for (const auto& c : cases) {
        const std::string file = twoPages(c.contents).build();
        OpenDocument open(file);
        PDFPage* const page = open.document.getPage(1);
        EXPECT_EQ(page->getContents() != nullptr, !c.bracketed.empty()) << c.contents;
        const std::string text = "0 0 9 9 re f";
        const auto stream =
            makeObject<PDFStream>(new PDFDictionary, text.data(), static_cast<long>(text.size()));
        EXPECT_TRUE(page->addPDFContent(open.document.addObject(stream.get()).get()));
        EXPECT_EQ(contentsOf(*page), c.added) << c.contents;
        OpenDocument again(saved(open.document, true));
        EXPECT_EQ(contentsOf(*again.document.getPage(1)), c.added) << c.contents;

        OpenDocument other(file);
        EXPECT_EQ(other.document.getPage(1)->savePageContentState(), !c.bracketed.empty()) << c.contents;
        if (!c.bracketed.empty()) {
            EXPECT_EQ(contentsOf(*other.document.getPage(1)), c.bracketed) << c.contents;
            EXPECT_EQ(textOf(other.document, next), "q");
            EXPECT_EQ(textOf(other.document, next + 1), "Q");
        }
        // The other page may share the array of contents, but doesn't change.
        OpenDocument untouched(file);
        EXPECT_EQ(contentsOf(*open.document.getPage(2)), contentsOf(*untouched.document.getPage(2)));
        EXPECT_EQ(contentsOf(*other.document.getPage(2)), contentsOf(*untouched.document.getPage(2)));
    }
}

TEST(PageResources, OneNameForEachReference) {
    PDFDocument document;
    PageResources resources(&document);
    const auto seven = makeObject<PDFIndirect>(7U, 0U, &document);
    const auto eight = makeObject<PDFIndirect>(8U, 0U, &document);
    const auto nine = makeObject<PDFIndirect>(9U, 0U, &document);
    EXPECT_FALSE(resources.hasResources());
    EXPECT_EQ(resources.addXObject("/Im", nine.get()), "/Im0");
    EXPECT_FALSE(resources.hasResources());
    EXPECT_EQ(resources.addFont("/F", seven.get()), "/F0");
    EXPECT_EQ(resources.addFont("/F", seven.get()), "/F0");
    EXPECT_EQ(resources.addFont("/F", eight.get()), "/F1");
    EXPECT_EQ(resources.addXObject("/Im", seven.get()), "/F0");
    EXPECT_TRUE(resources.hasResources());
    PDFDictionary* const dictionary = resources.getResources();
    EXPECT_EQ(objectAs<PDFDictionary>(dictionary->getValueOf("/XObject"))->size(), 1);

    // These resources already have two fonts, in a dictionary that is an object of its own. The fonts keep
    // their names, and nothing else gets these names.
    const auto fonts = makeObject<PDFDictionary>();
    fonts->put("/F0", seven.get());
    fonts->put("/Im0", eight.get());
    const auto existing = makeObject<PDFDictionary>();
    existing->put("/Font", document.addObject(fonts.get()));
    existing->setValue("/XObject", 5);
    PageResources more(&document, existing.get());
    EXPECT_EQ(more.addFont("/X", seven.get()), "/F0");
    EXPECT_EQ(more.addXObject("/Im", nine.get()), "/Im1");
    EXPECT_EQ(more.translateName("/F"), "/F1");
    EXPECT_EQ(more.translateName("/F"), "/F2");
    EXPECT_EQ(fonts->size(), 2);

    // Two PageResources work on one dictionary at the same time.
    PageResources first(&document, existing.get());
    PageResources second(&document, existing.get());
    EXPECT_EQ(first.addFont("/F", makeObject<PDFIndirect>(10U, 0U, &document).get()), "/F1");
    EXPECT_EQ(second.addFont("/F", makeObject<PDFIndirect>(11U, 0U, &document).get()), "/F2");
    EXPECT_EQ(fonts->size(), 4);
}

// Contents may restore states ("Q") that nobody has saved, or save states ("q") that nobody restores. Viewers
// accept both. So the operators in front of the contents and behind them have to add what is missing.
TEST(PageContents, AreFencedInWhateverTheyLeaveBehind) {
    const struct {
        std::string contents, before, after;
    } cases[] = {
        {"q 1 w Q", "q", "Q"},
        {"q q Q q", "q", "Q Q Q"},
        {"Q q Q Q", "q q q", "Q"},
        {"(q\\)(q) q) Tj <</A/q/B(q)>> % q q\n<71> /q gs", "q", "Q"},
        {"BI /W 1 ID q xEI EIq q EI q", "q", "Q Q"},
        {"BI ID q", "q", "Q"},
        {"BI /W 9 ID a EI \x01 q\nEI Q", "q q", "Q"},
        {"BI /W 9 ID \x80 q \xFF"
         "EI\nQ",
         "q q", "Q"},
        {"ID Q EI", "q q", "Q"},
        {std::string("q BI /W 9 ID \xAA\r\nEI \0Q \0\n", 24), "q", "Q"},
        {"(q", "q", "Q"},
    };
    for (const auto& c : cases) {
        PdfBuilder pdf = PdfBuilder::withPages(1);
        pdf.objects[4] = streamObject("", c.contents);
        OpenDocument open(pdf.build());
        PDFPage& page = *open.document.getPage(1);
        ASSERT_TRUE(page.savePageContentState());
        const auto& streams = objectAs<PDFObjectArray>(page.getContents())->elements;
        const auto textOf = [](const PDFSmartPtr<PDFObject>& reference) {
            const auto bytes = followed<PDFStream>(reference.get())->bytes();
            return std::string(bytes.begin(), bytes.end());
        };
        EXPECT_EQ(textOf(streams.front()), c.before) << c.contents;
        EXPECT_EQ(textOf(streams.back()), c.after) << c.contents;
    }

    PdfBuilder hostile = PdfBuilder::withPages(1);
    std::string many;
    for (int count = 0; count < 20000; ++count) {
        many += "Q ";
    }
    hostile.objects[4] = streamObject("", many);
    OpenDocument open(hostile.build());
    EXPECT_THROW(open.document.getPage(1)->savePageContentState(), Failure);

    // A few kilobytes that unpack to 150 MB of blanks.
    std::string packed(150'000'000, ' ');
    for (int i = 0; i < 2; ++i) {
        const auto bytes =
            packWithFlate({reinterpret_cast<const std::uint8_t*>(packed.data()), packed.size()}, 1);
        packed.assign(bytes->begin(), bytes->end());
    }
    hostile.objects[4] = streamObject("/Filter[/FlateDecode/FlateDecode]", packed);
    OpenDocument blanks(hostile.build());
    EXPECT_THROW(blanks.document.getPage(1)->savePageContentState(), Failure);

    // /Contents names the same stream 300 times. Each time, a megabyte of blanks is unpacked, and the last
    // filter drops them.
    const auto fewer = packWithFlate(std::vector<std::uint8_t>(1'000'000, ' '));
    const auto twice = packWithFlate(*fewer);
    hostile.objects[3] = "<</Type/Page/Parent 2 0 R/Contents[" + repeated("4 0 R ", 300) + "]>>";
    hostile.objects[4] =
        streamObject("/Filter[/FlateDecode/FlateDecode/ASCIIHexDecode]", {twice->begin(), twice->end()});
    OpenDocument dropped(hostile.build());
    EXPECT_THROW(dropped.document.getPage(1)->savePageContentState(), Failure);
}
