/*
 * Checks how objects are copied from one document into another, with all that they refer to. The
 * first test puts several values into an array of the target with putObject(), links the array to
 * the catalog and reads the saved files back. The second one takes a single PDFCommObject through
 * the same work: it gets an owner and a number, and treat() then makes the copy.
 */
#include "mergedFile.h"
#include "pdfbase/copy/commObject.h"
#include "pdfbase/object/entries.h"

using namespace PDF_Base;

TEST(PutObject, CopiesEachObjectOnce) {
    PdfBuilder pdf = textPages("A", 2);
    // Object 60 leads to a font, which is to be copied too, and by /Pg, /Dest and /Parent to the
    // pages around it, which are not. Object 62 is only a reference to object 61, so /Same names
    // one string in two ways.
    pdf.objects[60] =
        "<</Mark(shared)/Font 50 0 R/Pg[5 0 R]/Dest[5 0 R/Fit]/Parent 3 0 R/Numbers[1 2]"
        "/Same[61 0 R 62 0 R]>>";
    pdf.objects[61] = "(named twice)";
    pdf.objects[62] = "61 0 R";
    LoadedFile source(pdf.build());
    // Saved ahead of the copying, to show at the end that the source hasn't changed.
    const std::string before = saved(source.document, false);
    LoadedFile target(textPages("T", 1).build());
    const auto list = makeObject<PDFObjectArray>();
    const auto container = target.document.addObject(list.get());
    PDFIndirect shared(60, 0, &source.document);
    PDFIndirect font(50, 0, &source.document);
    PDFIndirect missing(99, 0, &source.document);
    const auto one = makeObject<PDFString>("one");
    const auto two = makeObject<PDFDictionary>();
    // A value held directly can contain references to the source as well, and they have to lead to
    // the copy in the target.
    two->put("/Two", shared.clone(true));
    // The array gets six elements: 0 and 2 are the same string, 3 and 4 the same reference, and 5
    // is the font that object 60 also uses.
    for (PDFObject* const value :
         std::vector<PDFObject*>{one.get(), two.get(), one.get(), &shared, &shared, &font}) {
        EXPECT_TRUE(target.document.putObject(container.get(), "", &source.document, value));
    }
    // Refused are a value that doesn't exist, a dictionary without a key, no container at all, and
    // a container that leads to nothing.
    EXPECT_FALSE(target.document.putObject(container.get(), "", &source.document, &missing));
    EXPECT_FALSE(target.document.putObject(target.document.getCatalog(), "", &source.document, &font));
    EXPECT_FALSE(target.document.putObject(nullptr, "/A", &source.document, &font));
    EXPECT_FALSE(target.document.putObject(&missing, "/A", &source.document, &font));
    // Here the target is its own source. The catalog now leads to the array, and the checks below
    // find it by /Test.
    EXPECT_TRUE(
        target.document.putObject(target.document.getCatalog(), "/Test", &target.document, container.get()));

    // An update between two full saves shows that no kind of save spoils the next one.
    for (const bool incremental : {false, true, false}) {
        const std::string file = saved(target.document, incremental);
        // The pages of the source must not come along with the object that refers to them.
        EXPECT_EQ(wordsOf(file), "T1 ");
        EXPECT_EQ(countOf(file, "(one)"), 1);
        EXPECT_EQ(countOf(file, "/Two"), 1);
        EXPECT_EQ(countOf(file, "(shared)"), 1);
        EXPECT_EQ(countOf(file, "(named twice)"), 1);
        // An update leaves the document's own font as it was written, without a blank in "/Type/Font". So
        // only the copied font is counted.
        EXPECT_EQ(countOf(file, "/Type /Font"), incremental ? 1 : 2);
        // A reference that only leads to the surroundings of the object, such as its /Parent, becomes null in
        // the copy.
        const std::string copy = objectWith(file, "(shared)");
        EXPECT_NE(copy.find("/Parent null"), std::string::npos) << copy;
        EXPECT_NE(copy.find("/Numbers [1 2 ]"), std::string::npos) << copy;
        LoadedFile result(file);
        const auto* const read = objectAs<PDFObjectArray>(
            result.document.getCatalog()->getParsedValueOf(&result.document, "/Test"));
        ASSERT_NE(read, nullptr);
        ASSERT_EQ(read->elements.size(), 6U);
        EXPECT_TRUE(isSameObject(read->elements[0].get(), read->elements[2].get()));
        EXPECT_TRUE(isSameObject(read->elements[3].get(), read->elements[4].get()));
        auto* const copied = objectAs<PDFDictionary>(followed(read->elements[3].get()));
        // The font was first copied as a part of object 60. The later call for the font itself has
        // to find that copy.
        EXPECT_TRUE(isSameObject(copied->getValueOf("/Font"), read->elements[5].get()));
    }
    // The date of the change may differ between the two saves, so only the text before it is
    // compared.
    const std::string after = saved(source.document, false);
    EXPECT_EQ(after.substr(0, after.find("/ModDate")), before.substr(0, before.find("/ModDate")));
}

// What putObject() does, step by step.
TEST(PutObject, InSteps) {
    LoadedFile source(textPages("A", 1).build());
    LoadedFile target(textPages("T", 1).build());
    PDFIndirect font(50, 0, &source.document);
    PDFCommObject object(&source.document, &font);
    EXPECT_EQ(object.getNewObjNo(), nullptr);
    object.setAddOwner(&target.document);
    EXPECT_FALSE(object.setNewObjNo(0, 0));
    EXPECT_FALSE(object.setNewObjNo(8'388'608, 0));  // readers take no higher number than 8,388,607
    EXPECT_TRUE(object.setNewObjNo(70, 0));
    EXPECT_STREQ(objectAs<PDFName>(object.getObject("/BaseFont", true))->getName(), "/Helvetica");
    // The object has number 70 already, so treat() doesn't use 60. It moves the next free number
    // to 71, past the one taken.
    long next = 60;
    ASSERT_TRUE(object.treat(next));
    EXPECT_EQ(next, 71);
    EXPECT_EQ(object.getNewObjNo()->getReference(), IndirectObj(70, 0));
    EXPECT_TRUE(object.treat(next));  // the object already has its number
    EXPECT_EQ(next, 71);
    PDFIndirect missing(99, 0, nullptr);
    EXPECT_FALSE(PDFCommObject(&source.document, &missing).treat(next));
    target.document.getCatalog()->put("/Test", object.getNewObjNo().get());
    for (const bool incremental : {true, false}) {
        const std::string file = saved(target.document, incremental);
        EXPECT_EQ(wordsOf(file), "T1 ");
        // The line end in front keeps a number such as 170 from matching.
        EXPECT_NE(file.find("\n70 0 obj"), std::string::npos);
    }
}
