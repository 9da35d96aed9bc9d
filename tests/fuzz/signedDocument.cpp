/*
 * Passes one document through four functions of the module, which share the input stream and the
 * output. Their results are ignored, so a run fails only by a crash or an escaping exception.
 */
#include <sstream>

#include "signmodule/api/WynModule.h"

// The input is a document.
extern "C" int LLVMFuzzerTestOneInput(const unsigned char* data, std::size_t size) {
    using namespace PdfDigSigSub;
    const WynModule module;
    std::istringstream input(std::string(reinterpret_cast<const char*>(data), size));
    std::ostringstream output;
    WynWString profile;
    module.getTarget(input, output, WYN_HASH_SHA1, -1, nullptr, nullptr);
    module.getSignData(input, output, -1, nullptr, nullptr);
    module.getDigSigProfile(input, 1, &profile, nullptr, nullptr);
    module.allVerify(input, 0, nullptr, nullptr);
    return 0;
}
