#include "contents/xobjectTemplate.h"

#include "pdfbase/object/entries.h"
#include "pdfbase/object/stream.h"

namespace PDF_Base {

PDFTemplate::PDFTemplate(PDFDocument* document)
    : PDFContentByte(document), resources_(std::make_unique<PageResources>(document)) {
    makeObjectSlot_.bind(this, &PDFTemplate::onMakeObjectEvent, "NoName-Slot");
    connect(makeObjectSignal_, makeObjectSlot_, true);
}

PDFTemplate::~PDFTemplate() = default;

void PDFTemplate::setWidth(float width) {
    box_.llx = 0;
    box_.urx = width;
}

void PDFTemplate::setHeight(float height) {
    box_.lly = 0;
    box_.ury = height;
}

void PDFTemplate::beginVariableText() {
    setLiteral(" /Tx BMC ");
}

void PDFTemplate::endVariableText() {
    setLiteral(" EMC ");
}

PDFIndirect PDFTemplate::getIndirectReference() {
    if (!isMade_) {
        isMade_ = true;  // set first: onMakeObjectEvent() may ask for the reference
        try {
            makeObjectSignal_();
        } catch (...) {
            isMade_ = false;
            throw;
        }
    }
    return reference_;
}

PDFName PDFTemplate::showImport() {
    const auto reference = makeObject<PDFIndirect>(getIndirectReference());
    return resources_->addXObject("/Im", reference.get());
}

void fillForm(const PDFTemplate& drawing, PDFStream& stream) {
    drawing.requireSavedStates(0);
    const std::string& content = drawing.getInternalBuffer().toString();
    stream.setContent(content.data(), static_cast<long>(content.size()));
    PDFDictionary& entries = *stream.getParam();
    entries.remove("/Filter");
    entries.remove("/DecodeParms");
    const Rectangle box = drawing.getBoundingBox();
    putName(entries, "/Type", "/XObject");
    putName(entries, "/Subtype", "/Form");
    putNumbers(entries, "/BBox", {box.llx, box.lly, box.urx, box.ury});
    entries.put("/Resources", drawing.getPageResources()->getResources());
}

}  // namespace PDF_Base
