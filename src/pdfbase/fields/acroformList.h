#pragma once

#include <list>
#include <set>
#include <string>

#include "pdfbase/fields/acroform.h"

namespace PDF_Base {

// The fields of a document's form that have no others below them, in the order of the form, and behind them
// those that hold a signature and stand on a page only. One with several widgets is listed with each. Adds
// and removes fields together with their places in the form and on the pages. The list owns the PDFAcroform
// objects: they live until the field is erased or the list ends or is assigned to.
class PDFCORE_EXPORT PDFAcroformList {
public:
    using iterator = std::list<PDFAcroform*>::iterator;
    using const_iterator = std::list<PDFAcroform*>::const_iterator;

    explicit PDFAcroformList(PDFDocument* document);
    // Copies share the fields' dictionaries.
    PDFAcroformList(const PDFAcroformList& other);
    PDFAcroformList& operator=(const PDFAcroformList& other);
    virtual ~PDFAcroformList();

    PDFDocument* getDoc() const { return document_; }

    // Appends the fields of the document; a second call appends them again.
    void init();

    // A new field, still empty, in the form and among the page's annotations. One for a page that doesn't
    // exist is in the form only. Null without a document.
    PDFAcroform* insert(int page);
    // Takes the field out of the form and off its page, and deletes it; a signature goes with all its
    // widgets. False when it isn't in the list or its page isn't known; nothing has changed then.
    bool erase(PDFAcroform& field);
    // Removes all fields and every annotation of every page. False when a page cannot be read.
    bool erase();

    // All fields for a page below 1, else those of this page. begin() collects them: call it first, and end()
    // with the same page.
    iterator begin(int page);
    iterator end(int page);
    const_iterator begin(int page) const;
    const_iterator end(int page) const;
    int size() const { return static_cast<int>(fields_.size()); }

    bool find(const PDFAcroform& field) const;  // this very object
    // Whether a signature field has this full name. The name must be UTF-16 in the machine's byte order.
    bool findTcontents(const PDFString& name) const;
    // Remembers the name of a signature field; others are passed over.
    void InsertTcontentsSet(PDFAcroform* field);

protected:
    PDFObject* getAcroform();
    void addAcroform(PDFObject* form);
    void removeAcroform();
    void copyFrom(const PDFAcroformList& other);

private:
    void deleteFields();
    void collect(int page) const;
    void removeFromForm(const std::set<IndirectObj>& references);

    mutable std::list<PDFAcroform*> pageView_;
    std::list<PDFAcroform*> fields_;
    PDFDocument* document_;
    std::set<std::string, std::less<>> signatureNames_;
};

}  // namespace PDF_Base
