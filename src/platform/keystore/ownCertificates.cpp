#include "platform/keystore/ownCertificates.h"

#include <algorithm>
#include <iterator>
#include <mutex>

#include "platform/cryptoStartup.h"
#include "platform/keystore/encodedCertificates.h"
#include "platform/keystore/fileState.h"
#include "platform/keystore/storeFolder.h"

namespace quillmark {

namespace {

constexpr std::array kinds = {StoreKind::trustedRoots, StoreKind::personal, StoreKind::addressBook};

struct KeptStore {
    FileState state;
    std::shared_ptr<EncodedCertificates> certificates;  // null until they have been read once

    void update(const std::string& folder) {
        FileState present = stateOf(folder);
        if (certificates && present == state) {
            return;
        }
        certificates = std::make_shared<EncodedCertificates>();
        // When a file couldn't be read or isn't complete, the store is read again next time. The file may
        // soon be complete, but this doesn't change the state of the folder. The store is also read again
        // when it seems empty. Perhaps the folder couldn't be read, because the program had too many files
        // open.
        const std::vector<Fingerprint> names = listCertificateFiles(folder);
        bool isComplete = isSettled(present) && !names.empty();
        for (const Fingerprint& fingerprint : names) {
            isComplete &= certificates->add(readCertificateEncoding(folder, fingerprint));
        }
        state = isComplete ? std::move(present) : FileState();
    }
};

}  // namespace

OwnCertificates::OwnCertificates() {
    static std::mutex mutex;
    static auto& kept = *new std::array<KeptStore, kinds.size()>;

    startCrypto();
    const std::lock_guard lock(mutex);
    for (std::size_t index = 0; index < kinds.size(); ++index) {
        kept[index].update(storeFolder(kinds[index]));
        stores_[index] = kept[index].certificates;
    }
}

std::vector<X509Owner> OwnCertificates::named(const X509_NAME& subject) const {
    std::vector<X509Owner> found;
    for (const auto& store : stores_) {
        std::ranges::move(store->named(subject), std::back_inserter(found));
    }
    return found;
}

}  // namespace quillmark
