/*
 * Turns character data, references, CDATA sections, comments and processing instructions into
 * events: a reader sets event_ and appends characters to text_, where the current token begins at
 * tokenStart_. Runs without markup are taken from input_.ahead() piece by piece, and advance()
 * then has to move the input by the length that was copied. A reference by name is only recorded
 * in reference_, while expand() looks a name up and opens its text as further input. Text,
 * references and CDATA sections outside the root element are read to their end, reported and
 * dropped.
 */
#include <algorithm>

#include "common/uri/uriText.h"
#include "common/xml/XmlParserImpl.h"
#include "common/xml/blanks.h"
#include "common/xml/scanning.h"

// Reads the content between tags. Texts are copied up to the next character that may be markup, such as "<"
// or "&".
namespace TrelCommon {

using icu::UnicodeString;

namespace {

constexpr char16_t endMark = CharacterInput::endMark;

// Adds a digit to a value. A value that is too large for a character stays at 0x110000, so that it can't
// overflow and look valid.
char32_t withDigit(char32_t value, char32_t base, char32_t digit) {
    // The limit holds once it is reached, as 0x110000 * 16 + 15 still fits into 32 bits and is cut
    // back again. Without it, "&#x100000041;" would wrap around to 0x41 and pass as "A".
    return std::min<char32_t>(value * base + digit, 0x110000);
}

}  // namespace

bool XmlParserImpl::isOutsideRoot() {
    if (getDepth() > 0) {
        return false;
    }
    report(6158);
    return true;
}

bool XmlParserImpl::textEndsWith(std::u16string_view end) const {
    // Looks only at the current token, so that "]]" from an earlier token can't complete a "]]>".
    return std::u16string_view(text_).substr(tokenStart_).ends_with(end);
}

void XmlParserImpl::readText() {
    event_ = TEXT;
    for (;;) {
        const std::u16string_view ahead = input_.ahead();
        const std::size_t length = lengthUntil(ahead, [](char16_t unit) {
            return (unit == u'<') | (unit == u'&') | (unit == u'>') | (unit == endMark);
        });
        text_.append(ahead.substr(0, length));
        input_.advance(length);
        // The whole piece was plain, and the run may go on in the next one. An empty piece means
        // that nothing is left, and must not repeat the loop.
        if (length == ahead.size() && length > 0) {
            continue;
        }
        if (ahead.empty() || ahead[length] != u'>') {
            break;
        }
        input_.skip();
        text_ += u'>';
        // Tested on text_ rather than on the piece, since "]]" and ">" may come from different
        // pieces.
        if (textEndsWith(u"]]>")) {
            report(6160);
        }
    }
    if (getDepth() == 0) {
        event_ = IGNORABLE_WHITESPACE;
        if (!std::all_of(text_.begin() + static_cast<std::ptrdiff_t>(tokenStart_), text_.end(), isBlank)) {
            text_.resize(tokenStart_);
            report(6158);
        }
    }
}

void XmlParserImpl::readReferenceToken() {
    event_ = ENTITY_REF;
    // Comes before the check for the root, so that the input is past the reference in either case.
    // A name leaves `character` at 0 and adds nothing to text_.
    reference_ = readReference();
    if (isOutsideRoot()) {
        reference_ = {};
        event_ = IGNORABLE_WHITESPACE;
    } else if (reference_.character != 0) {
        const UnicodeString character(static_cast<UChar32>(reference_.character));
        text_ += uriText::view(character);
    }
}

// Starts behind the "&". After an error, the result has neither a name nor a character.
XmlParserImpl::Reference XmlParserImpl::readReference() {
    if (input_.skip(u'#')) {
        return {LxName(), readCharacterReference()};
    }
    const LxName name = readName();
    if (name.isEmpty()) {
        report(6171);
        return {};
    }
    if (!input_.skip(u';')) {
        report(6172, input_.takeWrongCharacter());
        return {};
    }
    return {name};
}

// Returns 0 after an error, which is unambiguous because character 0 is forbidden, too. For
// "&#x41;" the value is first 4, then 4 * 16 + 1 = 65.
char32_t XmlParserImpl::readCharacterReference() {
    UnicodeString digits;
    const char32_t base = input_.skip(u'x') ? 16 : 10;
    if (base == 16) {
        digits += u'x';
    }
    char32_t value = 0;
    bool hasDigit = false;
    for (;; hasDigit = true) {
        const char16_t unit = input_.peek();
        // 16 means "no digit" and ends the loop in both bases. In base 10, "a" gives 10 and ends
        // it as well.
        const char32_t digit = unit >= u'0' && unit <= u'9'   ? unit - u'0'
                               : unit >= u'a' && unit <= u'f' ? unit - u'a' + 10
                               : unit >= u'A' && unit <= u'F' ? unit - u'A' + 10
                                                              : 16;
        if (digit >= base) {
            break;
        }
        value = withDigit(value, base, digit);
        if (digits.length() < 100) {
            digits += unit;
        }
        input_.skip();
    }
    if (!hasDigit || !input_.skip(u';')) {
        const bool isAtBlank = isBlank(input_.peek());
        report(isAtBlank ? 6193 : 6194, digits + input_.takeWrongCharacter());
        return 0;
    }
    // Surrogates, 0xFFFE and 0xFFFF are excluded, and so is 0x110000, where withDigit() holds
    // values that are too large.
    const bool isAllowed = value == 9 || value == 10 || value == 13 || (value >= 0x20 && value < 0xD800) ||
                           (value >= 0xE000 && value < 0xFFFE) || (value >= 0x10000 && value < 0x110000);
    if (!isAllowed) {
        report(6195, digits);
        return 0;
    }
    return value;
}

const XmlEntity* XmlParserImpl::findEntity(LxName name) const {
    if (const auto found = entities_.general.find(name); found != entities_.general.end()) {
        return &found->second;
    }
    return hasMathMLEntities_ ? findMathMLEntity(name.toString()) : nullptr;
}

bool XmlParserImpl::openEntity(CharacterInput::Entity name, const XmlEntity& entity) {
    // The text of an external entity is its address, so its length says nothing about what will be
    // read.
    if (!input_.canOpen(name, entity.isExternal ? 0 : entity.text.length())) {
        report(6201, name.name.toString());
        return false;
    }
    if (entity.isExternal) {
        return openFile(name, entity);
    }
    input_.openText(name, entity.text);
    return true;
}

void XmlParserImpl::expand(LxName name) {
    if (const XmlEntity* entity = findEntity(name)) {
        openEntity({name, false}, *entity);
    } else if (!features_[IGNORE_UNDEFINED_ENTITIES]) {
        report(7710, name.toString());
    }
}

// Copies up to and including `last`. Returns false when the input ends first; what was copied
// stays in text_.
bool XmlParserImpl::copyThrough(char16_t last) {
    for (;;) {
        const std::u16string_view ahead = input_.ahead();
        const std::size_t length =
            lengthUntil(ahead, [last](char16_t unit) { return (unit == last) | (unit == endMark); });
        text_.append(ahead.substr(0, length));
        input_.advance(length);
        if (length < ahead.size()) {
            const bool isThere = input_.skip(last);
            if (isThere) {
                text_ += last;
            }
            return isThere;
        }
        if (ahead.empty()) {
            return false;
        }
    }
}

// Stops at each last character of the terminator and looks back from there. In "a>b]]>" the first
// ">" fails the test, the second one passes, and "a>b" remains. Characters in front of `start`
// can't be part of the terminator.
bool XmlParserImpl::copyUpTo(std::u16string_view terminator) {
    const std::size_t start = text_.size();
    while (copyThrough(terminator.back())) {
        if (std::u16string_view(text_).substr(start).ends_with(terminator)) {
            text_.resize(text_.size() - terminator.size());
            return true;
        }
    }
    return false;
}

bool XmlParserImpl::readInstruction() {
    const LxName target = readName();
    if (target == LxNameEnum::xml) {
        readXmlDeclaration(false);
        return false;
    }
    event_ = PROCESSING_INSTRUCTION;
    const UnicodeString& name = target.toString();
    // The exact "xml" was handled above, so this finds spellings such as "XML", which are
    // reserved.
    if (name.caseCompare(u"xml", 0) == 0) {
        report(6187, name);
    }
    text_ += uriText::view(name);
    const char16_t separator = input_.peek();
    if (target.isEmpty() || (!isBlank(separator) && separator != u'?')) {
        report(6188, name);
    }
    if (!copyUpTo(u"?>")) {
        report(6189);
    }
    return true;
}

bool XmlParserImpl::readMarkupDeclaration() {
    if (input_.skip(u'-')) {
        if (input_.skip(u'-')) {
            readComment();
            return true;
        }
        report(6185);
        return false;
    }
    if (input_.skip(u'[')) {
        const UnicodeString& name = readName().toString();
        const bool isCData = name == u"CDATA";
        if (isCData && input_.skip(u'[')) {
            readCData();
            return true;
        }
        if (isCData) {
            report(6184);
        }
        report(6159, name);
        return false;
    }
    const UnicodeString& name = readName().toString();
    if (name == u"DOCTYPE") {
        readDoctype();
        return true;
    }
    report(6186, name);
    return false;
}

void XmlParserImpl::readCData() {
    event_ = CDSECT;
    if (!copyUpTo(u"]]>")) {
        report(6161);
    }
    if (isOutsideRoot()) {
        event_ = IGNORABLE_WHITESPACE;
        text_.resize(tokenStart_);
    }
}

// When two hyphens meet, only the first is in text_ while the next character is checked. "a-b-->"
// gives "a-b-", and pop_back() leaves "a-b".
void XmlParserImpl::readComment() {
    event_ = COMMENT;
    while (copyThrough(u'-')) {
        if (!input_.skip(u'-')) {
            continue;
        }
        if (input_.skip(u'>')) {
            text_.pop_back();
            return;
        }
        report(6163);
        // "--->" ends the comment, too.
        while (input_.skip(u'-')) {
            text_ += u'-';
        }
        if (input_.skip(u'>')) {
            text_.pop_back();
            return;
        }
        // The hyphens didn't end the comment, so the one that was skipped without a copy is added.
        text_ += u'-';
    }
    report(6162);
}

}  // namespace TrelCommon
