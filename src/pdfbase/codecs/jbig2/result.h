#pragma once

namespace jbig2 {

// The results of the decoder. Code that finds a fault throws one of these values, and the decoder returns the
// value as a number.
enum JBIG2_RESULT : int {
    JBIG2_SUCCESS = 0,
    JBIG2_NOT_JBIG2 = 1,  // never returned, because data without a file identifier may come from a PDF file
    JBIG2_TOO_MANY_REFERENCES = 2,
    JBIG2_BAD_REFERENCE = 3,  // a segment that another one needs is missing or of the wrong kind
    JBIG2_OUT_OF_MEMORY = 5,
    JBIG2_BAD_DATA = 6,
};

inline void require(bool condition) {
    if (!condition) {
        throw JBIG2_BAD_DATA;
    }
}

}  // namespace jbig2
