#pragma once

// For the library's own sources; not installed.

#include <functional>
#include <map>
#include <string>
#include <vector>

#include "pdfbase/object/array.h"
#include "pdfbase/object/dictionary.h"
#include "pdfbase/object/reference.h"

namespace PDF_Base {

// Check boxes or option buttons that belong together are the kids of one field, and the field's /Opt may have
// a text for each kid. The names of the kids' states are then often the places of these texts: a button with
// the state "/2" stands for the third text. This class finds the texts and names for a field that has only
// some of the kids.
class KeptButtons {
public:
    // Reads the field and its kids as they are before any kid goes. The values of the field are read from
    // `changed`, which is a changed copy of the field, or the field itself.
    KeptButtons(PDFDictionary& field, PDFDictionary& changed, PDFDocument* document);
    // Whether there is a text for each kid. Otherwise the other functions do nothing.
    bool haveTexts() const { return oldTexts_ != nullptr; }

    // Says that the kid at this place stays, behind those for which keep() was called before. `widget`
    // returns the dictionary to change when the state of the kid gets another name.
    void keep(std::size_t place, const std::function<PDFDictionary*()>& widget);
    // Writes into the new field what the kids need that have stayed so far.
    void finish(PDFDictionary& field) const;

private:
    PDFDocument* document_;
    PDFSmartPtr<PDFObjectArray> oldTexts_;       // null unless there is one for each kid
    std::vector<std::string> states_;            // a name for each kid; empty when the names aren't places
    std::map<std::string, std::string> values_;  // the old values of /V and /DV, if they are places
    PDFSmartPtr<PDFObjectArray> texts_ = makeObject<PDFObjectArray>();
    std::map<std::string, std::string> names_;  // the new names of states, by the old ones
};

// Prepares the copy of a field for the loss of the kids for which `isLost` returns true. `copyOf` returns the
// copy of another kid, which may change, too.
void keepOtherButtons(PDFDictionary& field, PDFDictionary& copy, PDFDocument* document,
                      const std::function<bool(PDFObject*)>& isLost,
                      const std::function<PDFDictionary*(const IndirectObj&)>& copyOf);

}  // namespace PDF_Base
