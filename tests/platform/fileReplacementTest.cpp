#include "platform/fileReplacement.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <filesystem>
#include <istream>

#include "support/temporaryFolder.h"

namespace fs = std::filesystem;
using quillmark::FileReplacement;

TEST(FileReplacement, ReplacesOnlyOnCommit) {
    TemporaryFolder folder;
    // The name is as long as possible, so the temporary file can't get the same name with something added.
    const std::string path = folder.file(std::string(255, 'n'));
    writeFile(path, "old");
    chmod(path.c_str(), 0640);
    fs::create_symlink(path, folder.file("link"));
    {
        FileReplacement abandoned(folder.file("link"));
        abandoned.stream().exceptions(std::ios::badbit);
        abandoned.stream() << "new";
    }
    EXPECT_EQ(readFile(path), "old");

    FileReplacement replacement(folder.file("link"));
    replacement.stream() << std::string(100000, 'x') << "tail";
    EXPECT_EQ(readFile(path), "old");
    EXPECT_TRUE(replacement.commit());
    EXPECT_EQ(readFile(path), std::string(100000, 'x') + "tail");
    EXPECT_EQ(modeOf(path), 0640u);
    EXPECT_TRUE(fs::is_symlink(folder.file("link")));
    EXPECT_EQ(filesIn(folder.path()), 2u);
}

TEST(FileReplacement, CanReadBackAndPatch) {
    TemporaryFolder folder;
    FileReplacement replacement(folder.file("new"), 0600);
    std::iostream& stream = replacement.stream();
    stream << std::string(70000, 'a') << "end";
    stream.seekg(69999);
    std::string read(4, ' ');
    stream.read(read.data(), 4);
    EXPECT_EQ(read, "aend");
    stream.seekp(1);
    stream << "XY";
    stream.seekp(0, std::ios::end);
    EXPECT_EQ(stream.tellp(), 70003);
    EXPECT_TRUE(replacement.commit());
    EXPECT_EQ(readFile(folder.file("new")).substr(0, 4), "aXYa");
    EXPECT_EQ(modeOf(folder.file("new")), 0600u);
}

TEST(FileReplacement, FailureLeavesTheOldFile) {
    TemporaryFolder folder;
    const std::string path = folder.file("contract.pdf");
    writeFile(path, "old");
    rlimit old{};
    getrlimit(RLIMIT_FSIZE, &old);
    std::signal(SIGXFSZ, SIG_IGN);
    const rlimit small{65536, old.rlim_max};
    setrlimit(RLIMIT_FSIZE, &small);
    FileReplacement replacement(path);
    replacement.stream() << std::string(1000000, 'x');
    replacement.stream().clear();  // commit() must fail even after the caller has cleared the error
    const bool committed = replacement.commit();
    setrlimit(RLIMIT_FSIZE, &old);
    EXPECT_FALSE(committed);
    EXPECT_EQ(readFile(path), "old");
    EXPECT_EQ(filesIn(folder.path()), 1u);
}

TEST(FileReplacement, LeavesNothingWhenKilled) {
    TemporaryFolder folder;
    const int nameless = open(folder.path().c_str(), O_TMPFILE | O_WRONLY, 0600);
    if (nameless < 0) {
        GTEST_SKIP() << "the file system has no files without a name";
    }
    close(nameless);
    writeFile(folder.file("contract.pdf"), "old");
    const int child = fork();
    if (child == 0) {
        FileReplacement replacement(folder.file("contract.pdf"));
        replacement.stream() << std::string(1000000, 'x') << std::flush;
        std::raise(SIGKILL);
    }
    int status = 0;
    waitpid(child, &status, 0);
    EXPECT_EQ(WTERMSIG(status), SIGKILL);
    EXPECT_EQ(readFile(folder.file("contract.pdf")), "old");
    EXPECT_EQ(filesIn(folder.path()), 1u);
}

TEST(FileReplacement, TargetsThatAreNoFiles) {
    TemporaryFolder folder;
    FileReplacement full("/dev/full");
    full.stream() << "x";
    EXPECT_FALSE(full.commit());
    EXPECT_EQ(full.failure(), "No space left on device");
    FileReplacement null("/dev/null");
    null.stream() << "x";
    EXPECT_EQ(null.stream().tellp(), 1);
    EXPECT_TRUE(null.commit());
    for (const std::string& path :
         {folder.path(), folder.file("missing/file"), std::string(), folder.file("x/")}) {
        FileReplacement impossible(path);
        EXPECT_FALSE(impossible.isOpen()) << path;
        EXPECT_FALSE(impossible.stream() << "x") << path;
        EXPECT_FALSE(impossible.commit()) << path;
    }
}

TEST(FileReplacement, FollowsNoForeignLinksInSharedFolders) {
    if (geteuid() != 0) {
        GTEST_SKIP() << "needs root to make links of another owner";
    }
    TemporaryFolder folder;
    const std::string shared = folder.file("shared"), own = folder.file("own");
    fs::create_directory(shared);
    fs::create_directory(own);
    writeFile(own + "/contract", "old");
    fs::create_symlink(own + "/contract", shared + "/link");
    fs::create_symlink("../own", shared + "/folder");
    fs::create_symlink(shared + "/link", own + "/detour");
    for (const uid_t owner : {0u, 4711u}) {
        for (const char* link : {"link", "folder"}) {
            ASSERT_EQ(lchown((shared + "/" + link).c_str(), owner, owner), 0);
        }
        for (const mode_t mode : {0777u, 01777u}) {
            chmod(shared.c_str(), mode);
            const bool isForeign = owner != 0 && mode == 01777u;
            for (const std::string& path :
                 {shared + "/link", shared + "//folder/contract", own + "/detour"}) {
                EXPECT_EQ(FileReplacement(path).isOpen(), !isForeign) << path << " " << owner << " " << mode;
            }
        }
    }
    EXPECT_TRUE(FileReplacement(shared + "/new").isOpen());
}

TEST(FileReplacement, AnotherGroupGetsNoMoreThanOthers) {
    if (geteuid() != 0) {
        GTEST_SKIP() << "needs root to write as another user";
    }
    TemporaryFolder folder;
    const std::string path = folder.file("shared.pdf");
    writeFile(path, "old");
    ASSERT_EQ(chown(path.c_str(), 12345, 12345), 0);
    chmod(path.c_str(), 04666);  // anybody may write it
    chmod(folder.path().c_str(), 0777);
    const auto replace = [&] {
        FileReplacement replacement(path);
        replacement.stream() << "new";
        return replacement.commit();
    };
    ASSERT_TRUE(replace());
    EXPECT_EQ(modeOf(path), 04666u);
    chmod(path.c_str(), 04662);
    const int child = fork();
    if (child == 0) {
        _exit(setgid(23456) == 0 && setuid(23456) == 0 && replace() ? 0 : 1);
    }
    int status = -1;
    waitpid(child, &status, 0);
    ASSERT_EQ(status, 0);
    EXPECT_EQ(modeOf(path), 0622u);
    chmod(path.c_str(), 0444);
    const int reader = fork();
    if (reader == 0) {
        _exit(setgid(23456) == 0 && setuid(23456) == 0 && !replace() ? 0 : 1);
    }
    waitpid(reader, &status, 0);
    EXPECT_EQ(status, 0) << "a file that may only be read was replaced";
}
