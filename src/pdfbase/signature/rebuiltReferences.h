#pragma once

// For the library's own sources.

#include <cstdint>
#include <iosfwd>
#include <set>
#include <vector>

#include "pdfbase/document/referenceReading.h"
#include "pdfbase/signature/foundParts.h"

namespace PDF_Base {

class PDFDocument;

// `document` was loaded from the file, or is what a failed load left behind. `objects` are all in the file.
ReferenceReading readingOfReferences(PDFDocument& document, std::istream& file,
                                     const std::vector<FoundObject>& objects);

// Whether an object in use refers to one that isn't there.
bool hasLostReferences(PDFDocument& document, std::istream& file, const std::vector<FoundObject>& objects);

// Searches for the objects, too.
ReferenceReading readingOfReferences(PDFDocument& document, std::istream& file);

// Whether pages lead to an object that only some readers know: the references don't name it, call it free, or
// know it only from beside a table that calls it free.
bool haveDoubtfulParts(PDFDocument& document, std::istream& file);

// For a document whose references were damaged: whether a number belongs to several objects. Some readers use
// what they can of the references, and show the older one, others search, also in attached documents.
bool hasObjectsTwice(PDFDocument& document, std::istream& file);

// For one whose references are of no use, so that everybody searches: whether all find the same objects.
bool isFoundAlike(PDFDocument& document, std::istream& file);

// Whether readers may begin with different cross references. In a file that doesn't begin with its header,
// some count places from there, others from the first byte. Some ignore what was added without a last
// "%%EOF".
bool hasTwoSections(PDFDocument& document, std::istream& file);

// Readers take a file for web-optimised when its first object states its length, and begin with the
// references behind that object.
struct FirstObject {
    std::int64_t header = 0;
    std::set<std::int64_t> lengths;  // whatever somebody may take for the stated one
    std::int64_t behind = -1;        // where those references are; -1 when not for everybody
};
FirstObject readFirstObject(std::istream& file, std::int64_t header);

// Whether readers begin with other references than those that the end of the file names, `end` being the end
// or what will be it once a line end follows. `section` counts from the header. Adds the bytes that it has
// read.
bool beginsInFront(std::istream& file, const FirstObject& first, std::int64_t end, std::int64_t section,
                   std::int64_t& read);

}  // namespace PDF_Base
