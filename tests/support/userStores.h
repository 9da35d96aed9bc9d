#pragma once

#include "support/environmentVariable.h"
#include "support/temporaryFolder.h"

// Empty certificate stores for a test, without the system's trusted roots. A file <SHA1>.crt in a store's
// folder is a certificate of it.
struct UserStores {
    TemporaryFolder folder;
    EnvironmentVariable place{"QUILLMARK_STORE", folder.path()};
    EnvironmentVariable passphrase{"QUILLMARK_STORE_PASSPHRASE", std::nullopt};
    EnvironmentVariable systemRoots{"SSL_CERT_FILE", folder.file("none")};
};
