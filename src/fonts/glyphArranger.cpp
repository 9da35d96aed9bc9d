#include "fonts/glyphArranger.h"

#include <cmath>
#include <span>

#include "fonts/fontInfo.h"
#include "fonts/harfbuzzFace.h"
#include "fonts/installedFace.h"

namespace qmf {

namespace {

QUILLMARK_LATE_FUNCTION(QUILLMARK_HARFBUZZ, hb_buffer_add_utf16);
QUILLMARK_LATE_FUNCTION(QUILLMARK_HARFBUZZ, hb_buffer_create);
QUILLMARK_LATE_FUNCTION(QUILLMARK_HARFBUZZ, hb_buffer_destroy);
QUILLMARK_LATE_FUNCTION(QUILLMARK_HARFBUZZ, hb_buffer_get_glyph_infos);
QUILLMARK_LATE_FUNCTION(QUILLMARK_HARFBUZZ, hb_buffer_get_glyph_positions);
QUILLMARK_LATE_FUNCTION(QUILLMARK_HARFBUZZ, hb_buffer_guess_segment_properties);
QUILLMARK_LATE_FUNCTION(QUILLMARK_HARFBUZZ, hb_buffer_reset);
QUILLMARK_LATE_FUNCTION(QUILLMARK_HARFBUZZ, hb_buffer_set_direction);
QUILLMARK_LATE_FUNCTION(QUILLMARK_HARFBUZZ, hb_buffer_set_flags);
QUILLMARK_LATE_FUNCTION(QUILLMARK_HARFBUZZ, hb_buffer_set_language);
QUILLMARK_LATE_FUNCTION(QUILLMARK_HARFBUZZ, hb_face_get_upem);
QUILLMARK_LATE_FUNCTION(QUILLMARK_HARFBUZZ, hb_font_create);
QUILLMARK_LATE_FUNCTION(QUILLMARK_HARFBUZZ, hb_font_destroy);
QUILLMARK_LATE_FUNCTION(QUILLMARK_HARFBUZZ, hb_font_get_glyph_extents);
QUILLMARK_LATE_FUNCTION(QUILLMARK_HARFBUZZ, hb_language_from_string);
QUILLMARK_LATE_FUNCTION(QUILLMARK_HARFBUZZ, hb_shape);

}  // namespace

struct GlyphArranger::Handles {
    quillmark::Owner<hb_font_t, hb_font_destroy> font;
    quillmark::Owner<hb_buffer_t, hb_buffer_destroy> buffer;
    double unitsPerEm = 1000;

    // Returns the glyphs of the text. They stay in the buffer until the next call. Without a direction, that
    // of the text's script is used.
    std::span<const hb_glyph_info_t> shape(const icu::UnicodeString& text, hb_direction_t direction) const {
        hb_buffer_reset(buffer.get());
        hb_buffer_add_utf16(buffer.get(), reinterpret_cast<const std::uint16_t*>(text.getBuffer()),
                            text.length(), 0U, text.length());
        hb_buffer_set_direction(buffer.get(), direction);
        // Otherwise HarfBuzz would take the language of the process, and a text would look different on
        // another server.
        hb_buffer_set_language(buffer.get(), hb_language_from_string("und", -1));
        hb_buffer_guess_segment_properties(buffer.get());
        hb_buffer_set_flags(buffer.get(),
                            static_cast<hb_buffer_flags_t>(HB_BUFFER_FLAG_BOT | HB_BUFFER_FLAG_EOT |
                                                           HB_BUFFER_FLAG_REMOVE_DEFAULT_IGNORABLES |
                                                           HB_BUFFER_FLAG_DO_NOT_INSERT_DOTTED_CIRCLE));
        hb_shape(font.get(), buffer.get(), nullptr, 0U);
        unsigned count = 0;
        const hb_glyph_info_t* const glyphs = hb_buffer_get_glyph_infos(buffer.get(), &count);
        return {glyphs, count};
    }

    int thousandths(int units) const { return static_cast<int>(std::lround(units * 1000 / unitsPerEm)); }
};

GlyphArranger::GlyphArranger(const CFS_FontInfo& font)
    : face_(*font.face_), handles_(std::make_unique<Handles>()) {
    const HarfbuzzFace face = openInHarfbuzz(face_.file());
    handles_->font.reset(hb_font_create(face.get()));
    handles_->buffer.reset(hb_buffer_create());
    handles_->unitsPerEm = hb_face_get_upem(face.get());
}

GlyphArranger::~GlyphArranger() = default;

std::vector<PlacedGlyph> GlyphArranger::arrange(const icu::UnicodeString& letters) const {
    const std::span glyphs = handles_->shape(letters, HB_DIRECTION_INVALID);
    unsigned count = 0;
    const hb_glyph_position_t* const places = hb_buffer_get_glyph_positions(handles_->buffer.get(), &count);
    std::vector<PlacedGlyph> result;
    int position = 0;
    for (std::size_t i = 0; i < glyphs.size(); ++i) {
        const int x = handles_->thousandths(position + places[i].x_offset);
        position += places[i].x_advance;
        hb_glyph_extents_t ink{};  // stays empty when the font doesn't tell it
        hb_font_get_glyph_extents(handles_->font.get(), glyphs[i].codepoint, &ink);
        const int top = places[i].y_offset + ink.y_bearing;
        result.push_back({.glyph = static_cast<std::uint16_t>(glyphs[i].codepoint),
                          .character = static_cast<int>(glyphs[i].cluster),
                          .x = x,
                          .y = handles_->thousandths(places[i].y_offset),
                          .end = handles_->thousandths(position),
                          .top = handles_->thousandths(top),
                          .bottom = handles_->thousandths(top + ink.height)});
    }
    return result;
}

std::uint16_t GlyphArranger::verticalGlyph(char32_t character) const {
    const std::span glyphs =
        handles_->shape(icu::UnicodeString(static_cast<UChar32>(character)), HB_DIRECTION_TTB);
    return glyphs.size() == 1 ? static_cast<std::uint16_t>(glyphs[0].codepoint) : std::uint16_t{0};
}

int GlyphArranger::glyphCount() const {
    return face_.glyphCount();
}

int GlyphArranger::widthOf(std::uint16_t glyph) const {
    return face_.widthOf(glyph);
}

}  // namespace qmf
