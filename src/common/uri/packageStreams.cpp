#include "common/uri/packageStreams.h"

#include <istream>

#include "common/office/LxZipFile.h"
#include "common/streams/LxMemStream.h"
#include "common/uri/LxUri.h"

namespace TrelCommon {

namespace {

constexpr int mostLevels = 16;

// Removes the part in front of the next "!/" from the address, and returns this part. When there is no "!/",
// the part is the whole address.
icu::UnicodeString takePart(icu::UnicodeString& address) {
    const std::int32_t end = address.indexOf(u"!/", 2, 0);
    const icu::UnicodeString part(address, 0, end < 0 ? address.length() : end);
    address.remove(0, end < 0 ? address.length() : end + 2);
    return part;
}

}  // namespace

LxUri takeOutermostArchive(icu::UnicodeString& address) {
    LxUri archive(takePart(address));
    for (int prefixes = 0; archive.getScheme().caseCompare(u"jar", 0) == 0; ++prefixes) {
        if (prefixes == mostLevels) {
            return {};
        }
        archive = LxUri(icu::UnicodeString(archive, 4));
    }
    return archive;
}

std::unique_ptr<std::istream> openPackageMember(const icu::UnicodeString& address, AddressUse use) {
    icu::UnicodeString rest = address;
    const LxUri outermost = takeOutermostArchive(rest);
    if (!rest.isEmpty()) {
        use.redirectedTo = nullptr;  // that would be the address of the archive
    }
    std::unique_ptr<std::istream> stream = openAddress(outermost, use);
    for (int level = 0; stream && !rest.isEmpty(); ++level) {
        if (level == mostLevels) {
            return nullptr;
        }
        // An archive has its directory at the end. Data from the web or from another archive can only be read
        // in order, so it is first read completely into memory.
        if (stream->rdbuf()->pubseekoff(0, std::ios_base::cur, std::ios_base::in) == -1) {
            stream = std::make_unique<LxMemStream>(stream.release(), 8192, true);
        }
        const LxZipFile archive(stream.get(), false);
        LxZipFileEntry* const entry = archive.findFileEntry(takePart(rest));
        stream.reset(entry ? entry->getUncompressedStream(true) : nullptr);
        if (use.contentType) {
            use.contentType->remove();
        }
    }
    return stream;
}

}  // namespace TrelCommon
