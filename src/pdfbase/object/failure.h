#pragma once

#include <stdexcept>
#include <string>

#include "pdfbase/export.h"

namespace PDF_Base {

// Why an operation on a document could not be completed. The text is for people and logs; code that has to
// decide something, such as the result code for a caller, looks at the kind.
class PDFCORE_EXPORT Failure : public std::runtime_error {
public:
    enum Kind {
        READING,      // the source can't be read, or is damaged
        WRITING,      // the output can't be written
        SECURITY,     // passwords, encryption, digests
        SIGNATURE,    // making or checking a signature
        TIME_STAMP,   // getting a time stamp, or putting it into a signature
        UNSUPPORTED,  // this can't be done with such a document
        DRAWING,      // text, lines, marks
        PICTURE,      // a picture or page that is to be put on a page
    };

    // `what` tells what couldn't be done, `object` names the file or page concerned.
    Failure(Kind kind, const std::string& what, const std::string& object = {})
        : std::runtime_error(object.empty() ? what : what + ": " + object), kind_(kind) {}

    Kind kind() const { return kind_; }

private:
    Kind kind_;
};

}  // namespace PDF_Base
