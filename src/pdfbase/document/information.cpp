// The document's side of /Info. Values go into the dictionary at once; a save only adds its dates.

#include "pdfbase/document/informationRecord.h"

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

void PDFDocImpl::setinfoDic(const InfoDic& information) {
    PDFDictionary& dictionary = needFileInfo();
    PDFInfoObj values;
    values.readInfo(&dictionary);  // a record may leave the dates as they are
    values.setInfoDic(information);
    dictionary.put("/Author", textForFile(values.author).get());
    putDate(dictionary, "/CreationDate", values.creationDate);
    dictionary.put("/Subject", textForFile(values.subject).get());
    dictionary.put("/Title", textForFile(values.title).get());
    putDate(dictionary, "/ModDate", values.modDate);
    dictionary.put("/Producer", textForFile(values.producer).get());
    dictionary.put("/Keywords", textForFile(values.keywords).get());
    dictionary.put("/Creator", textForFile(values.creator).get());
}

PDFDictionary& PDFDocImpl::needFileInfo() {
    PDFSmartPtr<PDFDictionary> information(getFileInfo());
    if (!information) {
        information = makeObject<PDFDictionary>();
    }
    // Other readers expect a reference.
    if (!objectAs<PDFIndirect>(source.trailer->getValueOf("/Info")) || !getFileInfo()) {
        source.trailer->store("/Info", addObject(information.get()).get());
    }
    return *information;
}

}  // namespace PDF_Base
