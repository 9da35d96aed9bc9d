#pragma once

#include <cstdint>

namespace PdfCommon {

// The results of the editing libraries. Callers know these numbers from QM_ERROR_CODE.
enum ResultCode : std::int32_t {
    RESULT_DONE = 0,
    RESULT_NOTHING_SELECTED = 131,
    RESULT_NO_PDF = 1000,
    RESULT_NOT_WRITTEN = 1003,
    RESULT_NOT_OPENED = 1005,
    RESULT_OWNER_PASSWORD = 3002,
    RESULT_NO_MEMORY = 5000,  // there is no memory, or no document
    RESULT_PASSWORD = 5002,
    RESULT_PAGE_NUMBER = 5006,
};

}  // namespace PdfCommon
