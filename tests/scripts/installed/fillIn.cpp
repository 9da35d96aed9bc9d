// Fills in the first field of a document, and of a new one with the same page: fillIn IN.pdf OUT.pdf NEW.pdf
#include "pdfbase/document/document.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/page/page.h"

static void fillIn(PDF_Base::PDFDocument& document, const char* path) {
#include "fieldExample.h"  // from docs/libraries.md
    document.save(path, false);
}

int main(int, char** words) {
    PDF_Base::PDFDocument opened, form, made;
    if (opened.load(words[1]) != PDF_Base::LOAD_DONE || form.load(words[1]) != PDF_Base::LOAD_DONE ||
        !made.addPage(form.getPage(1))) {
        return 1;
    }
    fillIn(opened, words[2]);
    fillIn(made, words[3]);
}
