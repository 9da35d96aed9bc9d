#pragma once

#include <cstddef>
#include <functional>
#include <map>
#include <string>
#include <utility>

#include "pdfbase/object/scalars.h"
#include "pdfbase/object/text.h"

namespace PDF_Base {

class PDFDocument;
class PDFWriter;

// Names and their values, in the order of the names' bytes. The classes of pages, fonts and bookmarks derive
// from this class. The caller doesn't own the values that the functions return.
class PDFCORE_EXPORT PDFDictionary : public PDFObject {
public:
    using Entries = std::map<std::string, PDFSmartPtr<PDFObject>, std::less<>>;

    PDFDictionary() : PDFObject(OBJ_DICTIONARY) {}
    // A dictionary with this /Type.
    explicit PDFDictionary(const PDFName& type);
    PDFDictionary(const PDFDictionary&) = delete;
    PDFDictionary& operator=(const PDFDictionary&) = delete;
    ~PDFDictionary() override;

    static PDFDictionary* create() { return new PDFDictionary; }  // put it into a PDFSmartPtr at once

    // Null when the entry is absent. A reference is returned as it is.
    PDFObject* getValueOf(const PDFName& name) const;
    // Like getValueOf(), but for a reference, returns the object that it names in `document`. A value that
    // isn't a reference gets this dictionary as its parent.
    PDFObject* getParsedValueOf(PDFDocument* document, const PDFName& name);
    // Like getParsedValueOf(), but changes no parent. The second result is true when the dictionary holds the
    // value itself, not a reference to it.
    std::pair<PDFObject*, bool> getMacroParsedValueOf(PDFDocument* document, const PDFName& name);

    // Sets an entry and leaves the modified flag as it is. This is for code that reads a file, and for
    // getters that remember an inherited value. Null removes the entry.
    void store(const PDFName& name, PDFObject* value);

    // The next functions mark the outermost container as modified. Null removes the entry.
    void put(const PDFName& name, PDFObject* value) { setValue(name, value, true); }
    void put(const PDFName& name, const PDFSmartPtr<PDFObject>& value) { setValue(name, value.get(), true); }
    void setValue(const PDFName& name, bool value) { put(name, new PDFBoolean(value)); }
    void setValue(const PDFName& name, int value) { put(name, new PDFNumeric(value)); }
    void setValue(const PDFName& name, long value) { put(name, new PDFNumeric(value)); }
    void setValue(const PDFName& name, float value) { put(name, new PDFNumeric(value)); }
    void setValue(const PDFName& name, double value) { put(name, new PDFNumeric(value)); }
    void setValue(const PDFName& name, const char* text, bool asName);
    template <class T>
    void setValue(const PDFName& name, T* pointer) = delete;  // a pointer would count as a boolean
    // When a value is set with `flag` false, the outermost container counts as unmodified afterwards, even if
    // it was edited before. So new code uses store() instead.
    void setValue(const PDFName& name, PDFObject* value, bool flag);

    void setValue(const PDFName& name, std::nullptr_t, bool) { remove(name); }

    void remove(const PDFName& name);
    void clear();

    // Both functions add the entries of `other` that are absent here. The two dictionaries then share the
    // values. merge() marks the outermost container as modified even when nothing was added.
    void merge(const PDFDictionary& other);
    void mergeDifferent(const PDFDictionary& other);

    int size() const { return static_cast<int>(entries_.size()); }
    const Entries& entries() const { return entries_; }
    // The value at a position in the order of names; null beyond the last. To visit all entries use
    // entries().
    PDFObject* getObjValue(int index);

    using PDFObject::isType;
    // Whether /Type is this name.
    bool isType(const PDFName& type) const;

    // Reads a dictionary in PDF syntax, such as "<</Type/Font>>", and sets its entries here.
    void setContent(const char* text, long length);

    bool doWrite(PDFWriter* writer) { return output(writer); }

    // A deep clone is a plain dictionary, whatever the class of this one.
    PDFSmartPtr<PDFObject> clone(bool deep) override;
    static ObjType getStaticType() { return OBJ_DICTIONARY; }

private:
    // Derived classes can override this to write themselves in another way.
    virtual bool output(PDFWriter* writer);

    void removeAll();
    // Exchanges all entries with `entries`, and leaves the modified flag as it is.
    void exchange(Entries& entries) noexcept;
    friend class RecordedObjects;

    Entries entries_;
};

// Sets a number in a dictionary of a document, and marks the change, so that the next save writes it.
template <class Number>
void setNumber(PDFDictionary& dictionary, const PDFName& name, Number value) {
    dictionary.setValue(name, value);
}

}  // namespace PDF_Base
