// Writes the tables of the predefined CMaps, at build time:
//
//     generateCmaps <folder of CMap files> <C++ header> <file of ranges> <copyright notices>
//
// A CMap tells which glyph a code in a text stands for. It consists of ranges: the codes of a range follow
// each other, and so do the numbers of their glyphs (CIDs). There are four generations of the CMaps: the
// groups 1 (the oldest), 2, 4 and 8.
//
// 1. The CMap files are read, each once.
// 2. Each CMap gets a record for every group that has it. All records of a CMap share its ranges. Only
//    UniJIS-UCS2-H has fewer ranges in group 1, so its record there has ranges of its own.
// 3. The names and records are written to the header. The ranges are written to the file of ranges, in the
//    form that they have in memory.

#include <algorithm>
#include <charconv>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <map>
#include <set>
#include <sstream>
#include <stdexcept>
#include <string>
#include <vector>

#include "cmaps/cmapTables.h"
#include "platform/generator.h"

namespace {

using quillmark::cmapGroups;
using quillmark::CmapRange;
using quillmark::noCmap;

struct NameInGroups {
    std::string name;
    int groups;  // the sum of the groups that have the name
};

// The id of a record is its position in the table, so the order of these names decides the ids.
const std::vector<NameInGroups> names = {
    {"83pv-RKSJ-H", 1 + 2 + 4},
    {"90ms-RKSJ-H", 1 + 2 + 4},
    {"90ms-RKSJ-V", 1 + 2 + 4},
    {"90msp-RKSJ-H", 1 + 2 + 4},
    {"90msp-RKSJ-V", 1 + 2 + 4},
    {"90pv-RKSJ-H", 1 + 2 + 4},
    {"Add-RKSJ-H", 1 + 2 + 4},
    {"Add-RKSJ-V", 1 + 2 + 4},
    {"Adobe-CNS1-H-CID", 8},
    {"Adobe-CNS1-H-Host", 8},
    {"Adobe-CNS1-H-Mac", 8},
    {"Adobe-GB1-H-CID", 8},
    {"Adobe-GB1-H-Host", 8},
    {"Adobe-GB1-H-Mac", 8},
    {"Adobe-Japan1-H-Mac", 8},
    {"Adobe-Korea1-H-CID", 8},
    {"Adobe-Korea1-H-Host", 8},
    {"Adobe-Korea1-H-Mac", 8},
    {"B5pc-H", 1 + 2 + 4},
    {"B5pc-V", 1 + 2 + 4},
    {"CNS-EUC-H", 1 + 2 + 4},
    {"CNS-EUC-V", 1 + 2 + 4},
    {"ETen-B5-H", 1 + 2 + 4},
    {"ETen-B5-V", 1 + 2 + 4},
    {"ETenms-B5-H", 1 + 2 + 4},
    {"ETenms-B5-V", 1 + 2 + 4},
    {"ETHK-B5-H", 2 + 4},
    {"ETHK-B5-V", 2 + 4},
    {"EUC-H", 1 + 2 + 4},
    {"EUC-V", 1 + 2 + 4},
    {"Ext-RKSJ-H", 1 + 2 + 4},
    {"Ext-RKSJ-V", 1 + 2 + 4},
    {"GB-EUC-H", 1 + 2 + 4},
    {"GB-EUC-V", 1 + 2 + 4},
    {"GBK-EUC-H", 1 + 2 + 4},
    {"GBK-EUC-V", 1 + 2 + 4},
    {"GBK2K-H", 2 + 4},
    {"GBK2K-V", 2 + 4},
    {"GBKp-EUC-H", 2 + 4},
    {"GBKp-EUC-V", 2 + 4},
    {"GBpc-EUC-H", 1 + 2 + 4},
    {"GBpc-EUC-V", 1 + 2 + 4},
    {"GBT-EUC-H", 1 + 2 + 4},
    {"GBT-EUC-V", 1 + 2 + 4},
    {"H", 1 + 2 + 4},
    {"HKdla-B5-H", 2 + 4},
    {"HKdla-B5-V", 2 + 4},
    {"HKdlb-B5-H", 2 + 4},
    {"HKdlb-B5-V", 2 + 4},
    {"HKgccs-B5-H", 2 + 4},
    {"HKgccs-B5-V", 2 + 4},
    {"HKm314-B5-H", 2 + 4},
    {"HKm314-B5-V", 2 + 4},
    {"HKm471-B5-H", 2 + 4},
    {"HKm471-B5-V", 2 + 4},
    {"HKscs-B5-H", 2 + 4},
    {"HKscs-B5-V", 2 + 4},
    {"Identity-H", 1 + 2 + 4},
    {"Identity-V", 1 + 2 + 4},
    {"KSC-EUC-H", 1 + 2 + 4},
    {"KSC-EUC-V", 1 + 2 + 4},
    {"KSCms-UHC-H", 1 + 2 + 4},
    {"KSCms-UHC-HW-H", 1 + 2 + 4},
    {"KSCms-UHC-HW-V", 1 + 2 + 4},
    {"KSCms-UHC-V", 1 + 2 + 4},
    {"KSCpc-EUC-H", 1 + 2 + 4},
    {"UniCNS-UCS2-H", 1 + 2 + 4},
    {"UniCNS-UCS2-V", 1 + 2 + 4},
    {"UniCNS-UTF16-H", 4 + 8},
    {"UniCNS-UTF16-V", 4},
    {"UniGB-UCS2-H", 1 + 2 + 4},
    {"UniGB-UCS2-V", 1 + 2 + 4},
    {"UniGB-UTF16-H", 4 + 8},
    {"UniGB-UTF16-V", 4 + 8},
    {"UniJIS-UCS2-H", 1 + 2 + 4},
    {"UniJIS-UCS2-HW-H", 1 + 2 + 4},
    {"UniJIS-UCS2-HW-V", 1 + 2 + 4},
    {"UniJIS-UCS2-V", 1 + 2 + 4},
    {"UniJIS-UTF16-H", 4 + 8},
    {"UniJIS-UTF16-V", 4},
    {"UniKS-UCS2-H", 1 + 2 + 4},
    {"UniKS-UCS2-V", 1 + 2 + 4},
    {"UniKS-UTF16-H", 4},
    {"UniKS-UTF16-V", 4},
    {"V", 1 + 2 + 4},
};

// The ranges by their first code; they don't overlap.
using Ranges = std::map<std::int32_t, CmapRange>;

struct Cmap {
    std::string ordering;
    int supplement = 0;
    int writingMode = 0;
    std::string parent;
    Ranges ranges;
    std::string notice;
};

void cutAt(Ranges& ranges, std::int64_t code) {
    auto found = ranges.upper_bound(static_cast<std::int32_t>(code - 1));
    if (found == ranges.begin()) {
        return;
    }
    CmapRange& range = std::prev(found)->second;
    if (range.first < code && range.last >= code) {
        const auto start = static_cast<std::int32_t>(code);
        ranges[start] = {start, range.last, range.firstCid + (start - range.first)};
        range.last = start - 1;
    }
}

// Defines a range. Earlier definitions for its codes are removed.
void define(Ranges& ranges, const CmapRange& range) {
    if (range.first > range.last) {
        throw std::runtime_error("a range ends before it begins");
    }
    cutAt(ranges, range.first);
    cutAt(ranges, std::int64_t{range.last} + 1);
    ranges.erase(ranges.lower_bound(range.first), ranges.upper_bound(range.last));
    ranges[range.first] = range;
}

template <typename Number>
Number number(const std::string& text, int base = 10) {
    Number result;
    const char* end = text.data() + text.size();
    if (const auto parsed = std::from_chars(text.data(), end, result, base);
        parsed.ec != std::errc() || parsed.ptr != end) {
        throw std::runtime_error("no number: " + text);
    }
    return result;
}

// The text between the two signs that enclose it.
std::string inner(const std::string& word, char before, char after) {
    if (word.size() < 2 || word.front() != before || word.back() != after) {
        throw std::runtime_error("unexpected word: " + word);
    }
    return word.substr(1, word.size() - 2);
}

std::int32_t code(const std::string& word) {
    return static_cast<std::int32_t>(number<std::uint32_t>(inner(word, '<', '>'), 16));
}

class Words {
public:
    explicit Words(const std::string& text) : text_(text) {}

    bool read(std::string& word) { return static_cast<bool>(text_ >> word); }
    std::string next() {
        std::string word;
        if (!read(word)) {
            throw std::runtime_error("the file ends too early");
        }
        return word;
    }

private:
    std::istringstream text_;
};

Cmap readCmap(const std::filesystem::path& path) {
    std::ifstream file(path);
    Cmap result;
    std::string text;
    for (std::string line; std::getline(file, line);) {
        const std::string copyright = "%%Copyright:";
        if (line.starts_with(copyright)) {
            line.erase(line.find_last_not_of(" \r") + 1);
            result.notice += line.substr(std::min(line.size(), copyright.size() + 1)) + '\n';
        }
        text += line.substr(0, line.find('%')) + '\n';
    }

    Words words(text);
    for (std::string word, previous; words.read(word); previous = word) {
        if (word == "/Ordering") {
            result.ordering = inner(words.next(), '(', ')');
        } else if (word == "/Supplement") {
            result.supplement = number<int>(words.next());
        } else if (word == "/WMode") {
            result.writingMode = number<int>(words.next());
        } else if (word == "usecmap") {
            result.parent = previous.substr(1);
        } else if (word == "begincidrange" || word == "begincidchar") {
            const bool isRange = word == "begincidrange";
            const std::string end = isRange ? "endcidrange" : "endcidchar";
            while ((word = words.next()) != end) {
                const std::int32_t first = code(word);
                const std::int32_t last = isRange ? code(words.next()) : first;
                define(result.ranges, {first, last, number<int>(words.next())});
            }
        }
    }
    if (result.ordering.empty() || (result.ranges.empty() && result.parent.empty())) {
        throw std::runtime_error("no CMap");
    }
    return result;
}

std::map<std::string, Cmap> readCmaps(const std::string& folder) {
    std::map<std::string, Cmap> result;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(folder)) {
        const std::string name = entry.path().filename();
        if (entry.is_regular_file() &&
            std::any_of(names.begin(), names.end(), [&](const auto& each) { return each.name == name; })) {
            try {
                result[name] = readCmap(entry.path());
            } catch (const std::exception& error) {
                throw std::runtime_error(entry.path().string() + ": " + error.what());
            }
        }
    }
    for (const NameInGroups& each : names) {
        if (!result.contains(each.name)) {
            throw std::runtime_error(folder + " has no CMap " + each.name);
        }
    }
    // Identity-V gets a copy of the ranges of Identity-H, and no parent.
    Cmap& vertical = result.at("Identity-V");
    vertical.ranges = result.at("Identity-H").ranges;
    vertical.parent.clear();
    return result;
}

// In the first generation, UniJIS-UCS2-H has only the characters up to Supplement 2 of the Japanese
// collection. This is the last CID of that supplement.
constexpr int lastCidOfSupplement2 = 8719;

Cmap olderJapanese(Cmap cmap) {
    cmap.supplement = 2;
    std::erase_if(cmap.ranges, [](const auto& each) { return each.second.firstCid > lastCidOfSupplement2; });
    return cmap;
}

class Tables {
public:
    explicit Tables(const std::map<std::string, Cmap>& cmaps) {
        std::vector<std::pair<std::string, int>> order;
        for (const int group : cmapGroups) {
            for (const NameInGroups& each : names) {
                if ((each.groups & group) != 0) {
                    ids_[{each.name, group}] = static_cast<int>(order.size());
                    order.emplace_back(each.name, group);
                }
            }
        }
        for (const auto& [name, group] : order) {
            addRecord(name, group, cmaps.at(name));
        }
    }

    std::string header() const {
        std::map<std::string, std::string> rows;
        for (const NameInGroups& each : names) {
            std::string& row = rows[each.name];
            for (const int group : cmapGroups) {
                const auto found = ids_.find({each.name, group});
                row += std::to_string(found == ids_.end() ? noCmap : found->second) + ",";
            }
        }
        std::string result =
            "#pragma once\n\n// Made by generateCmaps.\n\n#include \"cmaps/cmapTables.h\"\n\n"
            "namespace quillmark {\n\ninline constexpr std::array<CmapName, " +
            std::to_string(rows.size()) + "> cmapNames = {{\n";
        for (const auto& [name, row] : rows) {
            result.append("{\"").append(name).append("\",{").append(row).append("}},\n");
        }
        return result + "}};\n\ninline constexpr std::array<CmapRecord, " + std::to_string(ids_.size()) +
               "> cmapRecords = {{\n" + records_ + "}};\n\n}  // namespace quillmark\n";
    }

    std::string_view ranges() const {
        return {reinterpret_cast<const char*>(ranges_.data()), ranges_.size() * sizeof(CmapRange)};
    }

private:
    void addRecord(const std::string& name, int group, const Cmap& cmap) {
        if (name == "UniJIS-UCS2-H" && group == 1) {
            const Cmap older = olderJapanese(cmap);
            writeRecord(older, 0, addRanges(older));
            return;
        }
        const int parent = cmap.parent.empty() ? 0 : ids_.at({cmap.parent, group});
        if (parent == 0 && !cmap.parent.empty()) {
            throw std::runtime_error(name + " has the first record as its parent, which would mean none");
        }
        auto found = starts_.find(name);
        if (found == starts_.end()) {
            found = starts_.emplace(name, addRanges(cmap)).first;
        }
        writeRecord(cmap, parent, found->second);
    }

    std::size_t addRanges(const Cmap& cmap) {
        const std::size_t start = ranges_.size();
        std::transform(cmap.ranges.begin(), cmap.ranges.end(), std::back_inserter(ranges_),
                       [](const auto& each) { return each.second; });
        return start;
    }

    void writeRecord(const Cmap& cmap, int parent, std::size_t start) {
        records_ += "{\"" + cmap.ordering + "\"";
        for (const std::size_t value : {std::size_t(cmap.supplement), std::size_t(cmap.writingMode),
                                        std::size_t(parent), start, cmap.ranges.size()}) {
            records_ += "," + std::to_string(value);
        }
        records_ += "},\n";
    }

    std::map<std::pair<std::string, int>, int> ids_;  // by name and group
    std::map<std::string, std::size_t> starts_;
    std::vector<CmapRange> ranges_;
    std::string records_;
};

std::string notices(const std::map<std::string, Cmap>& cmaps) {
    std::set<std::string> different;
    for (const auto& [name, cmap] : cmaps) {
        different.insert(cmap.notice);
    }
    std::string result = "The CMap data in this library is made from files with these notices:\n\n";
    for (const std::string& notice : different) {
        result += notice + '\n';
    }
    return result;
}

}  // namespace

int main(int argumentCount, char** arguments) {
    return quillmark::generate(argumentCount, 5,
                               "generateCmaps <folder of CMap files> <C++ header> <file of ranges> <notices>",
                               [&] {
                                   const std::map<std::string, Cmap> cmaps = readCmaps(arguments[1]);
                                   const Tables tables(cmaps);
                                   quillmark::writeGenerated(arguments[2], tables.header());
                                   quillmark::writeGenerated(arguments[3], tables.ranges());
                                   quillmark::writeGenerated(arguments[4], notices(cmaps));
                               });
}
