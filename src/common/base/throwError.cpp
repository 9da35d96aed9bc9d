#include "common/base/throwError.h"

#include <array>

#include "common/base/LxError.h"

namespace TrelCommon {

namespace {

// The operations in the order of their source ids. "startDocumen" and "endTagt" are misspelt, but callers
// compare these texts.
constexpr std::array operations = {
    u"LxDocument::loadNextNode",
    u"LxDocument::doSave",
    u"AttrNodeMap::setNamedItem",
    u"AttrNodeMap::setNamedItemNS",
    u"LxElement::removeAttributeNode",
    u"LxNode::setNodeValue",
    u"LxNode::insertBefore",
    u"LxNode::replaceChild",
    u"LxNode::removeChild",
    u"LxNode::appendChild",
    u"XmlParserImpl::checkStream",
    u"XmlParserImpl::pushStream",
    u"XmlParserImpl::setInput",
    u"XmlParserImpl::isWhitespace",
    u"XmlParserImpl::isEmptyElementTag",
    u"XmlParserImpl::getAttributeNamespace",
    u"XmlParserImpl::getAttributeName",
    u"XmlParserImpl::getAttributePrefix",
    u"XmlParserImpl::getAttributeValue",
    u"XmlSerializerImpl::setOutput",
    u"XmlSerializerImpl::startDocumen",
    u"XmlSerializerImpl::attributeSub",
    u"XmlSerializerImpl::endTagt",
    u"",
    u"XmlSerializerImpl::checkStream",
    u"",
    u"LxMemStream",
    u"LxTempFile",
};

// Where the message has a text from the caller: nowhere, in front of the fixed text or behind it.
enum class Extra { none, nameInFront, textBehind };

struct Message {
    unsigned short code;
    Extra extra;
    const char16_t* text;
};

constexpr Message libraryMessages[] = {
    {2051, Extra::nameInFront, u" is null."},
    {2054, Extra::nameInFront, u" is created from a different document."},
    {2055, Extra::nameInFront, u" is not an LxAttr object."},
    {2056, Extra::nameInFront, u" is an LxAttr that is already an attribute of another LxElement object."},
    {2057, Extra::nameInFront, u" is not a child of this node."},
    {2060, Extra::none, u"startDocument() must be called just after setOutput()."},
    {2061, Extra::none, u"attribute() must be called just after startTag()."},
    {2062, Extra::none, u"Unexpected endTag()."},
    {2064, Extra::none, u"Unexpected docdecl()."},
    {2066, Extra::none, u"Unsupported node type."},
    {2067, Extra::nameInFront, u" contains this node."},
};

constexpr Message ioMessages[] = {
    {4099, Extra::textBehind, u"Cannot open file: "},
    {4100, Extra::none, u"Unexpected end of input stream."},
    {4101, Extra::none, u"Output stream is not set."},
    {4102, Extra::none, u"Input stream error."},
    {4103, Extra::none, u"Output stream error."},
    {4109, Extra::textBehind, u"Cannot remove temporary file: "},
    {4110, Extra::textBehind, u"Cannot create temporary file: "},
};

template <std::size_t count>
icu::UnicodeString findMessage(const Message (&messages)[count], unsigned short code,
                               const icu::UnicodeString& extra, const char16_t* fallback) {
    for (const Message& message : messages) {
        if (message.code == code) {
            const icu::UnicodeString text(message.text);
            return message.extra == Extra::nameInFront  ? extra + text
                   : message.extra == Extra::textBehind ? text + extra
                                                        : text;
        }
    }
    return fallback;
}

icu::UnicodeString libraryMessage(unsigned short code, const icu::UnicodeString& argument,
                                  const icu::UnicodeString& detail) {
    if (code == 2059) {
        const icu::UnicodeString text(u"Cannot set a value on node type");
        return argument.isEmpty() ? text + u"." : text + u": " + argument;
    }
    if (code == 2063) {
        return icu::UnicodeString(u"End tag '") + argument + u"' does not match the start tag '" + detail +
               u"'.";
    }
    return findMessage(libraryMessages, code, argument.isEmpty() ? icu::UnicodeString(u"arg") : argument,
                       u"LxErrorCodeTRELLIB");
}

}  // namespace

icu::UnicodeString getErrorSourceName(int sourceId) {
    if (sourceId < 0 || sourceId >= static_cast<int>(operations.size()) || !*operations[sourceId]) {
        return {};
    }
    return icu::UnicodeString(u"TrelCommon::") + operations[sourceId];
}

void throwLibError(unsigned short code, int sourceId, const icu::UnicodeString& argument,
                   const icu::UnicodeString& detail) {
    throw LxError(code, libraryMessage(code, argument, detail), getErrorSourceName(sourceId));
}

void throwIOError(unsigned short code, int sourceId, const icu::UnicodeString& text) {
    throw LxError(code, findMessage(ioMessages, code, text, u"LxErrorCodeIO"), getErrorSourceName(sourceId));
}

}  // namespace TrelCommon
