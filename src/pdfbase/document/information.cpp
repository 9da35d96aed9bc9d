// The document's side of /Info. Values go into the dictionary at once; a save only adds its dates.

#include "pdfbase/document/informationRecord.h"

#include "pdfbase/document/documentState.h"

namespace PDF_Base {

namespace {

void putText(PDFDictionary& dictionary, const char* key, const std::u16string& text) {
    const auto string = makeObject<PDFString>(std::u16string_view(text));
    string->getBigEndianUniStr();  // as the file will have it
    dictionary.put(key, string.get());
}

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
    putText(dictionary, "/Author", values.author);
    putDate(dictionary, "/CreationDate", values.creationDate);
    putText(dictionary, "/Subject", values.subject);
    putText(dictionary, "/Title", values.title);
    putDate(dictionary, "/ModDate", values.modDate);
    putText(dictionary, "/Producer", values.producer);
    putText(dictionary, "/Keywords", values.keywords);
    putText(dictionary, "/Creator", values.creator);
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
