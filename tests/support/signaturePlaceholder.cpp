/*
 * Builds a PDF file with one page and an invisible signature field whose signature is still a run
 * of zeros. Objects are numbered in the order in which they are added, and the references between
 * them rely on that order.
 */
#include "support/signaturePlaceholder.h"

#include <array>
#include <cstdio>

PlaceholderPdf makePlaceholderPdf() {
    PlaceholderPdf made;
    std::string& pdf = made.bytes;
    std::array<std::size_t, 7> offsets{};
    std::size_t count = 1;
    auto add = [&](const std::string& object) {
        // Must be noted before the object is appended; the table below is made from these offsets.
        // Slot 0 stays unused.
        offsets[count] = pdf.size();
        pdf += std::to_string(count++) + " 0 obj\n" + object + "\nendobj\n";
    };
    pdf = "%PDF-1.7\n%\xE2\xE3\xCF\xD3\n";
    add("<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[5 0 R]/SigFlags 3>>>>");
    add("<</Type/Pages/Kids[3 0 R]/Count 1>>");
    add("<</Type/Page/Parent 2 0 R/MediaBox[0 0 595 842]/Resources<<>>/Contents 4 0 R/Annots[5 0 R]>>");
    add("<</Length 0>>stream\n\nendstream");
    add("<</Type/Annot/Subtype/Widget/FT/Sig/T(Signature1)/Rect[0 0 0 0]/F 132/P 3 0 R/V 6 0 R>>");
    made.position = static_cast<std::int64_t>(pdf.size());
    // The two angle brackets count towards the size of the hole, hence 2 fewer zeros.
    add("<</Type/Sig/Filter/Adobe.PPKLite/SubFilter/adbe.pkcs7.detached/M(D:20240101000000Z)/Contents <" +
        std::string(placeholderHoleSize - 2, '0') + ">" + std::string(40, ' ') + ">>");
    // The search starts at the signature object, because the page has a /Contents as well.
    made.hole = static_cast<std::int64_t>(pdf.find('<', pdf.find("/Contents", made.position)));

    const std::size_t table = pdf.size();
    pdf += "xref\n0 7\n0000000000 65535 f \n";
    for (std::size_t object = 1; object < offsets.size(); ++object) {
        std::array<char, 32> line;
        std::snprintf(line.data(), line.size(), "%010zu 00000 n \n", offsets[object]);
        pdf += line.data();
    }
    pdf += "trailer\n<</Size 7/Root 1 0 R>>\nstartxref\n" + std::to_string(table) + "\n%%EOF\n";
    return made;
}
