// The page's streams are decoded and joined into one. When the page is in the same document as the form, the
// form gets a copy of the page's resources. If both shared them, the form would be among its own resources as
// soon as it is placed on that page. The resources of a page of another document are copied when the document
// with the form is saved.

#include "contents/pageForm.h"

#include <algorithm>
#include <map>
#include <optional>
#include <set>
#include <string_view>
#include <utility>

#include "pdfbase/codecs/filterChain.h"
#include "pdfbase/document/document.h"
#include "pdfbase/io/unpackingBudget.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/failure.h"
#include "pdfbase/object/stream.h"
#include "pdfbase/page/page.h"
#include "pdfbase/syntax/characterClass.h"

namespace PDF_Base {

namespace {

constexpr int deepestNesting = 32;

// The graphics state that a page starts with. Without it, a form would inherit the state of the place where
// it is put. The transparency isn't reset, so that callers can place a page half transparent.
constexpr std::string_view initialState =
    "0 g 0 G 1 w 0 J 0 j 10 M [] 0 d /RelativeColorimetric ri 0 Tc 0 Tw 100 Tz 0 TL 0 Tr 0 Ts\n";

[[noreturn]] void failDecoding() {
    throw Failure(Failure::PICTURE, "The page's contents cannot be decoded");
}

// Collects the streams that a value of /Contents names, in their order. A stream is collected as often as it
// is named. An array counts only once, because it may contain itself.
class StreamCollector {
public:
    explicit StreamCollector(PDFDocument* document) : document_(document) {}

    void collect(PDFObject* value, int depth = 0) {
        value = followed(value, document_);
        if (auto* const stream = objectAs<PDFStream>(value)) {
            streams.push_back(stream);
        } else if (auto* const array = objectAs<PDFObjectArray>(value);
                   array && depth < deepestNesting && visited_.insert(array).second) {
            for (const auto& element : array->elements) {
                collect(element.get(), depth + 1);
            }
        }
    }

    std::vector<PDFStream*> streams;

private:
    PDFDocument* document_;
    std::set<const PDFObject*> visited_;
};

std::vector<std::uint8_t> decoded(const PDFStream& stream, std::size_t limit) {
    const auto bytes = stream.bytes();
    std::vector<std::uint8_t> result;
    if (stream.isDecodedStream()) {
        result.assign(bytes.begin(), bytes.end());
        return result;
    }
    PDFFilter filter;
    filter.read(stream.getParam());
    if (filter.decode(bytes, result, limit) != FILTER_SUCCESS) {
        failDecoding();
    }
    return result;
}

}  // namespace

PDFPageXObject::PDFPageXObject(PDFDocument* document, PDFPage* page) : PDFTemplate(document), page_(page) {
    setBoundingBox(mediaBox());
}

PDFPageXObject::~PDFPageXObject() = default;

Rectangle PDFPageXObject::mediaBox() const {
    PDFRect box(0, 0, 0, 0);
    if (!page_ || !page_->getBox(PDFPage::MEDIA_BOX, box)) {
        return Rectangle(0, 0);
    }
    const auto [left, right] = std::minmax(box.elements[0], box.elements[2]);
    const auto [bottom, top] = std::minmax(box.elements[1], box.elements[3]);
    return Rectangle(left, bottom, right, top, 0);
}

std::vector<std::uint8_t> PDFPageXObject::readContents() const {
    StreamCollector collector(page_->getOwner());
    collector.collect(page_->getObject("/Contents", false));

    std::vector<std::uint8_t> content;
    std::size_t stored = 0;
    // The place of each stream's text in `content`. A small file may name a large stream very often, but the
    // stream is decoded only once.
    std::map<const PDFStream*, std::pair<std::size_t, std::size_t>> known;
    for (const PDFStream* const stream : collector.streams) {
        stored += stream->bytes().size();
        const std::size_t most = mostContents(stored);
        const std::size_t left = most - std::min(most, content.size());
        const auto before = known.find(stream);
        std::vector<std::uint8_t> next;
        if (before == known.end()) {
            next = decoded(*stream, left);
        } else {
            const auto [start, length] = before->second;
            next.assign(content.begin() + static_cast<std::ptrdiff_t>(start),
                        content.begin() + static_cast<std::ptrdiff_t>(start + length));
        }
        if (next.size() >= left) {
            failDecoding();
        }
        if (!content.empty() && !next.empty() && !isWhite(content.back()) && !isWhite(next.front())) {
            content.push_back('\n');
        }
        known.try_emplace(stream, content.size(), next.size());
        if (content.empty()) {
            content = std::move(next);
        } else {
            content.insert(content.end(), next.begin(), next.end());
        }
    }
    return content;
}

void PDFPageXObject::putResources(PDFStream& form) const {
    PDFDocument* const owner = page_->getOwner();
    PDFDictionary* const resources = page_->getResource();
    PDFObject* const group = page_->getObject("/Group", false);
    if (owner != getDocument()) {
        // A page that was added to another document may have fonts and pictures of that document, too.
        PDFDocument* const source = page_->getDocument() == getDocument() ? owner : page_->getDocument();
        // Without its group the page's colours would blend differently.
        if ((resources && !getDocument()->putObject(&form, "/Resources", source, resources)) ||
            (group && !getDocument()->putObject(&form, "/Group", source, group))) {
            throw Failure(Failure::PICTURE, "The page's resources cannot be copied");
        }
    } else {
        const PDFSmartPtr<PDFDictionary> own(resources ? resources->clone(true).get() : nullptr);
        if (own) {
            form.put("/Resources", own.get());
            for (const auto& [name, value] : resources->entries()) {
                if (auto* const category = objectAs<PDFDictionary>(followed(value.get(), owner))) {
                    own->put(name, category->clone(true));
                }
            }
        }
        if (group) {
            form.put("/Group", group->clone(true).get());
        }
    }
    if (!resources) {
        form.put("/Resources", new PDFDictionary);
    }
}

void PDFPageXObject::onMakeObjectEvent() {
    if (!page_ || !page_->getOwner() || !getDocument()) {
        throw Failure(Failure::PICTURE, "The document has no such page");
    }
    const auto form = makeObject<PDFStream>(new PDFDictionary);
    std::vector<std::uint8_t> content = readContents();
    content.insert(content.begin(), initialState.begin(), initialState.end());
    const Rectangle box = getBoundingBox();
    PDFDictionary& entries = *form->getParam();
    putName(entries, "/Type", "/XObject");
    putName(entries, "/Subtype", "/Form");
    putNumbers(entries, "/BBox", {box.llx, box.lly, box.urx, box.ury});
    std::optional<std::vector<std::uint8_t>> packed = packWithFlate(content);
    if (!packed) {
        throw Failure(Failure::PICTURE, "The page's contents cannot be packed");
    }
    putName(entries, "/Filter", "/FlateDecode");
    entries.setValue("/Length", static_cast<long>(packed->size()));
    putName(entries, "/Name", "/FRM");
    form->storeContent(std::move(*packed));
    putResources(*form);
    setIndirectReference(*getDocument()->addObject(form.get()));
}

}  // namespace PDF_Base
