#pragma once

#include <atomic>
#include <iosfwd>
#include <vector>

#include "common/base/LxMutex.h"
#include "common/dom/LxElement.h"
#include "common/dom/LxTextNode.h"
#include "common/xml/LxXmlParser.h"
#include "common/xml/LxXmlSerializer.h"

namespace TrelCommon {

// The root of a tree. It makes the nodes of the tree, and must outlive them all. A document usually loads its
// XML completely. In pull mode, it loads only as much as the program asks for. The program can then remove
// the nodes that it has processed, so that even a very long document needs little memory. Comments,
// processing instructions and the DTD of the loaded XML don't become nodes. A document can save the whole
// tree at once, or one element after the other.
//
// The XML may name other files whose text belongs into it. By default, the parser opens only files that are
// in one folder or below it: the folder of the address that setBaseUri() has set, or else the folder of the
// loaded file. The feature LxXmlParser::IGNORE_EXTERNAL_DTD changes this.
class TRELCOMMON_EXPORT LxDocument : public LxNode {
public:
    TRELCOMMON_TYPE(LxDocument, LxNode, 0xF6B431AF)

    LxDocument();
    ~LxDocument() override;

    LxName getLocalName() const override { return LxNameEnum::documentNode; }
    LxNodeType getNodeType() const override { return DOCUMENT_NODE; }
    LxDocument* getOwnerDocument() const override { return nullptr; }

    virtual LxElement* getDocumentElement() const;  // null when there is none

    // A new node has no parent. Derived classes may override these functions to make nodes of their own
    // classes. A document that is being loaded calls createElementNS(namespaceUri, prefix, localName) for
    // each element. When the result is null, the element is left out with all that it contains.
    virtual LxPtr<LxElement> createElement(LxName qualifiedName);
    virtual LxPtr<LxElement> createElementNS(LxName namespaceUri, LxName prefix, LxName localName);
    virtual LxPtr<LxElement> createElementNS(LxName namespaceUri, LxName qualifiedName);
    virtual LxPtr<LxTextNode> createTextNode(const UnicodeString& text);
    virtual LxPtr<LxPINode> createProcessingInstruction(const UnicodeString& text);
    virtual LxPtr<LxDocumentFragment> createDocumentFragment();
    virtual LxPtr<LxAttr> createAttribute(LxName qualifiedName);
    virtual LxPtr<LxAttr> createAttributeNS(LxName namespaceUri, LxName prefix, LxName localName);
    virtual LxPtr<LxAttr> createAttributeNS(LxName namespaceUri, LxName qualifiedName);
    // Makes the node for a text that is being loaded. This class ignores `parent`, but a derived class may
    // use it.
    virtual LxPtr<LxNode> createTextNodeElement(const UnicodeString& text, LxNode* parent);

    // getBaseUri() returns the address that setBaseUri() has set. getDocumentUri() returns the address from
    // which the document was loaded. When one of these addresses is empty, both functions return the other.
    const UnicodeString& getBaseUri() const { return baseUri_.isEmpty() ? documentUri_ : baseUri_; }
    const UnicodeString& getDocumentUri() const { return documentUri_.isEmpty() ? baseUri_ : documentUri_; }
    void setBaseUri(const UnicodeString& uri) { baseUri_ = uri; }
    bool isBaseUriSpecified() const { return !baseUri_.isEmpty(); }

    bool getPullMode() const { return pullMode_; }
    void setPullMode(bool on) { pullMode_ = on; }

    // These functions load XML into `node`, or into the document when `node` is null. The old children are
    // removed first. In pull mode a stream must live until everything is loaded.
    void load(const UnicodeString& location, LxNode* node = nullptr);
    void load(std::istream& stream, LxNode* node = nullptr);
    void load();  // loads the input that the parser already has
    // Loads everything at once, also in pull mode.
    void loadXml(const UnicodeString& xml, LxNode* node = nullptr);
    LxNode* loadNextNode();  // null at the end, and after abort()
    LxNode* getLastLoadingNode() const { return lastLoadingNode_; }
    void abort();  // ends the loading

    LxXmlParser* getParser();
    void setParser(LxXmlParser* parser);  // null: a new one is made when it is needed
    LxXmlSerializer* getSerializer();
    void setSerializer(LxXmlSerializer* serializer);

    // Save a node, or the whole document when `node` is null. A file is replaced only when everything could
    // be written.
    void save(const UnicodeString& location, LxNode* node = nullptr, const UnicodeString& encoding = {},
              const UnicodeString& processingInstruction = {});
    void save(std::ostream& stream, LxNode* node = nullptr, const UnicodeString& encoding = {},
              const UnicodeString& processingInstruction = {});
    void save(const UnicodeString& comment, const UnicodeString& doctype, std::ostream& stream, LxNode* node,
              const UnicodeString& encoding);
    UnicodeString saveXml(LxNode* node = nullptr);

    // These functions save a document in pieces. saveDocumentElement() writes the start tag of the document
    // element. Each call of saveChildElement() then adds a node with all that it contains.
    // closeDocumentElement() writes the end tag and ends the output.
    void saveDocumentElement(const UnicodeString& location);
    void saveDocumentElement(std::ostream& stream);
    void saveChildElement(LxNode* node);
    void closeDocumentElement();

private:
    friend class LxNode;
    friend class LxTreeIterator;

    void doLoad(LxNode* node, bool pull);
    LxNode* loadNode();
    LxNode* loadElement(LxNode& parent);
    void finishNode();
    void endLoading();
    LxLock* pullLock() { return isPulling_.load(std::memory_order_acquire) ? &loaderLock_ : nullptr; }

    template <typename Writing>
    void saveGuarded(Writing writing);
    void saveOpened(const UnicodeString& comment, const UnicodeString& doctype,
                    const UnicodeString& processingInstruction, LxNode* node);
    void doSave(LxNode* node, bool startTagOnly = false);
    void saveStartTag(const LxElement& element, LxName namespaceUri, bool svgColors);

    LxPtr<LxXmlParser> parser_;
    LxPtr<LxXmlSerializer> serializer_;
    UnicodeString baseUri_;
    UnicodeString documentUri_;
    bool pullMode_ = false;

    bool attributesHaveChildren_ = false;  // whether a child was ever added to an attribute, which is rare

    std::atomic<unsigned> removals_ = 0;  // counts removals, so that iterators know when to check their node

    LxLock loaderLock_;
    std::atomic<bool> isPulling_ = false;
    // The nodes whose children are being loaded, the outermost first. The list holds references to the nodes,
    // because the program may remove them from the tree. Null stands for the document, which must not hold a
    // reference to itself.
    std::vector<LxPtr<LxNode>> openNodes_;
    LxPtr<LxNode> lastLoaded_;
    LxNode* lastLoadingNode_ = nullptr;
    int skipDepth_ = 0;      // the depth of the element that is being left out, or 0
    bool isAdding_ = false;  // whether a node is being added; abort() takes effect only after that
    bool isAborted_ = false;
};

}  // namespace TrelCommon
