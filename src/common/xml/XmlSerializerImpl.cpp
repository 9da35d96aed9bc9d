#include "common/xml/XmlSerializerImpl.h"

#include <unicode/locid.h>
#include <unicode/uchar.h>

#include <algorithm>
#include <istream>

#include "common/base/sharedTexts.h"
#include "common/base/throwError.h"
#include "common/uri/LxUri.h"
#include "common/uri/uriText.h"
#include "common/xml/LxXmlUtil.h"
#include "platform/fileReplacement.h"

// This file checks the order of calls, and writes the tags with their namespaces. xmlCharacters.cpp turns
// characters into bytes.
namespace TrelCommon {

using icu::UnicodeString;

namespace {

enum Source {
    setOutputSource = 19,
    startDocumentSource,
    attributeSource,
    endTagSource,
    noSource,
    checkStreamSource
};

[[noreturn]] void refuseCall(unsigned short code, int source) {
    throwLibError(code, source, LxEmptyString::EMPTY_VALUE, LxEmptyString::EMPTY_VALUE);
}

}  // namespace

XmlSerializerImpl::XmlSerializerImpl() = default;

XmlSerializerImpl::~XmlSerializerImpl() {
    try {
        closeOutput();
    } catch (...) {  // the stream throws exceptions, but a destructor can't report them
    }
}

void XmlSerializerImpl::reset() {
    abandonOutput();
    namespaces_.popAll();
    bytes_.clear();
    nameBytes_.clear();  // the encoding may change
    state_ = State::none;
}

void XmlSerializerImpl::abandonOutput() {
    output_ = nullptr;
    file_.reset();
}

void XmlSerializerImpl::checkStream() const {
    if (!output_) {
        throwIOError(4101, checkStreamSource, LxEmptyString::EMPTY_VALUE);
    }
    if (output_->fail()) {
        throwIOError(4103, checkStreamSource, LxEmptyString::EMPTY_VALUE);
    }
}

void XmlSerializerImpl::useOutput(std::ostream& output, const UnicodeString& encoding) {
    output_ = &output;
    try {
        checkStream();
    } catch (...) {
        abandonOutput();
        throw;
    }
    state_ = State::outputSet;
    encoding_ = encoding;
    isShiftJis_ = encoding == u"shift_jis";
}

void XmlSerializerImpl::setOutput(std::ostream& output, const UnicodeString& encoding) {
    closeOutput();
    reset();
    useOutput(output, encoding);
}

void XmlSerializerImpl::setOutput(const UnicodeString& fileName, const UnicodeString& encoding) {
    closeOutput();
    reset();
    const std::optional<std::string> path = uriText::openablePath(LxUri(fileName));
    if (path) {
        file_ = std::make_unique<quillmark::FileReplacement>(*path);
    }
    if (!file_ || !file_->isOpen()) {
        file_.reset();
        throwIOError(4099, setOutputSource, fileName);
    }
    useOutput(file_->stream(), encoding);
}

// Returns false when a part of the output could not be written. The new file replaces the old one only when
// the document is complete. Otherwise the caller has failed before the end.
bool XmlSerializerImpl::closeOutput() {
    if (!output_) {
        return true;
    }
    if (!output_->fail()) {
        flush();
    }
    bool isComplete = !output_->fail();
    if (file_ && state_ == State::content && getDepth() == 0) {
        isComplete = file_->commit() && isComplete;
    }
    abandonOutput();
    state_ = State::none;
    return isComplete;
}

// Called at the end of each operation, so that callers find in their stream what they have written. Bytes for
// a file are collected first, because nobody sees the new file yet.
void XmlSerializerImpl::sendBytes() {
    constexpr std::size_t block = 65536;
    if (!file_ || bytes_.size() >= block) {
        sendAll();
    }
}

void XmlSerializerImpl::sendAll() {
    output_->write(bytes_.view().data(), static_cast<std::streamsize>(bytes_.size()));
    bytes_.clear();
}

void XmlSerializerImpl::flush() {
    closeStartTag();
    sendAll();
    if (!output_->fail()) {
        output_->flush();
    }
}

void XmlSerializerImpl::startDocument(const UnicodeString& encoding, const UnicodeString& standalone) {
    if (state_ != State::outputSet) {
        refuseCall(2060, startDocumentSource);
    }
    if (!encoding.isEmpty()) {
        encoding_ = encoding;
    }
    encoding_.toLower(icu::Locale::getRoot());
    isShiftJis_ = encoding_ == u"shift_jis";
    nameBytes_.clear();
    checkStream();
    bytes_ += "<?xml version=\"1.0\"";
    if (isShiftJis_ || encoding_ == u"utf-8") {
        bytes_ += isShiftJis_ ? " encoding=\"Shift_JIS\"" : " encoding=\"UTF-8\"";
    }
    if (!standalone.isEmpty()) {
        bytes_ += " standalone=\"";
        write(uriText::view(standalone), Mode::raw);
        bytes_ += '"';
    }
    bytes_ += "?>";
    sendBytes();
    if (!generator_.isEmpty()) {
        comment(u" " + generator_ + u" ");
    }
    state_ = State::started;
}

void XmlSerializerImpl::endDocument() {
    checkStream();
    if (state_ == State::prefixesSet) {
        namespaces_.popContext();  // this scope was for an element that was never written
    }
    while (getDepth() > 0) {
        endTag(getNamespace(), getName());
    }
    state_ = State::content;
    if (!closeOutput()) {
        throwIOError(4103, checkStreamSource, LxEmptyString::EMPTY_VALUE);
    }
}

void XmlSerializerImpl::setPrefix(LxName prefix, LxName namespaceUri) {
    checkNames(prefix, {});
    closeStartTag();
    sendBytes();
    if (state_ != State::prefixesSet) {
        namespaces_.pushContext();
    }
    namespaces_.declarePrefix(prefix, namespaceUri);
    state_ = State::prefixesSet;
}

LxName XmlSerializerImpl::getPrefix(LxName namespaceUri, bool generatePrefix) {
    if (namespaceUri.isEmpty()) {
        return {};
    }
    LxName prefix = namespaces_.getPrefix(namespaceUri);
    if (prefix.isEmpty() && generatePrefix && namespaceUri != namespaces_.getDefaultNamespace()) {
        prefix = LxName::generateID({});
        namespaces_.declarePrefix(prefix, namespaceUri);
    }
    return prefix;
}

void XmlSerializerImpl::writeName(LxName name) {
    constexpr std::size_t mostKept = 10000;
    const auto id = static_cast<std::size_t>(static_cast<LxNameEnum>(name));
    if (id < nameBytes_.size() && !nameBytes_[id].empty()) {
        bytes_ += nameBytes_[id];
        return;
    }
    const std::size_t start = bytes_.size();
    write(uriText::view(name.toString()), Mode::raw);
    if (id < mostKept) {
        nameBytes_.resize(std::max(nameBytes_.size(), id + 1));
        nameBytes_[id] = bytes_.view().substr(start);
    }
}

void XmlSerializerImpl::writeName(LxName prefix, LxName name) {
    if (!prefix.isEmpty()) {
        writeName(prefix);
        bytes_ += ':';
    }
    writeName(name);
}

bool XmlSerializerImpl::closeStartTag(bool isEmpty) {
    checkStream();
    if (state_ != State::startTagOpen) {
        return false;
    }
    for (const NamespaceManager::Declaration& declaration : namespaces_.declarations()) {
        bytes_ += ' ';
        if (declaration.prefix.isEmpty()) {
            writeName(LxNameEnum::xmlns);
        } else {
            writeName(LxNameEnum::xmlns, declaration.prefix);
        }
        bytes_ += "=\"";
        write(uriText::view(declaration.uri.toString()), Mode::attribute);
        bytes_ += '"';
    }
    bytes_ += isEmpty ? "/>" : ">";
    state_ = State::content;
    return true;
}

void XmlSerializerImpl::startElement(LxName namespaceUri, LxName prefix, LxName name, bool generatePrefix) {
    checkNames(prefix, name);
    closeStartTag();
    if (state_ != State::prefixesSet) {
        namespaces_.pushContext();
    }
    if (namespaceUri.isEmpty()) {
        namespaces_.declarePrefix({}, {});
    } else if (generatePrefix) {
        prefix = getPrefix(namespaceUri, true);
    } else {
        namespaces_.declarePrefix(prefix, namespaceUri);
    }
    namespaces_.setElement(namespaceUri, prefix, name);
    usedPrefixes_.assign(1, prefix);
    bytes_ += '<';
    writeName(prefix, name);
    sendBytes();
    state_ = State::startTagOpen;
}

LxXmlSerializer& XmlSerializerImpl::startTag(LxName namespaceUri, LxName prefix, LxName name) {
    startElement(namespaceUri, prefix, name, false);
    return *this;
}

LxXmlSerializer& XmlSerializerImpl::startTag(LxName namespaceUri, LxName name) {
    startElement(namespaceUri, {}, name, true);
    return *this;
}

// Whether the open start tag may give the prefix this meaning: the element's name and its attributes must
// keep the namespaces that they have.
bool XmlSerializerImpl::canDeclare(LxName prefix, LxName namespaceUri) const {
    const LxName current = namespaces_.getNamespace(prefix);
    if (current == namespaceUri) {
        return true;
    }
    if (prefix == LxNameEnum::xml || prefix == LxNameEnum::xmlns) {
        return false;
    }
    const bool isUsed = std::find(usedPrefixes_.begin(), usedPrefixes_.end(), prefix) != usedPrefixes_.end();
    return prefix.isEmpty() ? !isUsed : !namespaceUri.isEmpty() && (!isUsed || current.isEmpty());
}

void XmlSerializerImpl::addAttribute(LxName namespaceUri, LxName prefix, LxName name,
                                     const UnicodeString& value) {
    if (state_ != State::startTagOpen) {
        refuseCall(2061, attributeSource);
    }
    checkNames(prefix, name);
    if (namespaceUri == LxNameEnum::xmlnsNamespace || name == LxNameEnum::xmlns ||
        prefix == LxNameEnum::xmlns) {
        // A declaration isn't written here, but together with the tag's other declarations. A declaration
        // that canDeclare() refuses is left out.
        const LxName declared = name == LxNameEnum::xmlns ? LxName() : name;
        const LxName meaning(value);
        if (canDeclare(declared, meaning)) {
            namespaces_.declarePrefix(declared, meaning);
        }
        return;
    }
    checkStream();
    if (!namespaceUri.isEmpty()) {
        // The default namespace doesn't apply to attributes: they need a prefix.
        if (prefix.isEmpty() || !canDeclare(prefix, namespaceUri)) {
            prefix = namespaces_.getPrefix(namespaceUri);
        }
        if (prefix.isEmpty()) {
            prefix = LxName::generateID({});
        }
        namespaces_.declarePrefix(prefix, namespaceUri);
    }
    if (!prefix.isEmpty()) {
        usedPrefixes_.push_back(prefix);
    }
    bytes_ += ' ';
    writeName(prefix, name);
    bytes_ += "=\"";
    write(uriText::view(value), Mode::attribute);
    bytes_ += '"';
    sendBytes();
}

LxXmlSerializer& XmlSerializerImpl::attribute(LxName namespaceUri, LxName prefix, LxName name,
                                              const UnicodeString& value) {
    addAttribute(namespaceUri, prefix, name, value);
    return *this;
}

LxXmlSerializer& XmlSerializerImpl::attribute(LxName namespaceUri, LxName name, const UnicodeString& value) {
    addAttribute(namespaceUri, {}, name, value);
    return *this;
}

LxXmlSerializer& XmlSerializerImpl::endTag(LxName namespaceUri, LxName name) {
    if (getDepth() < 1) {
        refuseCall(2062, endTagSource);
    }
    const NamespaceManager::Element& open = namespaces_.element();
    if (name != open.name || namespaceUri != open.namespaceUri) {
        const UnicodeString& given = name.toString();
        throwLibError(2063, endTagSource,
                      namespaceUri != open.namespaceUri
                          ? LxXmlUtil::makeNSQNameStr(namespaceUri.toString(), given)
                          : LxXmlUtil::makeQNameStr(open.prefix.toString(), given),
                      LxXmlUtil::makeQNameStr(open.prefix.toString(), open.name.toString()));
    }
    if (!closeStartTag(true)) {
        bytes_ += "</";
        writeName(open.prefix, open.name);
        bytes_ += '>';
    }
    sendBytes();
    state_ = State::content;
    namespaces_.popContext();
    return *this;
}

LxXmlSerializer& XmlSerializerImpl::text(const char16_t* characters, int start, int length) {
    closeStartTag();
    write({characters + start, static_cast<std::size_t>(std::max(length, 0))}, Mode::text);
    sendBytes();
    state_ = State::content;
    return *this;
}

LxXmlSerializer& XmlSerializerImpl::text(const UnicodeString& text) {
    return this->text(text.getBuffer(), 0, text.length());
}

void XmlSerializerImpl::writeBetween(std::string_view start, const UnicodeString& text,
                                     std::string_view end) {
    closeStartTag();
    bytes_ += start;
    write(uriText::view(text), start == "<![CDATA[" ? Mode::cdata : Mode::raw);
    bytes_ += end;
    sendBytes();
}

void XmlSerializerImpl::cdsect(const UnicodeString& text) {
    UnicodeString divided = text;
    divided.findAndReplace(u"]]>", u"]]]]><![CDATA[>");
    writeBetween("<![CDATA[", divided, "]]>");
}

void XmlSerializerImpl::entityRef(const UnicodeString& name) {
    writeBetween("&", name, ";");
}

void XmlSerializerImpl::processingInstruction(const UnicodeString& text) {
    UnicodeString divided = text;
    divided.findAndReplace(u"?>", u"? >");
    writeBetween("<?", divided, "?>");
}

void XmlSerializerImpl::comment(const UnicodeString& text) {
    UnicodeString divided;
    for (std::int32_t i = 0; i < text.length(); ++i) {
        divided += text[i];
        if (text[i] == u'-' && (i + 1 == text.length() || text[i + 1] == u'-')) {
            divided += u' ';
        }
    }
    writeBetween("<!--", divided, "-->");
}

void XmlSerializerImpl::docdecl(const UnicodeString& text) {
    if (state_ != State::started) {
        refuseCall(2064, noSource);
    }
    const bool hasBlank = !text.isEmpty() && u_isspace(text.char32At(0));
    writeBetween(hasBlank ? "<!DOCTYPE" : "<!DOCTYPE ", text, ">");
}

void XmlSerializerImpl::ignorableWhitespace(const UnicodeString& text) {
    writeBetween("", text, "");
}

}  // namespace TrelCommon
