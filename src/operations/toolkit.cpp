#include "operations/toolkit.h"

#include "operations/signing/signingContext.h"

namespace QMPlexaCP {

QmToolkit::QmToolkit() : signing_(std::make_unique<SigningContext>()) {}
QmToolkit::QmToolkit(const QmToolkit&) : QmToolkit() {}
QmToolkit& QmToolkit::operator=(const QmToolkit& other) {
    if (this != &other) {
        signing_ = std::make_unique<SigningContext>();
    }
    return *this;
}
QmToolkit::~QmToolkit() = default;

}  // namespace QMPlexaCP
