/*
 * Collects drawing operators for one page and adds them to it as a new content stream. The
 * constructor finds the page, shares or creates its resources and opens a graphics state.
 * outputContents() closes this state, lets getContentsStream() wrap the operators in the rotation
 * and puts the result before or after the existing contents.
 */
#include "contents/pageContents.h"

#include "pdfbase/document/document.h"
#include "pdfbase/object/failure.h"
#include "pdfbase/object/stream.h"
#include "pdfbase/page/page.h"
#include "pdfbase/page/pageResources.h"

namespace PDF_Base {

namespace {

// The line that makes contents upright on a page that is shown turned; empty when the page isn't turned.
ByteBuffer rotationLine(const Rectangle& box) {
    using std::string_view;
    ByteBuffer line;
    switch (box.rotation) {
        case 90:
            // With a seen height of 595, the line is "0 1 -1 0 595 0 cm". It moves the point x, y
            // to 595 - y, x, so the reader's lower left corner lies at 595, 0 on the page.
            line.append(string_view(PDFContents::ROTATE90)).append(box.ury).append(string_view(" 0"));
            break;
        case 180:
            line.append(string_view(PDFContents::ROTATE180)).append(box.urx).append(' ').append(box.ury);
            break;
        case 270:
            line.append(string_view(PDFContents::ROTATE270)).append(string_view("0 ")).append(box.urx);
            break;
        default:
            return line;
    }
    line.append(string_view(PDFContents::ROTATEFINAL));
    return line;
}

}  // namespace

PDFContents::PDFContents(PDFDocument* document, int page, const Rectangle& box)
    : PDFContentByte(document), rotation_(rotationLine(box)) {
    // Without a document there is neither a page nor resources, and outputContents() throws.
    if (!document) {
        return;
    }
    page_ = document->getPage(page);
    if (PDFDictionary* const existing = page_ ? page_->getResource() : nullptr) {
        resources_ = std::make_unique<PageResources>(document, existing);
    } else {
        resources_ = std::make_unique<PageResources>(document);
        if (page_) {
            // The new dictionary is attached at once, so the page sees the names that are added
            // while drawing.
            page_->putObject("/Resources", resources_->getResources());
        }
    }
    saveState();
}

PDFContents::~PDFContents() = default;

PDFStream* PDFContents::getContentsStream() const {
    ByteBuffer bytes;
    if (rotation_.size() > 0) {
        // The rotation needs a graphics state of its own, or the next contents would be turned, too.
        bytes.append(std::string_view(SAVESTATE)).append(rotation_);
    }
    bytes.append(getInternalBuffer());
    if (rotation_.size() > 0) {
        bytes.append(std::string_view(RESTORESTATE));
    }
    auto* const stream = new PDFStream(new PDFDictionary);
    stream->setContent(bytes.toString().data(), static_cast<long>(bytes.size()));
    return stream;
}

void PDFContents::outputContents(Layer layer) {
    if (!page_) {
        throw Failure(Failure::DRAWING, "The document has no such page");
    }
    // Only the state from the constructor may still be open. The check comes before any change to
    // the page. It also stops a second call, because the next line closes that state.
    requireSavedStates(1);
    restoreState();
    const PDFSmartPtr<PDFStream> stream(getContentsStream());
    const auto reference = getDocument()->addObject(stream.get());
    if (layer == BEHIND) {
        page_->putContentFirst(reference.get());
    } else {
        page_->addPDFContent(reference.get());
    }
}

}  // namespace PDF_Base
