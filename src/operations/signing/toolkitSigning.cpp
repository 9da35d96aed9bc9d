// The members of QmToolkit for signatures.

#include <fstream>

#include "operations/certificates/certLists.h"
#include "operations/documentFrame.h"
#include "operations/settings/outputSettings.h"
#include "operations/signing/signatureCertificates.h"
#include "operations/signing/signingContext.h"
#include "operations/textBuffer.h"
#include "operations/toolkit.h"
#include "portability/narrowText.h"

namespace QMPlexaCP {

using quillmark::narrowToUtf16;

namespace {

// Runs a step with the failures that belong to signing and returns the step's result by value, so
// the bool and int functions below can pass it on directly.
template <typename Step>
auto digsign(Step&& step) {
    return withFailures(failures::digsign, step);
}

// A null path becomes an empty one, because std::ifstream must not get a null pointer. A file that
// can't be opened throws nothing here: the stream goes to open() in its failed state.
auto sourceAt(const char* path) {
    return std::make_unique<std::ifstream>(path ? path : "", std::ios::binary);
}
// The new stream shares the caller's buffer, and so its reading position, but has error flags of
// its own. It doesn't own the buffer, which must therefore outlive the use of this stream.
auto sourceOver(std::istream& input) {
    return std::make_unique<std::istream>(input.rdbuf());
}

void checkPath(const char* path) {
    if (!path) {
        throw QmToolException(QM_ERROR_DIGSIGN, "No file was named for the output.");
    }
}

// Hands out what `write(std::iostream&)` writes of the open document.
template <typename Target, typename Write>
void output(SigningContext& context, Target& target, std::string& warning, Write&& write) {
    // Emptied first, so that after a failure the warning of an earlier output isn't taken for one
    // about this output.
    warning.clear();
    std::string found;
    // The order matters: a target that is also the source must be refused before write() puts
    // anything into it, and the warning is read after write() so that it covers this output. The
    // lambda refers to local variables, so it must not be called after output() has returned.
    const auto handOut = [&] {
        writeDocument(failures::digsign, target, [&](OutputDocument& result) {
            result.refuseSource(*context.document()->document().getIstream());
            write(result.stream());
            found = context.warning();
        });
    };
    digsign([&] { context.output(handOut); });
    // An exception that leaves digsign() skips this line, so the toolkit gets the new warning only
    // when the output has gone through.
    warning = std::move(found);
}

}  // namespace

void QmToolkit::inputDigsign(const char* path, const char* password) {
    warning_.clear();  // told of another document
    // The source is made inside the step, so that a failure in making it is treated like one in
    // open().
    digsign([&] { signing_->open(sourceAt(path), password, QmCertInfo()); });
}
void QmToolkit::inputDigsign(std::istream& input, const char* password) {
    inputDigsign(input, password, QmCertInfo());
}
void QmToolkit::inputDigsign(const char* path, const QmCertInfo& certificate) {
    warning_.clear();  // told of another document
    digsign([&] { signing_->open(sourceAt(path), nullptr, certificate); });
}
void QmToolkit::inputDigsign(std::istream& input, const QmCertInfo& certificate) {
    inputDigsign(input, nullptr, certificate);
}
void QmToolkit::inputDigsign(std::istream& input, const char* password, const QmCertInfo& certificate) {
    warning_.clear();  // told of another document
    digsign([&] { signing_->open(sourceOver(input), password, certificate); });
}
DOC_EDIT_TYPE QmToolkit::getCertDocEdit() {
    return signing_->certificateEdit();
}

void QmToolkit::getDigsignFileInfo(QmFileInfo& info) const {
    digsign([&] { describe(signing_->document(), info); });
}

bool QmToolkit::enumDigsign(int page, QmDigsignInfo& info) {
    return digsign([&] { return signing_->first(page, info); });
}
bool QmToolkit::nextDigsign(QmDigsignInfo& info) {
    return digsign([&] { return signing_->next(info); });
}
bool QmToolkit::getDigsign(QmDigsignInfo& info, const char16_t* name) {
    return digsign([&] { return signing_->find(orEmpty(name), info); });
}
// The name is converted, so both overloads search with UTF-16 text. A null name counts as an empty
// one.
bool QmToolkit::getDigsign(QmDigsignInfo& info, const char* name) {
    return digsign([&] { return signing_->find(narrowToUtf16(orEmpty(name)), info); });
}
int QmToolkit::getDigsign(QmDigsignInfo& info, int number) {
    return digsign([&] { return signing_->find(number, info); });
}
int QmToolkit::getFieldCount() const {
    return signing_->fieldCount();
}
bool QmToolkit::hasUnreadableSignature() const {
    return signing_->hasUnreadableSignature();
}
bool QmToolkit::createDigsign(const QmDigsignInfo& info) {
    return digsign([&] { return signing_->create(*info.getDigsignInfo()); });
}
bool QmToolkit::deleteDigsign(const QmDigsignInfo& info) {
    return digsign([&] { return signing_->remove(*info.getDigsignInfo()); });
}

// Counts signatures, not revisions, whatever the name suggests. The number of the last revision
// comes from getDocMaxVer().
int QmToolkit::getMaxVer() const {
    return signing_->signatureCount();
}
int QmToolkit::getFieldNum(int signature) const {
    return signing_->fieldOfSignature(signature);
}
int QmToolkit::getDocMaxVer() const {
    return digsign([&] { return signing_->lastRevision(); });
}
int QmToolkit::getDocVerByDigsignName(const char16_t* name) {
    return digsign([&] { return signing_->revisionOf(orEmpty(name)); });
}
int QmToolkit::getDocVerByDigsignName(const char* name) {
    return digsign([&] { return signing_->revisionOf(narrowToUtf16(orEmpty(name))); });
}
int QmToolkit::getDocVerByFieldNum(int number) {
    return digsign([&] { return signing_->revisionOf(number); });
}
// Writes to the caller's stream without the output() function above, so warning_ stays as it was.
bool QmToolkit::getDocVerPdf(int revision, std::ostream& output) const {
    return digsign([&] { return signing_->writeRevision(revision, output); });
}

// The header calls the first parameter `output`. Here that name would hide the function output(),
// which the body calls.
void QmToolkit::outputDigsign(std::ostream& target, const QmFileInfo& settings,
                              const QmCertInfos* recipients) {
    output(*signing_, target, warning_,
           [&](std::iostream& result) { signing_->write(result, settings, recipients); });
}
void QmToolkit::outputDigsign(const char* path, const QmFileInfo& settings, const QmCertInfos* recipients) {
    // Has to come before output(), which empties the warning at once. A call without a path thus
    // changes nothing in the toolkit.
    checkPath(path);
    output(*signing_, path, warning_,
           [&](std::iostream& result) { signing_->write(result, settings, recipients); });
}
void QmToolkit::outputSignDigsign(std::ostream& target, const QmDigsignInfo& info, const QmFileInfo& settings,
                                  const QmCertInfos* recipients, DUMMY_SIGN_TYPE mode) {
    // Takes the same way as outputDigsign(), with sign() in place of write(). So the warning that
    // is read afterwards can also tell of the new signature.
    output(*signing_, target, warning_, [&](std::iostream& result) {
        signing_->sign(result, *info.getDigsignInfo(), settings, recipients, mode);
    });
}
void QmToolkit::outputSignDigsign(const char* path, const QmDigsignInfo& info, const QmFileInfo& settings,
                                  const QmCertInfos* recipients, DUMMY_SIGN_TYPE mode) {
    checkPath(path);
    output(*signing_, path, warning_, [&](std::iostream& result) {
        signing_->sign(result, *info.getDigsignInfo(), settings, recipients, mode);
    });
}
// Asks the signing context anew at each call. getWarning() instead returns the copy in warning_,
// which is taken when an output succeeds.
std::string QmToolkit::getSignatureWarning() const {
    return signing_->warning();
}
// Not a member, but a friend of QmToolkit, because it reads the private signing_.
QmCertInfos timeStampCertificates(const QmToolkit& toolkit) {
    return toolkit.signing_->timeStampCertificates();
}

}  // namespace QMPlexaCP
