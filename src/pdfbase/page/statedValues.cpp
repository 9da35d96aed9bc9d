#include "pdfbase/page/statedValues.h"

#include <algorithm>
#include <cstddef>
#include <string>
#include <string_view>

#include "pdfbase/codecs/filterEngine.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/stream.h"

namespace PDF_Base {

enum class StatedValues::Kind {
    FLAG,
    WHOLE,
    NUMBER,
    FACTOR,  // not 0
    TURN,    // by a quarter
    NAME,
    DICTIONARY,
    STREAM,
    NUMBERS,
    BOX,
    MATRIX,
    CODES,
    MASK,
};

namespace {

using Kind = StatedValues::Kind;

constexpr struct {
    std::string_view key;
    Kind kind;
} kinds[] = {
    {"/AP", Kind::DICTIONARY},   {"/AS", Kind::NAME},           {"/BBox", Kind::BOX},
    {"/BaseFont", Kind::NAME},   {"/BC", Kind::NUMBERS},        {"/BitsPerComponent", Kind::WHOLE},
    {"/CA", Kind::NUMBER},       {"/CropBox", Kind::BOX},       {"/Decode", Kind::NUMBERS},
    {"/FirstChar", Kind::WHOLE}, {"/FontMatrix", Kind::MATRIX}, {"/G", Kind::STREAM},
    {"/Height", Kind::WHOLE},    {"/ImageMask", Kind::FLAG},    {"/Interpolate", Kind::FLAG},
    {"/LastChar", Kind::WHOLE},  {"/Mask", Kind::MASK},         {"/Matrix", Kind::MATRIX},
    {"/MediaBox", Kind::BOX},    {"/PaintType", Kind::WHOLE},   {"/PatternType", Kind::WHOLE},
    {"/Rect", Kind::BOX},        {"/Rotate", Kind::TURN},       {"/S", Kind::NAME},
    {"/Subtype", Kind::NAME},    {"/TilingType", Kind::WHOLE},  {"/UserUnit", Kind::FACTOR},
    {"/Widths", Kind::NUMBERS},  {"/Width", Kind::WHOLE},       {"/XStep", Kind::FACTOR},
    {"/YStep", Kind::FACTOR},    {"/ca", Kind::NUMBER},
};

// What has the first, with this name if there is one, needs the last.
constexpr struct {
    std::string_view key, name, needed;
} needs[] = {
    {"/AP", "", "/Rect"},
    {"/AP", "", "/Subtype"},
    {"/G", "", "/S"},
    {"/PaintType", "", "/XStep"},
    {"/PaintType", "", "/YStep"},
    {"/Subtype", "/Form", "/BBox"},
    {"/Subtype", "/Type3", "/FontMatrix"},
};

// Whole numbers and names.
bool areCodes(PDFObject* value, PDFDocument* document) {
    const auto* const list = objectAs<PDFObjectArray>(value);
    return objectAs<PDFArray<long>>(value) ||
           (list && std::ranges::all_of(list->elements, [document](const auto& element) {
                const PDFObject* const code = followed(element.get(), document);
                return code && (code->isA(OBJ_INTEGER) || code->isA(OBJ_NAME));
            }));
}

bool isOf(Kind kind, PDFObject* value, PDFDocument* document) {
    const auto areNumbers = [&](std::size_t count) {
        const auto numbers = numbersIn(value, document);
        return numbers && (count == 0 || numbers->size() == count);
    };
    const PDFNumeric* const number = numberIn(value);
    constexpr int quarter = 90;
    switch (kind) {
        case Kind::FLAG:
            return value->isA(OBJ_BOOLEAN);
        case Kind::WHOLE:
            return value->isA(OBJ_INTEGER);
        case Kind::NUMBER:
            return number;
        case Kind::FACTOR:
            return number && number->getReal() != 0;
        case Kind::TURN:
            return value->isA(OBJ_INTEGER) && number->getInt() % quarter == 0;
        case Kind::NAME:
            return value->isA(OBJ_NAME);
        case Kind::DICTIONARY:
            return value->isA(OBJ_DICTIONARY);
        case Kind::STREAM:
            return value->isA(OBJ_STREAM);
        case Kind::NUMBERS:
            return areNumbers(0);
        case Kind::BOX:
            return areNumbers(4);
        case Kind::MATRIX:
            return areNumbers(6);
        case Kind::CODES:
            return areCodes(value, document);
        case Kind::MASK:
            return value->isA(OBJ_STREAM) || areCodes(value, document);
    }
    return false;
}

constexpr std::string_view parameters[] = {"/BitsPerComponent", "/Colors", "/Columns", "/EarlyChange"};

bool arePlainParameters(PDFObject* value, PDFDocument* document) {
    constexpr int known[] = {1, 2, 10, 11, 12, 13, 14, 15};
    auto* const dictionary = followed<PDFDictionary>(value, document);
    const auto isWhole = [&](std::string_view key) {
        const PDFObject* const number = entry(dictionary, PDFName(std::string(key)), document);
        return !isPresent(number) || number->isA(OBJ_INTEGER);
    };
    return !isPresent(followed(value, document)) ||
           (dictionary && isWhole("/Predictor") && std::ranges::all_of(parameters, isWhole) &&
            std::ranges::count(known, integerOf(dictionary, "/Predictor", document).value_or(1)) > 0);
}

}  // namespace

bool hasPlainPacking(PDFDictionary& contents, PDFDocument* document) {
    constexpr std::string_view others[] = {"/Metadata", "/ObjStm", "/XRef"};  // which some don't decrypt
    PDFObject* const value = entry(&contents, "/DecodeParms", document);
    const auto* const filters = entry<PDFObjectArray>(&contents, "/Filter", document);
    const auto* const list = objectAs<PDFObjectArray>(value);
    if (filters && filters->elements.size() > mostFilters) {
        return false;
    }
    const auto* const type = entry<PDFName>(&contents, "/Type", document);
    const bool arePlain =
        !isPresent(value) ||
        (filters ? list && list->elements.size() == filters->elements.size() &&
                       std::ranges::all_of(
                           list->elements,
                           [&](const auto& element) { return arePlainParameters(element.get(), document); })
                 : arePlainParameters(value, document));
    return arePlain && (!type || std::ranges::count(others, type->text()) == 0);
}

bool StatedValues::isPlain(Kind kind, PDFObject* value, bool mayBeShared) {
    if (plainArrays_.contains({value, kind})) {
        return true;
    }
    const bool isUsual = isOf(kind, value, document_);
    if (isUsual && mayBeShared && value->isA(OBJ_ARRAY)) {
        plainArrays_.emplace(std::pair(value, kind), value);
    }
    return isUsual;
}

bool StatedValues::arePlain(PDFDictionary& owner) {
    const auto statedAt = [&](std::string_view key) {
        const auto place = owner.entries().find(key);
        return place == owner.entries().end() ? nullptr : place->second.get();
    };
    const auto valueOf = [&](std::string_view key) {
        PDFObject* const value = followed(statedAt(key), document_);
        return isPresent(value) ? value : nullptr;
    };
    const auto isOfItsKind = [&](const auto& row) {
        PDFObject* const value = valueOf(row.key);
        return !value || isPlain(row.kind, value, value != statedAt(row.key));
    };
    const auto isMet = [&](const auto& row) {
        PDFObject* const value = valueOf(row.key);
        const auto* const name = objectAs<PDFName>(value);
        return !value || (!row.name.empty() && !(name && name->text() == row.name)) || valueOf(row.needed);
    };
    auto* const encoding = objectAs<PDFDictionary>(valueOf("/Encoding"));
    PDFObject* const codes = entry(encoding, "/Differences", document_);
    const bool areCodesShared =
        codes && (encoding != statedAt("/Encoding") || codes != encoding->getValueOf("/Differences"));
    const PDFObject* const flags = valueOf("/Rect") ? valueOf("/F") : nullptr;
    return std::ranges::all_of(kinds, isOfItsKind) && std::ranges::all_of(needs, isMet) &&
           (!isPresent(codes) || isPlain(Kind::CODES, codes, areCodesShared)) &&
           (!flags || flags->isA(OBJ_INTEGER));
}

}  // namespace PDF_Base
