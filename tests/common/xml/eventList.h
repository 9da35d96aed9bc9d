#pragma once

#include <string>

#include "common/xml/LxXmlParser.h"

// The events of a document as one line: <name attribute='value'>, </name>, texts as they are, and for the
// events of nextToken() &name; [CDATA] (blanks) <?instruction?> <!--comment--> <!doctype>. With
// Errors::reported, the parser notes errors in a list and reads on.
struct EventList {
    static std::string utf8(const icu::UnicodeString& text);

    std::string events;
    std::string errors;  // "code message" of each, divided by line feeds; a thrown one ends the events
    std::string end;     // "line:column" behind the last event
};

enum class Reading { events, tokens };
enum class Errors { thrown, reported };

EventList listEvents(TrelCommon::LxXmlParser& parser, Reading reading = Reading::events,
                     Errors errors = Errors::thrown);
EventList listEvents(const std::string& document, Reading reading = Reading::events,
                     Errors errors = Errors::thrown);
