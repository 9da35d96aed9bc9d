#pragma once

#include <map>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "pdfbase/copy/objectCopier.h"
#include "pdfbase/copy/plannedChanges.h"

namespace PDF_Base {

// What a save does with the pages that were added to a document, and with what belongs to them.

// Gives the document's own new pages, which no node of the page tree has yet, a place behind the others. They
// are the last own ones of the page list: every edit of the list begins with this.
void placeOwnPages(PDFDocImpl& document);

// The reference in the catalog to a dictionary that others name; both are made if need be.
PDFIndirect* needReference(PDFDocImpl& document, const char* key);

// The part of a save that changes the document, to be done first.
void preparePages(PDFDocImpl& document);

// Leaves out the parts of articles that stand on pages which the document doesn't have any more.
void pruneThreads(PDFDocImpl& document, SavePlan& plan);

// Puts what comes from other documents into the file: single objects, and pages in the order of the page
// list, with the bookmarks, form fields, articles and attached files of those documents. Neither they nor
// this document change. An update has no such pages.
void mergeSources(PDFDocImpl& document, SavePlan& plan);
// The last step: a new document that has many pages of others gets a page tree with branches.
void branchPages(PDFDocImpl& document, SavePlan& plan);

PDFDictionary* formOf(PDFDocImpl& document);
// What the form of a source lists, and second copies of that on pages that the document has once more. There
// may be more fields below them.
std::vector<PDFIndirect*> sourceFields(PDFDocImpl& document, PDFDocImpl& source);
// The name, or when it is taken the first free one that begins with it.
std::string takeName(std::set<std::string>& names, std::string_view wanted);

// --- the steps of mergeSources()

using SourceList = std::vector<PDFDocImpl*>;  // in the order of their first pages

// Before the pages are copied.
bool hasOutlineToMerge(PDFDocImpl& document, PDFDocImpl& source);
void mergeOutlines(PDFDocImpl& document, const SourceList& sources, ObjectCopier& copier,
                   PlannedChanges& changes);
using SourceFontNames = std::map<std::string, std::string>;  // new ones of fonts in a form, by the old
std::map<PDFDocImpl*, SourceFontNames> prepareSourceFields(PDFDocImpl& document, const SourceList& sources,
                                                           ObjectCopier& copier, bool rename);
// The files attached to the documents, each with a name that no other one has.
struct Attachments {
    struct File {
        PDFDocImpl* source;
        PDFSmartPtr<PDFObject> value;
    };
    std::map<std::string, File> named;  // in the order of a name tree; empty when nothing comes along
    std::vector<File> associated;       // of the sources' catalogs
};
Attachments prepareAttachments(PDFDocImpl& document, const SourceList& sources, ObjectCopier& copier);
void pruneSourceThreads(PDFDocImpl& document, const SourceList& sources, ObjectCopier& copier);
// After the pages were copied: what is not among the copies belongs to pages that were not taken.
void mergeFields(PDFDocImpl& document, const SourceList& sources,
                 const std::map<PDFDocImpl*, SourceFontNames>& fontNames, ObjectCopier& copier,
                 PlannedChanges& changes);
void mergeThreads(const SourceList& sources, ObjectCopier& copier, PlannedChanges& changes);
void mergeAttachments(PDFDocImpl& document, const Attachments& attachments, ObjectCopier& copier,
                      PlannedChanges& changes);
// Hidden layers stay hidden.
void mergeLayers(const SourceList& sources, ObjectCopier& copier, PlannedChanges& changes);
// For a new document. Only what all sources say can hold for all pages.
void mergeOutputIntents(const SourceList& sources, ObjectCopier& copier, PlannedChanges& changes);

}  // namespace PDF_Base
