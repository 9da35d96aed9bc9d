/*
 * Turns what an XML parser reads into strings that tests can compare. The overload for a document
 * text creates a parser and passes it to the other one, which loops over the events, adds a
 * description of each and finally notes the position. Errors reach the same list in two ways,
 * through the parser's callback or through a caught exception, and both end in one function that
 * formats them.
 */
#include "eventList.h"

#include <sstream>

#include "common/xml/LxXmlUtil.h"

using icu::UnicodeString;
using namespace TrelCommon;

std::string EventList::utf8(const UnicodeString& text) {
    std::string bytes;
    return text.toUTF8String(bytes);
}

namespace {

std::string qualifiedName(const LxXmlParser& parser) {
    return EventList::utf8(
        LxXmlUtil::makeQNameStr(parser.getPrefix().toString(), parser.getName().toString()));
}

std::string describe(LxXmlParser& parser) {
    const std::string text = EventList::utf8(parser.getText());
    switch (parser.getEventType()) {
        case LxXmlParser::START_TAG: {
            std::string tag = "<" + qualifiedName(parser);
            // Attributes keep the parser's order, and their values aren't escaped, so a quote
            // inside a value appears as it is.
            for (int i = 0; i < parser.getAttributeCount(); ++i) {
                tag += " " +
                       EventList::utf8(LxXmlUtil::makeQNameStr(parser.getAttributePrefix(i).toString(),
                                                               parser.getAttributeName(i).toString())) +
                       "='" + EventList::utf8(parser.getAttributeValue(i)) + "'";
            }
            return tag + ">";
        }
        case LxXmlParser::END_TAG:
            return "</" + qualifiedName(parser) + ">";
        case LxXmlParser::ENTITY_REF:
            return "&" + EventList::utf8(parser.getName().toString()) + ";";
        case LxXmlParser::CDSECT:
            return "[" + text + "]";
        case LxXmlParser::IGNORABLE_WHITESPACE:
            return "(" + text + ")";
        case LxXmlParser::PROCESSING_INSTRUCTION:
            return "<?" + text + "?>";
        case LxXmlParser::COMMENT:
            return "<!--" + text + "-->";
        case LxXmlParser::DOCDECL:
            return "<!" + text + ">";
        default:
            return text;
    }
}

// Has the signature of the parser's callback, so the list comes as an untyped pointer and must
// point to an EventList. The line break goes only between errors, never before the first.
void note(const LxError& error, void* list) {
    std::string& errors = static_cast<EventList*>(list)->errors;
    errors += (errors.empty() ? "" : "\n") + std::to_string(error.getErrorCode()) + " " +
              EventList::utf8(error.getMessage());
}

}  // namespace

EventList listEvents(LxXmlParser& parser, Reading reading, Errors errors) {
    EventList list;
    if (errors == Errors::reported) {
        parser.setCallbackError(note, &list);
    }
    try {
        while ((reading == Reading::events ? parser.next() : parser.nextToken()) !=
               LxXmlParser::END_DOCUMENT) {
            list.events += describe(parser);
        }
    } catch (const LxError& error) {
        // Events read before the error stay in the list. Only LxError is caught; other exceptions
        // reach the caller.
        note(error, &list);
    }
    // The callback points to the local list, so it must be removed before the function returns, as
    // the parser may live longer.
    parser.setCallbackError(nullptr, nullptr);
    list.end = std::to_string(parser.getLineNumber()) + ":" + std::to_string(parser.getColumnNumber());
    return list;
}

EventList listEvents(const std::string& document, Reading reading, Errors errors) {
    // Declared before the parser and therefore destroyed after it, since the parser reads from the
    // stream during the loop.
    std::istringstream stream(document);
    const LxPtr<LxXmlParser> parser = LxXmlUtil::createXmlParser();
    EventList list;
    if (errors == Errors::reported) {
        parser->setCallbackError(note, &list);
    }
    // Outside the try block of the other overload, so an error thrown here goes to the caller.
    parser->setInput(stream, {}, {});
    return listEvents(*parser, reading, errors);
}
