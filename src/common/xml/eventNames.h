#pragma once

namespace TrelCommon {

// The names of the parser's events, in the order of LxXmlParser::EventType. getPositionDescription() uses
// them.
inline constexpr const char16_t* eventNames[] = {
    u"START_DOCUMENT",
    u"END_DOCUMENT",
    u"START_TAG",
    u"END_TAG",
    u"TEXT",
    u"CDSECT",
    u"ENTITY_REF",
    u"IGNORABLE_WHITESPACE",
    u"PROCESSING_INSTRUCTION",
    u"COMMENT",
    u"DOCDECL",
};

}  // namespace TrelCommon
