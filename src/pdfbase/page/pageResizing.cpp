// A page changes its size together with everything that is placed in its coordinates: contents, annotations,
// and the destinations of links and bookmarks all over the document. A destination may serve many of these.

#include <array>
#include <charconv>
#include <cmath>
#include <set>
#include <string>

#include "pdfbase/annotations/annotation.h"
#include "pdfbase/document/documentState.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/outlines/outlineItem.h"

namespace PDF_Base {

namespace {

constexpr unsigned noZoom = 8;
constexpr unsigned noRotate = 16;

void clearFlag(const PDFAnnotation& annotation, unsigned flag) {
    unsigned flags = 0;
    annotation.getF(flags);
    if (flags & flag) {
        setNumber(*annotation.getAnnotDictionary(), "/F", static_cast<int>(flags & ~flag));
    }
}

// The kinds of destinations, and for each of their operands whether it is horizontal, vertical or neither.
struct DestinationAxes {
    const char* kind;
    std::string_view axes;
};
constexpr DestinationAxes destinationAxes[] = {{"/XYZ", "xy-"}, {"/Fit", ""},      {"/FitH", "y"},
                                               {"/FitV", "x"},  {"/FitR", "xyxy"}, {"/FitB", ""},
                                               {"/FitBH", "y"}, {"/FitBV", "x"}};

std::string sixDecimals(float value) {
    std::array<char, 64> text;
    const auto end =
        std::to_chars(text.data(), text.data() + text.size(), value, std::chars_format::fixed, 6);
    return {text.data(), end.ptr};
}

// Puts the corners in the usual order.
void sortCorners(PDFRect& box) {
    for (const std::size_t side : {0U, 1U}) {
        if (box.elements[side] > box.elements[side + 2]) {
            std::swap(box.elements[side], box.elements[side + 2]);
        }
    }
}

}  // namespace

// Scales destinations on one page, each array once.
class PDFPage::DestinationScaling {
public:
    DestinationScaling(const PDFPage& page, float horizontal, float vertical)
        : page_(objectAs<PDFIndirect>(page.getPageIndObj())), horizontal_(horizontal), vertical_(vertical) {}

    void scale(PDFObjectArray* destination) {
        auto* const target = destination && !destination->elements.empty()
                                 ? objectAs<PDFIndirect>(destination->elements[0].get())
                                 : nullptr;
        if (!page_ || !target || target->getNumber() != page_->getNumber() ||
            destination->elements.size() < 2 || !done_.insert(destination).second) {
            return;
        }
        const auto* const kind = followed<PDFName>(destination->elements[1].get());
        for (const DestinationAxes& known : destinationAxes) {
            if (kind && *kind == known.kind) {
                scaleOperands(*destination, known.axes);
            }
        }
    }

    void scale(const PDFAnnotation& link) {
        PDFAnnotation::AnnotsType type = PDFAnnotation::ANNOT_OTHER;
        link.getSubtype(type);
        if (type == PDFAnnotation::ANNOT_LINK) {
            PDFSmartPtr<PDFObjectArray> destination;
            link.getDestArr(destination);
            scale(destination.get());
        }
    }

private:
    void scaleOperands(PDFObjectArray& destination, std::string_view axes) {
        constexpr std::size_t first = 2;
        eraseFrom(destination, first + axes.size(), destination.elements.size());
        for (std::size_t i = first; i < destination.elements.size(); ++i) {
            const auto* const number = numberIn(followed(destination.elements[i].get()));
            const char axis = axes[i - first];
            if (number && axis != '-') {
                const float factor = axis == 'x' ? horizontal_ : vertical_;
                const PDFSmartPtr<PDFObject> scaled(new PDFNumeric(number->getReal() * factor));
                eraseFrom(destination, i);
                insertInto(destination, i, scaled);
            }
        }
    }

    const PDFIndirect* page_;
    float horizontal_;
    float vertical_;
    std::set<const PDFObjectArray*> done_;
};

void PDFPage::setPDFRotation(const int& value, bool relative) {
    const long wanted = value;
    if (initAnnotation()) {
        for (const PDFAnnotation* const annotation : annotations_) {
            clearFlag(*annotation, noRotate);
        }
    }
    const auto* const current = getRotation();
    putObject("/Rotate", new PDFNumeric(relative && current ? current->getInt() + wanted : wanted));
}

bool PDFPage::changeAllAnnotationSize(float horizontal, float vertical) {
    if (initAnnotation()) {
        for (PDFAnnotation* const annotation : annotations_) {
            clearFlag(*annotation, noZoom);
            RectTD box;
            annotation->getRect(box.left, box.bottom, box.right, box.top);
            annotation->setRect(box.left * horizontal, box.bottom * vertical, box.right * horizontal,
                                box.top * vertical);
        }
    }
    return true;
}

bool PDFPage::changeDestPageLink(PDFAnnotation* link, float horizontal, float vertical) {
    if (link) {
        DestinationScaling(*this, horizontal, vertical).scale(*link);
    }
    return link != nullptr;
}

void PDFPage::scaleOutlines(DestinationScaling& scaling) {
    PDFOutlineEdit& editor = *owner_->getOutlineEdit();
    for (PDFIterator it = editor.outlineTreeBegin(); it != editor.outlineTreeEnd(); ++it) {
        if (const auto* const item = dynamic_cast<const PDFOutline*>((*it).get())) {
            scaling.scale(item->getDestArray().get());
        }
    }
}

bool PDFPage::changeDestPageOutlines(float horizontal, float vertical) {
    if (owner_) {
        DestinationScaling scaling(*this, horizontal, vertical);
        scaleOutlines(scaling);
    }
    return owner_ != nullptr;
}

bool PDFPage::setPageSize(const float& width, const float& height) {
    const float newWidth = width;
    const float newHeight = height;
    PDFRect mediaBox(0, 0, 0, 0);
    if (!owner_ || !getBox(MEDIA_BOX, mediaBox)) {
        return false;
    }
    sortCorners(mediaBox);
    const auto& corners = mediaBox.elements;
    const float horizontal = newWidth / (corners[2] - corners[0]);
    const float vertical = newHeight / (corners[3] - corners[1]);
    const bool isPossible =
        std::isfinite(horizontal) && std::isfinite(vertical) && horizontal > 0 && vertical > 0;
    PDFObject* const entry = getObject("/Contents", false);
    const bool hasContents = entry && !entry->isA(OBJ_NULL);
    if (!isPossible || (hasContents && !getContents())) {
        return false;
    }

    changeAllAnnotationSize(horizontal, vertical);
    DestinationScaling scaling(*this, horizontal, vertical);
    scaleOutlines(scaling);
    for (int number = 1; number <= owner_->getPageNum(); ++number) {
        PDFPage* const page = owner_->getPage(number);
        if (page && page->getOwner() == owner_ && page->initAnnotation()) {
            for (const PDFAnnotation* const link : page->annotations_) {
                scaling.scale(*link);
            }
        }
    }

    if (hasContents) {
        const std::string matrix = sixDecimals(horizontal) + " 0 0 " + sixDecimals(vertical) + " 0 0 cm\n";
        insertInto(*ownContentArray(), 0, newContent(matrix).get());
    }
    const auto resize = [&](const PDFName& key, PDFRect& box) {
        box.elements[2] = box.elements[0] + newWidth;
        box.elements[3] = box.elements[1] + newHeight;
        putObject(key, box.clone(true).get());
    };
    PDFRect cropBox(0, 0, 0, 0);
    const bool hasCropBox = getBox(CROP_BOX, cropBox);
    sortCorners(cropBox);
    resize("/MediaBox", mediaBox);
    if (hasCropBox) {
        resize("/CropBox", cropBox);
    }
    for (const char* const box : {"/BleedBox", "/TrimBox", "/ArtBox"}) {
        getPageDic()->remove(box);
    }
    return true;
}

}  // namespace PDF_Base
