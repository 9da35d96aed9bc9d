/*
 * Checks how a single form field turns its dictionary into typed values and back. Some tests write
 * through setters and read the entries again; others start from dictionary text made by
 * dictionaryOf(), or from a loaded file when references must be followed. The getters mostly
 * report through their arguments, so the tests fill these with telling values first and then see
 * which ones were overwritten. Entries that are absent, of the wrong kind, null or circular must
 * end in a plain "not there" instead of a failure.
 */
#include "pdfbase/fields/acroform.h"

#include <gtest/gtest.h>

#include <sstream>

#include "pdfbase/annotations/annotation.h"
#include "pdfbase/document/document.h"
#include "pdfbase/page/pageResources.h"
#include "support/pdfBuilder.h"

using namespace PDF_Base;

namespace {

// The dictionary is parsed without a document, so a test whose text holds references gives the
// document to PDFAcroform.
PDFSmartPtr<PDFDictionary> dictionaryOf(const std::string& text) {
    auto dictionary = makeObject<PDFDictionary>();
    dictionary->setContent(text.data(), static_cast<long>(text.size()));
    return dictionary;
}

}  // namespace

TEST(PDFAcroform, NamesTypesAndHighlights) {
    // The index is the number of the type. Several types share a name, and reading gives the first
    // of them: type 4 is written as /Btn and read as 2, type 6 is written as /Ch and read as 5.
    // Types 0 and 8 have no name, which reads as 0.
    const char* const types[] = {"", "/Tx", "/Btn", "/Btn", "/Btn", "/Ch", "/Ch", "/Sig", ""};
    const int read[] = {0, 1, 2, 2, 2, 5, 5, 7, 0};
    for (int i = 0; i < 9; ++i) {
        EXPECT_EQ(PDFAcroform::parseAcroformType(PL_AcroFormType(i)), types[i]);
        EXPECT_EQ(PDFAcroform::formatAcroformType(types[i]), read[i]);
    }
    const char* const highlights[] = {"/I", "/N", "/O", "/P"};
    for (int i = 0; i < 4; ++i) {
        EXPECT_EQ(PDFAcroform::parseHighlightMode(PL_HighlightMode(i)), highlights[i]);
        EXPECT_EQ(PDFAcroform::formatHighlightMode(highlights[i]), i);
    }
    // A mode outside the table is written as /N, and a name outside it is read as HIGHLIGHT_NONE.
    EXPECT_EQ(PDFAcroform::parseHighlightMode(PL_HighlightMode(7)), "/N");
    EXPECT_EQ(PDFAcroform::formatHighlightMode("/T"), HIGHLIGHT_NONE);
}

TEST(PDFAcroform, WritesWhatItReads) {
    PDFDocument document;
    PDFAcroform field(&document);
    field.setFT(FIELD_CHOICE);
    field.setH(HIGHLIGHT_PUSH);
    field.setRect(1, 2, 3.5F, 4);
    field.setColor("/BG", 1, 0.5F, 0);
    field.setColor("/BG", 1.5F, 0, 0);  // writes nothing, because 1.5 isn't between 0 and 1
    // The highest bit is set, so the number would be negative as a signed 32-bit integer. It has
    // to come back unchanged as an unsigned one.
    field.setFlag("/Ff", 0x80000001);
    field.setFlag("/Ff", 0);  // writes nothing
    field.setMK(*PDFDictionary::create());

    PL_HighlightMode mode{};
    EXPECT_EQ(field.getAcroformType(), FIELD_CHOICE);
    EXPECT_TRUE(field.getH(mode));
    EXPECT_EQ(mode, HIGHLIGHT_PUSH);
    float a = 0, b = 0, c = 0, d = 0;
    EXPECT_TRUE(field.getRect(a, b, c, d));
    // Comparing floats for equality works here because 3.5 and the whole numbers are exact in
    // binary, as is 0.5 below.
    EXPECT_EQ(std::tuple(a, b, c, d), std::tuple(1.0F, 2.0F, 3.5F, 4.0F));
    EXPECT_TRUE(field.getColor("/BG", a, b, c));
    EXPECT_EQ(std::tuple(a, b, c), std::tuple(1.0F, 0.5F, 0.0F));
    unsigned flags = 0;
    EXPECT_TRUE(field.getFlag("/Ff", flags));
    EXPECT_EQ(flags, 0x80000001);
    PDFDictionary* appearance = nullptr;
    field.getMK(appearance);
    EXPECT_TRUE(appearance);
    EXPECT_TRUE(field.getAcroformDic()->isModified());
}

// A file may hold anything under any key.
TEST(PDFAcroform, TakesEntriesOfOtherKindsAsMissing) {
    PDFDocument document;
    PDFAcroform field(dictionaryOf("<</FT(Sig)/H 1/Ff(x)/Rect[1 2(x)4]/C[1]/ByteRange[5 6]/MK[]/AP 1/A/x"
                                   "/Border<<>>/V 3/P 7>>"),
                      &document);
    // These start with values that a getter wouldn't choose as a default, so a write by a failing
    // getter shows.
    PL_AcroFormType type = FIELD_TEXT;
    PL_HighlightMode mode = HIGHLIGHT_OUTLINE;
    unsigned flag = 9;
    // All four getters run only because each one returns false; the first true would end the chain
    // and fail the test.
    EXPECT_FALSE(field.getFT(type) || field.getH(mode) || field.getFlag("/Ff", flag) ||
                 field.getFlag("/X", flag));
    EXPECT_EQ(std::tuple(type, mode, flag), std::tuple(FIELD_TEXT, HIGHLIGHT_OUTLINE, 9U));

    float a = 9, b = 9, c = 9, d = 9;
    // The third element is a string, so reading stops there. The first two arguments are already 1
    // and 2, the others keep their 9, and the 4 at the end is never used.
    EXPECT_FALSE(field.getRect(a, b, c, d));
    EXPECT_EQ(std::tuple(a, b, c, d), std::tuple(1.0F, 2.0F, 9.0F, 9.0F));
    EXPECT_FALSE(field.getColor("/C", a, b, c) || field.getColor("/X", a, b, c));
    long range[] = {9, 9, 9, 9};
    // With two numbers in the array, only the first two arguments are written.
    field.getByteRange(range[0], range[1], range[2], range[3]);
    EXPECT_EQ(std::tuple(range[0], range[1], range[2], range[3]), std::tuple(5, 6, 9, 9));

    for (const auto get :
         {&PDFAcroform::getMK, &PDFAcroform::getAP, &PDFAcroform::getAction, &PDFAcroform::getV}) {
        // The pointer begins with a real dictionary, so the check passes only if the getter sets
        // it to null itself.
        PDFDictionary* dictionary = field.getAcroformDic().get();
        (field.*get)(dictionary);
        EXPECT_EQ(dictionary, nullptr);
    }
    auto border = makeObject<PDFObjectArray>();
    field.getBorder(border);
    EXPECT_FALSE(border);
    field.getParent();
    EXPECT_EQ(field.getPageNo(), 0);
    std::ostringstream report;
    // /V is a number here. That is a value but no signature, so verifying must fail.
    EXPECT_FALSE(field.verifySignature(nullptr, 0, report));
}

// PDFAcroform, PDFAnnotation and PageResources make a new dictionary when they get null instead of one.
TEST(PDFAcroform, HandlesOnNothingBeginWithoutEntries) {
    PDFDocument document;
    // Null arrives in two ways, through the constructor and through setAcroformDic(). Both must
    // leave a field that can be read and written.
    PDFAcroform field(nullptr, &document), emptied(&document);
    emptied.setAcroformDic(nullptr);
    for (PDFAcroform* const each : {&field, &emptied}) {
        EXPECT_EQ(each->getAcroformType(), FIELD_UNKNOWN);
        EXPECT_EQ(each->getContents("/T"), nullptr);
        each->setFT(FIELD_TEXT);
        EXPECT_EQ(each->getAcroformType(), FIELD_TEXT);
    }
    PDFAnnotation annotation(nullptr, &document);
    annotation.setF(4);
    EXPECT_EQ(annotation.getAnnotDictionary()->size(), 1);
    PageResources resources(&document, nullptr);
    // The document is empty, so this reference leads nowhere. addFont() still has to accept it and
    // give it a name.
    const auto font = makeObject<PDFIndirect>(7U, 0U, &document);
    EXPECT_EQ(resources.addFont("/F", font.get()), "/F0");
    EXPECT_EQ(resources.getResources()->size(), 2);
}

TEST(PDFAcroform, FollowsReferencesToAnEnd) {
    PdfBuilder builder = PdfBuilder::withPages(1);
    builder.objects[10] = "<</A 11 0 R/B 12 0 R/C 13 0 R/Rect[1 14 0 R 3 4]>>";
    builder.objects[14] = "2.5";
    builder.objects[11] = "12 0 R";
    builder.objects[12] = "(end)";
    builder.objects[13] = "13 0 R";
    std::istringstream source(builder.build());
    PDFDocument document;
    ASSERT_EQ(document.load(source), LOAD_DONE);
    const auto reference = makeObject<PDFIndirect>(10U, 0U, &document);
    const PDFSmartPtr<PDFDictionary> dictionary(document.parseIndirectObj(reference.get()));
    PDFAcroform field(dictionary, &document), withoutDocument(dictionary, nullptr);
    ASSERT_TRUE(objectAs<PDFString>(field.getContents("/A")));
    // /A takes two steps, from 11 to 12, and /B takes one. Both end at the same object, not at two
    // equal copies.
    EXPECT_EQ(field.getContents("/A"), field.getContents("/B"));
    // Object 13 refers to itself, so following it has no end and must give null.
    EXPECT_EQ(field.getContents("/C"), nullptr);
    EXPECT_EQ(field.getContents(nullptr), nullptr);
    float x1 = 0, y1 = 0, x2 = 0, y2 = 0;
    EXPECT_TRUE(field.getRect(x1, y1, x2, y2));
    EXPECT_EQ(std::tuple(x1, y1, x2, y2), std::tuple(1.0F, 2.5F, 3.0F, 4.0F));
    EXPECT_EQ(withoutDocument.getContents("/A"), field.getContents("/A"));  // references know their document

    // Added objects may form a circle, too.
    const auto inner = makeObject<PDFIndirect>();
    // The number is known only after adding the object, so the reference is filled in afterwards.
    // It then points to the object that holds it.
    const auto circle = document.addObject(inner.get());
    inner->setValue(circle->getNumber(), 0);
    field.setContents("/D", circle.get());
    EXPECT_EQ(field.getContents("/D"), nullptr);
}

// A field without a value isn't signed, and verifying it succeeds. Verifying fails when the value exists, but
// can't be read or is no signature.
TEST(PDFAcroform, TellsAnUnreadableSignatureFromNone) {
    PdfBuilder builder = PdfBuilder::withPages(1);
    builder.objects[10] = ")";
    builder.objects[11] = "null";
    std::istringstream source(builder.build());
    PDFDocument document;
    ASSERT_EQ(document.load(source), LOAD_DONE);
    // A reference to null or to a missing object counts as no value. Object 10 can't be parsed,
    // and object 1 is the catalog, a dictionary that isn't a signature, so these two must fail.
    for (const auto& [value, accepted] : {std::pair("", true),
                                          {"/V null", true},
                                          {"/V 11 0 R", true},
                                          {"/V 99 0 R", true},
                                          {"/V 10 0 R", false},
                                          {"/V 1 0 R", false}}) {
        SCOPED_TRACE(value);
        PDFAcroform field(dictionaryOf(std::string("<<") + value + ">>"), &document);
        std::ostringstream report;
        EXPECT_EQ(field.verifySignature(nullptr, 0, report), accepted);
    }
}
