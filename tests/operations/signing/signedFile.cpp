/*
 * Signs test documents with the toolkit and lets other programs judge the results. The signing
 * half turns a test identity into certificate data, finds or creates the signature field and
 * returns the output as a string. The checking half cuts the signatures out of the raw bytes and
 * gives them to openssl, and the full check adds the opinions of qpdf and pdfsig. Complaints are
 * collected as text, so an empty string means that nobody objected, and a failing test shows what
 * the tools said.
 */
#include "operations/signing/signedFile.h"

#include <algorithm>
#include <sstream>

#include "operations/signing/digsignInfo.h"
#include "support/qpdfCheck.h"
#include "support/runTool.h"
#include "support/temporaryFolder.h"

using namespace QMPlexaCP;

// Packs the identity into a PKCS#12 container in memory, so that the private key arrives together
// with the certificate. The password only has to be the same on both sides.
QmCertInfo certInfo(const TestIdentity& identity) {
    QmCertInfo info;
    std::istringstream in(makePkcs12(identity, "secret"));
    info.inputP12File(in, "secret");
    return info;
}

QmFileInfo infoOf(const std::string& file, const char* password) {
    std::istringstream in(file);
    QmFileInfo info;
    QmToolkit().getFileInfo(in, password, info);
    return info;
}

// Asks for no encryption. A document that is already protected keeps its protection with these
// settings.
QmFileInfo plain() {
    QmFileInfo settings;
    settings.setEncryption(false);
    return settings;
}

std::string sign(const std::string& file, const Signing& how) {
    QmToolkit toolkit;
    std::istringstream in(file);
    // The certificate is given along with the password so that files encrypted for recipients can
    // be opened too. It is that of TestPki::signer() even when `how.signer` names another
    // identity.
    toolkit.inputDigsign(in, how.password, certInfo(TestPki::signer()));
    QmDigsignInfo info;
    // An existing field with this name is signed as it is. Otherwise a new one is created, from a
    // cleared info, so that nothing of the failed search gets into it.
    if (!toolkit.getDigsign(info, how.field.c_str())) {
        info.clear();
        info.setName(how.field);
        toolkit.createDigsign(info);
    }
    info.setCertInfo(certInfo(*how.signer), CERTADD_SIGNER);
    info.setDigestMethod(1);
    info.setSigReason(how.reason);
    info.setSigContactInfo(how.reason);
    // A negative value means an ordinary signature. Zero is already a level of certification, so
    // it has to pass this test.
    if (how.certify >= 0) {
        info.setPermission(static_cast<DIGSIGN_PERMS_TYPE>(how.certify), true);
    }
    std::ostringstream out;
    toolkit.outputSignDigsign(out, info, how.settings, how.recipients, how.mode);
    return out.str();
}

std::vector<FoundSignature> findSignatures(const std::string& file) {
    std::vector<FoundSignature> found;
    for (std::size_t at = 0; (at = file.find("/ByteRange", at)) != std::string::npos; ++at) {
        std::istringstream numbers(file.substr(file.find('[', at) + 1, 60));
        std::size_t offset1 = 0, length1 = 0, offset2 = 0, length2 = 0;
        numbers >> offset1 >> length1 >> offset2 >> length2;
        // Skips entries that leave no room between the two parts or reach beyond the file. A range
        // that is still filled with zeros is skipped too, as 0 + 0 >= 0.
        if (offset1 + length1 >= offset2 || offset2 + length2 > file.size()) {
            continue;
        }
        std::string der;
        // The gap holds the hex digits between angle brackets, and the first part is taken to
        // start at 0. With the range 0 100 110 50, the brackets are at 100 and 109, and the pairs
        // at 101, 103, 105 and 107 give four bytes. Zeros that fill up the room are part of the
        // result.
        for (std::size_t digit = length1 + 1; digit + 2 < offset2; digit += 2) {
            der += static_cast<char>(std::stoi(file.substr(digit, 2), nullptr, 16));
        }
        found.push_back(
            {der, file.substr(offset1, length1) + file.substr(offset2, length2), offset2 + length2});
    }
    // A later signature covers more of the file, so after sorting the last element is the newest
    // one.
    std::ranges::sort(found, {}, &FoundSignature::end);
    return found;
}

std::string complaintsAboutBytes(const std::string& file, std::size_t signatures) {
    const TemporaryFolder folder;
    const std::vector<FoundSignature> found = findSignatures(file);
    std::string complaints;
    // Only the newest signature has to reach the end of the file, as earlier ones end where their
    // version of it ended. With an expected number of at least 1, the first comparison keeps
    // back() away from an empty list.
    if (found.size() != signatures || found.back().end != file.size()) {
        complaints += "byte ranges: " + std::to_string(found.size()) + "\n";
    }
    for (const FoundSignature& signature : found) {
        writeFile(folder.file("signature"), signature.der);
        writeFile(folder.file("content"), signature.signedBytes);
        // Here -noverify only skips the check of the certificate chain, while the signature and
        // the digest are still verified. Without -binary, openssl would convert line ends and the
        // digest wouldn't match.
        const ToolResult verified =
            runTool({"openssl", "cms", "-verify", "-binary", "-noverify", "-inform", "DER", "-in",
                     folder.file("signature"), "-content", folder.file("content"), "-out", "/dev/null"});
        if (verified.exitCode != 0) {
            complaints += verified.errors;
        }
    }
    return complaints;
}

std::string complaintsAbout(const std::string& file, std::size_t signatures, const std::string& password) {
    const TemporaryFolder folder;
    const std::string path = folder.file("signed.pdf");
    writeFile(path, file);

    std::string complaints = complaintsAboutBytes(file, signatures);
    const ToolResult check = checkedByQpdf(file, password);
    if (check.exitCode != 0) {
        complaints += check.output + check.errors;
    }
    // The password is offered as user and as owner password, so callers needn't say which one it
    // is.
    const ToolResult judged = runTool({"pdfsig", "-nocert", "-upw", password, "-opw", password, path});
    std::size_t valid = 0;
    for (std::size_t at = 0; (at = judged.output.find("Signature is Valid", at)) != std::string::npos; ++at) {
        ++valid;
    }
    // Each signature must be valid, but one note about the total document is enough, because a
    // signature followed by a later one no longer covers the whole file.
    if (valid != signatures || judged.output.find("Total document signed") == std::string::npos) {
        complaints += judged.output + judged.errors;
    }
    return complaints;
}

std::string throughQpdf(const std::string& file, std::vector<std::string> options) {
    const TemporaryFolder folder;
    writeFile(folder.file("in.pdf"), file);
    // The options end up between the program and the two paths, as in "qpdf --allow-weak-crypto
    // --linearize in.pdf out.pdf". Without the first option, qpdf refuses to write files with RC4.
    options.insert(options.begin(), {"qpdf", "--allow-weak-crypto"});
    options.insert(options.end(), {folder.file("in.pdf"), folder.file("out.pdf")});
    const ToolResult result = runTool(options);
    // On failure the error text takes the place of the file, so it turns up in the messages of the
    // test that uses it.
    return result.exitCode == 0 ? readFile(folder.file("out.pdf")) : result.errors;
}
