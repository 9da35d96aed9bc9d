#pragma once

#include <sys/types.h>

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/export.h"

struct _xmlDoc;
struct _xmlNode;

// A small XML document in memory, for settings, messages and metadata. Loading never uses the network, and
// reads no file except the one that the caller names. Names are UTF-8 and include the prefix ("p:name");
// values are UTF-16. Characters that XML does not allow in a value (control characters, unpaired surrogates)
// are stored as U+FFFD, so that they never make a written document unreadable.
namespace quillmark {

struct XmlAttribute {
    std::string name;
    std::string namespaceUri;
    std::u16string value;
};

// Points to a node of an XmlDocument and is valid as long as that node exists. An XmlNode made without
// arguments points to no node.
class QUILLMARK_PLATFORM_EXPORT XmlNode {
public:
    enum class Kind { element, text, cdata, comment, processingInstruction, entityReference };

    XmlNode() = default;
    explicit operator bool() const { return node_ != nullptr; }
    friend bool operator==(XmlNode, XmlNode) = default;

    Kind kind() const;
    std::string name() const;  // the name of an element, processing instruction or entity; else empty
    std::string namespaceUri() const;
    std::u16string text() const;  // all text and CDATA below an element; the content of any other node

    XmlNode parent() const;  // none for the root element and for the nodes beside it
    XmlNode firstChild() const;
    XmlNode nextSibling() const;
    std::vector<XmlNode> children() const;                          // children of every kind, in order
    std::vector<XmlNode> descendants(std::string_view name) const;  // elements, in document order

    // The attributes in order, except that namespace declarations come first.
    std::vector<XmlAttribute> attributes() const;
    std::optional<std::u16string> attribute(std::string_view name) const;

    // setAttribute() and appendElement() throw std::invalid_argument for a name that XML does not allow.
    void setAttribute(std::string_view name, std::u16string_view value);
    void removeAttribute(std::string_view name);
    XmlNode appendElement(std::string_view name);
    void appendText(std::u16string_view text);
    void appendComment(std::u16string_view text);
    void remove();  // also removes everything below the node

private:
    friend class XmlDocument;
    explicit XmlNode(_xmlNode* node) : node_(node) {}
    _xmlNode* node_ = nullptr;
};

// The text without the blanks and line ends around it, which somebody may have added to make a file readable.
QUILLMARK_PLATFORM_EXPORT std::u16string_view withoutBlanksAround(std::u16string_view text);

// The first reason why a document could not be loaded. Line and column are 0 when the reason has no place in
// the text, such as a file that cannot be read.
struct XmlError {
    std::string reason;
    int line = 0;
    int column = 0;
};

struct XmlLoading {
    bool allowDoctype = false;    // never set this for a text that comes over the network
    bool dropBlankTexts = false;  // leaves out texts that are only blanks, such as indentation
    // Puts the texts of entities in place of the references to them. This works only with allowDoctype.
    // External entities are empty.
    bool expandEntities = false;
    // Accepts texts and values of more than 10,000,000 bytes each. Set this only for files that the user
    // names.
    bool allowLongTexts = false;
};

class QUILLMARK_PLATFORM_EXPORT XmlDocument {
public:
    explicit XmlDocument(std::string_view rootName);
    ~XmlDocument();
    XmlDocument(XmlDocument&& other) noexcept;
    XmlDocument& operator=(XmlDocument&& other) noexcept;

    static std::optional<XmlDocument> fromBytes(std::string_view bytes, XmlLoading how = {},
                                                XmlError* error = nullptr);
    static std::optional<XmlDocument> fromFile(const std::string& path, XmlLoading how = {},
                                               XmlError* error = nullptr);
    // The encoding that the text's declaration names is ignored.
    static std::optional<XmlDocument> fromText(std::u16string_view text, XmlLoading how = {},
                                               XmlError* error = nullptr);

    XmlNode root() const;
    XmlNode firstNode() const;  // the root element, or a comment or processing instruction before it

    // Writing adds no blanks. The declaration is <?xml version="1.0" encoding="utf-8"?>.
    enum class Declaration { with, without };
    std::string toBytes(Declaration declaration = Declaration::with) const;
    std::u16string toText(Declaration declaration = Declaration::with) const;

    // Writes the document to a file. Returns false when anything failed; an ordinary file at `path` is then
    // unchanged. The written file gets `mode`. Without `mode`, a replaced file normally keeps its mode.
    [[nodiscard]] bool save(const std::string& path, std::optional<mode_t> mode = std::nullopt) const;

private:
    struct Free {
        void operator()(_xmlDoc* document) const;
    };
    explicit XmlDocument(_xmlDoc* document) : document_(document) {}
    static std::optional<XmlDocument> parse(std::string_view bytes, const char* encoding, XmlLoading how,
                                            XmlError* error);

    std::unique_ptr<_xmlDoc, Free> document_;
};

}  // namespace quillmark
