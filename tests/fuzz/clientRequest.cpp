#include <sstream>

#include "signmodule/browser/WynClientXml.h"

extern "C" int LLVMFuzzerTestOneInput(const unsigned char* input, std::size_t size) {
    PdfDigSigSub::WynWString request;
    request.setUTF8(reinterpret_cast<const char*>(input), size);
    PdfDigSigSub::WynWString session;
    PdfDigSigSub::WynWString time;
    std::ostringstream payload;
    PdfDigSigSub::WynClientXml client;
    client.parseRequest(request, session, time, payload);
    client.createErrorResponse(request);
    return 0;
}
