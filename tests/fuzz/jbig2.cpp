// Decodes the data as JBIG2 segments from a PDF file, or as a whole JBIG2 file when it begins like one.
#include "pdfbase/codecs/jbig2/decoder.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    constexpr std::size_t limit = 4 << 20;
    jbig2::Decoder decoder(limit);
    if (decoder.run({data, size}) == jbig2::JBIG2_SUCCESS) {
        PDF_Base::FilterOutput output(limit);
        decoder.takeFirstPage(output);
    }
    return 0;
}
