/*
 * Writes parsed PDF objects as JSON in the layout of qpdf's output, so that the two can be
 * compared as plain text. objectsJson() takes the object keys from qpdf's text, parses each object
 * from the document and hands it to streamJson() or objectJson(). objectsIn() cuts the same
 * section out of qpdf's text and drops the spacing. Both results keep qpdf's object order and have
 * a comma after each object.
 */
#include "objectJson.h"

#include <openssl/evp.h>

#include <algorithm>
#include <sstream>

#include "pdfbase/object/numberText.h"
#include "pdfbase/object/stream.h"
#include "platform/hexText.h"

using namespace PDF_Base;

namespace {

// Escapes only the quote and the backslash; other characters pass through unchanged.
std::string quoted(const std::string& text) {
    std::string result = "\"";
    for (const char c : text) {
        result += c == '"' || c == '\\' ? "\\" : "";
        result += c;
    }
    return result + "\"";
}

std::string stringJson(std::string_view bytes) {
    // Printable ASCII becomes "u:" text, and one byte outside that range turns the whole string
    // into hex: A and a line feed give "b:410a". An empty string counts as text and gives "u:".
    if (std::all_of(bytes.begin(), bytes.end(), [](char c) { return c >= ' ' && c <= '~'; })) {
        return quoted("u:" + std::string(bytes));
    }
    std::string result = "\"b:";
    for (const char c : bytes) {
        quillmark::appendHex(result, static_cast<unsigned char>(c), quillmark::HexCase::lower);
    }
    return result + "\"";
}

std::string streamJson(const PDFStream& stream) {
    const auto bytes = stream.bytes();
    // Base64 needs four characters for every three bytes begun, and EVP_EncodeBlock adds a
    // terminating zero. Five bytes need 8 + 1, and the returned length of 8 then cuts off the
    // zero.
    std::string data(4 * ((bytes.size() + 2) / 3) + 1, '\0');
    data.resize(static_cast<std::size_t>(EVP_EncodeBlock(reinterpret_cast<unsigned char*>(data.data()),
                                                         bytes.data(), static_cast<int>(bytes.size()))));
    // The length is left out, because the data shows it.
    const auto parameters = stream.getParam()->clone(true);
    // Removing the entry from a clone leaves the document's own dictionary intact.
    objectAs<PDFDictionary>(parameters.get())->remove("/Length");
    return "{\"stream\":{\"data\":\"" + data + "\",\"dict\":" + objectJson(parameters.get()) + "}}";
}

}  // namespace

std::string objectJson(PDFObject* object) {
    if (const auto* string = objectAs<PDFString>(object)) {
        return stringJson(string->bytes());
    }
    if (const auto* name = objectAs<PDFName>(object)) {
        return quoted(name->text());
    }
    if (const auto* boolean = objectAs<PDFBoolean>(object)) {
        return boolean->getValue() ? "true" : "false";
    }
    if (const PDFNumeric* number = numberIn(object)) {
        return numberText(*number);
    }
    // A reference is written as text such as "12 0 R" and not followed, so objects that refer to
    // each other cause no endless recursion.
    if (const auto* reference = objectAs<PDFIndirect>(object)) {
        return "\"" + std::to_string(reference->getNumber()) + " " +
               std::to_string(reference->getGeneration()) + " R\"";
    }
    std::string inner;
    if (const auto* array = objectAs<PDFObjectArray>(object)) {
        for (const auto& element : array->elements) {
            inner += (inner.empty() ? "" : ",") + objectJson(element.get());
        }
        return "[" + inner + "]";
    }
    if (const auto* dictionary = objectAs<PDFDictionary>(object)) {
        for (const auto& [key, value] : dictionary->entries()) {
            // A null entry means the same as a missing one in a PDF dictionary, so it is left out.
            // Arrays keep their nulls, since dropping one would shift the later elements.
            if (!value->isA(OBJ_NULL)) {
                inner += (inner.empty() ? "" : ",") + quoted(key) + ":" + objectJson(value.get());
            }
        }
        return "{" + inner + "}";
    }
    return "null";
}

std::string objectsJson(PDFDocument& document, const std::string& qpdfOutput) {
    const std::string mark = "\"obj:";  // the start of a key such as "obj:12 0 R"
    std::string result;
    for (std::size_t at = qpdfOutput.find(mark); at != std::string::npos;
         at = qpdfOutput.find(mark, at + 1)) {
        // The text after the mark starts like 12 0 R, so two extractions give number and
        // generation.
        std::istringstream key(qpdfOutput.substr(at + mark.size(), 40));
        unsigned number = 0;
        unsigned generation = 0;
        key >> number >> generation;
        PDFIndirect reference(number, generation, nullptr);
        PDFObject* const object = document.parseIndirectObj(&reference);
        const auto* stream = objectAs<PDFStream>(object);
        // The search for the colon begins after the mark, which has a colon of its own, so the
        // whole key up to its closing colon is copied.
        result += qpdfOutput.substr(at, qpdfOutput.find(':', at + mark.size()) - at + 1) +
                  (stream ? streamJson(*stream) : "{\"value\":" + objectJson(object) + "}") + ",";
    }
    return result;
}

std::string objectsIn(const std::string& qpdfOutput) {
    // Without any object key the start is the end of the text, and the result is empty.
    const std::size_t start = std::min(qpdfOutput.find("\"obj:"), qpdfOutput.size());
    std::string result;
    bool inText = false;
    for (std::size_t at = start; at < qpdfOutput.size(); ++at) {
        const char c = qpdfOutput[at];
        // Stopping here leaves the comma after the last object in place, matching the one
        // objectsJson() adds.
        if (!inText && qpdfOutput.compare(at, 10, "\"trailer\":") == 0) {
            break;
        }
        // An escaped character is copied together with its backslash, so an escaped quote does not
        // end the string.
        if (inText && c == '\\') {
            result += c;
            result += qpdfOutput[++at];
            continue;
        }
        // Each unescaped quote flips the state. Spaces inside strings are kept, as they belong to
        // the value.
        inText = inText != (c == '"');
        if (inText || (c != ' ' && c != '\n')) {
            result += c;
        }
    }
    return result;
}
