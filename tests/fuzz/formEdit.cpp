// Opens a file's form, reads up to 20 fields, and begins a signature in each signature field among them. Then
// deletes the first field of page 1, and saves an update.

#include <cstddef>
#include <cstdint>
#include <sstream>
#include <stdexcept>

#include "forms/acroformEdit.h"

using namespace PDF_Acroform;
using namespace PDF_Base;

namespace {

void read(const CBaseField& field) {
    PDFString name;
    PL_RectangleTD rectangle;
    PL_ColorTD color;
    PL_BorderTD border;
    PL_uFontTD font;
    int number = 0;
    field.getTcontents(name);
    field.getRectangle(rectangle);
    field.getBGcolor(color);
    field.getBorder(border);
    field.getFont(font);
    field.getFfflag(number);
    field.getRotate(number);
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    std::istringstream file(std::string(reinterpret_cast<const char*>(data), size));
    PDFSTATE state{};
    CPDFAcroformEdit form(file, state, nullptr, 0);
    if (state != FORM_OPEN) {
        return 0;
    }
    try {
        int left = 20;
        for (CBaseField* field = form.findFirstAcroform(0); field && left > 0; --left) {
            read(*field);
            if (auto* const signature = dynamic_cast<CSigField*>(field)) {
                signature->setTcontents(PDFString(u"form.renamed"));
                signature->setSigKey(0, nullptr, "/Sig", "/Adobe.PPKLite", "/adbe.pkcs7.detached");
                signature->setReason(PDFString(u"Some words that have to be wrapped"));
                signature->setSigCfgTextGraphic(127, GRAPHIC_NAME);
                signature->buildAppearance();
            }
            field = form.findNextAcroform();
        }
        if (CBaseField* const first = form.findFirstAcroform(1)) {
            form.deleteAcroform(first, 1);
        }
        std::ostringstream saved;
        form.PDFAcroformOutput(saved, true);
    } catch (const std::exception&) {
    }
    return 0;
}
