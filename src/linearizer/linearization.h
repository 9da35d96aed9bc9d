#pragma once

#include <cstddef>
#include <map>
#include <optional>
#include <string>

#include "linearizer/export.h"
#include "pdfbase/io/fileContents.h"

namespace PDF_Linearizer {

struct LinearizationOptions {
    std::size_t firstPage = 1;  // its objects come first; page 1 when there is no such page
    // Whether objects are packed into object streams: the file gets smaller, and needs readers of PDF 1.5 or
    // later. When this isn't set, objects are packed if the source has packed objects.
    std::optional<bool> packsObjects = std::nullopt;
    // Lines behind the header, each with its line end. Readers look for the optimisation within the first
    // 1,024 bytes of a file. They don't find the optimisation behind long comments.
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

    // Throws a Failure for a document without pages, and when the file would have 4 GiB or more: the hints
    // have no room for such positions.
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
