#pragma once

namespace PDF_Base {

// For numbers from 0 on.
constexpr int countDecimalDigits(int number) {
    int digits = 1;
    for (; number >= 10; number /= 10) {
        ++digits;
    }
    return digits;
}

// Writes the digits so that the last one lands at index `last`.
constexpr void writeDecimalDigits(int number, char* buffer, int last) {
    do {
        buffer[last--] = static_cast<char>('0' + number % 10);
        number /= 10;
    } while (number > 0);
}

}  // namespace PDF_Base
