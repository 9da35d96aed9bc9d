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
    std::string hash;       // the digest to sign, in hexadecimal digits; empty when the server sends it later
    std::array<unsigned char, 256> digest{};  // the bytes to sign, from `hash` or from the server
    int digestLength = 0;
    bool isDebug = false;  // shows the user each message to and from the server
    bool isLocal = false;  // goes through all steps without a server
    bool wantsOwnDialog = false;
};

// When the address is no link for a signature, all members of the result have their default values.
SigningLink readSigningLink(std::string_view address);

// Converts the hexadecimal digits, and stores the result in `bytes`. Returns the number of stored bytes, or 0
// when the result doesn't fit.
int hexToBytes(std::string_view digits, std::span<unsigned char> bytes);

}  // namespace quillmark::client
