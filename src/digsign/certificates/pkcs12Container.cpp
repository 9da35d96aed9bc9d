#include "digsign/certificates/pkcs12Container.h"

#include <openssl/pem.h>
#include <openssl/x509v3.h>
#include <unicode/normalizer2.h>

#include <algorithm>
#include <array>
#include <exception>
#include <istream>
#include <limits>
#include <tuple>
#include <utility>
#include <vector>

#include "digsign/certificates/certificateDates.h"
#include "digsign/certificates/pkcs12Bags.h"
#include "digsign/trust/certificateRules.h"
#include "pdfbase/security/pkcsio.h"
#include "pdfbase/signature/x509Name.h"
#include "platform/asn1Values.h"
#include "platform/cryptoErrors.h"
#include "platform/cryptoMemory.h"
#include "platform/decodingCost.h"
#include "platform/textEncoding.h"

namespace PDF_DigSign {

namespace {

struct Signer {
    quillmark::KeyOwner* key;
    X509* certificate;
};

// Returns the key's first certificate, or a better one when the first may not sign or isn't valid now.
// Returns null when the key has no certificate.
X509* certificateOf(const EVP_PKEY& key, const std::vector<quillmark::X509Owner>& certificates) {
    std::vector<X509*> own;
    for (const quillmark::X509Owner& certificate : certificates) {
        if (EVP_PKEY_eq(X509_get0_pubkey(certificate.get()), &key) == 1) {
            own.push_back(certificate.get());
        }
    }
    const auto best = std::ranges::max_element(own, {}, [&, now = instantOfDate(nullptr)](X509* certificate) {
        return std::tuple(maySign(*certificate), isValidAt(*certificate, now), certificate == own.front(),
                          quillmark::secondsOfAsn1(X509_get0_notAfter(certificate)));
    });
    return best == own.end() ? nullptr : *best;
}

std::u16string entryOf(const X509* certificate, int type) {
    return quillmark::lastTextOf(X509_get_subject_name(certificate), type);
}

// The common name of the owner, or else all entries of the subject, or else the address among the alternative
// names. Names that differ only in their encoding, blanks or capitals become equal.
icu::UnicodeString comparableName(const X509* certificate) {
    const auto handle = reinterpret_cast<CryptoHandle>(certificate);
    const std::u16string commonName = entryOf(certificate, NID_commonName);
    icu::UnicodeString name(commonName.data(), static_cast<std::int32_t>(commonName.size()));
    if (name.isEmpty()) {
        name = PDF_Base::X509_Name(handle).getsubject();
    }
    if (name.isEmpty()) {
        name = PDF_Base::ownerName(handle);
    }
    UErrorCode error = U_ZERO_ERROR;
    const icu::Normalizer2* const forms = icu::Normalizer2::getNFKCCasefoldInstance(error);
    icu::UnicodeString plain = U_SUCCESS(error) ? forms->normalize(name, error) : name;
    return plain.findAndReplace(u" ", u"");
}

// Whether the common name in the certificate `mailbox` is an e-mail address that the certificate `owner`
// states. Certificates for mail may give an address in place of their owner's name.
bool isReachedAs(X509* owner, const X509* mailbox) {
    const std::string name = *quillmark::encodeText(entryOf(mailbox, NID_commonName), "UTF-8");
    return !name.empty() && X509_check_email(owner, name.data(), name.size(), 0) == 1;
}

// Whether both certificates belong to one person. An e-mail address that both state beside the name is no
// proof, because people of one office may share it.
bool isSamePerson(X509* one, X509* other) {
    const auto haveSameName = [&] {
        const icu::UnicodeString name = comparableName(one);
        return !name.isEmpty() && name == comparableName(other);
    };
    // The serial number in a name counts only when the name has no organisation: then it belongs to the
    // person.
    const auto haveSameNumber = [&] {
        const std::u16string number = entryOf(one, NID_serialNumber);
        return !number.empty() && number == entryOf(other, NID_serialNumber) &&
               entryOf(one, NID_organizationName).empty() && entryOf(other, NID_organizationName).empty();
    };
    return one == other || haveSameName() || haveSameNumber() || isReachedAs(one, other) ||
           isReachedAs(other, one);
}

bool haveSameEntries(const Signer& one, const Signer& other) {
    return X509_NAME_cmp(X509_get_subject_name(one.certificate), X509_get_subject_name(other.certificate)) ==
           0;
}

// Whether one certificate may sign in place of the other. Both must have the same owner's name, and they must
// not name different organisations or serial numbers. Otherwise a person whose certificate from one company
// has expired might sign for another company.
bool mayStandFor(const Signer& one, const Signer& other) {
    return comparableName(one.certificate) == comparableName(other.certificate) &&
           std::ranges::all_of(std::array{NID_organizationName, NID_serialNumber}, [&](int type) {
               const std::u16string value = entryOf(one.certificate, type),
                                    otherValue = entryOf(other.certificate, type);
               return value.empty() || otherValue.empty() || value == otherValue;
           });
}

// Whether the authority has certified the certificate, itself or through other authorities.
bool hasCertified(X509* authority, X509* certificate, const std::vector<quillmark::X509Owner>& certificates) {
    constexpr int longestChain = 10;
    for (int length = 0; certificate && length < longestChain; ++length) {
        if (X509_check_issued(authority, certificate) == X509_V_OK) {
            return true;
        }
        const auto issuer = std::ranges::find_if(certificates, [&](const quillmark::X509Owner& other) {
            return other.get() != certificate && X509_check_issued(other.get(), certificate) == X509_V_OK;
        });
        certificate = issuer == certificates.end() ? nullptr : issuer->get();
    }
    return false;
}

// Returns the key that signs. One person may have several keys: some authorities give out separate keys for
// encryption, logging in and signatures, and a backup also holds former keys.
//
// When some of the keys may sign documents, the other keys don't count. The key of an authority doesn't count
// beside the keys of people whom it has certified. Of the keys that count, the first one signs, unless a
// better one belongs to the same person. When the keys that count belong to several people, nothing is
// returned, because otherwise the wrong person might sign.
std::optional<Signer> signerAmong(std::vector<Signer> signers,
                                  const std::vector<quillmark::X509Owner>& certificates) {
    const auto cannotSign = [](const Signer& signer) { return !maySign(*signer.certificate); };
    if (!std::ranges::all_of(signers, cannotSign)) {
        std::erase_if(signers, cannotSign);
    }
    std::erase_if(signers, [&, all = signers](const Signer& authority) {
        return std::ranges::any_of(all, [&](const Signer& other) {
            return hasCertified(authority.certificate, other.certificate, certificates) &&
                   !haveSameEntries(authority, other);
        });
    });
    const auto rank = [&, now = instantOfDate(nullptr)](const Signer& signer) {
        return std::tuple(mayStandFor(signer, signers.front()), isValidAt(*signer.certificate, now),
                          haveSameEntries(signer, signers.front()),
                          (X509_get_extension_flags(signer.certificate) & EXFLAG_KUSAGE) &&
                              (X509_get_key_usage(signer.certificate) & KU_NON_REPUDIATION));
    };
    const auto best = std::ranges::max_element(signers, {}, rank);
    const bool isOnePerson = best != signers.end() && std::ranges::all_of(signers, [&](const Signer& signer) {
                                 return isSamePerson(signer.certificate, best->certificate);
                             });
    return isOnePerson ? std::optional(*best) : std::nullopt;
}

Pkcs12Content contentOf(Pkcs12Bags& bags) {
    std::vector<Signer> signers;
    for (quillmark::KeyOwner& key : bags.keys) {
        if (X509* const certificate = certificateOf(*key, bags.certificates)) {
            signers.push_back({&key, certificate});
        }
    }
    const std::optional<Signer> signer = signerAmong(signers, bags.certificates);
    if (!signer && !signers.empty()) {
        return {.obstacle = Pkcs12Obstacle::severalPeople};
    }
    Pkcs12Content content{.others = quillmark::X509StackOwner(sk_X509_new_null())};
    if (!bags.keys.empty()) {
        content.key = std::move(signer ? *signer->key : bags.keys.front());
        content.otherKeys = std::move(bags.keys);
        std::erase(content.otherKeys, nullptr);
    }
    for (quillmark::X509Owner& certificate : bags.certificates) {
        if (signer && certificate.get() == signer->certificate) {
            content.certificate = std::move(certificate);
        } else if (sk_X509_push(content.others.get(), certificate.get()) > 0) {
            certificate.release();
        }
    }
    return content;
}

// Returns the container in these bytes. Returns null when they are something else, or when libcrypto would
// need too much work for them.
quillmark::Pkcs12Owner containerIn(const std::string& bytes) {
    const quillmark::BioOwner memory = quillmark::mayDecode(bytes) ? memoryOver(bytes) : nullptr;
    return quillmark::Pkcs12Owner(memory ? d2i_PKCS12_bio(memory.get(), nullptr) : nullptr);
}

}  // namespace

std::string readWhole(std::istream& in) {
    std::string content;
    try {
        in.clear();
        if (!PDF_Base::PKCSIO::readAll(in, content)) {
            content.clear();
        }
    } catch (const std::bad_alloc&) {
        throw;
    } catch (const std::exception&) {
        content.clear();
    }
    return content;
}

quillmark::BioOwner memoryOver(const std::string& bytes) {
    return quillmark::BioOwner(bytes.size() <= std::numeric_limits<int>::max()
                                   ? BIO_new_mem_buf(bytes.data(), static_cast<int>(bytes.size()))
                                   : nullptr);
}

std::string contentOfPem(const std::string& text, const char* kind) {
    const quillmark::CryptoErrorScope errors;
    // Without this function, libcrypto would ask for the password of an encrypted block on the terminal.
    const auto noPassword = [](char*, int, int, void*) { return -1; };
    const quillmark::BioOwner memory = memoryOver(text);
    unsigned char* content = nullptr;
    long size = 0;
    if (!memory ||
        PEM_bytes_read_bio(&content, &size, nullptr, kind, memory.get(), noPassword, nullptr) != 1) {
        return {};
    }
    const std::string decoded(reinterpret_cast<const char*>(content), static_cast<std::size_t>(size));
    OPENSSL_free(content);
    return decoded;
}

Pkcs12Content openPkcs12(const std::string& bytes,
                         std::initializer_list<std::optional<std::string>> passwords) {
    const quillmark::CryptoErrorScope errors;
    const quillmark::CryptoMemory memoryLeft;
    const quillmark::Pkcs12Owner container = containerIn(bytes);
    Pkcs12Content failed{.obstacle = Pkcs12Obstacle::locked};
    for (const auto& password : passwords) {
        if (!container || !password) {
            continue;
        }
        Pkcs12Bags bags(*container, password->c_str());
        if (bags.state == Pkcs12Bags::State::open) {
            Pkcs12Content content = contentOf(bags);
            memoryLeft.throwIfShort();  // when memory was short, the wrong key may have been chosen
            return content;
        }
        if (bags.state == Pkcs12Bags::State::costly) {
            failed.obstacle = Pkcs12Obstacle::costly;
        }
    }
    memoryLeft.throwIfShort();
    return failed;
}

std::string pkcs12Failure(std::istream& file, const std::string& password) {
    switch (openPkcs12(readWhole(file), {password}).obstacle) {
        case Pkcs12Obstacle::costly:
            return "The file asks for too many rounds of work on its password: export it with fewer. Or its "
                   "key is longer than any in use.";
        case Pkcs12Obstacle::severalPeople:
            return "The file holds keys for several names. Put the one that shall sign into a file of its "
                   "own.";
        default:
            return "The password is wrong, or the file holds no key with its certificate.";
    }
}

}  // namespace PDF_DigSign
