/*
 * Makes self-signed certificates with PDFCert::generate and checks them through the OpenSSL
 * library and through the text that the openssl tool prints. Small helpers fill in default
 * arguments, turn validity dates into seconds and pipe the certificate to the tool. The tests
 * cover the contents and their order, names in different narrow encodings, and refused input,
 * including what a refusal does to a certificate that the object already holds.
 */
#include <gmock/gmock.h>

#include <sstream>

#include "digsign/certificates/PDFCert.h"
#include "platform/asn1Values.h"
#include "platform/cryptoObjects.h"
#include "support/environmentVariable.h"
#include "support/runTool.h"

using PDF_DigSign::PDFCert;

namespace {

using Texts = std::vector<std::string>;

constexpr const char* commonName = "2.5.4.3";
constexpr const char* emailAddress = "1.2.840.113549.1.9.1";

bool generate(PDFCert& certificate, Texts oids, Texts values, const std::string& alternative = {},
              long serial = 7, long days = 365, int keyType = 0, int keyUsage = 0) {
    return certificate.generate(serial, days, oids, values, alternative, keyType, keyUsage);
}

// getX509 gives the pointer as an integer, so it is cast back here; nothing is freed, as the
// object keeps the certificate. The caller picks the date by passing X509_get0_notBefore or
// X509_get0_notAfter.
std::int64_t seconds(const PDFCert& certificate, const ASN1_TIME* (*get)(const X509*)) {
    return quillmark::secondsOfAsn1(get(reinterpret_cast<const X509*>(certificate.getX509()))).value();
}

std::string opensslText(const PDFCert& certificate) {
    std::ostringstream pem;
    EXPECT_TRUE(certificate.saveX509(pem, false));
    // With show_type the tool prints the ASN.1 string type before each name value, so tests can
    // tell PRINTABLESTRING from UTF8STRING.
    const ToolResult result =
        runTool({"openssl", "x509", "-noout", "-text", "-nameopt", "multiline,show_type"}, pem.str());
    EXPECT_EQ(result.exitCode, 0) << result.errors;
    return result.output;
}

}  // namespace

TEST(SelfSignedCertificate, HoldsWhatWasAskedFor) {
    PDFCert made;
    ASSERT_TRUE(generate(made, {"2.5.4.6", "1.2.3.4.5.6.7", commonName, emailAddress, "2.5.4.10"},
                         {"JP", "unknown", "a@b.c", "a@b.c", "Acme"}, "email:a@b.c", 7, 365, 1, 2));
    EXPECT_FALSE(made.isWindowsCert());
    EXPECT_EQ(made.getSerial(), 7);
    EXPECT_EQ(seconds(made, X509_get0_notAfter) - seconds(made, X509_get0_notBefore), 365 * 86400);

    const std::string text = opensslText(made);
    std::size_t position = 0;
    for (const char* expected :
         {"sha1WithRSAEncryption", "countryName               = PRINTABLESTRING:JP",
          "commonName                = PRINTABLESTRING:a@b.c", "emailAddress              = IA5STRING:a@b.c",
          "organizationName          = PRINTABLESTRING:Acme", "Public-Key: (2048 bit)", "Basic Constraints:",
          "CA:FALSE", "Netscape Comment:", "\"Made by QuillMark\"", "Subject Key Identifier:",
          "Authority Key Identifier:", "Key Usage:", "Digital Signature, Non Repudiation, Data Encipherment",
          "Subject Alternative Name:", "email:a@b.c"}) {
        // Each search starts where the last match began, which enforces the order of the list. The
        // 1.2.3.4.5.6.7 entry is not looked for; it just must not make generate fail.
        const std::size_t found = text.find(expected, position);
        ASSERT_NE(found, std::string::npos) << expected << " is missing or too early in\n" << text;
        position = found;
    }

    X509* certificate = reinterpret_cast<X509*>(made.getX509());
    EXPECT_EQ(X509_verify(certificate, X509_get0_pubkey(certificate)), 1);
    // The tool prints the issuer before the subject, so the names found above are the issuer's;
    // this comparison extends the result to the subject.
    EXPECT_EQ(X509_NAME_cmp(X509_get_subject_name(certificate), X509_get_issuer_name(certificate)), 0);
    std::ostringstream container;
    EXPECT_TRUE(made.savePkcs12(container, "secret", "mine"));
}

TEST(SelfSignedCertificate, KeepsNamesInEveryEncoding) {
    for (const auto& [encoding, name] :
         {std::pair("WINDOWS31J", "\x8E\x52\x93\x63"), std::pair("WINDOWS31J", "\xB1\xB2"),
          std::pair("UTF-8", "caf\xC3\xA9")}) {
        // Set before generate and alive until the end of the pass, so the name is written and read
        // back under the same encoding.
        const EnvironmentVariable narrow("PLX_MBCS_ENCODING", encoding);
        PDFCert made;
        ASSERT_TRUE(generate(made, {commonName}, {name}));
        Texts names, values;
        made.getSubject(names, values);
        EXPECT_THAT(values, testing::ElementsAre(name));
        EXPECT_THAT(opensslText(made), testing::HasSubstr("UTF8STRING"));
    }
}

TEST(SelfSignedCertificate, RefusesWhatCannotBeMade) {
    PDFCert made;
    ASSERT_TRUE(generate(made, {commonName}, {"x"}, "", 7, 40000));
    // 40000 days are 3456000000 seconds, more than a 32-bit int holds, hence the LL.
    EXPECT_EQ(seconds(made, X509_get0_notAfter) - seconds(made, X509_get0_notBefore), 40000LL * 86400);

    EXPECT_FALSE(generate(made, {}, {}));
    EXPECT_FALSE(generate(made, {commonName, commonName}, {"x"}));
    EXPECT_FALSE(generate(made, {commonName}, {"x"}, "", 0));
    EXPECT_FALSE(generate(made, {commonName}, {"x"}, "", 7, 0));
    EXPECT_NE(made.getX509(), 0u);  // the certificate that was made first is still there

    EXPECT_FALSE(generate(made, {commonName}, {"x"}, "dirName:x"));
    // Unlike the refusals above, a bad alternative name costs the object its earlier certificate.
    EXPECT_EQ(made.getX509(), 0u);
    // To OpenSSL, email:move is an instruction to move addresses out of the subject, not an
    // address.
    EXPECT_FALSE(generate(made, {commonName}, {"x"}, "email:move"));
    EXPECT_FALSE(generate(made, {commonName}, {"x"}, "", 7, 4000000));  // beyond the year 9999
}
