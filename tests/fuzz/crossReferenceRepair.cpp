// Opens a file as for signing, with whatever repairs it needs, and saves an update. The update must leave the
// bytes of the file as they are.

#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <sstream>
#include <stdexcept>

#include "pdfbase/document/openedDocument.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    const std::string bytes(reinterpret_cast<const char*>(data), size);
    std::istringstream source(bytes);
    std::ostringstream updated;
    try {
        const PDF_Base::OpenedDocument opened(source, {}, PDF_Base::OpenedFor::UPDATING);
        if (opened.isOpen()) {
            opened.document().save(updated, true);
            if (!updated.str().starts_with(bytes)) {
                std::abort();
            }
        }
    } catch (const std::exception&) {
    }
    return 0;
}
