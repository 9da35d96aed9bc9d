#include "editing/join/joinPages.h"

#include <algorithm>

#include "pdfbase/copy/stoppedForms.h"
#include "pdfbase/object/failure.h"
#include "pdfbase/page/page.h"

namespace PLEXO_MERGE {

using PDF_Base::Failure;
using PDF_Base::OpenedDocument;
using PDF_Base::OutputRequest;

std::set<const PDF_Base::PDFDocument*> joinPages(std::span<const std::shared_ptr<OpenedDocument>> inputs,
                                                 std::span<const SelectedPage> selection,
                                                 JoinedBookmarks bookmarks, const OutputRequest& request,
                                                 std::ostream& output) {
    PDF_Base::PDFDocument joined;
    joined.setWriteOutlineType(static_cast<int>(bookmarks));
    for (const SelectedPage& item : selection) {
        OpenedDocument& source = *inputs[item.input - 1];
        const int last = item.page == 0 ? source.pageCount() : item.page;
        for (int page = std::max(item.page, 1); page <= last; ++page) {
            if (!joined.addPage(source.document().getPage(page))) {
                throw Failure(Failure::READING, "A page can't be read", std::to_string(page));
            }
        }
    }
    OutputRequest complete = request;
    for (const auto& input : inputs) {
        if (input) {
            complete.version = std::max(complete.version, input->version());
        }
    }
    joined.save(output, complete);
    return stoppedForms(joined);
}

}  // namespace PLEXO_MERGE
