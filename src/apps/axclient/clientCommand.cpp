/*
 * Carries out one step of a certificate or signature exchange, with files in place of a
 * connection. Run::start() finds the step from the options: choose() and sign() produce raw data
 * or an XML request, and the two functions for replies take apart what the server answered.
 * ClientCore does the work on certificates and XML, while Run checks options, reads files and
 * turns result codes into messages. Results leave through write(), which protects the inputs and
 * the key store. A Run serves one step, so the files carry data to the next one. The exit code is
 * 0 for success or a cancelled dialog, otherwise 1.
 */
#include "apps/axclient/clientCommand.h"

#include <algorithm>
#include <array>
#include <climits>
#include <cstdint>
#include <filesystem>
#include <fstream>
#include <optional>
#include <ostream>
#include <vector>

#include "apps/axclient/ClientCore.h"
#include "apps/cmd/commandLine.h"
#include "platform/fileReplacement.h"
#include "platform/keystore/keyStore.h"
#include "platform/largePages.h"
#include "platform/textEncoding.h"

namespace quillmark::client {

namespace {

constexpr std::string_view usage = R"(WynClientCmd : Ver0.10

  > WynClientCmd.exe -command [-options]
    -command : cert(証明書選択) か sign(署名データ生成) を指定
    -options : 入出力ファイルやオプションを指定

  command:

    -cert     : 署名証明書選択してX.509証明書ファイルを取得
      -certfile <filepath>  : 証明書出力ファイルの指定
    -cert xml : 署名証明書選択してX.509証明書ファイルを取得
      -sid <sessionid>      : セッションIDの指定
      -xmlfile <filepath>   : 証明書要求XML出力ファイルの指定
    -cert rep : 証明書応答XMLファイルの解析と署名対象データの取得
      -repfile <filepath>   : 証明書応答XML入力ファイルの指定
      -target <filepath>    : 署名対象出力ファイルの指定

    -sign     : 署名証明書にて署名対象に署名を行い署名データを取得
      -target <filepath>    : 署名対象入力ファイルの指定
      -pkcs7 <filepath>     : 署名データ出力ファイルの指定
      -certfile <filepath>  : (オプション)証明書入力ファイルの指定
      -type [detach/attach] : (オプション)署名タイプの指定
    -sign xml : 署名証明書にて署名対象に署名を行い署名データを取得
      -sid <sessionid>      : セッションIDの指定
      -target <filepath>    : 署名対象入力ファイルの指定
      -xmlfile <filepath>   : 署名要求XML出力ファイルの指定
      -certfile <filepath>  : (オプション)証明書入力ファイルの指定
      -type [detach/attach] : (オプション)署名タイプの指定
    -sign rep : 署名応答XMLファイルの解析とリダイレクト先の取得
      -repfile <filepath>   : 証明書応答XML入力ファイルの指定
      -redirect <urlfile>   : リダイレクト先出力ファイルの指定
)";

// The payload takes two hex digits for each byte. The largest signature that sign() accepts, 20480
// bytes, thus needs 40960 characters, which leaves room for the session ID and the XML around it.
constexpr std::size_t longestRequest = 102400;
// Both the buffer for a chosen certificate and the limit for the file of -certfile.
constexpr std::size_t longestCertificate = 8192;
constexpr std::size_t longestTarget = 10485760;
// This must stay above twice longestTarget, because a reply holds the target in hex: 10485760
// bytes are 20971520 digits, and the limit is 25165824.
constexpr std::size_t longestReply = 24 << 20;

// The bytes of a file, or nothing when it can't be read. When the file is longer than the limit, only its
// first part is read. This part is longer than the limit, too, so that the caller can see that the file is
// too long.
std::optional<std::string> readFile(const std::string& path, std::size_t limit = SIZE_MAX) {
    std::ifstream file(path, std::ios::binary);
    std::string bytes;
    std::error_code error;
    const std::uintmax_t size = std::filesystem::file_size(path, error);
    // Reserving is only a help. When the size is unknown, the loop below still reads the file to
    // its end.
    if (!error && size <= std::min<std::uintmax_t>(limit, INT_MAX)) {  // a longer file is refused later
        bytes.reserve(size);
        preferLargePages(bytes.data(), bytes.capacity());
    }
    std::array<char, 65536> piece;
    // The last piece is mostly shorter than the array, and read() then reports a failure although
    // bytes arrived. So gcount() decides. The limit is checked before each piece, so the result
    // exceeds it by 65536 bytes at most.
    while (bytes.size() <= limit && (file.read(piece.data(), piece.size()), file.gcount() > 0)) {
        bytes.append(piece.data(), static_cast<std::size_t>(file.gcount()));
    }
    // A file that couldn't be opened never reaches its end, so it gives nothing, whereas an empty
    // file gives an empty text.
    const bool isRead = bytes.size() > limit || (file.eof() && !file.bad());
    return isRead ? std::optional(std::move(bytes)) : std::nullopt;
}

std::span<const unsigned char> bytesOf(const std::string& text) {
    return {reinterpret_cast<const unsigned char*>(text.data()), text.size()};
}

// The result points into the buffer, which must outlive it. The length must not be negative, as
// the cast would make it huge; callers check this first.
template <typename Character>
std::string_view firstOf(const std::vector<Character>& buffer, int length) {
    return {reinterpret_cast<const char*>(buffer.data()), static_cast<std::size_t>(length)};
}

class Run {
public:
    Run(std::span<const std::string> words, std::ostream& output, ClientUi& ui)
        : output_(output),
          core_(0, ui, {"Select the certificate you want to use.", "使用する証明書を選択してください。"}) {
        options_.parse(words);
    }

    // The word behind -cert or -sign names the step. For example, "-cert xml -sid 5 -xmlfile
    // a.xml" ends in choose("xmlfile", true). When both commands are given, -cert wins.
    int start() {
        const bool isCertificate = options_.has("cert");
        if (!isCertificate && !options_.has("sign")) {
            output_ << *encodeText(*decodeText(usage, "UTF-8"), narrowEncoding()) << '\n';
            return 1;
        }
        const std::string step = options_.get(isCertificate ? "cert" : "sign");
        if (step == "rep") {
            return isCertificate ? readCertificateReply() : readSignatureReply();
        }
        if (step == "xml") {
            // Missing options are reported here, before a dialog opens.
            return !has("xmlfile", "outfile") || !has("sid", "sessionid") ? 1
                   : isCertificate                                        ? choose("xmlfile", true)
                                                                          : sign("xmlfile", true);
        }
        if (!step.empty()) {
            return fail(isCertificate ? "証明書処理の不明引数エラー。" : "署名データ処理の不明引数エラー。");
        }
        if (isCertificate) {
            return choose("certfile", false);
        }
        return has("pkcs7", "outfile") ? sign("pkcs7", false) : 1;
    }

private:
    void print(std::string_view text) { printLine(output_, text); }

    int fail(std::string_view text) {
        print(text);
        return 1;
    }

    int succeed(std::string_view text = "Done!") {
        print(text);
        return 0;
    }

    bool has(const std::string& option, const std::string& value) {
        // A session ID needs a value. For the other options it is enough that they are present, so
        // a path can still be empty later.
        if (option == "sid" ? !options_.get(option).empty() : options_.has(option)) {
            return true;
        }
        print("引数 -" + option + " <" + value + "> を指定して下さい。");
        return false;
    }

    int write(const std::string& option, std::string_view bytes) {
        const std::string path = options_.get(option);
        // equivalent() compares the files and not their names, so another spelling or a link to an
        // input is found, too. A file that doesn't exist gives an error and counts as different.
        // The output's own option is skipped: otherwise -cert rep could never replace an existing
        // -target file.
        const auto isRead = [&](const char* input) {
            std::error_code error;
            return input != option && std::filesystem::equivalent(options_.get(input), path, error);
        };
        // The output must not replace an input. It must not replace a file of the key store either, because
        // this file may hold somebody's only key.
        if (belongsToKeyStore(path) || isRead("target") || isRead("certfile") || isRead("repfile")) {
            return fail("出力ファイルの書き込みエラー。");
        }
        FileReplacement file(path);
        file.stream().write(bytes.data(), static_cast<std::streamsize>(bytes.size()));
        // The stream isn't checked after writing, so the result of commit() alone decides between
        // success and failure.
        return file.commit() ? succeed() : fail("出力ファイルの書き込みエラー。");
    }

    // The command line is in the user's encoding, but createRequest() reads the session ID as
    // UTF-8.
    std::string sessionId() const {
        return *encodeText(*decodeText(options_.get("sid"), narrowEncoding()), "UTF-8");
    }

    int choose(const std::string& outputOption, bool wantsRequest) {
        std::vector<unsigned char> certificate(longestCertificate);
        // With -orgdlg the user gets the plain list, which also takes certificates without a key.
        const int length = core_.selectCertificate(certificate, options_.has("orgdlg") ? 1 : 0);
        if (length > 0) {
            // The path can be empty here, because start() doesn't look at its value, and for a
            // plain -cert not even at its presence.
            if (options_.get(outputOption).empty()) {
                print("証明書ファイルの指定がありません。");
                return fail("引数 -" + outputOption + " <outfile> を指定して下さい。");
            }
            // createCertRequest() writes its whole input as hex. Without the cut, the unused rest
            // of the 8192 bytes would follow the certificate as zeros.
            certificate.resize(static_cast<std::size_t>(length));
            if (!wantsRequest) {
                return write(outputOption, firstOf(certificate, length));
            }
            std::vector<char> request(longestRequest);
            const int requestLength = core_.createCertRequest(sessionId(), certificate, request);
            return requestLength > 0 ? write(outputOption, firstOf(request, requestLength))
                                     : fail(noCertificateText);
        }
        // Giving up is no failure, so 0 and -41 lead to exit code 0. The default takes the other
        // codes, such as -40 for no window and -30 for an empty plain list.
        switch (length) {
            case 0:
            case -41:
                return succeed("キャンセルされました。");
            case -99:
                return fail("証明書に対応した秘密鍵が見つかりません。");
            case -11:
                return fail("証明書ストアのオープンエラー。");
            default:
                return fail(noCertificateText);
        }
    }

    int sign(const std::string& outputOption, bool wantsRequest) {
        constexpr std::string_view failure = "署名データ生成エラー。";
        if (!has("target", "infile")) {
            return 1;
        }
        const auto target = readFile(options_.get("target"));
        const std::string path = options_.get("certfile");
        // An unreadable file and an empty one both become an empty text, which the next check
        // refuses when -certfile was given.
        const std::string certificate = readFile(path, longestCertificate).value_or("");
        if (options_.has("certfile") && certificate.empty()) {  // another certificate must not sign instead
            return fail("証明書ファイルのオープンエラー。 " + path);
        }
        if (!target || certificate.size() > longestCertificate) {
            return fail(failure);
        }
        // An attached signature contains the target itself, so this buffer must then hold both.
        std::vector<unsigned char> signedData(20480);
        // Any type but "attach" gives a detached signature, and so does a missing -type.
        const bool isDetached = options_.get("type") != "attach";
        int length = core_.signData(isDetached, bytesOf(*target), signedData, bytesOf(certificate), 0);
        // These codes mean that the user gave up, so the exit code is 0. They must be tested
        // before the check for lengths below 1.
        if (length == -2 || length == -41) {
            return succeed("キャンセルされました。");
        }
        if (length == -40) {
            return fail(noCertificateText);
        }
        if (length < 1) {
            return fail(failure);
        }
        if (!wantsRequest) {
            return write(outputOption, firstOf(signedData, length));
        }
        // As in choose(), the request must not contain the unused end of the buffer.
        signedData.resize(static_cast<std::size_t>(length));
        std::vector<char> request(longestRequest);
        length = core_.createSignRequest(sessionId(), signedData, request);
        return length > 0 ? write(outputOption, firstOf(request, length)) : fail(failure);
    }

    // Shows the server's own result text, if the reply has one, and then the general error. The
    // text comes from outside, so it passes through printableText() before it reaches the
    // terminal.
    int refuse(std::string_view reply) {
        std::vector<char16_t> text(10240);
        if (const int length = core_.getReplyResult(reply, text); length >= 0) {
            print(*encodeText(printableText({text.data(), static_cast<std::size_t>(length)}), "UTF-8"));
        }
        return fail("証明書応答XML解析エラー。");
    }

    // An unreadable reply and one that is too long both become an empty text, so callers handle
    // them like a reply that can't be parsed. The size is checked again because readFile() returns
    // more than the limit for a long file.
    std::string readReply() const {
        std::string reply = readFile(options_.get("repfile"), longestReply).value_or("");
        return reply.size() <= longestReply ? std::move(reply) : std::string();
    }

    // Here -target names the output. The file that this step writes is the input of -sign.
    int readCertificateReply() {
        if (!has("repfile", "repfile") || !has("target", "filepath")) {
            return 1;
        }
        const std::string reply = readReply();
        std::vector<unsigned char> target(longestTarget);
        const int length = core_.parseCertReply(reply, target);
        return length >= 0 ? write("target", firstOf(target, length)) : refuse(reply);
    }

    int readSignatureReply() {
        if (!has("repfile", "repfile") || !has("redirect", "filepath")) {
            return 1;
        }
        const std::string reply = readReply();
        std::vector<char> redirect(10240);
        // The length isn't used, because parseSignReply() returns 1 when the reply names no
        // address. The text is read up to its zero instead, and such a reply gives an empty file.
        return core_.parseSignReply(reply, redirect) >= 0
                   ? write("redirect", *encodeText(*decodeText(redirect.data(), "UTF-8"), narrowEncoding()))
                   : refuse(reply);
    }

    std::ostream& output_;
    cmd::CommandLine options_;
    ClientCore core_;
};

}  // namespace

void printLine(std::ostream& output, std::string_view text) {
    output << *encodeText(*decodeText(text, "UTF-8"), narrowEncoding()) << '\n';
}

int runClientCommand(std::span<const std::string> words, std::ostream& output, ClientUi& ui) {
    return Run(words, output, ui).start();
}

}  // namespace quillmark::client
