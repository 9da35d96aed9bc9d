#pragma once

#include <memory>
#include <string>

namespace QMPlexaCP {

class InputDocument;

// A document or file of the caller that is read later, perhaps more than once. Copies read the same source.
struct qm_Pdffile {
    std::shared_ptr<InputDocument> source;
    std::string password;  // what a document library takes: at most 32 bytes
    int pageCount = 0;
};

}  // namespace QMPlexaCP
