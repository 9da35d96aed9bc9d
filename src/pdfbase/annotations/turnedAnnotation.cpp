/*
 * Keeps annotations at their place when their page is turned. turnWithPage() gets the old and the
 * new geometry of the page, and leaves alone what placementOf() counts as turning with the page.
 * For the others it finds the part of the page where the reader saw them. Then it either centres a
 * note there or has turnPictures() turn the pictures, and at last writes the rectangle and the
 * flags. Pictures aren't redrawn: turnedForm() wraps each in a new form whose matrix does the
 * turn.
 */
#include "pdfbase/annotations/turnedAnnotation.h"

#include <algorithm>
#include <cmath>

#include "pdfbase/document/document.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/stream.h"

namespace PDF_Base {

namespace {

// The bit of /F that PDF calls NoRotate.
constexpr unsigned noRotate = 16;

// The fallback also sets the expected length. A /Matrix with five numbers is replaced as a whole,
// so callers can use every index without a check.
std::vector<float> numbersOr(PDFDictionary* dictionary, const char* key, PDFDocument* document,
                             const std::vector<float>& fallback) {
    const auto numbers = numbersOf(dictionary, key, document);
    return numbers && numbers->size() == fallback.size() ? *numbers : fallback;
}

std::vector<float> matrixOf(const PDFStream& form, PDFDocument* document) {
    return numbersOr(form.getParam(), "/Matrix", document, {1, 0, 0, 1, 0, 0});
}

// The rectangle around the form's box after the form's matrix was applied.
std::array<float, 4> movedBox(const PDFStream& form, PDFDocument* document) {
    const std::vector<float> box = numbersOr(form.getParam(), "/BBox", document, {0, 0, 0, 0});
    const std::vector<float> matrix = matrixOf(form, document);
    std::array<float, 4> moved = {};
    // A matrix a b c d e f moves x to a*x + c*y + e, and y to b*x + d*y + f. The terms for x and y
    // don't depend on each other, so the sum of their least values is the lower edge, and the sum
    // of their greatest the upper. For example, the box 0 0 100 50 with the matrix 0 1 -1 0 0 0
    // becomes -50 0 0 100.
    for (const std::size_t axis : {0, 1}) {
        const auto [fromLeft, fromRight] = std::minmax({matrix[axis] * box[0], matrix[axis] * box[2]});
        const auto [fromBottom, fromTop] =
            std::minmax({matrix[2 + axis] * box[1], matrix[2 + axis] * box[3]});
        moved[axis] = fromLeft + fromBottom + matrix[4 + axis];
        moved[2 + axis] = fromRight + fromTop + matrix[4 + axis];
    }
    return moved;
}

// Makes a form that shows the given form turned.
PDFSmartPtr<PDFIndirect> turnedForm(PDFObject& reference, const PDFStream& form, PDFDocument& document,
                                    int degrees) {
    const auto entries = makeObject<PDFDictionary>("/XObject");
    putName(*entries, "/Subtype", "/Form");
    // The old form is drawn with its own matrix inside the new one, so the new box has to enclose
    // the moved box, not the old /BBox.
    putNumbers(*entries, "/BBox", movedBox(form, &document));
    // `degrees` must be 0, 90, 180 or 270; another value would give a matrix of zeros. A quarter
    // turn gives 0 1 -1 0, exactly and without rounding. The matrix needs no shift, because
    // viewers fit the turned box into /Rect.
    const auto cosine = static_cast<float>(degrees == 0 ? 1 : degrees == 180 ? -1 : 0);
    const auto sine = static_cast<float>(degrees == 90 ? 1 : degrees == 270 ? -1 : 0);
    putNumbers(*entries, "/Matrix", {cosine, sine, -sine, cosine, 0, 0});
    neededEntry(neededEntry(*entries, "/Resources", &document), "/XObject", &document)
        .put("/Turned", reference.clone(true).get());
    constexpr std::string_view content = "/Turned Do";
    return document.addObject(
        makeObject<PDFStream>(entries.get(), content.data(), static_cast<long>(content.size())).get());
}

// A copy of /AP with all pictures turned. When `hasStates` is true, an entry may also be a dictionary that
// has a picture for each state.
PDFSmartPtr<PDFDictionary> turned(PDFDictionary& pictures, PDFDocument& document, int degrees,
                                  bool hasStates) {
    const auto result = makeObject<PDFDictionary>();
    for (const auto& [name, value] : pictures.entries()) {
        PDFObject* const picture = followed(value.get(), &document);
        auto* const states = hasStates ? objectAs<PDFDictionary>(picture) : nullptr;
        if (const auto* const form = objectAs<PDFStream>(picture)) {
            // `value`, not the object it leads to, goes into the new form, so that the old picture
            // is shared instead of copied.
            result->put(name, turnedForm(*value, *form, document, degrees).get());
        } else if (states) {
            // Passing false ends the descent after one level, however deeply a file nests its
            // dictionaries.
            result->put(name, turned(*states, document, degrees, false).get());
        } else {
            result->put(name, value->clone(true).get());
        }
    }
    return result;
}

}  // namespace

PageGeometry::Placement placementOf(PdfCommon::AnnotsType type, unsigned flags) {
    const bool isUpright =
        type == PdfCommon::ANNOT_TEXT || (type != PdfCommon::ANNOT_LINK && (flags & noRotate));
    return isUpright ? PageGeometry::UPRIGHT : PageGeometry::TURNING;
}

unsigned flagsOnTurnedPage(PdfCommon::AnnotsType type, unsigned flags) {
    if (type == PdfCommon::ANNOT_TEXT) {
        return flags | noRotate;
    }
    const bool hasOwnPicture = type == PdfCommon::ANNOT_STAMP || type == PdfCommon::ANNOT_FILE_ATTACHMENT;
    // The pictures of these two kinds are turned instead, and viewers that obey the flag would
    // turn them once more. For example, a stamp with the flags 20 keeps 4.
    return hasOwnPicture ? flags & ~noRotate : flags;
}

std::optional<int> turnOfPicture(const PDFAnnotation& annotation) {
    PDFDocument* const document = annotation.getDoc();
    auto* const pictures = entry<PDFDictionary>(annotation.getAnnotDictionary().get(), "/AP", document);
    const auto* const form = entry<PDFStream>(pictures, "/N", document);
    if (!form) {
        return std::nullopt;
    }
    const std::vector<float> matrix = matrixOf(*form, document);
    // The first two numbers are the cosine and the sine of the turn, times a scale. The one with
    // the greater size decides, so scaled or slightly slanted pictures count as the nearest
    // quarter turn. 0 1 -1 0 gives 90.
    if (std::abs(matrix[0]) >= std::abs(matrix[1])) {
        return matrix[0] < 0 ? 180 : 0;
    }
    return matrix[1] < 0 ? 270 : 90;
}

void turnPictures(const PDFAnnotation& annotation, int degrees) {
    PDFDocument* const document = annotation.getDoc();
    PDFDictionary& entries = *annotation.getAnnotDictionary();
    auto* const pictures = entry<PDFDictionary>(&entries, "/AP", document);
    // Brings negative and large angles into the range from 0 to 359: -90 becomes 270, and 450
    // becomes 90. Full turns leave /AP as it is, without needless wrappers.
    const int turn = (degrees % 360 + 360) % 360;
    if (pictures && turn != 0) {
        entries.put("/AP", turned(*pictures, *document, turn, true).get());
    }
}

void turnWithPage(PDFAnnotation& annotation, const PageGeometry& before, const PageGeometry& after) {
    PdfCommon::AnnotsType type = PdfCommon::ANNOT_OTHER;
    annotation.getSubtype(type);
    unsigned flags = 0;
    annotation.getF(flags);
    PDFDictionary& entries = *annotation.getAnnotDictionary();
    const auto box = numbersOf(&entries, "/Rect", annotation.getDoc());
    // What turns with the page needs no change, since /Rect is in the coordinates of the page.
    if (placementOf(type, flags) == PageGeometry::TURNING || !box || box->size() != 4) {
        return;
    }
    // `seen` is the place where the reader saw the annotation before the turn. `place` is the part of the
    // page that lies there.
    const RectangleAnnot seen =
        before.toReader({(*box)[0], (*box)[3], (*box)[2], (*box)[1]}, PageGeometry::UPRIGHT);
    RectangleAnnot place = before.toPage(seen, PageGeometry::TURNING);
    // A note keeps its size for the reader and is centred on the same spot of the page. If it was
    // 20 wide and 10 high, and its place now appears from 100 to 110 across and 200 to 220 up, the
    // note gets 95 to 115 and 205 to 215.
    if (type == PdfCommon::ANNOT_TEXT) {
        const RectangleAnnot turned = after.toReader(place, PageGeometry::TURNING);
        const float width = seen.right - seen.left;
        const float height = seen.top - seen.bottom;
        const float left = (turned.left + turned.right - width) / 2;
        const float top = (turned.top + turned.bottom + height) / 2;
        place = after.toPage({left, top, left + width, top - height}, PageGeometry::UPRIGHT);
    } else {
        // The old rotation is the right angle here, because the reader saw the picture upright on
        // the page as it was before.
        turnPictures(annotation, before.rotation());
    }
    annotation.setRect(place.left, place.bottom, place.right, place.top);
    if (const unsigned wanted = flagsOnTurnedPage(type, flags); wanted != flags) {
        setNumber(entries, "/F", static_cast<int>(wanted));
    }
}

}  // namespace PDF_Base
