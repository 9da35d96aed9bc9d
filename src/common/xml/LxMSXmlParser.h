#pragma once

#include <memory>
#include <string>
#include <vector>

#include "common/base/LxPtr.h"
#include "common/xml/LxXmlParser.h"

namespace quillmark {
class XmlDocument;
class XmlNode;
}  // namespace quillmark

namespace TrelCommon {

class NamespaceManager;

// A parser that first reads the whole document into memory. It is stricter about what is well-formed than the
// parser of LxXmlUtil, and never opens other files. It refuses documents whose elements are nested deeper
// than about 256 levels, or have more than 5000 attributes. Comments and instructions in front of the root
// element give no events. Features and callbacks have no effect.
class TRELCOMMON_EXPORT LxMSXmlParser : public LxXmlParser {
public:
    TRELCOMMON_TYPE(LxMSXmlParser, LxXmlParser, 0xE6D5767D)

    LxMSXmlParser();
    ~LxMSXmlParser() override;

    void setFeature(Feature feature, bool on) override;  // stores only the two features about external DTDs
    bool getFeature(Feature feature) const override;

    // Throws an LxError 6200 with the reason when a document cannot be read. When the XML is wrong,
    // getLineNumber() and getColumnNumber() then tell where. Encoding and base have no effect.
    void setInput(const UnicodeString& location, const UnicodeString& encoding,
                  const UnicodeString& base) override;
    void setInput(std::istream& input, const UnicodeString& encoding, const UnicodeString& base) override;
    virtual void setInput(std::shared_ptr<const quillmark::XmlDocument> document);
    void closeStream() override;
    void rewind() override;
    UnicodeString getInputEncoding() const override { return {}; }
    void defineEntityReplacementText(LxName, const UnicodeString&) override {}  // no effect

    int getNamespaceCount(int depth) const override;
    LxName getNamespacePrefix(int position) const override;
    LxName getNamespaceUri(int position) const override;
    LxName getNamespace() const override;
    LxName getNamespace(LxName prefix) const override;

    int getDepth() const override;
    UnicodeString getPositionDescription() const override;
    int getLineNumber() const override { return errorLine_; }
    int getColumnNumber() const override { return errorColumn_; }

    bool isWhitespace() const override;
    UnicodeString getText() override;
    LxName getName() const override;
    LxName getPrefix() const override;
    bool isEmptyElementTag() const override;

    int getAttributeCount() const override;
    LxName getAttributeNamespace(int index) const override;
    LxName getAttributeName(int index) const override;
    LxName getAttributePrefix(int index) const override;
    UnicodeString getAttributeValue(LxName namespaceUri, LxName name) const override;
    UnicodeString getAttributeValue(int index) const override;

    EventType getEventType() const override { return event_; }
    EventType next() override;
    EventType nextToken() override;

private:
    struct Attribute;
    struct Place;

    [[noreturn]] void fail(const std::string& reason);
    const Attribute& attribute(int index) const;
    Place following() const;
    EventType step();
    void readTag();

    std::shared_ptr<const quillmark::XmlDocument> document_;
    UnicodeString location_;
    std::unique_ptr<quillmark::XmlNode> current_;  // the node of the event
    EventType event_ = END_DOCUMENT;
    UnicodeString text_;
    std::vector<Attribute> attributes_;
    LxPtr<NamespaceManager> namespaces_;
    int errorLine_ = -1;
    int errorColumn_ = -1;
    bool ignoresExternalDtd_ = false;
    bool ignoresExternalDtdErrors_ = false;
};

}  // namespace TrelCommon
