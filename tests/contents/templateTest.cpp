/*
 * Checks how templates turn into PDF objects and what ends up in those objects. The object is made
 * when its reference is first asked for, through onMakeObjectEvent(), and is kept from then on. A
 * plain template has no object, while a DrawnForm becomes a form stream with its drawing, its box
 * and its resources. fillForm() takes the other way and puts a drawing into a stream that already
 * exists.
 */
#include <gtest/gtest.h>

#include <sstream>
#include <stdexcept>

#include "contents/drawnForm.h"
#include "pdfbase/document/document.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/stream.h"

using namespace PDF_Base;

namespace {

std::string contentOf(const PDFStream& stream) {
    const auto bytes = stream.bytes();
    return std::string(bytes.begin(), bytes.end());
}

// A template that asks for its own reference while its object is made.
class Counting : public PDFTemplate {
public:
    using PDFTemplate::PDFTemplate;
    int made = 0;
    int failures = 0;

protected:
    void onMakeObjectEvent() override {
        // The number drops with each call, so failures = 1 makes the first call throw and lets the
        // second one through.
        if (failures-- > 0) {
            throw std::runtime_error("not yet");
        }
        ++made;
        // The reference is still empty here. Asking for it has to return at once, because another
        // run of onMakeObjectEvent() would ask again without end.
        EXPECT_EQ(getIndirectReference().getNumber(), 0U);
        setIndirectReference(*getDocument()->addObject(new PDFDictionary));
    }
};

TEST(Template, makesItsObjectOnce) {
    PDFDocument document;
    Counting object(&document);
    object.failures = 1;
    EXPECT_THROW(object.getIndirectReference(), std::runtime_error);
    // The exception before this must not count as a finished object, so the event runs again and
    // now gives a real number.
    const unsigned number = object.getIndirectReference().getNumber();
    EXPECT_NE(number, 0U);
    EXPECT_EQ(object.getIndirectReference().getNumber(), number);
    EXPECT_EQ(object.made, 1);
    EXPECT_EQ(object.showImport(), "/Im0");
    EXPECT_EQ(object.showImport(), "/Im0");
}

TEST(Template, hasNoObjectByItself) {
    PDFDocument document;
    PDFTemplate plain(&document);
    EXPECT_EQ(plain.getIndirectReference().getReference(), IndirectObj());
    EXPECT_EQ(plain.showImport(), "/Im0");
    EXPECT_EQ(plain.getType(), 0);
    EXPECT_EQ(plain.getOriginWidth() + plain.getOriginHeight(), 0);
    plain.beginVariableText();
    plain.endVariableText();
    EXPECT_EQ(plain.getInternalBuffer().toString(), " /Tx BMC  EMC ");
}

TEST(Template, cutsItsSizeToWholeNumbers) {
    PDFTemplate plain(nullptr);
    // The width is 100.9 - 0.5 = 100.4, which is cut to 100. The size needs no document.
    plain.setBoundingBox(Rectangle(0.5F, 0, 100.9F, 50.2F, 0));
    EXPECT_EQ(plain.getWidth(), 100);
    EXPECT_EQ(plain.getHeight(), 50);
    // The left and right edges are swapped, and the width is still 100, not -100.
    plain.setBoundingBox(Rectangle(100, 0, 0, 0, 0));
    EXPECT_EQ(plain.getWidth(), 100);
    plain.setBoundingBox(Rectangle(50, 20, 60, 30, 0));
    // setWidth() leaves the height alone, which stays at 30 - 20 = 10.
    plain.setWidth(200);
    EXPECT_EQ(plain.getWidth(), 200);
    EXPECT_EQ(plain.getHeight(), 10);
}

TEST(DrawnForm, becomesAFormWithItsDrawingAndResources) {
    PDFDocument document;
    DrawnForm form(&document);
    form.setBoundingBox(Rectangle(1, 2, 30.5F, 40, 0));
    form.rectangle(1, 2, 3, 4);
    form.fill();
    form.saveState();
    // A saveState() without its restoreState() keeps the form from being finished. The failed
    // attempt leaves the drawing as it was, so the same form works once the state is restored.
    EXPECT_THROW(form.getIndirectReference(), std::runtime_error);
    form.restoreState();

    PDFIndirect reference = form.getIndirectReference();
    auto* const stream = objectAs<PDFStream>(reference.parse(&document));
    ASSERT_TRUE(stream);
    EXPECT_EQ(contentOf(*stream), " 1  2  3  4  re\n f\n q\n Q\n");
    PDFDictionary& entries = *stream->getParam();
    EXPECT_TRUE(entries.isType(PDFName("/XObject")));
    EXPECT_EQ(*objectAs<PDFName>(entries.getValueOf("/Subtype")), "/Form");
    EXPECT_EQ(numbersOf(&entries, "/BBox"), (std::vector<float>{1, 2, 30.5F, 40}));
    EXPECT_EQ(entries.getValueOf("/Resources"), form.getPageResources()->getResources());
    EXPECT_THROW(DrawnForm(nullptr).getIndirectReference(), std::runtime_error);
}

TEST(FillForm, replacesWhatAStreamHeld) {
    PDFDocument document;
    PDFTemplate drawing(&document);
    drawing.fill();
    const auto stream = makeObject<PDFStream>(new PDFDictionary);
    stream->put("/Filter", new PDFName("/FlateDecode"));
    stream->put("/DecodeParms", new PDFDictionary);
    stream->put("/Matrix", new PDFRect(0, 0, 0, 0));
    // The new bytes are not compressed, so the entries that tell how to decode the old ones have
    // to go. Other entries, such as /Matrix, stay.
    fillForm(drawing, *stream);
    EXPECT_EQ(contentOf(*stream), " f\n");
    EXPECT_FALSE(stream->getParam()->getValueOf("/Filter"));
    EXPECT_FALSE(stream->getParam()->getValueOf("/DecodeParms"));
    EXPECT_TRUE(stream->getParam()->getValueOf("/Matrix"));
}

}  // namespace
