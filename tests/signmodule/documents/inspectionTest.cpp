/*
 * Builds small documents in memory, signs them and checks what the module reports about them: text
 * profiles, signature and field numbers, extracted bytes, certificate names and the result of
 * clearing a signature. Fixture helpers such as add() and sign() produce the bytes, and string
 * streams carry them into the module. Several calls in a row read the same stream, so a call has
 * to work wherever the one before it left off. Failures are compared by their exact negative code,
 * because callers tell the cases apart by it.
 */
#include <gmock/gmock.h>

#include "operations/signing/signedFile.h"
#include "signmodule/documents/documents.h"
#include "support/qpdfCheck.h"
#include "support/runTool.h"
#include "support/timeStampServer.h"

using namespace PdfDigSigSub;

namespace {

using InspectDocuments = Documents;

// Expected values can then be written as ordinary literals, even with letters outside ASCII.
std::string utf8(const WynWString& text) {
    std::ostringstream bytes;
    text.getUTF8(bytes);
    return bytes.str();
}

}  // namespace

// Only First is signed and Second stays an empty field, so one file serves both kinds of report.
TEST_F(InspectDocuments, ReportEveryFieldInLines) {
    const TimeStampServer server;
    SigningJob job(certificateOf(TestPki::signer()));
    job.fields = {visibleField(u"First", 2), WynSigField()};
    // The report prints these two fractions as first and fourth number of the Rect line, without
    // rounding them.
    job.fields[0].ax = 72.5F;
    job.fields[0].by = 595.276F;
    job.fields[1].name = u"Second";
    job.fieldName = u"First";
    job.settings.location = u"Here";
    // A line break in a value could pass for a new line of the report. The expected text has a
    // space there, so the entry stays on one line.
    job.settings.contactInfo = u"a\nSigned = No";
    job.settings.timestampType = 2;
    const std::string address = server.address();
    // Each char becomes one UTF-16 unit, which is right only for ASCII text such as this address.
    job.settings.timestampUrl = std::u16string(address.begin(), address.end()).c_str();
    const Written file = add(plain, job);
    ASSERT_EQ(file.code, 0);

    // The first line is the result code and the report follows it. Dates change from run to run,
    // so withoutDates() has to put DATE in their place before the comparison.
    const std::string expected =
        "1\n"
        "Signature field Number = 1\n"
        "Signature field Name = First\n"
        "Signature field Page = 2\n"
        "Signature field Rect = 72.5 / 10 / 190 / 595.276\n"
        "Signed = Yes.\n"
        "Signature Dict Name = Test Signer\n"
        "Signature Dict Date = DATE\n"
        "Signature Dict Reason = Because\n"
        "Signature Dict Location = Here\n"
        "Signature Dict ContactInfo = a Signed = No\n"
        "Signature Data Subject name = Test Signer\n"
        "Signature Data Issuer name = Test Intermediate\n"
        "Timestamped = Yes.\n"
        "Timestamp Data Date = DATE\n"
        "Timestamp Data Hash Type = SHA-2(512bit)\n"
        "Timestamp Data Issuer name = Test Intermediate\n";
    EXPECT_EQ(withoutDates(profile(file.bytes, 0)), expected);
    EXPECT_EQ(profile(file.bytes, 2),
              "0\nSignature field Number = 2\nSignature field Name = Second\nSignature field Page = 1\n"
              "Signature Rect = [invisible]\nSigned = No (Only signature field).\n");
    // With two fields, number 3 is out of range. Text that is no PDF and empty input have codes of
    // their own, and no report follows any of the three.
    EXPECT_EQ(profile(file.bytes, 3), "-495\n");
    EXPECT_EQ(profile("no PDF"), "-494\n");
    EXPECT_EQ(profile(""), "-499\n");
}

// Signatures are numbered in the order of signing, not by field. Third is signed first, so version
// 1 belongs to field 3 and version 2 to field 1.
TEST_F(InspectDocuments, NumberTheirSignatures) {
    const std::string fields = withFields(plain, {u"First", u"Second", u"Third"});
    SigningJob job(certificateOf(TestPki::signer()));
    job.settings.sigField.name.clear();
    job.fieldName = u"Third";
    const std::string once = add(fields, job).bytes;
    job.certificate = certificateOf(TestPki::secondSigner());
    job.fieldName = u"First";
    const std::string file = add(once, job).bytes;

    std::istringstream input(file);
    // Without a field number the call counts the signed versions. With one it returns the version
    // in which that field was signed: 1 for field 3, and 0 for field 2, which is unsigned.
    EXPECT_EQ(module.getDocVersion(input, nullptr, nullptr), 2);
    EXPECT_EQ(module.getDocVersion(input, 3, nullptr, nullptr), 1);
    EXPECT_EQ(module.getDocVersion(input, 2, nullptr, nullptr), 0);
    // Numbers below 1 count as version 1 here, so -5 and 0 also lead to field 3. A number above
    // the last version is an error.
    for (const auto& [version, field] : {std::pair(-5, 3), {0, 3}, {1, 3}, {2, 1}, {3, -495}}) {
        EXPECT_EQ(module.getFieldNum(input, version, nullptr, nullptr), field) << version;
    }
    EXPECT_EQ(module.getMdpPermission(input, 1, nullptr, nullptr), 0);
    WynNamesSet names;
    EXPECT_EQ(module.getFieldNames(input, names, nullptr, nullptr), 3);
    // find() counts from zero, while field numbers start at one.
    EXPECT_EQ(names.find(u"Third"), 2);
    std::istringstream unsignedFile(plain), nothing;
    // The set still holds three names from the call before. A failing call must empty it, or a
    // caller would take them for names of this file.
    EXPECT_EQ(module.getFieldNames(unsignedFile, names, nullptr, nullptr), -497);
    EXPECT_TRUE(names.empty());
    EXPECT_EQ(module.getDocVersion(unsignedFile, nullptr, nullptr), 0);
    EXPECT_EQ(module.getFieldNames(nothing, names, nullptr, nullptr), -499);

    // Takes a pointer to a member function, because these operations share one parameter list. The
    // output is returned even when an error code is expected.
    const auto extract = [&](auto operation, int version, int code = 0) {
        std::ostringstream output;
        EXPECT_EQ((module.*operation)(input, output, version, nullptr, nullptr), code);
        return output.str();
    };
    // The second signature was appended, so version 1 must be byte for byte the file as it was
    // after the first signing.
    EXPECT_TRUE(extract(&WynModule::getDocVersionPdf, 1) == once);
    // getDocVersionPdf() refuses to write a signed version whose bytes were changed. When the signature is of
    // an unknown kind, the function writes the version, because nobody can tell whether it was changed.
    for (const std::string& whole : {once, file}) {
        // In the first round version 1 is the whole file, in the second more bytes follow it.
        std::string changed = whole;
        // Flipping a bit keeps the length, so the offsets stored in the file still fit.
        changed[12] ^= 1;
        std::istringstream source(changed);
        std::ostringstream seen;
        EXPECT_EQ(module.getDocVersionPdf(source, seen, 1, nullptr, nullptr), WYN_ERROR_GET_INFO);
        EXPECT_EQ(seen.str(), "");
        // Both names have 11 characters, so again nothing moves. find() meets the first signature,
        // the one that version 1 depends on.
        changed.replace(changed.find("/adbe.pkcs7"), 11, "/none.pkcs7");
        source.str(changed);
        EXPECT_EQ(module.getDocVersionPdf(source, seen, 1, nullptr, nullptr), 0);
        EXPECT_TRUE(seen.str() == changed.substr(0, once.size()));
    }
    EXPECT_TRUE(extract(&WynModule::getSignCert, 1) == TestPki::signer().certificateDer());
    // Here -1 means the last signature, unlike in getFieldNum(), where -5 led to the first.
    EXPECT_TRUE(extract(&WynModule::getSignCert, -1) == TestPki::secondSigner().certificateDer());
    EXPECT_TRUE(extract(&WynModule::getSignData, 1) == findSignatures(file)[0].der);
    extract(&WynModule::getSignCert, 3, -495);
    extract(&WynModule::getTimeStampToken, 1, -492);
    extract(&WynModule::getTimeStampCert, 1, -492);
    std::ostringstream output;
    // With no signature at all, asking for the last one and asking for number 1 give different
    // codes.
    EXPECT_EQ(module.getSignData(unsignedFile, output, -1, nullptr, nullptr), -497);
    EXPECT_EQ(module.getSignData(unsignedFile, output, 1, nullptr, nullptr), -495);

    // One signature remains after clearing, but the bytes it covers have changed, so it no longer
    // verifies as intact.
    const std::string cleared = extract(&WynModule::clearDigSig, 2);
    std::istringstream rest(cleared);
    EXPECT_EQ(module.getDocVersion(rest, nullptr, nullptr), 1);
    EXPECT_EQ(verify(cleared), WYN_VERIFY_MODIFIED);
    extract(&WynModule::clearDigSig, 3, -495);
}

// Clearing writes the document anew, and the result must still be encrypted under the same
// password.
TEST_F(InspectDocuments, KeepTheirProtectionWhenASignatureIsCleared) {
    SigningJob job(certificateOf(TestPki::signer()));
    job.output.encryptionType = 1;
    job.output.setUserPasswd(u"user");
    std::istringstream input(add(plain, job).bytes);
    std::ostringstream output;
    ASSERT_EQ(module.clearDigSig(input, output, 1, "user", nullptr), 0);
    const TemporaryFolder folder;
    writeFile(folder.file("in.pdf"), output.str());
    // With this option, qpdf exits with 0 only if the file can't be opened without a password.
    EXPECT_EQ(runTool({"qpdf", "--requires-password", folder.file("in.pdf")}).exitCode, 0);
    expectClean(output.str(), "user");
}

TEST_F(InspectDocuments, NamePeopleOneByOne) {
    // The subject has two common names, and the reports must use the last one, Jörg. Its byte F6
    // is not valid UTF-8 by itself, so the name has to be converted.
    const TestIdentity withUnit = issueCertificate(
        {.subject = {{"O", "Company"}, {"OU", "Sales"}, {"CN", "Users"}, {"CN", "J\xF6rg", V_ASN1_T61STRING}},
         .issuer = &TestPki::intermediate(),
         .extensions = {{"subjectAltName", "email:one@example.com"}}});
    // Without a common name, the reports fall back to the organization.
    const TestIdentity withoutName =
        issueCertificate({.subject = {{"O", "Company"}}, .issuer = &TestPki::intermediate()});
    const std::string file = sign(sign(plain, u"First", withUnit), u"Second", withoutName);
    std::istringstream input(file);
    WynCertNames names;
    WynCertAltNames others;
    ASSERT_EQ(module.signatureCertNames(input, 1, names, nullptr, nullptr), 0);
    ASSERT_EQ(module.signatureCertAltNames(input, 1, others, nullptr, nullptr), 0);
    EXPECT_EQ(utf8(names.subject), "O=Company, OU=Sales, CN=Users, CN=Jörg");
    EXPECT_THAT(profile(file, 1), testing::AllOf(testing::HasSubstr("Signature Dict Name = Jörg\n"),
                                                 testing::HasSubstr("Signature Data Subject name = Jörg\n")));
    EXPECT_EQ(utf8(names.subjectOU), "Sales");
    EXPECT_EQ(utf8(names.issuerCN), "Test Intermediate");
    EXPECT_EQ(names.fingerPrint.size(), 40u);
    EXPECT_EQ(utf8(others.subjectAltEmail), "one@example.com");
    // The same objects are filled again, so values of the first signer, such as Sales, must not
    // survive.
    ASSERT_EQ(module.signatureCertNames(input, 2, names, nullptr, nullptr), 0);
    ASSERT_EQ(module.signatureCertAltNames(input, 2, others, nullptr, nullptr), 0);
    EXPECT_TRUE(names.subjectOU.empty() && names.subjectCN.empty() && others.subjectAltEmail.empty());
    EXPECT_EQ(utf8(names.subjectO), "Company");
    EXPECT_THAT(profile(file, 2),
                testing::AllOf(testing::HasSubstr("Signature Dict Name = Company\n"),
                               testing::HasSubstr("Signature Data Subject name = Company\n")));
    // timestampCertNames() answers with the number that profile() gives for text that is no PDF. A
    // code has a meaning only together with its function.
    EXPECT_EQ(module.signatureCertNames(input, 3, names, nullptr, nullptr), -495);
    EXPECT_EQ(module.timestampCertNames(input, 1, names, nullptr, nullptr), -494);

    std::istringstream der(withUnit.certificateDer()), pdf(plain);
    // This call reads a bare DER certificate, so a PDF is the wrong input for it.
    EXPECT_EQ(module.getCertImageNames(der, names, others), 0);
    EXPECT_EQ(utf8(names.subjectCN), "Jörg");
    EXPECT_EQ(module.getCertImageNames(pdf, names, others), -491);
}
