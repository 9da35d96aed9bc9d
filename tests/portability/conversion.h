#pragma once

#include <memory>
#include <string>

#include "portability/cconv.h"
#include "portability/charsetRegistry.h"
#include "support/temporaryFolder.h"

struct ConversionOptions {
    CconvDestAttr dest = {1, 0, 1, 0, 0, {}, 0, 0, 0};  // substitutes are written
    CconvSourceAttr source = {1, 0, 1};                 // invalid bytes are skipped
};

// A conversion as callers make it. `context` can be changed between the constructor and convert().
struct Conversion {
    Conversion(const char* from, const char* to, const ConversionOptions& options = {},
               const quillmark::CharsetRegistry* registry = nullptr);

    // Feeds the source `sourcePiece` bytes at a time and empties a destination of `destSize` bytes whenever
    // it is full; closes the output. `status` is the last one of cconvConvert.
    std::string convert(const std::string& text, std::size_t sourcePiece = std::string::npos,
                        std::size_t destSize = 4096);

    CconvContext context = {};
    int setUp;
    int status = -1;
};

// A table folder with what the test puts into it.
class CharsetFolder {
public:
    // One code set with its subset file, and the table pairs as text ("A1 FF61 ..."); no pairs: no table.
    struct Set {
        std::string name;
        int width;
        std::string pairs;
    };
    void addCharset(const std::string& name, const std::string& routine, const std::vector<Set>& sets);

    // Writes the text as UTF-16, with a byte order mark and a declaration in the first line.
    void write(const std::string& file, const std::string& text);

    std::string file(const std::string& name) const { return folder_.file(name); }
    std::unique_ptr<quillmark::CharsetRegistry> open() const;

private:
    TemporaryFolder folder_;
};

std::string toUtf16File(const std::string& ascii);
