#pragma once

#include <unicode/unistr.h>

#include <iosfwd>

#include "common/base/LxError.h"
#include "common/base/LxRCObject.h"
#include "common/base/sharedTexts.h"
#include "common/base/typeIdentity.h"
#include "common/values/LxName.h"

namespace TrelCommon {

// Reads an XML document event by event: give it an input, call next() until it returns END_DOCUMENT, and ask
// for the data of the present event. Results are valid until the next event. LxXmlUtil makes parsers. An
// error in the document is thrown as an LxError, unless a callback takes it. Names are valid as long as the
// parser exists. Only one thread at a time may use a parser.
class TRELCOMMON_EXPORT LxXmlParser : public LxRCObject {
public:
    using UnicodeString = icu::UnicodeString;

    enum EventType {
        START_DOCUMENT,
        END_DOCUMENT,
        START_TAG,
        END_TAG,
        TEXT,
        CDSECT,  // only nextToken() stops at this event and those below
        ENTITY_REF,
        IGNORABLE_WHITESPACE,
        PROCESSING_INSTRUCTION,
        COMMENT,
        DOCDECL,
    };

    enum Feature {
        // Decides about all files that the document names, not only about its DTD. When this feature is on,
        // only the input is read. When it is off, every file is opened, also from the web and from anywhere
        // on this machine, so turn it off only for documents that you trust. When it was never set, only
        // files in and below one folder are opened: the base, or the document's own folder when the base is
        // empty. A stream has no folder of its own. A DTD elsewhere then counts as empty, any other file
        // elsewhere as missing.
        IGNORE_EXTERNAL_DTD,
        IGNORE_UNDEFINED_ENTITIES,          // such entities are empty and not reported
        ALLOW_UNDECLARED_ATTRIBUTE_PREFIX,  // such a prefix is its own namespace
        IGNORE_EXTERNAL_DTD_ERRORS,         // read on without the external DTD
        IGNORE_UNSUPPORTED_ENCODING,        // read on with the encoding found so far
        BUILTIN_ENCODINGS_ONLY,             // Unicode, ASCII and Latin-1
    };

    using ErrorCallback = void (*)(const LxError& error, void* userData);

    TRELCOMMON_TYPE(LxXmlParser, LxRCObject, 0x07416767)

    virtual void setFeature(Feature feature, bool on) = 0;
    virtual bool getFeature(Feature feature) const = 0;
    // Sets a function that takes errors and warnings; the parser then goes on as well as it can. When the
    // function is null, errors and warnings are thrown.
    virtual void setCallbackError(ErrorCallback, void* /*userData*/) {}

    // When the encoding is empty, the parser finds it out. Relative addresses in the document count from the
    // base, or from the document's own folder when the base is empty. The stream must exist until the end of
    // the document or closeStream().
    virtual void setInput(const UnicodeString& location, const UnicodeString& encoding,
                          const UnicodeString& base) = 0;
    virtual void setInput(std::istream& input, const UnicodeString& encoding, const UnicodeString& base) = 0;
    virtual void closeStream() = 0;
    virtual UnicodeString getInputEncoding() const = 0;
    // Defines an entity for the present document. Call this function after setInput(), which forgets
    // earlier definitions.
    virtual void defineEntityReplacementText(LxName entity, const UnicodeString& text) = 0;

    // getNamespaceCount() gives the number of declarations on the element at this depth. getNamespacePrefix()
    // and getNamespaceUri() give the declarations of the innermost element.
    virtual int getNamespaceCount(int depth) const = 0;
    virtual LxName getNamespacePrefix(int position) const = 0;
    virtual LxName getNamespaceUri(int position) const = 0;
    virtual LxName getNamespace() const = 0;  // the namespace of the element
    virtual LxName getNamespace(LxName prefix) const = 0;

    virtual int getDepth() const = 0;  // at a START_TAG or END_TAG, its element is counted
    virtual UnicodeString getPositionDescription() const = 0;
    virtual int getLineNumber() const = 0;  // from 1; -1 when unknown
    virtual int getColumnNumber() const = 0;

    virtual bool isWhitespace() const = 0;
    virtual UnicodeString getText() = 0;
    virtual LxName getName() const = 0;  // without prefix
    virtual LxName getPrefix() const = 0;
    virtual bool isEmptyElementTag() const = 0;

    virtual int getAttributeCount() const = 0;  // -1 outside of a START_TAG
    virtual LxName getAttributeNamespace(int index) const = 0;
    virtual LxName getAttributeName(int index) const = 0;
    virtual LxName getAttributePrefix(int index) const = 0;
    // The value is bogus when there is no such attribute. An attribute without prefix is found under the
    // default namespace.
    virtual UnicodeString getAttributeValue(LxName namespaceUri, LxName name) const = 0;
    virtual UnicodeString getAttributeValue(int index) const = 0;

    virtual EventType getEventType() const = 0;
    virtual EventType next() = 0;
    virtual EventType nextToken() = 0;

    virtual UnicodeString getBaseUri() const { return LxEmptyString::EMPTY_VALUE; }
    virtual void addMathMLEntityMap() {}
    virtual void rewind() {}

    // The text of a character entity of MathML; empty for an unknown name.
    static const UnicodeString& getMathMLEntity(LxName name);
};

}  // namespace TrelCommon
