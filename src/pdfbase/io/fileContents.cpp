#include "pdfbase/io/fileContents.h"

#include <algorithm>

#include "pdfbase/copy/objectCopier.h"
#include "pdfbase/document/documentState.h"
#include "pdfbase/io/crossReferenceRepair.h"
#include "pdfbase/io/fileWriter.h"
#include "pdfbase/io/objectStream.h"
#include "pdfbase/io/structureReader.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/failure.h"
#include "pdfbase/object/stream.h"
#include "pdfbase/page/strayPages.h"

namespace PDF_Base {

FileArrangement::~FileArrangement() = default;

void dropUnused(XRefEntry& entry) {
    const PDFObject* const object = entry.object.get();
    if (object && object->getRefCount() == 1 && !hasChanges(object)) {
        entry.object = nullptr;
    }
}

FileContents::FileContents(PDFDocImpl& document, SavePlan& plan, Extent extent)
    : document_(document),
      plan_(plan),
      extent_(extent),
      streamForm_{.compress = document.output.textAndLineArtCompress == OutputState::COMPRESS ||
                              document.output.compressesAll,
                  .compressTyped = document.output.compressesAll,
                  .dropCryptFilters = !plan.keepsSourceSecurity},
      repetition_(document.source.unpacking),
      named_(document.source.unpacking) {
    if (extent == UPDATE) {
        return;
    }
    const SourceState& source = document.source;
    for (const CrossReferenceStream& stream : source.crossReferenceStreams) {
        const auto found = source.xrefEntries.find(stream.reference);
        if (found != source.xrefEntries.end() && found->second.kind == XRefEntry::AT_OFFSET &&
            found->second.location == stream.location) {
            leftOut_.insert(stream.reference);
        }
    }
    PDFDictionary& trailer = *plan.trailer;
    if (trailer.isType(PDFName("/XRef"))) {
        for (const char* key : {"/Type", "/W", "/Index", "/Length", "/Filter", "/DecodeParms"}) {
            trailer.remove(key);
        }
    }
    for (const char* key : {"/XRefStm", "/Prev", "/Size"}) {
        trailer.remove(key);
    }
}

FileContents::~FileContents() {
    dropLoaded();
}

bool FileContents::isLeftOut(const IndirectObj& reference) const {
    constexpr unsigned largestGeneration = 65535;
    return reference.number == 0 || reference.generation > largestGeneration ||
           leftOut_.contains(reference) || plan_.replacements.contains(reference);
}

std::vector<FileContents::Object> FileContents::objects() const {
    const SourceState& source = document_.source;
    std::vector<Object> objects;
    const auto addFromSource = [&](bool changed) {
        for (const auto& [reference, entry] : source.xrefEntries) {
            if (!isLeftOut(reference) && hasChanges(entry.object.get()) == changed) {
                objects.push_back({reference, changed});
            }
        }
    };
    if (extent_ == WHOLE_FILE) {
        addFromSource(false);
    }
    for (const unsigned number : plan_.copier->copiedNumbers()) {
        objects.push_back({{number, 0}});
    }
    for (const auto& [reference, object] : source.objectMap) {
        if (object && !isLeftOut(reference) && !document_.merge.lentObjects.contains(reference)) {
            objects.push_back({reference, true});
        }
    }
    addFromSource(true);
    for (const auto& [reference, object] : plan_.replacements) {
        if (object) {
            objects.push_back({reference, true});
        }
    }
    return objects;
}

// In a whole file, the list of a page's contents gets no references to missing parts. PDFWriter leaves them
// out when the list stands in the page itself. This function does it when the list is an object of its own,
// because PDFWriter can't tell what such an array is for.
PDFSmartPtr<PDFObject> FileContents::load(const IndirectObj& reference) {
    const PDFSmartPtr<PDFObject> object = loadWhole(reference);
    const auto* const array = extent_ == WHOLE_FILE ? objectAs<PDFObjectArray>(object.get()) : nullptr;
    const auto found = array ? withoutMissingParts(*array, *this) : nullptr;
    const bool mayBeContents =
        found && (found->elements.empty() || followed<PDFStream>(found->elements[0].get()));
    return mayBeContents && holdsPageContents(reference) ? PDFSmartPtr<PDFObject>(found.get()) : object;
}

bool FileContents::holdsPageContents(const IndirectObj& array) {
    if (!pageContents_) {
        pageContents_.emplace();
        for (const Object& object : objects()) {
            const auto loaded = loadWhole(object.reference);
            const auto* const page = objectAs<PDFDictionary>(loaded.get());
            const auto* const named = page ? objectAs<PDFIndirect>(page->getValueOf("/Contents")) : nullptr;
            if (const auto number = named ? numberOf(*named) : std::nullopt) {
                pageContents_->insert(*number);
            }
        }
        loadWhole(array);  // loads the array again, because numberOf() answers for the object loaded last
    }
    return pageContents_->contains(array);
}

PDFSmartPtr<PDFObject> FileContents::loadWhole(const IndirectObj& reference) {
    dropLoaded();
    if (PDFObject* const copy = plan_.copier->select(reference)) {
        return PDFSmartPtr<PDFObject>(copy);
    }
    const auto replacement = plan_.replacements.find(reference);
    if (replacement != plan_.replacements.end()) {
        return replacement->second;
    }
    if (isLeftOut(reference)) {
        return nullptr;
    }
    const auto added = document_.source.objectMap.find(reference);
    if (added != document_.source.objectMap.end()) {
        return document_.merge.lentObjects.contains(reference) ? nullptr : added->second;
    }
    return loadFromSource(reference);
}

PDFSmartPtr<PDFObject> FileContents::loadFromSource(const IndirectObj& reference) {
    XRefEntries& entries = document_.source.xrefEntries;
    const auto found = entries.find(reference);
    if (found == entries.end()) {
        return nullptr;
    }
    const bool wasLoaded = found->second.object != nullptr;
    PDFSmartPtr<PDFObject> object(document_.parseIndirectObj(reference));
    loaded_ = wasLoaded ? nullptr : &found->second;
    if (extent_ == WHOLE_FILE && found->second.isMisplaced) {
        checkMisplaced(reference);
    }
    const bool mayBeStray = strayPages_ && objectAs<PDFDictionary>(object.get());
    const IndirectObj shown = mayBeStray ? strayPages_->shownFor(reference) : reference;
    if (shown != reference) {
        plan_.replacements[reference] = nullptr;
        if (shown != IndirectObj()) {
            plan_.shownPages[reference] = shown;
        }
        return nullptr;
    }
    if (object && objectAs<PDFIndirect>(found->second.object.get())) {
        object = loadNamed(reference, object);
        mayRepeat_ = true;
        return object;
    }
    // A whole file leaves out a dictionary that was emptied. An update has to write the empty dictionary,
    // because otherwise the old one would still count.
    const auto* const dictionary = objectAs<PDFDictionary>(object.get());
    const auto* const stream = objectAs<PDFStream>(object.get());
    const bool isEmptied = dictionary && dictionary->size() == 0 && hasChanges(dictionary);
    if (extent_ == WHOLE_FILE && (isEmptied || (stream && isFileStructure(stream->getParam())))) {
        return nullptr;
    }
    mayRepeat_ = stream && !hasChanges(stream);
    return object;
}

// Called when the cross references lead to an object with another number. Throws a Failure when the source
// has the right object at another place. Other programs show the right object, so a save must not write the
// wrong one under its number.
void FileContents::checkMisplaced(const IndirectObj& reference) {
    if (!numbersInSource_) {
        numbersInSource_ = numbersOfObjectsIn(*document_.getIstream());
    }
    if (numbersInSource_->contains(reference.number)) {
        throw Failure(Failure::READING, "The cross references are damaged.");
    }
}

// Called for an object that is only a reference to another object, such as "5 0 obj 7 0 R endobj". Some
// programs don't follow such a reference. So this function returns the other object, which is then written
// under both numbers. But a node of the page tree has its pages only under one of its numbers, because
// otherwise the pages would count several times.
PDFSmartPtr<PDFObject> FileContents::loadNamed(const IndirectObj& reference, PDFSmartPtr<PDFObject> object) {
    constexpr std::size_t costOfByte = 4;
    const auto* const stream = objectAs<PDFStream>(object.get());
    named_.take(costOfByte * textLength(stream ? *stream->getParam() : *object));
    const XRefEntries& entries = document_.source.xrefEntries;
    IndirectObj last = reference;
    while (const auto* const next = objectAs<PDFIndirect>(entries.at(last).object.get())) {
        last = next->getReference();
    }
    if (const auto planned = load(last)) {  // load() returns null for an object that is left out
        object = planned;
    }
    const auto* const node = objectAs<PDFDictionary>(object.get());
    if (!node || !node->getValueOf("/Kids")) {
        return object;
    }
    if (!secondNumbers_) {
        secondNumbers_ = secondNumbersOfNodes(document_);
    }
    if (!secondNumbers_->contains(reference)) {
        return object;
    }
    const PDFSmartPtr<PDFDictionary> empty(object->clone(true).get());
    empty->put("/Kids", new PDFObjectArray);
    empty->setValue("/Count", 0);
    return empty;
}

void FileContents::dropLoaded() {
    if (loaded_) {
        dropUnused(*loaded_);
    }
    loaded_ = nullptr;
    mayRepeat_ = false;
}

std::optional<IndirectObj> FileContents::numberOf(const PDFIndirect& reference) const {
    return plan_.copier->numberOf(reference);
}

std::optional<IndirectObj> FileContents::numberOf(const PDFIndirect& reference,
                                                  const IndirectObj& holder) const {
    plan_.copier->select(holder);
    return plan_.copier->numberOf(reference);
}

bool FileContents::hasValue(PDFObject* value, const IndirectObj& holder) {
    const auto* const reference = objectAs<PDFIndirect>(value);
    if (!reference) {
        return isPresent(value);
    }
    const auto number = numberOf(*reference, holder);
    return number && isPresent(load(*number).get());
}

IndirectObj FileContents::add(PDFObject& object) {
    return plan_.add(object);
}

void FileContents::leaveOutStrayPages() {
    strayPages_ = std::make_unique<StrayPages>(document_, *plan_.trailer);
}

void FileContents::replace(const IndirectObj& reference, PDFObject& object) {
    plan_.replacements.insert_or_assign(reference, PDFSmartPtr<PDFObject>(&object));
}

std::optional<std::string> FileContents::storedString(const IndirectObj& reference, const PDFName& key) {
    const auto& entries = document_.source.xrefEntries;
    if (!entries.contains(reference) || document_.source.objectMap.contains(reference)) {
        return std::nullopt;
    }
    auto* const dictionary = objectAs<PDFDictionary>(document_.parseIndirectObj(reference, false));
    const auto* const string = dictionary ? objectAs<PDFString>(dictionary->getValueOf(key)) : nullptr;
    return string ? std::optional(std::string(string->bytes())) : std::nullopt;
}

bool FileContents::comesPacked() const {
    const auto isPacked = [](const PDFDocImpl& document) {
        const auto& entries = document.source.xrefEntries;
        return !document.source.hasClassicTrailer &&
               std::any_of(entries.begin(), entries.end(), [](const auto& entry) {
                   return entry.second.kind == XRefEntry::IN_OBJECT_STREAM;
               });
    };
    const auto& sources = document_.merge.sourceKeys;
    return isPacked(document_) || std::any_of(sources.begin(), sources.end(),
                                              [&](const auto& source) { return isPacked(*source.first); });
}

bool FileContents::mayBePacked() const {
    return plan_.version >= "%PDF-1.5" && document_.archivePart() != 1;
}

PDFDictionary& FileContents::trailer() {
    plan_.copier->select(IndirectObj());  // references in the trailer are the document's own
    return *plan_.trailer;
}
const std::string& FileContents::version() const {
    return plan_.version;
}
const std::string& FileContents::preamble() const {
    return plan_.preamble;
}
OutputSecurity& FileContents::security() {
    return plan_.security;
}

void FileContents::write(PDFWriter& writer, const IndirectObj& reference, const IndirectObj& number,
                         PDFObject& object, std::string_view lastLineEnd) {
    const std::int64_t start = writer.position();
    if (plan_.copier->isCopied(reference)) {
        writer.writeCopy(number, object);
    } else {
        writer.writeIndirect(number, object, lastLineEnd);
    }
    if (mayRepeat_) {
        repetition_.take(static_cast<std::size_t>(writer.position() - start));
    }
}

}  // namespace PDF_Base
