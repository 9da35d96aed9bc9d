/*
 * Reads and writes small PDF files for the tests, with just enough of the format to try out a
 * PDFEncrypt. Data goes from parse, which fills a map of objects by number and a trailer, through
 * open, which gives the encryption entries to a PDFEncrypt, to decrypted, which returns a plain
 * copy. From there, write encrypts another copy and lays out a complete file. Objects are taken to
 * have generation 0 and to stand directly in the file. The sample document and the check of its
 * content complete the round trip.
 */
#include "smallPdf.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <functional>
#include <sstream>
#include <stdexcept>

#include "bytes.h"
#include "pdfbase/object/objectText.h"

using namespace PDF_Base;

namespace {

// Reads the object at this position. A dictionary and the stream behind it are one object.
PDFSmartPtr<PDFObject> objectAt(const std::string& bytes, std::size_t position) {
    std::istringstream source(bytes);
    source.seekg(static_cast<std::streamoff>(position));
    PDFSmartPtr<PDFObject> object;
    if (!readObject(source, object)) {
        throw std::runtime_error("no object");
    }
    // Only a dictionary followed by the word "stream" needs more work. Any other word, such as
    // "endobj", or the end of the text means that the object is complete.
    auto* const parameters = objectAs<PDFDictionary>(object.get());
    std::string word;
    if (!parameters || !(source >> word) || word != "stream") {
        return object;
    }
    // The content begins behind the line end that follows "stream". Its size comes from /Length,
    // which has to be a direct number here; encrypted bytes may contain anything, so a search for
    // "endstream" could stop too early.
    const std::size_t start = bytes.find('\n', static_cast<std::size_t>(source.tellg())) + 1;
    const long length = numberIn(parameters->getValueOf("/Length"))->getInt();
    return PDFSmartPtr<PDFObject>(new PDFStream(parameters, bytes.data() + start, length));
}

// Calls `change` for every string inside the object.
void forStrings(PDFObject* object, const std::function<void(PDFString&)>& change) {
    // References aren't followed. So a string is changed only as part of the object that contains
    // it, and a loop such as page, /Parent, /Kids doesn't lead to endless recursion.
    if (auto* text = objectAs<PDFString>(object)) {
        change(*text);
    }
    if (auto* array = objectAs<PDFObjectArray>(object)) {
        for (const auto& element : array->elements) {
            forStrings(element.get(), change);
        }
    }
    if (auto* dictionary = objectAs<PDFDictionary>(object)) {
        for (const auto& entry : dictionary->entries()) {
            forStrings(entry.second.get(), change);
        }
    }
    // Covers only the strings in the stream's dictionary. The callers handle the content
    // themselves.
    if (auto* stream = objectAs<PDFStream>(object)) {
        forStrings(stream->getParam(), change);
    }
}

// An empty stream may have no content pointer, so an empty text stands in for it. The size is
// passed along because encrypted content can contain null bytes.
std::string_view contentOf(const PDFStream& stream) {
    return {stream.getContent() ? stream.getContent() : "", stream.bytes().size()};
}

// Returns the object in PDF syntax. Strings are written in hexadecimal, so encrypted bytes need no
// escaping. Numbers are written as integers, and a stream's dictionary is written as it stands, so
// its /Length must already match the content.
std::string text(PDFObject* object) {
    if (auto* value = objectAs<PDFString>(object)) {
        return "<" + toHex(value->bytes()) + ">";
    }
    if (auto* value = objectAs<PDFName>(object)) {
        return value->text();
    }
    if (auto* value = objectAs<PDFBoolean>(object)) {
        return value->getValue() ? "true" : "false";
    }
    if (auto* value = objectAs<PDFIndirect>(object)) {
        return std::to_string(value->getNumber()) + " 0 R";
    }
    if (auto* value = numberIn(object)) {
        return std::to_string(value->getInt());
    }
    std::string result;
    if (auto* array = objectAs<PDFObjectArray>(object)) {
        for (const auto& element : array->elements) {
            result += text(element.get()) + " ";
        }
        return "[" + result + "]";
    }
    if (auto* stream = objectAs<PDFStream>(object)) {
        return text(stream->getParam()) + "\nstream\n" + std::string(contentOf(*stream)) + "\nendstream";
    }
    if (auto* dictionary = objectAs<PDFDictionary>(object)) {
        for (const auto& [key, value] : dictionary->entries()) {
            result += key + " " + text(value.get()) + " ";
        }
        return "<<" + result + ">>";
    }
    return "null";
}

}  // namespace

SmallPdf SmallPdf::parse(const std::string& bytes) {
    SmallPdf file;
    const std::string_view mark = " 0 obj";
    for (std::size_t at = bytes.find(mark); at != std::string::npos; at = bytes.find(mark, at + 1)) {
        // Goes back over the digits before the mark. In "\n12 0 obj" the search stops at the line
        // end and the number starts one further. At the very start of the text nothing is found,
        // and npos + 1 wraps around to 0, which is the right start.
        const std::size_t number = bytes.find_last_not_of("0123456789", at - 1) + 1;
        file.objects[static_cast<unsigned>(std::stoul(bytes.substr(number, at - number)))] =
            objectAt(bytes, at + mark.size());
    }
    file.trailer = objectAt(bytes, bytes.rfind("trailer") + 7).get();
    return file;
}

// Gives the dictionary of a stream as well as a plain dictionary. A number that the file doesn't
// have throws.
PDFDictionary* SmallPdf::dictionary(unsigned number) const {
    PDFObject* const object = objects.at(number).get();
    if (auto* stream = objectAs<PDFStream>(object)) {
        return stream->getParam();
    }
    return objectAs<PDFDictionary>(object);
}

PDFDictionary* SmallPdf::fromTrailer(const char* key) const {
    PDFObject* const value = trailer->getValueOf(key);
    const auto* reference = objectAs<PDFIndirect>(value);
    return reference ? dictionary(reference->getNumber()) : objectAs<PDFDictionary>(value);
}

// The caller sets the password beforehand. The identifier and the dictionary must be known before
// the state is worked out, because the key depends on both. The reference tells the PDFEncrypt
// which object is the encryption dictionary, whose strings stay as they are. A file without /ID
// counts as having an empty identifier.
void SmallPdf::open(PDFEncrypt& security) const {
    if (const auto* reference = objectAs<PDFIndirect>(trailer->getValueOf("/Encrypt"))) {
        security.init(*reference);
    }
    const auto* identifiers = objectAs<PDFObjectArray>(trailer->getValueOf("/ID"));
    const auto* first = identifiers ? objectAs<PDFString>(identifiers->elements.at(0).get()) : nullptr;
    security.initParams(first ? first->bytes() : std::string_view());
    security.setDictionary(fromTrailer("/Encrypt"));
    if (security.getFilterType() == FILTER_STANDARD) {
        security.calPassWordState();
    }
    if (security.getFilterType() == FILTER_PUBLIC_KEY) {
        security.calcPKIKeyState();
    }
}

SmallPdf SmallPdf::decrypted(const PDFEncrypt& security) const {
    SmallPdf plain{.objects = {}, .trailer = trailer};
    for (const auto& [number, stored] : objects) {
        // A deep copy keeps the stored objects encrypted, so the same file can be opened and
        // decrypted again. The number goes into each decryption, since the key of an object
        // depends on it.
        const PDFSmartPtr<PDFObject>& object = plain.objects[number] = stored->clone(true);
        const IndirectObj reference(number, 0);
        forStrings(object.get(), [&](PDFString& string) {
            string.putString(security.decrypt(reference, string.bytes()).value());
        });
        if (auto* stream = objectAs<PDFStream>(object.get())) {
            const std::string content =
                security.decrypt(reference, contentOf(*stream), stream->getParam()).value();
            stream->setContent(content.data(), static_cast<long>(content.size()));
        }
    }
    return plain;
}

std::string SmallPdf::write(PDFEncrypt& security, int version) const {
    std::map<unsigned, PDFSmartPtr<PDFObject>> written;
    for (const auto& [number, object] : objects) {
        // Encryption below works in place, so it gets copies. The same SmallPdf can then be
        // written several times with different requests.
        written[number] = object->clone(true);
    }
    const PDFSmartPtr<PDFDictionary> newTrailer(trailer->clone(true).get());

    // Must come before the questions below, so that a document without a new request is written
    // with the protection of its source.
    security.keepSourceSecurity();
    if (security.wantsPlainOutput()) {
        newTrailer->remove("/Encrypt");
    }
    if (security.wantsEncryption() && !security.wantsPlainOutput()) {
        if (const auto* old = objectAs<PDFIndirect>(trailer->getValueOf("/Encrypt"))) {
            // Removes the old encryption dictionary, as a new one is about to be made. If it had
            // the highest number, the new one takes over that number.
            written.erase(old->getNumber());
        }
        const unsigned number = written.rbegin()->first + 1;
        // Keeps a stored identifier and makes one if it is empty. This has to happen before
        // doEncryption, because the key depends on the identifier. The dates go into a dictionary
        // that is thrown away.
        security.calcFileID(security.fileIdentifier(), *makeObject<PDFDictionary>());
        if (version >= 6) {
            security.setEncryptMode(ENCRYPT_AES);
        }
        if (security.getFilterType() == FILTER_STANDARD) {
            security.setRevision(version >= 4 ? 3 : 2);
        }
        // The loop below also passes the new encryption dictionary through encrypt(), so its
        // number has to be known by then for its strings to stay plain.
        security.setValue(number, 0);
        const auto encrypt = makeObject<PDFDictionary>();
        security.doEncryption(*encrypt);
        written[number] = encrypt.get();
        newTrailer->put("/Encrypt", new PDFIndirect(number, 0, nullptr));
    }
    const auto identifiers = makeObject<PDFObjectArray>();
    // The first identifier must be the one the key was made with, since open() reads it back. The
    // trailer isn't part of the loop below, so both identifiers are written unencrypted.
    appendTo(*identifiers, new PDFString(security.fileIdentifier()));
    appendTo(*identifiers, new PDFString("another"));
    newTrailer->put("/ID", identifiers.get());
    newTrailer->setValue("/Size", static_cast<int>(written.rbegin()->first + 1));

    std::string bytes = "%PDF-1." + std::to_string(version) + "\n";
    std::string table;
    unsigned next = 1;
    for (const auto& [number, object] : written) {
        const IndirectObj reference(number, 0);
        forStrings(object.get(),
                   [&](PDFString& string) { string.putString(security.encrypt(reference, string.bytes())); });
        if (auto* stream = objectAs<PDFStream>(object.get())) {
            const std::string content = security.encrypt(reference, contentOf(*stream), stream->getParam());
            stream->setContent(content.data(), static_cast<long>(content.size()));
        }
        // The table needs an entry for every number, so gaps are filled with free entries. With
        // objects 1, 2 and 5, this adds entries for 3 and 4.
        for (; next < number; ++next) {
            table += "0000000000 65535 f \n";
        }
        // The offset is taken before the object is appended and padded to ten digits, so 57
        // becomes 0000000057. Every entry must be exactly 20 bytes long, including the blank
        // before the line end.
        std::string position = std::to_string(bytes.size());
        table += std::string(10 - position.size(), '0') + position + " 00000 n \n";
        ++next;
        bytes += std::to_string(number) + " 0 obj\n" + text(object.get()) + "\nendobj\n";
    }
    const std::string start = std::to_string(bytes.size());
    // `next` is one above the last number and therefore also counts entry 0, which is written
    // here: objects 1 to 6 give "0 7".
    return bytes + "xref\n0 " + std::to_string(next) + "\n0000000000 65535 f \n" + table + "trailer\n" +
           text(newTrailer.get()) + "\nstartxref\n" + start + "\n%%EOF\n";
}

std::string samplePdf() {
    const auto stream = [](const std::string& entries, const std::string& content) {
        return "<<" + entries + "/Length " + std::to_string(content.size()) + ">>\nstream\n" + content +
               "\nendstream";
    };
    // The position in this list determines the number of an object, so a new entry in the middle
    // would break the references such as "4 0 R".
    const std::string objects[] = {
        "<</Type/Catalog/Pages 2 0 R/Metadata 6 0 R>>",
        "<</Type/Pages/Kids[3 0 R]/Count 1>>",
        "<</Type/Page/Parent 2 0 R/MediaBox[0 0 99 99]/Resources<<>>/Contents 4 0 R>>",
        stream("", sampleContents),
        "<</Title<" + toHex(sampleTitle) + ">>>",
        stream("/Type/Metadata/Subtype/XML", sampleMetadata),
    };
    std::string bytes;
    unsigned number = 0;
    for (const std::string& object : objects) {
        bytes += std::to_string(++number) + " 0 obj\n" + object + "\nendobj\n";
    }
    // A PDFEncrypt without requests leaves the objects plain. Writing only adds the header, the
    // identifiers and the cross-reference table.
    PDFEncrypt none;
    return SmallPdf::parse(bytes + "trailer\n<</Root 1 0 R/Info 5 0 R>>").write(none);
}

// The PDFEncrypt must have opened this file already, or be a fresh one if the file is plain. The
// title stands for the strings and is reached through /Info, because qpdf may have changed the
// object numbers. For the same reason the streams are compared in any order, but there must be
// exactly these two.
void expectReadable(const SmallPdf& stored, const PDFEncrypt& security) {
    const SmallPdf pdf = stored.decrypted(security);
    EXPECT_EQ(objectAs<PDFString>(pdf.fromTrailer("/Info")->getValueOf("/Title"))->bytes(), sampleTitle);
    std::vector<std::string> streams;
    for (const auto& entry : pdf.objects) {
        if (const auto* stream = objectAs<PDFStream>(entry.second.get())) {
            streams.emplace_back(stream->getContent(), stream->bytes().size());
        }
    }
    EXPECT_THAT(streams, testing::UnorderedElementsAre(sampleContents, sampleMetadata));
}
