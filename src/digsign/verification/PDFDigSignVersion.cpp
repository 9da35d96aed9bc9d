#include "digsign/verification/PDFDigSignVersion.h"

#include <limits>
#include <ostream>
#include <string_view>

#include "pdfbase/document/document.h"
#include "pdfbase/signature/byteRange.h"

namespace PDF_DigSign {

PDFDigSignVersion::PDFDigSignVersion(PDF_Base::PDFDocument* document) {
    std::istream* const source = document ? document->getIstream() : nullptr;
    const std::int64_t length = source ? PDF_Base::lengthOf(*source) : -1;
    if (length <= 0 || length > std::numeric_limits<int>::max()) {
        return;
    }
    file_.reserve(static_cast<std::size_t>(length));
    const bool complete = PDF_Base::readRange(*source, 0, length, [this](std::string_view block) {
        file_.insert(file_.end(), block.begin(), block.end());
        return true;
    });
    if (!complete) {
        file_.clear();
    }
    constexpr std::string_view marker = "%%EOF\r\n";
    const std::string_view text(file_.data(), file_.size());
    for (std::size_t at = text.find(marker); at != std::string_view::npos; at = text.find(marker, at)) {
        at += marker.size();
        ends_.push_back(static_cast<int>(at));
    }
}

bool PDFDigSignVersion::getPdf(int index, std::ostream& out) {
    if (index < 0 || index > getMaxNum()) {
        return false;
    }
    return out.write(file_.data(), ends_[static_cast<std::size_t>(index)]).good();
}

}  // namespace PDF_DigSign
