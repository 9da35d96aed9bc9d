/*
 * Exercises PDFAnnotation, which reads and writes the entries of an annotation's dictionary. Some
 * tests start with an empty annotation and check what the setters store and what they refuse;
 * others use LoadedAnnotation, which parses a whole document so that references and named
 * destinations can be resolved. A recurring rule is that a refused value leaves the earlier one in
 * place. The getters are also given variables with known contents, to show which of them stay
 * untouched.
 */
#include "pdfbase/annotations/annotation.h"

#include <gmock/gmock.h>

#include <sstream>

#include "pdfbase/document/document.h"
#include "support/pdfBuilder.h"

using namespace PDF_Base;

namespace {

// An annotation with these entries, in a document with named destinations.
struct LoadedAnnotation {
    // The annotation is object 50. Object 51 is a destination array and object 52 the number 2.5,
    // so that entries can point to them. The catalog holds names in both forms: the /Dests
    // dictionary with /old and /older, and the name tree with strings. The numbers 1 to 5 in the
    // destinations only serve to tell them apart.
    explicit LoadedAnnotation(const std::string& entries) {
        PdfBuilder builder = PdfBuilder::withPages(1);
        builder.objects[1] =
            "<</Type/Catalog/Pages 2 0 R/Dests<</old[1/Fit]/older<</D[2/Fit]>>>>/Names<</Dests<</Names"
            "[(direct)[3/Fit](one\\000a)<</D 51 0 R>>(one\\000b)[5/Fit](reference)51 0 R]>>>>>>";
        builder.objects[50] = "<<" + entries + ">>";
        builder.objects[51] = "[4/Fit]";
        builder.objects[52] = "2.5";
        source.str(builder.build());
        EXPECT_EQ(document.load(source), LOAD_DONE);
        PDFIndirect reference(50, 0, &document);
        annotation = PDFAnnotation(PDFSmartPtr<PDFDictionary>(reference.parse(&document)), &document);
    }

    // The order of these members matters. They are destroyed from the last to the first, so the
    // annotation goes before the document it points to, and the document before the stream it was
    // loaded from.
    std::istringstream source;
    PDFDocument document;
    PDFAnnotation annotation{&document};
};

// Returns the number at the start of a destination, or 0 when there is no destination.
int target(PDFObject* destination, PDFDocument* document) {
    // A destination may be wrapped in a dictionary, as in <</D[2/Fit]>>. The array within is what
    // counts, and its first element gives 2.
    if (auto* const dictionary = objectAs<PDFDictionary>(destination)) {
        destination = dictionary->getParsedValueOf(document, "/D");
    }
    const auto* const array = objectAs<PDFObjectArray>(destination);
    return array ? static_cast<int>(numberIn(array->elements.at(0).get())->getInt()) : 0;
}

// Gives an empty string when the entry is missing or is not a name.
std::string nameIn(const PDFAnnotation& annotation, const char* key) {
    const auto* const name = objectAs<PDFName>(annotation.getAnnotDictionary()->getValueOf(key));
    return name ? name->text() : "";
}

}  // namespace

TEST(Annotation, Names) {
    PDFDocument document;
    PDFAnnotation annotation(&document);
    annotation.setType();
    annotation.setSubtype(PDFAnnotation::ANNOT_WIDGET);
    annotation.setSubtype(static_cast<PDFAnnotation::AnnotsType>(2));  // type 2 has no name: /Widget stays
    EXPECT_EQ(nameIn(annotation, "/Subtype"), "/Widget");
    PDFAnnotation::AnnotsType type{};
    annotation.getSubtype(type);
    EXPECT_EQ(type, PDFAnnotation::ANNOT_OTHER);
    // The values 2 and 3 are left out because the loop expects each type to come back unchanged,
    // and type 2 has no name to be stored under.
    for (const int value : {0, 1, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15}) {
        annotation.setSubtype(static_cast<PDFAnnotation::AnnotsType>(value));
        annotation.getSubtype(type);
        EXPECT_EQ(type, value);
    }

    // A mode outside the known ones is stored as /N.
    annotation.setH(static_cast<PDFAnnotation::HighlightMode>(7));
    EXPECT_EQ(nameIn(annotation, "/H"), "/N");
    // The name is put in directly, past setH(), to see how getH() treats a name that doesn't stand
    // for one of its modes.
    annotation.setValue("/H", new PDFName("/T"), true);
    PDFAnnotation::HighlightMode mode{};
    annotation.getH(mode);
    EXPECT_EQ(mode, PDFAnnotation::HIGHLIGHT_NONE);

    annotation.setLE(PDFAnnotation::LINE_END_CLOSED_ARROW, PDFAnnotation::LINE_END_SQUARE);
    PDFAnnotation::LineStyle start{};
    PDFAnnotation::LineStyle end{};
    annotation.getLE(start, end);
    EXPECT_EQ(start, PDFAnnotation::LINE_END_CLOSED_ARROW);
    EXPECT_EQ(end, PDFAnnotation::LINE_END_SQUARE);
}

TEST(Annotation, NumbersInTheirRange) {
    PDFDocument document;
    PDFAnnotation annotation(&document);
    unsigned flags = 0;
    // 511 is the largest value accepted, with the lowest nine bits set. 512 needs a tenth bit and
    // is refused, so 511 stays.
    annotation.setF(511);
    annotation.setF(512);
    annotation.getF(flags);
    EXPECT_EQ(flags, 511U);
    float opacity = 0;
    annotation.setCA(1);
    annotation.setCA(1.01F);
    annotation.getCA(opacity);
    EXPECT_EQ(opacity, 1);
    PDFColor color = {9, 9, 9};
    // One component above 1 is enough to refuse the whole colour. Nothing has been stored yet, so
    // getColor() leaves the three nines alone.
    annotation.setColor(0.5F, 1.2F, 0);
    annotation.getColor(color);
    EXPECT_EQ(color.red, 9);
    annotation.setColor(0.5F, 1, 0);
    annotation.getColor(color);
    EXPECT_EQ(color.green, 1);

    // The rectangle has only three elements, and the second is a reference to 2.5. The values
    // present are read, and `top` keeps its 7. The colour has a name where green should be.
    LoadedAnnotation loaded("/Rect[1 52 0 R 100]/C[0.5/A 1]");
    float left = 0;
    float bottom = 0;
    float right = 0;
    float top = 7;
    loaded.annotation.getRect(left, bottom, right, top);
    EXPECT_EQ(std::tuple(left, bottom, right, top), std::tuple(1, 2.5, 100, 7));
    loaded.annotation.getColor(color);
    // Red would be 0.5 either way, from the earlier colour or from the damaged array. Only blue
    // tells them apart: it was 0, and the array says 1.
    EXPECT_EQ(color.red, 0.5);
    EXPECT_EQ(color.blue, 0);  // a damaged colour leaves all of `color` as it was
}

TEST(Annotation, Texts) {
    PDFDocument document;
    PDFAnnotation annotation(&document);
    annotation.setContents(u"ABCDE\0F", 7);
    // The empty text doesn't replace the one stored before it.
    annotation.setContents(u"", 1);
    char16_t buffer[11] = u"??????????";
    // Room for three characters gets exactly three, with no closing null: the question marks
    // behind them remain.
    annotation.getContents(buffer, 3);
    EXPECT_EQ(std::u16string(buffer), u"ABC???????");
    annotation.getContents(buffer, 10);
    // The string made from the buffer ends at the first null, so this check covers the five
    // letters in front of it.
    EXPECT_EQ(std::u16string(buffer), u"ABCDE");
}

// Parts missing at the end of a date get defaults: D:2006 becomes the first of January at
// midnight, with Z. Half a number, as in the single last digit of D:2006030709050, or a sign
// without hours clears the whole date. A month that isn't a number stops the reading, and the year
// read before it is kept.
TEST(Annotation, Dates) {
    const struct {
        const char* text;
        B_DateDic date;
    } cases[] = {
        {"D:20060307090501+09'00'", {2006, 3, 7, 9, 5, 1, '+', 9, 0}},
        {"D:20060307090501-03'30", {2006, 3, 7, 9, 5, 1, '-', 3, 30}},
        {"D:20060307090501+09", {2006, 3, 7, 9, 5, 1, '+', 9, 0}},
        {"D:20060307090501Z", {2006, 3, 7, 9, 5, 1, 'Z', 0, 0}},
        {"D:200603070905", {2006, 3, 7, 9, 5, 0, 'Z', 0, 0}},
        {"D:2006", {2006, 1, 1, 0, 0, 0, 'Z', 0, 0}},
        {"D:2006030709050", {0, 0, 0, 0, 0, 0, 0, 0, 0}},
        {"D:2006Mar7090501+09'00'", {2006, 0, 0, 0, 0, 0, 0, 0, 0}},
        {"D:20060307090501+", {0, 0, 0, 0, 0, 0, 0, 0, 0}},
        {"", {0, 0, 0, 0, 0, 0, 0, 0, 0}},
    };
    for (const auto& c : cases) {
        PDFDocument document;
        PDFAnnotation annotation(&document);
        annotation.setValue("/M", new PDFString(c.text), true);
        B_DateDic date;
        annotation.getMDate(date);
        EXPECT_EQ(date, c.date) << c.text;
        // setCreationDate() accepts a date that was read completely. Otherwise the old date stays.
        annotation.setValue("/CreationDate", new PDFString("D:1999"), true);
        annotation.setCreationDate(date);
        annotation.getCreationDate(date);
        // The month tells whether the date was complete. For D:2006Mar7090501 the year is 2006 but
        // the month is 0, so the creation date remains 1999.
        EXPECT_EQ(date.year, c.date.month ? c.date.year : 1999) << c.text;
    }

    PDFDocument document;
    PDFAnnotation annotation(&document);
    // An empty date writes no entry at all, not even an empty one.
    annotation.setMDate(B_DateDic());
    EXPECT_EQ(annotation.getAnnotDictionary()->size(), 0);
    // The calendar isn't consulted: 30 February is written as given.
    annotation.setMDate({2024, 2, 30, 0, 0, 0, 'Z', 0, 0});
    EXPECT_EQ(objectAs<PDFString>(annotation.getAnnotDictionary()->getValueOf("/M"))->bytes(),
              "D:20240230000000Z00'00'");
}

TEST(Annotation, Popup) {
    LoadedAnnotation loaded("/Subtype/Text");
    const auto pageArray = makeObject<PDFObjectArray>();
    // The popup is an annotation of the page too, so setPopup() needs the page's array to add it
    // to. The array has to be handed over first.
    loaded.annotation.setAnnotArrary(pageArray);
    PDFDictionary popup;
    popup.setValue("/Open", true);
    loaded.annotation.setPopup(popup);
    loaded.annotation.setPopup(popup);  // the first one stays
    ASSERT_EQ(pageArray->elements.size(), 1U);
    PDFDictionary* dictionary = nullptr;
    loaded.annotation.getPopup(dictionary);
    ASSERT_NE(dictionary, nullptr);
    EXPECT_NE(dictionary->getValueOf("/Open"), nullptr);
    // The array holds a reference, and following it leads to the very dictionary that getPopup()
    // gave, not to a copy.
    EXPECT_EQ(objectAs<PDFIndirect>(pageArray->elements[0].get())->parse(&loaded.document), dictionary);

    PDFIndirect* reference = nullptr;
    // A new PDFAnnotation around the same dictionary finds the popup as well, so the connection
    // doesn't depend on the object that made it.
    PDFAnnotation(loaded.annotation.getAnnotDictionary(), &loaded.document).getPopup(reference);
    EXPECT_NE(reference, nullptr);
}

TEST(Annotation, Destinations) {
    // An action takes precedence over /Dest: with a /GoTo action to 9 and /Dest to 8 the target is
    // 9, and with a /URI action there is none. The names one\000a and one\000b differ only behind
    // a null byte, so they have to be compared in full length to give 4 and 5.
    const struct {
        const char* entries;
        int explicitTarget;  // the target that getDestArr() gives; 0 when it gives none
        int namedTarget;     // the target that getDest() gives; 0 when it gives none
    } cases[] = {
        {"/Dest[9/Fit]", 9, 0},
        {"/Dest<</D[9/Fit]>>", 9, 9},
        {"/A<</S/GoTo/D[9/Fit]>>/Dest[8/Fit]", 9, 0},
        {"/A<</S/URI>>/Dest[8/Fit]", 0, 0},
        {"/Dest/old", 1, 1},
        {"/Dest/older", 2, 2},
        {"/Dest(direct)", 3, 3},
        {"/Dest(one\\000a)", 4, 4},
        {"/D(one\\000b)", 5, 5},
        {"/Dest(reference)", 4, 4},
        {"/Dest(unknown)", 0, 0},
        {"", 0, 0},
    };
    for (const auto& c : cases) {
        LoadedAnnotation loaded(c.entries);
        PDFSmartPtr<PDFObjectArray> array;
        loaded.annotation.getDestArr(array);
        EXPECT_EQ(target(array.get(), &loaded.document), c.explicitTarget) << c.entries;
        PDFObject* destination = nullptr;
        loaded.annotation.getDest(destination);
        EXPECT_EQ(target(destination, &loaded.document), c.namedTarget) << c.entries;
        // This has to be checked before translateDest() runs, since looking up a name must not
        // count as a change.
        EXPECT_FALSE(loaded.annotation.getAnnotDictionary()->isModified());

        destination = nullptr;
        loaded.annotation.translateDest(destination);
        const std::string entries = c.entries;
        // Only names are translated. In the table, the direct destinations lead to 9, unknown
        // names to 0, and entries with an action begin with /A. What remains, such as /Dest/old
        // with target 1, had a name.
        const bool hadName = entries.starts_with("/D") && c.explicitTarget && c.explicitTarget != 9;
        EXPECT_EQ(loaded.annotation.getAnnotDictionary()->isModified(), hadName) << c.entries;
        if (hadName) {
            const char* const key = entries.starts_with("/Dest") ? "/Dest" : "/D";
            // The entry is read without a lookup by name, so the number can only be found if the
            // destination itself has replaced the name.
            EXPECT_EQ(target(loaded.annotation.getAnnotDictionary()->getValueOf(key), &loaded.document),
                      c.explicitTarget)
                << c.entries;
        }
    }
}
