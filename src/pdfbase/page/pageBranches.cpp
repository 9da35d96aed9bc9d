#include "pdfbase/page/pageBranches.h"

#include <algorithm>

#include "pdfbase/object/array.h"
#include "pdfbase/object/dictionary.h"

namespace PDF_Base {

namespace {

constexpr std::size_t mostKids = 10;

}  // namespace

std::vector<TreeKid> withBranches(
    const IndirectObj& node, std::vector<TreeKid> kids,
    const std::function<IndirectObj(PDFDictionary& added)>& add,
    const std::function<void(const TreeKid& kid, const IndirectObj& parent)>& setParent) {
    if (kids.size() <= mostKids) {
        return kids;
    }
    while (kids.size() > mostKids) {
        std::vector<TreeKid> branches;
        for (std::size_t next = 0; next < kids.size();) {
            const auto dictionary = makeObject<PDFDictionary>("/Pages");
            const auto names = makeObject<PDFObjectArray>();
            TreeKid branch{add(*dictionary), 0};
            for (const std::size_t end = std::min(next + mostKids, kids.size()); next < end; ++next) {
                appendTo(*names, makeObject<PDFIndirect>(kids[next].reference));
                branch.pageCount += kids[next].pageCount;
                setParent(kids[next], branch.reference);
            }
            dictionary->put("/Kids", names);
            dictionary->setValue("/Count", branch.pageCount);
            branches.push_back(branch);
        }
        kids = std::move(branches);
    }
    for (const TreeKid& branch : kids) {
        setParent(branch, node);
    }
    return kids;
}

}  // namespace PDF_Base
