// Time and memory of verifying a signed PDF of 500 MB. Memory should not grow with the file.

#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <fstream>
#include <random>

#include "digsign/verification/PDFDigSignVerify.h"
#include "measure.h"
#include "pdfbase/document/document.h"
#include "pdfbase/fields/acroformList.h"
#include "pdfbase/signature/signatureContext.h"
#include "support/signaturePlaceholder.h"
#include "support/temporaryFolder.h"
#include "support/testPki.h"

namespace {

// Writes the document of makePlaceholderPdf(), with a large stream behind its objects.
void writeLargeFile(const std::string& path) {
    constexpr std::size_t mebibyte = 1 << 20, size = 500 * mebibyte;
    const PlaceholderPdf placeholder = makePlaceholderPdf();
    const std::size_t table = placeholder.bytes.rfind("\nxref") + 1,
                      end = placeholder.bytes.rfind("startxref");
    // Random bytes, like those of a compressed picture, also contain the letters that the verification
    // searches for.
    std::string piece(mebibyte, '\0');
    std::ranges::generate(piece,
                          [noise = std::minstd_rand()]() mutable { return static_cast<char>(noise() >> 8); });
    std::ofstream file(path, std::ios::binary);
    file << placeholder.bytes.substr(0, table) << "7 0 obj\n<</Length " << size << ">>\nstream\n";
    for (std::size_t written = 0; written < size; written += piece.size()) {
        file << piece;
    }
    file << "\nendstream\nendobj\n";
    const auto moved = file.tellp();
    file << placeholder.bytes.substr(table, end - table) << "startxref\n" << moved << "\n%%EOF\n";
}

void sign(const std::string& path) {
    const TestIdentity& signer = TestPki::signer();
    std::fstream stream(path, std::ios::in | std::ios::out | std::ios::binary);
    PDF_Base::SignatureContext(nullptr, nullptr, 0, 1)
        .signByteRange(stream, makePlaceholderPdf().position, signer.keyHandle(), signer.certificateHandle());
}

}  // namespace

int main() {
    const TemporaryFolder folder;
    const std::string path = folder.file("large.pdf");
    writeLargeFile(path);
    // Another process signs, so that the memory for signing doesn't count here.
    if (fork() == 0) {
        sign(path);
        _exit(0);
    }
    wait(nullptr);

    PDF_Base::PDFDocument document;
    if (document.load(path.c_str()) != PDF_Base::LOAD_DONE) {
        return 1;
    }
    PDF_Base::PDFAcroformList fields(&document);
    fields.init();
    PDF_Acroform::CSigField field(*fields.begin(0));
    PDF_DigSign::PDFDigSignVerify verifier;
    std::printf("before verifying: peak memory %ld MiB\n", peakMemory());
    bool valid = false;
    const double time = milliseconds([&] { valid = verifier.parse(&field) && verifier.verify(); });
    std::printf("%s: %.0f ms, peak memory %ld MiB\n", valid ? "valid" : "NOT VALID", time, peakMemory());
}
