#pragma once

#include <filesystem>
#include <string>

#include "platform/digest.h"
#include "platform/hexText.h"
#include "support/environmentVariable.h"
#include "support/temporaryFolder.h"
#include "support/testPki.h"

// Empty certificate stores for a test, without the system's trusted roots.
struct UserStores {
    // Puts the certificate, without its key, into "MY", "ADDRESSBOOK" or "ROOT", and returns its fingerprint.
    std::string put(const std::string& store, const TestIdentity& identity) const {
        const std::string der = identity.certificateDer();
        const std::string name = quillmark::hexText(
            quillmark::digestOf(EVP_sha1(), {reinterpret_cast<const unsigned char*>(der.data()), der.size()}),
            quillmark::HexCase::upper);
        std::filesystem::create_directories(folder.file(store));
        writeFile(folder.file(store) + "/" + name + ".crt", der);
        return name;
    }

    TemporaryFolder folder;
    EnvironmentVariable place{"QUILLMARK_STORE", folder.path()};
    EnvironmentVariable passphrase{"QUILLMARK_STORE_PASSPHRASE", std::nullopt};
    EnvironmentVariable systemRoots{"SSL_CERT_FILE", folder.file("none")};
};
