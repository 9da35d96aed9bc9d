#include "pdfbase/fonts/baseFont.h"

#include <algorithm>

#include "fonts/fontInfo.h"
#include "pdfbase/codecs/bigEndianField.h"
#include "pdfbase/codecs/filterChain.h"
#include "pdfbase/document/archiveMetadata.h"
#include "pdfbase/document/document.h"
#include "pdfbase/fonts/compositeFont.h"
#include "pdfbase/fonts/creatorPort.h"
#include "pdfbase/fonts/simpleFonts.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/failure.h"
#include "platform/randomBytes.h"

namespace PDF_Base {

namespace {

bool isBuiltin(std::string_view postScriptName) {
    const auto& names = BaseFont::BuiltinFonts14;
    return std::find(names.begin(), names.end(), postScriptName) != names.end();
}

PDFSmartPtr<BaseFont> fontFor(PDFDocument* document, std::unique_ptr<qmf::CFS_FontInfo> info, bool vertical,
                              bool embed) {
    switch (info->FS_GetFontType()) {
        case qmf::CFF_WITH_NAMES:
        case qmf::STANDARD_FONT:
            return makeObject<Type1Font>(document, std::move(info), embed);
        case qmf::TRUETYPE_OUTLINES:
        case qmf::CFF_WITH_CIDS:
            embed = embed && info->mayEmbed() && !isBuiltin(info->FS_GetPSName());
            if (embed || PDFCreatorPort(info.get()).getFontLan() != LANGUAGE_WESTERN) {
                return makeObject<CJKFont>(document, std::move(info), vertical, embed);
            }
            return makeObject<TrueTypeFont>(document, std::move(info), false);
        default:
            return nullptr;
    }
}

// `program` is a TrueType file.
std::size_t glyphCount(std::span<const std::uint8_t> program) {
    constexpr std::string_view table = "maxp";
    const auto found = std::search(program.begin(), program.end(), table.begin(), table.end());
    std::size_t position = static_cast<std::size_t>(found - program.begin()) + table.size() + 4;
    std::uint64_t offset = 0, count = 0;
    const bool isFound = readBigEndianField(program, position, 4, offset) &&
                         readBigEndianField(program, position = offset + 4, 2, count);
    return isFound ? count : 0;
}

// Returns one bit for each CID, beginning with the highest bit of the first byte. The bit is 1 when the font
// program has the CID. An embedded TrueType program still has an entry for each glyph of the whole font, so
// all these bits are 1.
std::vector<std::uint8_t> cidSet(const qmf::CFS_FontInfo& info, std::span<const std::uint8_t> program,
                                 std::span<const std::uint16_t> glyphs) {
    std::vector<std::uint8_t> bits(1, 0x80);
    const auto add = [&bits](std::size_t cid) {
        bits.resize(std::max(bits.size(), cid / 8 + 1));
        bits[cid / 8] |= static_cast<std::uint8_t>(0x80 >> cid % 8);
    };
    for (const std::uint16_t glyph : glyphs) {
        add(info.codeOfGlyph(glyph));
    }
    const std::size_t places = info.FS_GetFontType() == qmf::TRUETYPE_OUTLINES ? glyphCount(program) : 0;
    for (std::size_t cid = 0; cid < places; ++cid) {
        add(cid);
    }
    return bits;
}

}  // namespace

PDFSmartPtr<BaseFont> BaseFont::createFont(PDFDocument* document, const char16_t* family, int weight,
                                           bool italic, bool vertical, bool embed) {
    auto info = std::make_unique<qmf::CFS_FontInfo>();
    const int found = info->FS_CreateFont(family, weight, italic);
    PDFSmartPtr<BaseFont> font = fontFor(document, std::move(info), vertical, embed);
    if (font) {
        font->setSimulateBold(weight >= qmf::boldWeight &&
                              (found == qmf::ONLY_REGULAR || found == qmf::ONLY_ITALIC));
        font->setSimulateItalic(italic && (found == qmf::ONLY_REGULAR || found == qmf::ONLY_BOLD));
    }
    return font;
}

BaseFont::BaseFont(PDFDocument* document, std::unique_ptr<qmf::CFS_FontInfo> info, bool embed)
    : PDFDictionary("/Font"),
      info_(std::move(info)),
      document_(document),
      isStandard_(isBuiltin(info_->FS_GetPSName())),
      hasProgram_(embed && !isStandard_ && info_->mayEmbed()),
      baseFontName_("/") {
    if (hasProgram_) {
        baseFontName_ += createSubsetPrefix().data();
    }
    baseFontName_ += getPostscriptFontName().data();
}

BaseFont::~BaseFont() = default;

std::array<char, 100> BaseFont::getPostscriptFontName() const {
    std::array<char, 100> name{};
    info_->FS_GetPSName().copy(name.data(), name.size() - 1);
    return name;
}

std::array<char, 8> BaseFont::createSubsetPrefix() {
    std::array<std::byte, 6> random;
    if (!quillmark::randomBytes(random)) {
        throw Failure(Failure::WRITING, "No random bytes for the name of a font");
    }
    std::array<char, 8> prefix{};
    std::transform(random.begin(), random.end(), prefix.begin(),
                   [](std::byte byte) { return static_cast<char>('A' + std::to_integer<int>(byte) % 26); });
    prefix[random.size()] = '+';
    return prefix;
}

int BaseFont::widthOfCode(std::uint8_t code) const {
    const char32_t character = info_->characterOfCode(code);
    return info_->FS_QueryGlyphExists(character) ? info_->FS_GetCharWidth(character) : 0;
}

float BaseFont::ascentPoint(float size) const {
    return static_cast<float>(info_->FS_GetOutlineTextMetrics().ascent) * 0.001F * size;
}

std::array<float, 256> BaseFont::getWidths() const {
    std::array<float, 256> widths;
    for (std::size_t code = 0; code < widths.size(); ++code) {
        widths[code] = static_cast<float>(widthOfCode(static_cast<std::uint8_t>(code)));
    }
    return widths;
}

template <class T>
T& BaseFont::indirectAt(PDFDictionary& holder, const PDFName& key) {
    if (T* const known = entry<T>(&holder, key, document_)) {
        return *known;
    }
    const auto added = makeObject<T>();
    holder.put(key, document_->addObject(added.get()).get());
    return *added;
}

template PDFStream& BaseFont::indirectAt<PDFStream>(PDFDictionary& holder, const PDFName& key);

void BaseFont::fill(PDFStream& stream, std::span<const std::uint8_t> bytes) {
    const auto packed = packWithFlate(bytes);
    if (!packed) {
        throw Failure(Failure::WRITING, "A font can't be packed");
    }
    stream.setContent(reinterpret_cast<const char*>(packed->data()), static_cast<long>(packed->size()));
    stream.put("/Filter", new PDFName("/FlateDecode"));
}

void BaseFont::writeDescriptor(PDFDictionary& holder, const std::vector<std::uint16_t>& glyphs) {
    if (isStandard_) {
        return;
    }
    const std::vector<std::uint8_t> program =
        hasProgram_ ? info_->FS_GetTrueTypeEmbInfo(glyphs) : std::vector<std::uint8_t>();
    const qmf::FS_OUTLINETEXTMETRIC metrics = info_->FS_GetOutlineTextMetrics();
    auto& descriptor = indirectAt<PDFDictionary>(holder, "/FontDescriptor");
    putName(descriptor, "/Type", "/FontDescriptor");
    putName(descriptor, "/FontName", getBaseFontName());
    // Ghostscript, when it lacks the font, chooses a bold one only by this flag.
    const int bold = !hasProgram_ && info_->weight() >= qmf::boldWeight ? 1 << 18 : 0;
    descriptor.setValue("/Flags",
                        PDFCreatorPort(info_.get()).pfGetAttrs(getFontType() == COMPOSITE_FONT) | bold);
    putNumbers(descriptor, "/FontBBox",
               {static_cast<float>(metrics.xMin), static_cast<float>(metrics.yMin),
                static_cast<float>(metrics.xMax), static_cast<float>(metrics.yMax)});
    descriptor.setValue("/Ascent", metrics.ascent);
    descriptor.setValue("/CapHeight", metrics.ascent);
    descriptor.setValue("/Descent", metrics.descent);
    descriptor.setValue("/ItalicAngle", metrics.italicAngle);
    // Other viewers choose the weight of another font by this number: 80 is regular, 140 is bold.
    descriptor.setValue("/StemV", info_->weight() / 5);
    descriptor.setValue("/AvgWidth", metrics.averageWidth);
    descriptor.setValue("/MaxWidth", metrics.maximumWidth);
    if (!hasProgram_) {
        return;
    }
    const qmf::FontType type = info_->FS_GetFontType();
    auto& stream =
        indirectAt<PDFStream>(descriptor, type == qmf::TRUETYPE_OUTLINES ? "/FontFile2" : "/FontFile3");
    fill(stream, program);
    if (type == qmf::TRUETYPE_OUTLINES) {
        stream.put("/Length1", new PDFNumeric(static_cast<long>(program.size())));
    } else {
        stream.put("/Subtype", new PDFName(type == qmf::CFF_WITH_CIDS ? "/CIDFontType0C" : "/Type1C"));
    }
    if (getFontType() == COMPOSITE_FONT && archivePart(*document_) == 1) {
        fill(indirectAt<PDFStream>(descriptor, "/CIDSet"), cidSet(*info_, program, glyphs));
    }
}

}  // namespace PDF_Base
