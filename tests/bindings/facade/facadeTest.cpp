// The facade is the signing module's interface for programs that were built with another compiler. This test
// runs such a program. Then other tools check the file that the program has signed.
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
