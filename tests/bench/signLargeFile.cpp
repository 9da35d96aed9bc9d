// Measures the time and memory that it takes to sign a file of 500 MB. The file already has room for the
// signature. Memory should not grow with the file.

#include <cstdio>
#include <fstream>

#include "measure.h"
#include "pdfbase/signature/signatureContext.h"
#include "support/signaturePlaceholder.h"
#include "support/temporaryFolder.h"
#include "support/testPki.h"

int main() {
    constexpr std::size_t mebibyte = 1 << 20, size = 500'000'000;
    const TemporaryFolder folder;
    const std::string path = folder.file("large.pdf"), piece(mebibyte, 'x');
    const PlaceholderPdf placeholder = makePlaceholderPdf();
    {
        std::ofstream file(path, std::ios::binary);
        for (std::size_t written = 0; written < size; written += piece.size()) {
            file << piece;
        }
        file << placeholder.bytes.substr(static_cast<std::size_t>(placeholder.position));
    }
    const TestIdentity& signer = TestPki::signer();
    std::printf("before signing: peak memory %ld MiB\n", peakMemory());
    for (const int digestKind : {0, 1, 3}) {
        std::fstream stream(path, std::ios::in | std::ios::out | std::ios::binary);
        const double time = milliseconds([&] {
            PDF_Base::SignatureContext(nullptr, nullptr, 0, digestKind)
                .signByteRange(stream, 0, signer.keyHandle(), signer.certificateHandle());
        });
        std::printf("digest kind %d: %.0f ms, peak memory %ld MiB\n", digestKind, time, peakMemory());
    }
}
