#pragma once

// For the library's own sources; not installed.

#include <map>
#include <optional>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "pdfbase/copy/copyKey.h"
#include "pdfbase/copy/signaturePicture.h"
#include "pdfbase/fields/keptButtons.h"
#include "pdfbase/object/array.h"
#include "pdfbase/object/dictionary.h"
#include "pdfbase/object/reference.h"

namespace PDF_Base {

class PDFDocImpl;

// The names that fields have, as texts: the same name may stand in files in different encodings. With each
// name stands the lowest number that may still be free behind it. Otherwise thousands of fields with the same
// name could all try the same thousands of taken numbers.
using TakenNames = std::map<std::u16string, std::size_t>;

// What each field with several kids says that a page shows. The numbers tell different states of a field
// apart; 0 means that the field is as in the file.
using FieldStates = std::map<CopyKey, std::size_t>;
FieldStates statesOfFields(const PDFObjectArray* annotations, PDFDocImpl& document);
// Returns what an object says, in PDF syntax. The fields above and below it don't count.
std::string textOf(PDFObject& object);

// The copies of form fields on pages that a document has more than once. When a field stands on two pages and
// both pages are copied, the copies of the pages share one copy of the field. When both pages are copied
// again, the new copies share another copy of the field. Copies of pages never share a field that was changed
// between them.
//
// The class also remembers which fields the form lists. Otherwise each copy of a page would have to read the
// whole list, which may have tens of thousands of fields.
class CopiedFields {
public:
    struct Copy {
        PDFSmartPtr<PDFDictionary> original;
        PDFSmartPtr<PDFDictionary> shown;  // the original as it was on the copied page
        PDFSmartPtr<PDFIndirect> reference;
        // The places of the copied kids among the kids of the original. The search for the next kid begins at
        // `next`.
        std::set<std::size_t> taken;
        std::size_t next = 0;
        std::optional<KeptButtons> buttons;  // made with the first kid
    };
    Copy& copyOf(const CopyKey& original, int time) { return copies_[{original, time}]; }

    // Reads the fields that were added to the end of the form's list since the last call. Reads all fields
    // again when the form has a new list, or when fields were removed from the list. Call this function
    // before isListed().
    void readForm(PDFDocImpl& document);
    bool isListed(const IndirectObj& field) const { return listed_.contains(field); }
    // Gives the copy of a listed field a name of its own, and remembers the copy as listed. Returns false
    // when it was listed before.
    bool list(PDFDocImpl& document, const PDFIndirect& copy);
    // Adds the copy of a field that the form of its document doesn't list, because the copied page belongs to
    // another document.
    void addUnlisted(PDFDocImpl& document, const PDFSmartPtr<PDFIndirect>& copy);
    const std::map<IndirectObj, PDFSmartPtr<PDFIndirect>>& unlisted() const { return unlisted_; }

    // Returns the time for the next copy of a page: 1 for the first copy, and more for each further one.
    // Pages that are copied at the same time share their fields, so a time is left out when the copies of
    // these fields say something else.
    int nextTime(const IndirectObj& page, const FieldStates& fields);

    SignatureWidgets signatures;

private:
    void know(PDFDocImpl& document, const PDFIndirect& field);

    std::map<std::pair<CopyKey, int>, Copy> copies_;
    std::map<IndirectObj, int> times_;  // by the pages
    std::map<std::pair<CopyKey, int>, std::size_t> states_;
    const PDFObjectArray* form_ = nullptr;
    std::size_t elementsRead_ = 0;
    PDFSmartPtr<PDFObject> lastRead_;
    std::set<IndirectObj> listed_;
    std::map<IndirectObj, PDFSmartPtr<PDFIndirect>> unlisted_;
    TakenNames names_;
};

}  // namespace PDF_Base
