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
// for the data of the present event. LxXmlUtil makes parsers. An error in the document is thrown as an
// LxError, unless a callback takes it. Names are valid as long as the parser exists. Only one thread at a
// time may use a parser.
class TRELCOMMON_EXPORT LxXmlParser : public LxRCObject {
public:
    using UnicodeString = icu::UnicodeString;

    enum EventType {
        START_DOCUMENT,
        END_DOCUMENT,
        START_TAG,
        END_TAG,
        TEXT,
        CDSECT,  // only nextToken() returns this event and those below
        ENTITY_REF,
        IGNORABLE_WHITESPACE,
        PROCESSING_INSTRUCTION,
        COMMENT,
        DOCDECL,
    };

    enum Feature {
        // Decides about all files that the document names, not only about its DTD.
        // On: only the input is read. All other files count as empty.
        // Off: every file is opened, also from the web and from anywhere on this machine. So turn this
        // feature off only for documents that you trust.
        // Never set: only files in and below one folder are opened. This is the folder of the base, or the
        // document's own folder when the base is empty. For a stream without a base, no file is opened. A DTD
        // that may not be opened counts as empty, and so does a part of a DTD. For any other file that may
        // not be opened, an LxError is thrown. A document from the web is where a redirect has led. Redirects
        // of the files that it names aren't followed out of its folder.
        // A document with an http or https address never gets a file of this machine. Such a file counts as
        // empty.
        IGNORE_EXTERNAL_DTD,
        IGNORE_UNDEFINED_ENTITIES,          // an undefined &name; gives no text and no error
        ALLOW_UNDECLARED_ATTRIBUTE_PREFIX,  // such a prefix is its own namespace
        IGNORE_EXTERNAL_DTD_ERRORS,         // when the external DTD can't be read, go on without it
        IGNORE_UNSUPPORTED_ENCODING,        // when an encoding is unknown, keep the one found so far
        BUILTIN_ENCODINGS_ONLY,             // all but Unicode, ASCII and Latin-1 are reported as unsupported
    };

    using ErrorCallback = void (*)(const LxError& error, void* userData);

    TRELCOMMON_TYPE(LxXmlParser, LxRCObject, 0x07416767)

    virtual void setFeature(Feature feature, bool on) = 0;
    virtual bool getFeature(Feature feature) const = 0;
    // Sets a function that takes errors and warnings about the document. The parser then goes on as well as
    // it can. When the function is null, errors and warnings are thrown. When a file can't be read, an
    // LxError is thrown even if there is a function.
    virtual void setCallbackError(ErrorCallback, void* /*userData*/) {}

    // When the encoding is empty, the parser finds it out. Relative addresses in the document are resolved
    // against the base, or against the document's own address when the base is empty. A base that is a folder
    // must end with "/". The stream must exist until END_DOCUMENT or closeStream(), and for rewind().
    virtual void setInput(const UnicodeString& location, const UnicodeString& encoding,
                          const UnicodeString& base) = 0;
    virtual void setInput(std::istream& input, const UnicodeString& encoding, const UnicodeString& base) = 0;
    virtual void closeStream() = 0;
    virtual UnicodeString getInputEncoding() const = 0;
    // Defines an entity for the present document. Call this function after setInput(), which forgets
    // earlier definitions.
    virtual void defineEntityReplacementText(LxName entity, const UnicodeString& text) = 0;

    // getNamespaceCount() returns the number of declarations on the open element at this depth. Declarations
    // that repeat an outer one aren't counted. getNamespacePrefix() and getNamespaceUri() return the
    // declarations of the innermost element.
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
    // Returns LxBogusString::BOGUS_VALUE when there is no such attribute. An attribute without prefix is
    // found under the default namespace.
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
