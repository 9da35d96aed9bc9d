#pragma once

#include <memory>
#include <string>

#include "support/runTool.h"
#include "support/temporaryFolder.h"

// An LDAP server (slapd) on a free port of 127.0.0.1 for the duration of a test. Its only entry below "O=Test
// Org" has the common name `name` and the certificate revocation list `list`.
class DirectoryServer {
public:
    explicit DirectoryServer(const std::string& list, const std::string& name = "認証局 1");
    std::string address() const { return "ldap://127.0.0.1:" + std::to_string(port_) + "/"; }

private:
    TemporaryFolder folder_;
    int port_ = 0;
    std::unique_ptr<BackgroundTool> process_;
};
