#pragma once

#include <string>

#include "support/localHttpServer.h"
#include "support/temporaryFolder.h"
#include "support/testPki.h"

// Which certificates a token holds, and how it names its signer.
enum class TokenForm {
    usual,
    signerByKeyIdentifier,
    withAttributeCertificate,
    withoutCertificate,
    withIssuersOnly
};

// An RFC 3161 server on 127.0.0.1. `openssl ts -reply` makes its answers.
//
//     const TimeStampServer server;
//     PDF_DigSign::PDFStdTimeStamp(server.address(), "", "", 1)
class TimeStampServer {
public:
    // Changes a reply before it is sent, to test whether a client notices.
    using Change = std::function<std::string(std::string reply)>;

    explicit TimeStampServer(const TestIdentity& authority = TestPki::timeStamper(), Change change = {});
    explicit TimeStampServer(TokenForm form);

    std::string address() const { return server_.address("/tsa"); }
    std::vector<LocalHttpServer::Request> requests() const { return server_.requests(); }

private:
    std::string reply(const std::string& request);
    std::string tokenOfForm(TokenForm form, const std::string& reply) const;

    TemporaryFolder folder_;
    Change change_;
    std::mutex mutex_;
    LocalHttpServer server_;
};
