#include "pdfbase/signature/signedRevision.h"

#include <algorithm>

#include "pdfbase/document/documentState.h"
#include "pdfbase/document/openedDocument.h"
#include "pdfbase/io/extendedSource.h"
#include "pdfbase/io/reader.h"
#include "pdfbase/signature/judgingState.h"

namespace PDF_Base {

std::shared_ptr<const SignedRevision> SignedRevision::of(PDFDocument& document,
                                                         const CheckedByteRange& range) {
    std::istream& file = *document.getIstream();
    const bool isLast = coversWholeInput(file, range);
    const std::int64_t end = isLast ? lengthOf(file) : range.end();
    auto& known = judgingState(document).lastRevision;
    if (known && known->end_ == end) {
        return known;
    }
    std::unique_ptr<std::istream> source;
    std::unique_ptr<OpenedDocument> own;
    if (!isLast) {
        source = std::make_unique<ExtendedSource>(file, end);
        own = std::make_unique<OpenedDocument>(*source, document.getEncrypt()->key(), OpenedFor::LOOKING, 0);
        if (foundNoDocument(own->result())) {
            return nullptr;
        }
    }
    PDFDocument& found = own ? own->document() : document;
    auto revision = std::make_shared<SignedRevision>(found, std::move(source), std::move(own), end);
    auto& objects = revision->objects_;
    std::ranges::sort(objects, {}, &Object::start);  // to read the file once and forwards
    PDFReader& reader = *found.getDocImpl()->source.reader;
    const std::vector<Object> none;
    const std::vector<Object>& others = known ? known->objects_ : none;
    auto same = others.begin();
    for (Object& object : objects) {
        // Most objects are the same in all revisions, so the ends that are known from another revision are
        // used again. But the end of a stream depends on its /Length, which may be an object that differs
        // between the revisions. So an end that isn't fixed is searched for again.
        for (; same != others.end() && same->start < object.start; ++same) {
        }
        if (same != others.end() && same->start == object.start && same->isFixed) {
            object.end = same->end;
            object.isFixed = true;
        } else {
            object.end = reader.endOfObject(object.reference, object.start, object.isFixed);
        }
    }
    return known = std::move(revision);
}

SignedRevision::SignedRevision(PDFDocument& document, std::unique_ptr<std::istream> source,
                               std::unique_ptr<OpenedDocument> own, std::int64_t end)
    : source_(std::move(source)), own_(std::move(own)), document_(document), end_(end) {
    const SourceState& state = document.getDocImpl()->source;
    for (const auto& [reference, entry] : state.xrefEntries) {
        if (entry.kind == XRefEntry::AT_OFFSET) {
            objects_.push_back({reference, entry.location, 0, false});
        }
    }
    for (const CrossReferenceStream& stream : state.crossReferenceStreams) {  // some have no row of their own
        objects_.push_back({stream.reference, stream.location, 0, false});
    }
}

SignedRevision::~SignedRevision() = default;

}  // namespace PDF_Base
