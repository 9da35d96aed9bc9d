/*
 * Builds a throwaway LDAP directory in a temporary folder and starts slapd on it. The constructor
 * writes the entries and a configuration, loads the entries with slapadd, and starts the server
 * only after that has succeeded. The rest of the work is encoding: names and the list can hold
 * bytes that neither a DN nor an LDIF line can carry as they are.
 */
#include "support/directoryServer.h"

#include <openssl/evp.h>

#include <filesystem>
#include <stdexcept>

#include "platform/hexText.h"

namespace {

std::string base64(const std::string& bytes) {
    // EVP_EncodeBlock() writes 4 characters for each started group of 3 bytes, and a final NUL.
    // For 4 bytes there is room for 4 / 3 * 4 + 5 = 9, which is 8 characters and the NUL. The
    // returned length leaves the NUL out.
    std::string text(bytes.size() / 3 * 4 + 5, '\0');
    text.resize(static_cast<std::size_t>(EVP_EncodeBlock(reinterpret_cast<unsigned char*>(text.data()),
                                                         reinterpret_cast<const unsigned char*>(bytes.data()),
                                                         static_cast<int>(bytes.size()))));
    return text;
}

}  // namespace

DirectoryServer::DirectoryServer(const std::string& list, const std::string& name) {
    std::string escaped;
    for (const char one : name) {
        // Each byte is written in hexadecimal, so a comma or a plus sign in the name can't end the
        // value within the DN.
        escaped += '\\';
        quillmark::appendHex(escaped, static_cast<unsigned char>(one), quillmark::HexCase::upper);
    }
    std::filesystem::create_directory(folder_.file("data"));
    // A double colon tells LDIF that the value is in base64.
    writeFile(folder_.file("entries"), "dn: o=Test Org\nobjectClass: organization\no: Test Org\n\ndn:: " +
                                           base64("cn=" + escaped + ",o=Test Org") +
                                           "\nobjectClass: cRLDistributionPoint\ncn:: " + base64(name) +
                                           "\ncertificateRevocationList;binary:: " + base64(list) + "\n");
    writeFile(folder_.file("config"),
              "include /etc/ldap/schema/core.schema\nmodulepath /usr/lib/ldap\nmoduleload back_mdb\n"
              "pidfile " +
                  folder_.file("pid") +
                  "\ndatabase mdb\nmaxsize 10485760\nsuffix \"o=Test Org\"\n"
                  "directory " +
                  folder_.file("data") + "\n");
    const ToolResult loaded =
        runTool({"/usr/sbin/slapadd", "-f", folder_.file("config"), "-l", folder_.file("entries")});
    if (loaded.exitCode != 0) {
        throw std::runtime_error("slapadd: " + loaded.errors);
    }
    // The port is free when it is chosen, but not reserved, so each attempt takes a new one. The
    // fourth failure is passed on.
    for (int attempt = 0; !process_; ++attempt) {
        port_ = freePort();
        try {
            process_ = std::make_unique<BackgroundTool>(
                std::vector<std::string>{"/usr/sbin/slapd", "-f", folder_.file("config"), "-h", address(),
                                         "-d", "0"},
                port_);
        } catch (const std::runtime_error&) {  // somebody else may have taken the port
            if (attempt == 3) {
                throw;
            }
        }
    }
}
