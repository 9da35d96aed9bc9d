#pragma once

#include "common/streams/LxMemStream.h"
#include "signmodule/callback/LxNNStream.h"

namespace PdfDigSigSub {

// What a caller hands in by callback or as bytes, as a stream that can be sought: passed to an operation in
// place of one. Only for this library's sources.
class CallbackInput {
public:
    explicit CallbackInput(LxNNStreamIO* callback) : stream_(new LxNNStream(callback), 8192, true) {}
    // Null is an empty input. Bytes that memory doesn't suffice for leave a stream that can't be read.
    CallbackInput(const char* bytes, int length) {
        if (bytes && length > 0) {
            stream_.write(bytes, length);
        }
    }

    operator std::istream&() { return stream_; }  // NOLINT(google-explicit-constructor)

private:
    TrelCommon::LxMemStream stream_;
};

}  // namespace PdfDigSigSub
