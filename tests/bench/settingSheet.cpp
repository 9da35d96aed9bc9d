// bench_settingSheet [switch]: opens the settings of the user and ends when the window is painted. "switch"
// prints for each page of the window how many milliseconds it takes to go to another setting.
// bench_settingSheet fill <count>: adds this number of settings of each kind to the settings of the user.
#include <QApplication>
#include <QComboBox>
#include <QElapsedTimer>
#include <QTabWidget>
#include <QTimer>
#include <iostream>

#include "apps/certui/windowedProgram.h"
#include "apps/setting/CSettingSheet.h"
#include "signmodule/api/WynModuleImpl.h"

using namespace PdfDigSigSub;

static void fill(int count) {
    WynModuleImpl module;
    module.load();
    for (int number = 0; number < count; ++number) {
        const std::u16string name = u"setting " + QString::number(number).toStdU16String();
        module.setSignInfo(name.c_str(), {});
        module.setCertInfo(name.c_str(), {});
        module.setOutputInfo(name.c_str(), {});
    }
    module.save();
}

static void measureSwitching(QDialog& sheet) {
    auto* tabs = sheet.findChild<QTabWidget*>();
    for (int page = 0; page < 3; ++page) {
        tabs->setCurrentIndex(page);
        auto* list = tabs->currentWidget()->findChild<QComboBox*>();
        sheet.grab();
        QElapsedTimer time;
        time.start();
        list->setCurrentIndex(list->count() - 1);
        Q_EMIT list->activated(list->count() - 1);
        sheet.grab();
        std::cout << time.nsecsElapsed() / 1e6 << '\n';
    }
}

int main(int count, char** words) {
    const std::string task = count > 1 ? words[1] : "";
    if (task == "fill") {
        fill(std::stoi(words[2]));
        return 0;
    }
    const quillmark::certui::WindowedProgram program(words, QStringLiteral("WynSetting"));
    quillmark::setting::CSettingSheet sheet({});
    QTimer::singleShot(0, &sheet, [&] {
        sheet.grab();
        if (task == "switch") {
            measureSwitching(sheet);
        }
        sheet.reject();
    });
    sheet.exec();
    return 0;
}
