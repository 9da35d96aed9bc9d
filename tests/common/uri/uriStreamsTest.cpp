/*
 * Opens streams through LxUri for files, web addresses and a resolver, and finds and loads
 * modules. The caller owns what getStream() returns, so the tests hold it in a unique_ptr. An
 * output stream goes back to releaseOStream(), which puts the new content in place and tells
 * whether all went well. The web tests run against a local server whose replies depend on the
 * requested path. Throughout, a transfer that breaks off must end in bad(), while a complete one
 * ends in eof().
 */
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/stat.h>

#include <algorithm>
#include <csignal>
#include <filesystem>
#include <memory>
#include <sstream>

#include "common/streams/LxMemStream.h"
#include "common/uri/LxUri.h"
#include "common/utf8.h"
#include "support/environmentVariable.h"
#include "support/localHttpServer.h"
#include "support/runTool.h"
#include "support/temporaryFolder.h"

namespace fs = std::filesystem;
using icu::UnicodeString;
using TrelCommon::LxMemStream;
using TrelCommon::LxUri;
using Stream = std::unique_ptr<std::istream>;

namespace {

LxUri web(const std::string& address) {
    return LxUri(UnicodeString::fromUTF8(address));
}

// Ends at an end and at a failure alike, so the state of the stream has to be looked at
// afterwards.
std::string readByteByByte(std::istream& stream) {
    std::string result;
    for (char character; stream.get(character);) {
        result += character;
    }
    return result;
}

// Gives false both when nothing opens and when the content can't be stored. releaseOStream() takes
// the stream back, so it must not be deleted here.
bool write(const UnicodeString& target, const std::string& content) {
    LxUri uri;
    std::ostream* stream = uri.createOStream(target);
    if (!stream) {
        return false;
    }
    *stream << content;
    return uri.releaseOStream(stream);
}

}  // namespace

TEST(UriStreams, FilesWhateverTheirNames) {
    const EnvironmentVariable locale("LC_ALL", "C");
    TemporaryFolder folder;
    // In a URI the colon, "#", "%20" and the backslash would have a meaning of their own, and the
    // last name isn't valid UTF-8. All must reach the file system byte for byte, even in the "C"
    // locale. Each file contains its own name, so a mix-up would show.
    for (const char* name :
         {"契約書.pdf", "blank at the end ", "report:final.pdf", "a#b%20.pdf", "a\\b.pdf", "\x83\x5c.pdf"}) {
        const LxUri uri = LxUri::fromPath(folder.file(name));
        EXPECT_TRUE(write(uri, name)) << name;
        EXPECT_EQ(readFile(folder.file(name)), name);
        const Stream stream(uri.getStream());
        ASSERT_TRUE(stream) << name;
        EXPECT_EQ(readByteByByte(*stream), name);
        EXPECT_FALSE(stream->bad());
    }
}

TEST(UriStreams, WhatDoesNotOpen) {
    TemporaryFolder folder;
    const fs::path old = fs::current_path();
    // A text wrongly taken for a relative file name would leave a file in this empty folder, where
    // the count after the loop finds it.
    fs::current_path(folder.path());
    // Some texts show their nature only once unescaped: "file:%43:x" becomes the drive path "C:x",
    // and %00 becomes a zero byte, at which a C function would take the name to end.
    for (const char16_t* text :
         {u"", u".", u"C:\\x.pdf", u"\\\\server\\share\\x", u"file:x%00y", u"file:%43:x", u"missing/x",
          u"http://127.0.0.1:1/x", u"data:,x", u"jar:file:p.zip!/x"}) {
        EXPECT_FALSE(Stream(LxUri(text).getStream())) << utf8(text);
        EXPECT_FALSE(write(text, "x")) << utf8(text);
    }
    EXPECT_EQ(filesIn("."), 0u);
    EXPECT_FALSE(LxUri().releaseOStream(nullptr));
    fs::current_path(old);
}

TEST(UriStreams, ResolverIsAskedFirst) {
    struct Resolver : TrelCommon::LxUriReferenceResolver {
        // A null result leaves the URI to the normal way of opening, as for the file below. The
        // thrown int is no std::exception, so the error text can only be a general one.
        std::istream* resolveStream(const UnicodeString& uri) const override {
            if (uri.startsWith(u"throw:")) {
                throw 1;
            }
            return uri.startsWith(u"own:") ? new std::istringstream(utf8(uri)) : nullptr;
        }
    } resolver;
    TemporaryFolder folder;
    writeFile(folder.file("x"), "file");
    EXPECT_EQ(LxUri::setUriReferenceResolver(&resolver), nullptr);
    const Stream own(LxUri(u"own:text").getStream());
    const Stream file(LxUri::fromPath(folder.file("x")).getStream());
    UnicodeString error;
    EXPECT_FALSE(Stream(LxUri(u"throw:").getStream(nullptr, &error)));
    // The resolver is a local object, so it is taken out again before the assertion below can
    // leave the test early. The streams it gave stay readable.
    EXPECT_EQ(LxUri::setUriReferenceResolver(nullptr), &resolver);
    EXPECT_EQ(utf8(error), "Unknown exception");
    ASSERT_TRUE(own && file);
    EXPECT_EQ(readByteByByte(*own), "own:text");
    EXPECT_EQ(readByteByByte(*file), "file");
}

TEST(UriStreams, FileChangesOnlyOnSuccess) {
    TemporaryFolder folder;
    const std::string path = folder.file("contract.pdf");
    writeFile(path, "old");
    chmod(path.c_str(), 0640);
    fs::create_symlink("contract.pdf", folder.file("link"));
    LxUri uri = LxUri::fromPath(folder.file("link"));

    // Deleting the stream without releaseOStream() gives up the change, and the old content stays.
    delete &(*uri.createOStream(uri) << "abandoned");
    EXPECT_EQ(readFile(path), "old");

    // The output may be the input.
    const Stream input(uri.getStream());
    std::ostream* output = uri.createOStream(uri);
    ASSERT_TRUE(input && output);
    *output << "new";
    EXPECT_TRUE(uri.releaseOStream(output));
    // The input was opened before the file was replaced, so it still reads the old content.
    EXPECT_EQ(readByteByByte(*input), "old");
    EXPECT_EQ(readFile(path), "new");
    // The change has to go through the link to the file behind it, and that file keeps its
    // permissions.
    EXPECT_TRUE(fs::is_symlink(folder.file("link")));
    EXPECT_EQ(fs::status(path).permissions(), fs::perms(0640));

    EXPECT_FALSE(write(u"/dev/full", "x"));

    rlimit old{};
    getrlimit(RLIMIT_FSIZE, &old);
    // By default this signal ends the process when a file grows past the limit. Ignored, it lets
    // the write fail with an error instead.
    std::signal(SIGXFSZ, SIG_IGN);
    // Only the soft limit is lowered, since a process without privileges can't raise a lowered
    // hard limit again.
    const rlimit small{65536, old.rlim_max};
    setrlimit(RLIMIT_FSIZE, &small);
    const bool written = write(uri, std::string(1000000, 'x'));
    // Restored before the checks, so that the limit can't affect the output of the test program
    // itself.
    setrlimit(RLIMIT_FSIZE, &old);
    EXPECT_FALSE(written);
    EXPECT_EQ(readFile(path), "new");
    // Just the file and the link are left, so the failed attempts leave no temporary file behind.
    EXPECT_EQ(filesIn(folder.path()), 2u);
}

TEST(UriStreams, TransferThatBreaksOffIsNoEnd) {
    std::string body;
    for (int i = 0; i < 20000; ++i) {
        // Since 7 and 256 have no common factor, every byte value occurs, including zero and 0xFF,
        // which careless code confuses with EOF.
        body += static_cast<char>(i * 7);
    }
    LocalHttpServer server([&](const LocalHttpServer::Request& request) {
        LocalHttpServer::Reply reply{.body = body};
        reply.chunked = request.target.find("chunked") != std::string::npos;
        if (request.target.find("cut") != std::string::npos) {
            // Closes the connection after 10,000 of the 20,000 bytes. In the chunked case the
            // final chunk is then missing, otherwise the announced length isn't reached.
            reply.closeAfter = body.size() / 2;
        }
        return reply;
    });
    for (const char* target : {"/whole", "/whole-chunked", "/cut", "/cut-chunked"}) {
        const bool isCut = std::string_view(target).starts_with("/cut");
        const std::string expected = isCut ? body.substr(0, body.size() / 2) : body;
        const LxUri uri = web(server.address(target));

        const Stream stream(uri.getStream());
        ASSERT_TRUE(stream) << target;
        EXPECT_TRUE(readByteByByte(*stream) == expected) << target;
        EXPECT_EQ(stream->bad(), isCut) << target;
        EXPECT_EQ(stream->eof(), !isCut) << target;

        const Stream inOneBlock(uri.getStream());
        // One byte more than the body makes even the complete transfer run into its end within a
        // single read().
        std::string block(body.size() + 1, ' ');
        inOneBlock->read(block.data(), static_cast<std::streamsize>(block.size()));
        EXPECT_TRUE(block.substr(0, static_cast<std::size_t>(inOneBlock->gcount())) == expected) << target;
        EXPECT_EQ(inOneBlock->bad(), isCut) << target;

        // The LxMemStream takes over the source. With blocks of 8192, the cut after 10,000 bytes
        // falls into the second block.
        LxMemStream memory(uri.getStream(), 8192, true);
        EXPECT_TRUE(readByteByByte(memory) == expected) << target;
        EXPECT_EQ(memory.bad(), isCut) << target;
        memory.clear();
        // clear() resets only the state flags. The memory stream still knows that its source broke
        // off, so it has no end to seek to.
        EXPECT_EQ(memory.seekg(0, std::ios::end).fail(), isCut) << target;
    }
}

TEST(UriStreams, PutsBackAcrossReads) {
    const std::string body(30000, 'x');
    LocalHttpServer server([&](const auto&) { return LocalHttpServer::Reply{.body = body + "0123456789"}; });
    const Stream stream(web(server.address()).getStream());
    ASSERT_TRUE(stream);
    for (std::size_t i = 0; i < body.size() + 10; ++i) {
        // Each byte is read, put back and read again, so the step back is also tried right after
        // the buffer was refilled. The digits at the end would reveal a position that slipped
        // among the equal characters.
        const int character = stream->get();
        ASSERT_TRUE(stream->unget()) << i;
        ASSERT_EQ(stream->get(), character) << i;
    }
    EXPECT_EQ(stream->get(), EOF);
}

TEST(UriStreams, WebAnswers) {
    LocalHttpServer server([](const LocalHttpServer::Request& request) -> LocalHttpServer::Reply {
        const std::string& target = request.target;
        if (target == "/xml") {
            return {.headers = {{"Content-Type", "text/xml; charset=UTF-8"}}};
        }
        // A web server must not be able to redirect the reader to a local file.
        if (target == "/to-file") {
            return {.status = 302, .headers = {{"Location", "file:///etc/passwd"}}};
        }
        if (target.starts_with("/hops")) {  // "/hops5" needs five redirects
            // "/hops5" leads through 4, 3, 2 and 1 to "/xml". The sixth redirect of "/hops6" is
            // one too many.
            const int left = std::stoi(target.substr(5));
            const std::string next = left > 1 ? "/hops" + std::to_string(left - 1) : "/xml";
            return {.status = 302, .headers = {{"Location", next}}};
        }
        if (target == "/nonsense") {
            return {.raw = "no web server\r\n\r\n"};
        }
        return {.status = 404, .body = "nothing here"};
    });
    const struct {
        const char* target;
        bool opens;
        const char* error;
    } cases[] = {
        {"/xml", true, ""},
        {"/hops5", true, ""},
        {"/hops6", false, ""},
        {"/to-file", false, ""},
        {"/missing", false, "HTTP status is 404"},
        {"/nonsense", false, "Cannot get HTTP status"},
    };
    for (const auto& c : cases) {
        // The start value shows what getStream() touches: the type changes only on success, while
        // the error is overwritten in every case. It is also empty for the refused redirects, so
        // only the null stream tells that opening failed. The type comes without its charset
        // parameter.
        UnicodeString type(u"unset");
        UnicodeString error(u"unset");
        EXPECT_EQ(Stream(web(server.address(c.target)).getStream(&type, &error)) != nullptr, c.opens)
            << c.target;
        EXPECT_EQ(utf8(error), c.error) << c.target;
        EXPECT_EQ(utf8(type), c.opens ? "text/xml" : "unset") << c.target;
    }
}

TEST(UriStreams, SelfSignedServerIsRefused) {
    TemporaryFolder folder;
    const std::string key = folder.file("key.pem");
    const std::string certificate = folder.file("certificate.pem");
    // "-nodes" leaves the key unencrypted, so the server can start without asking for a password.
    // The certificate names the IP address because the client connects by address and not by host
    // name.
    ASSERT_EQ(runTool({"openssl", "req", "-x509", "-newkey", "rsa:2048", "-nodes", "-subj", "/CN=localhost",
                       "-addext", "subjectAltName=IP:127.0.0.1", "-keyout", key, "-out", certificate})
                  .exitCode,
              0);
    const int port = freePort();
    const BackgroundTool server({"openssl", "s_server", "-www", "-accept",
                                 "127.0.0.1:" + std::to_string(port), "-key", key, "-cert", certificate},
                                port);
    // Keeps a proxy set in the environment from standing between the client and the local server.
    const EnvironmentVariable noProxy("no_proxy", "127.0.0.1");
    const LxUri uri = web("https://127.0.0.1:" + std::to_string(port) + "/");
    EXPECT_FALSE(Stream(uri.getStream()));
    const EnvironmentVariable roots("SSL_CERT_FILE", certificate);
    EXPECT_TRUE(Stream(uri.getStream()));  // the same server opens when its certificate is trusted
}

TEST(UriStreams, Gzip) {
    TemporaryFolder folder;
    const struct {
        std::string content;
        bool isGzip;
    } cases[] = {{"\x1f\x8b", true}, {"\x1f\x8b\x08", true}, {"\x1f", false}, {"", false}, {"PK", false}};
    for (const auto& c : cases) {
        writeFile(folder.file("x"), c.content);
        EXPECT_EQ(LxUri::fromPath(folder.file("x")).isGzip(), c.isGzip);
        // The stream is judged from its start although one byte was already taken. The "?" gives
        // the empty content a byte to take; looking for two bytes then hits the end, and good()
        // must still hold afterwards.
        std::istringstream stream(c.content + "?");
        stream.get();
        EXPECT_EQ(LxUri::isGzip(stream), c.isGzip);
        EXPECT_TRUE(stream.good());
    }
    EXPECT_FALSE(LxUri(u"missing").isGzip());

    const std::string packed = runTool({"gzip", "-c"}, "text").output;
    writeFile(folder.file("a b.gz"), packed);
    // The temporary Stream lives until the end of the full expression, so it can be read inside
    // this call. The blank in the name checks that the escaped path is turned back.
    EXPECT_EQ(readByteByByte(*Stream(LxUri::fromPath(folder.file("a b.gz")).getGzipStream())), "text");
    std::istringstream source(packed);
    EXPECT_EQ(readByteByByte(*Stream(LxUri::getGzipStream(source))), "text");
    EXPECT_EQ(LxUri::fromPath(folder.path()).getGzipStream(), nullptr);
    EXPECT_EQ(LxUri(u"http://127.0.0.1/a.gz").getGzipStream(), nullptr);
}

TEST(UriModules, FolderAndLibrary) {
    TemporaryFolder folder;
    // This is the folder of the running test program, which serves when neither the variable nor
    // the module leads to a folder.
    const std::string program = fs::read_symlink("/proc/self/exe").parent_path();
    const EnvironmentVariable good("QM_TEST_FOLDER", folder.path() + "/");
    const EnvironmentVariable bad("QM_TEST_MISSING", folder.file("missing"));
    // The variable comes first, but only if it names an existing folder. Its closing "/" must not
    // appear twice in the result, nor remain when no file is given.
    const auto path = [](const char* module, const char* file, const char* variable) {
        return utf8(LxUri::getModuleUri(module, file, variable).getLocalPath());
    };
    EXPECT_EQ(path("libTrelCommon41.so", "a b.so", "QM_TEST_FOLDER"), folder.file("a b.so"));
    EXPECT_EQ(path(nullptr, nullptr, "QM_TEST_FOLDER"), folder.path());
    EXPECT_EQ(path("libnotloaded.so", nullptr, "QM_TEST_MISSING"), program);
    EXPECT_EQ(path(nullptr, "x", nullptr), program + "/x");

    // The variable leads nowhere, so the URI must be found by way of the loaded library and name a
    // file that exists.
    const LxUri library = LxUri::getModuleUri("libTrelCommon41.so", "libTrelCommon41.so", "QM_TEST_MISSING");
    EXPECT_TRUE(library.isFileExists());
    void* module = library.loadLibrary();
    EXPECT_NE(module, nullptr);
    EXPECT_EQ(LxUri::getProcAddress(module, "no such function"), nullptr);
    // Gives back the handle from loadLibrary(), which has to stay loaded for as long as functions
    // from it are looked up.
    LxUri::freeLibrary(module);
    EXPECT_EQ(LxUri(u"").loadLibrary(), nullptr);
    EXPECT_EQ(LxUri::fromPath(folder.file("missing.so")).loadLibrary(), nullptr);
}
