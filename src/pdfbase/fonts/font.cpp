#include "pdfbase/fonts/font.h"

namespace PDF_Base {

Font::Font(PDFDocument*, const char16_t* family, int weight, bool italic, bool vertical, bool embed)
    : family_(family), weight_(weight), italic_(italic), vertical_(vertical), embed_(embed) {}

}  // namespace PDF_Base
