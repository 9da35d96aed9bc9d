#pragma once

#include "editing/guard/export.h"
#include "pdfcommon/documentInformation.h"
#include "pdfcommon/sourceSummary.h"

namespace PDF_Base {
class PDFDocument;
}

namespace PLEXO_ENCRYPT {

// What every library that writes documents does with the settings of its caller.

// The document as it was read. Ask before settings for the output change it.
PDFGUARD_EXPORT PdfCommon::SFileInfo summaryOf(PDF_Base::PDFDocument& document);
PDFGUARD_EXPORT PdfCommon::EncryptOptionTD securityOf(PDF_Base::PDFDocument& document);

// --- settings. The last two take effect on the document at once, for all its later saves.

// The request of a caller who names the rights that are denied. Its permissions are a value of /P already.
PDFGUARD_EXPORT PdfCommon::EncryptOptionTD requestFor(const PdfCommon::EncryptionTD& encryption);

// Makes a request for protection usable: revision, key length, method, and the permissions as a value of /P,
// unless the caller has calculated it. Returns whether a document with it is encrypted: not without passwords
// when all rights are granted. An owner's password that equals the user's is dropped.
PDFGUARD_EXPORT bool completeRequest(PdfCommon::EncryptOptionTD& request, bool arePermissionsReady = false);

// Takes a completed request. It replaces every earlier one.
PDFGUARD_EXPORT void applySecurity(PDF_Base::PDFDocument& document,
                                   const PdfCommon::EncryptOptionTD& security);

// Dates that are empty or the default leave those of the document.
PDFGUARD_EXPORT void applyInformation(PDF_Base::PDFDocument& document,
                                      const PdfCommon::PdfInfoDic& information);

}  // namespace PLEXO_ENCRYPT
