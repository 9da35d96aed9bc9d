#pragma once

#include <array>
#include <memory>
#include <vector>

#include "platform/cryptoObjects.h"

namespace quillmark {

class EncodedCertificates;

// All certificates that were in the folders of the user's three stores when this object was made. The
// system's own list of trusted roots isn't included. Objects that are made later don't read a store again,
// unless it may have changed.
class OwnCertificates {
public:
    OwnCertificates();

    // The certificates with this subject, those from the store of trusted roots first.
    std::vector<X509Owner> named(const X509_NAME& subject) const;

private:
    std::array<std::shared_ptr<EncodedCertificates>, 3> stores_;
};

}  // namespace quillmark
