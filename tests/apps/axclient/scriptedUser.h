#pragma once

#include <gtest/gtest.h>

#include <deque>
#include <string>
#include <vector>

#include "apps/axclient/ClientUi.h"
#include "platform/keystore/keyStore.h"
#include "support/userStores.h"

// A user who keeps all that the clients' windows show him, and answers as planned. An answer is the position
// of a certificate in the list that he sees, or a value of ClientUi::Answer.
class ScriptedUser : public quillmark::client::ClientUi {
public:
    explicit ScriptedUser(std::deque<int> planned = {}) : choices(std::move(planned)) {}

    void showMessage(const std::string& text, const std::string& title) override {
        seen.push_back(title == "シールライトクライアント" ? text : title + ": " + text);
    }
    int chooseCertificate(const quillmark::client::CertificateQuestion& question) override {
        questions.push_back(question);
        if (choices.empty()) {
            ADD_FAILURE() << "nobody expected to choose";
            return cancelled;
        }
        const int choice = choices.front();
        choices.pop_front();
        return choice;
    }
    void wait(const std::string&, const std::function<void()>& work,
              const std::function<void()>& whenClosed) override {
        if (closesWaitingTexts) {
            whenClosed();
        }
        work();
    }
    bool openAddress(const std::string& address) override {
        seen.push_back("opens " + address);
        return hasBrowser;
    }

    std::deque<int> choices;
    std::vector<std::string> seen{};
    std::vector<quillmark::client::CertificateQuestion> questions{};
    bool hasBrowser = true;
    bool closesWaitingTexts = false;
};

// The user's certificate stores, with functions for the certificates that the user can sign with.
struct SigningStores : UserStores {
    void putWithKey(const TestIdentity& identity) const {
        EXPECT_TRUE(quillmark::KeyStore(quillmark::StoreKind::personal)
                        .add(*identity.certificate, identity.key.get()));
    }
    static int positionOf(const TestIdentity& identity) {
        const auto all = quillmark::KeyStore(quillmark::StoreKind::personal).list();
        for (std::size_t i = 0; i < all.size(); ++i) {
            if (X509_cmp(all[i].get(), identity.certificate.get()) == 0) {
                return static_cast<int>(i);
            }
        }
        ADD_FAILURE() << "not in the store";
        return -1;
    }
};

// A certificate whose DER has exactly this length.
inline TestIdentity certificateOfSize(std::size_t size) {
    for (std::size_t filling = size - 1000;; ++filling) {
        TestIdentity identity = issueCertificate({.subject = {{"CN", "Long"}},
                                                  .extensions = {{"nsComment", std::string(filling, 'x')}},
                                                  .serial = "0102",
                                                  .storedKey = "signer"});
        const std::size_t length = identity.certificateDer().size();
        if (length == size) {
            return identity;
        }
        if (length > size) {
            throw std::logic_error("started too late");
        }
        filling += size - length - 1;
    }
}
