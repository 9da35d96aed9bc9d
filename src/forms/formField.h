#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "forms/export.h"
#include "pdfbase/annotations/widgetRecords.h"
#include "pdfbase/fields/acroform.h"
#include "pdfbase/object/stream.h"
#include "pdfcommon/documentInformation.h"
#include "platform/cryptoHandle.h"

namespace PDF_Base {
class Mark;
class PDFPage;
}  // namespace PDF_Base

namespace PDF_Acroform {

// The changes that a certified document still permits. The numbers are those of /P in the file: 1 permits
// nothing, 2 filling in and signing, 3 annotations as well. A damaged file may have any other number. 0
// stands for a document that isn't certified. CSigField::setPermission() takes 0, 1 and 2 in place of 1, 2
// and 3.
enum PL_VerifyDocPerm : std::int32_t {};

// A field of an open document's form together with its widget. The object belongs to the CPDFAcroformEdit
// that handed it out. Getters return false, and leave their argument as it is, when the document doesn't have
// the property.
class PDFFORMS_EXPORT CBaseField {
public:
    explicit CBaseField(PDF_Base::PDFAcroform* field) : field_(field) {}
    virtual ~CBaseField();
    CBaseField(const CBaseField&) = delete;
    CBaseField& operator=(const CBaseField&) = delete;

    // Draws what the page shows of the field, from the properties below. Only signature fields do that; any
    // other field keeps the appearance that it has. So a value that a program changes (/V, by
    // getacroform()->setContents()) isn't seen until the field is drawn. To have it drawn, set
    // /NeedAppearances in the document's /AcroForm to true. Most viewers then draw the fields. A visible
    // signature draws them for all viewers, and so does QmToolkit::mergeFile(), even with this document
    // alone.
    virtual void buildAppearance();
    enum Kind : std::int32_t { OTHER = 1, SIGNATURE = 2 };
    virtual int getKind() const;

    PDF_Base::PDFAcroform* getacroform() const { return field_; }

    // The full name, as in "Order.Customer". A field in a hierarchy keeps its place there: when the new name
    // begins with the name of the field above, only the rest is stored.
    bool getTcontents(PDF_Base::PDFString& name) const;
    void setTcontents(const PDF_Base::PDFString& name);

    // The place of the field, as any two opposite corners. The flag has no effect.
    bool getRectangle(PDF_Base::PL_RectangleTD& rectangle) const;
    void setRectangle(const PDF_Base::PL_RectangleTD& rectangle, bool flag);

    bool getFflag(int& flags) const;  // /F, the flags of the annotation
    void setFflag(int flags);
    bool getFfflag(int& flags) const;  // /Ff, the flags of the field
    void setFfflag(int flags);

    // Background and border. Colours are always read as RGB. Setting COLOR_NONE removes the colour.
    bool getBGcolor(PDF_Base::PL_ColorTD& color) const;
    void setBGcolor(const PDF_Base::PL_ColorTD& color);
    bool getBCcolor(PDF_Base::PL_ColorTD& color) const;
    void setBCcolor(const PDF_Base::PL_ColorTD& color);
    bool getBorder(PDF_Base::PL_BorderTD& border) const;
    void setBorder(const PDF_Base::PL_BorderTD& border);

    // The font of the text. A size of 0 means that the text becomes as large as fits. setFont() writes size
    // and colour into the document, always with the font Helvetica. buildAppearance() uses the family and
    // weight that setFont() got last.
    bool getFont(PDF_Base::PL_uFontTD& font) const;
    void setFont(const PDF_Base::PL_uFontTD& font);

    bool getRotate(int& degrees) const;  // counter-clockwise
    void setRotate(int degrees);

protected:
    static constexpr int invisible = 1;  // some viewers hide every annotation with this flag

    // The dictionary that holds /T, /V and /Ff: that of the widget, or of the field above when the widget has
    // no /T.
    PDF_Base::PDFDictionary& fieldDictionary() const;
    // Returns the dictionary in this entry of the widget, ready to be changed. A dictionary that other
    // widgets may share is copied first.
    PDF_Base::PDFDictionary& ownDictionary(const char* key);

    std::u16string fontFamily_;
    int fontWeight_ = 0;
    // When it isn't null, background, border, font and rotation are set here, and only change what
    // buildAppearance() draws. The widget keeps what it says about them.
    PDF_Base::PDFSmartPtr<PDF_Base::PDFDictionary> drawnLooks_;

private:
    // The dictionary with the entries /MK, /BS and /DA, which describe the looks.
    PDF_Base::PDFDictionary& looks() const;
    bool getColor(const char* key, PDF_Base::PL_ColorTD& color) const;
    void setColor(const char* key, const PDF_Base::PL_ColorTD& color);

    PDF_Base::PDFAcroform* field_;  // borrowed
};

enum PL_SignatureCfgGraphic : std::int32_t {
    GRAPHIC_NONE = 0,
    GRAPHIC_NAME = 1,
    GRAPHIC_IMAGE = 2,
    GRAPHIC_PDF_PAGE = 3,
};

// The parts of the text in a visible signature; their sum goes to CSigField::setSigCfgTextGraphic().
enum SignatureTextBits : int {
    TEXT_NAME = 1,
    TEXT_DATE = 2,
    TEXT_REASON = 4,
    TEXT_LOCATION = 8,
    TEXT_ISSUER = 16,
    TEXT_LABELS = 32,
    TEXT_PEN = 64,  // a picture of a pen behind the text
};

// The faults of a visible signature: what the page doesn't show of it.
struct AppearanceFlaws {
    bool isTextCut = false;            // the text doesn't fit
    std::u16string missingCharacters;  // those that no installed font has
    bool isOutsidePage = false;        // at least a part of the field lies outside the page
};

// A signature field and the signature that is being prepared for it. setSigKey() begins the signature. Before
// this call, the setters from setSignatureSize() to setPermission() throw std::logic_error. Empty texts are
// neither stored nor shown.
class PDFFORMS_EXPORT CSigField : public CBaseField {
public:
    explicit CSigField(PDF_Base::PDFAcroform* field);
    ~CSigField() override;

    // Before setSigKey(), the field shows background and border only. On a turned page, text and graphic
    // stand upright for the reader, unless getRotate() gives an angle other than 0. Throws a Failure of the
    // kind PICTURE when the image or page to show is missing or can't be read.
    void buildAppearance() override;
    // Tells that an earlier signature covers the field. Other programs call that signature invalid when the
    // field gets more than a value and an appearance. So the widget keeps what it says about its looks.
    void setCovered() { isCovered_ = true; }
    const AppearanceFlaws& flaws() const { return flaws_; }  // the faults of the last appearance
    int getKind() const override;

    // Puts a signature dictionary into the field, with room for the signature itself. `certificate` may be 0.
    // `buildProperties` is a dictionary in PDF syntax, or null. `type`, `filter` and `subFilter` are names
    // with their slash.
    void setSigKey(CryptoHandle certificate, const char* buildProperties, const char* type,
                   const char* filter, const char* subFilter);
    // Makes room for a signature of this size. The room never becomes smaller than it is after setSigKey().
    void setSignatureSize(std::size_t bytes);
    void setMCreateDate(const PDF_Base::B_DateDic& date);
    void setLocation(const PDF_Base::PDFString& location);
    void setContactInfo(const PDF_Base::PDFString& contact);
    void setReason(const PDF_Base::PDFString& reason);
    // Certifies the document. 0, 1 and 2 ask for /P 1, 2 and 3; other values throw std::invalid_argument.
    // The flag has no effect.
    void setPermission(PL_VerifyDocPerm permission, bool flag);

    // The picture file for GRAPHIC_IMAGE and the page for GRAPHIC_PDF_PAGE; an empty path and null mean none.
    // Both functions throw a Failure of the kind PICTURE when the file or the page can't be read. The page's
    // document must stay open until the last output.
    void setImage(const char* path);
    void setImportPdf(PDF_Base::PDFPage* page);
    void setSigCfgTextGraphic(int textBits, PL_SignatureCfgGraphic graphic);

    // The reference to the signature dictionary; null before setSigKey().
    PDF_Base::PDFIndirect* getSigIndObj() const { return reference_.get(); }

private:
    friend class PassingSignature;

    PDF_Base::PDFDictionary& signature() const;
    void keepLooks();
    std::u16string setText(const char* key, const PDF_Base::PDFString& text);
    PDF_Base::Mark* graphicToShow() const;
    int shownRotation() const;
    bool reachesBeyondPage() const;

    PDF_Base::PDFSmartPtr<PDF_Base::PDFDictionary> signature_;
    PDF_Base::PDFSmartPtr<PDF_Base::PDFIndirect> reference_;
    PDF_Base::PDFSmartPtr<PDF_Base::PDFStream> appearance_;

    bool isCovered_ = false;
    AppearanceFlaws flaws_;

    // Texts, pictures and settings for the appearance.
    std::u16string name_, date_, reason_, location_, issuer_;
    std::string imagePath_;
    std::unique_ptr<PDF_Base::Mark> image_;
    PDF_Base::PDFPage* importedPage_ = nullptr;  // borrowed
    std::unique_ptr<PDF_Base::Mark> importedPageMark_;
    int textBits_ = 0;
    PL_SignatureCfgGraphic graphic_ = GRAPHIC_NONE;
};

}  // namespace PDF_Acroform
