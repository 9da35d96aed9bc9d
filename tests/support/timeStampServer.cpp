#include "support/timeStampServer.h"

#include "support/runTool.h"

TimeStampServer::TimeStampServer(const TestIdentity& authority, Change change)
    : change_(std::move(change)), server_([this](const LocalHttpServer::Request& request) {
          return LocalHttpServer::Reply{.headers = {{"Content-Type", "application/timestamp-reply"}},
                                        .body = reply(request.body)};
      }) {
    writeFile(folder_.file("certificate"), authority.certificatePem());
    writeFile(folder_.file("key"), authority.keyPem());
    writeFile(folder_.file("chain"), TestPki::intermediate().certificatePem());
    writeFile(folder_.file("serial"), "01");
    writeFile(folder_.file("config"),
              "[tsa]\nserial = " + folder_.file("serial") +
                  "\ndefault_policy = 1.2.3.4.1\nsigner_digest = sha256\n"
                  "digests = sha1, sha256, sha384, sha512\ness_cert_id_alg = sha256\n");
}

std::string TimeStampServer::reply(const std::string& request) {
    const std::lock_guard lock(mutex_);
    writeFile(folder_.file("request"), request);
    const ToolResult result =
        runTool({"openssl", "ts", "-reply", "-section", "tsa", "-config", folder_.file("config"),
                 "-queryfile", folder_.file("request"), "-signer", folder_.file("certificate"), "-inkey",
                 folder_.file("key"), "-chain", folder_.file("chain")});
    return change_ ? change_(result.output) : result.output;
}
