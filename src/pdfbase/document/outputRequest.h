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

// How one output is to be written. Settings that the request doesn't have are taken from the document. A
// request has no effect on later saves.
struct OutputRequest {
    // The title, the author and the like. The output keeps the document's creation date when the creation
    // date here is all zeros, or still has its default value. The date of the last change has no effect: it
    // is always the time of the save. This is a pointer, because a PdfInfoDic is too large for the stack.
    std::shared_ptr<const PdfCommon::PdfInfoDic> information = nullptr;
    PdfCommon::ViewRequest view = {};
    std::optional<PdfCommon::Protection> protection = {};
    // The lowest version that the output may have. A document of a higher version keeps its version.
    PdfCommon::PdfVersion version = PdfCommon::PdfVersion::UNKNOWN;
    std::string preamble = {};  // bytes in front of the header

    // Further entries for the /Encrypt dictionary, if there is one.
    struct EncryptEntry {
        std::string name;  // with its slash
        PDFSmartPtr<PDFObject> value;
    };
    std::vector<EncryptEntry> encryptEntries = {};

    // Whether the output is an update: the source as it is, with the changed objects behind it. Signatures in
    // the source stay valid. An update can't change the protection, and ignores `arrangement`.
    bool isUpdate = false;
    // The order of the objects in the file, for example the order for the web; null for the plain order.
    std::shared_ptr<FileArrangement> arrangement = nullptr;
};

// Whether viewers find the header of a document behind these bytes.
PDFCORE_EXPORT bool canPrecedeHeader(const std::string& bytes);

}  // namespace PDF_Base
