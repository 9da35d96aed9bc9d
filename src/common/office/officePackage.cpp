// An office document such as a .docx file is a package: a ZIP archive whose members are called parts. This
// file reads the two kinds of parts that describe the other parts: the table of content types, and the
// relationships.
#include <algorithm>
#include <array>
#include <functional>
#include <map>

#include "common/base/LxError.h"
#include "common/base/sharedTexts.h"
#include "common/office/LxZipFile.h"
#include "common/streams/readSome.h"
#include "common/uri/LxUri.h"
#include "common/xml/LxXmlUtil.h"

namespace TrelCommon {

namespace {

using icu::UnicodeString;

// The names of the elements and attributes in both kinds of parts. Use them only while an
// LxXmlParser exists, because it keeps the table with the texts of all names.
struct Names {
    LxName types{UnicodeString(u"Types")}, defaultType{UnicodeString(u"Default")},
        overrideType{UnicodeString(u"Override")}, extension{UnicodeString(u"Extension")},
        partName{UnicodeString(u"PartName")}, contentType{UnicodeString(u"ContentType")};
    LxName relationships{UnicodeString(u"Relationships")}, relationship{UnicodeString(u"Relationship")},
        id{UnicodeString(u"Id")}, type{UnicodeString(u"Type")}, target{UnicodeString(u"Target")},
        targetMode{UnicodeString(u"TargetMode")};
};

// A short-lived view of the start tag at which the parser stands. It holds only references, so it
// describes whatever tag comes next once the parser moves on; a callback must copy what it wants
// to keep. Names are chosen by member pointer, as in is(&Names::types).
class Element {
public:
    Element(const LxXmlParser& parser, const Names& names) : parser_(parser), names_(names) {}

    // The root element has depth 1 and its children have depth 2. The callbacks tell the root from
    // the entries by this number alone.
    int depth() const { return parser_.getDepth(); }
    bool is(LxName Names::*name) const { return parser_.getName() == names_.*name; }
    // Returns an empty text when the element has no such attribute. Attributes in these parts have no prefix,
    // so the parser finds them under the default namespace.
    UnicodeString attribute(LxName Names::*name) const {
        // A missing attribute arrives as a bogus string, which ICU treats as unequal even to an
        // empty text, so it is replaced here.
        const UnicodeString value = parser_.getAttributeValue(parser_.getNamespace(LxName()), names_.*name);
        return value.isBogus() ? UnicodeString() : value;
    }

private:
    const LxXmlParser& parser_;
    const Names& names_;
};

// Gives the bytes of a part to the parser. Reading fails when more than 1 MiB comes without a new tag,
// because the parser would keep all these bytes in memory.
class PartInput : public PieceStreamBuf {
public:
    explicit PartInput(std::istream& part) : part_(part) {}

protected:
    std::span<const std::uint8_t> nextPiece() override {
        constexpr std::size_t longestRun = 1 << 20;
        const auto length =
            static_cast<std::size_t>(readSome(part_, reinterpret_cast<char*>(block_.data()), block_.size()));
        const std::span<const std::uint8_t> piece = std::span(block_).first(length);
        const auto tag = std::find(piece.rbegin(), piece.rend(), '<');
        // Counts the bytes since the last '<', across pieces. A '<' at index 16000 of a full block
        // leaves 383; a block without one adds its whole length. So 64 full blocks without a tag
        // make exactly 1 MiB and still pass, and the next one fails.
        run_ = static_cast<std::size_t>(tag - piece.rbegin()) + (tag == piece.rend() ? run_ : 0);
        // An empty piece alone is the normal end of the part. Only badbit turns it into an error,
        // so that a failed read isn't taken for a complete part.
        if (run_ > longestRun || (piece.empty() && part_.bad())) {
            throw std::ios_base::failure("The part of the package is damaged.");
        }
        return piece;
    }

private:
    std::istream& part_;
    std::size_t run_ = 0;
    std::array<std::uint8_t, 16384> block_;
};

// Calls `take` for each element. Stops when `take` returns false, or at an element of another namespace.
// Returns true when the part was read to its end. The parser opens no other files, because documents may come
// from strangers.
bool readPart(std::istream* part, const char16_t* rootNamespace,
              const std::function<bool(const Element&)>& take) {
    if (!part) {
        return false;
    }
    try {
        // The order of these objects matters. The parser reads from `input`, which reads from
        // `buffer`, and the names need the parser's table; destruction runs backwards, so nothing
        // loses what it depends on.
        PartInput buffer(*part);
        std::istream input(&buffer);
        const LxPtr<LxXmlParser> parser = LxXmlUtil::createXmlParser();
        const Names names;
        const LxName wanted{UnicodeString(rootNamespace)};
        parser->setFeature(LxXmlParser::IGNORE_EXTERNAL_DTD, true);
        parser->setInput(input, {}, {});
        for (LxXmlParser::EventType event; (event = parser->next()) != LxXmlParser::END_DOCUMENT;) {
            // The namespace is checked before `take` runs, so callbacks compare local names only.
            // What `take` stored before a stop stays stored, and callers have to decide whether a
            // partial result is usable.
            if (event == LxXmlParser::START_TAG &&
                (parser->getNamespace() != wanted || !take(Element(*parser, names)))) {
                return false;
            }
        }
        return true;
    } catch (const LxError&) {
        return false;
    } catch (const std::exception&) {
        return false;
    }
}

// 64 MiB, which is 67108864 bytes. Both kinds of parts are opened with this limit.
constexpr std::uint64_t longestPart = std::uint64_t{64} << 20;

void removeLeadingSlash(UnicodeString& name) {
    if (name.startsWith(u"/")) {
        name.remove(0, 1);
    }
}

// Capitals count: the type of "xml" isn't that of A.XML. Callers rely on it.
UnicodeString extensionOf(const UnicodeString& name) {
    // The dot stays in the result, because the keys of the default types begin with one:
    // "word/document.xml" gives ".xml". A name without a dot gives an empty text, which matches no
    // key.
    const std::int32_t dot = name.lastIndexOf(u'.');
    return dot < 0 ? UnicodeString() : UnicodeString(name, dot);
}

// Builds the name of the part that holds the relationships of `entry`: "word/document.xml" gives
// "word/_rels/document.xml.rels". Null stands for the package itself and gives "_rels/.rels".
// Without a slash, lastIndexOf() returns -1, so `start` is 0.
UnicodeString relationshipPart(const LxZipFileEntry* entry) {
    const UnicodeString name = entry ? entry->getFileName() : UnicodeString();
    const std::int32_t start = name.lastIndexOf(u'/') + 1;
    return UnicodeString(name, 0, start) + u"_rels/" + UnicodeString(name, start) + u".rels";
}

// Returns a reference into the map or to the shared empty text, never to a temporary. The map must
// therefore outlive the use of the result.
const UnicodeString& find(const std::map<UnicodeString, UnicodeString>& texts, const UnicodeString& key) {
    const auto found = texts.find(key);
    return found == texts.end() ? LxEmptyString::EMPTY_VALUE : found->second;
}

}  // namespace

// Needs the table to exist, which getContentType() checks first. Overrides go straight into the
// entries, while defaults are collected and applied after the whole table was read. An override
// therefore wins wherever it stands. When reading stops early, the overrides found so far remain
// and no default is used.
void LxZipFile::setContentType() {
    LxZipFileEntry* const table = getFileEntry(u"[Content_Types].xml");
    std::map<UnicodeString, UnicodeString> defaults;
    std::size_t overrides = 0;
    const auto take = [&](const Element& element) {
        if (element.depth() == 1) {
            return element.is(&Names::types);
        }
        const UnicodeString type = element.attribute(&Names::contentType);
        const bool isDefault = element.is(&Names::defaultType);
        UnicodeString subject = element.attribute(isDefault ? &Names::extension : &Names::partName);
        // This table is read strictly: an unknown element, a deeper level or an empty attribute
        // ends the reading. Relationships are treated more leniently.
        if (element.depth() != 2 || type.isEmpty() || subject.isEmpty() ||
            (!isDefault && !element.is(&Names::overrideType))) {
            return false;
        }
        if (isDefault) {
            // "xml" and ".xml" both become the key ".xml", the form that extensionOf() returns.
            // When an extension comes twice, emplace() keeps the first type, whereas a repeated
            // override replaces the earlier one.
            defaults.emplace(subject.startsWith(u".") ? subject : u"." + subject, type);
            return true;
        }
        removeLeadingSlash(subject);
        if (LxZipFileEntry* const entry = getFileEntry(subject)) {
            entry->contentType_ = type;
            ++overrides;
        }
        return true;
    };
    const auto input = table->openPart(longestPart);
    if (!readPart(input.get(), u"http://schemas.openxmlformats.org/package/2006/content-types", take) ||
        overrides >= entries_.size()) {
        return;
    }
    for (const LxPtr<LxZipFileEntry>& entry : entries_) {
        if (entry->contentType_.isEmpty()) {
            entry->contentType_ = find(defaults, extensionOf(entry->getFileName()));
        }
    }
}

// Loads the types of all entries at the first call. The result is empty for a null entry, for a
// package without the table, and for an entry that neither an override nor a default covers.
const UnicodeString& LxZipFile::getContentType(LxZipFileEntry* entry) {
    if (!entry || !getFileEntry(u"[Content_Types].xml")) {
        return LxEmptyString::EMPTY_VALUE;
    }
    if (!hasContentTypes_) {
        // Set before reading, so that a damaged table is tried only once.
        hasContentTypes_ = true;
        setContentType();
    }
    return entry->contentType_;
}

// Returns the relationships of `entry`, or those of the package for null, and reads them at the
// first call. A missing or damaged part is marked as read, too: later calls return what was found
// then, perhaps nothing, without another attempt.
PackageRelationships& LxZipFile::makeRelationships(LxZipFileEntry* entry) const {
    PackageRelationships& relationships = entry ? entry->relationships_ : relationships_;
    LxZipFileEntry* const part = relationships.isRead ? nullptr : getFileEntry(relationshipPart(entry));
    relationships.isRead = true;
    if (!part) {
        return relationships;
    }
    const auto take = [&](const Element& element) {
        if (element.depth() == 1) {
            return element.is(&Names::relationships);
        }
        // Unknown elements and deeper levels are skipped, but a relationship without id, type or
        // target ends the reading. Relationships stored before it remain.
        if (element.depth() > 2 || !element.is(&Names::relationship)) {
            return true;
        }
        const UnicodeString id = element.attribute(&Names::id);
        const UnicodeString type = element.attribute(&Names::type);
        const UnicodeString mode = element.attribute(&Names::targetMode);
        UnicodeString target = element.attribute(&Names::target);
        if (id.isEmpty() || type.isEmpty() || target.isEmpty()) {
            return false;
        }
        // Internal targets are turned into entry names, which have no slash in front. A target
        // with a slash counts from the root of the package; others are resolved against the name
        // of `entry`. For the package itself they already count from the root. With another mode,
        // such as "External", the text stays as it is.
        if (mode.isEmpty() || mode == u"Internal") {
            if (target.startsWith(u"/")) {
                removeLeadingSlash(target);
            } else if (entry) {
                target = LxUri(LxUri(entry->getFileName()), target).toString();
            }
        }
        // For a repeated id or type the first target stays. Modes are stored under the resolved
        // target, and only when the file states one.
        relationships.targetsById.emplace(id, target);
        relationships.targetsByType.emplace(type, target);
        if (!mode.isEmpty()) {
            relationships.modesByTarget.emplace(target, mode);
        }
        return true;
    };
    const auto input = part->openPart(longestPart);
    readPart(input.get(), u"http://schemas.openxmlformats.org/package/2006/relationships", take);
    return relationships;
}

const UnicodeString& LxZipFile::getRelationshipTargetFromId(const UnicodeString& id,
                                                            LxZipFileEntry* entry) const {
    return find(makeRelationships(entry).targetsById, id);
}

const UnicodeString& LxZipFile::getRelationshipTargetFromType(const UnicodeString& type,
                                                              LxZipFileEntry* entry) const {
    return find(makeRelationships(entry).targetsByType, type);
}

// `target` has to be the text that the two functions above return, not the raw attribute, because
// the modes are stored under the resolved form. A target without a stated mode, even an unknown
// one, counts as "Internal".
const UnicodeString& LxZipFile::getRelationshipTargetMode(const UnicodeString& target,
                                                          LxZipFileEntry* entry) const {
    // Never destroyed, so the returned reference also stays valid while the program ends.
    static const auto& internal = *new UnicodeString(u"Internal");
    const UnicodeString& mode = find(makeRelationships(entry).modesByTarget, target);
    return mode.isEmpty() ? internal : mode;
}

LxZipFileEntry* LxZipFile::getOfficeDocument() const {
    return findFileEntry(getRelationshipTargetFromType(
        u"http://schemas.openxmlformats.org/officeDocument/2006/relationships/officeDocument", nullptr));
}

LxZipFile::OOXDOCUMENT_TYPE LxZipFile::detectOOXDocument() {
    // The content types that belong to the values of OOXDOCUMENT_TYPE, beginning with the value 1.
    constexpr const char16_t* types[] = {
        u"application/vnd.openxmlformats-officedocument.wordprocessingml.document.main+xml",
        u"application/vnd.ms-word.document.macroEnabled.main+xml",
        u"application/vnd.openxmlformats-officedocument.wordprocessingml.template.main+xml",
        u"application/vnd.ms-word.template.macroEnabledTemplate.main+xml",
        u"application/vnd.openxmlformats-officedocument.spreadsheetml.sheet.main+xml",
        u"application/vnd.ms-excel.sheet.macroEnabled.main+xml",
        u"application/vnd.openxmlformats-officedocument.spreadsheetml.template.main+xml",
        u"application/vnd.ms-excel.template.macroEnabled.main+xml",
        u"application/vnd.ms-excel.sheet.binary.macroEnabled.main",
        u"application/vnd.openxmlformats-officedocument.presentationml.presentation.main+xml",
        u"application/vnd.ms-powerpoint.presentation.macroEnabled.main+xml",
        u"application/vnd.openxmlformats-officedocument.presentationml.slideshow.main+xml",
        u"application/vnd.ms-powerpoint.slideshow.macroEnabled.main+xml",
        u"application/vnd.openxmlformats-officedocument.presentationml.template.main+xml",
        u"application/vnd.ms-powerpoint.template.macroEnabled.main+xml",
        u"application/vnd.openxmlformats-officedocument.themeManager+xml",
    };
    // Without a main document the type is empty, matches nothing and gives OOX_UNKNOWN. Otherwise
    // the index plus 1 is the result: the sheet.main type has index 4 and gives 5. The order of
    // the array must follow the enumeration.
    const UnicodeString& type = getContentType(getOfficeDocument());
    const auto* const found = std::ranges::find_if(types, [&](const char16_t* each) { return type == each; });
    return found == std::end(types) ? OOX_UNKNOWN : static_cast<OOXDOCUMENT_TYPE>(found - types + 1);
}

LxZipFile::OOXDOCUMENT_TYPE LxZipFile::detectOOXDocument(const UnicodeString& path) {
    return LxZipFile(path).detectOOXDocument();
}

LxZipFile::OOXDOCUMENT_TYPE LxZipFile::detectOOXDocument(const char* path) {
    return LxZipFile(path).detectOOXDocument();
}

// Puts the stream back to where it was, so that the caller can go on reading from there. This
// isn't possible when tellg() gave no position or the stream has badbit.
LxZipFile::OOXDOCUMENT_TYPE LxZipFile::detectOOXDocument(std::istream* stream) {
    const std::istream::pos_type position = stream->tellg();
    const OOXDOCUMENT_TYPE type = LxZipFile(stream, false).detectOOXDocument();
    if (position != std::istream::pos_type(-1) && !stream->bad()) {
        // Detection may leave eofbit or failbit behind, and seekg() does nothing while failbit is
        // set.
        stream->clear();
        stream->seekg(position);
    }
    return type;
}

}  // namespace TrelCommon
