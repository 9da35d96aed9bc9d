#pragma once

#include <iosfwd>
#include <memory>
#include <optional>
#include <string>

#include "editing/guard/export.h"
#include "pdfbase/document/outputRequest.h"
#include "pdfcommon/sourceSummary.h"
#include "platform/cryptoHandle.h"

namespace PDF_Base {
class OpenedDocument;
class PDFDocument;
}  // namespace PDF_Base

namespace PLEXO_ENCRYPT {

// Writes a document anew with other information, view settings and protection. What isn't set stays as it is
// in the source. The whole file is rewritten, which ends the validity of its signatures.
//
// Copies share the source, and have settings of their own. A source stream must stay open as long as one of
// them lives.
class PDFGUARD_EXPORT CPDFEncryptFile {
public:
    // A null password opens without one. Throws PDF_Base::B_PlexaErr when the source fails; any other source
    // that doesn't open leaves an object without document.
    CPDFEncryptFile(const char* path, const unsigned char* password, unsigned int length);
    CPDFEncryptFile(std::istream& source, const unsigned char* password, unsigned int length);
    // The key and certificate of a recipient, for documents that are encrypted for certificates.
    CPDFEncryptFile(const char* path, CryptoHandle privateKey, CryptoHandle certificate);
    CPDFEncryptFile(std::istream& source, CryptoHandle privateKey, CryptoHandle certificate);
    // For a document that is open already.
    explicit CPDFEncryptFile(std::shared_ptr<PDF_Base::OpenedDocument> source);

    // --- the source. False, 0 or null without a document.

    // Null also when it needs another password. It belongs to this object and its copies.
    PDF_Base::PDFDocument* getDocument() const;
    // Which password opened it; only this is known of a document that needs another password.
    PdfCommon::PassWordTypeOU SetSourcePassword() const;
    bool GetSourceFileInfo(PdfCommon::SFileInfo& info) const;
    bool GetSourInfoDic(PdfCommon::PdfInfoDic& information) const;
    bool GetEncryptOption(PdfCommon::EncryptOptionTD& option) const;
    bool GetEncryptionTD(PdfCommon::EncryptionTD& encryption) const;
    bool GetFirstPage(unsigned& page) const;  // these are also false when the document doesn't say
    bool GetDisplayPos(PdfCommon::DisplayPos& position) const;
    bool GetPageLayout(PdfCommon::PDFPageLayout& layout) const;
    bool GetPageMode(PdfCommon::PDFPageMode& mode) const;
    bool GetUriEntry(PdfCommon::URIEntry& entry) const;  // the text is valid until the next call
    bool GetViewPrefer(PdfCommon::ViewPreference& preference) const;
    bool PDFIsLinearized() const;
    bool GetPageSize(float& width, float& height, int page) const;
    const char* getPDFUserInfo() const;
    // The text that an application left in the catalog under this key.
    bool GetCatalogAppData(std::string application, std::string key, std::string& text) const;

    // --- settings for the output

    // Dates that are empty or the default leave those of the source.
    void SetDestInfoDic(const PdfCommon::PdfInfoDic& information);
    bool SetViewPrefer(const PdfCommon::ViewPreference& preference);
    void SetPageLayout(const PdfCommon::PDFPageLayout& layout);
    void SetPageMode(const PdfCommon::PDFPageMode& mode);
    bool SetFirstPage(unsigned int page);
    bool SetDisplayPos(const PdfCommon::DisplayPos* position);
    bool SetUriEntry(const PdfCommon::URIEntry& entry);
    void SetPDFVersion(const char* header);  // "%PDF-1.5"; a source of a higher version keeps its own
    const char* GetPDFVersion() const;
    bool setPDFUserInfo(const std::string& bytes);

    // Replaces the protection. Whether the output will be encrypted: not without passwords when all rights
    // are granted. An owner's password that equals the user's is dropped.
    // The certificates of recipients must stay valid until the last output.
    bool SetDestEncryptOption(const PdfCommon::EncryptOptionTD& request);
    // The same; the permissions of later requests then are taken as ready values of /P.
    bool SetEncryptionTD(const PdfCommon::EncryptionTD& request);

    // --- the output, as often as wanted. 0, or why nothing was written: 5000 without a document, 5002 when
    // it needs another password, 3002 when the owner's password is to be kept and isn't known, 1003 when the
    // stream fails. Other failures of saving are exceptions.

    [[nodiscard]] int DoEncryptFile(std::ostream& output);
    [[nodiscard]] int DoEncryptFile(const char* path);
    [[nodiscard]] int DoEncryptFile(std::ostream& output, PDF_Base::FileArrangement& arrangement);

    // "%PDF-1.4" gives 140; 0 for any other text than the headers of 1.0 to 1.7.
    static int CheckPDFVersion(const char* header);
    // The first of these headers, in their order, that is somewhere in the text; null when none is.
    static const char* FindPDFVersion(const std::string& text);

private:
    int protectAsAsked(PDF_Base::OutputRequest& request) const;
    template <typename Save>
    int write(Save&& save) const;

    std::shared_ptr<PDF_Base::OpenedDocument> source_;  // null when there is nothing to ask
    PDF_Base::OutputRequest request_;                   // but for the protection
    std::optional<PdfCommon::EncryptOptionTD> security_;
    bool arePermissionsReady_ = false;
    std::string version_;          // as it was given
    mutable std::string uriText_;  // as handed out
};

}  // namespace PLEXO_ENCRYPT
