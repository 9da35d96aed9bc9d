#include "fonts/faceSearch.h"

#include <fontconfig/fontconfig.h>

#include <algorithm>
#include <array>
#include <cstdlib>
#include <filesystem>
#include <string_view>

#include "platform/lateFunction.h"
#include "platform/lifelongMemory.h"
#include "platform/owner.h"

namespace qmf {

namespace {

QUILLMARK_LATE_FUNCTION(QUILLMARK_FONTCONFIG, FcCharSetAddChar);
QUILLMARK_LATE_FUNCTION(QUILLMARK_FONTCONFIG, FcCharSetCreate);
QUILLMARK_LATE_FUNCTION(QUILLMARK_FONTCONFIG, FcCharSetDestroy);
QUILLMARK_LATE_FUNCTION(QUILLMARK_FONTCONFIG, FcCharSetHasChar);
QUILLMARK_LATE_FUNCTION(QUILLMARK_FONTCONFIG, FcConfigBuildFonts);
QUILLMARK_LATE_FUNCTION(QUILLMARK_FONTCONFIG, FcConfigParseAndLoad);
QUILLMARK_LATE_FUNCTION(QUILLMARK_FONTCONFIG, FcConfigSubstitute);
QUILLMARK_LATE_FUNCTION(QUILLMARK_FONTCONFIG, FcDefaultSubstitute);
QUILLMARK_LATE_FUNCTION(QUILLMARK_FONTCONFIG, FcFontList);
QUILLMARK_LATE_FUNCTION(QUILLMARK_FONTCONFIG, FcFontSetDestroy);
QUILLMARK_LATE_FUNCTION(QUILLMARK_FONTCONFIG, FcFontSort);
QUILLMARK_LATE_FUNCTION(QUILLMARK_FONTCONFIG, FcInitLoadConfig);
QUILLMARK_LATE_FUNCTION(QUILLMARK_FONTCONFIG, FcLangSetHasLang);
QUILLMARK_LATE_FUNCTION(QUILLMARK_FONTCONFIG, FcObjectSetAdd);
QUILLMARK_LATE_FUNCTION(QUILLMARK_FONTCONFIG, FcObjectSetCreate);
QUILLMARK_LATE_FUNCTION(QUILLMARK_FONTCONFIG, FcObjectSetDestroy);
QUILLMARK_LATE_FUNCTION(QUILLMARK_FONTCONFIG, FcPatternAddCharSet);
QUILLMARK_LATE_FUNCTION(QUILLMARK_FONTCONFIG, FcPatternAddInteger);
QUILLMARK_LATE_FUNCTION(QUILLMARK_FONTCONFIG, FcPatternAddString);
QUILLMARK_LATE_FUNCTION(QUILLMARK_FONTCONFIG, FcPatternCreate);
QUILLMARK_LATE_FUNCTION(QUILLMARK_FONTCONFIG, FcPatternDestroy);
QUILLMARK_LATE_FUNCTION(QUILLMARK_FONTCONFIG, FcPatternGetBool);
QUILLMARK_LATE_FUNCTION(QUILLMARK_FONTCONFIG, FcPatternGetCharSet);
QUILLMARK_LATE_FUNCTION(QUILLMARK_FONTCONFIG, FcPatternGetInteger);
QUILLMARK_LATE_FUNCTION(QUILLMARK_FONTCONFIG, FcPatternGetLangSet);
QUILLMARK_LATE_FUNCTION(QUILLMARK_FONTCONFIG, FcPatternGetString);
QUILLMARK_LATE_FUNCTION(QUILLMARK_FONTCONFIG, FcPatternGetWithBinding);
QUILLMARK_LATE_FUNCTION(QUILLMARK_FONTCONFIG, FcWeightToOpenType);

using Pattern = quillmark::Owner<FcPattern, FcPatternDestroy>;
using FontSet = quillmark::Owner<FcFontSet, FcFontSetDestroy>;
using ObjectSet = quillmark::Owner<FcObjectSet, FcObjectSetDestroy>;
using CharSet = quillmark::Owner<FcCharSet, FcCharSetDestroy>;

const FcChar8* bytesOf(const char* text) {
    return reinterpret_cast<const FcChar8*>(text);
}

// Makes a relative path absolute when it leads from the current folder to a file. fontconfig itself looks for
// relative paths only in its own folders.
std::string configurationPath(const char* given) {
    std::error_code error;
    const std::filesystem::path path = std::filesystem::absolute(given, error);
    return !error && std::filesystem::exists(path, error) ? path.string() : given;
}

// Our own configuration, since other libraries in the process may change the common one. It is kept until the
// process ends.
FcConfig* configuration() {
    static FcConfig* const config = [] {
        const quillmark::LifelongMemory forConfiguration;
        FcConfig* const loaded = FcInitLoadConfig();
        if (const char* const more = std::getenv("KRF41_FONT_CONFIGFILE"); loaded && more && *more) {
            FcConfigParseAndLoad(loaded, bytesOf(configurationPath(more).c_str()), FcFalse);
        }
        if (loaded) {
            FcConfigBuildFonts(loaded);
        }
        return loaded;
    }();
    return config;
}

std::string textOf(const FcPattern* pattern, const char* property) {
    FcChar8* text = nullptr;
    return FcPatternGetString(pattern, property, 0, &text) == FcResultMatch
               ? reinterpret_cast<const char*>(text)
               : std::string();
}

int integerOf(const FcPattern* pattern, const char* property, int otherwise) {
    int value = otherwise;
    FcPatternGetInteger(pattern, property, 0, &value);
    return value;
}

bool isSet(const FcPattern* pattern, const char* property) {
    FcBool value = FcFalse;
    FcPatternGetBool(pattern, property, 0, &value);
    return value == FcTrue;
}

// Whether the font has outlines that can be embedded. Variable fonts can't be embedded. fontconfig also lists
// each design of a variable font. The upper half of the index tells which design it is. This half is 0 for
// the default design, which therefore looks like an ordinary font here. InstalledFace::open() refuses it.
bool canBeEmbedded(const FcPattern* font) {
    const std::string format = textOf(font, FC_FONTFORMAT);
    return (format == "TrueType" || format == "CFF") && isSet(font, FC_SCALABLE) && isSet(font, FC_OUTLINE) &&
           !isSet(font, FC_COLOR) && !isSet(font, FC_VARIABLE) && integerOf(font, FC_INDEX, 0) >> 16 == 0;
}

// The fonts, sorted by how well they fit the pattern.
FontSet sortedFonts(FcPattern* pattern) {
    FcConfigSubstitute(configuration(), pattern, FcMatchPattern);
    // The defaults decide between fonts that fit equally well, so the order is that of other programs.
    FcDefaultSubstitute(pattern);
    FcResult result = FcResultMatch;
    return FontSet(FcFontSort(configuration(), pattern, FcFalse, nullptr, &result));
}

bool isJapanese(const FcPattern* font) {
    FcLangSet* languages = nullptr;
    return FcPatternGetLangSet(font, FC_LANG, 0, &languages) == FcResultMatch &&
           FcLangSetHasLang(languages, bytesOf("ja")) != FcLangDifferentLang;
}

// Returns the kind of font that replaces MS Mincho, MS Gothic, MS PMincho or MS PGothic; null for any other
// name.
const char* kindOfDefaultFont(std::string name) {
    struct Default {
        std::string_view name;
        const char* kind;
    };
    static constexpr std::array<Default, 8> defaults = {{{"ＭＳ明朝", "serif"},
                                                         {"ＭＳＰ明朝", "serif"},
                                                         {"msmincho", "serif"},
                                                         {"mspmincho", "serif"},
                                                         {"ＭＳゴシック", "sans-serif"},
                                                         {"ＭＳＰゴシック", "sans-serif"},
                                                         {"msgothic", "sans-serif"},
                                                         {"mspgothic", "sans-serif"}}};
    for (const std::string_view blank : {" ", "\u3000"}) {
        for (std::size_t at = name.find(blank); at != std::string::npos; at = name.find(blank, at)) {
            name.erase(at, blank.size());
        }
    }
    std::transform(name.begin(), name.end(), name.begin(),
                   [](char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c - 'A' + 'a') : c; });
    const auto* const found = std::find_if(defaults.begin(), defaults.end(),
                                           [&name](const Default& font) { return font.name == name; });
    return found == defaults.end() ? nullptr : found->kind;
}

std::vector<FaceFile> japaneseFaces(const char* kind) {
    const Pattern pattern(FcPatternCreate());
    FcPatternAddString(pattern.get(), FC_FAMILY, bytesOf(kind));
    FcPatternAddString(pattern.get(), FC_LANG, bytesOf("ja"));
    const FontSet fonts = sortedFonts(pattern.get());
    for (int i = 0; fonts && i < fonts->nfont; ++i) {
        if (!isJapanese(fonts->fonts[i]) || !canBeEmbedded(fonts->fonts[i])) {
            continue;
        }
        if (auto faces = facesOf(textOf(fonts->fonts[i], FC_FAMILY)); !faces.empty()) {
            return faces;
        }
    }
    return {};
}

}  // namespace

std::vector<FaceFile> facesOf(const std::string& family) {
    std::vector<FaceFile> faces;
    if (family.empty() || !configuration()) {
        return faces;
    }
    const Pattern pattern(FcPatternCreate());
    FcPatternAddString(pattern.get(), FC_FAMILY, bytesOf(family.c_str()));
    const ObjectSet properties(FcObjectSetCreate());
    for (const char* const property :
         {FC_FILE, FC_INDEX, FC_FAMILY, FC_WEIGHT, FC_WIDTH, FC_SLANT, FC_SPACING, FC_FONTFORMAT, FC_SCALABLE,
          FC_OUTLINE, FC_COLOR, FC_VARIABLE}) {
        FcObjectSetAdd(properties.get(), property);
    }
    const FontSet fonts(FcFontList(configuration(), pattern.get(), properties.get()));
    for (int i = 0; fonts && i < fonts->nfont; ++i) {
        const FcPattern* const font = fonts->fonts[i];
        if (canBeEmbedded(font)) {
            faces.push_back({.path = textOf(font, FC_FILE),
                             .index = integerOf(font, FC_INDEX, 0),
                             .family = textOf(font, FC_FAMILY),
                             .weight = FcWeightToOpenType(integerOf(font, FC_WEIGHT, FC_WEIGHT_REGULAR)),
                             .width = integerOf(font, FC_WIDTH, FC_WIDTH_NORMAL),
                             .isItalic = integerOf(font, FC_SLANT, FC_SLANT_ROMAN) != FC_SLANT_ROMAN,
                             .isFixedWidth = integerOf(font, FC_SPACING, FC_PROPORTIONAL) >= FC_DUAL});
        }
    }
    return faces;
}

std::vector<FaceFile> findFaces(const std::string& family) {
    if (family.empty() || !configuration()) {
        return {};
    }
    const Pattern pattern(FcPatternCreate());
    FcPatternAddString(pattern.get(), FC_FAMILY, bytesOf(family.c_str()));
    FcConfigSubstitute(configuration(), pattern.get(), FcMatchPattern);
    FcValue name;
    FcValueBinding binding = FcValueBindingWeak;
    for (int i = 0; FcPatternGetWithBinding(pattern.get(), FC_FAMILY, i, &name, &binding) == FcResultMatch;
         ++i) {
        // Names with a weak binding are left out: fontconfig adds them as replacements for any font.
        if (binding == FcValueBindingWeak || name.type != FcTypeString) {
            continue;
        }
        if (auto faces = facesOf(reinterpret_cast<const char*>(name.u.s)); !faces.empty()) {
            return faces;
        }
    }
    const char* const kind = kindOfDefaultFont(family);
    return kind ? japaneseFaces(kind) : std::vector<FaceFile>();
}

std::vector<std::string> familiesWith(char32_t character) {
    std::vector<std::string> families;
    if (!configuration()) {
        return families;
    }
    const CharSet wanted(FcCharSetCreate());
    FcCharSetAddChar(wanted.get(), character);
    const Pattern pattern(FcPatternCreate());
    FcPatternAddString(pattern.get(), FC_FAMILY, bytesOf("serif"));
    FcPatternAddInteger(pattern.get(), FC_WEIGHT, FC_WEIGHT_REGULAR);
    FcPatternAddCharSet(pattern.get(), FC_CHARSET, wanted.get());
    // Most characters from U+2E80 on are East Asian. Japanese fonts are preferred for them.
    FcPatternAddString(pattern.get(), FC_LANG, bytesOf(character >= 0x2E80 ? "ja" : "en"));
    const FontSet fonts = sortedFonts(pattern.get());
    for (int i = 0; fonts && i < fonts->nfont; ++i) {
        FcCharSet* characters = nullptr;
        std::string family = textOf(fonts->fonts[i], FC_FAMILY);
        if (FcPatternGetCharSet(fonts->fonts[i], FC_CHARSET, 0, &characters) == FcResultMatch &&
            FcCharSetHasChar(characters, character) && canBeEmbedded(fonts->fonts[i]) &&
            std::find(families.begin(), families.end(), family) == families.end()) {
            families.push_back(std::move(family));
        }
    }
    return families;
}

}  // namespace qmf
