#pragma once

// What a QmWaterMarkInfo holds; only for this library's sources.

#include <string>

#include "operations/values/geometry.h"
#include "operations/watermarks/waterMarkInfo.h"

namespace QMPlexaCP {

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
    int writeOption = 1;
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

}  // namespace QMPlexaCP
