/*
 * Runs the GoogleTest tests while one program object lives, offscreen unless QT_QPA_PLATFORM is
 * already set.
 */
#include <gtest/gtest.h>

#include "apps/certui/windowedProgram.h"

int main(int count, char** words) {
    ::testing::InitGoogleTest(&count, words);
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM")) {
        qputenv("QT_QPA_PLATFORM", "offscreen");
    }
    const quillmark::certui::WindowedProgram program(words, QStringLiteral("Tests"));
    return RUN_ALL_TESTS();
}
