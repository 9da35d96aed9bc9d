/*
 * Carries out the steps that tests of signed documents share. The constructor fills the
 * certificate stores before a test's own code runs. The methods wrap a file's bytes in string
 * streams, call `module` and hand back its code or output, so a test can feed one step's bytes to
 * the next. sign() and withFields() build a job and go through add(), and a code other than 0
 * fails the running test.
 */
#include "signmodule/documents/documents.h"

#include <filesystem>

#include "operations/certificates/windowsStore.h"
#include "platform/digest.h"
#include "platform/hexText.h"
#include "platform/textEncoding.h"

using namespace PdfDigSigSub;

namespace {

std::string fingerprintOf(const TestIdentity& identity) {
    const std::string der = identity.certificateDer();
    // The SHA-1 digest of the DER form in hex digits is what Windows calls a certificate's
    // thumbprint.
    return quillmark::hexText(
        quillmark::digestOf(EVP_sha1(), {reinterpret_cast<const unsigned char*>(der.data()), der.size()}),
        quillmark::HexCase::upper);
}

WynWString wide(const std::string& utf8) {
    return quillmark::decodeText(utf8, "UTF-8").value().c_str();
}

}  // namespace

std::string withoutDates(std::string profile) {
    const std::string label = "Date = ";
    for (std::size_t at = 0; (at = profile.find(label, at)) != std::string::npos;) {
        // Steps over the label first, so the next search starts behind it. "Date = 2024" becomes
        // "Date = DATE". In a last line without a line break, the rest of the text is replaced.
        at += label.size();
        profile.replace(at, profile.find('\n', at) - at, "DATE");
    }
    return profile;
}

WynSigField visibleField(const char16_t* name, int page) {
    WynSigField field;
    field.name = name;
    field.page = page;
    field.ax = 10;
    field.ay = 10;
    field.bx = 190;
    field.by = 90;
    return field;
}

Documents::Documents() {
    stores.put("ROOT", TestPki::root());
    stores.put("ADDRESSBOOK", TestPki::intermediate());
}

WynWString Documents::putIntoPersonalStore(const TestIdentity& identity) const {
    std::istringstream file(makePkcs12(identity, "secret"));
    return wide(QMPlexaCP::QmWindowsStore().importP12File(file, "secret").getHash());
}

WynCertInfo Documents::certificateOf(const TestIdentity& identity) const {
    // Named by the fingerprint, so the files of several identities don't replace each other.
    const std::string path = stores.folder.file(fingerprintOf(identity) + ".p12");
    writeFile(path, makePkcs12(identity, "secret"));
    WynCertInfo info;
    info.certDefine.filePath = wide(path);
    info.certDefine.pkcs12Passwd = u"secret";
    return info;
}

Written Documents::add(const std::string& file, const SigningJob& job) const {
    std::istringstream input(file);
    std::ostringstream output;
    // Without fields, the count is 0 and the pointer null. The two flags of the job decide whether
    // settings and certificate are passed or null.
    const WynErrCode code = module.addDigSig(input, output, job.output, static_cast<int>(job.fields.size()),
                                             job.fields.empty() ? nullptr : job.fields.data(), &job.fieldName,
                                             job.hasSettings ? &job.settings : nullptr,
                                             job.hasCertificate ? &job.certificate : nullptr, job.flags);
    return {code, output.str()};
}

std::string Documents::sign(const std::string& file, const char16_t* field,
                            const TestIdentity& signer) const {
    SigningJob job(certificateOf(signer));
    job.settings.sigField = visibleField(field);
    const Written signedFile = add(file, job);
    // ASSERT_EQ can't stand here, since it returns without a value.
    EXPECT_EQ(signedFile.code, 0);
    return signedFile.bytes;
}

std::string Documents::withFields(const std::string& file, const std::vector<const char16_t*>& names) const {
    SigningJob job{WynCertInfo()};
    for (const char16_t* name : names) {
        job.fields.push_back(visibleField(name));
    }
    // With fields but no settings, add() makes the fields and signs nothing.
    job.hasSettings = false;
    const Written prepared = add(file, job);
    EXPECT_EQ(prepared.code, 0);
    return prepared.bytes;
}

Written Documents::makeDummy(const std::string& file, const SigningJob& job, WynSignDataType type,
                             bool createField) const {
    std::istringstream input(file);
    std::ostringstream output;
    const WynErrCode code = module.makeDigSig(input, output, job.output, createField, job.fieldName,
                                              job.settings, job.certificate, type, nullptr);
    return {code, output.str()};
}

int Documents::verify(const std::string& file, int version, const char* password) const {
    std::istringstream input(file);
    return module.signatureVerify(input, version, password, nullptr);
}

int Documents::verifyAll(const std::string& file, unsigned int flags, const char* password) const {
    std::istringstream input(file);
    return module.allVerify(input, flags, password, nullptr);
}

std::string Documents::profile(const std::string& file, int field, const char* password) const {
    std::istringstream input(file);
    WynWString report;
    const int status = module.getDigSigProfile(input, field, &report, password, nullptr);
    std::ostringstream text;
    // The status goes first, so one comparison covers the code and the report.
    text << status << '\n';
    report.getUTF8(text);
    return text.str();
}
