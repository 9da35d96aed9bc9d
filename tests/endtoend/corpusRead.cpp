// For scripts/corpus: reads the PDF file that the last argument names and prints its size.
#include <cstdio>
#include <memory>

#include "common/streams/LxMemStream.h"
#include "common/uri/LxUri.h"

int main(int argumentCount, char** arguments) {
    if (argumentCount < 2) {
        std::fputs("usage: corpus_read FILE\n", stderr);
        return 2;
    }
    // Arguments before the last one are ignored.
    const char* path = arguments[argumentCount - 1];
    std::unique_ptr<std::istream> file(TrelCommon::LxUri::fromPath(path).getStream());
    if (!file) {
        std::fprintf(stderr, "cannot open %s\n", path);
        return 1;
    }
    // release() ends the ownership of `file`, so from here on the unique_ptr no longer closes the
    // stream.
    const TrelCommon::LxMemStream content(file.release(), 8192, true);
    // The length is asked for before good(), so an error met while finding it still leads to exit
    // code 1, without a size.
    const auto bytes = static_cast<long long>(content.length());
    if (!content.good()) {
        std::fprintf(stderr, "cannot read %s to its end\n", path);
        return 1;
    }
    std::printf("bytes\t%lld\n", bytes);
}
