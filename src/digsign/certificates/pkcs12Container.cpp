#include "digsign/certificates/pkcs12Container.h"

#include <exception>
#include <istream>
#include <limits>

#include "pdfbase/security/pkcsio.h"
#include "platform/cryptoMemory.h"

namespace PDF_DigSign {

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

std::optional<Pkcs12Content> openPkcs12(const std::string& bytes,
                                        std::initializer_list<std::optional<std::string>> passwords) {
    const quillmark::CryptoMemory memoryLeft;
    const quillmark::BioOwner memory = memoryOver(bytes);
    const quillmark::Pkcs12Owner container(memory ? d2i_PKCS12_bio(memory.get(), nullptr) : nullptr);
    const bool hasNoMac = container && PKCS12_mac_present(container.get()) != 1;
    for (const auto& password : passwords) {
        // libcrypto opens a container without a check sum only when there is no password either.
        if (hasNoMac && password && !password->empty() &&
            PKCS12_set_mac(container.get(), password->c_str(), -1, nullptr, 0, 0, nullptr) != 1) {
            continue;
        }
        EVP_PKEY* key = nullptr;
        X509* certificate = nullptr;
        STACK_OF(X509)* others = nullptr;
        if (container && password &&
            PKCS12_parse(container.get(), password->c_str(), &key, &certificate, &others) == 1) {
            Pkcs12Content content{quillmark::KeyOwner(key), quillmark::X509Owner(certificate),
                                  quillmark::X509StackOwner(others)};
            if (!content.key || !content.certificate) {
                memoryLeft.throwIfShort();
            }
            return content;
        }
    }
    memoryLeft.throwIfShort();
    return std::nullopt;
}

}  // namespace PDF_DigSign
