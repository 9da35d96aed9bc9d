// Writes the drawings of icons and stamps as texts for a C++ program, at build time:
//
//     generateDrawings <icons.txt> <stamps.txt> <C++ header>
//
// Of each figure the files hold only what can't be derived. An icon gets its pressed look, a stamp the grey
// shadow below it.

#include <cstdio>
#include <fstream>
#include <iostream>
#include <sstream>
#include <stdexcept>
#include <string>
#include <vector>

namespace {

using Words = std::vector<std::string>;

struct Figure {
    Words head;
    std::vector<Words> lines;
};

// A figure begins with its name, which is the only word in front that starts with a capital letter.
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

// Blue and black change places; everything else stays.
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

// The outlines, moved.
std::string layer(const std::vector<Words>& lines, double right, double up) {
    std::string text;
    for (const Words& words : lines) {
        for (std::size_t i = 0; i + 1 < words.size(); ++i) {
            char number[32];
            std::snprintf(number, sizeof number, "%.2f ", std::stod(words[i]) + (i % 2 == 0 ? right : up));
            text += number;
        }
        text += words.back() + "\\r\\n";
    }
    return text + "f\\r\\n";
}

void write(std::ostream& header, const std::vector<Figure>& icons, const std::vector<Figure>& stamps) {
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
    for (const Figure& stamp : stamps) {
        const bool isEnglish = stamp.head.at(1) == "english";
        header << "{\"" << stamp.head.at(0) << "\", " << (isEnglish ? "true" : "false") << ", {"
               << stamp.head.at(2) << ", " << stamp.head.at(3) << ", " << stamp.head.at(4) << ", "
               << stamp.head.at(5) << "}, \""
               << "q\\r\\n0.85 g\\r\\n"
               << (isEnglish ? "/GS2" : "/GS1") << " gs\\r\\n1 i \\r\\n"
               << layer(stamp.lines, 0.6, -0.6) << joined(stamp.head, 6) << "\\r\\n"
               << layer(stamp.lines, 0, 0) << "Q\\r\\n\"},\n";
    }
    header << "};\n";
}

}  // namespace

int main(int count, char** arguments) {
    if (count != 4) {
        std::cerr << "usage: generateDrawings <icons.txt> <stamps.txt> <C++ header>\n";
        return 2;
    }
    try {
        std::ofstream header(arguments[3]);
        write(header, readFigures(arguments[1]), readFigures(arguments[2]));
        header.close();
        if (!header) {
            throw std::runtime_error(std::string("cannot write ") + arguments[3]);
        }
    } catch (const std::exception& error) {
        std::cerr << error.what() << '\n';
        return 1;
    }
}
