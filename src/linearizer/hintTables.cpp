// Every table begins with a header, whose numbers have fixed widths. The columns of the table follow one
// after the other. A column has the same kind of number for all entries. The numbers of a column have 0, 8,
// 16 or 32 bits, so that every number begins at a byte. Only the last column in the table of shared objects
// has one bit for each object.

#include "linearizer/hintTables.h"

#include <algorithm>
#include <limits>
#include <numeric>

namespace PDF_Linearizer {

namespace {

using Number = std::uint64_t;

// The width in bits of numbers up to this one; 0 when all of them are 0.
int widthFor(Number largest) {
    return largest == 0 ? 0 : largest <= 0xFF ? 8 : largest <= 0xFFFF ? 16 : 32;
}

class Table {
public:
    void put(Number value, int bits) {
        for (int shift = bits - 8; shift >= 0; shift -= 8) {
            bytes_ += static_cast<char>(value >> shift);
        }
    }
    void putAll(const std::vector<Number>& values, int bits, Number least = 0) {
        for (const Number value : values) {
            put(value - least, bits);
        }
    }
    std::string take() { return std::move(bytes_); }

private:
    std::string bytes_;
};

// Numbers that vary little are stored in two parts: the smallest number, and for each number its distance
// from the smallest.
struct Spread {
    explicit Spread(const std::vector<Number>& values) {
        if (!values.empty()) {
            const auto [smallest, largest] = std::minmax_element(values.begin(), values.end());
            least = *smallest;
            width = widthFor(*largest - *smallest);
        }
    }
    Number least = 0;
    int width = 0;
};

class HintWriter {
public:
    HintWriter(const FileLayout& layout, const Sections& sections, std::int64_t frontLength)
        : layout_(layout), sections_(sections) {
        positions_.reserve(layout.items.size() + 1);
        positions_.push_back(static_cast<Number>(frontLength));
        for (const FileItem& item : layout.items) {
            positions_.push_back(positions_.back() + static_cast<Number>(item.length));
        }
    }

    HintTables write() {
        hints_.bytes = pageTable();
        add("/S", sharedTable());
        if (!sections_.thumbnails.empty()) {
            addThumbnails();
        }
        addGroup("/O", sections_.bookmarks, false);
        addGroup("/A", group(Sections::THREADS), false);
        addGroup("/E", group(Sections::NAMES), false);
        addGroup("/V", group(Sections::FORM), true);
        addGroup("/I", group(Sections::INFORMATION), false);
        addGroup("/C", group(Sections::STRUCTURE), true);
        addGroup("/L", group(Sections::PAGE_LABELS), false);
        return std::move(hints_);
    }

private:
    Number lengthOf(ItemRange range) const { return positions_[range.end] - positions_[range.begin]; }

    void add(const char* key, const std::string& table) {
        hints_.offsets.emplace_back(key, hints_.bytes.size());
        hints_.bytes += table;
    }

    const Sections::Objects& group(Sections::Group name) const {
        static const auto& nothing = *new Sections::Objects;
        const auto found = sections_.groups.find(name);
        return found == sections_.groups.end() ? nothing : found->second;
    }

    // The place of an item in the list of shared objects: first come those of the first page, then those of
    // the shared section.
    Number identifierOf(std::size_t item) const {
        return item < layout_.frontEnd ? item - layout_.firstPage.begin
                                       : layout_.firstPage.size() + item - layout_.shared.begin;
    }

    // The page that is shown first, then the others in their order.
    std::vector<std::size_t> pageOrder() const {
        std::vector<std::size_t> order(layout_.pages.size());
        std::iota(order.begin(), order.end(), std::size_t{0});
        std::stable_partition(order.begin(), order.end(),
                              [this](std::size_t page) { return sections_.pages[page].empty(); });
        return order;
    }

    std::string pageTable() const {
        std::vector<Number> counts;
        std::vector<Number> lengths;
        std::vector<Number> sharedCounts;
        std::vector<Number> identifiers;
        for (const std::size_t page : pageOrder()) {
            counts.push_back(layout_.pages[page].size());
            lengths.push_back(lengthOf(layout_.pages[page]));
            std::vector<Number> used;
            for (const ObjectUse::Index object : sections_.sharedByPage[page]) {
                used.push_back(identifierOf(layout_.itemOf(object)));
            }
            std::sort(used.begin(), used.end());
            used.erase(std::unique(used.begin(), used.end()), used.end());
            sharedCounts.push_back(used.size());
            identifiers.insert(identifiers.end(), used.begin(), used.end());
        }
        const Spread count(counts);
        const Spread length(lengths);
        const int sharedWidth = widthFor(*std::max_element(sharedCounts.begin(), sharedCounts.end()));
        const int identifierWidth =
            identifiers.empty()
                ? 0
                : std::max(8, widthFor(*std::max_element(identifiers.begin(), identifiers.end())));
        const int numeratorWidth = sharedWidth == 0 ? 0 : 8;

        Table table;
        table.put(count.least, 32);
        table.put(positions_[layout_.firstPage.begin], 32);
        table.put(static_cast<Number>(count.width), 16);
        table.put(length.least, 32);
        table.put(static_cast<Number>(length.width), 16);
        table.put(0, 32);  // all bytes of a page count as its contents
        table.put(0, 16);
        table.put(0, 32);
        table.put(static_cast<Number>(length.width), 16);
        table.put(static_cast<Number>(sharedWidth), 16);
        table.put(static_cast<Number>(identifierWidth), 16);
        table.put(static_cast<Number>(numeratorWidth), 16);
        table.put(1, 16);
        table.putAll(counts, count.width, count.least);
        table.putAll(lengths, length.width, length.least);
        table.putAll(sharedCounts, sharedWidth);
        table.putAll(identifiers, identifierWidth);
        table.putAll(std::vector<Number>(identifiers.size()), numeratorWidth);
        table.putAll(lengths, length.width, length.least);
        return table.take();
    }

    std::string sharedTable() const {
        std::vector<Number> lengths;
        for (const ItemRange range : {layout_.firstPage, layout_.shared}) {
            for (std::size_t item = range.begin; item < range.end; ++item) {
                lengths.push_back(static_cast<Number>(layout_.items[item].length));
            }
        }
        const bool hasShared = layout_.shared.size() > 0;
        const Spread length(lengths);
        Table table;
        table.put(hasShared ? layout_.items[layout_.shared.begin].number : 0, 32);
        table.put(hasShared ? positions_[layout_.shared.begin] : 0, 32);
        table.put(layout_.firstPage.size(), 32);
        table.put(lengths.size(), 32);
        table.put(0, 16);  // each entry stands for one object
        table.put(length.least, 32);
        table.put(static_cast<Number>(length.width), 16);
        table.putAll(lengths, length.width, length.least);
        // Each object has one bit: 0, because it has no digest.
        table.putAll(std::vector<Number>((lengths.size() + 7) / 8), 8);
        return table.take();
    }

    // Adds a table with one entry for each page in `sections_.thumbnails`. Adds nothing when the thumbnails
    // don't follow each other in the file.
    void addThumbnails() {
        std::vector<Number> skipped;
        std::vector<Number> counts;
        std::vector<Number> lengths;
        std::size_t nextPage = 0;
        std::size_t nextItem = 0;
        for (const auto& [page, objects] : sections_.thumbnails) {
            const auto range = layout_.rangeOf(objects);
            if (!range || (!counts.empty() && range->begin != nextItem)) {
                return;
            }
            skipped.push_back(page - nextPage);
            counts.push_back(range->size());
            lengths.push_back(lengthOf(*range));
            nextPage = page + 1;
            nextItem = range->end;
        }
        const std::size_t first = layout_.itemOf(sections_.thumbnails.begin()->second.front());
        const auto shared = layout_.rangeOf(sections_.sharedThumbnails);
        const int skippedWidth = widthFor(*std::max_element(skipped.begin(), skipped.end()));
        const Spread count(counts);
        const Spread length(lengths);
        Table table;
        table.put(layout_.items[first].number, 32);
        table.put(positions_[first], 32);
        table.put(counts.size(), 32);
        table.put(static_cast<Number>(skippedWidth), 16);
        table.put(length.least, 32);
        table.put(static_cast<Number>(length.width), 16);
        table.put(count.least, 32);
        table.put(static_cast<Number>(count.width), 16);
        table.put(shared ? layout_.items[shared->begin].number : 0, 32);
        table.put(shared ? positions_[shared->begin] : 0, 32);
        table.put(shared ? shared->size() : 0, 32);
        table.put(shared ? lengthOf(*shared) : 0, 32);
        table.putAll(skipped, skippedWidth);
        table.putAll(counts, count.width, count.least);
        table.putAll(lengths, length.width, length.least);
        add("/T", table.take());
    }

    // An extended table can also list shared objects. Our tables list none.
    void addGroup(const char* key, const Sections::Objects& objects, bool isExtended) {
        const auto range = layout_.rangeOf(objects);
        if (!range) {
            return;
        }
        Table table;
        table.put(layout_.items[range->begin].number, 32);
        table.put(positions_[range->begin], 32);
        table.put(range->size(), 32);
        table.put(lengthOf(*range), 32);
        if (isExtended) {
            table.put(0, 32);
            table.put(0, 16);
        }
        add(key, table.take());
    }

    const FileLayout& layout_;
    const Sections& sections_;
    std::vector<Number> positions_;  // the positions of the items, and the end of the last one
    HintTables hints_;
};

}  // namespace

HintTables makeHintTables(const FileLayout& layout, const Sections& sections, std::int64_t frontLength) {
    return HintWriter(layout, sections, frontLength).write();
}

}  // namespace PDF_Linearizer
