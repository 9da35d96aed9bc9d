// The statements of a signature, such as its date and its reason, must still be those that somebody signed.
// So they are read from the document as it is now, and compared with those in the document as it was signed.

#include <algorithm>
#include <string>

#include "pdfbase/document/documentState.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/signature/documentSignature.h"
#include "pdfbase/signature/signaturePlace.h"

namespace PDF_Base {

namespace {

// One of the two documents that are compared. The strings in its signature dictionary may still be encrypted.
// To decrypt them, the number of the object that holds them is needed. Strings in other objects, to which the
// dictionary refers, are decrypted when these objects are read.
struct Side {
    PDFDocument& document;
    std::optional<IndirectObj> holder;  // none when the values are decrypted already

    std::string plain(const PDFString& text) const {
        const auto decrypted = holder && document.isEncrypted()
                                   ? document.getEncrypt()->decrypt(*holder, text.bytes())
                                   : std::nullopt;
        return decrypted.value_or(std::string(text.bytes()));
    }
};

class Comparison {
public:
    Comparison(Side now, Side then) : now_(now), then_(then) {}

    bool areEqual(PDFObject* now, PDFObject* then) {
        if (++compared_ > most || depth_ == deepest) {
            return false;
        }
        ++depth_;
        const bool isSame = areSame(now, then);
        --depth_;
        return isSame;
    }

private:
    bool areSame(PDFObject* now, PDFObject* then) {
        if (!isPresent(now) || !isPresent(then)) {
            return !isPresent(now) && !isPresent(then);
        }
        if (auto* const reference = objectAs<PDFIndirect>(now)) {
            auto* const other = objectAs<PDFIndirect>(then);
            if (!other || reference->getReference() != other->getReference()) {
                return false;
            }
            ++followed_;
            const bool isSame =
                areEqual(now_.document.parseIndirectObj(reference), then_.document.parseIndirectObj(other));
            --followed_;
            return isSame;
        }
        if (const auto* const dictionary = objectAs<PDFDictionary>(now)) {
            const auto* const other = objectAs<PDFDictionary>(then);
            return other &&
                   std::ranges::equal(
                       dictionary->entries(), other->entries(), [this](const auto& a, const auto& b) {
                           // /Data refers to what the signature protects, often the whole document.
                           // Some changes are allowed there, so it isn't compared here.
                           return a.first == b.first &&
                                  (a.first == "/Data" || areEqual(a.second.get(), b.second.get()));
                       });
        }
        if (const auto* const array = objectAs<PDFObjectArray>(now)) {
            const auto* const other = objectAs<PDFObjectArray>(then);
            return other && std::ranges::equal(
                                array->elements, other->elements,
                                [this](const auto& a, const auto& b) { return areEqual(a.get(), b.get()); });
        }
        if (const auto* const text = objectAs<PDFString>(now)) {
            const auto* const other = objectAs<PDFString>(then);
            return other && (text->bytes() == other->bytes() ||
                             (followed_ == 0 && now_.plain(*text) == then_.plain(*other)));
        }
        if (const auto* const name = objectAs<PDFName>(now)) {
            const auto* const other = objectAs<PDFName>(then);
            return other && name->text() == other->text();
        }
        if (const auto* const condition = objectAs<PDFBoolean>(now)) {
            const auto* const other = objectAs<PDFBoolean>(then);
            return other && condition->getValue() == other->getValue();
        }
        // Only the values of numbers count, because a program may write 0.5 as .50. getReal() may round large
        // whole numbers, but getInt() gives them exactly.
        const auto *const number = numberIn(now), *const other = numberIn(then);
        return now->getType() == then->getType() &&
               (!number || (number->getInt() == other->getInt() && number->getReal() == other->getReal()));
    }

    const Side now_, then_;
    static constexpr int most = 100'000;  // some signatures name every field of a long form
    static constexpr int deepest = 100;
    int compared_ = 0, depth_ = 0, followed_ = 0;
};

}  // namespace

bool saysWhatWasSigned(PDFDocument& document, const DocumentSignature& signature, PDFDocument& revision,
                       PDFDictionary& then, const IndirectObj& holder) {
    constexpr const char* said[] = {"/ByteRange", "/ContactInfo", "/Location", "/M",
                                    "/Name",      "/Reason",      "/Reference"};
    Comparison comparison({document, signature.reference}, {revision, holder});
    return std::ranges::all_of(said, [&](const char* key) {
        return comparison.areEqual(signature.dictionary->getValueOf(key), then.getValueOf(key));
    });
}

}  // namespace PDF_Base
