/*
 * Wraps a PDFCert, together with the permissions of its owner, for the users of the library. Most
 * methods pass their call on to the certificate in the record and translate the result: C strings
 * and lists become the library's own types, and numbers become enums. Loading and generating go
 * through replaceWith(), saving to a path goes through saveToFile(), and both leave the old state
 * alone on failure. The overloads that take a path or a buffer check or prepare their arguments,
 * and then call the overload that takes a stream or returns a string.
 */
#include "operations/certificates/certInfo.h"

#include <algorithm>
#include <cstdlib>

#include "common/streams/LxFileStream.h"
#include "operations/certificates/certRecords.h"
#include "operations/documentFrame.h"
#include "operations/textBuffer.h"
#include "platform/asn1Values.h"
#include "platform/textEncoding.h"

namespace QMPlexaCP {

using PDF_DigSign::PDFCert;
using TrelCommon::LxIFileStream;

namespace {

// Bits of the X.509 key usage extension. Its bits count from the highest bit of the first byte, so
// bit 0 is 0x80 and bit 3 is 0x10.
constexpr int digitalSignature = 0x80;
constexpr int dataEncipherment = 0x10;

// Copies the certificates in the order of `infos`, so that PDFCert methods can take them as a
// plain vector.
std::vector<PDFCert> certificatesOf(const QmCertInfos& infos) {
    std::vector<PDFCert> certificates;
    for (int index = 0; index < infos.size(); ++index) {
        certificates.push_back(infos[index].getCertInfo()->certificate);
    }
    return certificates;
}

using NameGetter = bool (PDFCert::*)(std::vector<std::string>&, std::vector<std::string>&) const;

// `get` fills two parallel lists, where the same index gives the type and the value of one
// attribute. When `get` fails or the lengths differ, no pair can be relied on, and the result has
// no attributes.
QmCertNames namesOf(const PDFCert& certificate, NameGetter get) {
    std::vector<std::string> types, values;
    QmCertNames names;
    if ((certificate.*get)(types, values) && types.size() == values.size()) {
        for (std::size_t index = 0; index < types.size(); ++index) {
            std::ranges::replace(values[index], '\0', ' ');  // a C string would end there
            const auto text = quillmark::textOfPlainAsn1(values[index]);
            // Each attribute keeps its text twice, in the narrow encoding and as UTF-16.
            // generate() reads only the type and the UTF-16 text back.
            names.getCertNames()->attributes.push_back(
                {types[index], *quillmark::encodeText(text, quillmark::narrowEncoding()), text});
        }
    }
    return names;
}

// `load` fills a new certificate. The new certificate replaces `target` only when `load` succeeds.
template <typename Load>
bool replaceWith(PDFCert& target, Load&& load) {
    PDFCert certificate;
    const bool isLoaded = load(certificate);
    if (isLoaded) {
        // Only the certificate is replaced. The permissions in the same record keep their values
        // through a load or generate().
        target = certificate;
    }
    return isLoaded;
}

// The file changes only when `save` wrote something.
template <typename Save>
bool saveToFile(const char* path, Save&& save) {
    OutputDocument file(path);
    // tellp() gives -1 for a stream that has failed and 0 when nothing was written, so `<= 0`
    // covers both. The return comes before handOut(), which is what lets the output reach the
    // file.
    if (!save(file.stream()) || file.stream().tellp() <= 0) {
        return false;
    }
    file.handOut();
    return true;
}

}  // namespace

// From here on `record_` is never null: each constructor makes a record, and since the class
// declares its copy operations but no moves, a move copies too. The other methods therefore use it
// without a check.
QmCertInfo::QmCertInfo() : record_(std::make_unique<qm_CertInfo>()) {}
QmCertInfo::QmCertInfo(const QmCertInfo& other) : record_(std::make_unique<qm_CertInfo>(*other.record_)) {}
// Copies into the existing record instead of making a new one, so a pointer from getCertInfo()
// stays valid. clear() works the same way.
QmCertInfo& QmCertInfo::operator=(const QmCertInfo& other) {
    *record_ = *other.record_;
    return *this;
}
// Defined here and not in the header, because the unique_ptr needs the complete type qm_CertInfo
// to delete it.
QmCertInfo::~QmCertInfo() = default;

// Also sets the permissions back to their initial values, not only the certificate.
void QmCertInfo::clear() {
    *record_ = qm_CertInfo();
}

// The record still belongs to this object. Callers can change it through the pointer, even when
// the object is const.
qm_CertInfo* QmCertInfo::getCertInfo() const {
    return record_.get();
}

bool QmCertInfo::getHasCetificate() const {
    return record_->certificate.getX509() != 0;
}
bool QmCertInfo::getHasPrivateKey() const {
    return record_->certificate.getPKey() != 0;
}
bool QmCertInfo::getWindowsCert() const {
    return record_->certificate.isWindowsCert();
}

// A null password fails before anything is read from the stream. An empty password is passed on.
bool QmCertInfo::inputP12File(std::istream& input, const char* password) {
    return password && replaceWith(record_->certificate, [&](PDFCert& certificate) {
               return certificate.loadPkcs12(input, password);
           });
}
// With a null path the stream is never opened, so is_open() turns this case and a file that can't
// be opened into the same result.
bool QmCertInfo::inputP12File(const char* path, const char* password) {
    LxIFileStream input;
    if (path) {
        input.open(path);
    }
    return input.is_open() && inputP12File(input, password);
}
bool QmCertInfo::outputP12File(std::ostream& output, const char* password, const char* friendlyName) const {
    return password && friendlyName && record_->certificate.savePkcs12(output, password, friendlyName);
}
// A null password or name makes the stream overload return false, and saveToFile() then ends
// without handing out a file.
bool QmCertInfo::outputP12File(const char* path, const char* password, const char* friendlyName) const {
    return path && saveToFile(path, [&](std::ostream& output) {
               return outputP12File(output, password, friendlyName);
           });
}

bool QmCertInfo::inputCertFile(std::istream& input, bool der) {
    return replaceWith(record_->certificate,
                       [&](PDFCert& certificate) { return certificate.loadX509(input, der); });
}
bool QmCertInfo::inputCertFile(const char* path, bool der) {
    LxIFileStream input;
    if (path) {
        input.open(path);
    }
    return input.is_open() && inputCertFile(input, der);
}
bool QmCertInfo::outputCertFile(std::ostream& output, bool der) const {
    return record_->certificate.saveX509(output, der);
}
bool QmCertInfo::outputCertFile(const char* path, bool der) const {
    return path && saveToFile(path, [&](std::ostream& output) { return outputCertFile(output, der); });
}

// Splits the subject into parallel lists of types and texts, the reverse of what namesOf() does.
// When generating fails, the current certificate and key stay.
bool QmCertInfo::generate(long serial, long validDays, const QmCertNames& subject,
                          const std::string& subjectAltName, CERT_KEY_TYPE keyType,
                          CERT_KEY_USAGE_TYPE keyUsage) {
    std::vector<std::string> types;
    std::vector<std::u16string> texts;
    for (const qm_CertName& name : subject.getCertNames()->attributes) {
        types.push_back(name.type);
        texts.push_back(name.text);
    }
    return replaceWith(record_->certificate, [&](PDFCert& certificate) {
        return certificate.generate(serial, validDays, types, texts, subjectAltName, keyType, keyUsage);
    });
}
// The null check has to come first, because making a std::string from a null pointer is undefined.
bool QmCertInfo::generate(long serial, long validDays, const QmCertNames& subject, const char* subjectAltName,
                          CERT_KEY_TYPE keyType, CERT_KEY_USAGE_TYPE keyUsage) {
    return subjectAltName &&
           generate(serial, validDays, subject, std::string(subjectAltName), keyType, keyUsage);
}

// The checks that need no revocation data come first. So a missing certificate, or a date outside
// the validity period, ends the call before checkCRL() runs.
bool QmCertInfo::isValid(bool checkRevocation, const char* date, const char* crlCacheFolder,
                         const char* directoryServer, const QmCertInfo* issuer, const QmCertInfos* otherCerts,
                         int fetchFlags, int ocspFlags) const {
    PDFCert& certificate = record_->certificate;
    if (!getHasCetificate() || !certificate.isValid(date)) {
        return false;
    }
    if (!checkRevocation) {
        return true;
    }
    // `others` has to live until checkCRL() returns, since that call gets its address. A null
    // `otherCerts` is passed on as null, not as an empty list.
    std::vector<PDFCert> others;
    if (otherCerts) {
        others = certificatesOf(*otherCerts);
    }
    return certificate.checkCRL(date, crlCacheFolder, directoryServer,
                                issuer ? &issuer->record_->certificate : nullptr,
                                otherCerts ? &others : nullptr, fetchFlags, ocspFlags);
}

// Every value except the two known sources becomes CERTVALID_NONE. For example, 0 gives 3, while 2
// stays CERTVALID_OCSP.
DIGSIGN_CERTVALID_TYPE QmCertInfo::getValid() const {
    const int source = record_->certificate.getValid();
    return source == CERTVALID_CRL || source == CERTVALID_OCSP ? static_cast<DIGSIGN_CERTVALID_TYPE>(source)
                                                               : CERTVALID_NONE;
}

bool QmCertInfo::maySign() const {
    return record_->certificate.maySign();
}

// Without a certificate, `chain` stays as it was. Otherwise the members found are appended behind
// what it already holds, whatever the verdict is.
CERT_CHAIN_TYPE QmCertInfo::checkChain(QmCertInfos& chain, const QmCertInfos& otherCerts,
                                       bool checkRevocation, const char* date, const char* crlCacheFolder,
                                       const char* directoryServer, int fetchFlags, int ocspFlags) const {
    if (!getHasCetificate()) {
        return CHAIN_BROKEN;
    }
    std::vector<PDFCert> members, others = certificatesOf(otherCerts);
    const int verdict = record_->certificate.getChain(members, others, checkRevocation, date, crlCacheFolder,
                                                      directoryServer, fetchFlags, ocspFlags);
    appendAll(chain, members);
    // An empty chain counts as broken, whatever the verdict says. Otherwise the number is cast
    // unchecked, so the values of CERT_CHAIN_TYPE must stay equal to those that getChain()
    // returns.
    return members.empty() ? CHAIN_BROKEN : static_cast<CERT_CHAIN_TYPE>(verdict);
}

// X.509 stores the version counted from 0: a stored 2 gives "v3".
std::string QmCertInfo::getVersion() const {
    return "v" + std::to_string(record_->certificate.getVersion() + 1);
}

// Turns any standard exception from getSerial() into the library's own exception type. For long
// serial numbers, getSerialNumber() gives the hexadecimal text instead.
long QmCertInfo::getSerialLongNumber() const {
    try {
        return record_->certificate.getSerial();
    } catch (const std::exception&) {
        throw QmToolException(QM_ERROR_LONG_SERIAL);
    }
}

std::string QmCertInfo::getSerialNumber() const {
    return record_->certificate.getSerialHex();
}
std::string QmCertInfo::getSignAlgorithm() const {
    return record_->certificate.getSignAlgorithm();
}
std::string QmCertInfo::getNotBefore(bool) const {
    return record_->certificate.getNotBefore();
}
std::string QmCertInfo::getNotAfter(bool) const {
    return record_->certificate.getNotAfter();
}
std::string QmCertInfo::getPublicKeyAlgorithm() const {
    return record_->certificate.getPublicKeyAlgorithm();
}
std::string QmCertInfo::getPublicKey() const {
    return record_->certificate.getPublicKey();
}
std::string QmCertInfo::getOcspUrl() const {
    return record_->certificate.getOcspUrl();
}
std::string QmCertInfo::getHashAlgorithm() const {
    return {};
}
std::string QmCertInfo::getHash() const {
    std::string hash;
    record_->certificate.getHashHex(hash);
    return hash;
}

// The buffer overloads from here on all copy the result of the overload that returns a string.
// That temporary string lives until the end of the statement, so the copy can read from it.
char* QmCertInfo::getVersion(char* buffer, int size) const {
    return copyUnlessEmpty(getVersion(), buffer, size);
}
char* QmCertInfo::getSerialNumber(char* buffer, int size) const {
    return copyUnlessEmpty(getSerialNumber(), buffer, size);
}
char* QmCertInfo::getSignAlgorithm(char* buffer, int size) const {
    return copyUnlessEmpty(getSignAlgorithm(), buffer, size);
}
char* QmCertInfo::getNotBefore(char* buffer, int size, bool) const {
    return copyUnlessEmpty(getNotBefore(), buffer, size);
}
char* QmCertInfo::getNotAfter(char* buffer, int size, bool) const {
    return copyUnlessEmpty(getNotAfter(), buffer, size);
}
char* QmCertInfo::getPublicKeyAlgorithm(char* buffer, int size) const {
    return copyUnlessEmpty(getPublicKeyAlgorithm(), buffer, size);
}
char* QmCertInfo::getPublicKey(char* buffer, int size) const {
    return copyUnlessEmpty(getPublicKey(), buffer, size);
}
char* QmCertInfo::getOcspUrl(char* buffer, int size) const {
    return copyUnlessEmpty(getOcspUrl(), buffer, size);
}
char* QmCertInfo::getHashAlgorithm(char* buffer, int size) const {
    return copyUnlessEmpty(getHashAlgorithm(), buffer, size);
}
char* QmCertInfo::getHash(char* buffer, int size) const {
    return copyUnlessEmpty(getHash(), buffer, size);
}

// The four name getters differ only in the PDFCert method that they hand to namesOf().
QmCertNames QmCertInfo::getIssuer() const {
    return namesOf(record_->certificate, &PDFCert::getIssuer);
}
QmCertNames QmCertInfo::getSubject() const {
    return namesOf(record_->certificate, &PDFCert::getSubject);
}
QmCertNames QmCertInfo::getIssuerAlt() const {
    return namesOf(record_->certificate, &PDFCert::getIssuerAlt);
}
QmCertNames QmCertInfo::getSubjectAlt() const {
    return namesOf(record_->certificate, &PDFCert::getSubjectAlt);
}

// Without the bit for encryption the answer is USAGE_SIGN, even if the signature bit is missing
// too. So 0x80 and 0 both give USAGE_SIGN, 0x10 gives USAGE_ENCRYPT, and 0x90 gives
// USAGE_SIGN_AND_ENCRYPT.
CERT_KEY_USAGE_TYPE QmCertInfo::getKeyUsage() const {
    const int usage = record_->certificate.getKeyUsage();
    if (!(usage & dataEncipherment)) {
        return USAGE_SIGN;
    }
    return usage & digitalSignature ? USAGE_SIGN_AND_ENCRYPT : USAGE_ENCRYPT;
}

QmCertStrings QmCertInfo::getCrlDistPoint() const {
    QmCertStrings urls;
    for (const char* url : record_->certificate.getCrlUrl()) {
        // The loop owns each text and must release it with free(), not delete. `owner` does this
        // at the end of each pass, also when add() throws, so `urls` can't keep the pointer
        // itself.
        const std::unique_ptr<const char, void (*)(const char*)> owner(
            url, [](const char* text) { std::free(const_cast<char*>(text)); });
        urls.add(url);
    }
    return urls;
}

void QmCertInfo::showDialog(void* parentWindow) const {
    record_->certificate.display(parentWindow);
}

// The permissions are plain values in the record. No method of this class acts on them; they are
// only stored, copied along with the object and reset by clear().
bool QmCertInfo::getCopyPermission() const {
    return record_->canCopy;
}
void QmCertInfo::setCopyPermission(bool allowed) {
    record_->canCopy = allowed;
}
bool QmCertInfo::getAccessPermission() const {
    return record_->canAccess;
}
void QmCertInfo::setAccessPermission(bool allowed) {
    record_->canAccess = allowed;
}
DOC_PRINT_TYPE QmCertInfo::getDocPrint() const {
    return record_->print;
}
void QmCertInfo::setDocPrint(DOC_PRINT_TYPE print) {
    record_->print = print;
}
DOC_EDIT_TYPE QmCertInfo::getDocEdit() const {
    return record_->edit;
}
void QmCertInfo::setDocEdit(DOC_EDIT_TYPE edit) {
    record_->edit = edit;
}

}  // namespace QMPlexaCP
