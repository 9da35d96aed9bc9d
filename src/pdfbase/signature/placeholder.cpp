#include "pdfbase/signature/placeholder.h"

#include <string>

namespace PDF_Base {

PDFSmartPtr<PDFOriginObj> makePlaceholder(std::size_t zeros) {
    constexpr std::size_t roomForRange = 40;
    const std::string bytes = '<' + std::string(zeros, '0') + '>' + std::string(roomForRange, ' ');
    return makeObject<PDFOriginObj>(bytes.data(), static_cast<long>(bytes.size()));
}

}  // namespace PDF_Base
