#pragma once

#include <iosfwd>
#include <memory>
#include <optional>
#include <string>

#include "pdfbase/document/document.h"
#include "pdfcommon/deniedRights.h"
#include "pdfcommon/pdfVersion.h"
#include "pdfcommon/protection.h"

namespace PDF_Base {

enum class OpenedFor {
    LOOKING,    // for a quick look at the page count, the version and the protection
    REWRITING,  // for saves that write the whole file anew: each page can be changed alone
    UPDATING,   // for updates and for judging signatures: signed documents that can be read aren't repaired
};

// Opens a document. Unlike PDFDocument::load(), this class also opens damaged documents that viewers still
// show. Later versions than 1.7 are accepted. When the cross references are damaged, the file is searched for
// its objects. Every operation on documents begins with this class.
//
// The source must stay open and unchanged as long as this object lives.
class PDFCORE_EXPORT OpenedDocument {
public:
    // `loadOptions` holds the bits of LoadOption. When it has no value, LOOKING sets none of these options,
    // and the other uses set all of them.
    OpenedDocument(std::istream& source, const DocumentKey& key, OpenedFor use,
                   std::optional<int> loadOptions = std::nullopt);
    OpenedDocument(const char* path, const DocumentKey& key, OpenedFor use,
                   std::optional<int> loadOptions = std::nullopt);
    ~OpenedDocument();
    OpenedDocument(const OpenedDocument&) = delete;
    OpenedDocument& operator=(const OpenedDocument&) = delete;

    B_LoadResult result() const { return result_; }
    bool isOpen() const { return result_ == LOAD_DONE; }
    // Why the document didn't open, as an English sentence for the user; empty when it did.
    std::string obstacle() const;
    // Returns what the user should know about an open document: that the file was cut off, or that its pages
    // need objects that are missing or damaged. The text is an English sentence, and empty for sound files.
    // For a damaged file, this call may read everything that the pages need.
    std::string warning() const;
    // Whether no document was found through the cross references, so that the file was searched for its
    // objects. Some objects may be lost.
    bool isRebuilt() const { return isRebuilt_; }
    PDFDocument& document() const { return *document_; }  // useful only when the document is open

    // --- the state of the document when it was opened. Later changes have no effect on these functions.

    // Tells which of the document's passwords was given. Returns PASSWORD_NOT_TESTED for an open document
    // that isn't protected by passwords. Returns PASSWORD_NONE_FITS when no password can open the document,
    // for example because the file is damaged.
    PdfCommon::PassWordTypeOU passwordState() const { return passwordState_; }
    // Whether the document was opened by the owner's password, or by the certificate of a recipient who has
    // all rights. Also true when it isn't encrypted. Only the owner may change the protection.
    bool isOpenedByOwner() const;
    const PdfCommon::DeniedRights& deniedRights() const { return denied_; }
    int pageCount() const { return pageCount_; }
    PdfCommon::PdfVersion version() const { return version_; }

private:
    void load(std::istream& source, const DocumentKey& key, OpenedFor use, std::optional<int> loadOptions);
    void describe();

    // Each of the next three members reads from those above it, so their order matters.
    std::unique_ptr<std::istream> file_;
    std::unique_ptr<std::istream> repaired_;
    std::unique_ptr<PDFDocument> document_;

    B_LoadResult result_ = LOAD_NOT_READABLE;
    bool isRebuilt_ = false;
    bool lacksEnd_ = false;
    mutable bool lacksObjects_ = false;    // objects that pages need are missing or damaged
    mutable bool mayLackObjects_ = false;  // nobody has looked yet whether there are such objects
    PdfCommon::PassWordTypeOU passwordState_ = PdfCommon::PASSWORD_NONE_FITS;
    PdfCommon::DeniedRights denied_;
    int pageCount_ = 0;
    PdfCommon::PdfVersion version_ = PdfCommon::PdfVersion::UNKNOWN;
};

}  // namespace PDF_Base
