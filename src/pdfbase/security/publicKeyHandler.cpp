/*
 * Turns a list of PKCS#7 envelopes into permissions and a file key, and makes such a list for new
 * recipients. Both directions meet in fileKeyFrom(), which digests the seed together with the
 * finished envelopes. openEnvelopes() gets the message from findMessage() and splits it into seed
 * and permissions. sealEnvelopes() draws one seed, seals it once for each group with that group's
 * permissions, and can calculate the key only after the last envelope is done.
 */
#include "pdfbase/security/publicKeyHandler.h"

#include <openssl/x509.h>

#include <algorithm>
#include <array>
#include <span>
#include <sstream>

#include "pdfbase/object/failure.h"
#include "pdfbase/security/digests.h"
#include "pdfbase/security/encryptionEnvelope.h"
#include "platform/decodingCost.h"
#include "platform/randomBytes.h"

namespace PDF_Base {
namespace {

constexpr std::size_t seedSize = 20;
constexpr std::size_t messageSize = seedSize + 4;  // a seed, then the permissions, low byte first

std::string fileKeyFrom(std::string_view seed, const std::vector<std::string>& envelopes,
                        bool encryptMetadata) {
    std::string all;
    for (const std::string& envelope : envelopes) {
        all += envelope;
    }
    // The four bytes at the end make the key differ when the metadata stay unencrypted, even with
    // the same seed and envelopes.
    const auto digest = sha1({seed, all, encryptMetadata ? "" : "\xFF\xFF\xFF\xFF"});
    return {digest.data(), digest.size()};
}

// The message in the first envelope that the key opens. The attempts are limited, because each takes some
// milliseconds. No honest document has many envelopes for one recipient.
std::optional<std::string> findMessage(const std::vector<std::string>& envelopes, CryptoHandle certificate,
                                       CryptoHandle privateKey) {
    int attemptsLeft = 100;
    std::int64_t cost = 0;
    for (const std::string& bytes : envelopes) {
        // The cost adds up over all envelopes, also those for other recipients, and is checked
        // before the envelope is parsed. Attempts count only for envelopes that name this
        // certificate.
        cost += quillmark::decodingCost(bytes);
        if (cost > quillmark::mostDecodingCost || attemptsLeft == 0) {
            break;
        }
        PDFEncryptionEnvelope envelope;
        std::istringstream source(bytes);
        envelope.readDer(source);
        if (envelope.isFor(certificate)) {
            --attemptsLeft;
            // Each attempt has a stream of its own, so the output of a failed one can't get into
            // the next message.
            std::ostringstream message;
            if (envelope.setDecryptKey(certificate, privateKey) && envelope.decrypt(message)) {
                return message.str();
            }
        }
    }
    return std::nullopt;
}

std::string sealEnvelope(const std::string& message, const std::vector<CryptoHandle>& certificates) {
    PDFEncryptionEnvelope envelope;
    std::istringstream source(message);
    std::ostringstream bytes;
    envelope.setCipher("des3");
    for (const CryptoHandle certificate : certificates) {
        // The key still belongs to the certificate and must not be freed here.
        const EVP_PKEY* const key = X509_get0_pubkey(reinterpret_cast<const X509*>(certificate));
        if (key && EVP_PKEY_get_base_id(key) != EVP_PKEY_RSA) {
            throw Failure(Failure::SECURITY, "the key of a recipient isn't an RSA key, which it has to be");
        }
        envelope.addRecipient(certificate);
    }
    if (!envelope.encrypt(source)) {
        throw Failure(Failure::SECURITY, envelope.errorText());
    }
    if (!envelope.writeDer(bytes)) {
        throw Failure(Failure::SECURITY, "encrypt message file fail");
    }
    return bytes.str();
}

}  // namespace

std::optional<OpenedEnvelope> openEnvelopes(const std::vector<std::string>& envelopes,
                                            CryptoHandle certificate, CryptoHandle privateKey,
                                            bool encryptMetadata) {
    const auto message = findMessage(envelopes, certificate, privateKey);
    // Only the first message that could be decrypted is judged; when its size is wrong, later
    // envelopes aren't tried.
    if (!message || message->size() != messageSize) {
        return std::nullopt;
    }
    std::uint32_t permissions = 0;
    for (std::size_t i = 0; i < 4; ++i) {
        // The cast to unsigned char keeps a byte such as 0xFC from setting all higher bits. FC FF
        // FF FF gives 0xFFFFFFFC, which is -4.
        permissions |= std::uint32_t{static_cast<unsigned char>((*message)[seedSize + i])} << (8 * i);
    }
    return OpenedEnvelope{
        static_cast<int>(permissions),
        fileKeyFrom(std::string_view(*message).substr(0, seedSize), envelopes, encryptMetadata)};
}

SealedEnvelopes sealEnvelopes(const std::map<int, std::vector<CryptoHandle>>& recipients,
                              bool encryptMetadata) {
    const bool complete = std::all_of(recipients.begin(), recipients.end(), [](const auto& group) {
        return std::find(group.second.begin(), group.second.end(), CryptoHandle{0}) == group.second.end();
    });
    std::string message(messageSize, '\0');
    // Anybody could calculate the file key if the seed weren't random.
    if (recipients.empty() || !complete ||
        !quillmark::randomBytes(std::as_writable_bytes(std::span(message).first(seedSize)))) {
        throw Failure(Failure::SECURITY, "encrypt message file fail");
    }

    SealedEnvelopes result;
    for (const auto& [permissions, certificates] : recipients) {
        for (std::size_t i = 0; i < 4; ++i) {
            // Only the last four bytes change from group to group. The seed stays, so all
            // recipients arrive at the same file key.
            message[seedSize + i] = static_cast<char>(static_cast<unsigned>(permissions) >> (8 * i));
        }
        result.envelopes.push_back(sealEnvelope(message, certificates));
    }
    result.fileKey =
        fileKeyFrom(std::string_view(message).substr(0, seedSize), result.envelopes, encryptMetadata);
    return result;
}

}  // namespace PDF_Base
