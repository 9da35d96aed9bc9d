#pragma once

#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>

#include "pdfbase/object/array.h"
#include "pdfbase/object/dictionary.h"
#include "pdfbase/object/reference.h"
#include "pdfcommon/annotationRecords.h"
#include "pdfcommon/documentInformation.h"

namespace PDF_Base {

class PDFDocument;

struct PDFColor {
    float red = 0;
    float green = 0;
    float blue = 0;
};

// Reads and writes the entries of one annotation. Copies of this object share the annotation's dictionary.
//
// Most setters ignore a value that the entry can't have. Most getters don't change their arguments when the
// entry is missing or of another kind. Without a document, some functions have no effect.
class PDFCORE_EXPORT PDFAnnotation {
public:
    using AnnotsType = PdfCommon::AnnotsType;
    using HighlightMode = PdfCommon::HighlightMode;
    using LineStyle = PdfCommon::LineStyle;
    using enum PdfCommon::AnnotsType;
    using enum PdfCommon::HighlightMode;
    using enum PdfCommon::LineStyle;

    explicit PDFAnnotation(PDFDocument* document);  // a new, empty annotation
    PDFAnnotation(const PDFSmartPtr<PDFDictionary>& dictionary, PDFDocument* document);
    // A new copy shares the dictionary, but knows neither the popup nor the page's /Annots. An assignment
    // leaves the popup and the /Annots as this object had them before.
    PDFAnnotation(const PDFAnnotation& other);
    PDFAnnotation& operator=(const PDFAnnotation& other);
    virtual ~PDFAnnotation();

    PDFDocument* getDoc() const { return document_; }
    PDFIndirect* getIndirect() const { return indirect_; }  // not owned; null until setIndirect() is called
    void setIndirect(PDFIndirect* reference) { indirect_ = reference; }
    // Tells this object the page's /Annots array. setPopup() adds a new popup to that array.
    void setAnnotArrary(const PDFSmartPtr<PDFObjectArray>& annotations) { pageArray_ = annotations; }
    PDFSmartPtr<PDFDictionary> getAnnotDictionary() const { return dictionary_; }
    // Returns the PDF version of the file to be written, such as 104 for PDF 1.4. Returns 0 when the version
    // is unknown.
    int CheckPDFVersion() const;

    void setType();
    void setSubtype(AnnotsType type);
    void getSubtype(AnnotsType& type) const;
    void setValue(const PDFName& name, PDFObject* value, bool markModified);
    void clear();

    // The setters add a copy of the dictionary to the document as a new object.
    void setBS(const PDFDictionary& borderStyle);
    void setAction(const PDFDictionary& action);
    void setFS(const PDFDictionary& fileSpecification);
    void getBS(PDFDictionary*& borderStyle) const;
    void getAction(PDFDictionary*& action) const;
    void getFS(PDFDictionary*& fileSpecification) const;

    // Colour components go from 0 to 1.
    void setColor(float red, float green, float blue);
    void setColor(const PDFColor& color) { setColor(color.red, color.green, color.blue); }
    void getColor(float& red, float& green, float& blue) const;
    void getColor(PDFColor& color) const;  // sets all three components or none
    void setIC(float red, float green, float blue);
    void getIC(float& red, float& green, float& blue) const;
    void setCA(float opacity);
    void getCA(float& opacity) const;

    // When the array in the file is too short, the getters set only the first arguments.
    void setRect(float left, float bottom, float right, float top);
    void getRect(float& left, float& bottom, float& right, float& top) const;
    void setL(float startX, float startY, float endX, float endY);
    void getL(float& startX, float& startY, float& endX, float& endY) const;
    void setQuadPoints(float x1, float y1, float x2, float y2, float x3, float y3, float x4, float y4);
    void getQuadPoints(float& x1, float& y1, float& x2, float& y2, float& x3, float& y3, float& x4,
                       float& y4) const;
    void setLE(const LineStyle& start, const LineStyle& end);
    void getLE(LineStyle& start, LineStyle& end) const;
    void setInkList(const PDFSmartPtr<PDFObjectArray>& strokes);
    void getInkList(PDFSmartPtr<PDFObjectArray>& strokes) const;  // sets null when there is no such entry
    void setBorder(const PDFSmartPtr<PDFObjectArray>& border);
    void getBorder(PDFSmartPtr<PDFObjectArray>& border) const;  // sets null when there is no such entry

    void setF(unsigned flags);  // ignores values above 511
    void getF(unsigned& flags) const;
    void setOpen(bool isOpen);
    void getOpen(bool& isOpen) const;
    void setH(const HighlightMode& mode);
    void getH(HighlightMode& mode) const;
    void setName(const char* name);  // such as "/Comment"
    const char* getName() const;     // null when there is none

    // The setters ignore the default date of B_DateDic, and a date with a field outside of its range.
    void setMDate(const B_DateDic& date);
    void getMDate(B_DateDic& date) const;
    void setCreationDate(const B_DateDic& date);
    void getCreationDate(B_DateDic& date) const;

    // These texts can have any length. The setters remove the entry when the text is empty. The getters
    // return an empty text when there is no entry.
    std::u16string getContents() const;
    void setContents(std::u16string_view text);
    std::u16string getT() const;
    void setT(std::u16string_view text);
    std::u16string getSubj() const;
    void setSubj(std::u16string_view text);
    // The next functions take buffers of UTF-16. In the setters, the text ends at its first zero or after
    // `count` units, and an empty text is ignored. The getters write at most `size` units. When the text has
    // `size` units or more, no zero follows it in the buffer.
    void setContents(const char16_t* text, int count);
    void getContents(char16_t* buffer, int size) const;
    void setT(const char16_t* text, int count);
    void getT(char16_t* buffer, int size) const;
    void setSubj(const char16_t* text, int count);
    void getSubj(char16_t* buffer, int size) const;

    // When this object already knows a popup of the annotation, setPopup() keeps that popup. Otherwise it
    // adds a copy of `popup` to the document, and also to the page's /Annots if setAnnotArrary() has set
    // them. The getters set null when this object knows no popup.
    void setPopup(const PDFDictionary& popup);
    void getPopup(PDFDictionary*& popup) const;
    void getPopup(PDFIndirect*& popup) const;
    void setPopupParent(const PDFIndirect& annotation);  // only for a popup
    void setV(const PDFIndirect& signature);             // makes this a signature field

    // When the link has an action, gives the array that is the action's destination. Gives null when the
    // action has no such array, for example because it only names its destination. When the link has no
    // action, gives the array of the link's own destination, also when the link only names it. The array
    // belongs to the document.
    void getDestArr(PDFSmartPtr<PDFObjectArray>& destination) const;
    // When the link's own destination is a name, finds the object that this name stands for. When it is a
    // dictionary, finds this dictionary. When it is an array, does nothing.
    void getDest(PDFObject*& destination) const;
    // Like getDest(), but also changes the link: the array of the destination replaces the name.
    void translateDest(PDFObject*& destination);

private:
    PDFSmartPtr<PDFIndirect> addCopy(const PDFDictionary& dictionary);
    std::size_t getNumbers(const PDFName& key, std::initializer_list<float*> numbers) const;
    void setDate(const PDFName& key, const B_DateDic& date);
    void getDate(const PDFName& key, B_DateDic& date) const;
    void setText(const PDFName& key, const char16_t* text, int count);
    void getText(const PDFName& key, char16_t* buffer, int size) const;
    void setText(const PDFName& key, std::u16string_view text);

    PDFObject* firstOf(const char* key, const char* otherKey) const;

    PDFDocument* document_;
    PDFIndirect* indirect_ = nullptr;
    PDFSmartPtr<PDFDictionary> dictionary_;
    PDFSmartPtr<PDFObjectArray> pageArray_;
    PDFSmartPtr<PDFIndirect> popup_;
};

}  // namespace PDF_Base
