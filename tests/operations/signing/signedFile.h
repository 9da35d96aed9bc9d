#pragma once

#include <sstream>
#include <string>
#include <vector>

#include "operations/certificates/certInfo.h"
#include "operations/settings/fileInfo.h"
#include "operations/toolkit.h"
#include "support/testPki.h"

// Certificate and key as a caller loads them.
QMPlexaCP::QmCertInfo certInfo(const TestIdentity& identity);

// The code that an operation throws; 0 when it throws none.
template <typename Operation>
int codeOf(Operation&& operation) {
    try {
        operation();
    } catch (const QMPlexaCP::QmToolException& error) {
        return error.getErrorCode();
    }
    return 0;
}

// Why an operation fails. Empty when it succeeds, or when its exception has only a code.
template <typename Operation>
std::string reasonOf(Operation&& operation) {
    try {
        operation();
    } catch (const QMPlexaCP::QmToolException& error) {
        return error.getReason();
    }
    return {};
}

struct TextSource {
    std::istringstream source;
};
// A toolkit that holds a document open for signing.
struct SigningToolkit : private TextSource, public QMPlexaCP::QmToolkit {
    explicit SigningToolkit(const std::string& file, const char* password = "")
        : TextSource{std::istringstream(file)} {
        inputDigsign(source, password);
    }
};

// The settings that the toolkit reads from a file.
QMPlexaCP::QmFileInfo infoOf(const std::string& file, const char* password = "");

// Settings for an output that keeps the protection of its source.
QMPlexaCP::QmFileInfo plain();

struct Signing {
    std::string field = "Signature";  // sign() makes this field when there is none
    const TestIdentity* signer = &TestPki::signer();
    const char* password = "";  // not needed for files that are encrypted for TestPki::signer()
    QMPlexaCP::QmFileInfo settings = plain();
    const QMPlexaCP::QmCertInfos* recipients = nullptr;
    QMPlexaCP::DUMMY_SIGN_TYPE mode = QMPlexaCP::SIGN_REAL;
    int certify = -1;  // 0 to 2: certifies, and tells which changes stay permitted
    std::string reason = "Because";
};

// The file with one more signature.
std::string sign(const std::string& file, const Signing& how = {});

struct FoundSignature {
    std::string der;
    std::string signedBytes;
    std::size_t end;  // where the signed bytes end in the file
};
// Finds the signatures by a plain search for /ByteRange. The signature with the lowest `end` comes first.
std::vector<FoundSignature> findSignatures(const std::string& file);

// Returns what openssl says against the signatures of the file. The result is empty when the file has this
// number of signatures, openssl accepts all of them, and the last one covers the whole file.
std::string complaintsAboutBytes(const std::string& file, std::size_t signatures);
// Like complaintsAboutBytes(), with the complaints of qpdf and pdfsig as well. They open a protected file
// with the password.
std::string complaintsAbout(const std::string& file, std::size_t signatures,
                            const std::string& password = "");

// Returns the file that qpdf writes when it gets this file and these options. Returns qpdf's errors when it
// fails.
std::string throughQpdf(const std::string& file, std::vector<std::string> options);
