#include "apps/axclient/CertSelectDialog.h"

#include <QDialogButtonBox>
#include <QLabel>
#include <QListWidget>
#include <QPushButton>
#include <QVBoxLayout>

#include "apps/axclient/ClientWindows.h"
#include "apps/certui/texts.h"

namespace quillmark::client {

CertSelectDialog::CertSelectDialog(const CertificateQuestion& question, certui::ImportCertificates import)
    : question_(question), list_(new QListWidget) {
    setWindowTitle(QStringLiteral("証明書の選択"));
    auto* label = new QLabel(wrappable(question.prompt));
    label->setObjectName(QStringLiteral("prompt"));
    label->setTextFormat(Qt::PlainText);
    label->setWordWrap(true);

    list_->setObjectName(QStringLiteral("id1000"));
    list_->setAccessibleName(label->text());
    list_->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOn);
    for (const OfferedCertificate& certificate : question.offered) {
        const QString line = QString::fromStdString(certificate.line);
        auto* item = new QListWidgetItem(certui::lineOf(line), list_);
        item->setToolTip(certui::toolTipOf(line));
    }
    list_->setCurrentRow(0);

    auto* buttons = new QDialogButtonBox;
    auto* choose = buttons->addButton(QStringLiteral("OK"), QDialogButtonBox::AcceptRole);
    auto* cancel = buttons->addButton(QStringLiteral("ｷｬﾝｾﾙ"), QDialogButtonBox::RejectRole);
    auto* view = buttons->addButton(QStringLiteral("証明書の表示(&V)"), QDialogButtonBox::ActionRole);
    choose->setObjectName(QStringLiteral("id1"));
    cancel->setObjectName(QStringLiteral("id2"));
    view->setObjectName(QStringLiteral("id1001"));
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    connect(view, &QPushButton::clicked, this, [this] { showDetails(); });
    connect(list_, &QListWidget::itemDoubleClicked, this, &QDialog::accept);

    auto* layout = new QVBoxLayout(this);
    layout->addWidget(label);
    layout->addWidget(list_);
    if (import) {
        certui::addImport(*this, *layout, *buttons, std::move(import), question.offered.empty());
    }
    layout->addWidget(buttons);
    choose->setDefault(true);  // the button must already belong to the dialog
    list_->setFocus();
    resize(QSize(560, 300).expandedTo(sizeHint()));
}

int CertSelectDialog::chosenPosition() const {
    return list_->currentRow();
}

void CertSelectDialog::showDetails() {
    const int row = list_->currentRow();
    const std::string text = row >= 0 ? question_.offered[static_cast<std::size_t>(row)].details
                                      : "ERROR:証明書が見つかりません。";
    showText(this, text, QStringLiteral("証明書表示"));
}

}  // namespace quillmark::client
