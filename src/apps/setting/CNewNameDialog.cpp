#include "apps/setting/CNewNameDialog.h"

#include <QLineEdit>
#include <QVBoxLayout>

#include "apps/certui/texts.h"
#include "apps/setting/controls.h"
#include "apps/setting/dialogButtons.h"

namespace quillmark::setting {

CNewNameDialog::CNewNameDialog(QWidget* owner) : QDialog(owner), name_(named("name", new QLineEdit)) {
    setWindowTitle(certui::text(u"New Name", u"新しい設定の名前"));
    name_->setAccessibleName(windowTitle());
    name_->setMinimumWidth(fontMetrics().averageCharWidth() * 44);
    auto* layout = new QVBoxLayout(this);
    layout->addWidget(name_);
    layout->addStretch();
    QPushButton* ok = addDialogButtons(*this, *layout);
    ok->setEnabled(false);
    connect(name_, &QLineEdit::textChanged, this,
            [ok](const QString& text) { ok->setEnabled(!text.isEmpty()); });
}

QString CNewNameDialog::name() const {
    return name_->text();
}

}  // namespace quillmark::setting
