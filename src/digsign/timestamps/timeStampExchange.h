#pragma once

#include <array>
#include <cstddef>
#include <string>
#include <vector>

#include "digsign/certificates/PDFCert.h"
#include "digsign/export.h"

// RFC 3161 messages. For the library's own sources.
namespace PDF_DigSign {

constexpr std::size_t largestTimeStampToken = 20480;

// Returns the eight bytes that are sent to the server for a nonce. Strict servers refuse an INTEGER whose
// first nine bits are equal, so the first byte of such a nonce is replaced.
std::array<unsigned char, 8> sentNonce(const std::vector<unsigned char>& nonce);

// Asks a server for a token over a digest, whose length tells the algorithm; see digestBySize() in
// platform/digest.h. `credentials` is "user:password" in Base64, or null. On failure, the result is empty,
// and `failure` receives the reason as an English sentence. But `failure` doesn't change when `address` is
// null or no algorithm has digests of this length.
std::vector<unsigned char> requestTimeStampToken(std::vector<unsigned char> digest,
                                                 std::vector<unsigned char> nonce, const char* address,
                                                 const char* credentials, std::string& failure);

// Copies the token of a server's reply to `output`, and returns the length of the token. The content of the
// token isn't checked. Returns -2 when the server refused the time stamp, and -3 when the token is larger
// than the capacity. Returns -1, -2 or -9 when the reply is malformed or incomplete.
PDFSIGNER_EXPORT int parseTimeStampReply(const unsigned char* reply, std::size_t length,
                                         unsigned char* output, std::size_t capacity);

// Whether the token is a valid time stamp for this digest. A nonce in the token must be the nonce that was
// sent: sentNonce(nonce). When the signature of the token can't be judged here (see canBeJudged()), the
// result is true if everything else is right.
bool isTokenFor(const std::vector<unsigned char>& token, const std::vector<unsigned char>& digest,
                const std::vector<unsigned char>& nonce);

// Whether the signature of the token can be judged here. The result is false, for example, when the authority
// signs in a way that is unknown here.
bool canBeJudged(const std::vector<unsigned char>& token);

// Whether the time in the token differs from this computer's clock by no more than `clockTolerance` of
// digsign/trust/revocationSources.h, which is a little more than an hour.
bool isTokenOfNow(const std::vector<unsigned char>& token);

// The certificates in the token, that of its authority first; none when it isn't clear which certificate is
// the authority's.
std::vector<PDFCert> certificatesIn(const std::vector<unsigned char>& token);

// Whether the certificates in the token and in the user's stores lead from the token's authority to a trusted
// root.
bool isTokenTrusted(const std::vector<unsigned char>& token);

}  // namespace PDF_DigSign
