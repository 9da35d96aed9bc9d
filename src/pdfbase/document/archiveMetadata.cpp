// Documents for archives (PDF/A) say in their XMP metadata what they are, and repeat there what /Info tells.
// When only the date of the last change is new, it is put directly into the text of the XML, so that the rest
// of the text stays as it is.

#include "pdfbase/document/archiveMetadata.h"

#include <unicode/unistr.h>

#include <algorithm>
#include <string>
#include <vector>

#include "pdfbase/codecs/filterChain.h"
#include "pdfbase/copy/plannedChanges.h"
#include "pdfbase/document/documentState.h"
#include "pdfbase/document/informationMetadata.h"
#include "pdfbase/io/fileWriter.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/stream.h"
#include "platform/xmlDocument.h"

namespace PDF_Base {

namespace {

using quillmark::XmlNode;

constexpr std::string_view rdfUri = "http://www.w3.org/1999/02/22-rdf-syntax-ns#";
constexpr std::string_view archiveUri = "http://www.aiim.org/pdfa/ns/id/";
constexpr std::string_view basicUri = "http://ns.adobe.com/xap/1.0/";
constexpr std::size_t longestMetadata = 10'000'000;

std::string utf8(const std::u16string& text) {
    std::string bytes;
    return icu::UnicodeString(text.data(), static_cast<std::int32_t>(text.size())).toUTF8String(bytes);
}

struct Property {
    std::string name;  // with its prefix
    std::string uri;
    std::string value;
    bool isAttribute;

    std::string prefix() const { return name.substr(0, name.find(':') + 1); }
    // Where the property begins in the text.
    std::size_t placeIn(std::string_view text) const {
        return text.find(isAttribute ? name + "=" : "<" + name);
    }
};

struct Metadata {
    std::string rdf;  // the name of the RDF element with its prefix; empty when there is none
    std::vector<Property> properties;

    // Returns the first property of the namespace `uri` that has this name. An empty name stands for any
    // name.
    const Property* find(std::string_view uri, const std::string& name = "") const {
        const auto found = std::ranges::find_if(properties, [&](const Property& property) {
            return property.uri == uri && (name.empty() || property.name == property.prefix() + name);
        });
        return found == properties.end() ? nullptr : &*found;
    }
};

Metadata metadataIn(std::string_view text) {
    Metadata metadata;
    const auto xml = quillmark::XmlDocument::fromBytes(text);
    std::vector<XmlNode> nodes = xml ? xml->root().children() : std::vector<XmlNode>();
    nodes.insert(nodes.begin(), xml ? xml->root() : XmlNode());  // the root itself may be the RDF element
    const auto rdf = std::ranges::find_if(
        nodes, [](const XmlNode& node) { return node && node.namespaceUri() == rdfUri; });
    if (rdf == nodes.end()) {
        return metadata;
    }
    metadata.rdf = rdf->name();
    for (const XmlNode& description : rdf->children()) {
        for (const quillmark::XmlAttribute& attribute : description.attributes()) {
            metadata.properties.push_back(
                {attribute.name, attribute.namespaceUri, utf8(attribute.value), true});
        }
        for (const XmlNode& element : description.children()) {
            metadata.properties.push_back(
                {element.name(), element.namespaceUri(), utf8(element.text()), false});
        }
    }
    return metadata;
}

// Puts the date of the last change into the XML text. When the text already has such a date, the new date
// replaces it. Otherwise the new date is put in front of the first property that has the same namespace as
// the date, or into a new rdf:Description element when there is no such property. Returns false and changes
// nothing when the text is built in an unusual way, for example with an XML comment that looks like the date.
bool putModifyDate(std::string& text, const std::string& date) {
    const std::string name = "ModifyDate";
    const Metadata metadata = metadataIn(text);
    const Property* const known = metadata.find(basicUri, name);
    const Property* const sibling = metadata.find(basicUri);
    std::string changed = text;
    if (known) {
        const std::size_t value = text.find(known->value, known->placeIn(text));
        changed.replace(std::min(value, text.size()), known->value.size(), date);
    } else if (sibling) {
        const std::string added = sibling->prefix() + name;
        changed.insert(std::min(sibling->placeIn(text), text.size()),
                       sibling->isAttribute ? added + "=\"" + date + "\" "
                                            : "<" + added + ">" + date + "</" + added + ">");
    } else {
        const std::string prefix = metadata.rdf.substr(0, metadata.rdf.find(':') + 1);
        const Property* const about = metadata.find(rdfUri, "about");
        changed.insert(std::min(text.rfind("</" + metadata.rdf), text.size()),
                       "<" + prefix + "Description " + prefix + "about=\"" + (about ? about->value : "") +
                           "\" xmlns:xmp=\"" + std::string(basicUri) + "\"><xmp:ModifyDate>" + date +
                           "</xmp:ModifyDate></" + prefix + "Description>\n");
    }
    const Metadata after = metadataIn(changed);
    const Property* const result = after.find(basicUri, name);
    const bool isDone = result && result->value == date;
    if (isDone) {
        text = changed;
    }
    return isDone;
}

// The text of the document's metadata; empty when there are none, or when they are too large or can't be
// read.
std::string metadataOf(PDFDocImpl& document) {
    const auto* const stream = entry<PDFStream>(document.getCatalog(), "/Metadata", document.owner);
    if (!stream || stream->getLength() > static_cast<std::int64_t>(longestMetadata)) {
        return {};
    }
    PDFFilter filters;
    if (!stream->isDecodedStream()) {
        filters.read(stream->getParam());
    }
    std::vector<std::uint8_t> text;  // stays empty when it can't be decoded
    filters.decode(stream->bytes(), text, longestMetadata);
    return {text.begin(), text.end()};
}

}  // namespace

int PDFDocImpl::archivePart() {
    if (!source.archivePart) {
        const std::string text = source.encrypted ? "" : metadataOf(*this);  // PDF/A is never encrypted
        const Metadata metadata = text.find(archiveUri) == text.npos ? Metadata() : metadataIn(text);
        const Property* const part = metadata.find(archiveUri, "part");
        source.archivePart = part ? std::atoi(part->value.c_str()) : 0;
    }
    return *source.archivePart;
}

void PDFDocImpl::putMetadata(SavePlan& plan, PDFDictionary& information, bool hasNewTexts) {
    const auto* const reference = hasNewTexts || archivePart() != 0
                                      ? objectAs<PDFIndirect>(getCatalog()->getValueOf("/Metadata"))
                                      : nullptr;
    const auto* const stream =
        followed<PDFStream>(reference ? getCatalog()->getValueOf("/Metadata") : nullptr, owner);
    if (!stream) {
        return;
    }
    const std::string before = metadataOf(*this);
    std::string text = before;
    if (hasNewTexts) {
        text = metadataWith(before, information);
    } else if (const auto* const date = objectAs<PDFString>(information.getValueOf("/ModDate"))) {
        putModifyDate(text, metadataDate(date->bytes()));
    }
    if (text.empty()) {  // we can't read the metadata, but other programs may find the old title there
        PlannedChanges(*this, plan).catalog().remove("/Metadata");
        plan.replacements[reference->getReference()] = nullptr;
    } else if (text != before) {
        const PDFSmartPtr<PDFDictionary> parameters(stream->getParam()->clone(true).get());
        parameters->remove("/Filter");
        parameters->remove("/DecodeParms");
        plan.replacements[reference->getReference()] =
            makeObject<PDFStream>(parameters.get(), text.data(), static_cast<long>(text.size()));
    }
}

int archivePart(PDFDocument& document) {
    return document.getDocImpl()->archivePart();
}

}  // namespace PDF_Base
