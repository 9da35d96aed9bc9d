#pragma once

#include <cstddef>
#include <cstdint>
#include <initializer_list>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "pdfbase/object/array.h"
#include "pdfbase/object/dictionary.h"
#include "pdfbase/object/reference.h"

// These functions read and write the entries of dictionaries and the elements of arrays as plain C++ values.
// When a value is a reference, the functions that read use the object that the reference names. They return
// nothing for a value that is missing or of another kind. A null dictionary counts as empty. A reference is
// looked up in the document that it names. `document` is for references that name none.
namespace PDF_Base {

// Returns the object that a reference names, and any other value itself. Returns null when there is no such
// object. A PDFNull is returned like any other object. The caller doesn't own the result.
PDFCORE_EXPORT PDFObject* followed(PDFObject* value, PDFDocument* document = nullptr);

template <class T>
T* followed(PDFObject* value, PDFDocument* document = nullptr) {
    return objectAs<T>(followed(value, document));
}

// Returns the value of an entry. For a reference, returns the object that it names. A value that isn't a
// reference gets the dictionary as its parent, so that changes in it are saved.
PDFCORE_EXPORT PDFObject* entry(PDFDictionary* dictionary, const PDFName& key,
                                PDFDocument* document = nullptr);

// Returns null for an object of another kind. Example: entry<PDFStream>(page, "/Contents", document).
template <class T>
T* entry(PDFDictionary* dictionary, const PDFName& key, PDFDocument* document = nullptr) {
    return objectAs<T>(entry(dictionary, key, document));
}

// Like entry(), but always returns an object. When the entry is missing or of another kind, a new object
// takes its place.
template <class T = PDFDictionary>
T& neededEntry(PDFDictionary& dictionary, const PDFName& key, PDFDocument* document) {
    if (!entry<T>(&dictionary, key, document)) {
        dictionary.put(key, new T);
    }
    return *entry<T>(&dictionary, key, document);
}

PDFCORE_EXPORT std::optional<double> numberOf(PDFDictionary* dictionary, const PDFName& key,
                                              PDFDocument* document = nullptr);
// The fraction of a real number is cut off.
PDFCORE_EXPORT std::optional<std::int64_t> integerOf(PDFDictionary* dictionary, const PDFName& key,
                                                     PDFDocument* document = nullptr);
// The name comes with its slash.
PDFCORE_EXPORT std::optional<std::string> nameOf(PDFDictionary* dictionary, const PDFName& key,
                                                 PDFDocument* document = nullptr);
// A text for people, whichever encoding the string has. For plain bytes use entry<PDFString>()->bytes().
PDFCORE_EXPORT std::optional<std::u16string> textOf(PDFDictionary* dictionary, const PDFName& key,
                                                    PDFDocument* document = nullptr);
// The numbers of an array of any length. Returns nothing when there is no array, or when it also holds other
// values.
PDFCORE_EXPORT std::optional<std::vector<float>> numbersOf(PDFDictionary* dictionary, const PDFName& key,
                                                           PDFDocument* document = nullptr);
PDFCORE_EXPORT std::optional<std::vector<float>> numbersIn(PDFObject* array, PDFDocument* document = nullptr);
// Reads the elements of a PDFObjectArray into the variables at `numbers`, up to the first element that isn't
// a number. Returns how many variables got a number. The other variables keep their values.
PDFCORE_EXPORT std::size_t readNumbers(PDFObject* array, std::span<float* const> numbers,
                                       PDFDocument* document = nullptr);

// The put functions mark the dictionary as modified, so that the next save writes the change.
PDFCORE_EXPORT void putName(PDFDictionary& dictionary, const PDFName& key, std::string_view nameWithSlash);
PDFCORE_EXPORT void putText(PDFDictionary& dictionary, const PDFName& key, std::u16string_view text);
// Stores the bytes as they are. This is for ASCII text, dates and identifiers.
PDFCORE_EXPORT void putText(PDFDictionary& dictionary, const PDFName& key, std::string_view bytes);
PDFCORE_EXPORT void putNumbers(PDFDictionary& dictionary, const PDFName& key, std::span<const float> numbers);
inline void putNumbers(PDFDictionary& dictionary, const PDFName& key, std::initializer_list<float> numbers) {
    putNumbers(dictionary, key, std::span(numbers.begin(), numbers.size()));
}

}  // namespace PDF_Base
