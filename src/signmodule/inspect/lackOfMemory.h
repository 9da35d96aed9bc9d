#pragma once

// For the library's own sources.

#include <new>

#include "operations/errors.h"

namespace PdfDigSigSub {

// First in a catch (...) that makes a result of the exception at hand: a lack of memory says nothing about
// the document. It goes on to the frame of the operation, which has a code for it.
inline void passOnLackOfMemory() {
    try {
        throw;
    } catch (const std::bad_alloc&) {
        throw;
    } catch (const QMPlexaCP::QmToolException& error) {
        if (error.getErrorCode() == QMPlexaCP::QM_ERROR_MEMORY) {
            throw std::bad_alloc();
        }
    } catch (...) {
    }
}

}  // namespace PdfDigSigSub
