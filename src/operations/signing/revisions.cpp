#include <algorithm>

#include "digsign/verification/PDFDigSignVersion.h"
#include "operations/documentFrame.h"
#include "operations/signing/signingContext.h"

namespace QMPlexaCP {

using PDF_DigSign::PDFDigSignVersion;

int SigningContext::fieldOfSignature(int number) const {
    const std::size_t index = static_cast<std::size_t>(std::max(number, 1)) - 1;
    return index < state_.signingOrder.size() ? state_.signingOrder[index] : 0;
}

int SigningContext::lastRevision() const {
    return state_.form ? PDFDigSignVersion(state_.form->getDoc()).getMaxNum() : 0;
}

int SigningContext::revisionWith(const qm_DigsignInfo& info) const {
    const std::vector<int> ends = PDFDigSignVersion(form().getDoc()).getEnds();
    const auto found = std::ranges::find(ends, endOf(info.byteRange));
    return found == ends.end() ? 0 : static_cast<int>(found - ends.begin());
}

bool SigningContext::writeRevision(int number, std::ostream& output) const {
    if (!hasDocument()) {
        return false;
    }
    refuseSameStream(*state_.source, output);
    return PDFDigSignVersion(state_.form->getDoc()).getPdf(number, output);
}

}  // namespace QMPlexaCP
