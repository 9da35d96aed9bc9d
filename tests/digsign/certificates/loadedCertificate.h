/*
 * Turns a test identity into a PDFCert through its DER bytes; a failed load fails the test without
 * stopping it.
 */
#pragma once

#include <gtest/gtest.h>

#include <sstream>

#include "digsign/certificates/PDFCert.h"
#include "support/testPki.h"

inline PDF_DigSign::PDFCert load(const TestIdentity& identity) {
    PDF_DigSign::PDFCert certificate;
    std::istringstream in(identity.certificateDer());
    EXPECT_TRUE(certificate.loadX509(in, true));
    return certificate;
}
