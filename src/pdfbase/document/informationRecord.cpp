#include "pdfbase/document/informationRecord.h"

#include <algorithm>
#include <array>

#include "pdfbase/document/dateText.h"

namespace PDF_Base {

namespace {

constexpr std::size_t longestDate = 4095;

struct TextField {
    const char* key;
    std::u16string PDFInfoObj::*text;
    char16_t (InfoDic::*field)[InfoDic::textUnits];
};

constexpr TextField textFields[] = {
    {"/Title", &PDFInfoObj::title, &InfoDic::title},
    {"/Author", &PDFInfoObj::author, &InfoDic::author},
    {"/Subject", &PDFInfoObj::subject, &InfoDic::subject},
    {"/Keywords", &PDFInfoObj::keywords, &InfoDic::keywords},
    {"/Creator", &PDFInfoObj::creator, &InfoDic::creator},
    {"/Producer", &PDFInfoObj::producer, &InfoDic::producer},
};

struct DateField {
    const char* key;
    std::string PDFInfoObj::*text;
    B_DateDic InfoDic::*field;
};

constexpr DateField dateFields[] = {
    {"/CreationDate", &PDFInfoObj::creationDate, &InfoDic::creationDate},
    {"/ModDate", &PDFInfoObj::modDate, &InfoDic::modDate},
};

constexpr B_DateDic noDate = {0, 0, 0, 0, 0, 0, '\0', 0, 0};

const PDFString* stringIn(const PDFDictionary& dictionary, const char* key) {
    PDFObject* value = dictionary.getValueOf(key);
    if (PDFIndirect* reference = objectAs<PDFIndirect>(value)) {
        value = reference->parse(reference->getDoc());
    }
    return objectAs<PDFString>(value);
}

}  // namespace

bool PDFInfoObj::readInfo(PDFDictionary* info) {
    if (!info) {
        return false;
    }
    for (const TextField& item : textFields) {
        if (const PDFString* string = stringIn(*info, item.key)) {
            PDFString copy(*string);
            copy.treatUnicodeStr();
            this->*item.text = copy.text();
        }
    }
    for (const DateField& item : dateFields) {
        const PDFString* string = stringIn(*info, item.key);
        this->*item.text = string ? dateIn(*string) : std::string();
    }
    return true;
}

void PDFInfoObj::setInfoDic(const InfoDic& record) {
    for (const TextField& item : textFields) {
        const char16_t* field = record.*item.field;
        (this->*item.text).assign(field, wideByteLength(field) / 2);
    }
    for (const DateField& item : dateFields) {
        const B_DateDic& date = record.*item.field;
        if (date == noDate) {
            (this->*item.text).clear();
        } else if (dateDiffers(date, B_DateDic())) {
            this->*item.text = PdfCommon::dateText(date);
        }
    }
}

void PDFInfoObj::getInfoDic(InfoDic& record) const {
    for (const TextField& item : textFields) {
        const std::u16string& text = this->*item.text;
        // The final zero is copied, too, if there is room.
        std::copy_n(text.c_str(), std::min<std::size_t>(text.size() + 1, InfoDic::textUnits),
                    record.*item.field);
    }
    for (const DateField& item : dateFields) {
        const std::string& text = this->*item.text;
        record.*item.field = noDate;
        if (!text.empty()) {
            parseDate(std::string_view(text).substr(0, longestDate), record.*item.field);
        }
    }
}

void PDFInfoObj::parseDate(std::string_view text, B_DateDic& date) {
    PdfCommon::readDate(text, PdfCommon::DateReading::BY_PLACE, date);
}

unsigned wideByteLength(const char16_t* text) {
    return text ? static_cast<unsigned>(std::find(text, text + InfoDic::textUnits, u'\0') - text) * 2 : 0;
}

}  // namespace PDF_Base
