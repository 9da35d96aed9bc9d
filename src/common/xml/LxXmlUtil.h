#pragma once

#include "common/base/LxPtr.h"
#include "common/xml/LxXmlParser.h"
#include "common/xml/LxXmlSerializer.h"

namespace TrelCommon {

// Makes parsers and serializers, looks at the root element of a document, and splits qualified names such as
// "p:name".
class TRELCOMMON_EXPORT LxXmlUtil {
public:
    using UnicodeString = icu::UnicodeString;

    static LxPtr<LxXmlParser> createXmlParser();
    static LxPtr<LxXmlSerializer> createXmlSerializer();

    // Returns a parser that stands on the start tag of the root element, or null when there is no element.
    // Throws an LxError when the input can't be read, or has an error in front of this place. The parser
    // opens no files that the document names.
    static LxPtr<LxXmlParser> getRootParser(std::istream& input);
    static LxPtr<LxXmlParser> getRootParser(const UnicodeString& location);
    // Returns the namespace of the root element, and stores the name of this element in `localName`. Both are
    // empty when there is no element. They stay valid until the process ends.
    static LxName getRootName(LxName& localName, std::istream& input);
    static LxName getRootName(LxName& localName, const UnicodeString& location);
    // Does the same as getRootName(), except for a document of formatting objects whose root element has the
    // attribute xsl:version. Such a document is also a stylesheet, so the result is the namespace of XSLT.
    static LxName getXSLStylesheetNamespace(LxName& localName, const UnicodeString& location);

    static LxName getPrefixFromQName(LxName qualifiedName);
    static UnicodeString getPrefixFromQNameStr(const UnicodeString& qualifiedName);
    static LxName getLocalPartFromQName(LxName qualifiedName);
    static UnicodeString getLocalPartFromQNameStr(const UnicodeString& qualifiedName);
    static LxName makeQName(LxName prefix, LxName localPart);
    static UnicodeString makeQNameStr(const UnicodeString& prefix, const UnicodeString& localPart);
    // Returns a name for messages, such as "{namespace}:name". The two namespaces of XML itself give
    // "xml:name" and "xmlns:name". The result is only the name when there is no namespace, and for the
    // attribute "xmlns".
    static UnicodeString makeNSQNameStr(const UnicodeString& namespaceUri, const UnicodeString& localPart);
    static UnicodeString& appendName(UnicodeString& text, LxName name);
};

}  // namespace TrelCommon
