// The user chooses a certificate in one of two dialogs. chooseWithKey() refuses a certificate without a key.
// chooseFromPlainList() takes any certificate, but signing fails later when the certificate has no key.
#include "apps/axclient/certificateChoice.h"

#include <algorithm>

#include "apps/axclient/ClientCore.h"
#include "platform/asn1Values.h"
#include "platform/decodingCost.h"
#include "platform/hexText.h"
#include "platform/keystore/keyStore.h"
#include "platform/language.h"
#include "platform/textEncoding.h"

namespace quillmark::client {

namespace {

using TimeOwner = CryptoOwner<ASN1_GENERALIZEDTIME, ASN1_GENERALIZEDTIME_free>;

// The name in UTF-8. When it is empty, the first of the entries takes its place, such as a serial number.
std::string nameOr(const std::u16string& name, const X509_NAME* entries) {
    // A name without entries has no first entry either. X509_NAME_get_entry() then returns null,
    // and the result is the empty text.
    const X509_NAME_ENTRY* const first = name.empty() ? X509_NAME_get_entry(entries, 0) : nullptr;
    return *encodeText(first ? textOfAsn1(X509_NAME_ENTRY_get_data(first)) : name, "UTF-8");
}

// The bytes of the number in hex with a blank between them, such as "01 a2 ff".
std::string serialNumber(const X509& certificate) {
    std::string text;
    for (const unsigned char byte : bytesOfAsn1(X509_get0_serialNumber(&certificate))) {
        text += text.empty() ? "" : " ";
        appendHex(text, byte, HexCase::lower);
    }
    return text;
}

// The texts keep the order of the certificates. The dialog answers with a position among the
// texts, and the callers use it as an index into the certificates, so nothing may be sorted or
// left out here.
std::vector<OfferedCertificate> textsOf(const KeyStore& store, const std::vector<X509Owner>& certificates) {
    std::vector<OfferedCertificate> texts;
    texts.reserve(certificates.size());
    for (const X509Owner& certificate : certificates) {
        texts.push_back(certificateText(*certificate));
        texts.back().hasKey = store.hasKey(fingerprintOf(*certificate));
    }
    return texts;
}

// The result of selectCertificate() when the user has chosen nothing.
int resultOf(int answer) {
    // Cancelling is no error and gives 0. The two special answers keep codes of their own, because
    // choose() in clientCommand.cpp reports a missing window as a failure and a forgotten choice
    // as cancelled.
    return answer == ClientUi::noWindow ? -40 : answer == ClientUi::forgotten ? -41 : 0;
}

}  // namespace

OfferedCertificate certificateText(const X509& certificate) {
    OfferedCertificate text{.issuedTo = nameOr(ownerName(certificate), X509_get_subject_name(&certificate)),
                            .issuedBy = nameOr(issuerName(certificate), X509_get_issuer_name(&certificate))};
    // A certificate may store its end as UTCTime, whose year has two digits. GeneralizedTime
    // starts with a year of four digits, which the cutting below relies on. The conversion makes a
    // new object, so it needs an owner.
    const TimeOwner end(ASN1_TIME_to_generalizedtime(X509_get0_notAfter(&certificate), nullptr));
    text.notAfter = copyOfAsn1(end.get());
    // "20271231235959Z" becomes "2027/12/31". A shorter text is shown as it is, since substr()
    // would throw for a start behind the end.
    const std::string date = text.notAfter.size() < 8
                                 ? text.notAfter
                                 : text.notAfter.substr(0, 4) + '/' + text.notAfter.substr(4, 2) + '/' +
                                       text.notAfter.substr(6, 2);
    text.line = "発行先:" + text.issuedTo + " / 発行者:" + text.issuedBy + " / 期限:" + date;
    text.details = "発行先: " + text.issuedTo + "\r\n発行者: " + text.issuedBy + "\r\n有効期限: " + date +
                   "\r\nシリアル: " + serialNumber(certificate);
    return text;
}

// Returns 1 when holder_ has the chosen certificate, -11 when the store can't be read, -99 when
// holder_ refuses the certificate, and otherwise a code of resultOf().
int ClientCore::chooseWithKey() {
    const KeyStore store(StoreKind::personal);
    if (!store.isReadable()) {
        return -11;
    }
    std::vector<X509Owner> certificates = store.list();
    const int position =
        ui_.chooseCertificate({.prompt = isJapaneseUser() ? prompt_.japanese : prompt_.english,
                               .offered = textsOf(store, certificates)});
    // The list is out of date after an import. The new call opens the store and lists it again, so
    // that the positions match what the user sees next.
    if (position == ClientUi::hasImported) {
        return chooseWithKey();
    }
    if (position < 0) {
        return resultOf(position);
    }
    // Negative answers are gone by now. at() throws when the position is behind the end of the
    // list. Moving the certificate out is harmless, as the list ends with this call.
    X509Owner& chosen = certificates.at(static_cast<std::size_t>(position));
    return holder_.setCertificate(std::move(chosen), CertKeyHolder::Key::required) ? 1 : -99;
}

// Unlike chooseWithKey(), this opens the dialog even when the store can't be read, with an empty
// list. The order of the checks matters: an import starts over, a missing window gives -40 even
// when the store is unreadable, too, and only then does -11 come.
int ClientCore::chooseFromPlainList() {
    const KeyStore store(StoreKind::personal);
    const bool isReadable = store.isReadable();
    std::vector<X509Owner> certificates = isReadable ? store.list() : std::vector<X509Owner>();
    const int position = ui_.chooseCertificate(
        {.prompt = prompt_.japanese, .offered = textsOf(store, certificates), .wantsPlainList = true});
    if (position == ClientUi::hasImported) {
        return chooseFromPlainList();
    }
    if (position == ClientUi::noWindow) {
        return -40;
    }
    if (!isReadable) {
        return -11;
    }
    if (position < 0) {
        return position == ClientUi::nothingToChoose ? -30 : resultOf(position);
    }
    X509Owner& chosen = certificates.at(static_cast<std::size_t>(position));
    return holder_.setCertificate(std::move(chosen), CertKeyHolder::Key::wanted) ? 1 : -1;
}

// Returns the length of the certificate in DER. An empty `der` only asks for this length. When
// `der` is too small, the result is -21, but holder_ keeps the chosen certificate.
int ClientCore::selectCertificate(std::span<unsigned char> der, int dialogKind) {
    const int result = dialogKind == 1 ? chooseFromPlainList() : chooseWithKey();
    if (result <= 0) {
        return result;
    }
    const int length = i2d_X509(holder_.certificate(), nullptr);
    if (length <= 0) {
        return -20;
    }
    if (!der.empty()) {
        if (static_cast<std::size_t>(length) > der.size()) {
            return -21;
        }
        // i2d_X509() moves the pointer that it gets behind the last byte written, so it gets a
        // copy of the start.
        unsigned char* position = der.data();
        i2d_X509(holder_.certificate(), &position);
    }
    return length;
}

// Takes a certificate from the caller in place of a dialog. The key is handled as in
// chooseFromPlainList(), and so are the results 1 and -1.
int ClientCore::setCertificateData(std::span<const unsigned char> der) {
    X509Owner certificate = certificateFrom({reinterpret_cast<const char*>(der.data()), der.size()});
    return holder_.setCertificate(std::move(certificate), CertKeyHolder::Key::wanted) ? 1 : -1;
}

}  // namespace quillmark::client
