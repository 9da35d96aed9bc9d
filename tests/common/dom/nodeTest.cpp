/*
 * Changes trees by moving, replacing and removing nodes, and checks order, parents and reference
 * counts afterwards. Refused changes must throw and leave the XML as it was. Lists follow later
 * changes of the tree, and iterators walk it in both directions. A long random test repeats every
 * change on plain lists of numbers and compares the two, and the last test builds a tree so deep
 * that recursion would be a danger.
 */
#include <random>

#include "common/dom/LxNodeIterator.h"
#include "common/dom/LxTreeIterator.h"
#include "domTest.h"

using namespace TrelCommon;

TEST_F(Dom, RefusedChildrenChangeNothing) {
    LxElement& a = root(u"<a><b c='d'/><e/></a>");
    LxNode* const b = a.getFirstChild();
    LxNode* const e = a.getLastChild();
    LxAttr* const attribute = a.getChildNodeByName(name(u"b"))->isElementNode()
                                  ? static_cast<LxElement*>(b)->getAttributeNode(name(u"c"))
                                  : nullptr;
    LxDocument other;
    const LxPtr<LxElement> foreign = other.createElement(name(u"x"));
    const LxPtr<LxElement> free = document_.createElement(name(u"x"));
    // The source in a message may name another method than the one called: insertBefore() without
    // a reference child is passed on to appendChild(), so its error comes from there.
    const std::pair<std::function<void()>, const char*> cases[] = {
        {[&] { a.appendChild(nullptr); }, "2051 LxNode::appendChild: newChild is null."},
        {[&] { a.appendChild(foreign.get()); },
         "2054 LxNode::appendChild: newChild is created from a different document."},
        {[&] { a.appendChild(&a); }, "2067 LxNode::appendChild: newChild contains this node."},
        {[&] { b->appendChild(&a); }, "2067 LxNode::appendChild: newChild contains this node."},
        {[&] { attribute->appendChild(b); }, "2067 LxNode::appendChild: newChild contains this node."},
        {[&] { a.appendChild(attribute); },
         "2056 LxNode::appendChild: newChild is an LxAttr that is already an attribute of another LxElement "
         "object."},
        {[&] { a.insertBefore(nullptr, b); }, "2051 LxNode::insertBefore: newChild is null."},
        {[&] { b->insertBefore(free.get(), e); },
         "2057 LxNode::insertBefore: refChild is not a child of this node."},
        {[&] { b->appendChild(free.get())->insertBefore(&a, nullptr); },
         "2067 LxNode::appendChild: newChild contains this node."},
        {[&] { a.replaceChild(nullptr, b); }, "2051 LxNode::replaceChild: newChild is null."},
        {[&] { a.replaceChild(b, nullptr); }, "2051 LxNode::replaceChild: oldChild is null."},
        {[&] { b->replaceChild(free.get(), e); },
         "2057 LxNode::replaceChild: oldChild is not a child of this node."},
        {[&] { a.replaceChild(foreign.get(), e); },
         "2054 LxNode::replaceChild: newChild is created from a different document."},
        {[&] { a.removeChild(nullptr); }, "2051 LxNode::removeChild: oldChild is null."},
        {[&] { a.removeChild(free.get()); },
         "2057 LxNode::removeChild: oldChild is not a child of this node."},
        {[&] { a.setNodeValue(5); }, "2059 LxNode::setNodeValue: Cannot set a value on node type: ElementNS"},
        {[&] { document_.setNodeValue(5); },
         "2059 LxNode::setNodeValue: Cannot set a value on node type: LxDocument"},
    };
    for (const auto& [action, expected] : cases) {
        EXPECT_EQ(errorOf(action), expected);
        // One case puts this element below <b> before its second step fails. It has to be taken
        // out again, or the XML would differ here and in the cases after it.
        if (free->getParentNode()) {
            free->getParentNode()->removeChild(free.get());
        }
        EXPECT_EQ(xml(), "<a><b c=\"d\"/><e/></a>");
    }
}

TEST_F(Dom, MovedNodesKeepTheirReferences) {
    LxElement& a = root(u"<a><b/><c/><d/></a>");
    const LxPtr<LxNode> b(a.getFirstChild());
    EXPECT_EQ(a.appendChild(b.get()), b.get());
    // Inserting a node before itself, or replacing it with itself, must leave it in place and keep
    // its count.
    EXPECT_EQ(a.insertBefore(b.get(), b.get()), b.get());
    EXPECT_EQ(a.replaceChild(b.get(), b.get()), b);
    // One reference belongs to the variable b and one to the parent.
    EXPECT_EQ(b->getRefCount(), 2);
    EXPECT_EQ(xml(), "<a><c/><d/><b/></a>");
    // b moves from the end to the place of <c/>, which is returned, so b and d remain.
    EXPECT_EQ(a.replaceChild(b.get(), a.getFirstChild())->getLocalName(), name(u"c"));
    EXPECT_EQ(xml(), "<a><b/><d/></a>");
    a.removeChild(a.getLastChild());
    EXPECT_EQ(b->getNextSibling(), nullptr);
    EXPECT_EQ(b->getNextSiblingFast(), nullptr);
    a.removeAllChildNodes();
    EXPECT_EQ(b->getRefCount(), 1);
    EXPECT_EQ(b->getParentNode(), nullptr);
}

TEST_F(Dom, NodesKnowTheirPlace) {
    LxElement& a = root(u"<a><b><c/>text</b><d x='y'><e/></d></a>");
    LxNode* const b = a.getFirstChild();
    LxNode* const c = b->getFirstChild();
    LxNode* const d = a.getLastChild();
    LxNode* const e = d->getFirstChild();
    LxNode* const x = static_cast<LxElement*>(d)->getAttributeNode(name(u"x"));
    // Following means starting after the other node has ended. Since e lies inside d, neither
    // follows the other, and no node follows itself.
    EXPECT_TRUE(e->isFollowingOf(c) && c->isPrecedingOf(e) && d->isFollowingOf(c) && e->isFollowingOf(b));
    EXPECT_FALSE(e->isFollowingOf(d) || d->isFollowingOf(e) || c->isFollowingOf(e) || e->isFollowingOf(e));
    // An attribute counts as a descendant of its element, although it isn't among the children.
    EXPECT_TRUE(x->isDescendantOf(d) && x->isDescendantOf(&a));
    EXPECT_EQ(c->getCommonAncestorOrSelf(e), &a);
    EXPECT_EQ(c->getCommonAncestorOrSelf(b), b);
    // This method leaves out the two nodes themselves. Since b contains c, the nearest common node
    // is a, whichever of them is asked.
    EXPECT_EQ(c->getCommonAncestor(b), &a);
    EXPECT_EQ(b->getCommonAncestor(c), &a);
    EXPECT_EQ(a.getNodeDepth(), 0);
    // The document and its document element both have depth 0, so e below d below a has depth 2.
    EXPECT_EQ(document_.getNodeDepth(), 0);
    EXPECT_EQ(e->getNodeDepth(), 2);
    EXPECT_EQ(e->getAncestorByName(name(u"a")), &a);
    EXPECT_EQ(e->getAncestorByTypeID(LxDocument::getStaticTypeID()), &document_);
    EXPECT_EQ(b->getChildNodeCount(), 2);
    EXPECT_EQ(a.getInnerText(), u"text");
    // The document gives an empty text, although its element gives "text".
    EXPECT_TRUE(document_.getInnerText().isEmpty());
}

TEST_F(Dom, ListsAndIteratorsWalkInOrder) {
    LxElement& a = root(u"<a>t<p:b xmlns:p='u'/></a>");
    const auto lettersOf = [](const LxNode* node) {
        return node->isText() ? utf8(node->getText()) : utf8(node->getLocalName().toString());
    };
    // In the combined order an element comes at its start and at its end, even the empty <p:b>,
    // but a text comes once: a, t, b, b, a.
    struct {
        LxTreeIterator::TraversalOrder order;
        const char* nodes;
    } const cases[] = {
        {LxTreeIterator::PRE_ORDER, "atb"},
        {LxTreeIterator::POST_ORDER, "tba"},
        {LxTreeIterator::PRE_AND_POST_ORDER, "atbba"},
    };
    for (const auto& [order, expected] : cases) {
        std::string forwards, backwards;
        LxTreeIterator position(&a, nullptr, false, order);
        // Asking hasNextNode() first must not move the position, or letters would be missing.
        while (position.hasNextNode() && position.nextNode()) {
            forwards += lettersOf(position.getCurrentNode());
        }
        EXPECT_EQ(forwards, expected);
        position = LxTreeIterator(&a, nullptr, true, order);
        while (LxNode* node = position.previousNode()) {
            // Walking back from the end and adding each letter in front must give the same string
            // as walking forwards.
            backwards = lettersOf(node) + backwards;
        }
        EXPECT_EQ(backwards, expected);
    }

    // The search without a namespace compares local names, so "b" finds <p:b>, but "p:b" finds
    // nothing.
    EXPECT_EQ(a.getElementsByTagName(name(u"b"))->getLength(), 1);
    EXPECT_EQ(a.getElementsByTagName(name(u"p:b"))->getLength(), 0);
    EXPECT_EQ(a.getElementsByTagNameNS(name(u"u"), name(u"*"))->getLength(), 1);
    EXPECT_EQ(document_.getElementsByTagName(name(u"*"))->getLength(), 2);
    const LxPtr<LxNodeList> below = a.getDescendantNodes();
    const LxPtr<LxNodeList> children = a.getChildNodes();
    // Both lists were made before this change and must show the new element, which the tree keeps
    // when the temporary pointer is gone.
    a.appendChild(document_.createElement(name(u"c")).get());
    EXPECT_EQ(below->getLength(), 3);
    EXPECT_EQ(lettersOf(children->item(2)), "c");
    EXPECT_EQ(children->item(3), nullptr);
    EXPECT_EQ(children->item(-1), nullptr);
    EXPECT_EQ(lettersOf(below->getLastNode()), "c");

    LxNodeIterator position = a.getIterator();
    EXPECT_FALSE(position.hasPreviousNode());
    std::string nodes;
    while (LxNode* node = position.nextNode()) {
        nodes += lettersOf(node);
    }
    EXPECT_EQ(nodes, "tbc");
    // The position stands between nodes. After the last one was passed, going back gives that same
    // node again.
    EXPECT_EQ(lettersOf(position.previousNode()), "c");
    EXPECT_EQ(LxNodeIterator().nextNode(), nullptr);
}

TEST_F(Dom, AWalkEndsWhenItsNodeHasLeftTheTree) {
    LxElement& a = root(u"<a><b><c/></b><d/></a>");
    LxTreeIterator position(&a, nullptr, false, LxTreeIterator::PRE_ORDER);
    position.nextNode();
    const LxPtr<LxNode> b(position.nextNode());
    a.removeChild(b.get());
    // The position stands on b, which has left the tree. The walk must end here, giving neither c,
    // which left with b, nor d, which is still below a.
    EXPECT_EQ(position.nextNode(), nullptr);
    EXPECT_FALSE(position.hasNextNode());
}

// Makes the same random changes to a tree and to plain lists. Both must always have the same nodes in the
// same order.
TEST_F(Dom, ChangesGiveTheTreeThatTheyShould) {
    // The fixed seed gives the same steps in every run, so a failing step number can be
    // reproduced.
    std::mt19937 random(3);
    constexpr std::size_t count = 12;
    std::vector<LxPtr<LxElement>> nodes;
    // The entry for a node holds the numbers of its children in order. Node 0 is named a, node 11
    // is named l.
    std::vector<std::vector<std::size_t>> children(count);
    for (std::size_t i = 0; i < count; ++i) {
        nodes.push_back(document_.createElement(LxName(UnicodeString(static_cast<char16_t>(u'a' + i)))));
    }
    // A node contains itself here, because the tree also refuses to take a node as its own child.
    const std::function<bool(std::size_t, std::size_t)> contains = [&](std::size_t outer, std::size_t inner) {
        return outer == inner || std::any_of(children[outer].begin(), children[outer].end(),
                                             [&](std::size_t child) { return contains(child, inner); });
    };
    const std::function<std::string(std::size_t)> write = [&](std::size_t node) {
        const std::string letter(1, static_cast<char>('a' + node));
        std::string inner;
        for (const std::size_t child : children[node]) {
            inner += write(child);
        }
        return inner.empty() ? "<" + letter + "/>" : "<" + letter + ">" + inner + "</" + letter + ">";
    };
    for (int step = 0; step < 20000; ++step) {
        const std::size_t parent = random() % count, child = random() % count;
        std::vector<std::size_t>& list = children[parent];
        // A place equal to the size stands for the end of the list. Then there is no reference
        // node, and inserting means appending.
        const std::size_t place = random() % (list.size() + 1);
        LxNode* const at = place < list.size() ? nodes[list[place]].get() : nullptr;
        // The value count is not the number of any node, so the search below ends at list.end(),
        // where an appended child belongs.
        const std::size_t atChild = at ? list[place] : count;
        const int action = static_cast<int>(random() % 3);
        if (action == 0 && at) {
            nodes[parent]->removeChild(at);
            list.erase(list.begin() + static_cast<std::ptrdiff_t>(place));
            continue;
        }
        // The child is about to be erased from the lists, so its own place could no longer be
        // found.
        if (atChild == child) {
            continue;
        }
        // A node can't go below itself. The tree must throw, and the lists stay as they are.
        if (contains(child, parent)) {
            EXPECT_THROW(nodes[parent]->insertBefore(nodes[child].get(), at), LxError);
            continue;
        }
        for (auto& other : children) {
            // The tree takes a moved node from its old parent by itself, but the lists need this
            // step. It has to come before the search: in 3, 5, 7, moving 3 in front of 7 shifts 7
            // from place 2 to place 1.
            std::erase(other, child);
        }
        const auto position = std::find(list.begin(), list.end(), atChild);
        if (action == 1 && at) {
            nodes[parent]->replaceChild(nodes[child].get(), at);
            *position = child;
        } else {
            nodes[parent]->insertBefore(nodes[child].get(), at);
            list.insert(position, child);
        }
        ASSERT_EQ(xml(nodes[parent].get()), write(parent)) << "step " << step;
        const LxNode* back = nodes[parent]->getLastChild();
        // The XML shows the order from first to last, and this walk checks the links in the other
        // direction. After the first child, or at once for an empty list, it must arrive at null.
        for (std::size_t i = list.size(); i-- > 0; back = back->getPreviousSibling()) {
            ASSERT_EQ(back, nodes[list[i]].get());
        }
        ASSERT_EQ(back, nullptr);
    }
}

TEST_F(Dom, DepthNeedsNoStack) {
    // With a million levels, a method that called itself for each level would run out of stack.
    // Copying, saving and the final deletion of both trees all have to cope with this depth.
    constexpr int levels = 1000000;
    const LxPtr<LxElement> top = document_.createElement(name(u"a"));
    LxNode* node = top.get();
    for (int i = 1; i < levels; ++i) {
        // The new element is returned and becomes the next parent. The plain pointer stays valid
        // because the tree owns the element.
        node = node->appendChild(document_.createElement(name(u"a")).get());
    }
    const LxPtr<LxNode> copy = top->cloneNode(true);
    // Each level takes 7 characters for <a></a>, except the innermost <a/> with 4, which makes
    // 6999997.
    EXPECT_EQ(xml(copy.get()).size(), levels * 7U - 3);
}
