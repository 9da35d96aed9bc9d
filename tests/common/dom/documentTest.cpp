/*
 * Loads documents from streams, strings and files, saves them again and compares the results. In
 * pull mode load() leaves most of the stream unread, and methods such as getFirstChild() read on
 * when they need more, while those ending in Fast look only at what is there. The stream must
 * therefore live until loading has ended, by reaching the end, by abort() or by an error. Other
 * tests cover derived documents that refuse nodes, threads that share one document, and failures
 * in loading and saving.
 */
#include <filesystem>
#include <sstream>
#include <thread>

#include "domTest.h"
#include "support/temporaryFolder.h"

using icu::UnicodeString;
using namespace TrelCommon;

namespace {

// Numbers the children in the attribute c, so a count of 1 gives <a><b c='0'><d/>text</b></a>.
std::string manyChildren(int count) {
    std::string text = "<a>";
    for (int i = 0; i < count; ++i) {
        text += "<b c='" + std::to_string(i) + "'><d/>text</b>";
    }
    return text + "</a>";
}

// Makes no elements named "none", and leaves out children named "no" and texts "no".
class PickyDocument : public LxDocument {
public:
    class Picky : public LxElement {
    public:
        Picky(PickyDocument* document, LxName name) : LxElement(document), name_(name) {}
        LxName getLocalName() const override { return name_; }
        // Returning null tells the loader that the child was left out, and its whole content is
        // then left out too.
        LxNode* appendChildEx(LxNode* child) override {
            return child->getLocalName().toString() == u"no" ? nullptr : appendChild(child);
        }
        LxNode* appendChildText(const UnicodeString& text) override {
            return text == u"no" ? nullptr : LxElement::appendChildText(text);
        }

    private:
        LxName name_;
    };
    using LxDocument::createElementNS;
    // The using declaration keeps the base class's other overloads visible, which this override
    // would hide.
    LxPtr<LxElement> createElementNS(LxName, LxName, LxName name) override {
        return name.toString() == u"none" ? nullptr : new Picky(this, name);
    }
};

}  // namespace

TEST_F(Dom, LoadsAndSavesWhatItHolds) {
    // In the second case the comments and the instruction are dropped, and the texts around them
    // join to "xy". In the third, the line feed has to be written as a character reference, since
    // a parser turns a plain one in an attribute into a space.
    const char* const cases[][2] = {
        {"<a>t<b c=''/>u</a>", "<a>t<b c=\"\"/>u</a>"},
        {"<?p?><!--c--><a><!--c-->x<?p?>y</a>", "<a>xy</a>"},
        {"<p:a xmlns:p='u' xmlns='v' p:b='&#10;'><c/></p:a>",
         "<p:a p:b=\"&#10;\" xmlns=\"v\" xmlns:p=\"u\"><c/></p:a>"},
    };
    for (const auto& [text, expected] : cases) {
        std::istringstream stream(text);
        document_.load(stream);
        EXPECT_EQ(xml(), expected);
        document_.loadXml(UnicodeString::fromUTF8(text));
        EXPECT_EQ(xml(), expected);
        EXPECT_TRUE(document_.isLoaded() && !document_.isLoading());
    }
    document_.loadXml(u"\n<a/>");
    // The xml() calls above emptied the generator. Once the serializer is dropped, the next save
    // uses one with the default generator again, so the comment reappears.
    document_.setSerializer(nullptr);
    EXPECT_EQ(utf8(document_.saveXml()), "<?xml version=\"1.0\" encoding=\"UTF-8\"?><!-- QuillMark --><a/>");
    std::ostringstream output;
    document_.getSerializer()->setGenerator({});
    document_.save(u"c", u"a", output, nullptr, u"shift_jis");
    document_.save(output, document_.getDocumentElement(), u"", u"p q");
    EXPECT_EQ(output.str(),
              "<?xml version=\"1.0\" encoding=\"Shift_JIS\"?><!--c--><!DOCTYPE a><a/>"
              "<?xml version=\"1.0\"?><?p q?><a/>");
    EXPECT_EQ(errorOf([&] { document_.closeDocumentElement(); }).substr(0, 4), "2062");
    output.str("");
    // Writes only the start of <a>. The two nodes saved next go straight to the output without
    // joining the tree, and closeDocumentElement() writes the end tag. Calling that without an
    // open element gives the error 2062, as checked above.
    document_.saveDocumentElement(output);
    document_.saveChildElement(document_.createTextNode(u"x").get());
    document_.saveChildElement(document_.createElement(name(u"b")).get());
    document_.closeDocumentElement();
    EXPECT_EQ(output.str(), "<?xml version=\"1.0\"?><a>x<b/></a>");
}

TEST_F(Dom, DerivedDocumentsChooseWhatIsLoaded) {
    PickyDocument document;
    // Both ways of loading must respect the refusals. <no> disappears together with x and <b/>,
    // the text "no" disappears from <b>, and "none" takes its text v with it.
    for (const bool pull : {false, true}) {
        document.setPullMode(pull);
        std::istringstream stream("<a><no>x<b/></no>u<b>no<c/></b><none>v</none><d/></a>");
        document.load(stream);
        EXPECT_EQ(utf8(document.saveXml(document.getDocumentElement())), "<a>u<b><c/></b><d/></a>");
    }
}

TEST_F(Dom, PullModeLoadsAsFarAsSomebodyLooks) {
    document_.setPullMode(true);
    std::istringstream stream("<a><b>x</b>y<c/></a>");
    document_.load(stream);
    EXPECT_FALSE(document_.hasChildNodesFast());
    LxElement* const a = document_.getDocumentElement();
    EXPECT_FALSE(a->hasChildNodesFast());
    EXPECT_TRUE(a->isLoading() && a->isLoaded());
    LxNode* const b = a->getFirstChild();
    EXPECT_EQ(document_.getLastLoadingNode(), b);
    // Only the start of <b> has been read so far, so the deep copy has to read the rest first to
    // contain x.
    const LxPtr<LxNode> copy = b->cloneNode(true);
    EXPECT_FALSE(copy->isLoading());
    EXPECT_TRUE(copy->isLoaded());
    EXPECT_EQ(copy->getFirstChild()->getText(), u"x");
    EXPECT_EQ(b->getNextSibling()->getText(), u"y");
    document_.abort();
    // By now b and y were read. After abort() the count covers just these two and doesn't read on
    // to <c/>.
    EXPECT_EQ(a->getChildNodeCount(), 2);

    std::istringstream again("<a><b>x</b>y<c/></a>");
    document_.load(again);
    EXPECT_EQ(document_.getLastChild()->getChildNodeCount(), 3);
    EXPECT_FALSE(document_.isLoading());
    EXPECT_EQ(document_.getLastLoadingNode(), nullptr);
    document_.loadXml(u"<a><b/></a>");
    // Pull mode is still on, but loadXml() reads the whole text at once, so even the Fast methods
    // find the children.
    EXPECT_TRUE(document_.getFirstChildFast()->hasChildNodesFast());
}

TEST_F(Dom, ProcessedNodesMayGo) {
    constexpr int count = 100000;
    document_.setPullMode(true);
    std::istringstream stream(manyChildren(count));
    document_.load(stream);
    LxElement* const a = document_.getDocumentElement();
    int next = 0;
    // Each child is removed before the next turn, so the first child is a new one every time, and
    // null means that the stream has ended.
    while (LxNode* child = a->getFirstChild()) {
        // Every third child is removed before its own children were read.
        const LxPtr<LxNode> held(child);
        if (next % 3 == 0) {
            a->removeChild(child);
            // The child has left the tree with its content unread. Its text must still arrive, and
            // the reading must then go on correctly with the next sibling.
            EXPECT_EQ(child->getInnerText(), u"text");
        }
        // The attribute holds the number of the child, so child 123 has a text of length 3.
        ASSERT_EQ(static_cast<LxElement*>(child)->getAttribute(name(u"c")).getTextValue()->length(),
                  static_cast<int>(std::to_string(next).size()));
        ++next;
        if (child->getParentNode()) {
            a->removeChild(child);
        }
    }
    EXPECT_EQ(next, count);
}

TEST_F(Dom, ThreadsLoadTogether) {
    constexpr int count = 5000;
    document_.setPullMode(true);
    std::istringstream stream(manyChildren(count));
    document_.load(stream);
    int found[2] = {};
    std::vector<std::thread> threads;
    for (int& result : found) {
        threads.emplace_back([this, &result] {
            // Both threads walk the same unfinished tree, so either of them may be the one that
            // reads the next node for both. The results need no lock, because each thread writes
            // its own element of found and they are read after the joins.
            for (const LxNode* child = document_.getDocumentElement()->getFirstChild(); child;
                 child = child->getNextSibling()) {
                result += child->getFirstChild()->getNextSibling()->getText() == u"text" ? 1 : 0;
            }
        });
    }
    for (std::thread& thread : threads) {
        thread.join();
    }
    EXPECT_EQ(found[0], count);
    EXPECT_EQ(found[1], count);
}

TEST_F(Dom, FailuresLeaveWhatWasThere) {
    EXPECT_EQ(errorOf([&] { document_.loadXml(u"<a><b>"); }).substr(0, 4), "6145");
    // The elements read before the error stay in the document, and <a> still counts as loading
    // because its end never came.
    EXPECT_TRUE(document_.getFirstChildFast()->isLoading());

    // After a failure nothing more is read, since the stream may be gone.
    const UnicodeString refused = u"<!DOCTYPE a [<!ENTITY e SYSTEM 'x'>]><a>&e;<b/></a>";
    EXPECT_EQ(errorOf([&] { document_.loadXml(refused); }).substr(0, 4), "4099");
    EXPECT_EQ(document_.getLastChild()->getChildNodeCount(), 0);
    document_.setPullMode(true);
    std::istringstream stream("<a><b/></a>");
    document_.load(stream);
    EXPECT_TRUE(document_.getDocumentElement());
    // The empty stream is destroyed when the lambda ends. The old <a> must survive the failed
    // load, and counting its children must not read any further, so its unread <b/> is not found.
    EXPECT_EQ(errorOf([&] {
                  std::istringstream empty;
                  document_.load(empty);
              }).substr(0, 4),
              "4100");
    EXPECT_EQ(document_.getDocumentElement()->getChildNodeCount(), 0);
    document_.setPullMode(false);

    LxElement& a = root(u"<a><b/></a>");
    TemporaryFolder folder;
    const UnicodeString path = UnicodeString::fromUTF8(folder.file("a.xml"));
    document_.save(path);
    const std::string old = readFile(folder.file("a.xml"));
    // An attribute among the children cannot be saved.
    const LxPtr<LxAttr> attribute = document_.createAttribute(name(u"x"));
    a.appendChild(attribute.get());
    // Keeps the old serializer alive, so that a new one can't get the same address and make the
    // comparison below meaningless.
    const LxPtr<LxXmlSerializer> before(document_.getSerializer());
    EXPECT_EQ(errorOf([&] { document_.save(path); }), "2066 LxDocument::doSave: Unsupported node type.");
    EXPECT_NE(document_.getSerializer(), before.get());
    // The failed save must leave the old content in place and no second file in the folder.
    EXPECT_EQ(readFile(folder.file("a.xml")), old);
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.path()), {}), 1);
    a.removeChild(attribute.get());
    // On Linux this device can be opened, but writing to it fails as if the disk were full.
    EXPECT_EQ(errorOf([&] { document_.save(u"/dev/full"); }).substr(0, 4), "4103");

    document_.load(path);
    EXPECT_EQ(document_.getDocumentUri(), path);
    EXPECT_EQ(xml(), "<a><b/></a>");
}

// Texts are kept, scanned and converted in blocks. So a fault may depend on the length of a text, and on the
// place of a special character in it.
TEST_F(Dom, TextsOfEveryLengthComeBack) {
    LxElement& a = root(u"<a b=''>-</a>");
    LxDocument again;
    for (const char16_t special : u"-<&\"\n\u00E9\u65E5") {
        // The loop over the literal also meets its closing zero, which is skipped here. For the 7
        // real characters, lengths 1 to 35 with every place make 630 texts each, 4410 in all.
        for (int length = 1; special != 0 && length < 36; ++length) {
            for (int place = 0; place < length; ++place) {
                UnicodeString text;
                for (int i = 0; i < length; ++i) {
                    // Length 4 and place 2 with "<" give "ab<d".
                    text += i == place ? special : static_cast<char16_t>(u'a' + i % 26);
                }
                a.getFirstChild()->setText(text);
                a.setAttribute(name(u"b"), text);
                ASSERT_EQ(a.getFirstChild()->getText(), text);
                again.loadXml(document_.saveXml());
                const LxElement& copy = *again.getDocumentElement();
                ASSERT_EQ(copy.getInnerText(), text);
                ASSERT_EQ(copy.getAttribute(name(u"b")).toString(), text);
            }
        }
    }
    // Half of a surrogate pair. An XML file can't contain it, but a node keeps it.
    const UnicodeString half(u'\xD800');
    a.getFirstChild()->setText(half);
    EXPECT_EQ(a.getFirstChild()->getText(), half);
}
