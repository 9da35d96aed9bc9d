// Loads an XML document, writes it, and loads the result again. Both documents must be the same.
#include <cstdint>
#include <cstdlib>

#include "platform/xmlDocument.h"

using quillmark::XmlDocument;
using quillmark::XmlNode;

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    if (size == 0) {
        return 0;
    }
    // The first byte holds the two options and isn't part of the document: 3 turns both on, 2 only
    // the second.
    const quillmark::XmlLoading how{(data[0] & 1) != 0, (data[0] & 2) != 0};
    const std::string_view bytes(reinterpret_cast<const char*>(data) + 1, size - 1);
    const auto document = XmlDocument::fromBytes(bytes, how);
    if (!document) {
        return 0;
    }
    for (const XmlNode node : document->root().descendants("a")) {
        node.attributes();
        node.text();
    }
    const std::string written = document->toBytes();
    // The second option is off here whatever the input chose, so the written bytes must be
    // readable without it.
    const auto again = XmlDocument::fromBytes(written, {how.allowDoctype, false});
    // The two written forms are compared, not the input, because writing may change the notation
    // but must be stable after one pass.
    if (!again || again->toBytes() != written || again->root().text() != document->root().text()) {
        std::abort();
    }
    return 0;
}
