#pragma once

// For the library's own sources; not installed.

#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "common/xml/LxXmlParser.h"
#include "common/xml/NamespaceManager.h"
#include "common/xml/characterInput.h"
#include "common/xml/xmlEntities.h"

namespace TrelCommon {

// The library's own XML parser. It doesn't validate documents: it reads only the entities of a DTD. Its
// source files:
//   xmlParser.cpp         input, answers about an event, next() and nextToken()
//   xmlContent.cpp        texts, comments, instructions, references
//   xmlTags.cpp           names, tags, attributes, quoted literals
//   xmlDeclarations.cpp   XML declaration, DOCTYPE, entity declarations
//   externalEntities.cpp  files that a document names
//   xmlErrors.cpp         errors and their texts
class XmlParserImpl final : public LxXmlParser {
public:
    TRELCOMMON_TYPE(XmlParserImpl, LxXmlParser, 0x5C58F35A)

    XmlParserImpl();
    ~XmlParserImpl() override;

    void setFeature(Feature feature, bool on) override;
    bool getFeature(Feature feature) const override;
    void setCallbackError(ErrorCallback callback, void* userData) override;

    void setInput(const UnicodeString& location, const UnicodeString& encoding,
                  const UnicodeString& base) override;
    void setInput(std::istream& input, const UnicodeString& encoding, const UnicodeString& base) override;
    void closeStream() override;
    UnicodeString getInputEncoding() const override { return encodingName_; }
    void defineEntityReplacementText(LxName entity, const UnicodeString& text) override;

    int getNamespaceCount(int depth) const override { return namespaces_.countDeclarations(depth); }
    LxName getNamespacePrefix(int position) const override {
        return namespaces_.declaration(position).prefix;
    }
    LxName getNamespaceUri(int position) const override { return namespaces_.declaration(position).uri; }
    LxName getNamespace() const override { return isOnTag() ? namespaces_.element().namespaceUri : LxName(); }
    LxName getNamespace(LxName prefix) const override { return namespaces_.getNamespace(prefix); }

    int getDepth() const override { return namespaces_.getDepth(); }
    UnicodeString getPositionDescription() const override;
    int getLineNumber() const override { return input_.position().line; }
    int getColumnNumber() const override { return input_.position().column; }

    bool isWhitespace() const override;
    UnicodeString getText() override;
    LxName getName() const override;
    LxName getPrefix() const override { return isOnTag() ? namespaces_.element().prefix : LxName(); }
    bool isEmptyElementTag() const override;

    int getAttributeCount() const override;
    LxName getAttributeNamespace(int index) const override { return attribute(index, 15).namespaceUri; }
    LxName getAttributeName(int index) const override { return attribute(index, 16).name; }
    LxName getAttributePrefix(int index) const override { return attribute(index, 17).prefix; }
    UnicodeString getAttributeValue(LxName namespaceUri, LxName name) const override;
    UnicodeString getAttributeValue(int index) const override { return valueOf(attribute(index, 18)); }

    EventType getEventType() const override { return event_; }
    EventType next() override;
    EventType nextToken() override;

    UnicodeString getBaseUri() const override { return input_.place().base; }
    void addMathMLEntityMap() override { hasMathMLEntities_ = true; }
    void rewind() override;

private:
    // The kind of the next token, as far as its first characters tell.
    enum class Next { unknown, startTag, endTag, text, reference, instruction, declaration, end };
    enum class Literal { attribute, entityValue, plain };

    struct QName {
        LxName prefix;
        LxName name;
        explicit operator bool() const { return !name.isEmpty(); }
    };
    struct Attribute {
        LxName prefix;
        LxName name;
        LxName namespaceUri;
        std::size_t valueStart;  // the place in `values_` where the value begins
        std::size_t valueEnd;
    };
    struct Reference {
        LxName entity;  // empty for a reference to a character, and for a malformed reference
        char32_t character = 0;
    };

    // Input and events
    void reset();
    void start(std::unique_ptr<ByteInput> bytes, const UnicodeString& encoding, CharacterInput::Place place);
    void applyEncoding(ByteInput& bytes, const UnicodeString& name);
    void startReading();
    bool isOnTag() const { return event_ == START_TAG || event_ == END_TAG; }
    Next lookAhead();
    bool readToken();
    void endDocument();
    const Attribute& attribute(int index, int sourceId) const;
    UnicodeString valueOf(const Attribute& attribute) const;

    // Content
    void readText();
    void readReferenceToken();
    Reference readReference();
    char32_t readCharacterReference();
    void expand(LxName entity);
    const XmlEntity* findEntity(LxName name) const;
    bool openEntity(CharacterInput::Entity name, const XmlEntity& entity);
    bool readInstruction();
    bool readMarkupDeclaration();
    void readCData();
    void readComment();
    bool copyThrough(char16_t last);
    bool copyUpTo(std::u16string_view terminator);
    bool isOutsideRoot();

    // Tags
    LxName readName();
    QName readQName();
    bool skipBlanks();
    void readStartTag();
    void readAttributes(bool isAfterBlank);
    void declareKnownRoot(LxName root);
    void resolveAttributes();
    void readEndTag();
    bool readLiteral(Literal kind, std::u16string& value, UnicodeString* raw = nullptr);
    void readRawLiteral(char16_t quote, std::u16string& raw);
    void expandLiteral(Literal kind, std::u16string& value);
    void expandInLiteral(Literal kind, std::u16string& value);
    void expandParameterInLiteral(std::u16string& value);

    // Declarations
    void readXmlDeclaration(bool isOfEntity);
    void readDeclaredValue(const UnicodeString& name, std::u16string& value);
    void readDoctype();
    bool readExternalId(const UnicodeString& start, bool isEntity, UnicodeString& publicId,
                        UnicodeString& systemId);
    bool scanDeclaration(bool isSubset);
    void skipIgnoredSection();
    bool readEntityDeclaration();
    void readParameterReference(bool isSubset);
    bool copyBlanks();
    bool textEndsWith(std::u16string_view end) const;

    // Files
    bool openFile(CharacterInput::Entity name, const XmlEntity& entity);
    UnicodeString resolve(const UnicodeString& base, const UnicodeString& address) const;
    bool mayOpen(const UnicodeString& uri) const;
    UnicodeString redirectFolder() const;
    void loadExternalSubset(const UnicodeString& systemId);
    void readExternalSubset();

    // Errors: see xmlErrors.cpp
    void report(int code, const UnicodeString& detail = {}, const UnicodeString& secondDetail = {});

    bool features_[6] = {};
    bool mayOpenEverything_ = false;  // the caller has turned IGNORE_EXTERNAL_DTD off
    // Unless mayOpenEverything_ is true, only files in and below one folder may be opened. This is the
    // address of the folder, with a "/" at its end, or of a document in the folder. Without a value, no file
    // may be opened. The parser of a DTD has the folder of the document.
    std::optional<UnicodeString> ownFolder_;
    ErrorCallback callback_ = nullptr;
    void* userData_ = nullptr;

    CharacterInput input_;
    std::istream* callersStream_ = nullptr;
    UnicodeString givenEncoding_;
    UnicodeString encodingName_;

    EventType event_ = START_DOCUMENT;
    Next next_ = Next::unknown;
    bool isEnded_ = false;  // nothing more is read: the document has ended, or an error has ended it
    bool isEmptyTag_ = false;
    bool hasDeclaration_ = false;
    bool hasDoctype_ = false;
    bool hasRoot_ = false;
    bool isFromWeb_ = false;
    bool isSubset_ = false;  // this parser reads an external DTD, not a document
    Reference reference_;

    std::u16string text_;         // what next() has collected so far, followed by the text of the event
    std::size_t tokenStart_ = 0;  // the start of the event's text in text_
    std::vector<Attribute> attributes_;
    std::u16string values_;  // the values of all attributes

    NamespaceManager namespaces_;
    XmlEntities entities_;
    bool hasMathMLEntities_ = false;
    // The names read so far. A search here needs no lock, unlike a search in LxNameTable.
    std::unordered_map<std::u16string_view, LxName> knownNames_;
    std::u16string_view lastName_;               // the name that was read last
    std::u16string name_;                        // the name that is being read
    std::vector<std::u16string_view> openTags_;  // the names of open elements; empty for a name with a prefix
};

}  // namespace TrelCommon
