#pragma once

#include <cstdint>
#include <iosfwd>
#include <memory>
#include <string>

#include "linearizer/export.h"
#include "pdfcommon/documentInformation.h"
#include "pdfcommon/sourceSummary.h"
#include "pdfcommon/viewSettings.h"
#include "platform/cryptoHandle.h"

namespace PDF_Linearizer {

// The result of opening a source.
enum PDFSTATE : std::int32_t {
    LINEARIZER_OPEN = 100,
    LINEARIZER_UNSUPPORTED = 101,     // an unknown security handler or cipher, or no version behind "%PDF-"
    LINEARIZER_NOT_READABLE = 102,    // the source can't be read, or has no pages
    LINEARIZER_OPEN_OPTIMIZED = 103,  // open, and already arranged for the web
    LINEARIZER_LOCKED = 104,          // the password, or key and certificate, doesn't fit
};

// The result of an output.
enum PDFLinearizeState : std::int32_t {
    LINEARIZE_DONE = 0,
    LINEARIZE_ONTO_SOURCE = 1,
    LINEARIZE_NOT_WRITTEN = 2,  // writing failed, or the file would have 4 GiB or more
    LINEARIZE_NOT_PROTECTED = 3,
};

// The errors of CPDFLinearizer, thrown by value.
enum PDFLinearizeErr : std::int32_t {
    LINEARIZE_SOURCE_FAILED = 1,  // there is no readable source, or a path is null
    LINEARIZE_ERROR = 8,          // any other error
};

// Protection by passwords or for certificates, with the rights that are denied. For passwords that somebody
// has typed, give the bytes that PDF_Base::passwordBytes() returns: otherwise other viewers refuse them.
struct B_EncryptionTD {
    struct Recipient {
        CryptoHandle certificate = 0;
        PdfCommon::DeniedRights denied;
    };

    PdfCommon::DeniedRights denied;        // for documents with passwords
    unsigned char ownerPassword[33] = {};  // at most 32 bytes, and zeros behind them
    unsigned char userPassword[33] = {};
    // In bits. A request for passwords needs a length from 40 to 128, but the PDF version of the output
    // decides how long the key becomes.
    std::int32_t keyLength = 0;
    bool encryptMetadata = true;
    std::int32_t method = PdfCommon::METHOD_RC4;
    std::int32_t reserved = 0;
    std::int32_t recipientCount = 0;
    std::int32_t mode = 0;  // 0 passwords, 1 certificates
    const Recipient* recipients = nullptr;
};

// Writes a document anew so that a browser shows its first page before the rest has arrived. On request, the
// output gets other information, view settings and protection. Whatever the caller doesn't set stays as it is
// in the source, with one exception: every signature of the source becomes invalid, because it covers the
// bytes of the file that somebody signed.
//
// A source stream must stay open as long as this object lives. When the source couldn't be opened, the
// getters return false, 0 or null, and GetFirstPage() and DoLinearizePDF() throw.
class PDFLINEARIZER_EXPORT CPDFLinearizer {
public:
    // All constructors throw a PDFLinearizeErr for a null path and for a stream that has already failed.

    // A null pointer means that there is no password. When `length` is 0, the password ends at its first zero
    // byte, or after 32 bytes.
    CPDFLinearizer(const char* path, PDFSTATE& state, const unsigned char* password, unsigned int length);
    CPDFLinearizer(std::istream& source, PDFSTATE& state, const unsigned char* password, unsigned int length);
    // Constructors for documents that are encrypted for certificates.
    CPDFLinearizer(const char* path, PDFSTATE& state, CryptoHandle privateKey, CryptoHandle certificate);
    CPDFLinearizer(std::istream& source, PDFSTATE& state, CryptoHandle privateKey, CryptoHandle certificate);
    ~CPDFLinearizer();
    CPDFLinearizer(const CPDFLinearizer&) = delete;
    CPDFLinearizer& operator=(const CPDFLinearizer&) = delete;

    // --- the source

    PdfCommon::PassWordTypeOU SetSourcePassword() const;  // which password opened the source
    PdfCommon::PassWordTypeOU GetEncryptState() const;    // the same as SetSourcePassword()
    bool GetSourceFileInfo(PdfCommon::SFileInfo& info) const;
    bool GetSourceInfoDic(PdfCommon::PdfInfoDic& information) const;
    bool GetEncryptOption(PdfCommon::EncryptOptionTD& option) const;
    bool GetEncryptionTD(B_EncryptionTD& encryption) const;  // leaves out the recipients
    bool GetFirstPage(unsigned int& page) const;             // 0 when the document has no /OpenAction
    bool GetPageLayout(PdfCommon::PDFPageLayout& layout) const;
    bool GetPageMode(PdfCommon::PDFPageMode& mode) const;
    bool GetViewPrefer(PdfCommon::ViewPreference& preference) const;
    bool GetUriEntry(PdfCommon::URIEntry& entry) const;
    // Returns the bytes that the output gets in front of its header: those of the last successful
    // setPDFUserInfo(), or else those of the source. Returns null when there are none.
    const char* getPDFUserInfo() const;

    // --- settings for the output. The setters return false for a value that isn't accepted. They have no
    // effect when the source couldn't be opened.

    bool SetDestInfoDic(const PdfCommon::PdfInfoDic& information);
    // The next two functions may return true for a request that is refused, for example when the source
    // wasn't opened with the owner's password. After a refused request, DoLinearizePDF() returns
    // LINEARIZE_NOT_PROTECTED until a valid request is made, or reservePKIEncryption() is called.
    bool SetDestEncryptOption(const PdfCommon::EncryptOptionTD& request);
    bool SetEncryptionTD(const B_EncryptionTD& request);
    void reservePKIEncryption();  // drops these requests: the protection of the source stays
    // Sets the page that viewers show first. Its objects stand in front of those of the other pages. With 0,
    // the output opens at the same page as the source. A number that no page has isn't refused, and
    // has the same effect as 0.
    bool SetFirstPage(unsigned int page);
    void SetPageLayout(const PdfCommon::PDFPageLayout& layout);
    void SetPageMode(const PdfCommon::PDFPageMode& mode);
    bool SetViewPrefer(const PdfCommon::ViewPreference& preference);
    bool SetDisplayPos(PdfCommon::DisplayPos* position);
    bool SetUriEntry(const PdfCommon::URIEntry& entry);
    void SetPDFVersion(const char* header);  // such as "%PDF-1.5"; a higher version of the source stays
    // Sets the bytes in front of the header. Viewers look only at the first 1,024 bytes of a file to see
    // whether it is arranged for the web. So these bytes should be short.
    bool setPDFUserInfo(const std::string& bytes);
    // Whether the output keeps the comment lines that stand behind the source's header. Those that don't fit
    // into the first 1,024 bytes are left out.
    void SetOutputCommentMode(const bool& keepsComments);
    bool GetOutputCommentMode() const;
    // Whether objects are packed into object streams. This makes the file smaller, but only programs that
    // know PDF 1.5 can read it. Without this call, objects are packed if the source has object streams and
    // can't be read without them, and in documents of PDF 1.5 or later with thousands of objects. Documents
    // of that size for archives by PDF/A-1 stay as they are.
    void setObjectCompress(const bool& packs);

    // --- the output

    PDFLinearizeState DoLinearizePDF(const char* path);
    PDFLinearizeState DoLinearizePDF(std::ostream* output);
    // Returns the position that an object of the source has in the last output. Returns -1 when there is no
    // output, when the output doesn't have the object, when the object is packed into an object stream, and
    // when the position is too large for an int.
    int getObjectPos(const unsigned int& number, const unsigned int& generation) const;
    // Returns the number that an object of the source has in the last output. Returns 0 when there is no
    // output, or when the output doesn't have the object.
    unsigned int getNewObjectNumber(const unsigned int& number, const unsigned int& generation) const;

private:
    struct Job;
    std::unique_ptr<Job> job_;
};

}  // namespace PDF_Linearizer
