/*
 * Checks encryption for the holders of certificates, first in whole PDF files and then in single
 * envelopes. For the files, a `PDFEncrypt` carries the state both ways: recipients or keys are set
 * in it before a file is written or opened, and the outcome is read from it afterwards. The
 * helpers write a protected sample, open it with a certificate and a key, and count its envelopes.
 * PdfBox serves as a second opinion on the format. The envelope tests do without a PDF and seal,
 * store, read and open a message through streams and files.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <sstream>

#include "pdfbase/object/array.h"
#include "pdfbase/security/encryptionEnvelope.h"
#include "smallPdf.h"
#include "support/pdfBox.h"
#include "support/temporaryFolder.h"
#include "support/testPki.h"

using namespace std::string_literals;

namespace PDF_Base {
namespace {

using Recipient = PDFEncrypt::B_PKIProperty;

// Certificate and key are separate arguments so that a test can pair a certificate with somebody
// else's key. They must be set before the file is opened. Success isn't checked here: callers ask
// the returned object with `GetPKIKeyState`.
PDFEncrypt openWith(const SmallPdf& pdf, const TestIdentity& certificate, const TestIdentity& key) {
    PDFEncrypt security;
    security.setPKIDekey(key.keyHandle(), certificate.certificateHandle());
    pdf.open(security);
    return security;
}

// A failed ASSERT leaves this helper only, so the calling test goes on with its next identity.
void expectOpens(const SmallPdf& pdf, const TestIdentity& identity, int permissions) {
    const PDFEncrypt security = openWith(pdf, identity, identity);
    ASSERT_EQ(security.getFilterType(), FILTER_PUBLIC_KEY);
    ASSERT_TRUE(security.GetPKIKeyState());
    EXPECT_EQ(security.getAllowFlag(), permissions);
    expectReadable(pdf, security);
}

// Other settings, such as the metadata flag, must be made in `security` before this call, because
// the file is written here.
std::string protect(PDFEncrypt& security, const std::vector<Recipient>& recipients, int version = 6) {
    security.setFilterType(FILTER_PUBLIC_KEY);
    security.setPKIEnkey(recipients.data(), static_cast<int>(recipients.size()));
    return SmallPdf::parse(samplePdf()).write(security, version);
}

// Recipients with equal permissions share an envelope, so this can be less than the number of
// recipients.
std::size_t envelopesIn(const SmallPdf& pdf) {
    const auto* filters = objectAs<PDFDictionary>(pdf.fromTrailer("/Encrypt")->getValueOf("/CF"));
    const auto* filter = objectAs<PDFDictionary>(filters->getValueOf("/DefaultCryptFilter"));
    return objectAs<PDFObjectArray>(filter->getValueOf("/Recipients"))->elements.size();
}

TEST(Certificates, EachRecipientOpensWithHisPermissions) {
    const TestIdentity& first = TestPki::signer();
    const TestIdentity& second = TestPki::secondSigner();
    const TestIdentity& third = TestPki::longSerial();
    for (const int version : {4, 6}) {
        for (const bool metadata : {true, false}) {
            PDFEncrypt security;
            security.setMetaDataflag(metadata);
            const SmallPdf pdf = SmallPdf::parse(protect(security,
                                                         {{first.certificateHandle(), -4},
                                                          {second.certificateHandle(), -4},
                                                          {third.certificateHandle(), -3904}},
                                                         version));
            // The two recipients with -4 share one envelope, and the one with -3904 has the other.
            EXPECT_EQ(envelopesIn(pdf), 2u);
            expectOpens(pdf, first, -4);
            expectOpens(pdf, second, -4);
            expectOpens(pdf, third, -3904);
            // The certificate is that of a recipient, so the envelope is found, but the key can't
            // open it.
            EXPECT_FALSE(openWith(pdf, first, second).GetPKIKeyState()) << "another certificate's key";
            EXPECT_FALSE(openWith(pdf, TestPki::root(), TestPki::root()).GetPKIKeyState()) << "no recipient";
        }
    }
}

TEST(Certificates, NobodyToEncryptForIsAnError) {
    // The second list starts with a valid recipient. One missing certificate must stop the whole
    // encryption, rather than give a file that somebody on the list can't open.
    for (const std::vector<Recipient>& recipients :
         {std::vector<Recipient>{},
          std::vector<Recipient>{{TestPki::signer().certificateHandle(), -4}, {0, -4}}}) {
        PDFEncrypt security;
        security.setFilterType(FILTER_PUBLIC_KEY);
        security.setPKIEnkey(recipients.data(), static_cast<int>(recipients.size()));
        const auto encrypt = makeObject<PDFDictionary>();
        try {
            security.doEncryption(*encrypt);
            ADD_FAILURE() << "no exception";
        } catch (const std::runtime_error& error) {
            EXPECT_STREQ(error.what(), "encrypt message file fail");
        }
        // The dictionary must stay empty, so that a failure leaves no half-written encryption
        // entries.
        EXPECT_EQ(encrypt->size(), 0);
    }
}

TEST(Certificates, ASecondOutputHasOnlyItsOwnRecipients) {
    PDFEncrypt security;
    protect(security, {{TestPki::signer().certificateHandle(), -4}});
    // The same object is used for both outputs, so the first request has to be cleared in between.
    // The second output has other permissions, -8 instead of -4: a recipient left over from the
    // first would show as a second envelope.
    security.clearOutputRequest();
    const SmallPdf pdf =
        SmallPdf::parse(protect(security, {{TestPki::secondSigner().certificateHandle(), -8}}));
    EXPECT_EQ(envelopesIn(pdf), 1u);
    expectOpens(pdf, TestPki::secondSigner(), -8);
    EXPECT_FALSE(openWith(pdf, TestPki::signer(), TestPki::signer()).GetPKIKeyState());
}

TEST(Certificates, PdfBoxOpensOursAndWeOpenItsFiles) {
    const TemporaryFolder folder;
    const TestIdentity& holder = TestPki::signer();
    writeFile(folder.file("certificate.pem"), holder.certificatePem());
    writeFile(folder.file("keys.p12"), makePkcs12(holder, "secret"));

    // The holder of the key may print, and nothing else.
    for (const int version : {4, 6}) {
        PDFEncrypt security;
        // -3900 is -3904 with the bit of value 4 added, which permits printing.
        writeFile(folder.file("ours.pdf"),
                  protect(security, {{holder.certificateHandle(), recipientPermission(-3900)}}, version));
        EXPECT_EQ(runPdfBox({"decrypt", folder.file("ours.pdf"), folder.file("plain.pdf"),
                             folder.file("keys.p12"), "secret"}),
                  "print true\nextract false\nmodify false\n");
        // PdfBox wrote this copy without encryption, so a `PDFEncrypt` without any key has to do.
        expectReadable(SmallPdf::parse(readFile(folder.file("plain.pdf"))), PDFEncrypt());
    }

    writeFile(folder.file("sample.pdf"), samplePdf());
    runPdfBox(
        {"encrypt", folder.file("sample.pdf"), folder.file("theirs.pdf"), folder.file("certificate.pem")});
    const SmallPdf theirs = SmallPdf::parse(readFile(folder.file("theirs.pdf")));
    const PDFEncrypt security = openWith(theirs, holder, holder);
    ASSERT_TRUE(security.GetPKIKeyState());
    EXPECT_EQ(security.getSourceEncryptMode(), ENCRYPT_AES);
    // The mask 0x14 keeps the bits of value 4 (print) and 16 (extract). A result of 4 means that
    // the first is set and the second isn't.
    EXPECT_EQ(recipientPermission(security.getAllowFlag()) & 0x14, 4) << "print, not extract";
    expectReadable(theirs, security);
}

TEST(Certificates, EnvelopesWithEveryCipher) {
    const TestIdentity& holder = TestPki::signer();
    for (const char* cipher : {"des3", "des", "rc2-40", "rc2-64", "rc2-128", "unknown"}) {
        PDFEncryptionEnvelope sealed, opened;
        // The suffix `s` keeps the zero byte at the end, which makes 11 bytes. A conversion of
        // line ends or a stop at the zero byte would change the message and fail the last
        // comparison.
        std::stringstream message("a\r\nmessage\0"s, std::ios::in), bytes, read;
        sealed.setCipher(cipher);
        // Without a recipient, encryption fails. It must leave the message unread, because the
        // next call encrypts from the same stream.
        EXPECT_EQ(sealed.encrypt(message), 0);
        EXPECT_EQ(sealed.errorText(), "encrypt message file fail");
        sealed.addRecipient(holder.certificateHandle());
        ASSERT_EQ(sealed.encrypt(message), 1) << cipher;
        EXPECT_EQ(sealed.writeDer(bytes), 1);
        EXPECT_EQ(opened.readDer(bytes), 1);
        EXPECT_EQ(opened.decrypt(read), 0) << "no key yet";
        EXPECT_EQ(opened.errorText(), "PKCS7 decrypt fial !");
        EXPECT_EQ(opened.setDecryptKey(holder.certificateHandle(), holder.keyHandle()), 1);
        EXPECT_EQ(opened.decrypt(read), 1) << cipher;
        EXPECT_EQ(read.str(), message.str());
    }
}

// The content of an envelope may be missing in a damaged or hostile file.
TEST(Certificates, EnvelopesWithoutContentAreForNobody) {
    const TestIdentity& holder = TestPki::signer();
    PDFEncryptionEnvelope envelope;
    // The literal contains no zero byte, so the string takes all 13 bytes of it.
    std::istringstream bytes("\x30\x0B\x06\x09\x2A\x86\x48\x86\xF7\x0D\x01\x07\x03");
    envelope.readDer(bytes);
    std::ostringstream read;
    EXPECT_FALSE(envelope.isFor(holder.certificateHandle()));
    // Setting the key succeeds even here. The lack of content shows only when decrypting.
    EXPECT_EQ(envelope.setDecryptKey(holder.certificateHandle(), holder.keyHandle()), 1);
    EXPECT_EQ(envelope.decrypt(read), 0);
}

TEST(Certificates, EnvelopesInFiles) {
    const TemporaryFolder folder;
    const TestIdentity& holder = TestPki::signer();
    const std::string message = folder.file("message"), sealed = folder.file("sealed"),
                      read = folder.file("read");
    writeFile(message, "a message");
    PDFEncryptionEnvelope envelope;
    envelope.addRecipient(holder.certificateHandle());
    // The key can be set before there is an envelope to open, and it stays set through the calls
    // below.
    EXPECT_TRUE(envelope.setDecryptKey(holder.certificateHandle(), holder.keyHandle()));
    EXPECT_EQ(envelope.encryptFile(folder.file("missing").c_str()), 0);
    EXPECT_EQ(envelope.errorText(), "read message file fail");
    EXPECT_EQ(envelope.encryptFile(message.c_str()), 1);
    EXPECT_EQ(envelope.writeDerFile(sealed.c_str()), 1);
    EXPECT_EQ(envelope.readDerFile(message.c_str()), 0);
    EXPECT_EQ(envelope.errorText(), "read p7file error");
    // The failed read leaves nothing to decrypt, although this object has just sealed a message
    // and has the key.
    EXPECT_EQ(envelope.decryptFile(read.c_str()), 0);
    EXPECT_EQ(envelope.readDerFile(sealed.c_str()), 1);
    EXPECT_EQ(envelope.decryptFile(read.c_str()), 1);
    EXPECT_EQ(readFile(read), "a message");
}

}  // namespace
}  // namespace PDF_Base
