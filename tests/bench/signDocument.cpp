// Measures the processor time and the memory that the toolkit needs to sign large documents, and documents
// with thousands of signature fields. Twice the size should need no more than twice the time and memory.

#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <fstream>

#include "measure.h"
#include "support/newSigner.h"
#include "support/pdfBuilder.h"
#include "support/temporaryFolder.h"

using namespace QMPlexaCP;

namespace {

// Writes the document to sign. A process of its own builds the document, so that the memory for this doesn't
// count as memory for signing.
template <typename Build>
void write(const std::string& path, Build build) {
    const pid_t child = fork();
    if (child == 0) {
        std::ofstream(path, std::ios::binary) << build().build();
        _exit(0);
    }
    waitpid(child, nullptr, 0);
}

PdfBuilder largePages(int count) {
    PdfBuilder builder = PdfBuilder::withPages(count);
    for (int page = 0; page < count; ++page) {
        builder.objects[4 + 2 * page] = streamObject("", std::string(1'000'000, ' '));
    }
    return builder;
}

PdfBuilder pagesWithFields(int count) {
    PdfBuilder builder = PdfBuilder::withPages(count);
    std::string fields;
    for (int field = 0; field < count; ++field) {
        const std::string number = std::to_string(100'000 + field) + " 0 R ";
        fields += number;
        builder.objects[100'000 + field] =
            "<</FT/Sig/T(" + std::to_string(field) + ")/Type/Annot/Subtype/Widget/Rect[0 0 0 0]>>";
        builder.objects[3 + 2 * field] = "<</Type/Page/Parent 2 0 R/Annots[" + number + "]>>";
    }
    builder.objects[1] = "<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[" + fields + "]>>>>";
    return builder;
}

void measure(const std::string& what, const std::string& path, const std::string& target) {
    static const QmCertInfo signer = newSigner(KEY_RSA_2048);
    for (const int digest : {1, 0}) {
        const Cost cost = costOf([&] {
            QmToolkit toolkit;
            toolkit.inputDigsign(path.c_str(), "");
            signAs(signer, toolkit, target, digest);
        });
        std::printf("%s, %s: %.0f ms, peak memory %ld MiB\n", what.c_str(), digest ? "SHA-256" : "SHA-1",
                    cost.milliseconds, cost.megabytes);
    }
}

}  // namespace

int main() {
    const TemporaryFolder folder;
    const std::string path = folder.file("large.pdf"), target = folder.file("signed.pdf");
    for (const int megabytes : {10, 90}) {
        write(path, [=] { return largePages(megabytes); });
        measure(std::to_string(megabytes) + " MB", path, target);
    }
    for (const int count : {1000, 4000}) {
        write(path, [=] { return pagesWithFields(count); });
        measure(std::to_string(count) + " fields on as many pages", path, target);
    }
}
