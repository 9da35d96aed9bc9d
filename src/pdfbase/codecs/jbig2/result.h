#pragma once

namespace jbig2 {

// Thrown by whatever finds a fault; the decoder gives it back as a number.
enum JBIG2_RESULT : int {
    JBIG2_SUCCESS = 0,
    JBIG2_NOT_JBIG2 = 1,  // no file identifier where a file is expected
    JBIG2_TOO_MANY_REFERENCES = 2,
    JBIG2_BAD_REFERENCE = 3,  // to a segment of the wrong kind, or to none
    JBIG2_OUT_OF_MEMORY = 5,
    JBIG2_BAD_DATA = 6,
};

inline void require(bool condition) {
    if (!condition) {
        throw JBIG2_BAD_DATA;
    }
}

}  // namespace jbig2
