#include <gtest/gtest.h>

#include <QApplication>
#include <QFont>
#include <QWidget>

#include "everyWindow.h"
#include "support/environmentVariable.h"
#include "support/windows/layoutFaults.h"

namespace {

class Layout : public testing::TestWithParam<std::tuple<const char*, int>> {};

INSTANTIATE_TEST_SUITE_P(, Layout,
                         testing::Combine(testing::Values("C", "ja_JP.UTF-8"), testing::Values(9, 13)),
                         [](const auto& chosen) {
                             const bool isJapanese = std::string(std::get<0>(chosen.param)) != "C";
                             return (isJapanese ? "Japanese" : "English") +
                                    std::to_string(std::get<1>(chosen.param));
                         });

}  // namespace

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
        window.resize(0, 0);
        QApplication::processEvents();
        EXPECT_EQ(layoutFaults(window), std::vector<std::string>()) << name << ", as small as it gets";
        window.resize(size);
    });
    EXPECT_EQ(seen, 21);
}
