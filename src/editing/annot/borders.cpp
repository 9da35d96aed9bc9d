#include "editing/annot/borders.h"

#include <algorithm>
#include <iterator>

#include "pdfbase/document/documentVersion.h"
#include "pdfbase/object/entries.h"

namespace PDF_Base {

using namespace PdfCommon;

namespace {

constexpr const char* styleNames[] = {"/S", "/D", "/B", "/I", "/U"};  // in the order of BorderStyle

constexpr std::size_t mostDashesRead = 256;
// Further dashes are left out without an error. Callers rely on it.
constexpr std::size_t mostDashesWritten = 10;

constexpr unsigned borderBits = AnnotBaseData::BORDER_DICTIONARY | AnnotBaseData::BORDER_ARRAY;

// The lengths of the dashes, up to the first element that isn't a number.
std::vector<float> dashesIn(PDFObject* value, PDFDocument* document) {
    std::vector<float> dashes;
    const auto* const array = followed<PDFObjectArray>(value, document);
    for (std::size_t i = 0; array && i < std::min(array->elements.size(), mostDashesRead); ++i) {
        const auto* const number = numberIn(followed(array->elements[i].get(), document));
        if (!number) {
            break;
        }
        dashes.push_back(number->getReal());
    }
    return dashes;
}

std::span<const float> writtenDashes(const AnnotBaseData& data) {
    return std::span(data.dashValues).first(std::min(data.dashValues.size(), mostDashesWritten));
}

void readDictionary(PDFDictionary& border, PDFDocument* document, AnnotBaseData& data) {
    if (const auto style = nameOf(&border, "/S", document)) {
        const auto* const known = std::find(std::begin(styleNames), std::end(styleNames), *style);
        data.borderStyle = known == std::end(styleNames)
                               ? BORDER_STYLE_SOLID
                               : static_cast<std::int32_t>(known - std::begin(styleNames));
    }
    data.borderWidth = static_cast<float>(numberOf(&border, "/W", document).value_or(data.borderWidth));
    data.dashValues = dashesIn(border.getValueOf("/D"), document);
    if (!data.dashValues.empty()) {
        data.borderStyle = BORDER_STYLE_DASHED;
    }
    if (data.borderStyle != BORDER_STYLE_NONE || data.borderWidth != 0) {
        data.mask |= AnnotBaseData::BORDER_DICTIONARY;
    }
}

void readArray(const PDFObjectArray& border, PDFDocument* document, AnnotBaseData& data) {
    data.mask |= AnnotBaseData::BORDER_ARRAY;
    constexpr std::size_t width = 2;
    constexpr std::size_t dashes = 3;
    if (border.elements.size() > width) {
        if (const auto* const number = numberIn(followed(border.elements[width].get(), document))) {
            data.borderWidth = number->getReal();
        }
        data.borderStyle = BORDER_STYLE_SOLID;
    }
    if (border.elements.size() == dashes + 1) {
        data.dashValues = dashesIn(border.elements[dashes].get(), document);
        const bool isArray = followed<PDFObjectArray>(border.elements[dashes].get(), document) != nullptr;
        data.borderStyle = isArray ? BORDER_STYLE_DASHED : BORDER_STYLE_SOLID;
    }
}

void writeDictionary(PDFAnnotation& annotation, const AnnotBaseData& data) {
    PDFDictionary* before = nullptr;
    annotation.getBS(before);
    const PDFSmartPtr<PDFDictionary> border(before ? before->clone(true).get()
                                                   : new PDFDictionary("/Border"));
    const bool hasName = data.borderStyle >= BORDER_STYLE_SOLID && data.borderStyle <= BORDER_STYLE_UNDERLINE;
    border->put("/S", hasName ? new PDFName(styleNames[data.borderStyle]) : nullptr);
    // Without a width, viewers draw a line of 1 point. So a solid border of width 0 is seen, and only the
    // style "none" hides it. Callers rely on it.
    const bool isNone = data.borderStyle == BORDER_STYLE_NONE && data.borderWidth == 0;
    border->put("/W", data.borderWidth > 0 || isNone ? new PDFNumeric(data.borderWidth) : nullptr);
    border->remove("/D");
    if (data.borderStyle == BORDER_STYLE_DASHED && !data.dashValues.empty()) {
        putNumbers(*border, "/D", writtenDashes(data));
    }
    annotation.setBS(*border);
}

void writeArray(PDFAnnotation& annotation, const AnnotBaseData& data) {
    const auto border = makeObject<PDFObjectArray>();
    for (const float number : {0.0F, 0.0F, data.borderWidth}) {
        storeIn(*border, new PDFNumeric(number));
    }
    PDFDocument* const document = annotation.getDoc();
    if (!data.dashValues.empty() && document && outputVersion(*document) >= PdfVersion::V1_1) {
        const auto dashes = makeObject<PDFObjectArray>();
        for (const float dash : writtenDashes(data)) {
            storeIn(*dashes, new PDFNumeric(dash));
        }
        storeIn(*border, dashes.get());
    }
    annotation.setBorder(border);
}

}  // namespace

void readBorder(const PDFAnnotation& annotation, AnnotBaseData& data) {
    PDFDictionary* dictionary = nullptr;
    annotation.getBS(dictionary);
    PDFSmartPtr<PDFObjectArray> array;
    annotation.getBorder(array);
    if (dictionary) {
        readDictionary(*dictionary, annotation.getDoc(), data);
    } else if (array) {
        readArray(*array, annotation.getDoc(), data);
    }
}

void writeBorder(PDFAnnotation& annotation, const AnnotBaseData& wanted) {
    AnnotBaseData data = wanted;
    if (data.borderStyle == BORDER_STYLE_DASHED) {
        data.mask |= AnnotBaseData::BORDER_ARRAY;  // older viewers know only the array
    }
    const bool isNone = data.borderStyle == BORDER_STYLE_NONE && data.borderWidth == 0;
    if (isNone || (data.mask & AnnotBaseData::BORDER_DICTIONARY)) {
        writeDictionary(annotation, data);
    } else {
        annotation.getAnnotDictionary()->remove("/BS");
    }
    if (data.mask & AnnotBaseData::BORDER_ARRAY) {
        writeArray(annotation, data);
    } else {
        annotation.getAnnotDictionary()->remove("/Border");
    }
}

bool hasSameBorder(const AnnotBaseData& one, const AnnotBaseData& other) {
    const std::uint32_t given = one.mask & borderBits;
    return given == (other.mask & borderBits) &&
           (given == 0 || (one.borderStyle == other.borderStyle && one.borderWidth == other.borderWidth &&
                           one.dashValues == other.dashValues));
}

}  // namespace PDF_Base
