#include "pdfbase/object/dictionary.h"

#include <gtest/gtest.h>

#include "pdfbase/object/array.h"
#include "pdfbase/object/reference.h"

using namespace PDF_Base;

TEST(Dictionary, StoringIsNoEdit) {
    PDFDictionary dictionary;
    dictionary.store("/A", new PDFNumeric(1));
    dictionary.store("/A", nullptr);
    EXPECT_FALSE(dictionary.isModified());
    EXPECT_EQ(dictionary.size(), 0);

    dictionary.remove("/A");
    EXPECT_FALSE(dictionary.isModified());
    dictionary.setValue("/A", 0);
    EXPECT_TRUE(dictionary.isModified());
    dictionary.store("/B", new PDFNull);
    EXPECT_TRUE(dictionary.isModified());
    dictionary.setValue("/C", new PDFNull, false);
    EXPECT_FALSE(dictionary.isModified());
    dictionary.setValue("/C", nullptr, true);
    EXPECT_TRUE(dictionary.isModified());
    EXPECT_EQ(dictionary.getValueOf("/C"), nullptr);
}

TEST(Dictionary, Merges) {
    PDFDictionary target, other;
    target.setValue("/A", 1);
    other.setValue("/A", 2);
    target.setModified(false);
    target.mergeDifferent(other);
    EXPECT_FALSE(target.isModified());
    target.merge(other);
    EXPECT_TRUE(target.isModified());
    EXPECT_EQ(numberIn(target.getValueOf("/A"))->getInt(), 1);

    other.setValue("/B", "/Name", true);
    target.setModified(false);
    target.mergeDifferent(other);
    EXPECT_TRUE(target.isModified());
    EXPECT_EQ(target.getValueOf("/B"), other.getValueOf("/B"));
}

TEST(Dictionary, IsVisitedInTheOrderOfNames) {
    PDFDictionary dictionary(PDFName("/Catalog"));
    dictionary.setValue("/Pages", "text", false);
    EXPECT_EQ(dictionary.getObjValue(0), dictionary.getValueOf("/Pages"));
    EXPECT_EQ(dictionary.getObjValue(2), nullptr);
    EXPECT_EQ(dictionary.getObjValue(-1), nullptr);
    EXPECT_EQ(dictionary.getValueOf("Type"), nullptr);
    EXPECT_TRUE(dictionary.isType("/Catalog"));
    EXPECT_TRUE(dictionary.isType(OBJ_DICTIONARY));
}

TEST(Dictionary, DeepClonesArePlainAndOwnTheirValues) {
    struct Page : PDFDictionary {};
    const auto page = makeObject<Page>();
    const auto kids = makeObject<PDFObjectArray>();
    kids->elements = {makeObject<PDFNumeric>(1), nullptr};
    page->put("/Kids", kids);
    page->put("/Parent", new PDFIndirect(3, 0, nullptr));
    page->put("/Box", new PDFRect(1, 2, 3, 4));
    const auto numbers = makeObject<PDFIntArray>();
    appendTo(*numbers, 5);
    page->put("/W", numbers);
    EXPECT_EQ(page->clone(false).get(), page.get());

    const PDFSmartPtr<PDFDictionary> copy(page->clone(true).get());
    EXPECT_EQ(dynamic_cast<Page*>(copy.get()), nullptr);
    EXPECT_TRUE(copy->isModified());
    EXPECT_EQ(objectAs<PDFIndirect>(copy->getValueOf("/Parent"))->getNumber(), 3u);
    const auto* copiedKids = objectAs<PDFObjectArray>(copy->getValueOf("/Kids"));
    ASSERT_EQ(copiedKids->elements.size(), 2u);
    EXPECT_NE(copiedKids->elements[0], kids->elements[0]);
    const auto* box = objectAs<PDFArray<float>>(copy->getValueOf("/Box"));
    ASSERT_TRUE(box && box->isType(OBJ_REAL_ARRAY));
    EXPECT_EQ(box->elements, (std::vector<float>{1, 2, 3, 4}));
    EXPECT_EQ(objectAs<PDFArray<long>>(copy->getValueOf("/W"))->elements, std::vector<long>{5});
}
