// What the verifying functions say about forged files. Most forged files stand beside an honest file that
// differs only in the forged part.

#include <gmock/gmock.h>
#include <openssl/core_names.h>
#include <openssl/param_build.h>

#include "digsign/verification/signedFile.h"
#include "pdfbase/security/pdfEncrypt.h"
#include "pdfbase/security/pkcsio.h"
#include "pdfbase/signature/documentSignature.h"
#include "pdfbase/syntax/hexText.h"
#include "signmodule/api/WynModuleImpl.h"
#include "signmodule/documents/documents.h"
#include "support/countingFile.h"
#include "support/hurriedClock.h"
#include "support/localHttpServer.h"
#include "support/texts.h"

using namespace PdfDigSigSub;
using namespace std::string_literals;

namespace {

constexpr char detachedEntries[] = "/Filter/Adobe.PPKLite/SubFilter/adbe.pkcs7.detached";
constexpr char digestEntries[] = "/Filter/Adobe.PPKLite/SubFilter/adbe.pkcs7.sha1";
constexpr char timeStampEntries[] = "/Type/DocTimeStamp/Filter/Adobe.PPKLite/SubFilter/ETSI.RFC3161";

struct Expected {
    int signature = WYN_VERIFY_VALID;
    int certificate = WYN_CERT_VALID;
    int timeStamp = WYN_VERIFY_NONE;
    int timeStampCertificate = WYN_CERT_NONE;
    bool operator==(const Expected&) const = default;
    friend std::ostream& operator<<(std::ostream& out, const Expected& verdicts) {
        return out << verdicts.signature << ' ' << verdicts.certificate << ' ' << verdicts.timeStamp << ' '
                   << verdicts.timeStampCertificate;
    }
};

class Verdicts : public Documents {
protected:
    // Returns what the report says of the first signature. The functions that verify only one thing, such as
    // signatureVerify(), have to agree with the report.
    Expected judge(const std::string& file, unsigned int flags = WYN_VERIFY_TRUST) const {
        std::istringstream input(file);
        const DocumentReport report = module.examine(input, flags, nullptr, nullptr);
        EXPECT_EQ(report.code, 0);
        const auto signatures = report.signatures();
        if (signatures.empty()) {
            return {report.hasUnreadableSignature ? WYN_VERIFY_ERROR : WYN_VERIFY_NONE, 0};
        }
        const SignatureFieldReport& first = *signatures[0];
        const Expected found{first.signature, first.certificate, first.timeStamp, first.timeStampCertificate};
        const Expected single{module.signatureVerify(input, 1, nullptr, nullptr),
                              module.signatureCertVerify(input, 1, flags, nullptr, nullptr),
                              module.timestampVerify(input, 1, nullptr, nullptr),
                              module.timestampCertVerify(input, 1, flags, nullptr, nullptr)};
        EXPECT_EQ(found, single);
        const int all = module.allVerify(input, flags, nullptr, nullptr);
        const bool isGood =
            found.signature == WYN_VERIFY_VALID && found.certificate == WYN_CERT_VALID &&
            (found.timeStamp == WYN_VERIFY_NONE ||
             (found.timeStamp == WYN_VERIFY_VALID && found.timeStampCertificate == WYN_CERT_VALID));
        EXPECT_EQ(all == WYN_VERIFY_VALID, isGood);

        // verifySignature() of a form field has to agree, too.
        OpenForm form(file);
        std::ostringstream text;
        bool isAccepted = false;
        try {
            const auto field = std::find_if(
                form.fields.begin(0), form.fields.end(0), [](const PDF_Base::PDFAcroform* candidate) {
                    return candidate->getAcroformType() == PDF_Base::FIELD_SIGNATURE;
                });
            isAccepted = (*field)->verifySignature(nullptr, 0, text);
        } catch (const std::exception&) {
        }
        const int verdict = found.signature == WYN_VERIFY_NONE ? found.timeStamp : found.signature;
        EXPECT_EQ(isAccepted, verdict == WYN_VERIFY_VALID || verdict == WYN_VERIFY_MODIFIED);
        // isValidSignatureAt(), which checks a file directly after signing, has to agree, too.
        const std::size_t object = file.rfind('\n', file.rfind(" 0 obj", file.rfind("/Contents <"))) + 1;
        EXPECT_EQ(PDF_Base::isValidSignatureAt(input, static_cast<std::int64_t>(object)), isAccepted);
        return found;
    }

    void trust(const TestIdentity& root) const { stores.put("ROOT", root); }
};

using Make = std::function<std::string(const std::string&)>;

std::string signedWith(const Make& make, const std::string& entries = detachedEntries) {
    SignedFile file;
    file.sign(make, entries);
    return file.bytes;
}

Make by(std::vector<TestSigner> signers, Content kind = Content::DETACHED) {
    return [signers, kind](const std::string& content) {
        return makeSignedData(kind == Content::EMBEDDED ? digestBy(EVP_sha1(), content) : content, kind,
                              signers);
    };
}

// Signs all bytes of the file but the hole, which is the room for the signature's value.
void signWhole(SignedFile& file) {
    const long hole = static_cast<long>(file.hole), rest = hole + static_cast<long>(holeSize);
    file.signRanges({0, hole, rest, static_cast<long>(file.bytes.size()) - rest});
}

// Puts bytes at the end of the hole, where the signature leaves zeros.
std::string withHidden(const SignedFile& file, const std::string& bytes) {
    std::string changed = file.bytes;
    const std::string digits = hexDigits(bytes);
    return changed.replace(file.hole + holeSize - 1 - digits.size(), digits.size(), digits);
}

// Returns the signature with `other` as the signer's certificate. When `value` isn't empty, it replaces the
// signature value. Anybody can do that, without the signer's key.
std::string withCertificate(const std::string& signedData, const TestIdentity& other,
                            const std::string& value = {}) {
    const auto* start = reinterpret_cast<const unsigned char*>(signedData.data());
    const quillmark::Pkcs7Owner changed(d2i_PKCS7(nullptr, &start, static_cast<long>(signedData.size())));
    PKCS7_SIGNER_INFO& info = *sk_PKCS7_SIGNER_INFO_value(PKCS7_get_signer_info(changed.get()), 0);
    if (!value.empty()) {
        ASN1_STRING_set(info.enc_digest, value.data(), static_cast<int>(value.size()));
    }
    PKCS7_ISSUER_AND_SERIAL& named = *info.issuer_and_serial;
    X509_NAME_set(&named.issuer, X509_get_issuer_name(other.certificate.get()));
    ASN1_STRING_copy(named.serial, X509_get0_serialNumber(other.certificate.get()));
    PKCS7_add_certificate(changed.get(), other.certificate.get());
    std::ostringstream der;
    EXPECT_TRUE(PDF_Base::PKCSIO::writeDer<PKCS7>(i2d_PKCS7, der, changed.get()));
    return der.str();
}

using Numbers = std::vector<std::pair<const char*, const BIGNUM*>>;

quillmark::KeyOwner keyOf(const char* kind, int selection, const Numbers& numbers) {
    const quillmark::CryptoOwner<OSSL_PARAM_BLD, OSSL_PARAM_BLD_free> builder(OSSL_PARAM_BLD_new());
    for (const auto& [name, number] : numbers) {
        OSSL_PARAM_BLD_push_BN(builder.get(), name, number);
    }
    const quillmark::CryptoOwner<OSSL_PARAM, OSSL_PARAM_free> all(OSSL_PARAM_BLD_to_param(builder.get()));
    const quillmark::CryptoOwner<EVP_PKEY_CTX, EVP_PKEY_CTX_free> context(
        EVP_PKEY_CTX_new_from_name(nullptr, kind, nullptr));
    EVP_PKEY* key = nullptr;
    EXPECT_TRUE(EVP_PKEY_fromdata_init(context.get()) == 1 &&
                EVP_PKEY_fromdata(context.get(), &key, selection, all.get()) == 1);
    return quillmark::KeyOwner(key);
}

// A DSA key whose generator is computed from `number`. With `isLarger`, the prime is added to the generator.
quillmark::KeyOwner dsaKeyFrom(unsigned long number, bool isLarger = false) {
    constexpr char prime[] =
        "F4B25DB306331AA5507D0EDD92C19202C06CDA5857AB2790ED7E32676D4F8B98"
        "8B54F1D2229D10DE0755FE5B0534F0FA30C6DD586CE33EF5CA5015BD4D89602E"
        "50297B003DDCD2AB66ACB458704FCB652B05A97FFC8379A7305A10A49799F89E"
        "FAD7DACDF36B60B94B33C34B16CAD041A183B1AD0A6CA501637E55376D5E4449";
    constexpr char order[] = "EACDD5A5056EDF75186ACC92EA51FB71A39B50D83E8685757790732D";
    BIGNUM *p = nullptr, *q = nullptr;
    BN_hex2bn(&p, prime);
    BN_hex2bn(&q, order);
    const quillmark::BignumOwner ownedP(p), ownedQ(q), power(BN_new()), g(BN_new());
    const quillmark::CryptoOwner<BN_CTX, BN_CTX_free> room(BN_CTX_new());
    BN_set_word(g.get(), number);
    BN_div(power.get(), nullptr, p, q, room.get());
    BN_mod_exp(g.get(), g.get(), power.get(), p, room.get());
    if (isLarger) {
        BN_add(g.get(), g.get(), p);
    }
    const Numbers numbers = {
        {OSSL_PKEY_PARAM_FFC_P, p}, {OSSL_PKEY_PARAM_FFC_Q, q}, {OSSL_PKEY_PARAM_FFC_G, g.get()}};
    if (number == 1) {
        return keyOf("DSA", EVP_PKEY_PUBLIC_KEY, {numbers[0], numbers[1], numbers[2], {"pub", g.get()}});
    }
    const quillmark::KeyOwner parameters = keyOf("DSA", EVP_PKEY_KEY_PARAMETERS, numbers);
    const quillmark::CryptoOwner<EVP_PKEY_CTX, EVP_PKEY_CTX_free> maker(
        EVP_PKEY_CTX_new_from_pkey(nullptr, parameters.get(), nullptr));
    EVP_PKEY* key = nullptr;
    EXPECT_TRUE(EVP_PKEY_keygen_init(maker.get()) == 1 && EVP_PKEY_generate(maker.get(), &key) == 1);
    return quillmark::KeyOwner(key);
}

// The given key with a new certificate.
TestIdentity twinOf(EVP_PKEY* key) {
    TestIdentity twin =
        issueCertificate({.subject = {{"CN", "Twin"}}, .issuer = &TestPki::intermediate(), .curve = "P-256"});
    X509_set_pubkey(twin.certificate.get(), key);
    EXPECT_GT(X509_sign(twin.certificate.get(), TestPki::intermediate().key.get(), EVP_sha256()), 0);
    EVP_PKEY_up_ref(key);
    twin.key.reset(key);
    return twin;
}

}  // namespace

TEST_F(Verdicts, OnSignaturesThatAreNone) {
    const TestIdentity &signer = TestPki::signer(), &other = TestPki::secondSigner();
    const TestIdentity twin = twinOf(signer.key.get());
    const auto genuine = [](const std::string& digest) { return makeTimeStampToken(digest); };
    const auto twoStampers = [](const std::string& digest) {
        const TestIdentity& authority = TestPki::timeStamper();
        const auto named = vouchesFor(authority, true, NID_id_smime_ct_TSTInfo);
        return makeSignedData(timeStampInfoIn(makeTimeStampToken(digest)), Content::TIME_STAMP,
                              {{authority, {}, named}, {authority, {}, named}});
    };
    const Make token = [](const std::string& content) { return makeTimeStampToken(sha256(content)); };
    // A signature that doesn't tell its length. Two zero bytes mark its end.
    const Make indefinite = [&](const std::string& content) {
        const std::string der = by({{signer}})(content);
        return "\x30\x80" + der.substr(4) + std::string(2, '\0');
    };
    const Make followed = [&](const std::string& content) {
        return by({{signer}})(content) + std::string(1, '\0') + "x";
    };
    const Expected valid, invalid{WYN_VERIFY_INVALID};
    const struct {
        const char* what;
        std::string file;
        Expected expected;
    } cases[] = {
        {"one signer", signedWith(by({{signer}})), valid},
        {"two signers", signedWith(by({{signer}, {other}})), {WYN_VERIFY_INVALID}},
        {"two signers, the second one with a time stamp",
         signedWith(by({{signer}, {other, genuine}})),
         {WYN_VERIFY_INVALID}},
        {"a signature with a time stamp",
         signedWith(by({{signer, genuine}})),
         {WYN_VERIFY_VALID, WYN_CERT_VALID, WYN_VERIFY_VALID, WYN_CERT_VALID}},
        {"a signature with a time stamp that has two signers",
         signedWith(by({{signer, twoStampers}})),
         {WYN_VERIFY_VALID, WYN_CERT_VALID, WYN_VERIFY_INVALID, WYN_CERT_VALID}},

        {"a time stamp of the whole document",
         signedWith(token, timeStampEntries),
         {WYN_VERIFY_NONE, WYN_CERT_NONE, WYN_VERIFY_VALID, WYN_CERT_VALID}},
        {"a time stamp in place of a signature", signedWith(token), {WYN_VERIFY_INVALID, WYN_CERT_NO_CHAIN}},
        {"a time stamp in place of a signature that contains a digest",
         signedWith(token, digestEntries),
         {WYN_VERIFY_INVALID, WYN_CERT_NO_CHAIN}},
        {"a signature in place of a time stamp",
         signedWith(by({{signer}}), timeStampEntries),
         {WYN_VERIFY_NONE, WYN_CERT_NONE, WYN_VERIFY_INVALID, WYN_CERT_VALID}},
        {"a signature that contains a digest", signedWith(by({{signer}}, Content::EMBEDDED), digestEntries),
         valid},
        {"the same, but /SubFilter says that it is detached", signedWith(by({{signer}}, Content::EMBEDDED)),
         invalid},

        {"an attribute with the type of the content",
         signedWith(by({{signer, {}, statesType(NID_pkcs7_data)}})), valid},
        {"an attribute with another type",
         signedWith(by({{signer, {}, statesType(NID_id_smime_ct_TSTInfo)}})), invalid},
        {"an attribute that names the signer's certificate",
         signedWith(by({{signer, {}, vouchesFor(signer, true)}})), valid},
        {"the same in the attribute's first version",
         signedWith(by({{signer, {}, vouchesFor(signer, false)}})), valid},
        {"an attribute that names another certificate for the same key",
         signedWith(by({{twin, {}, vouchesFor(signer, true)}})), invalid},
        {"another certificate in the attribute's first version",
         signedWith(by({{twin, {}, vouchesFor(signer, false)}})), invalid},

        {"a signature that doesn't tell its length", signedWith(indefinite), valid},
        {"something hidden behind the signature", signedWith(followed), invalid},
        {"a signature dictionary that is also a note",
         signedWith(by({{signer}}), std::string(detachedEntries) + "/Subtype/FreeText"), invalid},
        {"the same with an escape",
         signedWith(by({{signer}}), std::string(detachedEntries) + "/Sub#74ype/FreeText"), invalid},
        {"a kind of signature that isn't supported",
         signedWith(by({{signer}}), "/Filter/Adobe.PPKLite/SubFilter/adbe.x509.rsa_sha1"),
         {WYN_VERIFY_ERROR}},
    };
    for (const auto& [what, file, expected] : cases) {
        EXPECT_EQ(judge(file), expected) << what;
    }
}

// Somebody gets another certificate for the signer's key, and puts it into the signature.
TEST_F(Verdicts, OnSignersWhoTakeTheOthersPlace) {
    const TestIdentity& signer = TestPki::signer();
    const TestIdentity twin = twinOf(signer.key.get());
    const std::string own = sign(plain), foreign = signedWith(by({{signer}}));
    // Our signatures state which certificate is the signer's, so another one makes them invalid. Signatures
    // of other programs needn't state it.
    for (const auto& [file, verdict] : {std::pair(own, WYN_VERIFY_INVALID), {foreign, WYN_VERIFY_VALID}}) {
        const std::size_t start = file.rfind("/Contents <") + 11, end = file.find('>', start);
        const std::string digits =
            hexDigits(withCertificate(PDF_Base::readHexText(file.substr(start, end - start), false), twin));
        std::string changed = file;
        changed.replace(start, digits.size(), digits);
        EXPECT_EQ(judge(file), Expected());
        EXPECT_EQ(judge(changed).signature, verdict);
    }

    // Somebody can also compute a key that fits the signature of somebody else. Such a key has unusual
    // numbers.
    const auto keyWith = [](const char* exponent) {
        const quillmark::CryptoOwner<EVP_PKEY_CTX, EVP_PKEY_CTX_free> context(
            EVP_PKEY_CTX_new_from_name(nullptr, "RSA", nullptr));
        BIGNUM* number = nullptr;
        BN_hex2bn(&number, exponent);
        const quillmark::BignumOwner owner(number);
        EVP_PKEY* key = nullptr;
        EXPECT_TRUE(EVP_PKEY_keygen_init(context.get()) == 1 &&
                    EVP_PKEY_CTX_set1_rsa_keygen_pubexp(context.get(), number) == 1 &&
                    EVP_PKEY_generate(context.get(), &key) == 1);
        return quillmark::KeyOwner(key);
    };
    const auto curveWith = [](const char* encoding) {
        quillmark::KeyOwner key(EVP_EC_gen("P-256"));
        EXPECT_EQ(EVP_PKEY_set_utf8_string_param(key.get(), "encoding", encoding), 1);
        return key;
    };
    const Expected invalid{WYN_VERIFY_INVALID, WYN_CERT_NO_CHAIN};
    const struct {
        const char* what;
        quillmark::KeyOwner key;
        Expected expected = {};
        bool isNamed = false;
    } cases[] = {
        {"an RSA key with the longest exponent that is accepted", keyWith("FFFFFFFFFFFFFFC5")},
        {"an RSA key with a longer exponent", keyWith("1000000000000000D"), invalid},
        {"a key that names its curve", curveWith("named_curve")},
        {"a key that describes its curve by numbers", curveWith("explicit"), invalid},
        {"a DSA key with the usual generator", dsaKeyFrom(2)},
        {"a DSA key with another generator", dsaKeyFrom(3), {WYN_VERIFY_ERROR}},
        {"the same, but an attribute names the signer's certificate", dsaKeyFrom(3), {}, true},
    };
    for (const auto& [what, key, expected, isNamed] : cases) {
        const TestIdentity other = twinOf(key.get());
        const auto change = isNamed ? vouchesFor(other, true) : nullptr;
        EXPECT_EQ(judge(signedWith(by({{other, {}, change}}))), expected) << what;
    }
}

// Somebody has a signature value and computes a public key that fits it. He needs no private key for that.
TEST_F(Verdicts, OnValuesThatWereThereBeforeTheKey) {
    for (const bool isLarger : {false, true}) {
        const std::string file = signedWith([&](const std::string& content) {
            // With this key, the value fits every text.
            const TestIdentity other = twinOf(dsaKeyFrom(1, isLarger).get());
            return withCertificate(by({{TestPki::signer()}})(content), other, "\x30\6\2\1\1\2\1\1");
        });
        EXPECT_EQ(judge(file).signature, WYN_VERIFY_INVALID);
    }

    // An RSA key with the exponent 3 is made to fit the value of an honest signature. Its modulus is the cube
    // of this value, minus the padded digest as a number.
    const quillmark::CryptoOwner<BN_CTX, BN_CTX_free> room(BN_CTX_new());
    const auto numberFrom = [](std::span<const unsigned char> bytes) {
        return quillmark::BignumOwner(BN_bin2bn(bytes.data(), static_cast<int>(bytes.size()), nullptr));
    };
    bool isMade = false;
    const Make forge = [&](const std::string& content) {
        constexpr int digestInfo = 51;  // bytes
        const std::string own = by({{TestPki::signer()}})(content);
        const auto value = numberFrom(PDF_Base::SignedData::read(own)->signatureValue());
        BIGNUM *modulus = nullptr, *exponent = nullptr;
        EVP_PKEY_get_bn_param(TestPki::signer().key.get(), "n", &modulus);
        EVP_PKEY_get_bn_param(TestPki::signer().key.get(), "e", &exponent);
        const quillmark::BignumOwner ownedModulus(modulus), ownedExponent(exponent), text(BN_new()),
            number(BN_new()), three(BN_new());
        BN_set_word(three.get(), 3);
        BN_mod_exp(text.get(), value.get(), exponent, modulus, room.get());
        BN_mask_bits(text.get(), 8 * digestInfo);
        BN_exp(number.get(), value.get(), three.get(), room.get());
        const auto size = static_cast<std::size_t>(BN_num_bytes(number.get()));
        std::string padded =
            "\1" + std::string(size - 3 - digestInfo, '\xFF') + std::string(1 + digestInfo, '\0');
        BN_bn2binpad(text.get(), reinterpret_cast<unsigned char*>(&padded[padded.size() - digestInfo]),
                     digestInfo);
        BN_sub(number.get(), number.get(), numberFrom(bytesOf(padded)).get());
        isMade = BN_is_odd(number.get()) && BN_num_bytes(number.get()) == static_cast<int>(size);
        const auto key = keyOf("RSA", EVP_PKEY_PUBLIC_KEY, {{"n", number.get()}, {"e", three.get()}});
        std::string longer(size, '\0');
        BN_bn2binpad(value.get(), reinterpret_cast<unsigned char*>(longer.data()), static_cast<int>(size));
        return withCertificate(own, twinOf(key.get()), longer);
    };
    std::string forged;
    for (int place = 0; !isMade; ++place) {
        forged = signedWith(forge, detachedEntries + ("/Location(" + std::to_string(place) + ")"));
    }
    EXPECT_EQ(judge(forged).signature, WYN_VERIFY_INVALID);
}

// Edwards keys sign the attributes themselves instead of their digest.
TEST_F(Verdicts, OnEdwardsKeys) {
    const auto signedBy = [](EVP_PKEY* key, const std::function<std::string(const std::string&)>& value) {
        return signedWith([&](const std::string& content) {
            const std::string der = by({{TestPki::signer(), {}, statesType(NID_pkcs7_data)}})(content);
            const auto* start = reinterpret_cast<const unsigned char*>(der.data());
            const quillmark::Pkcs7Owner parsed(d2i_PKCS7(nullptr, &start, static_cast<long>(der.size())));
            const PKCS7_SIGNER_INFO& info =
                *sk_PKCS7_SIGNER_INFO_value(PKCS7_get_signer_info(parsed.get()), 0);
            unsigned char* encoded = nullptr;
            const int size = ASN1_item_i2d(reinterpret_cast<ASN1_VALUE*>(info.auth_attr), &encoded,
                                           ASN1_ITEM_rptr(PKCS7_ATTR_SIGN));
            const std::string attributes(reinterpret_cast<char*>(encoded), static_cast<std::size_t>(size));
            OPENSSL_free(encoded);
            return withCertificate(der, twinOf(key), value(attributes));
        });
    };
    const quillmark::KeyOwner key(EVP_PKEY_Q_keygen(nullptr, nullptr, "ED25519"));
    const auto sign = [&](const std::string& attributes) {
        const quillmark::DigestContextOwner context(EVP_MD_CTX_new());
        std::string value(64, '\0');
        std::size_t size = value.size();
        EVP_DigestSignInit(context.get(), nullptr, nullptr, nullptr, key.get());
        EXPECT_EQ(EVP_DigestSign(context.get(), reinterpret_cast<unsigned char*>(value.data()), &size,
                                 bytesOf(attributes).data(), attributes.size()),
                  1);
        return value;
    };
    EXPECT_EQ(judge(signedBy(key.get(), sign)), Expected());
    EXPECT_EQ(judge(signedBy(key.get(), [&](const std::string& text) { return sign(text + "x"); })).signature,
              WYN_VERIFY_INVALID);
    // When the key is the neutral point of the curve, this value fits every text.
    const std::string neutral = "\1" + std::string(31, '\0');
    const quillmark::KeyOwner none(
        EVP_PKEY_new_raw_public_key(EVP_PKEY_ED25519, nullptr, bytesOf(neutral).data(), neutral.size()));
    EXPECT_EQ(judge(signedBy(none.get(), [&](const std::string&) { return neutral + std::string(32, '\0'); }))
                  .signature,
              WYN_VERIFY_INVALID);
}

// What stands in the hole isn't signed. A note can show the text of another object, so it could also show
// what somebody has put into the hole.
TEST_F(Verdicts, OnNotesThatShowTheValue) {
    const struct {
        const char* what;
        std::string note, other;
        Expected expected = {WYN_VERIFY_INVALID};
    } cases[] = {
        {"a note with its own pop-up window", "/Popup 21 0 R", "/Subtype/Popup/Parent 20 0 R", {}},
        {"a pop-up window that belongs to the signature", "/Popup 21 0 R", "/Subtype/Popup/Parent 11 0 R"},
        {"a note that answers the signature", "/RT/Group/IRT 11 0 R", ""},
        {"the same with an escape", "/RT/Group/I#52T 11 0 R", ""},
        {"a note that answers such an answer", "/RT/Group/IRT 21 0 R", "/RT/Group/IRT 11 0 R"},
        {"a note that answers an object which only refers to the signature", "/RT/Group/IRT 22 0 R", ""},
        {"a note with another kind of reference to the signature", "/Signed 11 0 R", "", {}},
    };
    for (const auto& [what, note, other, expected] : cases) {
        PdfBuilder builder = PdfBuilder::withPages(1);
        builder.objects[3].insert(2, "/Annots[20 0 R]");
        builder.objects[20] = "<</Type/Annot/Subtype/Text/Rect[0 0 9 9]/Contents(a)" + note + ">>";
        builder.objects[21] = "<</Type/Annot/Rect[0 0 9 9]" + other + ">>";
        builder.objects[22] = "11 0 R";
        SignedFile file;
        file.bytes = builder.build();
        file.sign(by({{TestPki::signer()}}));
        EXPECT_EQ(judge(file.bytes), expected) << what;
        // An update lets the field refer to the signature through another object, too.
        const std::size_t start = file.bytes.rfind("10 0 obj") + 8;
        std::string field = file.bytes.substr(start, file.bytes.find("endobj", start) - start);
        PdfBuilder update;
        update.objects[10] = field.replace(field.find("/V 11"), 5, "/V 22");
        std::istringstream input(update.update(file.bytes));
        EXPECT_EQ(module.signatureVerify(input, 1, nullptr, nullptr),
                  expected == Expected() ? WYN_VERIFY_MODIFIED : WYN_VERIFY_INVALID)
            << what;
    }
    // Somebody may guess the object number of a later signature, and write such notes before anybody signs.
    // So new signatures get a number that nothing refers to.
    PdfBuilder builder = PdfBuilder::withPages(1);
    builder.objects[3].insert(2, "/Annots[20 0 R 21 0 R 22 0 R]");
    for (int number = 20; number < 23; ++number) {
        builder.objects[number] =
            "<</Type/Annot/Subtype/Text/Rect[0 0 9 9]/RT/Group/IRT " + std::to_string(number + 3) + " 0 R>>";
    }
    EXPECT_EQ(judge(sign(builder.build())), Expected());
}

// An update replaces the signature dictionary, or an object that it refers to. The signature value stays the
// same.
TEST_F(Verdicts, OnSignaturesThatTellSomethingElse) {
    const std::string permission =
        "/Reference[<</TransformMethod/DocMDP/TransformParams<</P 1>>/Data 1 0 R>>]";
    SignedFile file;
    PdfBuilder before;
    before.objects[30] = "(here)";
    file.bytes = before.update(file.bytes);
    file.sign(by({{TestPki::signer()}}),
              std::string(detachedEntries) + "/Reason(I refuse)/Location 30 0 R" + permission);
    EXPECT_EQ(judge(file.bytes), Expected());
    const std::size_t start = file.bytes.rfind("11 0 obj") + 8, end = file.bytes.find("endobj", start);
    const std::string dictionary = file.bytes.substr(start, end - start);
    const struct {
        const char* what;
        int number;
        std::string from, to;
        int verdict = WYN_VERIFY_INVALID;
    } cases[] = {
        {"the same dictionary", 11, "", "", WYN_VERIFY_MODIFIED},
        {"the same reason in hexadecimal digits", 11, "(I refuse)", "<4920726566757365>",
         WYN_VERIFY_MODIFIED},
        {"another reason", 11, "I refuse", "I agree"},
        {"no reason", 11, "/Reason(I refuse)", ""},
        {"a name in addition", 11, "/Reason", "/Name(The President)/Reason"},
        {"another permission", 11, "/P 1", "/P 3"},
        {"another text in the object with the location", 30, "", "(there)"},
        {"another catalog, to which /Data refers", 1, "",
         "<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[10 0 R]>>>>", WYN_VERIFY_MODIFIED},
    };
    for (const auto& [what, number, from, to, verdict] : cases) {
        std::string text = dictionary;
        PdfBuilder update;
        update.objects[number] =
            from.empty() && !to.empty() ? to : text.replace(text.find(from), from.size(), to);
        std::istringstream input(update.update(file.bytes));
        EXPECT_EQ(module.signatureVerify(input, 1, nullptr, nullptr), verdict) << what;
    }

    // The signed bytes contain no usable /ByteRange. Only the update tells where the hole is.
    SignedFile moved;
    moved.addField(std::string(detachedEntries) + "/ByteRange[0]");
    const std::size_t rest = moved.hole + holeSize;
    const std::string digits =
        hexDigits(by({{TestPki::signer()}})(moved.bytes.substr(0, moved.hole) + moved.bytes.substr(rest)));
    moved.bytes.replace(moved.hole + 1, digits.size(), digits);
    PdfBuilder update;
    update.objects[11] = "<<" + std::string(detachedEntries) + "/Contents" +
                         moved.bytes.substr(moved.hole, holeSize) + "/ByteRange[0 " +
                         std::to_string(moved.hole) + " " + std::to_string(rest) + " " +
                         std::to_string(moved.bytes.size() - rest) + "]>>";
    std::istringstream input(update.update(moved.bytes));
    EXPECT_EQ(module.signatureVerify(input, 1, nullptr, nullptr), WYN_VERIFY_INVALID);
}

// In a protected document, a signature refers to a text in another object. An update writes this text again.
// With AES, the same text is encrypted differently each time.
TEST_F(Verdicts, OnTextsThatAreEncryptedAgain) {
    const auto protect = [](std::string file) {
        return file.insert(file.rfind("/Root"),
                           "/Encrypt<</Filter/Standard/V 4/R 4/Length 128/P -4/CF<</A<</CFM/AESV2>>>>/StrF/A"
                           "/O<" +
                               std::string(64, '0') + ">/U<c3a851ce4b34ea9b1e509eadc697723d" +
                               std::string(32, '0') + ">>>");
    };
    SignedFile file;
    OpenForm form(protect(file.bytes));
    PDF_Base::PDFEncrypt& security = *form.document.getEncrypt();
    security.keepSourceSecurity();
    const auto withReason = [&](const std::string& text) {
        PdfBuilder update;
        update.objects[30] = '<' + hexDigits(security.encrypt({30, 0}, text)) + '>';
        return protect(update.update(file.bytes));
    };
    file.bytes = withReason("I refuse");
    file.addField(std::string(detachedEntries) + "/Reason 30 0 R");
    file.bytes = protect(file.bytes);
    signWhole(file);
    EXPECT_EQ(judge(file.bytes), Expected());
    for (const auto& [text, verdict] :
         {std::pair("I refuse", WYN_VERIFY_MODIFIED), {"I agree", WYN_VERIFY_INVALID}}) {
        std::istringstream input(withReason(text));
        EXPECT_EQ(module.signatureVerify(input, 1, nullptr, nullptr), verdict) << text;
    }
}

// A signature may name all fields of a long form. The second list here contains itself, so it never ends.
TEST_F(Verdicts, OnSignaturesThatNameManyFields) {
    std::string names;
    for (int number = 0; number < 5000; ++number) {
        names += "(F" + std::to_string(number) + ")";
    }
    for (const auto& [fields, verdict] :
         {std::pair("[" + names + "]", WYN_VERIFY_VALID), {"[30 0 R]", WYN_VERIFY_INVALID}}) {
        SignedFile file;
        PdfBuilder before;
        before.objects[30] = fields;
        file.bytes = before.update(file.bytes);
        file.sign(by({{TestPki::signer()}}), std::string(detachedEntries) +
                                                 "/Reference[<</TransformMethod/FieldMDP/TransformParams"
                                                 "<</Action/Include/Fields 30 0 R>>>>]");
        EXPECT_EQ(judge(file.bytes).signature, verdict);
    }
}

// Somebody may have signed a text or another file, and not the PDF file that now holds his signature.
TEST_F(Verdicts, OnContentsThatStandForOthers) {
    // The first 320 bytes of one of the two PDF files that are known for their common SHA-1 digest. They end
    // within the data of a picture.
    std::string start =
        "%PDF-1.3\n%\xE2\xE3\xCF\xD3\n\n\n1 0 obj\n<</Width 2 0 R/Height 3 0 R/Type 4 0 R/Subtype 5 0 R"
        "/Filter 6 0 R/ColorSpace 7 0 R/Length 8 0 R/BitsPerComponent 8>>\n";
    start += PDF_Base::readHexText(
        "73747265616d0affd8fffe00245348412d3120697320646561642121212121852fec092339759c39b1a1c63c"
        "4c97e1fffe017346dc9166b67e118f029ab621b2560ff9ca67cca8c7f85ba84c79030c2b3de218f86db3a909"
        "01d5df45c14f26fedfb3dc38e96ac22fe7bd728f0e45bce046d23c570feb141398bb552ef5a0a82be331fea4"
        "8037b8b5d71f0e332edf93ac3500eb4ddc0decc1a864790c782c76215660dd309791d06bd0af3f98cda4bc46"
        "29b1",
        false);
    const auto beginningWith = [](const std::string& text, std::size_t rest = 0) {
        PdfBuilder builder = PdfBuilder::withPages(1);
        builder.preamble = text;
        builder.objects[90] = '(' + std::string(rest, ' ') + ')';
        SignedFile file;
        file.bytes = builder.build();
        return file;
    };
    for (const bool isChanged : {false, true}) {
        start.back() = static_cast<char>(start.back() ^ (isChanged ? 1 : 0));
        for (const std::size_t rest : {0, 5'000'000}) {
            SignedFile file = beginningWith(start + "\nendstream\nendobj\n", rest);
            SigningJob job(certificateOf(TestPki::signer()));
            job.settings.signType = 1;  // with SHA-1
            // With the known start, a SHA-1 signature wouldn't be valid, so signing writes the file anew.
            // With the changed start, all bytes of the file stay.
            EXPECT_EQ(add(file.bytes, job).bytes.starts_with(file.bytes), isChanged);
            file.sign();
            EXPECT_EQ(judge(file.bytes).signature, isChanged ? WYN_VERIFY_VALID : WYN_VERIFY_INVALID);
        }
    }

    // A signer signs the attributes, or the content when there are no attributes. So signed attributes could
    // be shown as a document, and a signed document as attributes. Encoded attributes begin with the byte
    // 0x31, which is the character "1", and may hold any text.
    const auto holds = [](const std::string& text) {
        return [text](PKCS7_SIGNER_INFO& info) {
            statesType(NID_pkcs7_data)(info);
            addAttribute(info, NID_pkcs9_unstructuredName,
                         "\x04" + std::string(1, static_cast<char>(text.size())) + text);
        };
    };
    const struct {
        std::string start, attribute;
        int verdict;
    } cases[] = {
        {"0\n", "", WYN_VERIFY_VALID},
        {"1\n", "", WYN_VERIFY_INVALID},
        {"1\n", "of a PDF", WYN_VERIFY_VALID},
        {"", "%PDF-1.7", WYN_VERIFY_INVALID},
        {"Content-Type: text/plain\r\n\r\nYou wrote:\r\n", "of a PDF", WYN_VERIFY_INVALID},
        {"Content-Type: application/pdf\r\n\r\n", "of a PDF", WYN_VERIFY_VALID},
        {"Content-Length: 9\r\nX-Content-Type-Options: nosniff\r\nContent-Type: application/pdf\r\n\r\n", "",
         WYN_VERIFY_VALID},
        {"Content-Length: 9\r\nContent-Type: text/plain\r\n\r\n", "", WYN_VERIFY_INVALID},
        {"Subject: content-type: application/pdf\r\nContent-Type: text/plain\r\n\r\n", "",
         WYN_VERIFY_INVALID},
        {"\0\0\r\n\0"s, "", WYN_VERIFY_VALID},
        {"\0Content-Type: text/plain\r\n\r\n"s, "", WYN_VERIFY_INVALID},
        {"contract.pdf\0\0ustar\0"s, "", WYN_VERIFY_INVALID},  // an archive
        {"\xEF\xBB\xBFOur company\r\nDocument 7\r\n\r\n", "", WYN_VERIFY_VALID},
        {"Dear Eve,\r\n\r\nI don't agree to this:\r\n", "", WYN_VERIFY_INVALID},
        {"PK\x03\x04", "", WYN_VERIFY_INVALID},
    };
    for (const auto& [text, attribute, verdict] : cases) {
        SignedFile file = beginningWith(text);
        file.sign(
            by({{TestPki::signer(), {}, attribute.empty() ? nullptr : std::function(holds(attribute))}}));
        EXPECT_EQ(judge(file.bytes).signature, verdict) << text << attribute;
    }
    // The first file is a receipt that quotes a document. The second one is a document with a few characters
    // behind its end.
    for (const auto& [text, verdict] :
         {std::pair("{\"received\":\"", WYN_VERIFY_INVALID), {"", WYN_VERIFY_VALID}}) {
        SignedFile file = beginningWith(text);
        file.addField();
        file.bytes += "\"}\n";
        signWhole(file);
        EXPECT_EQ(judge(file.bytes).signature, verdict) << text;
    }
    // When we sign a file that begins with the header of a mail, we leave out this header.
    EXPECT_EQ(judge(sign(beginningWith("Content-Type: text/html\r\n\r\n").bytes)), Expected());
    // The SHA-1 digest of the first text reads "&0&RPd`'<iH,Qnv^c>wF". Somebody may have signed that as a
    // text.
    for (const auto& [text, verdict] : {std::pair("725529657", PDF_Base::SignatureVerdict::INVALID),
                                        {"725529658", PDF_Base::SignatureVerdict::VALID}}) {
        const auto data = PDF_Base::SignedData::read(by({{TestPki::signer()}}, Content::EMBEDDED)(text));
        const auto content = [bytes = text](const PDF_Base::TakeBlock& take) { return take(bytes); };
        EXPECT_EQ(data->judge(PDF_Base::SignedContent::DIGEST, content), verdict);
    }
    // Some signatures are detached although their /SubFilter says that they contain a digest. They are judged
    // like all detached signatures.
    for (const auto& [text, verdict] :
         {std::pair("1", PDF_Base::SignatureVerdict::INVALID), {"0", PDF_Base::SignatureVerdict::VALID}}) {
        for (const auto kind : {PDF_Base::SignedContent::DETACHED, PDF_Base::SignedContent::DIGEST}) {
            const auto data = PDF_Base::SignedData::read(by({{TestPki::signer()}})(text));
            const auto content = [bytes = text](const PDF_Base::TakeBlock& take) { return take(bytes); };
            EXPECT_EQ(data->judge(kind, content), verdict) << text;
        }
    }
}

// Each forged file breaks one of the rules in signaturePlace.h. Without this rule, somebody could show a
// document that nobody has signed.
TEST_F(Verdicts, OnPagesThatWereNotSigned) {
    constexpr int valid = WYN_VERIFY_VALID, invalid = WYN_VERIFY_INVALID, modified = WYN_VERIFY_MODIFIED;
    const std::string data = "stream\n20\nendstream", longer = "/Length 21500>>",
                      honest = "<</Length 2>>" + data;
    const auto signedFile = [](const std::string& document) {
        SignedFile file;
        file.bytes = document;
        file.addField();
        signWhole(file);
        return file;
    };
    // A signed file whose page has these contents. The signature stands behind them.
    const auto withContents = [&](const std::string& contents) {
        PdfBuilder builder = PdfBuilder::withPages(1);
        builder.objects[4] = contents;
        builder.objects[5] = "21500";
        return signedFile(builder.build()).bytes;
    };
    const auto withPackedLength = [&](const std::string& length) {
        PdfBuilder document = PdfBuilder::withPages(1), packing;
        document.objects[4] = "<</Length 5 0 R>>" + data;
        packing.objects[5] = length;
        return packing.update(document.build(), PdfBuilder::OBJECT_STREAMS);
    };
    // The cross reference of object 4 leads into a comment of the signature dictionary, where `object`
    // stands.
    const auto ledInside = [&](const std::string& object) {
        SignedFile file;
        file.addField(detachedEntries + ("%4 0 obj" + object));
        PdfBuilder decoy;
        decoy.objects[4] = "null";
        decoy.wrongOffsets[4] =
            static_cast<int>(file.bytes.find("%4 0 obj")) + 1 - static_cast<int>(file.bytes.size());
        file.bytes = decoy.update(file.bytes);
        signWhole(file);
        return file.bytes;
    };
    // The /Reason of the signature contains the text of another /ByteRange. When `difference` is 0, this
    // range covers as many bytes as the real one, as if the hole had been elsewhere.
    const auto withOtherRange = [](std::size_t difference, const std::string& start = "/ByteRange") {
        SignedFile file;
        file.addField(detachedEntries + ("/Reason(" + start) + " [0 1 20001 999999])");
        const std::size_t rest = file.bytes.size() - holeSize - 1 + difference;
        file.bytes.replace(file.bytes.find("999999"), 6, std::to_string(1'000'000 + rest).substr(1));
        signWhole(file);
        return file.bytes;
    };
    // `text` stands behind the start of the cross references, at a distance as long as the hole. If somebody
    // takes out the hole, `text` moves to the place where viewers look for the cross references.
    const auto withSecondReferences = [](const std::string& text) {
        SignedFile file;
        file.addField();
        const std::size_t place = file.bytes.rfind("\nxref") + 1 + holeSize,
                          end = file.bytes.rfind("startxref");
        file.bytes.insert(end, std::string(place - end, ' ') + text);
        signWhole(file);
        return file.bytes;
    };
    const auto withReferencesAt = [](int difference) {
        SignedFile file;
        file.addField();
        const std::size_t place = file.bytes.rfind("\nxref") + 1, start = file.bytes.rfind("startxref") + 10;
        file.bytes.replace(start, file.bytes.find('\n', start) - start,
                           std::to_string(static_cast<int>(place) + difference));
        signWhole(file);
        return file.bytes;
    };
    // Here the cross references stand in front of the hole. The entry for object 9 leads to `other`, which
    // may be empty. If somebody takes out the hole, and `difference` is 0, the entry leads to object 9.
    const auto withOtherObject = [](int difference, const std::string& other) {
        SignedFile file;
        file.addField();
        const std::size_t value = file.bytes.rfind("11 0 obj"), behind = file.bytes.rfind("\nxref") + 1;
        const std::string references = file.bytes.substr(behind, file.bytes.rfind("startxref") - behind);
        const std::size_t own = references.find("11 1\n"), trailer = references.find("trailer");
        const auto row = [](std::size_t place) {
            return std::to_string(10'000'000'000 + place).substr(1) + " 00000 n \n";
        };
        const std::size_t size = references.size() + row(0).size() + 4;
        file.bytes.resize(behind);
        file.bytes.insert(value, references.substr(0, own) + "11 1\n" + row(value + size) + "9 1\n" +
                                     row(behind + size + static_cast<std::size_t>(difference)) +
                                     references.substr(trailer));
        file.bytes += other + std::string(holeSize - other.size(), '\n') +
                      "9 0 obj null endobj\nstartxref\n" + std::to_string(value) + "\n%%EOF\n";
        file.hole += size;
        signWhole(file);
        return file.bytes;
    };
    // A file whose signature dictionary has the entries `last` behind the hole, and /ByteRange in front of
    // it.
    const auto withLastEntries = [](const std::string& last) {
        SignedFile file;
        file.addField("/X" + std::string(40, ' ') + detachedEntries);
        const std::size_t rest = file.hole + holeSize;
        const std::string range = "/ByteRange[0 " + std::to_string(file.hole) + " " + std::to_string(rest) +
                                  " " + std::to_string(file.bytes.size() - rest) + "]";
        file.bytes.replace(file.bytes.rfind("<</X") + 2, range.size(), range);
        file.bytes.replace(rest, last.size(), last);
        const std::string digits =
            hexDigits(by({{TestPki::signer()}})(file.bytes.substr(0, file.hole) + file.bytes.substr(rest)));
        file.bytes.replace(file.hole + 1, digits.size(), digits);
        return file.bytes;
    };
    const auto withPreamble = [&](const std::string& text) {
        PdfBuilder builder = PdfBuilder::withPages(1);
        builder.preamble = text;
        return signedFile(builder.build()).bytes;
    };
    SignedFile agreed;
    agreed.sign(by({{TestPki::signer()}}),
                detachedEntries + std::string("/Reason(I agree)/Reference[<</P true/X 16777216/Y 0.50>>]"));
    const auto saidLater = [&](const std::string& said, const std::string& now) {
        const std::size_t start = agreed.bytes.rfind("11 0 obj") + 8;
        PdfBuilder update;
        update.objects[11] = agreed.bytes.substr(start, agreed.bytes.find("endobj", start) - start);
        update.objects[11].replace(update.objects[11].find(said), said.size(), now);
        return update.update(agreed.bytes);
    };
    const SignedFile plainFile = signedFile(plain);
    // Some programs write the signature's value in hexadecimal digits of both cases, with white space between
    // them.
    std::string loose = plainFile.bytes;
    for (std::size_t at = plainFile.hole; at < plainFile.hole + holeSize; at += 2) {
        loose[at] = static_cast<char>(std::isalpha(loose[at]) ? loose[at] ^ ' ' : loose[at]);
    }
    loose.replace(plainFile.hole + holeSize - 5, 4, " \r\n\t");
    const struct {
        const char* rule;
        const char* what;
        std::string file;
        int verdict;
    } cases[] = {
        {"checkedByteRange", "an honest signature", plainFile.bytes, valid},
        {"checkedByteRange", "a value with letters of both cases, and white space", loose, valid},
        {"checkedByteRange", "something hidden behind the signature's value", withHidden(plainFile, "x"),
         invalid},
        {"checkedByteRange", "a line end behind the file", plainFile.bytes + "\r\n", valid},
        {"checkedByteRange", "many blanks behind the file", plainFile.bytes + std::string(40'000, ' '),
         modified},
        {"checkedByteRange", "an object behind the file that nothing refers to",
         plainFile.bytes + "4 0 obj\n" + streamObject("", "0 g") + "\nendobj\n", modified},

        {"belongsToSignature", "a signature dictionary with a reason",
         signedWith(by({{TestPki::signer()}}), detachedEntries + std::string("/Reason(a)")), valid},
        {"belongsToSignature", "a signature dictionary that is also a note",
         signedWith(by({{TestPki::signer()}}), detachedEntries + std::string("/Subtype/FreeText")), invalid},

        {"objectAround", "a stream with the right length", withContents(honest), valid},
        {"objectAround", "a stream whose length reaches into the hole", withContents("<<" + longer + data),
         invalid},
        {"objectAround", "the same with an escape", withContents("<</L#65ngth 21500>>" + data), invalid},
        {"objectAround", "a length in another object",
         withContents("<</Length 6 0 R>>" + data + "\nendobj\n6 0 obj 2 endobj"), valid},
        {"objectAround", "a length in another object, much too long",
         withContents("<</Length 5 0 R>>" + data), invalid},
        {"objectAround", "a length in an object stream", signedFile(withPackedLength("2")).bytes, valid},
        {"objectAround", "a length in an object stream, much too long",
         signedFile(withPackedLength("21500")).bytes, invalid},
        {"objectAround", "a length that is too short", withContents("<</Length 1>>" + data), valid},
        {"objectAround", "a stream without \"endstream\"", withContents("<</Length 1>>stream\n20\nendobj"),
         valid},
        {"objectAround", "a string without an end", withContents("(text"), invalid},
        {"objectAround", "a string with a script",
         withContents("<</X(f()\n// a script\ng())/Length 2>>" + data), valid},
        {"objectAround", "the source of a program behind the stream",
         withContents(honest + "\nout << obj << next;"), valid},
        {"objectAround", "an object in a comment, with a length that reaches into the hole",
         ledInside("<</Length 20050>>stream\n/X(a)"), invalid},

        {"saysWhatWasSigned", "an update with the same values", saidLater("0.50", ".5"), modified},
        {"saysWhatWasSigned", "an update with another reason", saidLater("I agree", "I don't"), invalid},
        {"saysWhatWasSigned", "an update with another boolean", saidLater("true", "false"), invalid},
        {"saysWhatWasSigned", "an update with another long number", saidLater("16777216", "16777217"),
         invalid},

        {"isMoved", "a text with the /ByteRange of another file", withOtherRange(1), valid},
        {"isMoved", "a text with a /ByteRange that has the hole elsewhere", withOtherRange(0), invalid},
        {"isMoved", "a reference to the /ByteRange of another file",
         withOtherRange(1, "/ByteRange 12 1 R 12 1 obj"), valid},
        {"isMoved", "a reference to a /ByteRange that has the hole elsewhere",
         withOtherRange(0, "/ByteRange 12 1 R 12 1 obj"), invalid},

        {"isOtherFile", "without the hole, a comment in place of the cross references",
         withSecondReferences("% nothing\n"), valid},
        {"isOtherFile", "without the hole, other cross references",
         withSecondReferences("xref\n0 0\ntrailer<<>>\n"), invalid},
        {"isOtherFile", "without the hole, another cross-reference stream",
         withSecondReferences("20 0 obj<</Type/XRef>>endobj\n"), invalid},
        {"isOtherFile", "a cross reference that leads to nothing without the hole", withOtherObject(1, ""),
         valid},
        {"isOtherFile", "a cross reference that leads to an object without the hole", withOtherObject(0, ""),
         invalid},
        {"isOtherFile", "a cross reference that leads to another object without the hole",
         withOtherObject(0, "8 0 obj null endobj"), invalid},

        {"isOtherDictionary", "behind the hole, a key and its value", withLastEntries("/A/B"), valid},
        {"isOtherDictionary", "behind the hole, a key and two values", withLastEntries("/A[1]000"), valid},
        {"isOtherDictionary", "behind the hole, a name that can be the value of /Contents",
         withLastEntries("/A"), invalid},
        {"isOtherDictionary", "the same with other entries", withLastEntries("/A/#4c 1 0 R/B[(>>)<<>>]"),
         invalid},
        {"isOtherDictionary", "the same with an odd name", withLastEntries("/A/B/x\x80y"), invalid},

        {"isQuoted", "the name of a company in front of the document", withPreamble("Our company\r\n"),
         valid},
        {"isQuoted", "a letter in front of the document",
         withPreamble("Dear Eve,\r\n\r\nI don't agree to this:\r\n"), invalid},
    };
    for (const auto& [rule, what, file, verdict] : cases) {
        EXPECT_EQ(judge(file).signature, verdict) << rule << ": " << what;
    }

    // These two files also belong to the rule "isOtherFile". Their "startxref" gives a wrong place for the
    // cross references. In the second file, this place would be right if somebody took out the hole.
    for (const auto& [difference, verdict] : {std::pair(3, valid), {-static_cast<int>(holeSize), invalid}}) {
        std::istringstream input(withReferencesAt(difference));
        EXPECT_EQ(module.signatureVerify(input, 1, nullptr, nullptr), verdict) << difference;
    }

    // A cross-reference stream says that the object number 6 is free, and an update uses this number again.
    PdfBuilder reusing = PdfBuilder::withPages(1), comment;
    reusing.objects[3].insert(2, "/Annots[6 1 R]");
    reusing.objects[6] = comment.objects[6] = "<</Subtype/Text/Rect[0 0 9 9]>>";
    std::string reused = reusing.build(PdfBuilder::XREF_STREAM);
    reused[reused.rfind(">>\nstream\n") + 10 + 4 * 7] = 0;  // marks object 6, in the fifth row, as free
    reused = comment.update(reused);
    reused.replace(reused.rfind("6 0 obj"), 3, "6 1");
    reused.replace(reused.rfind("00000 n"), 5, "00001");
    EXPECT_EQ(judge(signedFile(reused).bytes).signature, valid);

    // Somebody who changes a page later may also replace the object that holds the length of its contents.
    PdfBuilder pages = PdfBuilder::withPages(1);
    SignedFile edited;
    pages.objects[4] = "<</Length 5 0 R>>\nstream\n0 g\nendstream";
    pages.objects[5] = "3";
    edited.bytes = pages.build();
    edited.sign();
    EXPECT_EQ(judge(edited.bytes), Expected());
    PdfBuilder edit;
    edit.objects[4] = "<</Length 5 0 R>>\nstream\n" + std::string(30000, ' ') + "\nendstream";
    edit.objects[5] = "30000";
    EXPECT_EQ(judge(edit.update(edited.bytes)).signature, modified);

    // Another update makes this length reach into the second signature. That makes only the second signature
    // invalid, because the length was right when the first one was made.
    edit.objects.erase(4);
    edit.objects[5] = "43500";
    edited.bytes = edit.update(edited.bytes);
    edited.addField();
    signWhole(edited);
    std::istringstream twice(edited.bytes);
    EXPECT_EQ(module.signatureVerify(twice, 1, nullptr, nullptr), modified);
    EXPECT_EQ(module.signatureVerify(twice, 2, nullptr, nullptr), invalid);

    // Somebody may also delete the contents together with their length.
    SignedFile deleted;
    deleted.bytes = pages.build(PdfBuilder::XREF_STREAM);
    deleted.sign();
    PdfBuilder deletion;
    deletion.objects[3] = "<</Type/Page/Parent 2 0 R>>";
    std::string later = deletion.update(deleted.bytes);
    later.insert(later.rfind("trailer"), "4 2\n0000000000 00001 f \n0000000000 00001 f \n");
    EXPECT_EQ(judge(later).signature, modified);

    // In the signed document, a compressed object holds a length that may be too long. An update hides this
    // length. Whoever asks for the document as it was signed still gets an error when the length is too long.
    for (const auto& [length, result] : {std::pair("2", WYN_SUCCESS), {"21500", WYN_ERROR_GET_INFO}}) {
        const std::string hidden = signedFile(withPackedLength(length)).bytes;
        PdfBuilder shorter;
        shorter.objects[5] = "2";
        shorter.objects[6] = "null";  // object 6 was the object stream
        std::istringstream input(shorter.update(hidden));
        std::ostringstream seen;
        EXPECT_EQ(module.getDocVersionPdf(input, seen, 1, nullptr, nullptr), result);
        EXPECT_TRUE(seen.str() == (result == WYN_SUCCESS ? hidden : ""));
    }
}

TEST_F(Verdicts, OnTheTimeOfSigning) {
    constexpr long june2020 = 1'590'969'600, june2022 = 1'654'041'600;
    const char *const since = "20190101000000Z", *const until = "20210101000000Z";
    const TestExtension isAuthority = {"basicConstraints", "critical,CA:TRUE"};
    const TestExtension stamps = {"extendedKeyUsage", "critical,timeStamping"};
    const TestIdentity root =
        issueCertificate({.subject = {{"CN", "Old Root"}}, .extensions = {isAuthority}, .notBefore = since});
    const TestIdentity stranger =
        issueCertificate({.subject = {{"CN", "Stranger"}}, .extensions = {isAuthority}, .notBefore = since});
    std::string list;
    LocalHttpServer lists([&](const auto&) { return LocalHttpServer::Reply{.body = list}; });
    const TestExtension listed = {"crlDistributionPoints", "URI:" + lists.address("/list")};
    const auto issue = [&](const char* name, const TestIdentity& issuer, const TestExtension& extension,
                           const char* end = "") {
        return issueCertificate({.subject = {{"CN", name}},
                                 .issuer = &issuer,
                                 .extensions = {extension},
                                 .notBefore = since,
                                 .notAfter = end});
    };
    const TestIdentity expired = issue("Expired", root, {"keyUsage", "digitalSignature"}, until);
    const TestIdentity inDate = issue("In date", root, {"keyUsage", "digitalSignature"});
    const TestIdentity revoked = issue("Revoked", root, listed);
    const TestIdentity unknown = issue("Unknown", stranger, listed);
    const TestIdentity nowhere = issue("Nowhere", stranger, {"crlDistributionPoints", "DNS:lists.example"});
    const TestIdentity authority = issue("Authority", root, stamps);
    const TestIdentity strangeAuthority = issue("Strange authority", stranger, stamps);
    // Nobody tells whether these authorities are revoked.
    const auto silentBelow = [&](const TestIdentity& issuer) {
        return issueCertificate({.subject = {{"CN", "Silent authority"}},
                                 .issuer = &issuer,
                                 .extensions = {stamps, {"crlDistributionPoints", "DNS:lists.example"}},
                                 .notBefore = since});
    };
    const TestIdentity silent = silentBelow(root), strangeSilent = silentBelow(stranger);
    const TestIdentity expiredUnknown =
        issue("Expired, unknown", root, {"crlDistributionPoints", "DNS:lists.example"}, until);
    const TestIdentity qualifiedAuthority =
        issueCertificate({.subject = {{"CN", "Qualified authority"}},
                          .issuer = &root,
                          .extensions = {stamps, {"qcStatements", "critical,DER:300A3008060604008E460101"}},
                          .notBefore = since});
    const TestIdentity renewed =
        issueCertificate({.subject = {{"CN", "Renewed"}}, .extensions = {isAuthority}, .notBefore = until});
    const TestIdentity expiredBefore = issue("Expired", renewed, {"keyUsage", "digitalSignature"}, until);
    trust(root);
    trust(renewed);
    stores.put("ADDRESSBOOK", stranger);
    const auto endedAuthority = [&] {
        return issueCertificate({.subject = {{"CN", "Ended authority"}},
                                 .issuer = &root,
                                 .extensions = {stamps, listed},
                                 .notBefore = since});
    };
    const TestIdentity retired = endedAuthority(), stolen = endedAuthority();
    list = makeCrl({.issuer = &root,
                    .revoked = {{&revoked, "210601000000Z"},
                                {&retired, "210601000000Z", CRL_REASON_CESSATION_OF_OPERATION},
                                {&stolen, "210601000000Z", CRL_REASON_KEY_COMPROMISE}}});

    const auto stampedBy = [](const TestIdentity& stamper, long time) {
        return
            [&stamper, time](const std::string& digest) { return makeTimeStampToken(digest, stamper, time); };
    };
    const auto ofOther = [&](const std::string&) {
        return makeTimeStampToken(sha256("other"), authority, june2020);
    };
    // Everybody can claim to have signed at any time.
    const std::string claims = std::string(detachedEntries) + "/M(D:20200601000000Z)";
    const unsigned int atTime = WYN_VERIFY_TRUST | WYN_VERIFY_DATE, asked = atTime | WYN_VERIFY_CRL;
    const struct {
        const char* what;
        TestSigner signer;
        unsigned int flags;
        int certificate;
    } cases[] = {
        {"not expired, with the time stamp of an untrusted authority",
         {inDate, stampedBy(strangeAuthority, june2020)},
         atTime,
         WYN_CERT_VALID},
        {"expired after the time stamp", {expired, stampedBy(authority, june2020)}, atTime, WYN_CERT_VALID},
        {"expired after the time stamp of a qualified authority",
         {expired, stampedBy(qualifiedAuthority, june2020)},
         atTime,
         WYN_CERT_VALID},
        {"expired before its root was renewed",
         {expiredBefore, stampedBy(authority, june2020)},
         atTime,
         WYN_CERT_VALID},
        {"expired after the time stamp, but judged as of now",
         {expired, stampedBy(authority, june2020)},
         WYN_VERIFY_TRUST,
         WYN_CERT_DATE},
        {"expired before the time stamp", {expired, stampedBy(authority, june2022)}, atTime, WYN_CERT_DATE},
        {"expired, and only the signer states the time", {expired}, atTime, WYN_CERT_DATE},
        {"expired after the time stamp of an untrusted authority",
         {expired, stampedBy(strangeAuthority, june2020)},
         atTime,
         WYN_CERT_DATE},
        {"expired after the time stamp, which belongs to another signature",
         {expired, ofOther},
         atTime,
         WYN_CERT_DATE},
        {"revoked after the time stamp", {revoked, stampedBy(authority, june2020)}, asked, WYN_CERT_VALID},
        {"revoked before the time stamp",
         {revoked, stampedBy(authority, june2022)},
         asked,
         WYN_CERT_REVOKED_CRL},
        {"revoked after the time stamp; the authority closed later",
         {revoked, stampedBy(retired, june2020)},
         asked,
         WYN_CERT_VALID},
        {"revoked after the time stamp; the authority's key was stolen later",
         {revoked, stampedBy(stolen, june2020)},
         asked,
         WYN_CERT_REVOKED_CRL},
        {"revoked before the time stamp; the authority had closed by then",
         {revoked, stampedBy(retired, june2022)},
         asked,
         WYN_CERT_REVOKED_CRL},
        {"revoked, and only the signer states the time", {revoked}, asked, WYN_CERT_REVOKED_CRL},
        {"revoked after the time stamp of an untrusted authority",
         {revoked, stampedBy(strangeAuthority, june2020)},
         asked,
         WYN_CERT_REVOKED_CRL},
        {"in date, with the time stamp of a silent authority",
         {inDate, stampedBy(silent, june2020)},
         asked,
         WYN_CERT_VALID},
        {"expired after the time stamp of a silent authority",
         {expired, stampedBy(silent, june2020)},
         asked,
         WYN_CERT_REVOCATION_UNKNOWN},
        {"expired after the time stamp of a silent authority; the signer's authority is silent, too",
         {expiredUnknown, stampedBy(silent, june2020)},
         asked,
         WYN_CERT_REVOCATION_UNKNOWN},
        {"expired after the time stamp of a silent authority, but nobody is to be asked",
         {expired, stampedBy(silent, june2020)},
         atTime,
         WYN_CERT_VALID},
        {"expired before the time stamp of a silent authority",
         {expired, stampedBy(silent, june2022)},
         asked,
         WYN_CERT_DATE},
        {"expired after the time stamp of a silent authority that isn't trusted",
         {expired, stampedBy(strangeSilent, june2020)},
         WYN_VERIFY_DATE | WYN_VERIFY_CRL,
         WYN_CERT_DATE},
        {"revoked after the time stamp of a silent authority",
         {revoked, stampedBy(silent, june2020)},
         asked,
         WYN_CERT_REVOCATION_UNKNOWN},
        {"revoked before the time stamp of a silent authority",
         {revoked, stampedBy(silent, june2022)},
         asked,
         WYN_CERT_REVOKED_CRL},
    };
    for (const auto& [what, signer, flags, certificate] : cases) {
        const Expected found = judge(signedWith(by({signer}), claims), flags);
        EXPECT_EQ(found.signature, WYN_VERIFY_VALID) << what;
        EXPECT_EQ(found.certificate, certificate) << what;
    }
    // A date may lack the prefix "D:", and everything behind the year.
    for (const auto& [date, isUsable] : {std::pair("/M(D:20200601000000+09'00')", true),
                                         {"/M(20200601000000Z)", true},
                                         {"/M(D:2020)", true},
                                         {"", false},
                                         {"/M(some day)", false},
                                         {"/M(2020-06-01T18:13:15Z)", false},
                                         {"/M(2020-1-1)", false},
                                         {"/M(D:20201301000000Z)", false},
                                         {"/M(D:29990101000000Z)", false}}) {
        const std::string entries = detachedEntries + std::string(date);
        EXPECT_EQ(judge(signedWith(by({{inDate}}), entries), atTime).certificate,
                  isUsable ? WYN_CERT_VALID : WYN_CERT_NO_SIGNING_TIME)
            << date;
        // When /M has no usable date, the time in the signed attributes counts.
        EXPECT_EQ(judge(signedWith(by({{inDate, {}, statesType(NID_pkcs7_data)}}), entries), atTime),
                  Expected())
            << date;
    }
    // Either date may be wrong, that in the document or that in the signature.
    const struct {
        const char* what;
        const TestIdentity& signer;
        int inDocument, inSignature;  // years; 0 for no date
        int certificate;
    } dates[] = {{"both right", inDate, 2020, 2020, WYN_CERT_VALID},
                 {"a wrong date in the document", inDate, 2000, 2020, WYN_CERT_VALID},
                 {"a wrong date in the signature", inDate, 2020, 2000, WYN_CERT_VALID},
                 {"both before the certificate", inDate, 2000, 2001, WYN_CERT_DATE},
                 {"no date in the signature", inDate, 2000, 0, WYN_CERT_DATE},
                 {"expired, with a wrong date in the document", expired, 2000, 2020, WYN_CERT_DATE},
                 {"expired, both dates right", expired, 2020, 2020, WYN_CERT_DATE}};
    for (const auto& [what, signer, inDocument, inSignature, certificate] : dates) {
        TestSigner stating{signer};
        if (inSignature != 0) {
            stating.change = [year = inSignature](PKCS7_SIGNER_INFO& info) {
                statesType(NID_pkcs7_data)(info);
                PKCS7_add0_attrib_signing_time(
                    &info, ASN1_TIME_set(nullptr, june2020 + (year - 2020) * 365 * 24 * 3600L));
            };
        }
        const std::string entries = detachedEntries + ("/M(D:" + std::to_string(inDocument) + "0601000000Z)");
        const std::string file = signedWith(by({stating}), entries);
        EXPECT_EQ(judge(file, atTime), (Expected{.certificate = certificate})) << what;
        // The profile names both dates when they differ, so that nobody trusts the wrong one.
        const std::string second = "\nSignature Data Date = " + std::to_string(inSignature) + "0";
        EXPECT_EQ(profile(file).find(second) != std::string::npos,
                  inSignature != 0 && inSignature != inDocument)
            << what;
    }
    // Servers are only asked about certificates that lead to a trusted root.
    const std::size_t requests = lists.requests().size();
    EXPECT_EQ(judge(signedWith(by({{unknown}}), claims), asked).certificate, WYN_CERT_UNTRUSTED);
    for (const TestIdentity* const signer : {&unknown, &nowhere}) {
        EXPECT_EQ(judge(signedWith(by({{*signer}}), claims), WYN_VERIFY_CRL).certificate,
                  WYN_CERT_REVOCATION_UNKNOWN);
    }
    EXPECT_EQ(lists.requests().size(), requests);
}

// An authority has a second certificate for its key, and the first one is revoked.
TEST_F(Verdicts, OnAuthoritiesThatWereCertifiedAgain) {
    std::string list;
    LocalHttpServer lists([&](const auto&) { return LocalHttpServer::Reply{.body = list}; });
    const auto certified = [&] {
        return issueCertificate({.subject = {{"CN", "Authority"}},
                                 .issuer = &TestPki::root(),
                                 .extensions = {{"basicConstraints", "critical,CA:TRUE"},
                                                {"crlDistributionPoints", "URI:" + lists.address("/list")}},
                                 .storedKey = "secondSigner"});
    };
    const TestIdentity first = certified(), second = certified();
    const TestIdentity signer = issueCertificate({.subject = {{"CN", "User"}}, .issuer = &first});
    const std::string file = signedWith(by({{signer}}));
    const auto verdictWith = [&](std::vector<TestRevocation> revoked) {
        list = makeCrl({.issuer = &TestPki::root(), .revoked = revoked});
        return judge(file, WYN_VERIFY_TRUST | WYN_VERIFY_CRL).certificate;
    };
    const TestRevocation superseded{&first, "250601000000Z", CRL_REASON_SUPERSEDED};
    stores.put("MY", first);  // the store "MY" is searched before "ADDRESSBOOK"
    EXPECT_EQ(verdictWith({superseded}), WYN_CERT_REVOKED_CRL);
    stores.put("ADDRESSBOOK", second);
    EXPECT_EQ(verdictWith({{&first, "250601000000Z", CRL_REASON_CA_COMPROMISE}}), WYN_CERT_REVOKED_CRL);
    EXPECT_EQ(verdictWith({superseded, {&second, "250601000000Z", CRL_REASON_SUPERSEDED}}),
              WYN_CERT_REVOKED_CRL);
    EXPECT_EQ(verdictWith({superseded}), WYN_CERT_VALID);

    // A new signature contains the authority's certificate that isn't revoked.
    SigningJob job(certificateOf(signer));
    job.flags = WYN_VERIFY_TRUST | WYN_VERIFY_CRL;
    job.settings.addCert = 1;
    const Written made = add(plain, job);
    EXPECT_EQ(made.code, WYN_SUCCESS);
    std::filesystem::remove_all(stores.folder.file("MY"));
    std::filesystem::remove_all(stores.folder.file("ADDRESSBOOK"));
    EXPECT_EQ(judge(made.bytes, job.flags), Expected());
    stores.put("ADDRESSBOOK", first);
    EXPECT_EQ(add(plain, job).code, WYN_ERROR_REVOKED_CRL);
}

TEST_F(Verdicts, OnWhoMaySign) {
    const auto certificateFor = [&](std::vector<TestExtension> extensions, const char* digest = "SHA256") {
        const TestIdentity signer = issueCertificate({.subject = {{"CN", "User"}},
                                                      .issuer = &TestPki::intermediate(),
                                                      .extensions = std::move(extensions),
                                                      .digest = digest});
        return judge(signedWith(by({{signer}}))).certificate;
    };
    EXPECT_EQ(certificateFor({}), WYN_CERT_VALID);
    EXPECT_EQ(certificateFor({{"extendedKeyUsage", "clientAuth,emailProtection"}}), WYN_CERT_VALID);
    EXPECT_EQ(certificateFor({{"extendedKeyUsage", "serverAuth"}}), WYN_CERT_NO_CHAIN);
    EXPECT_EQ(certificateFor({{"keyUsage", "keyEncipherment"}}), WYN_CERT_NO_CHAIN);
    EXPECT_EQ(certificateFor({}, "SHA1"), WYN_CERT_VALID);
    EXPECT_EQ(certificateFor({}, "MD5"), WYN_CERT_NO_CHAIN);
}

// Some programs list a signature field only in the form, others only on its page. Some show one signature on
// several pages.
TEST_F(Verdicts, OnFieldsInAllPlaces) {
    const std::string field = "<</Type/Annot/Subtype/Widget/Rect[0 0 0 0]/FT/Sig/T(Signature)/V 11 0 R>>";
    const std::string kid = "<</Type/Annot/Subtype/Widget/Rect[0 0 0 0]/Parent 12 0 R>>";
    const std::string ofTwo = "<</FT/Sig/T(S)/V 11 0 R/Kids[10 0 R 13 0 R]>>";
    const struct {
        const char* what;
        std::string form, annotations, object10 = "null", object12 = "null";
        Expected expected = {};
        std::size_t count = 1;
    } cases[] = {
        {"on the page", "/AcroForm<</Fields[]>>", "10 0 R", field},
        {"on the page, without a form", "", "10 0 R", field},
        {"in the form", "/AcroForm<</Fields[10 0 R]>>", "", field},
        {"without a form, only the field's widget on the page", "", "10 0 R", kid,
         "<</FT/Sig/T(Above)/Kids[10 0 R]/V 11 0 R>>"},
        {"on the page, but not as an object of its own", "", field, "null", "null", {WYN_VERIFY_ERROR, 0}},
        {"in the form, with empty /Kids", "/AcroForm<</Fields[10 0 R]>>", "",
         "<</FT/Sig/T(S)/V 11 0 R/Kids[]>>"},
        {"in the form, with /Kids that are no widgets", "/AcroForm<</Fields[10 0 R]>>", "",
         "<</FT/Sig/T(S)/V 11 0 R/Kids[null 99 0 R<<>>10 0 R]>>"},
        {"in the form, with its widget two levels below", "/AcroForm<</Fields[10 0 R]>>", "13 0 R",
         "<</FT/Sig/T(S)/V 11 0 R/Kids[12 0 R]>>", "<</Kids[13 0 R]>>"},
        {"in the form, with two widgets", "/AcroForm<</Fields[12 0 R]>>", "10 0 R 13 0 R", kid, ofTwo},
        {"two widgets, without a form", "", "10 0 R 13 0 R", kid, ofTwo},
        {"two widgets, one of them with its own name",
         "/AcroForm<</Fields[12 0 R]>>",
         "10 0 R 13 0 R",
         "<</T(Own)/Parent 12 0 R>>",
         ofTwo,
         {},
         2},
        {"two fields with the same widget",
         "/AcroForm<</Fields[10 0 R 12 0 R]>>",
         "13 0 R",
         "<</FT/Sig/T(Other)/V 11 0 R/Kids[13 0 R]>>",
         ofTwo,
         {},
         2},
        {"in the form, with /FT in another object", "/AcroForm<</Fields[10 0 R]>>", "",
         "<</FT 12 0 R/T(S)/V 11 0 R>>", "/Sig"},
        {"on the page, but not in the /Kids of its parent", "/AcroForm<</Fields[12 0 R]>>", "10 0 R",
         "<</Subtype/Widget/FT/Sig/T(S)/V 11 0 R/Parent 12 0 R>>", "<</T(Above)/Kids[]>>"},
        {"nowhere", "", "", field, "null", {WYN_VERIFY_NONE, 0}},
    };
    for (const auto& [what, form, annotations, object10, object12, expected, count] : cases) {
        SCOPED_TRACE(what);
        PdfBuilder builder = PdfBuilder::withPages(1);
        builder.objects[1] = "<</Type/Catalog/Pages 2 0 R" + form + ">>";
        builder.objects[3] = "<</Type/Page/Parent 2 0 R/Contents 4 0 R/Annots[" + annotations + "]>>";
        builder.objects[10] = object10;
        builder.objects[11] = "<<" + std::string(detachedEntries) + "/Contents <" +
                              std::string(holeSize - 2, '0') + ">" + std::string(40, ' ') + ">>";
        builder.objects[12] = object12;
        builder.objects[13] = kid;
        SignedFile file;
        file.bytes = builder.build();
        file.hole = file.bytes.find("/Contents <") + 10;
        signWhole(file);
        EXPECT_EQ(judge(file.bytes), expected);
        const bool isFound = expected == Expected();
        std::istringstream input(file.bytes);
        EXPECT_EQ(module.getDocVersion(input, nullptr, nullptr), isFound ? count : 0);
        char& color = file.bytes[file.bytes.find("0.5 g") + 2];
        color = '6';
        EXPECT_EQ(judge(file.bytes).signature, isFound ? WYN_VERIFY_INVALID : expected.signature);
        // A second signature doesn't make the first one invalid.
        color = '5';
        if (isFound) {
            EXPECT_EQ(verifyAll(sign(file.bytes, u"Second")), WYN_VERIFY_MODIFIED);
        }
    }
}

// Some programs replace the line end behind the signed bytes before they add something. Who signs next is
// told so, but not where the signed bytes only end in an unusual way.
TEST_F(Verdicts, OnChangedEndsAreToldToTheNextSigner) {
    const struct {
        const char* signedEnd;
        const char* endNow;
        bool isBroken;
    } cases[] = {
        {"", "", false},           {"\r\n", "\r\n", false},   {"\r\n", "\n", true},
        {"\n \n", "\n \n", false}, {"\n \n", "\n\n\n", true}, {"\n% printed", "\n% printed", false},
    };
    for (const auto& [signedEnd, endNow, isBroken] : cases) {
        SCOPED_TRACE(testing::PrintToString(signedEnd) + testing::PrintToString(endNow));
        SignedFile file;
        file.addField();
        const std::size_t end = file.bytes.find_last_not_of('\n') + 1;
        file.bytes.replace(end, std::string::npos, signedEnd);
        signWhole(file);
        file.bytes.replace(end, std::string::npos, endNow);
        PdfBuilder addition;
        addition.objects[30] = "(Added)";
        SigningJob next(certificateOf(TestPki::signer()));
        next.settings.sigField = visibleField(u"Next");
        EXPECT_EQ(add(addition.update(file.bytes + (*endNow ? "" : "\n")), next).code, 0);
        EXPECT_EQ(
            WynModuleImpl::getWynModuleImplPtr(module)->getWarning(),
            isBroken
                ? "An earlier signature is invalid: a program has saved the whole document anew since then."
                : "");
    }
}

TEST_F(Verdicts, OnSignaturesThatCannotBeRead) {
    const std::string file = signedWith(by({{TestPki::signer()}}));
    std::string broken = file;
    broken.replace(broken.rfind("/Contents <"), 9, "/Contenta");
    EXPECT_EQ(judge(file), Expected());
    std::istringstream input(broken);
    EXPECT_EQ(module.signatureVerify(input, 1, nullptr, nullptr), WYN_VERIFY_ERROR);
    EXPECT_EQ(module.allVerify(input, 0, nullptr, nullptr), WYN_VERIFY_ERROR);
    EXPECT_TRUE(module.examine(input, 0, nullptr, nullptr).hasUnreadableSignature);

    // Neither value is a signature. Both only name the prime number of an elliptic curve. The first one isn't
    // even decoded, because libcrypto can need half a second for a key on a curve with such a prime number.
    for (const auto& [endOfPrime, expected] :
         {std::pair('\1', WYN_VERIFY_ERROR), {'\3', WYN_VERIFY_INVALID}}) {
        const std::string prime = '\x1F' + std::string(81, '\0') + endOfPrime;
        const std::string field =
            tagged(0x30, tagged(0x06, "\x2A\x86\x48\xCE\x3D\x01\x01") + tagged(0x02, prime));
        EXPECT_EQ(judge(signedWith([&](const std::string&) { return field; })).signature, expected);
    }
}

TEST_F(Verdicts, OnEveryChangedByte) {
    SignedFile file;
    file.sign();
    for (std::size_t at = 0; at < file.bytes.size(); ++at) {
        if (at == file.hole) {
            at += holeSize - 1000;  // skips the signature, not the zeros behind it
        }
        std::string changed = file.bytes;
        changed[at] ^= 1;
        std::istringstream input(changed);
        const int verdict = module.signatureVerify(input, 1, nullptr, nullptr);
        ASSERT_TRUE(verdict != WYN_VERIFY_VALID && verdict != WYN_VERIFY_MODIFIED) << at;
    }
}

// Many fields may refer to one signature, which is then judged only once.
TEST_F(Verdicts, OnManyFieldsWithOneValue) {
    SignedFile file;
    file.sign();
    PdfBuilder update;
    std::string fields;
    for (int number = 100; number < 400; ++number) {
        update.objects[number] = "<</Type/Annot/Subtype/Widget/Rect[0 0 0 0]/FT/Sig/T(F" +
                                 std::to_string(number) + ")/P 3 0 R/V 11 0 R>>";
        fields += std::to_string(number) + " 0 R ";
    }
    update.objects[1] = "<</Type/Catalog/Pages 2 0 R/AcroForm<</SigFlags 3/Fields[" + fields + "]>>>>";
    std::istringstream input(update.update(file.bytes));
    const DocumentReport report = module.examine(input, 0, nullptr, nullptr);
    ASSERT_EQ(report.signatures().size(), 300u);
    EXPECT_EQ(report.signatures()[299]->signature, WYN_VERIFY_MODIFIED);
    EXPECT_EQ(report.signatures()[299]->signerNames.subjectCN, report.fields[0].signerNames.subjectCN);
}

// To list the signatures, the /Reason of each one is read. When all share one very long text, the time limit
// ends the reading.
TEST_F(Verdicts, OnSignaturesThatShareALongText) {
    const HurriedClock clock(100);
    SignedFile file;
    file.sign();
    const std::string letters(10'000'000, 'r');
    for (const std::string& text : {std::string("(short)"), '(' + letters + ')', '/' + letters}) {
        PdfBuilder update;
        std::string fields;
        for (int number = 100; number < 200; ++number) {
            update.objects[number] = "<</FT/Sig/T(F" + std::to_string(number) + ")/V<<" +
                                     std::string(detachedEntries) + "/Contents<30>/Reason 99 0 R>>>>";
            fields += std::to_string(number) + " 0 R ";
        }
        update.objects[99] = text;
        update.objects[1] = "<</Type/Catalog/Pages 2 0 R/AcroForm<</SigFlags 3/Fields[" + fields + "]>>>>";
        std::istringstream input(update.update(file.bytes));
        const DocumentReport report = module.examine(input, 0, nullptr, nullptr);
        ASSERT_EQ(report.fields.size(), 100u);
        const bool isRead = report.fields.back().state != SignatureFieldReport::UNREADABLE;
        EXPECT_EQ(isRead, text == "(short)");
        for (const SignatureFieldReport* const signature : report.signatures()) {
            EXPECT_NE(signature->signature, WYN_VERIFY_NONE);
        }
    }
}

// Many signatures name the same hole. Each is compared with the dictionary around the hole, until the time
// limit is reached.
TEST_F(Verdicts, OnManyValuesForOneHole) {
    const HurriedClock clock(100);
    const struct {
        int count, longText;
        WynVerifyResult last;
    } cases[] = {{10, 1000, WYN_VERIFY_MODIFIED}, {80, 16'000'000, WYN_VERIFY_ERROR}};
    for (const auto& [count, longText, last] : cases) {
        SignedFile file;
        file.sign(by({{TestPki::signer()}}), std::string(detachedEntries) + "/Other(" +
                                                 std::string(static_cast<std::size_t>(longText), 'x') + ")");
        const std::size_t start = file.bytes.rfind("/Contents <"), end = file.bytes.find(">>", start);
        const std::string value =
            "<<" + std::string(detachedEntries) + file.bytes.substr(start, end - start) + ">>";
        PdfBuilder update;
        std::string fields;
        for (int number = 100; number < 100 + count; ++number) {
            update.objects[number] = "<</FT/Sig/T(F" + std::to_string(number) + ")/V" + value + ">>";
            fields += std::to_string(number) + " 0 R ";
        }
        update.objects[1] = "<</Type/Catalog/Pages 2 0 R/AcroForm<</SigFlags 3/Fields[" + fields + "]>>>>";
        std::istringstream input(update.update(file.bytes));
        const DocumentReport report = module.examine(input, 0, nullptr, nullptr);
        ASSERT_EQ(report.signatures().size(), static_cast<std::size_t>(count));
        EXPECT_EQ(report.signatures()[0]->signature, WYN_VERIFY_MODIFIED);
        EXPECT_EQ(report.signatures().back()->signature, last);
    }
}

// If somebody took out the hole, the cross references would lead to other places. isOtherFile() looks at each
// of these places. In this file, all of them lie in one long comment.
TEST_F(Verdicts, OnObjectsInFrontOfALongComment) {
    const HurriedClock clock(100);
    for (const auto& [length, verdict] :
         {std::pair(30'000, WYN_VERIFY_VALID), {10'000'000, WYN_VERIFY_ERROR}}) {
        PdfBuilder update;
        for (int number = 100; number < 900; ++number) {
            update.objects[number] = "null";
        }
        update.objects[900] = "null %" + std::string(static_cast<std::size_t>(length), '%') + '\n';
        SignedFile file;
        file.addField();
        file.bytes = update.update(file.bytes);
        signWhole(file);
        CountingFile bytes(file.bytes);
        std::istream input(&bytes);
        const DocumentReport report = module.examine(input, 0, nullptr, nullptr);
        ASSERT_EQ(report.signatures().size(), 1u);
        EXPECT_EQ(report.signatures()[0]->signature, verdict);
        EXPECT_LT(bytes.count, 2'000'000'000);
    }
}

// Each signature covers the whole file, so judging all of them takes long.
TEST_F(Verdicts, OnMoreSignaturesThanAnybodyMakes) {
    const HurriedClock clock(25);
    constexpr int count = 100;
    std::size_t padding = 0;  // each hole gets another size, since isMoved() refuses equal ones
    const std::string value = by({{TestPki::signer()}})("another content");
    PdfBuilder builder = PdfBuilder::withPages(1);
    std::string fields;
    for (int number = 100; number < 100 + count; ++number) {
        const std::string dictionary = std::to_string(number + count) + " 0 R";
        fields += std::to_string(number) + " 0 R ";
        builder.objects[number] = "<</FT/Sig/T(F" + std::to_string(number) + ")/V " + dictionary + ">>";
        builder.objects[number + count] = "<<" + std::string(detachedEntries) + "/Contents <" +
                                          hexDigits(value + std::string(padding++, '\0')) + ">" +
                                          std::string(40, ' ') + ">>";
    }
    builder.objects[1] = "<</Type/Catalog/Pages 2 0 R/AcroForm<</SigFlags 3/Fields[" + fields + "]>>>>";
    // A long text in front of all signatures is read only once. A long text behind them is read again for
    // each signature.
    const struct {
        int longText;
        std::size_t length;
        int last;
    } cases[] = {{1000, 50'000'000, WYN_VERIFY_ERROR}, {50, 16'000'000, WYN_VERIFY_INVALID}};
    for (const auto& [longText, length, last] : cases) {
        PdfBuilder whole = builder;
        whole.objects[longText] = '(' + std::string(length, 'x') + ')';
        std::string file = whole.build();
        for (std::size_t at = file.find("/Contents <"); at != std::string::npos;
             at = file.find("/Contents <", at + 1)) {
            const std::size_t hole = at + 10, end = file.find('>', hole) + 1;
            const std::string range = "/ByteRange[0 " + std::to_string(hole) + ' ' + std::to_string(end) +
                                      ' ' + std::to_string(file.size() - end) + ']';
            file.replace(end, range.size(), range);
        }
        std::istringstream input(file);
        const DocumentReport report = module.examine(input, 0, nullptr, nullptr);
        ASSERT_EQ(report.signatures().size(), static_cast<std::size_t>(count));
        EXPECT_EQ(report.signatures()[0]->signature, WYN_VERIFY_INVALID);
        EXPECT_EQ(report.signatures()[count - 1]->signature, last);
    }
}
