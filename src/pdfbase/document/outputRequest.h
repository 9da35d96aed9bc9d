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

// How one output is to be written. Everything that the request leaves open stays as it is in the document. A
// request never changes the document: the same request gives the same outcome again, whatever other requests
// came between.
struct OutputRequest {
    // Title, author and the like. The document keeps its date when a date here is all zeros, or has the value
    // that it has in a new record. The record is too large for the stack.
    std::shared_ptr<const PdfCommon::PdfInfoDic> information = nullptr;
    PdfCommon::ViewRequest view = {};
    std::optional<PdfCommon::Protection> protection = {};
    PdfCommon::PdfVersion version =
        PdfCommon::PdfVersion::UNKNOWN;  // a document of a higher version keeps its own
    std::string preamble = {};           // bytes in front of the header

    // Further entries for the /Encrypt dictionary, if there is one.
    struct EncryptEntry {
        std::string name;  // with its slash
        PDFSmartPtr<PDFObject> value;
    };
    std::vector<EncryptEntry> encryptEntries = {};

    // Writes the source as it is, and behind it what has changed, which keeps signatures valid. An update
    // can't change the protection, and ignores `arrangement`.
    bool isUpdate = false;
    // The order of the objects in the file, for example that for the web; null for the plain order.
    std::shared_ptr<FileArrangement> arrangement = nullptr;
};

// Whether readers find the header of a document behind these bytes.
PDFCORE_EXPORT bool canPrecedeHeader(const std::string& bytes);

}  // namespace PDF_Base
