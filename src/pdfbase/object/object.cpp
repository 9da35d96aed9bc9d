#include "pdfbase/object/object.h"

namespace PDF_Base {

PDFRCObject::~PDFRCObject() = default;

bool PDFObject::setModified(bool flag) {
    PDFObject* outermost = this;
    while (outermost->parent_) {
        outermost = outermost->parent_;
    }
    outermost->modified_ = flag;
    return flag;
}

}  // namespace PDF_Base
