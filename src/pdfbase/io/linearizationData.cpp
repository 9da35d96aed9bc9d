#include "pdfbase/io/linearizationData.h"

#include <cstdint>

#include "pdfbase/document/documentState.h"
#include "pdfbase/io/objectParser.h"
#include "pdfbase/io/reader.h"
#include "pdfbase/object/stream.h"

namespace PDF_Base {

namespace {

// Returns the position that the first object states for the hint stream, counted from the file's header.
// Returns 0 when it states none.
std::int64_t findHintStream(ByteCursor& cursor, std::int64_t fileLength) {
    constexpr std::int64_t endOfDictionary = 1024;
    std::int64_t offset = 0;
    for (std::string token = readToken(cursor); !token.empty() && cursor.position() < endOfDictionary;
         token = readToken(cursor)) {
        if (token == "endobj" || token == "endstream") {
            break;
        }
        if (token == "/L" && readInteger(cursor) != fileLength) {
            break;
        }
        if (token == "/H") {
            if (readToken(cursor) != "[") {
                break;
            }
            offset = readInteger(cursor).value_or(0);
        }
    }
    return offset;
}

}  // namespace

bool isLinearizedSource(PDFDocImpl& document) {
    PDFReader& reader = *document.source.reader;
    ByteCursor cursor(*reader.getStream());
    const std::int64_t offset = findHintStream(cursor, reader.sourceLength() - reader.headerOffset());
    if (offset <= 0 || offset >= reader.sourceLength()) {
        return false;
    }
    cursor.seek(reader.headerOffset() + offset);
    const auto number = readInteger(cursor);
    const auto generation = readInteger(cursor);
    if (!number || !generation || readToken(cursor) != "obj") {
        return false;
    }
    const IndirectObj reference(static_cast<unsigned>(*number), static_cast<unsigned>(*generation));
    return objectAs<PDFStream>(document.parseIndirectObj(reference)) != nullptr;
}

}  // namespace PDF_Base
