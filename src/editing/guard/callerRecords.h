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

// The key for a password. A null pointer means that there is no password. When the length is 0, the password
// ends at its first zero byte, or after 32 bytes.
PDFGUARD_EXPORT PDF_Base::DocumentKey keyOf(const unsigned char* password, unsigned length);

// Opens a document from a stream or path. Returns null when the document can't be opened, for example because
// there is no such file. When the document only needs another password, the result isn't null, because it can
// still tell the password state. Throws a B_PlexaErr when the source has the header of a PDF file but is too
// short for a document, or when reading fails before the cross references are found.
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

// Conversions between the two records of protection. EncryptionTD names the rights that are denied, and
// EncryptOptionTD has the bits of those that are granted.
PDFGUARD_EXPORT PdfCommon::EncryptionTD encryptionOf(const PdfCommon::EncryptOptionTD& security);
PDFGUARD_EXPORT PdfCommon::EncryptOptionTD requestFor(const PdfCommon::EncryptionTD& encryption);

// Set `arePermissionsReady` for a request that requestFor() has made: its permissions are already a complete
// value of /P, and not only the bits of the granted rights.
PDFGUARD_EXPORT PdfCommon::Protection protectionFor(const PdfCommon::EncryptOptionTD& request,
                                                    bool arePermissionsReady = false);
// When the request asks to keep passwords of the document, copies these passwords into the request. Returns
// false when it asks for the owner's password, but this password isn't known. Also returns false when the
// document has no passwords because it is encrypted for certificates, unless the request is for recipients.
PDFGUARD_EXPORT bool keepPasswords(PdfCommon::EncryptOptionTD& request, PDF_Base::PDFDocument& document);

// Whether the request asks to keep a password of the document. A request for recipients never does.
bool asksToKeepPasswords(const PdfCommon::EncryptOptionTD& request, PDF_Base::PDFDocument& document);
// The protection for a document that is written anew. When the request asks to keep a password of the
// document, the output also keeps the document's rights and cipher, whatever the request says about them.
// Returns nothing when the password can't be kept.
PDFGUARD_EXPORT std::optional<PdfCommon::Protection> protectionForRewriting(
    const PdfCommon::EncryptOptionTD& request, PDF_Base::PDFDocument& document,
    bool arePermissionsReady = false);

// The base URI in a record. There is no value when the record has no text, when a text that should be
// hexadecimal isn't, or when `uriIsHex` is neither 0 nor 1.
PDFGUARD_EXPORT std::optional<std::string> baseUriOf(const PdfCommon::URIEntry& entry);
// Puts the bytes in front of the output's header. Returns false and changes nothing when `bytes` is empty, or
// when viewers wouldn't find the header behind these bytes.
PDFGUARD_EXPORT bool setPreamble(PDF_Base::OutputRequest& request, const std::string& bytes);
// Whether the record asks for anything: at least one flag is set, or the mode is a known number.
PDFGUARD_EXPORT bool saysAnything(const PdfCommon::ViewPreference& preference);

}  // namespace PLEXO_ENCRYPT
