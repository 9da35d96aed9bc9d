#include "operations/settings/outputSettings.h"

#include "editing/guard/callerRecords.h"
#include "linearizer/linearization.h"
#include "operations/settings/fileInfoRecord.h"
#include "operations/settings/settingsRecords.h"
#include "pdfbase/object/failure.h"

namespace QMPlexaCP {

using PDF_Base::OutputRequest;

OutputRequest requestFor(const QmFileInfo& settings, PDF_Base::PDFDocument& source) {
    using PdfCommon::PdfVersion;
    OutputRequest request;
    if (const int version = settings.getPdfVersion(); version != VERSION_OF_SOURCE) {
        const bool isKnown = version >= VERSION_1_0 && version <= VERSION_1_7;
        request.version = isKnown ? static_cast<PdfVersion>(version) : PdfVersion::V1_5;
    }
    if (settings.getDocInfo()) {
        auto information = std::make_shared<PdfCommon::PdfInfoDic>();
        fileInfoToInfoDic(*information, settings);
        request.information = std::move(information);
    }
    if (settings.getEncryption()) {
        PdfCommon::EncryptOptionTD option;
        fileInfoToEncryptOption(option, settings, source);
        request.protection = PLEXO_ENCRYPT::protectionFor(option);
    }
    request.view.pageLayout = fileInfoToPageLayout(settings);
    request.view.pageMode = fileInfoToPageMode(settings);
    const PdfCommon::ViewPreference preference = fileInfoToViewPreference(settings);
    if (PLEXO_ENCRYPT::saysAnything(preference)) {
        request.view.preference = preference;
    }
    if (settings.getOpenFirstPage() != 0) {
        request.view.firstPage = settings.getOpenFirstPage();
    }
    if (const auto position = fileInfoToDisplayPos(settings); position != PdfCommon::DisplayPos()) {
        request.view.displayPosition = position;
    }
    request.view.baseUri = PLEXO_ENCRYPT::baseUriOf(fileInfoToUriEntry(settings));
    PLEXO_ENCRYPT::setPreamble(request, settings.getPDFHeaderString());
    if (settings.getWebOptimize()) {
        request.arrangement =
            std::make_shared<PDF_Linearizer::Linearization>(PDF_Linearizer::LinearizationOptions{
                .firstPage = static_cast<std::size_t>(std::max(settings.getOpenFirstPage(), 0))});
    }
    return request;
}

void saveDocument(PDF_Base::PDFDocument& document, std::ostream& output, const OutputRequest& request,
                  QM_ERROR_CODE code) {
    withFailures(request.arrangement ? failures::linearize : code, [&] {
        try {
            document.save(output, request);
        } catch (const PDF_Base::Failure& failure) {
            const bool isTooLarge = failure.kind() == PDF_Base::Failure::UNSUPPORTED;
            if (isTooLarge || !output) {
                throwError(QM_ERROR_WRITE);
            }
            throw;
        }
        if (!output) {
            throwError(QM_ERROR_WRITE);
        }
    });
}

}  // namespace QMPlexaCP
