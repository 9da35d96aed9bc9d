// Reads the members of a ZIP archive, and their content types and relationships in an Office document.
#include <cstdint>
#include <sstream>

#include "common/office/LxZipFile.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    std::istringstream source(std::string(reinterpret_cast<const char*>(data), size));
    TrelCommon::LxZipFile file(&source, false);
    file.detectOOXDocument();
    for (unsigned index = 0; index < std::min(file.getFileEntryCount(), 20U); ++index) {
        TrelCommon::LxZipFileEntry* const entry = file.getFileEntry(index);
        file.getContentType(entry);
        file.getRelationshipTargetFromId(u"rId1", entry);
        if (std::istream* const member = entry->getUncompressedStream(false)) {
            member->ignore(1 << 20);
        }
    }
    return 0;
}
