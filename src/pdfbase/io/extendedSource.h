#pragma once

// For the project's own sources; not installed.

#include <cstdint>
#include <istream>
#include <memory>
#include <string>

#include "pdfbase/export.h"

namespace PDF_Base {

// A stream that gives the first `length` bytes of a source, and then `rest`. The bytes of the source aren't
// copied, so the source must outlive this object. Reading changes the position of the source.
class PDFCORE_EXPORT ExtendedSource : public std::istream {
public:
    ExtendedSource(std::istream& source, std::int64_t length, std::string rest = {});
    ~ExtendedSource() override;

private:
    class Buffer;
    std::unique_ptr<Buffer> buffer_;
};

}  // namespace PDF_Base
