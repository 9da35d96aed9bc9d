// For scripts/corpus: changes the flags of annotations, the style of bookmarks and the subject of a PDF file.
// All other texts must keep their bytes. Prints the length of the file, or the first text that changed.

#include <map>
#include <sstream>

#include "editedFile.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/outlines/outlineEditor.h"
#include "pdfbase/outlines/outlineItem.h"
#include "pdfbase/page/page.h"

using namespace PDFOLAnnotsEdit;
using namespace PDF_Base;

namespace {

using Texts = std::map<std::string, std::string>;  // the keys tell where the texts stand

// A key that is missing, or whose value isn't a string, adds nothing. The place and the key
// together name a text, as in "annotation 2.0/Contents".
void collect(PDFDictionary* dictionary, const std::string& place, Texts& texts) {
    for (const char* const key : {"/Contents", "/T", "/Subj", "/NM", "/RC", "/Title", "/Author", "/Keywords",
                                  "/Creator", "/Producer", "/CreationDate"}) {
        if (const auto* const text = entry<PDFString>(dictionary, key)) {
            texts.emplace(place + key, text->bytes());
        }
    }
}

// The names come from positions: pages and bookmarks count from 1, annotations from 0. The third
// annotation of page 2 is "annotation 2.2". Two results can therefore be compared only while
// nothing is added, removed or moved between them.
Texts textsOf(PDFDocument& document) {
    Texts texts;
    collect(document.getFileInfo(), "information", texts);
    for (int page = 1; page <= document.getPageNum(); ++page) {
        const auto* const annotations = objectAs<PDFObjectArray>(document.getPage(page)->getAnnots());
        for (std::size_t i = 0; annotations && i < annotations->elements.size(); ++i) {
            collect(followed<PDFDictionary>(annotations->elements[i].get(), &document),
                    "annotation " + std::to_string(page) + '.' + std::to_string(i), texts);
        }
    }
    PDFOutlineEdit& outline = *document.getOutlineEdit();
    int number = 0;
    for (PDFIterator item = outline.outlineTreeBegin(); item != outline.outlineTreeEnd(); ++item) {
        collect(dynamic_cast<const PDFOutline&>(**item).getOutlineDic(),
                "bookmark " + std::to_string(++number), texts);
    }
    return texts;
}

// Visits the bookmarks below `parent`, each one followed by those below it. Every call has its own
// `record`, so the recursion doesn't disturb the place from which Outline_FindNext() goes on.
void changeBookmarks(CPdfOLAnnotsEdit& editor, unsigned parent) {
    constexpr int bold = 2;
    OutlineTD record;
    for (auto found = editor.Outline_FindFirst(parent, record); found == PdfCommon::TRACK_FOUND;
         found = editor.Outline_FindNext(record)) {
        record.common.style ^= bold;
        editor.PdfModifyOutline(record);
        changeBookmarks(editor, record.index);
    }
}

void changeAll(CPdfOLAnnotsEdit& editor) {
    constexpr unsigned locked = 128;
    for (int page = 1; page <= editor.PdfGetPDFPageNum(); ++page) {
        // The search ends with an annotation object whose getAnnot() is null, not with a null
        // pointer.
        for (auto* annotation = &editor.findFirstAnnot(page); annotation->getAnnot();
             annotation = &editor.findNextAnnot()) {
            AnnotBaseData base;
            annotation->getBaseData(base);
            // Flipping the bit changes every annotation, whether it was locked or not: 4 becomes
            // 132, and 132 becomes 4.
            base.flags ^= locked;
            annotation->setBaseData(base);
        }
    }
    changeBookmarks(editor, 0);
    const auto information = std::make_unique<PdfCommon::PdfInfoDic>();
    if (editor.GetSourceInfoDic(*information)) {
        // The first character always changes, even when it is an "x" already. collect() doesn't
        // look at /Subject, so this intended change isn't reported.
        information->subject[0] = information->subject[0] == u'x' ? u'y' : u'x';
        editor.SetDestInfoDic(*information);
    }
}

// Saves to memory and opens the result again, so `after` comes from the written bytes and not from
// the objects in memory. When the result doesn't load, `after` is empty, and the first text of
// `before` is reported. The map is sorted by name, so annotations are reported before bookmarks,
// and these before the information.
std::string changedTexts(CPdfOLAnnotsEdit& editor) {
    const Texts before = textsOf(*editor.getDocument());
    changeAll(editor);
    std::stringstream output;
    editor.getDocument()->save(output, true);
    PDFSTATE status = STATE_LOAD_ERROR;
    CPdfOLAnnotsEdit again(output, status, nullptr, 0);
    const Texts after = status == STATE_LOADED ? textsOf(*again.getDocument()) : Texts();
    for (const auto& [place, text] : before) {
        if (const auto kept = after.find(place); kept == after.end() || kept->second != text) {
            return place + " changed";
        }
    }
    return "";
}

}  // namespace

int main(int argumentCount, char** arguments) {
    return editFile(argumentCount, arguments, changedTexts);
}
