// Merges a PDF file with the first page of another one, and adds a bookmark and a stamp:
// editPdf FIRST.pdf SECOND.pdf OUT.pdf
#include <cstdio>
#include <cstdlib>
#include <iostream>
#include <string>

#include "operations/editing/editItem.h"
#include "operations/settings/fileInfo.h"
#include "operations/toolkit.h"

using namespace QMPlexaCP;

int main(int count, char** words) {
    if (count != 4) {
        std::cerr << "usage: editPdf FIRST.pdf SECOND.pdf OUT.pdf\n";
        return 2;
    }
    // Texts are in UTF-8, unless the user has chosen another encoding.
    setenv("PLX_MBCS_ENCODING", "UTF-8", 0);

    // The output gets its name only when all has been done.
    const std::string merged = std::string(words[3]) + ".merged";
    int result = 0;
    try {
        QmToolkit toolkit;
        toolkit.appendMergeFile(words[1], "", "");   // all pages
        toolkit.appendMergeFile(words[2], "", "1");  // the first page
        toolkit.mergeFile(merged, QmFileInfo());

        QmOutlineInfo bookmark;
        bookmark.setTitle("First page");
        bookmark.setCurrentPage(1);
        bookmark.setViewStyle(VIEW_FIT);
        QmAnnotInfo stamp;
        stamp.setAnnotType(ANNOT_TYPE_STAMP);
        stamp.setStampIconName("Approved");
        stamp.setCommRect(50, 150, 200, 100);  // left, top, right, bottom
        QmEditItem edits;
        edits.addOutline(bookmark);
        edits.createAnnot(1, stamp);
        toolkit.editPDF(merged, std::string(), std::string(words[3]), edits, QmFileInfo());
    } catch (const QmToolException& error) {
        const std::string reason = error.getReason();
        std::cerr << (reason.empty() ? error.getErrorMessage() : reason) << '\n';
        result = 1;
    }
    std::remove(merged.c_str());
    return result;
}
