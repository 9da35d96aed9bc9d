#pragma once

#include <optional>
#include <string>

#include "editing/guard/export.h"
#include "pdfbase/document/openedDocument.h"
#include "pdfbase/document/outputRequest.h"
#include "pdfcommon/sourceSummary.h"
#include "pdfcommon/viewSettings.h"

namespace PLEXO_ENCRYPT {

// Conversions between the records that callers of the editing libraries use, and the values with which
// documents are opened and written.

// The key for a password. A null password means none; with the length 0 the text ends at its first zero.
PDFGUARD_EXPORT PDF_Base::DocumentKey keyOf(const unsigned char* password, unsigned length);

// Opens a document from a stream or path; throws a B_PlexaErr when the source can't be read. Null when the
// document doesn't open. A document that needs another password isn't null, because it still tells its
// password state.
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

// Conversions between the two records of protection. EncryptionTD names the rights that are denied. The
// permissions in the result of requestFor() are a ready value of /P.
PDFGUARD_EXPORT PdfCommon::EncryptionTD encryptionOf(const PdfCommon::EncryptOptionTD& security);
PDFGUARD_EXPORT PdfCommon::EncryptOptionTD requestFor(const PdfCommon::EncryptionTD& encryption);

PDFGUARD_EXPORT PdfCommon::Protection protectionFor(const PdfCommon::EncryptOptionTD& request,
                                                    bool arePermissionsReady = false);
// Puts the passwords of the document that are to be kept into the request. False when one isn't known.
PDFGUARD_EXPORT bool keepPasswords(PdfCommon::EncryptOptionTD& request, PDF_Base::PDFDocument& document);

// The base URI in a record. No value when it has no text, or when its text is said to be hexadecimal and
// isn't.
PDFGUARD_EXPORT std::optional<std::string> baseUriOf(const PdfCommon::URIEntry& entry);
// Puts the bytes in front of the output's header. False, with nothing changed, when there are none, or when
// readers wouldn't find the header behind them.
PDFGUARD_EXPORT bool setPreamble(PDF_Base::OutputRequest& request, const std::string& bytes);
// Whether the record asks for anything: one of its flags is set, or its mode is a known one.
PDFGUARD_EXPORT bool saysAnything(const PdfCommon::ViewPreference& preference);

}  // namespace PLEXO_ENCRYPT
