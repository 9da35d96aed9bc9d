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

template <typename Step>
auto digsign(Step&& step) {
    return withFailures(failures::digsign, step);
}

auto sourceAt(const char* path) {
    return std::make_unique<std::ifstream>(path ? path : "", std::ios::binary);
}
auto sourceOver(std::istream& input) {
    return std::make_unique<std::istream>(input.rdbuf());
}

void checkPath(const char* path) {
    if (!path) {
        throw QmToolException(QM_ERROR_DIGSIGN, "No file was named for the output.");
    }
}

// Each of the next two functions returns a step for writeDocument(). The step of writeWith() writes the open
// document. The step of signWith() also signs it.
auto writeWith(SigningContext& context, const QmFileInfo& settings, const QmCertInfos* recipients,
               std::string& warning) {
    warning.clear();
    return [&, recipients](OutputDocument& output) {
        output.refuseSource(*context.document()->document().getIstream());
        context.write(output.stream(), settings, recipients);
        warning = context.warning();
    };
}
auto signWith(SigningContext& context, const QmDigsignInfo& info, const QmFileInfo& settings,
              const QmCertInfos* recipients, DUMMY_SIGN_TYPE mode, std::string& warning) {
    warning.clear();
    return [&, recipients, mode](OutputDocument& output) {
        output.refuseSource(*context.document()->document().getIstream());
        context.sign(output.stream(), *info.getDigsignInfo(), settings, recipients, mode);
        warning = context.warning();
    };
}

}  // namespace

void QmToolkit::inputDigsign(const char* path, const char* password) {
    digsign([&] { signing_->open(sourceAt(path), password, QmCertInfo()); });
}
void QmToolkit::inputDigsign(std::istream& input, const char* password) {
    inputDigsign(input, password, QmCertInfo());
}
void QmToolkit::inputDigsign(const char* path, const QmCertInfo& certificate) {
    digsign([&] { signing_->open(sourceAt(path), nullptr, certificate); });
}
void QmToolkit::inputDigsign(std::istream& input, const QmCertInfo& certificate) {
    inputDigsign(input, nullptr, certificate);
}
void QmToolkit::inputDigsign(std::istream& input, const char* password, const QmCertInfo& certificate) {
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
bool QmToolkit::getDocVerPdf(int revision, std::ostream& output) const {
    return digsign([&] { return signing_->writeRevision(revision, output); });
}

void QmToolkit::outputDigsign(std::ostream& output, const QmFileInfo& settings,
                              const QmCertInfos* recipients) {
    writeDocument(failures::digsign, output, writeWith(*signing_, settings, recipients, warning_));
}
void QmToolkit::outputDigsign(const char* path, const QmFileInfo& settings, const QmCertInfos* recipients) {
    checkPath(path);
    writeDocument(failures::digsign, path, writeWith(*signing_, settings, recipients, warning_));
}
void QmToolkit::outputSignDigsign(std::ostream& output, const QmDigsignInfo& info, const QmFileInfo& settings,
                                  const QmCertInfos* recipients, DUMMY_SIGN_TYPE mode) {
    writeDocument(failures::digsign, output, signWith(*signing_, info, settings, recipients, mode, warning_));
}
void QmToolkit::outputSignDigsign(const char* path, const QmDigsignInfo& info, const QmFileInfo& settings,
                                  const QmCertInfos* recipients, DUMMY_SIGN_TYPE mode) {
    checkPath(path);
    writeDocument(failures::digsign, path, signWith(*signing_, info, settings, recipients, mode, warning_));
}
std::string QmToolkit::getSignatureWarning() const {
    return signing_->warning();
}
QmCertInfos timeStampCertificates(const QmToolkit& toolkit) {
    return toolkit.signing_->timeStampCertificates();
}

}  // namespace QMPlexaCP
