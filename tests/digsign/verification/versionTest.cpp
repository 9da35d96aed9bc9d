/*
 * Saves a file three times with CRLF line ends and once with a line feed, then checks that
 * PDFDigSignVersion gives back the first three states byte for byte.
 */
#include "digsign/verification/PDFDigSignVersion.h"

#include <gtest/gtest.h>

#include <sstream>

#include "pdfbase/document/document.h"
#include "support/pdfBuilder.h"

TEST(PDFDigSignVersion, GivesTheFileAfterEachSave) {
    PdfBuilder builder = PdfBuilder::withPages(1);
    builder.lineEnd = "\r\n";
    std::vector<std::string> states = {builder.build()};
    for (const char* text : {"(one)", "(two)"}) {
        PdfBuilder update;
        update.lineEnd = "\r\n";
        // Both updates write object 9, so the states differ in its value and in length.
        update.objects[9] = text;
        states.push_back(update.update(states.back()));
    }
    PdfBuilder other;  // only a line feed follows its "%%EOF", so this save doesn't count
    other.objects[9] = "(three)";
    std::istringstream source(other.update(states.back()));
    PDF_Base::PDFDocument document;
    ASSERT_EQ(document.load(source), PDF_Base::LOAD_DONE);

    PDF_DigSign::PDFDigSignVersion version(&document);
    // This is the highest index and not a count: 2 stands for the versions 0, 1 and 2.
    ASSERT_EQ(version.getMaxNum(), 2);
    for (int i = 0; i < 3; ++i) {
        std::ostringstream out;
        EXPECT_TRUE(version.getPdf(i, out));
        EXPECT_EQ(out.str(), states[static_cast<std::size_t>(i)]);
        EXPECT_EQ(version.getEnds()[static_cast<std::size_t>(i)], static_cast<int>(out.str().size()));
    }
    std::ostringstream out;
    // An index on either side of the range fails and writes nothing.
    EXPECT_FALSE(version.getPdf(-1, out) || version.getPdf(3, out));
    EXPECT_EQ(out.str(), "");

    PDF_Base::PDFDocument empty;
    EXPECT_EQ(PDF_DigSign::PDFDigSignVersion(&empty).getMaxNum(), -1);
}
