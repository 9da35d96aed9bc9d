/*
 * Sets, replaces and removes attributes, and checks the map in which an element keeps them.
 * Attributes are reached by plain name or by namespace and local name, and the tests compare the
 * map's answers with the saved XML. Others cover how prefixes find their namespace through the
 * parents, how colours and maps of values turn into text, and how the map behaves with many
 * entries or without its element.
 */
#include "common/dom/LxNodeList.h"
#include "common/values/LxNamedValue.h"
#include "common/values/LxUtil.h"
#include "domTest.h"

using namespace TrelCommon;

TEST_F(Dom, AttributesKeepTheirOrder) {
    LxElement& a = root(u"<a b='1' c='2' d='3'/>");
    // A name that exists gets the new value in its old place, and a new name goes to the end.
    a.setAttribute(name(u"b"), 4);
    a.setAttribute(name(u"e"), 5);
    EXPECT_EQ(xml(), "<a b=\"4\" c=\"2\" d=\"3\" e=\"5\"/>");
    const LxPtr<LxAttr> c = document_.createAttribute(name(u"c"));
    c->setText(u"new");
    // The new node takes the second place, and the node it replaces is returned with its old value
    // 2.
    EXPECT_EQ(a.setAttributeNode(c.get())->getText(), u"2");
    const LxPtr<LxAttr> e = document_.createAttribute(name(u"e"));
    // The map has let go of the replaced node, so the returned pointer is its only holder.
    EXPECT_EQ(a.setAttributeNode(e.get())->getRefCount(), 1);
    EXPECT_EQ(a.getAttributes()->getLastNode(), e.get());
    EXPECT_EQ(a.getAttributes()->item(1), c.get());
    EXPECT_EQ(a.getAttributes()->getPreviousNode(e.get())->getLocalName(), name(u"d"));
    a.removeAttribute(name(u"b"));
    // Removing a missing name does nothing, whereas removing a missing node returns null, as shown
    // below.
    a.removeAttribute(name(u"b"));
    EXPECT_EQ(a.removeAttributeNode(e.get()), e);
    EXPECT_FALSE(a.removeAttributeNode(e.get()));
    EXPECT_EQ(xml(), "<a c=\"new\" d=\"3\"/>");
    EXPECT_EQ(a.getAttribute(name(u"b")), LxValue());
    a.removeAttribute(name(u"c"));
    a.removeAttribute(name(u"d"));
    EXPECT_FALSE(a.hasAttributes());
    // A removed node is free again and can be added even after the map has become empty.
    a.setAttributeNode(e.get());
    EXPECT_EQ(e->getOwnerElement(), &a);
    EXPECT_EQ(a.getAttributes()->getLength(), 1);
}

TEST_F(Dom, RefusedAttributesChangeNothing) {
    LxElement& a = root(u"<a b='1'>t</a>");
    LxDocument other;
    const LxPtr<LxAttr> foreign = other.createAttribute(name(u"x"));
    // Each action must fail with exactly this code, source and message. The sources show that
    // setAttributeNode() and setAttributeNodeNS() leave their checks to the map.
    const std::pair<std::function<void()>, const char*> cases[] = {
        {[&] { a.setAttributeNode(nullptr); }, "2051 AttrNodeMap::setNamedItem: arg is null."},
        {[&] { a.setAttributeNodeNS(foreign.get()); },
         "2054 AttrNodeMap::setNamedItemNS: arg is created from a different document."},
        {[&] { a.getAttributes()->setNamedItem(a.getFirstChild()); },
         "2055 AttrNodeMap::setNamedItem: arg is not an LxAttr object."},
        {[&] { a.setAttributeNode(a.getAttributeNode(name(u"b"))); },
         "2056 AttrNodeMap::setNamedItem: arg is an LxAttr that is already an attribute of another LxElement "
         "object."},
        {[&] { a.removeAttributeNode(nullptr); }, "2051 LxElement::removeAttributeNode: oldAttr is null."},
    };
    for (const auto& [action, expected] : cases) {
        EXPECT_EQ(errorOf(action), expected);
        EXPECT_EQ(xml(), "<a b=\"1\">t</a>");
    }
}

TEST_F(Dom, NamespacesFollowTheDeclarations) {
    LxElement& a = root(u"<a xmlns:p='urn:1'><b xmlns:p='urn:2' xmlns='urn:3'/></a>");
    // Without a parent there is no declaration for the prefix p, so the namespace is empty until
    // the element is put below <a>.
    const LxPtr<LxElement> free = document_.createElement(name(u"p:q"));
    EXPECT_TRUE(free->getNamespaceUri().isEmpty());
    a.appendChild(free.get());
    EXPECT_EQ(free->getNamespaceUri(), name(u"urn:1"));
    // The copy has no parent, so it must keep the namespace valid at the time of copying. Moving
    // the original below <b> changes its namespace to urn:2, but not that of the copy.
    const LxPtr<LxNode> copy = free->cloneNode(false);
    LxNode* const b = a.getFirstChild();
    b->appendChild(free.get());
    EXPECT_EQ(free->getNamespaceUri(), name(u"urn:2"));
    EXPECT_EQ(copy->getNamespaceUri(), name(u"urn:1"));
    EXPECT_EQ(utf8(copy->getTypeName()), "ElementNS");

    EXPECT_EQ(free->lookupPrefix(name(u"urn:2")), name(u"p"));
    EXPECT_TRUE(free->lookupPrefix(name(u"urn:1")).isEmpty());  // in <b>, the prefix p means "urn:2"
    EXPECT_TRUE(free->isDefaultNamespace(name(u"urn:3")));
    EXPECT_FALSE(a.isDefaultNamespace(name(u"urn:3")));
    // The document itself has no declarations and answers with those of its document element.
    EXPECT_EQ(document_.lookupNamespaceUri(name(u"p")), name(u"urn:1"));

    free->setAttributeNS(name(u"n"), name(u"p:q"), 1);
    // Namespace n and local name q are the same as before, so this replaces the attribute and its
    // prefix instead of adding a second one.
    free->setAttributeNS(name(u"n"), name(u"r"), name(u"q"), 2);
    EXPECT_EQ(free->getAttributes()->getLength(), 1);
    EXPECT_EQ(free->getAttributes()->getFirstNode()->getNodeName(), name(u"r:q"));
    EXPECT_TRUE(free->hasAttributeNS(name(u"n"), name(u"q")));
}

TEST_F(Dom, CompoundValuesAndColoursAreWrittenAsTexts) {
    const LxPtr<LxNamedValueMap> space(new LxNamedValueMap);
    space->put(name(u"minimum"), 1);
    space->put(name(u"maximum"), 2);
    const LxColor ink(0x102030, u"ink", {0.5});
    // Inside <svg> a colour with a profile is written as its RGB value followed by icc-color,
    // elsewhere as rgb-icc alone. Without a profile it is the RGB value in both.
    for (const bool isSvg : {false, true}) {
        LxElement& a = root(isSvg ? u"<svg/>" : u"<a/>");
        a.setAttribute(name(u"s"), LxValue(space.get()));
        a.setAttribute(name(u"c"), ink);
        a.setAttribute(name(u"d"), LxColor(0x102030));
        a.setAttribute(name(u"none"), LxValue());
        a.setAttribute(name(u"empty"), UnicodeString());
        const std::string color = isSvg ? "#102030 icc-color(ink,0.5)" : "rgb-icc(ink,0.5)";
        // The map becomes one attribute for each entry, such as s.minimum. The attribute "none"
        // must not appear between d and empty, because an empty LxValue is not written, while an
        // empty text is.
        EXPECT_NE(xml().find(" s.minimum=\"1\" s.maximum=\"2\" c=\"" + color + "\" d=\"#102030\" empty=\"\""),
                  std::string::npos)
            << xml();
    }
}

TEST_F(Dom, ManyAttributesAreNoTrouble) {
    const LxPtr<LxElement> a = document_.createElement(name(u"a"));
    for (int round = 0; round < 2; ++round) {
        // The first round sets 100000 attributes to v0. The second sets 100000 >> 10 = 97 of them
        // to v1, which are x0 to x96, so the checks below look at both sides of that border.
        for (int i = 0; i < 100000 >> (10 * round); ++i) {
            a->setAttributeEx({}, {}, LxName(u"x" + LxUtil::toString(i)), u"v" + LxUtil::toString(round));
        }
    }
    EXPECT_EQ(a->getAttributes()->getLength(), 100000);
    EXPECT_EQ(a->getAttribute(name(u"x96")).toString(), u"v1");
    EXPECT_EQ(a->getAttribute(name(u"x97")).toString(), u"v0");

    // After most attributes were removed, a new one that is set twice exists only once.
    for (int i = 20; i < 100000; ++i) {
        a->removeAttribute(LxName(u"x" + LxUtil::toString(i)));
    }
    a->setAttributeNS({}, {}, name(u"late"), 1);
    a->setAttributeNS({}, {}, name(u"late"), 2);
    // x0 to x19 are left, and "late" makes 21.
    EXPECT_EQ(a->getAttributes()->getLength(), 21);

    // Attributes with the same local name in two namespaces are different attributes. The attribute "w:x9" is
    // set before the prefix "w" is declared. Even so, it is found in the namespace.
    const LxPtr<LxElement> b = document_.createElement(name(u"b"));
    for (const char16_t* space : {u"u", u"v"}) {
        for (int i = 0; i < 100000; ++i) {
            b->setAttributeEx(name(space), name(space), LxName(u"x" + LxUtil::toString(i)), space);
        }
    }
    EXPECT_EQ(b->getAttributes()->getLength(), 200000);
    // x9 exists in both namespaces, and its value is the name of the namespace it was set in.
    EXPECT_EQ(b->getAttributeNS(name(u"v"), name(u"x9")).toString(), u"v");
    b->setAttribute(name(u"w:x9"), 1);
    b->setAttribute(name(u"xmlns:w"), UnicodeString(u"w"));
    EXPECT_TRUE(b->hasAttributeNS(name(u"w"), name(u"x9")));
}

TEST_F(Dom, AMapMayOutliveItsElement) {
    LxPtr<LxElement> a = document_.createElement(name(u"a"));
    a->setAttribute(name(u"b"), 1);
    const LxPtr<LxNamedNodeMap> map(a->getAttributes());
    // The map stays, but its element is deleted. From then on it must act as empty when read and
    // refuse new attributes, without touching the deleted element.
    a = nullptr;
    EXPECT_EQ(map->getLength(), 0);
    EXPECT_EQ(map->getNamedItemNS({}, name(u"b")), nullptr);
    EXPECT_THROW(map->setNamedItem(document_.createAttribute(name(u"c")).get()), LxError);
}
