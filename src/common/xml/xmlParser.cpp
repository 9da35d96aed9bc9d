// How events are read. next() joins all pieces of one text: characters, CDATA sections and references. It
// leaves out comments and instructions, and puts the texts of entities into the input, where they are read.
// nextToken() gives each piece, comment and instruction separately.
#include <algorithm>
#include <sstream>

#include "common/base/throwError.h"
#include "common/uri/LxUri.h"
#include "common/uri/uriText.h"
#include "common/xml/XmlParserImpl.h"
#include "common/xml/blanks.h"
#include "common/xml/webAddress.h"
#include "platform/hexText.h"

namespace TrelCommon {

using icu::UnicodeString;

namespace {

enum Source {
    checkStreamSource = 10,
    setInputSource = 12,
    whitespaceSource = 13,
    emptyTagSource = 14,
    valueSource = 18
};

// A short text is stored inside the UnicodeString object. Only a longer text needs toText(), which reserves
// no more memory than needed.
UnicodeString makeText(std::u16string_view units) {
    return units.size() < 28 ? UnicodeString(units.data(), static_cast<std::int32_t>(units.size()))
                             : uriText::toText(units);
}

}  // namespace

XmlParserImpl::XmlParserImpl() {
    reset();
}

XmlParserImpl::~XmlParserImpl() = default;

void XmlParserImpl::setFeature(Feature feature, bool on) {
    if (feature >= 0 && feature < static_cast<int>(std::size(features_))) {
        features_[feature] = on;
    }
    if (feature == IGNORE_EXTERNAL_DTD) {
        mayOpenEverything_ = !on;
    }
}

bool XmlParserImpl::getFeature(Feature feature) const {
    return feature >= 0 && feature < static_cast<int>(std::size(features_)) && features_[feature];
}

void XmlParserImpl::setCallbackError(ErrorCallback callback, void* userData) {
    callback_ = callback;
    userData_ = userData;
}

void XmlParserImpl::reset() {
    input_.clear();
    event_ = START_DOCUMENT;
    next_ = Next::unknown;
    isEnded_ = isEmptyTag_ = hasDeclaration_ = hasDoctype_ = hasRoot_ = hasMathMLEntities_ = false;
    text_.clear();
    tokenStart_ = 0;
    attributes_.clear();
    encodingName_.remove();
    namespaces_.popAll();
    entities_.parameter.clear();
    entities_.general.clear();
    // The texts of "lt" and "amp" are character references, because the text of an entity is read as markup.
    defineEntityReplacementText(LxName(u"lt"), u"&#60;");
    defineEntityReplacementText(LxName(u"amp"), u"&#38;");
    defineEntityReplacementText(LxName(u"gt"), u">");
    defineEntityReplacementText(LxName(u"quot"), u"\"");
    defineEntityReplacementText(LxName(u"apos"), u"'");
}

void XmlParserImpl::setInput(const UnicodeString& location, const UnicodeString& encoding,
                             const UnicodeString& base) {
    closeStream();
    reset();
    callersStream_ = nullptr;
    LxUri uri(location);
    bool isForbidden = false;
    std::unique_ptr<std::istream> stream =
        openHere(uri, isSubset_ ? redirectFolder() : UnicodeString(), isForbidden);
    if (isForbidden) {
        stream = std::make_unique<std::istringstream>();  // a DTD that may not be opened counts as empty
    }
    if (!stream) {
        throwIOError(4099, setInputSource, uri.toString());
    }
    if (!isSubset_) {
        ownFolder_ = base.isEmpty() ? uriText::folder(uri) : base;
    }
    start(std::make_unique<ByteInput>(std::move(stream)), encoding,
          {location, base.isEmpty() ? uri.getBaseString() : base});
}

void XmlParserImpl::setInput(std::istream& input, const UnicodeString& encoding, const UnicodeString& base) {
    closeStream();
    reset();
    callersStream_ = &input;
    ownFolder_ = base.isEmpty() ? std::nullopt : std::optional(base);
    start(std::make_unique<ByteInput>(input), encoding, {{}, base});
}

void XmlParserImpl::start(std::unique_ptr<ByteInput> bytes, const UnicodeString& encoding,
                          CharacterInput::Place place) {
    isFromWeb_ = isFromWeb(place.location) || isFromWeb(place.base);
    givenEncoding_ = encoding;
    ByteInput& document = *bytes;
    input_.openDocument(std::move(bytes), std::move(place));
    applyEncoding(document, encoding);
    if (!isSubset_) {
        document.check();  // throws when the input is empty, which only a DTD may be
    }
}

void XmlParserImpl::applyEncoding(ByteInput& bytes, const UnicodeString& name) {
    ByteInput::EncodingRules rules{features_[BUILTIN_ENCODINGS_ONLY], features_[IGNORE_UNSUPPORTED_ENCODING]};
    if (!bytes.setEncoding(name, rules)) {
        report(6197, name);
        // The encoding was reported as unsupported, but is used if that is possible.
        rules.builtinOnly = false;
        bytes.setEncoding(name, rules);
    }
    encodingName_ = bytes.encodingName();
}

void XmlParserImpl::closeStream() {
    input_.close();
}

void XmlParserImpl::rewind() {
    const UnicodeString base = getBaseUri();
    const UnicodeString encoding = givenEncoding_;
    closeStream();
    if (!callersStream_) {
        throwLibError(2059, checkStreamSource, LxEmptyString::EMPTY_VALUE, LxEmptyString::EMPTY_VALUE);
    }
    callersStream_->clear();
    callersStream_->seekg(0);
    setInput(*callersStream_, encoding, base);
}

void XmlParserImpl::defineEntityReplacementText(LxName entity, const UnicodeString& text) {
    entities_.general[entity] = {text, false, {}};
}

bool XmlParserImpl::isWhitespace() const {
    if (event_ == IGNORABLE_WHITESPACE) {
        return true;
    }
    if (event_ != TEXT && event_ != CDSECT) {
        throwLibError(2059, whitespaceSource, LxEmptyString::EMPTY_VALUE, LxEmptyString::EMPTY_VALUE);
    }
    return std::all_of(text_.begin() + static_cast<std::ptrdiff_t>(tokenStart_), text_.end(), isBlank);
}

UnicodeString XmlParserImpl::getText() {
    if (event_ == ENTITY_REF && !reference_.entity.isEmpty()) {
        if (const XmlEntity* entity = findEntity(reference_.entity)) {
            return entity->text;
        }
        return features_[IGNORE_UNDEFINED_ENTITIES] ? UnicodeString()
                                                    : UnicodeString(LxBogusString::BOGUS_VALUE);
    }
    return makeText(std::u16string_view(text_).substr(tokenStart_));
}

LxName XmlParserImpl::getName() const {
    if (event_ != ENTITY_REF) {
        return isOnTag() ? namespaces_.element().name : LxName();
    }
    if (reference_.character == 0) {
        return reference_.entity;
    }
    UnicodeString name(u"#x");
    for (int shift = 20; shift >= 0; shift -= 4) {
        if (reference_.character >> shift != 0) {
            name += char16_t(quillmark::hexDigit(reference_.character >> shift, quillmark::HexCase::upper));
        }
    }
    return LxName(name);
}

bool XmlParserImpl::isEmptyElementTag() const {
    if (event_ != START_TAG) {
        throwLibError(2059, emptyTagSource, LxEmptyString::EMPTY_VALUE, LxEmptyString::EMPTY_VALUE);
    }
    return isEmptyTag_;
}

int XmlParserImpl::getAttributeCount() const {
    return event_ == START_TAG ? static_cast<int>(attributes_.size()) : -1;
}

const XmlParserImpl::Attribute& XmlParserImpl::attribute(int index, int sourceId) const {
    if (index < 0 || index >= getAttributeCount()) {
        throwLibError(2052, sourceId, LxEmptyString::EMPTY_VALUE, LxEmptyString::EMPTY_VALUE);
    }
    return attributes_[static_cast<std::size_t>(index)];
}

UnicodeString XmlParserImpl::valueOf(const Attribute& attribute) const {
    return makeText(
        std::u16string_view(values_).substr(attribute.valueStart, attribute.valueEnd - attribute.valueStart));
}

UnicodeString XmlParserImpl::getAttributeValue(LxName namespaceUri, LxName name) const {
    if (event_ != START_TAG) {
        throwLibError(2052, valueSource, LxEmptyString::EMPTY_VALUE, LxEmptyString::EMPTY_VALUE);
    }
    // An attribute without a prefix is found under the default namespace here, although it has no namespace.
    // Callers rely on it. Therefore the namespace of the prefix is compared, and not the namespace that is
    // stored in the attribute.
    const auto found = std::find_if(attributes_.begin(), attributes_.end(), [&](const Attribute& attribute) {
        return attribute.name == name && getNamespace(attribute.prefix) == namespaceUri;
    });
    return found == attributes_.end() ? UnicodeString(LxBogusString::BOGUS_VALUE) : valueOf(*found);
}

void XmlParserImpl::startReading() {
    ByteInput& document = *input_.bytes();
    const bool isSound = document.detectEncoding();
    encodingName_ = document.encodingName();
    input_.startLines();
    if (!isSound) {
        report(6196);
    }
}

XmlParserImpl::Next XmlParserImpl::lookAhead() {
    while (next_ == Next::unknown) {
        const char16_t first = input_.peek();
        if (first == CharacterInput::endMark) {
            if (input_.isAtEnd()) {
                next_ = Next::end;
            } else {
                input_.skip();
                report(6196);
            }
        } else if (first == u'&') {
            input_.skip();
            next_ = Next::reference;
        } else if (first == u'<') {
            input_.skip();
            next_ = input_.skip(u'/')   ? Next::endTag
                    : input_.skip(u'!') ? Next::declaration
                    : input_.skip(u'?') ? Next::instruction
                                        : Next::startTag;
        } else {
            next_ = Next::text;
        }
    }
    return next_;
}

void XmlParserImpl::endDocument() {
    event_ = END_DOCUMENT;
    isEnded_ = false;
    if (getDepth() > 0) {
        report(6145);
    }
    isEnded_ = true;
    closeStream();
}

bool XmlParserImpl::readToken() {
    const Next next = isEnded_ ? Next::end : lookAhead();
    next_ = Next::unknown;
    switch (next) {
        case Next::startTag:
            readStartTag();
            return true;
        case Next::endTag:
            readEndTag();
            return true;
        case Next::text:
            readText();
            return true;
        case Next::reference:
            readReferenceToken();
            return true;
        case Next::instruction:
            return readInstruction();
        case Next::declaration:
            return readMarkupDeclaration();
        default:
            endDocument();
            return true;
    }
}

LxXmlParser::EventType XmlParserImpl::nextToken() {
    text_.resize(tokenStart_);
    reference_ = {};
    if (event_ == START_DOCUMENT && input_.isOpen() && getLineNumber() < 0) {
        startReading();
    } else if (event_ == START_TAG && isEmptyTag_ && !isEnded_) {
        return event_ = END_TAG;
    } else if (event_ == END_TAG) {
        namespaces_.popContext();
    }
    while (!readToken()) {
    }
    return event_;
}

LxXmlParser::EventType XmlParserImpl::next() {
    text_.clear();
    tokenStart_ = 0;
    bool hasText = false;
    for (;;) {
        tokenStart_ = text_.size();
        switch (nextToken()) {
            case TEXT:
            case CDSECT:
                hasText = true;
                break;
            case ENTITY_REF:
                if (reference_.entity.isEmpty()) {
                    hasText = true;
                } else {
                    expand(reference_.entity);
                }
                break;
            case IGNORABLE_WHITESPACE:
            case PROCESSING_INSTRUCTION:
            case COMMENT:
            case DOCDECL:
                text_.resize(tokenStart_);
                break;
            default:
                return event_;
        }
        if (hasText) {
            event_ = TEXT;
            const Next next = isEnded_ ? Next::end : lookAhead();
            if (next == Next::startTag || next == Next::endTag || next == Next::end) {
                tokenStart_ = 0;
                return event_;
            }
        }
    }
}

}  // namespace TrelCommon
