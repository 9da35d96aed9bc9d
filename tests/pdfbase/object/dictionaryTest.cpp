/*
 * Tests dictionaries and the helpers that read and write their entries. The first tests fix when a
 * dictionary counts as modified, how two are merged, in which order entries are visited and what a
 * deep clone copies. The last test puts values behind references in a document and reads them back
 * through typed helpers, which follow the references and return nothing if the kind does not fit.
 */
#include "pdfbase/object/dictionary.h"

#include <gtest/gtest.h>

#include "pdfbase/document/document.h"
#include "pdfbase/document/documentState.h"
#include "pdfbase/object/array.h"
#include "pdfbase/object/entries.h"

using namespace PDF_Base;

TEST(Dictionary, StoringIsNoEdit) {
    PDFDictionary dictionary;
    dictionary.store("/A", new PDFNumeric(1));
    // Storing null takes the entry away, so the size is 0 again. Even that is no edit.
    dictionary.store("/A", nullptr);
    EXPECT_FALSE(dictionary.isModified());
    EXPECT_EQ(dictionary.size(), 0);

    // Removing a key that is not there changes nothing and sets no flag.
    dictionary.remove("/A");
    EXPECT_FALSE(dictionary.isModified());
    dictionary.setValue("/A", 0);
    EXPECT_TRUE(dictionary.isModified());
    // store() leaves the flag as it is; it does not clear an earlier edit.
    dictionary.store("/B", new PDFNull);
    EXPECT_TRUE(dictionary.isModified());
    // The last argument becomes the new state of the flag, so false even clears the edit made
    // above.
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
    // Both have /A, with the values 1 and 2. An existing key is never overwritten, so nothing is
    // added and the flag stays clear. merge() keeps the 1 too, but sets the flag all the same.
    target.mergeDifferent(other);
    EXPECT_FALSE(target.isModified());
    target.merge(other);
    EXPECT_TRUE(target.isModified());
    EXPECT_EQ(numberIn(target.getValueOf("/A"))->getInt(), 1);

    other.setValue("/B", "/Name", true);
    target.setModified(false);
    target.mergeDifferent(other);
    EXPECT_TRUE(target.isModified());
    // The value is shared between the dictionaries, not copied.
    EXPECT_EQ(target.getValueOf("/B"), other.getValueOf("/B"));
}

TEST(Dictionary, IsVisitedInTheOrderOfNames) {
    PDFDictionary dictionary(PDFName("/Catalog"));
    dictionary.setValue("/Pages", "text", false);
    // The constructor has set /Type first, but /Pages comes before it in the order of names. With
    // two entries, the indexes 2 and -1 lie outside and give null.
    EXPECT_EQ(dictionary.getObjValue(0), dictionary.getValueOf("/Pages"));
    EXPECT_EQ(dictionary.getObjValue(2), nullptr);
    EXPECT_EQ(dictionary.getObjValue(-1), nullptr);
    // The slash is part of the key.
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
    // A shallow clone is the object itself.
    EXPECT_EQ(page->clone(false).get(), page.get());

    const PDFSmartPtr<PDFDictionary> copy(page->clone(true).get());
    // The copy is a plain dictionary, whatever class the original had, and it counts as modified
    // from the start.
    EXPECT_EQ(dynamic_cast<Page*>(copy.get()), nullptr);
    EXPECT_TRUE(copy->isModified());
    // The reference is copied as a reference. Following it would pull the parent into the copy.
    EXPECT_EQ(objectAs<PDFIndirect>(copy->getValueOf("/Parent"))->getNumber(), 3u);
    const auto* copiedKids = objectAs<PDFObjectArray>(copy->getValueOf("/Kids"));
    // The null element keeps its place, so the positions of the others don't shift.
    ASSERT_EQ(copiedKids->elements.size(), 2u);
    EXPECT_NE(copiedKids->elements[0], kids->elements[0]);
    // The rectangle comes back as an ordinary array of floats.
    const auto* box = objectAs<PDFArray<float>>(copy->getValueOf("/Box"));
    ASSERT_TRUE(box && box->isType(OBJ_REAL_ARRAY));
    EXPECT_EQ(box->elements, (std::vector<float>{1, 2, 3, 4}));
    EXPECT_EQ(objectAs<PDFArray<long>>(copy->getValueOf("/W"))->elements, std::vector<long>{5});
}

TEST(Entries, FollowReferencesAndTakeNothingOfAnotherKind) {
    PDFDocument document;
    PDFDictionary dictionary;
    // Adds each value to the document as an object of its own, so the dictionary holds only
    // references.
    const auto put = [&](const char* key, PDFObject* value) {
        dictionary.put(key, document.addObject(value).get());
    };
    put("/Number", new PDFNumeric(2.5F));
    put("/Name", new PDFName("/Page"));
    put("/Text", new PDFString(u"山"));
    // The value is already a reference, so /Chain leads to a reference that leads to the number.
    put("/Chain", dictionary.getValueOf("/Number"));
    putNumbers(dictionary, "/Rect", {1, 2, 3});
    // The array now mixes three direct numbers with a reference to the fourth, and numbersOf() has
    // to return all four.
    auto& numbers = *entry<PDFObjectArray>(&dictionary, "/Rect");
    storeIn(numbers, document.addObject(new PDFNumeric(4)).get());

    EXPECT_EQ(numberOf(&dictionary, "/Number", &document), 2.5);
    EXPECT_EQ(numberOf(&dictionary, "/Chain"), 2.5);
    EXPECT_EQ(integerOf(&dictionary, "/Number", &document), 2);
    EXPECT_EQ(nameOf(&dictionary, "/Name", &document), "/Page");
    EXPECT_EQ(textOf(&dictionary, "/Text", &document), u"山");
    EXPECT_EQ(numbersOf(&dictionary, "/Rect", &document), (std::vector<float>{1, 2, 3, 4}));

    EXPECT_EQ(numberOf(&dictionary, "/Name"), std::nullopt);
    EXPECT_EQ(nameOf(&dictionary, "/Text"), std::nullopt);
    EXPECT_EQ(textOf(&dictionary, "/None"), std::nullopt);
    EXPECT_EQ(numbersOf(&dictionary, "/Number"), std::nullopt);
    EXPECT_EQ(entry(nullptr, "/Number"), nullptr);
    EXPECT_EQ(entry<PDFDictionary>(&dictionary, "/Name"), nullptr);
    // One name among the numbers is enough to make the whole array unusable; no partial list is
    // returned.
    storeIn(numbers, new PDFName("/A"));
    EXPECT_EQ(numbersOf(&dictionary, "/Rect"), std::nullopt);

    // Nothing is found behind an object that refers to itself.
    const auto circle = document.addObject(new PDFNull);
    // Registers the reference as the object that it refers to, which closes the circle.
    document.getDocImpl()->source.objectMap[circle->getReference()] = circle;
    EXPECT_EQ(followed(circle.get()), nullptr);

    putText(dictionary, "/Date", "D:2026");
    putText(dictionary, "/Title", u"é");
    putName(dictionary, "/Type", "/Font");
    EXPECT_EQ(entry<PDFString>(&dictionary, "/Date")->bytes(), "D:2026");
    EXPECT_EQ(textOf(&dictionary, "/Title"), u"é");
    EXPECT_TRUE(dictionary.isType("/Font"));
    // Two dictionaries hold the same array. When the array is changed, the dictionary in which entry() has
    // found it counts as modified.
    PDFDictionary other;
    other.put("/Rect", &numbers);
    dictionary.setModified(false);
    appendTo(*entry<PDFObjectArray>(&dictionary, "/Rect"), new PDFNumeric(1));
    EXPECT_TRUE(dictionary.isModified());
}
