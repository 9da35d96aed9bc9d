#include "apps/axclient/CertKeyHolder.h"

#include "platform/keystore/storeKey.h"

namespace quillmark::client {

bool CertKeyHolder::setCertificate(X509Owner certificate, Key key) {
    if (!certificate) {
        return false;
    }
    KeyOwner found = makeStoreKey(*certificate);
    if (!found && key == Key::required) {
        return false;
    }
    certificate_ = std::move(certificate);
    key_ = std::move(found);
    return true;
}

}  // namespace quillmark::client
