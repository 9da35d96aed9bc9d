#include <gtest/gtest.h>

#include <filesystem>
#include <stdexcept>

#include "pdfbase/document/document.h"
#include "support/signaturePlaceholder.h"
#include "support/temporaryFolder.h"
#include "support/testPki.h"

using namespace PDF_Base;

TEST(SignatureForm, SignsAFileByPath) {
    const TemporaryFolder folder;
    const std::string path = folder.file("signed.pdf");
    const PlaceholderPdf pdf = makePlaceholderPdf();
    writeFile(path, pdf.bytes);
    const TestIdentity& signer = TestPki::signer();
    PDFDocument document;
    const auto sign = [&](const std::string& file, std::int64_t position, CryptoHandle certificate) {
        document.signaturesave(file.c_str(), position, signer.keyHandle(), certificate, nullptr, nullptr, 0,
                               1);
    };

    EXPECT_THROW(sign(path, pdf.position, TestPki::secondSigner().certificateHandle()), std::runtime_error);
    EXPECT_EQ(readFile(path), pdf.bytes);

    sign(path, pdf.position, signer.certificateHandle());
    const std::string result = readFile(path);
    const auto hole = static_cast<std::size_t>(pdf.hole);
    EXPECT_EQ(result.size(), pdf.bytes.size());
    EXPECT_EQ(result.substr(hole, 3), "<30");
    EXPECT_EQ(result.substr(hole + placeholderHoleSize, 14),
              "/ByteRange[0 " + std::to_string(hole).substr(0, 1));

    const std::string missing = folder.file("missing.pdf");
    document.signaturesave(missing.c_str(), 0, 0, 0, nullptr, nullptr, 0, 1);
    EXPECT_THROW(sign(missing, 0, signer.certificateHandle()), std::runtime_error);
    EXPECT_FALSE(std::filesystem::exists(missing));
}
