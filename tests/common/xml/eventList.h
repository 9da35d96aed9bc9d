#pragma once

#include <string>

#include "common/xml/LxXmlParser.h"

// The events of a document as one text. Tags look like <name attribute='value'> and </name>, and texts stand
// as they are. With Reading::tokens, there are also &name; [CDATA] (blanks) <?instruction?> <!--comment-->
// and <!doctype>. With Errors::reported, the parser adds errors to `errors` and reads on.
struct EventList {
    static std::string utf8(const icu::UnicodeString& text);

    std::string events;
    std::string errors;  // a line "code message" for each error; a thrown error ends the events
    std::string end;     // "line:column" behind the last event
};

enum class Reading { events, tokens };
enum class Errors { thrown, reported };

EventList listEvents(TrelCommon::LxXmlParser& parser, Reading reading = Reading::events,
                     Errors errors = Errors::thrown);
EventList listEvents(const std::string& document, Reading reading = Reading::events,
                     Errors errors = Errors::thrown);
