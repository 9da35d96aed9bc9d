#include "apps/setting/CPermissionDialog.h"

#include <QCheckBox>
#include <QGroupBox>
#include <QVBoxLayout>

#include "apps/certui/texts.h"
#include "apps/setting/LineLabel.h"
#include "apps/setting/controls.h"
#include "apps/setting/dialogButtons.h"
#include "signmodule/records/parameters.h"

namespace quillmark::setting {

using namespace PdfDigSigSub;
using certui::text;

namespace {

constexpr Choice printing[] = {
    {0, u"None", u"許可しない"},
    {WYN_PERMIT_PRINT, u"Low Resolution (150 dpi)", u"低解像度(150dpi)"},
    {WYN_PERMIT_PRINT | WYN_PERMIT_PRINT_HIGH_QUALITY, u"High Resolution", u"高解像度"},
};

constexpr int anyChange = WYN_PERMIT_MODIFY | WYN_PERMIT_ANNOTATE | WYN_PERMIT_FILL_IN | WYN_PERMIT_ASSEMBLE;
constexpr Choice changes[] = {
    {0, u"None", u"許可しない"},
    {WYN_PERMIT_ASSEMBLE, u"Inserting, deleting and rotating pages", u"ページの挿入、削除、回転"},
    {WYN_PERMIT_FILL_IN, u"Filling in form fields, and signing signature fields",
     u"フォームフィールドの入力、署名フィールドへの署名"},
    {WYN_PERMIT_FILL_IN | WYN_PERMIT_ANNOTATE,
     u"Commenting, filling in form fields, and signing signature fields",
     u"注釈の作成、フォームフィールドの入力、署名フィールドへの署名"},
    {anyChange, u"Any except extracting of pages", u"ページの抽出を除くすべての操作"},
};

}  // namespace

CPermissionDialog::CPermissionDialog(const Permissions& permissions, const QString& recipients,
                                     QWidget* owner)
    : QDialog(owner),
      old_(permissions),
      restrict_(makeBox({"restricts", 0, u"&Restrict editing and printing of the document",
                         u"文書の編集と印刷を制限する(&R)"})),
      printing_(makeChoices("printing", printing)),
      changes_(makeChoices("changes", changes)),
      copying_(
          makeBox({"copying", 0,
                   u"&Enable copying of text, images and other content\nand access for the visually impaired",
                   u"テキスト、画像、その他の内容のコピーと\nアクセシビリティを有効にする(&E)"})),
      accessibility_(makeBox({"accessibility", 0,
                              u"Enable text access for screen reader devices for the &visually impaired",
                              u"スクリーンリーダーのテキストアクセスを有効にする(&V)"})) {
    setWindowTitle(text(u"Permissions", u"権限"));
    auto* layout = new QVBoxLayout(this);
    if (!recipients.isEmpty()) {
        auto* label = named("recipient", new LineLabel);
        label->setLine(text(u"Recipient: ", u"宛先: ") + recipients);
        layout->addWidget(label);
    }
    layout->addWidget(restrict_);
    auto* group = new QGroupBox(text(u"Permissions", u"許可する操作"));
    layout->addWidget(group);
    auto* form = new Form(group);
    form->addFields(text(u"Pri&nting Allowed:", u"印刷(&N):"), {printing_});
    form->addFields(text(u"Changes Allo&wed:", u"変更(&W):"), {changes_});
    form->addWide(copying_);
    form->addWide(accessibility_);
    layout->addStretch();
    addDialogButtons(*this, *layout);

    const int bits = permissions.bits;
    restrict_->setChecked(permissions.isRestricted.value_or(true));
    restrict_->setEnabled(permissions.isRestricted.has_value());
    showChoice(*printing_, (bits & WYN_PERMIT_PRINT) == 0 ? 0 : bits & printing[2].value);
    showChoice(*changes_, bits & anyChange);
    copying_->setChecked((bits & WYN_PERMIT_COPY) != 0);
    accessibility_->setChecked((bits & WYN_PERMIT_ACCESSIBILITY) != 0);
    updateControls();
    connect(restrict_, &QCheckBox::clicked, this, [this] { updateControls(); });
    connect(copying_, &QCheckBox::clicked, this, [this] { updateControls(); });
}

void CPermissionDialog::updateControls() {
    const bool isRestricted = restrict_->isChecked();
    enable(*this, {"printing", "changes", "copying"}, isRestricted);
    if (isRestricted && copying_->isChecked()) {
        accessibility_->setChecked(true);
    }
    accessibility_->setEnabled(isRestricted && !copying_->isChecked());
}

Permissions CPermissionDialog::permissions() const {
    Permissions chosen;
    if (old_.isRestricted) {
        chosen.isRestricted = restrict_->isChecked();
    }
    chosen.bits = WYN_PERMIT_NOTHING | takeChoice(*printing_, 0) |
                  takeChoice(*changes_, old_.bits & anyChange) |
                  (copying_->isChecked() ? WYN_PERMIT_COPY : 0) |
                  (accessibility_->isChecked() ? WYN_PERMIT_ACCESSIBILITY : 0);
    return chosen;
}

}  // namespace quillmark::setting
