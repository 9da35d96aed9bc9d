#pragma once

// Only for this library's sources.

#include "operations/settings/fileInfoRecord.h"
#include "operations/settings/settingsRecords.h"

namespace QMPlexaCP {

template <typename Document>
void applyVersionAndLayout(Document& document, const QmFileInfo& settings) {
    int version = settings.getPdfVersion();
    if (const auto layout = fileInfoToPageLayout(settings)) {
        document.SetPageLayout(*layout);
        if (*layout >= PdfCommon::LAYOUT_TWO_PAGE_LEFT && version < VERSION_1_5) {
            version = VERSION_1_5;  // older ones don't know these layouts
        }
    }
    if (version != VERSION_OF_SOURCE) {
        document.SetPDFVersion(pdfHeaderOfVersion(version));
    }
}

// To any class that writes documents anew: each has these setters.
template <typename Document>
void applySettings(Document& document, const QmFileInfo& settings) {
    applyVersionAndLayout(document, settings);
    if (settings.getDocInfo()) {
        PdfCommon::PdfInfoDic information;
        fileInfoToInfoDic(information, settings);
        if constexpr (requires { document.SetDestInfo(information); }) {
            document.SetDestInfo(information);
        } else {
            document.SetDestInfoDic(information);
        }
    }
    if (settings.getEncryption()) {
        PdfCommon::EncryptOptionTD option;
        fileInfoToEncryptOption(option, settings);
        document.SetDestEncryptOption(option);
    }
    document.SetViewPrefer(fileInfoToViewPreference(settings));
    if (const auto mode = fileInfoToPageMode(settings)) {
        document.SetPageMode(*mode);
    }
    if (settings.getOpenFirstPage() != 0) {
        document.SetFirstPage(static_cast<unsigned>(settings.getOpenFirstPage()));
    }
    PdfCommon::DisplayPos position = fileInfoToDisplayPos(settings);
    document.SetDisplayPos(&position);
    if (const PdfCommon::URIEntry uri = fileInfoToUriEntry(settings); uri.uriText) {
        document.SetUriEntry(uri);
    }
    if (const std::string header = settings.getPDFHeaderString(); !header.empty()) {
        document.setPDFUserInfo(header);
    }
}

}  // namespace QMPlexaCP
