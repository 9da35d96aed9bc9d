#include "editing/annot/baseEntries.h"

#include <algorithm>
#include <cmath>

#include "editing/annot/borders.h"
#include "pdfbase/annotations/turnedAnnotation.h"
#include "pdfbase/object/entries.h"

namespace PDF_Base {

using namespace PdfCommon;

namespace {

std::optional<std::array<float, 3>> colorOf(const PDFAnnotation& annotation) {
    const auto numbers = numbersOf(annotation.getAnnotDictionary().get(), "/C", annotation.getDoc());
    if (!numbers) {
        return std::nullopt;
    }
    const std::vector<float>& c = *numbers;
    switch (c.size()) {
        case 1:
            return std::array{c[0], c[0], c[0]};
        case 3:
            return std::array{c[0], c[1], c[2]};
        case 4: {
            const auto mixed = [&c](std::size_t i) { return 1 - std::min(1.0F, c[i] + c[3]); };
            return std::array{mixed(0), mixed(1), mixed(2)};
        }
        default:
            return std::nullopt;
    }
}

// Whether nobody would see a picture in the rectangle. Office programs export notes that are 0.05 points
// wide: without a picture, viewers show an icon of their own there.
bool isTooNarrow(const RectangleAnnot& rectangle) {
    return std::abs(rectangle.right - rectangle.left) < 1;
}

// The rectangle with the height that a picture of this size demands, whatever height the caller gave. Callers
// rely on it. The upper left corner and the width stay. A rectangle that is too narrow gets the width of the
// picture.
RectangleAnnot withProportions(RectangleAnnot rectangle, float pictureWidth, float pictureHeight) {
    if (pictureWidth <= 0 || pictureHeight <= 0) {
        return rectangle;
    }
    if (isTooNarrow(rectangle)) {
        rectangle.right = rectangle.left + pictureWidth;
    }
    const float width = std::abs(rectangle.right - rectangle.left);
    rectangle.bottom = rectangle.top - width * pictureHeight / pictureWidth;
    return rectangle;
}

// Turns the rectangle around the origin, counterclockwise by a multiple of 90 degrees.
RectangleAnnot turned(RectangleAnnot rectangle, int degrees) {
    for (; degrees > 0; degrees -= 90) {
        rectangle = {-rectangle.top, rectangle.right, -rectangle.bottom, rectangle.left};
    }
    return rectangle;
}

// The rectangle for another picture, which becomes as wide as the old one, and is placed as if both stood
// upright. When it would grow over the edge of the page, it becomes smaller.
RectangleAnnot withOtherPicture(const RectangleAnnot& rectangle, const PictureChange& picture,
                                const PageGeometry& geometry) {
    const int toUpright = 360 - picture.turn;
    const auto width = static_cast<float>(geometry.width()), height = static_cast<float>(geometry.height());
    const RectangleAnnot old = turned(rectangle, toUpright);
    const float lowest = std::min(old.bottom, turned({0, height, width, 0}, toUpright).bottom);
    RectangleAnnot place = withProportions(old, picture.width, picture.height);
    if (place.bottom < lowest && lowest < place.top) {
        place.right = place.left + (place.top - lowest) * picture.width / picture.height;
        place.bottom = lowest;
    }
    return turned(place, picture.turn);
}

bool hasSameSize(const RectangleAnnot& one, const RectangleAnnot& other) {
    constexpr float tolerance = 0.001F;
    return std::abs((one.right - one.left) - (other.right - other.left)) < tolerance &&
           std::abs((one.top - one.bottom) - (other.top - other.bottom)) < tolerance;
}

void writeRectangle(PDFAnnotation& annotation, const PageGeometry& geometry, const RectangleAnnot& rectangle,
                    PageGeometry::Placement placement) {
    const RectangleAnnot box = geometry.toPage(rectangle, placement);
    annotation.setRect(box.left, box.bottom, box.right, box.top);
    if (annotation.getAnnotDictionary()->getValueOf("/QuadPoints")) {
        PDFAnnotation::AnnotsType type = ANNOT_OTHER;
        annotation.getSubtype(type);
        if (type == ANNOT_LINK) {
            annotation.setValue("/QuadPoints", nullptr, true);
        }
    }
}

bool isGiven(const AnnotBaseData& data, std::uint32_t bit) {
    return (data.mask & bit) != 0;
}

// Clears style, width and dashes when the mask says that no border is given.
AnnotBaseData withPlainBorder(AnnotBaseData data) {
    if (!isGiven(data, AnnotBaseData::BORDER_DICTIONARY | AnnotBaseData::BORDER_ARRAY)) {
        data.borderStyle = BORDER_STYLE_NONE;
        data.borderWidth = 0;
        data.dashValues.clear();
    }
    return data;
}

}  // namespace

RectangleAnnot readRectangle(const PDFAnnotation& annotation, const PageGeometry& geometry,
                             PageGeometry::Placement placement) {
    const auto box = numbersOf(annotation.getAnnotDictionary().get(), "/Rect", annotation.getDoc());
    if (!box || box->size() != 4 ||
        !std::all_of(box->begin(), box->end(), [](float number) { return std::isfinite(number); })) {
        return {};
    }
    return geometry.toReader(RectangleAnnot{(*box)[0], (*box)[3], (*box)[2], (*box)[1]}, placement);
}

AnnotBaseData readBase(const PDFAnnotation& annotation, const PageGeometry& geometry) {
    AnnotBaseData data;
    annotation.getSubtype(data.type);
    data.flags = 0;
    annotation.getF(data.flags);
    data.rect = readRectangle(annotation, geometry, placementOf(data.type, data.flags));
    if (const auto color = colorOf(annotation)) {
        data.color = *color;
        data.mask |= AnnotBaseData::COLOR;
    }
    readBorder(annotation, data);
    annotation.getMDate(data.modDate);
    if (data.modDate != DateDic()) {
        data.mask |= AnnotBaseData::CHANGE_DATE;
    }
    data.contents = annotation.getContents();
    return data;
}

void writeBase(PDFAnnotation& annotation, const PageGeometry& geometry, const AnnotBaseData& given,
               bool isNew, const PictureChange& picture) {
    const AnnotBaseData wanted = withPlainBorder(given);
    const AnnotBaseData before = readBase(annotation, geometry);
    PDFDictionary& dictionary = *annotation.getAnnotDictionary();
    if (isNew) {
        annotation.setType();
        annotation.setSubtype(wanted.type);
    }

    const PageGeometry::Placement placement = placementOf(wanted.type, wanted.flags);
    RectangleAnnot place = wanted.rect;
    if (isNew || !hasSameSize(wanted.rect, before.rect)) {
        const bool isOnItsSide = picture.turn % 180 != 0;
        place = withProportions(place, isOnItsSide ? picture.height : picture.width,
                                isOnItsSide ? picture.width : picture.height);
    } else if (picture.isOther || (picture.isDrawn && isTooNarrow(wanted.rect))) {
        place = withOtherPicture(place, picture, geometry);
    }
    if (isNew || place != before.rect || placement != placementOf(before.type, before.flags)) {
        writeRectangle(annotation, geometry, place, placement);
    }
    if (wanted.flags != before.flags) {
        dictionary.put("/F", wanted.flags != 0 ? new PDFNumeric(static_cast<long>(wanted.flags)) : nullptr);
    }

    const bool hasColor = isGiven(wanted, AnnotBaseData::COLOR);
    if (hasColor != isGiven(before, AnnotBaseData::COLOR) || (hasColor && wanted.color != before.color)) {
        if (hasColor) {
            annotation.setColor(wanted.color[0], wanted.color[1], wanted.color[2]);
        } else {
            dictionary.remove("/C");
        }
    }
    if (!hasSameBorder(wanted, before) || (isNew && wanted.type == ANNOT_LINK)) {
        writeBorder(annotation, wanted);
    }
    const bool hasDate = isGiven(wanted, AnnotBaseData::CHANGE_DATE);
    if (hasDate && wanted.modDate != before.modDate) {
        annotation.setMDate(wanted.modDate);
    } else if (!hasDate && isGiven(before, AnnotBaseData::CHANGE_DATE)) {
        dictionary.remove("/M");
    }
    if (wanted.contents != before.contents) {
        annotation.setContents(wanted.contents);
        dictionary.remove("/RC");  // this entry repeats the old text, with its fonts
    }
}

}  // namespace PDF_Base
