#pragma once

// For the library's own sources.

#include <cstddef>
#include <string>
#include <vector>

namespace qmf {

// An installed face with outlines, as fontconfig describes it. InstalledFace::open() tells whether it can be
// used.
struct FaceFile {
    std::string path;
    int index = 0;  // the position of the face in a collection of fonts
    std::string family;
    int weight = 400;
    int width = 100;
    bool isItalic = false;
    bool isFixedWidth = false;
};

// Returns the faces of this family. When the family isn't installed, returns the faces of the family that
// fontconfig's configuration names as its replacement, usually one with the same metrics. MS Mincho, MS
// Gothic and their variants MS PMincho and MS PGothic may also be replaced by another Japanese family. The
// result is empty when there is no replacement. Names are UTF-8.
std::vector<FaceFile> findFaces(const std::string& family);

// Returns the faces of this family. No other family replaces it.
std::vector<FaceFile> facesOf(const std::string& family);

// Returns the families that have a face with outlines for the character. The most suitable family comes
// first.
std::vector<std::string> familiesWith(char32_t character);

}  // namespace qmf
