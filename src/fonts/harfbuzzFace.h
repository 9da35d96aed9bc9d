#pragma once

// For the library's own sources.

#include <hb.h>

#include <stdexcept>

#include "fonts/faceSearch.h"
#include "platform/lateFunction.h"
#include "platform/owner.h"

namespace qmf {

QUILLMARK_LATE_FUNCTION(QUILLMARK_HARFBUZZ, hb_blob_create_from_file_or_fail);
QUILLMARK_LATE_FUNCTION(QUILLMARK_HARFBUZZ, hb_blob_destroy);
QUILLMARK_LATE_FUNCTION(QUILLMARK_HARFBUZZ, hb_face_create);
QUILLMARK_LATE_FUNCTION(QUILLMARK_HARFBUZZ, hb_face_destroy);

using HarfbuzzBlob = quillmark::Owner<hb_blob_t, hb_blob_destroy>;
using HarfbuzzFace = quillmark::Owner<hb_face_t, hb_face_destroy>;

// Opens the font file in HarfBuzz. Throws a std::runtime_error when it can't be read.
inline HarfbuzzFace openInHarfbuzz(const FaceFile& file) {
    const HarfbuzzBlob bytes(hb_blob_create_from_file_or_fail(file.path.c_str()));
    HarfbuzzFace face(bytes ? hb_face_create(bytes.get(), static_cast<unsigned>(file.index)) : nullptr);
    if (!face) {
        throw std::runtime_error("The font " + file.path + " can't be read");
    }
    return face;
}

}  // namespace qmf
