/*
 * Tests the log of errors, which is shared by the whole process and takes ownership of its
 * records. `living` counts the records that exist, which shows when the log deletes them.
 */
#include "pdfbase/object/errorLog.h"

#include <gtest/gtest.h>

#include <sstream>

using namespace PDF_Base;

namespace {

int living = 0;

struct Record : PDFExceptionInterface {
    Record() { ++living; }
    ~Record() override { --living; }
    int getLevel() const override { return 2; }
    std::string getReason() const override { return "abc"; }
    std::string getPosition() const override { return "xyz"; }
    int getCode() const override { return 17; }
};

}  // namespace

TEST(ErrorLog, KeepsRecordsUntilTheyAreWritten) {
    EXPECT_EQ(PDFErrSetting::getErrLevel(), 3);
    for (int i = 0; i < 1001; ++i) {
        PDFErrSetting::addException(new Record);
    }
    EXPECT_EQ(PDFErrSetting::getErrCount(), 1001u);
    // With more than 1000 records in the log, the next one replaces them all.
    PDFErrSetting::addException(new Record);
    EXPECT_EQ(living, 1);
    PDFErrSetting::addException(new Record);
    EXPECT_TRUE(PDFErrSetting::getError(1));
    EXPECT_FALSE(PDFErrSetting::getError(2));

    std::ostringstream out;
    PDFErrSetting::dump(out);
    const std::string line = "Error Level: 2  Error code: 17  Error reason: abc  Error position: xyz\n";
    EXPECT_EQ(out.str(), line + line);
    EXPECT_EQ(living, 0);
    // The first dump has emptied the log, so this one adds nothing.
    PDFErrSetting::dump(out);
    EXPECT_EQ(out.str(), line + line);
}
