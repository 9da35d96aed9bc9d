#pragma once

#include <QComboBox>
#include <QGridLayout>
#include <initializer_list>
#include <span>
#include <string_view>

#include "signmodule/records/wideString.h"

class QCheckBox;
class QLabel;
class QLineEdit;
class QPushButton;

// The controls of pages and dialogs. The controls that users operate have names, by which enable(),
// orderByTab() and tests find them. A show...() function puts a value into a control, and a take...()
// function reads the value back. A value that the user didn't change stays as it was, even when the control
// can't show the value exactly.
namespace quillmark::setting {

QString toQString(const PdfDigSigSub::WynWString& text);
PdfDigSigSub::WynWString toWide(const QString& text);

template <typename Control>
Control* named(const char* name, Control* control) {
    control->setObjectName(QLatin1String(name));
    return control;
}

// --- one of several values

struct Choice {
    int value;
    std::u16string_view english;
    std::u16string_view japanese;
};

// A list that the mouse wheel changes only when the list has the focus. Otherwise the wheel scrolls the page,
// and somebody who scrolls changes no settings on the way.
class ChoiceBox : public QComboBox {
public:
    ChoiceBox() { setFocusPolicy(Qt::StrongFocus); }

private:
    void wheelEvent(QWheelEvent* event) override;
};

QComboBox* makeChoices(const char* name, std::span<const Choice> choices);
void addChoices(QComboBox& box, std::span<const Choice> choices);
// Shows the entry for a value. A value without an entry is shown as a number. takeChoice() then returns its
// argument `stored`, unless the user chooses an entry.
void showChoice(QComboBox& box, int value);
void showNoChoice(QComboBox& box, int number);
int takeChoice(const QComboBox& box, int stored);

// --- bits

struct BitBox {
    const char* name;
    unsigned int bit;
    std::u16string_view english;
    std::u16string_view japanese;
};

QCheckBox* makeBox(const BitBox& box);
void showBits(const QWidget& page, std::span<const BitBox> boxes, unsigned int bits);
// The bits of the checked boxes.
unsigned int checkedBits(const QWidget& page, std::span<const BitBox> boxes);

// --- texts

void showText(QLineEdit& field, const PdfDigSigSub::WynWString& text);
void takeText(const QLineEdit& field, PdfDigSigSub::WynWString& text);

QPushButton* makeButton(const char* name, std::u16string_view english, std::u16string_view japanese);
QLabel* makeLabel(const QString& text);
// Makes a label for a longer text, whose lines are broken to fit into the window.
QLabel* makeNote(std::u16string_view english, std::u16string_view japanese);

// A grid of controls. addFields() adds a row with a label and its fields. The first field takes the free
// width, and the underlined letter of the label is the keyboard shortcut to this field.
class Form : public QGridLayout {
public:
    explicit Form(QWidget* parent = nullptr) : QGridLayout(parent) { setColumnStretch(1, 1); }
    QLabel* addFields(const QString& label, std::initializer_list<QWidget*> fields);
    void addWide(QWidget* widget) { addWidget(widget, rowCount(), 0, 1, 2); }
};

// Makes the labels of all forms in a page end at the same place, even when the forms are in different groups.
// Call this function after all labels have been added.
void alignForms(QWidget& page);
// Sets the order in which the Tab key goes through a page.
void orderByTab(const QWidget& page, std::initializer_list<const char*> names);

void enable(const QWidget& page, std::initializer_list<const char*> names, bool isEnabled);

}  // namespace quillmark::setting
