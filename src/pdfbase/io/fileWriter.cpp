// The order of a file: header, objects, cross references, trailer. Contents pass through in pieces, and an
// object of the source that was read only to be written is dropped again, so that memory doesn't grow with
// the file.

#include "pdfbase/io/fileWriter.h"

#include <algorithm>
#include <istream>
#include <set>
#include <vector>

#include "pdfbase/copy/objectCopier.h"
#include "pdfbase/document/documentState.h"
#include "pdfbase/io/crossReferenceWriter.h"
#include "pdfbase/io/objectWriter.h"
#include "pdfbase/io/reader.h"
#include "pdfbase/object/failure.h"
#include "pdfbase/object/stream.h"

namespace PDF_Base {

namespace {

bool isChanged(const PDFObject* object) {
    const auto* const stream = dynamic_cast<const PDFStream*>(object);
    return object && (stream ? stream->hasChanges() : object->isModified());
}

// Streams that only describe the file they stand in.
bool isFileStructure(PDFObject& object) {
    const auto* const stream = objectAs<PDFStream>(&object);
    const PDFDictionary* const parameters = stream ? stream->getParam() : nullptr;
    return parameters && (parameters->isType(PDFName("/ObjStm")) || parameters->isType(PDFName("/XRef")));
}

class FileWriter {
public:
    FileWriter(std::ostream& output, PDFDocImpl& document, SavePlan& plan)
        : document_(document),
          source_(document.source),
          plan_(plan),
          writer_(output, *plan.copier, document.security,
                  {.compress = document.output.textAndLineArtCompress == OutputState::COMPRESS,
                   .dropCryptFilters = !plan.keepsSourceSecurity}) {
        // Streams that cannot tell their position, such as pipes, cannot be sought either.
        if (output.tellp() > 0) {
            output.seekp(0);
        }
    }

    void writeWhole() {
        writer_.put(source_.preamble);
        writer_.put(plan_.version);
        writer_.put("\n%\xE2\xE3\xCF\xD3\n");
        findObjectsToLeaveOut();
        writeUnchanged();
        plan_.copier->write(writer_);
        writeAdded();
        writeChanged(true);
        writeFileEnd(writer_, *plan_.trailer, static_cast<std::int64_t>(source_.preamble.size()));
        keepPositions();
    }

    void writeAsUpdate() {
        copySource();
        writer_.put("\r\n");
        plan_.copier->write(writer_);
        writeAdded();
        writeChanged(false);
        writeUpdateEnd(writer_, *plan_.trailer, source_.reader->headerOffset(), source_.startXref,
                       plan_.nextNumber);
        keepPositions();
    }

private:
    void findObjectsToLeaveOut() {
        for (const DeletedObject& deleted : source_.deletedObjects) {
            const auto found = source_.xrefEntries.find(deleted.reference);
            if (found != source_.xrefEntries.end() && found->second.kind == XRefEntry::AT_OFFSET &&
                found->second.location == deleted.location) {
                leftOut_.insert(deleted.reference);
            }
        }
        for (const auto& [reference, entry] : source_.xrefEntries) {
            if (entry.kind == XRefEntry::IN_OBJECT_STREAM) {
                leftOut_.emplace(static_cast<unsigned>(entry.location), 0U);
            }
        }
    }

    bool isLeftOut(const IndirectObj& reference) const {
        constexpr unsigned largestGeneration = 65535;
        return reference.number == 0 || reference.generation > largestGeneration ||
               leftOut_.contains(reference) || plan_.replacements.contains(reference);
    }

    void writeUnchanged() {
        for (auto& [reference, entry] : source_.xrefEntries) {
            if (isLeftOut(reference) || isChanged(entry.object.get())) {
                continue;
            }
            const bool wasLoaded = entry.object != nullptr;
            PDFObject* const object = document_.parseIndirectObj(reference);
            if (object && !isFileStructure(*object)) {
                writer_.writeIndirect(reference, *object);
            }
            if (!wasLoaded && entry.object && entry.object->getRefCount() == 1 && !isChanged(object)) {
                entry.object = nullptr;
            }
        }
    }

    void writeAdded() {
        for (const auto& [reference, object] : source_.objectMap) {
            const bool isElsewhere = document_.merge.pageClones.contains(reference);
            if (object && !isLeftOut(reference) && !isElsewhere) {
                writer_.writeIndirect(reference, *object, "\r\n");
            }
        }
        for (const auto& [reference, object] : plan_.replacements) {
            if (object) {
                writer_.writeIndirect(reference, *object, "\r\n");
            }
        }
    }

    void writeChanged(bool isWhole) {
        for (const auto& [reference, entry] : source_.xrefEntries) {
            PDFObject* const object = entry.object.get();
            if (isLeftOut(reference) || !isChanged(object)) {
                continue;
            }
            // An emptied dictionary is as good as none. An update must say so, or the old one stays.
            const auto* const dictionary = objectAs<PDFDictionary>(object);
            if (isWhole && ((dictionary && dictionary->size() == 0) || isFileStructure(*object))) {
                continue;
            }
            writer_.writeIndirect(reference, *object, "\r\n");
        }
    }

    void copySource() {
        std::istream& source = *source_.reader->getStream();
        source.clear();
        source.seekg(0);
        std::vector<char> piece(256 * 1024);
        std::int64_t left = source_.reader->sourceLength();
        while (left > 0) {
            source.read(piece.data(), std::min(left, static_cast<std::int64_t>(piece.size())));
            if (source.gcount() <= 0) {
                throw Failure(Failure::WRITING, "can not write!");
            }
            writer_.put(std::string_view(piece.data(), static_cast<std::size_t>(source.gcount())));
            left -= source.gcount();
        }
        source.clear();
    }

    void keepPositions() {
        std::map<IndirectObj, std::int64_t>& positions = document_.output.writtenPositions;
        positions.clear();
        for (const auto& [number, written] : writer_.written()) {
            positions.emplace(IndirectObj(number, written.generation), written.position);
        }
    }

    PDFDocImpl& document_;
    SourceState& source_;
    SavePlan& plan_;
    PDFWriter writer_;
    std::set<IndirectObj> leftOut_;
};

}  // namespace

SavePlan::SavePlan() = default;
SavePlan::~SavePlan() = default;

void writeFile(std::ostream& output, PDFDocImpl& document, SavePlan& plan) {
    FileWriter(output, document, plan).writeWhole();
}

void writeUpdate(std::ostream& output, PDFDocImpl& document, SavePlan& plan) {
    FileWriter(output, document, plan).writeAsUpdate();
}

}  // namespace PDF_Base
