#include "apps/certui/CCertSelectDialog.h"

#include <QDialogButtonBox>
#include <QHeaderView>
#include <QLabel>
#include <QPushButton>
#include <QTreeWidget>
#include <QVBoxLayout>
#include <algorithm>

#include "apps/certui/CCertViewDialog.h"
#include "apps/certui/messages.h"
#include "apps/certui/texts.h"

namespace quillmark::certui {

namespace {

std::size_t positionOf(const QTreeWidgetItem& item) {
    return item.data(0, Qt::UserRole).toUInt();
}

// Texts that begin with the same letter stand together, whether this is a capital or not.
int orderOf(const QString& one, const QString& other) {
    return QString::localeAwareCompare(one.toCaseFolded(), other.toCaseFolded());
}

}  // namespace

void addImport(QDialog& dialog, QBoxLayout& layout, QDialogButtonBox& buttons, ImportCertificates import,
               bool isEmpty) {
    auto* button = new QPushButton(text(u"&Import...", u"インポート(&I)..."));
    buttons.addButton(button, QDialogButtonBox::ActionRole);
    button->setObjectName(QStringLiteral("import"));
    QObject::connect(button, &QPushButton::clicked, &dialog, [&dialog, import = std::move(import)] {
        if (import(dialog)) {
            dialog.done(hasImported);
        }
    });
    if (isEmpty) {
        auto* hint = new QLabel(
            text(u"You have no certificate yet. Import the file that you got; its name ends in .p12 or .pfx.",
                 u"証明書がまだありません。受け取ったファイル (.p12または.pfx) をインポートしてください。"));
        hint->setWordWrap(true);
        layout.addWidget(hint);
    }
}

CCertSelectDialog::CCertSelectDialog(const QString& prompt, const std::vector<CertificateRow>& rows,
                                     Details details, QWidget* owner, ImportCertificates import)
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
    QList<QTreeWidgetItem*> items;
    for (const CertificateRow& row : rows) {
        auto* item = new QTreeWidgetItem;
        const QString* const cells[] = {&row.issuedTo, &row.issuedBy, &row.expires};
        for (int column = 0; column < 3; ++column) {
            item->setText(column, lineOf(*cells[column]));
            item->setToolTip(column, toolTipOf(*cells[column]));
        }
        item->setData(0, Qt::UserRole, items.size());
        items.append(item);
    }
    std::ranges::stable_sort(items, [&](const QTreeWidgetItem* one, const QTreeWidgetItem* other) {
        const CertificateRow &first = rows[positionOf(*one)], &second = rows[positionOf(*other)];
        if (first.hasKey != second.hasKey) {
            return first.hasKey;
        }
        const int order = orderOf(one->text(0), other->text(0));
        return order != 0 ? order < 0 : first.expires > second.expires;
    });
    list_->addTopLevelItems(items);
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
    if (import) {
        addImport(*this, *layout, *buttons, std::move(import), rows.empty());
    }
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
    chosenPosition_ = static_cast<int>(positionOf(*selected.first()));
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
