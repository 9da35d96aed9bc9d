#pragma once

#include <istream>
#include <memory>
#include <string>

namespace PDF_Base {

// A source that goes on behind its end with other bytes. It is neither copied nor changed, and must outlive
// this.
class ExtendedSource : public std::istream {
public:
    ExtendedSource(std::istream& source, std::string rest);
    ~ExtendedSource() override;

private:
    class Buffer;
    std::unique_ptr<Buffer> buffer_;
};

}  // namespace PDF_Base
