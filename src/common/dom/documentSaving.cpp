/*
 * Writes a document, or one node with what is below it, as XML through serializer_. doSave() walks
 * the tree and hands elements to saveStartTag(), which passes their attributes to saveAttribute().
 * The save() functions set the output and share saveOpened(), and saveGuarded() drops the
 * serializer after an error. A document can also be written in pieces: saveDocumentElement()
 * leaves the start tag open, saveChildElement() adds nodes, and closeDocumentElement() ends it.
 * These calls must come in this order, because the open tag is remembered only in serializer_.
 */
#include <sstream>
#include <typeinfo>

#include "common/base/sharedTexts.h"
#include "common/base/throwError.h"
#include "common/dom/AttrNodeMap.h"
#include "common/dom/LxDocument.h"
#include "common/dom/LxTreeIterator.h"
#include "common/dom/attributes.h"
#include "common/dom/elements.h"
#include "common/values/LxNameTable.h"
#include "common/values/LxNamedValue.h"
#include "common/xml/XmlSerializerImpl.h"

namespace TrelCommon {

using icu::UnicodeString;

namespace {

constexpr int doSaveSource = 1;

// Writes an attribute. `svgColors` tells whether colours are written as in SVG. A value that consists of
// several named values becomes one attribute for each of them. When there is no value, or the value is an
// object, nothing is written.
void saveAttribute(LxXmlSerializer& to, const LxNode& attribute, bool svgColors) {
    using Class = LxValue::StorageClass;
    const LxName namespaceUri = attribute.getNamespaceUri();
    const LxName prefix = attribute.getPrefix();
    const LxName name = attribute.getLocalName();
    // Most attributes are plain ones, whose value needs no copy.
    const bool isPlain = typeid(attribute) == typeid(Attr);
    // `value` refers either to the attribute's own value or to `copy`, so `copy` must live as long
    // as `value`. The typeid test is exact: an AttrNS is also an Attr, but it goes through
    // getNodeValue().
    const LxValue copy = isPlain ? LxValue() : attribute.getNodeValue();
    const LxValue& value = isPlain ? static_cast<const Attr&>(attribute).value() : copy;
    if (value.getStorageClass() == Class::none || value.getStorageClass() == Class::object) {
        return;
    }
    // Colours are handled before the general toString() below, because only this call passes
    // svgColors on.
    if (value.getTypeCode() == LxValue::colorType) {
        to.attribute(namespaceUri, prefix, name, value.getColorValue().toString(svgColors));
        return;
    }
    if (const UnicodeString* const text = value.getTextValue()) {
        to.attribute(namespaceUri, prefix, name, *text);
        return;
    }
    if (value.getStorageClass() != Class::compound) {
        to.attribute(namespaceUri, prefix, name, value.toString());
        return;
    }
    // For an attribute `font`, a member named `x` becomes `font.x`, and a member with an empty
    // name becomes plain `font`. The namespace and prefix stay those of the attribute.
    for (LxNamedValueMapIterator members(value.getNamedValueMap()); members.hasNext();) {
        const LxNamedValue member = members.next();
        const UnicodeString suffix =
            member.getName().isEmpty() ? UnicodeString() : u"." + member.getName().toString();
        to.attribute(namespaceUri, prefix, LxName(name.toString() + suffix), member.toString());
    }
}

}  // namespace

// The caller passes the namespace because it can often tell it without a search. startTag() comes
// first, as attributes belong to the tag started last. finishAttributes() runs before the
// attributes are listed; it isn't const, hence the cast.
void LxDocument::saveStartTag(const LxElement& element, LxName namespaceUri, bool svgColors) {
    serializer_->startTag(namespaceUri, element.getPrefix(), element.getLocalName());
    const_cast<LxElement&>(element).finishAttributes();
    const AttrNodeMap attributes(&element);
    for (LxNode* node = attributes.getFirstNode(); node; node = attributes.getNextNode(node)) {
        saveAttribute(*serializer_, *node, svgColors);
    }
}

// Needs a serializer whose output is already set. A null node writes nothing, as when the document
// has no document element. With startTagOnly, the walk ends after the first start tag, which stays
// open in the serializer.
void LxDocument::doSave(LxNode* node, bool startTagOnly) {
    if (!node) {
        return;
    }
    const LxElement* const root = getDocumentElement();
    // The document element decides how colours are written, even when only a part of the document
    // is saved.
    const bool svgColors = root && root->getNamespaceUri().toString() == u"http://www.w3.org/2000/svg";
    LxTreeIterator position(node, node, false, LxTreeIterator::PRE_AND_POST_ORDER);
    const LxNode* openElement = nullptr;  // the innermost open element
    for (const LxNode* current = node; current; current = position.nextNode()) {
        switch (current->getNodeType()) {
            case ELEMENT_NODE:
                if (position.atPostVisit()) {
                    // The serializer still knows the namespace of the open tag, so it isn't looked
                    // up again.
                    serializer_->endTag(serializer_->getNamespace(), current->getLocalName());
                    // The parent of the saved node gets no tag from this walk, so it doesn't count
                    // as open.
                    openElement = current == node ? nullptr : current->getParentNode();
                } else if (current->isText() && current->getLocalName() == LxNameEnum::textNode) {
                    serializer_->text(current->getText());
                    // No start tag was written for this element, so its post visit must be left
                    // out: it would write an end tag.
                    position.setAtPostVisit(true);
                } else {
                    // The serializer's namespace is that of openElement, so it can stand for the
                    // parent's namespace only when openElement is the parent. For the saved node
                    // itself null is passed, and the namespace comes from the node.
                    saveStartTag(
                        static_cast<const LxElement&>(*current),
                        namespaceBelow(*current,
                                       current->getParentNode() == openElement ? openElement : nullptr,
                                       serializer_->getNamespace()),
                        svgColors);
                    openElement = current;
                    if (startTagOnly) {
                        return;
                    }
                }
                break;
            case TEXT_NODE:
                if (position.atPreVisit()) {
                    serializer_->text(current->getText());
                }
                break;
            case PROCESSING_INSTRUCTION_NODE:
                if (position.atPreVisit()) {
                    serializer_->processingInstruction(current->getText());
                }
                break;
            case DOCUMENT_NODE:
            case DOCUMENT_FRAGMENT_NODE:
                break;
            default:
                throwLibError(2066, doSaveSource, LxEmptyString::EMPTY_VALUE, LxEmptyString::EMPTY_VALUE);
        }
    }
}

// Calls `writing`. After a failure the next save begins with a new serializer, and the file that was to be
// replaced stays as it was.
template <typename Writing>
void LxDocument::saveGuarded(Writing writing) {
    try {
        writing();
    } catch (...) {
        // The cast gives null for a serializer of another class, or when there is none. The output
        // has to be abandoned before setSerializer() lets go of this serializer.
        if (auto* const own = dynamic_cast<XmlSerializerImpl*>(serializer_.get())) {
            own->abandonOutput();
        }
        setSerializer(nullptr);
        throw;
    }
}

void LxDocument::save(const UnicodeString& location, LxNode* node, const UnicodeString& encoding,
                      const UnicodeString& processingInstruction) {
    getSerializer()->setOutput(location, encoding);
    saveOpened({}, {}, processingInstruction, node);
}

void LxDocument::save(std::ostream& stream, LxNode* node, const UnicodeString& encoding,
                      const UnicodeString& processingInstruction) {
    getSerializer()->setOutput(stream, encoding);
    saveOpened({}, {}, processingInstruction, node);
}

void LxDocument::save(const UnicodeString& comment, const UnicodeString& doctype, std::ostream& stream,
                      LxNode* node, const UnicodeString& encoding) {
    getSerializer()->setOutput(stream, encoding);
    saveOpened(comment, doctype, {}, node);
}

// Expects that the output is set. Comment, doctype and processing instruction must precede the
// document element in XML, so they are written before the walk; empty ones are left out. A null
// node saves the whole document.
void LxDocument::saveOpened(const UnicodeString& comment, const UnicodeString& doctype,
                            const UnicodeString& processingInstruction, LxNode* node) {
    saveGuarded([&] {
        serializer_->startDocument(LxEmptyString::EMPTY_VALUE, LxEmptyString::EMPTY_VALUE);
        if (!comment.isEmpty()) {
            serializer_->comment(comment);
        }
        if (!doctype.isEmpty()) {
            serializer_->docdecl(doctype);
        }
        if (!processingInstruction.isEmpty()) {
            serializer_->processingInstruction(processingInstruction);
        }
        doSave(node ? node : this);
        serializer_->endDocument();
    });
}

UnicodeString LxDocument::saveXml(LxNode* node) {
    std::ostringstream bytes;
    saveGuarded([&] {
        getSerializer()->setOutput(bytes, u"UTF-8");
        // Only a whole document gets a document start; the text of a single node begins directly
        // with its content.
        if (!node || node == this) {
            serializer_->startDocument(LxEmptyString::EMPTY_VALUE, LxEmptyString::EMPTY_VALUE);
        }
        doSave(node ? node : this);
        serializer_->endDocument();
    });
    // The bytes are read only after endDocument() has completed the output. The decoding must
    // match the encoding given to setOutput().
    return UnicodeString::fromUTF8(bytes.str());
}

void LxDocument::saveDocumentElement(const UnicodeString& location) {
    getSerializer()->setOutput(location, LxEmptyString::EMPTY_VALUE);
    serializer_->startDocument(LxEmptyString::EMPTY_VALUE, LxEmptyString::EMPTY_VALUE);
    doSave(getDocumentElement(), true);
}

// The stream must live until closeDocumentElement(), because the later pieces are written to it
// too.
void LxDocument::saveDocumentElement(std::ostream& stream) {
    getSerializer()->setOutput(stream, LxEmptyString::EMPTY_VALUE);
    serializer_->startDocument(LxEmptyString::EMPTY_VALUE, LxEmptyString::EMPTY_VALUE);
    doSave(getDocumentElement(), true);
}

// doSave() uses serializer_ directly, so getSerializer() is called first for its effect, and its
// result isn't needed.
void LxDocument::saveChildElement(LxNode* node) {
    getSerializer();
    doSave(node);
}

// The name and namespace come from the serializer's open tag and not from the tree, so the end tag
// fits even if the document element has changed since.
void LxDocument::closeDocumentElement() {
    // When no element is open, endTag() throws an error.
    getSerializer()->endTag(serializer_->getNamespace(), serializer_->getName());
    serializer_->endDocument();
}

}  // namespace TrelCommon
