/*
 * Signs PDF documents in memory, often spoils or extends them, and checks what PDFDigSignVerify
 * says about the result. SignedFile keeps the bytes of the file and the offset of its hole, the
 * span of holeSize bytes that the hex signature fills and that a valid signature leaves out of its
 * two signed ranges. OpenForm then reads the bytes again and offers the form's fields and their
 * signatures, so the checks go by what is written in the file. Signing has to come before OpenForm
 * reads the bytes, and a case that changes a file works on its own copy or builds a new file. The
 * command line tools pdfsig and openssl act as independent judges.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "pdfbase/object/originObject.h"
#include "pdfbase/security/pdfEncrypt.h"
#include "pdfbase/signature/documentSignature.h"
#include "platform/hexText.h"
#include "signedFile.h"
#include "support/pdfBuilder.h"
#include "support/runTool.h"
#include "support/temporaryFolder.h"
#include "support/texts.h"

using PDF_Base::SignatureContext;
using PDF_DigSign::PDFCert;
using PDF_DigSign::PDFDigSignVerify;
using testing::HasSubstr;

namespace {

// The -nocert option leaves out the check of the certificates, so a test certificate that the
// system doesn't know causes no complaint.
std::string pdfsig(const std::string& file) {
    const TemporaryFolder folder;
    writeFile(folder.file("signed.pdf"), file);
    return runTool({"pdfsig", "-nocert", folder.file("signed.pdf")}).output;
}

// pdfsig cannot read the signatures of encrypted documents, so openssl has to judge them.
bool opensslAccepts(const std::string& file, std::size_t hole) {
    const TemporaryFolder folder;
    const std::string signature = folder.file("signature"), content = folder.file("content");
    // The hole includes the angle brackets around the hex digits: one is skipped at the front, and
    // the length is two less. Zeros that pad the signature do no harm, since DER states its own
    // length and openssl stops there.
    const auto der = quillmark::bytesOfHex(file.substr(hole + 1, holeSize - 2));
    writeFile(signature, std::string(der->begin(), der->end()));
    // The signed content is everything around the hole, so openssl also confirms that nothing else
    // was left unsigned.
    writeFile(content, file.substr(0, hole) + file.substr(hole + holeSize));
    // Here -noverify skips only the check of the signer's certificate; signature and digest still
    // count. Without -binary, openssl would convert line ends in the content, and the digest would
    // no longer fit.
    return runTool({"openssl", "cms", "-verify", "-noverify", "-binary", "-inform", "DER", "-in", signature,
                    "-content", content, "-out", "/dev/null"})
               .exitCode == 0;
}

// Flips the lowest bit of one byte. The length stays the same, so the ranges and offsets in the
// file still point to the same places. The offset must lie inside the file.
std::string changedAt(std::string file, std::size_t offset) {
    file[offset] ^= 1;
    return file;
}

// An empty string stands for a refusal, even if something was already written to the stream.
std::string signedVersion(const PDFDigSignVerify& signature) {
    std::ostringstream out;
    return signature.getSignedVerPdf(out) ? out.str() : "";
}

}  // namespace

TEST(PDFDigSignVerify, AgreesWithOtherReaders) {
    const CryptoHandle chain[] = {TestPki::intermediate().certificateHandle(),
                                  TestPki::root().certificateHandle()};
    SignedFile file;
    file.sign({nullptr, chain, 2, 3});
    // The second signature is added behind these bytes, so they are kept to compare them later
    // with the signed version of the first one.
    const std::string once = file.bytes;
    const std::size_t firstHole = file.hole;
    file.sign({}, TestPki::secondSigner());
    EXPECT_EQ(countOf(pdfsig(file.bytes), "Signature is Valid."), 2);

    OpenForm form(file.bytes);
    ASSERT_EQ(form.signatures.size(), 2u);
    const PDFDigSignVerify &first = form.signatures[0], &second = form.signatures[1];
    EXPECT_TRUE(first.getHasSigned() && first.verify() && second.verify());
    // The second signature made the file longer, so the first one is still valid but no longer
    // reaches the end.
    EXPECT_FALSE(first.coversWholeInput());
    EXPECT_TRUE(second.coversWholeInput());
    EXPECT_EQ(first.getPageNum(), 1);
    EXPECT_EQ(first.getSignedDate().size(), 15u);
    // The 3 goes with a missing time stamp. Fields without any signature give the same result in
    // the last test.
    EXPECT_EQ(first.verifyTimeStamp(), 3);
    EXPECT_FALSE(first.getHasTimeStamp());
    std::ostringstream report;
    EXPECT_TRUE((*form.fields.begin(0))->verifySignature(nullptr, 0, report));

    // getCerts() appends to the list, and begins with the signer's certificate.
    std::vector<PDFCert> certificates(1);
    ASSERT_TRUE(first.getCerts(certificates));
    // One empty entry was there before, then come the signer, the intermediate and the root: 1 + 1
    // + 2 = 4. The signer therefore has index 1.
    ASSERT_EQ(certificates.size(), 4u);
    EXPECT_EQ(
        X509_cmp(reinterpret_cast<X509*>(certificates[1].getX509()), TestPki::signer().certificate.get()), 0);

    // signedVersion() gives the file as it was when the signature was made.
    EXPECT_EQ(signedVersion(first), once);
    EXPECT_THAT(pdfsig(signedVersion(first)), HasSubstr("Total document signed"));
    std::ostringstream contents;
    EXPECT_TRUE(first.getContents(contents));
    // Two hex digits make a byte, and the brackets don't count. The result has the length of the
    // whole hole, whatever the length of the signature in it.
    EXPECT_EQ(contents.str().size(), (holeSize - 2) / 2);

    // The offsets lie near the start, shortly before the hole, shortly behind it and near the end,
    // so both signed ranges are tried at two places.
    for (const std::size_t offset :
         {std::size_t{12}, firstHole - 30, firstHole + holeSize + 45, once.size() - 3}) {
        SCOPED_TRACE(offset);
        const std::string changed = changedAt(once, offset);
        std::istringstream source(changed);
        PDF_Base::PDFDocument document;
        // A flipped bit can also make the file unreadable, which is as good as a refusal. So
        // verify() is asked only when the document still loads.
        if (document.load(source) == PDF_Base::LOAD_DONE) {
            OpenForm reopened(changed);
            EXPECT_FALSE(reopened.signatures.at(0).verify());
        }
    }
}

// Each signature fits the bytes that its /ByteRange names. So only the ranges can show that it isn't valid.
TEST(PDFDigSignVerify, RefusesRangesThatHideSomething) {
    SignedFile file;
    file.addField();
    // The first byte behind the hole, where the second range has to begin.
    const long hole = static_cast<long>(file.hole), rest = hole + static_cast<long>(holeSize);
    const long length = static_cast<long>(file.bytes.size());
    const struct {
        const char* what;
        // Pairs of offset and length, as in /ByteRange. With a hole at 1000, a holeSize of 200 and
        // a file of 1500 bytes, the valid numbers are 0, 1000, 1200 and 300. The other cases leave
        // bytes unsigned outside the hole, leave the file, overlap or lack the second pair.
        std::vector<long> numbers;
        bool valid;
    } cases[] = {
        {"the whole file", {0, hole, rest, length - rest}, true},
        {"header not signed", {9, hole - 9, rest, length - rest}, false},
        {"text before the hole", {0, hole - 40, rest, length - rest}, false},
        {"text behind the hole", {0, hole, rest + 80, length - rest - 80}, false},
        {"beyond the end", {0, hole, rest, length - rest + 10}, false},
        {"overlapping", {0, 100, 50, 10}, false},
        {"negative", {0, hole, -1, 10}, false},
        {"huge", {0, hole, rest, 1L << 62}, false},
        {"too few", {0, hole}, false},
    };
    for (const auto& [what, numbers, valid] : cases) {
        SCOPED_TRACE(what);
        SignedFile copy = file;
        copy.signRanges(numbers);
        OpenForm form(copy.bytes);
        const PDFDigSignVerify& signature = form.signatures.at(0);
        // getHasSigned() tells that a signature is there, not that it is good, so it stays true
        // for the refused ranges.
        EXPECT_TRUE(signature.getHasSigned());
        EXPECT_EQ(signature.verify(), valid);
        EXPECT_EQ(signature.coversWholeInput(), valid);
        // Without valid ranges there is no telling which bytes were signed, so no signed version
        // is given out.
        EXPECT_EQ(signedVersion(signature).empty(), !valid);
        std::ostringstream report;
        EXPECT_EQ((*form.fields.begin(0))->verifySignature(nullptr, 0, report), valid);
    }
}

TEST(PDFDigSignVerify, RefusesWhatOnlyLooksLikeASignature) {
    const char* const ofDigest = "/Filter/Adobe.PPKLite/SubFilter/adbe.pkcs7.sha1";
    const auto detached = [](const std::vector<TestSigner>& signers) {
        // The signers are captured by value because the returned function is called after this one
        // has ended.
        return [signers](const std::string& content) {
            return makeSignedData(content, Content::DETACHED, signers);
        };
    };
    const auto embedded = [](const EVP_MD* digest, std::size_t size = EVP_MAX_MD_SIZE) {
        return [digest, size](const std::string& content) {
            // Signs the digest of the content in place of the content. The default size keeps all
            // of it, as no digest is longer than EVP_MAX_MD_SIZE. A SHA-256 digest cut to 20 bytes
            // has the length of a SHA-1 digest, so a check of the length alone would not notice
            // it.
            return makeSignedData(digestBy(digest, content).substr(0, size), Content::EMBEDDED,
                                  {{TestPki::signer()}});
        };
    };
    const auto digestedWith = [](const EVP_MD* digest) {
        return [digest](const std::string& content) {
            const quillmark::BioOwner data(BIO_new_mem_buf(content.data(), static_cast<int>(content.size())));
            constexpr int flags = PKCS7_DETACHED | PKCS7_BINARY;
            // PKCS7_PARTIAL leaves the structure open and without a signer, so that the next step
            // can add one with a chosen digest. PKCS7_final() must come after that, because it
            // computes the digest and signs.
            const quillmark::Pkcs7Owner made(
                PKCS7_sign(nullptr, nullptr, nullptr, data.get(), flags | PKCS7_PARTIAL));
            const TestIdentity& signer = TestPki::signer();
            PKCS7_sign_add_signer(made.get(), signer.certificate.get(), signer.key.get(), digest, flags);
            EXPECT_EQ(PKCS7_final(made.get(), data.get(), flags), 1);
            // The first call, without a buffer, only gives the length. The second one moves the
            // pointer that it gets past the output, which is why it receives a separate variable.
            std::string der(static_cast<std::size_t>(i2d_PKCS7(made.get(), nullptr)), '\0');
            auto* out = reinterpret_cast<unsigned char*>(der.data());
            i2d_PKCS7(made.get(), &out);
            return der;
        };
    };
    const struct {
        const char* what;
        // Gets the bytes of the two signed ranges and returns what goes into the hole.
        std::function<std::string(const std::string&)> make;
        bool valid;
        // Cases that name no entries claim a detached signature. This is why the same embedded
        // SHA-1 digest is accepted with ofDigest and refused without it.
        const char* entries = "/Filter/Adobe.PPKLite/SubFilter/adbe.pkcs7.detached";
    } cases[] = {
        {"two signers", detached({{TestPki::signer()}, {TestPki::secondSigner()}}), false},
        {"no signer", detached({}), false},
        {"SHA-1", digestedWith(EVP_sha1()), true},
        {"MD5: anybody can make two documents with the same digest", digestedWith(EVP_md5()), false},
        {"embedded digest", embedded(EVP_sha1()), true, ofDigest},
        {"embedded digest of 64 bytes", embedded(EVP_sha512()), true, ofDigest},
        {"embedded digest of 32 bytes: it could be a random number that a server sent for a login",
         embedded(EVP_sha256()), false, ofDigest},
        {"embedded part of a digest", embedded(EVP_sha256(), 20), false, ofDigest},
        {"embedded digest in a detached signature", embedded(EVP_sha1()), false},
        {"another text",
         [](const std::string&) { return makeSignedData("text", Content::DETACHED, {{TestPki::signer()}}); },
         false},
        {"no signature", [](const std::string&) { return std::string("text"); }, false},
    };
    for (const auto& [what, make, valid, entries] : cases) {
        SCOPED_TRACE(what);
        SignedFile file;
        file.sign(make, entries);
        OpenForm form(file.bytes);
        EXPECT_EQ(form.signatures.at(0).verify(), valid);
        // This holds even where the hole contains plain text, since the content is judged by
        // verify() alone.
        EXPECT_TRUE(form.signatures.at(0).getHasSigned());
    }
}

// The field holds its signature dictionary itself, in place of a reference to it. The signature in this
// dictionary must be the same as the one that stands between the two signed ranges.
TEST(PDFDigSignVerify, ChecksSignaturesInTheField) {
    SignedFile file;
    std::string foreign;
    file.sign([&](const std::string& content) {
        // The second signer signs the same content, so this signature is good in itself. It can be
        // refused only because it differs from the one in the hole. It is filled in while sign()
        // runs and can't be read earlier.
        foreign = makeSignedData(content, Content::DETACHED, {{TestPki::secondSigner()}});
        return makeSignedData(content, Content::DETACHED, {{TestPki::signer()}});
    });
    const auto value = [&](const std::string& digits) {
        // Copies the ranges of the signed dictionary, so that the new dictionary names the same
        // bytes and differs at most in its /Contents.
        const std::string range = file.bytes.substr(file.bytes.rfind("/ByteRange"), 40);
        return "<</Filter/Adobe.PPKLite/Contents<" + digits + ">" + range + ">>";
    };
    const std::string own = file.bytes.substr(file.hole + 1, holeSize - 2);
    const std::string other = hexDigits(foreign);
    for (const auto& [dictionary, valid] :
         {std::pair(value(own), true), {value(other), false}, {std::string(" 5"), false}}) {
        SignedFile copy = file;
        copy.replaceValue(dictionary);
        OpenForm form(copy.bytes);
        std::ostringstream report;
        EXPECT_EQ(form.signatures.at(0).verify(), valid);
        // The field's own signature still verifies, so the new value left the signed bytes alone
        // and stands outside them. That is why even this case doesn't cover the whole input.
        EXPECT_FALSE(form.signatures.at(0).coversWholeInput());
        EXPECT_EQ((*form.fields.begin(0))->verifySignature(nullptr, 0, report), valid);
    }
}

TEST(PDFDigSignVerify, TellsWhetherTheFileWasChangedAfterwards) {
    SignedFile file;
    file.sign();
    PdfBuilder update;
    update.objects[9] = "(added)";
    // The update without its last byte, to which the cases below add different line ends.
    const std::string updated = update.update(file.bytes), bare = updated.substr(0, updated.size() - 1);
    // One CR LF behind the signed bytes is tolerated, but two line feeds are not, although they
    // are just as long. The cases with bare show that a line end at the very end doesn't excuse
    // the update before it.
    for (const auto& [bytes, covers] : {std::pair(file.bytes, true),
                                        {file.bytes + "\r\n", true},
                                        {file.bytes + "\n\n", false},
                                        {bare, false},
                                        {bare + "\n", false},
                                        {bare + "\r\n", false}}) {
        OpenForm form(bytes);
        // Added bytes lie outside the signed ranges, so they never make the signature itself
        // invalid.
        EXPECT_TRUE(form.signatures.at(0).verify());
        EXPECT_EQ(form.signatures.at(0).coversWholeInput(), covers);
    }
}

TEST(PDFDigSignVerify, TellsWhatACertifiedDocumentPermits) {
    using PDF_Acroform::PL_VerifyDocPerm;
    const struct {
        const char* reference;
        bool found;
        // The value stays at -1 when nothing is found. A DocMDP entry without /P counts as 2, and
        // FieldMDP alone gives 0 but sets the lock. The 7 in the last array is no dictionary and
        // is passed over.
        int permission;
        bool locks;
    } cases[] = {
        {"", false, -1, false},
        {"/Reference[<</TransformMethod/DocMDP/TransformParams<</P 1>>>>]", true, 1, false},
        {"/Reference[30 0 R]", true, 3, false},  // three references lead to the 3
        {"/Reference[<</TransformMethod/DocMDP/TransformParams<<>>>>]", true, 2, false},
        {"/Reference[<</TransformMethod/FieldMDP>> 7]", true, 0, true},
    };
    for (const auto& [reference, found, expected, locks] : cases) {
        SCOPED_TRACE(reference);
        SignedFile file;
        // The field is filled in but not signed: permissions are read from the dictionary alone,
        // without a valid signature.
        file.addField(std::string("/Filter/Adobe.PPKLite") + reference);
        PdfBuilder objects;
        objects.objects[30] = "<</TransformMethod/DocMDP/TransformParams 31 0 R>>";
        objects.objects[31] = "<</P 32 0 R>>";
        objects.objects[32] = "3";
        OpenForm form(objects.update(file.bytes));
        auto permission = PL_VerifyDocPerm(-1);
        bool locksFields = false;
        EXPECT_EQ(form.signatures.at(0).getPermission(permission, locksFields), found);
        EXPECT_EQ(permission, expected);
        EXPECT_EQ(locksFields, locks);
    }
}

// The signature itself is never encrypted, but texts such as its reason are.
TEST(PDFDigSignVerify, ReadsEncryptedDocuments) {
    for (const bool isAes : {false, true}) {
        for (const bool isDirect : {false, true}) {
            SCOPED_TRACE(std::string(isAes ? "AES" : "RC4") + (isDirect ? " direct" : ""));
            std::istringstream source(SignedFile().bytes);
            PDF_Base::PDFDocument document;
            ASSERT_EQ(document.load(source), PDF_Base::LOAD_DONE);
            PDF_Base::PDFAcroformList fields(&document);
            PDF_Base::PDFAcroform* const field = fields.insert(1);
            field->setFT(PDF_Base::FIELD_SIGNATURE);
            field->setParent();
            field->setContents("/T", new PDF_Base::PDFString("Signature"));
            const auto dictionary = PDF_Base::makeObject<PDF_Base::PDFDictionary>();
            dictionary->setValue("/Filter", "/Adobe.PPKLite", true);
            dictionary->setValue("/SubFilter", "/adbe.pkcs7.detached", true);
            dictionary->setValue("/Reason", "secret", false);
            // Brackets and zeros make up exactly holeSize bytes. The dictionary has no /ByteRange
            // so far, and the blanks leave room for more text without moving any offset.
            const std::string placeholder = "<" + std::string(holeSize - 2, '0') + ">" + std::string(40, ' ');
            // This object is written as it stands, neither encrypted nor formatted anew. The
            // searches for the placeholder in the saved file depend on that.
            dictionary->put("/Contents", new PDF_Base::PDFOriginObj(placeholder.data(),
                                                                    static_cast<long>(placeholder.size())));
            // The dictionary either stands in the field itself or becomes an object of its own to
            // which the field refers.
            field->setContents("/V", isDirect ? PDF_Base::PDFSmartPtr<PDF_Base::PDFObject>(dictionary).get()
                                              : document.addObject(dictionary.get()).get());

            PDF_Base::PDFEncrypt* const security = document.getEncrypt();
            security->setUserPwd(reinterpret_cast<const unsigned char*>("open"), 4);
            security->setEncryptMode(isAes ? PDF_Base::ENCRYPT_AES : PDF_Base::ENCRYPT_RC4);
            std::stringstream saved;
            document.save(saved, false);
            // A copy from before signing. The placeholder can still be found in it after
            // signByteRange() has filled the hole, and its offset is the same in the signed file.
            const std::string written = saved.str();
            EXPECT_EQ(written.find("secret"), std::string::npos);
            // Signing comes after saving because the signature has to fit the encrypted bytes. The
            // position given lies 20 bytes before the hole, not at the hole itself.
            SignatureContext().signByteRange(saved, static_cast<std::int64_t>(written.find(placeholder)) - 20,
                                             TestPki::signer().keyHandle(),
                                             TestPki::signer().certificateHandle());
            // Only a dictionary that is an object of its own has a position in the file that can
            // be looked up.
            if (!isDirect) {
                const auto* const value =
                    PDF_Base::objectAs<PDF_Base::PDFIndirect>(field->getAcroformDic()->getValueOf("/V"));
                PDF_Base::PDFIndirect reference(value->getReference());
                EXPECT_TRUE(PDF_Base::isValidSignatureAt(saved, document.getSourceFileIndPos(&reference)));
            }

            OpenForm form(saved.str(), "open");
            const PDFDigSignVerify& signature = form.signatures.at(0);
            EXPECT_TRUE(signature.verify());
            EXPECT_TRUE(signature.coversWholeInput());
            EXPECT_TRUE(opensslAccepts(saved.str(), written.find(placeholder)));
            const auto* const reason =
                PDF_Base::objectAs<PDF_Base::PDFString>(signature.getSigDict()->getContents("/Reason"));
            // The text was unreadable in the saved file, so getting it back shows that the strings
            // around the signature were decrypted.
            EXPECT_EQ(reason->text(), u"secret");
        }
    }
}

TEST(PDFDigSignVerify, NeedsAFieldOnAPage) {
    PdfBuilder builder = PdfBuilder::withPages(2);
    builder.objects[1] = "<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[20 0 R 21 0 R 22 0 R 23 0 R]>>>>";
    builder.objects[20] = "<</FT/Sig/T(unsigned)/P 5 0 R>>";
    builder.objects[21] = "<</FT/Sig/T(no page)>>";
    builder.objects[22] = "<</FT/Sig/T(unknown page)/P 99 0 R>>";
    builder.objects[23] = "<</FT/Sig/T(unreadable)/P 5 0 R/V<</Filter/X>>>>";
    OpenForm form(builder.build());
    // Object 5 is the second page. The last field names it just as the first does, but its value
    // can't be read and so it gives 0, like a field with a missing or unknown page.
    const int pages[] = {2, 0, 2, 0};
    for (std::size_t i = 0; i < 4; ++i) {
        EXPECT_EQ(form.signatures.at(i).getPageNum(), pages[i]);
        EXPECT_FALSE(form.signatures[i].getHasSigned());
        EXPECT_FALSE(form.signatures[i].verify());
        EXPECT_EQ(form.signatures[i].verifyTimeStamp(), 3);
    }
    // parse() accepts a field without a signature only when the field names a page.
    PDF_Base::PDFAcroform* const field = *std::next(form.fields.begin(0));
    PDF_Acroform::CSigField signatureField(field);
    PDFDigSignVerify verifier;
    EXPECT_FALSE(verifier.parse(&signatureField));
    // Only the page changes. The same signatureField and verifier are used again, so parse() has
    // to look at the field anew, and an earlier refusal must not stick.
    field->setPageIndirect((*form.fields.begin(0))->getPageIndirect());
    EXPECT_TRUE(verifier.parse(&signatureField));
    EXPECT_FALSE(verifier.parse(nullptr));
}
