#include "apps/certui/CCertViewDialog.h"

#include <QDialogButtonBox>
#include <QFontDatabase>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QVBoxLayout>

#include "apps/certui/screenRoom.h"
#include "apps/certui/texts.h"

namespace quillmark::certui {

CCertViewDialog::CCertViewDialog(const QString& details, QWidget* owner) : QDialog(owner) {
    setWindowTitle(text(u"Certificate", u"証明書"));
    auto* lines = new QPlainTextEdit(details);
    lines->setObjectName(QStringLiteral("id1041"));
    lines->setAccessibleName(windowTitle());
    lines->setReadOnly(true);
    // The user can also select and copy the text with the keyboard.
    lines->setTextInteractionFlags(Qt::TextSelectableByMouse | Qt::TextSelectableByKeyboard);
    lines->setTabChangesFocus(true);
    lines->setWordWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
    lines->setFont(QFontDatabase::systemFont(QFontDatabase::FixedFont));

    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok);
    QPushButton* close = buttons->button(QDialogButtonBox::Ok);
    close->setObjectName(QStringLiteral("id1"));
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);

    auto* layout = new QVBoxLayout(this);
    layout->addWidget(lines);
    layout->addWidget(buttons);
    close->setDefault(true);  // the button must already belong to the dialog
    close->setFocus();
    resize(QSize(560, 480).expandedTo(sizeHint()).boundedTo(screenRoom(*this)));
}

}  // namespace quillmark::certui
