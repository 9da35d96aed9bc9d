// runSigning() shows the order of the steps. Nothing is sent before the user has chosen a certificate. The
// dialog for this choice names the server that will get the signature.
#include "apps/axclient/WynAxSigner.h"

#include <algorithm>
#include <array>
#include <vector>

#include "digsign/http/httpTransports.h"
#include "platform/hexText.h"
#include "platform/httpClient.h"
#include "platform/language.h"
#include "platform/textEncoding.h"

namespace quillmark::client {

namespace {

constexpr std::size_t longestRequest = 102400;
constexpr std::size_t longestReply = 8192;
constexpr std::size_t longestAddress = 4095;

// The position where scheme, host and port of an address end.
std::size_t endOfHost(const std::string& address) {
    const std::size_t start = isWebAddress(address) ? address.find("//") + 2 : 0;
    return std::min(address.find_first_of("/?#\\", start), address.size());
}

// The host to which post() sends the request. Non-ASCII letters are shown in an encoded form, because a
// host's name with such letters can look like the name of another host.
std::string shownHost(const std::string& address) {
    const std::string host = address.substr(0, endOfHost(address));
    const std::string server = serverOf(host);
    return server.empty() ? escapedAddress(host) : server;
}

Prompt promptFor(const std::string& address) {
    const std::string shown = shownHost(address);
    return {shown + " will get your signature. Select the certificate to sign with.",
            shown + " に送る署名の証明書を選択してください。"};
}

std::string errorText(const std::string& step, int code) {
    return step + "時にエラー(" + std::to_string(code) + ")がありました。";
}

}  // namespace

struct WynAxSigner::Exchange {
    const char* type;
    std::string name;
    bool canBeCancelled;  // false for the signature: the server may have put it into the document already
};

int postXml(const std::string& address, std::string_view body, std::span<char> reply) {
    if (address.empty()) {
        return -1;
    }
    constexpr bool staysWithServer = true;  // the user has agreed to no other server
    le::HttpWinInet client(PDF_DigSign::serverLimits().verifying, staysWithServer);
    if (const int result = client.open(address); result < 0) {
        return result;
    }
    le::Bytes response;
    if (const int result = client.request({body.begin(), body.end()}, response, ""); result < 0) {
        return result;
    }
    if (response.size() > reply.size()) {
        return -2;
    }
    std::copy(response.begin(), response.end(), reply.begin());
    return static_cast<int>(response.size());
}

WynAxSigner::WynAxSigner(ClientUi& ui, SigningLink link)
    : ui_(ui), link_(std::move(link)), core_(1, ui, promptFor(link_.server)) {}

void WynAxSigner::showMessage(const std::string& text, const std::string& title) {
    ui_.showMessage(text, title);
}

void WynAxSigner::showError(const std::string& step, int code) {
    showMessage(errorText(step, code));
}

void WynAxSigner::showRefusal(const Exchange& exchange, int code, std::string_view reply) {
    std::string text = errorText(exchange.name + "の後処理", code);
    std::array<char16_t, 4096> result;
    if (const int length = core_.getReplyResult(reply, result); length >= 1) {
        text += "\r\n" + *encodeText({result.data(), static_cast<std::size_t>(length)}, "UTF-8");
    }
    showMessage(text);
}

int WynAxSigner::chooseCertificate(std::span<unsigned char> der) {
    int result = 0;
    while ((result = core_.selectCertificate(der, link_.wantsOwnDialog ? 1 : 0)) == -99) {
        showMessage("選択された証明書は秘密鍵が関連付いていません。\r\n別の証明書を選択して下さい。");
    }
    switch (result) {
        case -21:
            showMessage("出力バッファが不足しています。");
            break;
        case -20:
            showMessage("証明書のデータサイズがゼロでした。");
            break;
        case -11:
            showMessage("個人証明書ストアが開けませんでした。");
            break;
        case 0:
            showMessage("署名処理はキャンセルされました。");
            break;
        case -41:
            showMessage(isJapaneseUser()
                            ? "3分間証明書が選択されなかったため、署名せずに一覧を閉じました。"
                            : "Nobody chose a certificate for three minutes. The list has closed "
                              "without signing.");
            break;
        default:
            if (result < 0) {
                showError("証明書取得", result);
            }
    }
    return result;
}

std::optional<std::string> WynAxSigner::post(const Exchange& exchange, std::string_view request) {
    // An address without a path gets the path "/". So the request goes to the host that the dialog has
    // shown, even when a character such as "\" follows the host.
    std::string address = link_.server;
    const std::size_t end = endOfHost(address);
    if (address.substr(end, 1) != "/") {
        address.insert(end, "/");
    }
    address += std::string("?type=") + exchange.type + "&sid=";
    if (address.size() + link_.sessionId.size() > longestAddress) {
        showError(exchange.name + "の前処理", -1);
        return std::nullopt;
    }
    // An address can hold a user's name in front of the host, and this name can look like the name of another
    // host. Nothing is sent to such an address.
    const bool hasUserName = address.find('@') < end;
    std::string reply(longestReply, '\0');
    int length = -2001;
    if (!hasUserName) {
        address += withEscapes(link_.sessionId);
        const std::string host = shownHost(link_.server);
        bool isCancelled = false;
        const auto cancel = [&] {
            if (exchange.canBeCancelled) {
                isCancelled = true;
                showMessage(isJapaneseUser() ? "署名処理はキャンセルされました。"
                                             : "Signing was cancelled. Nothing has been signed.");
            }
        };
        ui_.wait(
            isJapaneseUser() ? host + " の応答を待っています。数分かかることがあります。"
                             : "Waiting for " + host + ". This may take some minutes.",
            [&] { length = postXml(address, request, reply); }, cancel);
        if (isCancelled) {
            return std::nullopt;
        }
    }
    if (length < 1) {
        showError("サーバへの" + exchange.name, length);
        return std::nullopt;
    }
    reply.resize(static_cast<std::size_t>(length));
    if (link_.isDebug) {
        showMessage(reply, exchange.name + "応答XML");
    }
    return reply;
}

bool WynAxSigner::fetchTarget(std::span<const unsigned char> certificate) {
    const Exchange exchange{.type = "cert", .name = "証明書通信", .canBeCancelled = true};
    std::string request(longestRequest, '\0');
    const int length = core_.createCertRequest(link_.sessionId, certificate, request);
    if (length < 1) {
        showError(exchange.name + "の前処理", length);
        return false;
    }
    request.resize(static_cast<std::size_t>(length));
    if (link_.isDebug) {
        showMessage(request, exchange.name + "要求XML");
    }
    if (link_.isLocal) {
        link_.digestLength = 20;
        showMessage("ローカルテストの為に証明書通信は行いません。", "ローカルテスト");
        return true;
    }
    const auto reply = post(exchange, request);
    if (!reply) {
        return false;
    }
    link_.digestLength = core_.parseCertReply(*reply, link_.digest);
    if (link_.digestLength < 1) {
        showRefusal(exchange, link_.digestLength, *reply);
        return false;
    }
    return true;
}

std::optional<std::string> WynAxSigner::sendSignature(std::span<const unsigned char> signedData) {
    if (link_.isLocal) {
        showMessage("ローカルテストの為に署名通信は行いません。", "ローカルテスト");
        return "";
    }
    const Exchange exchange{.type = "sign", .name = "署名通信", .canBeCancelled = false};
    std::string request(longestRequest, '\0');
    const int length = core_.createSignRequest(link_.sessionId, signedData, request);
    if (length < 1) {
        showError(exchange.name + "の前処理", length);
        return std::nullopt;
    }
    request.resize(static_cast<std::size_t>(length));
    if (link_.isDebug) {
        showMessage(request, exchange.name + "要求XML");
    }
    const auto reply = post(exchange, request);
    if (!reply) {
        return std::nullopt;
    }
    std::array<char, 4096> redirect;
    if (const int result = core_.parseSignReply(*reply, redirect); result < 1) {
        showRefusal(exchange, result, *reply);
        return std::nullopt;
    }
    return redirect.data();
}

void WynAxSigner::openPage(const std::string& address) {
    // Only web addresses are opened. For other addresses, the desktop would open local files or start
    // programs.
    if (!isWebAddress(address)) {
        showMessage("次のアドレスは開けません。\r\n" + address);
        return;
    }
    if (link_.isDebug) {
        showMessage("以下のアドレスに移動します。\r\n" + address, "リダイレクト指定");
    }
    if (!ui_.openAddress(address)) {
        showMessage("ブラウザが取得できていません。");
    }
}

void WynAxSigner::runSigning() {
    if (link_.isDebug) {
        showMessage("server = " + link_.server + "\r\nsid = " + link_.sessionId +
                    (link_.digestLength > 0 ? "\r\nhash = " + link_.hash : ""));
    }
    if (link_.server.empty()) {
        showMessage("サーバURLが未指定です。");
        return;
    }
    if (link_.sessionId.empty()) {
        showMessage("セッションIDが未指定です。");
        return;
    }
    std::array<unsigned char, 4096> certificate;
    const int certificateLength = chooseCertificate(certificate);
    if (certificateLength < 1 ||
        (link_.digestLength < 1 &&
         !fetchTarget({certificate.data(), static_cast<std::size_t>(certificateLength)}))) {
        return;
    }
    if (link_.isDebug) {
        showMessage("署名を実行します。");
    }
    std::array<unsigned char, 20480> signedData;
    const int signedLength = core_.signData(
        false, {link_.digest.data(), static_cast<std::size_t>(link_.digestLength)}, signedData, {}, 0);
    if (signedLength < 1) {
        showError("署名処理実行", signedLength);
        return;
    }
    const auto redirect = sendSignature({signedData.data(), static_cast<std::size_t>(signedLength)});
    if (!redirect) {
        return;
    }
    showMessage("署名処理完了しました。");
    if (!redirect->empty()) {
        openPage(*redirect);
    }
}

}  // namespace quillmark::client
