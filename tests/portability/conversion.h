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

    // Returns the converted text. The conversion gets `sourcePiece` bytes of the text at a time. It writes to
    // a buffer of `destSize` bytes, which is emptied whenever it is full. Afterwards, `status` is the last
    // result of cconvConvert().
    std::string convert(const std::string& text, std::size_t sourcePiece = std::string::npos,
                        std::size_t destSize = 4096);

    CconvContext context = {};
    int setUp;
    int status = -1;
};

// A folder for the rule files and tables of charsets. The test writes these files.
class CharsetFolder {
public:
    // One code set of a charset. `width` is the number of bytes in a code. `pairs` is the text of the table:
    // each code with its Unicode character, such as "A1 FF61 A2 FF62". When `pairs` is empty, there is no
    // table.
    struct Set {
        std::string name;
        int width;
        std::string pairs;
    };
    void addCharset(const std::string& name, const std::string& routine, const std::vector<Set>& sets);

    // Writes the text as UTF-16, with a byte order mark and an XML declaration in the first line.
    void write(const std::string& file, const std::string& text);

    std::string file(const std::string& name) const { return folder_.file(name); }
    std::unique_ptr<quillmark::CharsetRegistry> open() const;

private:
    TemporaryFolder folder_;
};

std::string toUtf16File(const std::string& ascii);
