#pragma once

// For the library's own sources; not installed.

#include <unicode/unistr.h>

#include <list>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "pdfbase/copy/commObject.h"
#include "pdfbase/copy/copiedFields.h"
#include "pdfbase/copy/copyKey.h"
#include "pdfbase/copy/fileKey.h"
#include "pdfbase/copy/letterPages.h"
#include "pdfbase/copy/ownVersions.h"
#include "pdfbase/document/document.h"
#include "pdfbase/document/outputRequest.h"
#include "pdfbase/io/crossReference.h"
#include "pdfbase/io/unpackingBudget.h"
#include "pdfbase/object/tree.h"
#include "pdfbase/outlines/outlineEditor.h"
#include "pdfbase/page/page.h"
#include "pdfbase/page/pageNumbers.h"
#include "pdfbase/security/pdfEncrypt.h"

namespace PDF_Base {

class PDFReader;
class PlannedChanges;
struct SavePlan;
struct JudgingState;
class PDFThreadList;

// Whether a load found nothing that could be a document. Returns false for a protected document that can't be
// opened.
inline bool foundNoDocument(int loadResult) {
    return loadResult == LOAD_NO_PDF || loadResult == LOAD_NO_CATALOG || loadResult == LOAD_NOT_READABLE ||
           loadResult == LOAD_SOURCE_FAILED;
}

// What was read from the source, and the objects that were added later.
struct SourceState {
    SourceState();
    ~SourceState();

    // Reads the source; null for a new document. The reader is declared above the objects, so that it is
    // destroyed after them. Otherwise its destructor would read the contents of their streams into memory.
    std::unique_ptr<PDFReader> reader;
    UnpackingBudget unpacking;

    int loadOption = LOAD_PAGES_FOR_OPEN_ACTION | LOAD_NAMES_AND_OUTLINES | LOAD_ARTICLE_THREADS;
    bool screenShowLoad = false;
    bool acceptsLaterVersions = false;
    int loadResult = LOAD_DONE;  // the result of the last load; a new document counts as loaded

    std::string preamble;        // the bytes in front of "%PDF-"
    std::string headerVersion;   // such as "%PDF-1.4"; empty until a new document gets its catalog
    std::int64_t startXref = 0;  // the number behind the last "startxref"; it counts from the header
    // The newest trailer or the dictionary of the newest cross-reference stream, without /Prev and /Index.
    PDFSmartPtr<PDFDictionary> trailer = makeObject<PDFDictionary>();
    bool hasClassicTrailer = false;  // whether the source has a cross-reference table with a trailer
    bool encrypted = false;
    bool linearized = false;
    std::optional<int> archivePart;  // 1 for PDF/A-1, 0 for none; found out when first needed
    std::string fileId1, fileId2;    // the elements of /ID

    XRefEntries xrefEntries;                                  // the source's objects
    std::map<IndirectObj, PDFSmartPtr<PDFObject>> objectMap;  // the objects that were added later
    unsigned nextObjectNumber = 1;
    // Tells for each object number whether the source has a reference to it; found out when first needed. A
    // new object never gets a number that the source refers to, because the reference would then lead to the
    // new object.
    std::optional<std::vector<bool>> isReferredTo;
    std::vector<CrossReferenceStream> crossReferenceStreams;
    // Where object 1 may stand although a table calls it free; 0 when nowhere. The rows of such a table may
    // be miscounted; see crossReferenceRepair.cpp.
    std::int64_t possibleFirst = 0;
    // The positions of the cross-reference sections, the newest first.
    std::vector<std::int64_t> sectionPositions;
    // The caller's stream; null for a path. It may throw exceptions, which ByteCursor and the functions of
    // io/fileRange.h know. When OpenedDocument has repaired a damaged file, the reader reads the file with
    // new cross references behind its end. This stream is the file without them.
    std::istream* file = nullptr;
    std::shared_ptr<JudgingState> judging;  // what was found out about signatures; null until somebody asks
};

// The pages in their order. Viewers find the pages through the page tree in the file, so the tree that a save
// writes must have the same pages in the same order.
struct PageListState {
    std::vector<PDFSmartPtr<PDFPage>> pageList;
    bool pagesLoaded = false;
    // Whether the page tree of the source is as the standard wants it. If not, other programs may find
    // different pages. This is known when the pages are loaded.
    bool isTreeSound = true;
    // Whether nobody has looked yet for pages that share annotations. See PDFDocImpl::separatePages().
    bool mayShareAnnotations = false;
    // The number from setPageNum(). Unless it is 0, getPageNum() returns it until the list is loaded.
    int pageCount = 0;
    enum Edit : unsigned { PAGE_ADDED = 1, PAGE_DELETED = 2, PAGES_SWAPPED = 4, PAGE_MOVED = 8 };
    unsigned pageEditFlags = 0;
    // The pages that were read from the source or added by addPage(), each with the document that it comes
    // from. deletePage() removes a page from this set, unless `pageList` still has the same page at another
    // place.
    std::set<std::pair<IndirectObj, const PDFDocImpl*>> documentPages;
    // The empty signature fields that several pages show, each with the first page that shows it. Only this
    // page takes the field along when it gets another size.
    std::map<const PDFDictionary*, const PDFDictionary*> sharedSignatures;
    std::vector<PDFSmartPtr<PDFPage>> deletedPages;  // without pages that came from other documents
    // The value of /PageLabels when the pages were loaded. When the catalog has another value later, a caller
    // has written labels for the edited list.
    PDFSmartPtr<PDFObject> sourceLabels;
    std::unique_ptr<PDFThreadList> threads;

    PageListState();
    ~PageListState();
};

// A destination that leads to a page of the document.
struct PageDestination {
    unsigned page = 0;  // the number of the page's object
    PDFSmartPtr<PDFObjectArray> array;
};

// The bookmarks, and the names of destinations. Both are read when somebody needs them.
struct OutlineState {
    bool itemsRead = false;
    bool edited = false;
    PDFTree outlineTree;                           // its items are of the type PDFOutline
    std::map<unsigned, PDFTreeNodeTD*> itemNodes;  // the nodes of the tree, by the indices of their items
    std::set<IndirectObj> erasedItems;             // left out when the document is written
    PDFOutlineEdit editor;
    PageNumbers pageNumbers;

    // The values in all name trees of the document. The key is the name of the value, byte for byte. If
    // several values have the same name, the first one counts, and the tree /Dests is read before the others.
    std::map<std::string, PDFSmartPtr<PDFObject>, std::less<>> namedDests;
    bool namesRead = false;

    // The destinations of links and bookmarks, and those with names. Known only between two pages that get
    // another size, and only while page/keptDestinations.h asks for it.
    std::optional<std::vector<PageDestination>> destinations;
    bool keepsDestinations = false;
};

// What this document takes from other documents, and what it keeps for documents that take something from it.
struct MergeState {
    // The numbers that this document has given to objects of other documents, and to new objects of its own
    // that were passed to putObject(). These numbers never change.
    std::map<CopyKey, unsigned> putCopyMap;
    std::vector<PDFCommObject> putCopyList;  // objects of other documents that were given to putObject()
    // For each document whose pages were added: the first of these documents whose file has the same bytes.
    // Mostly this is the document itself.
    std::map<PDFDocImpl*, PDFDocImpl*> sourceKeys;
    std::multimap<int, PDFDocImpl*> firstSources;  // the values of `sourceKeys`, by a hash of their /ID

    CFileKey fileKey;  // found out when first asked for
    bool fileKeyKnown = false;
    std::string sourceDigest;
    // Objects of this document that only other documents need, because they have taken pages from this
    // document: copies of pages and annotations, and values that pages inherit. Also the versions that
    // `ownVersions` has made. A save of this document leaves these objects out.
    std::set<IndirectObj> lentObjects;
    // For each inherited value that copies of pages need: the object in `lentObjects` that holds the value.
    // Null for a small value, which is repeated in each copy.
    std::map<const PDFObject*, PDFSmartPtr<PDFIndirect>> inheritedValues;
    std::map<const PDFDocImpl*, CopiedFields> copiedFields;  // by the documents that the fields come from
    // The documents whose forms calculate, but not in the last file that was saved. See stoppedForms.h.
    std::set<const PDFDocument*> stoppedForms;
    // The copies that addPage() has made of pages of this document.
    struct CopiedPage {
        IndirectObj original;
        int numberInFile = 0;                                         // of the original
        std::map<IndirectObj, PDFSmartPtr<PDFIndirect>> fields = {};  // see OwnAnnotations
    };
    std::map<IndirectObj, CopiedPage> copiedPages;
};

// The view settings that callers made, and the page at which the document opens.
struct ViewState {
    std::optional<B_PDFPageLayout> pageLayout = {};
    std::optional<B_PDFPageMode> pageMode = {};
    std::optional<B_ViewPreference> viewPreference = {};
    struct BaseUri {
        std::string text;
        bool isHex;
    };
    std::optional<BaseUri> baseUri = {};
    std::string uriOfSource;  // getURIEntry() returns a pointer to this text

    bool openActionPresent = false;
    bool openActionChanged = false;  // to be rebuilt when the document is written
    B_DisplayPos displayPos;
    int openPageNo = 1;
    IndirectObj openPageRef;
    const PDFDocImpl* openPageDoc = nullptr;  // the document of that page; null means this document
};

// The key of the font cache. Keys that differ only in `embed` count as equal.
struct FontKey {
    icu::UnicodeString family;
    int weight = 0;
    bool italic = false;
    bool vertical = false;
    bool embed = false;

    bool operator<(const FontKey& other) const;
};

// Settings that callers made for all saves, and data that later saves or calls use again, such as fonts.
struct OutputState {
    OutputState();
    ~OutputState();

    // The version that setVersion() was given; UNKNOWN when there is no such version. Without a value, the
    // version of the source counts.
    std::optional<PdfCommon::PdfVersion> version;
    bool hasNewInformation = false;  // setinfoDic() was called, so the XMP metadata must change
    bool hasSig = false;
    bool checkAnnotation = false;
    enum Compression { NOT_SET = 0, COMPRESS = 1, LEAVE = 2 } textAndLineArtCompress = NOT_SET;
    bool compressesAll = false;
    APLangType annotAPLang = APPEARANCE_JAPANESE;
    std::vector<OutputRequest::EncryptEntry> encryptEntries;
    // Every call of PDFDocument::createFont() gets a font with a size of its own. The fonts of a list share
    // what is written.
    std::map<FontKey, std::list<Font>> fonts;
    // The objects that addOnce() has added, by the number of bytes of their contents.
    std::multimap<std::size_t, IndirectObj> addedOnce;
    // See annotations/packedForm.h. Only the last packed form stays in memory, because the next stamp often
    // shows the same one.
    std::shared_ptr<const std::string> lastPackedForm;
    std::map<IndirectObj, std::weak_ptr<const std::string>> packedForms;
    std::map<std::weak_ptr<const std::string>, PDFSmartPtr<PDFIndirect>, std::owner_less<>> unpackedForms;
    // The position at which the last save wrote each object, counted from the start of the output. Objects in
    // object streams have no position.
    std::map<IndirectObj, std::int64_t> writtenPositions;
};

// Everything that one open document consists of. PDFDocument forwards to it; the other classes of the library
// work directly on its groups, such as `source` and `pages`. The comment above each block of functions names
// the file that has them.
class PDFDocImpl {
public:
    explicit PDFDocImpl(PDFDocument* facade);
    ~PDFDocImpl();
    PDFDocImpl(const PDFDocImpl&) = delete;
    PDFDocImpl& operator=(const PDFDocImpl&) = delete;

    // These groups are destroyed in the reverse order of this list.
    PDFDocument* const owner;
    PDFEncrypt security;
    SourceState source;
    PageListState pages;
    OutlineState outline;
    MergeState merge;
    OwnVersions ownVersions{*this};
    LetterPages letterPages{*this};
    ViewState view;
    OutputState output;

    // documentState.cpp
    void setRecipient(CryptoHandle privateKey, CryptoHandle certificate);  // must be called before loading
    int load(std::istream& stream);
    int load(const char* path);
    PDFObject* parseIndirectObj(const IndirectObj& reference, bool decrypt = true);
    // Returns the first number from `next` on that a new object can have, and sets `next` to the number after
    // it. Every new object gets its number here.
    unsigned takeNumber(unsigned& next);
    PDFSmartPtr<PDFIndirect> addObject(PDFObject* object);
    PDFDictionary* getCatalog();
    PDFDictionary* getFileInfo();
    std::istream* getIstream();
    std::int64_t getSourceFileIndPos(const PDFIndirect* reference) const;
    std::string& getVersion();
    PdfCommon::PdfVersion versionOf(const std::string& version) const;

    // pageList.cpp
    bool loadPages();
    PDFPage* getPage(int number);
    // Returns the page for a caller, who may change it. So a page of another document gets entries of its own
    // first.
    PDFPage* getOwnPage(int number);
    // Gives pages that share annotations their own, if OpenedDocument wants this. Called before somebody
    // changes, moves or deletes a page. Otherwise nobody needs these copies, and the file would only grow.
    void separatePages();
    int getPageNum();
    void setPageNum(int count);
    bool getPageSize(float& width, float& height, int number);
    bool isThisPageInDoc(const PDFDocImpl* document, const IndirectObj& page) const;
    bool readArticleThreads();

    // copy/addedPages.cpp
    bool addPage(PDFPage* page);
    void getPDFFile(CFileKey& key);

    // copy/putObject.cpp
    bool putObject(PDFObject* target, const char* key, PDFDocument* from, PDFObject* value);

    // page/pageListEditing.cpp. False means that the page list is as before.
    bool deletePage(int number);
    bool movePage(int from, int to);
    bool swapPage(int first, int second);
    bool insertBlankPage(int before, float width, float height, int rotation);

    // page/deletedPages.cpp. A save of the whole file leaves out the deleted pages, and everything that only
    // these pages show.
    void leaveOutDeletedPages(SavePlan& plan, bool isUpdate);

    // documentOutline.cpp
    PDFDictionary* getOutlines();
    PDFOutlineEdit* getOutlineEdit();
    void setWriteOutlineType(int type);
    void prepareOutline(bool incremental);  // saving calls it

    // information.cpp
    bool getinfoDic(InfoDic& information);
    void setinfoDic(const InfoDic& information);
    PDFDictionary& needFileInfo();  // makes the dictionary when there is none
    static void putInformation(PDFDictionary& dictionary, const InfoDic& information);

    // archiveMetadata.cpp
    int archivePart();
    // Writes values of /Info into the XMP metadata. With `hasNewTexts`, writes all texts and dates, and
    // removes metadata that can't be read. Otherwise writes only the date of the last change, and only when
    // the document is made for archives.
    void putMetadata(SavePlan& plan, PDFDictionary& information, bool hasNewTexts);

    // viewSettings.cpp
    bool getViewPreference(B_ViewPreference& preference);
    void setViewPreference(const B_ViewPreference& preference);
    bool getPDFPageMode(B_PDFPageMode& mode);
    void setPDFPageMode(B_PDFPageMode mode);
    bool getPDFPageLayout(B_PDFPageLayout& layout);
    void setPDFPageLayout(B_PDFPageLayout layout);
    bool getURIEntry(B_URIEntry& entry);
    void setURIEntry(const B_URIEntry& entry);
    bool getDisplayPos(B_DisplayPos& position);
    void setDisplayPos(const B_DisplayPos& position);
    bool getPageNo(unsigned& number);
    void setPageNo(int number);

    // outputOptions.cpp
    bool hasMDPSig();
    Font* copyOfFont(const FontKey& key);  // null when the document has no such font
    Font* keepFont(Font font);
    // Writes the fonts of this document into their objects. Those of other documents are prepared when
    // objects are copied from there.
    void prepareFonts();

    // saving.cpp
    void save(std::ostream& stream, const OutputRequest& request);
    void save(const char* path, const OutputRequest& request);
    void makeCatalog();  // gives a new document its catalog

    // signatureForm.cpp; saving calls it
    void prepareSignatureForm();

private:
    int openSource(std::unique_ptr<PDFReader> reader);
    void chooseDisplay(ViewState& chosen, const B_DisplayPos& position) const;
    void choosePage(ViewState& chosen, int number);
    void putViewSettings(PlannedChanges& changes, const PdfCommon::ViewRequest& request);
    void putOpenAction(PDFDictionary& catalog, const ViewState& chosen);
    void checkUpdate(const OutputRequest& request) const;
    void needIdentity();
    OutputRequest completed(const OutputRequest& wanted);
    void planSave(SavePlan& plan, const OutputRequest& request);
    PDFDictionary& planInformation(SavePlan& plan, const OutputRequest& request);
    void planSecurity(SavePlan& plan, const OutputRequest& request);
    void protectOutput(SavePlan& plan, const OutputRequest& request);
    std::string putIdentifiers(SavePlan& plan);  // returns the present time as a date

    std::string sourceVersion_;  // found out by getVersion()
};

}  // namespace PDF_Base
