#include "common/xml/LxXmlUtil.h"

#include "common/values/LxNameTable.h"
#include "common/xml/XmlParserImpl.h"
#include "common/xml/XmlSerializerImpl.h"

namespace TrelCommon {

using icu::UnicodeString;

namespace {

template <typename Input>
LxPtr<LxXmlParser> parseToRoot(Input& input) {
    LxPtr<LxXmlParser> parser = LxXmlUtil::createXmlParser();
    for (const auto feature :
         {LxXmlParser::IGNORE_EXTERNAL_DTD, LxXmlParser::IGNORE_UNDEFINED_ENTITIES,
          LxXmlParser::ALLOW_UNDECLARED_ATTRIBUTE_PREFIX, LxXmlParser::IGNORE_UNSUPPORTED_ENCODING}) {
        parser->setFeature(feature, true);
    }
    parser->setInput(input, {}, {});
    for (;;) {
        const LxXmlParser::EventType event = parser->next();
        if (event == LxXmlParser::START_TAG) {
            return parser;
        }
        if (event == LxXmlParser::END_DOCUMENT) {
            return nullptr;
        }
    }
}

// Keeps the name table until the process ends: the names that callers get may be used longer than their
// parser exists.
void keepNames() {
    [[maybe_unused]] static const LxNameTable* const table = LxNameTable::addRefSharedNameTable();
}

LxName rootName(LxName& localName, const LxPtr<LxXmlParser>& parser) {
    keepNames();
    localName = parser ? parser->getName() : LxName();
    return parser ? parser->getNamespace() : LxName();
}

}  // namespace

LxPtr<LxXmlParser> LxXmlUtil::createXmlParser() {
    return new XmlParserImpl;
}

LxPtr<LxXmlSerializer> LxXmlUtil::createXmlSerializer() {
    return new XmlSerializerImpl;
}

LxPtr<LxXmlParser> LxXmlUtil::getRootParser(std::istream& input) {
    return parseToRoot(input);
}

LxPtr<LxXmlParser> LxXmlUtil::getRootParser(const UnicodeString& location) {
    return location.isEmpty() ? nullptr : parseToRoot(location);
}

LxName LxXmlUtil::getRootName(LxName& localName, std::istream& input) {
    return rootName(localName, getRootParser(input));
}

LxName LxXmlUtil::getRootName(LxName& localName, const UnicodeString& location) {
    return rootName(localName, getRootParser(location));
}

LxName LxXmlUtil::getXSLStylesheetNamespace(LxName& localName, const UnicodeString& location) {
    const LxPtr<LxXmlParser> parser = getRootParser(location);
    const LxName namespaceUri = rootName(localName, parser);
    if (namespaceUri == LxNameEnum::formattingObjectsNamespace && localName.toString() == u"root") {
        for (int i = parser->getAttributeCount() - 1; i >= 0; --i) {
            if (parser->getAttributeNamespace(i) == LxNameEnum::xsltNamespace &&
                parser->getAttributeName(i).toString() == u"version") {
                return LxNameEnum::xsltNamespace;
            }
        }
    }
    return namespaceUri;
}

LxName LxXmlUtil::getPrefixFromQName(LxName qualifiedName) {
    return LxName(getPrefixFromQNameStr(qualifiedName.toString()));
}

UnicodeString LxXmlUtil::getPrefixFromQNameStr(const UnicodeString& qualifiedName) {
    return qualifiedName.tempSubString(0, std::max(qualifiedName.indexOf(u':'), 0));
}

LxName LxXmlUtil::getLocalPartFromQName(LxName qualifiedName) {
    const UnicodeString& text = qualifiedName.toString();
    return text.indexOf(u':') < 0 ? qualifiedName : LxName(getLocalPartFromQNameStr(text));
}

UnicodeString LxXmlUtil::getLocalPartFromQNameStr(const UnicodeString& qualifiedName) {
    return qualifiedName.tempSubString(qualifiedName.indexOf(u':') + 1);
}

LxName LxXmlUtil::makeQName(LxName prefix, LxName localPart) {
    return prefix.isEmpty() ? localPart : LxName(makeQNameStr(prefix.toString(), localPart.toString()));
}

UnicodeString LxXmlUtil::makeQNameStr(const UnicodeString& prefix, const UnicodeString& localPart) {
    return prefix.isEmpty() ? localPart : prefix + u":" + localPart;
}

UnicodeString LxXmlUtil::makeNSQNameStr(const UnicodeString& namespaceUri, const UnicodeString& localPart) {
    const LxNameEnum known = LxNameTable::getBuiltinNameEnum(namespaceUri);
    if (namespaceUri.isEmpty() || (known == LxNameEnum::xmlnsNamespace && localPart == u"xmlns")) {
        return localPart;
    }
    return (known == LxNameEnum::xmlNamespace     ? UnicodeString(u"xml:")
            : known == LxNameEnum::xmlnsNamespace ? UnicodeString(u"xmlns:")
                                                  : u"{" + namespaceUri + u"}:") +
           localPart;
}

UnicodeString& LxXmlUtil::appendName(UnicodeString& text, LxName name) {
    return text += name.toString();
}

}  // namespace TrelCommon
