// The functions of PDFDocImpl for /Info. setinfoDic() puts the new values into the dictionary at once, not
// only when the document is saved.

#include "pdfbase/document/informationRecord.h"

#include <memory>
#include <utility>

#include "pdfbase/document/documentState.h"

namespace PDF_Base {

namespace {

void putDate(PDFDictionary& dictionary, const char* key, const std::string& date) {
    if (date.empty()) {
        dictionary.remove(key);
    } else {
        dictionary.setValue(key, date.c_str(), false);
    }
}

}  // namespace

bool PDFDocImpl::getinfoDic(InfoDic& information) {
    PDFInfoObj values;
    if (!values.readInfo(getFileInfo())) {
        return false;
    }
    values.getInfoDic(information);
    return true;
}

// Texts that the record doesn't change keep their bytes in the file.
void PDFDocImpl::setinfoDic(const InfoDic& information) {
    putInformation(needFileInfo(), information);
    output.hasNewInformation = true;
}

void PDFDocImpl::putInformation(PDFDictionary& dictionary, const InfoDic& information) {
    PDFInfoObj values;
    values.readInfo(&dictionary);  // the record may say that the present dates stay
    PDFInfoObj told = values;
    const auto record = std::make_unique<InfoDic>();  // too large for the stack
    values.getInfoDic(*record);
    told.setInfoDic(*record);
    values.setInfoDic(information);

    constexpr std::pair<const char*, std::u16string PDFInfoObj::*> texts[] = {
        {"/Author", &PDFInfoObj::author},     {"/Subject", &PDFInfoObj::subject},
        {"/Title", &PDFInfoObj::title},       {"/Producer", &PDFInfoObj::producer},
        {"/Keywords", &PDFInfoObj::keywords}, {"/Creator", &PDFInfoObj::creator}};
    for (const auto& [key, text] : texts) {
        if (values.*text != told.*text || !dictionary.getValueOf(key)) {
            dictionary.put(key, textForFile(values.*text).get());
        }
    }
    if (values.creationDate != told.creationDate) {
        putDate(dictionary, "/CreationDate", values.creationDate);
    }
    if (values.modDate != told.modDate) {
        putDate(dictionary, "/ModDate", values.modDate);
    }
}

PDFDictionary& PDFDocImpl::needFileInfo() {
    PDFSmartPtr<PDFDictionary> information(getFileInfo());
    if (!information) {
        information = makeObject<PDFDictionary>();
    }
    // Other programs expect that the trailer names /Info by a reference.
    if (!objectAs<PDFIndirect>(source.trailer->getValueOf("/Info")) || !getFileInfo()) {
        source.trailer->store("/Info", addObject(information.get()).get());
    }
    return *information;
}

}  // namespace PDF_Base
