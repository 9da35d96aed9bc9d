#pragma once

// For the library's own sources.

#include <new>

#include "operations/errors.h"

namespace PdfDigSigSub {

// Call this function first in a catch (...) that turns the current exception into a result. When the
// exception means a lack of memory, this function throws std::bad_alloc, because a lack of memory says
// nothing about the document. WynModuleImpl::run() catches std::bad_alloc.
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
