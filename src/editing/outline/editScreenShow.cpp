#include "editing/outline/editScreenShow.h"

#include <exception>

#include "editing/guard/callerRecords.h"

namespace PDFOLAnnotsEdit {

using namespace PDF_Base;

namespace {

template <class Input>
std::shared_ptr<OpenedDocument> open(Input& source, const unsigned char* password, unsigned length) {
    try {
        return PLEXO_ENCRYPT::openSource(source, PLEXO_ENCRYPT::keyOf(password, length), OpenedFor::LOOKING,
                                         LOAD_PAGES_FOR_OPEN_ACTION);
    } catch (const B_PlexaErr&) {
        return nullptr;
    } catch (const std::bad_alloc&) {
        throw;
    } catch (const std::exception&) {
        return nullptr;
    }
}

}  // namespace

CPDFOLEditScreenShow::CPDFOLEditScreenShow(const char* path, const unsigned char* password,
                                           unsigned int length)
    : source_(path ? open(path, password, length) : nullptr) {}

CPDFOLEditScreenShow::CPDFOLEditScreenShow(std::istream& source, const unsigned char* password,
                                           unsigned int length)
    : source_(open(source, password, length)) {}

bool CPDFOLEditScreenShow::GetScreenInfo(PdfCommon::ScreenInfoTD& info) const {
    unsigned page = 0;
    if (source_) {
        const bool isKnown = source_->document().getPageNo(page);
        info = PLEXO_ENCRYPT::screenInfoOf(*source_, isKnown ? static_cast<std::int32_t>(page) : 0);
    }
    return source_ != nullptr;
}

}  // namespace PDFOLAnnotsEdit
