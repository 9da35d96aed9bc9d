#include "pdfbase/fonts/creatorPort.h"

#include <algorithm>
#include <array>
#include <cstddef>

namespace PDF_Base {

namespace {

struct FontLanguage {
    std::uint8_t charSet;
    std::uint32_t bit;
    PF_LanType language;
};

constexpr std::array<FontLanguage, 4> fontLanguages = {{{0x80, 1U << 13, LANGUAGE_JAPANESE},
                                                        {0x81, 1U << 14, LANGUAGE_KOREAN},
                                                        {0x86, 1U << 26, LANGUAGE_SIMPLIFIED_CHINESE},
                                                        {0x88, 1U << 2, LANGUAGE_TRADITIONAL_CHINESE}}};

constexpr const char* none = "WinAnsiEncoding";

// The names of the CMaps, indexed by type, language and coding.
constexpr const char* cmaps[6][5][3] = {{{"90ms-RKSJ-H", "UniJIS-UCS2-HW-H", "Identity-H"},
                                         {none, none, "Identity-H"},
                                         {"GBK-EUC-H", "UniGB-UCS2-H", "Identity-H"},
                                         {"ETen-B5-H", "UniCNS-UCS2-H", "Identity-H"},
                                         {"KSCms-UHC-H", "UniKS-UCS2-H", "Identity-H"}},
                                        {{"90ms-RKSJ-V", "UniJIS-UCS2-HW-V", "Identity-V"},
                                         {none, none, "Identity-V"},
                                         {"GBK-EUC-V", "UniGB-UCS2-V", "Identity-V"},
                                         {"ETen-B5-V", "UniCNS-UCS2-V", "Identity-V"},
                                         {"KSCms-UHC-V", "UniKS-UCS2-V", "Identity-V"}},
                                        {{"90msp-RKSJ-H", "UniJIS-UCS2-H", "Identity-H"},
                                         {none, none, "Identity-H"},
                                         {"GBK-EUC-H", "UniGB-UCS2-H", "Identity-H"},
                                         {"ETenms-B5-H", "UniCNS-UCS2-H", "Identity-H"},
                                         {"KSCms-UHC-HW-H", "UniKS-UCS2-H", "Identity-H"}},
                                        {{"90msp-RKSJ-V", "UniJIS-UCS2-V", "Identity-V"},
                                         {none, none, "Identity-V"},
                                         {"GBK-EUC-V", "UniGB-UCS2-V", "Identity-V"},
                                         {"ETenms-B5-V", "UniCNS-UCS2-V", "Identity-V"},
                                         {"KSCms-UHC-HW-V", "UniKS-UCS2-V", "Identity-V"}},
                                        {{"90msp-RKSJ-H", "UniJIS-UTF16-H", "Identity-H"},
                                         {none, none, "Identity-H"},
                                         {"GBK-EUC-H", "UniGB-UTF16-H", "Identity-H"},
                                         {"ETenms-B5-H", "UniCNS-UTF16-H", "Identity-H"},
                                         {"KSCms-UHC-HW-H", "UniKS-UTF16-H", "Identity-H"}},
                                        {{"90msp-RKSJ-V", "UniJIS-UTF16-V", "Identity-V"},
                                         {none, none, "Identity-V"},
                                         {"GBK-EUC-V", "UniGB-UTF16-V", "Identity-V"},
                                         {"ETenms-B5-V", "UniCNS-UTF16-V", "Identity-V"},
                                         {"KSCms-UHC-HW-V", "UniKS-UTF16-V", "Identity-V"}}};

// A TrueType font with codes of two bytes counts as symbolic when it names any Unicode range or code page
// beyond the first two, which are Latin. With codes of one byte, it has an encoding, which some viewers
// ignore in a symbolic font.
bool isSymbolic(const qmf::CFS_FontInfo& info, bool isComposite) {
    if (isComposite && info.FS_GetFontType() == qmf::TRUETYPE_OUTLINES) {
        const auto [ranges, codePages] = info.FS_GetTrueTypeFontSignature();
        return ranges[0] > 3 || ranges[1] != 0 || ranges[2] != 0 || ranges[3] != 0 || codePages[0] > 3 ||
               codePages[1] != 0;
    }
    return info.FS_GetFontType() == qmf::CFF_WITH_CIDS || info.isFontSpecific();
}

}  // namespace

int PDFCreatorPort::enumFontLanProc(const qmf::FS_LOGFONT& font, void* language) {
    auto& known = *static_cast<PF_LanType*>(language);
    const auto* const found =
        std::find_if(fontLanguages.begin(), fontLanguages.end(),
                     [&font](const FontLanguage& entry) { return entry.charSet == font.charSet; });
    if (found == fontLanguages.end()) {
        known = LANGUAGE_WESTERN;
        return 0;
    }
    const bool agrees = known == LANGUAGE_WESTERN || known == found->language;
    known = agrees ? found->language : LANGUAGE_JAPANESE;
    return agrees ? 0 : 1;
}

PF_LanType PDFCreatorPort::getFontLan() const {
    PF_LanType language = LANGUAGE_WESTERN;
    qmf::FS_EnumFontFamilies(info_->FS_GetFamilyName(), enumFontLanProc, &language);
    if (language != LANGUAGE_WESTERN) {
        return language;
    }
    const std::uint32_t bits = info_->FS_GetFontLanType();
    for (const FontLanguage& entry : fontLanguages) {
        if (bits == entry.bit) {
            return entry.language;
        }
    }
    return LANGUAGE_WESTERN;
}

const char* PDFCreatorPort::getCMap(PF_CMapTypeE type, PF_LanType language, PF_FEncodingType coding) {
    return type >= CMAP_FIXED_H && type <= CMAP_UTF16_V ? cmaps[type][language][coding] : nullptr;
}

int PDFCreatorPort::pfGetAttrs(bool isComposite) const {
    constexpr int fixedPitch = 1;
    constexpr int serifs = 2;
    constexpr int symbolic = 4;
    constexpr int nonsymbolic = 32;
    constexpr int italic = 64;
    return (info_->FS_IsFixedWidthFont() ? fixedPitch : 0) | (info_->hasSerifs() ? serifs : 0) |
           (isSymbolic(*info_, isComposite) ? symbolic : nonsymbolic) | (info_->isItalic() ? italic : 0);
}

std::string PDFCreatorPort::getEncoding() const {
    const qmf::FontType type = info_->FS_GetFontType();
    const bool isType1 = type == qmf::CFF_WITH_NAMES || type == qmf::STANDARD_FONT;
    return type == qmf::NO_FONT || (isType1 && info_->isFontSpecific()) ? "" : "/WinAnsiEncoding";
}

}  // namespace PDF_Base
