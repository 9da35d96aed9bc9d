#pragma once

#include <cstddef>
#include <map>
#include <optional>
#include <string>

#include "linearizer/export.h"
#include "pdfbase/io/fileContents.h"

namespace PDF_Linearizer {

struct LinearizationOptions {
    // The page whose objects stand in front of those of the other pages. When there is no page with this
    // number, page 1 is taken.
    std::size_t firstPage = 1;
    // Whether objects are packed into object streams. This makes the file smaller, but only programs that
    // know PDF 1.5 can read it. When this isn't set, objects are packed if the document, or one of its pages,
    // comes from a file that needs such programs, too. They are also packed if there are thousands of them,
    // the document's version is 1.5 or later, and it isn't made for archives by PDF/A-1.
    std::optional<bool> packsObjects = std::nullopt;
    // Comment lines behind the header, each with its line end. Those that don't fit into the first 1,024
    // bytes of the file are left out: viewers look only there to see whether it is arranged for the web.
    std::string comments = {};
};

// Arranges a document so that a browser shows its first page before the rest has arrived, and can fetch any
// other page without the rest. Pass an object of this class to PDFDocument::save(). The file is measured
// before it is written: the stream gets no byte before all positions are known. Only a small part of the
// document stays in memory.
class PDFLINEARIZER_EXPORT Linearization : public PDF_Base::FileArrangement {
public:
    explicit Linearization(LinearizationOptions options = {});
    ~Linearization() override;

    // Throws a Failure for a document without pages, and for a file that would be too long: the hints have no
    // room for positions from 4 GiB on.
    std::map<PDF_Base::IndirectObj, std::int64_t> write(PDF_Base::FileContents& contents,
                                                        std::ostream& output) override;

    // Returns the number that an object of the document has in the file that was written last. Returns 0 when
    // this file doesn't have the object.
    unsigned newNumber(const PDF_Base::IndirectObj& reference) const;

private:
    const LinearizationOptions options_;
    std::map<PDF_Base::IndirectObj, unsigned> numbers_;
};

}  // namespace PDF_Linearizer
