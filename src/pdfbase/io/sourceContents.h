#pragma once

#include <istream>
#include <memory>
#include <set>

#include "pdfbase/object/stream.h"

namespace PDF_Base {

// Hands out contents of streams that stay in the source until somebody wants them. Before this object ends,
// contents that are still in use are read into memory.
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
