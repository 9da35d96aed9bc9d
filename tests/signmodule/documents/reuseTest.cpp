// Programs that run for months use the same objects for all documents. Whatever was done before, the next
// document has to get what new objects give.

#include <functional>
#include <sstream>

#include "operations/editing/editItem.h"
#include "operations/signing/digsignInfo.h"
#include "operations/signing/signedFile.h"
#include "signmodule/api/WynModuleImpl.h"
#include "signmodule/documents/documents.h"
#include "support/failingMemory.h"

#ifdef __SANITIZE_ADDRESS__
#include <sanitizer/lsan_interface.h>
#endif

using namespace PdfDigSigSub;
using namespace QMPlexaCP;

namespace {

// What a program would keep from one document to the next. Each job gets it by reference and
// leaves its traces in it, including in names and report, which the module only fills in.
struct Objects {
    QmToolkit toolkit;
    QmDigsignInfo field;
    QmFileInfo settings;
    WynModule module;
    WynCertNames names;
    WynWString report;
};

std::string utf8(const WynWString& text) {
    std::ostringstream bytes;
    text.getUTF8(bytes);
    return bytes.str();
}

std::string describe(const QmDigsignInfo& field) {
    DIGSIGN_PERMS_TYPE permission{};
    bool flag = false;
    std::ostringstream text;
    text << field.getName() << ' ' << field.getHasSigDict() << field.verifyDigsign() << field.getVisible()
         << field.getPermission(permission, flag) << ' ' << field.getSigName() << ' ' << field.getSigReason()
         << ' ' << field.getSigDateStr().substr(0, 6) << ' ' << field.getSubFilter() << '\n';
    return text.str();
}

// What a reader finds in a written document.
std::string contentOf(const std::string& file) {
    std::ostringstream text;
    // The code is inserted after the function has run, and the function writes to the same stream.
    // A file that fails halfway therefore still shows what was found, followed by the code.
    text << codeOf([&] {
        // This is the password that the "protect" jobs set.
        const QmFileInfo info = infoOf(file, "new");
        text << info.getStringData(STRING_TITLE) << ' ' << info.getMaxPageNumber() << info.getEncryptType()
             << info.getHaveUserPassword() << '\n';
        SigningToolkit toolkit(file, "new");
        QmDigsignInfo field;
        for (bool isFound = toolkit.enumDigsign(0, field); isFound; isFound = toolkit.nextDigsign(field)) {
            text << describe(field);
        }
    });
    return text.str();
}

// What the operation says: its code, a text that it returns, and the toolkit's warning.
std::string resultOf(const Objects& used, const std::function<std::string()>& operation) {
    std::string text;
    // If the operation throws, the text stays empty and only the code tells of it. The warning is
    // read afterwards, so one that is left from an earlier document shows up as a difference.
    const int code = codeOf([&] { text = operation(); });
    return std::to_string(code) + text + used.toolkit.getWarning();
}

}  // namespace

TEST_F(Documents, GetWhatNewObjectsGiveWhateverWasDoneBefore) {
    const std::string good = ::sign(plain, {.field = "F", .certify = 2, .reason = "Somebody agrees"});
    std::string forged = good;
    // In a box written as "/MediaBox[0 0 600 800]", offset 12 is the second number, and 0 becomes
    // 1. The length of the file stays the same, so the signed range still fits but its digest
    // doesn't.
    forged[forged.find("/MediaBox") + 12] = '1';
    // Half of the file is missing, and with it the end, where a reader looks for the
    // cross-reference table.
    const std::string damaged = plain.substr(0, plain.size() / 2);
    const WynCertInfo certificate = certificateOf(TestPki::signer());

    std::vector<std::pair<std::string, std::function<std::string(Objects&)>>> jobs;
    // The list of pairs is gone after the loop. Its second members refer to the strings above,
    // though, so the jobs may keep a reference to the file and be run later.
    for (const auto& [name, file] : {std::pair<std::string, const std::string&>{"good", good},
                                     {"forged", forged},
                                     {"unsigned", plain},
                                     {"damaged", damaged}}) {
        jobs.emplace_back("verify, " + name, [&file](Objects& used) {
            // Each operation reads its stream from the start, so each gets one of its own.
            std::istringstream first(file), second(file), third(file), fourth(file);
            const int open = codeOf([&] { used.toolkit.inputDigsign(first, ""); });
            bool isFound = false;
            // The field is looked for even if the file couldn't be opened. One that is found then
            // would belong to the document before.
            codeOf([&] { isFound = used.toolkit.getDigsign(used.field, "F"); });
            // The last part asks the field again even if none was found, because used.field may
            // still hold the signature of an earlier document.
            std::string text = std::to_string(open) + used.toolkit.getWarning() +
                               (isFound ? describe(used.field) : "") +
                               std::to_string(used.field.getHasSigDict() || used.field.verifyDigsign());
            text += std::to_string(used.module.allVerify(second, 0, "", nullptr));
            text += utf8(used.module.getErrorMessage());
            text += std::to_string(used.module.signatureCertNames(third, 1, used.names, "", nullptr));
            text += utf8(used.names.subject);
            text += std::to_string(used.module.getDigSigProfile(fourth, 1, &used.report, "", nullptr));
            // The report has dates, which would differ between the runs.
            text += withoutDates(utf8(used.report));
            return text + WynModuleImpl::getWynModuleImplPtr(used.module)->getErrorReason();
        });
        jobs.emplace_back("protect, " + name, [&file](Objects& used) {
            return resultOf(used, [&] {
                std::istringstream input(file);
                std::ostringstream output;
                // The settings belong to the caller, so the job starts them anew. What is tested
                // is the memory of the toolkit.
                used.settings = QmFileInfo();
                used.settings.setHaveUserPassword(true);
                used.settings.setUserPassword("new");
                used.toolkit.changeInformation(input, "", output, used.settings);
                return contentOf(output.str());
            });
        });
        jobs.emplace_back("merge, " + name, [&](Objects& used) {
            return resultOf(used, [&] {
                std::istringstream first(file), second(plain);
                std::ostringstream output;
                // The toolkit collects files until it is told to forget them, so a merge would
                // otherwise include those of the job before.
                used.toolkit.clearMergeFile();
                // The damaged file may be refused here. The code becomes part of the result, and
                // the merge goes on with the second file.
                const int code = codeOf([&] { used.toolkit.appendMergeFile(first, "", "1"); });
                used.toolkit.appendMergeFile(second, "", "");
                // ::plain() gives settings for writing, while plain is the document of the
                // fixture.
                used.toolkit.mergeFile(output, ::plain());
                return std::to_string(code) + contentOf(output.str());
            });
        });
        jobs.emplace_back("sign by the module, " + name, [&](Objects& used) {
            const SigningJob job(certificate);
            std::istringstream input(file);
            std::ostringstream output;
            const int code = used.module.addDigSig(input, output, job.output, 0, nullptr, nullptr,
                                                   &job.settings, &job.certificate, 0);
            const WynModuleImpl& told = *WynModuleImpl::getWynModuleImplPtr(used.module);
            return std::to_string(code) + (code == 0 ? contentOf(output.str()) : "") +
                   utf8(told.getErrorMessage().c_str()) + told.getErrorReason() + told.getWarning();
        });
    }
    // /dev/full can be opened, but each write to it fails for lack of space. With the empty
    // target, the step that signs to a file is left out.
    for (const char* const target : {"", "/dev/full"}) {
        // The target is captured by value, because the loop variable changes before the job runs.
        jobs.emplace_back("sign" + std::string(target), [&, target](Objects& used) {
            return resultOf(used, [&] {
                std::istringstream input(plain);
                std::ostringstream output, saved;
                used.toolkit.inputDigsign(input, "");
                used.field.setName("New");
                used.field.setRect(1, 10, 10, 90, 90);
                used.field.setCertInfo(certInfo(TestPki::signer()), CERTADD_SIGNER);
                used.toolkit.createDigsign(used.field);
                const int code = codeOf([&] {
                    if (*target != '\0') {
                        used.toolkit.outputSignDigsign(target, used.field, ::plain(), nullptr, SIGN_REAL);
                    }
                });
                // After the signing to /dev/full has failed, the same toolkit must still save the
                // document and then sign it. Saving comes first, so that it would show anything
                // left by the failure.
                used.toolkit.outputDigsign(saved, ::plain(), nullptr);
                used.toolkit.outputSignDigsign(output, used.field, ::plain(), nullptr, SIGN_REAL);
                return std::to_string(code) + contentOf(saved.str()) + contentOf(output.str());
            });
        });
    }

    // First each job runs with objects of its own, which gives the expected texts. Then one set of
    // objects goes through all pairs: 4 files with 4 jobs each and 2 more make 18 jobs, so 18 x 18
    // = 324 pairs.
    std::vector<std::string> expected;
    for (const auto& [name, job] : jobs) {
        Objects unused;
        expected.push_back(job(unused));
    }
    Objects used;
    for (const auto& [before, firstJob] : jobs) {
        for (std::size_t index = 0; index < jobs.size(); ++index) {
            const auto& [name, job] = jobs[index];
            // The first job is repeated each time, so it is always the direct predecessor. Traces
            // of all earlier pairs remain in the objects too.
            firstJob(used);
            EXPECT_EQ(job(used), expected[index]) << name << " after " << before;
        }
    }
}

// In each round, a later allocation fails while the document is signed. Nothing of the signature may be left.
TEST_F(Documents, StayOpenAsTheyWereWhenMemoryIsShort) {
    const std::string source = withFields(plain, {u"F"});
    sign(source, u"Other");  // loads libraries that are needed only once
    const QmFileInfo settings = ::plain();
    const auto saved = [&](QmToolkit& toolkit) {
        std::ostringstream output;
        toolkit.outputDigsign(output, settings, nullptr);
        return output.str();
    };
    // The expected document comes from a toolkit that never tried to sign, written with the same
    // settings as those below.
    SigningToolkit untouched(source);
    const std::string expected = saved(untouched);
    bool hasFailed = true;
    // The number tells how many allocations succeed before one fails: 0, 13, 26 and so on. The
    // steps of 13 save time. The loop ends with the first round in which signing finishes before
    // the failure is due.
    for (long number = 0; hasFailed; number += 13) {
        SCOPED_TRACE(number);
        SigningToolkit toolkit(source);
        QmDigsignInfo field;
        ASSERT_TRUE(toolkit.getDigsign(field, "F"));
        field.setCertInfo(certInfo(TestPki::signer()), CERTADD_SIGNER);
        std::ostringstream output;
#ifdef __SANITIZE_ADDRESS__
        const __lsan::ScopedDisabler losses;  // a failed allocation may leak objects that were just made
#endif
        // The counter is set just before the signing and taken back right after it, so that only
        // the signing runs short of memory and not the checks.
        allocationsUntilFailure = number;
        codeOf([&] { toolkit.outputSignDigsign(output, field, settings, nullptr, SIGN_REAL); });
        // A counter below zero means that the failure took place. It must be read before the next
        // line sets it to -1 in any case.
        hasFailed = allocationsUntilFailure < 0;
        allocationsUntilFailure = -1;
        const std::string written = saved(toolkit);
        EXPECT_EQ(contentOf(written), contentOf(expected));
        // This also holds for the last round, in which signing succeeds: the signature goes to the
        // output, while the toolkit's document stays unsigned.
        EXPECT_EQ(written.find("/ByteRange"), std::string::npos);
        // The size may differ a little, so the files aren't compared byte by byte.
        EXPECT_NEAR(static_cast<double>(written.size()), static_cast<double>(expected.size()), 500);
    }
}
