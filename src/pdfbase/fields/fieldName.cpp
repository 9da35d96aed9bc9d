#include "pdfbase/fields/fieldName.h"

#include "pdfbase/object/entries.h"

namespace PDF_Base {

namespace {

// The greatest length of a full name that has several parts. Parts that would make the name longer are left
// out. Without this limit, the names in a deep tree would take memory that grows with the square of the
// depth.
constexpr std::size_t longestName = 2048;

}  // namespace

PDFSmartPtr<PDFString> nameBelow(const PDFSmartPtr<PDFString>& above, const PDFString* own) {
    const std::u16string part = own ? own->text() : std::u16string();
    if (!above) {
        return makeObject<PDFString>(part);
    }
    const std::u16string name = above->text();
    if (part.empty() || (!name.empty() && name.size() + part.size() >= longestName)) {
        return above;
    }
    return makeObject<PDFString>(name.empty() ? part : name + u'.' + part);
}

PDFString* ownName(PDFDocument* document, const PDFDictionary& field) {
    return followed<PDFString>(field.getValueOf(PDFName("/T")), document);
}

}  // namespace PDF_Base
