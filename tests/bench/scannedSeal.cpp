// Writes a picture that shows only the ink of a scanned seal: bench_scannedSeal BMP OUTPUT.
// scripts/benchmark-drawing measures how long this takes.
#include <fstream>
#include <iostream>

#include "signmodule/pipeline/appearanceBmp.h"

int main(int count, char** arguments) {
    if (count != 3) {
        std::cerr << "usage: bench_scannedSeal BMP OUTPUT\n";
        return 2;
    }
    std::ifstream scan(arguments[1], std::ios::binary);
    std::ofstream output(arguments[2], std::ios::binary);
    return PdfDigSigSub::convertAppearanceBmp(scan, output) ? 0 : 1;
}
