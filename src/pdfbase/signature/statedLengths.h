#pragma once

// For the library's own sources.

#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <span>
#include <vector>

#include "pdfbase/object/reference.h"
#include "pdfbase/signature/foundParts.h"
#include "pdfbase/syntax/byteCursor.h"

namespace PDF_Base {

struct StatedLength {
    std::int64_t value;
    std::int64_t statedAt;  // 0 in the dictionary itself
};

// What readers may take the /Length of a stream for when it refers to an object. A length that we can't read
// beyond doubt reaches as far as any.
class StatedLengths {
public:
    // `objects` are all in the file. What is read is taken from the budget.
    StatedLengths(PDFDocument& document, const std::vector<FoundObject>& objects, ByteCursor& cursor,
                  std::int64_t& budget)
        : document_(document), objects_(objects), cursor_(cursor), budget_(budget) {}

    // Every number that any object of this number is or was: readers don't agree on which one counts when
    // they ignore generations or rebuild the cross references. `position` is where references lead to the
    // stream, -1 when none do. The cursor stays where it is.
    void add(unsigned number, std::int64_t position, std::vector<StatedLength>& lengths);

private:
    // Not all find the same number in "2--1" or "2x", and in an object that refers to another.
    void addValue(unsigned number, ByteCursor& cursor, std::int64_t place);
    // Of an object in the file: some take the last one.
    void addValues(unsigned number, std::int64_t place);
    void readNumberObject(const FoundObject& object);
    // Where a row misses its object, readers take the next one, or search.
    void addValueAt(unsigned number, std::int64_t place);
    // Where references lead, or once did. What we can't read there beyond doubt, somebody else may.
    void addRows(unsigned number);
    // The numbers of its objects by their index; none where readers may find others.
    std::span<const unsigned> readObjectStream(const IndirectObj& container, std::int64_t place);
    // Of an object stream: each at most once, and those that say how to read it without references.
    bool hasUsualEntries();
    // Whoever misses an object in the references searches for it, also in object streams.
    bool mayBePacked(unsigned number);
    // Otherwise it may have been deleted together with its length.
    bool isInUse(std::int64_t position);
    bool hasPackedObjects();

    PDFDocument& document_;
    const std::vector<FoundObject>& objects_;
    ByteCursor& cursor_;
    std::int64_t& budget_;
    std::map<unsigned, std::vector<StatedLength>> numbers_;  // the objects that are numbers
    bool numbersRead_ = false;
    std::set<unsigned> rowsRead_;
    std::map<unsigned, std::vector<unsigned>> containers_;  // see readObjectStream()
    std::set<std::int64_t> inUse_;   // where the newest references lead; once somebody asks
    std::optional<bool> hasPacked_;  // the file may have object streams
};

// Of a number. Some keep 32 bits of it: far below 0 it becomes large.
std::int64_t lengthIn(PDFObject* number);

// Goes behind the keyword "obj"; false where no object is. As our own reader does, it passes over what stands
// before the keyword.
bool enterObject(ByteCursor& cursor, std::int64_t position);

}  // namespace PDF_Base
