#include <iterator>

#include "common/values/LxUtil.h"
#include "common/xml/XmlParserImpl.h"
#include "common/xml/eventNames.h"

// Errors have the codes from 6145 on. The two warnings have the codes 7709 and 7710, which are 6173 and 6174
// with some of the warningBits set. A callback gets the codes unchanged. Without a callback, errors and
// warnings are thrown: their text then also tells the place in the document, and warningBits are removed from
// their code.
namespace TrelCommon {

using icu::UnicodeString;

namespace {

constexpr int warningBits = 0x0700;
constexpr int firstCode = 6145;
constexpr int firstEndingCode = 6201;

// "%1" and "%2" stand for the details that the parser adds.
constexpr const char16_t* messages[] = {
    u"Missing end tag.",
    u"Only one top level element is allowed.",
    u"Invalid root tag name after '<!DOCTYPE'.",
    u"Invalid start tag name.",
    u"Invalid end tag name.",
    u"End tag '%1' does not match the start tag '%2'.",
    u"Undeclared namespace prefix: %1",
    u"Duplicate attribute: %1",
    u"Invalid attribute name.",
    u"Missing '=' after attribute name.",
    u"Missing whitespace between attributes.",
    u"Unexpected character: %1",
    u"Unexpected whitespace after '%1'.",
    u"Unexpected text at top level of the document.",
    u"Unexpected '<![%1'.",
    u"Unexpected ']]>'.",
    u"Unexpected end of input while looking for CDATA section terminator ']]>'.",
    u"Unexpected end of input while looking for comment terminator '-->'.",
    u"Unexpected character after -- in comment",
    u"Unexpected DOCTYPE declaration outside of prolog.",
    u"Cannot have multiple DOCTYPE declarations.",
    u"Missing whitespace after '%1'.",
    u"ExternalID is expected after '%1'.",
    u"PubidLiteral is expected after '%1'.",
    u"SystemLiteral is expected after '%1'.",
    u"Unexpected end of input in %1 declaration.",
    u"Empty entity name.",
    u"Invalid character in entity reference: %%1;",
    u"Reference to undefined entity: %%1;",
    u"Reference to undefined entity: &%1;",
    u"Entity name is expected after '%1'.",
    u"NDATA is expected after '%1'.",
    u"Unexpected XML declaration.",
    u"Missing 'version=' after '<?xml ' in XML declaration.",
    u"Missing '=' after '%1' in XML declaration.",
    u"Missing whitespace after '%1' in XML declaration.",
    u"Missing whitespace before '%1' in XML declaration.",
    u"Unsupported XML version: %1",
    u"Invalid standalone declaration in XML declaration.",
    u"Invalid syntax in CDATA section.",
    u"Invalid syntax in comment.",
    u"Unexpected '<!%1'.",
    u"The name 'xml' must be lower case: <?%1",
    u"Missing whitespace after PI target: <?%1",
    u"Unexpected end of input while looking for PI terminator '?>'.",
    u"Missing quotation character (\" or ').",
    u"Unexpected end of input while looking for literal terminator (%1).",
    u"Unexpected '<' in attribute value.",
    u"Unexpected whitespace in character reference: &#%1;",
    u"Invalid character in character reference: &#%1;",
    u"Invalid unicode character: &#%1;",
    u"Invalid character.",
    u"Unknown or unsupported encoding: %1.",
    nullptr,  // 6198 to 6200 belong to LxMSXmlParser
    nullptr,
    nullptr,
    u"Entity reference loop or too much entity text: &%1;",
    u"Elements are nested too deeply.",
};

UnicodeString messageOf(int code, const UnicodeString& detail, const UnicodeString& secondDetail) {
    UnicodeString message = messages[(code & ~warningBits) - firstCode];
    // "%2" is replaced first, since `detail` may itself contain "%2".
    for (const auto& [mark, text] : {std::pair(u"%2", &secondDetail), std::pair(u"%1", &detail)}) {
        const std::int32_t place = message.indexOf(mark);
        if (place >= 0) {
            message.replace(place, 2, *text);
        }
    }
    return message;
}

}  // namespace

UnicodeString XmlParserImpl::getPositionDescription() const {
    const CharacterInput::Place& place = input_.place();
    const CharacterInput::Position position = input_.position();
    UnicodeString text = eventNames[event_];
    if (const UnicodeString& where = place.location.isEmpty() ? place.base : place.location;
        !where.isEmpty()) {
        text += UnicodeString(u", '") + where + u"'";
    }
    if (position.line != -1) {
        text += UnicodeString(u", Line ") + LxUtil::toString(position.line);
    }
    if (position.column != -1) {
        text += UnicodeString(u", Col ") + LxUtil::toString(position.column);
    }
    return text + u".";
}

void XmlParserImpl::report(int code, const UnicodeString& detail, const UnicodeString& secondDetail) {
    if (isEnded_) {
        return;  // the document has already ended with an error
    }
    UnicodeString message = messageOf(code, detail, secondDetail);
    const UnicodeString source = u"TrelCommon::XmlParserImpl";
    isEnded_ = !callback_ || (code & ~warningBits) >= firstEndingCode;
    if (callback_) {
        callback_(LxError(static_cast<unsigned short>(code), message, source), userData_);
        return;
    }
    message += UnicodeString(u"\n") + getPositionDescription();
    throw LxError(static_cast<unsigned short>(code & ~warningBits), message, source);
}

}  // namespace TrelCommon
