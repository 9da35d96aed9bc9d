/*
 * Turns the command line into start options and returns the result of runSheet() as the exit code.
 */
#include "apps/certui/windowedProgram.h"
#include "apps/setting/CSettingSheet.h"

int main(int count, char** words) {
    using namespace quillmark;
    const certui::WindowedProgram program(words, QStringLiteral("WynSetting"));
    // Skips the program's name, unless there are no words at all.
    const std::vector<std::string> arguments(words + (count > 0 ? 1 : 0), words + count);
    return setting::runSheet(setting::readStartOptions(arguments));
}
