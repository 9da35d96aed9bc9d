#pragma once

// For the library's own sources.

#include <cstdint>
#include <memory>

#include "fonts/faceSearch.h"
#include "fonts/fontInfo.h"

namespace qmf {

// A face of a font file, open in FreeType.
class InstalledFace {
public:
    // Null when the file can't be used.
    static std::unique_ptr<InstalledFace> open(const FaceFile& file);
    ~InstalledFace();

    const FaceFile& file() const { return file_; }
    FontType type() const { return type_; }
    std::string postScriptName() const;
    bool isFixedWidth() const;
    FS_OUTLINETEXTMETRIC metrics() const;
    FS_FONTSIGNATURE signature() const;
    bool hasSerifs() const;  // true also when the font doesn't tell it
    bool hasUnicode() const;
    bool mayEmbed() const;

    std::uint16_t glyphOf(char32_t character) const;  // 0 when the face has no glyph for it
    int glyphCount() const;
    int widthOf(std::uint16_t glyph) const;
    std::uint16_t cidOf(std::uint16_t glyph) const;

private:
    struct Handles;
    InstalledFace(const FaceFile& file, std::unique_ptr<Handles> handles);

    FaceFile file_;
    std::unique_ptr<Handles> handles_;
    FontType type_ = NO_FONT;
};

}  // namespace qmf
