/*
 * Wraps the input as object 5 of a minimal PDF, the value of its only signature field, and runs
 * the readers of signatures on it. The loop writes five objects and collects their offsets, then
 * the table and trailer follow, so that the document loads by its table. For each field, parse()
 * must succeed before the verifier is asked anything. The answers are ignored, because a damaged
 * signature may give any of them.
 */
#include <sstream>

#include "digsign/verification/PDFDigSignVerify.h"
#include "pdfbase/document/document.h"
#include "pdfbase/fields/acroformList.h"

// The input is the signature dictionary of a small file, from "<<" on, with the signature in /Contents.
extern "C" int LLVMFuzzerTestOneInput(const unsigned char* data, std::size_t size) {
    std::string file = "%PDF-1.7\n";
    // Six entries: the free object 0 and the objects 1 to 5 from the loop. The trailer's /Size
    // must agree.
    std::string table = "xref\n0 6\n0000000000 65535 f \n";
    const std::string dictionary(reinterpret_cast<const char*>(data), size);
    int number = 0;
    for (const std::string& object :
         {std::string("<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R]>>>>"),
          std::string("<</Type/Pages/Kids[3 0 R]/Count 1>>"), std::string("<</Type/Page/Parent 2 0 R>>"),
          std::string("<</FT/Sig/T(a)/P 3 0 R/V 5 0 R>>"), dictionary}) {
        // Taken before the object is appended, so it is the position of its first byte: 9 for
        // object 1, behind the 9 bytes of the header.
        const std::string offset = std::to_string(file.size());
        // An entry has exactly 20 bytes, so the offset is padded to 10 digits: 9 becomes
        // 0000000009.
        table += std::string(10 - offset.size(), '0') + offset + " 00000 n \n";
        file += std::to_string(++number) + " 0 obj\n" + object + "\nendobj\n";
    }
    // The table is appended directly behind the objects, so their total size is its offset.
    const std::string start = std::to_string(file.size());
    std::istringstream source(file + table + "trailer\n<</Size 6/Root 1 0 R>>\nstartxref\n" + start +
                              "\n%%EOF\n");

    PDF_Base::PDFDocument document;
    if (document.load(source) != PDF_Base::LOAD_DONE) {
        return 0;
    }
    PDF_Base::PDFAcroformList fields(&document);
    fields.init();
    for (auto field = fields.begin(0); field != fields.end(0); ++field) {
        PDF_Acroform::CSigField signatureField(*field);
        PDF_DigSign::PDFDigSignVerify verifier;
        if (!verifier.parse(&signatureField)) {
            continue;
        }
        std::ostringstream out;
        std::vector<PDF_DigSign::PDFCert> certificates;
        PDF_Acroform::PL_VerifyDocPerm permission{};
        bool locks = false;
        (void)verifier.verify();
        verifier.coversWholeInput();
        (void)verifier.verifyTimeStamp();
        (void)verifier.getSignedVerPdf(out);
        (void)verifier.getContents(out);
        (void)verifier.getTimeStampToken(out);
        verifier.getCerts(certificates);
        verifier.getTimeStampCerts(certificates);
        verifier.getPermission(permission, locks);
        verifier.getSignedDate();
        verifier.getTimeStampDate();
        verifier.getTimeStampType();
        try {
            (void)(*field)->verifySignature(nullptr, 0, out);
        } catch (const std::exception&) {  // the signature doesn't fit the file
        }
    }
    return 0;
}
