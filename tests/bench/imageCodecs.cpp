// Runs a picture codec over files, for scripts/benchmark-codecs:
//   imageCodecs fax|unfax COLUMNS ROWS OUT FILE...     (encodes or decodes Group 4; ROWS 0 means all rows)
//   imageCodecs jpeg|jpeg2000|jbig2 OUT FILE...        (only decodes)
// The results of all files are written to OUT, one behind the other. Prints the program's peak memory in kB.
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <iterator>
#include <string>
#include <vector>

#include "pdfbase/codecs/filterEngine.h"

// The peak memory of this program alone: getrusage() would include the process that has started it.
static long peakKilobytes() {
    std::ifstream status("/proc/self/status");
    std::string word;
    while (status >> word && word != "VmHWM:") {
    }
    long peak = 0;
    status >> peak;
    return peak;
}

int main(int count, char** arguments) {
    std::vector<std::string> words(arguments + 1, arguments + count);
    const std::string kind = words.empty() ? "" : words[0];
    const bool isFax = kind == "fax" || kind == "unfax";
    if (words.size() < (isFax ? 5U : 3U)) {
        std::fputs("arguments are missing\n", stderr);
        return 2;
    }
    PDF_Base::FilterContTD filter;
    filter.type = isFax                ? FILTER_CCITT
                  : kind == "jpeg"     ? FILTER_DCT
                  : kind == "jpeg2000" ? FILTER_JPX
                                       : FILTER_JBIG2;
    filter.columns = isFax ? std::atoi(words[1].c_str()) : 0;
    filter.rows = isFax ? std::atoi(words[2].c_str()) : 0;
    filter.k = -1;
    filter.encodedByteAlign = 0;
    const std::size_t out = isFax ? 3 : 1;
    std::ofstream target(words[out], std::ios::binary);
    for (std::size_t i = out + 1; i < words.size(); ++i) {
        std::ifstream file(words[i], std::ios::binary | std::ios::ate);
        if (!file) {
            std::fprintf(stderr, "%s can't be read\n", words[i].c_str());
            return 1;
        }
        std::vector<std::uint8_t> data(static_cast<std::size_t>(file.tellg()));
        file.seekg(0);
        file.read(reinterpret_cast<char*>(data.data()), static_cast<std::streamsize>(data.size()));
        PDF_Base::FilterOutput output;
        const int result =
            kind == "fax" ? encodeFilter(data, filter, false, output) : decodeFilter(data, filter, output);
        if (result != FILTER_SUCCESS) {
            std::fprintf(stderr, "%s: code %d\n", words[i].c_str(), result);
            return 1;
        }
        target.write(reinterpret_cast<const char*>(output.data()),
                     static_cast<std::streamsize>(output.size()));
    }
    std::printf("%ld\n", peakKilobytes());
    return target.flush() ? 0 : 1;
}
