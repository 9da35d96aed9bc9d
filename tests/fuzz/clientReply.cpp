#include <array>
#include <cstdlib>

#include "apps/axclient/ClientCore.h"

namespace {

// Reading a reply must not ask the user anything.
struct Nobody : quillmark::client::ClientUi {
    void showMessage(const std::string&, const std::string&) override { std::abort(); }
    int chooseCertificate(const quillmark::client::CertificateQuestion&) override { std::abort(); }
    void wait(const std::string&, const std::function<void()>&, const std::function<void()>&) override {
        std::abort();
    }
    bool openAddress(const std::string&) override { std::abort(); }
};

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const unsigned char* data, std::size_t size) {
    Nobody nobody;
    const quillmark::client::ClientCore core(1, nobody, {});
    const std::string_view reply(reinterpret_cast<const char*>(data), size);
    std::array<unsigned char, 20> target;
    std::array<char, 20> redirect;
    std::array<char16_t, 20> result;
    const int targetLength = core.parseCertReply(reply, target);
    const int redirectLength = core.parseSignReply(reply, redirect);
    const int resultLength = core.getReplyResult(reply, result);
    if (targetLength == 0 || targetLength > 20 || redirectLength > 19 || resultLength == 0 ||
        resultLength > 19 || (resultLength > 0 && result[static_cast<std::size_t>(resultLength)] != 0)) {
        std::abort();
    }
    return 0;
}
