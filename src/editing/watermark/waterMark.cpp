// InitPDF() opens the document and the mark. Before the first output, the mark is drawn into one form, and
// this form is placed on the pages. All pages are measured first: when one page has no room for the mark, no
// page is changed.

#include "editing/watermark/waterMark.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <set>
#include <span>
#include <stdexcept>
#include <string>
#include <vector>

#include "contents/mark.h"
#include "contents/pageContents.h"
#include "editing/guard/callerRecords.h"
#include "editing/watermark/applicationData.h"
#include "editing/watermark/optionalContent.h"
#include "editing/watermark/pageSelection.h"
#include "editing/watermark/stampForm.h"
#include "pdfbase/document/archiveMetadata.h"
#include "pdfbase/document/openedDocument.h"
#include "pdfbase/document/outputRequest.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/failure.h"
#include "pdfbase/object/stream.h"
#include "pdfbase/page/page.h"
#include "pdfbase/page/pageGeometry.h"
#include "pdfbase/page/pageResources.h"
#include "platform/randomBytes.h"

namespace PDFWaterMark {

using namespace PDF_Base;
using PdfCommon::PdfVersion;

namespace {

constexpr PdfVersion lowestVersion = PdfVersion::V1_5;

std::shared_ptr<OpenedDocument> openFile(std::istream& stream, const PdfCommon::PassWordTD& password) {
    return std::make_shared<OpenedDocument>(stream, DocumentKey{.password = std::string(password.text())},
                                            OpenedFor::REWRITING, LOAD_PAGES_FOR_OPEN_ACTION);
}

// A name for the mark that nobody can guess. The contents of a page may use the name of a picture that
// doesn't exist. If the mark got this name, it would appear there, too.
std::string unknownName() {
    std::uint64_t number = 0;
    if (!quillmark::randomBytes(std::as_writable_bytes(std::span(&number, 1)))) {
        throw Failure(Failure::DRAWING, "There are no random numbers");
    }
    return "/Im" + std::to_string(number) + '-';
}

}  // namespace

struct CWaterMark::Sources {
    std::shared_ptr<OpenedDocument> document;
    std::shared_ptr<OpenedDocument> markFile = {};  // the PDF file whose first page is the mark, if any
    std::unique_ptr<Mark> mark = {};  // when the mark is a page: null until the pages are marked
};

struct CWaterMark::Settings {
    ApplicationData markData, catalogData;
    OutputRequest request;
    bool isProtectionRefused = false;  // see SetDestEncryptOption()
};

// The part of a page where the mark is placed. `box` is in the coordinates of the page as a viewer shows it.
struct CWaterMark::Area {
    PDFPage* page;
    int number;
    PageGeometry geometry;
    Rectangle box;
};

CWaterMark::CWaterMark() : settings_(std::make_unique<Settings>()) {}
CWaterMark::~CWaterMark() = default;

bool CWaterMark::InitPDF(std::istream& document, const PdfCommon::PassWordTD& password, std::istream& source,
                         const PdfCommon::PassWordTD& sourcePassword, const ImageType& type) {
    auto opened = openFile(document, password);
    return type == PDF_FILE ? InitPDF(std::move(opened), openFile(source, sourcePassword))
                            : InitPDF(std::move(opened), source);
}

bool CWaterMark::InitPDF(std::shared_ptr<OpenedDocument> document, std::shared_ptr<OpenedDocument> markFile) {
    state_ = UNMARKED;
    *settings_ = {};
    sources_ = document->isOpen()
                   ? std::make_unique<Sources>(Sources{std::move(document), std::move(markFile)})
                   : nullptr;
    failure_ = sources_ ? "" : "The document cannot be opened";
    return sources_ != nullptr;
}

bool CWaterMark::InitPDF(std::shared_ptr<OpenedDocument> document, std::istream& picture) {
    if (!InitPDF(std::move(document), std::shared_ptr<OpenedDocument>())) {
        return false;
    }
    try {
        sources_->mark = std::make_unique<Mark>(&sources_->document->document(), picture);
    } catch (const Failure& error) {
        failure_ = error.what();
        sources_.reset();
    }
    return sources_ != nullptr;
}

OpenedDocument* CWaterMark::fileOf(PDFType which) const {
    return !sources_ ? nullptr : (which == MARK_SOURCE ? sources_->markFile : sources_->document).get();
}

PdfCommon::PassWordTypeOU CWaterMark::SetSourcePassword(const PDFType& which) const {
    const OpenedDocument* const file = fileOf(which);
    return file ? file->passwordState() : PdfCommon::PASSWORD_NONE_FITS;
}

bool CWaterMark::GetSourceFileInfo(const PDFType& which, PdfCommon::SFileInfo& info) const {
    const OpenedDocument* const file = fileOf(which);
    if (file) {
        info = file->isOpen() ? PLEXO_ENCRYPT::summaryOf(file->document()) : PdfCommon::SFileInfo();
    }
    return file && (file->isOpen() || file->result() == LOAD_WRONG_PASSWORD);
}

// --- settings

void CWaterMark::setPatternSize(const float& width, const float& height) {
    tileWidth_ = width;
    tileHeight_ = height;
}

void CWaterMark::SetStencilMaskColor(const unsigned char& red, const unsigned char& green,
                                     const unsigned char& blue) {
    ink_ = {red, green, blue};
}

void CWaterMark::setXObjectAppData(const std::string& application, const std::string& key,
                                   const std::string& text) {
    settings_->markData = {application, key, text};
}

void CWaterMark::setCatalogAppData(const std::string& application, const std::string& key,
                                   const std::string& text) {
    settings_->catalogData = {application, key, text};
}

void CWaterMark::SetPDFVersion(const char* header) {
    settings_->request.version = PdfCommon::versionIn(header ? header : "");
}

void CWaterMark::SetDestInfo(const PdfCommon::PdfInfoDic& information) {
    settings_->request.information = std::make_shared<const PdfCommon::PdfInfoDic>(information);
}

bool CWaterMark::SetDestEncryptOption(const PdfCommon::EncryptOptionTD& option) {
    if (!sources_) {
        return false;
    }
    auto& protection = settings_->request.protection;
    protection = PLEXO_ENCRYPT::protectionForRewriting(option, sources_->document->document());
    settings_->isProtectionRefused = !protection;
    return protection && !protection->isPlain();
}

long CWaterMark::SetViewPrefer(const PdfCommon::ViewPreference& preference) {
    const bool isTaken = sources_ && PLEXO_ENCRYPT::saysAnything(preference);
    if (isTaken) {
        settings_->request.view.preference = preference;
    }
    return isTaken ? 1 : 0;
}

void CWaterMark::SetPageLayout(const PdfCommon::PDFPageLayout& layout) {
    settings_->request.view.pageLayout = layout;
}

void CWaterMark::SetPageMode(const PdfCommon::PDFPageMode& mode) {
    settings_->request.view.pageMode = mode;
}

void CWaterMark::SetFirstPage(const unsigned& page) {
    settings_->request.view.firstPage = static_cast<int>(page);
}

void CWaterMark::SetDisplayPos(PdfCommon::DisplayPos* position) {
    if (position && *position != PdfCommon::DisplayPos()) {
        settings_->request.view.displayPosition = *position;
    }
}

void CWaterMark::SetUriEntry(const PdfCommon::URIEntry& entry) {
    if (const auto uri = PLEXO_ENCRYPT::baseUriOf(entry)) {
        settings_->request.view.baseUri = uri;
    }
}

bool CWaterMark::setPDFUserInfo(const std::string& bytes) {
    return sources_ && PLEXO_ENCRYPT::setPreamble(settings_->request, bytes);
}

// --- output

bool CWaterMark::AddWaterMark(std::ostream& output, const int&, bool) {
    if (sources_ && settings_->isProtectionRefused) {
        failure_ = "A password that the document is to keep is unknown";
        return false;
    }
    return sources_ && AddWaterMark(output, settings_->request);
}

bool CWaterMark::markOpenDocument() {
    return tryTo([] {});
}

bool CWaterMark::AddWaterMark(std::ostream& output, const OutputRequest& wanted) {
    const bool isWritten = tryTo([&] {
        OutputRequest request = wanted;
        request.version = std::max(request.version, lowestVersion);
        sources_->document->document().save(output, request);
    });
    if (!output) {
        failure_.clear();
    }
    return isWritten && output.good();
}

// Marks the pages, unless that has been done before, and then calls `step`.
template <typename Step>
bool CWaterMark::tryTo(Step&& step) {
    if (!sources_ || state_ == FAILED) {
        return false;
    }
    failure_.clear();
    try {
        if (state_ == UNMARKED) {
            state_ = FAILED;  // a page may be marked already when another one fails
            markPages();
            state_ = MARKED;
        }
        step();
        return true;
    } catch (const std::bad_alloc&) {  // missing memory is no fault of the mark
        throw;
    } catch (const std::exception& error) {
        failure_ = error.what();
    }
    return false;
}

CWaterMark::Area CWaterMark::areaOn(int number) const {
    PDFPage* const page = sources_->document->document().getPage(number);
    if (!page) {
        throw Failure(Failure::DRAWING, "A page of the document is damaged");
    }
    const PageGeometry geometry(page);
    Rectangle box(margin_.left, margin_.bottom, static_cast<float>(geometry.width()) - margin_.right,
                  static_cast<float>(geometry.height()) - margin_.top, 0);
    if (block_ == IN_RECTANGLE) {
        const RectangleAnnot seen = geometry.toReader(
            {margin_.left, margin_.top, margin_.right, margin_.bottom}, PageGeometry::TURNING);
        box = Rectangle(seen.left, seen.bottom, seen.right, seen.top, 0);
    }
    // A centred mark always has room, because it may be larger than its area.
    const bool needsRoom = isTiled_ || block_ == FITTED || block_ == IN_RECTANGLE || block_ == STRETCHED;
    if (needsRoom && !(box.urx > box.llx && box.ury > box.lly)) {
        throw Failure(Failure::DRAWING, "Page " + std::to_string(number) + " has no room for the mark");
    }
    return {page, number, geometry, box};
}

// The pages to mark, each once; a page may be in the document twice.
std::vector<CWaterMark::Area> CWaterMark::areasToMark() const {
    std::vector<Area> areas;
    std::set<const PDFDictionary*> known;
    for (const int number : selectedPages(pages_, sources_->document->document().getPageNum())) {
        Area area = areaOn(number);
        if (known.insert(area.page->getPageDic()).second) {
            areas.push_back(std::move(area));
        }
    }
    if (areas.empty()) {
        throw Failure(Failure::DRAWING, "The document has none of the pages to mark");
    }
    const auto canBeSeen = [](const Area& area) {
        return area.box.urx > 0 && area.box.ury > 0 && area.box.llx < area.geometry.width() &&
               area.box.lly < area.geometry.height();
    };
    if (block_ == IN_RECTANGLE && std::none_of(areas.begin(), areas.end(), canBeSeen)) {
        throw Failure(Failure::DRAWING, "The place of the mark is outside the page");
    }
    return areas;
}

// The size of the mark at the scale that was asked for.
Size CWaterMark::sizeOfMark() const {
    const float scale = static_cast<float>(scale_ < 1 ? 100 : scale_) / 100;
    return {sources_->mark->width() * scale, sources_->mark->height() * scale};
}

std::unique_ptr<DrawnForm> CWaterMark::drawMark(const std::vector<Area>& areas) const {
    PDFDocument& document = sources_->document->document();
    Mark& mark = *sources_->mark;
    mark.paintInkOnly(Color(ink_[0], ink_[1], ink_[2]));
    // PDF/A-1 forbids transparency. In such a document, a mark that is almost opaque, such as a seal, becomes
    // opaque.
    const bool isOpaque = std::isnan(opacity_) || (opacity_ >= 0.9F && archivePart(document) == 1);
    const float opacity = isOpaque ? 1 : std::clamp(opacity_, 0.0F, 1.0F);
    if (!isTiled_) {
        return makeStamp(document, mark, opacity);
    }
    Size largest;
    for (const Area& area : areas) {
        largest.width = std::max(largest.width, area.box.urx - area.box.llx);
        largest.height = std::max(largest.height, area.box.ury - area.box.lly);
    }
    const bool hasOwnSize = tileWidth_ > 0 && tileHeight_ > 0;
    return makeTiles(document, mark, opacity, hasOwnSize ? Size{tileWidth_, tileHeight_} : sizeOfMark(),
                     largest);
}

// Tells in the form whether the mark is seen on the screen and in print, and adds the texts of applications
// to the form and to the catalog.
void CWaterMark::describeMark(PDFIndirect& form) const {
    PDFDocument& document = sources_->document->document();
    PDFDictionary& entries = *objectAs<PDFStream>(document.parseIndirectObj(&form))->getParam();
    if (!isViewed_ || !isPrinted_) {
        entries.put("/OC", addOptionalContent(document, isViewed_, isPrinted_).get());
    }
    if (!settings_->markData.application.empty()) {
        putApplicationData(entries, settings_->markData, document);
    }
    if (!settings_->catalogData.application.empty() && document.getCatalog()) {
        putApplicationData(*document.getCatalog(), settings_->catalogData, document);
    }
}

// Places the mark on a canvas that has the coordinates of the page as a viewer shows it.
void CWaterMark::placeMark(PDFContents& canvas, DrawnForm& form, const Rectangle& box) const {
    if (isTiled_) {
        canvas.rectangle(box.llx, box.lly, box.urx - box.llx, box.ury - box.lly);
        canvas.clip();
        canvas.newPath();
        canvas.addTemplate(&form, box.llx, box.lly);
    } else if (block_ == STRETCHED) {
        canvas.addTemplate(&form, box);
    } else if (block_ == FITTED || block_ == IN_RECTANGLE) {
        canvas.addTemplate(&form, sources_->mark->fittedInto(box));
    } else {
        const Size size = sizeOfMark();
        const float x = (box.llx + box.urx - size.width) / 2;
        const float y = (box.lly + box.ury - size.height) / 2;
        canvas.addTemplate(&form, Rectangle(x, y, x + size.width, y + size.height, 0));
    }
}

void CWaterMark::markPages() {
    PDFDocument& document = sources_->document->document();
    const std::vector<Area> areas = areasToMark();
    if (sources_->document->version() < lowestVersion) {
        document.setVersion(headerOf(lowestVersion));  // pictures are stored as the version allows
    }
    if (const auto& file = sources_->markFile) {
        PDFPage* const page = file->isOpen() ? file->document().getPage(1) : nullptr;
        sources_->mark = std::make_unique<Mark>(&document, page);
    }
    const std::unique_ptr<DrawnForm> form = drawMark(areas);
    const auto reference = makeObject<PDFIndirect>(form->getIndirectReference());
    describeMark(*reference);

    const PDFName name(unknownName());
    for (const Area& area : areas) {
        if (order_ == ABOVE_CONTENTS) {
            area.page->savePageContentState();
        }
        PDFContents canvas(&document, area.number, Rectangle(0, 0));
        canvas.getResources()->addXObject(name, reference.get());
        const auto& [a, b, c, d, e, f] = area.geometry.toPageMatrix();
        canvas.concatCTM(static_cast<float>(a), static_cast<float>(b), static_cast<float>(c),
                         static_cast<float>(d), static_cast<float>(e), static_cast<float>(f));
        placeMark(canvas, *form, area.box);
        canvas.outputContents(order_ == ABOVE_CONTENTS ? PDFContents::IN_FRONT : PDFContents::BEHIND);
    }
}

}  // namespace PDFWaterMark
