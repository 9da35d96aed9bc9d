// picture_client <folder> <points>: writes a picture of each window of WynAxClient into the folder. The font
// of the windows has the size <points>.
#include <QFont>

#include "apps/axclient/ClientWindows.h"
#include "apps/certui/windowedProgram.h"
#include "platform/language.h"
#include "support/windows/answers.h"

using namespace quillmark::client;

// Opens the windows one after another with invented content, while the prepared answers take the
// pictures and close them. Both arguments must be given, since they are used without a check.
int main(int, char** words) {
    const quillmark::certui::WindowedProgram program(words, QStringLiteral("WynAxClient"));
    QFont font = QApplication::font();
    font.setPointSize(QByteArray(words[2]).toInt());
    QApplication::setFont(font);

    ClientWindows windows(words, QString(), [] {});
    // Makes an answer that saves its window under this name. Pending events are handled first, so
    // that the window is laid out and painted, and closing it lets the call that opened it return.
    const auto picture = [&](const char* name) {
        return [=](QWidget& window) {
            QApplication::processEvents();
            EXPECT_TRUE(
                window.grab().save(QString::fromLocal8Bit(words[1]) + u'/' + QString::fromLatin1(name)));
            window.close();
        };
    };
    CertificateQuestion question{
        .offered = {{.issuedTo = "山田太郎",
                     .issuedBy = "Example CA",
                     .notAfter = "20301231235959Z",
                     .line = "発行先:山田太郎 / 発行者:Example CA / 期限:2030/12/31"}}};
    // The names follow the order in which the windows open below: four certificate choices, then
    // three messages. A change in one place needs the same change in the other.
    Answers answers({picture("client-choice.png"), picture("client-list.png"),
                     picture("client-long-choice.png"), picture("client-long-list.png"),
                     picture("client-message.png"), picture("client-long-message.png"),
                     picture("client-debug.png")});
    // The empty text stands for the long host name, which shows how the windows cope with a prompt
    // that is hard to break.
    for (const char* host : {"https://example.org", ""}) {
        const std::string longHost = "https://" + std::string(190, 'w') + ".example.org";
        for (const bool wantsPlainList : {false, true}) {
            question.wantsPlainList = wantsPlainList;
            // The plain list is Japanese for each user; the other window follows the user's
            // language.
            question.prompt = (*host ? host : longHost) +
                              (wantsPlainList || quillmark::isJapaneseUser()
                                   ? " に送る署名の証明書を選択してください。"
                                   : " will get your signature. Select the certificate to sign with.");
            windows.chooseCertificate(question);
        }
    }
    const std::string title = "シールライトクライアント";
    // The tags should appear in the picture as plain text.
    windows.showMessage(
        "証明書通信の後処理時にエラー(-1)がありました。\r\nError: <b>The document is gone.</b>", title);
    windows.showMessage("次のアドレスは開けません。\r\nfile:///" + std::string(400, 'x'), title);
    windows.showMessage("<?xml version=\"1.0\"?><QmWynClientRequest><cert>" + std::string(4000, '7'),
                        "証明書通信要求XML");
    // Outside a gtest test, a failed EXPECT_TRUE is only recorded, so it has to be turned into the
    // exit code here.
    return testing::Test::HasFailure() ? 1 : 0;
}
