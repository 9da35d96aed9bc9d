// The members of the toolkit that stamp watermarks.

#include <algorithm>
#include <string>

#include "editing/stamp/waterMark.h"
#include "operations/documentFrame.h"
#include "operations/settings/applySettings.h"
#include "operations/toolkit.h"
#include "operations/watermarks/waterMarkRecord.h"

namespace QMPlexaCP {

using PDFWaterMark::CWaterMark;

namespace {

// Who may edit the document may also mark it, but not take its protection away.
void checkDocument(QmToolkit& toolkit, InputDocument& document, const std::string& password,
                   const QmFileInfo& settings) {
    QmFileInfo found;
    toolkit.getFileInfoSub(document.fromStart(), password, static_cast<int>(password.size()), found);
    const bool isEditable = found.getDocEdit() == EDIT_ALL_BUT_ASSEMBLE || found.getDocEdit() == EDIT_ALL;
    if (found.getHaveOwnerPassword() && !found.getHaveOpenOwnerPassword() &&
        (!isEditable || settings.getEncryption())) {
        throwError(QM_ERROR_OWNER_PASSWORD);
    }
}

// These two give the work of the exported members.
template <typename Source, typename Password>
auto stampPage(QmToolkit& toolkit, Source& source, const Password& sourcePassword,
               const QmWaterMarkInfo& info, const QmFileInfo& settings) {
    return [&, markPassword = callerText(sourcePassword)](InputDocument& document,
                                                          const std::string& password, std::ostream& result) {
        checkDocument(toolkit, document, password, settings);
        InputDocument mark(source);
        const int markLength = static_cast<int>(markPassword.size());
        QmFileInfo found;
        toolkit.getFileInfoSub(mark.fromStart(), markPassword, markLength, found);
        if (found.getHaveOwnerPassword() && !found.getHaveOpenOwnerPassword()) {
            throwError(QM_ERROR_OWNER_PASSWORD);
        }
        toolkit.addWaterMarkSub(document.fromStart(), password, static_cast<int>(password.size()),
                                WATERMARK_PDF, mark.fromStart(), markPassword, markLength, result, info,
                                settings);
    };
}

template <typename Source>
auto stampImage(QmToolkit& toolkit, Source& source, WATERMARK_IMAGE_TYPE type, const QmWaterMarkInfo& info,
                const QmFileInfo& settings) {
    return [&, type](InputDocument& document, const std::string& password, std::ostream& result) {
        checkDocument(toolkit, document, password, settings);
        InputDocument mark(source);
        toolkit.addWaterMarkSub(document.fromStart(), password, static_cast<int>(password.size()), type,
                                mark.fromStart(), "", 0, result, info, settings);
    };
}

PDFWaterMark::ImageType sourceKind(WATERMARK_IMAGE_TYPE type) {
    return type >= WATERMARK_RASTER && type <= WATERMARK_BMP
               ? static_cast<PDFWaterMark::ImageType>(0x1000 | 1 << (type - WATERMARK_RASTER))
               : PDFWaterMark::PDF_FILE;
}

PdfCommon::PassWordTD passwordRecord(const std::string& password, int length) {
    PdfCommon::PassWordTD record;
    record.assign(usedPassword(password, length));
    record.length = 0;
    return record;
}

PDFWaterMark::DestPageInfoTD pagesOf(const qm_WaterMarkInfo& info) {
    PDFWaterMark::DestPageInfoTD pages;
    if (info.pages.size() >= sizeof pages.pages) {
        throwError(QM_ERROR_PARAMETER);
    }
    info.pages.copy(pages.pages, sizeof pages.pages - 1);
    const bool isKnown = info.pageType >= WATERMARK_FIRST_PAGE && info.pageType <= WATERMARK_LISTED_PAGES;
    pages.type = isKnown ? info.pageType : WATERMARK_ALL_PAGES;
    pages.notOnFirst = info.notInFirstPage ? 1 : 0;
    pages.notOnLast = info.notInLastPage ? 1 : 0;
    return pages;
}

[[noreturn]] void throwFailure(const CWaterMark& stamp) {
    const std::string& reason = stamp.failure();
    throw QmToolException(QM_ERROR_WATERMARK, reason.empty() ? reason : reason + '.');
}

void describeMark(CWaterMark& stamp, const qm_WaterMarkInfo& info) {
    const bool isBlock = info.block >= WATERMARK_CENTRED && info.block <= WATERMARK_STRETCHED;
    stamp.SetDestPage(pagesOf(info));
    stamp.SetBlock(static_cast<PDFWaterMark::BlockType>(isBlock ? info.block : WATERMARK_CENTRED_TOO));
    stamp.SetMargin({info.left, info.right, info.top, info.bottom});
    stamp.SetOrder(info.order == WATERMARK_BELOW ? PDFWaterMark::BELOW_CONTENTS
                                                 : PDFWaterMark::ABOVE_CONTENTS);
    stamp.SetTransp(info.transparence);
    stamp.SetScale(info.scale);
    stamp.SetBgTiling(info.isTiled);
    if (info.isTiled && info.tileWidth > 0 && info.tileHeight > 0) {
        stamp.setPatternSize(info.tileWidth, info.tileHeight);
    }
    stamp.SetView(info.isViewed);
    stamp.SetPrint(info.isPrinted);
    const auto byteOf = [](float component) {
        return static_cast<unsigned char>(std::clamp(component, 0.0F, 1.0F) * 255 + 0.5F);
    };
    stamp.SetStencilMaskColor(byteOf(info.stencilColor.getColorR()), byteOf(info.stencilColor.getColorG()),
                              byteOf(info.stencilColor.getColorB()));
    if (!info.application.empty() && !info.applicationKey.empty()) {
        stamp.setXObjectAppData(info.application, info.applicationKey, info.applicationText);
    }
}

}  // namespace

void QmToolkit::addWaterMarkSub(std::istream& input, const std::string& password, int length,
                                WATERMARK_IMAGE_TYPE type, std::istream& source,
                                const std::string& sourcePassword, int sourceLength, std::ostream& output,
                                const QmWaterMarkInfo& info, const QmFileInfo& settings) {
    withFailures(failures::stamp, [&] {
        CWaterMark stamp;
        const PDFWaterMark::ImageType kind = sourceKind(type);
        if (!stamp.InitPDF(input, passwordRecord(password, length), source,
                           passwordRecord(sourcePassword, sourceLength), kind)) {
            throwFailure(stamp);
        }
        if (kind == PDFWaterMark::PDF_FILE) {
            checkSourcePassword(stamp.SetSourcePassword(PDFWaterMark::MARK_SOURCE), true);
            PdfCommon::SFileInfo summary;
            throwError(stamp.GetSourceFileInfo(PDFWaterMark::MARK_SOURCE, summary) ? 0
                                                                                   : QM_ERROR_OWNER_PASSWORD);
        }
        describeMark(stamp, *info.getWaterMarkInfo());
        const qm_Pdfinfo& record = *settings.getPdfInfo();
        if (!record.catalogAppName.empty() && !record.catalogAppKey.empty()) {
            stamp.setCatalogAppData(record.catalogAppName, record.catalogAppKey, record.catalogAppDataString);
        }
        const bool isOptimized = settings.getWebOptimize();
        if (!isOptimized) {
            applySettings(stamp, settings);
        }
        const int version = settings.getPdfVersion();
        stamp.SetPDFVersion(pdfHeaderOfVersion(std::max<int>(version, VERSION_1_5)));

        TrelCommon::LxMemStream whole;
        if (!stamp.AddWaterMark(isOptimized ? whole : output, info.getWaterMarkInfo()->writeOption, true)) {
            throwFailure(stamp);
        }
        if (isOptimized) {
            changeInformationSub(whole, password, length, output, settings);
        }
    });
}

void QmToolkit::addPDFWaterMark(const char* input, const char* password, const char* source,
                                const char* sourcePassword, const char* output, const QmWaterMarkInfo& info,
                                const QmFileInfo& settings) {
    rewriteDocument(failures::waterMark, input, password, output,
                    stampPage(*this, source, sourcePassword, info, settings));
}
void QmToolkit::addPDFWaterMark(const char16_t* input, const char16_t* password, const char16_t* source,
                                const char16_t* sourcePassword, const char16_t* output,
                                const QmWaterMarkInfo& info, const QmFileInfo& settings) {
    rewriteDocument(failures::waterMark, input, password, output,
                    stampPage(*this, source, sourcePassword, info, settings));
}
void QmToolkit::addPDFWaterMark(const std::string& input, const std::string& password,
                                const std::string& source, const std::string& sourcePassword,
                                const std::string& output, const QmWaterMarkInfo& info,
                                const QmFileInfo& settings) {
    rewriteDocument(failures::waterMark, input, password, output,
                    stampPage(*this, source, sourcePassword, info, settings));
}
void QmToolkit::addPDFWaterMark(const std::u16string& input, const std::u16string& password,
                                const std::u16string& source, const std::u16string& sourcePassword,
                                const std::u16string& output, const QmWaterMarkInfo& info,
                                const QmFileInfo& settings) {
    rewriteDocument(failures::waterMark, input, password, output,
                    stampPage(*this, source, sourcePassword, info, settings));
}
void QmToolkit::addPDFWaterMark(std::istream& input, const std::string& password, std::istream& source,
                                const std::string& sourcePassword, std::ostream& output,
                                const QmWaterMarkInfo& info, const QmFileInfo& settings) {
    rewriteDocument(failures::waterMark, input, password, output,
                    stampPage(*this, source, sourcePassword, info, settings));
}
void QmToolkit::addPDFWaterMark(std::istream& input, const std::u16string& password, std::istream& source,
                                const std::u16string& sourcePassword, std::ostream& output,
                                const QmWaterMarkInfo& info, const QmFileInfo& settings) {
    rewriteDocument(failures::waterMark, input, password, output,
                    stampPage(*this, source, sourcePassword, info, settings));
}
void QmToolkit::addPDFWaterMark(std::istream& input, const char* password, std::istream& source,
                                const char* sourcePassword, std::ostream& output, const QmWaterMarkInfo& info,
                                const QmFileInfo& settings) {
    rewriteDocument(failures::waterMark, input, password, output,
                    stampPage(*this, source, sourcePassword, info, settings));
}
void QmToolkit::addPDFWaterMark(std::istream& input, const char16_t* password, std::istream& source,
                                const char16_t* sourcePassword, std::ostream& output,
                                const QmWaterMarkInfo& info, const QmFileInfo& settings) {
    rewriteDocument(failures::waterMark, input, password, output,
                    stampPage(*this, source, sourcePassword, info, settings));
}
void QmToolkit::addPDFWaterMark(const char* input, const unsigned char* password, int length,
                                const char* source, const unsigned char* sourcePassword, int sourceLength,
                                const char* output, const QmWaterMarkInfo& info, const QmFileInfo& settings) {
    rewriteDocument(failures::waterMark, input, PasswordBytes{password, length}, output,
                    stampPage(*this, source, PasswordBytes{sourcePassword, sourceLength}, info, settings));
}
void QmToolkit::addPDFWaterMark(const char16_t* input, const unsigned char* password, int length,
                                const char16_t* source, const unsigned char* sourcePassword, int sourceLength,
                                const char16_t* output, const QmWaterMarkInfo& info,
                                const QmFileInfo& settings) {
    rewriteDocument(failures::waterMark, input, PasswordBytes{password, length}, output,
                    stampPage(*this, source, PasswordBytes{sourcePassword, sourceLength}, info, settings));
}
void QmToolkit::addPDFWaterMark(std::istream& input, const unsigned char* password, int length,
                                std::istream& source, const unsigned char* sourcePassword, int sourceLength,
                                std::ostream& output, const QmWaterMarkInfo& info,
                                const QmFileInfo& settings) {
    rewriteDocument(failures::waterMark, input, PasswordBytes{password, length}, output,
                    stampPage(*this, source, PasswordBytes{sourcePassword, sourceLength}, info, settings));
}
void QmToolkit::addImageWaterMark(const char* input, const char* password, WATERMARK_IMAGE_TYPE type,
                                  const char* image, const char* output, const QmWaterMarkInfo& info,
                                  const QmFileInfo& settings) {
    rewriteDocument(failures::waterMark, input, password, output,
                    stampImage(*this, image, type, info, settings));
}
void QmToolkit::addImageWaterMark(const char16_t* input, const char16_t* password, WATERMARK_IMAGE_TYPE type,
                                  const char16_t* image, const char16_t* output, const QmWaterMarkInfo& info,
                                  const QmFileInfo& settings) {
    rewriteDocument(failures::waterMark, input, password, output,
                    stampImage(*this, image, type, info, settings));
}
void QmToolkit::addImageWaterMark(const std::string& input, const std::string& password,
                                  WATERMARK_IMAGE_TYPE type, const std::string& image,
                                  const std::string& output, const QmWaterMarkInfo& info,
                                  const QmFileInfo& settings) {
    rewriteDocument(failures::waterMark, input, password, output,
                    stampImage(*this, image, type, info, settings));
}
void QmToolkit::addImageWaterMark(const std::u16string& input, const std::u16string& password,
                                  WATERMARK_IMAGE_TYPE type, const std::u16string& image,
                                  const std::u16string& output, const QmWaterMarkInfo& info,
                                  const QmFileInfo& settings) {
    rewriteDocument(failures::waterMark, input, password, output,
                    stampImage(*this, image, type, info, settings));
}
void QmToolkit::addImageWaterMark(std::istream& input, const std::string& password, WATERMARK_IMAGE_TYPE type,
                                  std::istream& image, std::ostream& output, const QmWaterMarkInfo& info,
                                  const QmFileInfo& settings) {
    rewriteDocument(failures::waterMark, input, password, output,
                    stampImage(*this, image, type, info, settings));
}
void QmToolkit::addImageWaterMark(std::istream& input, const std::u16string& password,
                                  WATERMARK_IMAGE_TYPE type, std::istream& image, std::ostream& output,
                                  const QmWaterMarkInfo& info, const QmFileInfo& settings) {
    rewriteDocument(failures::waterMark, input, password, output,
                    stampImage(*this, image, type, info, settings));
}
void QmToolkit::addImageWaterMark(std::istream& input, const char* password, WATERMARK_IMAGE_TYPE type,
                                  std::istream& image, std::ostream& output, const QmWaterMarkInfo& info,
                                  const QmFileInfo& settings) {
    rewriteDocument(failures::waterMark, input, password, output,
                    stampImage(*this, image, type, info, settings));
}
void QmToolkit::addImageWaterMark(std::istream& input, const char16_t* password, WATERMARK_IMAGE_TYPE type,
                                  std::istream& image, std::ostream& output, const QmWaterMarkInfo& info,
                                  const QmFileInfo& settings) {
    rewriteDocument(failures::waterMark, input, password, output,
                    stampImage(*this, image, type, info, settings));
}
void QmToolkit::addImageWaterMark(const char* input, const unsigned char* password, int length,
                                  WATERMARK_IMAGE_TYPE type, const char* image, const char* output,
                                  const QmWaterMarkInfo& info, const QmFileInfo& settings) {
    rewriteDocument(failures::waterMark, input, PasswordBytes{password, length}, output,
                    stampImage(*this, image, type, info, settings));
}
void QmToolkit::addImageWaterMark(const char16_t* input, const unsigned char* password, int length,
                                  WATERMARK_IMAGE_TYPE type, const char16_t* image, const char16_t* output,
                                  const QmWaterMarkInfo& info, const QmFileInfo& settings) {
    rewriteDocument(failures::waterMark, input, PasswordBytes{password, length}, output,
                    stampImage(*this, image, type, info, settings));
}
void QmToolkit::addImageWaterMark(std::istream& input, const unsigned char* password, int length,
                                  WATERMARK_IMAGE_TYPE type, std::istream& image, std::ostream& output,
                                  const QmWaterMarkInfo& info, const QmFileInfo& settings) {
    rewriteDocument(failures::waterMark, input, PasswordBytes{password, length}, output,
                    stampImage(*this, image, type, info, settings));
}

}  // namespace QMPlexaCP
