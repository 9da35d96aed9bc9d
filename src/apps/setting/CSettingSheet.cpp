#include "apps/setting/CSettingSheet.h"

#include <QDialogButtonBox>
#include <QGuiApplication>
#include <QTabWidget>
#include <QWindow>

#include "apps/certui/screenRoom.h"
#include "apps/cmd/librarySentences.h"
#include "apps/setting/CCertInfoPage.h"
#include "apps/setting/CImportDialog.h"
#include "apps/setting/COutputInfoPage.h"
#include "apps/setting/CSignInfoPage.h"
#include "apps/setting/CVerifyInfoPage.h"
#include "apps/setting/PageScroller.h"
#include "apps/setting/busyCursor.h"

namespace quillmark::setting {

using namespace PdfDigSigSub;

namespace {

constexpr qsizetype longestPathInTitle = 43;  // bytes

QString titleFor(const std::string& path) {
    QString shown = QString::fromStdString(path);
    if (shown.toUtf8().size() > longestPathInTitle) {
        while (shown.toUtf8().size() > longestPathInTitle || shown.front().isLowSurrogate()) {
            shown.remove(0, 1);
        }
        shown.prepend(QStringLiteral("..."));
    }
    return sentence(SETTINGS_TITLE) +
           (path.empty() ? QString() : QStringLiteral(" - ") + certui::lineOf(shown));
}

QString messageOf(const WynModuleImpl& module) {
    const std::string reason = cmd::inUserLanguage(module.getErrorReason());
    return QString::fromStdU16String(module.getErrorMessage()) +
           (reason.empty() ? QString() : QStringLiteral("\r\n") + certui::lineOf(fromNarrow(reason)));
}

bool isWritten(WynErrCode result) {
    return result == WYN_SUCCESS || result == WYN_ERROR_SETTING_WITHOUT_CERTIFICATE ||
           result == WYN_ERROR_SECURITY_WITHOUT_PASSWORD || result == WYN_ERROR_SECURITY_WITHOUT_CERTIFICATES;
}

}  // namespace

CSettingSheet::CSettingSheet(const StartOptions& options)
    : module_(*WynModuleImpl::getWynModuleImplPtr(ownModule_)) {
    setWindowTitle(sentence(SETTINGS_TITLE));
    setWindowTitle(titleFor(load(options.settingsFile)));

    auto* tabs = new QTabWidget;
    std::vector<PageScroller*> scrollers;
    const auto add = [&](SettingPage* page, std::u16string_view english, std::u16string_view japanese) {
        pages_.push_back(page);
        scrollers.push_back(new PageScroller(page));
        tabs->addTab(scrollers.back(), certui::text(english, japanese));
    };
    add(new CSignInfoPage(module_, options.signPosition), u"Signature", u"署名");
    add(new CCertInfoPage(module_, options.certPosition), u"Appearance/Certificate", u"外観/証明書");
    if (!options.isSecurityOff) {
        add(new COutputInfoPage(module_, options.outputPosition), u"Security", u"セキュリティ");
    }
    add(new CVerifyInfoPage(module_), u"Verifying", u"検証");
    tabs->setCurrentIndex(options.page < tabs->count() ? options.page : 0);

    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Cancel);
    QPushButton* save = buttons->addButton(sentence(SAVE_AND_QUIT), QDialogButtonBox::AcceptRole);
    save->setObjectName(QStringLiteral("id1"));
    buttons->button(QDialogButtonBox::Cancel)->setObjectName(QStringLiteral("id2"));
    connect(buttons, &QDialogButtonBox::accepted, this, [this] { accept(); });
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);

    auto* layout = new QVBoxLayout(this);
    layout->addWidget(tabs);
    layout->addWidget(buttons);
    save->setDefault(true);  // the button must already belong to the dialog

    // The pages get what the rest of the window leaves of the screen.
    QSize largestPage;
    for (const PageScroller* scroller : scrollers) {
        largestPage = largestPage.expandedTo(scroller->minimumSizeHint());
    }
    const QSize room = certui::screenRoom(*this) - (layout->minimumSize() - largestPage);
    for (PageScroller* scroller : scrollers) {
        scroller->setRoom(room);
    }
    tabs->updateGeometry();
}

std::string CSettingSheet::load(const std::string& path) {
    if (!path.empty()) {
        if (module_.loadSetting(path.c_str()) == WYN_SUCCESS) {
            return path;
        }
        certui::warn(this, messageOf(module_));
    }
    // The user's own settings are also loaded when the other file can't be read, because the next save then
    // writes to the user's own file.
    if (module_.load() != WYN_SUCCESS) {
        certui::warn(this, messageOf(module_));
    } else if (module_.areSettingsClosed()) {
        certui::warn(this, certui::lineOf(fromNarrow(cmd::inUserLanguage(module_.getSettingsWarning()))));
    }
    return {};
}

void CSettingSheet::accept() {
    for (SettingPage* page : pages_) {
        page->storeSetting();
    }
    QString forgotten;
    for (const WynErrCode code : module_.findForgotten()) {
        module_.setErrorMessage(code);
        forgotten += QString::fromStdU16String(module_.getErrorMessage()) + QStringLiteral("\r\n");
    }
    for (const SettingPage* page : pages_) {
        forgotten += page->forgotten();
    }
    if (!forgotten.isEmpty() &&
        !certui::askOkCancel(this, sentence(CAUTION) + forgotten + sentence(ASK_SAVE))) {
        return;
    }
    WynErrCode result = WYN_SUCCESS;
    {
        const BusyCursor busy;  // another program may be saving, and then this one waits
        result = module_.save();
    }
    if (isWritten(result)) {
        QDialog::accept();
    } else {
        certui::warn(this, messageOf(module_));
    }
}

int runSheet(const StartOptions& options) {
    const auto window = options.isImport ? std::unique_ptr<QDialog>(std::make_unique<CImportDialog>())
                                         : std::make_unique<CSettingSheet>(options);
    // `owner` is declared after the window, so that it is destroyed first. It only stands for the other
    // program's window, which stays open.
    const std::unique_ptr<QWindow> owner(options.owner != 0 ? QWindow::fromWinId(options.owner) : nullptr);
    if (owner) {
        window->winId();  // makes the window
        window->windowHandle()->setTransientParent(owner.get());
    }
    return window->exec() == QDialog::Accepted ? 0 : 1;
}

}  // namespace quillmark::setting
