/*
 * Loads the input as an X.509 certificate and, if that succeeds, calls the functions that read its
 * parts. The results are thrown away, because only crashes and unexpected exceptions matter.
 */
#include <sstream>

#include "digsign/certificates/PDFCert.h"

extern "C" int LLVMFuzzerTestOneInput(const unsigned char* data, std::size_t size) {
    PDF_DigSign::PDFCert certificate;
    std::istringstream in(std::string(reinterpret_cast<const char*>(data), size));
    if (!certificate.loadX509(in, true)) {
        return 0;
    }
    // Only the serial number may throw. An exception from one of the other calls leaves the
    // function and ends the run.
    try {
        certificate.getSerial();
    } catch (const std::exception&) {
    }
    std::vector<std::string> names, values;
    certificate.getSubject(names, values);
    certificate.getIssuer(names, values);
    certificate.getSubjectAlt(names, values);
    certificate.getIssuerAlt(names, values);
    std::string text, longName;
    for (const std::string& name : names) {
        certificate.getOidName(name, text, longName);
    }
    certificate.getHashHex(text);
    certificate.getSerialHex();
    // The certificate's own limits are used as the times to check, so the comparison runs exactly
    // at both ends.
    certificate.isValid(certificate.getNotBefore().c_str());
    certificate.isValid(certificate.getNotAfter().c_str());
    certificate.getSignAlgorithm();
    certificate.getPublicKeyAlgorithm();
    certificate.getPublicKey();
    certificate.getKeyUsage();
    certificate.getVersion();
    certificate.getOcspUrl();
    for (const char* url : certificate.getCrlUrl()) {
        // The caller owns these texts and must free each one, or the fuzzer would report a leak.
        std::free(const_cast<char*>(url));
    }
    return 0;
}
