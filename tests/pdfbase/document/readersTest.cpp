// Whether all readers show the same of a document, and what they show once it was opened to be changed.

#include <gtest/gtest.h>

#include <sstream>
#include <string_view>

#include "pdfbase/document/openedDocument.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/stream.h"
#include "pdfbase/page/page.h"
#include "savedDocument.h"
#include "support/pdfBuilder.h"
#include "support/texts.h"

using namespace PDF_Base;

namespace {

// Keeps a file's bytes and the document read from them together. An input string stream cannot be
// copied, so the document works on the member here, and whatever is taken from the document should
// not outlive this object.
struct Opened {
    Opened(const std::string& file, OpenedFor use) : source(file), document(source, DocumentKey(), use) {}

    // Must stay declared before the document: members are built in this order and destroyed in
    // reverse, so the stream is there for the document's whole life.
    std::istringstream source;
    OpenedDocument document;
};

// The pages by their marks.
std::string pagesOf(PDFDocument& document) {
    // Gives one letter for each page in page order, so "ABA" means three pages, the third showing
    // the same mark as the first.
    std::string marks;
    for (int number = 1; number <= document.getPageNum(); ++number) {
        // Cuts off the slash of the name. A page without a mark adds "?", so it still counts in
        // the comparison instead of vanishing from it.
        marks += nameOf(document.getPage(number)->getPageDic(), "/Mark", &document).value_or("/?").substr(1);
    }
    return marks;
}

// The parent is fixed, so object 2 has to be the page tree in each file that uses this. An empty
// type leaves the entry out altogether.
std::string page(const std::string& entries, const std::string& type = "/Type/Page") {
    return "<<" + type + "/Parent 2 0 R/MediaBox[0 0 9 9]/Resources<<>>" + entries + ">>";
}

// How the cross references say where an object stands.
std::string rowOf(const std::string& file, int number) {
    // The line break in front keeps object 4 from being found in "14 0 obj". Adding 1 steps over
    // it, to the first digit of the number. Of several objects with that number, the first in the
    // file counts.
    const std::string place = std::to_string(file.find("\n" + std::to_string(number) + " 0 obj") + 1);
    // Pads to the ten digits of a table row: an object at byte 317 gives "0000000317".
    return std::string(10 - place.size(), '0') + place;
}

}  // namespace

// Opens each file twice, to be updated and to be rewritten. Both must show the same pages, but
// only the first reports how far readers may disagree. What is saved is then opened again, to see
// whether the oddity is gone.
TEST(Readers, SeeTheSamePages) {
    constexpr auto plain = ReferenceReading::PLAIN, odd = ReferenceReading::ODD,
                   different = ReferenceReading::DIFFERENT;
    // The node holds pages 3 and 5 and is left unclosed, so that each case can add its own type
    // and count. "A node" lists it before page 3, which gives A, B, A and a count of 2 + 1 = 3.
    const std::string a = page("/Mark/A/Contents 4 0 R"), b = page("/Mark/B/Contents 4 0 R"),
                      node = "<</Parent 2 0 R/Kids[3 0 R 5 0 R]";
    const struct {
        const char* what;
        std::string root;
        std::map<int, std::string> objects;
        // What is expected when the file is opened for updating. For rewriting, the answer is
        // plain in each case.
        ReferenceReading reading;
        // What both ways of opening must show, even where the tree's count or kids say something
        // else: "no page counted" still shows A and B.
        std::string pages = "AB";
    } cases[] = {
        {"nothing odd", "/Kids[3 0 R 5 0 R]/Count 2", {}, plain},
        {"a page twice", "/Kids[3 0 R 5 0 R 3 0 R]/Count 3", {}, plain, "ABA"},
        {"a node", "/Kids[10 0 R 3 0 R]/Count 3", {{10, node + "/Type/Pages/Count 2>>"}}, plain, "ABA"},
        {"a node twice", "/Kids[10 0 R 10 0 R]/Count 4", {{10, node + "/Type/Pages/Count 2>>"}}, different},
        {"a node that miscounts", "/Kids[10 0 R]/Count 2", {{10, node + "/Type/Pages/Count 1>>"}}, different},
        {"a node without type", "/Kids[10 0 R 3 0 R]/Count 3", {{10, node + "/Count 2>>"}}, different, "ABA"},
        {"no page counted", "/Kids[3 0 R 5 0 R]/Count 0", {}, odd},
        {"one page counted", "/Kids[3 0 R 5 0 R]/Count 1", {}, different},
        {"too many pages counted", "/Kids[3 0 R 5 0 R]/Count 9999999999", {}, odd},
        {"the tree in itself", "/Kids[3 0 R 5 0 R 2 0 R]/Count 2", {}, odd},
        {"nothing at the end", "/Kids[3 0 R 5 0 R null]/Count 2", {}, odd},
        {"nothing between", "/Kids[3 0 R 99 0 R 5 0 R]/Count 2", {}, different},
        {"a page held directly", "/Kids[3 0 R" + b + "]/Count 2", {}, different},
        {"pages held directly", "/Kids[" + a + b + "]/Count 2", {}, odd},
        {"a page with kids", "/Kids[3 0 R 5 0 R]/Count 2", {{5, page("/Mark/B/Kids[3 0 R]")}}, different},
        {"a page called a node",
         "/Kids[3 0 R 5 0 R]/Count 2",
         {{5, page("/Mark/B/Contents 4 0 R", "/Type/Pages")}},
         different},
        {"the tree called a page", "/Kids[3 0 R 5 0 R]/Count 2/Type/Page", {}, different},
        {"a page called a template",
         "/Kids[3 0 R 5 0 R]/Count 2",
         {{5, page("/Mark/B/Contents 4 0 R", "/Type/Template")}},
         different},
        {"a page without type", "/Kids[3 0 R 5 0 R]/Count 2", {{5, page("/Mark/B", "")}}, different},
        {"the only page without type", "/Kids[5 0 R]/Count 1", {{5, page("/Mark/B", "")}}, odd, "B"},
        {"contents in an array of their own",
         "/Kids[3 0 R 5 0 R]/Count 2",
         {{5, page("/Mark/B/Contents[4 0 R[4 0 R]]")}},
         different},
        {"contents that lack a part",
         "/Kids[5 0 R]/Count 1",
         {{5, page("/Mark/B/Contents[4 0 R 2 0 R]")}},
         odd,
         "B"},
        {"contents elsewhere that lack a part",
         "/Kids[5 0 R]/Count 1",
         {{5, page("/Mark/B/Contents 10 0 R")}, {10, "[4 0 R 2 0 R]"}},
         odd,
         "B"},
        {"a note beside contents that lack a part",
         "/Kids[5 0 R]/Count 1",
         {{5, page("/Mark/B/Contents[4 0 R null]/Annots[4 0 R]")}},
         different,
         "B"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        PdfBuilder pdf;
        pdf.objects = {{1, "<</Type/Catalog/Pages 2 0 R>>"},
                       {2, "<</Type/Pages" + c.root + ">>"},
                       {3, a},
                       {4, streamObject("", "0 0 9 9 re f")},
                       {5, b}};
        // Replaces one of the five standard objects or adds a new one, such as the node with
        // number 10.
        for (const auto& [number, object] : c.objects) {
            pdf.objects[number] = object;
        }
        for (const OpenedFor use : {OpenedFor::UPDATING, OpenedFor::REWRITING}) {
            Opened source(pdf.build(), use);
            PDFDocument& document = source.document.document();
            EXPECT_EQ(pagesOf(document), c.pages);
            const bool isUpdate = use == OpenedFor::UPDATING;
            EXPECT_EQ(source.document.references(), isUpdate ? c.reading : plain);
            // Updating goes no further with a file that readers take differently. The same file
            // still goes through a save in the pass for rewriting.
            if (isUpdate && c.reading == different) {
                continue;
            }
            // The result is opened for updating, whichever way it was saved, because only that way
            // of opening tells whether anything odd is left.
            Opened result(saved(document, isUpdate), OpenedFor::UPDATING);
            EXPECT_EQ(pagesOf(result.document.document()), c.pages);
            // An update mends whatever gets this far. A rewrite keeps the oddity in the cases
            // whose description starts with "contents", so rewording a description can change what
            // is expected here.
            const bool isMended = isUpdate || !std::string_view(c.what).starts_with("contents");
            EXPECT_EQ(result.document.references() == plain, isMended);
        }
    }
}

// Not in each page of a new tree.
TEST(Readers, FindWhatPagesInheritOnce) {
    // This comes to 100,004 bytes, far more than the rest of the file, so the size of the result
    // tells how often it was written.
    const std::string large = "/X(" + std::string(100'000, 'x') + ")";
    PdfBuilder pdf = PdfBuilder::withPages(50);
    std::string& root = pdf.objects[2];
    // The 12 is the length of "/Resources<<", which puts the large string inside the resources
    // that the tree hands down to its pages.
    root.insert(root.find("/Resources<<") + 12, large);
    // There are 50 pages, so a count of 51 is wrong by one. That makes the reading odd instead of
    // plain.
    root.replace(root.find("/Count 50"), 9, "/Count 51");
    Opened source(pdf.build(), OpenedFor::UPDATING);
    EXPECT_EQ(source.document.references(), ReferenceReading::ODD);
    // A copy in each of the 50 pages would take about 5 MB. The limit is 300,012 bytes, which
    // leaves room for the large string once and everything else.
    EXPECT_LT(saved(source.document.document(), false).size(), 3 * large.size());
}

// Otherwise it takes minutes.
TEST(Readers, TakeAPageOnceThatComesOften) {
    // One page comes 20,000 times and lists its contents 20,000 times. Looking at the parts anew
    // each time the page comes would mean 400 million looks.
    constexpr int many = 20'000;
    std::string kids, parts;
    for (int i = 0; i < many; ++i) {
        kids += "3 0 R ";
        parts += "4 0 R ";
    }
    PdfBuilder pdf = PdfBuilder::withPages(1);
    // The count agrees with the number of kids, so repetition is the only unusual thing here, and
    // that alone must leave the reading plain.
    pdf.objects[2] =
        "<</Type/Pages/MediaBox[0 0 9 9]/Count " + std::to_string(many) + "/Kids[" + kids + "]>>";
    pdf.objects[3] = "<</Type/Page/Parent 2 0 R/Contents[" + parts + "]>>";
    const Opened source(pdf.build(), OpenedFor::UPDATING);
    EXPECT_EQ(source.document.references(), ReferenceReading::PLAIN);
}

// Otherwise it takes minutes.
TEST(Readers, LookOnceAtContentsThatPagesShare) {
    // Here the pages differ and only their contents are shared. 30,000 pages with 900,000 parts
    // each would mean 27 billion looks if each page started afresh.
    constexpr int many = 30'000;
    PdfBuilder pdf = PdfBuilder::withPages(1);
    std::string kids;
    for (int number = 10; number < 10 + many; ++number) {
        kids += std::to_string(number) + " 0 R ";
        pdf.objects[number] = page("/Contents 3 0 R");
    }
    pdf.objects[2] = "<</Type/Pages/Count " + std::to_string(many) + "/Kids[" + kids + "]>>";
    // Object 3 is no longer a page but the shared array. Its last part is the catalog, which is no
    // stream, so the oddity shows only to a check that goes through to the end.
    pdf.objects[3] = "[" + repeated("4 0 R ", 900'000) + "1 0 R]";
    Opened source(pdf.build(), OpenedFor::UPDATING);
    EXPECT_EQ(source.document.references(), ReferenceReading::ODD);
    const auto* const parts =
        objectAs<PDFObjectArray>(source.document.document().getPage(many)->getContents());
    // The array had 900,001 parts. The catalog has been dropped and the repeated streams are all
    // still there, even when asked through the last page.
    EXPECT_EQ(parts->elements.size(), 900'000u);
}

// Of a page.
TEST(Readers, TakeTheSameValues) {
    // Each text becomes the value of one entry in a page. Differing numbers under a repeated key
    // pass for /A but not for /Length, while /Resources may come twice if both are equal. A
    // reference written "4 0R" passes only under /IDTree of the structure tree's root.
    const struct {
        const char* text;
        bool isPlain;
    } cases[] = {
        {"<</A 4 0 R/B[4 0 R 1 -.5 (a\\)(b)) <41 4>]/C<</A 1/D null>>/E true/F/G#20H/I -0.5>>", true},
        {"<</A 1 % text )>>\n/B 2>>", true},
        {"<</A +1/A +1.0/B 1,5>>", true},
        {"<</B word>>", true},
        {"[1 0 R 12345678901 0012 0.12345678901234567890]", true},
        {"17", true},
        {"<</A 1/B 2/A 3>>", true},
        {"<</Length 1/B 2/Length 3>>", false},
        {"<</A<</Filter/B/Filter/C>>>>", false},
        {"<</Resources<</A 1>>/Resources<</A 2>>>>", false},
        {"<</Resources<</A(b)/C true>>/Resources<</A(b)/C true>>>>", true},
        {"<</#41 1>>", false},
        {"<</A\x80 1>>", false},
        {"<</A#1 1/B# 2/C#G 3>>", true},
        {"<</#5z 1>>", false},
        {"<</A#0 1>>", false},
        {"<</A 4 0 R/A 2 0 R>>", false},
        {"<</AS/A/AS/B>>", false},
        {"<</A 4 0>>", false},
        {"<</A +4 0 R>>", false},
        {"<</A 4.0 0 R>>", false},
        {"<</A 4 0R>>", false},
        {"<</Type/StructTreeRoot/IDTree 4 0R/K 4 0 R>>", true},
        {"<</Type/StructTreeRoot/IDTree 4 0R/Font 4 0 R>>", false},
        {"<</A 4 1 R>>", false},
        {"<</A 4 0 R R>>", false},
        {"<</A 4294967300 0 R>>", false},
        {"[3e2]", false},
        {"[5-3]", false},
        {"[--5]", false},
        {"[.]", false},
        {"[1.2.3]", false},
        {"[1{}]", false},
        {"<</A 4 0 Rx>>", false},
        {"[4 0 Rx]", false},
        {"<<obj/A 4 0 R>>", false},
        {"<</A 1>/B 2>>", false},
        {"<</A[1>>", false},
        {"<</A 1 (b)/B 2>>", false},
    };
    for (const auto& c : cases) {
        PdfBuilder pdf = PdfBuilder::withPages(1);
        // Position 2 is just behind the opening "<<", so the text is read before the page's own
        // entries, and a value that ends badly can affect those too.
        pdf.objects[3].insert(2, std::string("/X ") + c.text);
        // The expected answer must not depend on whether the objects stand in the file by
        // themselves or within object streams.
        for (const auto form : {PdfBuilder::TABLE, PdfBuilder::OBJECT_STREAMS}) {
            const Opened source(pdf.build(form), OpenedFor::UPDATING);
            // False stands for odd as well as different; this test does not tell the two apart.
            EXPECT_EQ(source.document.references() == ReferenceReading::PLAIN, c.isPlain) << c.text;
        }
    }
}

// Of objects that nobody asked for.
TEST(Readers, TakeTheSameContents) {
    // "0 g" is not valid Flate data, and yet a plain /FlateDecode passes. The answer comes from
    // the entries, not from decoding.
    const auto stream = [](const std::string& entries) { return streamObject(entries, "0 g"); };
    const struct {
        std::string text;
        bool isPlain;
    } cases[] = {
        {stream("/Filter/FlateDecode"), true},
        {stream("/Filter[/ASCIIHexDecode 21 0 R]"), true},
        {stream("/Filter/Private"), true},
        {stream("/Filter/Private/Subtype/Form"), false},
        {stream("/Filter/FlateDecode#00"), false},
        {stream("/Filter[null/FlateDecode]"), false},
        {stream("/Filter[/Crypt/FlateDecode]"), false},
        {stream("/Filter 22 0 R"), false},
        {stream("/A}/Filter/FlateDecode"), false},
        {"<</A 1/#41 2>>", false},
        {"<</Length 9>>stream\n0 g\nendstream", true},
        {"<</Length 9>>stream\n0 g %endstream\n1 g\nendstream", false},
        {"<</Length 9>>stream\n0 g %endobj\n1 g\nendstream", false},
        {"BI ID 0 EI", false},
        {"[4 0 R]7 0 obj", true},
        {"[4 0 R][3 0 R]", false},
        {"4 0 R 3 0 R", false},
        {"<</A 1>>null", false},
        {"(a)/A", false},
        {"<<", true},
        {"<<endobj/A 4 0 R>>", false},
        {"<<stream/A 4 0 R>>", false},
        {"<</A<< <</B 1>> >> >>", true},
        {"<</A<< <</B 1>>/C 2>> >>", false},
    };
    for (const auto& c : cases) {
        PdfBuilder pdf = PdfBuilder::withPages(1);
        // Nothing in the file refers to object 20, so its text is judged only if the check goes
        // through all objects instead of following the pages.
        pdf.objects[20] = c.text;
        pdf.objects[21] = "/FlateDecode";
        // A reference to a reference. A filter given as 21 0 R is plain, since that leads straight
        // to a name, but 22 0 R takes two steps and is not.
        pdf.objects[22] = "21 0 R";
        const Opened source(pdf.build(), OpenedFor::UPDATING);
        EXPECT_EQ(source.document.references() == ReferenceReading::PLAIN, c.isPlain) << c.text;
    }
}

// Some take the first of two values, others the last. Some go on to the next "endstream", wherever it is. An
// update settles that, also for objects that nobody asked for.
TEST(Readers, MeetEachObjectOnce) {
    // Repeated keys are settled on the last value, in nested dictionaries too: A 1 and A 2 become
    // A 2. Text that only looks like a repeated key, in strings, comments or stream data, must not
    // cause a rewrite.
    const struct {
        std::string text;
        const char* update;  // how it begins; null for none
    } cases[] = {
        {"<</A 1/A 2>>", "<</A2>>"},
        {"[<</B/A/A 1/C<</A 3>>/A 2>>]", "[<</A2/B/A/C<</A3>>>>]"},
        {"<</A(b(c)\r/D 2)>>", "<</A(b\\(c\\)\\r/D2)>>"},
        {"<</A(b(c)\n/D)>>", nullptr},
        {"<</A(\\)/A)/B</A>/C[/A/A]/D/A/E 4 0 R%/A\n/F<</A 1>>>>", nullptr},
        {"<</A[1/B]/A[1.0/B]>>", nullptr},
        {streamObject("/A 1/A 2", "/A 1/A 2"), "<</A2/Length8>>stream"},
        {streamObject("/A 1", "/A 1/A 2"), nullptr},
        {"<</Length 3%endstream\n>>stream\n0 g", "<</Length3>>stream"},
        {"<</A 1/Length 21 0 R%endstream\n>>stream\n0 g", "<</A1/Length3>>stream"},
        {"<</Type/XRef/Length 3%endstream\n>>stream\n0 g", nullptr},
    };
    for (const auto& c : cases) {
        PdfBuilder pdf = PdfBuilder::withPages(1);
        pdf.objects[20] = c.text;
        // The length for the case that refers to it. The update writes the number itself, so
        // "/Length 21 0 R" turns into "/Length 3".
        pdf.objects[21] = "3";
        for (const auto form : {PdfBuilder::TABLE, PdfBuilder::OBJECT_STREAMS}) {
            const std::string file = pdf.build(form);
            Opened source(file, OpenedFor::UPDATING);
            // Plain although the object reads differently elsewhere, because the update is going
            // to settle it.
            EXPECT_EQ(source.document.references(), ReferenceReading::PLAIN);
            // An update leaves the file's bytes in front as they were, so cutting off that many
            // leaves just what was added.
            std::string update = saved(source.document.document(), true).substr(file.size());
            // Makes the comparison independent of layout: "20 0 obj" becomes "200obj" and "<</A
            // 2>>" becomes "<</A2>>".
            std::erase_if(update, [](char byte) { return byte == ' ' || byte == '\n'; });
            EXPECT_EQ(update.find("200obj") != std::string::npos, c.update != nullptr) << c.text;
            // The null test has to come first, since a null pointer must not be added to a string.
            EXPECT_TRUE(!c.update || update.find(std::string("200obj") + c.update) != std::string::npos)
                << c.text;
        }
    }

    // Nothing settles it in a document that is signed.
    for (const auto& [text, matters] : {std::pair("<</Title 1/Title 2>>", false),
                                        {"<</A 1/A 2>>", true},
                                        {"<</Length 3>>stream\n0 g", true},
                                        {"<</Length 3/Filter/A>>stream\n0 g", false}}) {
        PdfBuilder pdf = PdfBuilder::withPages(1);
        // Makes object 21 a field of the catalog's form, so that the signature it holds belongs to
        // the document.
        pdf.objects[1].insert(2, "/AcroForm<</Fields[21 0 R]>>");
        pdf.objects[20] = text;
        // The signature repeats /Title itself, so each round also checks that an update leaves the
        // signed object alone.
        pdf.objects[21] = "<</FT/Sig/T(S)/V<</Type/Sig/ByteRange[0 1 2 3]/Contents<00>/Title 1/Title 2>>>>";
        const std::string file = pdf.build();
        Opened isSigned(file, OpenedFor::UPDATING);
        // The repeated /A that was plain above is now different, as no update may settle it. A
        // repeated /Title does not matter, nor does the unended stream with filter /A.
        EXPECT_EQ(isSigned.document.references() == ReferenceReading::DIFFERENT, matters) << text;
        const std::string update = saved(isSigned.document.document(), true).substr(file.size());
        // Either object 20 or the signature would bring /Title into the added part if it were
        // rewritten.
        EXPECT_EQ(update.find("/Title"), std::string::npos) << update;
    }
}

// Each case changes how objects are found, not what they hold: by table, by stream or by searching
// the file. Most edits keep the text's length, so that the offsets in the file go on being right.
TEST(Readers, FindTheSameObjects) {
    constexpr std::string_view end = "%%EOF\n";
    const auto replaced = [](std::string text, std::string_view from, std::string_view to) {
        // Changes the last match, which in an updated file lies in the newest part. The text must
        // occur, as a failed search would make replace throw.
        return text.replace(text.rfind(from), from.size(), to);
    };
    const PdfBuilder plain = PdfBuilder::withPages(1);
    const std::string file = plain.build();
    PdfBuilder later;
    later.objects[3] = page("/Mark/B");
    const std::string update = later.update(file);
    // Changes the object's own heading only. The case that uses it sets the generation in the
    // table row as well, so that the two agree.
    const std::string secondPage = replaced(update, "3 0 obj", "3 1 obj");
    PdfBuilder hiding = plain;
    hiding.objects[3] = page("/Contents 30 0 R");
    // Object 30 exists only as text within another stream's data. The references do not list it,
    // so a reader finds these contents only by searching.
    hiding.objects[10] = streamObject("", "\n30 0 obj\n" + streamObject("", "") + "\nendobj\n");
    PdfBuilder twoCatalogs = plain;
    twoCatalogs.objects[20] = twoCatalogs.objects[1];
    PdfBuilder nameless = twoCatalogs;
    nameless.objects[1] = "<</Pages 2 0 R>>";
    PdfBuilder usedAgain;
    usedAgain.objects[21] = "<</A 2>>";
    PdfBuilder reference = plain;
    // Points to generation 0 of object 21. Once the update brings in generation 1, this reference
    // no longer names the object in use.
    reference.objects[20] = "[<</A 21 0 R>>]";
    reference.objects[21] = "<</A 1>>";
    PdfBuilder form = plain;
    form.objects[3] = page("/Contents 4 0 R/Annots[<</AP<</N 20 0 R>>>>]");
    form.objects[20] = streamObject("/Subtype/Form", "0 g");
    const std::string withForm = form.build();
    const std::string formRow = rowOf(withForm, 20) + " 00000 ";
    PdfBuilder twice = plain;
    // Ends object 10 early and adds a second object 3 that the table does not know. A search finds
    // page B where the table leads to the first one.
    twice.objects[10] = "1\nendobj\n3 0 obj\n" + page("/Mark/B");
    PdfBuilder attaching = plain;
    // The same text as above, but as the data of a stream, where it must not be mistaken for a
    // page.
    attaching.objects[10] = streamObject("", "\n3 0 obj\n" + page("/Mark/B") + "\nendobj\n");
    attaching.objects[20] = "1";
    const std::string attachment = attaching.build(PdfBuilder::XREF_STREAM);
    // Needs the file built once before, to learn where object 20 stands. Taking that offset away
    // again makes its entry point to the file's start.
    attaching.wrongOffsets[20] = -static_cast<int>(attachment.find("20 0 obj"));
    PdfBuilder otherGeneration = plain;
    otherGeneration.objects[20] = "<</A 4 1 R>>";
    PdfBuilder optimised = plain;
    // The length given must be that of the finished file. The added text takes 43 bytes while that
    // number has three digits: 27 before it, 3 for it and 13 after. An update makes the file
    // longer, and then the entry no longer counts.
    optimised.header += "\n30 0 obj<</Linearized 1/L " + std::to_string(file.size() + 43) + ">>endobj\nxref";
    PdfBuilder catalog;
    catalog.objects[1] = plain.objects.at(1);
    const std::string otherCatalog = replaced(catalog.update(file), "1 0 obj", "1 1 obj");
    const std::string twoPages = PdfBuilder::withPages(2).build();
    const std::string pageRow = rowOf(twoPages, 5);
    // Without this word nothing says where the references begin, so they have to be found by
    // searching.
    const auto withoutStart = [&](const std::string& text) { return replaced(text, "startxref", "lost"); };
    // Some count places in the file from its header, others from the first byte.
    const auto behind = [&](const char* word) {
        // With as many blanks as the table's offset, that offset leads to the given word when
        // counted from the first byte, and to the real table when counted from the header. Only
        // "xref" there could pass for a table.
        return std::string(file.rfind("xref\n0"), ' ') + word + "\n" + file;
    };
    const struct {
        const char* what;
        std::string file;
        bool isSame = false;
    } cases[] = {
        {"an update", update, true},
        {"no last mark", file.substr(0, file.size() - end.size()), true},
        {"no last mark of an update", update.substr(0, update.size() - end.size())},
        {"a second document whose references are lost", file + replaced(update, "startxref", "startxref 0 ")},
        {"a page used again", replaced(secondPage, "00000 n", "00001 n")},
        {"another object used again",
         replaced(replaced(usedAgain.update(reference.build()), "21 0 obj", "21 1 obj"), "00000 n",
                  "00001 n")},
        {"another generation", otherGeneration.build()},
        {"another generation of the catalog", replaced(otherCatalog, "00000 n", "00001 n")},
        {"contents twice in a table",
         replaced(file, "xref\n0 1", "xref\n4 1\n" + rowOf(file, 3) + " 00000 n \n0 1")},
        {"a page that is free", replaced(update, "00000 n", "00000 f")},
        {"a page that is free, and the last one",
         replaced(twoPages, pageRow + " 00000 n", pageRow + " 00001 f")},
        {"contents that only searching finds", hiding.build()},
        {"a page that only searching finds", twice.build()},
        {"a form that is free", replaced(withForm, formRow + "n", formRow + "f")},
        {"an attached page", attachment, true},
        {"an attached page, and an object at the file's start", attaching.build(PdfBuilder::XREF_STREAM)},
        {"no references", withoutStart(file), true},
        {"no references, and two catalogs", withoutStart(twoCatalogs.build())},
        {"another document, found by searching only",
         twoCatalogs.build() + "trailer<</Root 20 0 R/Size 30>>startxref 0 %%EOF\n"},
        {"two catalogs, the one in use without type", nameless.build()},
        {"other references for web-optimised files", optimised.build()},
        {"a length that the file has outgrown", later.update(optimised.build()), true},
        {"a blank in front of the header", " " + file, true},
        {"references in front of the header", behind("xref")},
        {"something else in front of the header", behind("text"), true},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        const Opened source(c.file, OpenedFor::UPDATING);
        EXPECT_TRUE(source.document.isOpen());
        // Odd counts as the same here; only different does not.
        EXPECT_EQ(source.document.references() != ReferenceReading::DIFFERENT, c.isSame);
    }
    // Some forget what stands beside a table as soon as there is another update.
    const Opened hybrid(later.update(file, PdfBuilder::HYBRID), OpenedFor::UPDATING);
    // The same update written with a plain table is accepted as "an update" above; here the form
    // alone makes it odd.
    EXPECT_EQ(hybrid.document.references(), ReferenceReading::ODD);
    // Others believe the table when it calls an object free.
    PdfBuilder structured = plain;
    // An object that pages can be shown without, to compare with page 3 below.
    structured.objects[20] = "<</Type/StructElem>>";
    const std::string beside = structured.build(PdfBuilder::HYBRID);
    EXPECT_EQ(Opened(beside, OpenedFor::UPDATING).document.references(), ReferenceReading::PLAIN);
    // Calling the structure element free is merely odd, but calling the page free changes what is
    // shown.
    for (const auto& [number, reading] :
         {std::pair("20", ReferenceReading::ODD), {"3", ReferenceReading::DIFFERENT}}) {
        // Adds a section of one row that calls the object free. It goes in behind the word "xref",
        // so the table itself still begins at the same place.
        const std::string hidden =
            replaced(beside, "xref\n0 1", std::string("xref\n") + number + " 1\n0000000000 00000 f \n0 1");
        EXPECT_EQ(Opened(hidden, OpenedFor::UPDATING).document.references(), reading);
    }
}

// And nothing else, also where a save writes everything anew.
TEST(Readers, GoOnSeeingContents) {
    const PdfBuilder plain = PdfBuilder::withPages(1);
    PdfBuilder blank = plain;
    std::string& contents = blank.objects[4];
    // Puts blanks between the word "stream", six letters long, and what follows it, so a reader
    // has to skip them to find where the data starts.
    contents.insert(contents.find("stream") + 6, " \t");
    const std::string file = plain.build();
    std::string otherGeneration = file;
    const std::string row = rowOf(file, 4);
    // The 16 characters are ten digits, a blank and five digits of generation. The row now says
    // generation 1 while the object still calls itself "4 0 obj".
    otherGeneration.replace(file.rfind(row), 16, row + " 00001");
    std::string named = otherGeneration;  // by that generation
    // The page now asks for the generation that the row gives, and only the object's own heading
    // disagrees.
    named.replace(named.find("4 0 R"), 5, "4 1 R");
    std::string otherNumber = file;
    // The row for object 4 now leads to an object that calls itself 9. The length stays the same,
    // so all offsets still hold.
    otherNumber.replace(file.find("\n4 0 obj"), 3, "\n9 ");
    for (const std::string& odd : {file, blank.build(), otherGeneration, named, otherNumber}) {
        Opened source(odd, OpenedFor::UPDATING);
        EXPECT_NE(source.document.references(), ReferenceReading::DIFFERENT);
        // Writes the whole file anew, so whatever the document did not take for the page's
        // contents is not there on the second opening.
        Opened result(saved(source.document.document(), false), OpenedFor::UPDATING);
        PDFDocument& document = result.document.document();
        const auto* const seen = entry<PDFStream>(document.getPage(1)->getPageDic(), "/Contents", &document);
        // A differing generation or extra blanks must not lose the contents. Under another number
        // they were never this page's contents, and saving must not make them so.
        EXPECT_EQ(seen != nullptr, odd != otherNumber);
    }
}
