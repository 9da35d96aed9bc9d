/*
 * Tries out temporary files and the file and stream devices on the real file system, each test in
 * a folder of its own. The LxTempFile tests follow the ownership of a file through moves, release
 * and removal, and check that names stay distinct and that deflated data is unpacked completely or
 * reported as failed. The JZIOobj tests open, seek, read, write and close; what is written to a
 * file reaches its path only with Close(). One test drives both kinds of device through their
 * common base class.
 */
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <set>
#include <sstream>
#include <thread>
#include <vector>

#include "common/base/LxError.h"
#include "common/streams/JZIOobj.h"
#include "common/streams/LxTempFile.h"
#include "common/utf8.h"
#include "support/runTool.h"
#include "support/temporaryFolder.h"

using icu::UnicodeString;
using TrelCommon::JZFileIOobj;
using TrelCommon::JZStreamIOobj;
using TrelCommon::LxTempFile;
using namespace std::string_literals;

namespace {

// Gives 0 for a path that can't be examined, so a missing file fails the comparisons too.
unsigned permissions(const std::string& path) {
    struct stat status {};
    return stat(path.c_str(), &status) == 0 ? status.st_mode & 0777 : 0;
}

}  // namespace

TEST(LxTempFile, OwnsItsFile) {
    TemporaryFolder folder;
    const std::string start = folder.path() + "/";
    std::string kept;
    {
        LxTempFile file(start.c_str(), "pre-", ".txt");
        const std::string name = utf8(file.getFileName());
        EXPECT_EQ(name.substr(0, start.size() + 4), start + "pre-");
        EXPECT_EQ(permissions(name), 0600U);
        // Each round leaves a moved-from object behind, and "other" is destroyed at its end.
        // Neither may delete the file, which has to exist after all 100 rounds.
        for (int move = 0; move < 100; ++move) {
            LxTempFile other(std::move(file));
            file = std::move(other);
        }
        EXPECT_TRUE(std::filesystem::exists(name));
        LxTempFile second;
        second = std::move(file);
        EXPECT_FALSE(file.isTempFile());  // NOLINT(bugprone-use-after-move): the test is about this
        // Releasing the name ends the ownership, so this file outlives the block. The object can
        // then take on a new file, and its second remove() has nothing left to do.
        kept = utf8(second.releaseFileName());
        second.setFileName(start.c_str(), nullptr, nullptr);
        second.remove();
        second.remove();
    }
    // Only the released file may be left. The next statement hands its name to a temporary object,
    // whose destructor deletes it.
    ASSERT_EQ(std::distance(std::filesystem::directory_iterator(folder.path()), {}), 1);
    { LxTempFile().setFileName(kept.c_str()); }
    EXPECT_FALSE(std::filesystem::exists(kept));

    // The first path lies in a folder that doesn't exist. The second path is a folder, not a file.
    EXPECT_THROW(LxTempFile(UnicodeString::fromUTF8(start + "no/"), {}, {}), TrelCommon::LxError);
    EXPECT_FALSE(LxTempFile::removeTempFile(folder.path().c_str()));
    EXPECT_EQ(LxTempFile::getTempDirectory(), LxTempFile::getTempDirectory());
    EXPECT_TRUE(LxTempFile::getTempDirectory().endsWith(u"/"));
}

TEST(LxTempFile, PassesOverPlantedLinks) {
    TemporaryFolder folder;
    writeFile(folder.file("precious"), "content");
    const std::string start = folder.file("a");
    const std::string name = utf8(LxTempFile::getTempFile(start.c_str(), "", ""));
    // The name ends in "_" and a hexadecimal number, so the name that would follow can be worked
    // out: 0abc plus 1 is abd, which gets a zero in front and becomes 0abd.
    const std::size_t digits = name.rfind('_') + 1;
    std::ostringstream next;
    next << std::hex << std::stoul(name.substr(digits), nullptr, 16) + 1;
    const std::string planted = name.substr(0, digits) + std::string(next.str().size() < 4, '0') + next.str();
    // Creating a file through this link would overwrite "precious". The next temporary file must
    // get another name and leave both the link and its target as they are.
    std::filesystem::create_symlink(folder.file("precious"), planted);
    LxTempFile file(start.c_str(), "", "");
    EXPECT_NE(utf8(file.getFileName()), planted);
    EXPECT_TRUE(std::filesystem::is_symlink(planted));
    EXPECT_EQ(readFile(folder.file("precious")), "content");
}

TEST(LxTempFile, GivesEachThreadAndProcessOtherNames) {
    TemporaryFolder folder;
    const UnicodeString start = UnicodeString::fromUTF8(folder.path() + "/");
    const auto makeFiles = [&] {
        std::vector<std::thread> threads;
        for (int thread = 0; thread < 8; ++thread) {
            threads.emplace_back([&] {
                for (int count = 0; count < 625; ++count) {
                    LxTempFile::getTempFile(start, {}, {});
                }
            });
        }
        for (std::thread& thread : threads) {
            thread.join();
        }
    };
    // The fork comes before the threads start, because a child process keeps only the thread that
    // called fork(). Both processes begin with the same state in memory and must still arrive at
    // different names.
    const pid_t child = fork();
    if (child == 0) {
        makeFiles();
        // Leaves without running destructors or the rest of the test program. Otherwise the child
        // would delete the folder while the parent still uses it.
        _exit(0);
    }
    makeFiles();
    int status = -1;
    waitpid(child, &status, 0);
    EXPECT_EQ(status, 0);
    // Two processes with 8 threads and 625 files each make 10,000. Every name given out twice
    // would lower the count.
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.path()), {}), 10'000);
}

TEST(LxTempFile, Inflates) {
    const std::string gzip = runTool({"gzip", "-nc"}, std::string(100'000, 'a') + "end").output;
    // Cuts off the 10 bytes of the gzip header and the 8 bytes of checksum and length at the end,
    // which leaves the bare deflate data.
    const std::string raw = gzip.substr(10, gzip.size() - 18);
    const auto* const bytes = reinterpret_cast<const unsigned char*>(raw.data());
    const auto length = static_cast<unsigned>(raw.size());
    const LxTempFile file(nullptr, "inflate", nullptr);
    EXPECT_TRUE(file.inflate(bytes, length));
    EXPECT_EQ(readFile(utf8(file.getFileName())), std::string(100'000, 'a') + "end");
    // One missing byte leaves the deflate data without its end, and so does empty input. Both must
    // count as failures even if some output was already written.
    EXPECT_FALSE(file.inflate(bytes, length - 1));
    EXPECT_FALSE(file.inflate(bytes, 0));
    EXPECT_FALSE(LxTempFile().inflate(bytes, length));
    // Every write to /dev/full fails for lack of space, so here the data is good and only the
    // output breaks.
    std::ofstream full("/dev/full");
    EXPECT_FALSE(LxTempFile::inflate(full, bytes, length));
}

TEST(JZIOobj, ReadsAndReplacesFiles) {
    TemporaryFolder folder;
    const std::string path = folder.file("data");
    EXPECT_FALSE(JZFileIOobj(path.c_str(), "rb").Open());
    EXPECT_FALSE(JZFileIOobj(folder.path().c_str(), "rb").Open());

    JZFileIOobj file(path.c_str(), "wb");
    ASSERT_TRUE(file.Open());
    EXPECT_EQ(file.Write("0123456789", 10), 10);
    // The written bytes can be read back before Close(), but the path itself must not exist until
    // then.
    EXPECT_FALSE(std::filesystem::exists(path));
    char read[4] = {};
    // Origin 2 counts from the end: 10 - 4 leads to offset 6, where "6789" begins.
    EXPECT_TRUE(file.Seek(-4, 2));
    EXPECT_EQ(file.Read(read, 4), 4);
    EXPECT_EQ(std::string(read, 4), "6789");
    EXPECT_TRUE(file.Close());
    EXPECT_TRUE(file.Close());
    EXPECT_EQ(permissions(path), 0600U);
    chmod(path.c_str(), 0640);
    {
        // A copy takes over the path and the mode but not the open file. Its destructor closes it,
        // which puts "new" in place and must keep the permissions set above.
        JZFileIOobj copy(file);
        EXPECT_FALSE(copy.IsOpened());
        ASSERT_TRUE(copy.Open());
        EXPECT_EQ(copy.Write("new", 3), 3);
    }
    EXPECT_EQ(readFile(path), "new");
    EXPECT_EQ(permissions(path), 0640U);
    JZFileIOobj full("/dev/full", "w");
    ASSERT_TRUE(full.Open());
    // The result isn't checked because the bytes may still wait in a buffer. Close() has to report
    // the error.
    full.Write("new", 3);
    EXPECT_FALSE(full.Close());
}

TEST(JZIOobj, CountsFromBehindAMacHeader) {
    TemporaryFolder folder;
    const std::string data = std::string(128, 'h') + "data";
    writeFile(folder.file("data"), data);
    std::istringstream source(data);
    // Drives the source to its end and sets eofbit, from which the device must recover before it
    // can seek.
    source.ignore(1000);
    JZStreamIOobj stream(&source);
    JZFileIOobj file(folder.file("data").c_str(), "rb");
    for (TrelCommon::JZIOobj* device :
         {static_cast<TrelCommon::JZIOobj*>(&stream), static_cast<TrelCommon::JZIOobj*>(&file)}) {
        // Must come before Open(). From then on offset 0 means byte 128, so Seek(1, 0) leads to
        // the "a" of "data".
        device->SetMACBinary();
        char read[8] = {};
        ASSERT_TRUE(device->Open());
        EXPECT_TRUE(device->Seek(0, 0));
        EXPECT_EQ(device->Tell(), 0);
        EXPECT_EQ(device->Read(read, 8), 4);
        EXPECT_EQ(device->Read(read, 8), 0);
        EXPECT_FALSE(device->Seek(0, 3));
        EXPECT_TRUE(device->Seek(1, 0));  // reading can go on after the end was reached
        EXPECT_EQ(device->Read(read, 2), 2);
        EXPECT_EQ(std::string(read, 2), "at");
        EXPECT_EQ(device->Write("x", 1), -1);
    }
}

TEST(JZIOobj, TellsAFailureFromTheEnd) {
    TemporaryFolder folder;
    std::ifstream source(folder.path());  // a folder opens, but can't be read
    JZStreamIOobj stream(&source);
    ASSERT_TRUE(stream.Open());
    char read;
    EXPECT_EQ(stream.Read(&read, 1), -1);
    // A repeated read must not turn the failure into a 0, which would mean the end.
    EXPECT_EQ(stream.Read(&read, 1), -1);
}
