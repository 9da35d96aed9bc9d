#include "portability/ruleFiles.h"

#include <algorithm>
#include <charconv>
#include <memory>
#include <optional>
#include <string_view>

#include "portability/charsetIds.h"
#include "portability/charsetRegistry.h"
#include "portability/tableText.h"

// A rule file names a charset, its two codecs and the subset files of its code sets. A subset file describes
// one code set, and can name the file with its conversion table. All these file names are given by entities,
// which the rule file declares. The files look like XML but are not parsed: the reader searches for the next
// text that matches an element or attribute. So the order of the elements matters.
//
// 1. The encoding is found and the text cleaned of processing instructions, comments and line ends.
// 2. The name and the codecs of the charset are read, then its sets one after the other, the user-defined set
// last.
// 3. When no step has failed, the charset is registered. Its tables are read only when they are first needed.

namespace quillmark {

namespace {

std::optional<std::uint32_t> parseNumber(std::string_view text, int base) {
    text.remove_prefix(std::min(text.find_first_not_of(" \t"), text.size()));
    std::uint32_t number = 0;
    const auto result = std::from_chars(text.data(), text.data() + text.size(), number, base);
    return result.ec == std::errc() ? std::optional(number) : std::nullopt;
}

// Finds out the encoding and the byte order of the text from its byte-order mark and its first line. Returns
// `byDefault` when these don't tell the encoding. Returns no value when a text without a byte-order mark
// contains "utf-8" or "shift", because UTF-8 and Shift_JIS aren't supported.
std::optional<TableTextForm> findForm(std::string_view bytes, TableTextForm byDefault) {
    using namespace std::string_view_literals;
    const auto startsWith = [&](char first, char second) {
        return bytes.size() > 1 && bytes[0] == first && bytes[1] == second;
    };
    const bool bigEndian = !bytes.empty() && bytes[0] == '\xFE';
    if (startsWith('\xFF', '\xFE') || startsWith('\xFE', '\xFF')) {
        // The ASCII letters are separated by one zero byte in both byte orders.
        constexpr std::string_view utf16 = "U\0T\0F\0-\0001\0006"sv;
        constexpr std::string_view ucs2 = "I\0S\0O\0-\0001\0000\0006\0004\0006\0-\0U\0C\0S\0-\0002"sv;
        for (std::size_t i = 0; i + ucs2.size() < bytes.size() && bytes[i] != '\r' && bytes[i] != '\n'; ++i) {
            if (bytes.substr(i).starts_with(utf16)) {
                return TableTextForm{TableEncoding::utf16, bigEndian};
            }
            if (bytes.substr(i).starts_with(ucs2)) {
                return TableTextForm{TableEncoding::ucs2, bigEndian};
            }
        }
        return byDefault;
    }
    if (bytes.size() > 3 &&
        ((bytes[0] == '\xFF' && bytes[3] == '\xFE') || (bytes[0] == '\xFE' && bytes[3] == '\xFF'))) {
        return TableTextForm{TableEncoding::ucs4, bigEndian};
    }
    const bool isSingleByteText =
        bytes.find("utf-8") != std::string_view::npos || bytes.find("shift") != std::string_view::npos;
    return isSingleByteText ? std::nullopt : std::optional(byDefault);
}

// Removes "<?...?>" and "--...--", and turns white space into blanks.
std::u32string clean(std::u32string_view text) {
    std::u32string result;
    const auto skipPast = [&](std::u32string_view end) {
        const std::size_t position = text.find(end, 2);
        text.remove_prefix(position == std::u32string_view::npos ? text.size() : position + 2);
    };
    while (!text.empty()) {
        if (text.starts_with(U"<?")) {
            skipPast(U"?>");
        } else if (text.starts_with(U"--")) {
            skipPast(U"--");
        } else {
            const bool isSpace = text.front() == U'\t' || text.front() == U'\n' || text.front() == U'\r';
            result += isSpace ? U' ' : text.front();
            text.remove_prefix(text.starts_with(U"\r\n") ? 2 : 1);
        }
    }
    return result;
}

struct Element {
    std::size_t content;     // behind "<name>" or "<name ", so the attributes are a part of the content
    std::size_t contentEnd;  // in front of "</name>" or "/>"
    std::size_t end;         // behind "</name>" or "/>"
};

class RuleDocument {
public:
    static std::optional<RuleDocument> read(const std::string& folder, std::string_view name,
                                            TableTextForm byDefault) {
        const std::optional<std::string> bytes =
            readTableFile(tablePath(folder, name.substr(name.find_last_of("/\\") + 1)));
        const std::optional<TableTextForm> form =
            bytes && !bytes->empty() ? findForm(*bytes, byDefault) : std::nullopt;
        if (!form) {
            return std::nullopt;
        }
        return RuleDocument(clean(decodeTableText(*bytes, *form)), *form);
    }

    TableTextForm form() const { return form_; }

    // Returns the first element with this name behind the position. The element ends at the next "</name>",
    // or at the next "/>" when no "</name>" follows. So an element can't contain another one of the same
    // name.
    std::optional<Element> element(std::string_view name, std::size_t from) const {
        const std::string tag(name);
        const std::size_t start = std::min(find("<" + tag + ">", from), find("<" + tag + " ", from));
        if (start == none) {
            return std::nullopt;
        }
        const std::size_t content = start + tag.size() + 2;
        if (const std::size_t close = find("</" + tag + ">", content); close != none) {
            return Element{content, close, close + tag.size() + 3};
        }
        const std::size_t close = find("/>", content);
        return close == none ? std::nullopt : std::optional(Element{content, close, close + 2});
    }

    std::string textOf(const Element& element) const {
        return narrow(element.content, element.contentEnd - element.content);
    }

    std::optional<std::string> attribute(const Element& element, std::string_view name) const {
        const std::size_t start = find(std::string(name) + "=", element.content);
        const std::size_t open = find("\"", start);
        const std::size_t close = open == none ? none : find("\"", open + 1);
        if (close >= element.contentEnd) {
            return std::nullopt;
        }
        return narrow(open + 1, close - open - 1);
    }

    // The name of the file for which an entity "&name;" stands. The entity is in `element` of the document
    // `referring`; it is declared in the document on which this function is called.
    std::optional<std::string> fileOf(const RuleDocument& referring, const Element& element) const {
        std::size_t start = referring.find("&", element.content);
        const std::size_t end = referring.find(";", start);
        if (end >= element.contentEnd) {
            return std::nullopt;
        }
        start = referring.text_.find_first_not_of(U' ', start + 1);
        const std::string name = referring.narrow(start, end - start);
        const std::size_t system = find("SYSTEM ", find(name + " ", 0));
        const std::size_t open = system == none ? none : system + 7;
        if (open >= text_.size() || text_[open] != U'"') {
            return std::nullopt;
        }
        const std::size_t close = find("\"", open + 1);
        return close == none ? std::nullopt : std::optional(narrow(open + 1, close - open - 1));
    }

private:
    static constexpr std::size_t none = std::u32string::npos;

    RuleDocument(std::u32string text, TableTextForm form) : text_(std::move(text)), form_(form) {}

    std::size_t find(std::string_view ascii, std::size_t from) const {
        return text_.find(std::u32string(ascii.begin(), ascii.end()), from);
    }

    std::string narrow(std::size_t start, std::size_t length) const {
        std::string result;
        for (char32_t character : std::u32string_view(text_).substr(start, length)) {
            result += static_cast<char>(character);
        }
        return result;
    }

    std::u32string text_;
    TableTextForm form_;
};

class RuleFileReader {
public:
    RuleFileReader(CharsetRegistry& registry, const std::string& folder, const RuleDocument& rules)
        : registry_(registry), folder_(folder), rules_(rules) {}

    bool read() {
        const auto root = rules_.element("charset", 0);
        const auto name = root ? rules_.element("name", root->content) : std::nullopt;
        if (!name) {
            return false;
        }
        auto charset = std::make_unique<CconvCharset>();
        for (char letter : rules_.textOf(*name)) {
            charset->name += toAsciiLower(letter);
        }
        charset->id = charsetId(charset->name);
        if (charset->name.size() >= 260) {  // the buffers of callers have 260 bytes
            return false;
        }
        if (registry_.findCharset(charset->id)) {
            return true;
        }
        if (!readCodecs(*charset, name->content) || !readSets(*charset)) {
            return false;
        }
        registry_.add(std::move(charset));
        return true;
    }

private:
    // Returns false when the `rule` element lacks the name of a codec. A charset without such an element is
    // registered, but texts can't be converted with it.
    bool readCodecs(CconvCharset& charset, std::size_t from) const {
        const auto rule = rules_.element("rule", from);
        if (!rule) {
            return true;
        }
        const auto encoder = rules_.attribute(*rule, "construle");
        const auto decoder = rules_.attribute(*rule, "destrule");
        charset.encodeRuleName = encoder.value_or("");
        charset.decodeRuleName = decoder.value_or("");
        return encoder && decoder;
    }

    bool readSets(CconvCharset& charset) {
        std::size_t position = 0;
        while (true) {
            const auto base = rules_.element("baseset", position);
            const auto difference = rules_.element("diffset", position);
            if (!base && !difference) {
                break;
            }
            const bool isBase = base && (!difference || base->content < difference->content);
            const Element& element = isBase ? *base : *difference;
            if (!addSet(charset, element, isBase ? CodeSetKind::base : CodeSetKind::difference)) {
                return false;
            }
            charset.differenceTables.push_back(readDifferenceTables(element));
            position = element.end;
        }
        const auto userDefined = rules_.element("eudcset", position);
        return !userDefined || addSet(charset, *userDefined, CodeSetKind::userDefined);
    }

    bool addSet(CconvCharset& charset, const Element& element, CodeSetKind kind) {
        const auto file = rules_.fileOf(rules_, element);
        const auto subset = file ? RuleDocument::read(folder_, *file, rules_.form()) : std::nullopt;
        auto set = !subset                            ? nullptr
                   : kind == CodeSetKind::userDefined ? readUserDefinedSet(*subset)
                                                      : readTableSet(*subset, kind);
        if (!set) {
            return false;
        }
        charset.codeSets.push_back(registry_.add(std::move(set)));
        return true;
    }

    static std::unique_ptr<CodeSet> makeSet(const RuleDocument& subset, const Element& name,
                                            const Element& code, CodeSetKind kind) {
        const auto width = parseNumber(subset.attribute(code, "bytenum").value_or("2"), 10);
        if (!width || *width < 1 || *width > 4) {
            return nullptr;
        }
        return std::make_unique<CodeSet>(charsetId(subset.textOf(name)), kind, static_cast<int>(*width));
    }

    // The file also names a language and ranges for the set. Their values aren't used, but a file without a
    // language is refused.
    std::unique_ptr<CodeSet> readTableSet(const RuleDocument& subset, CodeSetKind kind) const {
        const bool isBase = kind == CodeSetKind::base;
        const auto root = subset.element(isBase ? "subseta" : "subsetb", 0);
        const auto name = root ? subset.element("name", root->content) : std::nullopt;
        const auto language = name ? subset.element("lang", name->end) : std::nullopt;
        const auto code = language ? subset.element(isBase ? "code" : "codeb", language->end) : std::nullopt;
        auto set = code ? makeSet(subset, *name, *code, kind) : nullptr;
        if (!set) {
            return nullptr;
        }
        if (const auto table = subset.element("srtable", code->content)) {
            const auto file = rules_.fileOf(subset, *table);
            if (!file) {
                return nullptr;
            }
            set->decodeTable.setSource(*file, rules_.form());
            set->encodeTable.setSource(*file, rules_.form());
        }
        return set;
    }

    static std::unique_ptr<CodeSet> readUserDefinedSet(const RuleDocument& subset) {
        const auto name = subset.element("name", 0);
        const auto code = name ? subset.element("codec", name->end) : std::nullopt;
        auto set = code ? makeSet(subset, *name, *code, CodeSetKind::userDefined) : nullptr;
        const auto range = set ? subset.element("defrange", code->content) : std::nullopt;
        if (range) {
            const auto start = parseNumber(subset.attribute(*range, "start").value_or(""), 16);
            const auto count = parseNumber(subset.attribute(*range, "number").value_or(""), 16);
            if (!start || !count) {
                return nullptr;
            }
            set->userStart = *start;
            set->userCount = *count;
        }
        return set;
    }

    // Returns the difference tables of the set. Such a table maps one character to one or several codes of
    // the set. A table is left out when its file isn't named or its width is wrong.
    DifferenceTables readDifferenceTables(const Element& set) const {
        DifferenceTables tables;
        auto element = rules_.element("dstable", set.content);
        for (; element && element->end <= set.contentEnd; element = rules_.element("dstable", element->end)) {
            const auto width = parseNumber(rules_.attribute(*element, "bytenum").value_or("2"), 16);
            const auto file = rules_.fileOf(rules_, *element);
            if (file && width && *width >= 1 && *width <= 0xFFFF) {
                auto table = std::make_unique<ConversionTable>(static_cast<int>(*width),
                                                               ConversionTable::Direction::encode);
                table->setSource(*file, rules_.form());
                tables.push_back(std::move(table));
            }
        }
        return tables;
    }

    CharsetRegistry& registry_;
    const std::string& folder_;
    const RuleDocument& rules_;
};

}  // namespace

bool readRuleFile(CharsetRegistry& registry, const std::string& folder, const std::string& fileName) {
    const auto rules = RuleDocument::read(folder, fileName, {});
    return rules && RuleFileReader(registry, folder, *rules).read();
}

}  // namespace quillmark
