/*
 * Answers time stamp requests over HTTP, with the openssl program as the authority. The
 * constructor writes certificates, key and configuration into a temporary folder; reply() then
 * runs "openssl ts" on each request body. The result passes through change_, if there is one,
 * before it is sent. For a TokenForm that function is tokenOfForm(), which rebuilds the token and
 * wraps it in a new response.
 */
#include "support/timeStampServer.h"

#include <openssl/asn1.h>

#include "support/runTool.h"

namespace {

// Returns where the content of the element at `place` begins and ends.
std::pair<std::size_t, std::size_t> contentAt(const std::string& der, std::size_t place) {
    const auto* const start = reinterpret_cast<const unsigned char*>(der.data());
    const unsigned char* content = start + place;
    long size = 0;
    int tag = 0, kind = 0;
    ASN1_get_object(&content, &size, &tag, &kind, static_cast<long>(der.size() - place));
    const auto begin = static_cast<std::size_t>(content - start);
    return {begin, begin + static_cast<std::size_t>(size)};
}

// Adds an attribute certificate behind the other certificates. Each element around it stores its length in
// two bytes.
std::string withAttributeCertificate(std::string token) {
    const std::string added("\xA2\x03\x02\x01\x01", 5);
    std::size_t place = 0, end = 0;
    // The path leads through the outer sequence, past its type to the tagged content, into the
    // signed data, and there past version, digest algorithms and content to the certificates.
    for (const int passed : {0, 1, 0, 3}) {  // how many elements are skipped at each level
        for (int index = 0; index < passed; ++index) {
            place = contentAt(token, place).second;
        }
        // The length bytes follow the tag and 0x82. A size of 1000 (03 E8) becomes 1005 (03 ED).
        const std::size_t size = static_cast<unsigned char>(token[place + 2]) * 256u +
                                 static_cast<unsigned char>(token[place + 3]) + added.size();
        token[place + 2] = static_cast<char>(size >> 8);
        token[place + 3] = static_cast<char>(size);
        std::tie(place, end) = contentAt(token, place);
    }
    // `end` comes from the enlarged length and is five bytes too far, so subtracting them gives
    // the present end of the certificates.
    return token.insert(end - added.size(), added);
}

}  // namespace

TimeStampServer::TimeStampServer(TokenForm form)
    : TimeStampServer(TestPki::timeStamper(),
                      [this, form](const std::string& reply) { return tokenOfForm(form, reply); }) {}

TimeStampServer::TimeStampServer(const TestIdentity& authority, Change change)
    : change_(std::move(change)), server_([this](const LocalHttpServer::Request& request) {
          return LocalHttpServer::Reply{.headers = {{"Content-Type", "application/timestamp-reply"}},
                                        .body = reply(request.body)};
      }) {
    writeFile(folder_.file("certificate"), authority.certificatePem());
    writeFile(folder_.file("key"), authority.keyPem());
    writeFile(folder_.file("chain"), TestPki::intermediate().certificatePem());
    // The program raises this number for each token and writes it back.
    writeFile(folder_.file("serial"), "01");
    writeFile(folder_.file("config"),
              "[tsa]\nserial = " + folder_.file("serial") +
                  "\ndefault_policy = 1.2.3.4.1\nsigner_digest = sha256\n"
                  "digests = sha1, sha256, sha384, sha512\ness_cert_id_alg = sha256\n");
}

std::string TimeStampServer::reply(const std::string& request) {
    // Requests share the files in the folder, including the serial number. The lock is held
    // through change_, which may write there too.
    const std::lock_guard lock(mutex_);
    writeFile(folder_.file("request"), request);
    const ToolResult result =
        runTool({"openssl", "ts", "-reply", "-section", "tsa", "-config", folder_.file("config"),
                 "-queryfile", folder_.file("request"), "-signer", folder_.file("certificate"), "-inkey",
                 folder_.file("key"), "-chain", folder_.file("chain")});
    return change_ ? change_(result.output) : result.output;
}

std::string TimeStampServer::tokenOfForm(TokenForm form, const std::string& reply) const {
    writeFile(folder_.file("reply"), reply);
    // Takes the bare token out of the response.
    runTool({"openssl", "ts", "-reply", "-in", folder_.file("reply"), "-token_out", "-out",
             folder_.file("token")});
    const bool namesKey = form == TokenForm::signerByKeyIdentifier;
    const bool hasIssuers = form == TokenForm::withIssuersOnly;
    // "openssl ts" cannot make these three forms, so the content is taken out of the token and
    // signed again with "openssl cms". The other forms keep the first signature.
    if (namesKey || hasIssuers || form == TokenForm::withoutCertificate) {
        runTool({"openssl", "cms", "-verify", "-noverify", "-inform", "DER", "-in", folder_.file("token"),
                 "-out", folder_.file("content")});
        std::vector<std::string> words = {"openssl",
                                          "cms",
                                          "-sign",
                                          namesKey ? "-keyid" : "-nocerts",
                                          "-cades",
                                          "-binary",
                                          "-nodetach",
                                          "-econtent_type",
                                          "id-smime-ct-TSTInfo",
                                          "-outform",
                                          "DER",
                                          "-in",
                                          folder_.file("content"),
                                          "-signer",
                                          folder_.file("certificate"),
                                          "-inkey",
                                          folder_.file("key"),
                                          "-out",
                                          folder_.file("token")};
        if (hasIssuers) {
            // The signer's certificate stays out because of -nocerts; this adds only the issuer's.
            words.insert(words.end(), {"-certfile", folder_.file("chain")});
        }
        runTool(words);
    }
    std::string token = readFile(folder_.file("token"));
    if (form == TokenForm::withAttributeCertificate) {
        token = withAttributeCertificate(std::move(token));
    }
    // A status of 0, which means granted. It ends with a zero byte, so the length must be given.
    const std::string granted("\x30\x03\x02\x01\x00", 5);
    const std::size_t size = granted.size() + token.size();
    // The header has a two-byte length: a token of 3000 bytes gives 3005, which is 0B BD.
    return std::string("\x30\x82") + static_cast<char>(size >> 8) + static_cast<char>(size) + granted + token;
}
