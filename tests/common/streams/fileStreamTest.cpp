/*
 * Checks the file streams on real files: what each open mode does to old content, how one buffer
 * reads and writes the same file, and which failures show. Output may wait in a buffer, so the
 * tests close a stream before they look at the file or at write errors.
 */
#include "common/streams/LxFileStream.h"

#include <gtest/gtest.h>

#include "support/environmentVariable.h"
#include "support/temporaryFolder.h"

using std::ios_base;
using TrelCommon::LxFileStreamBuf;
using TrelCommon::LxIFileStream;
using TrelCommon::LxOFileStream;

TEST(FileStream, ModeDecidesWhatHappensToAnExistingFile) {
    const TemporaryFolder folder;
    // The file name below isn't ASCII and has to work even in the C locale.
    const EnvironmentVariable locale("LC_ALL", "C");
    const std::string path = folder.file("\xE5\xA5\x91\xE7\xB4\x84.bin");
    // trunc wins over all other modes. Without it, app, ate or in keeps the old text and writing
    // starts at its end.
    struct {
        ios_base::openmode mode;
        const char* expected;
    } const cases[] = {
        {ios_base::binary, "new"},
        {ios_base::trunc, "new"},
        {ios_base::app, "old textnew"},
        {ios_base::ate, "old textnew"},
        {ios_base::app | ios_base::trunc, "new"},
        {ios_base::in, "old textnew"},
        {ios_base::in | ios_base::ate | ios_base::trunc, "new"},
    };
    for (const auto& [mode, expected] : cases) {
        SCOPED_TRACE(mode);
        writeFile(path, "old text");
        LxOFileStream out(path, mode);
        out << "new";
        out.close();
        EXPECT_TRUE(out.good());
        EXPECT_EQ(readFile(path), expected);
    }
}

TEST(FileStream, ReadsFromTheStartAndWritesAtTheEnd) {
    const TemporaryFolder folder;
    const std::string path = folder.file("both");
    writeFile(path, "abc");
    LxFileStreamBuf buffer;
    ASSERT_TRUE(buffer.open(path, ios_base::in | ios_base::out));
    EXPECT_EQ(buffer.sbumpc(), 'a');
    EXPECT_EQ(buffer.pubseekoff(0, ios_base::beg), std::streampos(0));
    // The write goes to the end although the position was just set to the start.
    EXPECT_EQ(buffer.sputc('d'), 'd');
    // A second open fails and leaves the first file open.
    EXPECT_FALSE(buffer.open(folder.file("other"), ios_base::out));
    EXPECT_TRUE(buffer.is_open());
    EXPECT_TRUE(buffer.close());
    EXPECT_FALSE(buffer.close());
    EXPECT_EQ(readFile(path), "abcd");
}

TEST(FileStream, TellsFailures) {
    const TemporaryFolder folder;
    writeFile(folder.file("a"), "");
    EXPECT_TRUE(LxIFileStream(folder.path()).fail());
    EXPECT_TRUE(LxIFileStream(folder.file("missing")).fail());
    // If the name were cut at its null byte, the existing file "a" would be opened.
    EXPECT_TRUE(LxIFileStream(folder.file(std::string("a\0b", 3))).fail());
    EXPECT_TRUE(LxOFileStream(folder.file("missing/x")).fail());
    LxIFileStream none;
    none.close();
    EXPECT_TRUE(none.fail());

    LxOFileStream full("/dev/full");
    full << "x";
    // The device refuses the data only when the buffer is written, so the error shows at close.
    EXPECT_TRUE(full.good());
    full.close();
    EXPECT_TRUE(full.fail());
}
