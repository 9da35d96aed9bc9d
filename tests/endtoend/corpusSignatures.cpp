// Prints our verdict on each signature of a PDF file, for scripts/corpus. A valid signature gets the words
// that pdfsig prints for it.

#include "digsign/verification/PDFDigSignVerify.h"
#include "loadedFile.h"
#include "pdfbase/fields/acroformList.h"
#include "pdfbase/page/page.h"

namespace {

// Builds two texts side by side: `verdicts`, separated by commas, and `details`, where a semicolon
// ends each entry. Both grow by one entry for the same fields, so the second verdict belongs to
// the second entry of the details. Signature fields that can be read but aren't signed are left
// out of both.
void report(PDF_Base::PDFDocument& document) {
    PDF_Base::PDFAcroformList fields(&document);
    fields.init();
    std::string verdicts, details;
    for (auto field = fields.begin(0); field != fields.end(0); ++field) {
        if ((*field)->getAcroformType() != PDF_Base::FIELD_SIGNATURE) {
            continue;
        }
        // A field that names no page is given the first one, or null when there is none, before
        // CSigField is built from it.
        if (!(*field)->getPageIndirect()) {
            PDF_Base::PDFPage* const page = document.getPage(1);
            (*field)->setPageIndirect(page ? PDF_Base::objectAs<PDF_Base::PDFIndirect>(page->getPageIndObj())
                                           : nullptr);
        }
        PDF_Acroform::CSigField signatureField(*field);
        PDF_DigSign::PDFDigSignVerify verifier;
        const bool parsed = verifier.parse(&signatureField);
        // A field that can't be parsed isn't skipped. It counts as "not readable", unless verify()
        // accepts it all the same.
        if (parsed && !verifier.getHasSigned()) {
            continue;
        }
        verdicts += verdicts.empty() ? "" : ",";
        verdicts += verifier.verify() ? "Signature is Valid." : parsed ? "not valid" : "not readable";
        PDF_Acroform::PL_VerifyDocPerm permission{};
        bool locks = false;
        std::vector<PDF_DigSign::PDFCert> certificates;
        const bool certifies = verifier.getPermission(permission, locks);
        details += std::string(verifier.coversWholeInput() ? " whole" : " part") + " date " +
                   verifier.getSignedDate();
        details += certifies ? " permission " + std::to_string(permission) + (locks ? " locks" : "") : "";
        // The number is 0 when getCerts() fails, whatever it left in the vector.
        details +=
            " certificates " + std::to_string(verifier.getCerts(certificates) ? certificates.size() : 0);
        details += " stamp " + std::to_string(verifier.verifyTimeStamp()) + ' ' +
                   verifier.getTimeStampDate() + ' ' + verifier.getTimeStampType() + ';';
    }
    std::cout << "signatures\t" << (verdicts.empty() ? "-" : verdicts) << "\ndetails\t" << details << '\n';
}

}  // namespace

int main(int argumentCount, char** arguments) {
    return reportFile(argumentCount, arguments, "signatures", report);
}
