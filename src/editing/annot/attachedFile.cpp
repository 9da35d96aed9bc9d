#include "editing/annot/attachedFile.h"

#include <limits>
#include <sstream>

#include "pdfbase/annotations/fileNames.h"
#include "pdfbase/codecs/filterChain.h"
#include "pdfbase/document/document.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/stream.h"
#include "pdfbase/security/pdfEncrypt.h"
#include "pdfbase/syntax/hexText.h"
#include "pdfbase/syntax/readBytes.h"
#include "platform/inflater.h"
#include "platform/silentStream.h"
#include "platform/textEncoding.h"

namespace PDF_Base {

namespace {

PDFDictionary* specificationOf(const PDFAnnotation& annotation) {
    return entry<PDFDictionary>(annotation.getAnnotDictionary().get(), "/FS", annotation.getDoc());
}

// The name of a file to which nobody has given one. Some viewers can't open any file in a document when one
// of the files has no name.
constexpr const char* defaultName = "attachment";

// Reads the names of the file. Callers save the file under its name in a folder of theirs, but the document
// may come from anybody. So no name leads out of that folder, and `fileName` always has one. Its bit in the
// mask still tells whether the document gives it.
bool readNames(const PDFAnnotation& annotation, OLFileSpecTD& names) {
    PDFDocument* const document = annotation.getDoc();
    if (!readFileNames(entry(annotation.getAnnotDictionary().get(), "/FS", document), document, names)) {
        return false;
    }
    std::string anyName = defaultName;
    for (std::string* const name : {&names.unixName, &names.dosName, &names.macName, &names.fileName}) {
        if (!name->empty()) {
            *name = nameInFolder(*name);
            if (name->empty()) {
                *name = defaultName;
            }
            anyName = *name;
        }
    }
    names.fileName = anyName;
    return true;
}

PDFStream* embeddedStream(PDFDictionary* specification, PDFDocument* document) {
    auto* const embedded = entry<PDFDictionary>(specification, "/EF", document);
    for (const char* const key : {"/UF", "/F", "/Unix", "/Mac", "/DOS"}) {
        if (auto* const stream = entry<PDFStream>(embedded, key, document)) {
            return stream;
        }
    }
    return nullptr;
}

std::string subtypeOf(PDFStream* stream, PDFDocument* document) {
    return stream ? nameOf(stream->getParam(), "/Subtype", document).value_or(std::string()) : std::string();
}

// Whether the file has lost its end: its compressed data ends early, and its noted size is larger than the
// `length` bytes that were decoded. One of the two isn't enough, because some programs note a wrong size, and
// others don't finish the compressed data of a complete file.
bool isCutShort(PDFStream& stream, std::size_t length, PDFDocument* document) {
    PDFDictionary* const parameters = stream.getParam();
    const std::int64_t size =
        integerOf(entry<PDFDictionary>(parameters, "/Params", document), "/Size", document).value_or(0);
    if (size <= static_cast<std::int64_t>(length) || !entry(parameters, "/Filter", document)) {
        return false;
    }
    using quillmark::Inflater;
    Inflater inflater(Inflater::Format::ZLIB, static_cast<std::uint64_t>(size));
    inflater.give(stream.bytes());
    while (!inflater.next().empty()) {
    }
    return inflater.state() == Inflater::State::HUNGRY;
}

// The name for a subtype, such as "/png" for "image/png". The standard wants "/image#2Fpng", but callers rely
// on it. Escaped characters, such as "#2F", stay as they are.
std::string subtypeName(const std::string& subtype) {
    std::string name = "/";
    const std::string last = subtype.substr(subtype.rfind('/') + 1);
    for (std::size_t i = 0; i < last.size(); ++i) {
        const bool isEscape =
            i + 2 < last.size() && hexDigitValue(last[i + 1]) >= 0 && hexDigitValue(last[i + 2]) >= 0;
        name += last[i] == '#' && !isEscape ? std::string("#23") : std::string(1, last[i]);
    }
    return name;
}

// Adds the filter that encrypts attached files to `parameters`, the dictionary of a new stream. Does so only
// when the document encrypts its attached files, but not its other streams.
void chooseEncryption(PDFDictionary& parameters, PDFDocument& document) {
    const auto& filters = document.getEncrypt()->source().filters;
    if (!filters || filters->attachmentFilter.empty()) {
        return;
    }
    const auto choice = makeObject<PDFDictionary>("/CryptFilterDecodeParms");
    putName(*choice, "/Name", filters->attachmentFilter);
    const auto names = makeObject<PDFObjectArray>(), choices = makeObject<PDFObjectArray>();
    appendTo(*names, new PDFName("/Crypt"));
    appendTo(*names, parameters.getValueOf("/Filter"));
    appendTo(*choices, choice.get());
    appendTo(*choices, new PDFNull);
    parameters.put("/Filter", names.get());
    parameters.put("/DecodeParms", choices.get());
}

// Returns a compressed stream with the first `length` bytes of the source. Returns null when the source has
// fewer bytes than `length`, or when compressing fails.
PDFSmartPtr<PDFObject> newEmbeddedStream(std::istream& source, std::int64_t length, PDFDocument& document) {
    const quillmark::SilentStream silent(source);
    source.clear();
    source.seekg(0);
    std::vector<std::uint8_t> packed;
    {
        const auto bytes = readBytes<std::vector<std::uint8_t>>(source, length);
        if (static_cast<std::int64_t>(bytes.size()) != length) {
            return nullptr;
        }
        auto encoded = packWithFlate(bytes);
        if (!encoded) {
            return nullptr;
        }
        packed = std::move(*encoded);
    }
    const auto parameters = makeObject<PDFDictionary>();
    const auto size = static_cast<long>(length);
    parameters->setValue("/DL", size);
    const auto details = makeObject<PDFDictionary>();
    details->setValue("/Size", size);
    parameters->put("/Params", details.get());
    putName(*parameters, "/Filter", "/FlateDecode");
    chooseEncryption(*parameters, document);
    const auto stream = makeObject<PDFStream>(parameters.get());
    stream->storeContent(std::move(packed));
    return PDFSmartPtr<PDFObject>(stream.get());
}

// Converts a path from UTF-8 to the encoding of the names in an OLFileSpecTD. A path that can't be converted
// stays as it is.
std::string nameOfPath(const std::string& path) {
    const auto text = quillmark::decodeText(path, "UTF-8", quillmark::Unmappable::refuse);
    return text ? quillmark::encodeText(*text, quillmark::narrowEncoding()).value_or(path) : path;
}

// Returns the names that the file gets. These are the names that the mask of `wanted` selects. When it
// selects no name, or only empty names, the file gets a single name: `fileName`, or the path if `fileName` is
// empty. When both are empty, or nobody has given a name yet, the file keeps the names that it had before.
OLFileSpecTD withNames(const OLFileSpecTD& wanted, const OLFileSpecTD& before) {
    const bool isNamed = ((wanted.mask & OLFileSpecTD::FILE_NAME) && !wanted.fileName.empty()) ||
                         ((wanted.mask & OLFileSpecTD::MAC_NAME) && !wanted.macName.empty()) ||
                         ((wanted.mask & OLFileSpecTD::DOS_NAME) && !wanted.dosName.empty()) ||
                         ((wanted.mask & OLFileSpecTD::UNIX_NAME) && !wanted.unixName.empty());
    if (isNamed) {
        return wanted;
    }
    OLFileSpecTD names;
    names.mask = OLFileSpecTD::FILE_NAME;
    names.fileName = wanted.fileName.empty() ? nameOfPath(wanted.path) : wanted.fileName;
    const bool isStillUnnamed = before.mask == 0 && names.fileName == before.fileName;
    return names.fileName.empty() || isStillUnnamed ? before : names;
}

const char* embeddedKey(std::uint32_t mask) {
    if (mask & OLFileSpecTD::FILE_NAME) {
        return "/F";
    }
    if (mask & OLFileSpecTD::MAC_NAME) {
        return "/Mac";
    }
    if (mask & OLFileSpecTD::DOS_NAME) {
        return "/DOS";
    }
    return mask & OLFileSpecTD::UNIX_NAME ? "/Unix" : "/F";
}

}  // namespace

bool readAttachedFile(const PDFAnnotation& annotation, OLFileSpecTD& file) {
    PDFDocument* const document = annotation.getDoc();
    if (!readNames(annotation, file)) {
        return false;
    }
    PDFStream* const stream = embeddedStream(specificationOf(annotation), document);
    if (!stream) {
        return true;
    }
    file.subtype = subtypeOf(stream, document);
    PDFFilter chain;
    chain.read(stream->getParam());
    std::vector<std::uint8_t> content;
    file.contentLength = -1;
    if (static_cast<std::int64_t>(stream->bytes().size()) == stream->getLength() &&
        chain.decode(stream->bytes(), content) == FILTER_SUCCESS &&
        !isCutShort(*stream, content.size(), document)) {
        file.contentLength = static_cast<std::int64_t>(content.size());
        file.contentStream = std::make_shared<std::istringstream>(
            std::string(reinterpret_cast<const char*>(content.data()), content.size()));
    }
    return true;
}

FileChange prepareFile(const PDFAnnotation& annotation, const OLFileSpecTD& wanted) {
    const bool hasFile = embeddedStream(specificationOf(annotation), annotation.getDoc()) != nullptr;
    std::istream* source = wanted.contentStream2.get();  // an empty stream is a new file, too
    std::int64_t length = wanted.contentLength2;
    if (!source && !hasFile) {
        source = wanted.contentStream.get();
        length = wanted.contentLength;
    }
    if (!source || length < 0) {
        return {};
    }
    FileChange change;
    change.embedded = newEmbeddedStream(*source, length, *annotation.getDoc());
    change.isPossible = change.embedded != nullptr;
    return change;
}

void writeAttachedFile(PDFAnnotation& annotation, const OLFileSpecTD& wanted, const FileChange& change) {
    PDFDocument& document = *annotation.getDoc();
    OLFileSpecTD before;
    readNames(annotation, before);
    OLFileSpecTD names = withNames(wanted, before);
    PDFSmartPtr<PDFDictionary> specification(specificationOf(annotation));
    if (!specification) {
        // A specification that is only a string is replaced by a dictionary, which has no names yet.
        specification = makeObject<PDFDictionary>("/Filespec");
        annotation.setValue("/FS", document.addObject(specification.get()).get(), true);
        before = {};
    }
    if (names.mask == 0 && change.embedded) {
        names.mask = OLFileSpecTD::FILE_NAME;
        names.fileName = defaultName;
    }
    writeFileNames(*specification, names, before);

    PDFStream* stream = objectAs<PDFStream>(change.embedded.get());
    if (stream) {
        const auto embedded = makeObject<PDFDictionary>();
        embedded->put(embeddedKey(names.mask), document.addObject(stream).get());
        specification->put("/EF", embedded.get());
    } else {
        stream = embeddedStream(specification.get(), &document);
    }
    if (stream && stream->getParam() && wanted.subtype != subtypeOf(stream, &document)) {
        stream->put("/Subtype", wanted.subtype.empty() ? nullptr : new PDFName(subtypeName(wanted.subtype)));
    }
}

}  // namespace PDF_Base
