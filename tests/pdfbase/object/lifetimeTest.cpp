/*
 * Checks how counted PDF objects live and die, and how a change to one reaches the containers
 * around it. Pointers from makeObject and containers both hold an object through its count, while
 * a value knows its container only through its parent link. A value can outlive that container, so
 * the link has to end with it. Most tests change one holder or flag and then read the counts,
 * parents and modified flags of the others. The last test covers the order of references and what
 * their copies take along.
 */
#include <gtest/gtest.h>

#include "pdfbase/object/array.h"
#include "pdfbase/object/dictionary.h"
#include "pdfbase/object/reference.h"

using namespace PDF_Base;

TEST(Lifetime, CountsHolders) {
    EXPECT_EQ((new PDFNull)->release(), -1);  // deletes the object, because nobody holds it

    const auto number = makeObject<PDFNumeric>(1);
    auto second = number;
    EXPECT_EQ(number->getRefCount(), 2);
    // Assigning the object that the pointer already holds has to leave the count at 2.
    second = number.get();
    EXPECT_EQ(number->getRefCount(), 2);
    // A shallow clone is the same object and a deep one is new. Both temporary holders are gone
    // after their statements, so the count is 2 again.
    EXPECT_EQ(number->clone(false).get(), number.get());
    EXPECT_NE(number->clone(true).get(), number.get());
    EXPECT_EQ(number->getRefCount(), 2);

    const PDFNumeric copy(*number);
    EXPECT_EQ(copy.getRefCount(), 0);
}

TEST(Lifetime, CheckedConversionsRefuseOtherKinds) {
    const auto real = makeObject<PDFNumeric>(1.5);
    auto integer = makeObject<PDFNumeric>(1);
    const auto held = integer;
    // The base pointer moves the check to run time. The refused assignment still gives up the old
    // object, which leaves `held` as its one holder.
    integer = static_cast<PDFObject*>(real.get());
    EXPECT_EQ(integer, nullptr);
    EXPECT_EQ(held->getRefCount(), 1);

    // A Page has the same object type as every dictionary, but other dictionaries aren't a Page.
    struct Page : PDFDictionary {};
    const PDFSmartPtr<PDFObject> page = makeObject<Page>(), plain = makeObject<PDFDictionary>();
    EXPECT_TRUE(PDFSmartPtr<PDFDictionary>(page.get()));
    EXPECT_TRUE(PDFSmartPtr<Page>(page.get()));
    EXPECT_FALSE(PDFSmartPtr<Page>(plain.get()));
}

TEST(Lifetime, ChildAssignedOverItsParent) {
    auto current = makeObject<PDFDictionary>();
    current->put("/Kid", makeObject<PDFDictionary>(PDFName("/Leaf")));
    // The parent holds the new value and loses its own last holder here, so the child must be held
    // before the parent is released.
    current = current->getValueOf("/Kid");
    ASSERT_TRUE(current);
    EXPECT_TRUE(current->isType("/Leaf"));
    EXPECT_EQ(current->getParent(), nullptr);
}

TEST(Lifetime, AValueMayReplaceItself) {
    PDFDictionary dictionary;
    dictionary.put("/A", new PDFName("/A"));
    dictionary.put("/A", dictionary.getValueOf("/A"));
    ASSERT_TRUE(dictionary.getValueOf("/A"));
    // The key here is the old value of the entry, which this call replaces.
    dictionary.put(*objectAs<PDFName>(dictionary.getValueOf("/A")), new PDFNumeric(1));
    EXPECT_TRUE(numberIn(dictionary.getValueOf("/A")));
}

TEST(Lifetime, ValuesOutliveTheirContainers) {
    const auto value = makeObject<PDFNumeric>(1), element = makeObject<PDFNumeric>(2);
    const auto survivor = makeObject<PDFDictionary>();
    {
        const auto first = makeObject<PDFDictionary>();
        const auto array = makeObject<PDFObjectArray>();
        survivor->put("/Shared", value);
        first->put("/Shared", value);
        storeIn(*array, element.get());
    }
    // The containers in the block are gone, so the mark must stay on the value and not follow a
    // link to a dead parent.
    value->setModified(true);
    element->setModified(true);
    EXPECT_TRUE(value->isModified());
    EXPECT_TRUE(element->isModified());

    survivor->setModified(false);
    // Fetching the value through the survivor links it to that dictionary again, so the mark now
    // arrives there.
    survivor->getParsedValueOf(nullptr, "/Shared")->setModified(true);
    EXPECT_TRUE(survivor->isModified());

    survivor->remove("/Shared");
    survivor->setModified(false);
    value->setModified(true);
    EXPECT_FALSE(survivor->isModified());
}

TEST(Lifetime, OnlyTheOutermostContainerIsMarked) {
    const auto top = makeObject<PDFDictionary>(), inner = makeObject<PDFDictionary>();
    const auto array = makeObject<PDFObjectArray>();
    const auto number = makeObject<PDFNumeric>(1);
    top->store("/Inner", inner.get());
    inner->store("/Kids", array.get());
    storeIn(*array, number.get());
    EXPECT_FALSE(top->isModified());

    // The mark climbs number, array, inner, top and is set on the last one alone.
    number->setModified(true);
    EXPECT_TRUE(top->isModified());
    EXPECT_FALSE(inner->isModified() || array->isModified() || number->isModified());

    top->setModified(false);
    // Unlike setModified, setValue marks the number itself and doesn't climb.
    number->setValue(2);
    EXPECT_TRUE(number->isModified());
    EXPECT_FALSE(top->isModified());

    appendTo(*array, new PDFNumeric(3));
    EXPECT_TRUE(top->setModified(true) && !top->setModified(false));
    insertInto(*array, 0, new PDFNumeric(0));
    EXPECT_TRUE(top->isModified());
    top->setModified(false);
    // Index 7 is behind the end, so nothing is erased or marked. The next call starts at 1 and is
    // cut off at the end, which leaves just the 0 at the front.
    eraseFrom(*array, 7);
    EXPECT_FALSE(top->isModified());
    eraseFrom(*array, 1, 9);
    EXPECT_TRUE(top->isModified());
    ASSERT_EQ(array->elements.size(), 1u);
    EXPECT_EQ(numberIn(array->elements[0].get())->getInt(), 0);
    EXPECT_EQ(number->getParent(), nullptr);
}

TEST(Reference, ComparesAndCopies) {
    EXPECT_LT(IndirectObj(1, 5), IndirectObj(2, 0));
    EXPECT_GT(IndirectObj(2, 1), IndirectObj(2, 0));
    // Numbers compare as unsigned: 2147483648 would be negative as a 32-bit int and sort first.
    EXPECT_GT(IndirectObj(2147483648u, 0), IndirectObj(1, 0));

    auto* const document = reinterpret_cast<PDFDocument*>(0x10);  // never followed
    const PDFIndirect source(5, 1, document);
    PDFIndirect target;
    // init takes over the number and generation but not the document, which the assignment below
    // does copy.
    target.init(source);
    EXPECT_EQ(target.getReference(), IndirectObj(5, 1));
    EXPECT_EQ(target.getDoc(), nullptr);
    target = source;
    EXPECT_EQ(target.getDoc(), document);
    target.addRef();
    const PDFSmartPtr<PDFIndirect> clone(target.clone(false).get());
    EXPECT_NE(clone.get(), &target);
    EXPECT_EQ(clone->getDoc(), document);
}
