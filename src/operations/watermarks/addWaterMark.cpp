#include <algorithm>
#include <string>

#include "editing/watermark/waterMark.h"
#include "operations/documentFrame.h"
#include "operations/settings/fileInfoRecord.h"
#include "operations/settings/outputSettings.h"
#include "operations/settings/settingsRecords.h"
#include "operations/signing/signingContext.h"
#include "operations/toolkit.h"
#include "operations/watermarks/waterMarkRecord.h"

namespace QMPlexaCP {

using PDFWaterMark::CWaterMark;

namespace {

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

// `source` is a picture or a PDF file. When the PDF file is protected, `sourcePassword` must be its owner's
// password.
void stamp(const SharedDocument& document, WATERMARK_IMAGE_TYPE type, std::istream& source,
           const std::string& sourcePassword, std::ostream& output, const QmWaterMarkInfo& info,
           const QmFileInfo& settings) {
    withFailures(failures::stamp, [&] {
        CWaterMark stamp;
        // Any number that isn't listed stands for a PDF file. Callers rely on it.
        const bool isPicture = type >= WATERMARK_RASTER && type <= WATERMARK_BMP;
        if (!(isPicture ? stamp.InitPDF(document, source)
                        : stamp.InitPDF(document,
                                        openDocument(source, sourcePassword, NeededPassword::OF_OWNER)))) {
            throwFailure(stamp);
        }
        describeMark(stamp, *info.getWaterMarkInfo());
        const qm_Pdfinfo& record = *settings.getPdfInfo();
        if (!record.catalogAppName.empty() && !record.catalogAppKey.empty()) {
            stamp.setCatalogAppData(record.catalogAppName, record.catalogAppKey, record.catalogAppDataString);
        }
        if (!stamp.AddWaterMark(output, requestFor(settings, document->document()))) {
            throwFailure(stamp);
        }
    });
}

// Throws QM_ERROR_OWNER_PASSWORD when the password isn't enough for marking the document. The owner's
// password is always enough. The user's password is enough when the document may be edited and the output
// keeps its protection.
SharedDocument openMarked(std::istream& input, const std::string& password, const QmFileInfo& settings) {
    auto document = openDocument(input, password, NeededPassword::ANY, failures::readInfo,
                                 PDF_Base::LOAD_PAGES_FOR_OPEN_ACTION);
    QmFileInfo found;
    describe(document, found);
    const bool isEditable = found.getDocEdit() == EDIT_ALL_BUT_ASSEMBLE || found.getDocEdit() == EDIT_ALL;
    if (!document->isOpenedByOwner() && (!isEditable || settings.getEncryption())) {
        throwError(QM_ERROR_OWNER_PASSWORD);
    }
    return document;
}

}  // namespace

std::string stampDocument(std::istream& input, const std::string& password, const Mark& mark,
                          OutputDocument& output, const QmWaterMarkInfo& info, const QmFileInfo& settings) {
    const auto document = openMarked(input, password, settings);
    InputDocument source = mark.open();
    output.refuseSource(source.stream());
    stamp(document, mark.type, source.fromStart(), mark.password, output.stream(), info, settings);
    return document->warning();
}

void QmToolkit::addWaterMarkSub(std::istream& input, const std::string& password, int length,
                                WATERMARK_IMAGE_TYPE type, std::istream& source,
                                const std::string& sourcePassword, int sourceLength, std::ostream& output,
                                const QmWaterMarkInfo& info, const QmFileInfo& settings) {
    warning_.clear();
    refuseSameStream(input, output);
    refuseSameStream(source, output);
    const auto document = openMarked(input, usedPassword(password, length), settings);
    stamp(document, type, source, usedPassword(sourcePassword, sourceLength), output, info, settings);
    warning_ = document->warning();
}

void QmToolkit::markDigsignInput(std::istream& picture, const QmWaterMarkInfo& info) {
    withFailures(failures::stamp, [&] {
        CWaterMark stamp;
        if (!stamp.InitPDF(signing_->document(), picture)) {
            throwFailure(stamp);
        }
        describeMark(stamp, *info.getWaterMarkInfo());
        if (!stamp.markOpenDocument()) {
            throwFailure(stamp);
        }
    });
}

}  // namespace QMPlexaCP
