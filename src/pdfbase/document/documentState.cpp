// Loads a document and finds its objects. A reference is first looked up among the objects that were added,
// and then by the reader.

#include "pdfbase/document/documentState.h"

#include <array>

#include "pdfbase/document/documentVersion.h"
#include "pdfbase/fonts/font.h"
#include "pdfbase/io/reader.h"
#include "pdfbase/object/entries.h"

namespace PDF_Base {

// The header only declares PDFReader. The reader's unique_ptr needs the full type to delete it, so
// these functions are defined here, where reader.h is included.
SourceState::SourceState() = default;
SourceState::~SourceState() = default;

OutputState::OutputState() = default;
OutputState::~OutputState() = default;

PDFDocImpl::PDFDocImpl(PDFDocument* facade) : owner(facade) {
    security.addRef();  // so that no PDFSmartPtr ever deletes this member
    outline.editor.setDocImpl(this);
}

PDFDocImpl::~PDFDocImpl() = default;

// Without both handles, this does nothing.
void PDFDocImpl::setRecipient(CryptoHandle privateKey, CryptoHandle certificate) {
    if (privateKey && certificate) {
        security.setPKIDekey(privateKey, certificate);
    }
}

int PDFDocImpl::load(std::istream& stream) {
    source.file = &stream;
    return openSource(std::make_unique<PDFReader>(stream, *this));
}

int PDFDocImpl::load(const char* path) {
    // With null here, getIstream() falls back to the stream of the reader.
    source.file = nullptr;
    return openSource(std::make_unique<PDFReader>(path, *this));
}

int PDFDocImpl::openSource(std::unique_ptr<PDFReader> reader) {
    // The reader is stored before it reads, so that parseIndirectObj() can already use it during
    // readDocument().
    source.reader = std::move(reader);
    source.loadResult = LOAD_NO_PDF;  // the result in case of an exception
    source.loadResult = source.reader->readDocument();
    return source.loadResult;
}

// An added object hides a source object with the same reference. `decrypt` matters only for
// objects from the reader. Without a reader, an unknown reference gives null.
PDFObject* PDFDocImpl::parseIndirectObj(const IndirectObj& reference, bool decrypt) {
    const auto added = source.objectMap.find(reference);
    if (added != source.objectMap.end()) {
        return added->second.get();
    }
    return source.reader ? source.reader->loadIndirectObject(reference, decrypt) : nullptr;
}

// If `next` is 5 and the source refers to 5 and 6, this returns 7 and sets `next` to 8. Numbers
// behind the end of the vector count as free. The vector is built only after a load has ended with
// LOAD_DONE.
unsigned PDFDocImpl::takeNumber(unsigned& next) {
    if (!source.isReferredTo && source.reader && source.loadResult == LOAD_DONE) {
        source.isReferredTo = source.reader->referredNumbers();
    }
    while (source.isReferredTo && next < source.isReferredTo->size() && (*source.isReferredTo)[next]) {
        ++next;
    }
    return next++;
}

// `held` owns the object from the start, so that it isn't lost if a later step throws an
// exception.
PDFSmartPtr<PDFIndirect> PDFDocImpl::addObject(PDFObject* object) {
    const PDFSmartPtr<PDFObject> held(object);
    const auto reference = makeObject<PDFIndirect>(takeNumber(source.nextObjectNumber), 0U, owner);
    source.objectMap.emplace(reference->getReference(), held);
    return reference;
}

PDFDictionary* PDFDocImpl::getCatalog() {
    return entry<PDFDictionary>(source.trailer.get(), "/Root", owner);
}

PDFDictionary* PDFDocImpl::getFileInfo() {
    return entry<PDFDictionary>(source.trailer.get(), "/Info", owner);
}

std::istream* PDFDocImpl::getIstream() {
    return source.file || !source.reader ? source.file : source.reader->getStream();
}

// The position is one in the output of the last save, not in the source. The result is -1 for a
// new document, and for objects without a recorded position.
std::int64_t PDFDocImpl::getSourceFileIndPos(const PDFIndirect* reference) const {
    if (!reference || !source.reader) {
        return -1;
    }
    const auto written = output.writtenPositions.find(reference->getReference());
    return written == output.writtenPositions.end() ? -1 : written->second;
}

// With the header "%PDF-1.4", a catalog entry /1.6 gives "%PDF-1.6", while /1.3 changes nothing.
// The first result that isn't empty is kept, so later changes of the catalog don't count.
std::string& PDFDocImpl::getVersion() {
    if (sourceVersion_.empty()) {
        sourceVersion_ = source.headerVersion;
        PDFDictionary* const catalog = getCatalog();
        const auto* const name = catalog ? objectAs<PDFName>(catalog->getValueOf("/Version")) : nullptr;
        if (name && name->text().size() == 4) {  // such as "/1.6"
            const std::string stated = "%PDF-" + name->text().substr(1);
            if (versionOf(stated) > versionOf(sourceVersion_)) {
                sourceVersion_ = stated;
            }
        }
    }
    return sourceVersion_;
}

PdfCommon::PdfVersion PDFDocImpl::versionOf(const std::string& version) const {
    // A header such as "%PDF-2.0" counts as 1.7. The strings are compared byte by byte, and only
    // the header's own text gets this treatment.
    const bool isLater = version == source.headerVersion && version > "%PDF-1.7";
    return isLater ? PdfCommon::PdfVersion::V1_7 : PdfCommon::versionIn(version);
}

PdfCommon::PdfVersion sourceVersion(PDFDocument& document) {
    return document.getDocImpl()->versionOf(document.getVersion());
}

PdfCommon::PdfVersion outputVersion(PDFDocument& document) {
    // A stored UNKNOWN is a value, too, so it is returned and the source's version isn't. The
    // argument is evaluated in either case, so getVersion() always runs.
    return document.getDocImpl()->output.version.value_or(sourceVersion(document));
}

}  // namespace PDF_Base
