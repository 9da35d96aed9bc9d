#include "common/dom/LxDocument.h"

#include "common/dom/attributes.h"
#include "common/dom/elements.h"
#include "common/dom/packedText.h"
#include "common/values/LxNameTable.h"
#include "common/xml/LxXmlUtil.h"

// This file makes nodes and has the settings of a document. documentLoading.cpp and documentSaving.cpp have
// the rest.
namespace TrelCommon {

using icu::UnicodeString;

LxDocument::LxDocument() : LxNode(this) {
    LxNameTable::addRefSharedNameTable();
}

LxDocument::~LxDocument() {
    removeAllChildNodes();  // while the nodes can still use the document
    openNodes_.clear();
    lastLoaded_ = nullptr;
    LxNameTable::releaseSharedNameTable();
}

LxElement* LxDocument::getDocumentElement() const {
    LxNode* child = getFirstChild();
    while (child && child->getNodeType() != ELEMENT_NODE) {
        child = child->getNextSibling();
    }
    return static_cast<LxElement*>(child);
}

LxPtr<LxElement> LxDocument::createElement(LxName qualifiedName) {
    return new Element(this, LxXmlUtil::getPrefixFromQName(qualifiedName),
                       LxXmlUtil::getLocalPartFromQName(qualifiedName));
}

LxPtr<LxElement> LxDocument::createElementNS(LxName namespaceUri, LxName prefix, LxName localName) {
    return new ElementNS(this, namespaceUri, prefix, localName);
}

LxPtr<LxElement> LxDocument::createElementNS(LxName namespaceUri, LxName qualifiedName) {
    return createElementNS(namespaceUri, LxXmlUtil::getPrefixFromQName(qualifiedName),
                           LxXmlUtil::getLocalPartFromQName(qualifiedName));
}

LxPtr<LxTextNode> LxDocument::createTextNode(const UnicodeString& text) {
    return new LxTextNode(this, text);
}

LxPtr<LxPINode> LxDocument::createProcessingInstruction(const UnicodeString& text) {
    return new LxPINode(this, text);
}

LxPtr<LxDocumentFragment> LxDocument::createDocumentFragment() {
    return new LxDocumentFragment(this);
}

LxPtr<LxAttr> LxDocument::createAttribute(LxName qualifiedName) {
    if (qualifiedName == LxNameEnum::xmlns) {
        return new AttrNS(this, LxNameEnum::xmlnsNamespace, {}, LxNameEnum::xmlns);
    }
    const LxName prefix = LxXmlUtil::getPrefixFromQName(qualifiedName);
    if (prefix.isEmpty()) {
        return new Attr(this, qualifiedName);
    }
    const LxName known = prefix == LxNameEnum::xmlns ? LxName(LxNameEnum::xmlnsNamespace)
                         : prefix == LxNameEnum::xml ? LxName(LxNameEnum::xmlNamespace)
                                                     : LxName();
    return new AttrNS(this, known, prefix, LxXmlUtil::getLocalPartFromQName(qualifiedName));
}

LxPtr<LxAttr> LxDocument::createAttributeNS(LxName namespaceUri, LxName prefix, LxName localName) {
    if (namespaceUri.isEmpty() && prefix.isEmpty()) {
        return new Attr(this, localName);
    }
    return new AttrNS(this, namespaceUri, prefix, localName);
}

LxPtr<LxAttr> LxDocument::createAttributeNS(LxName namespaceUri, LxName qualifiedName) {
    return createAttributeNS(namespaceUri, LxXmlUtil::getPrefixFromQName(qualifiedName),
                             LxXmlUtil::getLocalPartFromQName(qualifiedName));
}

LxPtr<LxNode> LxDocument::createTextNodeElement(const UnicodeString& text, LxNode*) {
    return createTextNode(text);
}

LxTextNode::LxTextNode(LxDocument* ownerDocument, const UnicodeString& text)
    : LxNode(ownerDocument), text_(packText(text)) {}

UnicodeString LxTextNode::getText() const {
    return unpackText(text_);
}

void LxTextNode::setText(const UnicodeString& text) {
    text_ = packText(text);
}

LxPtr<LxNode> LxTextNode::cloneNode(bool) const {
    return LxNode::getOwnerDocument()->createTextNode(getText());
}

LxPtr<LxNode> LxPINode::cloneNode(bool) const {
    return LxNode::getOwnerDocument()->createProcessingInstruction(getText());
}

LxXmlParser* LxDocument::getParser() {
    if (!parser_) {
        parser_ = LxXmlUtil::createXmlParser();
    }
    return parser_.get();
}

void LxDocument::setParser(LxXmlParser* parser) {
    parser_ = parser;
    documentUri_.remove();
}

LxXmlSerializer* LxDocument::getSerializer() {
    if (!serializer_) {
        serializer_ = LxXmlUtil::createXmlSerializer();
    }
    return serializer_.get();
}

void LxDocument::setSerializer(LxXmlSerializer* serializer) {
    serializer_ = serializer;
}

}  // namespace TrelCommon
