#pragma once

#include <istream>
#include <memory>
#include <set>

#include "pdfbase/object/stream.h"

namespace PDF_Base {

// Hands out the contents of streams. Their bytes stay in the source until somebody reads them. The destructor
// reads the contents that are still in use into memory, because the source may be closed afterwards.
class SourceContents {
public:
    explicit SourceContents(std::istream& source);
    ~SourceContents();
    SourceContents(const SourceContents&) = delete;
    SourceContents& operator=(const SourceContents&) = delete;

    // The bytes must lie within the source.
    std::shared_ptr<ContentSource> contentAt(std::int64_t position, std::int64_t length);

private:
    class Content;
    struct Users {
        std::istream* source;
        std::set<Content*> contents;
    };

    std::shared_ptr<Users> users_;
};

}  // namespace PDF_Base
