#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "platform/cryptoHandle.h"

namespace PDF_Base {

// Encryption for certificates: the file key comes from a random seed, which each recipient gets in a PKCS#7
// envelope together with his permissions. The key also depends on all envelopes, as stored and in their
// order. `fileKey` always has 20 bytes here. The document uses only as many of the first bytes as its key
// length says.

struct OpenedEnvelope {
    int permissions = 0;
    std::string fileKey;
};
// Opens the first envelope that this certificate and its key can open. Returns no value when no
// envelope can be opened, or when the opened one is damaged.
std::optional<OpenedEnvelope> openEnvelopes(const std::vector<std::string>& envelopes,
                                            CryptoHandle certificate, CryptoHandle privateKey,
                                            bool encryptMetadata);

struct SealedEnvelopes {
    std::vector<std::string> envelopes;  // one for each group of recipients
    std::string fileKey;
};
// `recipients` holds the certificates of the recipients, grouped by their permissions. Throws a Failure when
// there is no recipient, when a recipient has no certificate or no RSA key, or when encrypting fails.
SealedEnvelopes sealEnvelopes(const std::map<int, std::vector<CryptoHandle>>& recipients,
                              bool encryptMetadata);

}  // namespace PDF_Base
