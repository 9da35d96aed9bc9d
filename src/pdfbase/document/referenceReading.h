#pragma once

namespace PDF_Base {

// What readers make of a document. Where its cross references are written oddly or lead to nothing, some
// search the file for objects instead, and take the last one of each number; where its page tree is odd, some
// pass over pages. How bad that is, in this order:
enum class ReferenceReading {
    PLAIN,      // nobody finds other objects
    ODD,        // nor does anybody once the document was written anew
    DIFFERENT,  // some readers show other objects
};

}  // namespace PDF_Base
