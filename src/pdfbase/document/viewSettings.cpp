// How a viewer is to open the document: settings of the catalog and the open action.

#include <stdexcept>

#include "pdfbase/document/documentState.h"

namespace PDF_Base {

namespace {

[[noreturn]] void cannotSet() {
    throw std::runtime_error("View settings cannot be changed yet.");
}

}  // namespace

// Not built yet.
bool PDFDocImpl::readViewPreference() {
    return false;
}
bool PDFDocImpl::getViewPreference(B_ViewPreference&) {
    return false;
}
void PDFDocImpl::setViewPreference(const B_ViewPreference&) {
    cannotSet();
}
bool PDFDocImpl::getPDFPageMode(B_PDFPageMode&) {
    return false;
}
void PDFDocImpl::setPDFPageMode(B_PDFPageMode) {
    cannotSet();
}
bool PDFDocImpl::getPDFPageLayout(B_PDFPageLayout&) {
    return false;
}
void PDFDocImpl::setPDFPageLayout(B_PDFPageLayout) {
    cannotSet();
}
bool PDFDocImpl::getURIEntry(B_URIEntry&) {
    return false;
}
void PDFDocImpl::setURIEntry(const B_URIEntry&) {
    cannotSet();
}
bool PDFDocImpl::getDisplayPos(B_DisplayPos&) {
    return false;
}
void PDFDocImpl::setDisplayPos(const B_DisplayPos&) {
    cannotSet();
}
bool PDFDocImpl::getPageNo(unsigned&) {
    return false;
}
void PDFDocImpl::setPageNo(int) {
    cannotSet();
}

}  // namespace PDF_Base
