#include "operations/editing/annotHistory.h"

#include <algorithm>
#include <cmath>

#include "pdfbase/page/pageGeometry.h"

namespace QMPlexaCP {

AnnotFeatures::AnnotFeatures(const PDF_Base::CAnnotsOperation& operation) : type(operation.getAnnotsType()) {
    const PDF_Base::PDFAnnotation& annotation = *operation.getAnnot();
    author = annotation.getT();
    contents = annotation.getContents();
    annotation.getCreationDate(creationDate);
    annotation.getRect(place[0], place[1], place[2], place[3]);
    const PDF_Base::PageGeometry geometry(operation.getPage());
    page = {geometry.width(), geometry.height(), static_cast<double>(geometry.rotation())};
}

bool AnnotFeatures::isSame(const AnnotFeatures& other) const {
    constexpr float rounding = 0.1F;  // programs write places with different numbers of decimals
    const auto isNear = [](float one, float two) { return !(std::abs(one - two) > rounding); };
    return type == other.type && author == other.author && contents == other.contents &&
           creationDate == other.creationDate &&
           (page != other.page || std::ranges::equal(place, other.place, isNear));
}

bool AnnotHistory::contains(const AnnotFeatures& features) const {
    return std::ranges::any_of(known_, [&](const AnnotFeatures& known) { return known.isSame(features); });
}

bool AnnotHistory::has(const AnnotFeatures& features) const {
    const std::lock_guard lock(mutex_);
    return contains(features);
}

// The first features always stay: a program may read a note once, and then write a letter with another text
// in this note for each customer.
void AnnotHistory::add(const AnnotFeatures& features) {
    constexpr std::size_t most = 100;
    const std::lock_guard lock(mutex_);
    if (contains(features)) {
        return;
    }
    if (known_.size() == most) {
        known_.erase(known_.begin() + 1);
    }
    known_.push_back(features);
}

}  // namespace QMPlexaCP
