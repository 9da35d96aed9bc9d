#include "pdfbase/document/addedOnce.h"

#include <algorithm>
#include <span>
#include <sstream>
#include <string>

#include "pdfbase/document/documentState.h"
#include "pdfbase/io/objectWriter.h"
#include "pdfbase/object/stream.h"
#include "pdfbase/security/contentSecurity.h"

namespace PDF_Base {

namespace {

struct Written {
    std::string text;  // for a stream, its dictionary
    std::span<const std::uint8_t> content;
};

Written written(PDFObject& object) {
    const auto* const stream = objectAs<PDFStream>(&object);
    std::ostringstream text;
    const SameNumbers numbers;
    const OutputSecurity plain;
    PDFWriter writer(text, numbers, plain, {});
    writer.writeObject(stream ? stream->getParam() : &object);
    writer.finish();
    return {text.str(), stream ? stream->bytes() : std::span<const std::uint8_t>()};
}

}  // namespace

PDFSmartPtr<PDFIndirect> addOnce(PDFDocument& document, PDFObject* object) {
    const PDFSmartPtr<PDFObject> held(object);
    PDFDocImpl& state = *document.getDocImpl();
    const Written added = written(*object);
    const auto [first, last] = state.output.addedOnce.equal_range(added.content.size());
    for (auto known = first; known != last; ++known) {
        PDFObject* const earlier = state.parseIndirectObj(known->second);
        if (!earlier || earlier->getType() != object->getType()) {
            continue;
        }
        const Written other = written(*earlier);
        if (other.text == added.text && std::ranges::equal(other.content, added.content)) {
            return makeObject<PDFIndirect>(known->second.number, known->second.generation, &document);
        }
    }
    PDFSmartPtr<PDFIndirect> reference = document.addObject(object);
    state.output.addedOnce.emplace(added.content.size(), reference->getReference());
    return reference;
}

}  // namespace PDF_Base
