#include "pdfbase/object/entries.h"

#include <algorithm>

namespace PDF_Base {

PDFObject* followed(PDFObject* value, PDFDocument* document) {
    constexpr int mostReferences = 32;
    for (int count = 0; auto* const reference = objectAs<PDFIndirect>(value); ++count) {
        PDFDocument* const holder = reference->getDoc() ? reference->getDoc() : document;
        if (!holder || count == mostReferences) {
            return nullptr;
        }
        value = reference->parse(holder);
    }
    return value;
}

PDFObject* entry(PDFDictionary* dictionary, const PDFName& key, PDFDocument* document) {
    PDFObject* const value = dictionary ? dictionary->getValueOf(key) : nullptr;
    if (value && !value->isA(OBJ_INDIRECT)) {
        value->setParent(dictionary);
    }
    return followed(value, document);
}

std::optional<double> numberOf(PDFDictionary* dictionary, const PDFName& key, PDFDocument* document) {
    const PDFNumeric* const number = numberIn(entry(dictionary, key, document));
    if (!number) {
        return std::nullopt;
    }
    return number->isA(OBJ_INTEGER) ? static_cast<double>(number->getInt()) : number->getReal();
}

std::optional<std::int64_t> integerOf(PDFDictionary* dictionary, const PDFName& key, PDFDocument* document) {
    const PDFNumeric* const number = numberIn(entry(dictionary, key, document));
    return number ? std::optional<std::int64_t>(number->getInt()) : std::nullopt;
}

std::optional<std::string> nameOf(PDFDictionary* dictionary, const PDFName& key, PDFDocument* document) {
    const auto* const name = entry<PDFName>(dictionary, key, document);
    return name ? std::optional(name->text()) : std::nullopt;
}

std::optional<std::u16string> textOf(PDFDictionary* dictionary, const PDFName& key, PDFDocument* document) {
    const auto* const text = entry<PDFString>(dictionary, key, document);
    return text ? std::optional(text->text()) : std::nullopt;
}

std::optional<std::vector<float>> numbersOf(PDFDictionary* dictionary, const PDFName& key,
                                            PDFDocument* document) {
    return numbersIn(entry(dictionary, key, document), document);
}

std::optional<std::vector<float>> numbersIn(PDFObject* array, PDFDocument* document) {
    PDFObject* const value = followed(array, document);
    if (const auto* const reals = objectAs<PDFArray<float>>(value)) {
        return reals->elements;
    }
    if (const auto* const integers = objectAs<PDFArray<long>>(value)) {
        return std::vector<float>(integers->elements.begin(), integers->elements.end());
    }
    const auto* const objects = objectAs<PDFObjectArray>(value);
    if (!objects) {
        return std::nullopt;
    }
    std::vector<float> numbers;
    for (const auto& element : objects->elements) {
        const PDFNumeric* const number = numberIn(followed(element.get(), document));
        if (!number) {
            return std::nullopt;
        }
        numbers.push_back(number->getReal());
    }
    return numbers;
}

std::size_t readNumbers(PDFObject* array, std::span<float* const> numbers, PDFDocument* document) {
    const auto* const objects = followed<PDFObjectArray>(array, document);
    const std::size_t most = objects ? std::min(numbers.size(), objects->elements.size()) : 0;
    for (std::size_t index = 0; index < most; ++index) {
        const PDFNumeric* const number = numberIn(followed(objects->elements[index].get(), document));
        if (!number) {
            return index;
        }
        *numbers[index] = number->getReal();
    }
    return most;
}

void putName(PDFDictionary& dictionary, const PDFName& key, std::string_view nameWithSlash) {
    dictionary.put(key, new PDFName(std::string(nameWithSlash)));
}

void putText(PDFDictionary& dictionary, const PDFName& key, std::u16string_view text) {
    dictionary.put(key, new PDFString(text));
}

void putText(PDFDictionary& dictionary, const PDFName& key, std::string_view bytes) {
    dictionary.put(key, new PDFString(bytes));
}

void putNumbers(PDFDictionary& dictionary, const PDFName& key, std::span<const float> numbers) {
    const auto array = makeObject<PDFObjectArray>();
    for (const float number : numbers) {
        storeIn(*array, new PDFNumeric(number));
    }
    dictionary.put(key, array);
}

}  // namespace PDF_Base
