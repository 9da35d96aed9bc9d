// How it works: each of the two property sets is read completely. A table tells which properties each kind of
// document has, and where their texts are stored in the result. Each text is converted separately.
#include "portability/compound/summaryInfo.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <cstddef>
#include <cstdio>
#include <cstring>
#include <memory>
#include <new>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/owner.h"
#include "portability/cconv.h"
#include "portability/compound/kvlOle.h"
#include "portability/compound/propertySet.h"
#include "portability/conversionEngine.h"
#include "portability/kvl.h"

static_assert(offsetof(SummaryInfoSettings, language) == 256 &&
              offsetof(SummaryInfoSettings, bigEndian) == 512 &&
              offsetof(SummaryInfoSettings, lineEnd) == 516 && offsetof(SummaryInfoDoc, codePage) == 4);

namespace {

using quillmark::PropertySection;
using quillmark::PropertySet;
using quillmark::StoredProperty;

using FormatId = std::array<std::uint8_t, 16>;
constexpr FormatId summaryFormat = {0xE0, 0x85, 0x9F, 0xF2, 0xF9, 0x4F, 0x68, 0x10,
                                    0xAB, 0x91, 0x08, 0x00, 0x2B, 0x27, 0xB3, 0xD9};
constexpr FormatId documentFormat = {0x02, 0xD5, 0xCD, 0xD5, 0x9C, 0x2E, 0x1B, 0x10,
                                     0x93, 0x97, 0x08, 0x00, 0x2B, 0x2C, 0xF9, 0xAE};

// Groups of documents that have the same properties.
enum Family : unsigned { none = 0, typeset = 1, slides = 2, sheets = 4, texts = 8, drawings = 16 };

Family familyOf(std::uint16_t kind) {
    constexpr struct {
        std::uint16_t first, last;
        Family family;
    } kinds[] = {
        {10002, 10002, typeset},  {7000, 7001, slides},     {7006, 7006, slides},
        {7008, 7008, slides},     {21000, 21006, slides},   {9003, 9004, sheets},
        {6000, 6002, texts},      {6004, 6004, texts},      {6008, 6008, texts},
        {5000, 5007, drawings},   {12000, 12002, drawings}, {15000, 15001, drawings},
        {17000, 17001, drawings}, {21007, 21009, drawings}, {21015, 21015, drawings},
    };
    const auto* const found = std::ranges::find_if(
        kinds, [&](const auto& range) { return kind >= range.first && kind <= range.last; });
    return found == std::end(kinds) ? none : found->family;
}

constexpr unsigned every = typeset | slides | sheets | texts | drawings;
constexpr unsigned office = slides | sheets | texts | drawings;

struct Place {
    std::size_t offset;
    const FormatId& format;
    std::uint32_t id;
    unsigned families;
    int typesetLimit = 0;  // the longest text of a typeset document, in bytes; 0: the usual limit
};

constexpr Place places[] = {
    {SUMMARY_TITLE, summaryFormat, 2, every},
    {SUMMARY_AUTHOR, summaryFormat, 4, every, 30},
    {SUMMARY_KEYWORDS, summaryFormat, 5, every, 210},
    {SUMMARY_SUBJECT, summaryFormat, 3, every, 16},
    {SUMMARY_COMMENTS, summaryFormat, 6, every, 80},
    {SUMMARY_MANAGER, documentFormat, 14, office},
    {SUMMARY_COMPANY, documentFormat, 15, office},
    {SUMMARY_CATEGORY, documentFormat, 2, office},
    {SUMMARY_CREATION_TIME, summaryFormat, 12, typeset | sheets | texts},
    {SUMMARY_LAST_AUTHOR, summaryFormat, 8, slides | sheets},
    {SUMMARY_REVISION, summaryFormat, 9, slides | sheets},
    {SUMMARY_SLIDES, documentFormat, 7, slides | sheets},
    {SUMMARY_PARAGRAPHS, documentFormat, 6, slides | sheets},
    {SUMMARY_BYTES, documentFormat, 4, slides | sheets},
    {SUMMARY_NOTES, documentFormat, 8, slides | sheets},
    {SUMMARY_PRESENTATION_FORMAT, documentFormat, 3, slides | sheets},
    {SUMMARY_SAVE_TIME, summaryFormat, 13, typeset},
    {SUMMARY_APPLICATION, summaryFormat, 18, typeset, 30},
};

struct SourceCharset {
    const char* name;
    std::uint32_t bigEndian;
};

constexpr SourceCharset latin = {"ISO8859-1", 0};
constexpr SourceCharset utf16 = {"ISO-10646-UCS-2", 0};

struct Work {
    const SummaryInfoSettings& settings;
    std::string charset;
    std::string language;
    Family family;
    std::uint32_t codePage;
    char* result;

    SourceCharset sourceCharset() const;
    void store(const Place& place, std::string_view text, const SourceCharset& source) const;
    void storeText(const Place& place, const PropertySet& set, const StoredProperty& property) const;
    void storeProperty(const Place& place, const PropertySet& set, const StoredProperty& property) const;
    SummaryInfoResult readSet(Kvl2OleFile* file, const char* name, const FormatId& format);
};

SourceCharset Work::sourceCharset() const {
    constexpr struct {
        std::uint32_t codePage, ownNumber;
        std::string_view language;
        SourceCharset charset;
    } charsets[] = {
        {932, 2000, "Japanese", {"WINDOWS31J", 1}},
        {936, 3000, "Simplified Chinese", {"ChineseGBK", 1}},
        {949, 5000, "Korean", {"KoreanKSC", 1}},
        {950, 4000, "Traditional Chinese", {"ChineseBIG5", 1}},
        {quillmark::utf16CodePage, quillmark::utf16CodePage, {}, utf16},
        {65001, 65001, {}, {"UTF-8", 0}},
    };
    for (const auto& each : charsets) {
        if (codePage == each.codePage || codePage == each.ownNumber) {
            return each.charset;
        }
    }
    for (const auto& each : charsets) {
        if (!language.empty() && language == each.language) {
            return each.charset;
        }
    }
    return latin;
}

void Work::store(const Place& place, std::string_view text, const SourceCharset& source) const {
    constexpr std::size_t longestResult = 1028;
    constexpr std::size_t widestTerminator = 4;
    CconvDestAttr destination = {};
    destination.bigEndian = settings.bigEndian;
    destination.substitute = 1;
    if (charset == latin.name) {
        destination.narrowSubstitute = destination.wideSubstitute = '?';
    }
    destination.normaliseLineEnds = 1;
    destination.lineEnd = settings.lineEnd & 0x08   ? 1
                          : settings.lineEnd & 0x10 ? 2
                          : settings.lineEnd & 0x20 ? 3
                          : settings.lineEnd & 0x40 ? 4
                                                    : 1;
    const CconvSourceAttr attributes = {source.bigEndian, 0, 1};
    const auto context = std::make_unique<CconvContext>();
    if (text.empty() || cconvInitConvert(context.get(), &destination, charset.c_str()) != CCONV_DONE ||
        cconvChgCharset(context.get(), &attributes, source.name) != CCONV_DONE) {
        return;
    }
    quillmark::useByteOrderOfCharset(*context);
    std::array<char, longestResult> converted{};
    context->source = text.data();
    context->sourceLength = static_cast<std::int32_t>(text.size());
    context->dest = converted.data();
    context->destCapacity = static_cast<std::int32_t>(converted.size());
    cconvConvert(context.get());
    cconvTermConvert(context.get());

    const Place* const next = &place + 1;
    const std::size_t end = next == std::end(places) ? place.offset + longestResult : next->offset;
    const std::size_t room = std::min(end - place.offset, longestResult) - widestTerminator;
    const int length = CutStr(converted.data(), context->destUsed, static_cast<int>(room), charset.c_str());
    std::fill_n(result + place.offset, room, '\0');
    std::copy_n(converted.data(), length, result + place.offset);
}

void Work::storeText(const Place& place, const PropertySet& set, const StoredProperty& property) const {
    constexpr int longestText = 256;
    quillmark::PropertyReader reader = set.reader(property.value);
    const bool isWide = property.type == quillmark::wideTextProperty;
    const std::size_t size = std::size_t{reader.number32().value_or(0)} * (isWide ? 2 : 1);
    const auto bytes = reader.bytes(size);
    if (size == 0 || !bytes) {
        return;
    }
    std::string_view text(reinterpret_cast<const char*>(bytes->data()), size - 1);
    if (isWide || codePage == quillmark::utf16CodePage) {
        text = {text.data(), 2 * set.units(*bytes).size()};
    } else if (family == sheets) {
        text = text.substr(0, text.find('\0'));
    }
    const SourceCharset source = isWide ? utf16 : sourceCharset();
    const int limit = family == typeset && place.typesetLimit > 0 ? place.typesetLimit : longestText;
    if (text.size() > static_cast<std::size_t>(limit)) {
        text = text.substr(0, 2 * longestText);
        text = text.substr(0, static_cast<std::size_t>(
                                  CutStr(text.data(), static_cast<int>(text.size()), limit, source.name)));
    }
    if (text != std::string_view("\0", 1)) {
        store(place, text, source);
    }
}

// Returns the text for a time, rounded to the second. `ticks` is the number of units of 100 nanoseconds since
// the start of 1601. A time before 1899-12-30 counts as missing, and gives an empty text.
std::string timeText(std::uint64_t ticks) {
    using namespace std::chrono;
    constexpr std::uint64_t second = 10'000'000;
    constexpr std::uint64_t firstDay = second * 86400 * 109205;
    if (ticks < firstDay || ticks > INT64_MAX) {
        return {};
    }
    const sys_seconds time = sys_days(year(1601) / 1 / 1) + seconds((ticks + second / 2) / second);
    const sys_days day = floor<days>(time);
    const year_month_day date(day);
    const hh_mm_ss clock(time - day);
    std::array<char, 64> text;
    std::snprintf(text.data(), text.size(), "%4i-%02u-%02u %02i:%02i:%02i", static_cast<int>(date.year()),
                  static_cast<unsigned>(date.month()), static_cast<unsigned>(date.day()),
                  static_cast<int>(clock.hours().count()), static_cast<int>(clock.minutes().count()),
                  static_cast<int>(clock.seconds().count()));
    return text.data();
}

void Work::storeProperty(const Place& place, const PropertySet& set, const StoredProperty& property) const {
    quillmark::PropertyReader reader = set.reader(property.value);
    if (property.type == quillmark::narrowTextProperty || property.type == quillmark::wideTextProperty) {
        storeText(place, set, property);
    } else if (property.type == quillmark::longProperty) {
        if (const auto number = reader.number32()) {
            store(place, std::to_string(static_cast<std::int32_t>(*number)), latin);
        }
    } else if (property.type == quillmark::timeProperty) {
        const auto low = reader.number32();
        if (const auto high = reader.number32()) {
            store(place, timeText(std::uint64_t{*high} << 32 | *low), latin);
        }
    }
}

SummaryInfoResult Work::readSet(Kvl2OleFile* file, const char* name, const FormatId& format) {
    const quillmark::Owner<Kvl2OleStream, KVL_2OLEcloseStream> stream(KVL_2OLEopenStream(file, name));
    if (!stream) {
        return SUMMARY_MISSING;
    }
    std::vector<std::uint8_t> bytes;
    std::array<std::uint8_t, 4096> block;
    for (std::int32_t count = 0;
         (count = KVL_2OLEreadStream(stream.get(), block.data(), block.size())) > 0;) {
        bytes.insert(bytes.end(), block.begin(), block.begin() + count);
    }
    const PropertySet set = PropertySet::read(bytes, PropertySet::ByteOrder::littleEndian);
    if (set.sections.size() < set.sectionCount || bytes.size() < 28) {
        return SUMMARY_DAMAGED;
    }
    for (const PropertySection& section : set.sections) {
        if (section.formatId != format) {
            continue;
        }
        // A list of properties that leaves no room for their values is damaged.
        if (section.size < 8 || section.count >= (section.size - 8) / 8) {
            return SUMMARY_DAMAGED;
        }
        codePage = quillmark::codePageOf(set, section).value_or(codePage);
        // When several properties belong to the same place, the last one counts.
        for (const Place& place : places) {
            const auto property =
                std::find_if(section.properties.rbegin(), section.properties.rend(),
                             [&](const StoredProperty& each) { return each.id == place.id; });
            if (place.format == format && (place.families & family) != 0 &&
                property != section.properties.rend()) {
                storeProperty(place, set, *property);
            }
        }
    }
    return SUMMARY_DONE;
}

}  // namespace

int32_t SummaryInfo(const char* path, const SummaryInfoSettings* settings, void* result,
                    const SummaryInfoDoc* document) {
    KVL_memend();
    std::memset(result, 0, SUMMARY_SIZE);
    const quillmark::Owner<Kvl2OleFile, KVL_2OLEclose> file(KVL_2OLEopen(path));
    if (!file) {
        return SUMMARY_NO_COMPOUND_FILE;
    }
    try {
        const auto name = [](const char* text) { return std::string(text, strnlen(text, 255)); };
        Work work{
            *settings,          name(settings->charset),   name(settings->language), familyOf(document->kind),
            document->codePage, static_cast<char*>(result)};
        const SummaryInfoResult state = work.readSet(file.get(), "\5SummaryInformation", summaryFormat);
        if (state == SUMMARY_DONE) {
            // Some documents don't have this second set.
            static_cast<void>(work.readSet(file.get(), "\5DocumentSummaryInformation", documentFormat));
        }
        return state;
    } catch (const std::bad_alloc&) {
        return SUMMARY_NO_MEMORY;
    }
}
