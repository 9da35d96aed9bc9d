#pragma once

#include <cstdint>

// A certificate (X509*) or private key (EVP_PKEY*) on its way through the libraries' interfaces.
// 0 is none; the receiver never owns it.
using CryptoHandle = std::uintptr_t;
