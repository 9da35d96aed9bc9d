#pragma once

#include <string>

#include "support/pdfBuilder.h"
#include "support/userStores.h"

// A folder with a document, and with a signer's certificate and key, for the programs of these tests. The
// user's certificate stores trust the signer.
struct SignerFolder {
    SignerFolder() {
        stores.put("ROOT", TestPki::root());
        stores.put("ADDRESSBOOK", TestPki::intermediate());
        writeFile(file("plain.pdf"), PdfBuilder::withPages(2).build());
        writeFile(file("signer.p12"), makePkcs12(TestPki::signer(), "secret", {&TestPki::intermediate()}));
        writeFile(file("certificate.pem"), TestPki::signer().certificatePem());
        writeFile(file("certificate.der"), TestPki::signer().certificateDer());
        writeFile(file("key.pem"), TestPki::signer().keyPem());
    }

    std::string file(const std::string& name) const { return folder.file(name); }

    UserStores stores;
    TemporaryFolder folder;
    EnvironmentVariable settings{"XDG_CONFIG_HOME", folder.path()}, data{"XDG_DATA_HOME", folder.path()};
    EnvironmentVariable encoding{"PLX_MBCS_ENCODING", std::nullopt}, language{"LC_ALL", "C.UTF-8"};
};
