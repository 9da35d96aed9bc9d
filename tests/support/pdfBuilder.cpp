/*
 * Assembles PDF files as text and notes the offset of an object just before appending it. build()
 * starts a new file and update() appends to an existing one; both end in write(), where `previous`
 * is 0 for a new file and otherwise the offset of the older cross-reference section. write() puts
 * out the objects first, then the rows that locate them, and last the startxref line.
 */
#include "support/pdfBuilder.h"

#include <algorithm>
#include <array>
#include <cstdio>

namespace {

// For type 1, `location` is an offset and `last` the generation. For type 2, they are the number
// of the object stream and the index within it.
struct Row {
    int type;
    long location;
    int last;
};

std::string tableRow(long offset, int generation, char type) {
    std::array<char, 32> text;
    // A row must have exactly 20 bytes: 10 + 1 + 5 + 1 + 1, then a space and a line feed.
    std::snprintf(text.data(), text.size(), "%010ld %05d %c \n", offset, generation, type);
    return text.data();
}

std::string bigEndian(long value, int width) {
    std::string bytes;
    // Starts with the highest byte: 258 with a width of 4 becomes 00 00 01 02.
    for (int shift = (width - 1) * 8; shift >= 0; shift -= 8) {
        bytes += static_cast<char>(value >> shift);
    }
    return bytes;
}

std::string xrefStream(const std::string& entries, const std::map<int, Row>& rows) {
    std::string index;
    std::string data;
    for (const auto& [number, row] : rows) {
        // A section of length 1 for each object lets the numbers have gaps.
        index += std::to_string(number) + " 1 ";
        data += bigEndian(row.type, 1) + bigEndian(row.location, 4) + bigEndian(row.last, 2);
    }
    return streamObject("/Type/XRef/W[1 4 2]/Index[" + index + "]" + entries, data);
}

}  // namespace

std::string streamObject(const std::string& entries, const std::string& data) {
    return "<<" + entries + "/Length " + std::to_string(data.size()) + ">>\nstream\n" + data + "\nendstream";
}

PdfBuilder PdfBuilder::withPages(int count) {
    PdfBuilder builder;
    std::string kids;
    for (int i = 0; i < count; ++i) {
        // Pages get odd numbers and their contents the even ones after them: the third page (i =
        // 2) is object 7, with its content in object 8.
        const int number = 3 + 2 * i;
        kids += std::to_string(number) + " 0 R ";
        builder.objects[number] =
            "<</Type/Page/Parent 2 0 R/Contents " + std::to_string(number + 1) + " 0 R>>";
        builder.objects[number + 1] = streamObject("", "0.5 g " + std::to_string(i) + " 10 50 50 re f");
    }
    builder.objects[1] = "<</Type/Catalog/Pages 2 0 R>>";
    builder.objects[2] = "<</Type/Pages/Count " + std::to_string(count) +
                         "/MediaBox[0 0 200 100]/Resources<<>>" + "/Kids[" + kids + "]>>";
    return builder;
}

std::string PdfBuilder::build(Form form) const {
    return write(preamble + header + lineEnd + "%\xE2\xE3\xCF\xD3" + lineEnd, 0, form);
}

std::string PdfBuilder::update(const std::string& file, Form form) const {
    return write(file, std::stol(file.substr(file.rfind("startxref") + 9)), form);
}

std::string PdfBuilder::write(const std::string& before, long previous, Form form) const {
    std::string file = before;
    // Offsets count from the header, not from the start of the file. With a preamble of 10 bytes,
    // an object at byte 30 gets the offset 20.
    const auto start = static_cast<long>(before.find("%PDF-"));
    const auto position = [&file, start] { return static_cast<long>(file.size()) - start; };
    const auto put = [&](int number, const std::string& object) {
        file += std::to_string(number) + " 0 obj" + lineEnd + object + lineEnd + "endobj" + lineEnd;
    };

    int next = objects.empty() ? 1 : objects.rbegin()->first + 1;
    // If the old file has /Size 7 and the update replaces just object 3, `next` rises from 4 to 7.
    if (previous) {  // the new streams must not get the numbers of older objects
        next = std::max(next, std::stoi(before.substr(before.rfind("/Size ") + 6)));
    }
    std::map<int, Row> plain;
    std::map<int, Row> packed;
    std::string table;
    std::string contents;
    for (const auto& [number, object] : objects) {
        // Relies on the order of the enum: HYBRID comes after OBJECT_STREAMS, so it packs objects
        // too.
        if (form >= OBJECT_STREAMS && object.find("endstream") == std::string::npos) {
            const int index = static_cast<int>(packed.size());
            // `next` stays unchanged during this loop, so it is already the number that the object
            // stream gets below.
            packed[number] = {2, next, index};
            // Offsets count from the first object in the stream. After a catalog of 29 characters
            // and its space, object 2 yields "1 0 2 30 ".
            table += std::to_string(number) + " " + std::to_string(contents.size()) + " ";
            contents += object + " ";
        } else {
            const auto wrong = wrongOffsets.find(number);
            // Only the row is falsified; the object itself stays where it is.
            plain[number] = {1, position() + (wrong == wrongOffsets.end() ? 0 : wrong->second), 0};
            put(number, object);
        }
    }
    if (!packed.empty()) {
        plain[next] = {1, position(), 0};
        put(next++, streamObject("/Type/ObjStm/N " + std::to_string(packed.size()) + "/First " +
                                     std::to_string(table.size()),
                                 table + contents));
    }
    std::string entries = trailer;
    entries += previous ? "/Prev " + std::to_string(previous) : "";
    // /Size is the highest number plus 1. Except with TABLE, the cross-reference stream itself
    // still takes the number `next`.
    const std::string size = "/Size " + std::to_string(form == TABLE ? next : next + 1);

    long startxref = position();
    if (form == TABLE || form == HYBRID) {
        if (form == HYBRID) {
            packed[next] = {1, position(), 0};
            entries += "/XRefStm " + std::to_string(position());
            put(next, xrefStream(size, packed));
            // In a hybrid file startxref must lead to the table, which starts after the stream.
            // The trailer leads on to the stream through /XRefStm.
            startxref = position();
        }
        file += "xref" + lineEnd;
        file += previous ? "" : "0 1" + lineEnd + tableRow(0, 65535, 'f');
        for (const auto& [number, row] : plain) {
            file += std::to_string(number) + " 1" + lineEnd + tableRow(row.location, 0, 'n');
        }
        file += "trailer" + lineEnd + "<<" + size + entries + ">>" + lineEnd;
    } else {
        plain[next] = {1, position(), 0};
        // No row gets lost here, because an object is either in `plain` or in `packed`.
        plain.merge(packed);
        put(next, xrefStream(size + entries, plain));
    }
    return file + "startxref" + lineEnd + std::to_string(startxref) + lineEnd + "%%EOF" + lineEnd;
}
