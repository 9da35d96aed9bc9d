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
    LOOKING,    // tells what the summary below says, and little else
    REWRITING,  // by whole saves
    UPDATING,   // or to judge its signatures: signed documents that can be read stay as they are
};

// A document that was opened with care: later versions than 1.7 are accepted, and where the cross references
// are damaged or name the wrong places, everything that was found in the file is there all the same. So
// nobody loses what other readers show. Every operation on documents begins here.
//
// The source must stay open and unchanged as long as this lives.
class PDFCORE_EXPORT OpenedDocument {
public:
    // `loadOptions` are those of PDFDocument.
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
    // What the user should know about a document that opened: that the file was cut off, or that its pages
    // need objects that it doesn't have. An English sentence, empty for sound files. Where the file is
    // damaged, this reads all that the pages need.
    std::string warning() const;
    // Whether it had to be searched for its objects, so that some may be lost.
    bool isRebuilt() const { return isRebuilt_; }
    PDFDocument& document() const { return *document_; }  // of little use unless it is open

    // --- what was found, whatever is changed since

    // Which password opened it. PASSWORD_NONE_FITS when it can't be read at all.
    PdfCommon::PassWordTypeOU passwordState() const { return passwordState_; }
    // Whether that was the owner's, or there is none: only he may change the protection.
    bool isOpenedByOwner() const;
    const PdfCommon::DeniedRights& deniedRights() const { return denied_; }
    int pageCount() const { return pageCount_; }
    PdfCommon::PdfVersion version() const { return version_; }

private:
    void load(std::istream& source, const DocumentKey& key, OpenedFor use, std::optional<int> loadOptions);
    void describe();

    // Each reads from those above.
    std::unique_ptr<std::istream> file_;
    std::unique_ptr<std::istream> repaired_;
    std::unique_ptr<PDFDocument> document_;

    B_LoadResult result_ = LOAD_NOT_READABLE;
    bool isRebuilt_ = false;
    bool lacksEnd_ = false;
    bool lacksObjects_ = false;    // that pages need
    bool mayLackObjects_ = false;  // nobody has looked yet
    PdfCommon::PassWordTypeOU passwordState_ = PdfCommon::PASSWORD_NONE_FITS;
    PdfCommon::DeniedRights denied_;
    int pageCount_ = 0;
    PdfCommon::PdfVersion version_ = PdfCommon::PdfVersion::UNKNOWN;
};

}  // namespace PDF_Base
