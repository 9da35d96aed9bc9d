#include "pdfbase/fields/signatureSearch.h"

#include <map>
#include <unordered_set>

#include "pdfbase/document/documentState.h"
#include "pdfbase/fields/acroform.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/page/page.h"
#include "pdfbase/signature/byteRange.h"
#include "pdfbase/signature/judgingState.h"

namespace PDF_Base {

bool hasByteRange(PDFDocument& document, PDFDictionary& field) {
    return entry(entry<PDFDictionary>(&field, "/V", &document), "/ByteRange", &document) != nullptr;
}

bool hasSignatureDictionary(PDFDocument& document, PDFDictionary& field) {
    auto* const value = entry<PDFDictionary>(&field, "/V", &document);
    return value && (value->getValueOf("/ByteRange") || value->isType(PDFName("/Sig")) ||
                     value->isType(PDFName("/DocTimeStamp")) || nameOf(&field, "/FT", &document) == "/Sig");
}

// The /ByteRange of a usable signature is never in compressed data, and searching the file for this word is
// quick.
bool mayHoldSignatures(PDFDocument& document) {
    return document.getIstream() && !rangesIn(document).empty();
}

void visitAnnotations(PDFDocument& document,
                      const std::function<bool(PDFPage& page, PDFObject* element)>& visit) {
    std::map<const PDFObject*, PDFSmartPtr<PDFObject>> visited;  // kept alive, so that addresses stay unique
    for (int number = 1; number <= document.getPageNum(); ++number) {
        PDFPage* const page = document.getDocImpl()->getPage(number);
        const PDFSmartPtr<PDFObjectArray> annotations(page ? page->getAnnots() : nullptr);
        if (!annotations || !visited.emplace(annotations.get(), annotations.get()).second) {
            continue;
        }
        for (std::size_t index = 0; index < annotations->elements.size(); ++index) {
            if (!visit(*page, annotations->elements[index].get())) {
                return;
            }
        }
    }
}

std::vector<std::string> signaturesIn(PDFDocument& document) {
    std::vector<std::string> found;
    std::vector<PDFSmartPtr<PDFObject>> fields;                  // still to be visited; most are references
    std::map<const PDFObject*, PDFSmartPtr<PDFObject>> entered;  // kept alive, so that addresses stay unique
    std::unordered_set<unsigned> visited;                        // object numbers
    const auto enter = [&](PDFDictionary* holder, const char* key) {
        const PDFSmartPtr<PDFObjectArray> array(entry<PDFObjectArray>(holder, key, &document));
        if (array && entered.emplace(array.get(), array).second) {
            // The last field is taken first, so the elements are added in reverse order.
            fields.insert(fields.end(), array->elements.rbegin(), array->elements.rend());
        }
    };
    enter(entry<PDFDictionary>(document.getCatalog(), "/AcroForm", &document), "/Fields");
    if (mayHoldSignatures(document)) {
        visitAnnotations(document, [&](PDFPage&, PDFObject* element) {
            fields.emplace_back(element);
            return true;
        });
    }
    while (!fields.empty()) {
        const PDFSmartPtr<PDFObject> element = fields.back();
        fields.pop_back();
        auto* const reference = objectAs<PDFIndirect>(element.get());
        if (reference && !visited.insert(reference->getNumber()).second) {
            continue;
        }
        const PDFSmartPtr<PDFDictionary> field(followed(element.get(), &document));
        if (!field) {
            continue;
        }
        enter(field.get(), "/Kids");
        if (auto* const above = objectAs<PDFIndirect>(field->getValueOf("/Parent"))) {
            fields.emplace_back(above);
        }
        if (hasByteRange(document, *field)) {
            const PDFAcroform holder(field, &document);
            PDFSmartPtr<PDFDictionary> signature;
            holder.getSignature(signature, false);
            if (!signature || entered.emplace(signature.get(), signature).second) {
                found.push_back(signature ? storedContents(document, *signature).value_or("") : "");
            }
            holder.getSignature(signature, true);
        }
    }
    return found;
}

}  // namespace PDF_Base
