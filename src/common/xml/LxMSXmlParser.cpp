#include "common/xml/LxMSXmlParser.h"

#include <algorithm>
#include <istream>
#include <iterator>

#include "common/base/throwError.h"
#include "common/uri/LxUri.h"
#include "common/uri/uriText.h"
#include "common/xml/NamespaceManager.h"
#include "common/xml/blanks.h"
#include "common/xml/eventNames.h"
#include "platform/silentStream.h"
#include "platform/xmlDocument.h"

namespace TrelCommon {

using icu::UnicodeString;
using quillmark::XmlDocument;
using quillmark::XmlNode;

namespace {

constexpr int noSource = -1;

[[noreturn]] void refuse(unsigned short code) {
    throwLibError(code, noSource, LxEmptyString::EMPTY_VALUE, LxEmptyString::EMPTY_VALUE);
}

LxName nameOf(std::string_view text) {
    return LxName(
        UnicodeString::fromUTF8(icu::StringPiece(text.data(), static_cast<std::int32_t>(text.size()))));
}

struct QualifiedName {
    explicit QualifiedName(std::string_view text) {
        const std::size_t colon = text.find(':');
        prefix = colon == text.npos ? LxName() : nameOf(text.substr(0, colon));
        name = nameOf(colon == text.npos ? text : text.substr(colon + 1));
    }
    LxName prefix;
    LxName name;
};

}  // namespace

struct LxMSXmlParser::Attribute {
    QualifiedName name;
    LxName namespaceUri;
    UnicodeString value;
};

struct LxMSXmlParser::Place {
    XmlNode node;
    EventType event;
};

LxMSXmlParser::LxMSXmlParser() : current_(std::make_unique<XmlNode>()), namespaces_(new NamespaceManager) {}

LxMSXmlParser::~LxMSXmlParser() = default;

void LxMSXmlParser::setFeature(Feature feature, bool on) {
    if (feature == IGNORE_EXTERNAL_DTD) {
        ignoresExternalDtd_ = on;
    } else if (feature == IGNORE_EXTERNAL_DTD_ERRORS) {
        ignoresExternalDtdErrors_ = on;
    }
}

bool LxMSXmlParser::getFeature(Feature feature) const {
    return (feature == IGNORE_EXTERNAL_DTD && ignoresExternalDtd_) ||
           (feature == IGNORE_EXTERNAL_DTD_ERRORS && ignoresExternalDtdErrors_);
}

void LxMSXmlParser::fail(const std::string& reason) {
    UnicodeString message = u"MSXML parse error.";
    if (!reason.empty()) {
        message += u"\nReason :" + UnicodeString::fromUTF8(reason);
    }
    throw LxError(6200, message + u"\n" + getPositionDescription(), u"TrelCommon::LxMSXmlParser");
}

void LxMSXmlParser::setInput(const UnicodeString& location, const UnicodeString&, const UnicodeString&) {
    closeStream();
    UnicodeString reason;
    const std::unique_ptr<std::istream> stream(LxUri(location).getStream(nullptr, &reason));
    if (!stream) {
        std::string text;
        fail(reason.isEmpty() ? "the document cannot be opened" : reason.toUTF8String(text));
    }
    setInput(*stream, {}, {});
    location_ = location;
}

void LxMSXmlParser::setInput(std::istream& input, const UnicodeString&, const UnicodeString&) {
    closeStream();
    const quillmark::SilentStream silent(input);
    std::string bytes;
    char piece[65536];
    while (input.read(piece, sizeof piece), input.gcount() > 0) {
        bytes.append(piece, static_cast<std::size_t>(input.gcount()));
    }
    if (input.bad()) {
        fail("the document cannot be read");
    }
    quillmark::XmlError error;
    std::optional<XmlDocument> document =
        XmlDocument::fromBytes(bytes, {.allowDoctype = true, .expandEntities = true}, &error);
    if (!document) {
        errorLine_ = error.line;
        errorColumn_ = error.column;
        fail(error.reason);
    }
    setInput(std::make_shared<const XmlDocument>(std::move(*document)));
}

void LxMSXmlParser::setInput(std::shared_ptr<const XmlDocument> document) {
    closeStream();
    document_ = std::move(document);
    event_ = START_DOCUMENT;
}

void LxMSXmlParser::closeStream() {
    rewind();
    document_.reset();
    location_.remove();
    event_ = END_DOCUMENT;
}

void LxMSXmlParser::rewind() {
    *current_ = {};
    errorLine_ = errorColumn_ = -1;
    text_.remove();
    attributes_.clear();
    namespaces_->popAll();
    event_ = START_DOCUMENT;
}

int LxMSXmlParser::getNamespaceCount(int depth) const {
    return namespaces_->countDeclarations(depth);
}

LxName LxMSXmlParser::getNamespacePrefix(int position) const {
    return namespaces_->declaration(position).prefix;
}

LxName LxMSXmlParser::getNamespaceUri(int position) const {
    return namespaces_->declaration(position).uri;
}

LxName LxMSXmlParser::getNamespace() const {
    return event_ == START_TAG || event_ == END_TAG ? namespaces_->element().namespaceUri : LxName();
}

LxName LxMSXmlParser::getNamespace(LxName prefix) const {
    return namespaces_->getNamespace(prefix);
}

LxName LxMSXmlParser::getName() const {
    return event_ == START_TAG || event_ == END_TAG ? namespaces_->element().name : LxName();
}

LxName LxMSXmlParser::getPrefix() const {
    return event_ == START_TAG || event_ == END_TAG ? namespaces_->element().prefix : LxName();
}

int LxMSXmlParser::getDepth() const {
    return namespaces_->getDepth();
}

UnicodeString LxMSXmlParser::getPositionDescription() const {
    const UnicodeString event = eventNames[event_];
    return location_.isEmpty() ? event + u"." : event + u", '" + location_ + u"'.";
}

bool LxMSXmlParser::isWhitespace() const {
    if (event_ != TEXT) {
        refuse(2059);
    }
    const std::u16string_view text = uriText::view(text_);
    return std::all_of(text.begin(), text.end(), isBlank);
}

UnicodeString LxMSXmlParser::getText() {
    if (event_ == TEXT) {
        return text_;
    }
    return *current_ && current_->kind() != XmlNode::Kind::element ? uriText::toText(current_->text())
                                                                   : UnicodeString();
}

bool LxMSXmlParser::isEmptyElementTag() const {
    if (event_ != START_TAG) {
        refuse(2059);
    }
    return !current_->firstChild();
}

int LxMSXmlParser::getAttributeCount() const {
    return event_ == START_TAG ? static_cast<int>(attributes_.size()) : -1;
}

const LxMSXmlParser::Attribute& LxMSXmlParser::attribute(int index) const {
    if (index < 0 || index >= getAttributeCount()) {
        refuse(2052);
    }
    return attributes_[static_cast<std::size_t>(index)];
}

LxName LxMSXmlParser::getAttributeNamespace(int index) const {
    return attribute(index).namespaceUri;
}

LxName LxMSXmlParser::getAttributeName(int index) const {
    return attribute(index).name.name;
}

LxName LxMSXmlParser::getAttributePrefix(int index) const {
    return attribute(index).name.prefix;
}

UnicodeString LxMSXmlParser::getAttributeValue(int index) const {
    return attribute(index).value;
}

UnicodeString LxMSXmlParser::getAttributeValue(LxName namespaceUri, LxName name) const {
    if (event_ != START_TAG) {
        refuse(2052);
    }
    const auto found = std::find_if(attributes_.begin(), attributes_.end(), [&](const Attribute& one) {
        return one.name.name == name && getNamespace(one.name.prefix) == namespaceUri;
    });
    return found == attributes_.end() ? UnicodeString(LxBogusString::BOGUS_VALUE) : found->value;
}

LxMSXmlParser::Place LxMSXmlParser::following() const {
    XmlNode next;
    XmlNode parent = *current_;  // the parent of `next`; when there is no `next`, the element that ends
    if (event_ == START_DOCUMENT) {
        next = document_ ? document_->root() : XmlNode();
        parent = {};
    } else if (event_ == END_DOCUMENT) {
        parent = {};
    } else if (event_ == START_TAG) {
        next = current_->firstChild();
    } else {
        next = current_->nextSibling();
        parent = current_->parent();
    }
    // A reference to an entity that nobody declared gives no event.
    while (next && next.kind() == XmlNode::Kind::entityReference) {
        next = next.nextSibling();
    }
    if (!next) {
        return {parent, parent ? END_TAG : END_DOCUMENT};
    }
    switch (next.kind()) {
        case XmlNode::Kind::element:
            return {next, START_TAG};
        case XmlNode::Kind::cdata:
            return {next, CDSECT};
        case XmlNode::Kind::comment:
            return {next, COMMENT};
        case XmlNode::Kind::processingInstruction:
            return {next, PROCESSING_INSTRUCTION};
        default:
            return {next, TEXT};
    }
}

void LxMSXmlParser::readTag() {
    namespaces_->pushContext();
    attributes_.clear();
    for (const quillmark::XmlAttribute& one : current_->attributes()) {
        const QualifiedName name(one.name);
        const UnicodeString value = uriText::toText(one.value);
        attributes_.push_back({name, nameOf(one.namespaceUri), value});
        const bool isDefault = name.prefix.isEmpty() && name.name == LxNameEnum::xmlns;
        if (isDefault || name.prefix == LxNameEnum::xmlns) {
            namespaces_->declarePrefix(isDefault ? LxName() : name.name, LxName(value));
        }
    }
    const QualifiedName name(current_->name());
    namespaces_->setElement(nameOf(current_->namespaceUri()), name.prefix, name.name);
}

LxXmlParser::EventType LxMSXmlParser::step() {
    if (event_ == END_TAG) {
        namespaces_->popContext();
    }
    const Place place = following();
    *current_ = place.node;
    event_ = place.event;
    if (event_ == START_TAG) {
        readTag();
    } else if (event_ == TEXT || event_ == CDSECT) {
        UnicodeString text = uriText::toText(current_->text());
        if (event_ == TEXT) {
            text.findAndReplace(u"\r\n", u"\n").findAndReplace(u"\r", u"\n");
        }
        text_ += text;
    }
    return event_;
}

LxXmlParser::EventType LxMSXmlParser::nextToken() {
    text_.remove();
    return step();
}

LxXmlParser::EventType LxMSXmlParser::next() {
    text_.remove();
    bool hasText = false;
    for (;;) {
        const EventType event = step();
        if (event == START_TAG || event == END_TAG || event == END_DOCUMENT) {
            return event;
        }
        hasText = hasText || event == TEXT || event == CDSECT;
        const EventType coming = following().event;
        if (hasText && (coming == START_TAG || coming == END_TAG || coming == END_DOCUMENT)) {
            return event_ = TEXT;
        }
    }
}

}  // namespace TrelCommon
