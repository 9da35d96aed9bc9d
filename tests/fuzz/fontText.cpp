// The first byte chooses a font. The other bytes are a UTF-16 text, which may have broken surrogates, as the
// names in certificates may. The text is measured, converted and arranged, and a document with the font is
// saved.

#include <array>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <sstream>
#include <string>

#include "pdfbase/document/document.h"
#include "pdfbase/fonts/font.h"
#include "pdfbase/fonts/textPiece.h"

using namespace PDF_Base;

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    struct Request {
        const char16_t* family;
        bool embed;
    };
    static constexpr std::array<Request, 9> requests = {{{u"Helvetica", false},
                                                         {u"Symbol", false},
                                                         {u"Liberation Serif", true},
                                                         {u"Nimbus Roman", true},
                                                         {u"Noto Serif CJK JP", true},
                                                         {u"IPAMincho", true},
                                                         {u"IPAPMincho", false},
                                                         {u"DejaVu Sans", true},
                                                         {u"Lohit Devanagari", true}}};
    if (size == 0) {
        return 0;
    }
    const Request& request = requests[data[0] % requests.size()];
    std::u16string units((size - 1) / 2, u'\0');
    std::memcpy(units.data(), data + 1, units.size() * 2);
    const icu::UnicodeString text(units.data(), static_cast<int>(units.size()));

    static const std::string file =
        "%PDF-1.4\n1 0 obj\n<</Type/Catalog/Pages 2 0 R>>\nendobj\n2 0 obj\n<</Type/Pages/Kids[]/Count "
        "0>>\nendobj\n"
        "xref\n0 3\n0000000000 65535 f \n0000000009 00000 n \n0000000054 00000 n \n"
        "trailer\n<</Size 3/Root 1 0 R>>\nstartxref\n100\n%%EOF" +
        std::string(1024, '\n');  // very short files are refused
    std::istringstream source(file);
    PDFDocument document;
    if (document.load(source) != LOAD_DONE) {
        std::abort();
    }
    Font* const font = document.createFont(request.family, 400, false, false, request.embed);
    if (!font) {
        return 0;  // the font isn't installed
    }
    for (const auto& [details, part] : font->parseText(text)) {
        // What is shown has a width that can be measured.
        if (!(details->getBaseFont()->getWidthPoint(part, 10) >= 0)) {
            std::abort();
        }
        details->convertToBytes(part);
        for (int begin = 0; begin < part.length();) {
            const TextPiece piece = pieceAt(part, begin);
            if (piece.isArranged) {
                arrange(*details->getBaseFont(), readable(part, begin, piece));
                letterWidths(*details->getBaseFont(), readable(part, begin, piece));
            }
            begin = piece.end;
        }
    }
    std::ostringstream output;
    document.save(output, false);
    return 0;
}
