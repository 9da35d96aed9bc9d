#pragma once

#include <memory>

namespace QMPlexaCP {

class InputDocument;

// A document or file of the caller that is read later, perhaps more than once. Copies read the same source.
struct qm_Pdffile {
    std::shared_ptr<InputDocument> source;
};

}  // namespace QMPlexaCP
