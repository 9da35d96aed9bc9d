#pragma once

#include <cstdint>

#include "pdfbase/export.h"

namespace PDF_Base {

template <class T>
class PDFCORE_EXPORT PDFSmartPtr;  // exported, because array.h exports arrays whose items are such pointers

enum ObjType : std::int32_t {
    OBJ_NONE = 0,
    OBJ_BOOLEAN = 1,
    OBJ_INTEGER = 2,
    OBJ_REAL = 3,
    OBJ_STRING = 4,
    OBJ_NAME = 5,
    OBJ_ARRAY = 6,
    OBJ_DICTIONARY = 7,
    OBJ_NULL = 8,
    OBJ_STREAM = 9,
    OBJ_INDIRECT = 10,
    OBJ_ORIGIN = 11,
    OBJ_INT_ARRAY = 12,
    OBJ_REAL_ARRAY = 13,
};

// An object that counts its holders. A new object has the count 0. Put it into a PDFSmartPtr at once:
// otherwise the first function that holds the object for a moment deletes it. A copy starts with the count 0,
// too.
class PDFCORE_EXPORT PDFRCObject {
public:
    int addRef() const { return ++count_; }
    int release() const {
        const int left = --count_;
        if (left <= 0) {
            delete this;
        }
        return left;
    }
    // Lowers the count, but never deletes the object.
    int removeRef() const { return --count_; }
    int getRefCount() const { return count_; }

    // Returns true only when the object has exactly this kind. A real number isn't an OBJ_INTEGER, and a
    // stream isn't an OBJ_DICTIONARY.
    bool isA(ObjType kind) const { return kind_ == kind; }
    static ObjType getStaticType() { return OBJ_NONE; }

protected:
    PDFRCObject() = default;
    PDFRCObject(const PDFRCObject& other) : kind_(other.kind_) {}
    PDFRCObject& operator=(const PDFRCObject& other) {
        kind_ = other.kind_;
        return *this;
    }
    virtual ~PDFRCObject();

    ObjType kind_ = OBJ_NONE;

private:
    mutable std::int32_t count_ = 0;
};

// Any PDF value. Its parent is the array or dictionary that holds it, or null when nobody has set a parent. A
// value doesn't own its parent. When a value leaves its container, its parent becomes null. A change of a
// value marks the outermost container as modified. This container is normally a numbered object of the
// document.
class PDFCORE_EXPORT PDFObject : public PDFRCObject {
public:
    PDFObject() = default;
    explicit PDFObject(ObjType kind) { kind_ = kind; }
    // A new copy has no parent, and counts as unmodified and unwritten. An assignment leaves the parent and
    // both flags as they were.
    PDFObject(const PDFObject& other) : PDFRCObject(other) {}
    PDFObject& operator=(const PDFObject& other) {
        PDFRCObject::operator=(other);
        return *this;
    }

    ObjType getType() const { return kind_; }
    void setType(ObjType kind) { kind_ = kind; }
    bool isType(ObjType kind) const { return kind_ == kind; }

    // The flag of this object alone. Edits mark the outermost container, so look there to find out whether
    // something changed.
    bool isModified() const { return modified_; }
    // Stores the flag in the outermost container and returns it.
    bool setModified(bool flag);

    bool isWritten() const { return written_; }
    void setWritten(bool flag) { written_ = flag; }

    PDFObject* getParent() const { return parent_; }
    void setParent(PDFObject* container) { parent_ = container; }
    // Called by a container for each value that leaves it.
    void leaveParent(const PDFObject* container) {
        if (parent_ == container) {
            parent_ = nullptr;
        }
    }

    // With `deep`, returns a copy of the object and of everything in it. The objects that references name
    // aren't copied. Without `deep`, most kinds of objects return themselves.
    virtual PDFSmartPtr<PDFObject> clone(bool deep) = 0;

protected:
    void markSelfModified() { modified_ = true; }

private:
    PDFObject* parent_ = nullptr;
    bool modified_ = false;
    bool written_ = false;
};

// Whether there is a value. In files, the null object means the same as no object.
inline bool isPresent(const PDFObject* value) {
    return value && !value->isA(OBJ_NULL);
}

}  // namespace PDF_Base
