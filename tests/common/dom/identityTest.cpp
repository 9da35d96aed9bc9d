/*
 * Compares the type id, type name and isA() answers of one object from each of several DOM classes
 * with fixed values. The objects come from a small loaded document and from the create methods, so
 * variants that depend on how a node was made are included.
 */
#include "common/dom/LxNodeList.h"
#include "domTest.h"

using namespace TrelCommon;

// Programs compare these ids and names.
TEST_F(Dom, ClassesKeepTheirIds) {
    LxElement& a = root(u"<a xmlns:p='u' p:b='1' c='2'/>");
    // Gives an "Element", while the loaded <a> is an "ElementNS". Likewise the attribute p:b is an
    // "AttrNS" and c a plain "LxAttr".
    const LxPtr<LxElement> plain = document_.createElement(name(u"x"));
    const LxPtr<LxTextNode> text = document_.createTextNode({});
    const LxPtr<LxPINode> instruction = document_.createProcessingInstruction({});
    const LxPtr<LxDocumentFragment> fragment = document_.createDocumentFragment();
    const LxPtr<LxNodeList> children = a.getChildNodes();
    const LxPtr<LxNodeList> below = a.getDescendantNodes();
    const unsigned node = 0x74DC3393;
    struct {
        // These plain pointers own nothing, so the LxPtr variables above must live as long as the
        // table is used.
        const LxRCObject* object;
        unsigned id, parent;
        const char* name;
    } const cases[] = {
        {&document_, 0xF6B431AF, node, "LxDocument"},
        {&a, 0xC08077FC, 0xD31942AA, "ElementNS"},
        {plain.get(), 0xD27D366C, 0xD31942AA, "Element"},
        {a.getAttributeNode(name(u"c")), 0xC5B6A2E2, node, "LxAttr"},
        {a.getAttributeNode(name(u"p:b")), 0x8EEE55FD, 0xC5B6A2E2, "AttrNS"},
        {text.get(), 0x92151179, node, "LxTextNode"},
        {instruction.get(), 0x1A6FA3CF, 0x92151179, "LxPINode"},
        {fragment.get(), 0x319C59B1, node, "LxDocumentFragment"},
        {children.get(), 0xA76795D5, 0x316E063E, "ChildNodeList"},
        {below.get(), 0x9814666D, 0x316E063E, "TreeNodeList"},
        {a.getAttributes(), 0xF49D3AEA, 0x953D7483, "AttrNodeMap"},
        {document_.getParser(), 0x5C58F35A, 0x07416767, "XmlParserImpl"},
        {document_.getSerializer(), 0x5695E1FB, 0xB2E73DE2, "XmlSerializerImpl"},
    };
    for (const auto& expected : cases) {
        SCOPED_TRACE(expected.name);
        EXPECT_EQ(expected.object->getTypeID(), expected.id);
        EXPECT_EQ(utf8(expected.object->getTypeName()), expected.name);
        // Besides its own id and its parent's, each object must accept the two ids that come from
        // LxRCObject.
        for (const unsigned id : {expected.id, expected.parent, 0x90AF0240U, 0xA4EBD8C4U}) {
            EXPECT_TRUE(expected.object->isA(id)) << id;
        }
        EXPECT_FALSE(expected.object->isA(0x548EE986)) << "LxNodeIterable";
    }
}
