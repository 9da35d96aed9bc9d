#pragma once

#include <cstdint>

// A certificate (X509*) or private key (EVP_PKEY*) as the libraries' interfaces pass it. 0 stands for none;
// the receiver never owns the object.
using CryptoHandle = std::uintptr_t;
