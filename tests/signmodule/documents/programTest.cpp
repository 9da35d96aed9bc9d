// What a program notices of the module besides its results: a program has TLS connections of its own, and
// ends when it likes.
#include <gtest/gtest.h>
#include <openssl/err.h>

#include <chrono>
#include <functional>
#include <thread>

#include "platform/lifelongMemory.h"
#include "signmodule/documents/documents.h"
#include "support/timeStampServer.h"

using namespace PdfDigSigSub;

namespace {

// Runs its function when the process ends. This object is older than anything that libcrypto makes, so it is
// destroyed after that.
struct AtEnd {
    // It is empty unless a test sets it, so the usual end of the test program does nothing here.
    // MayEndWhileItsThreadsSign sets it, but only in its child processes.
    std::function<void()> run;

    ~AtEnd() {
        if (run) {
            run();
        }
    }
} atEnd;

class Program : public Documents {};

}  // namespace

TEST_F(Program, KeepsItsErrorsOfLibcrypto) {
    const TimeStampServer server;
    const std::string signedFile = sign(plain);
    // fromStore is copied before the time stamp and the flags are set, so it signs without them.
    // forRecipient is copied later and has them.
    SigningJob fromFile(certificateOf(TestPki::signer())), fromStore(fromFile);
    fromFile.settings.addCert = 1;
    fromFile.settings.timestampType = 2;
    fromFile.settings.timestampUrl.setUTF8(server.address().data(), server.address().size());
    fromFile.flags = WYN_VERIFY_CRL | WYN_VERIFY_TRUST | WYN_VERIFY_DATE;
    // Without the certificate and its key, only the fingerprint is left, so the key has to come
    // from the personal store.
    fromStore.certificate = {};
    fromStore.certificate.certDefine.fingerPrint = putIntoPersonalStore(TestPki::signer());
    SigningJob forRecipient(fromFile);
    forRecipient.output.encryptionType = 2;
    forRecipient.output.allocCerts(1);
    forRecipient.output.getCerts(0)->certDefine = fromStore.certificate.certDefine;
    const std::string forKey = add(plain, forRecipient).bytes;

    const struct {
        const char* what;
        int expected;
        std::function<int()> run;
    } cases[] = {
        {"signing", WYN_SUCCESS, [&] { return add(plain, fromFile).code; }},
        {"signing with a key of the store", WYN_SUCCESS, [&] { return add(plain, fromStore).code; }},
        {"signing for a recipient", WYN_SUCCESS, [&] { return add(plain, forRecipient).code; }},
        {"verifying", WYN_VERIFY_VALID, [&] { return verifyAll(signedFile, fromFile.flags); }},
        {"opening with a key", WYN_VERIFY_VALID,
         [&] {
             std::istringstream file(forKey);
             return module.allVerify(file, 0, nullptr, &fromStore.certificate);
         }},
        {"importing a certificate", false,
         [&] { return putIntoPersonalStore(TestPki::secondSigner()).empty(); }},
    };
    for (const auto& [what, expected, run] : cases) {
        // The program's error lies below a mark when the module runs. Each case starts from an
        // empty queue, so that nothing carries over from the case before.
        ERR_clear_error();
        ERR_raise_data(ERR_LIB_USER, 7, "of the program");
        ERR_set_mark();
        EXPECT_EQ(run(), expected) << what;
        // Popping drops what was raised above the mark, and gives 1 only if the mark is still
        // there. With error 7 and its text below it, this shows that the module neither cleared
        // the queue nor took the program's mark.
        EXPECT_EQ(ERR_pop_to_mark(), 1) << what;
        const char* text = nullptr;
        int flags = 0;
        EXPECT_EQ(ERR_GET_REASON(ERR_get_error_all(nullptr, nullptr, nullptr, &text, &flags)), 7) << what;
        EXPECT_STREQ(text, "of the program") << what;
        EXPECT_EQ(ERR_get_error(), 0u) << what;
    }
}

TEST_F(Program, MayEndWhileItsThreadsSign) {
    const SigningJob job(certificateOf(TestPki::signer()));
    // Each call has its own module and streams. The threads share only the document and the job,
    // which are read and not changed.
    const auto sign = [&] {
        std::istringstream input(plain);
        std::ostringstream output;
        return WynModule().addDigSig(input, output, job.output, 0, nullptr, nullptr, &job.settings,
                                     &job.certificate, 0);
    };
    // Shows that signing works at all, before processes are ended in the middle of it.
    ASSERT_EQ(sign(), WYN_SUCCESS);
    for (int run = 0; run < 10; ++run) {
        const auto endAmongThreads = [&] {
            for (int number = 0; number < 4; ++number) {
                // The threads sign until the process ends and are never joined, so they are
                // detached. They may refer to local variables because std::exit() doesn't unwind
                // the stack.
                std::thread([&] {
                    // The sanitizer takes fonts for lost when the program ends while fontconfig lists them:
                    // fontconfig keeps distances in place of some pointers.
                    const quillmark::LifelongMemory untilTheEnd;
                    for (;;) {
                        static_cast<void>(sign());
                    }
                }).detach();
            }
            // This signs once more after libcrypto has cleaned up. The process is already ending
            // then, so std::exit() can't be called again; std::_Exit(1) reports the failure to
            // ASSERT_EXIT.
            atEnd.run = [&] {
                if (sign() != WYN_SUCCESS) {
                    std::_Exit(1);
                }
            };
            // The pause grows from 20 to 65 milliseconds, so the end meets the threads at
            // different points of their work.
            std::this_thread::sleep_for(std::chrono::milliseconds(20 + 5 * run));
            std::exit(0);
        };
        ASSERT_EXIT(endAmongThreads(), testing::ExitedWithCode(0), "");
    }
}
