#include "fonts/installedFace.h"

#include <ft2build.h>

#include FT_FREETYPE_H
#include FT_ADVANCES_H
#include FT_CID_H
#include FT_FONT_FORMATS_H
#include FT_TRUETYPE_TABLES_H

#include <string_view>

#include "platform/lateFunction.h"
#include "platform/owner.h"

namespace qmf {

namespace {

QUILLMARK_LATE_FUNCTION(QUILLMARK_FREETYPE, FT_Done_Face);
QUILLMARK_LATE_FUNCTION(QUILLMARK_FREETYPE, FT_Done_FreeType);
QUILLMARK_LATE_FUNCTION(QUILLMARK_FREETYPE, FT_Get_Advance);
QUILLMARK_LATE_FUNCTION(QUILLMARK_FREETYPE, FT_Get_CID_From_Glyph_Index);
QUILLMARK_LATE_FUNCTION(QUILLMARK_FREETYPE, FT_Get_CID_Is_Internally_CID_Keyed);
QUILLMARK_LATE_FUNCTION(QUILLMARK_FREETYPE, FT_Get_Char_Index);
QUILLMARK_LATE_FUNCTION(QUILLMARK_FREETYPE, FT_Get_Font_Format);
QUILLMARK_LATE_FUNCTION(QUILLMARK_FREETYPE, FT_Get_Postscript_Name);
QUILLMARK_LATE_FUNCTION(QUILLMARK_FREETYPE, FT_Get_Sfnt_Table);
QUILLMARK_LATE_FUNCTION(QUILLMARK_FREETYPE, FT_Init_FreeType);
QUILLMARK_LATE_FUNCTION(QUILLMARK_FREETYPE, FT_New_Face);
QUILLMARK_LATE_FUNCTION(QUILLMARK_FREETYPE, FT_Select_Charmap);

void closeLibrary(FT_Library library) {
    FT_Done_FreeType(library);
}
void closeFace(FT_Face face) {
    FT_Done_Face(face);
}

const TT_OS2* os2Table(FT_Face face) {
    return static_cast<const TT_OS2*>(FT_Get_Sfnt_Table(face, FT_SFNT_OS2));
}

FontType typeOf(FT_Face face) {
    const std::string_view format = FT_Get_Font_Format(face);
    // Variable fonts can't be embedded. fontconfig lists their default design as an ordinary face, too, and
    // this face is refused here.
    if (!FT_IS_SFNT(face) || FT_HAS_MULTIPLE_MASTERS(face) || face->units_per_EM == 0) {
        return NO_FONT;
    }
    if (format == "TrueType") {
        return TRUETYPE_OUTLINES;
    }
    FT_Bool hasCids = 0;
    FT_Get_CID_Is_Internally_CID_Keyed(face, &hasCids);
    return format != "CFF" ? NO_FONT : hasCids ? CFF_WITH_CIDS : CFF_WITH_NAMES;
}

int thousandths(FT_Face face, FT_Long units) {
    return static_cast<int>(units * 1000 / face->units_per_EM);
}

}  // namespace

// Only one thread at a time may use an FT_Library, so each face has its own.
struct InstalledFace::Handles {
    quillmark::Owner<FT_LibraryRec_, closeLibrary> library;
    quillmark::Owner<FT_FaceRec_, closeFace> face;
};

InstalledFace::InstalledFace(const FaceFile& file, std::unique_ptr<Handles> handles)
    : file_(file), handles_(std::move(handles)), type_(typeOf(handles_->face.get())) {}

InstalledFace::~InstalledFace() = default;

std::unique_ptr<InstalledFace> InstalledFace::open(const FaceFile& file) {
    auto handles = std::make_unique<Handles>();
    FT_Library library = nullptr;
    FT_Face face = nullptr;
    if (FT_Init_FreeType(&library) != 0) {
        return nullptr;
    }
    handles->library.reset(library);
    if (FT_New_Face(library, file.path.c_str(), FT_Long{file.index}, &face) != 0) {
        return nullptr;
    }
    handles->face.reset(face);
    if (!face->charmap) {
        FT_Select_Charmap(face, FT_ENCODING_MS_SYMBOL);
    }
    std::unique_ptr<InstalledFace> opened(new InstalledFace(file, std::move(handles)));
    return opened->type() == NO_FONT ? nullptr : std::move(opened);
}

std::string InstalledFace::postScriptName() const {
    const char* const name = FT_Get_Postscript_Name(handles_->face.get());
    return name ? name : file_.family;
}

bool InstalledFace::isFixedWidth() const {
    return FT_IS_FIXED_WIDTH(handles_->face.get()) || file_.isFixedWidth;
}

FS_OUTLINETEXTMETRIC InstalledFace::metrics() const {
    const FT_Face face = handles_->face.get();
    const TT_OS2* const os2 = os2Table(face);
    const auto* const post = static_cast<const TT_Postscript*>(FT_Get_Sfnt_Table(face, FT_SFNT_POST));
    return {.ascent = thousandths(face, face->ascender),
            .descent = thousandths(face, face->descender),
            .averageWidth = thousandths(face, os2 ? os2->xAvgCharWidth : 0),
            .maximumWidth = thousandths(face, face->max_advance_width),
            .xMin = thousandths(face, face->bbox.xMin),
            .yMin = thousandths(face, face->bbox.yMin),
            .xMax = thousandths(face, face->bbox.xMax),
            .yMax = thousandths(face, face->bbox.yMax),
            .italicAngle = post ? static_cast<int>(post->italicAngle / 0x10000) : 0};
}

FS_FONTSIGNATURE InstalledFace::signature() const {
    const TT_OS2* const os2 = os2Table(handles_->face.get());
    if (!os2) {
        return {};
    }
    const auto word = [](FT_ULong bits) { return static_cast<std::uint32_t>(bits); };
    return {{word(os2->ulUnicodeRange1), word(os2->ulUnicodeRange2), word(os2->ulUnicodeRange3),
             word(os2->ulUnicodeRange4)},
            {word(os2->ulCodePageRange1), word(os2->ulCodePageRange2)}};
}

bool InstalledFace::hasSerifs() const {
    constexpr int latinText = 2, firstWithoutSerifs = 11, lastWithoutSerifs = 15;  // values of PANOSE
    constexpr int sansSerif = 8;                                                   // a class of font families
    const TT_OS2* const os2 = os2Table(handles_->face.get());
    if (!os2) {
        return true;
    }
    const int style = os2->panose[0] == latinText ? os2->panose[1] : 0;
    return style > 1 ? style < firstWithoutSerifs || style > lastWithoutSerifs
                     : os2->sFamilyClass >> 8 != sansSerif;
}

bool InstalledFace::hasUnicode() const {
    const FT_CharMap map = handles_->face->charmap;
    return map && map->encoding == FT_ENCODING_UNICODE;
}

bool InstalledFace::mayEmbed() const {
    constexpr unsigned usageBits = 0xE;
    constexpr unsigned restrictedLicense = 2;  // this bit counts only when no other bit allows more
    const TT_OS2* const os2 = os2Table(handles_->face.get());
    return !os2 || (os2->fsType & usageBits) != restrictedLicense;
}

std::uint16_t InstalledFace::glyphOf(char32_t character) const {
    constexpr char32_t symbolArea = 0xF000;
    const FT_Face face = handles_->face.get();
    FT_UInt glyph = FT_Get_Char_Index(face, FT_ULong{character});
    if (glyph == 0 && !hasUnicode() && character < 0x100) {
        glyph = FT_Get_Char_Index(face, FT_ULong{symbolArea + character});
    }
    return static_cast<std::uint16_t>(glyph);
}

int InstalledFace::glyphCount() const {
    return static_cast<int>(handles_->face->num_glyphs);
}

int InstalledFace::widthOf(std::uint16_t glyph) const {
    FT_Fixed advance = 0;
    const FT_Face face = handles_->face.get();
    return FT_Get_Advance(face, FT_UInt{glyph}, FT_Int32{FT_LOAD_NO_SCALE}, &advance) == 0
               ? thousandths(face, advance)
               : 0;
}

std::uint16_t InstalledFace::cidOf(std::uint16_t glyph) const {
    FT_UInt cid = 0;
    FT_Get_CID_From_Glyph_Index(handles_->face.get(), FT_UInt{glyph}, &cid);
    return static_cast<std::uint16_t>(cid);
}

}  // namespace qmf
