// Reads bytes as text in one character set, and writes this text in another character set. The first byte of
// the data chooses the character set for reading. The second byte chooses the character set for writing, and
// options such as the line ends.

#include <cstddef>
#include <cstdint>
#include <sstream>

#include "common/streams/LxKVLOStream.h"
#include "common/streams/LxKVLStream.h"

using namespace TrelCommon;

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    static const char* const charsets[] = {"Shift_JIS", "EUC-JP", "ISO-2022-JP", "GBK",  "Big5",
                                           "korean",    "UTF-8",  "UTF-16",      nullptr};
    static const char* const targets[] = {"WINDOWS31J", "EUC-JP", "ISO-2022-JP", "UTF-16"};
    if (size < 2) {
        return 0;
    }
    std::istringstream source(std::string(reinterpret_cast<const char*>(data) + 2, size - 2));
    LxKVLStream text(&source, charsets[data[0] % std::size(charsets)]);
    std::ostringstream target;
    LxKVLOStream output(&target, targets[data[1] & 3], (data[1] & 4) != 0,
                        static_cast<LxKVLOStream::LF_CONVERT>(1 + (data[1] >> 3) % 5), (data[1] & 0x40) != 0);
    output.setLimit(data[1] & 0x80 ? data[0] : 0);
    char piece[777];
    while (text.read(piece, sizeof piece), text.gcount() > 0) {
        output.write(piece, text.gcount());
    }
    output.flush();
    return 0;
}
