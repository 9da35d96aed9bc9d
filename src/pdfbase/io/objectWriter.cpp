// The order of the steps matters. A string is encrypted after the byte order of its UTF-16 was changed, and
// before characters are escaped. A stream is compressed, then encrypted, and only then is its /Length known.

#include "pdfbase/io/objectWriter.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <iterator>
#include <sstream>
#include <string>
#include <vector>

#include "pdfbase/codecs/filterChain.h"
#include "pdfbase/io/objectParser.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/failure.h"
#include "pdfbase/object/numberText.h"
#include "pdfbase/object/originObject.h"
#include "pdfbase/object/stream.h"
#include "pdfbase/security/contentSecurity.h"
#include "pdfbase/syntax/characterClass.h"
#include "pdfbase/syntax/stringText.h"
#include "platform/hexText.h"

namespace PDF_Base {

ReferenceNumbers::~ReferenceNumbers() = default;

std::optional<IndirectObj> SameNumbers::numberOf(const PDFIndirect& reference) const {
    return reference.getReference();
}

namespace {

// Takes the content of a literal string, and replaces each escape by the byte that it stands for.
std::string withoutEscapes(std::string_view escaped) {
    const std::string text = "(" + std::string(escaped) + ")";
    ByteCursor cursor(text);
    const auto string = readFileObject(cursor, nullptr);
    return std::string(static_cast<PDFString&>(*string).bytes());
}

// Exchanges the two bytes of each unit of little-endian UTF-16.
std::string toBigEndian(std::string_view bytes) {
    std::string swapped(bytes);
    for (std::size_t i = 0; i + 1 < swapped.size(); i += 2) {
        std::swap(swapped[i], swapped[i + 1]);
    }
    return swapped;
}

bool isCrypt(PDFObject* filter) {
    const auto* const name = followed<PDFName>(filter);
    return name && name->text() == "/Crypt";
}

// A copy of a stream's parameters without its /Crypt filters and their decode parameters. Null when the
// stream has no /Crypt filter.
PDFSmartPtr<PDFDictionary> withoutCryptFilters(PDFDictionary& parameters) {
    PDFObject* const filter = followed(parameters.getValueOf("/Filter"));
    PDFSmartPtr<PDFDictionary> copy;
    if (isCrypt(filter)) {
        copy = parameters.clone(true).get();
        copy->remove("/Filter");
        copy->remove("/DecodeParms");
    }
    const auto* const filters = objectAs<PDFObjectArray>(filter);
    if (!filters || std::none_of(filters->elements.begin(), filters->elements.end(),
                                 [](const auto& element) { return isCrypt(element.get()); })) {
        return copy;
    }
    const auto* const all = followed<PDFObjectArray>(parameters.getValueOf("/DecodeParms"));
    const auto keptFilters = makeObject<PDFObjectArray>();
    const auto keptParameters = makeObject<PDFObjectArray>();
    for (std::size_t i = 0; i < filters->elements.size(); ++i) {
        if (isCrypt(filters->elements[i].get())) {
            continue;
        }
        keptFilters->elements.push_back(filters->elements[i]);
        keptParameters->elements.push_back(all && i < all->elements.size() ? all->elements[i]
                                                                           : makeObject<PDFNull>());
    }
    copy = parameters.clone(true).get();
    copy->put("/Filter", keptFilters->clone(true));
    if (all) {
        copy->put("/DecodeParms", keptParameters->clone(true));
    }
    return copy;
}

}  // namespace

PDFSmartPtr<PDFObjectArray> withoutMissingParts(const PDFObjectArray& contents,
                                                const ReferenceNumbers& numbers) {
    const auto isMissing = [&numbers](const auto& element) {
        const auto* const reference = objectAs<PDFIndirect>(element.get());
        return !isPresent(element.get()) || (reference && !numbers.numberOf(*reference));
    };
    if (std::ranges::none_of(contents.elements, isMissing)) {
        return nullptr;
    }
    auto found = makeObject<PDFObjectArray>();
    std::ranges::remove_copy_if(contents.elements, std::back_inserter(found->elements), isMissing);
    return found;
}

PDFWriter::PDFWriter(std::ostream& output, const ReferenceNumbers& numbers, const OutputSecurity& security,
                     StreamForm form)
    : buffer_(form.onlyMeasures ? nullptr : &output),
      stream_(&buffer_),
      numbers_(numbers),
      security_(security),
      form_(form) {}

void PDFWriter::put(std::int64_t number) {
    std::array<char, 24> text;
    const auto end = std::to_chars(text.begin(), text.end(), number).ptr;
    put(std::string_view(text.data(), static_cast<std::size_t>(end - text.data())));
}

void PDFWriter::writeIndirect(const IndirectObj& reference, PDFObject& object, std::string_view lastLineEnd) {
    const auto known = written_.find(reference.number);
    if (known != written_.end() && known->second.generation >= reference.generation) {
        return;
    }
    written_[reference.number] = {reference.generation, position()};
    put(std::int64_t{reference.number});
    put(" ");
    put(std::int64_t{reference.generation});
    put(" obj\n");
    const auto* const stream = objectAs<PDFStream>(&object);
    // Cross-reference streams aren't encrypted, because they are read before the key is known.
    if (!stream || !stream->getParam() || !stream->getParam()->isType(PDFName("/XRef"))) {
        current_ = reference;
    }
    writeObject(&object);
    current_.reset();
    put(lastLineEnd);
    put("endobj\n");
}

void PDFWriter::writeCopy(const IndirectObj& reference, PDFObject& object) {
    isCopy_ = true;
    writeIndirect(reference, object);
    isCopy_ = false;
}

PDFWriter& PDFWriter::writeObject(PDFObject* object) {
    if (const PDFNumeric* const number = numberIn(object)) {
        put(numberText(*number));
        put(" ");
    } else if (const auto* const name = objectAs<PDFName>(object)) {
        writeName(*name);
    } else if (const auto* const reference = objectAs<PDFIndirect>(object)) {
        const auto written = numbers_.numberOf(*reference);
        if (!written) {
            put("null ");
            return *this;
        }
        put(std::int64_t{written->number});
        put(" ");
        put(std::int64_t{written->generation});
        put(" R ");
    } else if (auto* const dictionary = objectAs<PDFDictionary>(object)) {
        dictionary->doWrite(this);
    } else if (const auto* const array = objectAs<PDFObjectArray>(object)) {
        writeArray(*array);
    } else if (const auto* const string = objectAs<PDFString>(object)) {
        writeString(*string);
    } else if (const auto* const boolean = objectAs<PDFBoolean>(object)) {
        put(boolean->getValue() ? "true " : "false ");
    } else if (objectAs<PDFNull>(object)) {
        put("null ");
    } else if (auto* const stream = objectAs<PDFStream>(object)) {
        writeStream(*stream);
    } else if (const auto* const origin = objectAs<PDFOriginObj>(object)) {
        put(origin->view());
        put(" ");
    } else if (const auto* const integers = objectAs<PDFArray<long>>(object)) {
        put("[ ");
        for (const long element : integers->elements) {
            put(std::int64_t{element});
            put(" ");
        }
        put("] ");
    } else if (const auto* const reals = objectAs<PDFArray<float>>(object)) {
        put("[ ");
        for (const float element : reals->elements) {
            put(numberText(element));
            put(" ");
        }
        put("] ");
    }
    return *this;
}

void PDFWriter::writeArray(const PDFObjectArray& array) {
    put(isCopy_ ? "[" : "[ ");
    for (const auto& element : array.elements) {
        element ? writeObject(element.get()) : writeObject(makeObject<PDFNull>().get());
    }
    put("] ");
}

PDFWriter& PDFWriter::writeName(const PDFName& name) {
    std::string_view text = name.text();
    text.remove_prefix(text.starts_with('/') ? 1 : 0);
    put("/");
    for (const char character : text) {
        const auto byte = static_cast<unsigned char>(character);
        if (byte > 0x20 && byte < 0x7F && !isDelimiter(byte)) {
            buffer_.sputc(character);
        } else {
            std::string escape = "#";
            quillmark::appendHex(escape, byte, quillmark::HexCase::upper);
            put(escape);
        }
    }
    put(" ");
    return *this;
}

// This function stands here because the library's code for objects knows nothing of the writer.
bool PDFDictionary::output(PDFWriter* writer) {
    writer->writeEntries(*this);
    return true;
}

void PDFWriter::writeEntries(const PDFDictionary& dictionary, std::int64_t length) {
    const bool isSignature = dictionary.getValueOf("/ByteRange") != nullptr;
    put("<<");
    for (const auto& [name, value] : dictionary.entries()) {
        if (length >= 0 && name == "/Length") {
            continue;
        }
        writeName(name);
        // A signature is made after everything else, so its value is never encrypted.
        const auto current = current_;
        if (isSignature && name == "/Contents") {
            current_.reset();
        }
        const auto* const parts = name == "/Contents" ? objectAs<PDFObjectArray>(value.get()) : nullptr;
        const auto found = parts ? withoutMissingParts(*parts, numbers_) : nullptr;
        writeObject(found ? found.get() : value.get());
        current_ = current;
    }
    if (length >= 0) {
        put("/Length ");
        put(length);
        put(" ");
    }
    put(">>");
}

bool PDFWriter::isEncrypted(const PDFDictionary* streamParameters) const {
    return current_ && security_.methodFor(*current_, streamParameters) != ENCRYPT_NONE;
}

void PDFWriter::writeString(const PDFString& string) {
    const bool isStoredHexadecimal = string.getStringType();
    // A hexadecimal string has a fixed length. The length of a literal string depends on which of the
    // encrypted bytes need escapes.
    const bool isHexadecimal = isStoredHexadecimal || (form_.hasFixedLengths && isEncrypted(nullptr));
    std::string_view bytes = string.bytes();
    std::string changed;
    const bool hasEscapes = string.isNoEdit() && !isStoredHexadecimal;
    if (hasEscapes && !isEncrypted(nullptr)) {
        put("(");
        put(bytes);
        put(")");
        return;
    }
    if (hasEscapes) {
        bytes = changed = withoutEscapes(bytes);
    }
    if (bytes.starts_with("\xFF\xFE") && !string.IsWriteNotToBigEndian()) {
        bytes = changed = toBigEndian(bytes);
    }
    if (isEncrypted(nullptr)) {
        bytes = changed = security_.encrypt(*current_, bytes);
    }
    put(isHexadecimal ? hexadecimalString(bytes) : literalString(bytes));
}

void PDFWriter::writeStream(PDFStream& stream) {
    PDFSmartPtr<PDFDictionary> parameters(stream.getParam());
    if (!parameters) {
        parameters = makeObject<PDFDictionary>();
    }
    std::optional<std::vector<std::uint8_t>> encoded;
    const bool hasFilter = isPresent(followed(parameters->getValueOf("/Filter")));
    if (hasFilter
            ? stream.isDecodedStream()
            : form_.compress && (form_.compressTyped || (!isCopy_ && !parameters->getValueOf("/Type")))) {
        encoded = packWithFlate(stream.bytes());
        if (!encoded) {
            throw Failure(Failure::WRITING, "A stream can't be packed");
        }
        parameters = parameters->clone(true).get();
        parameters->remove("/DecodeParms");
        parameters->setValue("/Filter", "/FlateDecode", true);
    } else if (hasFilter && (form_.dropCryptFilters || isCopy_)) {
        if (const auto plain = withoutCryptFilters(*parameters)) {
            parameters = plain;
        }
    }

    // Contents that are encrypted with AES stand between single line feeds.
    std::string_view lineEnd = isCopy_ ? "\n" : "\r\n";
    const B_EncryptType method = current_ ? security_.methodFor(*current_, parameters.get()) : ENCRYPT_NONE;
    if (method == ENCRYPT_AES) {
        lineEnd = "\n";
    }
    const auto begin = [&](std::int64_t length) {
        writeEntries(*parameters, length);
        put("stream");
        put(lineEnd);
    };
    if (form_.onlyMeasures) {
        const std::int64_t plain = encoded               ? static_cast<std::int64_t>(encoded->size())
                                   : stream.isDeferred() ? stream.getLength()
                                                         : static_cast<std::int64_t>(stream.bytes().size());
        const std::int64_t length = encryptedLength(method, plain);
        begin(length);
        buffer_.skip(length);
    } else if (!encoded && method == ENCRYPT_NONE && stream.isDeferred() && !stream.isModified()) {
        begin(stream.getLength());
        if (stream.copyContentTo(stream_) != stream.getLength()) {
            throw Failure(Failure::WRITING,
                          "A stream can't be copied: its source lost bytes, or the output is full");
        }
    } else {
        const std::span<const std::uint8_t> content = encoded ? *encoded : stream.bytes();
        std::string_view bytes(reinterpret_cast<const char*>(content.data()), content.size());
        std::string encrypted;
        if (method != ENCRYPT_NONE) {
            bytes = encrypted = security_.encrypt(*current_, bytes, parameters.get());
        }
        begin(static_cast<std::int64_t>(bytes.size()));
        put(bytes);
    }
    put(lineEnd);
    put("endstream");
}

std::size_t textLength(PDFObject& object) {
    const SameNumbers numbers;
    const OutputSecurity plain;
    std::ostringstream unused;
    PDFWriter counter(unused, numbers, plain, {.onlyMeasures = true});
    counter.writeObject(&object);
    return static_cast<std::size_t>(counter.position());
}

}  // namespace PDF_Base
