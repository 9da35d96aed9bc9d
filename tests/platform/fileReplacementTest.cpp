#include "platform/fileReplacement.h"

#include <fcntl.h>
#include <grp.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <algorithm>
#include <cstdint>
#include <filesystem>
#include <functional>
#include <istream>

#include "support/faults.h"
#include "support/temporaryFolder.h"

namespace fs = std::filesystem;
using quillmark::FileReplacement;

namespace {

// An access control list as the system stores it. It gives rights to the owner, a user, the group and all
// others. `most` limits what the user and the group get.
std::string accessList(char owner, std::uint16_t user, char ofUser, char group, char most, char others) {
    const std::string nobody(4, '\xFF');
    const auto entry = [&](char kind, char rights, const std::string& who) {
        return std::string{kind, 0, rights, 0} + who;
    };
    return std::string{2, 0, 0, 0} + entry(1, owner, nobody) +
           entry(2, ofUser, {static_cast<char>(user), static_cast<char>(user >> 8), 0, 0}) +
           entry(4, group, nobody) + entry(0x10, most, nobody) + entry(0x20, others, nobody);
}

constexpr const char* listName = "system.posix_acl_access";

std::string accessListOf(const std::string& path) {
    std::string list(1000, ' ');
    const ssize_t size = getxattr(path.c_str(), listName, list.data(), list.size());
    return list.substr(0, static_cast<std::size_t>(std::max<ssize_t>(size, 0)));
}

bool replace(const std::string& path, std::optional<mode_t> mode = std::nullopt,
             FileReplacement::Owner owner = FileReplacement::Owner::AS_BEFORE) {
    FileReplacement replacement(path, mode, owner);
    replacement.stream() << "new";
    return replacement.commit();
}

// Returns what `action` returns for a process of this user, who is in the group with the same number.
bool asUser(unsigned user, const std::function<bool()>& action) {
    const int child = fork();
    if (child == 0) {
        _exit(setgroups(0, nullptr) == 0 && setgid(user) == 0 && setuid(user) == 0 && action() ? 0 : 1);
    }
    int status = -1;
    waitpid(child, &status, 0);
    return status == 0;
}

}  // namespace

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
    bool committed = true;
    {
        const FullDisk full(65536);
        FileReplacement replacement(path);
        replacement.stream() << std::string(1000000, 'x');
        replacement.stream().clear();  // commit() must fail even after the caller has cleared the error
        committed = replacement.commit();
    }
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
    ASSERT_TRUE(replace(path));
    EXPECT_EQ(modeOf(path), 04666u);
    chmod(path.c_str(), 04662);
    ASSERT_TRUE(asUser(23456, [&] { return replace(path); }));
    EXPECT_EQ(modeOf(path), 0622u);
    chmod(path.c_str(), 0444);
    EXPECT_FALSE(asUser(23456, [&] { return replace(path); })) << "a file that may only be read was replaced";

    // Nor does a file of somebody else give way to one of this user's own, unless he may change it.
    ASSERT_EQ(chown(path.c_str(), 12345, 12345), 0);
    const auto makeOwn = [&] { return replace(path, 0600, FileReplacement::Owner::THIS_USER); };
    EXPECT_FALSE(asUser(23456, makeOwn));
    chmod(path.c_str(), 0666);
    EXPECT_TRUE(asUser(23456, makeOwn));
    EXPECT_EQ(modeOf(path), 0600u);
}

TEST(FileReplacement, KeepsTheAccessControlList) {
    TemporaryFolder folder;
    const std::string path = folder.file("contract.pdf");
    writeFile(path, "old");
    // The mode reads 0660, but the group has no rights.
    const std::string list = accessList(6, 23456, 6, 0, 6, 0);
    if (setxattr(path.c_str(), listName, list.data(), list.size(), 0) != 0) {
        GTEST_SKIP() << "the file system has no access control lists";
    }
    EXPECT_TRUE(replace(path));
    EXPECT_EQ(accessListOf(path), list);
    EXPECT_EQ(modeOf(path), 0660u);

    // The folder has a list for new files. A file without this list doesn't get it by being replaced.
    const std::string ofFolder = accessList(7, 4711, 7, 7, 7, 7);
    ASSERT_EQ(
        setxattr(folder.path().c_str(), "system.posix_acl_default", ofFolder.data(), ofFolder.size(), 0), 0);
    EXPECT_TRUE(replace(path));
    EXPECT_EQ(accessListOf(path), list);
    ASSERT_EQ(removexattr(path.c_str(), listName), 0);
    chmod(path.c_str(), 0640);
    EXPECT_TRUE(replace(path));
    EXPECT_EQ(accessListOf(path), "");
    EXPECT_EQ(modeOf(path), 0640u);
    EXPECT_TRUE(replace(folder.file("new.pdf")));
    EXPECT_EQ(accessListOf(folder.file("new.pdf")), accessList(6, 4711, 7, 7, 6, 6));

    if (geteuid() != 0) {
        return;
    }
    // A user who may write the file only by its list replaces it. The file gets his group, which must not get
    // the rights of the old one.
    const std::string shared = accessList(6, 23456, 6, 6, 6, 4);
    ASSERT_EQ(setxattr(path.c_str(), listName, shared.data(), shared.size(), 0), 0);
    chmod(folder.path().c_str(), 0777);
    EXPECT_TRUE(asUser(23456, [&] { return replace(path); }));
    EXPECT_EQ(accessListOf(path), accessList(6, 23456, 6, 4, 6, 4));

    // The old group, which may do less than all others, doesn't get the rights of others.
    ASSERT_EQ(chown(path.c_str(), 23456, 12345), 0);
    const std::string without = accessList(6, 4711, 6, 0, 6, 4);
    ASSERT_EQ(setxattr(path.c_str(), listName, without.data(), without.size(), 0), 0);
    EXPECT_TRUE(asUser(23456, [&] { return replace(path); }));
    EXPECT_EQ(accessListOf(path), accessList(6, 4711, 6, 0, 6, 0));
}
