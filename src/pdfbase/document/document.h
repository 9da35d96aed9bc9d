#pragma once

#include <cstdint>
#include <iosfwd>
#include <memory>
#include <string>

#include "pdfbase/object/array.h"
#include "pdfbase/object/dictionary.h"
#include "pdfbase/object/reference.h"
#include "pdfcommon/documentInformation.h"
#include "pdfcommon/viewSettings.h"
#include "platform/cryptoHandle.h"

namespace PDF_Base {

class FileArrangement;
class Font;
class PDFDocImpl;
class PDFEncrypt;
class PDFOutlineEdit;
class PDFPage;
class PDFTree;
class TimeStamp;
struct CFileKey;
struct OutputRequest;

// The results of load().
enum B_LoadResult : std::int32_t {
    LOAD_NO_CATALOG = 0,
    LOAD_DONE = 1,                     // 0 is a failure. Callers rely on it.
    LOAD_NO_PDF = 1000,                // no usable header or cross references
    LOAD_NOT_READABLE = 1005,          // the stream or file cannot be read
    LOAD_UNSUPPORTED_SECURITY = 2000,  // a security handler or cipher that we don't know
    LOAD_NO_MATCHING_KEY = 2999,       // encrypted for other certificates
    LOAD_WRONG_PASSWORD = 3000,
    LOAD_SOURCE_FAILED = -1,  // used only inside the libraries: load() throws a B_PlexaErr instead
};

// Thrown by load() when the source is too short for a document, or when it fails while the place of its cross
// references is looked for.
enum B_PlexaErr : std::int32_t { PLEXA_SOURCE_FAILED = 1 };

// The options for loading a document. By default, all of them are set. Merging needs LOAD_NAMES_AND_OUTLINES
// for each source. Without this option, the result lacks the bookmarks of the source, and links to named
// destinations may lead nowhere.
enum LoadOption : int {
    LOAD_PAGES_FOR_OPEN_ACTION = 1,
    LOAD_NAMES_AND_OUTLINES = 2,
    LOAD_ARTICLE_THREADS = 4,
};

// The language of generated annotation appearances.
enum APLangType : std::int32_t { APPEARANCE_JAPANESE = 0, APPEARANCE_ENGLISH = 1 };

// A PDF document: read from a stream or file, or new. Its objects are read when first asked for, so a
// caller's stream must stay open and unchanged as long as the document lives. Plain pointers that a function
// returns belong to the document. They become invalid when the object is removed from the document, and when
// the document is loaded again or destroyed.
//
// Only one thread at a time may use a document and what it returns. Saving a document also uses the documents
// whose pages it has taken. Threads that need the same file open it once for each thread.
class PDFCORE_EXPORT PDFDocument {
public:
    PDFDocument();
    ~PDFDocument();
    PDFDocument(const PDFDocument&) = delete;
    PDFDocument& operator=(const PDFDocument&) = delete;

    // --- loading. A second load() discards the first document and all settings. load() refuses some damaged
    // documents that viewers show. OpenedDocument (pdfbase/document/openedDocument.h) also opens such
    // documents.

    void setLoadOption(const int& option);
    // Makes load() read only what a quick look at the page count, the version and the protection needs.
    void setScreenShowLoad(const bool& quick);
    // After this call, load() accepts documents whose header names a later version than 1.7. Otherwise load()
    // refuses them. Objects that only later versions have stay as they are.
    void acceptLaterVersions();

    // Load a document. Return a B_LoadResult, or throw a B_PlexaErr.
    [[nodiscard]] int load(std::istream& source);
    [[nodiscard]] int load(std::istream& source, const unsigned char* password, unsigned length);
    [[nodiscard]] int load(std::istream& source, CryptoHandle privateKey, CryptoHandle certificate);
    [[nodiscard]] int load(const char* path);
    [[nodiscard]] int load(const char* path, const unsigned char* password, unsigned length);
    [[nodiscard]] int load(const char* path, CryptoHandle privateKey, CryptoHandle certificate);

    // --- objects

    // Returns the object that the reference names; null when there is no such object, or when it is damaged.
    // Throws a std::exception when the source fails, when a content can't be decrypted, or when reading would
    // take too much time or memory. With `decrypt` false, the strings and streams of an encrypted source are
    // returned as they are stored.
    PDFObject* parseIndirectObj(PDFIndirect* reference, bool decrypt = true);
    // Gives the object the next free number. Returns the reference to the object.
    PDFSmartPtr<PDFIndirect> addObject(PDFObject* object);
    // Put an object of another document into an array, dictionary or stream of this document, with all that
    // the object needs. Each save copies the object from the other document. That document and its source
    // must stay open until this document is saved for the last time. Return false when the object can't be
    // put there.
    bool putObject(PDFObject* target, const char* key, PDFDocument* source, PDFIndirect* value);
    bool putObject(PDFObject* target, const char* key, PDFDocument* source, PDFObject* value);

    PDFDictionary* getCatalog();   // null when there is none
    PDFDictionary* getFileInfo();  // the /Info dictionary; null when there is none
    std::istream* getIstream();    // null without a source
    // Returns the position at which the last save wrote this object. Returns -1 when that save didn't write
    // the object, or put it into an object stream. An incremental save writes only the objects that have
    // changed. When the document has no source, the result is always -1.
    std::int64_t getSourceFileIndPos(PDFIndirect* reference);

    // --- pages, numbered from 1

    PDFPage* getPage(const int& number);
    int getPageNum() const;
    void setPageNum(int count);  // sets what getPageNum() returns until the page list is read
    bool getPageSize(float& width, float& height, int number);
    // Appends a page, normally of another document. Each save copies the page from there: the other document
    // and its source must stay open until this document is saved for the last time. A page that this document
    // has already is copied, and the copy gets annotations of its own. An incremental save can't write pages
    // of other documents. Somebody may draw on the added page, turn it and so on, as soon as getPage() has
    // returned it here. This changes neither the other document nor others that took the same page.
    bool addPage(PDFPage* page);
    // After these edits, viewers show the same label for each page as before, such as "iv". A blank page gets
    // an empty label in a document with labels.
    bool deletePage(const int& number);
    bool movePage(const int& from, const int& to);
    bool swapPage(const int& first, const int& second);
    bool insertBlankPage(const int& before, const float& width, const float& height, int rotation);
    bool isThisPageInDoc(PDFDocument* source, PDFIndirect page);
    void getPDFFile(CFileKey& key);

    // --- version and security

    std::string& getVersion();  // such as "%PDF-1.4"; from the catalog's /Version when that is higher
    void setVersion(const char* header);
    // Returns 100 for PDF 1.0 to 107 for PDF 1.7, and 0 for a text that names none of these versions.
    int CheckPDFVersion(const char* text);
    // CheckSourceFilePDFVersion() returns the version of the source. When the header of the source names a
    // later version than 1.7, the source counts as 1.7. CheckDestFilePDFVersion() returns the version that
    // setVersion() asked for, or else the version of the source. Both results are numbers like those of
    // CheckPDFVersion(text).
    int CheckSourceFilePDFVersion();
    int CheckDestFilePDFVersion();
    int CheckPDFVersion();  // the same as CheckDestFilePDFVersion()

    bool isEncrypted() const;  // whether the source is encrypted
    PDFEncrypt* getEncrypt();  // never null
    // Further entries for the /Encrypt dictionary of the next saves.
    void SetEncString(std::string& key, std::string& value);
    void SetEncString(std::string& key, PDFObjectArray* value);
    bool isLinearized() const;

    // --- view settings. Getters return false, and leave their argument as it is, when the document doesn't
    // have the setting. When the source has no open action, getDisplayPos() and getPageNo() return false even
    // after a call of their setters.

    bool readViewPreference();  // whether the document has viewer preferences
    bool getViewPreference(B_ViewPreference& preference);
    void setViewPreference(const B_ViewPreference& preference);
    bool getPDFPageMode(B_PDFPageMode& mode);
    void setPDFPageMode(const B_PDFPageMode& mode);
    bool getPDFPageLayout(B_PDFPageLayout& layout);
    void setPDFPageLayout(const B_PDFPageLayout& layout);
    bool getURIEntry(B_URIEntry& entry);
    void setURIEntry(const B_URIEntry& entry);
    bool getDisplayPos(B_DisplayPos& position);
    void setDisplayPos(const B_DisplayPos& position);
    bool getPageNo(unsigned& number);  // the page to open at
    void setPageNo(const int& number);

    // --- information, outline

    bool getinfoDic(InfoDic& information);
    void setinfoDic(const InfoDic& information);
    // Sets the bytes in front of the header. Returns false for an empty text, and for bytes behind which
    // viewers wouldn't find the header.
    bool setPDFUserInfo(const std::string& bytes);
    const char* getPDFUserInfo();

    PDFOutlineEdit* getOutlineEdit();
    PDFTree getOutlineTree();
    // Chooses which bookmarks a save keeps: 0 all, 1 all except those whose page was deleted, 2 none.
    void setWriteOutlineType(int type);

    // --- what goes into the output

    bool setAnnotAPLang(const APLangType& language);
    const APLangType& getAnnotAPLang() const;
    void setHasSig(bool hasSignature);  // the document is about to be signed
    bool hasMDPSig();                   // a certifying signature is there
    void setCheckAnnotation(bool check);
    void SetTextAndLineArtCompress(bool compress);
    // Makes saves compress all streams that they write and that have no filter yet. Saves that aren't
    // incremental then also leave out the bytes in front of the header.
    void compressAllStreams();
    // Returns a font for texts in this document; null when there is no such font. Each call returns a font
    // with a size and a colour of its own. The file gets one font for all calls with the same arguments, also
    // when `embed` differs: the first call decides whether it is embedded.
    Font* createFont(const char16_t* family, int weight, bool italic, bool vertical, bool embed);

    // --- saving. Throws a std::exception when the output is not complete; the file at `path` is then as it
    // was. Does nothing when `path` is null. An incremental save copies the source and appends what changed.

    void save(std::ostream& output, bool incremental);
    void save(const char* path, bool incremental);
    // Write the whole document, with its objects in the order that `arrangement` chooses.
    void save(std::ostream& output, FileArrangement& arrangement);
    void save(const char* path, FileArrangement& arrangement);
    // Write the document as the request says; see outputRequest.h.
    void save(std::ostream& output, const OutputRequest& request);
    void save(const char* path, const OutputRequest& request);

    // Sign a file that was saved with a placeholder for the signature. `offset` is a position in front of the
    // placeholder, with no other /Contents between them; see SignatureContext.
    void signaturesave(std::iostream& file, std::int64_t offset, CryptoHandle key, CryptoHandle certificate,
                       const TimeStamp* timeStamp, const CryptoHandle* certificates,
                       unsigned certificateCount, int digestKind);
    void signaturesave(const char* path, std::int64_t offset, CryptoHandle key, CryptoHandle certificate,
                       const TimeStamp* timeStamp, const CryptoHandle* certificates,
                       unsigned certificateCount, int digestKind);

    // For the other classes of this library.
    PDFDocImpl* getDocImpl() const { return impl_.get(); }

private:
    PDFDocImpl& freshState();

    std::unique_ptr<PDFDocImpl> impl_;
};

}  // namespace PDF_Base
