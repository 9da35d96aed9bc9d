/*
 * Builds the controls of pages, and moves values into and out of them. Controls are found again by
 * their object names below a page, so a name has to be the same where a control is made and where
 * it is used. Form::addFields() also marks its labels with a property, by which alignForms() later
 * tells them from other labels.
 */
#include "apps/setting/controls.h"

#include <QCheckBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QWheelEvent>
#include <algorithm>
#include <vector>

#include "apps/certui/texts.h"

namespace quillmark::setting {

using PdfDigSigSub::WynWString;

namespace {

constexpr const char* formLabel = "formLabel";

// The search goes through all levels below the page, so controls inside groups are found too. The
// page must contain the name, because the result is dereferenced at once.
QWidget& find(const QWidget& page, const char* name) {
    return *page.findChild<QWidget*>(QLatin1String(name));
}

// The distance from the page's left edge to the place where a label begins.
int insetOf(const QWidget& label, const QWidget& page) {
    // Adds up the left margins of each parent and its layout, up to and including the page. With a
    // layout margin of 9 in the page and 12 in a group inside it, and no other margins, the inset
    // is 21.
    int inset = 0;
    for (const QWidget* parent = label.parentWidget(); parent != nullptr; parent = parent->parentWidget()) {
        inset += parent->contentsMargins().left() +
                 (parent->layout() != nullptr ? parent->layout()->contentsMargins().left() : 0);
        if (parent == &page) {
            break;
        }
    }
    return inset;
}

}  // namespace

QString toQString(const WynWString& text) {
    return text.empty() ? QString() : QString::fromUtf16(text.c_str());
}

WynWString toWide(const QString& text) {
    return text.toStdU16String().c_str();
}

void ChoiceBox::wheelEvent(QWheelEvent* event) {
    if (hasFocus()) {
        QComboBox::wheelEvent(event);
    } else {
        // Qt passes an ignored wheel event on to the parent widget. An accepted one would end
        // here.
        event->ignore();
    }
}

QComboBox* makeChoices(const char* name, std::span<const Choice> choices) {
    auto* box = named(name, new ChoiceBox);
    // With AdjustToContents, the box would shrink to its text even when the layout has more room.
    box->setSizeAdjustPolicy(QComboBox::AdjustToContentsOnFirstShow);
    addChoices(*box, choices);
    return box;
}

void addChoices(QComboBox& box, std::span<const Choice> choices) {
    for (const Choice& choice : choices) {
        // The value travels as the entry's data, so the order of the entries has no meaning for
        // showChoice() and takeChoice().
        box.addItem(certui::text(choice.english, choice.japanese), choice.value);
    }
}

void showChoice(QComboBox& box, int value) {
    const int position = box.findData(value);
    if (position < 0) {
        showNoChoice(box, value);
    } else {
        box.setCurrentIndex(position);
    }
}

void showNoChoice(QComboBox& box, int number) {
    box.setPlaceholderText(QString::number(number));
    // Index -1 makes the placeholder visible and also tells takeChoice() that no entry is chosen.
    // With entries for 0 to 2, the value 7 appears as "7", and the stored value survives.
    box.setCurrentIndex(-1);
}

int takeChoice(const QComboBox& box, int stored) {
    return box.currentIndex() < 0 ? stored : box.currentData().toInt();
}

QCheckBox* makeBox(const BitBox& box) {
    return named(box.name, new QCheckBox(certui::text(box.english, box.japanese)));
}

void showBits(const QWidget& page, std::span<const BitBox> boxes, unsigned int bits) {
    for (const BitBox& box : boxes) {
        // The cast isn't checked at run time, so each name must belong to a QCheckBox. For boxes
        // with the bits 1, 2 and 4, the value 5 checks the first and the third.
        static_cast<QCheckBox&>(find(page, box.name)).setChecked((bits & box.bit) != 0);
    }
}

// Bits that have no box are missing from the result. A caller that needs them must keep them
// itself.
unsigned int checkedBits(const QWidget& page, std::span<const BitBox> boxes) {
    unsigned int bits = 0;
    for (const BitBox& box : boxes) {
        bits |= static_cast<QCheckBox&>(find(page, box.name)).isChecked() ? box.bit : 0;
    }
    return bits;
}

void showText(QLineEdit& field, const WynWString& text) {
    field.setText(toQString(text));
    field.setCursorPosition(0);
    // takeText() relies on this flag, which Qt sets when the user edits the field. Text that code
    // puts in with setText() leaves the flag cleared and is therefore not taken.
    field.setModified(false);
}

void takeText(const QLineEdit& field, WynWString& text) {
    // A field can't hold a very long text or show several lines. So the stored text stays unless the user
    // changed it.
    if (field.isModified()) {
        text = toWide(field.text());
    }
}

QPushButton* makeButton(const char* name, std::u16string_view english, std::u16string_view japanese) {
    return named(name, new QPushButton(certui::text(english, japanese)));
}

QLabel* makeLabel(const QString& text) {
    auto* label = new QLabel;
    // By default, Qt guesses the format, and a text that contains tags could be shown as rich
    // text.
    label->setTextFormat(Qt::PlainText);
    label->setText(text);
    return label;
}

QLabel* makeNote(std::u16string_view english, std::u16string_view japanese) {
    QLabel* note = makeLabel(certui::text(english, japanese));
    note->setWordWrap(true);
    return note;
}

// Needs at least one field, because the first one becomes the label's buddy.
QLabel* Form::addFields(const QString& text, std::initializer_list<QWidget*> fields) {
    QLabel* label = makeLabel(text);
    label->setProperty(formLabel, true);
    label->setBuddy(*fields.begin());
    // The row is kept in a variable because adding the label already raises rowCount().
    const int row = rowCount();
    addWidget(label, row, 0);
    if (fields.size() == 1) {
        addWidget(*fields.begin(), row, 1);
        return label;
    }
    auto* line = new QHBoxLayout;
    for (QWidget* field : fields) {
        line->addWidget(field, field == *fields.begin() ? 1 : 0);
    }
    addLayout(line, row, 1);
    return label;
}

// The first pass finds the rightmost end of the labels, and the second widens each label to reach
// it. With inset 10 and width 80, and inset 30 and width 70, the ends are 90 and 100, so the
// minimum widths become 90 and 70.
void alignForms(QWidget& page) {
    std::vector<std::pair<QLabel*, int>> labels;
    int end = 0;
    for (QLabel* label : page.findChildren<QLabel*>()) {
        if (label->property(formLabel).toBool()) {
            labels.emplace_back(label, insetOf(*label, page));
            end = std::max(end, labels.back().second + label->sizeHint().width());
        }
    }
    for (const auto& [label, inset] : labels) {
        label->setMinimumWidth(end - inset);
    }
}

void orderByTab(const QWidget& page, std::initializer_list<const char*> names) {
    // Links overlapping pairs from front to back: a, b, c gives a to b, then b to c. Qt needs the
    // pairs in this sequence to form one chain.
    for (const auto* name = names.begin(); name + 1 < names.end(); ++name) {
        QWidget::setTabOrder(&find(page, name[0]), &find(page, name[1]));
    }
}

void enable(const QWidget& page, std::initializer_list<const char*> names, bool isEnabled) {
    for (const char* const name : names) {
        find(page, name).setEnabled(isEnabled);
    }
}

}  // namespace quillmark::setting
