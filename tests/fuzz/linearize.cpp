// Arranges a file for the web, once with and once without object streams, and loads the results. They must
// have as many pages as the file.

#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <sstream>

#include "linearizer/linearization.h"
#include "pdfbase/document/document.h"

using namespace PDF_Base;

static std::size_t countPages(PDFDocument& document) {
    return document.getPage(1) ? static_cast<std::size_t>(document.getPageNum()) : 0;
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    const std::string source(reinterpret_cast<const char*>(data), size);
    for (const bool packs : {false, true}) {
        std::string result;
        std::size_t pages = 0;
        try {
            std::istringstream in(source);
            PDFDocument document;
            if (document.load(in) != LOAD_DONE) {
                return 0;
            }
            pages = countPages(document);
            PDF_Linearizer::Linearization arrangement({.firstPage = size % 3, .packsObjects = packs});
            std::ostringstream out;
            document.save(out, arrangement);
            result = out.str();
        } catch (const std::exception&) {
            return 0;
        } catch (B_PlexaErr) {
            return 0;
        }
        std::istringstream in(result);
        PDFDocument document;
        const auto* const none = reinterpret_cast<const unsigned char*>("");
        if (document.load(in, none, 0) != LOAD_DONE || countPages(document) != pages) {
            std::abort();
        }
    }
    return 0;
}
