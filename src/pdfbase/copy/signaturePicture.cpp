#include "pdfbase/copy/signaturePicture.h"

#include <vector>

#include "pdfbase/copy/merging.h"
#include "pdfbase/document/documentState.h"
#include "pdfbase/fields/signatureSearch.h"
#include "pdfbase/object/entries.h"

namespace PDF_Base {

void SignatureWidgets::readForm(PDFDocImpl& document) {
    const auto* const fields = entry<PDFObjectArray>(formOf(document), "/Fields", document.owner);
    for (std::size_t i = 0; fields && i < fields->elements.size(); ++i) {
        if (const auto* const field = objectAs<PDFIndirect>(fields->elements[i].get())) {
            readField(document, field->getReference());
        }
    }
}

void SignatureWidgets::readField(PDFDocImpl& document, const IndirectObj& field) {
    struct Part {
        IndirectObj reference;
        bool isSigned;  // whether a field above is signed
    };
    std::vector<Part> open = {{field, false}};
    while (!open.empty()) {
        const Part part = open.back();
        open.pop_back();
        auto* const dictionary = objectAs<PDFDictionary>(document.parseIndirectObj(part.reference));
        if (!dictionary || !visited_.insert(part.reference).second) {
            continue;
        }
        const bool isSigned = part.isSigned || hasSignatureDictionary(*document.owner, *dictionary);
        if (isSigned) {
            found_.insert(part.reference);
        }
        // A shared array is read only once, because thousands of fields may name the same array of thousands
        // of kids.
        const auto* const shared = objectAs<PDFIndirect>(dictionary->getValueOf("/Kids"));
        if (shared && !visited_.insert(shared->getReference()).second) {
            continue;
        }
        const auto* const kids = entry<PDFObjectArray>(dictionary, "/Kids", document.owner);
        for (std::size_t i = 0; kids && i < kids->elements.size(); ++i) {
            if (const auto* const kid = objectAs<PDFIndirect>(kids->elements[i].get())) {
                open.push_back({kid->getReference(), isSigned});
            }
        }
    }
}

bool SignatureWidgets::contains(PDFObject* annotation, PDFDocument& document) const {
    constexpr int deepestForm = 100;
    auto* field = followed<PDFDictionary>(annotation, &document);
    if (nameOf(field, "/Subtype", &document) != "/Widget") {
        return false;
    }
    const auto* const reference = objectAs<PDFIndirect>(annotation);
    const CopyKey key = reference ? originalKey(*reference, *document.getDocImpl()) : CopyKey();
    bool isFound = key.document == document.getDocImpl() && found_.contains(key.reference);
    for (int level = 0; field && !isFound && level < deepestForm; ++level) {
        isFound = hasSignatureDictionary(document, *field);
        field = entry<PDFDictionary>(field, "/Parent", &document);
    }
    return isFound;
}

PDFSmartPtr<PDFDictionary> SignatureWidgets::pictureOf(PDFDictionary& annotation, PDFDocument& document) {
    const auto [known, isNew] = pictures_.try_emplace(&annotation);
    if (isNew) {
        known->second = {PDFSmartPtr<PDFDictionary>(&annotation), pictureOfSignature(annotation, document)};
    }
    return known->second.picture;
}

PDFSmartPtr<PDFDictionary> pictureOfSignature(PDFDictionary& annotation, PDFDocument& document) {
    const auto corners = numbersOf(&annotation, "/Rect", &document);
    auto* const looks = entry<PDFDictionary>(&annotation, "/AP", &document);
    const bool isSeen = isPresent(entry(looks, "/N", &document)) && corners && corners->size() == 4 &&
                        (*corners)[0] != (*corners)[2] && (*corners)[1] != (*corners)[3];
    if (!isSeen) {
        return nullptr;
    }
    const auto picture = makeObject<PDFDictionary>("/Annot");
    const auto look = makeObject<PDFDictionary>();
    look->put("/N", looks->getValueOf("/N")->clone(true));
    picture->put("/AP", look);
    for (const char* const key : {"/Rect", "/AS", "/P", "/OC"}) {
        if (PDFObject* const value = annotation.getValueOf(key)) {
            picture->put(key, value->clone(true));
        }
    }
    putName(*picture, "/Subtype", "/Stamp");
    // Some viewers hide stamps that have the flag "invisible", and one viewer hides stamps that are "locked".
    // So both flags are removed. The flag "read only" is set, because it also stops people from moving the
    // stamp.
    enum Flags : std::int64_t { INVISIBLE = 1, READ_ONLY = 64, LOCKED = 128 };
    const std::int64_t flags = integerOf(&annotation, "/F", &document).value_or(0);
    picture->setValue("/F", static_cast<long>((flags & ~(INVISIBLE | LOCKED)) | READ_ONLY));
    return picture;
}

}  // namespace PDF_Base
