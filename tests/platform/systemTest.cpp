#include <gtest/gtest.h>
#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <filesystem>

#include "platform/language.h"
#include "platform/paths.h"
#include "platform/runtimeLibrary.h"
#include "support/environmentVariable.h"
#include "support/runTool.h"
#include "support/temporaryFolder.h"

namespace fs = std::filesystem;
using namespace quillmark;

namespace {

std::string knownHome;  // what the system says of the user; empty when it doesn't know him
std::string homeOfRoot;

}  // namespace

// The libraries call this function instead of that of the C library, because symbols of the program come
// first. A long entry, as a company's directory may have it, needs much room.
extern "C" __attribute__((visibility("default"))) int getpwuid_r(uid_t id, passwd* user, char*, size_t room,
                                                                 passwd** found) noexcept {
    *found = nullptr;
    if (room < 10'000) {
        return ERANGE;
    }
    std::string& home = id == 0 ? homeOfRoot : knownHome;
    user->pw_dir = home.data();
    *found = home.empty() ? nullptr : user;
    return 0;
}

TEST(Paths, OnlyTextsThatNameAFileBecomePaths) {
    EnvironmentVariable locale("LC_ALL", "C");
    for (const std::u16string_view name : {u"/tmp/\u5951\u7D04 \U00020BB7.pdf ", u"\uFEFFa\\b#%20", u""}) {
        EXPECT_EQ(pathToUtf16(pathFromUtf16(name).value()).value(), name);
    }
    for (const std::u16string& name :
         {std::u16string(u"a\0b", 3), u"a" + std::u16string(1, char16_t(0xD800))}) {
        EXPECT_EQ(pathFromUtf16(name), std::nullopt);
    }
    for (const std::string_view path : {std::string_view("a\0b", 3), std::string_view("a\xFF"),
                                        std::string_view("\xED\xA0\x80"), std::string_view("\xC0\xAF")}) {
        EXPECT_EQ(pathToUtf16(path), std::nullopt);
    }
    for (const std::string_view path : {"/\xB0\xF5\xB4\xD5/\xF0\x9F\x98.p12",
                                        "/\x88\xF3\x8A\xD3 \xED\xB2\x80", "/\u5951\u7D04\U00020BB7\xFF"}) {
        EXPECT_EQ(pathFromUtf16(anyPathToUtf16(path)), path);
    }
}

TEST(Paths, UserFolders) {
    EnvironmentVariable home("HOME", "/home/q"), config("XDG_CONFIG_HOME", "relative"),
        data("XDG_DATA_HOME", "/d");
    EXPECT_EQ(userConfigFolder(), "/home/q/.config");
    EXPECT_EQ(userDataFolder(), "/d");
    EnvironmentVariable noHome("HOME", std::nullopt);
    EXPECT_EQ(userConfigFolder(), "");
}

// Nobody may look into the folder in which all homes lie, so only names tell whose home it is. Another folder
// belongs to root, and so does its folder for settings.
TEST(Paths, KnowWhoseHomeIsClosed) {
    const TemporaryFolder folder;
    const std::string homes = folder.file("homes"), home = homes + "/ann", ofRoot = folder.file("srv");
    fs::create_directories(home);
    fs::create_directories(ofRoot + "/.config");
    const uid_t tester = geteuid();
    const struct {
        const char* what;
        std::string home, known;
        const char* config;
        ClosedHome expected;
    } cases[] = {
        {"the user's own", home, home, "", ClosedHome::OWN},
        {"the same, written otherwise", home, homes + "//ann/", "", ClosedHome::OWN},
        {"another name with the same beginning", home, home + "a", "", ClosedHome::OTHER},
        {"a user without an entry", home, "", "", ClosedHome::OTHER},
        {"settings elsewhere", home, home, "/tmp", ClosedHome::NONE},
        {"an open home", folder.path(), folder.path(), "", ClosedHome::NONE},
        {"no home", "", "", "", ClosedHome::NONE},
        {"made by root for a service", ofRoot, "", "", ClosedHome::OWN},
    };
    chmod(folder.path().c_str(), 0755);
    chmod(homes.c_str(), 0);
    chmod((ofRoot + "/.config").c_str(), 0);
    ASSERT_TRUE(tester != 0 || seteuid(65534) == 0);  // root may enter every folder
    for (const auto& test : cases) {
        const EnvironmentVariable variable("HOME", test.home), config("XDG_CONFIG_HOME", test.config);
        knownHome = test.known;
        EXPECT_EQ(closedHomeOf(userConfigFolder() + "/a"), test.expected) << test.what;
    }
    const EnvironmentVariable variable("HOME", ofRoot), config("XDG_CONFIG_HOME", "");
    homeOfRoot = ofRoot;
    EXPECT_EQ(closedHomeOf(userConfigFolder() + "/a"), tester == 0 ? ClosedHome::OTHER : ClosedHome::OWN);
    ASSERT_TRUE(tester != 0 || seteuid(tester) == 0);
    chmod(homes.c_str(), 0755);
}

TEST(Paths, CreateFoldersMakesParents) {
    TemporaryFolder folder;
    EXPECT_TRUE(createFolders(folder.file("a//b/c/"), 0700));
    EXPECT_TRUE(createFolders(folder.file("a/b/c"), 0700));
    EXPECT_EQ(fs::status(folder.file("a/b/c")).permissions(), fs::perms::owner_all);
    writeFile(folder.file("file"), "");
    EXPECT_FALSE(createFolders(folder.file("file")));
    EXPECT_FALSE(createFolders(folder.file("file/a")));
    EXPECT_FALSE(createFolders(""));
}

TEST(Language, FirstNonEmptyVariableDecides) {
    const struct {
        const char *all, *messages, *language;
        bool expected;
    } cases[] = {
        {"", "", "ja_JP.UTF-8", true}, {"C", "ja", "ja", false}, {"", "ja_JP", "en_US", true},
        {"", "en_US", "ja_JP", false}, {"", "", "", false},
    };
    for (const auto& [all, messages, language, expected] : cases) {
        EnvironmentVariable first("LC_ALL", all), second("LC_MESSAGES", messages), third("LANG", language);
        EXPECT_EQ(isJapaneseUser(), expected) << all << "/" << messages << "/" << language;
    }
}

TEST(RuntimeLibrary, OpensByNameAndKnowsTheFolder) {
    TemporaryFolder folder;
    writeFile(folder.file("kit.c"), "int answer(void) { return 42; }");
    const std::string path = folder.file("libkit.so");
    ASSERT_EQ(runTool({"cc", "-shared", "-fPIC", "-o", path, folder.file("kit.c")}).exitCode, 0);

    EXPECT_EQ(openRuntimeLibrary(""), nullptr);
    EXPECT_EQ(openRuntimeLibrary("no-such-kit"), nullptr);
    void* byName = openRuntimeLibrary("QuillMarkPlatform");  // this library is loaded already
    EXPECT_NE(byName, nullptr);
    closeRuntimeLibrary(byName);

    // The folder is known even when the library was named relative to the current folder.
    const fs::path before = fs::current_path();
    fs::current_path(folder.path());
    void* library = openRuntimeLibrary("./libkit.so");
    ASSERT_NE(library, nullptr);
    void* const answer = findSymbol(library, "answer");
    ASSERT_NE(answer, nullptr);
    EXPECT_EQ(reinterpret_cast<int (*)()>(answer)(), 42);
    EXPECT_EQ(findSymbol(library, "question"), nullptr);
    EXPECT_EQ(folderOfModule(answer), fs::canonical(folder.path()));
    fs::current_path(before);
    closeRuntimeLibrary(library);
    EXPECT_EQ(folderOfModule(nullptr), fs::canonical("/proc/self/exe").parent_path());
}
