/*
 * Checks the HTTP client against servers on this machine. Most tests start a LocalHttpServer whose
 * handler chooses a Reply by the request's target, fetch from it with fetchHttp or HttpDownload,
 * and compare status, headers, body and kind of failure. The certificate test needs TLS, so it
 * runs openssl's server and a child process with its own view of the trusted certificates. Some
 * tests change what belongs to the whole process, such as environment variables or the handling of
 * SIGPIPE.
 */
#include "platform/httpClient.h"

#include <gtest/gtest.h>
#include <sched.h>
#include <sys/mount.h>
#include <sys/wait.h>
#include <unistd.h>

#include <array>
#include <csignal>
#include <filesystem>

#include "support/faults.h"
#include "support/localHttpServer.h"
#include "support/runTool.h"
#include "support/temporaryFolder.h"
#include "support/testPki.h"

using namespace std::chrono_literals;
using quillmark::fetchHttp;
using quillmark::HttpDownload;
using quillmark::HttpMethod;
using quillmark::HttpReply;
using Kind = quillmark::HttpFailure::Kind;
using Reply = LocalHttpServer::Reply;
using Request = LocalHttpServer::Request;

namespace {

// Reduces a failure to its kind, so that one comparison covers success (nullopt) and each sort of
// failure. On the way it demands that a failure comes with a text.
std::optional<Kind> kindOf(const std::optional<quillmark::HttpFailure>& failure) {
    EXPECT_TRUE(!failure || !failure->text.empty());
    return failure ? std::optional(failure->kind) : std::nullopt;
}

}  // namespace

// The client loads its library, libcurl, at the first call. When this fails because too many files are open,
// a later call tries again.
TEST(HttpClient, IsReadyAsSoonAsItsLibraryCanBeLoaded) {
#ifdef __SANITIZE_ADDRESS__
    GTEST_SKIP() << "without file descriptors, the sanitizer can't look at memory";
#endif
    {
        // The block ends the shortage before the next call. This proves something only when no
        // earlier call in the same process has loaded the library.
        const NoFileDescriptors none;
        static_cast<void>(quillmark::serverOf("http://a.example/"));
    }
    EXPECT_EQ(quillmark::serverOf("http://a.example/"), "http://a.example");
}

TEST(HttpClient, SendsTheRequestAndGivesTheReply) {
    // The length is given because the text starts with a zero byte, at which the constructor
    // without a length would stop.
    const std::string binary("\0\x1F\x8B\r\n", 5);
    LocalHttpServer server([&](const Request& request) {
        if (request.target == "/moved") {
            return Reply{.status = 303, .headers = {{"Location", "/%e3%81%82 b?c=d"}}, .body = "not this"};
        }
        // The body repeats what the client sent, so the test can see the request body in the
        // reply. The data isn't valid gzip, though the header says so: the client has to hand it
        // out undecoded.
        return Reply{.status = 404,
                     .headers = {{"Content-Type", "text/xml; charset=UTF-8"}, {"Content-Encoding", "gzip"}},
                     .body = binary + request.body,
                     .chunked = request.method == "POST"};
    });
    const HttpReply reply =
        fetchHttp({.method = HttpMethod::post,
                   .address = server.address("/moved"),
                   .headers = {{"Content-Type", "application/ocsp-request"}, {"X-Empty", ""}},
                   .body = binary});
    // A 404 is a complete reply, not a failure.
    EXPECT_EQ(kindOf(reply.failure), std::nullopt);
    EXPECT_EQ(reply.head.status, 404);
    EXPECT_EQ(reply.head.contentType(), "text/xml");
    EXPECT_EQ(reply.head.header("content-ENCODING"), "gzip");
    // The headers are those of the last reply only, and a missing one reads as empty text. The
    // Location of the 303 must be gone.
    EXPECT_EQ(reply.head.header("Location"), "");
    EXPECT_EQ(reply.body, binary + binary);
    const Request last = server.requests().back();
    // After the redirect the client still uses POST and sends the body again, hence binary twice
    // above.
    EXPECT_EQ(last.method, "POST");
    // The escapes that the Location has already stay as they are, even in lower case. Only the
    // bare space is escaped.
    EXPECT_EQ(last.target, "/%e3%81%82%20b?c=d");
    EXPECT_EQ(last.header("Content-Type"), "application/ocsp-request");
    EXPECT_EQ(last.header("User-Agent"), quillmark::httpAgentName());

    // An existing %20 stays, but the % of %zz starts no valid escape and becomes %25. The line
    // break becomes %0D%0A, so what follows it stays part of the target and can't turn into a
    // header.
    fetchHttp({.address = server.address("/a b%20\xE3\x81\x82%zz\"\r\nX: y")});
    EXPECT_EQ(server.requests().back().target, "/a%20b%20%E3%81%82%25zz%22%0D%0AX:%20y");
    EXPECT_EQ(server.requests().back().method, "GET");
}

TEST(HttpClient, EachFailureHasItsKind) {
    const std::string large(3000000, 'x');
    LocalHttpServer server([&](const Request& request) -> Reply {
        const std::string& target = request.target;
        if (target == "/file") {
            return {.status = 302, .headers = {{"Location", "file:///etc/passwd"}}};
        }
        if (target.starts_with("/hop")) {
            // Counts down: /hop5 leads to /hop4 and so on to /hop0, which makes five redirects
            // before the body arrives.
            const int left = std::stoi(target.substr(4));
            return left == 0
                       ? Reply{.body = "arrived"}
                       : Reply{.status = 302, .headers = {{"Location", "/hop" + std::to_string(left - 1)}}};
        }
        if (target == "/noise") {
            return {.raw = "SSH-2.0 hello\r\n"};
        }
        if (target == "/nothing") {
            return {.raw = "\r\n"};
        }
        if (target == "/silent") {
            return {.silent = true};
        }
        if (target == "/drip") {
            // At 20 ms per byte, about 50 of the 3000000 bytes can arrive within the limit of 1000
            // ms set below. Data keeps coming, so only the limit for the whole transfer can end
            // this.
            return {.body = large, .perByte = 20ms};
        }
        if (target == "/endlessHead") {
            return {.raw = "HTTP/1.1 200 OK\r\n" + large};
        }
        // Serves /cut and /cutChunks: the connection closes after half of the body, once with a
        // plain body and once with a chunked one.
        return {.body = large, .chunked = target == "/cutChunks", .closeAfter = 1500000};
    });
    // No server is started on this port, so connecting has to fail.
    const std::string closed = "http://127.0.0.1:" + std::to_string(freePort());
    const struct {
        std::string address;
        std::optional<Kind> kind;
        int status;
        // Rows that leave this out use the client's default limits.
        quillmark::HttpLimits limits{};
    } cases[] = {
        {"ftp://127.0.0.1/x", Kind::address, 0},
        {"127.0.0.1/x", Kind::address, 0},
        {"http://", Kind::address, 0},
        {server.address("/file"), Kind::address, 0},
        {server.address("/hop5"), std::nullopt, 200},
        {server.address("/hop6"), Kind::address, 0},
        {closed, Kind::connection, 0},
        {server.address("/noise"), Kind::noHttp, 0},
        {server.address("/nothing"), Kind::noHttp, 0},
        {server.address("/endlessHead"), Kind::noHttp, 0},
        {server.address("/silent"), Kind::timeLimit, 0, {.idle = 100ms}},
        {server.address("/drip"), Kind::timeLimit, 200, {.whole = 1000ms}},
        {server.address("/cut"), Kind::cutOff, 200},
        {server.address("/cutChunks"), Kind::cutOff, 200},
    };
    for (const auto& [address, kind, status, limits] : cases) {
        SCOPED_TRACE(address);
        const HttpReply reply = fetchHttp({.address = address, .limits = limits});
        EXPECT_EQ(kindOf(reply.failure), kind);
        // The status is 0 when no final reply came. This includes refused redirects: the 302 of
        // /file or /hop6 isn't reported.
        EXPECT_EQ(reply.head.status, status);
        // fetchHttp gives the whole body or nothing. For /cut, the part that did arrive is
        // dropped.
        EXPECT_EQ(reply.body, kind ? "" : "arrived");
    }
    // The limit of 100000 bytes is reached long before the server closes at 1500000, so the kind
    // is tooLarge and not cutOff.
    const HttpReply reply = fetchHttp({.address = server.address("/cut"), .limits = {.bodyBytes = 100000}});
    EXPECT_EQ(kindOf(reply.failure), Kind::tooLarge);
    // A line break in a header's value would start another header, so the request is refused.
    EXPECT_EQ(kindOf(fetchHttp({.address = server.address(), .headers = {{"X", "a\r\nY: b"}}}).failure),
              Kind::address);
}

TEST(HttpClient, DownloadHandsOutWhatArrivedBeforeAFailure) {
    std::string body;
    // Consecutive numbers make a lost, repeated or swapped piece visible. They come to 2288890
    // characters, so the cut at 1234567 falls near the middle.
    for (int i = 0; i < 400000; ++i) {
        body += std::to_string(i);
    }
    LocalHttpServer server([&](const Request& request) -> Reply {
        if (request.target == "/whole") {
            return {.body = body};
        }
        return {.body = body, .closeAfter = request.target == "/head" ? 0 : 1234567};
    });
    const struct {
        const char* target;
        std::size_t length;
        std::optional<Kind> kind;
    } cases[] = {
        {"/whole", body.size(), std::nullopt},
        {"/half", 1234567, Kind::cutOff},
        {"/head", 0, Kind::cutOff},
    };
    for (const auto& [target, length, kind] : cases) {
        SCOPED_TRACE(target);
        HttpDownload download({.address = server.address(target)});
        EXPECT_EQ(download.head().status, 200);
        std::string read;
        std::array<char, 1021> piece;
        // A count of 0 means the end or a failure. Only failure() tells which, so it is asked
        // after the loop.
        while (const std::size_t count = download.read(piece)) {
            read.append(piece.data(), count);
        }
        // Compared inside EXPECT_TRUE, so that a mismatch prints the length and not megabytes of
        // text.
        EXPECT_TRUE(read == body.substr(0, length)) << read.size();
        EXPECT_EQ(kindOf(download.failure()), kind);
        EXPECT_EQ(download.read(piece), 0u);
    }
    // Destroyed without a single read: giving up a download midway must neither hang nor crash.
    HttpDownload abandoned({.address = server.address("/whole")});
}

TEST(HttpClient, ServerThatClosesDoesNotEndTheProcess) {
    std::signal(SIGPIPE, SIG_DFL);  // a SIGPIPE now ends this test program
    LocalHttpServer server([](const Request&) { return Reply{}; });
    // The body sent below is 500 times this limit, so the client is still writing when the server
    // gives up.
    server.refuseBodiesOver(100000);
    const HttpReply reply = fetchHttp(
        {.method = HttpMethod::post, .address = server.address(), .body = std::string(50000000, 'x')});
    EXPECT_EQ(kindOf(reply.failure), Kind::noHttp);
}

TEST(HttpClient, TrustsOnlyKnownCertificatesOfTheHost) {
    TemporaryFolder folder;
    const std::string key = folder.file("key.pem"), certificate = folder.file("certificate.pem");
    ASSERT_EQ(runTool({"openssl", "req", "-x509", "-newkey", "rsa:2048", "-nodes", "-days", "2", "-subj",
                       "/CN=localhost", "-addext", "subjectAltName=DNS:localhost", "-keyout", key, "-out",
                       certificate})
                  .exitCode,
              0);
    const int port = freePort();
    BackgroundTool server(
        {"openssl", "s_server", "-accept", std::to_string(port), "-cert", certificate, "-key", key, "-www"},
        port);
    // Keeps requests to this machine away from any proxy that the environment names.
    EnvironmentVariable noProxy("no_proxy", "127.0.0.1,localhost");
    const std::string onPort = ":" + std::to_string(port) + "/";
    // The certificate is self-signed and not yet named as a root, so it must be refused.
    EXPECT_EQ(kindOf(fetchHttp({.address = "https://localhost" + onPort}).failure), Kind::certificate);
    EnvironmentVariable roots("SSL_CERT_FILE", certificate);
    EXPECT_EQ(fetchHttp({.address = "https://localhost" + onPort}).head.status, 200);
    // The certificate is trusted by now, but it names localhost and not this address.
    EXPECT_EQ(kindOf(fetchHttp({.address = "https://127.0.0.1" + onPort}).failure), Kind::certificate);

    // A child process gets another /etc/ssl/certs, with the server's certificate as the only trusted one.
    const std::string system = folder.file("system"), systemFile = "/etc/ssl/certs/ca-certificates.crt";
    std::filesystem::create_directory(system);
    std::filesystem::copy(certificate, system + "/ca-certificates.crt");
    // Makes the links, named by hash, through which OpenSSL finds a certificate in a folder.
    ASSERT_EQ(runTool({"openssl", "rehash", system}).exitCode, 0);
    writeFile(folder.file("other.pem"), TestPki::root().certificatePem());
    const pid_t child = fork();
    if (child == 0) {
        // The new user namespace lets an ordinary user mount, and the new mount namespace hides
        // the mount from all other processes. The former needs a process with a single thread,
        // which a fresh child is.
        if (unshare(CLONE_NEWUSER | CLONE_NEWNS) != 0 ||
            mount(system.c_str(), "/etc/ssl/certs", nullptr, MS_BIND, nullptr) != 0) {
            // _exit runs no destructors. The child has copies of folder and server, whose cleanup
            // belongs to the parent.
            _exit(2);
        }
        const auto isTrusted = [&](const std::optional<std::string>& file) {
            const EnvironmentVariable named("SSL_CERT_FILE", file);
            return fetchHttp({.address = "https://localhost" + onPort}).head.status == 200;
        };
        // A file named by SSL_CERT_FILE takes the place of the system's roots and isn't added to
        // them. So the server must be refused here, although the mounted folder has its
        // certificate.
        const bool isReplaced = !isTrusted(folder.file("other.pem"));
        _exit(isTrusted(std::nullopt) && isTrusted(systemFile) && isReplaced ? 0 : 1);
    }
    int status = 0;
    waitpid(child, &status, 0);
    if (WEXITSTATUS(status) == 2) {
        GTEST_SKIP() << "this system doesn't let a process replace /etc/ssl/certs for itself alone";
    }
    // Comparing the whole status also catches a child that was ended by a signal.
    EXPECT_EQ(status, 0);
}
