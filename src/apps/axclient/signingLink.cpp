#include "apps/axclient/signingLink.h"

#include <algorithm>
#include <optional>

#include "platform/hexText.h"
#include "platform/textEncoding.h"

namespace quillmark::client {

namespace {

constexpr std::string_view scheme = "wynsign:";

bool isPlainText(const std::string& value) {
    const auto isControl = [](char c) { return static_cast<unsigned char>(c) < 0x20 || c == 0x7F; };
    return std::none_of(value.begin(), value.end(), isControl) &&
           decodeText(value, "UTF-8", Unmappable::refuse).has_value();
}

// The value of the first pair with this name. Nothing when there is no such pair, or when its value is too
// long or isn't plain text.
std::optional<std::string> readParam(std::string_view query, std::string_view name, std::size_t limit) {
    while (!query.empty()) {
        const std::size_t end = std::min(query.find('&'), query.size());
        const std::string_view pair = query.substr(0, end);
        const std::size_t equals = std::min(pair.find('='), pair.size());
        if (pair.substr(0, equals) == name) {
            std::string value = withoutEscapes(pair.substr(std::min(equals + 1, pair.size())));
            return value.size() <= limit && isPlainText(value) ? std::optional(std::move(value))
                                                               : std::nullopt;
        }
        query.remove_prefix(std::min(end + 1, query.size()));
    }
    return std::nullopt;
}

bool isScheme(std::string_view text) {
    return std::ranges::equal(text, scheme, [](char given, char wanted) {
        return (given >= 'A' && given <= 'Z' ? given - 'A' + 'a' : given) == wanted;
    });
}

}  // namespace

int hexToBytes(std::string_view digits, std::span<unsigned char> bytes) {
    const std::string decoded = bytesOfLooseHex(std::u16string(digits.begin(), digits.end()));
    if (decoded.size() > bytes.size()) {
        return 0;
    }
    std::copy(decoded.begin(), decoded.end(), bytes.begin());
    return static_cast<int>(decoded.size());
}

SigningLink readSigningLink(std::string_view address) {
    constexpr std::size_t longText = 4096;
    constexpr std::size_t shortText = 512;
    SigningLink link;
    address = address.substr(0, address.find('#'));
    const std::size_t mark = address.find('?');
    if (!isScheme(address.substr(0, scheme.size())) || mark == address.npos) {
        return link;
    }
    const std::string_view query = address.substr(mark + 1);
    link.server = readParam(query, "server", longText).value_or("");
    link.sessionId = readParam(query, "sid", longText).value_or("");
    link.hash = readParam(query, "hash", shortText).value_or("");
    link.digestLength = hexToBytes(link.hash, link.digest);
    link.isDebug = readParam(query, "debug", shortText) == "yes";
    link.isLocal = readParam(query, "local", shortText) == "yes";
    link.wantsOwnDialog = readParam(query, "orgdlg", shortText) == "yes";
    return link;
}

}  // namespace quillmark::client
