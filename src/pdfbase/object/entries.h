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

// What files hold in their dictionaries and arrays, read and written as plain values. Any value may be a
// reference, and any may be missing or of another kind than expected: all of that is looked after here, and a
// null dictionary has no entries. References are followed through `document`, without one through the
// document that they were read from.
namespace PDF_Base {

// The object that a value stands for: its target for a reference, else itself. Borrowed. Null when there is
// none; a PDFNull is handed out like any object.
PDFCORE_EXPORT PDFObject* followed(PDFObject* value, PDFDocument* document = nullptr);

template <class T>
T* followed(PDFObject* value, PDFDocument* document = nullptr) {
    return objectAs<T>(followed(value, document));
}

// The same for an entry. A value held directly gets the dictionary as its parent, so that changes in it are
// saved.
PDFCORE_EXPORT PDFObject* entry(PDFDictionary* dictionary, const PDFName& key,
                                PDFDocument* document = nullptr);

// entry<PDFStream>(page, "/Contents", document): null for an object of another kind.
template <class T>
T* entry(PDFDictionary* dictionary, const PDFName& key, PDFDocument* document = nullptr) {
    return objectAs<T>(entry(dictionary, key, document));
}

// The same for one that has to be there: a new one is put into the dictionary when it is missing.
template <class T = PDFDictionary>
T& neededEntry(PDFDictionary& dictionary, const PDFName& key, PDFDocument* document) {
    if (!entry<T>(&dictionary, key, document)) {
        dictionary.put(key, new T);
    }
    return *entry<T>(&dictionary, key, document);
}

PDFCORE_EXPORT std::optional<double> numberOf(PDFDictionary* dictionary, const PDFName& key,
                                              PDFDocument* document = nullptr);
// A real is cut towards zero.
PDFCORE_EXPORT std::optional<std::int64_t> integerOf(PDFDictionary* dictionary, const PDFName& key,
                                                     PDFDocument* document = nullptr);
// With its slash.
PDFCORE_EXPORT std::optional<std::string> nameOf(PDFDictionary* dictionary, const PDFName& key,
                                                 PDFDocument* document = nullptr);
// A text for people, in either encoding of strings. Bytes: entry<PDFString>()->bytes().
PDFCORE_EXPORT std::optional<std::u16string> textOf(PDFDictionary* dictionary, const PDFName& key,
                                                    PDFDocument* document = nullptr);
// An array of nothing but numbers, of any length.
PDFCORE_EXPORT std::optional<std::vector<float>> numbersOf(PDFDictionary* dictionary, const PDFName& key,
                                                           PDFDocument* document = nullptr);
PDFCORE_EXPORT std::optional<std::vector<float>> numbersIn(PDFObject* array, PDFDocument* document = nullptr);
// As many as there are, up to the first that is no number; gives how many. The others keep their value.
PDFCORE_EXPORT std::size_t readNumbers(PDFObject* array, std::span<float* const> numbers,
                                       PDFDocument* document = nullptr);

// These edit: the next save knows of it.
PDFCORE_EXPORT void putName(PDFDictionary& dictionary, const PDFName& key, std::string_view nameWithSlash);
PDFCORE_EXPORT void putText(PDFDictionary& dictionary, const PDFName& key, std::u16string_view text);
// Bytes as they are: ASCII text, dates, identifiers.
PDFCORE_EXPORT void putText(PDFDictionary& dictionary, const PDFName& key, std::string_view bytes);
PDFCORE_EXPORT void putNumbers(PDFDictionary& dictionary, const PDFName& key, std::span<const float> numbers);
inline void putNumbers(PDFDictionary& dictionary, const PDFName& key, std::initializer_list<float> numbers) {
    putNumbers(dictionary, key, std::span(numbers.begin(), numbers.size()));
}

}  // namespace PDF_Base
