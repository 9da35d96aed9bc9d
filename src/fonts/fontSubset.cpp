#include "fonts/fontSubset.h"

#include <hb-subset.h>

#include <array>
#include <new>
#include <stdexcept>

#include "fonts/harfbuzzFace.h"

namespace qmf {

namespace {

QUILLMARK_LATE_FUNCTION(QUILLMARK_HARFBUZZ, hb_blob_get_data);
QUILLMARK_LATE_FUNCTION(QUILLMARK_HARFBUZZ, hb_face_reference_blob);
QUILLMARK_LATE_FUNCTION(QUILLMARK_HARFBUZZ, hb_face_reference_table);
QUILLMARK_LATE_FUNCTION(QUILLMARK_HARFBUZZ, hb_set_add);
QUILLMARK_LATE_FUNCTION(QUILLMARK_HARFBUZZ_SUBSET, hb_subset_input_create_or_fail);
QUILLMARK_LATE_FUNCTION(QUILLMARK_HARFBUZZ_SUBSET, hb_subset_input_destroy);
QUILLMARK_LATE_FUNCTION(QUILLMARK_HARFBUZZ_SUBSET, hb_subset_input_glyph_set);
QUILLMARK_LATE_FUNCTION(QUILLMARK_HARFBUZZ_SUBSET, hb_subset_input_set);
QUILLMARK_LATE_FUNCTION(QUILLMARK_HARFBUZZ_SUBSET, hb_subset_input_set_flags);
QUILLMARK_LATE_FUNCTION(QUILLMARK_HARFBUZZ_SUBSET, hb_subset_or_fail);

using Input = quillmark::Owner<hb_subset_input_t, hb_subset_input_destroy>;

// Tables that a PDF viewer doesn't need. The viewer uses only glyphs and widths: the document itself tells
// which character each code means.
constexpr std::array<hb_tag_t, 13> unusedTables = {
    HB_TAG('G', 'S', 'U', 'B'), HB_TAG('G', 'P', 'O', 'S'), HB_TAG('G', 'D', 'E', 'F'),
    HB_TAG('B', 'A', 'S', 'E'), HB_TAG('M', 'A', 'T', 'H'), HB_TAG('k', 'e', 'r', 'n'),
    HB_TAG('n', 'a', 'm', 'e'), HB_TAG('c', 'm', 'a', 'p'), HB_TAG('p', 'o', 's', 't'),
    HB_TAG('O', 'S', '/', '2'), HB_TAG('v', 'h', 'e', 'a'), HB_TAG('v', 'm', 't', 'x'),
    HB_TAG('V', 'O', 'R', 'G')};

}  // namespace

std::vector<std::uint8_t> makeSubset(const FaceFile& file, Outlines outlines,
                                     std::span<const std::uint16_t> glyphs) {
    const HarfbuzzFace face = openInHarfbuzz(file);
    const Input input(hb_subset_input_create_or_fail());
    if (!input) {
        throw std::bad_alloc();
    }
    for (const std::uint16_t glyph : glyphs) {
        hb_set_add(hb_subset_input_glyph_set(input.get()), hb_codepoint_t{glyph});
    }
    for (const hb_tag_t table : unusedTables) {
        hb_set_add(hb_subset_input_set(input.get(), HB_SUBSET_SETS_DROP_TABLE_TAG), table);
    }
    const bool isTrueType = outlines == Outlines::trueType;
    hb_subset_input_set_flags(input.get(),
                              static_cast<unsigned>(HB_SUBSET_FLAGS_NO_HINTING) |
                                  static_cast<unsigned>(HB_SUBSET_FLAGS_NOTDEF_OUTLINE) |
                                  (isTrueType ? static_cast<unsigned>(HB_SUBSET_FLAGS_RETAIN_GIDS) : 0U));
    const HarfbuzzFace subset(hb_subset_or_fail(face.get(), input.get()));
    const HarfbuzzBlob program(
        !subset      ? nullptr
        : isTrueType ? hb_face_reference_blob(subset.get())
                     : hb_face_reference_table(subset.get(), hb_tag_t{HB_TAG('C', 'F', 'F', ' ')}));
    unsigned length = 0;
    const char* const data = program ? hb_blob_get_data(program.get(), &length) : nullptr;
    if (!data || length == 0) {
        throw std::runtime_error("The font " + file.path + " can't be embedded");
    }
    return {data, data + length};
}

}  // namespace qmf
