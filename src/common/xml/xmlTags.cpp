#include <algorithm>
#include <array>
#include <set>

#include "common/uri/uriText.h"
#include "common/xml/LxXmlUtil.h"
#include "common/xml/XmlParserImpl.h"
#include "common/xml/blanks.h"

// Reads names, tags and quoted literals. A literal without special characters is copied as it is. Any other
// literal is first read up to its closing quote and then read again, because the texts of its entities may
// contain quotes.
namespace TrelCommon {

using icu::UnicodeString;

namespace {

constexpr int mostOpenElements = 1024;

struct Range {
    char32_t first;
    char32_t last;
};
constexpr Range nameStarts[] = {
    {0xC0, 0x2FF},    {0x370, 0x37D},   {0x37F, 0x1FFF},  {0x200C, 0x200D},
    {0x2070, 0x218F}, {0x2C00, 0x2FEF}, {0x3001, 0xD7FF}, {0xF900, 0xEFFFF},
};
constexpr Range nameParts[] = {{0xB7, 0xB7}, {0x300, 0x36F}, {0x203F, 0x2040}};

template <std::size_t count>
bool isIn(const Range (&ranges)[count], char32_t character) {
    return std::any_of(std::begin(ranges), std::end(ranges), [character](const Range& range) {
        return character >= range.first && character <= range.last;
    });
}

constexpr bool isAsciiNameStart(char16_t unit) {
    return (unit >= u'a' && unit <= u'z') || (unit >= u'A' && unit <= u'Z') || unit == u'_';
}

// Tells for each ASCII character whether it can be a part of a name. This is a table, because it is needed
// for each letter of each tag.
constexpr auto asciiNameParts = [] {
    std::array<bool, 0x80> parts{};
    for (char16_t unit = 0; unit < parts.size(); ++unit) {
        parts[unit] =
            isAsciiNameStart(unit) || (unit >= u'0' && unit <= u'9') || unit == u'-' || unit == u'.';
    }
    return parts;
}();

bool isAsciiNamePart(char16_t unit) {
    return unit < asciiNameParts.size() && asciiNameParts[unit];
}

bool isNameStart(char32_t character) {
    return character < 0x80 ? isAsciiNameStart(static_cast<char16_t>(character))
                            : character != CharacterInput::endMark && isIn(nameStarts, character);
}

bool isNamePart(char32_t character) {
    return character < 0x80 ? isAsciiNamePart(static_cast<char16_t>(character))
                            : isNameStart(character) || isIn(nameParts, character);
}

UnicodeString qualifiedName(LxName prefix, LxName name) {
    return LxXmlUtil::makeQNameStr(prefix.toString(), name.toString());
}

}  // namespace

bool XmlParserImpl::skipBlanks() {
    bool wasThere = false;
    while (isBlank(input_.peek())) {
        input_.skip();
        wasThere = true;
    }
    return wasThere;
}

LxName XmlParserImpl::readName() {
    const std::u16string_view ahead = input_.ahead();
    if (ahead.empty()) {
        return {};
    }
    std::u16string_view name;
    std::size_t length = 0;
    if (isAsciiNameStart(ahead.front())) {
        while (length < ahead.size() && isAsciiNamePart(ahead[length])) {
            ++length;
        }
    }
    if (length > 0 && length < ahead.size() && ahead[length] < 0x80) {
        name = ahead.substr(0, length);
        input_.advance(length);
    } else {
        // The name may have letters outside of ASCII, or be longer than `ahead`, which never ends within a
        // surrogate pair.
        name_.clear();
        for (std::u16string_view rest = ahead; !rest.empty(); rest = input_.ahead()) {
            std::int32_t used = 0;
            UChar32 character = 0;
            U16_NEXT(rest.data(), used, static_cast<std::int32_t>(std::min<std::size_t>(rest.size(), 2)),
                     character);
            const auto letter = static_cast<char32_t>(character);
            if (!(name_.empty() ? isNameStart(letter) : isNamePart(letter))) {
                break;
            }
            name_.append(rest.substr(0, static_cast<std::size_t>(used)));
            input_.advance(static_cast<std::size_t>(used));
        }
        name = name_;
    }
    if (name.empty()) {
        return {};
    }
    auto known = knownNames_.find(name);
    if (known == knownNames_.end()) {
        const LxName made(uriText::toText(name));
        known = knownNames_.emplace(uriText::view(made.toString()), made).first;
    }
    lastName_ = known->first;
    return known->second;
}

XmlParserImpl::QName XmlParserImpl::readQName() {
    const LxName first = readName();
    if (first.isEmpty() || !input_.skip(u':')) {
        return {{}, first};
    }
    return {first, readName()};
}

void XmlParserImpl::readStartTag() {
    namespaces_.pushContext();
    event_ = START_TAG;
    isEmptyTag_ = false;
    attributes_.clear();
    values_.clear();
    if (getDepth() > mostOpenElements) {
        report(6202);
    }
    if (getDepth() == 1 && hasRoot_) {
        report(6146);
    }
    if (skipBlanks()) {
        report(6157, u"<");
    }
    const QName name = readQName();
    if (!name) {
        report(6148);
    }
    openTags_.resize(static_cast<std::size_t>(getDepth()));
    openTags_.back() = name && name.prefix.isEmpty() ? lastName_ : std::u16string_view();
    readAttributes(skipBlanks());
    while (isNameStart(input_.peek())) {
        report(6155);
        readAttributes(true);
    }
    if (input_.skip(u'/')) {
        isEmptyTag_ = true;
        if (skipBlanks()) {
            report(6157, u"/");
            input_.skip(u'>');
        } else if (!input_.skip(u'>')) {
            report(6156, input_.takeWrongCharacter());
        }
    } else if (!input_.skip(u'>')) {
        report(6156, input_.takeWrongCharacter());
    }
    if (getDepth() == 1) {
        declareKnownRoot(name.name);
    }
    const LxName namespaceUri = getNamespace(name.prefix);
    if (namespaceUri.isEmpty() && !name.prefix.isEmpty()) {
        report(6151, name.prefix.toString());
    }
    namespaces_.setElement(namespaceUri, name.prefix, name.name);
    if (!hasRoot_) {
        hasRoot_ = true;
        if (!features_[IGNORE_EXTERNAL_DTD] && !hasDoctype_ && name.name.toString() == u"math" &&
            namespaceUri.toString() == u"http://www.w3.org/1998/Math/MathML") {
            addMathMLEntityMap();
        }
    }
    resolveAttributes();
}

void XmlParserImpl::declareKnownRoot(LxName root) {
    const UnicodeString& name = root.toString();
    const bool isSvg = name == u"svg";
    if (!isSvg && name != u"chart") {
        return;
    }
    const std::pair<LxName, const char16_t*> usual[] = {
        {LxName(), isSvg ? u"http://www.w3.org/2000/svg" : u"http://quillmark.example/plotwise"},
        {LxNameEnum::xlink, u"http://www.w3.org/1999/xlink"},
    };
    for (const auto& [prefix, uri] : usual) {
        if (getNamespace(prefix).isEmpty()) {
            namespaces_.declarePrefix(prefix, LxName(uri));
        }
    }
}

void XmlParserImpl::readAttributes(bool isAfterBlank) {
    for (; isAfterBlank; isAfterBlank = skipBlanks()) {
        const char16_t next = input_.peek();
        if (next == u'>' || next == u'/' || next == CharacterInput::endMark) {
            return;
        }
        const QName name = readQName();
        if (!name) {
            report(6153);
            if (input_.peek() != u'=') {
                return;
            }
        }
        skipBlanks();
        if (!input_.skip(u'=')) {
            report(6154);
        }
        skipBlanks();
        const std::size_t start = values_.size();
        readLiteral(Literal::attribute, values_);
        LxName namespaceUri;
        const bool isDefault = name.prefix.isEmpty() && name.name == LxNameEnum::xmlns;
        if (isDefault || name.prefix == LxNameEnum::xmlns) {
            namespaceUri = LxNameEnum::xmlnsNamespace;
            namespaces_.declarePrefix(isDefault ? LxName() : name.name,
                                      LxName(uriText::toText(std::u16string_view(values_).substr(start))));
        }
        attributes_.push_back({name.prefix, name.name, namespaceUri, start, values_.size()});
    }
}

void XmlParserImpl::resolveAttributes() {
    const auto key = [](const Attribute& attribute) {
        return std::pair(attribute.name, attribute.namespaceUri);
    };
    constexpr std::size_t few = 12;
    std::set<std::pair<LxName, LxName>> seen;
    for (std::size_t i = 0; i < attributes_.size(); ++i) {
        Attribute& attribute = attributes_[i];
        if (!attribute.prefix.isEmpty() && attribute.namespaceUri.isEmpty()) {
            attribute.namespaceUri = getNamespace(attribute.prefix);
            if (attribute.namespaceUri.isEmpty()) {
                if (features_[ALLOW_UNDECLARED_ATTRIBUTE_PREFIX]) {
                    attribute.namespaceUri = attribute.prefix;
                } else {
                    report(6151, attribute.prefix.toString());
                }
            }
        }
        const auto end = attributes_.begin() + static_cast<std::ptrdiff_t>(i);
        const bool isDouble = attributes_.size() > few
                                  ? !seen.insert(key(attribute)).second
                                  : std::any_of(attributes_.begin(), end, [&](const Attribute& other) {
                                        return key(other) == key(attribute);
                                    });
        if (isDouble) {
            report(6152, qualifiedName(attribute.prefix, attribute.name));
        }
    }
}

void XmlParserImpl::readEndTag() {
    event_ = END_TAG;
    // Nearly all end tags are only the expected name and ">". Then the name needn't be looked up.
    const auto depth = static_cast<std::size_t>(getDepth());
    const std::u16string_view expected = depth > 0 ? openTags_[depth - 1] : std::u16string_view();
    const std::u16string_view ahead = input_.ahead();
    if (!expected.empty() && ahead.size() > expected.size() && ahead[expected.size()] == u'>' &&
        ahead.starts_with(expected)) {
        input_.advance(expected.size() + 1);
        return;
    }
    if (skipBlanks()) {
        report(6157, u"</");
    }
    const QName name = readQName();
    const NamespaceManager::Element& open = namespaces_.element();
    if (!name) {
        report(6149);
    } else if (name.name != open.name || name.prefix != open.prefix) {
        report(6150, qualifiedName(name.prefix, name.name), qualifiedName(open.prefix, open.name));
    }
    skipBlanks();
    if (!input_.skip(u'>')) {
        report(6156, input_.takeWrongCharacter());
    }
}

void XmlParserImpl::readRawLiteral(char16_t quote, std::u16string& raw) {
    for (;;) {
        const std::u16string_view ahead = input_.ahead();
        const auto end = std::find_if(ahead.begin(), ahead.end(), [quote](char16_t unit) {
            return unit == quote || unit == CharacterInput::endMark;
        });
        raw.append(ahead.begin(), end);
        input_.advance(static_cast<std::size_t>(end - ahead.begin()));
        if (end != ahead.end() || ahead.empty()) {
            break;
        }
    }
    if (!input_.skip(quote)) {
        report(6191, quote);
    }
}

bool XmlParserImpl::readLiteral(Literal kind, std::u16string& value, UnicodeString* rawText) {
    const char16_t quote = input_.peek();
    if (!isQuote(quote)) {
        report(6190);
        return false;
    }
    input_.skip();
    if (!rawText) {
        const std::u16string_view ahead = input_.ahead();
        const auto end = std::find_if(ahead.begin(), ahead.end(), [quote](char16_t unit) {
            return unit == quote || unit == u'&' || unit == u'<' || unit == u'%' || unit < u' ' ||
                   unit == CharacterInput::endMark;
        });
        if (end != ahead.end() && *end == quote) {
            value.append(ahead.begin(), end);
            input_.advance(static_cast<std::size_t>(end - ahead.begin()) + 1);
            return true;
        }
    }
    const CharacterInput::Position start = input_.position();
    std::u16string raw;
    readRawLiteral(quote, raw);
    const UnicodeString text = uriText::toText(raw);
    if (rawText) {
        *rawText = UnicodeString(quote) + text + quote;
    }
    input_.openLiteral(text, start);
    expandLiteral(kind, value);
    input_.closeLiteral();
    return true;
}

void XmlParserImpl::expandLiteral(Literal kind, std::u16string& value) {
    for (;;) {
        const char16_t unit = input_.peek();
        if (unit == CharacterInput::endMark) {
            if (input_.isAtEnd()) {
                return;
            }
            input_.skip();
            report(6196);
            continue;
        }
        if (kind != Literal::plain && unit == u'&') {
            input_.skip();
            expandInLiteral(kind, value);
            continue;
        }
        if (kind == Literal::entityValue && unit == u'%' && (isSubset_ || input_.isInsideFile())) {
            input_.skip();
            expandParameterInLiteral(value);
            continue;
        }
        if (kind == Literal::attribute && unit == u'<') {
            report(6192);
        }
        value += kind != Literal::entityValue && isBlank(unit) ? u' ' : unit;
        input_.skip();
    }
}

void XmlParserImpl::expandInLiteral(Literal kind, std::u16string& value) {
    const Reference reference = readReference();
    if (reference.character != 0) {
        value += uriText::view(UnicodeString(static_cast<UChar32>(reference.character)));
    }
    if (reference.entity.isEmpty()) {
        return;
    }
    const UnicodeString& name = reference.entity.toString();
    if (kind == Literal::entityValue) {
        // The reference stays in the value of the new entity. It is replaced when the new entity is used.
        (value += u'&').append(uriText::view(name)) += u';';
        return;
    }
    const XmlEntity* entity = findEntity(reference.entity);
    if (entity && !entity->isExternal) {
        openEntity({reference.entity, false}, *entity);
    } else if (entity ? !features_[IGNORE_EXTERNAL_DTD] : !features_[IGNORE_UNDEFINED_ENTITIES]) {
        report(7710, name);  // the entity is undefined, or external, which attributes must not use
    }
}

void XmlParserImpl::expandParameterInLiteral(std::u16string& value) {
    const LxName name = readName();
    const bool isReference = !name.isEmpty() && input_.skip(u';');
    if (isReference) {
        if (const auto found = entities_.parameter.find(name); found != entities_.parameter.end()) {
            openEntity({name, true}, found->second);
            return;
        }
    }
    (value += u'%').append(uriText::view(name.toString()));
    if (isReference) {
        value += u';';
    }
}

}  // namespace TrelCommon
