// A file has this order: header, objects, cross references, trailer. A large file needs little memory: long
// contents are copied in pieces, and an object that was only read to be written is dropped again.

#include "pdfbase/io/fileWriter.h"

#include <algorithm>
#include <istream>
#include <optional>
#include <set>
#include <sstream>
#include <vector>

#include "pdfbase/copy/objectCopier.h"
#include "pdfbase/document/documentState.h"
#include "pdfbase/fields/signatureSearch.h"
#include "pdfbase/io/abandonedObjects.h"
#include "pdfbase/io/crossReferenceWriter.h"
#include "pdfbase/io/fileContents.h"
#include "pdfbase/io/reader.h"
#include "pdfbase/object/failure.h"

namespace PDF_Base {

namespace {

using Positions = std::map<IndirectObj, std::int64_t>;

// Writes all objects, or only those in use.
void writeObjects(PDFWriter& writer, FileContents& contents,
                  const std::optional<std::set<IndirectObj>>& inUse = std::nullopt) {
    for (const auto& [reference, isNew] : contents.objects()) {
        if (inUse && !inUse->contains(reference)) {
            continue;
        }
        if (const auto object = contents.load(reference)) {
            contents.write(writer, reference, reference, *object, isNew ? "\r\n" : "\n");
        }
    }
}

Positions positionsIn(const PDFWriter& writer) {
    Positions positions;
    for (const auto& [number, written] : writer.written()) {
        positions.emplace_hint(positions.end(), IndirectObj(number, written.generation), written.position);
    }
    return positions;
}

class PlainArrangement : public FileArrangement {
public:
    explicit PlainArrangement(bool leavesOutUnused) : leavesOutUnused_(leavesOutUnused) {}

    Positions write(FileContents& contents, std::ostream& output) override {
        PDFWriter writer(output, contents, contents.security(), contents.streamForm());
        writer.put(contents.preamble());
        writer.put(contents.version());
        writer.put("\n%\xE2\xE3\xCF\xD3\n");
        writeObjects(writer, contents,
                     leavesOutUnused_ ? std::optional(objectsInUse(contents)) : std::nullopt);
        writeFileEnd(writer, contents.trailer(), static_cast<std::int64_t>(contents.preamble().size()));
        return positionsIn(writer);
    }

private:
    const bool leavesOutUnused_;
};

// Leaves out entries of the catalog that are null, or refer to an object that the file doesn't have.
// Ghostscript opens no file whose /PageLabels is such an entry.
void leaveOutEmptyEntries(FileContents& contents) {
    const auto* const root = objectAs<PDFIndirect>(contents.trailer().getValueOf("/Root"));
    const auto reference = root ? contents.numberOf(*root) : std::nullopt;
    const PDFSmartPtr<PDFDictionary> catalog(reference ? contents.load(*reference).get() : nullptr);
    if (!catalog) {
        return;
    }
    const PDFSmartPtr<PDFDictionary> full(catalog->clone(true).get());
    for (const auto& [key, value] : catalog->entries()) {
        if (!contents.hasValue(value.get(), *reference)) {
            full->remove(key);
        }
    }
    if (full->size() < catalog->size()) {
        contents.replace(*reference, *full);
    }
}

void copySource(PDFWriter& writer, PDFReader& reader) {
    std::istream& source = *reader.getStream();
    source.clear();
    source.seekg(0);
    std::vector<char> piece(256 * 1024);
    std::int64_t left = reader.sourceLength();
    while (left > 0) {
        source.read(piece.data(), std::min(left, static_cast<std::int64_t>(piece.size())));
        if (source.gcount() <= 0) {
            throw Failure(Failure::WRITING, "The source of the document can't be read any more");
        }
        writer.put(std::string_view(piece.data(), static_cast<std::size_t>(source.gcount())));
        left -= source.gcount();
    }
    source.clear();
}

// Goes back to the start of the output, except for streams that can't tell their position, such as pipes.
void rewind(std::ostream& output) {
    if (auto* const memory = dynamic_cast<std::stringbuf*>(output.rdbuf())) {
        memory->str({});
    }
    if (output.tellp() > 0) {
        output.seekp(0);
    }
}

// Returns the number for the cross-reference stream of an update. When the source has such a stream without a
// row for it, the new stream takes its number. Otherwise this number would have no row at all, and programs
// that count the rows to number new objects would use a number twice. In a signed document, an old number
// would look like a change of what the signature covers.
unsigned numberForSection(PDFDocImpl& document, SavePlan& plan) {
    if (!signaturesIn(*document.owner).empty()) {
        return document.takeNumber(plan.nextNumber);
    }
    const XRefEntries& entries = document.source.xrefEntries;
    for (const CrossReferenceStream& stream : document.source.crossReferenceStreams) {
        const unsigned number = stream.reference.number;
        const auto row = entries.lower_bound(IndirectObj(number, 0));
        const bool hasRow = row != entries.end() && row->first.number == number;
        unsigned next = number;
        if (number > 0 && number < plan.nextNumber && !hasRow && document.takeNumber(next) == number) {
            return number;
        }
    }
    return document.takeNumber(plan.nextNumber);
}

}  // namespace

SavePlan::SavePlan(PDFDocImpl& saved) : document(saved) {}
SavePlan::~SavePlan() = default;

IndirectObj SavePlan::add(PDFObject& object) {
    const IndirectObj reference(document.takeNumber(nextNumber), 0);
    replacements.insert_or_assign(reference, PDFSmartPtr<PDFObject>(&object));
    return reference;
}

void writeFile(std::ostream& output, PDFDocImpl& document, SavePlan& plan, FileArrangement* arrangement) {
    rewind(output);
    FileContents contents(document, plan, FileContents::WHOLE_FILE);
    const bool hasDeletions = hasAbandonedObjects(document);
    if (hasDeletions) {
        contents.leaveOutStrayPages();
    }
    leaveOutEmptyEntries(contents);
    if (arrangement) {
        document.output.writtenPositions = arrangement->write(contents, output);
    } else {
        PlainArrangement plain(plan.hasLostObjects || hasDeletions);
        document.output.writtenPositions = plain.write(contents, output);
    }
}

void writeUpdate(std::ostream& output, PDFDocImpl& document, SavePlan& plan) {
    rewind(output);
    const SourceState& source = document.source;
    FileContents contents(document, plan, FileContents::UPDATE);
    PDFWriter writer(output, contents, contents.security(), contents.streamForm());
    copySource(writer, *source.reader);
    writer.put("\r\n");
    writeObjects(writer, contents);
    const bool needsNumber = plan.trailer->isType(PDFName("/XRef"));  // a cross-reference stream is an object
    const unsigned number = needsNumber ? numberForSection(document, plan) : 0;
    writeUpdateEnd(writer, *plan.trailer, source.reader->headerOffset(), source.startXref, plan.nextNumber,
                   number);
    document.output.writtenPositions = positionsIn(writer);
}

}  // namespace PDF_Base
