// A page changes its size together with everything that is placed in its coordinates: contents, annotations,
// and the destinations of links and bookmarks all over the document. Several links and bookmarks may share a
// destination, which is then scaled only once.

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <set>
#include <string>
#include <utility>

#include "pdfbase/annotations/linkTarget.h"
#include "pdfbase/annotations/turnedAnnotation.h"
#include "pdfbase/document/destinations.h"
#include "pdfbase/document/documentState.h"
#include "pdfbase/fields/inheritedEntry.h"
#include "pdfbase/io/structureReader.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/numberText.h"
#include "pdfbase/object/stream.h"
#include "pdfbase/object/unsharedEntries.h"
#include "pdfbase/outlines/outlineItem.h"
#include "pdfbase/page/keptDestinations.h"
#include "pdfbase/page/pageGeometry.h"
#include "pdfbase/page/savedStates.h"

namespace PDF_Base {

namespace {

void letZoom(const PDFAnnotation& annotation) {
    constexpr unsigned noZoom = 8;
    unsigned flags = 0;
    annotation.getF(flags);
    if (flags & noZoom) {
        setNumber(*annotation.getAnnotDictionary(), "/F", static_cast<int>(flags & ~noZoom));
    }
}

std::string sixDecimals(float value) {
    std::array<char, 64> text;
    const auto end =
        std::to_chars(text.data(), text.data() + text.size(), value, std::chars_format::fixed, 6);
    return {text.data(), end.ptr};
}

using Factors = std::array<float, 2>;  // the factor for x, then the factor for y

std::vector<float> scaled(std::vector<float> points, const Factors& factors) {
    for (std::size_t i = 0; i < points.size(); ++i) {
        points[i] *= factors[i % 2];
    }
    return points;
}

// Scales all points that an annotation has in its entries. An entry that holds anything but numbers stays as
// it is.
void scalePoints(PDFDictionary& annotation, PDFDocument* document, const Factors& factors) {
    for (const char* const key : {"/Rect", "/RD", "/QuadPoints", "/L", "/Vertices", "/CL"}) {
        if (const auto points = numbersOf(&annotation, key, document)) {
            putNumbers(annotation, key, scaled(*points, factors));
        }
    }
    constexpr std::size_t mostNumbers = 10'000'000;  // a list may name one long line again and again
    for (const char* const key : {"/InkList", "/Path"}) {
        const auto* const lines = entry<PDFObjectArray>(&annotation, key, document);
        const auto result = makeObject<PDFObjectArray>();
        std::size_t numbers = 0;
        for (std::size_t i = 0; lines && i < lines->elements.size() && numbers <= mostNumbers; ++i) {
            const auto line = numbersIn(lines->elements[i].get(), document);
            numbers += line ? line->size() : mostNumbers + 1;
            const auto points = makeObject<PDFObjectArray>();
            for (const float number : scaled(line.value_or(std::vector<float>()), factors)) {
                storeIn(*points, new PDFNumeric(number));
            }
            storeIn(*result, points.get());
        }
        if (lines && numbers <= mostNumbers) {
            annotation.put(key, result.get());
        }
    }
}

// Returns a copy of the value with all numbers scaled, also those in arrays and in the arrays inside them.
PDFSmartPtr<PDFObject> scaledLengths(PDFObject& value, PDFDocument* document, float factor, int depth = 2) {
    constexpr std::size_t mostLengths = 16;  // a border has four, and rarely more than two dashes
    PDFObject* const present = followed(&value, document);
    if (const auto* const number = numberIn(present)) {
        return makeObject<PDFNumeric>(number->getReal() * factor);
    }
    const auto* const array = objectAs<PDFObjectArray>(present);
    if (!array || depth == 0 || array->elements.size() > mostLengths) {
        return value.clone(true);
    }
    const auto result = makeObject<PDFObjectArray>();
    for (const auto& element : array->elements) {
        storeIn(*result, scaledLengths(*element, document, factor, depth - 1).get());
    }
    return result;
}

void scaleLengths(PDFDictionary& dictionary, std::initializer_list<const char*> keys, PDFDocument* document,
                  float factor) {
    for (const char* const key : keys) {
        if (PDFObject* const value = dictionary.getValueOf(key)) {
            dictionary.put(key, scaledLengths(*value, document, factor));
        }
    }
}

// Returns a default appearance, such as "/Helv 12 Tf 0 g", with another size of its text. The size 0 stays:
// it means that viewers choose the size.
std::string withScaledText(std::string_view style, float factor) {
    constexpr std::string_view blanks = " \t\r\n\f";
    std::string result;
    std::size_t copied = 0;
    for (std::size_t end = 0; (end = style.find("Tf", end)) != std::string_view::npos; end += 2) {
        const std::size_t last = style.find_last_not_of(blanks, end - 1);
        const std::size_t start = style.find_last_of(blanks, last) + 1;
        PDFNumeric size;
        if (last < end && readNumber(style.substr(start), size) == last + 1 - start && size.getReal() != 0) {
            result += style.substr(copied, start - copied);
            result += numberText(size.getReal() * factor);
            copied = last + 1;
        }
    }
    return result += style.substr(copied);
}

// Scales the text that viewers draw in an annotation. A field may take its default appearance from the fields
// above it or from the form. It then gets one of its own, because fields on other pages may share that one.
void scaleText(PDFDictionary& annotation, PDFDocument* document, float factor) {
    // Longer than any real one. Thousands of fields may share a text of megabytes, and each would get a copy.
    constexpr std::size_t longest = 4096;
    const bool isField = nameOf(&annotation, "/Subtype", document) == "/Widget";
    const auto* style = isField ? inheritedEntry<PDFString>(&annotation, "/DA", document)
                                : entry<PDFString>(&annotation, "/DA", document);
    if (isField && !style) {
        style = entry<PDFString>(entry<PDFDictionary>(document->getCatalog(), "/AcroForm", document), "/DA",
                                 document);
    }
    const std::string before(style && style->bytes().size() <= longest ? style->bytes() : std::string_view());
    if (const std::string after = withScaledText(before, factor); after != before) {
        putText(annotation, "/DA", std::string_view(after));
    }
}

template <class Visitor>
void visitBookmarks(PDFDocument& document, Visitor visit) {
    PDFOutlineEdit& editor = *document.getOutlineEdit();
    for (PDFIterator it = editor.outlineTreeBegin(); it != editor.outlineTreeEnd(); ++it) {
        if (const auto* const item = dynamic_cast<const PDFOutline*>((*it).get())) {
            visit(*item);
        }
    }
}

// Finds all destinations that lead to pages: those with names, the one where the document opens, and those
// that links and bookmarks have themselves. So the name in a link needn't be looked up, and places that only
// other documents name are found, too. A destination that several links share may be there several times.
std::vector<PageDestination> destinationsIn(PDFDocument& document) {
    std::vector<PageDestination> found;
    const auto add = [&](PDFObjectArray* destination) {
        const auto* const page = destination && !destination->elements.empty()
                                     ? objectAs<PDFIndirect>(destination->elements[0].get())
                                     : nullptr;
        if (page) {
            found.push_back({page->getNumber(), PDFSmartPtr<PDFObjectArray>(destination)});
        }
    };
    const auto addOwn = [&](PDFDictionary& item) {
        auto* const action = entry<PDFDictionary>(&item, "/A", &document);
        PDFObject* const stated = entry(action, "/D", &document);
        add(destinationArray(&document,
                             stated ? stated : entry(action ? action : &item, "/Dest", &document)));
    };
    const auto addNamed = [&](const auto& names) {
        for (const auto& [name, value] : names) {
            add(destinationArray(&document, followed(value.get(), &document)));
        }
    };
    needNamedDestinations(*document.getDocImpl());
    addNamed(document.getDocImpl()->outline.namedDests);
    if (const auto* const names = entry<PDFDictionary>(document.getCatalog(), "/Dests", &document)) {
        addNamed(names->entries());
    }
    add(destinationArray(&document, entry(document.getCatalog(), "/OpenAction", &document)));
    visitBookmarks(document, [&](const PDFOutline& item) { addOwn(*item.getOutlineDic()); });
    for (int number = 1; number <= document.getPageNum(); ++number) {
        PDFPage* const page = document.getDocImpl()->getPage(number);
        if (page && page->getOwner() == &document && page->initAnnotation()) {
            for (auto link = page->beginAnnotations(); link != page->endAnnotation(); ++link) {
                addOwn(*(*link)->getAnnotDictionary());
            }
        }
    }
    return found;
}

}  // namespace

KeptDestinations::KeptDestinations(PDFDocument& document) : document_(document) {
    document.getDocImpl()->outline.keepsDestinations = true;
}
KeptDestinations::~KeptDestinations() {
    forget();
    document_.getDocImpl()->outline.keepsDestinations = false;
}
void KeptDestinations::forget() {
    document_.getDocImpl()->outline.destinations.reset();
}

// Scales the destinations that lead to one page. A destination that several links share is scaled once.
class PDFPage::DestinationScaling {
public:
    DestinationScaling(const PDFPage& page, float horizontal, float vertical)
        : page_(objectAs<PDFIndirect>(page.getPageIndObj())), horizontal_(horizontal), vertical_(vertical) {}

    void scale(PDFObjectArray* destination) {
        auto* const target = destination && !destination->elements.empty()
                                 ? objectAs<PDFIndirect>(destination->elements[0].get())
                                 : nullptr;
        if (!page_ || !target || target->getNumber() != page_->getNumber() ||
            destination->elements.size() < 2 || !done_.insert(destination).second) {
            return;
        }
        scaleDestination(*destination, horizontal_, vertical_);
    }

    void scale(const PDFAnnotation& link) {
        PDFAnnotation::AnnotsType type = PDFAnnotation::ANNOT_OTHER;
        link.getSubtype(type);
        if (type == PDFAnnotation::ANNOT_LINK) {
            PDFSmartPtr<PDFObjectArray> destination;
            link.getDestArr(destination);
            if (!destination && link.getDoc()) {  // an action may only name its destination
                destination = readTarget(*link.getAnnotDictionary(), *link.getDoc()).array;
            }
            scale(destination.get());
        }
    }

private:
    const PDFIndirect* page_;
    float horizontal_;
    float vertical_;
    std::set<const PDFObjectArray*> done_;
};

void PDFPage::setPDFRotation(const int& value, bool relative) {
    const long wanted = value;
    const PageGeometry before(this);
    const auto* const current = getRotation();
    // Any angle is written, also 45 and 450. Callers rely on it.
    putObject("/Rotate", new PDFNumeric(relative && current ? current->getInt() + wanted : wanted));
    const PageGeometry after(this);
    if (before.rotation() != after.rotation() && initAnnotation()) {
        for (PDFAnnotation* const annotation : annotations_) {
            turnWithPage(*annotation, before, after);
        }
    }
}

bool PDFPage::changeAllAnnotationSize(float horizontal, float vertical) {
    const auto* const array = objectAs<PDFObjectArray>(getAnnots());
    std::set<const PDFDictionary*> done;  // some files name an annotation twice
    const auto isOfOtherPage = [this](const PDFDictionary* annotation) {
        const auto& shared = owner_->getDocImpl()->pages.sharedSignatures;
        const auto found = shared.find(annotation);
        return found != shared.end() && found->second != getPageDic();
    };
    for (std::size_t i = 0; array && i < array->elements.size(); ++i) {
        const PDFSmartPtr<PDFDictionary> annotation(followed(array->elements[i].get(), owner_));
        if (annotation && done.insert(annotation.get()).second &&
            !(owner_ && isOfOtherPage(annotation.get()))) {
            letZoom(PDFAnnotation(annotation, owner_));
            scalePoints(*annotation, owner_, {horizontal, vertical});
            // The smaller factor, so that text which had room still has it.
            const float factor = std::min(horizontal, vertical);
            scaleLengths(*annotation, {"/Border", "/LL", "/LLE", "/LLO", "/CO"}, owner_, factor);
            if (entry<PDFDictionary>(annotation.get(), "/BS", owner_)) {
                scaleLengths(unsharedDictionary(*annotation, "/BS", owner_), {"/W", "/D"}, owner_, factor);
            }
            scaleText(*annotation, owner_, factor);
        }
    }
    return true;
}

bool PDFPage::changeDestPageLink(PDFAnnotation* link, float horizontal, float vertical) {
    if (link) {
        DestinationScaling(*this, horizontal, vertical).scale(*link);
    }
    return link != nullptr;
}

bool PDFPage::changeDestPageOutlines(float horizontal, float vertical) {
    if (owner_) {
        DestinationScaling scaling(*this, horizontal, vertical);
        visitBookmarks(*owner_, [&](const PDFOutline& item) { scaling.scale(item.getDestArray().get()); });
    }
    return owner_ != nullptr;
}

void PDFPage::scaleDestinations(float horizontal, float vertical) {
    const auto* const reference = objectAs<PDFIndirect>(getPageIndObj());
    if (!reference) {
        return;
    }
    if (document_ != owner_) {  // the destinations belong to the other document, which stays as it is
        document_->getDocImpl()->ownVersions.scaleDestinationsTo(
            keyOf(getPageIndObj(), *owner_->getDocImpl()), horizontal, vertical);
        return;
    }
    OutlineState& outline = owner_->getDocImpl()->outline;
    auto destinations = std::exchange(outline.destinations, std::nullopt);
    if (!destinations) {
        destinations = destinationsIn(*owner_);
    }
    DestinationScaling scaling(*this, horizontal, vertical);
    for (const auto& [page, destination] : *destinations) {
        if (page == reference->getNumber()) {
            scaling.scale(destination.get());
        }
    }
    if (outline.keepsDestinations) {
        outline.destinations = std::move(destinations);
    }
}

// Scales the patterns of the page. Patterns always use the coordinates of the page itself, so the scale at
// the start of the contents has no effect on them. Other pages may share the patterns, so this page gets
// copies.
void PDFPage::scalePatterns(float horizontal, float vertical) {
    PDFDictionary* const resources = getResource();
    auto* const patterns = entry<PDFDictionary>(resources, "/Pattern", owner_);
    if (!patterns || patterns->size() == 0) {
        return;
    }
    const auto scaledPatterns = makeObject<PDFDictionary>();
    for (const auto& [name, value] : patterns->entries()) {
        PDFObject* const original = followed(value.get(), owner_);
        const PDFSmartPtr<PDFObject> pattern = original ? original->clone(true) : PDFSmartPtr<PDFObject>();
        const auto* const stream = objectAs<PDFStream>(pattern.get());
        auto* const entries = stream ? stream->getParam() : objectAs<PDFDictionary>(pattern.get());
        if (!entries) {
            continue;
        }
        const auto matrix = numbersOf(entries, "/Matrix", owner_);
        putNumbers(*entries, "/Matrix",
                   scaled(matrix && matrix->size() == 6 ? *matrix : std::vector<float>{1, 0, 0, 1, 0, 0},
                          {horizontal, vertical}));
        scaledPatterns->put(name, document_->addObject(pattern.get()).get());
    }
    const PDFSmartPtr<PDFDictionary> own(resources->clone(true).get());
    own->put("/Pattern", scaledPatterns.get());
    putObject("/Resources", own.get());
}

bool PDFPage::setPageSize(const float& width, const float& height) {
    const PageGeometry geometry(this);
    float horizontal = width / static_cast<float>(geometry.width());
    float vertical = height / static_cast<float>(geometry.height());
    const bool isPossible =
        std::isfinite(horizontal) && std::isfinite(vertical) && horizontal > 0 && vertical > 0;
    PDFObject* const entry = getObject("/Contents", false);
    const bool hasContents = isPresent(entry);
    if (!owner_ || !isPossible || (hasContents && !getContents())) {
        return false;
    }
    if (horizontal == 1 && vertical == 1) {
        return true;
    }
    if (geometry.rotation() % 180 != 0) {
        std::swap(horizontal, vertical);
    }

    changeAllAnnotationSize(horizontal, vertical);
    scaleDestinations(horizontal, vertical);

    if (hasContents) {
        PDFObjectArray& contents = *ownContentArray();
        std::string matrix = sixDecimals(horizontal) + " 0 0 " + sixDecimals(vertical) + " 0 0 cm\n";
        for (int i = savedStatesOf(contents, owner_).unsaved; i > 0; --i) {
            matrix += "q\n";  // otherwise a "Q" without its "q" would end the scale
        }
        insertInto(contents, 0, newContent(matrix).get());
        scalePatterns(horizontal, vertical);
    }
    for (const auto& [box, key] : {std::pair(MEDIA_BOX, "/MediaBox"), std::pair(CROP_BOX, "/CropBox")}) {
        PDFRect corners(0, 0, 0, 0);
        if (getBox(box, corners)) {
            for (std::size_t i = 0; i < corners.elements.size(); ++i) {
                corners.elements[i] *= i % 2 == 0 ? horizontal : vertical;
            }
            putObject(key, corners.clone(true).get());
        }
    }
    for (const char* const box : {"/BleedBox", "/TrimBox", "/ArtBox"}) {
        getPageDic()->remove(box);
    }
    return true;
}

}  // namespace PDF_Base
