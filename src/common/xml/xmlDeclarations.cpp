/*
 * Reads declarations by following the nesting of "<" and ">" while their characters are collected
 * in text_. readDoctype() reads the name and the external identifier, then scanDeclaration() runs
 * to the closing ">" and hands over to readEntityDeclaration() and skipIgnoredSection() where
 * these begin. A parameter reference opens its text as input, and the scan goes on inside it. The
 * scan recognises markup by looking back at the end of text_, so what one branch adds or leaves
 * out affects the tests that follow.
 */
#include <algorithm>
#include <utility>

#include "common/uri/uriText.h"
#include "common/xml/XmlParserImpl.h"
#include "common/xml/blanks.h"

// Reads the XML declaration and the DTD. Only the entities that a DTD declares are stored. Any other
// declaration is read only to find its end: quotes, comments and instructions in it are recognised, and
// parameter entities are replaced by their texts.
namespace TrelCommon {

using icu::UnicodeString;

namespace {

// Whether the text ends with "<![" and the word, with or without blanks around the word.
bool opensSection(std::u16string_view text, std::u16string_view word) {
    // For "<![ IGNORE " the last blank goes first, then the word, then the blank in front of it,
    // which leaves "<![".
    const auto trim = [&text] {
        while (!text.empty() && isBlank(text.back())) {
            text.remove_suffix(1);
        }
    };
    trim();
    if (!text.ends_with(word)) {
        return false;
    }
    text.remove_suffix(word.size());
    trim();
    return text.ends_with(u"<![");
}

// Whether the text may be the last part of a DOCTYPE, in front of the ">". It must be blank, or consist of
// declarations in brackets, as in "<!DOCTYPE svg [...]>".
bool isInternalSubset(std::u16string_view text) {
    const auto first = std::find_if_not(text.begin(), text.end(), isBlank);
    const auto last = std::find_if_not(text.rbegin(), text.rend(), isBlank);
    // A blank text has no last character to look at, so the test for it has to come first.
    return first == text.end() || (*first == u'[' && *last == u']');
}

}  // namespace

// The parts are expected in the order version, encoding, standalone. A part in the wrong place
// matches none of the later tests and ends in the error for the missing "?>". An entity may leave
// out the version, but then has to name its encoding.
void XmlParserImpl::readXmlDeclaration(bool isOfEntity) {
    // exchange() isn't reached for an entity, so the declaration of an entity doesn't count as the
    // one of the document.
    if (event_ != START_DOCUMENT || (!isOfEntity && std::exchange(hasDeclaration_, true))) {
        report(6177);
    }
    if (!skipBlanks()) {
        report(6180, u"<?xml");
    }
    std::u16string value;
    // The blanks in front of the first name were checked above. Later this tells whether blanks
    // followed the previous value.
    bool isAfterBlank = true;
    LxName name = readName();
    if (name.toString() == u"version") {
        readDeclaredValue(u"<?xml version", value);
        if (value != u"1.0" && value != u"1.1") {
            report(6182, uriText::toText(value));
        }
        isAfterBlank = skipBlanks();
        name = readName();
    } else if (!isOfEntity || name.toString() != u"encoding") {
        report(6178);
    }
    if (name.toString() == u"encoding") {
        if (!isAfterBlank) {
            report(6181, u"encoding=");
        }
        readDeclaredValue(u"encoding", value);
        applyEncoding(*input_.bytes(), uriText::toText(value));
        isAfterBlank = skipBlanks();
        name = readName();
    }
    if (name.toString() == u"standalone") {
        if (!isAfterBlank) {
            report(6181, u"standalone=");
        }
        readDeclaredValue(u"standalone", value);
        if (value != u"yes" && value != u"no") {
            report(6183);
        }
        skipBlanks();
    }
    if (!input_.skip(u'?') || !input_.skip(u'>')) {
        report(6156, input_.takeWrongCharacter());
    }
}

void XmlParserImpl::readDeclaredValue(const UnicodeString& name, std::u16string& value) {
    value.clear();
    skipBlanks();
    if (!input_.skip(u'=')) {
        report(6179, name);
    }
    skipBlanks();
    readLiteral(Literal::plain, value);
}

// Keeps the blanks in text_, and returns whether there were any, for places that require at least
// one.
bool XmlParserImpl::copyBlanks() {
    const std::size_t before = text_.size();
    while (isBlank(input_.peek())) {
        text_ += input_.peek();
        input_.skip();
    }
    return text_.size() > before;
}

void XmlParserImpl::readDoctype() {
    event_ = DOCDECL;
    if (hasRoot_) {
        report(6164);
    }
    if (hasDoctype_) {
        report(6165);
    }
    hasDoctype_ = true;
    if (!copyBlanks()) {
        report(6166, u"<!DOCTYPE");
    }
    const QName root = readQName();
    if (!root) {
        report(6147);
    }
    const UnicodeString start = UnicodeString(u"<!DOCTYPE ") +
                                (root.prefix.isEmpty() ? UnicodeString() : root.prefix.toString() + u":") +
                                root.name.toString();
    // Neither character is taken from the input here, as scanDeclaration() has to see both.
    const auto isAtRest = [this] { return input_.peek() == u'>' || input_.peek() == u'['; };
    UnicodeString publicId;
    UnicodeString systemId;
    // Stays true when there is no identifier. After a faulty one, which has already been reported,
    // the check of the remaining text is left out.
    bool isIdRead = true;
    if (!isAtRest()) {
        if (!copyBlanks()) {
            report(6166, start);
        }
        if (!isAtRest()) {
            isIdRead = readExternalId(start, false, publicId, systemId);
        }
    }
    // An extra quotation mark in the declaration can hide its ">". The ">" found here may then belong to the
    // root element, and this element would be lost without an error.
    if (scanDeclaration(false) && isIdRead &&
        !isInternalSubset(std::u16string_view(text_).substr(tokenStart_))) {
        report(6156, u">");
    }
    // The SVG DTD supplies these namespaces as default values of attributes, and such defaults
    // aren't stored here. Without these lines, the elements of a document that relies on them
    // would have no namespace.
    if (publicId.startsWith(u"-//W3C//DTD SVG")) {
        namespaces_.declarePrefix({}, LxName(u"http://www.w3.org/2000/svg"));
        namespaces_.declarePrefix(LxNameEnum::xlink, LxName(u"http://www.w3.org/1999/xlink"));
    }
    // Has to come after the internal declarations: the first declaration of an entity counts, so
    // the document can override what the external DTD declares.
    if (!features_[IGNORE_EXTERNAL_DTD] && !systemId.isEmpty()) {
        loadExternalSubset(systemId);
    }
}

// Reads SYSTEM "address", or PUBLIC "name" "address". Returns false when a part is missing. For an entity,
// all that was read is added to text_. For a DOCTYPE, only the blanks between the parts are added.
bool XmlParserImpl::readExternalId(const UnicodeString& start, bool isEntity, UnicodeString& publicId,
                                   UnicodeString& systemId) {
    const UnicodeString& keyword = readName().toString();
    const bool isPublic = keyword == u"PUBLIC";
    if (!isPublic && keyword != u"SYSTEM") {
        report(6167, start);
        return false;
    }
    // Serves only the error messages, which quote what was read so far.
    UnicodeString read = start + u" " + keyword;
    const auto copyToText = [&](const UnicodeString& text) {
        if (isEntity) {
            text_ += uriText::view(text);
        }
    };
    const auto readId = [&](UnicodeString& id, int missingCode, const UnicodeString& missingAfter) {
        if (!copyBlanks()) {
            report(6166, read);
        }
        if (!isQuote(input_.peek())) {
            report(missingCode, missingAfter);
            return false;
        }
        std::u16string value;
        UnicodeString raw;
        readLiteral(Literal::plain, value, &raw);
        id = uriText::toText(value);
        copyToText(raw);
        return true;
    };
    copyToText(keyword);
    if (isPublic) {
        if (!readId(publicId, 6168, start + u" PUBLIC")) {
            return false;
        }
        read += (isEntity ? UnicodeString(u"\"") : UnicodeString(u" \"")) + publicId + u"\"";
    }
    return readId(systemId, 6169, start + u" SYSTEM|PUBLIC");
}

// Reads the rest of a declaration. Returns true when the declaration ended with its ">".
bool XmlParserImpl::scanDeclaration(bool isSubset) {
    enum class Inside { markup, comment, instruction } inside = Inside::markup;
    std::size_t insideStart = 0;
    char16_t quote = 0;
    // The declaration itself is open, so depth starts at 1. A "<!ELEMENT ...>" inside raises it to
    // 2 and back to 1, and only a ">" that lowers it to 0 ends the loop.
    for (int depth = 1; depth > 0;) {
        const char16_t unit = input_.peek();
        if (unit == CharacterInput::endMark) {
            if (!isSubset) {
                report(6170, u"DOCTYPE");
            }
            return false;
        }
        input_.skip();
        if (quote != 0) {
            if (unit == quote) {
                quote = u'\0';
            }
        } else if (inside != Inside::markup) {
            // Only characters behind the opening count, so the hyphens of "<!-->" don't end the
            // comment they start. Quotation marks have no meaning in here.
            const std::u16string_view text = std::u16string_view(text_).substr(insideStart);
            if (unit == u'>' && text.ends_with(inside == Inside::comment ? u"--" : u"?")) {
                // text[3] exists: a text that starts with "xml" and ends with "?" has at least
                // four units.
                if (inside == Inside::instruction && text.starts_with(u"xml") && isBlank(text[3])) {
                    report(6177);
                }
                inside = Inside::markup;
                --depth;
            }
        } else if (isQuote(unit)) {
            quote = unit;
        } else if (unit == u'<') {
            ++depth;
        } else if (unit == u'>') {
            --depth;
        } else if ((unit == u'-' && textEndsWith(u"<!-")) || (unit == u'?' && textEndsWith(u"<"))) {
            inside = unit == u'-' ? Inside::comment : Inside::instruction;
            // The current unit is appended further down, so the inside begins one place later.
            insideStart = text_.size() + 1;
        } else if (unit == u'[' && opensSection(text_, u"IGNORE")) {
            // This takes the "]]>" as well, so the "<" that was counted for the section is closed
            // here. The word may come from a parameter entity, as in "<![%draft;[", because its
            // text is in text_ by now.
            skipIgnoredSection();
            --depth;
            continue;
        } else if (unit == u'%') {
            readParameterReference(isSubset);
            continue;
        } else if (unit == u'Y' && textEndsWith(u"<!ENTIT")) {
            if (isSubset) {
                text_ += unit;
            }
            // When the declaration wasn't read to its ">", that ">" is still ahead and lowers the
            // depth later.
            depth -= readEntityDeclaration() ? 1 : 0;
            continue;
        }
        // The last ">" stays out of text_, so that isInternalSubset() finds the "]" at the end.
        if (depth > 0) {
            text_ += unit;
        }
    }
    return true;
}

// Sections nest even when they are ignored, so "<![" raises the depth. The skip() at the end of
// each round also takes the final ">" of the section. Without a matching "]]>", everything up to
// the end of the input is skipped without a report.
void XmlParserImpl::skipIgnoredSection() {
    std::u16string last;  // the last three units
    for (int depth = 1; depth > 0 && !input_.isAtEnd(); input_.skip()) {
        last.erase(0, last.size() < 3 ? 0 : 1);
        last += input_.peek();
        depth += last == u"<![" ? 1 : last == u"]]>" ? -1 : 0;
    }
}

void XmlParserImpl::readParameterReference(bool isSubset) {
    const LxName name = readName();
    if (name.isEmpty()) {
        report(6171);
        return;
    }
    if (!input_.skip(u';')) {
        report(6172, name.toString() + input_.takeWrongCharacter());
        return;
    }
    if (const auto found = entities_.parameter.find(name); found != entities_.parameter.end()) {
        // `true` keeps a parameter entity apart from a general one with the same name.
        openEntity({name, true}, found->second);
    } else if (!isSubset) {
        report(7709, name.toString());
    }
}

// Reads the declaration of an entity behind "<!ENTITY". Returns true when the declaration was read with its
// ">".
bool XmlParserImpl::readEntityDeclaration() {
    UnicodeString start = u"<!ENTITY";
    const auto requireBlanks = [&] {
        if (!copyBlanks()) {
            report(6166, start);
        }
    };
    requireBlanks();
    const bool isParameter = input_.skip(u'%');
    if (isParameter) {
        text_ += u'%';
        start += u" %";
        requireBlanks();
    }
    const LxName name = readName();
    if (name.isEmpty()) {
        report(6175, u"!ENTITY ");
    }
    text_ += uriText::view(name.toString());
    start = u"<!ENTITY " + name.toString();
    requireBlanks();
    XmlEntity entity;
    if (isQuote(input_.peek())) {
        std::u16string value;
        UnicodeString raw;
        readLiteral(Literal::entityValue, value, &raw);
        text_ += uriText::view(raw);
        entity.text = uriText::toText(value);
    } else {
        UnicodeString publicId;
        entity.isExternal = true;
        // A relative address depends on the place of the declaration, and the entity may be opened
        // while another file is being read.
        entity.base = getBaseUri();
        if (!readExternalId(start, true, publicId, entity.text)) {
            return false;
        }
    }
    XmlEntities::Table& table = isParameter ? entities_.parameter : entities_.general;
    const bool isExternal = entity.isExternal;
    // Copied because the entity is moved below, while a message may still need the address.
    const UnicodeString address = entity.text;
    // The first declaration wins: after a "1" and then a "2" for the same name, "1" stays. For
    // general entities, findEntity() also finds the MathML names when these are enabled, so a
    // declaration can't replace them. For parameter entities, try_emplace() leaves an existing
    // entry as it is.
    if (isParameter || !findEntity(name)) {
        table.try_emplace(name, std::move(entity));
    }
    copyBlanks();
    // Only a general external entity can have NDATA and the name of a notation. Both are copied to
    // text_ but not stored with the entity.
    if (isExternal && !isParameter && input_.peek() != u'>') {
        start += UnicodeString(u" ... \"") + address + u"\"";
        const UnicodeString& keyword = readName().toString();
        if (keyword != u"NDATA") {
            report(6176, start);
        }
        text_ += uriText::view(keyword);
        start += u" NDATA";
        requireBlanks();
        text_ += uriText::view(readName().toString());
        copyBlanks();
    }
    if (!input_.skip(u'>')) {
        report(6156, input_.takeWrongCharacter());
        return false;
    }
    text_ += u'>';
    return true;
}

}  // namespace TrelCommon
