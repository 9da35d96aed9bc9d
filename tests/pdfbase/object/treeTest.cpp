/*
 * Checks the object tree, its iterators and its operations on nodes and subtrees. Most tests build
 * the small tree from sample(), change it and compare a text form, and describe() checks the
 * sibling, parent and last child links while it writes that text. The last test applies thousands
 * of random operations to a tree and to nested vectors that serve as the model. Both number their
 * nodes in pre-order, so one position names the same node in each, and after each step text and
 * walks in both directions must agree.
 */
#include "pdfbase/object/tree.h"

#include <gtest/gtest.h>

#include <random>
#include <string>
#include <vector>

#include "pdfbase/object/scalars.h"

using namespace PDF_Base;

namespace {

PDFSmartPtr<PDFObject> item(int value) {
    return makeObject<PDFNumeric>(value);
}

int valueOf(const PDFTreeNodeTD* node) {
    return static_cast<int>(numberIn(node->object.get())->getInt());
}

// A tree as text, such as "1(2 3(4)) 5". Its links are checked in both directions.
std::string describe(const PDFTreeNodeTD* first, const PDFTreeNodeTD* previous, const PDFTreeNodeTD* parent) {
    std::string text;
    // A row of children ends with null, while the top row ends at a sentinel.
    for (const PDFTreeNodeTD* node = first; node && !node->isSentinel(); node = node->nextSibling) {
        EXPECT_EQ(node->prevSibling, previous);
        EXPECT_EQ(node->parent, parent);
        text += (text.empty() ? "" : " ") + std::to_string(valueOf(node));
        if (node->firstChild) {
            text += '(' + describe(node->firstChild, nullptr, node) + ')';
        }
        previous = node;
    }
    if (parent) {
        // After the loop `previous` is the last node of the row, or null if there was none.
        EXPECT_EQ(parent->lastChild, previous);
    }
    return text;
}

std::string describe(const PDFTree& tree) {
    // The end node also stands before the first root, so it is that root's previous sibling.
    const PDFTreeNodeTD* head = tree.end().getNode();
    return describe(head->nextSibling, head, nullptr);
}

PDFIterator at(const PDFTree& tree, unsigned position) {
    // Steps in pre-order, so positions 0 to 4 in the sample are the nodes 1, 2, 3, 4 and 5.
    PDFIterator it = tree.begin();
    it += position;
    return it;
}

// The tree 1(2 3(4)) 5.
PDFTree sample() {
    PDFTree tree(item(1));
    tree.appendChild(tree.begin(), item(2));
    PDFTreeNodeTD* three = tree.appendChild(tree.begin(), item(3));
    tree.appendChild({three, TREE_PRE_ORDER}, item(4));
    // Inserting before the end adds another root.
    tree.insert(tree.end(), item(5));
    return tree;
}

struct Model {
    int value;
    std::vector<Model> kids;
};

// Names a node by its row and index. Inserting into or erasing from that row can move or remove
// nodes, so places are good only until the model changes.
struct Place {
    std::vector<Model>* row;
    std::size_t index;
    Model& node() const { return (*row)[index]; }
};

void collect(std::vector<Model>& row, std::vector<Place>& places) {
    for (std::size_t i = 0; i < row.size(); ++i) {
        // A node is listed before its children, which is the order of the tree's own walk.
        places.push_back({&row, i});
        collect(row[i].kids, places);
    }
}

std::string describe(const std::vector<Model>& row) {
    std::string text;
    for (const Model& node : row) {
        text += (text.empty() ? "" : " ") + std::to_string(node.value);
        if (!node.kids.empty()) {
            text += '(' + describe(node.kids) + ')';
        }
    }
    return text;
}

}  // namespace

TEST(Tree, WalksAndCounts) {
    const PDFTree tree = sample();
    ASSERT_EQ(describe(tree), "1(2 3(4)) 5");
    EXPECT_EQ(tree.size(), 5);
    EXPECT_EQ(tree.childrenSize(tree.begin()), 2u);
    // The count starts at the given node: 2 for the node 2, but 1 for the node 3, the last in its
    // row.
    EXPECT_EQ(tree.siblingsSize(at(tree, 1)), 2u);
    EXPECT_EQ(tree.siblingsSize(at(tree, 2)), 1u);
    EXPECT_EQ(tree.index(at(tree, 4)), 1u);
    EXPECT_EQ(tree.getParent(at(tree, 3)), at(tree, 2).getNode());
    EXPECT_EQ(tree.nextSibling(at(tree, 4)), tree.end());
    // Behind the last child there is a null iterator, but behind the last root there is the end of
    // the tree.
    EXPECT_EQ(tree.nextSibling(at(tree, 2)), PDFIterator());
    EXPECT_EQ(tree.begin(at(tree, 1)), tree.end(at(tree, 1)));
    EXPECT_FALSE(tree.isValid(tree.end()));

    // `sibling` walks over the nodes 2 and 3 until it stands behind them. A copy of it that walks in
    // pre-order then begins at the node 5, which is the first node behind 2, 3 and everything below them.
    PDFIterator sibling(tree.begin(tree.begin()), TREE_SIBLINGS);
    int visited = 0;
    for (; sibling != tree.end(tree.begin()); ++sibling) {
        ++visited;
    }
    EXPECT_EQ(visited, 2);
    EXPECT_EQ(PDFIterator(sibling, TREE_PRE_ORDER), at(tree, 4));
    PDFIterator assigned;
    // Assignment takes over the place but not the way of walking, so this iterator stays in
    // pre-order and moves on to node 5.
    assigned = sibling;
    EXPECT_EQ(assigned, at(tree, 4));
    --sibling;
    EXPECT_EQ(sibling, at(tree, 2));

    PDFIterator skipping = tree.begin();
    // The next step passes over 2, 3 and 4.
    skipping.skipChildren();
    EXPECT_EQ(++skipping, at(tree, 4));
}

TEST(Tree, MovesNodes) {
    PDFTree tree = sample();
    // The last root has no next sibling to change places with, so it moves to the front.
    tree.swap(at(tree, 4));
    EXPECT_EQ(describe(tree), "5 1(2 3(4))");
    // Flattening node 3 puts its children right behind it in the same row.
    tree.flatten(at(tree, 3));
    EXPECT_EQ(describe(tree), "5 1(2 3 4)");
    tree.addChildren(tree.begin(), at(tree, 1));
    EXPECT_EQ(describe(tree), "5(2 3 4) 1");
    // Position 4 is now node 1. The range starts at node 3 and runs to the end of the children of
    // 5, so 3 and 4 move and 2 stays.
    tree.addChildren(at(tree, 4), at(tree, 2), tree.end(tree.begin()));
    EXPECT_EQ(describe(tree), "5(2) 1(3 4)");
    EXPECT_EQ(describe(tree.subtree(tree.begin(), at(tree, 2))), "5(2)");
    // Source and target are the same tree, so the range must be copied before the old nodes go. A
    // null end means the rest of the row.
    tree.subtree(tree, at(tree, 3), PDFIterator());
    EXPECT_EQ(describe(tree), "3 4");
}

TEST(Tree, ImpossibleOperationsChangeNothing) {
    PDFTree tree = sample();
    const std::string before = describe(tree);
    // A null iterator and the end of the tree both name no node, so each call has to refuse them.
    for (const PDFIterator& nowhere : {PDFIterator(), tree.end()}) {
        EXPECT_EQ(tree.appendChild(nowhere, item(9)), nullptr);
        EXPECT_EQ(tree.insertAfter(nowhere, item(9)), nullptr);
        EXPECT_EQ(tree.appendChild(tree.begin(), nowhere), nullptr);
        EXPECT_EQ(tree.flatten(nowhere), nullptr);
        EXPECT_EQ(tree.addChildren(nowhere, tree.begin()), nullptr);
        EXPECT_EQ(tree.getChild(nowhere, 0), PDFIterator());
        tree.erase(nowhere);
        tree.eraseChildren(nowhere);
        tree.swap(nowhere);
    }
    EXPECT_EQ(tree.insert(PDFIterator(), item(9)), nullptr);
    EXPECT_EQ(tree.getChild(tree.begin(), 2), PDFIterator());
    EXPECT_EQ(tree.addChildren(at(tree, 3), tree.begin()), nullptr);  // node 3 would be below itself
    // This range runs backwards: from node 3 its end, node 2, can't be reached.
    EXPECT_EQ(tree.addChildren(at(tree, 4), at(tree, 2), at(tree, 1)), nullptr);
    PDFIterator null;
    ++null;
    --null;
    // The tree is its own source here and mustn't be cleared before it is copied.
    const PDFTree& same = tree;
    tree = same;
    EXPECT_EQ(describe(tree), before);
}

// Copying, counting and destroying a chain of 100000 levels would exhaust the call stack if done
// by recursion.
TEST(Tree, DeepTreesNeedNoStack) {
    PDFTree tree(item(0));
    PDFIterator deepest = tree.begin();
    for (int level = 1; level < 100000; ++level) {
        deepest = PDFIterator(tree.appendChild(deepest, item(level)), TREE_PRE_ORDER);
    }
    PDFTree copy(tree);
    // Appends a copy of the whole tree below its own root. The source has to be fixed before the
    // copy is linked in, or it would contain itself. Twice 100000 nodes remain.
    copy.appendChild(copy.begin(), copy.begin());
    EXPECT_EQ(copy.size(), 200000);
}

TEST(Tree, BehavesLikeNestedVectors) {
    // The fixed seed gives the same operations in each run, so the step number in a failure
    // message is enough to find it again.
    std::mt19937 random(7);
    // The limit must not be 0, which is why an empty model is handled before the first use.
    const auto below = [&random](std::size_t limit) { return static_cast<std::size_t>(random() % limit); };
    PDFTree tree;
    std::vector<Model> model;
    for (int step = 0; step < 20000; ++step) {
        // Collected anew in each step, because the operation before may have moved the rows.
        std::vector<Place> places;
        collect(model, places);
        if (places.empty()) {
            tree.setRoot(item(step));
            model.push_back({step, {}});
            continue;
        }
        const std::size_t first = below(places.size()), second = below(places.size());
        const Place place = places[first], other = places[second];
        const PDFIterator it = at(tree, static_cast<unsigned>(first)),
                          from = at(tree, static_cast<unsigned>(second));
        // Offset 0 is the place of the node itself and 1 the place behind it. The iterator is made
        // at the call, after earlier changes to the row.
        const auto position = [&place](std::size_t offset) {
            return place.row->begin() + static_cast<std::ptrdiff_t>(place.index + offset);
        };
        // Copied before any change: the two places can overlap, and inserting into a row may move
        // the node that `other` names.
        const Model copy = other.node();
        // Above 60 nodes the step is an erase, which keeps the model small. Otherwise 0 to 9 pick
        // a case, and 10 goes to the default.
        switch (places.size() > 60 ? 0 : below(11)) {
            case 0:
                tree.erase(it);
                place.row->erase(position(0));
                break;
            case 1:
                tree.insert(it, item(step));
                place.row->insert(position(0), {step, {}});
                break;
            case 2:
                tree.insertAfter(it, item(step));
                place.row->insert(position(1), {step, {}});
                break;
            case 3:
                tree.appendChild(it, item(step));
                place.node().kids.push_back({step, {}});
                break;
            case 4:
                tree.appendChild(it, from);
                place.node().kids.push_back(copy);
                break;
            case 5:
                tree.insertSubtree(it, from);
                place.row->insert(position(0), copy);
                break;
            case 6:
                tree.insertAfterSubtree(it, from);
                place.row->insert(position(1), copy);
                break;
            case 7: {
                tree.flatten(it);
                // The children are taken out first, because the insertion can move the node that
                // owns them.
                const std::vector<Model> kids = std::exchange(place.node().kids, {});
                place.row->insert(position(1), kids.begin(), kids.end());
                break;
            }
            case 8:
                tree.swap(it);
                // A node changes places with its next sibling. The last root goes to the front
                // instead, and a last child stays where it is.
                if (place.index + 1 < place.row->size()) {
                    std::swap(place.node(), *position(1));
                } else if (place.row == &model) {
                    std::rotate(model.begin(), model.end() - 1, model.end());
                }
                break;
            case 9: {
                // The tree refuses this when the target lies below the node whose children move.
                std::vector<Place> inside;
                collect(other.node().kids, inside);
                // Nodes are compared by address, since copied subtrees repeat the same values. The
                // node `other` itself isn't in the list, so moving children to their own parent is
                // allowed.
                const bool refused = std::any_of(inside.begin(), inside.end(), [&place](const Place& p) {
                    return &p.node() == &place.node();
                });
                EXPECT_EQ(tree.addChildren(it, from) == nullptr, refused);
                if (!refused) {
                    // Target and source can be the same node, so its children are taken out before
                    // they are appended again.
                    const std::vector<Model> kids = std::exchange(other.node().kids, {});
                    place.node().kids.insert(place.node().kids.end(), kids.begin(), kids.end());
                }
                break;
            }
            default: {
                // Replaces the tree by an empty one and restores it from the copy, which has to
                // leave it equal to the model.
                const PDFTree copied(tree);
                tree = PDFTree();
                tree = copied;
            }
        }
        // Stops at the first difference, because later steps rely on equal positions in both.
        ASSERT_EQ(describe(tree), describe(model)) << "step " << step;

        std::vector<int> forwards, backwards;
        for (PDFIterator walk = tree.begin(); walk != tree.end(); ++walk) {
            forwards.push_back(valueOf(walk.getNode()));
        }
        // Stepping back from the end gives the last node in pre-order, and stepping back from the
        // first node gives the end again.
        for (PDFIterator walk = --tree.end(); walk != tree.end(); --walk) {
            backwards.push_back(valueOf(walk.getNode()));
        }
        // The earlier places may point into rows that this step has changed.
        places.clear();
        collect(model, places);
        std::vector<int> expected;
        for (const Place& p : places) {
            expected.push_back(p.node().value);
        }
        ASSERT_EQ(forwards, expected);
        ASSERT_EQ(backwards, std::vector<int>(expected.rbegin(), expected.rend()));
    }
}
