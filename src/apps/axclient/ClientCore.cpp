#include "apps/axclient/ClientCore.h"

#include <openssl/pkcs7.h>

#include <algorithm>
#include <climits>

#include "platform/cryptoStartup.h"
#include "platform/digest.h"
#include "platform/signedMessage.h"

namespace quillmark::client {

namespace {

Pkcs7Owner makeSignedData(const CertKeyHolder& holder, std::span<const unsigned char> data, bool detached,
                          const EVP_MD* digest) {
    Pkcs7Owner message =
        data.size() > INT_MAX ? nullptr : startSignedMessage(holder.certificate(), holder.key(), digest);
    if (!message) {
        return nullptr;
    }
    if (detached) {
        PKCS7_set_detached(message.get(), 1);
    }
    const BioOwner content(PKCS7_dataInit(message.get(), nullptr));
    const int length = static_cast<int>(data.size());
    const bool isWritten =
        content && (length == 0 || BIO_write(content.get(), data.data(), length) == length);
    return isWritten && PKCS7_dataFinal(message.get(), content.get()) == 1 ? std::move(message) : nullptr;
}

}  // namespace

ClientCore::ClientCore(int mode, ClientUi& ui, Prompt prompt)
    : mode_(mode), ui_(ui), prompt_(std::move(prompt)) {
    startCrypto();
}

int ClientCore::signData(bool detached, std::span<const unsigned char> data, std::span<unsigned char> output,
                         std::span<const unsigned char> certificate, int digestChoice) {
    if (!certificate.empty()) {
        if (const int result = setCertificateData(certificate); result < 0) {
            return result;
        }
    }
    if (mode_ == 0 && !holder_.certificate()) {
        if (const int result = selectCertificate({}, 0); result < 0) {
            return result;
        }
    }
    if (!holder_.certificate()) {
        return -2;
    }
    const bool isKnown = digestChoice >= 0 && digestChoice <= 3;
    const Pkcs7Owner message =
        makeSignedData(holder_, data, detached, isKnown ? digestByKind(digestChoice) : nullptr);
    const int length = message ? i2d_PKCS7(message.get(), nullptr) : -1;
    if (length < 1) {
        return -1;
    }
    if (static_cast<std::size_t>(length) > output.size()) {
        return -21;
    }
    unsigned char* position = output.data();
    return i2d_PKCS7(message.get(), &position);
}

}  // namespace quillmark::client
