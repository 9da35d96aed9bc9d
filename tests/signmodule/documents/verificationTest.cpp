/*
 * Signs PDF documents in memory, then damages, extends or re-dates them and checks the verdicts on
 * the result. The fixture Documents builds the input with sign(), add() and withFields() and
 * judges it with verify(), verifyAll() and profile(), while other calls go to its module directly
 * through string streams. withRange() and rangeOf() rewrite and read the byte ranges of a
 * signature, and in() gives times relative to now. Several tests change shared state between two
 * verdicts, such as a store on disk, a served revocation list or the limit of open files, so their
 * steps must keep their order.
 */
#include <gmock/gmock.h>
#include <sys/resource.h>

#include <algorithm>
#include <array>
#include <cstring>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <map>

#include "signmodule/api/WynModuleImpl.h"
#include "signmodule/documents/documents.h"
#include "support/localHttpServer.h"
#include "support/runTool.h"

using namespace PdfDigSigSub;
using testing::HasSubstr;

namespace {

using VerifyDocuments = Documents;

// The time in so many minutes, as YYYYMMDDHHMMSSZ.
std::string in(int minutes) {
    const std::time_t time = std::time(nullptr) + 60 * minutes;
    // The 15 characters of the time and the terminating zero fill this array exactly. With a
    // longer format strftime() would return 0 and the text would be empty.
    char text[16];
    return std::string(text, std::strftime(text, sizeof text, "%Y%m%d%H%M%SZ", std::gmtime(&time)));
}

// The file with these numbers in its first /ByteRange. All else stays in its place.
std::string withRange(std::string file, const std::array<std::int64_t, 4>& numbers) {
    // The file must contain a /ByteRange, and the new entry must not be longer than the old one up
    // to its "]". Otherwise it would run over the bytes that follow.
    const std::size_t start = file.find("/ByteRange");
    const std::size_t end = file.find(']', start) + 1;
    std::string range = "/ByteRange[";
    for (const std::int64_t number : numbers) {
        range += std::to_string(number) + ' ';
    }
    // The loop leaves a space behind the last number, which becomes the closing bracket.
    range.back() = ']';
    // As many bytes are replaced as are written, so no offset in the file moves. The blanks below
    // then cover what is left of a longer old entry.
    file.replace(start, range.size(), range);
    for (std::size_t at = start + range.size(); at < end; ++at) {
        file[at] = ' ';
    }
    return file;
}

// Returns the four numbers of the first /ByteRange: offset and length of the first signed part,
// then of the second. They must stand within 60 characters after the bracket. A number that can't
// be read is 0.
std::array<std::int64_t, 4> rangeOf(const std::string& file) {
    std::array<std::int64_t, 4> numbers{};
    std::istringstream text(file.substr(file.find('[', file.find("/ByteRange")) + 1, 60));
    for (std::int64_t& number : numbers) {
        text >> number;
    }
    return numbers;
}

}  // namespace

TEST_F(VerifyDocuments, NoticeEveryChange) {
    const std::string file = sign(plain);
    PdfBuilder change;
    change.objects[900] = "(changed)";
    // update() returns the old file with the change behind it, so cutting off the old length
    // leaves the appended part alone.
    std::string update = change.update(file).substr(file.size());
    // The update ends right after its %%EOF here, so that the cases below can add LF, CR LF or
    // nothing. The verdict must not depend on that line end.
    update.resize(update.rfind("%%EOF") + 5);
    std::string damaged = file;
    // Offset 9 is behind the eight characters of a header such as "%PDF-1.7", so the file can
    // still be recognised as a PDF.
    damaged[damaged.find("%PDF-") + 9] = ' ';
    // The identifier of SHA-256 becomes one that nobody knows.
    std::string unknown = damaged;
    // The identifier stands in the file as hexadecimal digits. Its last byte 01 becomes 71, which
    // keeps the length. The search can go on from the same place because the changed digits no
    // longer match.
    for (std::size_t place = 0; (place = unknown.find("608648016503040201", place)) != std::string::npos;) {
        unknown[place + 16] = '7';
    }
    using Field = SignatureFieldReport;
    // An update behind the signed bytes gives "modified", a change within them "invalid", and
    // "invalid" wins when both occur. With an unknown digest nothing can be compared, so the
    // verdict is an error although a signed byte was changed.
    const struct {
        const char* what;
        std::string file;
        int verdict;
        Field::State state;
    } cases[] = {
        {"no change", file, WYN_VERIFY_VALID, Field::SIGNED},
        {"a line end appended", file + "\r\n", WYN_VERIFY_VALID, Field::SIGNED},
        {"an update that ends in LF", file + update + "\n", WYN_VERIFY_MODIFIED, Field::MODIFIED},
        {"an update that ends in CR LF", file + update + "\r\n", WYN_VERIFY_MODIFIED, Field::MODIFIED},
        {"an update without line end", file + update, WYN_VERIFY_MODIFIED, Field::MODIFIED},
        {"a signed byte changed", damaged, WYN_VERIFY_INVALID, Field::INVALID},
        {"a signed byte changed, and an update", damaged + update, WYN_VERIFY_INVALID, Field::INVALID},
        {"a signed byte changed, and an unknown digest", unknown, WYN_VERIFY_ERROR, Field::UNJUDGED},
    };
    for (const auto& [what, changed, verdict, state] : cases) {
        EXPECT_EQ(verify(changed), verdict) << what;
        EXPECT_EQ(verifyAll(changed), verdict) << what;
        std::istringstream input(changed);
        EXPECT_EQ(module.listSignatures(input, nullptr, nullptr).fields[0].state, state) << what;
        const std::string report = profile(changed);
        // The report starts with 1 for an unchanged signature and with 2 for the three other
        // states. Only the "Signed" line tells those three apart.
        EXPECT_EQ(report.substr(0, 2), state == Field::SIGNED ? "1\n" : "2\n") << what;
        EXPECT_THAT(report, HasSubstr(state == Field::SIGNED     ? "Signed = Yes.\n"
                                      : state == Field::MODIFIED ? "Signed = Yes. (modified)\n"
                                      : state == Field::UNJUDGED ? "Signed = Yes. (cannot be verified)\n"
                                                                 : "Signed = Yes. (invalid)\n"))
            << what;
    }
}

// Bytes that the signature doesn't cover must not hide between the ranges or in front of them.
TEST_F(VerifyDocuments, RefuseOtherByteRanges) {
    const std::string file = sign(plain);
    const auto [offset1, length1, offset2, length2] = rangeOf(file);
    // In this order: five bytes in front of the signature are left out, then 41 bytes behind it,
    // then the first byte of the file. The next two ranges reach past the end, by one byte and by
    // so much that offset plus length exceeds 32 bits with sign. Two have a negative number. In
    // the last one the second range starts where the first ends, so it runs into the gap that
    // holds the signature.
    const std::array<std::int64_t, 4> cases[] = {
        {offset1, length1 - 5, offset2, length2}, {offset1, length1, offset2 + 41, length2 - 41},
        {1, length1 - 1, offset2, length2},       {offset1, length1, offset2, length2 + 1},
        {offset1, length1, offset2, INT32_MAX},   {offset1, length1, -offset2, length2},
        {offset1, -length1, offset2, length2},    {offset1, length1, length1, length2},
    };
    // Calls a method of the module on a fresh stream and returns its code. A refused operation
    // must leave the output empty, so this is checked on each call.
    const auto code = [&](auto operation, const std::string& changed, auto... arguments) {
        std::istringstream input(changed);
        std::ostringstream output;
        const int result = (module.*operation)(input, output, arguments..., nullptr, nullptr);
        EXPECT_EQ(output.str(), "");
        return result;
    };
    // Writing back the same numbers must keep the signature valid. Without this check the refusals
    // below could come from the rewriting instead of the numbers.
    ASSERT_EQ(verify(withRange(file, rangeOf(file))), WYN_VERIFY_VALID);
    for (const auto& numbers : cases) {
        SCOPED_TRACE(testing::PrintToString(numbers));
        const std::string changed = withRange(file, numbers);
        EXPECT_EQ(verify(changed), WYN_VERIFY_INVALID);
        EXPECT_EQ(verifyAll(changed), WYN_VERIFY_INVALID);
        EXPECT_THAT(profile(changed), HasSubstr("(invalid)"));
        EXPECT_EQ(code(&WynModule::getTarget, changed, WYN_HASH_SHA1, -1), WYN_ERROR_TARGET);
        EXPECT_EQ(code(&WynModule::getSignData, changed, -1), WYN_ERROR_NO_SUCH_SIGNATURE);
        // code() takes further arguments by value, and a stream can't be copied. So makeEmbed() is
        // called directly.
        std::istringstream signature("x");
        std::istringstream input(changed);
        std::ostringstream output;
        EXPECT_EQ(module.makeEmbed(input, output, signature, nullptr, nullptr), WYN_ERROR_EMBED);
        EXPECT_EQ(module.addTimeStamp(input, output, WynSignInfo(), nullptr, nullptr),
                  WYN_ERROR_ADD_TIME_STAMP);
        // Both calls above share this output, so one check shows that neither of them wrote
        // anything.
        EXPECT_EQ(output.str(), "");
    }
}

TEST_F(VerifyDocuments, LookAtEverySignature) {
    // A document without signatures and one with unsigned fields give "none". Empty input is no
    // document and gives an error.
    EXPECT_EQ(verifyAll(plain), WYN_VERIFY_NONE);
    EXPECT_EQ(verifyAll(""), WYN_VERIFY_ERROR);
    EXPECT_EQ(verify(""), WYN_VERIFY_ERROR);
    const std::string fields = withFields(plain, {u"First", u"Second", u"Third", u"Fourth"});
    EXPECT_EQ(verifyAll(fields), WYN_VERIFY_NONE);
    EXPECT_EQ(verify(fields), WYN_VERIFY_NONE);

    // An unsigned field stands between the signed ones.
    SigningJob job(certificateOf(TestPki::signer()));
    // The job signs fields that already exist, chosen by job.fieldName. First and Third are
    // signed, so Second stays empty between them.
    job.settings.sigField.name.clear();
    job.fieldName = u"First";
    const std::string once = add(fields, job).bytes;
    EXPECT_EQ(verifyAll(once), WYN_VERIFY_VALID);
    job.fieldName = u"Third";
    std::string twice = add(once, job).bytes;
    // The second signature is itself an update behind the bytes that the first one covers, so the
    // first counts as modified.
    EXPECT_EQ(verifyAll(twice), WYN_VERIFY_MODIFIED);
    // This byte belongs to the second update. The bytes covered by the first signature are intact,
    // so its verdict must stay "modified" and not become "invalid".
    twice[once.size() + 5] ^= 1;
    EXPECT_EQ(verify(twice, 1), WYN_VERIFY_MODIFIED);

    // A signature that cannot even be read is noticed, too.
    for (const auto& [name, replacement] :
         {std::pair("/Contents <", "/Contenta <"), {"/Filter", "/Filtes"}}) {
        // The search starts behind the first signature, so that one stays readable. Each
        // replacement is as long as the original, which keeps all offsets. The error must win over
        // "modified", the verdict on the first signature.
        std::string broken = add(once, job).bytes;
        broken.replace(broken.find(name, once.size()), std::strlen(name), replacement);
        EXPECT_EQ(verifyAll(broken), WYN_VERIFY_ERROR) << name;
    }
}

// When a store can't be read, nobody is trusted. The verdict is then the same as for a forged signature, so
// the user also needs the reason.
TEST_F(VerifyDocuments, TellWhichStoreCantBeRead) {
    const std::string file = sign(plain), store = stores.folder.file("ROOT");
    // The reason belongs to the module and is read after each verdict, so the order of the calls
    // below matters.
    const auto reason = [this] { return WynModuleImpl::getWynModuleImplPtr(module)->getErrorReason(); };
    const auto judgeSigner = [&] {
        std::istringstream input(file);
        return module.signatureCertVerify(input, 1, WYN_VERIFY_TRUST, nullptr, nullptr);
    };
    EXPECT_EQ(verifyAll(file, WYN_VERIFY_TRUST), WYN_VERIFY_VALID);
    EXPECT_EQ(reason(), "");
    // A store that doesn't exist counts as empty. The signer then has no chain, but nothing failed
    // to be read, so there is no reason to report.
    std::filesystem::remove_all(store);
    EXPECT_EQ(verifyAll(file, WYN_VERIFY_TRUST), WYN_VERIFY_INVALID);
    EXPECT_EQ(judgeSigner(), WYN_CERT_NO_CHAIN);
    EXPECT_EQ(reason(), "");
    // A plain file now stands where the folder was. The verdict is the same as for the missing
    // store, but the reason must name the path.
    writeFile(store, "no folder");
    EXPECT_EQ(verifyAll(file, WYN_VERIFY_TRUST), WYN_VERIFY_INVALID);
    EXPECT_THAT(reason(), HasSubstr(store));
    EXPECT_EQ(judgeSigner(), WYN_CERT_NO_CHAIN);
    EXPECT_THAT(reason(), HasSubstr(store));
    std::istringstream input(file);
    // The examination as a whole succeeds even though a store can't be read, so its code alone
    // doesn't reveal the problem.
    EXPECT_EQ(module.examine(input, WYN_VERIFY_TRUST, nullptr, nullptr).code, WYN_SUCCESS);
    EXPECT_THAT(reason(), HasSubstr(store));
}

TEST_F(VerifyDocuments, KeepRevocationListsAlsoBeforeSettingsAreLoaded) {
    const TemporaryFolder home;
    // The configuration path lies in a new, empty folder, so no settings of the user can influence
    // the test. The folder is declared first and therefore outlives the variable.
    const EnvironmentVariable config("XDG_CONFIG_HOME", home.file("config"));
    // Answers every request with a list that revokes nobody, so the certificate stays valid and
    // only the number of requests varies.
    LocalHttpServer server(
        [](const auto&) { return LocalHttpServer::Reply{.body = makeCrl(TestPki::intermediate(), {})}; });
    const std::string file =
        sign(plain, u"Signature",
             issueCertificate({.subject = {{"CN", "Listed"}},
                               .issuer = &TestPki::intermediate(),
                               .extensions = {{"crlDistributionPoints", "URI:" + server.address()}}}));
    constexpr unsigned checked = WYN_VERIFY_CRL | WYN_VERIFY_TRUST;
    // The numbers are running totals. Without the cache flag the list is fetched each time, giving
    // 1 and 2. The first call with the flag still has to fetch it, giving 3, and the second one
    // uses the kept list, so the total stays at 3.
    for (const auto& [flags, requests] : {std::pair(checked, 1u),
                                          {checked, 2u},
                                          {checked | WYN_VERIFY_CACHE, 3u},
                                          {checked | WYN_VERIFY_CACHE, 3u}}) {
        EXPECT_EQ(verifyAll(file, flags), WYN_VERIFY_VALID);
        EXPECT_EQ(server.requests().size(), requests);
    }
}

// A certificate that has run out may have been revoked before.
TEST_F(VerifyDocuments, AskWhetherACertificateWasRevokedBeforeItRanOut) {
    std::string list;
    // The server sees the current content of the list because it is captured by reference. An
    // empty list stands for a server that doesn't have one.
    LocalHttpServer server([&](const auto&) {
        return LocalHttpServer::Reply{.status = list.empty() ? 404 : 200, .body = list};
    });
    // The certificate ran out ten minutes ago. The revocation an hour ago in the cases below thus
    // lies 50 minutes before its end.
    const TestIdentity signer =
        issueCertificate({.subject = {{"CN", "Run out"}},
                          .issuer = &TestPki::intermediate(),
                          .extensions = {{"crlDistributionPoints", "URI:" + server.address()}},
                          .notAfter = in(-10)});
    const std::string file = sign(plain, u"Signature", signer);
    const auto listOf = [&](std::vector<TestRevocation> revoked) {
        return makeCrl({.issuer = &TestPki::intermediate(), .revoked = std::move(revoked)});
    };
    constexpr unsigned asking = WYN_VERIFY_CRL | WYN_VERIFY_TRUST;
    // substr(2) drops the century, so 20300102030405Z becomes 300102030405Z, with a year of two
    // digits. A revocation wins over the date. A list without the certificate proves nothing once
    // it has run out, so the date remains the verdict, as it does without an answer. Without the
    // CRL flag the server must not be asked at all.
    const struct {
        const char* name;
        std::string list;
        unsigned flags;
        WynCertResult verdict;
        std::size_t requests;
    } cases[] = {
        {"revoked", listOf({{&signer, in(-60).substr(2)}}), asking, WYN_CERT_REVOKED_CRL, 1},
        {"revoked, also by date", listOf({{&signer, in(-60).substr(2)}}), asking | WYN_VERIFY_DATE,
         WYN_CERT_REVOKED_CRL, 1},
        {"dropped from the list", listOf({}), asking, WYN_CERT_DATE, 1},
        {"no answer", "", asking, WYN_CERT_DATE, 1},
        {"nobody wants to know", listOf({{&signer, in(-60).substr(2)}}), WYN_VERIFY_TRUST, WYN_CERT_DATE, 0},
    };
    for (const auto& row : cases) {
        list = row.list;
        // The server counts the requests of all cases together, so only the difference belongs to
        // this one.
        const std::size_t before = server.requests().size();
        std::istringstream input(file);
        EXPECT_EQ(module.signatureCertVerify(input, 1, row.flags, nullptr, nullptr), row.verdict) << row.name;
        EXPECT_EQ(server.requests().size() - before, row.requests) << row.name;
    }
}

// Nobody may call a signer untrusted because the program couldn't open the file with the trusted roots.
TEST_F(VerifyDocuments, JudgeNoSignerWithTooManyFilesOpen) {
#ifdef __SANITIZE_ADDRESS__
    GTEST_SKIP() << "the sanitizer needs pipes to look at memory";
#endif
    // Signing comes before the limit is lowered, since it may need files itself.
    const std::string file = sign(plain);
    const auto verdict = [&] {
        std::istringstream input(file);
        return module.signatureCertVerify(input, 1, WYN_VERIFY_TRUST, nullptr, nullptr);
    };
    rlimit limit{};
    getrlimit(RLIMIT_NOFILE, &limit);
    // The hard limit stays as it is. Only then may a process without privileges raise its soft
    // limit again.
    const rlimit none{0, limit.rlim_max};
    setrlimit(RLIMIT_NOFILE, &none);
    // The verdict is stored and compared later, because the limit must be restored before a failed
    // expectation may need to open a file.
    const WynCertResult withoutFiles = verdict();
    setrlimit(RLIMIT_NOFILE, &limit);
    EXPECT_EQ(withoutFiles, WYN_CERT_ERROR);
    // The same call must succeed now, so the failure to open the roots must not be remembered.
    EXPECT_EQ(verdict(), WYN_CERT_VALID);
}

TEST_F(VerifyDocuments, JudgeAtTheSigningTime) {
    SigningJob job{WynCertInfo()};
    // makeDigSig() only leaves room for a signature, but lets the caller choose the signing time. Here it
    // doesn't matter that the signature is still empty.
    const auto resultAt = [&](const std::string& time) {
        // Two results are told apart here. "No signing time" means that the time was refused. "No
        // certificate" means that the time was accepted and the check went on to the empty
        // signature.
        std::istringstream input(plain);
        std::ostringstream output;
        // The time consists of ASCII characters, so each can be widened to UTF-16 on its own.
        const WynWString signingTime = std::u16string(time.begin(), time.end()).c_str();
        EXPECT_EQ(module.makeDigSig(input, output, job.output, true, job.fieldName, job.settings,
                                    job.certificate, WYN_DATA_CADES, &signingTime),
                  0);
        std::istringstream file(output.str());
        return module.signatureCertVerify(file, 1, WYN_VERIFY_DATE, nullptr, nullptr);
    };
    EXPECT_EQ(resultAt("29990101000000Z"), WYN_CERT_NO_SIGNING_TIME);
    EXPECT_EQ(resultAt("20200101000000Z"), WYN_CERT_NO_CERTIFICATE);
    // The signing time may be an hour ahead, because somebody may have set a clock to summer time too early.
    EXPECT_EQ(resultAt(in(60)), WYN_CERT_NO_CERTIFICATE);
    // The clock moves on between in() and the check, so 60 minutes can only shrink and stay within
    // the hour. The ten minutes above it leave room for a slow run.
    EXPECT_EQ(resultAt(in(70)), WYN_CERT_NO_SIGNING_TIME);
}

// Compares our verdicts on other people's files with those of pdfsig.
TEST_F(VerifyDocuments, AgreeWithAnotherReader) {
    const std::string corpus = QUILLMARK_CORPUS;
    std::ifstream table(corpus + "/expected.tsv");
    if (!table) {
        GTEST_SKIP() << "no corpus";
    }
    // The files on which our verdicts differ. Each digit is our verdict on one signature, in the order of
    // signing.
    const std::map<std::string, std::string> differences = {
        // Only 40 bytes of this file are signed, so we refuse the signature.
        {"signed-coverage-anomalies-weird-byterange.pdf", "2"},
        // pdfsig can't read the signature in this encrypted file, but openssl finds it valid.
        {"pdfjs-issue17069.pdf", "4"},
        // The second signature is a time stamp, for which verify() returns 0.
        {"signed-pades-lta-dss-indirect-arrs-test-2.pdf", "505"},
        // The signature names its signer by a key identifier, and pdfsig doesn't find this signer.
        {"signed-sig-with-ski-sid.pdf", "4"},
        // The second signature in each of these files has an Ed25519 key, which pdfsig doesn't know.
        {"signed-extensions-direct.pdf", "54"},
        {"signed-extensions-indirect.pdf", "54"},
        {"signed-extensions-indirect-not-all-paths.pdf", "54"},
        {"signed-extensions-update-direct.pdf", "54"},
    };
    std::string line;
    while (std::getline(table, line)) {
        std::istringstream columns(line);
        std::string name, signatures;
        // Each of the seven columns after the name overwrites the one before, so the last one read
        // remains.
        for (int column = 0; column < 7; ++column) {
            std::getline(columns, column == 0 ? name : signatures, '\t');
        }
        // A dash stands for a file without signatures, and the word is the heading of the column.
        if (signatures == "-" || signatures == "signatures") {
            continue;
        }
        std::string expected, found;
        std::istringstream verdicts(signatures);
        for (std::string verdict; std::getline(verdicts, verdict, ',');) {
            expected += verdict == "Signature is Valid." ? 'v' : '2';
        }
        const std::string file = readFile(corpus + "/" + name);
        std::istringstream input(file);
        // The document's versions are verified from 1 upwards, which gives one digit for each. If
        // the count is wrong, the two texts differ in length and the comparison fails.
        const int count = module.getDocVersion(input, nullptr, nullptr);
        for (int version = 1; version <= count; ++version) {
            found += std::to_string(verify(file, version));
        }
        if (const auto difference = differences.find(name); difference != differences.end()) {
            // A listed file must give exactly these digits. Its entry has to be changed even when
            // our verdict comes to agree with pdfsig.
            EXPECT_EQ(found, difference->second) << name;
        } else {
            // The table has just two outcomes, so 4 and 5 both count as valid: "54" becomes "vv".
            // Other digits stay as they are, and of these only 2 can match.
            std::ranges::replace_if(
                found, [](char c) { return c == '4' || c == '5'; }, 'v');
            EXPECT_EQ(found, expected) << name;
        }
    }
}
