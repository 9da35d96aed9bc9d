#pragma once

#include <unicode/unistr.h>

#include <iosfwd>

#include "common/base/LxRCObject.h"
#include "common/base/typeIdentity.h"
#include "common/values/LxName.h"

namespace TrelCommon {

// Writes an XML document piece by piece, as UTF-8 or Shift_JIS. Call setOutput(), startDocument(), then the
// functions for elements and their content, and endDocument(). The serializer adds the declarations of all
// namespaces that are used. LxXmlUtil makes serializers. startDocument(), docdecl(), attribute() and endTag()
// throw an LxError when they are called in a wrong place. When the output fails, one of the next calls throws
// an LxError, at the latest endDocument().
class TRELCOMMON_EXPORT LxXmlSerializer : public LxRCObject {
public:
    using UnicodeString = icu::UnicodeString;

    TRELCOMMON_TYPE(LxXmlSerializer, LxRCObject, 0xB2E73DE2)

    // endDocument() closes the output. Without endDocument(), the next setOutput() or the destructor closes
    // the output. The stream `output` must exist until then. An old file with the name `fileName` is replaced
    // only when the output is closed. The old file stays when something failed. Without endDocument(), the
    // old file also stays when an element is still open, or when no element or text was written.
    virtual void setOutput(const UnicodeString& fileName, const UnicodeString& encoding) = 0;
    virtual void setOutput(std::ostream& output, const UnicodeString& encoding) = 0;
    // The encoding is "utf-8" or "shift_jis". When it is empty, the encoding of setOutput() is used.
    virtual void startDocument(const UnicodeString& encoding, const UnicodeString& standalone) = 0;
    virtual void endDocument() = 0;  // closes the open elements; throws when anything could not be written

    virtual void setPrefix(LxName prefix, LxName namespaceUri) = 0;  // for the next element
    virtual LxName getPrefix(LxName namespaceUri, bool generatePrefix) = 0;
    virtual int getDepth() const = 0;
    virtual LxName getNamespace() const = 0;  // the namespace of the innermost open element
    virtual LxName getName() const = 0;

    // startTag() and attribute() without a prefix find a prefix for the namespace, or make a new one.
    virtual LxXmlSerializer& startTag(LxName namespaceUri, LxName prefix, LxName name) = 0;
    virtual LxXmlSerializer& startTag(LxName namespaceUri, LxName name) = 0;
    virtual LxXmlSerializer& attribute(LxName namespaceUri, LxName prefix, LxName name,
                                       const UnicodeString& value) = 0;
    virtual LxXmlSerializer& attribute(LxName namespaceUri, LxName name, const UnicodeString& value) = 0;
    virtual LxXmlSerializer& endTag(LxName namespaceUri, LxName name) = 0;

    virtual LxXmlSerializer& text(const char16_t* characters, int start, int length) = 0;
    virtual LxXmlSerializer& text(const UnicodeString& text) = 0;
    virtual void cdsect(const UnicodeString& text) = 0;
    virtual void entityRef(const UnicodeString& name) = 0;
    virtual void processingInstruction(const UnicodeString& text) = 0;
    virtual void comment(const UnicodeString& text) = 0;
    virtual void docdecl(const UnicodeString& text) = 0;
    virtual void ignorableWhitespace(const UnicodeString& text) = 0;
    virtual void flush() = 0;
    // The text of a comment at the start of the document; an empty text means no comment.
    virtual void setGenerator(const UnicodeString& /*text*/) {}
};

}  // namespace TrelCommon
