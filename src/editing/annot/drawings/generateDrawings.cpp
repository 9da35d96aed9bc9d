// Writes the drawings of icons and stamps as texts for a C++ program, at build time:
//
//     generateDrawings <icons.txt> <stamps.txt> <C++ header>
//
// The files hold only what can't be derived. This program adds the pressed look of each icon, and the frame
// and the grey shadow of each stamp.

#include <algorithm>
#include <cstdio>
#include <fstream>
#include <map>
#include <sstream>
#include <stdexcept>
#include <string>
#include <vector>

#include "platform/generator.h"

namespace {

using Words = std::vector<std::string>;

constexpr double shadow = 0.6;  // how far the shadow lies to the right of the stamp, and below it

struct Figure {
    Words head;
    std::vector<Words> lines;
};

// Reads the figures of a file. A line that starts with a capital letter begins a new figure and names it.
std::vector<Figure> readFigures(const char* path) {
    std::ifstream source(path);
    std::vector<Figure> figures;
    std::string line;
    while (std::getline(source, line)) {
        if (line.starts_with('#')) {
            continue;
        }
        std::istringstream text(line);
        Words words;
        for (std::string word; text >> word;) {
            words.push_back(word);
        }
        if (words.empty()) {
            throw std::runtime_error(std::string("an empty line in ") + path);
        }
        if (words[0][0] >= 'A' && words[0][0] <= 'Z') {
            figures.push_back({words, {}});
        } else if (figures.empty()) {
            throw std::runtime_error(std::string("no name at the start of ") + path);
        } else {
            figures.back().lines.push_back(words);
        }
    }
    if (figures.empty()) {
        throw std::runtime_error(std::string("nothing in ") + path);
    }
    return figures;
}

std::string joined(const Words& words, std::size_t from = 0) {
    std::string text;
    for (std::size_t i = from; i < words.size(); ++i) {
        text += (i == from ? "" : " ") + words[i];
    }
    return text;
}

// The pressed look of an icon: blue and black change places, everything else stays.
Words pressed(const Words& normal) {
    Words words;
    const auto endsWith = [&words](const Words& colour) {
        return words.size() >= colour.size() &&
               std::equal(colour.begin(), colour.end(),
                          words.end() - static_cast<std::ptrdiff_t>(colour.size()));
    };
    const auto replace = [&words](std::size_t count, const Words& by) {
        words.resize(words.size() - count);
        words.insert(words.end(), by.begin(), by.end());
    };
    for (const std::string& word : normal) {
        words.push_back(word);
        if (endsWith({"0", "0", "1", "rg"})) {
            replace(4, {"0", "g"});
        } else if (endsWith({"0", "0", "1", "RG"})) {
            replace(4, {"0", "G"});
        } else if (endsWith({"0", "g"})) {
            replace(2, {"0", "0", "1", "rg"});
        } else if (endsWith({"0", "G"})) {
            replace(2, {"0", "0", "1", "RG"});
        }
    }
    return words;
}

std::string iconContent(const Words& words) {
    return "q\\r\\n" + joined(words) + " Q\\r\\n";
}

// An operator and its coordinates.
struct Step {
    char operation;
    std::vector<double> numbers;
};
using Outline = std::vector<Step>;

// Adds a rounded rectangle. When one such rectangle lies inside another one with the opposite direction, only
// the part between them is filled.
void addFrame(Outline& outline, double left, double bottom, double right, double top, double radius,
              bool isClockwise) {
    const double bend = radius * 0.5523;
    // For each corner: the point where its curve begins, its two control points, and the point where it ends.
    std::vector<std::vector<double>> corners = {
        {left, bottom + radius, left, bottom + radius - bend, left + radius - bend, bottom, left + radius,
         bottom},
        {right - radius, bottom, right - radius + bend, bottom, right, bottom + radius - bend, right,
         bottom + radius},
        {right, top - radius, right, top - radius + bend, right - radius + bend, top, right - radius, top},
        {left + radius, top, left + radius - bend, top, left, top - radius + bend, left, top - radius}};
    if (isClockwise) {
        std::reverse(corners.begin(), corners.end());
        for (std::vector<double>& c : corners) {
            c = {c[6], c[7], c[4], c[5], c[2], c[3], c[0], c[1]};
        }
    }
    for (const std::vector<double>& corner : corners) {
        outline.push_back({&corner == &corners.front() ? 'm' : 'l', {corner.begin(), corner.begin() + 2}});
        outline.push_back({'c', {corner.begin() + 2, corner.end()}});
    }
}

using Letters = std::map<std::string, std::vector<Words>>;

// The outline of a stamp: its letters, and a frame that leaves room for the shadow.
Outline outlineOf(const Figure& stamp, const Letters& letters) {
    constexpr double border = 3;
    const double left = std::stod(stamp.head.at(2)), bottom = std::stod(stamp.head.at(3)) + shadow;
    const double right = std::stod(stamp.head.at(4)) - shadow, top = std::stod(stamp.head.at(5));
    const double radius = (top - bottom) / 5;
    Outline outline;
    addFrame(outline, left, bottom, right, top, radius, false);
    addFrame(outline, left + border, bottom + border, right - border, top - border, radius - border, true);
    for (const Words& line : stamp.lines) {
        const double scale = std::stod(line.at(0)), base = std::stod(line.at(1));
        for (std::size_t i = 2; i + 1 < line.size(); i += 2) {
            const double start = std::stod(line[i + 1]);
            for (const Words& words : letters.at(line[i])) {
                Step step{words.back().front(), {}};
                for (std::size_t at = 0; at + 1 < words.size(); ++at) {
                    step.numbers.push_back(std::stod(words[at]) * scale + (at % 2 == 0 ? start : base));
                }
                outline.push_back(step);
            }
        }
    }
    return outline;
}

std::string decimals(double number) {
    char text[32];
    std::snprintf(text, sizeof text, "%.2f", number);
    return text;
}

// Moves the outline by `right` and `up`, and returns the operators that fill it there.
std::string layer(const Outline& outline, double right, double up) {
    std::string text;
    for (const Step& step : outline) {
        for (std::size_t i = 0; i < step.numbers.size(); ++i) {
            text += decimals(std::stod(decimals(step.numbers[i])) + (i % 2 == 0 ? right : up)) + ' ';
        }
        text += std::string(1, step.operation) + "\\r\\n";
    }
    return text + "f\\r\\n";
}

std::string headerOf(const std::vector<Figure>& icons, const std::vector<Figure>& stamps) {
    std::ostringstream header;
    header << "// Made by generateDrawings.\n\nconstexpr IconDrawing iconDrawings[] = {\n";
    for (const Figure& icon : icons) {
        Words normal;
        for (const Words& line : icon.lines) {
            normal.insert(normal.end(), line.begin(), line.end());
        }
        header << "{\"" << icon.head.at(0) << "\", " << icon.head.at(1) << ", " << icon.head.at(2) << ", \""
               << iconContent(normal) << "\", \"" << iconContent(pressed(normal)) << "\"},\n";
    }
    header << "};\n\nconstexpr StampDrawing stampDrawings[] = {\n";
    Letters letters;
    for (const Figure& stamp : stamps) {
        if (stamp.head.at(0).starts_with("U+")) {
            letters[stamp.head[0]] = stamp.lines;
            continue;
        }
        const Outline outline = outlineOf(stamp, letters);
        const bool isEnglish = stamp.head.at(1) == "english";
        header << "{\"" << stamp.head.at(0) << "\", " << (isEnglish ? "true" : "false") << ", {"
               << stamp.head.at(2) << ", " << stamp.head.at(3) << ", " << stamp.head.at(4) << ", "
               << stamp.head.at(5) << "}, \""
               << "q\\r\\n0.85 g\\r\\n"
               << (isEnglish ? "/GS2" : "/GS1") << " gs\\r\\n1 i \\r\\n"
               << layer(outline, shadow, -shadow) << joined(stamp.head, 6) << "\\r\\n"
               << layer(outline, 0, 0) << "Q\\r\\n\"},\n";
    }
    header << "};\n";
    return header.str();
}

}  // namespace

int main(int argumentCount, char** arguments) {
    return quillmark::generate(
        argumentCount, 4, "generateDrawings <icons.txt> <stamps.txt> <C++ header>", [&] {
            quillmark::writeGenerated(arguments[3],
                                      headerOf(readFigures(arguments[1]), readFigures(arguments[2])));
        });
}
