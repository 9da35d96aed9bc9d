#pragma once

#include <array>
#include <memory>
#include <vector>

#include "platform/cryptoObjects.h"

namespace quillmark {

class EncodedCertificates;

// All that the user's three stores held when this was made, without what the system trusts. What was read and
// decoded is kept until the store's folder changes.
class OwnCertificates {
public:
    OwnCertificates();

    // Those with exactly this subject, trusted ones first.
    std::vector<X509Owner> named(const X509_NAME& subject) const;

private:
    std::array<std::shared_ptr<EncodedCertificates>, 3> stores_;
};

}  // namespace quillmark
