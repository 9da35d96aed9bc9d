#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <vector>

#include "digsign/export.h"

namespace PDF_DigSign {

class PDFCert;

// The dialogs in which a user looks at a certificate or picks one. This library has none of its own: a
// program with a user interface sets them once, before threads exist.
struct CertificateDialogs {
    void (*view)(const PDFCert& certificate, void* parentWindow) = nullptr;

    // Returns the index of the chosen certificate; nothing when the user cancels. Where `title` or `prompt`
    // is empty, the dialog shows a text of its own. `hiddenColumns` is the sum of the columns to hide: 1
    // issued to, 2 issued by, 4 purpose, 8 friendly name, 16 location, 32 expiration.
    std::optional<std::size_t> (*select)(const std::vector<PDFCert>& certificates,
                                         const std::u16string& title, const std::u16string& prompt,
                                         int hiddenColumns, void* parentWindow) = nullptr;
};

PDFSIGNER_EXPORT void setCertificateDialogs(const CertificateDialogs& dialogs);
PDFSIGNER_EXPORT const CertificateDialogs& certificateDialogs();

}  // namespace PDF_DigSign
