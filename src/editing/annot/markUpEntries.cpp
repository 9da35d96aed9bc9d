#include "editing/annot/markUpEntries.h"

#include <algorithm>

#include "editing/annot/baseEntries.h"
#include "pdfbase/document/document.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/page/page.h"

namespace PDF_Base {

using namespace PdfCommon;

namespace {

// The popup that /Popup names. Files may name any object there; only a popup counts.
std::optional<PDFAnnotation> popupOf(const PDFAnnotation& annotation) {
    const PDFSmartPtr<PDFDictionary> popup(
        entry<PDFDictionary>(annotation.getAnnotDictionary().get(), "/Popup", annotation.getDoc()));
    if (nameOf(popup.get(), "/Subtype", annotation.getDoc()) != "/Popup") {
        return std::nullopt;
    }
    return PDFAnnotation(popup, annotation.getDoc());
}

PDFObjectArray* listOf(PDFPage& page) {
    return objectAs<PDFObjectArray>(page.getAnnots());
}

// Returns a reference to the annotation. When /Annots holds the annotation's dictionary in place of a
// reference, the dictionary first becomes an object of its own. Returns null when the annotation has no
// reference and isn't on the page.
PDFSmartPtr<PDFIndirect> needReference(PDFAnnotation& annotation, PDFPage& page) {
    const PDFSmartPtr<PDFDictionary> dictionary = annotation.getAnnotDictionary();
    PDFObjectArray* const list = listOf(page);
    if (annotation.getIndirect() || !list) {
        return PDFSmartPtr<PDFIndirect>(annotation.getIndirect());
    }
    const auto held = std::find_if(list->elements.begin(), list->elements.end(),
                                   [&](const auto& element) { return element.get() == dictionary.get(); });
    if (held == list->elements.end()) {
        return nullptr;
    }
    const PDFSmartPtr<PDFIndirect> reference = annotation.getDoc()->addObject(dictionary.get());
    dictionary->setParent(nullptr);
    *held = reference;
    list->setModified(true);
    annotation.setIndirect(reference.get());
    for (FilterIterator it = page.beginAnnotations(); it != page.endAnnotation(); ++it) {
        if ((*it)->getAnnotDictionary() == dictionary) {
            (*it)->setIndirect(reference.get());
        }
    }
    return reference;
}

void addPopup(PDFAnnotation& annotation, PDFPage& page, const PopUpAnnot& wanted,
              const PageGeometry& geometry) {
    const PDFSmartPtr<PDFIndirect> parent = needReference(annotation, page);
    if (!parent) {
        return;
    }
    PDFAnnotation popup(annotation.getDoc());
    popup.setType();
    popup.setSubtype(ANNOT_POPUP);
    popup.setPopupParent(*parent);
    popup.setRect(0, 0, 0, 0);
    writePopupEntries(popup, wanted, geometry);
    const PDFSmartPtr<PDFIndirect> reference =
        annotation.getDoc()->addObject(popup.getAnnotDictionary().get());
    page.appendAnnots(reference.get());
    annotation.setValue("/Popup", reference->clone(true).get(), true);
}

void removePopup(PDFAnnotation& annotation, PDFPage& page) {
    const PDFSmartPtr<PDFObject> popup(annotation.getAnnotDictionary()->getValueOf("/Popup"));
    annotation.setValue("/Popup", nullptr, true);
    PDFObjectArray* const list = listOf(page);
    for (std::size_t i = list ? list->elements.size() : 0; i-- > 0;) {
        if (isSameObject(list->elements[i].get(), popup.get())) {
            eraseFrom(*list, i);
        }
    }
}

void writeText(PDFAnnotation& annotation, void (PDFAnnotation::*set)(std::u16string_view),
               const std::u16string& wanted, const std::u16string& before) {
    if (wanted != before) {
        (annotation.*set)(wanted);
    }
}

}  // namespace

PopUpAnnot readPopupEntries(const PDFAnnotation& popup, const PageGeometry& geometry) {
    PopUpAnnot read;
    read.rect = readRectangle(popup, geometry, PageGeometry::UPRIGHT);
    popup.getOpen(read.open);
    return read;
}

void writePopupEntries(PDFAnnotation& popup, const PopUpAnnot& wanted, const PageGeometry& geometry) {
    const PopUpAnnot before = readPopupEntries(popup, geometry);
    if (wanted.rect != before.rect) {
        const RectangleAnnot box = geometry.toPage(wanted.rect, PageGeometry::UPRIGHT);
        popup.setRect(box.left, box.bottom, box.right, box.top);
    }
    if (wanted.open != before.open) {
        popup.setOpen(wanted.open);
    }
}

MarkUpAnnot readMarkUp(const PDFAnnotation& annotation, const PageGeometry& geometry) {
    MarkUpAnnot data;
    data.title = annotation.getT();
    data.subject = annotation.getSubj();
    annotation.getCA(data.opacity);
    annotation.getCreationDate(data.creationDate);
    data.mask = (data.opacity != 0 ? MarkUpAnnot::OPACITY : 0U) |
                (data.creationDate != DateDic() ? MarkUpAnnot::CREATION_DATE : 0U);
    if (const auto popup = popupOf(annotation)) {
        data.popup = readPopupEntries(*popup, geometry);
    }
    return data;
}

void writeMarkUp(PDFAnnotation& annotation, const MarkUpAnnot& wanted, const PageGeometry& geometry) {
    const MarkUpAnnot before = readMarkUp(annotation, geometry);
    PDFDictionary& dictionary = *annotation.getAnnotDictionary();
    writeText(annotation, &PDFAnnotation::setT, wanted.title, before.title);
    writeText(annotation, &PDFAnnotation::setSubj, wanted.subject, before.subject);

    const bool hasOpacity = (wanted.mask & MarkUpAnnot::OPACITY) != 0;
    const bool hadOpacity = (before.mask & MarkUpAnnot::OPACITY) != 0;
    if (hasOpacity && (!hadOpacity || wanted.opacity != before.opacity)) {
        annotation.setCA(wanted.opacity);
    } else if (!hasOpacity && hadOpacity) {
        dictionary.remove("/CA");
    }
    const bool hasDate = (wanted.mask & MarkUpAnnot::CREATION_DATE) != 0;
    if (hasDate && wanted.creationDate != before.creationDate) {
        annotation.setCreationDate(wanted.creationDate);
    } else if (!hasDate && (before.mask & MarkUpAnnot::CREATION_DATE)) {
        dictionary.remove("/CreationDate");
    }
}

void writePopup(PDFAnnotation& annotation, PDFPage& page, const std::optional<PopUpAnnot>& wanted,
                const PageGeometry& geometry) {
    std::optional<PDFAnnotation> popup = popupOf(annotation);
    if (popup && wanted) {
        writePopupEntries(*popup, *wanted, geometry);
    } else if (popup) {
        removePopup(annotation, page);
    } else if (wanted && *wanted != PopUpAnnot()) {
        addPopup(annotation, page, *wanted, geometry);
    }
}

}  // namespace PDF_Base
