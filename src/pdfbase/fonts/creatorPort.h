#pragma once

// For the library's own sources.

#include <cstdint>
#include <string>

#include "fonts/fontInfo.h"
#include "pdfbase/export.h"

namespace PDF_Base {

enum PF_LanType : std::int32_t {
    LANGUAGE_JAPANESE = 0,
    LANGUAGE_WESTERN = 1,  // all other languages
    LANGUAGE_SIMPLIFIED_CHINESE = 2,
    LANGUAGE_TRADITIONAL_CHINESE = 3,
    LANGUAGE_KOREAN = 4,
};

enum PF_CMapTypeE : std::int32_t {
    CMAP_FIXED_H = 0,
    CMAP_FIXED_V = 1,
    CMAP_PROPORTIONAL_H = 2,
    CMAP_PROPORTIONAL_V = 3,
    CMAP_UTF16_H = 4,
    CMAP_UTF16_V = 5,
};

enum PF_FEncodingType : std::int32_t { CODING_NATIVE = 0, CODING_UNICODE = 1, CODING_IDENTITY = 2 };

// Finds values for a PDF font dictionary that CFS_FontInfo doesn't give directly.
class PDFCORE_EXPORT PDFCreatorPort {
public:
    explicit PDFCreatorPort(const qmf::CFS_FontInfo* info) : info_(info) {}

    PF_LanType getFontLan() const;
    // Returns the name of the predefined CMap for text in this language. With CODING_IDENTITY, this is
    // "Identity-H" or "Identity-V" for all languages. With the other codings, LANGUAGE_WESTERN has no CMap,
    // and the result is "WinAnsiEncoding". Returns null for an unknown type.
    static const char* getCMap(PF_CMapTypeE type, PF_LanType language, PF_FEncodingType coding);
    // The /Flags of the descriptor. A composite font has codes of two bytes.
    int pfGetAttrs(bool isComposite) const;
    // Returns "" when there is no font, and for a Type 1 font with codes of its own. Returns
    // "/WinAnsiEncoding" for all other fonts.
    std::string getEncoding() const;

    // Called for each face of a family, to find the family's language; `language` is a PF_LanType*.
    static int enumFontLanProc(const qmf::FS_LOGFONT& font, void* language);

private:
    const qmf::CFS_FontInfo* info_;
};

}  // namespace PDF_Base
