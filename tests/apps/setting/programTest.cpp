// How the program works when another program starts it, and when somebody uses only the keyboard.
#include "settingsUser.h"
#include "support/runTool.h"
#include "support/windows/screen.h"

namespace {

constexpr const char* title = "PDF Digital Signature Settings";

struct Program {
    explicit Program(const QStringList& words) {
        process.setProcessChannelMode(QProcess::ForwardedErrorChannel);
        process.start(QStringLiteral(WYNSETTING), words);
    }
    int exitCode() {
        return process.waitForFinished(20'000) && process.exitStatus() == QProcess::NormalExit
                   ? process.exitCode()
                   : -1;
    }
    QProcess process;
};

}  // namespace

TEST(SettingProgram, BelongsToTheWindowThatStartedIt) {
    const SettingsUser user;
    const Screen screen;
    QProcess owner;
    owner.start(QStringLiteral("xev"), {QStringLiteral("-name"), QStringLiteral("Owner")});
    owner.closeReadChannel(QProcess::StandardOutput);
    ASSERT_TRUE(owner.waitForStarted());
    const std::string window = Screen::window("^Owner$");

    Program owned({QStringLiteral("-pw"), QString::fromStdString(window)});
    const std::string sheet = Screen::window(title);
    const std::string property = runTool({"xprop", "-id", sheet, "WM_TRANSIENT_FOR"}).output;
    EXPECT_EQ(std::stoul(property.substr(property.find("0x")), nullptr, 16), std::stoul(window)) << property;
    Screen::press({"Escape"});
    EXPECT_EQ(owned.exitCode(), 1);
    EXPECT_EQ(Screen::window("^Owner$"), window);
    EXPECT_EQ(owner.state(), QProcess::Running);

    Program ofNoWindow({QStringLiteral("-pw"), QStringLiteral("12345678")});
    Screen::window(title);
    Screen::press({"Escape"});
    EXPECT_EQ(ofNoWindow.exitCode(), 1);
    owner.kill();
    owner.waitForFinished();
}

TEST(SettingProgram, NeedsNoMouse) {
    const SettingsUser user;
    const Screen screen;
    Program program({});
    const std::string sheet = Screen::window(title);
    Screen::press({"alt+a"});
    Screen::window("New Name");
    Screen::type("Contracts");
    Screen::press({"Return"});
    // Alt and a letter of a field's label lead to this field: R to the reason, L to the location. The Tab key
    // leads from the location to the contact.
    Screen::focus(sheet);
    Screen::press({"alt+r"});
    Screen::type("I agree");
    Screen::press({"alt+l"});
    Screen::type("here");
    Screen::press({"Tab"});
    Screen::type("123");
    Screen::press({"Return"});  // presses the button "Save & Quit"
    EXPECT_EQ(program.exitCode(), 0);
    const std::string printed = user.wynCmd({"-sinfo", "-show", "Contracts"});
    for (const char* line : {"reason = I agree\n", "location = here\n", "contact = 123\n"}) {
        EXPECT_NE(printed.find(line), std::string::npos) << printed;
    }
}
