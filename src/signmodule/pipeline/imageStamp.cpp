#include "signmodule/pipeline/imageStamp.h"

#include <algorithm>
#include <filesystem>
#include <fstream>

#include "common/streams/LxMemStream.h"
#include "operations/values/geometry.h"
#include "operations/watermarks/waterMarkInfo.h"
#include "platform/paths.h"
#include "signmodule/inspect/lackOfMemory.h"
#include "signmodule/pipeline/appearanceBmp.h"
#include "signmodule/records/textConversion.h"

namespace PdfDigSigSub {

using namespace QMPlexaCP;

namespace {

// The kind of a picture by the end of its file's name; WATERMARK_PDF for files that cannot be stamped.
WATERMARK_IMAGE_TYPE kindOf(const std::string& path) {
    constexpr struct {
        const char* extension;
        WATERMARK_IMAGE_TYPE type;
    } kinds[] = {{".gif", WATERMARK_GIF},  {".jpg", WATERMARK_JPEG}, {".jpeg", WATERMARK_JPEG},
                 {".bmp", WATERMARK_BMP},  {".png", WATERMARK_PNG},  {".tif", WATERMARK_TIFF},
                 {".tiff", WATERMARK_TIFF}};
    std::string extension = std::filesystem::path(path).extension();
    std::transform(extension.begin(), extension.end(), extension.begin(),
                   [](char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c - 'A' + 'a') : c; });
    const auto* const found = std::find_if(std::begin(kinds), std::end(kinds),
                                           [&](const auto& kind) { return extension == kind.extension; });
    return found == std::end(kinds) ? WATERMARK_PDF : found->type;
}

QmWaterMarkInfo sealOn(const WynSigField& field) {
    const auto [left, right] = std::minmax(field.ax, field.bx);
    const auto [bottom, top] = std::minmax(field.ay, field.by);
    QmPDFRect place;
    place.setRect(static_cast<float>(left), static_cast<float>(bottom), static_cast<float>(right),
                  static_cast<float>(top));
    QmWaterMarkInfo info;
    info.setOrderType(WATERMARK_ABOVE);
    info.setOutputPageType(WATERMARK_LISTED_PAGES);
    info.setOutputPageNo(std::to_string(field.page));
    info.setImageRect(place);
    info.setBlockType(WATERMARK_IN_RECTANGLE);
    info.setStencilMaskColor(QmPDFColor(1, 0.1F, 0));
    info.setTransparence(0.9F);
    return info;
}

}  // namespace

bool stampImage(QmToolkit& document, const WynSigField& field, const WynWString& imagePath,
                std::string& reason) {
    const auto path = quillmark::pathFromUtf16(viewOf(imagePath));
    const WATERMARK_IMAGE_TYPE type = path ? kindOf(*path) : WATERMARK_PDF;
    if (type == WATERMARK_PDF || field.ax == field.bx || field.ay == field.by || field.page < 1) {
        reason = type == WATERMARK_PDF ? "Only a GIF, JPEG, BMP, PNG or TIFF file can be put on the page."
                                       : "The picture has no place on the page.";
        return false;
    }
    std::ifstream image(*path, std::ios::binary);
    if (!image) {
        reason = "The picture file cannot be opened.";
        return false;
    }
    TrelCommon::LxMemStream ink;
    if (type == WATERMARK_BMP && !convertAppearanceBmp(image, ink)) {
        reason = "The BMP file is no scan with ink in it, of 24 bits a dot and not compressed.";
        return false;
    }
    try {
        document.markDigsignInput(type == WATERMARK_BMP ? static_cast<std::istream&>(ink) : image,
                                  sealOn(field));
        return true;
    } catch (const QmToolException& error) {
        passOnLackOfMemory();
        reason = error.getReason();
        return false;
    }
}

}  // namespace PdfDigSigSub
