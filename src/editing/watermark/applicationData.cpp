/*
 * Stores a text under /PieceInfo, the application's name, /Private and the key, and dates the
 * change.
 */
#include "editing/watermark/applicationData.h"

#include <ctime>

#include "pdfbase/document/document.h"
#include "pdfbase/object/entries.h"
#include "pdfcommon/date.h"

namespace PDFWaterMark {

using namespace PDF_Base;

void putApplicationData(PDFDictionary& holder, const ApplicationData& data, PDFDocument& document) {
    // Both dates come from this one value. Readers compare the two /LastModified entries to tell
    // whether the private data still fits the page, so they must agree.
    const std::string now = PdfCommon::dateText(PdfCommon::localDate(std::time(nullptr)));
    PDFDictionary& own =
        neededEntry(neededEntry(holder, "/PieceInfo", &document), withSlash(data.application), &document);
    putText(own, "/LastModified", std::string_view(now));
    if (&holder != document.getCatalog()) {  // pages and forms that hold such data need a date, too
        putText(holder, "/LastModified", std::string_view(now));
    }
    putText(neededEntry(own, "/Private", &document), withSlash(data.key), std::string_view(data.text));
}

}  // namespace PDFWaterMark
