#pragma once

// For the library's own sources; not installed.

#include <memory>
#include <string>
#include <vector>

#include "common/xml/LxXmlSerializer.h"
#include "common/xml/NamespaceManager.h"
#include "common/xml/outputBytes.h"

namespace quillmark {
class FileReplacement;
}

namespace TrelCommon {

// The library's own serializer. A start tag stays open until something other than an attribute follows. Only
// then are the declarations of namespaces written, at the end of the tag.
class XmlSerializerImpl final : public LxXmlSerializer {
public:
    TRELCOMMON_TYPE(XmlSerializerImpl, LxXmlSerializer, 0x5695E1FB)

    XmlSerializerImpl();
    ~XmlSerializerImpl() override;

    void setOutput(const UnicodeString& fileName, const UnicodeString& encoding) override;
    void setOutput(std::ostream& output, const UnicodeString& encoding) override;
    void startDocument(const UnicodeString& encoding, const UnicodeString& standalone) override;
    void endDocument() override;

    void setPrefix(LxName prefix, LxName namespaceUri) override;
    LxName getPrefix(LxName namespaceUri, bool generatePrefix) override;
    int getDepth() const override { return namespaces_.getDepth(); }
    LxName getNamespace() const override { return namespaces_.element().namespaceUri; }
    LxName getName() const override { return namespaces_.element().name; }

    LxXmlSerializer& startTag(LxName namespaceUri, LxName prefix, LxName name) override;
    LxXmlSerializer& startTag(LxName namespaceUri, LxName name) override;
    LxXmlSerializer& attribute(LxName namespaceUri, LxName prefix, LxName name,
                               const UnicodeString& value) override;
    LxXmlSerializer& attribute(LxName namespaceUri, LxName name, const UnicodeString& value) override;
    LxXmlSerializer& endTag(LxName namespaceUri, LxName name) override;

    LxXmlSerializer& text(const char16_t* characters, int start, int length) override;
    LxXmlSerializer& text(const UnicodeString& text) override;
    void cdsect(const UnicodeString& text) override;
    void entityRef(const UnicodeString& name) override;
    void processingInstruction(const UnicodeString& text) override;
    void comment(const UnicodeString& text) override;
    void docdecl(const UnicodeString& text) override;
    void ignorableWhitespace(const UnicodeString& text) override;
    void flush() override;
    void setGenerator(const UnicodeString& text) override { generator_ = text; }

    // Stops writing. A new file that hasn't replaced the old one yet is deleted.
    void abandonOutput();

private:
    // How much of the document has been written.
    enum class State {
        none,
        outputSet,
        started,
        prefixesSet,   // setPrefix() has already opened the namespace scope of the next element
        startTagOpen,  // attributes may follow
        content,
    };
    enum class Mode { raw, text, attribute, cdata };

    void reset();
    void useOutput(std::ostream& output, const UnicodeString& encoding);
    void checkStream() const;
    bool closeOutput();
    void sendBytes();
    void sendAll();
    void write(std::u16string_view units, Mode mode);
    std::size_t writePlain(std::u16string_view units, Mode mode);
    void writeShiftJis(char32_t character, Mode mode);
    void checkNames(LxName prefix, LxName name) const;
    void writeName(LxName name);
    void writeName(LxName prefix, LxName name);
    bool closeStartTag(bool isEmpty = false);
    void writeBetween(std::string_view start, const UnicodeString& text, std::string_view end);

    void startElement(LxName namespaceUri, LxName prefix, LxName name, bool generatePrefix);
    void addAttribute(LxName namespaceUri, LxName prefix, LxName name, const UnicodeString& value);
    bool canDeclare(LxName prefix, LxName namespaceUri) const;

    State state_ = State::none;
    NamespaceManager namespaces_;
    std::ostream* output_ = nullptr;
    std::unique_ptr<quillmark::FileReplacement> file_;
    OutputBytes bytes_;                   // the bytes that output_ doesn't have yet; see sendBytes()
    std::vector<std::string> nameBytes_;  // the bytes of written names; the index is the id of the name
    std::vector<LxName> usedPrefixes_;    // the prefixes of the names on the open start tag
    UnicodeString encoding_;
    bool isShiftJis_ = false;
    UnicodeString generator_ = u"QuillMark";
};

}  // namespace TrelCommon
