#pragma once

// For the library's own sources.

#include <algorithm>
#include <cstdint>
#include <functional>
#include <iosfwd>
#include <string>
#include <string_view>
#include <vector>

namespace PDF_Base {

class PDFDocument;

// What somebody finds who searches the file for objects, whether or not anything refers to them.
struct FoundObject {
    std::int64_t start;       // behind the keyword
    std::int64_t head = -1;   // of the first digits of "1 0 obj"; without one readers see other numbers
    unsigned number = 0;      // of those that have a head
    unsigned generation = 0;  // likewise
};

struct FoundParts {
    std::vector<FoundObject> objects;    // in the file's order
    std::vector<std::int64_t> tables;    // behind the keyword "xref"
    std::vector<std::int64_t> ranges;    // behind the name "/ByteRange"
    std::vector<std::int64_t> pictures;  // behind the word "BI"
    bool isComplete = false;             // the whole file was read
};

// Searches the bytes of a file while somebody reads them, in pieces of any size.
class PartsSearch {
public:
    void take(std::string_view bytes);
    FoundParts finish(bool isComplete);

private:
    void search();
    void addObject(std::string_view text, std::size_t keywordStart, std::size_t keywordSize);

    std::string text_;            // what was searched last, as far as heads may reach, and what comes next
    std::size_t searched_ = 0;    // bytes of it
    std::int64_t textStart_ = 0;  // in the file
    FoundParts found_;
};

// In most files they are in order, but for those of the last updates.
template <typename Place, typename Key = std::identity>
void sortPlaces(std::vector<Place>& places, Key key = {}) {
    std::vector<Place> late;  // that lie behind one of those that follow
    auto rest = places.end();
    for (auto place = rest; place != places.begin();) {
        --place;
        if (rest != places.end() && std::invoke(key, *rest) < std::invoke(key, *place)) {
            late.push_back(*place);
        } else {
            *--rest = *place;
        }
    }
    std::ranges::sort(late, {}, key);
    std::ranges::copy(late, places.begin());
    std::ranges::inplace_merge(places, rest, {}, key);
}

// Those of the file that the document was loaded from, which is searched only once.
const FoundParts& partsOf(PDFDocument& document, std::istream& file);

}  // namespace PDF_Base
