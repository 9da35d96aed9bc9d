#pragma once

#include <list>
#include <set>
#include <string>

#include "pdfbase/fields/acroform.h"

namespace PDF_Base {

// The fields of a document's form, in the order of the form. A field with other fields below it is listed
// only when it is signed and none of the fields below inherits the signature. Behind the fields of the form
// stand the signed fields that are on a page, but not in the form. A field with several widgets is listed
// once for each widget. The list adds and removes fields together with their places in the form and on the
// pages. It owns the PDFAcroform objects: they live until the field is erased, or until the list is destroyed
// or assigned to.
class PDFCORE_EXPORT PDFAcroformList {
public:
    using iterator = std::list<PDFAcroform*>::iterator;
    using const_iterator = std::list<PDFAcroform*>::const_iterator;

    explicit PDFAcroformList(PDFDocument* document);
    // The fields of a copy share the dictionaries of the original fields. They lack the names and values that
    // the original fields took over from the fields above. A copy doesn't know which widgets belong to the
    // same signature, so its erase(field) removes only one of them.
    PDFAcroformList(const PDFAcroformList& other);
    PDFAcroformList& operator=(const PDFAcroformList& other);
    virtual ~PDFAcroformList();

    PDFDocument* getDoc() const { return document_; }

    // Appends the fields of the document; a second call appends them again.
    void init();

    // Adds a new, empty field to the form and to the page's annotations. If the page doesn't exist, the field
    // is in the form only. Returns null without a document.
    PDFAcroform* insert(int page);
    // Removes the field from the form and from its page, and deletes it; a signature is removed with all its
    // widgets. Returns false, with nothing changed, when the field isn't in the list, or when no page with
    // annotations is known for it.
    bool erase(PDFAcroform& field);
    // Removes all fields and every annotation of every page. Returns false, with nothing changed, when there
    // is no document or when a page cannot be read.
    bool erase();

    // The fields of a page, or all fields when `page` is below 1. begin() collects the fields, so call
    // begin() first, and then end() with the same page.
    iterator begin(int page);
    iterator end(int page);
    const_iterator begin(int page) const;
    const_iterator end(int page) const;
    int size() const { return static_cast<int>(fields_.size()); }

    bool find(const PDFAcroform& field) const;  // whether the list has this object itself, not a copy
    // Whether init() or InsertTcontentsSet() has met a signature field with this full name. Names of erased
    // fields stay known. The name must be UTF-16 in the machine's byte order, with a byte-order mark.
    bool findTcontents(const PDFString& name) const;
    // Remembers the name of a signature field. Does nothing for other fields.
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
