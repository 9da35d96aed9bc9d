#include "pdfbase/fields/signatureSearch.h"

#include <unordered_set>

#include "pdfbase/document/document.h"
#include "pdfbase/fields/acroform.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/signature/byteRange.h"

namespace PDF_Base {

namespace {

bool isSignature(PDFDocument& document, PDFObject* value) {
    auto* const dictionary = objectAs<PDFDictionary>(value);
    return dictionary && dictionary->getParsedValueOf(&document, "/ByteRange");
}

}  // namespace

std::vector<std::string> signaturesInForm(PDFDocument& document) {
    std::vector<std::string> found;
    std::vector<PDFSmartPtr<PDFObjectArray>> arrays;    // all that were met; they stay alive
    std::unordered_set<const PDFObjectArray*> entered;  // the same
    std::unordered_set<unsigned> visited;               // object numbers
    const auto enter = [&](PDFDictionary* holder, const char* key) {
        auto* const array = entry<PDFObjectArray>(holder, key, &document);
        if (array && entered.insert(array).second) {
            arrays.emplace_back(array);
        }
    };
    PDFDictionary* const catalog = document.getCatalog();
    enter(entry<PDFDictionary>(catalog, "/AcroForm", &document), "/Fields");
    for (std::size_t index = 0; index < arrays.size(); ++index) {
        const PDFSmartPtr<PDFObjectArray> fields = arrays[index];
        for (const auto& element : fields->elements) {
            auto* const reference = objectAs<PDFIndirect>(element.get());
            if (reference && !visited.insert(reference->getNumber()).second) {
                continue;
            }
            const PDFSmartPtr<PDFDictionary> field(reference ? document.parseIndirectObj(reference)
                                                             : element.get());
            if (!field) {
                continue;
            }
            enter(field.get(), "/Kids");
            if (isSignature(document, field->getParsedValueOf(&document, "/V"))) {
                const PDFAcroform holder(field, &document);
                PDFSmartPtr<PDFDictionary> signature;
                holder.getSignature(signature, false);
                found.push_back(signature ? storedContents(document, *signature).value_or("") : "");
                holder.getSignature(signature, true);  // leaves the document's objects decrypted
            }
        }
    }
    return found;
}

}  // namespace PDF_Base
