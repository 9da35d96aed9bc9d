#pragma once

#include <cstdint>

#include "pdfcommon/protection.h"

namespace PdfCommon {

struct SFileInfo {
    std::int32_t pageCount = 0;
    std::int32_t permissions = 0;  // as in the entry /P
    bool hasOwnerPassword = false;
    bool hasUserPassword = false;
    char version[256] = {};  // such as "PDF-1.4"
};
static_assert(sizeof(SFileInfo) == 268);

// The data that a quick look at a document gives.
struct ScreenInfoTD {
    // The number of pages. But CPDFOLEditScreenShow gives the page that viewers show first, or 0 when the
    // document doesn't name one.
    std::int32_t page = 0;
    PassWordTypeOU passwordState = PASSWORD_NONE_FITS;
    std::int32_t method = METHOD_NONE;
    bool isLinearized = false;
};
static_assert(sizeof(ScreenInfoTD) == 16);

}  // namespace PdfCommon
