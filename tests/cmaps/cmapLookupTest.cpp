/*
 * Compares the CMap tables behind pr_FindCmap and pr_FindCid with the CMap files in CMAP_FOLDER.
 * For each name in cmapNames, readFile works out the expected CIDs from the file's text, and find
 * fetches the record that the lookup gives. The id in such a record, or one listed for the name,
 * is what pr_FindCid needs to translate a code. Further tests check which id a name and a group
 * lead to, and that a failed lookup leaves the caller's record alone.
 */
#include "cmaps/cmapLookup.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <map>
#include <set>
#include <sstream>
#include <string>
#include <unordered_map>
#include <vector>

#include "cmaps/cmapRecords.h"

namespace {

// The header values stay text, as they are in the file. A code that is not in cids is expected to
// have CID 0.
struct Expected {
    std::string ordering, supplement, writingMode;
    std::unordered_map<std::int32_t, int> cids;
};

// The word behind a key: "Japan1" in "/Ordering (Japan1) def".
std::string valueOf(const std::string& text, const std::string& key) {
    const std::size_t at = text.find(key);
    std::string word;
    if (at != std::string::npos) {
        // A hundred characters are plenty for the next word and save copying the rest of the file.
        // A key that doesn't occur gives an empty word.
        std::istringstream(text.substr(at + key.size(), 100)) >> word;
        std::erase_if(word, [](char c) { return c == '(' || c == ')'; });
    }
    return word;
}

// Reads a CMap file in the simplest way: each code by itself, and later codes replace earlier ones.
Expected readFile(const std::map<std::string, std::filesystem::path>& files, const std::string& name) {
    std::ifstream file(files.at(name));
    const std::string text{std::istreambuf_iterator<char>(file), {}};
    Expected result;
    result.ordering = valueOf(text, "/Ordering");
    result.supplement = valueOf(text, "/Supplement");
    result.writingMode = valueOf(text, "/WMode");
    std::istringstream lines(text);
    std::string section;
    for (std::string line; std::getline(lines, line);) {
        if (line.starts_with('/') && line.ends_with(" usecmap")) {
            // Takes only the codes of the other file; the header values remain those of this one.
            // The assignment drops what was read before, so it relies on usecmap standing ahead of
            // the ranges.
            result.cids = readFile(files, line.substr(1, line.find(' ') - 1)).cids;
        } else if (line.find("begin") != std::string::npos) {
            // Keeps eight characters: "100 begincidrange" gives "cidrange", and
            // "begincodespacerange" gives "codespac", which no branch below reads. As "cidchar"
            // has just seven, it may have another character behind it, hence starts_with.
            section = line.substr(line.find("begin") + 5, 8);
        } else if (line.starts_with("end")) {
            section.clear();
        }
        unsigned first = 0, last = 0;
        int cid = 0;
        if (section == "cidrange" && std::sscanf(line.c_str(), "<%x> <%x> %d", &first, &last, &cid) == 3) {
            // Both ends belong to the range: "<20> <7e> 1" maps 0x20 to 1 and 0x7e to 95.
            for (unsigned code = first; code <= last; ++code) {
                // Codes from 0x80000000 on become negative keys, as pr_FindCid takes them as
                // signed numbers.
                result.cids[static_cast<std::int32_t>(code)] = cid++;
            }
        } else if (section.starts_with("cidchar") &&
                   std::sscanf(line.c_str(), "<%x> %d", &first, &cid) == 2) {
            result.cids[static_cast<std::int32_t>(first)] = cid;
        }
    }
    return result;
}

pr_CMapInfo find(const char* name, int group) {
    // Zeros give a failed lookup a defined record, since the expectation doesn't end the test. But
    // 0 is also a real id, so the expectation is what tells the difference.
    pr_CMapInfo info = {};
    EXPECT_EQ(0, pr_FindCmap(name, group, &info)) << name;
    return info;
}

}  // namespace

TEST(CmapLookup, HasWhatTheFilesSay) {
    std::map<std::string, std::filesystem::path> files;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(CMAP_FOLDER)) {
        files[entry.path().filename()] = entry.path();
    }
    for (const quillmark::CmapName& each : quillmark::cmapNames) {
        const std::string name(each.name);
        SCOPED_TRACE(name);
        const Expected expected = readFile(files, name);
        const pr_CMapInfo info = find(name.c_str(), 8);
        EXPECT_STREQ("Adobe", info.Registry);
        EXPECT_EQ(expected.ordering, info.Ordering);
        EXPECT_EQ(expected.supplement, std::to_string(info.Supplement));
        EXPECT_EQ(expected.writingMode, std::to_string(info.WMode));

        // All codes of up to two bytes are tried, and around every mapped code also its
        // neighbours. This finds longer codes and ranges that start or end one code off.
        std::set<std::int32_t> codes;
        for (std::int32_t code = 0; code <= 0xFFFF; ++code) {
            // The codes come in ascending order, so the hint makes each insertion cheap.
            codes.insert(codes.end(), code);
        }
        for (const auto& [code, cid] : expected.cids) {
            codes.insert({code - 1, code, code + 1});
        }
        std::vector<std::pair<std::int32_t, int>> cids;
        for (const std::int32_t code : codes) {
            const auto found = expected.cids.find(code);
            cids.emplace_back(code, found == expected.cids.end() ? 0 : found->second);
        }
        for (const int id : each.ids) {
            // The oldest generation of the UniJIS-UCS2 CMaps has fewer characters than the files.
            const bool isOlder = id < each.ids[1] && name.starts_with("UniJIS-UCS2-");
            if (id != quillmark::noCmap && !isOlder) {
                // Counts the differences, so a broken table gives one failure per id and not
                // thousands.
                EXPECT_EQ(0, std::count_if(
                                 cids.begin(), cids.end(),
                                 [&](const auto& pair) { return pr_FindCid(id, pair.first) != pair.second; }))
                    << id;
            }
        }
    }
}

TEST(CmapLookup, TakesTheNewestGenerationUpToTheGroup) {
    // The id has to be compared too: the three generations of 83pv-RKSJ-H all have supplement 1
    // and differ only in their ids 0, 49 and 116.
    const struct {
        const char* name;
        int group, id, supplement;
    } cases[] = {
        {"83pv-RKSJ-H", 1, 0, 1},      {"V", 1, 48, 1},
        {"83pv-RKSJ-H", 2, 49, 1},     {"83pv-RKSJ-H", 4, 116, 1},
        {"UniJIS-UCS2-H", 1, 42, 2},   {"UniJIS-UCS2-H", 8, 180, 4},
        {"UniJIS-UCS2-H", 6, 42, 2},  // the groups 6, 3 and 1 are tried
        {"UniJIS-UTF16-H", 8, 204, 7},
    };
    for (const auto& each : cases) {
        const pr_CMapInfo info = find(each.name, each.group);
        EXPECT_EQ(each.id, info.id) << each.name << ' ' << each.group;
        EXPECT_EQ(each.supplement, info.Supplement) << each.name << ' ' << each.group;
    }
    EXPECT_EQ(97, pr_FindCid(find("UniJIS-UCS2-H", 1).id, 92));
    // The oldest generation doesn't have the euro sign.
    EXPECT_EQ(0, pr_FindCid(find("UniJIS-UCS2-V", 1).id, 0x20AC));
    EXPECT_EQ(9354, pr_FindCid(find("UniJIS-UCS2-V", 4).id, 0x20AC));
}

TEST(CmapLookup, LeavesTheRecordOfAnUnknownName) {
    const struct {
        const char* name;
        int group;
    } cases[] = {{"WinAnsiEncoding", 8}, {"", 8}, {"zz", 8}, {"V", 0}, {"V", -8}, {"UniKS-UTF16-H", 2}};
    // "V" exists from group 1 on, so with 0 and -8 it is the group that fails, not the name. The
    // record is filled with a pattern so that a write to it shows.
    for (const auto& each : cases) {
        pr_CMapInfo info;
        std::memset(&info, 'x', sizeof info);
        const pr_CMapInfo before = info;
        EXPECT_EQ(1, pr_FindCmap(each.name, each.group, &info)) << each.name;
        EXPECT_EQ(0, std::memcmp(&before, &info, sizeof info)) << each.name;
    }
    EXPECT_EQ(0, pr_FindCid(-1, 32));
    // Just above 204, the highest id in the cases of the test before.
    EXPECT_EQ(0, pr_FindCid(205, 32));
}
