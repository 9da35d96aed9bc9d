/*
 * Builds PDF files with signatures in memory, makes PKCS#7 messages with libcrypto, and opens the
 * files for the tests. A signature starts as an update with a field and a hole of zeros. The bytes
 * outside the hole are then signed, and the DER goes into the hole as hex digits. That overwrites
 * zeros in place, so the signed bytes keep their offsets. makeSignedData doesn't depend on a file,
 * so it also makes time-stamp tokens.
 */
#include "signedFile.h"

#include <stdexcept>

#include "platform/digest.h"
#include "platform/hexText.h"
#include "support/pdfBuilder.h"

using namespace quillmark;

namespace {

std::span<const unsigned char> unsignedBytes(const std::string& text) {
    return {reinterpret_cast<const unsigned char*>(text.data()), text.size()};
}

void require(bool done) {
    if (!done) {
        throw std::runtime_error("libcrypto cannot make the test's signature");
    }
}

// The string copies the bytes, zero bytes included. The caller owns it until a libcrypto structure
// takes it over.
ASN1_STRING* newString(int type, const std::string& bytes) {
    ASN1_STRING* const string = ASN1_STRING_type_new(type);
    require(string && ASN1_STRING_set(string, bytes.data(), static_cast<int>(bytes.size())));
    return string;
}

}  // namespace

SignedFile::SignedFile() : bytes(PdfBuilder::withPages(1).build()) {}

void SignedFile::addField(const std::string& entries) {
    // Takes two object numbers per signature: 10 and 11 for the first, 12 and 13 for the second.
    const int field = 10 + 2 * signatures_++;
    const std::string number = std::to_string(field), value = std::to_string(field + 1);
    fields_ += number + " 0 R ";
    PdfBuilder revision;
    // The new catalog replaces the old one, so it has to list the earlier fields too.
    revision.objects[1] = "<</Type/Catalog/Pages 2 0 R/AcroForm<</SigFlags 3/Fields[" + fields_ + "]>>>>";
    revision.objects[field] = "<</Type/Annot/Subtype/Widget/Rect[0 0 0 0]/FT/Sig/T(Signature" + number +
                              ")/P 3 0 R/V " + value + " 0 R>>";
    // The hole has 20000 characters with its angle brackets, so 19998 digits. The 40 spaces behind
    // it leave room for a /ByteRange that moves no other byte.
    revision.objects[field + 1] =
        "<<" + entries + "/Contents <" + std::string(holeSize - 2, '0') + ">" + std::string(40, ' ') + ">>";
    const std::size_t before = bytes.size();
    bytes = revision.update(bytes);
    // The search starts at the old end of the file, or it would find the hole of an earlier
    // signature. Adding 10 skips "/Contents " and lands on the "<".
    hole = bytes.find("/Contents <", before) + 10;
}

void SignedFile::sign(PDF_Base::SignatureContext context, const TestIdentity& signer) {
    addField();
    std::stringstream stream(bytes);
    context.signByteRange(stream, static_cast<std::int64_t>(hole) - 20, signer.keyHandle(),
                          signer.certificateHandle());
    bytes = stream.str();
}

// A shorter signature leaves zeros behind it. The DER may have at most 9999 bytes, or its digits
// run over the closing bracket.
void SignedFile::fillHole(const std::string& der) {
    const std::string digits = hexDigits(der);
    bytes.replace(hole + 1, digits.size(), digits);
}

void SignedFile::sign(const std::function<std::string(const std::string&)>& make,
                      const std::string& entries) {
    addField(entries);
    std::stringstream stream(bytes);
    PDF_Base::SignatureContext().signByteRange(stream, static_cast<std::int64_t>(hole) - 20, 0, 0);
    bytes = stream.str();
    fillHole(make(bytes.substr(0, hole) + bytes.substr(hole + holeSize)));
}

void SignedFile::signRanges(const std::vector<long>& numbers) {
    std::string entry = "/ByteRange[";
    for (const long number : numbers) {
        entry += std::to_string(number) + ' ';
    }
    // Overwrites the spaces behind the hole, so the entry must fit into 40 characters. It comes
    // before the content is collected, because the ranges may cover it.
    bytes.replace(hole + holeSize, entry.size() + 1, entry + ']');
    std::string content;
    // The numbers are pairs of offset and length. A last number without a partner is written
    // above, but adds no content.
    for (std::size_t i = 0; i + 1 < numbers.size(); i += 2) {
        if (numbers[i] < 0 || numbers[i + 1] < 0 || numbers[i + 1] > 20'000'000) {
            continue;
        }
        const auto offset = static_cast<std::size_t>(numbers[i]),
                   length = static_cast<std::size_t>(numbers[i + 1]);
        // In a file of 100 bytes, the range 90 20 gives the last 10 bytes, and resize adds 10
        // zeros.
        std::string part = offset < bytes.size() ? bytes.substr(offset, length) : "";
        part.resize(length);
        content += part;
    }
    fillHole(makeSignedData(content, Content::DETACHED, {{TestPki::signer()}}));
}

void SignedFile::replaceValue(const std::string& dictionary) {
    // signatures_ already counts the last field: after one addField this is 8 + 2 = 10.
    const int field = 8 + 2 * signatures_;
    PdfBuilder revision;
    revision.objects[field] =
        "<</Type/Annot/Subtype/Widget/FT/Sig/T(Signature)/P 3 0 R/V" + dictionary + ">>";
    bytes = revision.update(bytes);
}

OpenForm::OpenForm(const std::string& file, const std::string& password) : fields(&document), source_(file) {
    // Loading waits for the constructor's body, because source_ is declared after document and is
    // constructed later.
    const int result = document.load(source_, reinterpret_cast<const unsigned char*>(password.data()),
                                     static_cast<unsigned>(password.size()));
    if (result != PDF_Base::LOAD_DONE) {
        throw std::runtime_error("the test's file does not load: " + std::to_string(result));
    }
    fields.init();
    for (auto field = fields.begin(0); field != fields.end(0); ++field) {
        // The verifier gets a plain pointer, so the field lives on the heap, where it stays put
        // while the vector grows.
        signatureFields_.push_back(std::make_unique<PDF_Acroform::CSigField>(*field));
        PDF_DigSign::PDFDigSignVerify verifier;
        verifier.parse(signatureFields_.back().get());
        signatures.push_back(verifier);
    }
}

void addAttribute(PKCS7_SIGNER_INFO& info, int type, const std::string& sequence) {
    require(PKCS7_add_signed_attribute(&info, type, V_ASN1_SEQUENCE, newString(V_ASN1_SEQUENCE, sequence)) ==
            1);
}

std::function<void(PKCS7_SIGNER_INFO&)> statesType(int type) {
    return [type](PKCS7_SIGNER_INFO& info) {
        require(PKCS7_add_signed_attribute(&info, NID_pkcs9_contentType, V_ASN1_OBJECT, OBJ_nid2obj(type)) ==
                1);
    };
}

std::function<void(PKCS7_SIGNER_INFO&)> vouchesFor(const TestIdentity& identity, bool isSecondVersion,
                                                   int type) {
    // Holds a reference to the identity, which must outlive the returned function.
    return [&identity, isSecondVersion, type](PKCS7_SIGNER_INFO& info) {
        statesType(type)(info);
        const std::string der = identity.certificateDer();
        const auto digest =
            quillmark::digestOf(isSecondVersion ? EVP_sha256() : EVP_sha1(),
                                {reinterpret_cast<const unsigned char*>(der.data()), der.size()});
        std::string value(digest.begin(), digest.end());
        // Wraps the digest from the inside out: an octet string, then three sequences. A SHA-256
        // digest of 32 bytes grows to 34, 36, 38 and 40 bytes. One byte is enough for the length
        // because it stays below 128.
        for (const char tag : {'\x04', '\x30', '\x30', '\x30'}) {
            value = tag + std::string(1, static_cast<char>(value.size())) + value;
        }
        addAttribute(
            info, isSecondVersion ? NID_id_smime_aa_signingCertificateV2 : NID_id_smime_aa_signingCertificate,
            value);
    };
}

std::string makeSignedData(const std::string& content, Content kind, const std::vector<TestSigner>& signers) {
    const Pkcs7Owner made(PKCS7_new());
    PKCS7* const signedData = made.get();
    require(PKCS7_set_type(signedData, NID_pkcs7_signed) == 1);
    std::vector<PKCS7_SIGNER_INFO*> infos;
    for (const auto& [identity, token, change] : signers) {
        PKCS7_SIGNER_INFO* const info =
            PKCS7_add_signature(signedData, identity.certificate.get(), identity.key.get(), EVP_sha256());
        require(info && PKCS7_add_certificate(signedData, identity.certificate.get()));
        // Has to happen before PKCS7_dataFinal, which signs the attributes.
        if (change) {
            change(*info);
        }
        infos.push_back(info);
    }
    if (kind == Content::TIME_STAMP) {
        PKCS7* const inner = PKCS7_new();
        inner->type = OBJ_nid2obj(NID_id_smime_ct_TSTInfo);
        inner->d.other = ASN1_TYPE_new();
        // The octet string starts empty, and PKCS7_dataFinal puts the content into it.
        ASN1_TYPE_set(inner->d.other, V_ASN1_OCTET_STRING, newString(V_ASN1_OCTET_STRING, ""));
        require(PKCS7_set_content(signedData, inner));
    } else {
        require(PKCS7_content_new(signedData, NID_pkcs7_data));
        if (kind == Content::DETACHED) {
            PKCS7_set_detached(signedData, 1);
        }
    }
    // Without signers the content is never written. With signers it must not be empty, or
    // BIO_write doesn't return more than 0 and require throws.
    if (!signers.empty()) {
        const BioOwner digests(PKCS7_dataInit(signedData, nullptr));
        require(digests && BIO_write(digests.get(), content.data(), static_cast<int>(content.size())) > 0 &&
                PKCS7_dataFinal(signedData, digests.get()) == 1);
    }
    // A token covers the signature value, which exists only after PKCS7_dataFinal. It becomes an
    // unsigned attribute, so the signature stays valid.
    for (std::size_t i = 0; i < signers.size(); ++i) {
        if (signers[i].token) {
            const ASN1_STRING* const value = infos[i]->enc_digest;
            const std::string token = signers[i].token(sha256(
                {reinterpret_cast<const char*>(value->data), static_cast<std::size_t>(value->length)}));
            require(PKCS7_add_attribute(infos[i], NID_id_smime_aa_timeStampToken, V_ASN1_SEQUENCE,
                                        newString(V_ASN1_SEQUENCE, token)));
        }
    }
    unsigned char* der = nullptr;
    const int length = i2d_PKCS7(signedData, &der);
    require(length > 0);
    const std::string result(reinterpret_cast<char*>(der), static_cast<std::size_t>(length));
    OPENSSL_free(der);
    return result;
}

std::string hexDigits(const std::string& bytes) {
    return hexText(unsignedBytes(bytes), HexCase::upper);
}

std::string digestBy(const EVP_MD* algorithm, const std::string& text) {
    const auto digest = digestOf(algorithm, unsignedBytes(text));
    return std::string(digest.begin(), digest.end());
}

std::string sha256(const std::string& text) {
    return digestBy(EVP_sha256(), text);
}

std::string timeStampInfoIn(const std::string& token) {
    const unsigned char* start = unsignedBytes(token).data();
    const Pkcs7Owner parsed(d2i_PKCS7(nullptr, &start, static_cast<long>(token.size())));
    // The token must be a SignedData around a TSTInfo. The bytes are copied before `parsed` frees
    // them.
    const ASN1_STRING* const content = parsed->d.sign->contents->d.other->value.octet_string;
    return {reinterpret_cast<const char*>(content->data), static_cast<std::size_t>(content->length)};
}
