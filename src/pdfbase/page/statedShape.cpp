#include "pdfbase/page/statedShape.h"

#include <algorithm>
#include <cstddef>
#include <optional>
#include <string>
#include <string_view>

#include "pdfbase/object/entries.h"

namespace PDF_Base {

bool hasPlainShape(PDFDictionary& owner, PDFDocument* document) {
    constexpr struct {
        std::string_view key;
        std::size_t count;
    } shapes[] = {{"/BBox", 4}, {"/CropBox", 4}, {"/Matrix", 6}, {"/MediaBox", 4}};
    return std::ranges::all_of(shapes, [&](const auto& shape) {
        PDFObject* const value = followed(owner.getValueOf(PDFName(std::string(shape.key))), document);
        const auto numbers = isPresent(value) ? numbersIn(value, document) : std::nullopt;
        const bool mayMiss = shape.key != "/BBox" || nameOf(&owner, "/Subtype", document) != "/Form";
        return isPresent(value) ? numbers && numbers->size() == shape.count : mayMiss;
    });
}

}  // namespace PDF_Base
