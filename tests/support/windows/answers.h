#pragma once

#include <gtest/gtest.h>

#include <QAbstractButton>
#include <QObject>
#include <deque>
#include <functional>

// Does what a user would do. Each dialog that the tested code opens gets the next answer, which has to close
// the dialog. An answer may itself open more dialogs. When a dialog gets no answer, or stays open after its
// answer, the test fails and the dialog is closed.
class Answers : public QObject {
public:
    using Answer = std::function<void(QWidget& dialog)>;

    explicit Answers(std::deque<Answer> answers);
    ~Answers() override;  // the test fails when answers are left

    void add(Answer answer) { answers_.push_back(std::move(answer)); }
    std::size_t left() const { return answers_.size(); }

private:
    void watch();
    void answer(QWidget& dialog);

    std::deque<Answer> answers_;
    std::vector<QWidget*> answering_;
};

// The control with this object name; throws when there is none.
template <typename Control = QWidget>
Control& control(const QWidget& window, const char* name) {
    auto* found = window.findChild<Control*>(QString::fromLatin1(name));
    if (found == nullptr) {
        throw std::runtime_error(std::string("no control ") + name);
    }
    return *found;
}

// Presses a button as a user can: the test fails when the button is disabled.
void press(const QWidget& window, const char* name);

// Press the OK or Cancel button of a dialog or message box.
void pressOk(QWidget& dialog);
void pressCancel(QWidget& dialog);
// An answer that expects a message box with this text, and presses OK.
Answers::Answer readMessage(const QString& text);
// The text of a message box.
QString messageOf(const QWidget& dialog);
