#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "pdfbase/object/object.h"
#include "pdfbase/object/smartPointer.h"
#include "pdfcommon/documentInformation.h"
#include "pdfcommon/pdfVersion.h"
#include "pdfcommon/protection.h"
#include "pdfcommon/viewSettings.h"

namespace PDF_Base {

class FileArrangement;

// How one output is to be written; what isn't said stays as it is in the document. A request never changes
// the document, so one can be given again, with the same outcome, or another one after it.
struct OutputRequest {
    // Dates that are empty or the default leave those of the document. Too large for the stack.
    std::shared_ptr<const PdfCommon::PdfInfoDic> information = nullptr;
    PdfCommon::ViewRequest view = {};
    std::optional<PdfCommon::Protection> protection = {};
    PdfCommon::PdfVersion version =
        PdfCommon::PdfVersion::UNKNOWN;  // a document of a higher one keeps its own
    std::string preamble = {};           // bytes in front of the header

    // Further entries for the /Encrypt dictionary, if there is one.
    struct EncryptEntry {
        std::string name;  // with its slash
        PDFSmartPtr<PDFObject> value;
    };
    std::vector<EncryptEntry> encryptEntries = {};

    // The source as it is, and behind it what has changed, which keeps signatures valid. Protection then
    // can't change, and there is one arrangement.
    bool isUpdate = false;
    // For the web, for example; null: plain.
    std::shared_ptr<FileArrangement> arrangement = nullptr;
};

// Whether readers find the header of a document behind these bytes.
PDFCORE_EXPORT bool canPrecedeHeader(const std::string& bytes);

}  // namespace PDF_Base
