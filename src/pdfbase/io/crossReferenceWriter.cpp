#include "pdfbase/io/crossReferenceWriter.h"

#include <algorithm>
#include <array>
#include <string>
#include <utility>
#include <vector>

#include "pdfbase/io/objectWriter.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/failure.h"
#include "pdfbase/object/stream.h"

namespace PDF_Base {

namespace {

constexpr int largestGeneration = 65535;

// Writes a row of 20 bytes. The row of a free number has the position 0.
void writeRow(PDFWriter& writer, std::int64_t position, unsigned generation, char kind) {
    constexpr std::int64_t largestPosition = 9'999'999'999;
    if (position > largestPosition || generation > largestGeneration) {
        throw Failure(Failure::WRITING, "The file is too long for its cross references");
    }
    char row[] = "0000000000 00000 n\r\n";
    row[17] = kind;
    const auto putNumber = [&row](std::int64_t number, std::size_t end) {
        for (; number > 0; number /= 10) {
            row[--end] = static_cast<char>('0' + number % 10);
        }
    };
    putNumber(position, 10);
    putNumber(generation, 16);
    writer.put(std::string_view(row));
}

void writeStart(PDFWriter& writer, std::int64_t offset) {
    writer.put("startxref\n");
    writer.put(offset);
    writer.put("\n%%EOF\r\n");  // PDFDigSignVersion looks for "%%EOF\r\n" to find where a revision ends
    writer.finish();
}

// Rows with consecutive numbers.
struct Run {
    unsigned first;
    std::vector<const CrossReferenceRow*> rows;
};

std::vector<Run> runsOf(const CrossReferenceRows& rows) {
    std::vector<Run> runs;
    for (const auto& [number, row] : rows) {
        if (runs.empty() || runs.back().first + runs.back().rows.size() != number) {
            runs.push_back({number, {}});
        }
        runs.back().rows.push_back(&row);
    }
    return runs;
}

void appendInteger(PDFObjectArray& array, std::int64_t value) {
    storeIn(array, new PDFNumeric(static_cast<long>(value)));
}

struct Widths {
    std::int64_t kind = 1;
    std::int64_t location = 2;
    std::int64_t last = 2;
};

// Returns how many bytes each field of a row takes. The widths in the trailer's old /W are kept when they are
// large enough.
Widths widthsFor(PDFDictionary& trailer, const CrossReferenceRows& rows) {
    const auto bytesFor = [](std::int64_t value) {
        std::int64_t bytes = 0;
        for (; value > 0; value /= 256) {
            ++bytes;
        }
        return bytes;
    };
    Widths widths;
    std::int64_t smallestLast = 0;
    for (const auto& [number, row] : rows) {
        widths.location = std::max(widths.location, bytesFor(row.location));
        smallestLast = std::max(smallestLast, bytesFor(row.last));
    }
    widths.last = std::max(widths.last, smallestLast);
    const auto* const old = followed<PDFObjectArray>(trailer.getValueOf("/W"));
    if (!old || old->elements.size() != 3) {
        return widths;
    }
    std::array<std::int64_t, 3> values;
    std::transform(old->elements.begin(), old->elements.end(), values.begin(), [](const auto& element) {
        const auto* const number = objectAs<PDFNumeric>(element.get());
        return number ? number->getInt() : -1;
    });
    // When the rows have no field for the kind, readers assume the kind 1.
    const bool needsKind = std::ranges::any_of(rows, [](const auto& row) { return row.second.kind != 1; });
    const bool isUsable = std::all_of(values.begin(), values.end(),
                                      [](std::int64_t width) { return width >= 0 && width <= 8; }) &&
                          (values[0] > 0 || !needsKind) && values[1] >= widths.location &&
                          values[2] >= smallestLast;
    return isUsable ? Widths{values[0], values[1], values[2]} : widths;
}

void appendBigEndian(std::vector<std::uint8_t>& bytes, std::int64_t value, std::int64_t width) {
    for (std::int64_t i = width - 1; i >= 0; --i) {
        bytes.push_back(static_cast<std::uint8_t>(value >> (8 * i)));
    }
}

void writeStream(PDFWriter& writer, PDFDictionary& trailer, const CrossReferenceRows& rows, unsigned size,
                 unsigned number) {
    const Widths widths = widthsFor(trailer, rows);
    const auto index = makeObject<PDFObjectArray>();
    std::vector<std::uint8_t> bytes;
    for (const Run& run : runsOf(rows)) {
        appendInteger(*index, run.first);
        appendInteger(*index, static_cast<std::int64_t>(run.rows.size()));
        for (const CrossReferenceRow* row : run.rows) {
            appendBigEndian(bytes, row->kind, widths.kind);
            appendBigEndian(bytes, row->location, widths.location);
            appendBigEndian(bytes, row->last, widths.last);
        }
    }
    const auto w = makeObject<PDFObjectArray>();
    for (const std::int64_t width : {widths.kind, widths.location, widths.last}) {
        appendInteger(*w, width);
    }
    trailer.put("/Index", index.get());
    trailer.put("/W", w.get());
    trailer.setValue("/Size", static_cast<long>(size));
    trailer.remove("/DecodeParms");
    // The bytes aren't compressed yet. The writer compresses them, because the stream has a filter and is
    // marked as decoded.
    trailer.setValue("/Filter", "/FlateDecode", true);
    const auto stream = makeObject<PDFStream>(&trailer);
    stream->storeContent(std::move(bytes));
    stream->setIsDecodedStream(true);
    writer.writeIndirect({number, 0}, *stream);
}

void writeTable(PDFWriter& writer, PDFDictionary& trailer, const CrossReferenceRows& rows, unsigned size) {
    writer.put("xref\r\n");
    for (const Run& run : runsOf(rows)) {
        writer.put(std::int64_t{run.first});
        writer.put(" ");
        writer.put(static_cast<std::int64_t>(run.rows.size()));
        writer.put("\r\n");
        for (const CrossReferenceRow* row : run.rows) {
            writeRow(writer, row->location, row->last, row->kind == 0 ? 'f' : 'n');
        }
    }
    trailer.setValue("/Size", static_cast<long>(size));
    writer.put("trailer\r\n");
    writer.writeEntries(trailer);
}

}  // namespace

void writeFileEnd(PDFWriter& writer, PDFDictionary& trailer, std::int64_t headerOffset) {
    const std::int64_t start = writer.position() - headerOffset;
    const unsigned size = writer.written().empty() ? 1 : writer.written().rbegin()->first + 1;
    writer.put("xref\r\n0 ");
    writer.put(std::int64_t{size});
    writer.put("\r\n");
    writeRow(writer, 0, largestGeneration, 'f');
    unsigned next = 1;
    for (const auto& [number, written] : writer.written()) {
        // No program takes a number with this generation again. Judges of later changes would ask what it
        // was.
        for (; next < number; ++next) {
            writeRow(writer, 0, largestGeneration, 'f');
        }
        writeRow(writer, written.position - headerOffset, written.generation, 'n');
        ++next;
    }
    trailer.setValue("/Size", static_cast<long>(size));
    writer.put("trailer\r\n");
    writer.writeEntries(trailer);
    writer.put("\n");
    writeStart(writer, start);
}

void writeSection(PDFWriter& writer, PDFDictionary& trailer, const CrossReferenceRows& rows, unsigned size,
                  unsigned number) {
    if (trailer.isType(PDFName("/XRef"))) {
        writeStream(writer, trailer, rows, size, number);
    } else {
        writeTable(writer, trailer, rows, size);
    }
}

void writeUpdateEnd(PDFWriter& writer, PDFDictionary& trailer, std::int64_t headerOffset,
                    std::int64_t previous, unsigned size, unsigned number) {
    trailer.remove("/XRefStm");
    const auto offset = makeObject<PDFNumeric>(static_cast<long>(previous));
    offset->keepSourceText(std::to_string(previous));  // keeps large numbers exact
    trailer.put("/Prev", offset.get());
    CrossReferenceRows rows;
    for (const auto& [reference, written] : writer.written()) {
        rows.emplace_hint(rows.end(), reference,
                          CrossReferenceRow{1, written.position - headerOffset, written.generation});
    }
    writeSectionEnd(writer, trailer, headerOffset, std::move(rows), size, number);
}

void writeSectionEnd(PDFWriter& writer, PDFDictionary& trailer, std::int64_t headerOffset,
                     CrossReferenceRows rows, unsigned size, unsigned number) {
    const std::int64_t start = writer.position() - headerOffset;
    if (trailer.isType(PDFName("/XRef"))) {
        rows[number] = {1, start, 0};  // the stream has a row like every other object
    }
    writeSection(writer, trailer, rows, size, number);
    writer.put("\r\n");
    writeStart(writer, start);
}

}  // namespace PDF_Base
