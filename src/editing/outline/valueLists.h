#pragma once

#include <istream>
#include <string>
#include <vector>

namespace PDFOLAnnotsEdit {

// Several texts that are written into one entry of the /Encrypt dictionary.
using StrVector = std::vector<std::string>;

// Like StrVector, but the texts are read from streams. The streams belong to the caller.
class StmVector {
public:
    void push_back(std::istream& stream) { streams_.push_back(&stream); }
    auto begin() const { return streams_.begin(); }
    auto end() const { return streams_.end(); }
    std::size_t size() const { return streams_.size(); }

private:
    std::vector<std::istream*> streams_;
};

}  // namespace PDFOLAnnotsEdit
