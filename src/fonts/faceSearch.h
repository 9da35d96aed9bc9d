#pragma once

// For the library's own sources.

#include <cstddef>
#include <string>
#include <vector>

namespace qmf {

// An installed face that can be embedded, as fontconfig describes it.
struct FaceFile {
    std::string path;
    int index = 0;  // in a collection of fonts
    std::string family;
    int weight = 400;
    int width = 100;
    bool isItalic = false;
    bool isFixedWidth = false;
};

// The faces of the first family that the name stands for and that has any: itself, one with the same metrics,
// or for the Japanese fonts that are named by default, the installed ones of their kind. Names are UTF-8.
std::vector<FaceFile> findFaces(const std::string& family);

// The faces of exactly this family.
std::vector<FaceFile> facesOf(const std::string& family);

// Families with a face that has the character, the most suitable first.
std::vector<std::string> familiesWith(char32_t character);

}  // namespace qmf
