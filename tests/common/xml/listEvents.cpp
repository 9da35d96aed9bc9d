// Prints what the XML parser finds in a file: "(name", "Aname=value", "-text" and ")name" lines, and for an
// error "!code message" with exit code 1. scripts/xml-conformance compares that with other parsers.

#include <iostream>

#include "common/xml/LxXmlUtil.h"

using icu::UnicodeString;
using TrelCommon::LxXmlParser;

namespace {

// Backslashes have to be doubled before newlines are replaced, because the second step adds
// backslashes of its own. A newline comes out as \n and a backslash followed by n as \\n, so the
// two stay distinct and an event keeps to one line.
std::string oneLine(UnicodeString text) {
    text.findAndReplace(u"\\", u"\\\\");
    text.findAndReplace(u"\n", u"\\n");
    std::string bytes;
    return text.toUTF8String(bytes);
}

std::string qualifiedName(TrelCommon::LxName prefix, TrelCommon::LxName name) {
    return oneLine(TrelCommon::LxXmlUtil::makeQNameStr(prefix.toString(), name.toString()));
}

}  // namespace

// Pulls events with next() and prints them as they come, so what was read before an error is
// already on standard output when the "!" line follows. The exit code is 0 at the end of the
// document, 1 after an LxError and 2 for a wrong number of arguments.
int main(int count, char** arguments) {
    if (count != 2) {
        std::cerr << "usage: xml_events FILE\n";
        return 2;
    }
    const auto parser = TrelCommon::LxXmlUtil::createXmlParser();
    try {
        parser->setInput(UnicodeString::fromUTF8(arguments[1]), {}, {});
        for (;;) {
            switch (parser->next()) {
                case LxXmlParser::START_TAG:
                    std::cout << '(' << qualifiedName(parser->getPrefix(), parser->getName()) << '\n';
                    for (int i = 0; i < parser->getAttributeCount(); ++i) {
                        std::cout << 'A'
                                  << qualifiedName(parser->getAttributePrefix(i), parser->getAttributeName(i))
                                  << '=' << oneLine(parser->getAttributeValue(i)) << '\n';
                    }
                    break;
                case LxXmlParser::END_TAG:
                    std::cout << ')' << qualifiedName(parser->getPrefix(), parser->getName()) << '\n';
                    break;
                case LxXmlParser::TEXT:
                    std::cout << '-' << oneLine(parser->getText()) << '\n';
                    break;
                // An event other than the three above ends the listing as a success.
                default:
                    return 0;
            }
        }
    } catch (const TrelCommon::LxError& error) {
        std::cout << '!' << error.getErrorCode() << ' ' << oneLine(error.getMessage()) << '\n';
        return 1;
    }
}
