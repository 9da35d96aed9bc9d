#pragma once

#include <array>
#include <span>
#include <string>
#include <string_view>

namespace quillmark::client {

// A web page's request for a signature, made by a link such as
// "wynsign:?server=https%3A%2F%2Fexample.org%2Fsign&sid=4711". Any page can make such a link: nothing in it
// can be trusted.
struct SigningLink {
    std::string server;     // address of the server's application
    std::string sessionId;  // the server knows the document by this text
    std::string hash;       // the digest to sign, in hexadecimal digits; usually the server tells it later
    std::array<unsigned char, 256> digest{};  // the bytes of `hash`
    int digestLength = 0;
    bool isDebug = false;  // shows every message
    bool isLocal = false;  // goes through all steps without a server
    bool wantsOwnDialog = false;
};

// The result has no values when the address isn't such a link.
SigningLink readSigningLink(std::string_view address);

// Returns the number of bytes; 0 when there are more than the buffer holds.
int hexToBytes(std::string_view digits, std::span<unsigned char> bytes);

}  // namespace quillmark::client
