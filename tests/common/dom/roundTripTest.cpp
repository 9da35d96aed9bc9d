// The serializer saves 200 random trees, and loading the file has to give the same trees. The test also
// writes the trees in a simple way of its own. xmllint has to find both files equal, unless the serializer
// had to choose other prefixes.

#include <algorithm>
#include <random>

#include "common/dom/LxNodeList.h"
#include "domTest.h"
#include "support/runTool.h"
#include "support/temporaryFolder.h"

using icu::UnicodeString;
using namespace TrelCommon;

namespace {

// Builds each random tree twice in lockstep: as DOM nodes and as markup in `plain`. A value needed
// on both sides is drawn once and kept in a variable, so the two can't drift apart.
class RandomTrees {
public:
    // With `prefixesClash`, one prefix may stand for two namespaces. The serializer then has to choose other
    // prefixes, and writes something else than `plain`.
    RandomTrees(LxDocument& document, bool prefixesClash)
        : document_(document), prefixesClash_(prefixesClash) {}

    // Grows with every call of make(). It has no enclosing element and no namespace declarations,
    // so the caller has to wrap it in an element that declares p and q.
    std::string plain;

    // The start tag is written before the children and the end tag after them, so the recursion
    // puts the child markup in the right place. make(4) gives at most five levels of elements, as
    // depth 0 adds no children.
    LxPtr<LxElement> make(int depth) {
        const int space = pick(3);
        const LxName name = letter();
        const LxPtr<LxElement> element = document_.createElementNS(uri(space), prefix(space), name);
        plain += "<" + qualified(space, name);
        for (int i = pick(4); i > 0; --i) {
            const int attributeSpace = pick(3);
            const LxName attribute = letter();
            // Setting the same attribute again would replace it in the DOM, but `plain` would then
            // have it twice and not be well-formed.
            if (!element->hasAttributeNS(uri(attributeSpace), attribute)) {
                const UnicodeString value = text();
                element->setAttributeNS(uri(attributeSpace), prefix(attributeSpace), attribute, value);
                plain += " " + qualified(attributeSpace, attribute) + "='" + references(value) + "'";
            }
        }
        plain += ">";
        for (int i = depth > 0 ? pick(5) : 0; i > 0; --i) {
            // Text is added only in front of an element, so two text nodes are never neighbours. A
            // parser would join such neighbours into one node.
            if (pick(2) == 0) {
                const UnicodeString value = text();
                element->appendChild(document_.createTextNode(value).get());
                plain += references(value);
            }
            element->appendChild(make(depth - 1).get());
        }
        plain += "</" + qualified(space, name) + ">";
        return element;
    }

private:
    // Gives 0 to count - 1. `count` must not be 0.
    int pick(int count) { return static_cast<int>(random_() % static_cast<unsigned>(count)); }
    LxName letter() { return LxName(UnicodeString(u"abc"[pick(3)])); }
    static LxName uri(int space) { return space == 0 ? LxName() : LxName(space == 1 ? u"urn:1" : u"urn:2"); }
    LxName prefix(int space) {
        // Without a clash, namespace 1 gets p and namespace 2 gets q, as in qualified(). With a
        // clash, the prefix is drawn anew for each name, so p may stand for urn:2.
        return space == 0 ? LxName() : LxName(UnicodeString(u"pq"[prefixesClash_ ? pick(2) : space - 1]));
    }
    static std::string qualified(int space, LxName name) {
        std::string text = space == 0 ? "" : space == 1 ? "p:" : "q:";
        return name.toString().toUTF8String(text);
    }
    UnicodeString text() {
        // Has markup characters, white space that a parser changes unless it is escaped, and
        // characters that Shift_JIS lacks, such as U+00E9. The count has to match pick(10) below.
        static const char16_t* const pieces[] = {u"x",       u"]]>",    u"<&>'\"",     u"\n", u"\t",
                                                 u" \u6F22", u"\u00E9", u"\U00020BB7", u"\r", u"\u2028"};
        UnicodeString result;
        for (int i = 1 + pick(4); i > 0; --i) {
            result += pieces[pick(10)];
        }
        return result;
    }
    // Writes every character as a decimal reference, so no escaping rules are needed and a
    // carriage return survives parsing. The loop steps by code points: the surrogate pair of
    // U+20BB7 becomes the single reference &#134071;.
    static std::string references(const UnicodeString& text) {
        std::string result;
        for (std::int32_t i = 0; i < text.length(); i = text.moveIndex32(i, 1)) {
            result += "&#" + std::to_string(text.char32At(i)) + ";";
        }
        return result;
    }

    LxDocument& document_;
    bool prefixesClash_;
    // The fixed seed gives the same trees in every run.
    std::mt19937 random_{5};
};

// The node as text, with namespaces in place of prefixes, and with sorted attributes.
std::string describe(const LxNode& node) {
    std::string result;
    if (node.isText()) {
        return node.getText().toUTF8String(result);
    }
    // Gives for example {urn:1}a, whatever prefix the node has.
    const auto fullName = [](const LxNode& named) {
        std::string name = "{";
        named.getNamespaceUri().toString().toUTF8String(name) += "}";
        return named.getLocalName().toString().toUTF8String(name);
    };
    result = "<" + fullName(node);
    std::vector<std::string> attributes;
    for (LxNode* each = node.getAttributes()->getFirstNode(); each;
         each = node.getAttributes()->getNextNode(each)) {
        // Namespace declarations depend on the prefixes that the serializer chose, so they may
        // differ between equal trees.
        if (each->getNamespaceUri() != LxNameEnum::xmlnsNamespace) {
            std::string attribute = " " + fullName(*each) + "=";
            attributes.push_back(each->getText().toUTF8String(attribute));
        }
    }
    // The order of attributes has no meaning in XML.
    std::sort(attributes.begin(), attributes.end());
    for (const std::string& attribute : attributes) {
        result += attribute;
    }
    result += ">";
    for (const LxNode* child = node.getFirstChild(); child; child = child->getNextSibling()) {
        result += describe(*child);
    }
    // The end mark keeps a child apart from a following sibling.
    return result + "</>";
}

std::string canonical(const std::string& file) {
    // With --exc-c14n, xmllint puts each namespace declaration where it is needed, wherever the file has it.
    const ToolResult result = runTool({"xmllint", "--nonet", "--exc-c14n", file});
    EXPECT_EQ(result.exitCode, 0) << result.errors.substr(0, 1000);
    return result.output;
}

}  // namespace

TEST_F(Dom, SavedTreesComeBack) {
    TemporaryFolder folder;
    const std::string saved = folder.file("saved.xml"), plain = folder.file("plain.xml");
    document_.getSerializer()->setGenerator({});
    for (const bool prefixesClash : {false, true}) {
        LxElement& top = root(u"<top/>");
        RandomTrees trees(document_, prefixesClash);
        for (int i = 0; i < 200; ++i) {
            top.appendChild(trees.make(4).get());
        }
        writeFile(plain, "<top xmlns:p='urn:1' xmlns:q='urn:2'>" + trees.plain + "</top>");
        const std::string expected = canonical(plain);
        for (const char16_t* encoding : {u"UTF-8", u"Shift_JIS"}) {
            document_.save(UnicodeString::fromUTF8(saved), nullptr, encoding);
            // Canonical XML is UTF-8 but keeps prefixes. The Shift_JIS file can thus be compared
            // too, but a file with other prefixes can't.
            EXPECT_TRUE(prefixesClash || canonical(saved) == expected);
            LxDocument loaded;
            loaded.load(UnicodeString::fromUTF8(saved));
            EXPECT_TRUE(describe(*loaded.getDocumentElement()) == describe(top));
        }
    }
}
