// Signatures that other programs make are found valid.

#include <gmock/gmock.h>

#include "digsign/verification/signedFile.h"
#include "signmodule/documents/documents.h"
#include "support/pdfBox.h"
#include "support/runTool.h"

using namespace PdfDigSigSub;

namespace {

class HonestSignatures : public Documents {
protected:
    HonestSignatures() {
        elliptic = issueCertificate({.subject = {{"CN", "Elliptic"}},
                                     .issuer = &TestPki::intermediate(),
                                     .extensions = {{"subjectKeyIdentifier", "hash"}},
                                     .curve = "P-256"});
    }

    void expectValid(const std::string& file, WynVerifyResult timeStamp = WYN_VERIFY_NONE) const {
        std::istringstream input(file);
        const DocumentReport report = module.examine(input, WYN_VERIFY_TRUST, nullptr, nullptr);
        ASSERT_EQ(report.fields.size(), 1u);
        EXPECT_EQ(report.fields[0].signature, WYN_VERIFY_VALID);
        EXPECT_EQ(report.fields[0].certificate, WYN_CERT_VALID);
        EXPECT_EQ(report.fields[0].timeStamp, timeStamp);
    }

    TestIdentity elliptic;
    const TemporaryFolder folder;
};

std::string element(int tag, const std::string& content) {
    std::string length;
    for (std::size_t rest = content.size(); rest > 0; rest >>= 8) {
        length.insert(length.begin(), static_cast<char>(rest));
    }
    // An empty element has the length byte 0, because 0x80 would mean an unknown length.
    const std::size_t first = content.empty() ? 0 : 0x80 + length.size();
    return std::string(1, static_cast<char>(tag)) + static_cast<char>(first) + length + content;
}

// Returns the contents of the ASN.1 elements that follow each other in these bytes, and adds their tags to
// `tags`.
std::vector<std::string> elementsIn(const std::string& bytes, std::string* tags = nullptr) {
    std::vector<std::string> contents;
    const auto* at = reinterpret_cast<const unsigned char*>(bytes.data());
    const unsigned char* const end = at + bytes.size();
    while (at < end) {
        long size = 0;
        int number = 0, kind = 0;
        if (tags) {
            *tags += static_cast<char>(*at);
        }
        EXPECT_FALSE(ASN1_get_object(&at, &size, &number, &kind, end - at) & 0x80);
        contents.emplace_back(reinterpret_cast<const char*>(at), static_cast<std::size_t>(size));
        at += size;
    }
    return contents;
}

// The parts of a SignedData that can get one more element.
enum class Part : std::size_t { CONTENT = 2, CERTIFICATES = 3 };

std::string withElement(const std::string& signedData, Part where, const std::string& added) {
    std::string tags, inner;
    const std::string content = elementsIn(elementsIn(signedData)[0])[1];
    const std::vector<std::string> parts = elementsIn(elementsIn(content)[0], &tags);
    for (std::size_t part = 0; part < parts.size(); ++part) {
        inner += element(static_cast<unsigned char>(tags[part]),
                         parts[part] + (part == static_cast<std::size_t>(where) ? added : ""));
    }
    const std::string type = "\x06\x09\x2A\x86\x48\x86\xF7\x0D\x01\x07\x02";
    return element(0x30, type + element(0xA0, element(0x30, inner)));
}

// Adds an attribute certificate to the certificates in the SignedData.
std::string withAttributeCertificate(const std::string& signedData) {
    // The attribute certificate has a holder, an issuer, an algorithm, a number, dates and attributes. Their
    // values don't matter.
    const std::string algorithm = "\x30\x0B\x06\x09\x2A\x86\x48\x86\xF7\x0D\x01\x01\x0B";
    const std::string date = element(0x18, "20200101000000Z");
    const std::string information =
        element(0x30, std::string("\x02\x01\x01", 3) + element(0x30, element(0xA1, element(0x82, "holder"))) +
                          element(0xA0, element(0x30, element(0x82, "issuer"))) + algorithm +
                          std::string("\x02\x01\x01", 3) + element(0x30, date + date) + element(0x30, ""));
    const std::string certificate = information + algorithm + std::string("\x03\x02\x00\x00", 4);
    return withElement(signedData, Part::CERTIFICATES, element(0xA2, certificate));
}

}  // namespace

TEST_F(HonestSignatures, OfOpenssl) {
    const TestIdentity& signer = TestPki::signer();
    const struct {
        const char* what;
        const TestIdentity& identity;
        std::vector<std::string> options;
        const char* subFilter = "adbe.pkcs7.detached";
    } cases[] = {
        {"plain", signer, {}},
        {"SHA-384", signer, {"-md", "sha384"}},
        {"RSA-PSS", signer, {"-keyopt", "rsa_padding_mode:pss"}},
        {"key identifier", signer, {"-keyid"}},
        {"no attributes", signer, {"-noattr"}},
        {"CAdES", signer, {"-cades"}, "ETSI.CAdES.detached"},
        {"ECDSA", elliptic, {"-md", "sha256"}},
        {"ECDSA with SHA-512, CAdES", elliptic, {"-md", "sha512", "-cades"}, "ETSI.CAdES.detached"},
    };
    for (const auto& [what, identity, options, subFilter] : cases) {
        SCOPED_TRACE(what);
        writeFile(folder.file("certificate"), identity.certificatePem());
        writeFile(folder.file("key"), identity.keyPem());
        SignedFile file;
        file.sign(
            [&, &arguments = options](const std::string& content) {
                writeFile(folder.file("content"), content);
                std::vector<std::string> command = {"openssl",  "cms",
                                                    "-sign",    "-binary",
                                                    "-outform", "DER",
                                                    "-signer",  folder.file("certificate"),
                                                    "-inkey",   folder.file("key"),
                                                    "-in",      folder.file("content")};
                command.insert(command.end(), arguments.begin(), arguments.end());
                return runTool(command).output;
            },
            std::string("/Filter/Adobe.PPKLite/SubFilter/") + subFilter);
        expectValid(file.bytes);
    }
}

TEST_F(HonestSignatures, OfPdfBox) {
    writeFile(folder.file("in.pdf"), plain);
    const std::pair<const TestIdentity&, const char*> cases[] = {{TestPki::signer(), "SHA256withRSA"},
                                                                 {TestPki::signer(), "SHA256withRSAandMGF1"},
                                                                 {elliptic, "SHA384withECDSA"}};
    for (const auto& [identity, algorithm] : cases) {
        SCOPED_TRACE(algorithm);
        writeFile(folder.file("key.p12"), makePkcs12(identity, "secret", {&TestPki::intermediate()}));
        runPdfBox({"sign", folder.file("in.pdf"), folder.file("out.pdf"), folder.file("key.p12"), "secret",
                   algorithm});
        expectValid(readFile(folder.file("out.pdf")));
    }
}

// PDFBox fills the room for the signature with zeros, encrypts them, and then writes the signature over the
// first of them. So the signature is followed by bytes that aren't zeros.
TEST_F(HonestSignatures, OfPdfBoxInProtectedDocuments) {
    writeFile(folder.file("in.pdf"), plain);
    writeFile(folder.file("key.p12"), makePkcs12(TestPki::signer(), "secret", {&TestPki::intermediate()}));
    for (const std::string cipher : {"n", "y"}) {
        SCOPED_TRACE("AES " + cipher);
        ASSERT_EQ(runTool({"qpdf", "--allow-weak-crypto", "--encrypt", "", "owner", "128",
                           "--use-aes=" + cipher, "--", folder.file("in.pdf"), folder.file("protected.pdf")})
                      .exitCode,
                  0);
        runPdfBox({"sign", folder.file("protected.pdf"), folder.file("out.pdf"), folder.file("key.p12"),
                   "secret", "SHA256withRSA"});
        std::string file = readFile(folder.file("out.pdf"));
        expectValid(file);
        char& digit = file[file.find("/ByteRange") - 200];
        digit = digit == '0' ? '1' : '0';
        EXPECT_EQ(verify(file), WYN_VERIFY_INVALID);
    }
}

// When a document already has a form, pdfsig adds the new field to the page, but not to the form's list of
// fields.
TEST_F(HonestSignatures, OfPdfsig) {
    const std::string keys = "sql:" + folder.path();
    PdfBuilder builder = PdfBuilder::withPages(1);
    builder.objects[1] = "<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[9 0 R]>>>>";
    builder.objects[9] = "<</Type/Annot/Subtype/Widget/Rect[0 0 9 9]/FT/Tx/T(Name)/V(Somebody)/P 3 0 R>>";
    writeFile(folder.file("in.pdf"), builder.build());
    writeFile(folder.file("key.p12"), makePkcs12(TestPki::signer(), "secret", {}));
    const auto run = [](const std::vector<std::string>& command) {
        const ToolResult result = runTool(command);
        EXPECT_EQ(result.exitCode, 0) << command[0] << ": " << result.errors;
        return result.output;
    };
    run({"certutil", "-N", "-d", keys, "--empty-password"});
    run({"pk12util", "-i", folder.file("key.p12"), "-d", keys, "-W", "secret"});
    std::istringstream words(run({"certutil", "-K", "-d", keys}));
    std::string name;
    for (std::string line; std::getline(words, line);) {  // "< 0> rsa      1234abcd...   name"
        const std::size_t at = line.find_first_of(' ', line.find_first_not_of(' ', line.find("rsa") + 3));
        name = line.substr(line.find_first_not_of(' ', at));
    }
    for (const auto& [from, to] : {std::pair("in.pdf", "one.pdf"), {"one.pdf", "two.pdf"}}) {
        run({"pdfsig", "-nssdir", keys, "-add-signature", "-nick", name, folder.file(from), folder.file(to)});
    }
    expectValid(readFile(folder.file("one.pdf")));
    const std::string two = readFile(folder.file("two.pdf"));
    EXPECT_EQ(verify(two, 1), WYN_VERIFY_MODIFIED);
    EXPECT_EQ(verify(two, 2), WYN_VERIFY_VALID);
}

TEST_F(HonestSignatures, WithOtherKindsOfCertificates) {
    SignedFile file;
    file.sign([&](const std::string& content) {
        return withAttributeCertificate(makeSignedData(
            content, Content::DETACHED, {{TestPki::signer(), [](const std::string& digest) {
                                              return withAttributeCertificate(makeTimeStampToken(digest));
                                          }}}));
    });
    expectValid(file.bytes, WYN_VERIFY_VALID);
}

// Some signing services give their detached signatures a content of no bytes.
TEST_F(HonestSignatures, WithAnEmptyContent) {
    SignedFile file;
    file.sign([](const std::string& content) {
        return withElement(makeSignedData(content, Content::DETACHED, {{TestPki::signer()}}), Part::CONTENT,
                           element(0xA0, element(0x04, "")));
    });
    expectValid(file.bytes);
    file.bytes.replace(file.bytes.find("/Subtype/Widget"), 8, "/Changed");
    EXPECT_EQ(verify(file.bytes), WYN_VERIFY_INVALID);
}
