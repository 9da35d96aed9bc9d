/*
 * Reads the two summary streams of a compound file as property sets and looks up single properties
 * and hyperlinks in them. One of the init functions has to run first: it opens the stream, loads
 * it completely and parses it into content_, which the getters then search. Results above 0 mean
 * success and -1 means failure. OlePropertySet uses this class for a short time to copy four texts
 * out of the summary.
 */
#include "common/office/OleSummaryInformation.h"

#include <algorithm>
#include <array>
#include <optional>
#include <string>
#include <string_view>

#include "common/office/OleCompFile.h"
#include "common/uri/uriText.h"
#include "common/values/LxValue.h"
#include "platform/textEncoding.h"
#include "portability/compound/propertySet.h"

namespace TrelCommon {

namespace {

using quillmark::PropertyReader;
using quillmark::PropertySection;
using quillmark::PropertySet;
using quillmark::StoredProperty;
using Bytes = std::span<const std::uint8_t>;

constexpr std::uint32_t dictionaryProperty = 0;

const StoredProperty* findProperty(const PropertySection& section, std::uint32_t id) {
    const auto found = std::ranges::find(section.properties, id, &StoredProperty::id);
    return found == section.properties.end() ? nullptr : &*found;
}

std::string_view upToZero(Bytes bytes) {
    const std::string_view text(reinterpret_cast<const char*>(bytes.data()), bytes.size());
    return text.substr(0, text.find('\0'));
}

icu::UnicodeString decode(const PropertySet& set, const PropertySection& section, Bytes bytes) {
    const std::optional<std::uint32_t> codePage = quillmark::codePageOf(set, section);
    if (codePage == quillmark::utf16CodePage) {
        return uriText::toText(set.units(bytes));
    }
    constexpr const char* shiftJis = "WINDOWS31J";
    const std::string_view text = upToZero(bytes);
    std::optional<std::u16string> decoded;
    // Code page 1252, for example, is decoded as "windows-1252". Page 932, a missing page and a
    // page that can't be decoded all end up with the Japanese encoding, and if that fails too, the
    // text is empty.
    if (codePage && *codePage != 932) {
        decoded = quillmark::decodeText(text, "windows-" + std::to_string(*codePage));
    }
    return uriText::toText(decoded ? *decoded : quillmark::decodeText(text, shiftJis).value_or(u""));
}

// The id that the section's dictionary gives to the name.
std::optional<std::uint32_t> idOfName(const PropertySet& set, const PropertySection& section,
                                      std::string_view name) {
    const StoredProperty* const dictionary = findProperty(section, dictionaryProperty);
    if (!dictionary) {
        return std::nullopt;
    }
    const bool isWide = quillmark::codePageOf(set, section) == quillmark::utf16CodePage;
    PropertyReader reader = set.reader(dictionary->value);
    // A dictionary has no type; the number of its names stands in that place. A count that is too
    // large does no harm to the loop, because it stops when the bytes run out.
    for (std::uint32_t index = 0; index < dictionary->type; ++index) {
        const std::optional<std::uint32_t> id = reader.number32();
        // Held in 64 bits so that doubling it can't overflow. A wide name of 7 characters takes 14
        // bytes and is read as 16.
        const std::uint64_t length = reader.number32().value_or(0);
        // The length of a wide name is counted in characters, and the name is padded to four bytes.
        const auto bytes = reader.bytes(isWide ? (2 * length + 3) / 4 * 4 : length);
        if (!id || !bytes) {
            break;
        }
        const std::u16string wide = isWide ? set.units(*bytes) : std::u16string();
        // The comparison respects upper and lower case. A wide name is compared unit by unit with
        // chars, so `name` has to be ASCII.
        if (isWide ? std::ranges::equal(wide, name) : upToZero(*bytes) == name) {
            return id;
        }
    }
    return std::nullopt;
}

}  // namespace

struct OleSummaryInformation::Content {
    std::vector<std::uint8_t> bytes;
    PropertySet set;
};

OleSummaryInformation::OleSummaryInformation() = default;
OleSummaryInformation::~OleSummaryInformation() = default;

int OleSummaryInformation::initSummaryInformation(OleCompFile* file) {
    // Tells getProperty() which set is loaded. The same ids mean other things in the document
    // summary, so it refuses them there.
    isDocumentSummary_ = false;
    return init(file, "\5SummaryInformation");
}

int OleSummaryInformation::initDocumentSummaryInformation(OleCompFile* file) {
    isDocumentSummary_ = true;
    return init(file, "\5DocumentSummaryInformation");
}

int OleSummaryInformation::init(OleCompFile* file, const char* name) {
    const OleDirPath path{1, {name}};
    stream_.reset(file->OLEopenStream(&path));
    return getSummaryInformation();
}

int OleSummaryInformation::getSummaryInformation() {
    // Replaces the old content before anything can fail, so no property of an earlier file
    // remains.
    content_ = std::make_unique<Content>();
    if (!stream_ || stream_->OLEseek(0, 0) != 0) {
        return -1;
    }
    std::array<unsigned char, 4096> block;
    while (const int count = stream_->OLEread(block.data(), block.size())) {
        content_->bytes.insert(content_->bytes.end(), block.begin(), block.begin() + count);
    }
    content_->set = PropertySet::read(content_->bytes, PropertySet::ByteOrder::asSetSays);
    // A set that isn't whole is reported as -1, but what could be read of it stays in content_.
    return content_->set.isWhole ? 1 : -1;
}

int OleSummaryInformation::getProperty(std::uint32_t id, LxValue& value) const {
    const bool isTime = (id >= 10 && id <= 13) || id == 17;  // the thumbnail (17) is left out, too
    if (isDocumentSummary_ || !content_ || id < 2 || id > 19 || isTime) {
        return -1;
    }
    const PropertySet& set = content_->set;
    for (const PropertySection& section : set.sections) {
        // A section with a dictionary gives its own meanings to ids, so it is passed over. Of the
        // other sections, the first one that has the property decides, even when its value turns
        // out to be unreadable. Only a vector without a count lets the search go on.
        const StoredProperty* const property =
            findProperty(section, dictionaryProperty) ? nullptr : findProperty(section, id);
        if (!property) {
            continue;
        }
        PropertyReader reader = set.reader(property->value);
        std::uint32_t count = 1;
        // A vector stores the number of its values in front of them. Anything else is treated as
        // one value.
        if ((property->type & quillmark::vectorProperty) != 0) {
            const std::optional<std::uint32_t> stored = reader.number32();
            if (!stored) {
                continue;
            }
            count = *stored;
        }
        const std::uint32_t type = property->type & ~quillmark::vectorProperty;
        const bool isWide = type == quillmark::wideTextProperty;
        int result = -1;
        std::optional<Bytes> text;  // of several texts, the last one counts
        for (std::uint32_t index = 0; index < count; ++index) {
            // Set back for each value, so the result tells about the last value tried. A vector
            // with a count of 0 gives -1.
            result = -1;
            if (type == quillmark::shortProperty || type == quillmark::longProperty) {
                // The value is read as two numbers of 16 bits. A short value is always the first number, also
                // in a big-endian file. The second number is then padding, usually 0.
                const std::optional<std::uint16_t> first = reader.number16();
                const std::optional<std::uint16_t> second = reader.number16();
                if (!second) {
                    break;
                }
                // The long value 0x00010002 arrives as 1 and 2 in a big-endian file, where the
                // first number is the upper half. In a little-endian file it arrives as 2 and 1,
                // and the second number is the upper half. A short 5 arrives as 5 and 0 in both
                // and stays 5.
                const bool isSwapped = set.isBigEndian && type == quillmark::longProperty;
                const std::uint32_t number =
                    isSwapped ? std::uint32_t{*first} << 16 | *second : std::uint32_t{*second} << 16 | *first;
                value = LxValue(static_cast<long>(static_cast<std::int32_t>(number)));
            } else if (type == quillmark::narrowTextProperty || isWide) {
                const std::optional<std::uint32_t> length = reader.number32();
                const std::optional<Bytes> bytes =
                    length ? reader.bytes(std::uint64_t{*length} * (isWide ? 2 : 1)) : std::nullopt;
                if (!bytes) {
                    break;
                }
                text = bytes;
                // A wide text of 5 characters takes 10 bytes, so 2 more have to be skipped before
                // the next value of a vector.
                if (isWide && *length % 2 != 0) {
                    reader.bytes(2);  // fills the last four bytes
                }
            } else {
                break;
            }
            result = 1;
        }
        // Decoding waits until the loop is over, so only the last text is converted. When a later
        // text is cut off, `value` gets the last complete one, but the result is still -1.
        if (text) {
            value = LxValue(isWide ? uriText::toText(set.units(*text)) : decode(set, section, *text));
        }
        return result;
    }
    return -1;
}

int OleSummaryInformation::getHyperLinks(std::vector<icu::UnicodeString>& links) const {
    if (!content_) {
        return -1;
    }
    const PropertySet& set = content_->set;
    for (const PropertySection& section : set.sections) {
        const std::optional<std::uint32_t> id = idOfName(set, section, "_PID_HLINKS");
        // The property has no fixed id; the dictionary gives it by name. Ids 0 and 1 belong to the
        // dictionary and the code page, so they can't be the links.
        const StoredProperty* const property = id && *id > 1 ? findProperty(section, *id) : nullptr;
        if (!property || property->type != quillmark::blobProperty) {
            continue;
        }
        PropertyReader reader = set.reader(property->value);
        // The size is read only to get to the count behind it.
        const std::optional<std::uint32_t> size = reader.number32();
        const std::optional<std::uint32_t> count = reader.number32();
        if (!size || !count) {
            continue;
        }
        for (std::uint32_t index = 0; index < *count; ++index) {
            const std::optional<std::uint32_t> type = reader.number32();
            // Numbers between the texts are skipped, but they have to be there, or the next value
            // would be looked for in the wrong place.
            if (type == quillmark::longProperty) {
                if (!reader.number32()) {
                    return -1;
                }
            } else if (type == quillmark::wideTextProperty) {
                const std::uint64_t length = reader.number32().value_or(0);
                // Rounds up to an even number of characters: a length of 5 gives 6 / 2 * 4 = 12
                // bytes, 10 for the text and 2 for padding.
                const std::optional<Bytes> bytes = reader.bytes((length + 1) / 2 * 4);
                if (!bytes) {
                    return -1;
                }
                const icu::UnicodeString link = uriText::toText(set.units(*bytes));
                if (!link.isEmpty()) {
                    links.push_back(link);
                }
            } else if (!type) {
                // The data ended before the stated count was reached. Links found up to here stay
                // in `links`, as they do after the other failures in this loop.
                return -1;
            } else {
                break;  // a value of another type has an unknown size, so the next one can't be found
            }
        }
        // The first section with a usable property ends the search, even if it added no link.
        return 1;
    }
    return -1;
}

void OlePropertySet::init(OleCompFile* file) {
    *this = OlePropertySet();
    OleSummaryInformation information;
    if (information.initSummaryInformation(file) <= 0) {
        return;
    }
    const auto take = [&](std::uint32_t id, icu::UnicodeString& text) {
        LxValue value;
        // A property that is missing or unreadable leaves the text as the reset above made it.
        if (information.getProperty(id, value) > 0) {
            text = value.toString();
        }
    };
    take(2, title_);
    take(3, subject_);
    take(4, author_);
    take(5, keywords_);
}

}  // namespace TrelCommon
