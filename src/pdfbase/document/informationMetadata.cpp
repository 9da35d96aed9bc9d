// How the entries of /Info get into the XMP metadata: a property of the metadata that differs from its entry
// in /Info is removed, also when it has a name that older programs used. Then missing properties are added.

#include "pdfbase/document/informationMetadata.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <vector>

#include "pdfbase/document/informationRecord.h"
#include "pdfcommon/date.h"
#include "platform/xmlDocument.h"

namespace PDF_Base {

namespace {

using quillmark::withoutBlanksAround;
using quillmark::XmlNode;

constexpr std::string_view rdfUri = "http://www.w3.org/1999/02/22-rdf-syntax-ns#";
constexpr std::string_view namespacesUri = "http://www.w3.org/2000/xmlns/";

struct Schema {
    std::string_view uri;
    const char* prefix;  // the usual prefix of its names
};
constexpr Schema dublinCore = {"http://purl.org/dc/elements/1.1/", "dc"};
constexpr Schema basic = {"http://ns.adobe.com/xap/1.0/", "xmp"};
constexpr Schema pdf = {"http://ns.adobe.com/pdf/1.3/", "pdf"};
constexpr Schema ownEntries = {"http://ns.adobe.com/pdfx/1.3/", "pdfx"};

struct Property {
    std::string_view key;  // in /Info
    const Schema& schema;
    std::string_view name;
    std::string_view container;  // "Seq" for a list, "Alt" for texts in several languages, or nothing
    std::string_view otherName = {};
};
constexpr std::array<Property, 8> properties = {{{"Title", dublinCore, "title", "Alt"},
                                                 {"Author", dublinCore, "creator", "Seq", "Authors"},
                                                 {"Subject", dublinCore, "description", "Alt", "Description"},
                                                 {"Keywords", pdf, "Keywords", ""},
                                                 {"Creator", basic, "CreatorTool", ""},
                                                 {"Producer", pdf, "Producer", ""},
                                                 {"CreationDate", basic, "CreateDate", ""},
                                                 {"ModDate", basic, "ModifyDate", ""}}};

std::string_view localName(std::string_view name) {
    return name.substr(name.find(':') + 1);  // the whole name when it has no prefix
}

// Whether an element or attribute holds the same property as this entry of /Info.
bool isAbout(const Property& property, std::string_view uri, std::string_view fullName) {
    const std::string_view name = localName(fullName);
    const bool isOwnName = uri == property.schema.uri && name == property.name;
    const bool isOldName = (uri == basic.uri || uri == pdf.uri || uri == ownEntries.uri) &&
                           (name == property.key || name == property.otherName);
    const bool isListOfKeywords = uri == dublinCore.uri && property.key == "Keywords" && name == "subject";
    return isOwnName || isOldName || isListOfKeywords;
}

// The text without the characters that separate the elements of a list.
std::u16string letters(std::u16string_view text) {
    std::u16string kept;
    std::copy_if(text.begin(), text.end(), std::back_inserter(kept), [](char16_t unit) {
        return std::u16string_view(u" \t\r\n,;").find(unit) == std::u16string::npos;
    });
    return kept;
}

class InformationWriter {
public:
    explicit InformationWriter(XmlNode rdf)
        : rdf_(rdf), prefix_(rdf.name().substr(0, rdf.name().find(':') + 1)) {}

    void put(const Property& property, const std::u16string& value) {
        bool isThere = false;
        for (XmlNode description : rdf_.children()) {
            for (const quillmark::XmlAttribute& attribute : description.attributes()) {
                if (isAbout(property, attribute.namespaceUri, attribute.name)) {
                    if (withoutBlanksAround(attribute.value) == value && !value.empty()) {
                        isThere = isThere || localName(attribute.name) == property.name;
                    } else {
                        description.removeAttribute(attribute.name);
                    }
                }
            }
            for (XmlNode element : description.children()) {
                if (isAbout(property, element.namespaceUri(), element.name())) {
                    if (says(element, value) && !value.empty()) {
                        isThere = isThere || localName(element.name()) == property.name;
                    } else {
                        element.remove();
                    }
                }
            }
        }
        if (!isThere && !value.empty()) {
            add(property, value);
        }
    }

private:
    // Whether the element has this value. In a text with several languages, only the text of the default
    // language counts. In a list, all elements count.
    bool says(const XmlNode& element, const std::u16string& value) const {
        const std::vector<XmlNode> items = element.descendants(prefix_ + "li");
        const auto usual = std::ranges::find_if(
            items, [](const XmlNode& item) { return item.attribute("xml:lang") == u"x-default"; });
        const std::u16string text = usual != items.end() ? usual->text() : element.text();
        return withoutBlanksAround(text) == value ||
               (usual == items.end() && items.size() > 1 && letters(text) == letters(value));
    }

    void add(const Property& property, const std::u16string& value) {
        auto [description, prefix] = placeFor(property.schema);
        XmlNode element = description.appendElement(prefix + ":" + std::string(property.name));
        if (!property.container.empty()) {
            element = element.appendElement(prefix_ + std::string(property.container))
                          .appendElement(prefix_ + "li");
        }
        if (property.container == "Alt") {
            element.setAttribute("xml:lang", u"x-default");
        }
        element.appendText(value);
    }

    // Returns an rdf:Description element that declares the namespace of the schema, and the prefix that the
    // namespace has there. Adds such an element when there is none.
    std::pair<XmlNode, std::string> placeFor(const Schema& schema) {
        const std::u16string uri(schema.uri.begin(), schema.uri.end());
        std::u16string about;
        for (const XmlNode& description : rdf_.children()) {
            for (const quillmark::XmlAttribute& attribute : description.attributes()) {
                if (attribute.namespaceUri == namespacesUri && attribute.value == uri &&
                    attribute.name != "xmlns") {
                    return {description, std::string(localName(attribute.name))};
                }
                if (attribute.namespaceUri == rdfUri && localName(attribute.name) == "about") {
                    about = attribute.value;
                }
            }
        }
        XmlNode description = rdf_.appendElement(prefix_ + "Description");
        description.setAttribute(prefix_ + "about", about);
        description.setAttribute(std::string("xmlns:") + schema.prefix, uri);
        return {description, schema.prefix};
    }

    XmlNode rdf_;
    std::string prefix_;  // the prefix of the RDF elements, with its colon
};

std::u16string wideDate(const std::string& date) {
    const std::string text = date.empty() ? date : metadataDate(date);
    return {text.begin(), text.end()};
}

}  // namespace

std::string metadataDate(std::string_view date) {
    PdfCommon::DateDic fields;
    PdfCommon::readDate(date, PdfCommon::DateReading::BY_PLACE, fields);
    std::array<char, 100> text{};
    std::snprintf(text.data(), text.size(), "%04i-%02i-%02iT%02i:%02i:%02i", fields.year,
                  std::max(fields.month, 1), std::max(fields.day, 1), fields.hour, fields.minute,
                  fields.second);
    std::string result = text.data();
    if (fields.offsetSign == '+' || fields.offsetSign == '-') {
        std::snprintf(text.data(), text.size(), "%c%02i:%02i", fields.offsetSign, fields.offsetHours,
                      fields.offsetMinutes);
        result += text.data();
    } else if (fields.offsetSign == 'Z') {
        result += 'Z';
    }
    return result;
}

std::string metadataWith(std::string_view text, PDFDictionary& information) {
    const auto xml = quillmark::XmlDocument::fromBytes(text);
    std::vector<XmlNode> nodes = xml ? xml->root().children() : std::vector<XmlNode>();
    nodes.push_back(xml ? xml->root() : XmlNode());
    const auto rdf = std::ranges::find_if(nodes, [](const XmlNode& node) {
        return node && node.namespaceUri() == rdfUri && localName(node.name()) == "RDF";
    });
    if (rdf == nodes.end()) {
        return {};
    }
    PDFInfoObj values;
    values.readInfo(&information);
    const std::array<std::u16string, properties.size()> wanted = {values.title,
                                                                  values.author,
                                                                  values.subject,
                                                                  values.keywords,
                                                                  values.creator,
                                                                  values.producer,
                                                                  wideDate(values.creationDate),
                                                                  wideDate(values.modDate)};
    constexpr std::size_t firstDate = 6;
    InformationWriter writer(*rdf);
    for (std::size_t i = 0; i < wanted.size(); ++i) {
        if (i < firstDate || !wanted[i].empty()) {  // only the texts can be cleared
            writer.put(properties[i], wanted[i]);
        }
    }
    return xml->toBytes(quillmark::XmlDocument::Declaration::without);
}

}  // namespace PDF_Base
