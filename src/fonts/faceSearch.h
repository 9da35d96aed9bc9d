#pragma once

// For the library's own sources.

#include <cstddef>
#include <string>
#include <vector>

namespace qmf {

// An installed face that can be embedded, as fontconfig describes it.
struct FaceFile {
    std::string path;
    int index = 0;  // the position of the face in a collection of fonts
    std::string family;
    int weight = 400;
    int width = 100;
    bool isItalic = false;
    bool isFixedWidth = false;
};

// Returns the faces of this family. When the family isn't installed, returns the faces of a family with the
// same metrics. For the usual Japanese fonts of other systems, this may also be another Japanese family of
// the same kind. The result is empty when there is no such family. Names are UTF-8.
std::vector<FaceFile> findFaces(const std::string& family);

// The faces of exactly this family.
std::vector<FaceFile> facesOf(const std::string& family);

// The families that have a face with the character, the most suitable first.
std::vector<std::string> familiesWith(char32_t character);

}  // namespace qmf
