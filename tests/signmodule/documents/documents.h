#pragma once

#include <gtest/gtest.h>

#include <sstream>
#include <string>
#include <vector>

#include "signmodule/api/WynModule.h"
#include "support/pdfBuilder.h"
#include "support/testPki.h"
#include "support/userStores.h"

// The text that Documents::profile() has returned, with "DATE" in place of each date.
std::string withoutDates(std::string profile);

// The outcome of an operation: its code and its output.
struct Written {
    PdfDigSigSub::WynErrCode code;
    std::string bytes;
};

// A signature field of this name that fills most of a page.
PdfDigSigSub::WynSigField visibleField(const char16_t* name, int page = 1);

// What Documents::add() needs to sign a document. By default, add() makes the field "Signature", signs it
// with SHA-256, and doesn't check the signer's certificate.
struct SigningJob {
    explicit SigningJob(const PdfDigSigSub::WynCertInfo& signer) : certificate(signer) {
        settings.signType = 3;
        settings.sigField = visibleField(u"Signature");
        settings.reason = u"Because";
    }

    PdfDigSigSub::WynOutputInfo output;
    std::vector<PdfDigSigSub::WynSigField> fields;
    PdfDigSigSub::WynWString fieldName;
    PdfDigSigSub::WynSignInfo settings;
    PdfDigSigSub::WynCertInfo certificate;
    unsigned int flags = 0;
    bool hasSettings = true;
    bool hasCertificate = true;
};

// For tests that sign and verify documents with `module`. The user trusts TestPki::root(), and has the
// certificate of TestPki::intermediate() in a store.
class Documents : public testing::Test {
protected:
    Documents();

    PdfDigSigSub::WynCertInfo certificateOf(const TestIdentity& identity) const;  // as a PKCS#12 file

    // Returns the fingerprint of the certificate.
    PdfDigSigSub::WynWString putIntoPersonalStore(const TestIdentity& identity) const;

    Written add(const std::string& file, const SigningJob& job) const;
    // The file with one more signature.
    std::string sign(const std::string& file, const char16_t* field = u"Signature",
                     const TestIdentity& signer = TestPki::signer()) const;
    // The file with these fields for later signatures.
    std::string withFields(const std::string& file, const std::vector<const char16_t*>& names) const;
    Written makeDummy(const std::string& file, const SigningJob& job, PdfDigSigSub::WynSignDataType type,
                      bool createField = true) const;

    int verify(const std::string& file, int version = 1, const char* password = nullptr) const;
    int verifyAll(const std::string& file, unsigned int flags = 0, const char* password = nullptr) const;
    std::string profile(const std::string& file, int field = 1, const char* password = nullptr) const;

    UserStores stores;
    PdfDigSigSub::WynModule module;
    const std::string plain = PdfBuilder::withPages(2).build();
};
