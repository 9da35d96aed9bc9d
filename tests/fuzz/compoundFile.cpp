// Reads a compound file with its streams and properties: first through OleCompFile, then through the C
// function SummaryInfo().
#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <memory>
#include <sstream>
#include <string>
#include <vector>

#include "common/office/OleCompFile.h"
#include "common/office/OleSummaryInformation.h"
#include "common/values/LxValue.h"
#include "portability/compound/summaryInfo.h"

using namespace TrelCommon;

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    std::istringstream source(std::string(reinterpret_cast<const char*>(data), size));
    OleCompFile::detectOLEDocument(source);
    JZStreamIOobj device(&source);
    OleCompFile file;
    if (file.OLEopen(&device)) {
        std::vector<unsigned char> block(10'000);
        for (std::int32_t id = 0; id < std::min(file.getDirCount(), 20); ++id) {
            OleStream stream(&file);
            if (stream.GetStreamChain(id) && stream.OLEseek(0, 0) == 0) {
                stream.OLEread(block.data(), 10'000);
                stream.OLEseek(100, 2);
                stream.OLEread(block.data(), 10'000);
            }
        }
        OleSummaryInformation information;
        std::vector<icu::UnicodeString> links;
        information.initDocumentSummaryInformation(&file);
        information.getHyperLinks(links);
        information.initSummaryInformation(&file);
        for (std::uint32_t id = 0; id < 20; ++id) {
            LxValue value;
            information.getProperty(id, value);
        }
    }

    const int memory = memfd_create("compound", MFD_CLOEXEC);
    if (write(memory, data, size) != static_cast<ssize_t>(size)) {
        std::abort();
    }
    const SummaryInfoSettings settings{"UTF-8", "Japanese", 0, 0};
    const SummaryInfoDoc document{9003, 0, 0};
    std::vector<char> result(SUMMARY_SIZE);
    SummaryInfo(("/proc/self/fd/" + std::to_string(memory)).c_str(), &settings, result.data(), &document);
    close(memory);
    return 0;
}
