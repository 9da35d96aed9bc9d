// Opens a PKCS#12 file once, and prints how many milliseconds this took. Every program that signs with such a
// file needs this time, above all for making a key from the password. So scripts/benchmark-signing allows
// WynCmd this time, and little more.

#include <openssl/pkcs12.h>

#include <cstdio>
#include <memory>

#include "measure.h"
#include "platform/cryptoObjects.h"
#include "platform/cryptoStartup.h"

int main(int argumentCount, char** arguments) {
    if (argumentCount != 3) {
        std::fputs("usage: bench_openPkcs12 FILE PASSWORD\n", stderr);
        return 2;
    }
    quillmark::startCrypto();
    const std::unique_ptr<BIO, decltype(&BIO_free_all)> file(BIO_new_file(arguments[1], "rb"), BIO_free_all);
    const std::unique_ptr<PKCS12, decltype(&PKCS12_free)> container(
        file ? d2i_PKCS12_bio(file.get(), nullptr) : nullptr, PKCS12_free);
    EVP_PKEY* key = nullptr;
    X509* certificate = nullptr;
    int isOpen = 0;
    const double time = milliseconds(
        [&] { isOpen = PKCS12_parse(container.get(), arguments[2], &key, &certificate, nullptr); });
    const quillmark::KeyOwner keyOwner(key);
    const quillmark::X509Owner certificateOwner(certificate);
    if (!isOpen || !key) {
        std::fputs("The file cannot be opened.\n", stderr);
        return 1;
    }
    std::printf("%.3f\n", time);
}
