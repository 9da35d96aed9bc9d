#pragma once

#include <optional>
#include <string>

#include "editing/guard/export.h"
#include "pdfbase/document/openedDocument.h"
#include "pdfbase/document/outputRequest.h"
#include "pdfcommon/sourceSummary.h"
#include "pdfcommon/viewSettings.h"

namespace PLEXO_ENCRYPT {

// Between the records that callers of the editing libraries exchange, and what documents are opened and
// written with.

// A null password is none, the length 0 means up to the terminating zero.
PDFGUARD_EXPORT PDF_Base::DocumentKey keyOf(const unsigned char* password, unsigned length);

// From a stream or path; throws a B_PlexaErr when that fails. Null when there is nothing to ask: a document
// that needs another password still tells its password state.
template <typename Input>
std::shared_ptr<PDF_Base::OpenedDocument> openSource(Input& input, const PDF_Base::DocumentKey& key,
                                                     PDF_Base::OpenedFor use,
                                                     std::optional<int> loadOptions = std::nullopt) {
    auto source = std::make_shared<PDF_Base::OpenedDocument>(input, key, use, loadOptions);
    if (source->result() == PDF_Base::LOAD_SOURCE_FAILED) {
        throw PDF_Base::PLEXA_SOURCE_FAILED;
    }
    return source->isOpen() || source->result() == PDF_Base::LOAD_WRONG_PASSWORD ? source : nullptr;
}

PDFGUARD_EXPORT PdfCommon::SFileInfo summaryOf(PDF_Base::PDFDocument& document);
PDFGUARD_EXPORT PdfCommon::ScreenInfoTD screenInfoOf(const PDF_Base::OpenedDocument& source,
                                                     std::int32_t page);
PDFGUARD_EXPORT PdfCommon::EncryptOptionTD securityOf(PDF_Base::PDFDocument& document);

// The same in the other form, which names the rights that are denied. Permissions made from it are ready
// values of /P.
PDFGUARD_EXPORT PdfCommon::EncryptionTD encryptionOf(const PdfCommon::EncryptOptionTD& security);
PDFGUARD_EXPORT PdfCommon::EncryptOptionTD requestFor(const PdfCommon::EncryptionTD& encryption);

PDFGUARD_EXPORT PdfCommon::Protection protectionFor(const PdfCommon::EncryptOptionTD& request,
                                                    bool arePermissionsReady = false);
// Puts the passwords of the document that are to be kept into the request. False when one isn't known.
PDFGUARD_EXPORT bool keepPasswords(PdfCommon::EncryptOptionTD& request, PDF_Base::PDFDocument& document);

// Nothing for a record that can't be: no text, or other characters than digits where digits are promised.
PDFGUARD_EXPORT std::optional<std::string> baseUriOf(const PdfCommon::URIEntry& entry);
// False, with nothing changed, for bytes that can't stand in front of a header, and for none.
PDFGUARD_EXPORT bool setPreamble(PDF_Base::OutputRequest& request, const std::string& bytes);
// A record without any mark, and without a mode that there is, asks for nothing.
PDFGUARD_EXPORT bool saysAnything(const PdfCommon::ViewPreference& preference);

}  // namespace PLEXO_ENCRYPT
