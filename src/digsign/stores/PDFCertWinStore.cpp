#include "digsign/stores/PDFCertWinStore.h"

#include <openssl/x509.h>

#include <algorithm>
#include <ctime>

#include "digsign/certificates/PDFCertImpl.h"
#include "digsign/certificates/certificateDialogs.h"
#include "digsign/certificates/pkcs12Container.h"
#include "digsign/trust/chain.h"
#include "platform/cryptoErrors.h"
#include "platform/keystore/keyStore.h"
#include "platform/keystore/storeKey.h"
#include "platform/textEncoding.h"

namespace PDF_DigSign {

namespace {

using quillmark::KeyStore;
using quillmark::StoreKind;

StoreKind kindOf(int storeType) {
    return storeType == 1   ? StoreKind::addressBook
           : storeType == 2 ? StoreKind::trustedRoots
                            : StoreKind::personal;
}

void fill(PDFCert& target, quillmark::X509Owner certificate, StoreKind source) {
    quillmark::KeyOwner key = source == StoreKind::personal ? quillmark::makeStoreKey(*certificate) : nullptr;
    assign(target, std::move(certificate), std::move(key));
}

const X509* certificateOf(const PDFCert& certificate) {
    return reinterpret_cast<const X509*>(certificate.getX509());
}

bool isRsa(const quillmark::KeyOwner& key) {
    return EVP_PKEY_get_base_id(key.get()) == EVP_PKEY_RSA;
}

bool isKeyOf(const EVP_PKEY& key, const X509& certificate) {
    return EVP_PKEY_eq(X509_get0_pubkey(&certificate), &key) == 1;
}

}  // namespace

class PDFCertWinStoreImpl {};

PDFCertWinStore::PDFCertWinStore() : impl_(std::make_unique<PDFCertWinStoreImpl>()) {}
PDFCertWinStore::PDFCertWinStore(const PDFCertWinStore&) : PDFCertWinStore() {}
PDFCertWinStore& PDFCertWinStore::operator=(const PDFCertWinStore&) {
    return *this;
}
PDFCertWinStore::~PDFCertWinStore() = default;

PDFCertWinStoreImpl* PDFCertWinStore::getCertWinStoreImpl() const {
    return impl_.get();
}

bool PDFCertWinStore::addPfx(std::istream& pfx, const std::u16string& password, PDFCert& cert) {
    const quillmark::CryptoErrorScope errors;
    auto content = openPkcs12(readWhole(pfx), {quillmark::encodeText(password, "UTF-8")});
    if (content.obstacle != Pkcs12Obstacle::none ||
        (content.key && (!content.certificate || !isRsa(content.key)))) {
        return false;
    }
    // The user's own certificate is added last, because the caller gets the last certificate.
    std::vector<const X509*> certificates;
    for (int index = 0; index < sk_X509_num(content.others.get()); ++index) {
        certificates.push_back(sk_X509_value(content.others.get(), index));
    }
    if (content.certificate) {
        certificates.push_back(content.certificate.get());
    }
    std::vector<quillmark::KeyOwner>& keys = content.otherKeys;
    if (content.key) {
        keys.push_back(std::move(content.key));
    }
    // Other keys than RSA are left out, because nothing here can use them.
    std::erase_if(keys, [](const quillmark::KeyOwner& key) { return !isRsa(key); });
    const KeyStore store(StoreKind::personal);
    for (const X509* const certificate : certificates) {
        const auto key = std::ranges::find_if(
            keys, [&](const quillmark::KeyOwner& candidate) { return isKeyOf(*candidate, *certificate); });
        if (!store.add(*certificate, key == keys.end() ? nullptr : key->get())) {
            return false;
        }
    }
    quillmark::X509Owner added(certificates.empty() ? nullptr : X509_dup(certificates.back()));
    if (!added) {
        return false;
    }
    fill(cert, std::move(added), StoreKind::personal);
    return true;
}

bool PDFCertWinStore::delCert(const PDFCert& cert) {
    const X509* certificate = certificateOf(cert);
    return certificate && KeyStore(StoreKind::personal).remove(quillmark::fingerprintOf(*certificate));
}

bool PDFCertWinStore::getByHash(PDFCert& cert, const std::string& sha1Hex, int storeType) {
    std::string digits = sha1Hex;
    std::erase_if(digits, [](char character) { return character == ':' || character == ' '; });
    const auto fingerprint = quillmark::fingerprintOfHex(digits);
    quillmark::X509Owner found = fingerprint ? KeyStore(kindOf(storeType)).find(*fingerprint) : nullptr;
    if (!found) {
        return false;
    }
    fill(cert, std::move(found), kindOf(storeType));
    return true;
}

int PDFCertWinStore::getByName(std::vector<PDFCert>& certs, const std::u16string& name, int storeType) {
    certs.clear();
    for (quillmark::X509Owner& found : KeyStore(kindOf(storeType)).findBySubject(name)) {
        fill(certs.emplace_back(), std::move(found), kindOf(storeType));
    }
    return static_cast<int>(certs.size());
}

bool PDFCertWinStore::getByDlg(PDFCert& cert, const std::u16string& title, const std::u16string& prompt,
                               int hiddenColumns, void* parentWindow, int storeType) {
    const auto select = certificateDialogs().select;
    if (!select) {
        return false;
    }
    std::vector<PDFCert> offered;
    getByName(offered, {}, storeType);
    const auto chosen = select(offered, title, prompt, hiddenColumns, parentWindow);
    std::string hash;
    return chosen && *chosen < offered.size() && offered[*chosen].getHashHex(hash) &&
           getByHash(cert, hash, storeType);
}

int PDFCertWinStore::getCertChain(std::vector<PDFCert>& chain, PDFCert& cert) {
    if (!cert.getX509()) {
        return 0;
    }
    FoundChain found = findChain(cert, {}, std::time(nullptr));
    for (quillmark::X509Owner& member : found.members) {
        assign(chain.emplace_back(), std::move(member));
    }
    return found.verdict;
}

int PDFCertWinStore::isTrusted(PDFCert& cert, int storeType) {
    const X509* certificate = certificateOf(cert);
    return certificate && KeyStore(kindOf(storeType)).contains(*certificate) ? 1 : 0;
}

bool PDFCertWinStore::addCert(const PDFCert&, PDFCert&) {
    return false;
}

bool PDFCertWinStore::getByIssuer(PDFCert&, const std::u16string&, const std::string&, int) {
    return false;
}

int PDFCertWinStore::getAllCerts(std::vector<PDFCert>&, int) {
    return 0;
}

}  // namespace PDF_DigSign
