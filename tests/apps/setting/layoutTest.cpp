/*
 * Checks that windows fit the screen and stay usable. One test opens the settings sheet in a large
 * font and looks at the place of the save button and at the effect of the mouse wheel on a list.
 * The other runs for each pair of language and font size, lets `visitEveryWindow` open the
 * windows, and looks for faults at their normal and their smallest size.
 */
#include <gtest/gtest.h>

#include <QApplication>
#include <QComboBox>
#include <QFont>
#include <QWheelEvent>
#include <QWidget>

#include "everyWindow.h"
#include "settingsUser.h"
#include "support/environmentVariable.h"
#include "support/windows/layoutFaults.h"

namespace {

class Layout : public testing::TestWithParam<std::tuple<const char*, int>> {};

INSTANTIATE_TEST_SUITE_P(, Layout,
                         testing::Combine(testing::Values("C", "ja_JP.UTF-8"), testing::Values(9, 13)),
                         [](const auto& chosen) {
                             // Comparing the pointers would compare addresses, so the text is
                             // wrapped in a string. The names become English9, English13,
                             // Japanese9 and Japanese13, because a test name cannot hold the dot
                             // and the hyphen of "ja_JP.UTF-8".
                             const bool isJapanese = std::string(std::get<0>(chosen.param)) != "C";
                             return (isJapanese ? "Japanese" : "English") +
                                    std::to_string(std::get<1>(chosen.param));
                         });

}  // namespace

// The screen of these tests has 800 x 800 points.
TEST(SmallScreen, SavingIsInReachAndTheWheelChangesNoSetting) {
    const QFont usual = QApplication::font();
    QFont font = usual;
    font.setPointSize(18);
    QApplication::setFont(font);
    const SettingsUser user;
    useSheet({}, [](QWidget& sheet) {
        QApplication::processEvents();
        const QWidget& save = control(sheet, "id1");
        EXPECT_LE(save.mapTo(&sheet, save.rect().bottomRight()).y(), 800 - 48);
        QWidget& page = openPage(sheet, 0);
        auto& type = control<QComboBox>(page, "type");
        // Returns whether the list has taken the event. Otherwise the page gets it.
        const auto turnWheel = [&] {
            const QPointF middle(type.rect().center());
            QWheelEvent event(middle, type.mapToGlobal(middle), {}, {0, -120}, Qt::NoButton, Qt::NoModifier,
                              Qt::NoScrollPhase, false);
            QApplication::sendEvent(&type, &event);
            return event.isAccepted();
        };
        const int entry = type.currentIndex();
        // Without focus the list must leave the notch to the page. With focus the same notch moves
        // it one entry on.
        EXPECT_FALSE(turnWheel());
        EXPECT_EQ(type.currentIndex(), entry);
        type.setFocus();
        EXPECT_TRUE(turnWheel());
        EXPECT_EQ(type.currentIndex(), entry + 1);
        pressCancel(sheet);
    });
    QApplication::setFont(usual);
}

TEST_P(Layout, NothingIsCutOrOverlaps) {
    const auto [language, points] = GetParam();
    const EnvironmentVariable user("LC_ALL", language);
    QFont font = QApplication::font();
    font.setPointSize(points);
    QApplication::setFont(font);
    int seen = 0;
    visitEveryWindow([&](const std::string& name, QWidget& window) {
        ++seen;
        QApplication::processEvents();
        EXPECT_EQ(layoutFaults(window), std::vector<std::string>()) << name;
        EXPECT_LE(window.width(), 1280) << name;
        EXPECT_LE(window.height(), 800 - 40) << name;  // a title bar and a panel need room, too
        const QSize size = window.size();
        // The window raises a size of zero to its minimum. The old size comes back below, because
        // the sheet is visited several times.
        window.resize(0, 0);
        QApplication::processEvents();
        EXPECT_EQ(layoutFaults(window), std::vector<std::string>()) << name << ", as small as it gets";
        window.resize(size);
    });
    // Nine visits to pages and thirteen to dialogs and messages. A window that never opened would
    // go unnoticed without this count.
    EXPECT_EQ(seen, 22);
}
