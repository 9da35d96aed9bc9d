// Lets the disk or the source fail while a document is loaded, saved, signed, protected or verified. Each run
// must end with the same result as without a fault, or with an error, but never with a document that lacks
// something.

#include <gtest/gtest.h>

#include <sstream>
#include <stdexcept>

#include "operations/signing/digsignInfo.h"
#include "operations/signing/signedFile.h"
#include "pdfbase/document/document.h"
#include "pdfbase/object/stream.h"
#include "pdfbase/page/page.h"
#include "support/faults.h"
#include "support/pdfBuilder.h"
#include "support/temporaryFolder.h"

using namespace QMPlexaCP;

namespace {

// Turns a failure that is only reported by a return value into an exception, so that such a run
// ends in the same way as one in which the library throws.
void require(bool isGood) {
    if (!isGood) {
        throw std::runtime_error("reported as failed");
    }
}

// Returns what a reader gets to see: the decrypted contents of all pages.
std::string contentOf(std::istream& file, const std::string& password = "") {
    PDF_Base::PDFDocument document;
    require(document.load(file, reinterpret_cast<const unsigned char*>(password.data()),
                          static_cast<unsigned>(password.size())) == PDF_Base::LOAD_DONE);
    std::string seen;
    for (int number = 1; number <= document.getPageNum(); ++number) {
        auto* const contents =
            PDF_Base::objectAs<PDF_Base::PDFStream>(document.getPage(number)->getContents());
        // A page whose contents are missing ends the run with an error. Without this check, the
        // page could drop out of the text unnoticed.
        require(contents != nullptr);
        const auto bytes = contents->bytes();
        // The page number stands in front of the contents, as in "2:" and then the bytes. So a
        // lost or swapped page changes the text even if two pages have the same contents.
        seen += std::to_string(number) + ':' + std::string(bytes.begin(), bytes.end()) + '\n';
    }
    return seen;
}

}  // namespace

TEST(Faults, NeverLeaveHalfADocument) {
    const TemporaryFolder folder;
    const std::string target = folder.file("target.pdf");
    const std::string source = PdfBuilder::withPages(3).build(PdfBuilder::OBJECT_STREAMS);
    const std::string original = folder.file("original.pdf");
    writeFile(original, source);
    const QmCertInfo signer = certInfo(TestPki::signer());

    // Returns a function that calls `write(faults, path)` to replace an old file. When this call fails, the
    // old file must be unchanged.
    const auto over = [&](auto write) {
        // `write` is captured by value because the returned function outlives the parameter of
        // `over`. The other names belong to the test body, which outlives both.
        return [&, write](Faults& faults) {
            // Each call starts from the old contents again, so the result of an earlier run can't
            // be taken for that of this one. The FaultyDisk exists only inside the try block: it
            // is created after this line and is gone before the file is read for the comparison or
            // the result.
            writeFile(target, "old");
            try {
                const FaultyDisk disk(faults);
                write(faults, target.c_str());
            } catch (...) {
                EXPECT_EQ(readFile(target), "old") << "fault at point " << faults.failing;
                // The error has to go on to the caller, since the run would otherwise count as
                // finished without a result.
                throw;
            }
            return readFile(target);
        };
    };

    int points = failAtEveryPoint("load", [&](Faults& faults) {
        FaultyInput input(faults, source);
        return contentOf(input);
    });

    for (const bool incremental : {false, true}) {
        points += failAtEveryPoint("save", [&](Faults& faults) {
            FaultyInput input(faults, source);
            FaultyOutput output(faults);
            PDF_Base::PDFDocument document;
            require(document.load(input) == PDF_Base::LOAD_DONE);
            // Gives the document a change to save, so that the incremental round has something to
            // append as well.
            document.getPage(1)->getPageDic()->setValue("/Rotate", 90);
            document.save(output, incremental);
            std::istringstream written(output.bytes());
            // The page contents don't show the rotation. The length of the output is therefore
            // part of the result, and a file that lacks the changed object differs from the one
            // written without a fault.
            return contentOf(written) + std::to_string(output.bytes().size());
        });
    }

    points += failAtEveryPoint("sign", [&](Faults& faults) {
        // The source is read inside the callback, so faults of the input and of the disk both
        // strike while the old file is still waiting to be replaced.
        const std::string result = over([&](Faults& inside, const char* path) {
            FaultyInput input(inside, source);
            QmToolkit toolkit;
            toolkit.inputDigsign(input, "");
            QmDigsignInfo info;
            require(toolkit.createDigsign(info));
            info.setCertInfo(signer, CERTADD_SIGNER);
            toolkit.outputSignDigsign(path, info, plain(), nullptr, SIGN_REAL);
        })(faults);
        std::istringstream written(result);
        QmToolkit reader;
        reader.inputDigsign(written, "");
        QmDigsignInfo info;
        // The output is read back from memory without faults. Signing may fail with an exception,
        // but once it has returned, the file must hold a signature that is valid and covers the
        // whole input. That is why this is an expectation and not another accepted error.
        EXPECT_TRUE(reader.enumDigsign(0, info) && info.verifyDigsign() && info.coversWholeInput());
        return contentOf(written);
    });

    points += failAtEveryPoint("protect", [&](Faults& faults) {
        QmFileInfo settings;
        settings.setHaveUserPassword(true);
        settings.setUserPassword("open");
        // The Faults parameter has no name because the toolkit opens the source by its path. The
        // faults of this run come from the FaultyDisk that `over` sets up.
        const std::string result = over([&](Faults&, const char* path) {
            QmToolkit().changeInformation(original.c_str(), "", path, settings);
        })(faults);
        std::istringstream written(result);
        return contentOf(written, "open");
    });

    // A fault must not turn a verdict into a better one.
    const std::string signedFile = sign(source);
    std::string changed = signedFile;
    // Replaces the M of the first /MediaBox. The file keeps its length, so the byte range still
    // fits and only the signed bytes differ.
    changed[changed.find("/MediaBox") + 1] = 'm';
    for (const std::string& file : {signedFile, changed}) {
        points += failAtEveryPoint("verify", [&](Faults& faults) {
            FaultyInput input(faults, file);
            QmToolkit toolkit;
            toolkit.inputDigsign(input, "");
            QmDigsignInfo info;
            require(toolkit.enumDigsign(0, info));
            const bool isValid = info.verifyDigsign() && info.coversWholeInput();
            require(isValid || &file == &changed || !faults.wereReached());
            return std::string(isValid ? "valid" : "not valid");
        });
    }
    // The sum goes into the test report, where a drop shows that the faults reach fewer places
    // than before.
    RecordProperty("failingPoints", points);
    std::cout << "all: " << points << " failing points\n";
}
