#pragma once

// For the library's own sources.

#include <array>
#include <mutex>
#include <string>
#include <vector>

#include "editing/annot/annotsOperation.h"

namespace QMPlexaCP {

// By what people tell one note from another. Its number alone doesn't tell that: when two people comment
// copies of a file, their new notes often get the same numbers.
struct AnnotFeatures {
    explicit AnnotFeatures(const PDF_Base::CAnnotsOperation& annotation);
    bool isSame(const AnnotFeatures& other) const;

    PdfCommon::AnnotsType type;
    std::u16string author;
    std::u16string contents;
    PdfCommon::DateDic creationDate;
    std::array<float, 4> place = {};
    // The size and rotation of the page. Annotations move when these change, so their places are compared
    // only on pages where all three are the same.
    std::array<double, 3> page = {};
};

// What an annotation was like when it was read, and after each change that was made through its description.
// A program may go on with the same description after it has written the changed document, and several
// threads may use copies of the description.
class AnnotHistory {
public:
    void add(const AnnotFeatures& features);
    bool has(const AnnotFeatures& features) const;

private:
    bool contains(const AnnotFeatures& features) const;

    mutable std::mutex mutex_;
    std::vector<AnnotFeatures> known_;
};

}  // namespace QMPlexaCP
