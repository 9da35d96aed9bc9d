/*
 * Answers modal dialogs from a queue while the tested code is blocked in them. A chain of
 * single-shot timers looks for the active modal widget, and a dialog not yet being answered takes
 * the front answer. The timers need a running event loop, which a modal dialog provides itself.
 * The press helpers are for use inside such answers.
 */
#include "support/windows/answers.h"

#include <QApplication>
#include <QDialogButtonBox>
#include <QMessageBox>
#include <QPointer>
#include <QPushButton>
#include <QTimer>
#include <algorithm>

Answers::Answers(std::deque<Answer> answers) : answers_(std::move(answers)) {
    watch();
}

Answers::~Answers() {
    EXPECT_EQ(answers_.size(), 0U) << "dialogs that never opened";
}

void Answers::watch() {
    // An answer may open another dialog, which needs an answer, too. A repeating timer wouldn't fire again
    // before the first answer returns, so each check starts a new timer.
    QTimer::singleShot(1, this, [this] {
        QWidget* dialog = QApplication::activeModalWidget();
        // While an answer runs a nested event loop, further checks can see the same dialog. The
        // list keeps it from taking a second answer.
        const bool isNew = dialog != nullptr && dialog->isVisible() &&
                           std::find(answering_.begin(), answering_.end(), dialog) == answering_.end();
        watch();
        if (isNew) {
            answer(*dialog);
        }
    });
}

void Answers::answer(QWidget& dialog) {
    answering_.push_back(&dialog);
    // Becomes null if the answer destroys the dialog, so the checks below don't touch a dead
    // widget.
    const QPointer<QWidget> open(&dialog);
    if (answers_.empty()) {
        ADD_FAILURE() << "unexpected dialog \"" << dialog.windowTitle().toStdString() << "\" "
                      << messageOf(dialog).toStdString();
    } else {
        // Leaves the queue before it runs, so that a dialog opened by this answer takes the
        // following one.
        const Answer next = std::move(answers_.front());
        answers_.pop_front();
        try {
            next(dialog);
        } catch (const std::exception& error) {
            // An exception must not travel through Qt's event loop, so it becomes a test failure
            // here.
            ADD_FAILURE() << error.what();
        }
        EXPECT_TRUE(open.isNull() || !open->isVisible())
            << dialog.windowTitle().toStdString() << " stays open";
    }
    if (!open.isNull() && open->isVisible()) {
        open->close();
    }
    // Nested answers finish in reverse order, so the last entry is this dialog.
    answering_.pop_back();
}

void press(const QWidget& window, const char* name) {
    auto& button = control<QAbstractButton>(window, name);
    EXPECT_TRUE(button.isEnabled()) << name;
    button.click();
}

static void pressStandardButton(const QWidget& dialog, QDialogButtonBox::StandardButton kind) {
    auto* buttons = dialog.findChild<QDialogButtonBox*>();
    QPushButton* button = buttons != nullptr ? buttons->button(kind) : nullptr;
    if (button == nullptr) {
        throw std::runtime_error("the dialog has no such button");
    }
    EXPECT_TRUE(button->isEnabled());
    button->click();
}

void pressOk(QWidget& dialog) {
    pressStandardButton(dialog, QDialogButtonBox::Ok);
}
void pressCancel(QWidget& dialog) {
    pressStandardButton(dialog, QDialogButtonBox::Cancel);
}

QString messageOf(const QWidget& dialog) {
    const auto* box = dynamic_cast<const QMessageBox*>(&dialog);
    return box != nullptr ? box->text() : QString();
}

Answers::Answer readMessage(const QString& text) {
    return [text](QWidget& dialog) {
        EXPECT_EQ(messageOf(dialog).toStdString(), text.toStdString());
        pressOk(dialog);
    };
}
