#include "pdfbase/copy/signaturePicture.h"

#include <cmath>

#include "pdfbase/fields/signatureSearch.h"
#include "pdfbase/object/entries.h"

namespace PDF_Base {

bool showsSignature(PDFDictionary& annotation, PDFDocument& document) {
    constexpr int deepestForm = 100;
    if (nameOf(&annotation, "/Subtype", &document) != "/Widget") {
        return false;
    }
    PDFDictionary* field = &annotation;
    for (int level = 0; field && level < deepestForm; ++level) {
        if (hasSignatureDictionary(document, *field)) {
            return true;
        }
        field = entry<PDFDictionary>(field, "/Parent", &document);
    }
    return false;
}

PDFSmartPtr<PDFDictionary> pictureOfSignature(PDFDictionary& annotation, PDFDocument& document) {
    const auto corners = numbersOf(&annotation, "/Rect", &document);
    PDFObject* const look = entry(entry<PDFDictionary>(&annotation, "/AP", &document), "/N", &document);
    const bool isSeen = isPresent(look) && corners && corners->size() == 4 &&
                        (*corners)[0] != (*corners)[2] && (*corners)[1] != (*corners)[3];
    if (!isSeen) {
        return nullptr;
    }
    const auto picture = makeObject<PDFDictionary>("/Annot");
    for (const char* const key : {"/Rect", "/AP", "/AS", "/P", "/OC"}) {
        if (PDFObject* const value = annotation.getValueOf(key)) {
            picture->put(key, value->clone(true));
        }
    }
    putName(*picture, "/Subtype", "/Stamp");
    // Some readers hide "invisible" stamps, and one hides locked ones. "Read only" also keeps a picture in
    // place.
    enum Flags : std::int64_t { INVISIBLE = 1, READ_ONLY = 64, LOCKED = 128 };
    const std::int64_t flags = integerOf(&annotation, "/F", &document).value_or(0);
    picture->setValue("/F", static_cast<long>((flags & ~(INVISIBLE | LOCKED)) | READ_ONLY));
    return picture;
}

}  // namespace PDF_Base
