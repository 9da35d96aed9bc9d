// The numbers of /ByteRange are compared with the file's length before anything is read. Then the hole is
// read digit by digit. Reading ends at the first byte that doesn't belong there.

#include "pdfbase/signature/byteRange.h"

#include <algorithm>
#include <vector>

#include "pdfbase/document/document.h"
#include "pdfbase/io/objectParser.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/syntax/characterClass.h"
#include "pdfbase/syntax/hexText.h"

namespace PDF_Base {

namespace {

// Reads "<", digits with any white space, ">" and blanks; refuses everything else. The hole isn't signed, so
// somebody could hide data in it.
class HoleReader {
public:
    bool take(std::string_view bytes) {
        return std::all_of(bytes.begin(), bytes.end(), [this](char c) { return take(c); });
    }
    bool isComplete() const { return place_ == behind; }
    std::string& bytes() { return bytes_; }

private:
    bool take(char c) {
        if (place_ == before) {
            place_ = inside;
            return c == '<';
        }
        if (place_ == behind) {
            return c == ' ';
        }
        if (c == '>') {
            place_ = behind;
            return true;
        }
        const int digit = hexDigitValue(c);
        if (digit < 0) {
            return isWhite(c);
        }
        if (hasHighDigit_) {
            bytes_.back() = static_cast<char>(static_cast<unsigned char>(bytes_.back()) | digit);
        } else {
            bytes_ += static_cast<char>(digit << 4);  // a single digit at the end counts as if 0 followed
        }
        hasHighDigit_ = !hasHighDigit_;
        return true;
    }

    enum { before, inside, behind } place_ = before;
    bool hasHighDigit_ = false;
    std::string bytes_;
};

// A line end may follow the signed bytes: some programs end every file with one.
constexpr std::int64_t longestLineEnd = 2;

bool isLineEndOrEmpty(std::string_view text) {
    return text.empty() || text == "\r" || text == "\n" || text == "\r\n";
}

}  // namespace

bool readSignedBytes(std::istream& file, const CheckedByteRange& range, const TakeBlock& take) {
    return readRange(file, 0, range.length1, take) && readRange(file, range.offset2, range.length2, take);
}

std::optional<CheckedByteRange> checkedByteRange(std::istream& file, std::span<const std::int64_t> numbers) {
    if (numbers.size() != 4) {
        return std::nullopt;
    }
    const std::int64_t offset1 = numbers[0], length1 = numbers[1], offset2 = numbers[2], length2 = numbers[3];
    const std::int64_t fileLength = lengthOf(file);
    // Each number is compared with the file's length before it is used in a subtraction, so that nothing
    // overflows.
    if (offset1 != 0 || length1 <= 0 || length2 <= 0 || length1 > fileLength || offset2 > fileLength ||
        offset2 < length1 || offset2 - length1 < 2 || length2 > fileLength - offset2) {
        return std::nullopt;
    }
    HoleReader hole;
    if (!readRange(file, length1, offset2 - length1,
                   [&](std::string_view bytes) { return hole.take(bytes); }) ||
        !hole.isComplete()) {
        return std::nullopt;
    }
    return CheckedByteRange{length1, offset2, length2, std::move(hole.bytes())};
}

std::optional<std::string> storedContents(PDFDocument& document, const PDFDictionary& signature) {
    PDFObject* const value = signature.getValueOf("/Contents");
    if (auto* const reference = objectAs<PDFIndirect>(value)) {
        return objectAs<PDFString>(document.parseIndirectObj(reference, false)) ? std::optional("")
                                                                                : std::nullopt;
    }
    const auto* const contents = objectAs<PDFString>(value);
    return contents ? std::optional<std::string>(contents->bytes()) : std::nullopt;
}

std::optional<CheckedByteRange> checkedByteRange(PDFDocument& document, PDFDictionary& signature,
                                                 std::string_view contents) {
    const auto* const stated = entry<PDFObjectArray>(&signature, PDFName("/ByteRange"), &document);
    std::istream* const file = document.getIstream();
    if (!stated || !file) {
        return std::nullopt;
    }
    std::vector<std::int64_t> numbers;
    for (const auto& element : stated->elements) {
        const std::optional<std::int64_t> number = integerIn(element.get());
        if (!number || numbers.size() == 4) {
            return std::nullopt;
        }
        numbers.push_back(*number);
    }
    auto range = checkedByteRange(*file, numbers);
    return range && range->hole == contents ? std::move(range) : std::nullopt;
}

std::string signedEnd(std::istream& file, const CheckedByteRange& range) {
    constexpr std::int64_t farthest = 1024;
    const std::int64_t start = std::max(range.offset2, range.end() - farthest);
    return textAt(file, start, range.end() - start).value_or("");
}

bool endsLikeDocument(std::istream& file, const CheckedByteRange& range) {
    constexpr std::string_view marker = "%%EOF";
    const std::string end = signedEnd(file, range);
    const std::size_t last = end.rfind(marker);
    return last != std::string::npos && isLineEndOrEmpty(std::string_view(end).substr(last + marker.size()));
}

bool coversWholeInput(std::istream& file, const CheckedByteRange& range) {
    const std::int64_t rest = lengthOf(file) - range.end();
    const auto text = rest <= longestLineEnd ? textAt(file, range.end(), rest) : std::nullopt;
    return text && isLineEndOrEmpty(*text);
}

}  // namespace PDF_Base
