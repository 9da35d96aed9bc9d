/*
 * Creates, copies and destroys the toolkit's three contexts; of these, a copy takes over only the
 * inputs for merging.
 */
#include "operations/toolkit.h"

#include "operations/editing/editingContext.h"
#include "operations/merging/mergeState.h"
#include "operations/signing/signingContext.h"

namespace QMPlexaCP {

QmToolkit::QmToolkit()
    : signing_(std::make_unique<SigningContext>()),
      outlineEditing_(std::make_unique<EditingContext>()),
      merging_(std::make_unique<MergeState>()) {}
QmToolkit::QmToolkit(const QmToolkit& other) : QmToolkit() {
    *merging_ = *other.merging_;
}
QmToolkit& QmToolkit::operator=(const QmToolkit& other) {
    // Without this test, assigning a toolkit to itself would replace its signing and outline
    // contexts, and so lose its open documents.
    if (this != &other) {
        signing_ = std::make_unique<SigningContext>();
        outlineEditing_ = std::make_unique<EditingContext>();
        *merging_ = *other.merging_;
        warning_.clear();
    }
    return *this;
}
QmToolkit::~QmToolkit() = default;

std::string QmToolkit::getWarning() const {
    return warning_;
}

}  // namespace QMPlexaCP
