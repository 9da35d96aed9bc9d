/*
 * Builds small PDF files as text, loads them, and checks how a list of form fields reads, names,
 * inserts and erases them. Opened carries the cases: it loads the bytes into a document and fills
 * the list, and names() gives one string for each field. Changes are checked by a round trip, in
 * which savedUpdate() saves the document and another Opened reads the result. The hostile files
 * hold circles, long chains, huge names and shared arrays. For these, the point is that loading
 * ends at all, and without a name or a visit for every combination.
 */
#include "pdfbase/fields/acroformList.h"

#include <gtest/gtest.h>

#include <sstream>

#include "pdfbase/document/document.h"
#include "pdfbase/page/page.h"
#include "support/pdfBuilder.h"
#include "support/qpdfCheck.h"
#include "support/runTool.h"
#include "support/temporaryFolder.h"

using namespace PDF_Base;

namespace {

constexpr char catalog[] = "<</Type/Catalog/Pages 2 0 R/AcroForm<</SigFlags 3/Fields[100 0 R]>>>>";

using Names = std::vector<std::u16string>;

// The constructor does the two steps that must come first, load() and then init(), so a test
// starts with a filled list. A failed load is reported, but doesn't stop the test.
struct Opened {
    explicit Opened(const std::string& file) : source(file), fields(&document) {
        EXPECT_EQ(document.load(source), LOAD_DONE);
        fields.init();
    }

    // Page 0 stands for all pages. A /T that is missing or isn't a string gives "-", which keeps
    // it apart from an empty name.
    Names names() {
        Names found;
        for (auto field = fields.begin(0); field != fields.end(0); ++field) {
            const auto* const name = objectAs<PDFString>((*field)->getContents("/T"));
            found.push_back(name ? name->text() : u"-");
        }
        return found;
    }

    // The order matters: members are destroyed in reverse, so the list goes before the document it
    // points to, and the document before the stream it was loaded from.
    std::istringstream source;
    PDFDocument document;
    PDFAcroformList fields;
};

void fillIn(PDFAcroform& field) {
    field.setType();
    field.setSubtype();
    field.setFT(FIELD_TEXT);
    field.setRect(1, 1, 5, 5);
    field.setParent();
    field.setContents("/T", new PDFString("new"));
}

// Returns the saved bytes after expectClean() has seen them, so that a test can open them as a
// second, independent document.
std::string savedUpdate(PDFDocument& document) {
    std::ostringstream out;
    document.save(out, true);
    expectClean(out.str());
    return out.str();
}

}  // namespace

TEST(PDFAcroformList, GivesFullNamesAndWhatTheFieldAboveSays) {
    PdfBuilder builder = PdfBuilder::withPages(3);
    // The 7, the string and the reference to the missing object 99 must be passed over without
    // ending the walk, because the fields after them are expected too.
    builder.objects[1] =
        "<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[100 0 R 7 (x) 99 0 R 110 0 R 120 0 R 130 0 R 140 0 "
        "R]>>>>";
    builder.objects[100] = "<</T(Order)/FT/Sig/V(above)/DV 1/Kids[101 0 R 102 0 R 103 0 R]>>";
    // FEFF marks UTF-16 and 5C71 is 山. The pages are objects 3, 5 and 7, so /P 5 0 R means page 2.
    builder.objects[101] = "<</T<FEFF5C71>/V(own)/P 5 0 R>>";
    builder.objects[102] = "<</P 7 0 R>>";
    builder.objects[103] = "<</T(Deep)/Kids[104 0 R]>>";
    builder.objects[104] = "<</T(End)/P 99 0 R>>";
    builder.objects[110] = "<</T(Alone)/FT/Sig/V(own)>>";
    builder.objects[120] = "<</T 5/FT/Sig>>";
    builder.objects[130] = "<</T(Null)/FT/Sig/V 133 0 R/Kids[131 0 R]>>";
    builder.objects[131] = "<</T(a)/V(own)>>";
    builder.objects[133] = "null";
    builder.objects[140] = "<</T(Missing)/FT/Sig/V 99 0 R/Kids[141 0 R]>>";
    builder.objects[141] = "<</T(b)/V(own)>>";
    Opened opened(builder.build());
    PDFAcroformList& fields = opened.fields;
    EXPECT_EQ(opened.names(),
              (Names{u"Order.山", u"Order", u"Order.Deep.End", u"Alone", u"-", u"Null.a", u"Missing.b"}));

    // Both tables follow the order of the names above. Order.Deep.End is two levels below the /FT
    // and /V of object 100, and the field directly above it has neither, so it gets type 0 and no
    // value. Its name still collects all three levels.
    const int pages[] = {2, 3, 0, 0, 0, 0, 0}, types[] = {7, 7, 0, 7, 7, 7, 7};
    const char* const values[] = {"above", "above", "", "own", "", "own", "own"};
    int index = 0;
    for (auto at = fields.begin(0); at != fields.end(0); ++at, ++index) {
        const auto* const value = objectAs<PDFString>((*at)->getContents("/V"));
        EXPECT_EQ((*at)->getPageNo(), pages[index]);
        EXPECT_EQ((*at)->getAcroformType(), types[index]);
        EXPECT_EQ(value ? value->bytes() : "", values[index]);
        EXPECT_EQ((*at)->getContents("/T"), (*at)->getContents("/T"));  // each call returns the same object
        // Reading the full name and the entries from above must not count as a change to the
        // field's own dictionary.
        EXPECT_FALSE((*at)->getAcroformDic()->isModified());
    }
    EXPECT_EQ(std::distance(fields.begin(2), fields.end(2)), 1);
    // Names are compared in full, so the last part alone isn't found. Order.Deep.End is in the
    // list but still isn't found; unlike the three names that are, it belongs to a field of type
    // 0.
    for (const auto& [name, found] : {std::pair(u"Order.山", true),
                                      {u"Order", true},
                                      {u"Alone", true},
                                      {u"山", false},
                                      {u"Order.Deep.End", false}}) {
        EXPECT_EQ(fields.findTcontents(PDFString(std::u16string_view(name))), found);
    }
    EXPECT_FALSE(fields.findTcontents(PDFString("Alone")));  // only names in UTF-16 are found

    PDFAcroformList copy(fields);
    EXPECT_EQ(copy.size(), 7);
    EXPECT_FALSE(copy.find(**fields.begin(0)));
    // Assignment replaces the 7 fields, while a second init() adds to those already there. So copy
    // stays at 7 and fields grows to 14.
    copy = fields;
    fields.init();
    EXPECT_EQ(copy.size() * 2, fields.size());
}

TEST(PDFAcroformList, EndsOnHostileTrees) {
    PdfBuilder circle = PdfBuilder::withPages(1);
    circle.objects[1] = catalog;
    circle.objects[100] = "<</T(a)/Kids[100 0 R 101 0 R]>>";
    circle.objects[101] = "<</T(b)/Kids[100 0 R 102 0 R 101 0 R 102 0 R]>>";
    circle.objects[102] = "<</T(c)>>";
    // Object 100 skips itself and goes to 101, which skips 100 and itself. Object 102 is listed
    // there twice but counts once, so one name is left.
    EXPECT_EQ(Opened(circle.build()).names(), Names{u"a.b.c"});

    constexpr int first = 100, depth = 100'000;
    PdfBuilder deep = PdfBuilder::withPages(1);
    deep.objects[1] = catalog;
    // Objects 100 to 100099 each hold the next one as their only kid, and 100100 is the field. A
    // walk that used a stack frame for each level could run out of stack here.
    for (int number = first; number < first + depth; ++number) {
        deep.objects[number] = "<</T(name)/Kids[" + std::to_string(number + 1) + " 0 R]>>";
    }
    deep.objects[first + depth] = "<</FT/Sig/T(end)>>";
    EXPECT_EQ(Opened(deep.build()).fields.size(), 1);

    // A name of several megabytes belongs to the parent of many fields, or to each of these fields. Only the
    // first fields get the name, so that there is enough memory.
    for (const auto& [above, own] : {std::pair("/T 99 0 R", "/T(a)"), {"", "/T 99 0 R"}}) {
        PdfBuilder longName = PdfBuilder::withPages(1);
        longName.objects[1] = catalog;
        longName.objects[99] = '(' + std::string(4'000'000, 'n') + ')';
        std::string below;
        for (int number = first + 1; number <= first + 50; ++number) {
            longName.objects[number] = "<</FT/Sig" + std::string(own) + ">>";
            below += std::to_string(number) + " 0 R ";
        }
        longName.objects[first] = "<<" + std::string(above) + "/Kids[" + below + "]>>";
        // With 2 bytes for a UTF-16 unit, a name takes about 8 MB, and all 50 would take 400 MB.
        // Fields past the limit stay in the list, but their name is empty.
        const Names names = Opened(longName.build()).names();
        ASSERT_EQ(names.size(), 50u);
        EXPECT_GE(names.front().size(), 4'000'000u);
        EXPECT_TRUE(names.back().empty());
    }

    // The long name belongs to many parents of one field, or to a field that can only be found through its
    // widgets on a page.
    for (const bool isInForm : {true, false}) {
        constexpr int many = 20'000;
        PdfBuilder inner = PdfBuilder::withPages(1);
        inner.objects[98] = "<</FT/Sig/T 99 0 R/V<</ByteRange[0 1 2 3]/Contents<00>>>>>";
        inner.objects[99] = '(' + std::string(4'000'000, 'n') + ')';
        std::string all;
        for (int number = first; number < first + many; ++number) {
            // In the form, 20,000 parents share the one kid 98. Otherwise /Fields is empty, and
            // 20,000 entries in /Annots lead to 98 by /Parent. Building the name anew each time
            // would handle about 160 GB.
            inner.objects[number] = isInForm ? "<</T 99 0 R/Kids[98 0 R]>>" : "<</Parent 98 0 R>>";
            all += std::to_string(number) + " 0 R ";
        }
        inner.objects[1] = "<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[" + (isInForm ? all : "") + "]>>>>";
        inner.objects[3] = "<</Type/Page/Parent 2 0 R/Annots[" + (isInForm ? "" : all) + "]>>";
        const Names names = Opened(inner.build()).names();
        ASSERT_FALSE(names.empty());
        EXPECT_GE(names.front().size(), 4'000'000u);
    }

    // Many fields on many pages are in one array, and many other fields have this array as their /Kids.
    constexpr int pages = 1000, fields = 10'000, kids = 20'000, parents = 40'000;
    PdfBuilder wide = PdfBuilder::withPages(pages);
    std::string topmost, shared;
    for (int i = 0; i < fields; ++i) {
        // The fields are objects 20001 to 30000 and the parents 40000 to 49999, clear of the array
        // 20000 and of the pages, which end at 2001.
        const int field = kids + 1 + i, parent = parents + i;
        wide.objects[field] = "<</FT/Tx/T(x)/P " + std::to_string(3 + 2 * (i % pages)) + " 0 R>>";
        shared += std::to_string(field) + " 0 R ";
        wide.objects[parent] = "<</T(parent)/Kids " + std::to_string(kids) + " 0 R>>";
        topmost += std::to_string(parent) + " 0 R ";
    }
    wide.objects[kids] = "[" + shared + "]";
    wide.objects[1] = "<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[" + topmost + "]>>>>";
    Opened opened(wide.build());
    // Visiting every kid of every parent would take 100 million steps. Each field is listed once,
    // and 10,000 fields on 1000 pages leave 10 for the last page.
    EXPECT_EQ(opened.fields.size(), fields);
    EXPECT_EQ(std::distance(opened.fields.begin(pages), opened.fields.end(pages)), fields / pages);
}

TEST(PDFAcroformList, InsertsAndErasesThroughUpdates) {
    for (const bool hasForm : {false, true}) {
        SCOPED_TRACE(hasForm);
        PdfBuilder builder = PdfBuilder::withPages(2);
        if (hasForm) {
            builder.objects[1] = catalog;
            builder.objects[3] = "<</Type/Page/Parent 2 0 R/Annots[100 0 R 103 0 R]>>";
            builder.objects[100] = "<</T(a)/Kids[101 0 R]>>";
            // /Kids is a reference to an array here, so inserting and erasing also have to work
            // through that extra step.
            builder.objects[101] = "<</T(b)/Kids 102 0 R>>";
            builder.objects[102] = "[103 0 R]";
            builder.objects[103] = "<</Type/Annot/Subtype/Widget/Rect[0 0 9 9]/T(c)/FT/Tx/P 3 0 R>>";
        }
        const Names before = hasForm ? Names{u"a.b.c"} : Names{};
        Opened original(builder.build());
        PDFAcroform* const field = original.fields.insert(1);
        ASSERT_TRUE(field);
        fillIn(*field);
        EXPECT_EQ(field->getPageNo(), 1);

        Opened updated(savedUpdate(original.document));
        Names names = before;
        names.push_back(u"new");
        EXPECT_EQ(updated.names(), names);
        EXPECT_FALSE(updated.fields.erase(*field));  // `field` belongs to another list
        // The new field comes last, as the names above show, so the one before end(0) is the one
        // to erase.
        EXPECT_TRUE(updated.fields.erase(**std::prev(updated.fields.end(0))));

        Opened erased(savedUpdate(updated.document));
        EXPECT_EQ(erased.names(), before);
        if (hasForm) {
            // The fields a and b lose their only kid. Neither of them may then show up as a field
            // of its own.
            EXPECT_TRUE(erased.fields.erase(**erased.fields.begin(0)));  // a field below two others
            EXPECT_EQ(Opened(savedUpdate(erased.document)).names(), Names{});
        }
    }
}

// A field refers to its page by an object number. Here, the second page has no such number, because the page
// tree holds the page itself.
TEST(PDFAcroformList, InsertsOnAPageWithoutANumber) {
    PdfBuilder builder = PdfBuilder::withPages(1);
    builder.objects[2] =
        "<</Type/Pages/Count 2/Kids[3 0 R<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]/Resources<<>>>>]>>";
    Opened original(builder.build());
    PDFAcroform* const field = original.fields.insert(2);
    fillIn(*field);

    // The field has to lead back to page 2 after saving, while the page tree still counts two
    // pages.
    Opened updated(savedUpdate(original.document));
    EXPECT_EQ(updated.document.getPageNum(), 2);
    EXPECT_EQ(updated.names(), Names{u"new"});
    EXPECT_EQ((*updated.fields.begin(0))->getPageNo(), 2);
}

TEST(PDFAcroformList, KnowsWhatItCannotDo) {
    Opened opened(PdfBuilder::withPages(3).build());
    // A page that doesn't exist still gives a field, but one with page number 0, which can't be
    // erased by itself. It counts in size() and goes when erase() clears the list.
    PDFAcroform* const orphan = opened.fields.insert(99);
    ASSERT_TRUE(orphan);
    EXPECT_EQ(orphan->getPageNo(), 0);
    EXPECT_FALSE(opened.fields.erase(*orphan));
    EXPECT_EQ(PDFAcroformList(nullptr).insert(1), nullptr);

    // erase() also works when some pages have no annotations.
    opened.fields.insert(3);
    EXPECT_EQ(opened.fields.size(), 2);
    EXPECT_TRUE(opened.fields.erase());
    EXPECT_EQ(opened.fields.size(), 0);
    // Page 3 loses its whole array of annotations, instead of keeping an empty one.
    EXPECT_EQ(opened.document.getPage(3)->getAnnots(), nullptr);
    EXPECT_EQ(Opened(savedUpdate(opened.document)).fields.size(), 0);
}
