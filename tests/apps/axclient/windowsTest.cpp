/*
 * Opens the client's real windows and plays the user. Each test lists its answers, one function
 * for each window in the order of opening, before it calls ClientWindows, because such a call
 * returns only when its window is closed. The return value then shows which certificate was chosen
 * or why none was. Buttons and lists are found by their "id" names, so these names are part of
 * what the tests rely on.
 */
#include <QApplication>
#include <QEventLoop>
#include <QKeyEvent>
#include <QLabel>
#include <QListWidget>
#include <QPlainTextEdit>
#include <QTimer>
#include <chrono>
#include <future>

#include "apps/axclient/CertSelectDialog.h"
#include "apps/axclient/ClientWindows.h"
#include "support/windows/answers.h"
#include "support/windows/layoutFaults.h"

using namespace quillmark::client;

namespace {

// The prompt and Ben's line are far too long for a window, to test the layout, and Ann's details
// look like markup, to test that they are shown as text. Ann has position 0 and Ben position 1.
CertificateQuestion question(bool wantsPlainList) {
    return {.prompt = "https://" + std::string(200, 'w') + ".example will get your signature.",
            .offered = {{.issuedTo = "Ann", .line = "Ann", .details = "<b>Ann</b>"},
                        {.issuedTo = "Ben", .line = std::string(1000, 'B'), .details = "Ben"}},
            .wantsPlainList = wantsPlainList};
}

// Each test gets its own windows, so a changed patience doesn't reach the other tests.
struct ClientWindowsTest : testing::Test {
    ClientWindows windows{nullptr, QStringLiteral("Tests"), [] {}};
};

// Comparing with an empty list, instead of asking whether the list is empty, makes gtest print the
// faults it found.
const std::vector<std::string> none;

// Runs an event loop instead of sleeping, so that the windows keep painting and their timers keep
// running meanwhile.
void pause(std::chrono::milliseconds time) {
    QEventLoop loop;
    QTimer::singleShot(time, &loop, &QEventLoop::quit);
    loop.exec();
}

}  // namespace

TEST_F(ClientWindowsTest, ChoosesFromEitherList) {
    Answers answers({[](QWidget& dialog) {
                         EXPECT_EQ(layoutFaults(dialog), none);
                         EXPECT_LT(dialog.width(), 900);
                         pressOk(dialog);
                     },
                     [](QWidget& dialog) {
                         // An Enter that was meant for another window signs nothing.
                         QKeyEvent enter(QEvent::KeyPress, Qt::Key_Return, Qt::NoModifier);
                         // The event carries no timestamp, so it doesn't count as pressed after
                         // the window appeared.
                         QCoreApplication::sendEvent(&dialog, &enter);
                         EXPECT_TRUE(dialog.isVisible());
                         pressCancel(dialog);
                     },
                     [](QWidget& dialog) {
                         EXPECT_EQ(layoutFaults(dialog), none);
                         EXPECT_LT(dialog.width(), 900);
                         // Opens the details of the current row, which is still Ann's; that
                         // message gets the next answer in the list. The row changes to Ben
                         // afterwards, so the result is 1.
                         press(dialog, "id1001");
                         control<QListWidget>(dialog, "id1000").setCurrentRow(1);
                         press(dialog, "id1");
                     },
                     readMessage(QStringLiteral("<b>Ann</b>")),
                     [](QWidget& dialog) { press(dialog, "id2"); }});
    EXPECT_EQ(windows.chooseCertificate(question(false)), 0);
    EXPECT_EQ(windows.chooseCertificate(question(false)), ClientUi::cancelled);
    EXPECT_EQ(windows.chooseCertificate(question(true)), 1);
    EXPECT_EQ(windows.chooseCertificate(question(true)), ClientUi::cancelled);
}

TEST_F(ClientWindowsTest, KeysCountFromTheMomentWhenTheyWerePressed) {
    Answers answers({[](QWidget& dialog) {
        // Sends an Enter that was pressed the given time ago. The timestamp uses the steady clock
        // in milliseconds.
        const auto press = [&](std::chrono::milliseconds before) {
            const auto now = std::chrono::steady_clock::now().time_since_epoch() - before;
            QKeyEvent enter(QEvent::KeyPress, Qt::Key_Return, Qt::NoModifier);
            enter.setTimestamp(static_cast<quint64>(now / std::chrono::milliseconds(1)));
            QCoreApplication::sendEvent(&dialog, &enter);
        };
        pause(std::chrono::milliseconds(1200));
        // The window has been open for about 1200 ms, so this key was pressed about 100 ms after
        // it appeared. It is ignored although it arrives late; the next one, pressed just now, is
        // accepted.
        press(std::chrono::milliseconds(1100));
        EXPECT_TRUE(dialog.isVisible());
        press({});
        EXPECT_FALSE(dialog.isVisible());
    }});
    EXPECT_EQ(windows.chooseCertificate(question(false)), 0);
}

TEST_F(ClientWindowsTest, ForgottenListsCloseWithAllThatStandsAboveThem) {
    windows.patience = std::chrono::seconds(2);  // a busy machine takes a while to open the second window
    // Does nothing but wait until the window disappears by itself. The limit of 200 rounds of 100
    // ms, about 20 seconds, is well above the patience of 2 seconds and turns a window that stays
    // open into a failure.
    const auto forget = [](QWidget& dialog) {
        for (int tenths = 0; tenths < 200 && dialog.isVisible(); ++tenths) {
            pause(std::chrono::milliseconds(100));
        }
        EXPECT_FALSE(dialog.isVisible());
    };
    for (const bool wantsPlainList : {false, true}) {
        // The first answer opens a second window above the list, and that one gets "forget". Both
        // must close before chooseCertificate() can return.
        Answers answers(
            {[&](QWidget& dialog) { press(dialog, wantsPlainList ? "id1001" : "id1044"); }, forget});
        EXPECT_EQ(windows.chooseCertificate(question(wantsPlainList)), ClientUi::forgotten);
    }
}

TEST_F(ClientWindowsTest, TellsAtOnceThatTheUserNoLongerWaits) {
    std::promise<void> closed;
    // Stays false unless the work learns in time that the window was closed.
    bool isToldInTime = false;
    QTimer user;
    // Sends Escape to each visible window every 100 ms, since the moment when the waiting window
    // appears isn't known.
    user.callOnTimeout([] {
        for (QWidget* window : QApplication::topLevelWidgets()) {
            QKeyEvent escape(QEvent::KeyPress, Qt::Key_Escape, Qt::NoModifier);
            if (window->isVisible()) {
                QCoreApplication::sendEvent(window, &escape);
            }
        }
    });
    user.start(std::chrono::milliseconds(100));
    windows.wait(
        "Waiting for the server.",
        [&] {
            // The work itself waits for the news, so it arrives only if the window still handles
            // events while the work runs. After 30 seconds the test fails instead of hanging.
            const auto answer = closed.get_future().wait_for(std::chrono::seconds(30));
            isToldInTime = answer == std::future_status::ready;
        },
        [&] { closed.set_value(); });
    EXPECT_TRUE(isToldInTime);
}

// There is no row to show or to choose, so one error message appears, and the result is a value of
// its own instead of a position or a cancelled choice.
TEST_F(ClientWindowsTest, AnEmptyPlainListCanBeClosedWithOk) {
    Answers answers({[](QWidget& dialog) {
                         press(dialog, "id1001");
                         press(dialog, "id1");
                     },
                     readMessage(QStringLiteral("ERROR:証明書が見つかりません。"))});
    EXPECT_EQ(windows.chooseCertificate({.prompt = "?", .wantsPlainList = true}), ClientUi::nothingToChoose);
}

TEST_F(ClientWindowsTest, ShowsTextsAsTheyAre) {
    // Neither the tag nor the "&lt;" may be interpreted. Only the line end changes, from "\r\n" to
    // "\n".
    const std::string markup = "<img src='x'>\r\n&lt;";
    // A thousand more characters bring up the other kind of window, with a text field, which must
    // still fit its layout.
    const std::string longText = markup + std::string(1000, 'x');
    Answers answers({readMessage(QStringLiteral("<img src='x'>\n&lt;")), [&](QWidget& dialog) {
                         EXPECT_EQ(dialog.windowTitle(), QStringLiteral("XML"));
                         EXPECT_EQ(layoutFaults(dialog), none);
                         EXPECT_TRUE(control<QPlainTextEdit>(dialog, "id1041")
                                         .toPlainText()
                                         .startsWith(QStringLiteral("<img src='x'>\n&lt;xxx")));
                         pressOk(dialog);
                     }});
    windows.showMessage(markup, "Title");
    windows.showMessage(longText, "XML");
}
