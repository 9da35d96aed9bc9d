#pragma once

#include <cstdint>
#include <map>

#include "pdfbase/object/reference.h"

namespace PDF_Base {

inline constexpr unsigned highestObjectNumber = 8'388'607;

// The place of an object in the source, and the object itself after somebody has asked for it. The object
// stays the same as long as the document lives, so that changes and borrowed pointers survive. Only a save
// may drop objects, and only those that the save itself has loaded.
struct XRefEntry {
    enum Kind : std::uint8_t { FREE = 0, AT_OFFSET = 1, IN_OBJECT_STREAM = 2 };

    Kind kind = FREE;                    // FREE also stands for entries of unknown kinds
    bool loading = false;                // the object is being read: its references to itself give null
    bool unreadable = false;             // no object was found; nobody looks again
    bool isPaid = false;                 // the limits for reading or unpacking have counted the object
    bool isMisplaced = false;            // the object at `location` has another number
    std::uint32_t genOrIndex = 0;        // the index in the object stream; not used for other kinds
    std::int64_t location = 0;           // byte offset in the source, or number of the object stream
    PDFSmartPtr<PDFObject> object = {};  // decrypted
    // The object as the source has it, not decrypted. Null in documents without encryption, and until
    // somebody asks for this form.
    PDFSmartPtr<PDFObject> storedObject = {};
};

using XRefEntries = std::map<IndirectObj, XRefEntry>;

// A cross-reference stream of the source. A save of the whole file leaves this object out. But a later
// revision may have used its number again. So the object is left out only if its entry is of the kind
// AT_OFFSET and still has this location.
struct CrossReferenceStream {
    IndirectObj reference;
    std::int64_t location = 0;
};

}  // namespace PDF_Base
