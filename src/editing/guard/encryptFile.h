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

// Writes a document anew with other information, view settings and protection. Everything that isn't set
// stays as it is in the source. The whole file is rewritten, which ends the validity of its signatures.
//
// Copies share the source, and have settings of their own. A source stream must stay open as long as the
// object or a copy lives.
class PDFGUARD_EXPORT CPDFEncryptFile {
public:
    // A null pointer means that there is no password. When the source can't be opened as a document,
    // getDocument() returns null. But when the source is too short for a document, or fails while it is read,
    // the constructor may throw a PDF_Base::B_PlexaErr instead.
    CPDFEncryptFile(const char* path, const unsigned char* password, unsigned int length);
    CPDFEncryptFile(std::istream& source, const unsigned char* password, unsigned int length);
    // Open a document that is encrypted for certificates, with the key and certificate of a recipient.
    CPDFEncryptFile(const char* path, CryptoHandle privateKey, CryptoHandle certificate);
    CPDFEncryptFile(std::istream& source, CryptoHandle privateKey, CryptoHandle certificate);
    // Takes a document that is open already.
    explicit CPDFEncryptFile(std::shared_ptr<PDF_Base::OpenedDocument> source);

    // --- the source. Without a document, the functions return false or null.

    // The document, which belongs to this object and its copies. The result is also null when the document
    // needs another password.
    PDF_Base::PDFDocument* getDocument() const;
    // Tells which password opened the document, or that the document needs another password. In the second
    // case, the next four functions return true, but their records say nothing about the document. Returns
    // PASSWORD_NONE_FITS when there is no document.
    PdfCommon::PassWordTypeOU SetSourcePassword() const;
    bool GetSourceFileInfo(PdfCommon::SFileInfo& info) const;
    bool GetSourInfoDic(PdfCommon::PdfInfoDic& information) const;
    bool GetEncryptOption(PdfCommon::EncryptOptionTD& option) const;
    bool GetEncryptionTD(PdfCommon::EncryptionTD& encryption) const;
    // The getters of view settings also return false when the document doesn't have the setting.
    bool GetFirstPage(unsigned& page) const;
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

    // Sets title, author and the like. When the creation date in the record is all zeros or was never set,
    // the output keeps the creation date of the source. The date of the last change is always the time of the
    // save.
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

    // Replaces the protection. Returns whether the request asks for protection. The output is plain when
    // there are no passwords and no recipients, and all rights are granted. Without an owner's password, the
    // user's password gives the owner's rights, too. A request to keep a password of the source also keeps
    // the rights of the source. The list of recipients and their certificates must exist until the last
    // output.
    //
    // Any password that opens the source is enough to replace or remove its protection. A caller who wants
    // only the owner to do this has to ask SetSourcePassword() first.
    bool SetDestEncryptOption(const PdfCommon::EncryptOptionTD& request);
    // Replaces the protection, too. Afterwards, SetDestEncryptOption() takes the bits of `permissions` as
    // they are, and ignores `revision`.
    bool SetEncryptionTD(const PdfCommon::EncryptionTD& request);

    // --- the output, which can be written any number of times. The functions return 0, or the reason of a
    // failure: 5000 without a document, 5002 when it needs another password, 3002 when a password of the
    // source can't be kept, 1003 when the stream fails or the path is null. Other failures of saving are
    // exceptions.

    [[nodiscard]] int DoEncryptFile(std::ostream& output);
    [[nodiscard]] int DoEncryptFile(const char* path);
    [[nodiscard]] int DoEncryptFile(std::ostream& output, PDF_Base::FileArrangement& arrangement);

    // The version as a number: 140 for "%PDF-1.4"; 0 for any text but the headers of 1.0 to 1.7.
    static int CheckPDFVersion(const char* header);
    // The header with the lowest version, from 1.0 to 1.7, that the text contains; null when there is none.
    static const char* FindPDFVersion(const std::string& text);

private:
    int protectAsAsked(PDF_Base::OutputRequest& request) const;
    template <typename Save>
    int write(Save&& save) const;

    std::shared_ptr<PDF_Base::OpenedDocument> source_;  // null when the source is no document
    // The request without its protection, which is in `security_`.
    PDF_Base::OutputRequest request_;
    std::optional<PdfCommon::EncryptOptionTD> security_;
    bool arePermissionsReady_ = false;
    std::string version_;          // the header that SetPDFVersion() got
    mutable std::string uriText_;  // the text that GetUriEntry() handed out
};

}  // namespace PLEXO_ENCRYPT
