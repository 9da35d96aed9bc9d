#include "pdfbase/fonts/compositeFont.h"

#include <unicode/normalizer2.h>
#include <unicode/uchar.h>

#include <algorithm>
#include <bit>
#include <utility>

#include "fonts/fontInfo.h"
#include "pdfbase/document/archiveMetadata.h"
#include "pdfbase/document/document.h"
#include "pdfbase/fonts/creatorPort.h"
#include "pdfbase/object/entries.h"
#include "platform/hexText.h"

namespace PDF_Base {

namespace {

bool isSurrogate(char32_t character) {
    return character >= 0xD800 && character <= 0xDFFF;
}

std::string hexadecimal(char16_t unit) {
    const unsigned char bytes[] = {static_cast<unsigned char>(unit >> 8),
                                   static_cast<unsigned char>(unit & 0xFF)};
    return quillmark::hexText(bytes, quillmark::HexCase::upper);
}

// Whether `character` is more common than the character `than`. One glyph may serve several characters, such
// as a blank and a no-break space. Text that people copy from the document should have the common character.
bool isMoreCommon(char32_t character, char32_t than) {
    UErrorCode error = U_ZERO_ERROR;
    const icu::Normalizer2* const forms = icu::Normalizer2::getNFKCInstance(error);
    const auto isPlain = [&](char32_t c) {
        return forms->isNormalized(icu::UnicodeString(static_cast<UChar32>(c)), error);
    };
    return U_SUCCESS(error) && isPlain(character) && !isPlain(than);
}

// Stands for no character. Viewers don't show it, and pdf.js leaves it out when people copy a text.
constexpr char16_t nothing = u'\u2060';

// Returns what the codes of a letter's glyphs stand for, in a text that people read from the left. Each glyph
// but the last gets one character.
std::vector<icu::UnicodeString> sharesOf(const icu::UnicodeString& letter, std::size_t glyphs) {
    std::vector<icu::UnicodeString> shares;
    for (int begin = 0; shares.size() < glyphs;) {
        int end = letter.length();
        if (shares.size() + 1 < glyphs) {
            for (end = begin; end < letter.length() && isJoiner(letter[end]);) {
                ++end;
            }
            end = letter.moveIndex32(end, 1);
        }
        icu::UnicodeString share(letter, begin, end - begin);
        while (!share.isEmpty() && isJoiner(share[share.length() - 1])) {
            share.truncate(share.length() - 1);  // otherwise pdf.js would leave out the letters, too
        }
        shares.push_back(share.isEmpty() ? icu::UnicodeString(nothing) : share);
        begin = end;
    }
    return shares;
}

// Returns what the codes of the glyphs of a piece stand for.
std::vector<icu::UnicodeString> textsOf(const std::vector<qmf::PlacedGlyph>& glyphs,
                                        const icu::UnicodeString& piece, bool isFromTheRight) {
    std::vector<icu::UnicodeString> texts;
    for (std::size_t next = 0; next < glyphs.size();) {
        const std::size_t first = next;
        const int begin = glyphs[first].character;
        while (next < glyphs.size() && glyphs[next].character == begin) {
            ++next;
        }
        const std::size_t behind =
            isFromTheRight ? first - 1 : next;  // belongs to the letter that people read next
        const int end = behind < glyphs.size() ? glyphs[behind].character : piece.length();
        icu::UnicodeString letter(piece, begin, end - begin);
        if (isFromTheRight) {
            // Viewers turn such a text around, character by character.
            texts.resize(next - 1, icu::UnicodeString(nothing));
            letter.reverse();
            if (first == 0 && (U_GET_GC_MASK(letter.char32At(0)) & U_GC_M_MASK) != 0) {
                // Without this mark of direction, pdftotext takes a sign at the end of a name for a part of
                // the text around the name, when that is written from the left.
                letter.insert(0, u'\u061C');
            }
            texts.push_back(letter);
        } else {
            const std::vector<icu::UnicodeString> shares = sharesOf(letter, next - first);
            texts.insert(texts.end(), shares.begin(), shares.end());
        }
    }
    // pdf.js doesn't see that a line or a word begins when the first code also stands for a mark.
    const icu::UnicodeString blank(u' ');
    for (std::size_t i = 0; !isFromTheRight && i + 1 < texts.size(); ++i) {
        const int second = texts[i].moveIndex32(0, 1);
        if ((i == 0 || texts[i - 1] == blank) && texts[i + 1] != blank && second < texts[i].length()) {
            texts[i + 1].insert(0, texts[i], second, texts[i].length() - second);
            texts[i].truncate(second);
        }
    }
    return texts;
}

}  // namespace

CJKFont::CJKFont(PDFDocument* document, std::unique_ptr<qmf::CFS_FontInfo> info, bool vertical, bool embed)
    : BaseFont(document, std::move(info), embed), isVertical_(vertical) {
    const PDFCreatorPort port(getCFS_FontInfo());
    const bool isFixed = getCFS_FontInfo()->FS_IsFixedWidthFont();
    const PF_CMapTypeE type = isFixed ? (vertical ? CMAP_FIXED_V : CMAP_FIXED_H)
                                      : (vertical ? CMAP_PROPORTIONAL_V : CMAP_PROPORTIONAL_H);
    cmapName_ = hasProgram() ? PDFCreatorPort::getCMap(type, LANGUAGE_WESTERN, CODING_IDENTITY)
                             : PDFCreatorPort::getCMap(type, port.getFontLan(), CODING_UNICODE);
    constexpr int newest = 8;
    if (pr_FindCmap(cmapName_.c_str(), newest, &cmap_) != 0) {
        cmapName_ = vertical ? IDENTITY_V : IDENTITY_H;
        pr_FindCmap(cmapName_.c_str(), newest, &cmap_);
    }
}

bool CJKFont::hasCharacter(char32_t character) const {
    const bool hasCode =
        hasProgram() || (character <= 0xFFFF && pr_FindCid(cmap_.id, static_cast<int>(character)) != 0);
    return hasCode && !isSurrogate(character) && getCFS_FontInfo()->FS_QueryGlyphExists(character);
}

bool CJKFont::charExists(char16_t unit) const {
    return isSurrogate(unit) ? hasProgram() : hasCharacter(unit);
}

int CJKFont::cidOf(char32_t character) const {
    constexpr int halfWidthBlank = 231;  // the blank's CID in the Japanese collection
    constexpr int ordinaryBlank = 1;
    const int cid = pr_FindCid(cmap_.id, static_cast<int>(character));
    const bool isHalfWidth =
        character == U' ' && cid == halfWidthBlank && std::string_view(cmap_.Ordering) == "Japan1";
    return isHalfWidth ? ordinaryBlank : cid;
}

// Returns the character at `position`, or a blank when the font can't show this character. Moves `position`
// to the next character.
char32_t CJKFont::shownCharacter(const icu::UnicodeString& text, int& position) const {
    const auto character = static_cast<char32_t>(text.char32At(position));
    position = text.moveIndex32(position, 1);
    return hasCharacter(character) ? character : U' ';
}

std::uint16_t CJKFont::glyphOf(char32_t character) const {
    const std::uint16_t vertical = isVertical_ && hasProgram() ? arranger().verticalGlyph(character) : 0;
    return vertical != 0 ? vertical : getCFS_FontInfo()->FS_GetTrueTypeGlyphIndex(character);
}

const qmf::GlyphArranger& CJKFont::arranger() const {
    if (!arranger_) {
        arranger_ = std::make_unique<qmf::GlyphArranger>(*getCFS_FontInfo());
    }
    return *arranger_;
}

PDFString CJKFont::convertToBytes(const icu::UnicodeString& text) {
    const qmf::CFS_FontInfo& info = *getCFS_FontInfo();
    std::u16string codes;
    for (int i = 0; i < text.length();) {
        const char32_t character = shownCharacter(text, i);
        const std::uint16_t glyph = glyphOf(character);
        const std::uint16_t code =
            hasProgram() ? info.codeOfGlyph(glyph) : static_cast<std::uint16_t>(character);
        const auto known = shown_.find(code);
        if (known == shown_.end()) {
            const int cid = hasProgram() ? code : cidOf(character);
            const int width =
                isVertical_ && hasProgram() ? arranger().widthOf(glyph) : info.FS_GetCharWidth(character);
            shown_.emplace(code, Shown{character, glyph, cid, width, {}});
        } else if (known->second.character != character &&
                   (glyphOf(known->second.character) != glyph ||
                    isMoreCommon(character, known->second.character))) {
            known->second.character = character;
            known->second.others.remove();
        }
        codes += static_cast<char16_t>(code);
    }
    // Without the last argument, a first code such as FEFF would be taken for a byte-order mark.
    return PDFString(codes.data(), static_cast<int>(codes.size()), std::endian::native == std::endian::big);
}

std::vector<qmf::PlacedGlyph> CJKFont::placedGlyphs(const icu::UnicodeString& piece) const {
    std::vector<qmf::PlacedGlyph> glyphs;
    if (hasProgram() && !isVertical_) {
        glyphs = arranger().arrange(piece);
    }
    const bool isComplete =
        std::ranges::none_of(glyphs, [](const qmf::PlacedGlyph& placed) { return placed.glyph == 0; });
    return isComplete ? std::move(glyphs) : std::vector<qmf::PlacedGlyph>();
}

// Returns the code of a glyph that stands for this text. The glyph's own code stands for the character that
// the font shows by it outside of such pieces.
std::uint16_t CJKFont::codeFor(std::uint16_t glyph, const icu::UnicodeString& text) {
    const qmf::CFS_FontInfo& info = *getCFS_FontInfo();
    const auto character = static_cast<char32_t>(text.char32At(0));
    const icu::UnicodeString others(text, text.moveIndex32(0, 1));
    std::uint16_t code = info.codeOfGlyph(glyph);
    // Archive files of the first kind list the font's codes. Fonts with CIDs have no others. There, several
    // texts share a code, and only /ActualText tells them apart.
    const bool hasFurtherCodes = info.FS_GetFontType() == qmf::TRUETYPE_OUTLINES &&
                                 archivePart(*getDocument()) != 1 &&
                                 arranger().glyphCount() + furtherCodes_.size() <= 0xFFFF;
    if (hasFurtherCodes && (!others.isEmpty() || info.FS_GetTrueTypeGlyphIndex(character) != glyph)) {
        const auto next = static_cast<std::uint16_t>(arranger().glyphCount() + furtherCodes_.size());
        code = furtherCodes_.try_emplace({glyph, text}, next).first->second;
    }
    shown_.try_emplace(code, Shown{character, glyph, code, arranger().widthOf(glyph), others});
    return code;
}

ArrangedText CJKFont::arrange(const icu::UnicodeString& piece) {
    const bool isFromTheRight = pieceAt(piece, 0).isFromTheRight;
    const std::vector<qmf::PlacedGlyph> glyphs = placedGlyphs(piece);
    const std::vector<icu::UnicodeString> texts = textsOf(glyphs, piece, isFromTheRight);
    ArrangedText arranged;
    for (std::size_t i = 0; i < glyphs.size(); ++i) {
        const bool isLast = i + 1 == glyphs.size() || glyphs[i + 1].character != glyphs[i].character;
        (isFromTheRight && !isLast ? arranged.signs : arranged.glyphs)
            .push_back({.code = codeFor(glyphs[i].glyph, texts[i]),
                        .width = arranger().widthOf(glyphs[i].glyph),
                        .x = glyphs[i].x,
                        .y = glyphs[i].y,
                        .letter = arranged.letters});
        arranged.letters += isLast ? 1 : 0;
        arranged.width = glyphs[i].end;
    }
    return arranged;
}

ArrangedText arrange(BaseFont& font, const icu::UnicodeString& piece) {
    auto* const composite = dynamic_cast<CJKFont*>(&font);
    return composite ? composite->arrange(piece) : ArrangedText();
}

std::vector<int> letterWidths(const BaseFont& font, const icu::UnicodeString& piece) {
    std::vector<int> widths(static_cast<std::size_t>(piece.length()));
    const auto* const composite = dynamic_cast<const CJKFont*>(&font);
    const std::vector<qmf::PlacedGlyph> glyphs =
        composite ? composite->placedGlyphs(piece) : std::vector<qmf::PlacedGlyph>();
    int position = 0;
    for (const qmf::PlacedGlyph& placed : glyphs) {
        widths[static_cast<std::size_t>(placed.character)] += placed.end - position;
        position = placed.end;
    }
    for (int i = 0; glyphs.empty() && i < piece.length(); i = piece.moveIndex32(i, 1)) {
        widths[static_cast<std::size_t>(i)] =
            static_cast<int>(font.getWidth(icu::UnicodeString(piece.char32At(i))));
    }
    return widths;
}

Reach reachOf(const BaseFont& font, const icu::UnicodeString& piece) {
    const auto* const composite = dynamic_cast<const CJKFont*>(&font);
    Reach reach;
    for (const qmf::PlacedGlyph& placed :
         composite ? composite->placedGlyphs(piece) : std::vector<qmf::PlacedGlyph>()) {
        reach.above = std::max(reach.above, placed.top);
        reach.below = std::max(reach.below, -placed.bottom);
    }
    return reach;
}

float CJKFont::getWidth(const icu::UnicodeString& text) const {
    int width = 0;
    for (int begin = 0; begin < text.length();) {
        const TextPiece piece = pieceAt(text, begin);
        const std::vector<qmf::PlacedGlyph> glyphs =
            piece.isArranged ? placedGlyphs(readable(text, begin, piece)) : std::vector<qmf::PlacedGlyph>();
        if (!glyphs.empty()) {
            width += glyphs.back().end;
            begin = piece.end;
        }
        while (begin < piece.end) {
            width += getCFS_FontInfo()->FS_GetCharWidth(shownCharacter(text, begin));
        }
    }
    return static_cast<float>(width);
}

void CJKFont::writeFont(const std::vector<Variant>& parameters) {
    icu::UnicodeString units;
    for (const int unit : *std::any_cast<std::vector<int>*>(parameters.at(0))) {
        units += static_cast<char16_t>(unit);
    }
    convertToBytes(units);

    if (!cidFont_) {
        cidFont_ = makeObject<PDFDictionary>("/Font");
    }
    writeCidFont(*cidFont_);
    if (!getValueOf("/DescendantFonts")) {
        const auto descendants = makeObject<PDFObjectArray>();
        appendTo(*descendants, getDocument()->addObject(cidFont_.get()).get());
        put("/DescendantFonts", descendants.get());
    }
    putName(*this, "/Subtype", "/Type0");
    putName(*this, "/BaseFont", getBaseFontName());
    writeEncoding();
    if (hasProgram()) {
        const std::string text = toUnicode();
        fill(indirectAt<PDFStream>(*this, "/ToUnicode"),
             {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()});
    }
}

PDFSmartPtr<PDFDictionary> CJKFont::collectionEntry() const {
    auto collection = makeObject<PDFDictionary>();
    collection->put("/Registry", new PDFString(cmap_.Registry));
    collection->put("/Ordering", new PDFString(cmap_.Ordering));
    collection->setValue("/Supplement", cmap_.Supplement);
    return collection;
}

void CJKFont::writeCidFont(PDFDictionary& font) {
    std::vector<std::uint16_t> glyphs;
    std::map<int, int> widths;
    for (const auto& [code, shown] : shown_) {
        glyphs.push_back(shown.glyph);
        widths[shown.cid] = shown.width;
    }
    writeDescriptor(font, glyphs);
    font.put("/CIDSystemInfo", collectionEntry().get());
    const bool isCff = getCFS_FontInfo()->FS_GetFontType() == qmf::CFF_WITH_CIDS;
    putName(font, "/Subtype", isCff ? "/CIDFontType0" : "/CIDFontType2");
    if (!furtherCodes_.empty()) {
        writeGlyphMap(font);
    } else if (hasProgram() && !isCff && archivePart(*getDocument()) != 0) {
        putName(font, "/CIDToGIDMap", "/Identity");  // the default value, which archive files must state
    }
    putName(font, "/BaseFont", getBaseFontName());
    font.setValue("/DW", 1000);
    font.put("/W", convertToHCIDMetrics(widths).get());
}

// Writes which glyph each code shows.
void CJKFont::writeGlyphMap(PDFDictionary& font) {
    std::vector<std::uint8_t> bytes((std::size_t{shown_.rbegin()->first} + 1) * 2);
    for (const auto& [code, shown] : shown_) {
        bytes[std::size_t{code} * 2] = static_cast<std::uint8_t>(shown.glyph >> 8);
        bytes[std::size_t{code} * 2 + 1] = static_cast<std::uint8_t>(shown.glyph & 0xFF);
    }
    fill(indirectAt<PDFStream>(font, "/CIDToGIDMap"), bytes);
}

PDFSmartPtr<PDFObjectArray> CJKFont::convertToHCIDMetrics(const std::map<int, int>& cidWidths) {
    if (cidWidths.empty()) {
        return nullptr;
    }
    const std::vector<std::pair<int, int>> entries(cidWidths.begin(), cidWidths.end());
    const auto isNext = [&entries](std::size_t i) {
        return i < entries.size() && entries[i].first == entries[i - 1].first + 1;
    };
    const auto isSame = [&](std::size_t i) {
        return isNext(i) && entries[i].second == entries[i - 1].second;
    };

    auto result = makeObject<PDFObjectArray>();
    for (std::size_t i = 0; i < entries.size(); ++i) {
        appendTo(*result, new PDFNumeric(entries[i].first));
        if (isSame(i + 1)) {  // first and last CID, and the width of all
            while (isSame(i + 1)) {
                ++i;
            }
            appendTo(*result, new PDFNumeric(entries[i].first));
            appendTo(*result, new PDFNumeric(entries[i].second));
            continue;
        }
        const auto widths = makeObject<PDFIntArray>();  // the first CID, and the width of each
        widths->elements.push_back(entries[i].second);
        while (isNext(i + 1) && !isSame(i + 2)) {
            widths->elements.push_back(entries[++i].second);
        }
        appendTo(*result, widths.get());
    }
    return result;
}

// Some viewers have no glyph for the half-width blank of Japanese fonts, and show a crossed box. So the text
// uses the ordinary blank instead. No predefined CMap has the ordinary blank together with the other
// half-width characters, so the font gets a CMap of its own.
void CJKFont::writeEncoding() {
    const auto blank = shown_.find(u' ');
    if (hasProgram() || blank == shown_.end() || blank->second.cid == pr_FindCid(cmap_.id, u' ')) {
        putName(*this, "/Encoding", "/" + cmapName_);
        return;
    }
    const std::string collection = std::string("/Registry (") + cmap_.Registry + ") /Ordering (" +
                                   cmap_.Ordering + ") /Supplement " + std::to_string(cmap_.Supplement);
    const std::string name = "/QuillMark-" + cmapName_;
    const std::string text =
        cmapText("/CIDSystemInfo << " + collection + " >> def\n/CMapName " + name +
                     " def\n/CMapType 1 def\n/WMode " + std::to_string(cmap_.WMode) + " def\n",
                 "cidchar", [](const Shown& shown) { return std::to_string(shown.cid); });
    auto& encoding = indirectAt<PDFStream>(*this, "/Encoding");
    fill(encoding, {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()});
    PDFDictionary& parameters = *encoding.getParam();
    putName(parameters, "/Type", "/CMap");
    putName(parameters, "/CMapName", name);
    parameters.setValue("/WMode", cmap_.WMode);
    parameters.put("/CIDSystemInfo", collectionEntry().get());
}

std::string CJKFont::toUnicode() const {
    return cmapText(
        "/CIDSystemInfo << /Registry (Adobe) /Ordering (UCS) /Supplement 0 >> def\n"
        "/CMapName /Adobe-Identity-UCS def\n"
        "/CMapType 2 def\n",
        "bfchar", [](const Shown& shown) {
            const icu::UnicodeString units =
                icu::UnicodeString(static_cast<UChar32>(shown.character)) + shown.others;
            std::string digits;
            for (int i = 0; i < units.length(); ++i) {
                digits += hexadecimal(units[i]);
            }
            return "<" + digits + ">";
        });
}

template <typename Target>
std::string CJKFont::cmapText(const std::string& start, const std::string& kind, Target targetOf) const {
    constexpr std::size_t mostInBlock = 100;  // the standard allows no more
    std::string text =
        "/CIDInit /ProcSet findresource begin\n"
        "12 dict begin\n"
        "begincmap\n" +
        start + "1 begincodespacerange\n<0000> <FFFF>\nendcodespacerange\n";
    std::size_t left = shown_.size();
    std::size_t leftInBlock = 0;
    for (const auto& [code, shown] : shown_) {
        if (leftInBlock == 0) {
            leftInBlock = std::min(left, mostInBlock);
            text += std::to_string(leftInBlock) + " begin" + kind + "\n";
        }
        text += "<" + hexadecimal(code) + "> " + targetOf(shown) + "\n";
        --left;
        if (--leftInBlock == 0) {
            text += "end" + kind + "\n";
        }
    }
    return text +
           "endcmap\n"
           "CMapName currentdict /CMap defineresource pop\n"
           "end\n"
           "end\n";
}

}  // namespace PDF_Base
