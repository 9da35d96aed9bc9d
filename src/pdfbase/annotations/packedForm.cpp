// A packed form is a small PDF file, whose only page has the form among its resources. So saving finds all
// that the form needs, and leaves out the rest of the document.

#include "pdfbase/annotations/packedForm.h"

#include <map>
#include <sstream>
#include <vector>

#include "pdfbase/document/documentState.h"
#include "pdfbase/object/containedReferences.h"
#include "pdfbase/object/entries.h"

namespace PDF_Base {

namespace {

constexpr const char* formKey = "/Form";

// packed() calls this on the file it has just made, unpackForm() on the file it has loaded. Both
// must reach the same dictionary, or the form isn't found again.
PDFDictionary& formsOf(PDFDocument& file) {
    return neededEntry(neededEntry(*file.getPage(1)->getPageDic(), "/Resources", &file), "/XObject", &file);
}

std::string packed(PDFDocument& document, PDFIndirect& form) {
    PDFDocument file;
    file.addPage(new PDFPage(&file));
    std::ostringstream output;
    // The save comes while `document` is still at hand, since putObject() needs it until then.
    // When putObject() fails, nothing is saved, and the result is the empty text that marks an
    // unreadable form.
    if (file.putObject(&formsOf(file), formKey, &document, &form)) {
        file.save(output, false);
    }
    return output.str();
}

// Copies an object, and all that it leads to, at once. PDFDocument::putObject() would need `source` until the
// last save.
PDFSmartPtr<PDFIndirect> copied(PDFDocument& source, const PDFIndirect& root, PDFDocument& target) {
    std::map<IndirectObj, PDFSmartPtr<PDFIndirect>> copies;
    // Copies that were added to `target`, but whose references still have the numbers of `source`.
    std::vector<PDFSmartPtr<PDFObject>> open;
    const auto copyOf = [&](const IndirectObj& original) {
        // The entry is made before the object's own references are followed. So objects that lead
        // to each other, such as 5 0 to 7 0 and back, are copied once, and the loop below ends.
        const auto [copy, isNew] = copies.try_emplace(original);
        if (isNew) {
            PDFObject* const object = source.getDocImpl()->parseIndirectObj(original);
            open.push_back(object ? object->clone(true) : makeObject<PDFNull>());
            copy->second = target.addObject(open.back().get());
        }
        return copy->second;
    };
    const PDFSmartPtr<PDFIndirect> result = copyOf(root.getReference());
    while (!open.empty()) {
        // Taken off the stack first, because copyOf() pushes further objects while the references
        // are visited.
        const PDFSmartPtr<PDFObject> copy = open.back();
        open.pop_back();
        forEachReference(copy.get(),
                         [&](PDFIndirect& reference) { reference = *copyOf(reference.getReference()); });
    }
    return result;
}

}  // namespace

PackedForm packForm(PDFDocument& document, PDFIndirect& form) {
    OutputState& state = document.getDocImpl()->output;
    std::weak_ptr<const std::string>& known = state.packedForms[form.getReference()];
    PackedForm result = known.lock();
    if (!result) {
        try {
            result = std::make_shared<const std::string>(packed(document, form));
        } catch (const std::bad_alloc&) {
            // Passed on, so that a lack of memory isn't remembered as an unreadable form, as other
            // failures are.
            throw;
        } catch (const std::exception&) {
            result = std::make_shared<const std::string>();
        }
        known = result;
        state.unpackedForms.emplace(result, PDFSmartPtr<PDFIndirect>(form.clone(true).get()));
    }
    state.lastPackedForm = result;
    return result;
}

PDFSmartPtr<PDFIndirect> unpackForm(PDFDocument& document, const PackedForm& packed) {
    if (packed->empty()) {
        return nullptr;
    }
    // The first request makes a null entry here, which is filled below. It stays null when the
    // file can't be loaded, so the next call tries again.
    PDFSmartPtr<PDFIndirect>& known = document.getDocImpl()->output.unpackedForms[packed];
    if (!known) {
        std::istringstream input(*packed);
        PDFDocument file;
        const auto* const form = file.load(input) == LOAD_DONE
                                     ? objectAs<PDFIndirect>(formsOf(file).getValueOf(formKey))
                                     : nullptr;
        // The copy must be complete before `file` goes out of scope.
        known = form ? copied(file, *form, document) : nullptr;
    }
    return known;
}

}  // namespace PDF_Base
