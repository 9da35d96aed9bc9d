#pragma once

#include <cstdint>
#include <iosfwd>
#include <span>
#include <string>

#include "pdfbase/object/array.h"
#include "pdfbase/object/dictionary.h"
#include "pdfbase/object/reference.h"
#include "platform/cryptoHandle.h"

namespace PDF_Base {

class PDFDocument;

// The kind of a form field. /FT doesn't tell all kinds apart: reading gives 2 for every button and 5 for
// every choice.
enum PL_AcroFormType : std::int32_t {
    FIELD_UNKNOWN = 0,
    FIELD_TEXT = 1,
    FIELD_BUTTON = 2,  // 3 and 4 are buttons, too
    FIELD_CHOICE = 5,  // 6 is a choice, too
    FIELD_SIGNATURE = 7,
};

// The look of a widget while the mouse button is down on it.
enum PL_HighlightMode : std::int32_t {
    HIGHLIGHT_INVERT = 0,
    HIGHLIGHT_NONE = 1,
    HIGHLIGHT_OUTLINE = 2,
    HIGHLIGHT_PUSH = 3,
};

// A handle on one dictionary of a document's form: a field, its widget (mostly both in one), or the signature
// that a field holds. Copies share the dictionary. Callers don't own the objects that they get as plain
// pointers.
//
// Keys are given with their slash. Setters of entries mark the dictionary as modified; setValue() does so
// only when its argument `modified` is true. Setters keep the objects that they get, so make these objects
// with `new` or makeObject(), not as local variables. Most getters leave their arguments as they are when
// there is no such entry or when it is of another kind.
class PDFCORE_EXPORT PDFAcroform {
public:
    // The values that a field takes over from the field directly above it.
    struct KidsContent {
        // 0: these values aren't set; 1: `fullName` names the field above; 2: `fullName` names this field.
        int state = 0;
        PDFSmartPtr<PDFObject> value;
        PDFSmartPtr<PDFString> fullName;
        PDFSmartPtr<PDFObject> alternateName;
        PDFSmartPtr<PDFObject> defaultValue;
        PL_AcroFormType fieldType = FIELD_UNKNOWN;
    };

    // Both constructors make a new dictionary when none is given.
    explicit PDFAcroform(PDFDocument* document = nullptr);
    PDFAcroform(PDFSmartPtr<PDFDictionary> dictionary, PDFDocument* document);
    // A copy doesn't have the values that the original took over from the field above. So it may lack a
    // signature that the original has.
    PDFAcroform(const PDFAcroform& other);
    PDFAcroform& operator=(const PDFAcroform& other);
    virtual ~PDFAcroform();

    PDFDocument* getDoc() const { return document_; }
    PDFSmartPtr<PDFDictionary> getAcroformDic() const { return dictionary_; }
    // A signature may have several widgets. Returns the first widget of the same signature. For other fields,
    // and for an object made as a copy, returns this object. Assigning to an object doesn't change its first
    // widget.
    PDFAcroform* firstWidget() { return firstWidget_ ? firstWidget_ : this; }
    void setAcroformDic(PDFDictionary* dictionary) {
        dictionary_ = dictionary ? dictionary : new PDFDictionary;
    }
    void setKidsContent(const KidsContent& content);
    void clear() { dictionary_->clear(); }

    // The reference to this dictionary.
    void setAcroformIndirect(PDFIndirect* reference) { reference_ = reference; }
    PDFIndirect* getAcroformIndirect() const { return reference_.get(); }

    // The page of the widget. These functions neither read the page from the dictionary nor write it there.
    // Pages are counted from 1. getPageNo() returns 0 when no page is set, or when the document doesn't have
    // this page.
    void setPageIndirect(PDFIndirect* page);
    PDFIndirect* getPageIndirect() const { return page_.get(); }
    int getPageNo() const { return pageNumber_; }
    // getParent() reads the page from /P, setParent() writes it there.
    void getParent();
    void setParent();

    void setType();     // /Annot
    void setSubtype();  // /Widget
    void setFT(const PL_AcroFormType& type);
    bool getFT(PL_AcroFormType& type) const;
    PL_AcroFormType getAcroformType() const;
    void setH(const PL_HighlightMode& mode);
    bool getH(PL_HighlightMode& mode) const;

    // The value 0 has no effect. To remove the entry, call setContents(key, nullptr).
    void setFlag(const char* key, unsigned value);
    bool getFlag(const char* key, unsigned& value) const;
    // The components must be from 0 to 1; otherwise nothing is written.
    void setColor(const char* key, float red, float green, float blue);
    // When a number is missing, getColor() and getRect() return false. The arguments for the numbers before
    // it are set all the same.
    bool getColor(const char* key, float& red, float& green, float& blue) const;
    bool getRect(float& x1, float& y1, float& x2, float& y2) const;
    void setRect(float x1, float y1, float x2, float y2);
    void getByteRange(long& offset1, long& length1, long& offset2, long& length2) const;

    void setMK(const PDFDictionary& dictionary);
    void setAP(const PDFDictionary& dictionary);
    void setBS(const PDFDictionary& dictionary);
    void setAction(const PDFDictionary& action);  // the action gets an object number of its own
    void setBorder(const PDFSmartPtr<PDFObjectArray>& border);
    void setV(const PDFIndirect& value);
    // These getters set their argument to null when there is no such entry, or when it is of another kind.
    // Without a document they do nothing.
    void getMK(PDFDictionary*& dictionary) const;
    void getAP(PDFDictionary*& dictionary) const;
    void getBS(PDFDictionary*& dictionary) const;
    void getAction(PDFDictionary*& action) const;
    void getBorder(PDFSmartPtr<PDFObjectArray>& border) const;
    // When there is a value, getV() also calls setHasSig(true) of the document.
    void getV(PDFDictionary*& value) const;

    void setContents(const char* key, PDFObject* value);  // null removes the key
    void setValue(const PDFName& key, PDFObject* value, bool modified);
    // Returns the value of a key, with references followed. If setKidsContent() has given values of the field
    // above, /T gives the full name, such as "Order.Customer". For /V, /DV and /TU, the value of the field
    // above is then returned if it has one.
    PDFObject* getContents(const char* key);

    enum class SignatureState { NONE, UNUSABLE, PRESENT };
    // Gets the signature of a signature field. If `decrypt` is false and the signature is an object with a
    // number of its own, its strings stay encrypted. The result is UNUSABLE when the field has a value that
    // can't be read or that is no dictionary. `signature` is null unless the result is PRESENT.
    SignatureState getSignature(PDFSmartPtr<PDFDictionary>& signature, bool decrypt) const;

    // Returns true when the field's signature fits the signed bytes of the document's source, and also when
    // the field holds no signature. Throws a std::exception when the signature doesn't fit. Returns false
    // when there is no document, or when the field's value isn't a usable signature. See
    // SignatureContext::verify().
    [[nodiscard]] bool verifySignature(const CryptoHandle* trusted, int count, std::ostream& report) const;

    static std::string parseAcroformType(const PL_AcroFormType& type);
    static PL_AcroFormType formatAcroformType(const std::string& name);
    static std::string parseHighlightMode(const PL_HighlightMode& mode);
    static PL_HighlightMode formatHighlightMode(const std::string& name);

private:
    friend class PDFAcroformList;

    const PDFObjectArray* arrayOf(const char* key) const;
    bool readNumbers(const char* key, std::span<float* const> values) const;
    void readDictionary(const char* key, PDFDictionary*& dictionary) const;
    void putCounted(const char* key, const PDFObject& value);
    PDFObject* fullName();

    PDFDocument* document_ = nullptr;
    PDFSmartPtr<PDFIndirect> page_;
    int pageNumber_ = 0;
    PDFSmartPtr<PDFIndirect> reference_;
    PDFSmartPtr<PDFDictionary> dictionary_;
    KidsContent above_;
    PDFAcroform* firstWidget_ = nullptr;  // null stands for this object

    friend struct DocumentSignature;
};

}  // namespace PDF_Base
