#pragma once

#include <functional>
#include <memory>
#include <sstream>
#include <string>
#include <vector>

#include "digsign/verification/PDFDigSignVerify.h"
#include "pdfbase/document/document.h"
#include "pdfbase/fields/acroformList.h"
#include "pdfbase/signature/signatureContext.h"
#include "support/testPki.h"

// A PDF of one page. Each signature is an update with a field of its own.
class SignedFile {
public:
    SignedFile();

    // Adds a field for a signature. Its hole, the room for the value, is filled with zeros.
    void addField(const std::string& entries = usual);
    void sign(PDF_Base::SignatureContext context = {}, const TestIdentity& signer = TestPki::signer());
    // Adds a field, and fills its hole with the result of `make`. `make` gets the signed bytes, and returns a
    // signature in DER.
    void sign(const std::function<std::string(const std::string&)>& make, const std::string& entries = usual);
    // Writes the numbers as the /ByteRange, and fills the hole with a signature over these ranges. Bytes
    // beyond the file's end count as zeros. A range with a negative number counts as empty, and so does a
    // range of more than 20 million bytes.
    void signRanges(const std::vector<long>& numbers);
    // Writes the last field again, with this signature dictionary in place of a reference to one.
    void replaceValue(const std::string& dictionary);

    std::string bytes;
    std::size_t hole = 0;  // offset of the "<" behind the last /Contents

private:
    static constexpr char usual[] = "/Filter/Adobe.PPKLite/SubFilter/adbe.pkcs7.detached";

    void fillHole(const std::string& der);

    int signatures_ = 0;
    std::string fields_;
};

constexpr std::size_t holeSize = 20000;

// An open document with the fields of its form.
class OpenForm {
public:
    explicit OpenForm(const std::string& file, const std::string& password = {});

    PDF_Base::PDFDocument document;
    PDF_Base::PDFAcroformList fields;
    // For each field, a verifier that has already read the field.
    std::vector<PDF_DigSign::PDFDigSignVerify> signatures;

private:
    std::istringstream source_;
    std::vector<std::unique_ptr<PDF_Acroform::CSigField>> signatureFields_;
};

struct TestSigner {
    const TestIdentity& identity;
    // Gets the SHA-256 digest of the signature value, and returns a time stamp for it.
    std::function<std::string(const std::string& digest)> token = {};
    // Called before the signer signs, to add signed attributes.
    std::function<void(PKCS7_SIGNER_INFO&)> change = {};
};

// Adds a signed attribute. `sequence` is its value in DER.
void addAttribute(PKCS7_SIGNER_INFO& info, int type, const std::string& sequence);
// Returns a function for TestSigner::change. It adds the type of the content as a signed attribute.
std::function<void(PKCS7_SIGNER_INFO&)> statesType(int type);
// Returns a function for TestSigner::change. It adds the type of the content, and the attribute in which the
// signer names his certificate. This attribute has two versions.
std::function<void(PKCS7_SIGNER_INFO&)> vouchesFor(const TestIdentity& identity, bool isSecondVersion,
                                                   int type = NID_pkcs7_data);

enum class Content { DETACHED, EMBEDDED, TIME_STAMP };

// A PKCS#7 SignedData in DER. The content of a time stamp is a TSTInfo.
std::string makeSignedData(const std::string& content, Content kind, const std::vector<TestSigner>& signers);

std::string hexDigits(const std::string& bytes);
std::string digestBy(const EVP_MD* algorithm, const std::string& text);
std::string sha256(const std::string& text);
// The TSTInfo in an RFC 3161 token.
std::string timeStampInfoIn(const std::string& token);
