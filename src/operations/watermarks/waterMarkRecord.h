#pragma once

// qm_WaterMarkInfo holds the values of a QmWaterMarkInfo. For the library's own sources.

#include <functional>
#include <string>

#include "operations/documentFrame.h"
#include "operations/values/geometry.h"
#include "operations/watermarks/waterMarkInfo.h"

namespace QMPlexaCP {

class QmFileInfo;

struct qm_WaterMarkInfo {
    WATERMARK_BLOCK_TYPE block = WATERMARK_CENTRED_TOO;
    WATERMARK_ORDER_TYPE order = WATERMARK_ABOVE;
    float left = 0;
    float right = 0;
    float top = 0;
    float bottom = 0;
    float tileWidth = 0;
    float tileHeight = 0;
    WATERMARK_PAGE_TYPE pageType = WATERMARK_ALL_PAGES;
    bool notInFirstPage = false;
    bool notInLastPage = false;
    std::string pages = "0";
    int scale = 100;
    float transparence = 1;
    bool isTiled = false;
    bool isViewed = true;
    bool isPrinted = true;
    QmPDFColor stencilColor;
    std::string application;
    std::string applicationKey;
    std::string applicationText;
};

// The mark to stamp: a picture, or the first page of a PDF file. The password is for the PDF file.
struct Mark {
    WATERMARK_IMAGE_TYPE type;
    std::function<InputDocument()> open;
    std::string password;
};

// Stamps a mark on a document. Returns a warning, which is usually empty. When `password` isn't enough for
// marking the document, throws QM_ERROR_OWNER_PASSWORD, and doesn't open the mark.
[[nodiscard]] std::string stampDocument(std::istream& input, const std::string& password, const Mark& mark,
                                        OutputDocument& output, const QmWaterMarkInfo& info,
                                        const QmFileInfo& settings);

}  // namespace QMPlexaCP
