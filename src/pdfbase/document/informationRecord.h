#pragma once

#include <string>
#include <string_view>

#include "pdfbase/object/dictionary.h"
#include "pdfbase/object/reference.h"
#include "pdfcommon/documentInformation.h"

namespace PDF_Base {

// The title, the author, the dates and the like. This class reads them from the /Info dictionary. It also
// fills the record that callers use (InfoDic), and takes values from it. The texts are without byte-order
// mark and final zero; the dates are PDF date strings ("D:20060307090501+09'00'").
class PDFCORE_EXPORT PDFInfoObj : public PDFIndirect {
public:
    // Reads the dictionary. Texts that it lacks keep their value, dates that it lacks become empty. Returns
    // false only for a null dictionary. The dictionary's own strings stay untouched.
    bool readInfo(PDFDictionary* info);

    // Takes over the texts and dates of a record. The present date stays when the date in the record has the
    // values of a new B_DateDic. A date of zeros removes the present date.
    void setInfoDic(const InfoDic& record);
    // Fills a record. In its text fields, the units behind the text and its final zero stay as they were.
    void getInfoDic(InfoDic& record) const;

    // Reads a date at fixed positions, without checking anything. Missing fields become 0.
    static void parseDate(std::string_view text, B_DateDic& date);
    static bool dateDiffers(const B_DateDic& a, const B_DateDic& b) { return !(a == b); }

    std::u16string title;
    std::u16string author;
    std::u16string subject;
    std::u16string keywords;
    std::u16string creator;
    std::u16string producer;
    std::string creationDate;
    std::string modDate;
};

// Returns the number of bytes before the first zero unit, but at most the size of a record's field; 0 for
// null.
PDFCORE_EXPORT unsigned wideByteLength(const char16_t* text);

}  // namespace PDF_Base
