#pragma once

#include <string>
#include <string_view>

#include "pdfbase/object/dictionary.h"
#include "pdfbase/object/reference.h"
#include "pdfcommon/documentInformation.h"

namespace PDF_Base {

// What a document says about itself, between the record that callers exchange and the /Info dictionary. The
// texts are without byte-order mark and final zero; the dates are PDF date strings
// ("D:20060307090501+09'00'").
class PDFCORE_EXPORT PDFInfoObj : public PDFIndirect {
public:
    // Texts that the dictionary lacks keep their value, dates become empty. False only for a null dictionary.
    // The dictionary's own strings stay untouched.
    bool readInfo(PDFDictionary* info);

    // A default date keeps the old one, a date of zeros removes it.
    void setInfoDic(const InfoDic& record);
    // Units of a field behind the text and its final zero stay as the caller had them.
    void getInfoDic(InfoDic& record) const;

    // Reads fixed positions without checking anything; missing fields become 0.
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

// The bytes before the first zero unit, looking at no more than a record's field holds; 0 for null.
PDFCORE_EXPORT unsigned wideByteLength(const char16_t* text);

}  // namespace PDF_Base
