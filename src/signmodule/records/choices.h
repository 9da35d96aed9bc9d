#pragma once

#include <algorithm>
#include <iterator>
#include <string_view>

// What the numbers in settings stand for.
namespace PdfDigSigSub {

struct SignatureType {
    int number;
    std::string_view word;  // of options
    bool certifies;
    int digest;  // QmDigsignInfo's; 0 for SHA-1
};

inline constexpr SignatureType signatureTypes[] = {
    {0, "fld", false, 0}, {1, "nml", false, 0},  {2, "mdp", true, 0},  {3, "n256", false, 1},
    {4, "m256", true, 1}, {5, "n512", false, 3}, {6, "m512", true, 3},
};

// An unknown number counts as a normal signature.
constexpr const SignatureType& signatureType(int number) {
    const auto* const found = std::ranges::find(signatureTypes, number, &SignatureType::number);
    return found == std::end(signatureTypes) ? signatureTypes[1] : *found;
}

}  // namespace PdfDigSigSub
