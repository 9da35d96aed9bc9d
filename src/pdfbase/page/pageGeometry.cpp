#include "pdfbase/page/pageGeometry.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

#include "pdfbase/page/page.h"

namespace PDF_Base {

namespace {

struct Area {
    double left, bottom, right, top;

    double width() const { return right - left; }
    double height() const { return top - bottom; }
    bool isEmpty() const { return !(width() > 0 && height() > 0); }
};

std::optional<Area> areaOf(PDFPage& page, PDFPage::PAGE_BOX_NAME name) {
    PDFRect box(0, 0, 0, 0);
    if (!page.getBox(name, box) || !std::all_of(box.elements.begin(), box.elements.end(),
                                                [](float number) { return std::isfinite(number); })) {
        return std::nullopt;
    }
    const auto [left, right] = std::minmax({box.elements[0], box.elements[2]});
    const auto [bottom, top] = std::minmax({box.elements[1], box.elements[3]});
    const Area area = {left, bottom, right, top};
    return area.isEmpty() ? std::nullopt : std::optional(area);
}

std::optional<Area> visibleArea(PDFPage& page) {
    const std::optional<Area> media = areaOf(page, PDFPage::MEDIA_BOX);
    const std::optional<Area> crop = areaOf(page, PDFPage::CROP_BOX);
    if (!media || !crop) {
        return media ? media : crop;
    }
    const Area common = {std::max(media->left, crop->left), std::max(media->bottom, crop->bottom),
                         std::min(media->right, crop->right), std::min(media->top, crop->top)};
    return common.isEmpty() ? media : common;
}

PointAnnot transformed(const PageGeometry::Matrix& m, const PointAnnot& point) {
    return {static_cast<float>(m[0] * point.x + m[2] * point.y + m[4]),
            static_cast<float>(m[1] * point.x + m[3] * point.y + m[5])};
}

RectangleAnnot transformed(const PageGeometry::Matrix& m, const RectangleAnnot& rectangle,
                           PageGeometry::Placement placement) {
    const auto [left, right] = std::minmax(rectangle.left, rectangle.right);
    const auto [bottom, top] = std::minmax(rectangle.bottom, rectangle.top);
    const PointAnnot first = transformed(m, PointAnnot{left, top});
    if (placement == PageGeometry::UPRIGHT) {
        return {first.x, first.y, first.x + (right - left), first.y - (top - bottom)};
    }
    const PointAnnot second = transformed(m, PointAnnot{right, bottom});
    return {std::min(first.x, second.x), std::max(first.y, second.y), std::max(first.x, second.x),
            std::min(first.y, second.y)};
}

}  // namespace

PageGeometry::PageGeometry(PDFPage* page) {
    const std::optional<Area> area = page ? visibleArea(*page) : std::nullopt;
    if (!area) {
        return;
    }
    const auto* const rotate = page->getRotation();
    const long angle = rotate ? rotate->getInt() % 360 : 0;
    rotation_ = angle % 90 == 0 ? static_cast<int>((angle + 360) % 360) : 0;

    width_ = area->width();
    height_ = area->height();
    switch (rotation_) {
        case 90:
            matrix_ = {0, 1, -1, 0, area->right, area->bottom};
            break;
        case 180:
            matrix_ = {-1, 0, 0, -1, area->right, area->top};
            break;
        case 270:
            matrix_ = {0, -1, 1, 0, area->left, area->top};
            break;
        default:
            matrix_ = {1, 0, 0, 1, area->left, area->bottom};
    }
    if (rotation_ % 180 != 0) {
        std::swap(width_, height_);
    }
}

PageGeometry::Matrix PageGeometry::toReaderMatrix() const {
    const auto& [a, b, c, d, x, y] = matrix_;
    return {a, c, b, d, 0 - (a * x + b * y), 0 - (c * x + d * y)};  // the transpose is the inverse
}

PointAnnot PageGeometry::toPage(const PointAnnot& reader) const {
    return transformed(matrix_, reader);
}
PointAnnot PageGeometry::toReader(const PointAnnot& page) const {
    return transformed(toReaderMatrix(), page);
}
RectangleAnnot PageGeometry::toPage(const RectangleAnnot& reader, Placement placement) const {
    return transformed(matrix_, reader, placement);
}
RectangleAnnot PageGeometry::toReader(const RectangleAnnot& page, Placement placement) const {
    return transformed(toReaderMatrix(), page, placement);
}

}  // namespace PDF_Base
