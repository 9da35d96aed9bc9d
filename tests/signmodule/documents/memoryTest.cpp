/*
 * Repeats module operations while one chosen allocation fails, and checks that the shortage is not
 * reported as a fault of the document, signature, password or key. Two countdowns choose the
 * allocation: allocationsUntilFailure from the support code and cryptoUntilFailure for libcrypto.
 * A test sets the countdown just before the call, reads it right after and puts it back to -1. A
 * negative value after the call means that the failure took place. The loops move the failure
 * further back until a call finishes before reaching it.
 */
#include <gmock/gmock.h>
#include <openssl/crypto.h>

#include <cerrno>
#include <cstdlib>
#include <functional>
#include <set>

#include "signmodule/api/WynModuleImpl.h"
#include "signmodule/documents/documents.h"
#include "support/failingMemory.h"

#ifdef __SANITIZE_ADDRESS__
#include <sanitizer/lsan_interface.h>
#endif

using namespace PdfDigSigSub;
using testing::AnyOf;
using testing::HasSubstr;
using testing::Not;

namespace {

// How many allocations of libcrypto succeed before one fails. When the number is negative, none fails.
thread_local long cryptoUntilFailure = -1;

// Refuses one allocation per countdown. Set to 2, it lets two calls pass, refuses the third and is
// then at -1, where it stays, so later calls succeed again.
bool isRefused() {
    const bool refused = cryptoUntilFailure == 0;
    cryptoUntilFailure -= cryptoUntilFailure >= 0 ? 1 : 0;
    // A real malloc() that fails sets errno too, so code that looks at it sees the same picture.
    errno = refused ? ENOMEM : errno;
    return refused;
}

// libcrypto accepts new functions for its memory only before its first allocation. So they are set here,
// before main() begins.
const bool isCryptoWatched =
    CRYPTO_set_mem_functions(
        [](std::size_t size, const char*, int) { return isRefused() ? nullptr : std::malloc(size); },
        [](void* memory, std::size_t size, const char*, int) {
            // As with a real realloc(), the old block stays valid after a refusal and still
            // belongs to the caller.
            return isRefused() ? nullptr : std::realloc(memory, size);
        },
        [](void* memory, const char*, int) { std::free(memory); }) == 1;

}  // namespace

// In each round, a later allocation fails. A standard stream that gets no memory only sets badbit. So the
// result may also be the code for an output that can't be written.
TEST_F(Documents, AreNotMisjudgedWhenMemoryIsShort) {
    // The input is made while no countdown runs, so it is complete.
    const std::string once = sign(plain);
    SigningJob fieldOnly{WynCertInfo()};
    fieldOnly.fields.push_back(visibleField(u"Second"));
    SigningJob second(certificateOf(TestPki::secondSigner()));
    second.settings.sigField = visibleField(u"Second");
    std::ostringstream output;
    // Besides the normal result, a round may only return one of the listed failures. The step says
    // how far the failing allocation moves per round. Signing uses 15, so it tries only a sample
    // of the positions.
    const struct {
        const char* name;
        std::function<int(std::istream&)> work;
        std::vector<int> failures;
        long step;
    } cases[] = {
        {"make a field",
         [&](std::istream& input) {
             return module.addDigSig(input, output, fieldOnly.output, 1, fieldOnly.fields.data(), nullptr,
                                     nullptr, nullptr, 0);
         },
         {WYN_ERROR_MEMORY, WYN_ERROR_SIGN_OUTPUT},
         1},
        {"sign",
         [&](std::istream& input) {
             return module.addDigSig(input, output, second.output, 0, nullptr, nullptr, &second.settings,
                                     &second.certificate, 0);
         },
         {WYN_ERROR_MEMORY, WYN_ERROR_SIGN_OUTPUT, WYN_ERROR_SIGN_DATA},
         15},
        {"count versions",
         [&](std::istream& input) { return module.getDocVersion(input, nullptr, nullptr); },
         {WYN_ERROR_MEMORY},
         1},
        {"describe",
         [&](std::istream& input) {
             WynWString report;
             return module.getDigSigProfile(input, 1, &report, nullptr, nullptr);
         },
         {WYN_ERROR_MEMORY},
         1},
        {"verify",
         [&](std::istream& input) { return module.signatureVerify(input, 1, nullptr, nullptr); },
         {WYN_VERIFY_ERROR},
         1},
        {"verify all",
         [&](std::istream& input) { return module.allVerify(input, WYN_VERIFY_TRUST, nullptr, nullptr); },
         {WYN_VERIFY_ERROR},
         1},
        {"examine",
         [&](std::istream& input) {
             const DocumentReport report = module.examine(input, WYN_VERIFY_TRUST, nullptr, nullptr);
             // The state of the first field stands in for the result when the code is 0. A wrong
             // state in a report that claims success is therefore noticed as well.
             return report.code != 0 ? report.code : static_cast<int>(report.fields.at(0).signature);
         },
         {WYN_ERROR_MEMORY},
         1},
        {"list",
         [&](std::istream& input) {
             const DocumentReport report = module.listSignatures(input, nullptr, nullptr);
             return report.code != 0 ? report.code : static_cast<int>(report.fields.at(0).state);
         },
         {WYN_ERROR_MEMORY},
         1},
    };
    for (const auto& tried : cases) {
        std::istringstream input(once);
        // This run without a failure supplies the result that the rounds are compared with.
        const int expected = tried.work(input);
        bool hasFailed = true;
        // If signing made 40 allocations, for example, rounds 0, 15 and 30 would fail, and round
        // 45 would run through and end the loop.
        for (long number = 0; hasFailed; number += tried.step) {
            SCOPED_TRACE(tried.name + (" " + std::to_string(number)));
            output.str({});
            // The last round may have left the stream at its end or with error bits set.
            input = std::istringstream(once);
#ifdef __SANITIZE_ADDRESS__
            // A failed allocation may leak objects that were just made. This test only checks the results.
            const __lsan::ScopedDisabler losses;
#endif
            // This comes last before the call, because setting up the round allocates too and
            // would use up the countdown.
            allocationsUntilFailure = number;
            const int result = tried.work(input);
            hasFailed = allocationsUntilFailure < 0;
            // The checks below allocate memory themselves, so the countdown must be off before
            // they run.
            allocationsUntilFailure = -1;
            // The normal result is allowed in failing rounds too, since an operation may get by
            // without the memory it was refused.
            EXPECT_THAT(result, AnyOf(expected, testing::AnyOfArray(tried.failures)));
            // The message must not blame the file either, even if the code is right.
            EXPECT_THAT(WynModuleImpl::getWynModuleImplPtr(module)->getErrorReason(),
                        Not(HasSubstr("damaged")));
        }
    }
}

TEST_F(Documents, BlameNoSignatureWhenMemoryIsShort) {
    // If libcrypto had rejected the functions, nothing would ever fail and the loop would stop
    // after one round.
    ASSERT_TRUE(isCryptoWatched);
    const std::string once = sign(plain);
    std::set<int> verdicts;
    bool hasFailed = true;
    // Here the step is 1, so each libcrypto allocation of the verification gets its turn.
    for (long number = 0; hasFailed; ++number) {
#ifdef __SANITIZE_ADDRESS__
        const __lsan::ScopedDisabler losses;
#endif
        std::istringstream input(once);
        cryptoUntilFailure = number;
        verdicts.insert(module.signatureVerify(input, 1, nullptr, nullptr));
        hasFailed = cryptoUntilFailure < 0;
        cryptoUntilFailure = -1;
    }
    // The set is sorted and holds each verdict once. Both must occur: the error from rounds with a
    // failure, and the valid verdict at least from the last round. Any third verdict would blame
    // the signature.
    EXPECT_THAT(verdicts, testing::ElementsAre(WYN_VERIFY_ERROR, WYN_VERIFY_VALID));
}

TEST_F(Documents, BlameNoPasswordOrKeyWhenMemoryIsShort) {
    ASSERT_TRUE(isCryptoWatched);
    WynCertInfo stored;
    // The second signer is named only by its fingerprint, so its key must come from the personal
    // store. This is another way to the key than with certificateOf().
    stored.certDefine.fingerPrint = putIntoPersonalStore(TestPki::signer());
    for (const WynCertInfo& signer : {certificateOf(TestPki::signer()), stored}) {
        SigningJob job(signer);
        // Signing must work with enough memory, or the codes below would say nothing about the
        // shortage.
        ASSERT_EQ(add(plain, job).code, 0);
        int failures = 0;
        bool hasFailed = true;
        // Signing is repeated in full each round, so only every 97th position is tried.
        for (long number = 0; hasFailed; number += 97) {
            SCOPED_TRACE(number);
#ifdef __SANITIZE_ADDRESS__
            const __lsan::ScopedDisabler losses;
#endif
            cryptoUntilFailure = number;
            const WynErrCode code = add(plain, job).code;
            hasFailed = cryptoUntilFailure < 0;
            cryptoUntilFailure = -1;
            failures += code != 0;
            // Other error codes are accepted. These two would send the user looking for a wrong
            // password or a missing certificate.
            EXPECT_NE(code, WYN_ERROR_PKCS12);
            EXPECT_NE(code, WYN_ERROR_NO_SIGN_CERTIFICATE);
        }
        // Without a failed signing, the two checks in the loop would prove nothing.
        EXPECT_GT(failures, 0);
    }
}
