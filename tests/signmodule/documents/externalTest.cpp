/*
 * Tests signatures that are made outside the module. makeDigSig() leaves a document with room for
 * a signature, getTarget() gives the bytes or the digest to sign, openssl or a test authority
 * makes the signature, and makeEmbed() puts it into the room. Each step works on the bytes of the
 * one before, so the order is fixed. Other tests add time stamps to finished signatures, sign
 * damaged or odd documents, look at the room for large certificates, and check that a full output
 * is reported in both the stream and the callback form.
 */
#include <gmock/gmock.h>

#include <algorithm>
#include <array>
#include <fstream>
#include <functional>
#include <thread>

#include "operations/signing/signedFile.h"
#include "pdfbase/signature/byteRange.h"
#include "platform/hexText.h"
#include "signmodule/api/WynModuleImpl.h"
#include "signmodule/callback/WynModuleLxNN.h"
#include "signmodule/documents/documents.h"
#include "support/runTool.h"
#include "support/shownPages.h"
#include "support/texts.h"
#include "support/timeStampServer.h"

using namespace PdfDigSigSub;

namespace {

class SignElsewhere : public Documents {
protected:
    SignElsewhere() {
        // openssl reads both by file name in signatureFor(). A test that writes other files under
        // these names changes who signs.
        writeFile(tools.file("certificate"), TestPki::signer().certificatePem());
        writeFile(tools.file("key"), TestPki::signer().keyPem());
    }

    // The result is a digest by `hash` when the prepared signature is made over a digest, and the
    // bytes to sign otherwise.
    Written target(const std::string& file, WynHashType hash = WYN_HASH_SHA1, int version = -1) const {
        std::istringstream input(file);
        std::ostringstream output;
        const WynErrCode code = module.getTarget(input, output, hash, version, nullptr, nullptr);
        return {code, output.str()};
    }
    Written embed(const std::string& file, const std::string& signature) const {
        std::istringstream input(file), data(signature);
        std::ostringstream output;
        const WynErrCode code = module.makeEmbed(input, output, data, nullptr, nullptr);
        return {code, output.str()};
    }
    Written addTimeStamp(const std::string& file, const std::string& address, int type = 2) const {
        WynSignInfo settings;
        settings.timestampType = type;
        // Widens each byte to one UTF-16 unit, which is right for ASCII addresses.
        settings.timestampUrl = std::u16string(address.begin(), address.end()).c_str();
        std::istringstream input(file);
        std::ostringstream output;
        const WynErrCode code = module.addTimeStamp(input, output, settings, nullptr, nullptr);
        return {code, output.str()};
    }

    // The signature or time stamp that somebody else makes for the target.
    std::string signatureFor(const std::string& bytes, WynSignDataType type,
                             const std::vector<std::string>& more = {}) const {
        if (type == WYN_DATA_TIME_STAMP) {
            return makeTimeStampToken(bytes);
        }
        writeFile(tools.file("target"), bytes);
        // -binary keeps openssl from changing line ends, which would change the signed bytes.
        // Without -nodetach, the result doesn't contain the content.
        std::vector<std::string> command{"openssl",  "cms",
                                         "-sign",    "-binary",
                                         "-outform", "DER",
                                         "-md",      type == WYN_DATA_PKCS7_SHA1 ? "sha1" : "sha256",
                                         "-in",      tools.file("target"),
                                         "-signer",  tools.file("certificate"),
                                         "-inkey",   tools.file("key")};
        // In this form the target is a SHA-1 digest, and the signature has to carry it as its
        // content.
        if (type == WYN_DATA_PKCS7_SHA1) {
            command.push_back("-nodetach");
        }
        command.insert(command.end(), more.begin(), more.end());
        return runTool(command).output;
    }

    TemporaryFolder tools;
};

}  // namespace

TEST_F(SignElsewhere, GivesValidSignatures) {
    const std::string existing = withFields(plain, {u"Existing"});
    for (const WynSignDataType type :
         {WYN_DATA_PKCS7, WYN_DATA_PKCS7_SHA1, WYN_DATA_CADES, WYN_DATA_TIME_STAMP}) {
        SCOPED_TRACE(type);
        SigningJob job{WynCertInfo()};
        for (const bool createField : {true, false}) {
            job.fieldName = createField ? u"Signature" : u"Existing";
            const Written dummy = makeDummy(createField ? plain : existing, job, type, createField);
            ASSERT_EQ(dummy.code, 0);
            const Written signedBytes = target(dummy.bytes);
            ASSERT_EQ(signedBytes.code, 0);
            // These two kinds sign a digest: 20 bytes for SHA-1 and 64 for SHA-512. The comparison
            // with isDigest also makes sure that the others don't get one.
            const bool isDigest = type == WYN_DATA_PKCS7_SHA1 || type == WYN_DATA_TIME_STAMP;
            EXPECT_EQ(signedBytes.bytes.size() == 20, isDigest);
            EXPECT_EQ(target(dummy.bytes, WYN_HASH_SHA512).bytes.size() == 64, isDigest);

            const std::string signature = signatureFor(signedBytes.bytes, type);
            const Written finished = embed(dummy.bytes, signature);
            ASSERT_EQ(finished.code, 0);
            // The signature fills room that the dummy left for it. If the size changed, the
            // offsets in /ByteRange would no longer fit.
            EXPECT_EQ(finished.bytes.size(), dummy.bytes.size());
            // An authority's time stamp says when the document was there, not that somebody signed it.
            const bool isStamp = type == WYN_DATA_TIME_STAMP;
            const auto verdict = [&](const std::string& bytes) {
                std::istringstream input(bytes);
                return isStamp ? module.timestampVerify(input, 1, nullptr, nullptr)
                               : module.signatureVerify(input, 1, nullptr, nullptr);
            };
            EXPECT_EQ(verdict(finished.bytes), WYN_VERIFY_VALID);
            EXPECT_EQ(verifyAll(finished.bytes), isStamp ? WYN_VERIFY_NONE : WYN_VERIFY_VALID);
            const TemporaryFolder folder;
            writeFile(folder.file("signed.pdf"), finished.bytes);
            // A second program judges the file as well. It says this when the signature covers the
            // whole file.
            EXPECT_THAT(runTool({"pdfsig", "-nocert", folder.file("signed.pdf")}).output,
                        testing::HasSubstr("Total document signed"));
            if (type != WYN_DATA_TIME_STAMP) {
                EXPECT_THAT(runTool({"pdfsig", "-nocert", folder.file("signed.pdf")}).output,
                            testing::HasSubstr("Signature is Valid."));
            }

            // Changes that were appended in the meantime stay.
            const std::string later = withFields(dummy.bytes, {u"Later"});
            // Without appended bytes, the comparison below would match two empty texts.
            ASSERT_GT(later.size(), dummy.bytes.size());
            const Written both = embed(later, signature);
            EXPECT_EQ(both.bytes.substr(dummy.bytes.size()), later.substr(dummy.bytes.size()));
            // The signature still fits the bytes it covers, but there is a later change behind
            // them, which is a verdict of its own.
            EXPECT_EQ(verdict(both.bytes), WYN_VERIFY_MODIFIED);
        }
    }
}

TEST_F(SignElsewhere, UsesAnExistingFieldOnlyWithoutTheFlag) {
    const std::string existing = withFields(plain, {u"Existing"});
    SigningJob job{WynCertInfo()};
    // The name stands in both places, so the flag alone decides between the two results.
    job.fieldName = u"Existing";
    job.settings.sigField.name = u"Existing";
    EXPECT_EQ(makeDummy(existing, job, WYN_DATA_CADES, true).code, WYN_ERROR_FIELD_EXISTS);
    EXPECT_EQ(makeDummy(existing, job, WYN_DATA_CADES, false).code, 0);
    // When there is no such field, it is made.
    EXPECT_EQ(makeDummy(plain, job, WYN_DATA_CADES, false).code, 0);
    const std::string used = makeDummy(existing, job, WYN_DATA_CADES, false).bytes;
    // A dummy has already taken the field, although no signature is in it yet.
    EXPECT_EQ(makeDummy(used, job, WYN_DATA_CADES, false).code, WYN_ERROR_FIELD_EXISTS);
    // 30 00 is an empty DER sequence: it can be read, but is no certificate.
    job.certificate.certDefine.x509Data = u"3000";
    EXPECT_EQ(makeDummy(plain, job, WYN_DATA_CADES).code, WYN_ERROR_X509_DATA);
}

TEST_F(SignElsewhere, RefusesWhatDoesNotFit) {
    SigningJob job{WynCertInfo()};
    const std::string dummy = makeDummy(plain, job, WYN_DATA_CADES).bytes;
    // Makes the signature that belongs to this very file. Inside the test, the name hides
    // Documents::sign().
    const auto sign = [&](const std::string& file) {
        return signatureFor(target(file).bytes, WYN_DATA_CADES);
    };
    const std::string signature = sign(dummy);
    // A DER structure tells its own length, so zeros behind it are mere filling. `length` must not
    // be less than the signature's size, or the subtraction wraps round.
    const auto padded = [&](std::size_t length) {
        return signature + std::string(length - signature.size(), '\0');
    };
    // 9999 bytes take 19998 hex digits, or 20000 characters with the brackets. One byte more is
    // refused.
    const struct {
        const char* what;
        std::string signature;
        int code;
    } cases[] = {{"fills the room", padded(9999), 0},
                 {"is too long", padded(10000), -175},
                 {"is empty", "", -175},
                 {"is no signature", std::string(500, 'x'), -175},
                 // Half of the signature is missing. If only its last byte were missing, this byte could be a
                 // zero, and the zeros that fill the room would replace it.
                 {"is cut off", signature.substr(0, signature.size() / 2), -175},
                 {"is that of another document",
                  sign(makeDummy(withFields(plain, {u"Other"}), job, WYN_DATA_CADES).bytes), -175}};
    for (const auto& test : cases) {
        const Written result = embed(dummy, test.signature);
        EXPECT_EQ(result.code, test.code) << test.what;
        // A refused signature leaves no output at all, not even an unchanged dummy.
        EXPECT_EQ(result.bytes.empty(), test.code != 0);
    }
    // The room is filled after the first call, so there is nowhere to put a second signature.
    EXPECT_EQ(embed(embed(dummy, signature).bytes, signature).code, WYN_ERROR_EMBED);
    EXPECT_EQ(target(dummy, WYN_HASH_SHA1, 0).code, 0);
    // The dummy holds one signature, so 2 is beyond the last.
    EXPECT_EQ(target(dummy, WYN_HASH_SHA1, 2).code, WYN_ERROR_TARGET);
    // None of the three has a signature: a document without one, an empty input, and text that
    // isn't a PDF.
    for (const auto& [file, code] : {std::pair(plain, 0), {std::string(), 0}, {std::string("no PDF"), 0}}) {
        EXPECT_EQ(target(file).code, WYN_ERROR_TARGET) << code;
        EXPECT_EQ(embed(file, "x").code, WYN_ERROR_EMBED);
        EXPECT_EQ(addTimeStamp(file, "http://127.0.0.1:1/").code, WYN_ERROR_ADD_TIME_STAMP);
    }
    EXPECT_EQ(addTimeStamp(dummy, "http://127.0.0.1:1/").code, WYN_ERROR_ADD_TIME_STAMP);

    // A copy of the module expects the same signer as the module.
    for (const auto& [expected, code] :
         {std::pair(&TestPki::secondSigner(), -175), {&TestPki::signer(), 0}}) {
        const std::string certificate = expected->certificateDer();
        WynCertDefine signer;
        signer.setX509Data(certificate.data(), certificate.size());
        // The expectation is reached through the implementation object behind the public class.
        // The second round replaces what the first one set.
        WynModuleImpl::getWynModuleImplPtr(module)->expectSigner(signer);
        // The thread has ended before the copy is made. If its expectation counted here, the
        // second round would fail.
        std::thread([&] {
            WynCertDefine nobody;  // what another thread expects doesn't count here
            nobody.setX509Data("x", 1);
            WynModuleImpl::getWynModuleImplPtr(module)->expectSigner(nobody);
        }).join();
        WynModule copy(module);
        copy = WynModule();  // a module that expects no signer doesn't change whom `copy` expects
        std::istringstream input(dummy), data(signature);
        std::ostringstream output;
        // The signature comes from TestPki::signer(), so it is refused while the second signer is
        // expected.
        EXPECT_EQ(copy.makeEmbed(input, output, data, nullptr, nullptr), code);
    }
}

TEST_F(SignElsewhere, AddsATimeStamp) {
    const TimeStampServer server;
    // The line break is a byte that the signature doesn't cover. It has to stay when the time
    // stamp goes in.
    const std::string signedFile = sign(plain) + "\n";
    for (const int type : {1, 2}) {
        const Written stamped = addTimeStamp(signedFile, server.address(), type);
        ASSERT_EQ(stamped.code, 0);
        const FoundSignature found = findSignatures(signedFile)[0];
        std::array<std::int64_t, 4> numbers{};
        // Skips the ten characters of the name and the bracket. numbers[1] is the length of the
        // part before the hole, numbers[2] the place where the part behind it starts.
        std::sscanf(signedFile.c_str() + signedFile.find("/ByteRange") + 11, "%ld %ld %ld %ld", &numbers[0],
                    &numbers[1], &numbers[2], &numbers[3]);
        ASSERT_EQ(stamped.bytes.size(), signedFile.size());
        // Everything but the hole between the two parts, where /Contents keeps the signature. The
        // second part runs to the end of the file, so the line break is compared too.
        const auto around = [&](const std::string& file) {
            return file.substr(0, static_cast<std::size_t>(numbers[1])) +
                   file.substr(static_cast<std::size_t>(numbers[2]));
        };
        EXPECT_TRUE(around(stamped.bytes) == around(signedFile));
        EXPECT_EQ(found.end + 1, signedFile.size());
        // The added line break is cut off, since the signature ends before it.
        EXPECT_EQ(complaintsAboutBytes(stamped.bytes.substr(0, found.end), 1), "");
        EXPECT_EQ(verifyAll(stamped.bytes), WYN_VERIFY_VALID);
        std::istringstream input(stamped.bytes);
        EXPECT_EQ(module.timestampVerify(input, 1, nullptr, nullptr), WYN_VERIFY_VALID);
        EXPECT_THAT(profile(stamped.bytes), testing::HasSubstr("Timestamped = Yes.\n"));
        EXPECT_EQ(addTimeStamp(stamped.bytes, server.address()).code, WYN_ERROR_HAS_TIME_STAMP);
    }
    EXPECT_EQ(addTimeStamp(signedFile, server.address(), 0).code, WYN_ERROR_ADD_TIME_STAMP);
    // The two names are equally long, so the offsets stay right and only the signed bytes differ.
    // A signature that no longer fits gets no time stamp.
    const Written changed = addTimeStamp(replaced(signedFile, "/Reason", "/Season"), server.address());
    EXPECT_EQ(changed.code, WYN_ERROR_ADD_TIME_STAMP);
    EXPECT_TRUE(changed.bytes.empty());
    // The second signature covers the first one, so a time stamp in the first one would break it. The second
    // signature counts even when its field has the wrong type.
    std::string twice = sign(signedFile, u"Second");
    // The last field is that of the second signature. Both texts have eight characters, so no
    // offset moves.
    twice.replace(twice.rfind("/FT /Sig"), 8, "/FT /Btn");
    EXPECT_EQ(addTimeStamp(twice, server.address()).code, WYN_ERROR_ADD_TIME_STAMP);

    // Some signatures name the signer's certificate by its key, not by its serial number.
    SigningJob job{WynCertInfo()};
    const std::string dummy = makeDummy(plain, job, WYN_DATA_CADES).bytes;
    // -keyid makes openssl name the signer by the subject key identifier.
    const Written byKey = embed(dummy, signatureFor(target(dummy).bytes, WYN_DATA_CADES, {"-keyid"}));
    ASSERT_EQ(byKey.code, 0);
    for (const TokenForm form : {TokenForm::signerByKeyIdentifier, TokenForm::withAttributeCertificate}) {
        // The temporary server lives until the end of the whole expression, so it still answers
        // while addTimeStamp() runs.
        const Written stamped = addTimeStamp(byKey.bytes, TimeStampServer(form).address());
        ASSERT_EQ(stamped.code, 0);
        EXPECT_EQ(verifyAll(stamped.bytes), WYN_VERIFY_VALID);
        std::istringstream input(stamped.bytes);
        EXPECT_EQ(module.timestampVerify(input, 1, nullptr, nullptr), WYN_VERIFY_VALID);
    }

    // The first token is too large for the room in the document. The second one seems to define 60 elliptic
    // curves of its own. Reading them would take too long, so the token is refused.
    for (const TestExtension& extension : {TestExtension{"nsComment", std::string(9000, 'x')},
                                           {"1.2.3.4", "DER:" + repeated("06062A8648CE3D01", 60)}}) {
        const TestIdentity authority =
            issueCertificate({.subject = {{"CN", "Large"}},
                              .issuer = &TestPki::intermediate(),
                              .extensions = {{"extendedKeyUsage", "critical,timeStamping"}, extension}});
        const Written tooLarge = addTimeStamp(signedFile, TimeStampServer(authority).address());
        EXPECT_EQ(tooLarge.code, WYN_ERROR_ADD_TIME_STAMP);
        EXPECT_EQ(tooLarge.bytes, "");
    }
}

// In some damaged files, other programs may find other objects than we do. Such a file is written anew before
// it is signed, so that the signature is valid for all programs.
TEST_F(SignElsewhere, WritesOddDocumentsAnew) {
    // openText is copied before the stream is added, so each document has just one fault.
    PdfBuilder longStream = PdfBuilder::withPages(2), openText = longStream;
    // Programs that go by the length look for the end far beyond the file, others search for
    // endstream.
    longStream.objects[10] = "<</Length 300000>>stream\nshort\nendstream";
    openText.objects[10] = "(text";
    const struct {
        const char* what;
        std::string file;
    } cases[] = {{"a stream length beyond the end of the file", longStream.build()},
                 {"a text without an end", openText.build()}};
    for (const auto& [what, file] : cases) {
        SCOPED_TRACE(what);
        SigningJob invisible(certificateOf(TestPki::signer()));
        invisible.settings.sigField = WynSigField();
        invisible.settings.sigField.name = u"Signature";
        const std::string once = add(file, invisible).bytes;
        // A signature is otherwise appended to the given bytes. A file that doesn't start with
        // them was written anew.
        EXPECT_FALSE(once.starts_with(file));
        EXPECT_EQ(complaintsAbout(once, 1), "");
        EXPECT_EQ(verifyAll(once), WYN_VERIFY_VALID);

        const std::string dummy = makeDummy(file, SigningJob{WynCertInfo()}, WYN_DATA_CADES).bytes;
        EXPECT_EQ(embed(dummy, signatureFor(target(dummy).bytes, WYN_DATA_CADES)).code, 0);
    }

    // A document that is signed already can't be written anew.
    PdfBuilder later;
    // The same false length, this time in an object that comes after a signature. Writing the file
    // anew would move the bytes that this signature covers.
    later.objects[500] = longStream.objects[10];
    SigningJob second(certificateOf(TestPki::secondSigner()));
    second.settings.sigField = visibleField(u"Second");
    const Written refused = add(later.update(sign(plain)), second);
    EXPECT_EQ(refused.code, WYN_ERROR_SIGN_DATA);
    EXPECT_EQ(refused.bytes, "");
    EXPECT_NE(WynModuleImpl::getWynModuleImplPtr(module)->getErrorReason(), "");
}

// Some odd files are misunderstood by a single program only. Such a file is signed as it is: it is neither
// refused nor written anew.
TEST_F(SignElsewhere, KeepsOddDocumentsAsTheyAre) {
    const auto pageWith = [](const std::string& entries) {
        PdfBuilder builder = PdfBuilder::withPages(2);
        builder.objects[3].insert(2, entries);
        return builder.build();
    };
    const auto contentsWith = [](const std::string& entries, const std::string& content) {
        PdfBuilder builder = PdfBuilder::withPages(1);
        builder.objects[4] = streamObject(entries, content);
        return builder.build();
    };
    PdfBuilder attached = PdfBuilder::withPages(1), oddTrailer = attached;
    // The attached document is built like the outer one, so its objects have the same numbers. A
    // program that searches the bytes for objects may take them for those of the outer document.
    attached.objects[10] = streamObject("/Type/EmbeddedFile", PdfBuilder::withPages(1).build());
    // /Prev is the offset of an older cross-reference section, but the file's header is at 0.
    oddTrailer.trailer += "/Prev 0";
    const std::pair<const char*, std::string> cases[] = {
        {"an attached file", attached.build()},
        {"a trailer with /Prev 0", oddTrailer.build()},
        {"an operator with one number too many", contentsWith("", "BT 8.05 0 0 Td ET")},
        {"filter parameters without a filter", contentsWith("/DecodeParms[null]", "0 g")},
        {"a name with a blank", pageWith("/Resources<</Font<</F<</BaseFont/Arial,Unicode MS>>>>>>")},
        {"an entry with two values", pageWith("/UserUnit 1 /UserUnit 2")},
        {"a word that nobody knows", pageWith("/A[1 word 2]")},
    };
    for (const auto& [what, file] : cases) {
        SCOPED_TRACE(what);
        const Written written = add(file, SigningJob(certificateOf(TestPki::signer())));
        // The given bytes are still the start of the result: the signature was appended.
        EXPECT_TRUE(written.bytes.starts_with(file));
        EXPECT_EQ(complaintsAbout(written.bytes, 1), "");
        EXPECT_EQ(verifyAll(written.bytes), WYN_VERIFY_VALID);
        const std::string dummy = makeDummy(file, SigningJob{WynCertInfo()}, WYN_DATA_CADES).bytes;
        EXPECT_EQ(embed(dummy, signatureFor(target(dummy).bytes, WYN_DATA_CADES)).code, 0);
    }
}

// The certificates of real authorities may need more than the usual room.
TEST_F(SignElsewhere, LeavesRoomForLargeCertificates) {
    // Without a purpose, the result can issue other certificates. The comment of `size` characters
    // sets a lower limit for the certificate's size, and so for each signature or token that
    // contains it.
    const auto large = [](const char* name, const TestIdentity* issuer, const char* purpose,
                          std::size_t size) {
        TestCertificate request{.subject = {{"CN", name}}, .issuer = issuer};
        request.extensions = {{"basicConstraints", purpose ? "CA:FALSE" : "CA:TRUE"},
                              {"nsComment", std::string(size, 'x')}};
        if (purpose) {
            request.extensions.push_back({"extendedKeyUsage", purpose});
        }
        return issueCertificate(request);
    };
    const TestIdentity authority = large("Authority", &TestPki::root(), nullptr, 1500);
    // The chain is root, authority, signer. The two lower ones bring 3000 characters of comment
    // into a signature that contains both.
    const TestIdentity signer = large("Signer", &authority, "emailProtection", 1500);
    const TimeStampServer server,
        usualServer(large("Usual", &TestPki::root(), "critical,timeStamping", 4500)),
        chainServer(large("Chain", &TestPki::root(), "critical,timeStamping", 5600)),
        largeServer(large("Stamps", &TestPki::root(), "critical,timeStamping", 12000));
    const std::string signerPath = stores.folder.file("large.p12");
    // The PKCS#12 file holds the issuers as well, so the module can add them to the signature.
    writeFile(signerPath, makePkcs12(signer, "secret", {&authority, &TestPki::root()}));

    SigningJob job(certificateOf(TestPki::signer()));
    // Measures from < to > with both brackets. 20000 characters are 19998 hex digits, room for
    // 9999 bytes.
    const auto holeOf = [](const std::string& file) {
        const std::size_t start = file.find("/Contents <") + 10;
        return file.find('>', start) + 1 - start;
    };
    const auto expectValid = [&](const Written& written, bool isStamped) {
        // Inside a lambda, ASSERT_EQ leaves the lambda, not the test.
        ASSERT_EQ(written.code, 0);
        EXPECT_EQ(complaintsAbout(written.bytes, 1), "");
        std::istringstream input(written.bytes);
        EXPECT_EQ(module.timestampVerify(input, 1, nullptr, nullptr),
                  isStamped ? WYN_VERIFY_VALID : WYN_VERIFY_NONE);
    };
    const Written single = add(plain, job);
    EXPECT_EQ(holeOf(single.bytes), 20000U);
    // The token with a comment of 5600 characters has to fit beside the signature in these 9999
    // bytes, since the hole can't grow any more.
    expectValid(addTimeStamp(single.bytes, chainServer.address()), true);

    const auto useServer = [&](const std::string& address) {
        job.settings.timestampType = 2;
        job.settings.timestampUrl = std::u16string(address.begin(), address.end()).c_str();
    };
    useServer(server.address());
    expectValid(add(plain, job), true);
    // 12000 characters of comment are more than the 9999 bytes of the usual room, so a larger hole
    // is needed before signing.
    useServer(largeServer.address());
    expectValid(add(plain, job), true);
    EXPECT_EQ(largeServer.requests().size(), 2U);  // the first token shows how much room is needed

    // The signature comes with the signer's chain, and gets a time stamp later.
    job.certificate.certDefine.filePath = std::u16string(signerPath.begin(), signerPath.end()).c_str();
    // The chain goes into the signature: its comments and the later token's make 3000 + 5600 =
    // 8600 bytes before anything else is counted.
    job.settings.addCert = 1;
    job.settings.timestampType = 0;
    const Written chained = add(plain, job);
    expectValid(chained, false);
    expectValid(addTimeStamp(chained.bytes, chainServer.address()), true);

    // The same holds when somebody else makes the signature.
    const std::string der = signer.certificateDer();
    const std::string digits = quillmark::hexText(
        {reinterpret_cast<const unsigned char*>(der.data()), der.size()}, quillmark::HexCase::upper);
    job.certificate.certDefine = WynCertDefine();
    // The signature doesn't exist yet. This certificate, as hex text, tells makeDummy() who will
    // sign.
    job.certificate.certDefine.x509Data = std::u16string(digits.begin(), digits.end()).c_str();
    const Written dummy = makeDummy(plain, job, WYN_DATA_CADES);
    ASSERT_EQ(dummy.code, 0);
    // From here on, signatureFor() signs as the large signer, in place of the files from the
    // constructor.
    writeFile(tools.file("certificate"), signer.certificatePem());
    writeFile(tools.file("key"), signer.keyPem());
    // -certfile makes openssl put these two certificates into the signature beside the signer's
    // own.
    writeFile(tools.file("chain"), authority.certificatePem() + TestPki::root().certificatePem());
    const Written finished = embed(dummy.bytes, signatureFor(target(dummy.bytes).bytes, WYN_DATA_CADES,
                                                             {"-certfile", tools.file("chain")}));
    expectValid(finished, false);
    expectValid(addTimeStamp(finished.bytes, usualServer.address()), true);
}

namespace {

// Refuses each block with which `data` would become longer than `room` bytes. If `throws` is true, it refuses
// by an exception.
class SmallOutput final : public LxNNStreamIO, public std::streambuf {
public:
    explicit SmallOutput(std::size_t size) : room(size) {}
    virtual ~SmallOutput() = default;

    bool isReadable() override { return false; }
    bool isWritable() override { return true; }
    int read(char*, int) override { return -1; }
    int write(const char* bytes, int size) override {
        // A block goes in whole or not at all. With 90 bytes there and room for 100, a block of 20
        // is refused and the 90 stay.
        if (data.size() + static_cast<std::size_t>(size) > room) {
            return throws ? throw std::runtime_error("full") : 0;
        }
        data.append(bytes, static_cast<std::size_t>(size));
        return size;
    }

    std::string data;
    std::size_t room;
    bool throws = false;

protected:
    // As a stream buffer, the class uses the same limit. The returned 0 makes the stream set
    // badbit.
    std::streamsize xsputn(const char* bytes, std::streamsize size) override {
        return write(bytes, static_cast<int>(size));
    }
    // There is no put area, so a single character arrives here and is refused whatever the room
    // is.
    int overflow(int) override { return traits_type::eof(); }
};

}  // namespace

// When the disk is full, the module reports a failure, whether it writes to a stream or calls the caller's
// LxNNStreamIO.
TEST_F(SignElsewhere, TellsThatTheOutputIsIncomplete) {
    const TimeStampServer server;
    const std::string file = sign(plain);
    const std::string stamped = addTimeStamp(file, server.address()).bytes;
    SigningJob job(certificateOf(TestPki::signer()));
    // The signature is invisible. A visible one would show the time, so its size would change each second.
    job.settings.sigField = WynSigField();
    job.settings.sigField.name = u"New";
    WynSignInfo stamp;
    stamp.timestampType = 1;
    const std::string address = server.address();
    stamp.timestampUrl = std::u16string(address.begin(), address.end()).c_str();

    const WynModuleLxNN callbacks;
    using Streams = std::function<int(const std::string&, std::ostream&)>;
    using Callbacks = std::function<int(const std::string&, LxNNStreamIO*)>;
    // Fits the calls that take two streams, some arguments of their own and two last ones that are
    // null here. Operation and arguments are copied into the function, which runs long after this
    // call.
    const auto plainForm = [&](auto operation, auto... arguments) {
        return Streams([=, this](const std::string& input, std::ostream& output) {
            std::istringstream in(input);
            return (module.*operation)(in, output, arguments..., nullptr, nullptr);
        });
    };
    const auto callbackForm = [&](auto operation, auto... arguments) {
        return Callbacks([=, &callbacks](const std::string& input, LxNNStreamIO* output) {
            return (callbacks.*operation)(input.data(), static_cast<int>(input.size()), output, arguments...,
                                          nullptr, nullptr);
        });
    };
    const std::string dummy = makeDummy(plain, job, WYN_DATA_CADES).bytes;
    const std::string signature = signatureFor(target(dummy).bytes, WYN_DATA_CADES);
    // Each case has the same operation in both forms, with the one code that both have to give
    // when the output is full.
    const struct {
        const char* what;
        int code;
        const std::string& input;
        Streams streams;
        Callbacks callbacks;
    } cases[] = {
        {"addDigSig", -190, stamped,
         [&](const std::string& input, std::ostream& output) {
             std::istringstream in(input);
             return module.addDigSig(in, output, job.output, 0, nullptr, nullptr, &job.settings,
                                     &job.certificate, 0);
         },
         [&](const std::string& input, LxNNStreamIO* output) {
             return callbacks.addDigSig2(input.data(), static_cast<int>(input.size()), output, job.output, 0,
                                         nullptr, nullptr, &job.settings, &job.certificate, 0);
         }},
        {"makeEmbed", -175, dummy,
         [&](const std::string& input, std::ostream& output) {
             std::istringstream in(input), data(signature);
             return module.makeEmbed(in, output, data, nullptr, nullptr);
         },
         [&](const std::string& input, LxNNStreamIO* output) {
             return callbacks.makeEmbed2(input.data(), static_cast<int>(input.size()), output,
                                         signature.data(), static_cast<int>(signature.size()), nullptr,
                                         nullptr);
         }},
        {"addTimeStamp", -174, file,
         [&](const std::string& input, std::ostream& output) {
             std::istringstream in(input);
             return module.addTimeStamp(in, output, stamp, nullptr, nullptr);
         },
         [&](const std::string& input, LxNNStreamIO* output) {
             return callbacks.addTimeStamp2(input.data(), static_cast<int>(input.size()), output, stamp,
                                            nullptr, nullptr);
         }},
        {"getTarget", -176, stamped, plainForm(&WynModule::getTarget, WYN_HASH_SHA1, -1),
         callbackForm(&WynModuleLxNN::getTarget2, WYN_HASH_SHA1, -1)},
        {"getSignData", -498, stamped, plainForm(&WynModule::getSignData, -1),
         callbackForm(&WynModuleLxNN::getSignData2, -1)},
        {"getSignCert", -498, stamped, plainForm(&WynModule::getSignCert, -1),
         callbackForm(&WynModuleLxNN::getSignCert2, -1)},
        {"getTimeStampToken", -498, stamped, plainForm(&WynModule::getTimeStampToken, -1),
         callbackForm(&WynModuleLxNN::getTimeStampToken2, -1)},
        {"getTimeStampCert", -498, stamped, plainForm(&WynModule::getTimeStampCert, -1),
         callbackForm(&WynModuleLxNN::getTimeStampCert2, -1)},
        {"getDocVersionPdf", -498, stamped, plainForm(&WynModule::getDocVersionPdf, -1),
         callbackForm(&WynModuleLxNN::getDocVersionPdf2, -1)},
        {"clearDigSig", -498, stamped, plainForm(&WynModule::clearDigSig, -1),
         callbackForm(&WynModuleLxNN::clearDigSig2, -1)},
    };
    for (const auto& expected : cases) {
        SCOPED_TRACE(expected.what);
        // No block is too large for this one, so the run gives the full size from which the
        // smaller room is taken.
        SmallOutput whole(SIZE_MAX);
        ASSERT_EQ(expected.callbacks(expected.input, &whole), 0);
        std::ostringstream output;
        EXPECT_EQ(expected.streams(expected.input, output), 0);
        EXPECT_EQ(output.str().size(), whole.data.size());

        // Each run makes another signature, which may be some bytes shorter.
        const std::size_t room = whole.data.size() - std::min<std::size_t>(whole.data.size(), 20);
        // The room is 20 bytes below the full size, as 50000 becomes 49980. An output of fewer
        // than 20 bytes gets room for none, where a plain subtraction would wrap round.
        SmallOutput small(room), smallStream(room);
        EXPECT_EQ(expected.callbacks(expected.input, &small), expected.code);
        EXPECT_FALSE(callbacks.getErrorMessage().empty());
        // Starts the second run with an empty target again. This time the refusal comes as an
        // exception out of write().
        small.data.clear();
        small.throws = true;
        EXPECT_EQ(expected.callbacks(expected.input, &small), expected.code);
        std::ostream stream(&smallStream);
        EXPECT_EQ(expected.streams(expected.input, stream), expected.code);
        // With badbit, the stream throws at the failure itself. With goodbit, it just remembers
        // it, and the module has to ask.
        for (const std::ios::iostate exceptions : {std::ios::goodbit, std::ios::badbit}) {
            // Writing to this device fails as on a full disk. A short output may wait in the
            // stream's buffer, so the failure shows no sooner than at a flush.
            std::ofstream full("/dev/full", std::ios::binary);
            full.exceptions(exceptions);
            EXPECT_EQ(expected.streams(expected.input, full), expected.code);
            EXPECT_FALSE(module.getErrorMessage().empty());
        }
    }

    // The result can't go to the stream that the document is read from: it would damage the document.
    std::stringstream both(stamped);
    EXPECT_EQ(module.clearDigSig(both, both, -1, nullptr, nullptr), -498);
    // Here the document has a stream of its own, and the output is the one that the signature is
    // read from. That is refused as well.
    std::istringstream document(stamped);
    EXPECT_EQ(module.makeEmbed(document, both, both, nullptr, nullptr), WYN_ERROR_EMBED);
    EXPECT_EQ(WynModuleImpl::getWynModuleImplPtr(module)->getErrorReason(),
              "The output has to be another stream than the input.");
    EXPECT_EQ(both.str(), stamped);
}
