// Compares this project with pango-view. Both make a PDF file with three lines of Latin and Japanese text, in
// the same embedded fonts. Prints how long each whole process takes, and how large its file is.

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <vector>

#include "measure.h"
#include "support/runTool.h"
#include "support/temporaryFolder.h"
#include "support/textPage.h"

namespace {

constexpr const char* lines[] = {"Contract of 24 December 2026", "契約書 甲乙丙丁 東京都千代田区",
                                 "Signed: 山田花子 (Hanako Yamada)"};

// Does our side of the comparison, in a process of its own: shows each line in the font of this
// family and saves the page. Returns 1 if there is no such font, which the parent reports as a
// failure.
int write(const std::string& family, const char* file) {
    TextPage page;
    const icu::UnicodeString name = icu::UnicodeString::fromUTF8(family);
    // ICU doesn't promise a zero after the characters of getBuffer(). The copy has one, so c_str()
    // can be passed on.
    const std::u16string units(name.getBuffer(), static_cast<std::size_t>(name.length()));
    PDF_Base::Font* const font = page.document().createFont(units.c_str(), 400, false, false, true);
    if (!font) {
        return 1;
    }
    for (const char* const line : lines) {
        page.show(*font, icu::UnicodeString::fromUTF8(line));
    }
    writeFile(file, page.save());
    return 0;
}

}  // namespace

int main(int count, char** arguments) {
    // With a family and a file, the process is one that the loop below started, and it only writes
    // the PDF.
    if (count == 3) {
        return write(arguments[1], arguments[2]);
    }
    const TemporaryFolder folder;
    // The link /proc/self/exe means a different program in each process that reads it, so it is
    // resolved here, where it still means this one.
    const std::string program = std::filesystem::canonical("/proc/self/exe").string();
    std::string text;
    for (const char* const line : lines) {
        text += std::string(line) + "\n";
    }
    for (const std::string family : {"Noto Serif CJK JP", "IPAMincho"}) {
        // The order matters: index 0 is this program and index 1 is pango-view, in `times` too.
        // The option -q keeps pango-view from showing its result in a window.
        const std::vector<std::vector<std::string>> commands = {
            {program, family, folder.file("ours.pdf")},
            {"pango-view", "-q", "--font=" + family + " 20", "--text=" + text,
             "--output=" + folder.file("theirs.pdf")}};
        std::vector<std::vector<double>> times(commands.size());
        for (int round = 0; round < 21; ++round) {  // the programs take turns, so a busy moment slows both
            for (std::size_t i = 0; i < commands.size(); ++i) {
                times[i].push_back(milliseconds([&] {
                    if (runTool(commands[i]).exitCode != 0) {
                        std::printf("%s failed\n", commands[i][0].c_str());
                    }
                }));
            }
        }
        for (auto& row : times) {
            std::sort(row.begin(), row.end());
        }
        // Of 21 sorted times, index 10 is the median, with ten on either side, so a few slow
        // rounds don't change it. The sizes are those of the files from the last round.
        std::printf("%-20s ours %6.1f ms %6ju bytes   pango-view %6.1f ms %6ju bytes\n", family.c_str(),
                    times[0][10], std::filesystem::file_size(folder.file("ours.pdf")), times[1][10],
                    std::filesystem::file_size(folder.file("theirs.pdf")));
    }
}
