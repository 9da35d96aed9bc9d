#include "pdfbase/page/pageMending.h"

#include <set>

#include "pdfbase/copy/merging.h"
#include "pdfbase/document/documentState.h"
#include "pdfbase/io/objectWriter.h"
#include "pdfbase/object/entries.h"

namespace PDF_Base {

namespace {

// Not in each page of the new tree.
void shareInherited(PDFDocImpl& document) {
    std::set<PDFDictionary*> seen;
    for (const auto& page : document.pages.pageList) {
        for (PDFDictionary* node = page->getOwnerParent(); node && seen.insert(node).second;
             node = page->getParent(node)) {
            for (const char* key : {"/Resources", "/MediaBox", "/CropBox"}) {
                const PDFSmartPtr<PDFObject> value(node->getValueOf(key));
                if (value && textLength(*value) > longestRepeated) {
                    node->put(key, document.addObject(value.get()).get());
                }
            }
        }
    }
}

}  // namespace

void mendPages(PDFDocImpl& document) {
    const auto& pages = document.pages.pageList;
    if (pages.empty()) {
        return;
    }
    const PDFSmartPtr<PDFIndirect> root(needReference(document, "/Pages"));
    const auto kids = makeObject<PDFObjectArray>();
    shareInherited(document);
    for (const auto& page : pages) {
        page->keepInherited();
        page->putObject("/Type", new PDFName("/Page"));
        page->getPageDic()->remove("/Kids");
        page->changeParent(root->clone(true).get());
        appendTo(*kids, page->getPageIndObj());
    }
    auto& node = *followed<PDFDictionary>(root.get(), document.owner);
    node.put("/Type", new PDFName("/Pages"));
    node.put("/Kids", kids);
    node.setValue("/Count", static_cast<long>(pages.size()));
    for (const auto& page : pages) {
        page->needReference();
    }
}

}  // namespace PDF_Base
