// Runs a program that is built with the facade's compiler, and lets other programs check the file that it
// signs.
#include <gtest/gtest.h>

#include "bindings/signerFolder.h"
#include "operations/signing/signedFile.h"
#include "support/runTool.h"

TEST(Facade, ServesApplicationsOfAnotherCompiler) {
    const SignerFolder folder;
    const ToolResult result = runTool({FACADE_CHECKS, folder.folder.path()}, "bytes in a pipe");
    EXPECT_EQ(result.exitCode, 0);
    EXPECT_EQ(result.errors, "");
    EXPECT_EQ(complaintsAbout(readFile(folder.file("signed.pdf")), 1), "");
}
