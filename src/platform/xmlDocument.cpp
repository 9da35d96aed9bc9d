// Loading: libxml2 builds the tree with a parser context of our own, so that settings of the host program
// have no effect. The parser stops at a DOCTYPE that is not allowed. If the caller wishes, blank texts are
// dropped from the finished tree. Writing: values are made legal when they enter the tree, and libxml2 writes
// the tree.
#include "platform/xmlDocument.h"

#include <libxml/SAX2.h>
#include <libxml/parser.h>
#include <libxml/tree.h>
#include <libxml/xmlsave.h>

#include <algorithm>
#include <array>
#include <climits>
#include <cstdlib>
#include <fstream>
#include <map>
#include <new>
#include <stdexcept>

#include "platform/fileReplacement.h"
#include "platform/owner.h"
#include "platform/textEncoding.h"

namespace quillmark {

namespace {

using XmlText = Owner<xmlChar, [](xmlChar* text) { xmlFree(text); }>;
using ParserContext = Owner<xmlParserCtxt, xmlFreeParserCtxt>;

const xmlChar* toXml(const std::string& text) {
    return reinterpret_cast<const xmlChar*>(text.c_str());
}

std::string fromXml(const xmlChar* text) {
    return text ? reinterpret_cast<const char*>(text) : "";
}

std::u16string wide(const xmlChar* text) {
    return decodeText(fromXml(text), "UTF-8").value();
}

template <typename T>
T* made(T* object) {
    if (!object) {
        throw std::bad_alloc();
    }
    return object;
}

// Returns the text in UTF-8. `substitute` replaces every unpaired surrogate. If `alsoForbidden` is true, it
// also replaces every character that XML forbids.
std::string toUtf8(std::u16string_view text, char16_t substitute, bool alsoForbidden) {
    std::u16string result(text);
    for (std::size_t i = 0; i < result.size(); ++i) {
        const char16_t unit = result[i];
        if (unit >= 0xD800 && unit < 0xDC00 && i + 1 < result.size() && result[i + 1] >= 0xDC00 &&
            result[i + 1] < 0xE000) {
            ++i;
        } else if ((unit >= 0xD800 && unit < 0xE000) ||
                   (alsoForbidden && ((unit < 0x20 && unit != '\t' && unit != '\n' && unit != '\r') ||
                                      unit == 0xFFFE || unit == 0xFFFF))) {
            result[i] = substitute;
        }
    }
    return encodeText(result, "UTF-8").value();
}

std::string legal(std::u16string_view value) {
    return toUtf8(value, 0xFFFD, true);
}

std::string checkedName(std::string_view name) {
    std::string result(name);
    if (xmlValidateQName(toXml(result), 0) != 0 || result.size() != name.size() ||
        result.find('\0') != std::string::npos) {
        throw std::invalid_argument("no XML name: " + result);
    }
    return result;
}

bool isNamed(const xmlNs* space, const xmlChar* name, std::string_view wanted) {
    if (space && space->prefix) {
        const std::string_view prefix = reinterpret_cast<const char*>(space->prefix);
        if (!wanted.starts_with(prefix) || wanted.substr(prefix.size(), 1) != ":") {
            return false;
        }
        wanted.remove_prefix(prefix.size() + 1);
    }
    return wanted == reinterpret_cast<const char*>(name);
}

std::string fullName(const xmlNs* space, const xmlChar* name) {
    return space && space->prefix ? fromXml(space->prefix) + ":" + fromXml(name) : fromXml(name);
}

// Returns the node that follows in document order; null when that node isn't below `top`.
xmlNode* following(xmlNode* node, const xmlNode* top) {
    if (node->type == XML_ELEMENT_NODE && node->children) {
        return node->children;
    }
    while (node != top && !node->next) {
        node = node->parent;
    }
    return node == top ? nullptr : node->next;
}

xmlNode* skipDoctype(xmlNode* node) {
    return node && node->type == XML_DTD_NODE ? node->next : node;
}

void dropBlankTexts(xmlNode* root) {
    for (xmlNode* node = root; node;) {
        xmlNode* next = following(node, root);
        if (node->type == XML_TEXT_NODE && xmlIsBlankNode(node)) {
            xmlUnlinkNode(node);
            xmlFreeNode(node);
        }
        node = next;
    }
}

// Names the encoding of the document: without it libxml2 writes characters beyond ASCII in attributes as
// references.
void setEncoding(xmlDoc* document) {
    xmlFree(const_cast<xmlChar*>(document->encoding));
    document->encoding = made(xmlStrdup(toXml("utf-8")));
}

struct Observer {
    bool isMessage;  // true when a DOCTYPE is not allowed, as in messages and settings files
    XmlError first = {};
    bool failed = false;
    int defaults = 0;                          // how many attributes the elements got from the DOCTYPE
    std::map<std::string, int> declared = {};  // what declareAttribute() counted for each element

    // Limits the attributes of one element, and the namespaces that are declared around it. Messages have at
    // most a few dozen; other documents may have an attribute for each column of a wide table.
    int mostNames() const { return isMessage ? 300 : 5000; }

    void note(const char* reason, int line, int column) {
        if (!failed) {
            first = {reason ? reason : "", line, column};
            while (first.reason.ends_with('\n')) {
                first.reason.pop_back();
            }
        }
        failed = true;
    }
};

Observer& observerOf(void* context) {
    return *static_cast<Observer*>(static_cast<xmlParserCtxt*>(context)->_private);
}

void noteError(void* context, xmlError* error) {
    // Errors in namespaces count even when they aren't fatal. For example, libxml2 would write a name with an
    // undeclared prefix differently from what it read. Other errors that aren't fatal leave the document
    // well-formed. For example, libxml2 may miss an entity, because it doesn't read the DTD that declares it.
    // And the name of a namespace needn't be an absolute URI, as in xmlns="name".
    const bool isAboutUri = error->code == XML_WAR_NS_URI || error->code == XML_WAR_NS_URI_RELATIVE;
    if (error->level == XML_ERR_FATAL || (error->domain == XML_FROM_NAMESPACE && !isAboutUri)) {
        observerOf(context).note(error->message, error->line, error->int2);
    }
    // Behind this error, libxml2 stays at the same place of the DOCTYPE for ever.
    auto* const parser = static_cast<xmlParserCtxt*>(context);
    if (error->code == XML_ERR_ENTITY_LOOP && parser->instate == XML_PARSER_DTD) {
        xmlStopParser(parser);
    }
}

// Catches errors of texts that are wrongly encoded. libxml2 doesn't report these to the parser context but to
// the thread's handler, which would print them.
class CatchEncodingErrors {
public:
    explicit CatchEncodingErrors(xmlParserCtxt* context)
        : oldHandler_(xmlStructuredError), oldContext_(xmlStructuredErrorContext) {
        xmlSetStructuredErrorFunc(context, [](void* self, xmlError* error) {
            const xmlParserInput* input = static_cast<xmlParserCtxt*>(self)->input;
            observerOf(self).note(error->message, input ? input->line : 0, input ? input->col : 0);
        });
    }
    ~CatchEncodingErrors() { xmlSetStructuredErrorFunc(oldContext_, oldHandler_); }
    CatchEncodingErrors(const CatchEncodingErrors&) = delete;
    CatchEncodingErrors& operator=(const CatchEncodingErrors&) = delete;

private:
    xmlStructuredErrorFunc oldHandler_;
    void* oldContext_;
};

// Stops the parser and notes the error. libxml2 still returns a document then, and calls it well-formed. Only
// the observer tells that the document was refused.
void refuse(void* context, const char* reason) {
    const xmlParserInput* input = static_cast<xmlParserCtxt*>(context)->input;
    observerOf(context).note(reason, input ? input->line : 0, input ? input->col : 0);
    xmlStopParser(static_cast<xmlParserCtxt*>(context));
}

void refuseDoctype(void* context, const xmlChar*, const xmlChar*, const xmlChar*) {
    refuse(context, "a DOCTYPE is not allowed here");
}

// Stops the parser when an element has so many attributes that loading would take too long: libxml2 compares
// each attribute with all others of its element. In a message, the namespace declarations of all elements are
// also counted together. The function finds attributes by the quotes in a tag. A '<' begins the next tag,
// because a value never has this character. When the text of a comment looks like tags, the attributes in it
// are counted, too.
void refuseManyNames(void* context, std::string_view text) {
    const Observer& observer = observerOf(context);
    int attributes = 0, namespaces = 0;
    bool isInTag = false;
    char quote = 0;  // the quote that began the value at `place`; 0 outside values
    for (std::size_t place = 0; place < text.size(); ++place) {
        const char character = text[place];
        if (character == '<') {
            const std::string_view next = text.substr(place + 1, 1);
            isInTag = next != "!" && next != "?";
            attributes = quote = 0;
        } else if (quote != 0) {
            quote = character == quote ? 0 : quote;
        } else if (character == '>') {
            isInTag = false;
        } else if (isInTag && (character == '"' || character == '\'')) {
            quote = character;
            ++attributes;
        } else if (isInTag && character == 'x' && observer.isMessage) {
            namespaces += text.substr(place).starts_with("xmlns") ? 1 : 0;
        }
        if (std::max(attributes, namespaces) > observer.mostNames()) {
            return refuse(context, "an element has too many attributes");
        }
    }
}

// Declares external entities with an empty text, since libxml2 would otherwise read their files when it
// expands entities. Without a declaration it would refuse references to them.
void declareWithoutFiles(void* context, const xmlChar* name, int type, const xmlChar* publicId,
                         const xmlChar* systemId, xmlChar* content) {
    if (type == XML_EXTERNAL_GENERAL_PARSED_ENTITY || type == XML_EXTERNAL_PARAMETER_ENTITY) {
        type = type == XML_EXTERNAL_PARAMETER_ENTITY ? XML_INTERNAL_PARAMETER_ENTITY
                                                     : XML_INTERNAL_GENERAL_ENTITY;
        std::array<xmlChar, 1> nothing{};
        xmlSAX2EntityDecl(context, name, type, nullptr, nullptr, nothing.data());
    } else {
        xmlSAX2EntityDecl(context, name, type, publicId, systemId, content);
        refuseManyNames(context, content ? reinterpret_cast<const char*>(content) : "");
    }
}

// Declares an attribute. Stops the parser when the DOCTYPE gives one element too many attributes. At every
// such element libxml2 compares them with each other, before it calls startElement(). A namespace counts as
// often as it takes bytes, because libxml2 copies it into every such element. The parser also stops after an
// error: when an element has several ID attributes, libxml2 reports all of them again for each further one.
void declareAttribute(void* context, const xmlChar* element, const xmlChar* name, int type, int kind,
                      const xmlChar* value, xmlEnumeration* choices) {
    constexpr int namespaceSize = 100;  // roughly, without its URI
    xmlSAX2AttributeDecl(context, element, name, type, kind, value, choices);
    Observer& observer = observerOf(context);
    int& count = observer.declared[fromXml(element)];
    if (value) {  // a default
        count += fromXml(name).starts_with("xmlns") ? namespaceSize + xmlStrlen(value) : 1;
    }
    if (observer.failed || count > observer.mostNames()) {
        refuse(context, "the DOCTYPE gives an element too many attributes");
    }
}

// Begins the document. The parser has read the declaration, so it knows the encoding and can decode the rest
// of the text. refuseManyNames() needs the decoded text.
void startDocument(void* context) {
    xmlSAX2StartDocument(context);
    xmlParserInput* input = static_cast<xmlParserCtxt*>(context)->input;
    while (input->buf->encoder && xmlParserInputGrow(input, 1) > 0) {
    }
    refuseManyNames(context, {reinterpret_cast<const char*>(input->cur),
                              static_cast<std::size_t>(input->end - input->cur)});
}

// Stops the parser when too many namespaces are declared around an element, because libxml2 looks among all
// of them for the namespace of each name. Also stops the parser when all elements together get too many
// attributes from the DOCTYPE. Otherwise a small text could keep it busy for hours.
void startElement(void* context, const xmlChar* name, const xmlChar* prefix, const xmlChar* uri,
                  int namespaceCount, const xmlChar** namespaces, int attributeCount, int defaultCount,
                  const xmlChar** attributes) {
    constexpr int mostDefaults = 1'000'000;
    Observer& observer = observerOf(context);
    observer.defaults += defaultCount;
    if (static_cast<xmlParserCtxt*>(context)->nsNr / 2 > observer.mostNames() ||
        observer.defaults > mostDefaults) {
        refuse(context, "the elements have too many namespaces or attributes");
    } else {
        xmlSAX2StartElementNs(context, name, prefix, uri, namespaceCount, namespaces, attributeCount,
                              defaultCount, attributes);
    }
}

}  // namespace

std::u16string_view withoutBlanksAround(std::u16string_view text) {
    constexpr std::u16string_view blanks = u" \t\r\n";
    text.remove_prefix(std::min(text.find_first_not_of(blanks), text.size()));
    return text.substr(0, text.find_last_not_of(blanks) + 1);
}

XmlNode::Kind XmlNode::kind() const {
    switch (node_->type) {
        case XML_ELEMENT_NODE:
            return Kind::element;
        case XML_CDATA_SECTION_NODE:
            return Kind::cdata;
        case XML_COMMENT_NODE:
            return Kind::comment;
        case XML_PI_NODE:
            return Kind::processingInstruction;
        case XML_ENTITY_REF_NODE:
            return Kind::entityReference;
        default:
            return Kind::text;
    }
}

std::string XmlNode::name() const {
    const Kind ownKind = kind();
    return ownKind == Kind::element ? fullName(node_->ns, node_->name)
           : ownKind == Kind::processingInstruction || ownKind == Kind::entityReference ? fromXml(node_->name)
                                                                                        : std::string();
}

std::string XmlNode::namespaceUri() const {
    return kind() == Kind::element && node_->ns ? fromXml(node_->ns->href) : std::string();
}

std::u16string XmlNode::text() const {
    return wide(XmlText(xmlNodeGetContent(node_)).get());
}

XmlNode XmlNode::parent() const {
    return XmlNode(node_->parent && node_->parent->type == XML_ELEMENT_NODE ? node_->parent : nullptr);
}

XmlNode XmlNode::firstChild() const {
    // The children of an entity reference belong to the DOCTYPE.
    return XmlNode(node_->type == XML_ELEMENT_NODE ? node_->children : nullptr);
}

XmlNode XmlNode::nextSibling() const {
    return XmlNode(skipDoctype(node_->next));
}

std::vector<XmlNode> XmlNode::children() const {
    std::vector<XmlNode> result;
    for (XmlNode child = firstChild(); child; child = child.nextSibling()) {
        result.push_back(child);
    }
    return result;
}

std::vector<XmlNode> XmlNode::descendants(std::string_view name) const {
    std::vector<XmlNode> result;
    for (xmlNode* node = following(node_, node_); node; node = following(node, node_)) {
        if (node->type == XML_ELEMENT_NODE && isNamed(node->ns, node->name, name)) {
            result.push_back(XmlNode(node));
        }
    }
    return result;
}

std::vector<XmlAttribute> XmlNode::attributes() const {
    std::vector<XmlAttribute> result;
    if (kind() != Kind::element) {
        return result;
    }
    for (const xmlNs* space = node_->nsDef; space; space = space->next) {
        result.push_back({space->prefix ? "xmlns:" + fromXml(space->prefix) : "xmlns",
                          "http://www.w3.org/2000/xmlns/", wide(space->href)});
    }
    for (const xmlAttr* attribute = node_->properties; attribute; attribute = attribute->next) {
        const XmlText value(xmlNodeListGetString(node_->doc, attribute->children, 1));
        result.push_back({fullName(attribute->ns, attribute->name),
                          attribute->ns ? fromXml(attribute->ns->href) : std::string(), wide(value.get())});
    }
    return result;
}

std::optional<std::u16string> XmlNode::attribute(std::string_view name) const {
    if (kind() == Kind::element) {
        for (const xmlAttr* found = node_->properties; found; found = found->next) {
            if (isNamed(found->ns, found->name, name)) {
                return wide(XmlText(xmlNodeListGetString(node_->doc, found->children, 1)).get());
            }
        }
    }
    return std::nullopt;
}

void XmlNode::setAttribute(std::string_view name, std::u16string_view value) {
    made(xmlSetProp(node_, toXml(checkedName(name)), toXml(legal(value))));
}

void XmlNode::removeAttribute(std::string_view name) {
    for (xmlAttr* found = node_->properties; found; found = found->next) {
        if (isNamed(found->ns, found->name, name)) {
            xmlRemoveProp(found);
            return;
        }
    }
}

XmlNode XmlNode::appendElement(std::string_view name) {
    return XmlNode(made(
        xmlAddChild(node_, made(xmlNewDocNode(node_->doc, nullptr, toXml(checkedName(name)), nullptr)))));
}

void XmlNode::appendText(std::u16string_view text) {
    made(xmlAddChild(node_, made(xmlNewDocText(node_->doc, toXml(legal(text))))));
}

void XmlNode::appendComment(std::u16string_view text) {
    std::string content = legal(text);
    for (std::size_t dashes; (dashes = content.find("--")) != std::string::npos;) {
        content.insert(dashes + 1, " ");
    }
    if (content.ends_with('-')) {
        content += ' ';
    }
    made(xmlAddChild(node_, made(xmlNewDocComment(node_->doc, toXml(content)))));
}

void XmlNode::remove() {
    xmlUnlinkNode(node_);
    xmlFreeNode(node_);
    node_ = nullptr;
}

void XmlDocument::Free::operator()(_xmlDoc* document) const {
    xmlFreeDoc(document);
}

XmlDocument::XmlDocument(std::string_view rootName) : document_(made(xmlNewDoc(toXml("1.0")))) {
    xmlDocSetRootElement(document_.get(), made(xmlNewDocNode(document_.get(), nullptr,
                                                             toXml(checkedName(rootName)), nullptr)));
    setEncoding(document_.get());
}

XmlDocument::~XmlDocument() = default;
XmlDocument::XmlDocument(XmlDocument&& other) noexcept = default;
XmlDocument& XmlDocument::operator=(XmlDocument&& other) noexcept = default;

namespace {

// Starts libxml2. It is never shut down, because the host program may use it, too. When the process ends,
// libxml2 would shut itself down while threads still read documents. It does so only when free() releases its
// memory, so another function takes the place of free() then.
struct Libxml2 {
    Libxml2() { xmlInitParser(); }
    ~Libxml2() {
        xmlFree = [](void* memory) { std::free(memory); };
    }
};

}  // namespace

std::optional<XmlDocument> XmlDocument::parse(std::string_view bytes, const char* encoding, XmlLoading how,
                                              XmlError* error) {
    static const Libxml2 started;
    const ParserContext context(made(xmlNewParserCtxt()));
    Observer observer{.isMessage = !how.allowDoctype};
    context->_private = &observer;
    context->keepBlanks = 1;
    context->sax->serror = noteError;
    context->sax->startDocument = startDocument;
    context->sax->startElementNs = startElement;
    context->sax->attributeDecl = declareAttribute;
    if (!how.allowDoctype) {
        context->sax->internalSubset = refuseDoctype;
    }
    const bool expands = how.allowDoctype && how.expandEntities;
    if (expands) {
        context->sax->entityDecl = declareWithoutFiles;
    }
    XmlDocument result(nullptr);
    if (bytes.size() > INT_MAX) {
        observer.note("the text is too long", 0, 0);
    } else {
        const int options = XML_PARSE_NONET | XML_PARSE_NOWARNING | XML_PARSE_NOERROR |
                            (encoding ? XML_PARSE_IGNORE_ENC : 0) | (expands ? XML_PARSE_NOENT : 0) |
                            (how.allowLongTexts ? XML_PARSE_HUGE : 0);
        const CatchEncodingErrors guard(context.get());
        result.document_.reset(xmlCtxtReadMemory(context.get(), bytes.data(), static_cast<int>(bytes.size()),
                                                 nullptr, encoding, options));
    }
    if (!result.document_ || !result.root()) {
        const xmlError& last = context->lastError;
        observer.note(last.message ? last.message : "no XML document", last.line, last.int2);
    }
    if (observer.failed) {
        if (error) {
            *error = observer.first;
        }
        return std::nullopt;
    }
    setEncoding(result.document_.get());
    if (how.dropBlankTexts) {
        dropBlankTexts(result.root().node_);
    }
    return result;
}

std::optional<XmlDocument> XmlDocument::fromBytes(std::string_view bytes, XmlLoading how, XmlError* error) {
    return parse(bytes, nullptr, how, error);
}

std::optional<XmlDocument> XmlDocument::fromFile(const std::string& path, XmlLoading how, XmlError* error) {
    std::ifstream file(path, std::ios::binary);
    std::string bytes;
    std::array<char, 65536> piece;
    while (file.read(piece.data(), piece.size()), file.gcount() > 0) {
        bytes.append(piece.data(), static_cast<std::size_t>(file.gcount()));
    }
    if (!file.eof() || file.bad()) {
        if (error) {
            *error = {"the file cannot be read"};
        }
        return std::nullopt;
    }
    return parse(bytes, nullptr, how, error);
}

std::optional<XmlDocument> XmlDocument::fromText(std::u16string_view text, XmlLoading how, XmlError* error) {
    if (text.starts_with(u'\uFEFF')) {
        text.remove_prefix(1);
    }
    // An unpaired surrogate becomes U+FFFF. XML never allows this character, so the parser reports an error
    // at its place.
    return parse(toUtf8(text, 0xFFFF, false), "UTF-8", how, error);
}

XmlNode XmlDocument::root() const {
    return XmlNode(xmlDocGetRootElement(document_.get()));
}

XmlNode XmlDocument::firstNode() const {
    return XmlNode(skipDoctype(document_->children));
}

std::string XmlDocument::toBytes(Declaration declaration) const {
    const Owner<xmlBuffer, xmlBufferFree> buffer(made(xmlBufferCreate()));
    const Owner<xmlSaveCtxt, xmlSaveClose> writer(
        made(xmlSaveToBuffer(buffer.get(), "UTF-8", XML_SAVE_AS_XML | XML_SAVE_NO_XHTML)));
    for (const xmlNode* node = document_->children; node; node = node->next) {
        xmlSaveTree(writer.get(), const_cast<xmlNode*>(node));
    }
    if (xmlSaveFlush(writer.get()) < 0) {
        throw std::bad_alloc();
    }
    return (declaration == Declaration::with ? "<?xml version=\"1.0\" encoding=\"utf-8\"?>" : "") +
           fromXml(xmlBufferContent(buffer.get()));
}

std::u16string XmlDocument::toText(Declaration declaration) const {
    return decodeText(toBytes(declaration), "UTF-8").value();
}

bool XmlDocument::save(const std::string& path, std::optional<mode_t> mode) const {
    FileReplacement file(path, mode);
    file.stream() << toBytes();
    return file.commit();
}

}  // namespace quillmark
