/*
 * Checks how a PDFCert judges revocation, with real exchanges against servers on this machine:
 * lists over HTTP, lists in LDAP directories, and OCSP responders. A test starts a server, issues
 * a certificate whose extensions carry the server's address, sets what the server sends, and
 * compares the result of check() with an expected Verdict. So the server has to exist before the
 * certificate that names it. ListServer and Responder read their fields at the time of a request,
 * which lets one certificate meet many answers in a row. Between two checks, results pass on
 * through a cache folder or a living CertificateEffort, so the order of the checks matters
 * wherever a test uses one of these.
 */
#include <gmock/gmock.h>
#include <netinet/in.h>
#include <openssl/ocsp.h>
#include <openssl/pem.h>
#include <poll.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <unistd.h>

#include <chrono>
#include <filesystem>
#include <list>
#include <sstream>
#include <thread>

#include "digsign/certificates/PDFCert.h"
#include "digsign/certificates/loadedCertificate.h"
#include "digsign/http/httpLimits.h"
#include "digsign/trust/certificateEffort.h"
#include "pdfbase/security/pkcsio.h"
#include "platform/digest.h"
#include "platform/hexText.h"
#include "platform/keystore/keyStore.h"
#include "support/directoryServer.h"
#include "support/faults.h"
#include "support/localHttpServer.h"
#include "support/peakOfMemory.h"
#include "support/runTool.h"
#include "support/testPki.h"
#include "support/texts.h"
#include "support/userStores.h"

using namespace std::chrono_literals;
using PDF_DigSign::PDFCert;
using testing::ElementsAre;
using Reply = LocalHttpServer::Reply;

namespace {

// Makes a certificate below the intermediate authority unless a test names another issuer. The
// subject is the same each time. That does no harm, because revocation lists and OCSP requests
// identify a certificate by its issuer and serial number, not by its subject.
TestIdentity issueWith(const std::vector<TestExtension>& extensions,
                       const TestIdentity& issuer = TestPki::intermediate()) {
    return issueCertificate({.subject = {{"CN", "Checked"}}, .issuer = &issuer, .extensions = extensions});
}

// The text is in OpenSSL's notation for extension values. It can hold several entries with commas
// between them, such as "URI:a,URI:b", or a whole encoded extension behind "DER:".
TestExtension lists(const std::string& addresses) {
    return {"crlDistributionPoints", addresses};
}

// Holds the arguments of one check, with defaults for an ordinary one. The tests fill it with
// designated initializers, which C++ accepts only in the order of declaration. So a field that
// moves breaks calls such as {.date = ..., .cacheFolder = ...}.
struct Check {
    const char* date = nullptr;
    const char* cacheFolder = nullptr;
    const char* directoryServers = nullptr;
    // The tests use two values besides 0. With 1, lists in directories aren't fetched. With 4, the
    // check asks the server even when the folder holds a list that is still fresh.
    int fetchFlags = 0;
    int ocspNoNonce = 0;
    // Null stands for a check without the issuer's certificate. Otherwise this is only a pointer,
    // so the identity has to live until check() returns.
    const TestIdentity* issuer = &TestPki::intermediate();
};

// Joins the two results of a check, because either alone says too little: a good result may come
// from a list, from a responder, or from there being nothing to ask. The stream operator lets a
// failed expectation print both parts.
struct Verdict {
    bool isGood;
    int source;
    bool operator==(const Verdict&) const = default;
    friend std::ostream& operator<<(std::ostream& out, const Verdict& verdict) {
        return out << verdict.isGood << " by " << verdict.source;
    }
};
// The number tells what decided: 1 is a list, 2 a responder, and 3 means that no usable
// information was found, which counts as not good. Two tests also expect {true, 0}, for a
// certificate that names no source at all.
constexpr Verdict goodByList{true, 1}, revokedByList{false, 1}, goodByOcsp{true, 2}, revokedByOcsp{false, 2},
    notChecked{false, 3};

// Loads both certificates anew for each call, so nothing that an earlier check left in a PDFCert
// can influence the next one. A test that wants earlier results to count has to use a cache folder
// or a CertificateEffort.
Verdict check(const TestIdentity& identity, const Check& with = {}) {
    PDFCert certificate = load(identity);
    PDFCert issuer = with.issuer ? load(*with.issuer) : PDFCert();
    const bool isGood =
        certificate.checkCRL(with.date, with.cacheFolder, with.directoryServers,
                             with.issuer ? &issuer : nullptr, nullptr, with.fetchFlags, with.ocspNoNonce);
    // The source is read after checkCRL() has run, since it describes how that call came to its
    // result.
    return {isGood, certificate.getValid()};
}

// Returns the addresses that a certificate gives for its lists, as PDFCert presents them. This
// also shows what becomes of a distribution point that has only a directory name.
std::vector<std::string> listAddresses(const TestIdentity& identity) {
    std::vector<std::string> addresses;
    for (const char* address : load(identity).getCrlUrl()) {
        // The strings belong to the caller and are released with free(). So the copy has to be
        // made first, and the const has to be cast away because free() takes a plain pointer.
        addresses.emplace_back(address);
        std::free(const_cast<char*>(address));
    }
    return addresses;
}

// Makes the waiting times short for one test. The limits are shared by the whole process, so the
// object changes them in place and puts the old values back at its end.
struct ShortLimits {
    PDF_DigSign::ServerLimits& limits = PDF_DigSign::serverLimits();
    // Members are initialized in the order of declaration. So this copy is made after the
    // reference is bound and before the constructor's body changes the limits. With another order,
    // the old values would be lost.
    const PDF_DigSign::ServerLimits old = limits;
    ShortLimits() {
        // The three times differ so that tests can tell them apart. A server that sends a byte
        // every 50 ms never reaches the idle limit of 300 ms, but runs into the limit of 900 ms
        // for the whole transfer.
        limits.list = {.connect = 300ms, .idle = 300ms, .whole = 900ms, .bodyBytes = 100000};
        // This time is shared by all servers that are asked, while the limits above are for one
        // transfer. It has room for three transfers that use up their 900 ms each.
        limits.revocation = 3000ms;
    }
    // Without this, the tests that run later in the same process would fail on a slow machine.
    ~ShortLimits() { limits = old; }
};

// A server that answers every request with what `content` holds at the time.
struct ListServer {
    // Declared before the server, so it exists before the first request and is destroyed after the
    // server has ended. Tests assign to it between checks, and the next request gets the new
    // reply.
    Reply content;
    // The handler keeps `this`, so a ListServer must stay where it was made. The tests create it
    // in place. Where one needs many, they are in a std::list, whose elements don't move.
    LocalHttpServer server{[this](const auto&) { return content; }};
    // The prefix makes the result fit lists(). Several points can be joined with commas. The path
    // distinguishes addresses on one server, and each of them is answered with the same content.
    std::string point(const std::string& path = "/list") const { return "URI:" + server.address(path); }
};

// Makes a list of the intermediate authority, which is also the default issuer of issueWith(). So
// such a list is usable for those certificates unless the extensions or signedAgain() spoil it.
std::string caList(std::vector<TestRevocation> revoked, std::vector<TestExtension> extensions = {}) {
    return makeCrl({.issuer = &TestPki::intermediate(), .revoked = revoked, .extensions = extensions});
}

// Gives an existing list another time of issue and signs it again with the chosen digest.
// `madeAfter` counts seconds from now, so -3600 means an hour ago. The end of the list stays as it
// was. The key is that of the intermediate authority, so only its lists come out with a valid
// signature.
std::string signedAgain(const std::string& der, const EVP_MD* digest, long madeAfter) {
    using namespace quillmark;
    // d2i_X509_CRL() moves the pointer that it is given, so it gets a variable of its own.
    const auto* start = reinterpret_cast<const unsigned char*>(der.data());
    const X509CrlOwner list(d2i_X509_CRL(nullptr, &start, static_cast<long>(der.size())));
    const CryptoOwner<ASN1_TIME, ASN1_TIME_free> time(X509_gmtime_adj(nullptr, madeAfter));
    // The time has to be set before signing, because the signature covers it. The call copies the
    // time, so `time` still frees its own.
    X509_CRL_set1_lastUpdate(list.get(), time.get());
    X509_CRL_sign(list.get(), TestPki::intermediate().key.get(), digest);
    // With a null pointer, i2d_X509_CRL() allocates the buffer itself. It has to go back through
    // OPENSSL_free() once the bytes are copied.
    unsigned char* encoded = nullptr;
    const int length = i2d_X509_CRL(list.get(), &encoded);
    const std::string result(reinterpret_cast<char*>(encoded), static_cast<std::size_t>(length));
    OPENSSL_free(encoded);
    return result;
}

// Wraps an encoded list in the PEM text form. Authorities publish both forms, and the cases "as
// text" show that a check reads this one, too, even with a line of other text in front.
std::string inPem(const std::string& list) {
    std::ostringstream text;
    PDF_Base::PKCSIO::writePem(text, PEM_STRING_X509_CRL, nullptr,
                               reinterpret_cast<const unsigned char*>(list.data()),
                               static_cast<long>(list.size()));
    return text.str();
}

// Returns the extension of a certificate whose revocation lists are in a directory. The extension gives no
// address, but only the name of an entry in the directory: the subject of `named`.
TestExtension directoryPoint(const TestIdentity& named) {
    // Each part built below is handed over to the one that contains it: the name to its stack, the
    // stack to the point, and the point to this list. So this one owner frees them all.
    const quillmark::CryptoOwner<CRL_DIST_POINTS, CRL_DIST_POINTS_free> points(sk_DIST_POINT_new_null());
    DIST_POINT* point = DIST_POINT_new();
    sk_DIST_POINT_push(points.get(), point);
    point->distpoint = DIST_POINT_NAME_new();
    // Type 0 stands for a full name, and 1 for one that is relative to the issuer of the list. The
    // type has to fit the member of the union that is filled next.
    point->distpoint->type = 0;
    point->distpoint->name.fullname = sk_GENERAL_NAME_new_null();
    GENERAL_NAME* name = GENERAL_NAME_new();
    // The call takes over the name that it gets. So it needs a copy, or the name would be freed
    // here and again with the certificate.
    GENERAL_NAME_set0_value(name, GEN_DIRNAME, X509_NAME_dup(X509_get_subject_name(named.certificate.get())));
    sk_GENERAL_NAME_push(point->distpoint->name.fullname, name);
    unsigned char* encoded = nullptr;
    const int length = i2d_CRL_DIST_POINTS(points.get(), &encoded);
    const std::string digits =
        quillmark::hexText({encoded, static_cast<std::size_t>(length)}, quillmark::HexCase::upper);
    OPENSSL_free(encoded);
    // Behind "DER:", OpenSSL takes the digits as the finished value of the extension. That is how
    // a point gets in here without being described in text.
    return {"crlDistributionPoints", "DER:" + digits};
}

// Returns the name under which a list is kept in the cache folder: the SHA-1 digest of its address
// as 40 capital hex digits, and ".crl". The address goes in without the "URI:" in front. Tests use
// this name to age, read or replace the kept file.
std::string sha1Name(const std::string& text) {
    const auto digest =
        quillmark::digestOf(EVP_sha1(), {reinterpret_cast<const unsigned char*>(text.data()), text.size()});
    return quillmark::hexText(digest, quillmark::HexCase::upper) + ".crl";
}

// An OCSP responder that can be dishonest.
struct Responder {
    // A responder says the same about any certificate that it is asked about. It looks nothing up,
    // so a test sets the status before each check.
    int status = V_OCSP_CERTSTATUS_GOOD;
    // Only a pointer, so a signer that a test makes itself has to live until the check is over.
    const TestIdentity* signer = &TestPki::ocspSigner();
    bool sendsNonce = true, sendsCertificate = true, refusesNonce = false;
    long madeBefore = 0;        // how many seconds old the data in the answer are
    long validFor = 24 * 3600;  // for how many seconds they are valid; 0 leaves nextUpdate out
    long revokedBefore = 0;     // how many seconds before that a certificate was revoked
    // Goes into the answer only when the status is "revoked", and so does the time of the
    // revocation.
    int reason = OCSP_REVOKED_STATUS_UNSPECIFIED;
    const EVP_MD* digest = EVP_sha256();
    std::string replayed{};  // if not empty, this is sent in place of a new answer
    // Keeps what was sent last. A test can copy it to `replayed` and so send a real, correctly
    // signed answer a second time.
    std::string last{};

    // The server is the last member, so the fields above are ready before it takes a request and
    // outlive it. As in ListServer, the handler keeps `this`, so the object must not move.
    LocalHttpServer server{[this](const LocalHttpServer::Request& request) {
        last = replayed.empty() ? answer(request.body) : replayed;
        return Reply{.body = last};
    }};

    // Builds a signed answer to a request from the fields of this object. All times count from the
    // moment of the request, so a field such as `madeBefore` means the same however long the test
    // has been running.
    std::string answer(const std::string& request) const {
        using namespace quillmark;
        using Time = CryptoOwner<ASN1_TIME, ASN1_TIME_free>;
        const auto* start = reinterpret_cast<const unsigned char*>(request.data());
        const CryptoOwner<OCSP_REQUEST, OCSP_REQUEST_free> parsed(
            d2i_OCSP_REQUEST(nullptr, &start, static_cast<long>(request.size())));
        // Any extension in the request is taken for the nonce. When the check then asks again
        // without one, the request passes here and gets a normal answer.
        if (refusesNonce && OCSP_REQUEST_get_ext_count(parsed.get()) > 0) {
            // These five bytes contain no zero, so the string is made with its full length.
            return "\x30\x03\x0A\x01\x06";  // the error "unauthorized"
        }
        const CryptoOwner<OCSP_BASICRESP, OCSP_BASICRESP_free> basic(OCSP_BASICRESP_new());
        const Time made(X509_gmtime_adj(nullptr, -madeBefore));
        // The revocation lies `revokedBefore` seconds before the data, not before now. With data
        // 30 days old and the default of 0, the certificate was revoked 30 days ago.
        const Time revoked(X509_gmtime_adj(nullptr, -madeBefore - revokedBefore));
        // The end also counts from the time of the data. With `madeBefore` at two hours and
        // `validFor` at one hour, the answer ran out an hour ago.
        const Time next(validFor ? X509_gmtime_adj(nullptr, validFor - madeBefore) : nullptr);
        // The identification of the certificate is copied from the first entry of the request, so
        // the answer matches the question. Further entries would get no answer.
        OCSP_basic_add1_status(basic.get(), OCSP_onereq_get0_id(OCSP_request_onereq_get0(parsed.get(), 0)),
                               status, reason, revoked.get(), made.get(), next.get());
        if (sendsNonce) {
            // Copies nothing if the request has no nonce, so this also works when the check leaves
            // it out.
            OCSP_copy_nonce(basic.get(), parsed.get());
        }
        // Signs last, because the signature covers the status and the nonce. OpenSSL also enters
        // the current time as the time of the answer here. So an answer about old data looks new
        // itself, and only the times in its status show the age.
        OCSP_basic_sign(basic.get(), signer->certificate.get(), signer->key.get(), digest, nullptr,
                        sendsCertificate ? 0 : OCSP_NOCERTS);
        const CryptoOwner<OCSP_RESPONSE, OCSP_RESPONSE_free> response(
            OCSP_response_create(OCSP_RESPONSE_STATUS_SUCCESSFUL, basic.get()));
        unsigned char* encoded = nullptr;
        const int length = i2d_OCSP_RESPONSE(response.get(), &encoded);
        const std::string result(reinterpret_cast<char*>(encoded), static_cast<std::size_t>(length));
        OPENSSL_free(encoded);
        return result;
    }

    // The address is fixed once the server runs, so the responder has to be made before the
    // certificate that names it.
    TestExtension access() const { return {"authorityInfoAccess", "OCSP;URI:" + server.address("/ocsp")}; }
};

}  // namespace

// Judges one certificate by many lists from the same address. Neither a cache folder nor a
// CertificateEffort is used, so every check fetches the list that was set just before it.
TEST(Revocation, ListsAreJudged) {
    ListServer server;
    const TestIdentity identity = issueWith({lists(server.point())});
    // Has the key of the intermediate authority but another name. Its list has a signature that
    // fits the issuer's key, and must still be refused because the name doesn't.
    const TestIdentity namesake =
        issueCertificate({.subject = {{"CN", "Other name"}}, .storedKey = "intermediate"});
    // Describes what a list is about. The extension is critical, so a check that can't apply the
    // limits must not use the list.
    const auto scope = [](const std::string& value) {
        return caList({}, {{"issuingDistributionPoint", "critical," + value}});
    };
    constexpr long day = 24 * 3600;
    // Two days ahead, which is more than a clock that is a little wrong could explain.
    const std::string later = signedAgain(caList({}), EVP_sha256(), 2 * day);
    const std::string endless = makeCrl({.issuer = &TestPki::intermediate(), .days = 0});
    // An entry with an unreadable date counts as revoked, even when the check has a date: in
    // doubt, the certificate isn't good. A list that states no end counts when it is 30 days old,
    // but no longer at 32 days.
    const struct {
        const char* what;
        std::string list;
        Verdict verdict;
        // Without a date, an entry counts whatever its own date is, even one in 2049. With a date,
        // it counts unless it is later. The entry of midnight on 1 June 2025 doesn't matter for
        // 20250531235959, one second earlier. It does for 20250601090000+0900, which is the same
        // midnight in UTC.
        const char* date = nullptr;
    } cases[] = {
        {"not listed", caList({{&TestPki::signer(), "200101000000Z"}}), goodByList},
        {"listed", caList({{&TestPki::signer(), "200101000000Z"}, {&identity, "200101000000Z"}}),
         revokedByList},
        {"listed from 2049 on", caList({{&identity, "490101000000Z"}}), revokedByList},
        {"listed after the date", caList({{&identity, "250601000000Z"}}), goodByList, "20250531235959"},
        {"listed at the date", caList({{&identity, "250601000000Z"}}), revokedByList, "20250601090000+0900"},
        {"listed with an invalid date", caList({{&identity, "soon"}}), revokedByList, "20250601000000"},
        {"outdated", makeCrl(TestPki::intermediate(), {}, -1), notChecked},
        {"outdated now, made after the date", makeCrl(TestPki::intermediate(), {}, -1), notChecked,
         "20250601000000"},
        {"not valid yet", later, notChecked},
        {"without an end, 30 days old", signedAgain(endless, EVP_sha256(), -30 * day), goodByList},
        {"without an end, 32 days old", signedAgain(endless, EVP_sha256(), -32 * day), notChecked},
        {"as text", "List of 2026\n" + inPem(caList({})), goodByList},
        {"as text, listed", inPem(caList({{&identity, "200101000000Z"}})), revokedByList},
        {"as text, of another issuer", inPem(makeCrl(TestPki::root(), {})), notChecked},
        {"signed with MD5", signedAgain(caList({}), EVP_md5(), -3600), notChecked},
        {"of another issuer", makeCrl(TestPki::root(), {}), notChecked},
        {"of another name with the same key", makeCrl(namesake, {}), notChecked},
        {"only changes since another list", caList({}, {{"2.5.29.27", "critical,DER:020101"}}), notChecked},
        {"with an unknown critical extension", caList({}, {{"1.2.3.4", "critical,DER:020101"}}), notChecked},
        {"about several issuers", scope("indirectCRL:TRUE"), goodByList},
        {"only about revocations for certain reasons", scope("onlysomereasons:keyCompromise"), notChecked},
        {"only about authorities", scope("onlyCA:TRUE"), notChecked},
        {"only about attribute certificates", scope("onlyAA:TRUE"), notChecked},
        {"only about users", scope("onlyuser:TRUE"), goodByList},
        {"states the address that it comes from", scope("fullname:" + server.point()), goodByList},
        {"states another address", scope("fullname:URI:http://127.0.0.1/"), notChecked},
        {"no list", "<html>", notChecked},
        {"nothing", "", notChecked},
    };
    // The names are bound by position, so they have to follow the order of the fields in the
    // struct.
    for (const auto& [what, list, verdict, date] : cases) {
        server.content = {.body = list};
        EXPECT_EQ(check(identity, {.date = date}), verdict) << what;
    }

    server.content = {.body = caList({})};
    // Without the issuer's certificate, nobody can tell whether the signature of the list is
    // right. So even a sound, empty list proves nothing.
    EXPECT_EQ(check(identity, {.issuer = nullptr}), notChecked);
    EXPECT_EQ(check(identity, {.issuer = &TestPki::root()}), notChecked);  // the root hasn't issued it
    // This authority may not sign lists, so its list doesn't count.
    const TestIdentity silent = issueCertificate(
        {.subject = {{"CN", "No lists"}},
         .extensions = {{"basicConstraints", "critical,CA:TRUE"}, {"keyUsage", "keyCertSign"}}});
    // The list is correctly signed, and the certificate is really issued by this authority. Only
    // the usage "cRLSign" is lacking.
    server.content = {.body = makeCrl(silent, {})};
    EXPECT_EQ(check(issueWith({lists(server.point())}, silent), {.issuer = &silent}), notChecked);
    // The user's key may sign certificates, but that alone makes him no authority. So a list that is only
    // about authorities says nothing about him.
    const TestIdentity user = issueWith({{"keyUsage", "keyCertSign"}, lists(server.point())});
    server.content = {.body = scope("onlyCA:TRUE")};
    EXPECT_EQ(check(user), notChecked);
    server.content = {.body = caList({})};
    // Now the certificate is an authority. A list without limits covers it, but one that is only
    // about users doesn't. This is the reverse of the case of `user`.
    const TestIdentity authority = issueWith({{"basicConstraints", "CA:TRUE"}, lists(server.point())});
    EXPECT_EQ(check(authority), goodByList);
    server.content = {.body = scope("onlyuser:TRUE")};
    EXPECT_EQ(check(authority), notChecked);
}

// A list may be about certificates of several issuers. An entry can name the issuer of its certificate.
// Without a name, the issuer is that of the entry before. For the first entry, it is the list's issuer.
TEST(Revocation, ListsMayBeForSeveralIssuers) {
    ListServer server;
    // The serial numbers are fixed because an entry names a certificate by number and issuer. The
    // tests can then pair a number with an issuer that never used it.
    const auto numbered = [&](const char* serial) {
        return issueCertificate({.subject = {{"CN", "Numbered"}},
                                 .issuer = &TestPki::intermediate(),
                                 .extensions = {lists(server.point())},
                                 .serial = serial});
    };
    const TestIdentity first = numbered("01"), second = numbered("02"), checked = numbered("03");
    const char* const date = "200101000000Z";
    // The last field names the issuer of the entry's certificate. `its` has none, so its meaning
    // depends on the entries in front of it.
    const TestRevocation ofOther{&first, date, -1, &TestPki::root()},
        ofIssuer{&second, date, -1, &TestPki::intermediate()}, its{&checked, date};
    // Behind `ofOther`, the entry `its` is about number 03 of the root, so the checked certificate
    // stays good. When `ofIssuer` stands between them, the issuer is the intermediate authority
    // again, and `its` hits the checked certificate. In a list that isn't for several issuers, the
    // names have no effect and number 03 is revoked at once.
    const struct {
        const char* what;
        std::vector<TestRevocation> revoked;
        Verdict verdict;
        const char* isForSeveral = "TRUE";
    } cases[] = {{"the first entry", {its}, revokedByList},
                 {"behind an entry that names another issuer", {ofOther, its}, goodByList},
                 {"behind an entry that names the list's issuer", {ofOther, ofIssuer, its}, revokedByList},
                 {"in a list for one issuer, names don't count", {ofOther, its}, revokedByList, "FALSE"}};
    for (const auto& [what, revoked, verdict, isForSeveral] : cases) {
        const std::string scope = "fullname:" + server.point() + ",indirectCRL:" + isForSeveral;
        server.content = {.body = caList(revoked, {{"issuingDistributionPoint", "critical," + scope}})};
        EXPECT_EQ(check(checked), verdict) << what;
    }
}

// A delta list holds only the changes since a complete list. The complete list names the address
// of the delta list here, and in the last part the certificate does.
TEST(Revocation, DeltaListsCount) {
    ListServer complete, changes;
    const TestExtension named = {"freshestCRL", changes.point()};
    const TestIdentity identity = issueWith({lists(complete.point())});
    // The number is two hex digits that become an integer of one byte. Here it is the number of
    // this list, and in deltaTo() the number of the complete list from which the changes count.
    const auto listWith = [&](const std::string& number, std::vector<TestRevocation> revoked) {
        return caList(revoked, {named, {"2.5.29.20", "DER:0201" + number}});
    };
    // The list is a minute old by default. Its age matters, because changes that are older than
    // the complete list are already in it or have been undone since.
    const auto deltaTo = [](const std::string& number, std::vector<TestRevocation> revoked,
                            long madeAfter = -60) {
        return signedAgain(caList(revoked, {{"2.5.29.27", "critical,DER:0201" + number}}), EVP_sha256(),
                           madeAfter);
    };
    const TestRevocation revocation{&identity, "250601000000Z"};
    // Only a usable delta list can change the result of the complete list. One that is too old,
    // comes from another issuer or can't be had leaves it at "good". An entry that takes the
    // certificate off the list again means that it isn't revoked.
    const struct {
        const char* what;
        std::string delta;
        Verdict verdict;
        const char* date = nullptr;
    } cases[] = {
        {"not listed", deltaTo("01", {}), goodByList},
        {"listed", deltaTo("01", {revocation}), revokedByList},
        {"listed after the date", deltaTo("01", {revocation}), goodByList, "20250101000000Z"},
        {"no longer suspended", deltaTo("01", {{&identity, "250601000000Z", CRL_REASON_REMOVE_FROM_CRL}}),
         goodByList},
        {"older than the complete list", deltaTo("01", {revocation}, -9 * 24 * 3600), goodByList},
        {"of another issuer", makeCrl(TestPki::root(), {&identity}), goodByList},
        {"missing", "", goodByList},
    };
    // The complete list is number 01 and revokes nobody, so a revocation in the cases below can
    // only come from the delta list.
    complete.content = {.body = listWith("01", {})};
    for (const auto& [what, delta, verdict, date] : cases) {
        changes.content = {.body = delta};
        EXPECT_EQ(check(identity, {.date = date}), verdict) << what;
    }

    // The revocation has moved into a new complete list, while the cache still has the old one.
    const TemporaryFolder folder;
    // Puts list 01 into the folder, so that the next check finds a kept list that is still fresh.
    EXPECT_EQ(check(identity, {.cacheFolder = folder.path().c_str()}), goodByList);
    complete.content = {.body = listWith("02", {revocation})};
    // These changes count from list 02, so they no longer mention the revocation. Together with
    // the kept list 01, they would give "good". The check has to notice that 01 is older than
    // their base and fetch the complete list again.
    changes.content = {.body = deltaTo("02", {})};
    EXPECT_EQ(check(identity, {.cacheFolder = folder.path().c_str()}), revokedByList);

    // This certificate names the delta list itself, and the complete list says nothing about one.
    const TestIdentity namesIt = issueWith({lists(complete.point()), named});
    complete.content = {.body = caList({})};
    changes.content = {.body = deltaTo("01", {{&namesIt, "250601000000Z"}})};
    EXPECT_EQ(check(namesIt), revokedByList);
}

TEST(Revocation, TheNextAddressIsTried) {
    // The first server sends a list of the root, which isn't the issuer. A list that can be loaded
    // but not used must not end the search.
    ListServer wrong{.content = {.body = makeCrl(TestPki::root(), {})}},
        right{.content = {.body = caList({})}};
    EXPECT_EQ(check(issueWith({lists(wrong.point() + "," + right.point())})), goodByList);
    // Only some kinds of address are followed. Otherwise a certificate could make the check read
    // local files, in this case an endless one.
    EXPECT_EQ(check(issueWith({lists("URI:file:///dev/zero,URI:ftp://127.0.0.1/list")})), notChecked);
    // The address stands in the third distribution point. The first one only names the issuer of the list.
    // The second one has only a name that is relative to the name of this issuer.
    const std::string entry = tagged(0x30, tagged(0x06, "\x55\x04\x03") + tagged(0x0C, "x"));
    // The scheme is in capitals, which must make no difference. The path has a space and a line
    // break, and behind it a text that looks like a header of the request.
    const std::string address = right.server.address("/My list\r\nX: y").replace(0, 4, "HTTP");
    // Three points are built by hand. In a point, 0xA2 holds the issuer of the list and 0xA0 the
    // name of the place. Within that name, 0xA1 is the relative form and 0xA0 the full one, where
    // 0x86 marks an address.
    const std::string points = tagged(0x30, tagged(0xA2, tagged(0xA4, tagged(0x30, tagged(0x31, entry))))) +
                               tagged(0x30, tagged(0xA0, tagged(0xA1, entry))) +
                               tagged(0x30, tagged(0xA0, tagged(0xA0, tagged(0x86, address))));
    const std::string behind =
        "DER:" + quillmark::hexText(bytesOf(tagged(0x30, points)), quillmark::HexCase::upper);
    EXPECT_EQ(check(issueWith({lists(behind)})), goodByList);
    // The line break arrives as %0D%0A. If it went out unchanged, the certificate could add a
    // header of its own to the request.
    EXPECT_EQ(right.server.requests().back().target, "/My%20list%0D%0AX:%20y");
    // A certificate that names no list and no responder is good without a check, with source 0.
    // The case below differs: there a list is promised but can't be reached.
    EXPECT_EQ(check(issueWith({})), (Verdict{true, 0}));
    // The certificate says that there is a list, but a host name alone is no address to load it from.
    EXPECT_EQ(check(issueWith({lists("DNS:lists.example")})), notChecked);
}

TEST(Revocation, BadServersEndInTime) {
    const ShortLimits limits;
    ListServer server;
    const TestIdentity identity = issueWith({lists(server.point())});
    const std::string list = caList({});
    // Each reply breaks another limit. The first sends nothing. The second sends about 18 bytes in
    // its 900 ms. The third is one byte larger than the 100000 that are allowed. The last one
    // breaks off after 99 bytes, and a part of a list must not be taken for a whole one.
    for (const Reply& reply :
         {Reply{.silent = true}, Reply{.body = list, .perByte = 50ms},
          Reply{.body = std::string(100001, '0')}, Reply{.body = list, .closeAfter = 99}}) {
        server.content = reply;
        EXPECT_EQ(check(identity), notChecked);
    }
    server.content = {.silent = true};
    // The loop above has asked this server already, so the requests are counted from here.
    const std::size_t before = server.server.requests().size();
    {
        const PDF_DigSign::CertificateEffort effort;  // while it exists, a silent address is asked only once
        EXPECT_EQ(check(identity), notChecked);
        EXPECT_EQ(check(identity), notChecked);
        EXPECT_EQ(server.server.requests().size(), before + 1);
        // The memory is for an address, not for the whole server. Another path costs one more
        // request, although the server was silent before.
        EXPECT_EQ(check(issueWith({lists(server.point("/other"))})), notChecked);
        EXPECT_EQ(server.server.requests().size(), before + 2);
    }
    // All servers together have a limited time. When silent servers have used it up, no other one is asked.
    ListServer good{.content = {.body = list}};
    const TestIdentity other = issueWith({lists(good.point())});
    // With 31 silent addresses in one certificate, waiting for each in turn would take far longer
    // than the common limit.
    std::list<ListServer> silent(30);
    std::string many = server.point();
    for (ListServer& one : silent) {
        one.content = {.silent = true};
        many += "," + one.point();
    }
    // From here on, only the common limit of 3000 ms is short. `limits` is const, but its member
    // is a reference, so the shared values can still be changed through it.
    limits.limits.list = limits.old.list;  // each server has its usual time again
    const PDF_DigSign::CertificateEffort effort;
    // Has to come before the check with the silent servers. It loads the list while there is time
    // left, so the last check of the test can use it again.
    EXPECT_EQ(check(other), goodByList);
    EXPECT_EQ(check(issueWith({lists(many)})), notChecked);
    // The server would answer at once, but the time of this CertificateEffort is used up. The
    // number of requests shows that it wasn't even tried.
    EXPECT_EQ(check(issueWith({lists(good.point("/later"))})), notChecked);
    EXPECT_EQ(good.server.requests().size(), 1u);
    EXPECT_EQ(check(other), goodByList);  // its list is known already
}

// A responder takes the connection and says nothing. The lists of the same server can still be had.
TEST(Revocation, SilentRespondersLeaveTheLists) {
    const ShortLimits limits;
    // ShortLimits leaves the limit for questions to responders at its usual value. It has to be
    // short here, or the silent responder would hold up the test.
    limits.limits.query = limits.limits.list;
    // The server reads this variable by reference, so the assignment below changes what it sends.
    std::string list = caList({});
    LocalHttpServer server([&](const LocalHttpServer::Request& request) {
        return request.target == "/list" ? Reply{.body = list} : Reply{.silent = true};
    });
    const TestIdentity identity = issueWith({{"authorityInfoAccess", "OCSP;URI:" + server.address("/ocsp")},
                                             lists("URI:" + server.address("/list"))});
    EXPECT_EQ(check(identity), goodByList);
    // One request went to the responder and one to the list.
    EXPECT_EQ(server.requests().size(), 2u);  // the responder isn't asked again
    list = caList({{&identity, "250601000000Z"}});
    EXPECT_EQ(check(identity), revokedByList);
}

// Behind a firewall, a connection may neither come about nor be refused.
TEST(Revocation, ServersOutOfReachAreAskedOnce) {
    const ShortLimits limits;
    // Keeps a proxy from the environment out of the way, since it would answer in place of the
    // port.
    const EnvironmentVariable direct("no_proxy", "127.0.0.1");
    const int listener = socket(AF_INET, SOCK_STREAM, 0), first = socket(AF_INET, SOCK_STREAM, 0);
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t length = sizeof address;
    auto* const at = reinterpret_cast<sockaddr*>(&address);
    ASSERT_EQ(bind(listener, at, length), 0);
    ASSERT_EQ(listen(listener, 0), 0);  // one connection may wait, and all others get no answer
    // The port was 0 in bind(), so the system has chosen one. It can be read only after that call.
    ASSERT_EQ(getsockname(listener, at, &length), 0);
    ASSERT_EQ(connect(first, at, length), 0);
    const std::string server = "URI:http://127.0.0.1:" + std::to_string(ntohs(address.sin_port));
    // Remembers that the server was out of reach. Without it, the second check would be free to
    // try again.
    const PDF_DigSign::CertificateEffort effort;
    EXPECT_EQ(check(issueWith({lists(server + "/list")})), notChecked);
    // Takes the waiting connection out of the queue. From now on a new attempt would succeed and
    // be seen by poll(). While the queue was full, it would have left no trace.
    close(accept(listener, nullptr, nullptr));
    EXPECT_EQ(check(issueWith({lists(server + "/other")})), notChecked);
    pollfd waiting{listener, POLLIN, 0};
    // A timeout of 0 makes poll() return at once, and its result 0 means that no connection is
    // waiting.
    EXPECT_EQ(poll(&waiting, 1, 0), 0);  // nobody has tried to connect again
    close(first);
    close(listener);
}

TEST(Revocation, ListsHaveOneSizeTogether) {
    const ShortLimits limits;
    // The 180000 digits make 90000 bytes, so each list stays just below the limit of 100000 for a
    // single one. The unknown critical extension makes the list useless, so the check goes on to
    // the next address.
    ListServer server{
        .content = {.body = caList({}, {{"1.2.3.4", "critical,DER:" + std::string(180000, '0')}})}};
    std::string many = server.point();
    for (int i = 0; i < 10; ++i) {
        many += "," + server.point("/" + std::to_string(i));
    }
    EXPECT_EQ(check(issueWith({lists(many)})), notChecked);
    // There are eleven addresses. After three lists, which are some 270000 bytes together, no
    // further one is loaded, although each alone would be small enough.
    EXPECT_EQ(server.server.requests().size(), 3u);
}

TEST(Revocation, ListsAreKeptForSixHours) {
    const TemporaryFolder folder;
    ListServer server{.content = {.body = caList({})}};
    const TestIdentity identity = issueWith({lists(server.point())});
    // The file is found through the address, which shows how the cache names its files. If that
    // naming changes, this test and the others that use sha1Name() have to follow.
    const std::string kept = folder.file(sha1Name(server.server.address("/list")));
    // Sets the age of the kept file, checks again, and returns the number of requests so far. An
    // unchanged number means that the kept list was used. The folder has a slash at its end here
    // and none in the first check, and both have to lead to the same file.
    const auto requestsAfter = [&](std::chrono::hours age) {
        std::filesystem::last_write_time(kept, std::filesystem::file_time_type::clock::now() - age);
        EXPECT_EQ(check(identity, {.cacheFolder = (folder.path() + "/").c_str()}), goodByList);
        return server.server.requests().size();
    };
    EXPECT_EQ(check(identity, {.cacheFolder = folder.path().c_str()}), goodByList);
    EXPECT_EQ(readFile(kept), server.content.body);
    // Five hours are within the time for which a list is kept, and seven are not.
    EXPECT_EQ(requestsAfter(5h), 1u);
    EXPECT_EQ(requestsAfter(7h), 2u);
    EXPECT_EQ(requestsAfter(-24h), 3u);  // the clock was wrong when the list was stored
    // The file is new in this case and in the next two, but its content is of no use: an outdated
    // list, a list of another issuer, and one that is only about authorities. Each has to lead to
    // a new request, and the list from the server then takes its place.
    writeFile(kept, makeCrl(TestPki::intermediate(), {}, -1));
    EXPECT_EQ(requestsAfter(0h), 4u);
    writeFile(kept, makeCrl(TestPki::root(), {}));
    EXPECT_EQ(requestsAfter(0h), 5u);
    writeFile(kept, caList({}, {{"issuingDistributionPoint", "critical,onlyCA:TRUE"}}));
    EXPECT_EQ(requestsAfter(0h), 6u);
    std::filesystem::remove(kept);
    // Opening a pipe that nobody writes to can block forever. So the check must not simply read
    // whatever has the right name. The second of the two calls below sees no new request, which
    // shows that a normal file is there again.
    ASSERT_EQ(mkfifo(kept.c_str(), 0600), 0);  // a list takes its place
    EXPECT_EQ(requestsAfter(0h), 7u);
    EXPECT_EQ(requestsAfter(0h), 7u);
}

// When the disk has no room for a newer list, the older one must not go on saying that nobody was revoked.
TEST(Revocation, ListsThatCantBeKeptEndTheOlderOnes) {
    const TemporaryFolder folder;
    ListServer server{.content = {.body = caList({})}};
    const TestIdentity identity = issueWith({lists(server.point())});
    EXPECT_EQ(check(identity, {.cacheFolder = folder.path().c_str()}), goodByList);
    // The newer list revokes the certificate, so the file in the folder now says something that is
    // no longer true.
    server.content.body = caList({{&identity, "250601000000Z"}});
    constexpr int onlyNew = 4;
    // The lambda ends the life of FullDisk together with this one check. The next check then runs
    // on a disk with room.
    const Verdict verdict = [&] {
        const FullDisk full;
        return check(identity, {.cacheFolder = folder.path().c_str(), .fetchFlags = onlyNew});
    }();
    EXPECT_EQ(verdict, revokedByList);
    // This check has no flag, so it would take a kept list if there were one. The result would be
    // "good" if the older file had been left in the folder.
    EXPECT_EQ(check(identity, {.cacheFolder = folder.path().c_str()}), revokedByList);
}

// With the flag `onlyNew`, a check always asks the server and doesn't read the kept list. A newer list from
// the server then replaces the kept one. When no list is kept, the new one isn't kept either.
TEST(Revocation, OnlyNewerListsReplaceKeptOnes) {
    const TemporaryFolder folder;
    ListServer server;
    Responder responder{.sendsNonce = false};
    const TestIdentity identity = issueWith({lists(server.point())});
    const std::string kept = folder.file(sha1Name(server.server.address("/list")));
    // Made two days ago, while `revoked` is made now. The steps depend on this order in time,
    // because the newer of two lists has to win.
    const std::string good = signedAgain(caList({}), EVP_sha256(), -48 * 3600);
    const std::string revoked = caList({{&identity, "250601000000Z"}});
    const std::string foreign = makeCrl(TestPki::root(), {}), page = "<html>Service unavailable</html>";
    const std::string future = signedAgain(caList({}), EVP_sha256(), 7200);
    constexpr int onlyNew = 4;
    // The steps build on each other: the folder keeps its content from one to the next, so they
    // can't be reordered or run alone.
    const struct {
        const char* what;
        int flags;
        Reply reply;
        std::chrono::hours age;  // how long ago the kept list was stored
        Verdict verdict;
        // The expected content of the file after the step. An empty text means that no file
        // exists.
        std::string keptAfterwards;
    } steps[] = {
        {"no list is kept yet", onlyNew, {.body = good}, 0h, goodByList, ""},
        {"the first list is kept", 0, {.body = good}, 0h, goodByList, good},
        {"the server has a newer list, but isn't asked", 0, {.body = revoked}, 0h, goodByList, good},
        {"the server sends an error", onlyNew, {.status = 503}, 0h, notChecked, good},
        {"the server sends a web page", onlyNew, {.body = page}, 0h, notChecked, good},
        {"the server sends a list of another issuer", onlyNew, {.body = foreign}, 0h, notChecked, good},
        {"the server sends a list from the future", onlyNew, {.body = future}, 0h, notChecked, good},
        {"the newer list replaces the kept one", onlyNew, {.body = revoked}, 0h, revokedByList, revoked},
        {"the newer list is read from the folder", 0, {.status = 503}, 0h, revokedByList, revoked},
        {"after 7 hours, the server sends the older list", 0, {.body = good}, 7h, revokedByList, revoked},
        {"the server sends the older list again", onlyNew, {.body = good}, 0h, revokedByList, revoked},
    };
    for (const auto& step : steps) {
        SCOPED_TRACE(step.what);
        server.content = step.reply;
        // Before the second step there is no file whose time could be set.
        if (std::filesystem::exists(kept)) {
            std::filesystem::last_write_time(kept, std::filesystem::file_time_type::clock::now() - step.age);
        }
        EXPECT_EQ(check(identity, {.cacheFolder = folder.path().c_str(), .fetchFlags = step.flags}),
                  step.verdict);
        // Compares with == inside EXPECT_TRUE, so a failure doesn't print two binary lists.
        // SCOPED_TRACE names the step instead.
        EXPECT_TRUE((std::filesystem::exists(kept) ? readFile(kept) : "") == step.keptAfterwards);
    }

    // A responder may know of a revocation that the kept list doesn't have yet.
    const TestIdentity asked = issueWith({lists(server.point("/other")), responder.access()});
    const auto verdict = [&] { return check(asked, {.cacheFolder = folder.path().c_str()}); };
    // A web page is no OCSP answer. So the list decides, and this check also stores it in the
    // folder.
    responder.replayed = page;
    server.content = {.body = good};
    EXPECT_EQ(verdict(), goodByList);
    responder.replayed.clear();
    responder.status = V_OCSP_CERTSTATUS_REVOKED;
    // The kept list is fresh and says "good", yet the responder has to be asked, and its "revoked"
    // counts.
    EXPECT_EQ(verdict(), revokedByOcsp);
    responder.replayed = page;
    // The responder is of no use again, but the server now has a list with the revocation. The
    // good list from the first of these checks must not decide any more.
    server.content = {.body = caList({{&asked, "250601000000Z"}})};
    EXPECT_EQ(verdict(), revokedByList);
}

// One of two servers has an older list than the other. The newer list no longer names certificates that have
// expired.
TEST(Revocation, ServersMayBeBehindOthers) {
    ListServer here, there;
    // Makes certificates that differ in their end. All are issued from 2020 on, so the dates of
    // the checks lie within their time.
    const auto signer = [&](const char* end, const std::string& points) {
        return issueCertificate({.subject = {{"CN", "Checked"}},
                                 .issuer = &TestPki::intermediate(),
                                 .extensions = {lists(points)},
                                 .notBefore = "20200101000000Z",
                                 .notAfter = end});
    };
    const char *const past = "20210101000000Z", *const future = "20490101000000Z";
    // Both servers stand behind one address, or each has its own.
    for (const std::string& points : {here.point(), here.point() + "," + there.point()}) {
        // The code below picks entries by index: 1 fills the cache, 2 is in the older list, and 3
        // is in the newer one. So the order of this table matters.
        const struct {
            const char* what;
            TestIdentity identity;
            const char* date;
            Verdict verdict;
        } signers[] = {{"expired", signer(past, points), "20200601000000Z", goodByList},
                       {"valid", signer(future, points), "20260101000000Z", goodByList},
                       {"expired, revoked", signer(past, points), "20200601000000Z", revokedByList},
                       {"valid, revoked", signer(future, points), "20260101000000Z", revokedByList}};
        // Names only the expired certificate. In the newer list it is no longer named, and the
        // extension there says that certificates which ended before 2022 are left out. So neither
        // list alone gives the right result for all four signers.
        const std::string older =
            signedAgain(caList({{&signers[2].identity, "200501000000Z"}}), EVP_sha256(), -48 * 3600);
        const std::string newer = caList({{&signers[3].identity, "250601000000Z"}},
                                         {{"2.5.29.60", "DER:180F32303232303130313030303030305A"}});
        // Both orders are tried, because the result must not depend on which list arrives first.
        for (const auto& [first, second] : {std::pair(newer, older), {older, newer}}) {
            SCOPED_TRACE(points + (first == newer ? ", the newer one first" : ", the older one first"));
            const TemporaryFolder folder;
            const std::string kept = folder.file(sha1Name(here.server.address("/list")));
            const auto verdictOn = [&](const auto& test) {
                return check(test.identity, {.date = test.date, .cacheFolder = folder.path().c_str()});
            };
            here.content = {.body = first};
            there.content = {.body = second};
            if (points == here.point()) {
                // Serves only to put the first list into the folder. Then the file is made seven
                // hours old, so that the next check asks the server and gets the second list. That
                // is how two servers behind one address look from outside.
                verdictOn(signers[1]);
                std::filesystem::last_write_time(kept, std::filesystem::file_time_type::clock::now() - 7h);
                here.content = {.body = second};
            }
            // These are the checks for one document. Each signer has signed it twice.
            const PDF_DigSign::CertificateEffort effort;
            // In the second round, the results come from what the first has collected. They must
            // not change, even though the signers need different lists.
            for (int round = 0; round < 2; ++round) {
                for (const auto& test : signers) {
                    EXPECT_EQ(verdictOn(test), test.verdict) << test.what;
                }
            }
            // With one address, the newer list is kept whatever the order. With two, each address
            // has its own file, so this one holds what the first server sent.
            EXPECT_TRUE(readFile(kept) == (points == here.point() ? newer : first));
        }
    }
}

// libcrypto would take 450 MB to read this list with two million entries. Anybody between the server and us
// can send such a list.
TEST(Revocation, LongListsTakeLittleMemory) {
    const TestIdentity& issuer = TestPki::intermediate();
    unsigned char* name = nullptr;
    const int length = i2d_X509_NAME(X509_get_subject_name(issuer.certificate.get()), &name);
    const std::string issuerName(reinterpret_cast<char*>(name), static_cast<std::size_t>(length));
    OPENSSL_free(name);
    const std::string algorithm = tagged(0x30, tagged(0x06, "\x2A\x86\x48\x86\xF7\x0D\x01\x01\x0B"));
    const std::string times = tagged(0x17, "260101000000Z") + tagged(0x17, "491231000000Z");
    // The length is given because the entry ends with a zero byte, at which a plain C string would
    // stop. Two million entries of 7 bytes make a list of 14 MB.
    const std::string entry("\x30\x05\x02\x01\x01\x17\0", 7);
    const std::string content =
        tagged(0x30, algorithm + issuerName + times + tagged(0x30, repeated(entry, 2'000'000)));
    std::vector<unsigned char> signature(256);
    // Goes in as the room that is available and comes back as the length of the signature.
    std::size_t size = signature.size();
    const quillmark::DigestContextOwner signing(EVP_MD_CTX_new());
    EVP_DigestSignInit(signing.get(), nullptr, EVP_sha256(), nullptr, issuer.key.get());
    EVP_DigestSign(signing.get(), signature.data(), &size,
                   reinterpret_cast<const unsigned char*>(content.data()), content.size());
    // A bit string starts with the number of unused bits in its last byte, which is 0 here.
    const auto listWith = [&](const std::string& bits) {
        return tagged(0x30, content + algorithm + tagged(0x03, '\0' + bits));
    };

    // At first the signature is all zeros. The check must refuse the list without using much
    // memory, because anybody could have made it.
    ListServer server{.content = {.body = listWith(std::string(256, '\0'))}};
    const TestIdentity identity = issueWith({lists(server.point())});
    // Taken after the list is built and handed to the server, so the difference shows what the
    // checks need and not the preparation.
    const long before = peakOfMemory();
    EXPECT_EQ(check(identity), notChecked);
    server.content = {.body = listWith({signature.begin(), signature.end()})};
    // Now the signature is right. The entries are all for the number 1, so the checked certificate
    // isn't among them.
    EXPECT_EQ(check(identity), goodByList);
    const long taken = peakOfMemory() - before;
    const auto* start = reinterpret_cast<const unsigned char*>(server.content.body.data());
    // Reads the same list with libcrypto. This proves that it is well formed, and raises the peak
    // for the comparison below. If it ran before `taken` is computed, its memory would be counted
    // as that of the checks.
    EXPECT_TRUE(quillmark::X509CrlOwner(d2i_X509_CRL(nullptr, &start, std::ssize(server.content.body))));
    EXPECT_GT(peakOfMemory() - before, 3 * taken / 2);  // libcrypto needs more memory for this list
}

// Covers addresses that are complete, addresses without a host, and points that have only a name
// in the directory. The authority has a Japanese name, so the path has to survive several
// encodings.
TEST(Revocation, DirectoriesHaveLists) {
    const TestIdentity authority =
        issueCertificate({.subject = {{"O", "Test Org"}, {"CN", "認証局 1"}},
                          .extensions = {{"basicConstraints", "critical,CA:TRUE"}}});
    const DirectoryServer directory(makeCrl(authority, {}));
    // The LDAP library reads its default server from this variable. It stands for what an
    // administrator has set up, and is used when neither the certificate nor the caller names a
    // server.
    const EnvironmentVariable systemServer("LDAPURI", directory.address());
    // Sets the encoding in which texts are returned. That is why the address expected below has
    // the name in EUC-JP, while the certificate holds it in UTF-8.
    const EnvironmentVariable encoding("PLX_MBCS_ENCODING", "EUC-JP");

    const std::string entry = "CN=%E8%AA%8D%E8%A8%BC%E5%B1%80%201%2CO=Test%20Org?certificateRevocationList";
    for (const char* ending : {"", ";binary", "?base?objectClass=cRLDistributionPoint"}) {
        // Cuts off the lower-case "ldap" and puts capitals in its place, since the scheme may be
        // written either way.
        const std::string address = "LDAP" + directory.address().substr(4) + entry + ending;
        const TestIdentity identity = issueWith({lists("URI:" + address)}, authority);
        EXPECT_EQ(check(identity, {.issuer = &authority}), goodByList) << ending;
        // The flag 1 forbids directories, so the same address that has just worked leads to
        // nothing.
        EXPECT_EQ(check(identity, {.fetchFlags = 1, .issuer = &authority}), notChecked);
    }
    EXPECT_EQ(check(issueWith({lists("URI:" + directory.address() + "CN=Other?x")}, authority),
                    {.issuer = &authority}),
              notChecked);

    const TestIdentity named = issueWith({directoryPoint(authority)}, authority);
    EXPECT_THAT(
        listAddresses(named),
        ElementsAre("ldap:/CN=\xC7\xA7\xBE\xDA\xB6\xC9 1,O=Test Org?certificateRevocationList;binary"));
    // The first server refuses the connection, so the check has to go on to the second one in the
    // list.
    const std::string servers = "ldap://127.0.0.1:1/," + directory.address();
    EXPECT_EQ(check(named, {.directoryServers = servers.c_str(), .issuer = &authority}), goodByList);
    EXPECT_EQ(check(named, {.directoryServers = directory.address().c_str(), .issuer = &authority}),
              goodByList);
    // No server is given here, so the one from the environment has to do.
    EXPECT_EQ(check(named, {.issuer = &authority}), goodByList);

    // The system's server also counts when the given one can't be reached.
    EXPECT_EQ(check(issueWith({lists("URI:ldap:///" + entry)}, authority),
                    {.directoryServers = "ldap://127.0.0.1:1/", .issuer = &authority}),
              goodByList);
}

TEST(Revocation, GivenServersCompleteAddresses) {
    const TestIdentity authority =
        issueCertificate({.subject = {{"O", "Test Org"}, {"CN", "Directory"}},
                          .extensions = {{"basicConstraints", "critical,CA:TRUE"}}});
    const std::string entry =
        "CN=Directory%2CO=Test%20Org?certificateRevocationList?base?objectClass=cRLDistributionPoint";
    // The two certificates differ in the case of the scheme, and the second is revoked. So the
    // test shows that a list was really read, not just that nothing went wrong.
    const TestIdentity good = issueWith({lists("URI:ldap:///" + entry)}, authority),
                       revoked = issueWith({lists("URI:LDAP:///" + entry)}, authority);
    const DirectoryServer directory(makeCrl(authority, {&revoked}), "Directory");
    const std::string server = directory.address(), host = server.substr(7, server.size() - 8);
    // The setting may be a full address, lack the slash or the scheme, or hold several servers
    // with commas between them. One that can't be reached may stand in front or behind.
    for (const std::string& servers :
         {server, "ldap://" + host, host, "ldap://127.0.0.1:1/," + server, server + ",ldap://127.0.0.1:1/"}) {
        SCOPED_TRACE(servers);
        const Check with{.directoryServers = servers.c_str(), .issuer = &authority};
        EXPECT_EQ(check(good, with), goodByList);
        EXPECT_EQ(check(revoked, with), revokedByList);
    }
    // Nobody has named a server here, so there is no place to ask.
    EXPECT_EQ(check(good, {.issuer = &authority}), notChecked);
    EXPECT_EQ(check(good, {.directoryServers = server.c_str(), .fetchFlags = 1, .issuer = &authority}),
              notChecked);

    // The certificate can't choose another port or host than the given one.
    const std::string port = host.substr(host.find(':'));
    EXPECT_EQ(check(issueWith({lists("URI:ldap:///" + port + "/" + entry)}, authority),
                    {.directoryServers = "ldap://127.0.0.1", .issuer = &authority}),
              notChecked);

    // Nobody waits for a given server when the list also has a web address.
    const ListServer silent{.content = {.silent = true}}, web{.content = {.body = caList({})}};
    // Turns the web address into one for LDAP by replacing its first four letters. The server
    // takes the connection and never answers.
    const std::string silentServer = "ldap" + silent.server.address("/").substr(4);
    const auto start = std::chrono::steady_clock::now();
    EXPECT_EQ(check(issueWith({lists("URI:ldap:///" + entry + "," + web.point())}),
                    {.directoryServers = silentServer.c_str()}),
              goodByList);
    // The limits are the usual ones here. Finishing in half the idle time proves that the silent
    // server wasn't waited for.
    EXPECT_LT(std::chrono::steady_clock::now() - start, PDF_DigSign::serverLimits().list.idle / 2);
}

// Normally, a server that didn't answer isn't asked again. But serverOf() finds no server in the addresses of
// this test, because they lack the slashes in front of the host. When the first address gives no answer, the
// second one must still be tried.
TEST(Revocation, SilentServersStandForNoOthers) {
    const ShortLimits limits;
    const TestIdentity authority =
        issueCertificate({.subject = {{"O", "Test Org"}, {"CN", "Directory"}},
                          .extensions = {{"basicConstraints", "critical,CA:TRUE"}}});
    const DirectoryServer directory(makeCrl(authority, {}), "Directory");
    const ListServer silent{.content = {.silent = true}};
    // Takes the host, port and slash from an address and puts them right behind "ldap:". The
    // result is an address without slashes in front of the host.
    const auto checkAt = [&](const std::string& address) {
        const std::string host = address.substr(address.find("//") + 2);
        const TestExtension point =
            lists("URI:ldap:" + host + "CN=Directory%2CO=Test%20Org?certificateRevocationList");
        return check(issueWith({point}, authority), {.issuer = &authority});
    };
    // Holds the memory of silent servers for both checks. It is what could wrongly keep the second
    // one from asking, so the silent address has to be checked first.
    const PDF_DigSign::CertificateEffort effort;
    EXPECT_EQ(checkAt(silent.server.address("/")), notChecked);
    EXPECT_EQ(checkAt(directory.address()), goodByList);
}

TEST(Revocation, NamesInDirectoriesMayHoldAnySign) {
    // Nearly every sign here has a meaning in a directory name or in an address. The "%41" shows
    // whether a name is decoded once too often, because it would then turn into "A".
    const std::string name = "#1, \"A+B\"; <C> = 50%41 \\ d? e#";
    const TestIdentity authority = issueCertificate(
        {.subject = {{"O", "Test Org"}, {"CN", name}}, .extensions = {{"basicConstraints", "CA:TRUE"}}});
    const DirectoryServer directory(makeCrl(authority, {}), name);
    EXPECT_EQ(check(issueWith({directoryPoint(authority)}, authority),
                    {.directoryServers = directory.address().c_str(), .issuer = &authority}),
              goodByList);

    // This certificate only provides its subject for directoryPoint(). So it doesn't matter that
    // its signature no longer fits once the name is changed.
    const TestIdentity joined = issueCertificate({.subject = {{"O", "Org"}, {"CN", " a"}}});
    // The last argument, -1, adds the entry to the same part of the name as the one before. So
    // "CN" and "OU" are joined with a plus sign below.
    X509_NAME_add_entry_by_txt(X509_get_subject_name(joined.certificate.get()), "OU", MBSTRING_UTF8,
                               reinterpret_cast<const unsigned char*>("b"), -1, -1, -1);
    // Directory names start with the last part, so "O=Org" is at the end. The space at the start
    // is written as \20, and the backslash itself becomes %5C in the address.
    EXPECT_THAT(listAddresses(issueWith({directoryPoint(joined)})),
                ElementsAre("ldap:/CN=%5C20a+OU=b,O=Org?certificateRevocationList;binary"));
}

TEST(Revocation, BadDirectoriesEndInTime) {
    // Without short limits, each of the servers below would hold up the test for the full usual
    // time.
    const ShortLimits limits;
    // The server sends the first text once, and then the second as often as it can.
    const std::string script = R"(
import socket, sys
listener = socket.create_server(("127.0.0.1", int(sys.argv[1])))
kept = []
block = bytes.fromhex(sys.argv[3]) * 400000
while True:
    connection = listener.accept()[0]
    kept.append(connection)
    try:
        connection.sendall(bytes.fromhex(sys.argv[2]))
        while block:
            connection.sendall(block)
    except OSError:
        pass
)";
    // The servers send nothing, half a message, an endless one, endless messages that nobody asked for, and
    // endless references.
    for (const auto& [once, again] : {std::pair("", ""),
                                      {"3020020101", ""},
                                      {"30847fffffff020101", "0000"},
                                      {"", "300c02010a65070a010004000400"},
                                      {"", "300702010173020400"}}) {
        const int port = freePort();
        // The script gets the port and the two texts. When the second text is empty, its inner
        // loop ends at once, but the list `kept` holds the connection open. So the client sees
        // silence and not the end of the connection.
        const BackgroundTool server({"python3", "-c", script, std::to_string(port), once, again}, port);
        const std::string address = "URI:ldap://127.0.0.1:" + std::to_string(port) + "/CN=a?b";
        EXPECT_EQ(check(issueWith({lists(address)})), notChecked);
    }
}

// Offers a responder and a list at the same time. The source in the verdict then shows whether the
// answer was accepted or the check had to fall back on the list.
TEST(Revocation, RespondersAreAsked) {
    Responder responder;
    ListServer server{.content = {.body = caList({})}};
    const TestIdentity identity = issueWith({responder.access(), lists(server.point())});
    // May sign OCSP answers and names the responder for itself, so it could vouch for itself.
    const TestIdentity ownVoucher = issueWith({responder.access(), {"extendedKeyUsage", "OCSPSigning"}});
    EXPECT_EQ(load(identity).getOcspUrl(), responder.server.address("/ocsp"));

    EXPECT_EQ(check(identity), goodByOcsp);
    // The old answer has a correct signature, but it holds the nonce of the earlier request, and
    // each request has a new one.
    responder.replayed = responder.last;
    EXPECT_EQ(check(identity), goodByList);  // the replayed answer is useless, but there is a list
    responder.replayed.clear();
    responder.signer = &TestPki::intermediate();
    EXPECT_EQ(check(identity), goodByOcsp);
    // The issuer has signed this answer. Its certificate is known to the check, so the answer
    // needn't contain it.
    responder.sendsCertificate = false;
    EXPECT_EQ(check(identity), goodByOcsp);
    responder.sendsCertificate = true;
    // A responder that says "unknown" is treated like one that says "revoked".
    for (const int status : {V_OCSP_CERTSTATUS_REVOKED, V_OCSP_CERTSTATUS_UNKNOWN}) {
        responder.status = status;
        EXPECT_EQ(check(identity), revokedByOcsp);
    }
    responder.status = V_OCSP_CERTSTATUS_GOOD;
    // None of these signers may speak for the issuer, not even the root above it. The list decides
    // instead, so a wrong signer neither helps nor harms.
    for (const TestIdentity* impostor : {&TestPki::signer(), &TestPki::root(), &identity}) {
        responder.signer = impostor;
        EXPECT_EQ(check(identity), goodByList);
    }
    responder.signer = &ownVoucher;
    // There is no list to fall back on here. A certificate must not prove by itself that it is
    // still good.
    EXPECT_EQ(check(ownVoucher), notChecked);
    responder.signer = &TestPki::ocspSigner();
    // This certificate has the key of the responder. Whoever has stolen that key could sign a good
    // answer about it, so such an answer has no value.
    EXPECT_EQ(check(issueCertificate({.subject = {{"CN", "The responder's key"}},
                                      .issuer = &TestPki::intermediate(),
                                      .extensions = {responder.access()},
                                      .storedKey = "ocspSigner"})),
              notChecked);

    // Nobody listens on a port that was free just now, so the connection is refused.
    const std::string nobody = "OCSP;URI:http://127.0.0.1:" + std::to_string(freePort()) + "/";
    EXPECT_EQ(check(issueWith({{"authorityInfoAccess", nobody}})), notChecked);
}

TEST(Revocation, EveryResponderCounts) {
    Responder responder;
    // The value already starts with "OCSP;URI:", so it can be appended to another entry with a
    // comma.
    const std::string address = responder.access().value,
                      nobody = "OCSP;URI:http://127.0.0.1:" + std::to_string(freePort()) + "/";
    const auto access = [](const std::string& value) { return TestExtension{"authorityInfoAccess", value}; };
    // The responder says "revoked", which makes a hit easy to tell from a check that didn't
    // happen. An extension that promises a responder but is damaged or has no usable address gives
    // "not checked". One that promises none gives {true, 0}.
    const struct {
        const char* what;
        std::vector<TestExtension> extensions;
        Verdict verdict;
    } cases[] = {
        {"the second of two addresses", {access(nobody + "," + address)}, revokedByOcsp},
        {"behind an LDAP address", {access("OCSP;URI:ldap://127.0.0.1/," + address)}, revokedByOcsp},
        {"in an extension of its own", {access("caIssuers;URI:http://a.b/"), access(address)}, revokedByOcsp},
        {"without an address", {access("OCSP;DNS:a.b")}, notChecked},
        {"damaged", {access("DER:300C300A06082B06010505073001")}, notChecked},
        {"none", {access("caIssuers;URI:http://a.b/")}, {true, 0}},
    };
    responder.status = V_OCSP_CERTSTATUS_REVOKED;
    for (const auto& [what, extensions, verdict] : cases) {
        EXPECT_EQ(check(issueWith(extensions)), verdict) << what;
    }
}

// A document may have hundreds of signatures by the same people.
TEST(Revocation, ServersAreAskedOnceInAVerification) {
    Responder responder;
    // The list names some other certificate, so it isn't empty and still leaves both checked ones
    // good.
    ListServer server{.content = {.body = caList({{&TestPki::signer(), "250601000000Z"}})}};
    const TestIdentity asked = issueWith({responder.access()}), listed = issueWith({lists(server.point())}),
                       other = issueWith({lists(server.point())});
    const PDF_DigSign::CertificateEffort effort;
    // The dates are before the revocation in the list, after it, and empty. One answer has to
    // serve for all of them, so what is kept can't be the result for a single date.
    for (const char* date : {"20250101000000Z", "20250701000000Z", ""}) {
        EXPECT_EQ(check(asked, {.date = date}), goodByOcsp);
        EXPECT_EQ(check(listed, {.date = date}), goodByList);
        EXPECT_EQ(check(other, {.date = date}), goodByList);
    }
    EXPECT_EQ(responder.server.requests().size(), 1u);
    // Two certificates share the address of this list, so it is loaded once for both and for all
    // three dates.
    EXPECT_EQ(server.server.requests().size(), 1u);
}

// Large authorities make answers that count for a week.
TEST(Revocation, AnswersWithoutNonceCountUntilTheirEnd) {
    Responder responder;
    responder.sendsNonce = false;
    const TestIdentity identity = issueWith({responder.access()});
    constexpr long hour = 3600, day = 24 * hour;
    // Without a nonce, only the times show that an answer is current. It may have ended 4 minutes
    // ago, but not an hour ago, and it may not come from an hour ahead. Data older than 10 days
    // don't count, even if the answer claims 30 days. Without a stated end, 23 hours are accepted
    // and 25 are not.
    const struct {
        long madeBefore, validFor;
        Verdict verdict;
    } cases[] = {
        {0, hour, goodByOcsp},
        {2 * hour, hour, notChecked},
        {hour + 240, hour, goodByOcsp},
        {-hour, 2 * hour, notChecked},
        {6 * day, 7 * day, goodByOcsp},
        {8 * day, 7 * day, notChecked},
        {10 * day - hour, 30 * day, goodByOcsp},
        {10 * day + hour, 30 * day, notChecked},
        {23 * hour, 0, goodByOcsp},
        {25 * hour, 0, notChecked},
    };
    for (const auto& [madeBefore, validFor, verdict] : cases) {
        responder.madeBefore = madeBefore;
        responder.validFor = validFor;
        // There are three ways to an answer without a nonce: the responder leaves it out, the
        // caller asks for none, or the responder refuses requests that have one. In the last case
        // the check has to ask a second time without it. The result must be the same in all three.
        for (const auto& [noNonce, isRefused] : {std::pair(0, false), {1, false}, {0, true}}) {
            responder.refusesNonce = isRefused;
            EXPECT_EQ(check(identity, {.ocspNoNonce = noNonce}), verdict) << madeBefore << " " << validFor;
        }
    }
}

// A responder may answer from an old list. Its answer is new, but lacks what was revoked since the list was
// made. Certificates that were revoked before that stay so, unless they were only on hold.
TEST(Revocation, AnswersMustNotBeOutdated) {
    Responder responder;
    // With the default `validFor` of a day, the answer ended 29 days ago.
    responder.madeBefore = 30 * 24 * 3600;
    const TestIdentity identity = issueWith({responder.access()});
    EXPECT_EQ(check(identity), notChecked);
    responder.status = V_OCSP_CERTSTATUS_REVOKED;
    // An old "revoked" stays true with or without a nonce, unless the reason is a hold, which the
    // authority may have lifted since.
    for (const bool sendsNonce : {false, true}) {
        responder.sendsNonce = sendsNonce;
        responder.reason = OCSP_REVOKED_STATUS_CERTIFICATEHOLD;
        EXPECT_EQ(check(identity), notChecked);
        responder.reason = OCSP_REVOKED_STATUS_KEYCOMPROMISE;
        EXPECT_EQ(check(identity), revokedByOcsp);
    }
    responder.status = V_OCSP_CERTSTATUS_GOOD;
    // The old list was made after this date, so it has all revocations until then.
    EXPECT_EQ(check(identity, {.date = "20250601000000Z"}), goodByOcsp);
    // Without an end, the responder claims to have nothing newer. Together with the nonce this
    // counts, although the data are 30 days old. In the test above, without a nonce, 25 hours were
    // too much.
    responder.validFor = 0;
    EXPECT_EQ(check(identity), goodByOcsp);

    // A current list knows more than the old answer. Only an expired certificate may be missing in the list.
    responder.validFor = 24 * 3600;
    // Ten years before the data, so the revocation lies before the date of the checks below. With
    // the default it would lie after that date.
    responder.revokedBefore = 10L * 365 * 24 * 3600;
    ListServer server;
    const auto issue = [&](const char* notAfter) {
        return issueCertificate({.subject = {{"CN", "Checked"}},
                                 .issuer = &TestPki::intermediate(),
                                 .extensions = {responder.access(), lists(server.point())},
                                 .notBefore = "20200101000000Z",
                                 .notAfter = notAfter});
    };
    // Both certificates are still valid at the date of the checks. They differ in whether they are
    // valid now, which decides whether a current list would still name them.
    const TestIdentity valid = issue(""), expired = issue("20250701000000Z");
    const std::string empty = caList({}),
                      full = caList({{&valid, "250101000000Z"}, {&expired, "250101000000Z"}});
    // The outdated list names the certificate, so the test would notice if it were used.  The
    // other one was made an hour before the data of the responder, so the answer is the newer
    // source there.
    const std::string outdated = makeCrl(TestPki::intermediate(), {&valid}, -1),
                      older = signedAgain(empty, EVP_sha256(), -responder.madeBefore - 3600);
    constexpr int good = V_OCSP_CERTSTATUS_GOOD, revoked = V_OCSP_CERTSTATUS_REVOKED;
    // Of the list and the answer, the newer one counts. An empty current list therefore cancels an
    // old "revoked", but not for the expired certificate, which the list may simply have dropped.
    // The fields are references, so the lists and certificates have to outlive the table.
    const struct {
        const char* what;
        const TestIdentity& identity;
        int status;
        const std::string& list;
        Verdict verdict;
    } cases[] = {{"in no list", valid, good, empty, goodByList},
                 {"revoked by the list", valid, good, full, revokedByList},
                 {"the list is outdated, too", valid, good, outdated, goodByOcsp},
                 {"no longer revoked", valid, revoked, empty, goodByList},
                 {"revoked since the list was made", valid, revoked, older, revokedByOcsp},
                 {"expired", expired, good, empty, goodByList},
                 {"expired, revoked by the list", expired, good, full, revokedByList},
                 {"expired, revoked by the answer", expired, revoked, empty, revokedByOcsp}};
    for (const auto& test : cases) {
        responder.status = test.status;
        server.content = {.body = test.list};
        EXPECT_EQ(check(test.identity, {.date = "20250601000000Z"}), test.verdict) << test.what;
    }
}

// Somebody may send an old answer again. The authority may have changed the revocation since.
TEST(Revocation, OldRevocationsMayHaveChanged) {
    Responder responder;
    responder.status = V_OCSP_CERTSTATUS_REVOKED;
    responder.sendsNonce = false;
    responder.madeBefore = 30 * 24 * 3600;
    ListServer server;
    const TestIdentity identity = issueWith({responder.access(), lists(server.point())});
    // `none` is an empty text that the server sends in place of a list, while `empty` is a real
    // list without entries.
    const std::string none, empty = caList({}), full = caList({{&identity, "250101000000Z"}});
    // Seconds between the revocation and the data. With 0, the certificate was revoked 30 days
    // ago, which is after the date of the check. With ten years, it was revoked long before it.
    constexpr long afterDate = 0, beforeDate = 10L * 365 * 24 * 3600;
    // A revocation after the date would normally leave the signature good. But the answer is old,
    // and the authority may have moved the revocation to an earlier date since. If a list shows
    // that, it counts. If there is no list, the result stays open instead of good.
    const struct {
        const char* what;
        long revokedBefore;
        const std::string& list;
        Verdict verdict;
    } cases[] = {{"now with an earlier date", afterDate, full, revokedByList},
                 {"perhaps with an earlier date", afterDate, none, notChecked},
                 {"no longer revoked", beforeDate, empty, goodByList},
                 {"no newer list", beforeDate, none, revokedByOcsp}};
    // An answer that has no end and one that ended long ago have to lead to the same results,
    // since both may have been sent again.
    for (const long validFor : {0, 24 * 3600}) {
        responder.validFor = validFor;
        for (const auto& test : cases) {
            responder.revokedBefore = test.revokedBefore;
            server.content = {.body = test.list};
            EXPECT_EQ(check(identity, {.date = "20250601000000Z"}), test.verdict)
                << test.what << " " << validFor;
        }
    }
}

// A certificate may name several responders. One of them may have older data than another.
TEST(Revocation, RespondersMayDisagree) {
    constexpr long day = 24 * 3600;
    Responder first, second;
    first.status = V_OCSP_CERTSTATUS_REVOKED;
    first.madeBefore = 3 * day;  // this answer has run out
    // The second answer has no nonce and is valid for 7 days, so it is usable by its times at
    // either age below.
    second.sendsNonce = false;
    second.validFor = 7 * day;
    const TestIdentity identity =
        issueWith({{"authorityInfoAccess", "OCSP;URI:" + first.server.address("/ocsp") +
                                               ",OCSP;URI:" + second.server.address("/ocsp")}});
    // The first answer says "revoked" with data 3 days old. When the second has data 5 days old,
    // it knows less and the revocation stands. With data one day old, it is the newer one and its
    // "good" counts.
    for (const auto& [madeBefore, verdict] : {std::pair(5 * day, revokedByOcsp), {day, goodByOcsp}}) {
        second.madeBefore = madeBefore;
        EXPECT_EQ(check(identity), verdict) << madeBefore;
    }
}

TEST(Revocation, AnswersMustProveSomething) {
    Responder responder;
    const TestIdentity identity = issueWith({responder.access()});
    // With a nonce, an answer from an hour ahead is accepted, because a clock may be wrong. The
    // test without a nonce refuses the same time. Two days ahead are too much in any case. SHA-1
    // is still accepted as a digest for answers, but MD5 isn't.
    const struct {
        const char* what;
        long madeBefore;
        const EVP_MD* digest;
        Verdict verdict;
    } cases[] = {{"by a clock that is an hour ahead", -3600, EVP_sha256(), goodByOcsp},
                 {"from the future", -2 * 24 * 3600, EVP_sha256(), notChecked},
                 {"signed with SHA-1", 0, EVP_sha1(), goodByOcsp},
                 {"signed with MD5", 0, EVP_md5(), notChecked}};
    for (const auto& [what, madeBefore, digest, verdict] : cases) {
        responder.madeBefore = madeBefore;
        responder.digest = digest;
        EXPECT_EQ(check(identity), verdict) << what;
    }
}

// Somebody may have stolen the key of a responder. So its answer doesn't count when its certificate is
// revoked. A certificate with the extension "noCheck" isn't checked.
TEST(Revocation, RespondersMayBeRevoked) {
    Responder responder;
    ListServer server;
    const TestIdentity identity = issueWith({responder.access(), lists(server.point())});
    const TestExtension answers = {"extendedKeyUsage", "OCSPSigning"};
    // The first signer names no list of its own, so the list of the checked certificate has to
    // tell whether it is revoked. The second one names a list, and the third one is exempt from
    // the check.
    const TestIdentity plain = issueWith({answers}),
                       listed = issueWith({answers, lists(server.point("/own"))}),
                       unchecked = issueWith({answers, {"noCheck", "ignored"}});
    // Neither list names the checked certificate. When the answer is refused, the check therefore
    // ends with "good" from the list, and the source shows what happened.
    const std::string none = caList({}), all = caList({{&plain, "200101000000Z"},
                                                       {&listed, "200101000000Z"},
                                                       {&unchecked, "200101000000Z"}});
    // When nothing is known about the signer, its "good" doesn't count, but its "revoked" does:
    // doubt never works in favour of the certificate. When the signer is known to be revoked,
    // neither counts. The server sends the same list at both paths, so one text serves the
    // certificate and its responder.
    const struct {
        const char* what;
        const TestIdentity& signer;
        const std::string& list;
        Verdict verdict;
        int status = V_OCSP_CERTSTATUS_GOOD;
    } cases[] = {{"not revoked", plain, none, goodByOcsp},
                 {"revoked", plain, all, goodByList},
                 {"no list about the responder", plain, "", notChecked},
                 {"no list about the responder, which answers \"revoked\"", plain, "", revokedByOcsp,
                  V_OCSP_CERTSTATUS_REVOKED},
                 {"revoked, and answers \"revoked\"", plain, all, goodByList, V_OCSP_CERTSTATUS_REVOKED},
                 {"not revoked in a list of its own", listed, none, goodByOcsp},
                 {"revoked in a list of its own", listed, all, goodByList},
                 {"its own list is missing", listed, "", notChecked},
                 {"not to be checked", unchecked, all, goodByOcsp}};
    for (const auto& test : cases) {
        responder.signer = &test.signer;
        responder.status = test.status;
        server.content = {.body = test.list};
        EXPECT_EQ(check(identity), test.verdict) << test.what;
    }
}

TEST(Revocation, RespondersHaveNoWeakCertificate) {
    Responder responder;
    const TestIdentity identity = issueWith({responder.access()});
    // Each case changes one property of the responder's certificate, either the digest of its
    // signature or the length of its key. The answers themselves keep the usual digest, so a
    // refusal must come from the certificate.
    const struct {
        const char* digest;
        int keyBits;
        Verdict verdict;
    } cases[] = {{"SHA256", 2048, goodByOcsp}, {"MD5", 2048, notChecked}, {"SHA256", 1000, notChecked}};
    for (const auto& [digest, keyBits, verdict] : cases) {
        const TestIdentity signer = issueCertificate({.subject = {{"CN", "Responder"}},
                                                      .issuer = &TestPki::intermediate(),
                                                      .extensions = {{"extendedKeyUsage", "OCSPSigning"}},
                                                      .digest = digest,
                                                      .keyBits = keyBits});
        responder.signer = &signer;
        EXPECT_EQ(check(identity), verdict) << digest << " " << keyBits;
    }
}

// The other tests build their answers with code of this file. Here the openssl tool answers, which
// shows that requests are also understood by somebody else.
TEST(Revocation, OpensslAnswers) {
    const int port = freePort();
    const TestIdentity identity =
        issueWith({{"authorityInfoAccess", "OCSP;URI:http://127.0.0.1:" + std::to_string(port) + "/"}});
    const TemporaryFolder folder;
    writeFile(folder.file("issuer"), TestPki::intermediate().certificatePem());
    writeFile(folder.file("signer"), TestPki::ocspSigner().certificatePem());
    writeFile(folder.file("key"), TestPki::ocspSigner().keyPem());
    // A line in the format of OpenSSL's certificate index, with tabs between the fields: valid,
    // its end, no time of revocation, the number, a file name and the subject. The empty field is
    // why two tabs stand together. Without the right number, the responder wouldn't know the
    // certificate.
    writeFile(folder.file("index"),
              "V\t350101000000Z\t\t" + load(identity).getSerialHex() + "\tunknown\t/CN=Checked\n");
    // The test doesn't connect to see whether the responder runs: a connection without a request sends
    // openssl into an endless loop.
    const BackgroundTool responder(
        {"openssl", "ocsp", "-port", std::to_string(port), "-index", folder.file("index"), "-CA",
         folder.file("issuer"), "-rsigner", folder.file("signer"), "-rkey", folder.file("key")},
        0);
    const EnvironmentVariable direct("no_proxy", "127.0.0.1");
    Verdict verdict = notChecked;
    // Until the tool is ready, the connection is refused and the result is "not checked". The loop
    // goes on for at least 10 seconds before it gives up, and ends at the first other result.
    for (int attempt = 0; attempt < 200 && verdict == notChecked; ++attempt) {
        std::this_thread::sleep_for(50ms);
        verdict = check(identity);
    }
    EXPECT_EQ(verdict, goodByOcsp);
}

// A certificate may have expired since the signature. A list may say that it lacks the certificates that
// expired before a certain time.
TEST(Revocation, ExpiredCertificatesAreRemembered) {
    ListServer server;
    Responder responder;
    const TestIdentity& issuer = TestPki::intermediate();
    // These certificates ended on 1 January 2021. The date used below is in June 2020, when they
    // were valid.
    const auto expired = [&](const TestExtension& source) {
        return issueCertificate({.subject = {{"CN", "Expired"}},
                                 .issuer = &issuer,
                                 .extensions = {source},
                                 .notBefore = "20200101000000Z",
                                 .notAfter = "20210101000000Z"});
    };
    const TestIdentity listed = expired(lists(server.point())), asked = expired(responder.access());
    const char* const then = "20200601000000Z";
    // A list that drops what expired before 2019 must still know a certificate that ended in 2021,
    // so its silence means "good". If it drops what expired before 2022, the certificate may have
    // been revoked and removed, so its silence means nothing.
    const struct {
        const char* what;
        std::string list;
        Verdict verdict;
    } cases[] = {
        {"not listed", caList({}), goodByList},
        {"revoked after the date", caList({{&listed, "200701000000Z"}}), goodByList},
        {"revoked before the date", caList({{&listed, "200501000000Z"}}), revokedByList},
        {"lacks those that expired before 2019",
         caList({}, {{"2.5.29.60", "DER:180F32303139303130313030303030305A"}}), goodByList},
        {"lacks those that expired before 2022",
         caList({}, {{"2.5.29.60", "DER:180F32303232303130313030303030305A"}}), notChecked},
    };
    for (const auto& [what, list, verdict] : cases) {
        server.content = {.body = list};
        EXPECT_EQ(check(listed, {.date = then}), verdict) << what;
    }
    EXPECT_EQ(check(asked, {.date = then}), goodByOcsp);
    responder.status = V_OCSP_CERTSTATUS_REVOKED;  // revoked just now
    // The revocation lies after the date, so the signature stays good. The check without a date,
    // right below, sees the same answer as "revoked".
    EXPECT_EQ(check(asked, {.date = then}), goodByOcsp);
    EXPECT_EQ(check(asked), revokedByOcsp);
    responder.status = V_OCSP_CERTSTATUS_UNKNOWN;  // the responder has forgotten the certificate
    EXPECT_EQ(check(asked, {.date = then}), notChecked);
    // This certificate hasn't expired, so a responder has no reason to forget it. Here "unknown"
    // counts as revoked again.
    EXPECT_EQ(check(issueWith({responder.access()}), {.date = then}), revokedByOcsp);

    // The authority has expired, too, but still answers.
    const TestIdentity former = issueCertificate({.subject = {{"CN", "Former authority"}},
                                                  .extensions = {{"basicConstraints", "critical,CA:TRUE"}},
                                                  .notBefore = "20200101000000Z",
                                                  .notAfter = "20210101000000Z"});
    const auto deputyUntil = [&](const char* end) {
        return issueCertificate({.subject = {{"CN", "Responder"}},
                                 .issuer = &former,
                                 .extensions = {{"extendedKeyUsage", "OCSPSigning"}},
                                 .notBefore = "20200101000000Z",
                                 .notAfter = end});
    };
    const TestIdentity deputy = deputyUntil(""), formerDeputy = deputyUntil("20210101000000Z");
    const TestIdentity old = issueWith({responder.access()}, former);
    responder.status = V_OCSP_CERTSTATUS_GOOD;
    // The authority itself may answer after its end, and so may a deputy whose certificate is
    // still valid. A deputy that has expired may not.
    for (const auto& [signer, verdict] :
         {std::pair(&former, goodByOcsp), {&deputy, goodByOcsp}, {&formerDeputy, notChecked}}) {
        responder.signer = signer;
        EXPECT_EQ(check(old, {.date = then, .issuer = &former}), verdict);
    }
    // This list ended a day ago. From an authority that still works, such a list is refused,
    // because there should be a newer one. This authority has expired and makes no more lists, so
    // its last one counts for the earlier date.
    server.content = {.body = makeCrl(former, {}, -1)};  // the last list of the authority
    EXPECT_EQ(check(issueWith({lists(server.point())}, former), {.date = then, .issuer = &former}),
              goodByList);
}

TEST(Revocation, ChainsAreChecked) {
    const UserStores stores;
    ListServer server{.content = {.body = caList({{&TestPki::signer(), "200101000000Z"}})}};
    const TestIdentity identity = issueWith({lists(server.point())});
    // `extra` offers the issuers, which the signer's certificate doesn't contain. That the root is
    // among them doesn't make it a trusted one.
    std::vector<PDFCert> chain, extra = {load(TestPki::intermediate()), load(TestPki::root())};
    // Builds the chain and checks revocation on the way. The result is 2 when the chain is good
    // and 0 in the failures below. The checked certificate comes first in the chain, and its
    // source tells which failure it was.
    const auto judge = [&] {
        return load(identity).getChain(chain, extra, true, nullptr, nullptr, nullptr, 0, 0);
    };
    // Servers are only asked about certificates that lead to a trusted root.
    EXPECT_EQ(judge(), 0);
    EXPECT_EQ(chain.front().getValid(), 3);
    EXPECT_TRUE(server.server.requests().empty());
    ASSERT_TRUE(quillmark::KeyStore(quillmark::StoreKind::trustedRoots).add(*TestPki::root().certificate));
    EXPECT_EQ(judge(), 2);
    server.content = {.body = caList({{&identity, "200101000000Z"}})};
    EXPECT_EQ(judge(), 0);
    // The chain leads to a trusted root now, so a result of 0 can only come from the list, and the
    // source confirms that.
    EXPECT_EQ(chain.front().getValid(), 1);
}

// The authority has a new key, and signs all its lists with this key. For a certificate that the old key
// signed, such a list counts only when it states its own address. Otherwise somebody could send us a list
// that is only about certificates signed with the new key.
TEST(Revocation, AnotherKeyOfTheAuthorityMaySignLists) {
    ListServer server, rootServer;
    const TestIdentity &root = TestPki::root(), &issuer = TestPki::intermediate();
    const TestIdentity identity = issueWith({lists(server.point())});
    // Has to match the subject of the intermediate authority. A list names its signer only by
    // name, so this makes the lists of both keys look as if they came from the same authority.
    const std::vector<TestNameEntry> name = {
        {"C", "JP"}, {"O", "QuillMark Tests"}, {"CN", "Test Intermediate"}};
    const TestExtension authority = {"basicConstraints", "critical,CA:TRUE"},
                        usage = {"keyUsage", "critical,keyCertSign,cRLSign"};
    // Makes another certificate with the name of the authority. Each variant below falls short in
    // one respect, such as its certifier, its usage or its end, so a case that fails points to one
    // rule.
    const auto other = [&](const std::vector<TestExtension>& extensions, const TestIdentity& certifier,
                           const char* notAfter = "", const char* key = nullptr) {
        return issueCertificate({.subject = name,
                                 .issuer = &certifier,
                                 .extensions = extensions,
                                 .notBefore = "20200101000000Z",
                                 .notAfter = notAfter,
                                 .storedKey = key});
    };
    const TestIdentity sibling = issueCertificate(
        {.subject = {{"CN", "Below the same root"}}, .issuer = &root, .extensions = {authority, usage}});
    // Names the list of the root, since the new certificate itself may be revoked, and the check
    // has to find that out before it believes its lists.
    const TestIdentity renewed =
                           other({authority, usage, lists(rootServer.point())}, root, "", "secondSigner"),
                       ofSibling = other({authority, usage}, sibling), noAuthority = other({usage}, root),
                       noLists = other({authority, {"keyUsage", "critical,keyCertSign"}}, root),
                       expired = other({authority, usage}, root, "20210101000000Z");
    // A certificate from the old key that holds the new key. If the list counted, the signer of
    // the list would decide about its own key.
    const TestIdentity sameKey = other({authority, usage, lists(server.point())}, issuer, "", "secondSigner");
    const std::string here = "fullname:" + server.point(), there = "fullname:" + server.point("/other");
    const std::string rootList = makeCrl(root, {});
    // Only the sound signer with a list that states its own address is believed. The fields at the
    // end have defaults for this sound case, so each row gives only what differs from it.
    const struct {
        const char* what;
        const TestIdentity& signer;
        std::string scope;
        Verdict verdict;
        std::vector<TestRevocation> revoked = {};
        std::string rootList = makeCrl(TestPki::root(), {});
        const TestIdentity* checked = nullptr;
    } cases[] = {
        {"sound", renewed, here, goodByList},
        {"revoked", renewed, here, revokedByList, {{&identity, "200101000000Z"}}},
        {"states no address", renewed, "", notChecked},
        {"states no address, only about users", renewed, "onlyuser:TRUE", notChecked},
        {"states another address", renewed, there, notChecked},
        {"the new key is revoked", renewed, here, notChecked, {}, makeCrl(root, {&renewed})},
        {"no list says whether the new key is revoked", renewed, here, notChecked, {}, ""},
        {"certified by somebody else", ofSibling, here, notChecked},
        {"no authority", noAuthority, here, notChecked},
        {"may not sign lists", noLists, here, notChecked},
        {"expired", expired, here, notChecked},
        {"the checked certificate has the new key, too", renewed, here, notChecked, {}, rootList, &sameKey},
    };
    for (const auto& test : cases) {
        // Each case gets stores of its own, so the signer from one case can't help the next.
        const UserStores stores;
        stores.put("ROOT", root);
        // The vector gets no element when the scope is empty, so the list then lacks the extension
        // entirely. An extension with an empty value would be another case.
        server.content = {.body = makeCrl({.issuer = &test.signer,
                                           .revoked = test.revoked,
                                           .extensions = std::vector<TestExtension>(
                                               test.scope.empty() ? 0 : 1,
                                               {"issuingDistributionPoint", "critical," + test.scope})})};
        rootServer.content = {.body = test.rootList};
        // Has the old issuer and the sibling, but not the signer of the list. So that certificate
        // can only be found in a store.
        std::vector<PDFCert> chain, extra = {load(issuer), load(sibling)};
        const auto judge = [&] {
            PDFCert certificate = load(test.checked ? *test.checked : identity);
            const bool isGood =
                certificate.getChain(chain, extra, true, nullptr, nullptr, nullptr, 0, 0) == 2;
            return Verdict{isGood, chain.front().getValid()};
        };
        // Every case is first judged without the signer's certificate, and none may accept the
        // list. Whatever changes in the second call is due to the certificate that is added in
        // between.
        EXPECT_EQ(judge(), notChecked) << test.what;  // no store has the certificate of the list's signer
        stores.put("ADDRESSBOOK", test.signer);
        EXPECT_EQ(judge(), test.verdict) << test.what;
    }
}
