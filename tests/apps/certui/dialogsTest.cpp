#include <QPlainTextEdit>
#include <QTreeWidget>
#include <array>

#include "apps/certui/CCertSelectDialog.h"
#include "apps/certui/messages.h"
#include "apps/certui/texts.h"
#include "support/environmentVariable.h"
#include "support/windows/answers.h"
#include "support/windows/layoutFaults.h"

using quillmark::certui::CCertSelectDialog;

namespace {

class CertuiDialogs : public testing::TestWithParam<const char*> {
protected:
    EnvironmentVariable language_{"LC_ALL", GetParam()};
};

INSTANTIATE_TEST_SUITE_P(, CertuiDialogs, testing::Values("C", "ja_JP.UTF-8"), [](const auto& language) {
    return std::string(language.param).substr(0, 2) == "ja" ? "Japanese" : "English";
});

}  // namespace

TEST_P(CertuiDialogs, ChoosesARowAfterLookingAtIt) {
    const bool isJapanese = std::string(GetParam()) != "C";
    const QString hostile = QStringLiteral("<img src='file:///etc/hostname'>\n") + QString(100'000, u'x');
    CCertSelectDialog dialog(QStringLiteral("Which <b>one</b>?"),
                             {{QStringLiteral("Ann"), QStringLiteral("CA"),
                               quillmark::certui::expirationDate(QStringLiteral("20301231235959Z")), true},
                              {hostile, hostile, QStringLiteral("soon")}},
                             [&](int position) { return position == 1 ? hostile : QStringLiteral("Ann's"); });
    auto& list = control<QTreeWidget>(dialog, "id1046");
    Answers answers({[&](QWidget&) {
                         EXPECT_EQ(layoutFaults(dialog), std::vector<std::string>());
                         EXPECT_EQ(list.currentItem()->text(2).toStdString(), "2030-12-31");
                         EXPECT_LT(list.topLevelItem(1)->text(0).size(), 500);
                         EXPECT_FALSE(list.topLevelItem(1)->toolTip(0).contains(QStringLiteral("<img")));
                         list.setCurrentItem(list.topLevelItem(1));
                         press(dialog, "id1044");
                         list.clearSelection();
                         press(dialog, "id1");  // the dialog shows a warning and stays open
                         EXPECT_TRUE(dialog.isVisible());
                         list.setCurrentItem(list.topLevelItem(1));
                         press(dialog, "id1");
                     },
                     [&](QWidget& view) {
                         EXPECT_EQ(control<QPlainTextEdit>(view, "id1041").toPlainText(), hostile);
                         pressOk(view);
                     },
                     readMessage(isJapanese ? QStringLiteral("証明書を選択してください")
                                            : QStringLiteral("Please select a certificate"))});
    EXPECT_EQ(dialog.exec(), QDialog::Accepted);
    EXPECT_EQ(dialog.chosenPosition(), 1);
}

TEST_P(CertuiDialogs, ListsAreSortedByKeyNameAndDate) {
    std::vector<quillmark::certui::CertificateRow> rows;
    for (const auto& [name, date] :
         {std::pair("Zoe", "2031-01-01"), std::pair("ann", "2030-01-01"), std::pair("Ben", "2026-12-31"),
          std::pair("Ben", "2028-02-01"), std::pair("Ben", "2027-03-01")}) {
        rows.push_back({QString::fromLatin1(name), {}, QString::fromLatin1(date), *name != 'a'});
    }
    for (const int row : {0, 1, 2, 3, 4}) {
        CCertSelectDialog dialog(QStringLiteral("?"), rows, [](int) { return QString(); });
        Answers answers({[&](QWidget&) {
            auto& list = control<QTreeWidget>(dialog, "id1046");
            list.setCurrentItem(list.topLevelItem(row));
            press(dialog, "id1");
        }});
        dialog.exec();
        EXPECT_EQ(dialog.chosenPosition(), (std::array{3, 4, 2, 0, 1}[static_cast<std::size_t>(row)]));
    }
}

TEST_P(CertuiDialogs, AnImportEndsTheDialogOnlyWhenItHasWorked) {
    bool works = false;
    CCertSelectDialog dialog(
        QStringLiteral("?"), {}, [](int) { return QString(); }, nullptr, [&](QWidget&) { return works; });
    Answers answers({[&](QWidget&) {
        EXPECT_EQ(layoutFaults(dialog), std::vector<std::string>());
        press(dialog, "import");
        EXPECT_TRUE(dialog.isVisible());
        works = true;
        press(dialog, "import");
    }});
    EXPECT_EQ(dialog.exec(), quillmark::certui::hasImported);
}

TEST_P(CertuiDialogs, AnEmptyListCanOnlyBeCancelled) {
    CCertSelectDialog dialog(QStringLiteral("None"), {}, [](int) { return QString(); });
    Answers answers({[&](QWidget&) {
                         press(dialog, "id1044");
                         press(dialog, "id1");
                         press(dialog, "id2");
                     },
                     [](QWidget& message) { pressOk(message); }});
    EXPECT_EQ(dialog.exec(), QDialog::Rejected);
}

TEST_P(CertuiDialogs, MessagesAreNoMarkupAndTellWhatWasPressed) {
    Answers answers({readMessage(QStringLiteral("<b>1</b>\n2")), pressOk, pressCancel});
    quillmark::certui::warn(nullptr, QStringLiteral("<b>1</b>\r\n2"));
    EXPECT_TRUE(quillmark::certui::askOkCancel(nullptr, QStringLiteral("yes?")));
    EXPECT_FALSE(quillmark::certui::askOkCancel(nullptr, QStringLiteral("yes?")));
}
