#pragma once

#include <map>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "pdfbase/copy/copiedFields.h"
#include "pdfbase/copy/objectCopier.h"
#include "pdfbase/copy/plannedChanges.h"

namespace PDF_Base {

class PDFPage;

// The steps by which a save writes the pages that were added to a document, and all that belongs to them.

// Puts the document's own new pages into the page tree, behind its other pages. Functions that delete, move
// or insert pages call this function first, because they need all of the document's own pages in the tree.
void placeOwnPages(PDFDocImpl& document);

// The catalog's reference to a dictionary, such as "/Pages". The dictionary and the reference are made when
// they are missing.
PDFIndirect* needReference(PDFDocImpl& document, const char* key);

// Changes the document itself where a save needs it. For example, the document gets a page tree when it has
// none. Call this function before the functions below.
void preparePages(PDFDocImpl& document);

// Leaves out the parts of articles that stand on pages which the document doesn't have any more.
void pruneThreads(PDFDocImpl& document, SavePlan& plan);

// Puts what comes from other documents into the file: single objects, and pages in the order of the page
// list, with the bookmarks, form fields, articles and attached files of those documents. Only the written
// file changes, not `document`.
void mergeSources(PDFDocImpl& document, SavePlan& plan);
// The last step for a new document with pages of other documents. When it has many pages, they are divided
// among new nodes of the page tree.
void branchPages(PDFDocImpl& document, SavePlan& plan);

// When the page list was changed, writes labels with which each page reads as in its source. Pages of a
// source without labels are counted. Does nothing when no source has labels.
void keepPageLabels(PDFDocImpl& document, SavePlan& plan);
// Returns the number that the page, or the page that it is a copy of, has in its file; 0 for a new page.
int numberInFile(const PDFPage& page);

PDFDictionary* formOf(PDFDocImpl& document);
// The unsigned fields that the form of `source` lists. When `document` has a page of `source` more than once,
// each further page has copies of its fields, and the result has these copies, too. The kids of the fields
// aren't in the result, although they may be fields themselves.
std::vector<PDFIndirect*> sourceFields(PDFDocImpl& document, PDFDocImpl& source);
// Returns the wanted name. When that name is taken, returns a free name that begins with the wanted name, or
// with the first part of a very long one. Adds the result to `names`.
std::string takeName(TakenNames& names, std::string_view wanted);

// --- the steps of mergeSources()

// The other documents from which a save copies pages, in the order in which these pages first appear in the
// page list. Only the list for mergeLayers() also has the documents from which just single objects are
// copied. These stand at the end.
using SourceList = std::vector<PDFDocImpl*>;

bool hasOutlineToMerge(PDFDocImpl& document, PDFDocImpl& source);
void mergeOutlines(PDFDocImpl& document, const SourceList& sources, ObjectCopier& copier,
                   PlannedChanges& changes);
using SourceFontNames = std::map<std::string, std::string>;  // new names of a form's fonts, by the old names
struct SourceForm {
    SourceFontNames fontNames;
    // Whether all fields come along, each with a name that it had before and that no other field has.
    bool isWhole = true;
};
// Plans the changes that the fields of the sources need, before the pages are copied with these fields. With
// `rename`, fields that have the same name get different names.
std::map<PDFDocImpl*, SourceForm> prepareSourceFields(PDFDocImpl& document, const SourceList& sources,
                                                      ObjectCopier& copier, bool rename);
// A value of the document itself, or of one of its sources.
struct SourceValue {
    PDFDocImpl* source;
    PDFSmartPtr<PDFObject> value;
};
// Finds the places that values have in the file. Each object is copied once, because thousands of names may
// stand for the same large object.
class PlacedValues {
public:
    PlacedValues(PDFDocImpl& document, ObjectCopier& copier) : document_(document), copier_(copier) {}
    // Returns null when there is no such object.
    PDFSmartPtr<PDFObject> of(const SourceValue& value);
    // Writes these values as the name tree that the catalog's /Names has under `key`. Does nothing when there
    // are none.
    void writeNameTree(const char* key, const std::map<std::string, SourceValue>& named,
                       PlannedChanges& changes);

private:
    PDFDocImpl& document_;
    ObjectCopier& copier_;
    std::map<const PDFObject*, PDFSmartPtr<PDFObject>> known_;
};

// The scripts that the document and its sources have besides those of their fields. Several scripts may stand
// in one file only while each finds the functions and variables that it had before.
class DocumentScripts {
public:
    explicit DocumentScripts(PDFDocImpl& document) : document_(document) { isReadable_ = take(document); }
    // Adds the scripts of a source. Returns false and adds none when one of them has the name of another
    // document's script, or defines something that another document's script defines otherwise.
    bool take(PDFDocImpl& source);
    void write(ObjectCopier& copier, PlannedChanges& changes);

private:
    PDFDocImpl& document_;
    std::map<std::string, SourceValue> named_;
    std::set<std::u16string> texts_;
    std::set<std::u16string> definitions_;
    bool isReadable_ = true;  // the document's own scripts
    bool hasOthers_ = false;
};

// The files that are attached to the document and to its sources.
struct Attachments {
    std::map<std::string, SourceValue> named;  // by unique names; empty when no source has files with names
    std::vector<SourceValue> associated;       // the files in /AF of the sources' catalogs
};
Attachments prepareAttachments(PDFDocImpl& document, const SourceList& sources, ObjectCopier& copier);
void pruneSourceThreads(PDFDocImpl& document, const SourceList& sources, ObjectCopier& copier);
// The next two functions are called when the pages have been copied: fields and articles that are not among
// the copies belong to pages that were not taken.
void mergeFields(PDFDocImpl& document, const SourceList& sources,
                 const std::map<PDFDocImpl*, SourceForm>& forms, ObjectCopier& copier,
                 PlannedChanges& changes);
void mergeThreads(const SourceList& sources, ObjectCopier& copier, PlannedChanges& changes);
void mergeAttachments(PDFDocImpl& document, const Attachments& attachments, ObjectCopier& copier,
                      PlannedChanges& changes);
// Adds the layers of the copied pages and objects to the file's list of layers. Hidden layers stay hidden.
void mergeLayers(const SourceList& sources, ObjectCopier& copier, PlannedChanges& changes);
// Gives a new document the output intents of its sources, if these are the same in all of them.
void mergeOutputIntents(const SourceList& sources, ObjectCopier& copier, PlannedChanges& changes);

}  // namespace PDF_Base
