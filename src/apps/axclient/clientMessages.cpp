// The XML messages between a client and the server. The root element of a request is QmWynClientRequest, and
// the root element of a reply is QmWynClientReply.
#include <algorithm>
#include <optional>

#include "apps/axclient/ClientCore.h"
#include "platform/asn1Values.h"
#include "platform/hexText.h"
#include "platform/textEncoding.h"
#include "platform/xmlDocument.h"

namespace quillmark::client {

namespace {

// Copies a text and a zero behind it. Returns the text's length, or -1 when they don't fit.
template <typename Character>
int copyText(const std::basic_string<Character>& text, std::span<Character> output) {
    // The text must be shorter than the output to leave room for the zero: 10 characters need 11
    // places. An empty output therefore refuses even an empty text.
    if (text.size() >= output.size()) {
        return -1;
    }
    *std::copy(text.begin(), text.end(), output.begin()) = 0;
    return static_cast<int>(text.size());
}

// Both requests have this form: a root with time, type and session ID, and one element with the
// payload in hex, so the bytes 0A FF become "0AFF". Returns the length without the final zero, or
// -1 when the output is too small.
int createRequest(std::u16string_view type, const char* element, std::string_view sessionId,
                  std::span<const unsigned char> payload, std::span<char> output) {
    const XmlDocument document("QmWynClientRequest");
    XmlNode root = document.root();
    root.setAttribute("time", generalizedTimeNow());
    root.setAttribute("type", type);
    root.setAttribute("sid", *decodeText(sessionId, "UTF-8"));
    const std::string digits = hexText(payload, HexCase::upper);
    root.appendElement(element).appendText(std::u16string(digits.begin(), digits.end()));
    return copyText(document.toBytes(), output);
}

// The reply as XML, or nothing when the text is no reply. A reply is UTF-8, whatever encoding it declares.
std::optional<XmlDocument> readReply(std::string_view reply, int mode) {
    // Bytes that aren't valid UTF-8 make the whole reply invalid, rather than being replaced and
    // changing its content unnoticed.
    const auto text = decodeText(reply, "UTF-8", Unmappable::refuse);
    // The signed target arrives as one long text of hex digits. Modes other than 0 don't allow
    // long texts, which limits the target there.
    auto document = text ? XmlDocument::fromText(*text, {.dropBlankTexts = true, .allowLongTexts = mode == 0})
                         : std::nullopt;
    return document && document->root().name() == "QmWynClientReply" ? std::move(document) : std::nullopt;
}

// The comparison is exact, so "Ok" is no success. A missing attribute or a missing reply is none
// either.
bool isSuccess(const std::optional<XmlDocument>& reply) {
    const auto result = reply ? reply->root().attribute("result") : std::nullopt;
    return result == u"OK" || result == u"ok";
}

}  // namespace

int ClientCore::createCertRequest(std::string_view sessionId, std::span<const unsigned char> certificate,
                                  std::span<char> output) const {
    return createRequest(u"WYNC_CERT_SEND", "cert", sessionId, certificate, output);
}

int ClientCore::createSignRequest(std::string_view sessionId, std::span<const unsigned char> signedData,
                                  std::span<char> output) const {
    return createRequest(u"WYNC_DATA_SEND", "data", sessionId, signedData, output);
}

// Writes the bytes that are to be signed and returns their number. The first "hash" element at any
// depth counts, and later ones are ignored. Success is never 0, because an empty target gives -1.
int ClientCore::parseCertReply(std::string_view reply, std::span<unsigned char> target) const {
    const auto document = readReply(reply, mode_);
    if (!isSuccess(document)) {
        return -1;
    }
    const std::vector<XmlNode> found = document->root().descendants("hash");
    if (found.empty()) {
        return -1;
    }
    const std::string bytes = bytesOfLooseHex(withoutBlanksAround(found.front().text()));
    if (bytes.empty() || bytes.size() > target.size()) {
        return -1;
    }
    // The checks are done by now, so a refused reply leaves the target untouched. No zero follows
    // these bytes; the caller needs the returned length.
    std::copy(bytes.begin(), bytes.end(), target.begin());
    return static_cast<int>(bytes.size());
}

int ClientCore::parseSignReply(std::string_view reply, std::span<char> redirect) const {
    const auto document = readReply(reply, mode_);
    if (!isSuccess(document)) {
        return -1;
    }
    const auto address = document->root().attribute("redirect");
    const int length = copyText(*encodeText(address.value_or(std::u16string()), "UTF-8"), redirect);
    // An empty address gives 0. A missing one gives 1 although only the zero was written, so
    // callers must read the text up to its zero and not rely on the length. A text that doesn't
    // fit stays -1.
    return address || length < 0 ? length : 1;
}

// Gives the result of a reply whether it is a success or not, so that a refusal can be shown to
// the user. A missing or empty result gives -1, like a text that is too long. The length counts
// UTF-16 units.
int ClientCore::getReplyResult(std::string_view reply, std::span<char16_t> text) const {
    const auto document = readReply(reply, mode_);
    const auto result = document ? document->root().attribute("result") : std::nullopt;
    return result && !result->empty() ? copyText(*result, text) : -1;
}

}  // namespace quillmark::client
