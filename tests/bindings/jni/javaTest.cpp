// Runs the Java programs beside this file, which test the Java binding. Other programs then check the files
// that the Java programs have written.
#include <gtest/gtest.h>

#include "bindings/signerFolder.h"
#include "operations/signing/signedFile.h"
#include "support/environmentVariable.h"
#include "support/runTool.h"
#include "support/timeStampServer.h"

namespace {

// Each test gets a new object of this class, and with it a folder of its own, so files of one test
// can't be mistaken for those of another.
class Java : public testing::Test {
protected:
    std::string read(const std::string& name) const { return readFile(folder.file(name)); }

    // Runs a Java program. It must succeed, and the virtual machine must not complain.
    void expectSuccess(std::vector<std::string> program, const std::string& option = "-Xcheck:jni") const {
        // env sets the variables for the child only. With -Xcheck:jni the virtual machine prints a
        // warning when native code breaks the rules of JNI, and any output fails the test below.
        std::vector<std::string> command{
            "env", JAVA_ENVIRONMENT, "java", option, "-Djava.library.path=" JAVA_LIBRARIES,
            "-cp", JAVA_CLASSES};
        // The folder goes between the class name and the other arguments: {"Signing", address}
        // becomes "Signing FOLDER ADDRESS". The list must therefore hold at least the class name.
        program.insert(program.begin() + 1, folder.folder.path());
        command.insert(command.end(), program.begin(), program.end());
        const ToolResult result = runTool(command, {}, std::chrono::seconds(280));
        EXPECT_EQ(result.exitCode, 0);
        EXPECT_EQ(result.output + result.errors, "");
    }

    SignerFolder folder;
};

}  // namespace

TEST_F(Java, SignsSoThatOthersAgree) {
    const TimeStampServer server;
    expectSuccess({"Signing", server.address()});
    for (const char* name : {"approved", "stamped", "certified", "field", "elsewhere"}) {
        EXPECT_EQ(complaintsAbout(read(name + std::string(".pdf")), 1), "") << name;
    }
    EXPECT_EQ(complaintsAbout(read("twice.pdf"), 2), "");
    for (int index = 0; index < 8; ++index) {
        // xmllint prints nothing for well-formed XML because of --noout, so any text is an error.
        const ToolResult result =
            runTool({"xmllint", "--noout", folder.file("reply" + std::to_string(index) + ".xml")});
        EXPECT_EQ(result.errors, "");
    }
}

TEST_F(Java, FailsWhenStreamsBreak) {
    const TimeStampServer server;
    expectSuccess({"BrokenStreams", server.address()});
}

TEST_F(Java, KeepsValuesAndSurvivesNonsense) {
    expectSuccess({"Values"});
}

TEST_F(Java, TakesPasswordsWithAllLetters) {
    // Set before the Java program starts, which inherits it. Windows-31J has no é, so a password
    // that went through this encoding would lose a letter.
    const EnvironmentVariable encoding("PLX_MBCS_ENCODING", "WINDOWS31J");
    writeFile(folder.file("signer.p12"), makePkcs12(TestPki::signer(), "café"));
    expectSuccess({"Passwords"});
}

TEST_F(Java, ObjectsClosedInUseLiveUntilTheCallEnds) {
    expectSuccess({"ObjectsInUse"});
}

TEST_F(Java, ThreadsShareObjects) {
    expectSuccess({"SharedObjects"});
}

TEST_F(Java, SignsInManyThreads) {
    expectSuccess({"Load"});
}

#ifndef __SANITIZE_ADDRESS__  // with it, the process needs more memory than Load.java allows
TEST_F(Java, SignsMoreThanItsHeapHolds) {
    PdfBuilder builder = PdfBuilder::withPages(1);
    // The document is more than four times as large as the heap of 64 MB, so signing works only if
    // it is never held there as a whole. The heap option takes the place of -Xcheck:jni.
    builder.objects[100] = streamObject("", std::string(300'000'000, 'x'));
    writeFile(folder.file("large.pdf"), builder.build());
    expectSuccess({"Load", folder.file("large.pdf")}, "-Xmx64m");
}
#endif
