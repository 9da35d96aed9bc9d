#include "apps/certui/CCertSelectDialog.h"

#include <QDialogButtonBox>
#include <QHeaderView>
#include <QLabel>
#include <QPushButton>
#include <QTreeWidget>
#include <QVBoxLayout>

#include "apps/certui/CCertViewDialog.h"
#include "apps/certui/messages.h"
#include "apps/certui/texts.h"

namespace quillmark::certui {

CCertSelectDialog::CCertSelectDialog(const QString& prompt, const std::vector<CertificateRow>& rows,
                                     Details details, QWidget* owner)
    : QDialog(owner), list_(new QTreeWidget), details_(std::move(details)) {
    setWindowTitle(text(u"Select Certificate", u"証明書の選択"));
    auto* label = new QLabel(prompt);
    label->setObjectName(QStringLiteral("id1045"));
    label->setTextFormat(Qt::PlainText);
    label->setWordWrap(true);

    list_->setObjectName(QStringLiteral("id1046"));
    list_->setAccessibleName(prompt);
    list_->setRootIsDecorated(false);
    list_->setUniformRowHeights(true);
    list_->setAllColumnsShowFocus(true);
    list_->setTextElideMode(Qt::ElideMiddle);
    list_->setHeaderLabels({text(u"Issued to", u"発行先"), text(u"Issued by", u"発行者"),
                            text(u"Expiration Date", u"有効期限")});
    list_->header()->setStretchLastSection(false);
    list_->header()->setSectionResizeMode(QHeaderView::Stretch);
    for (const CertificateRow& row : rows) {
        auto* item = new QTreeWidgetItem(list_);
        const QString* const cells[] = {&row.issuedTo, &row.issuedBy, &row.expires};
        for (int column = 0; column < 3; ++column) {
            item->setText(column, lineOf(*cells[column]));
            item->setToolTip(column, toolTipOf(*cells[column]));
        }
    }
    list_->setCurrentItem(list_->topLevelItem(0));

    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    auto* view = new QPushButton(text(u"&View Certificate", u"証明書の表示(&V)"));
    buttons->addButton(view, QDialogButtonBox::ActionRole);
    view->setObjectName(QStringLiteral("id1044"));
    buttons->button(QDialogButtonBox::Ok)->setObjectName(QStringLiteral("id1"));
    buttons->button(QDialogButtonBox::Cancel)->setObjectName(QStringLiteral("id2"));
    connect(buttons, &QDialogButtonBox::accepted, this, [this] { accept(); });
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    connect(view, &QPushButton::clicked, this, [this] { showDetails(); });
    connect(list_, &QTreeWidget::itemDoubleClicked, this, [this] { accept(); });

    auto* layout = new QVBoxLayout(this);
    layout->addWidget(label);
    layout->addWidget(list_);
    layout->addWidget(buttons);
    buttons->button(QDialogButtonBox::Ok)->setDefault(true);  // the button must already belong to the dialog
    list_->setFocus();
    resize(QSize(560, 300).expandedTo(sizeHint()));
}

bool CCertSelectDialog::takeSelection() {
    const QList<QTreeWidgetItem*> selected = list_->selectedItems();
    if (selected.isEmpty()) {
        warn(this, text(u"Please select a certificate", u"証明書を選択してください"));
        return false;
    }
    chosenPosition_ = list_->indexOfTopLevelItem(selected.first());
    return true;
}

void CCertSelectDialog::accept() {
    if (takeSelection()) {
        QDialog::accept();
    }
}

void CCertSelectDialog::showDetails() {
    if (list_->topLevelItemCount() > 0 && takeSelection()) {
        CCertViewDialog(details_(chosenPosition_), this).exec();
    }
}

}  // namespace quillmark::certui
