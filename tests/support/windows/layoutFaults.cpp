/*
 * Walks the tree of visible child widgets and compares their actual geometry with the size they
 * ask for, with their parent's area and with their siblings. The same walk collects keyboard
 * shortcuts, which are compared only at the end, because two widgets with the same letter can sit
 * in different branches. The window must already be shown, since hidden widgets are skipped.
 */
#include "support/windows/layoutFaults.h"

#include <QAbstractButton>
#include <QAbstractScrollArea>
#include <QComboBox>
#include <QGroupBox>
#include <QKeySequence>
#include <QLabel>
#include <QLineEdit>
#include <QScrollArea>
#include <QTabBar>
#include <map>

namespace {

// A button saveButton with the text &Save gives: QPushButton saveButton "&Save". A property the
// widget lacks adds nothing.
std::string nameOf(const QWidget& widget) {
    std::string name =
        std::string(widget.metaObject()->className()) + " " + widget.objectName().toStdString();
    const auto shown = widget.property("text").toString() + widget.property("title").toString();
    return name + " \"" + shown.left(60).toStdString() + "\"";
}

// Lists, editors and drop-downs arrange their own insides.
bool hasOwnInsides(const QWidget& widget) {
    return qobject_cast<const QAbstractScrollArea*>(&widget) != nullptr ||
           qobject_cast<const QComboBox*>(&widget) != nullptr ||
           qobject_cast<const QTabBar*>(&widget) != nullptr;
}

bool needsItsSize(const QWidget& widget) {
    if (qobject_cast<const QAbstractButton*>(&widget) != nullptr ||
        qobject_cast<const QComboBox*>(&widget) != nullptr ||
        qobject_cast<const QGroupBox*>(&widget) != nullptr) {
        return true;
    }
    // A label with the Ignored policy accepts any width, so a shortened text isn't a fault there.
    const auto* label = qobject_cast<const QLabel*>(&widget);
    return label != nullptr && label->sizePolicy().horizontalPolicy() != QSizePolicy::Ignored;
}

bool isCut(const QWidget& widget) {
    if (const auto* field = qobject_cast<const QLineEdit*>(&widget)) {
        // The placeholder shows only while the field is empty, so a field with text is never
        // reported.
        const int hint = field->fontMetrics().horizontalAdvance(field->placeholderText());
        return field->text().isEmpty() && field->width() < hint;
    }
    if (!needsItsSize(widget)) {
        return false;
    }
    const auto* label = qobject_cast<const QLabel*>(&widget);
    if (label != nullptr && label->wordWrap()) {
        // A wrapped text trades width for height. A label 200 wide that needs a height of 48 at
        // that width is cut when it is 32 high.
        return widget.height() < widget.heightForWidth(widget.width());
    }
    // A group may be smaller than its preferred size, because the lists in it can scroll.
    const bool isGroup = qobject_cast<const QGroupBox*>(&widget) != nullptr;
    const QSize needed = isGroup ? widget.minimumSizeHint() : widget.sizeHint();
    return widget.width() < needed.width() || widget.height() < needed.height();
}

void examine(const QWidget& parent, std::vector<std::string>& faults,
             std::multimap<std::string, std::string>& letters) {
    std::vector<const QWidget*> shown;
    for (const QObject* child : parent.children()) {
        const auto* widget = qobject_cast<const QWidget*>(child);
        // A child dialog is a window of its own, and its position isn't relative to this parent.
        if (widget == nullptr || widget->isWindow() || !widget->isVisible()) {
            continue;
        }
        if (isCut(*widget)) {
            const QSize needed = widget->sizeHint();
            faults.push_back("cut: " + nameOf(*widget) + " " + std::to_string(widget->width()) + " x " +
                             std::to_string(widget->height()) + " instead of " +
                             std::to_string(needed.width()) + " x " + std::to_string(needed.height()));
        }
        // Both rectangles use the parent's coordinates. In a parent 300 wide, a child at x 250
        // with width 60 ends at 310 and sticks out.
        if (!parent.rect().contains(widget->geometry())) {
            faults.push_back("sticks out: " + nameOf(*widget));
        }
        // Holds only the siblings seen before, so each pair is compared once. Widgets that merely
        // touch, such as x 0 to 99 and x 100 to 149, don't intersect.
        for (const QWidget* other : shown) {
            if (other->geometry().intersects(widget->geometry())) {
                faults.push_back("overlap: " + nameOf(*other) + " and " + nameOf(*widget));
            }
        }
        shown.push_back(widget);

        const auto* label = qobject_cast<const QLabel*>(widget);
        // The shortcut of a label works only through its buddy, which gets the focus.
        const bool isPressed = qobject_cast<const QAbstractButton*>(widget) != nullptr ||
                               (label != nullptr && label->buddy() != nullptr);
        const QString letter = QKeySequence::mnemonic(widget->property("text").toString()).toString();
        if (isPressed && widget->isEnabled() && !letter.isEmpty()) {
            letters.emplace(letter.toStdString(), nameOf(*widget));
        }
        // Must come before hasOwnInsides(), which is also true for a QScrollArea and would skip
        // its content. The walk goes straight to the content, since that may be larger than the
        // visible part without being a fault.
        if (const auto* scroller = qobject_cast<const QScrollArea*>(widget)) {
            examine(*scroller->widget(), faults, letters);
        } else if (!hasOwnInsides(*widget)) {
            examine(*widget, faults, letters);
        }
    }
}

}  // namespace

std::vector<std::string> layoutFaults(const QWidget& window) {
    std::vector<std::string> faults;
    std::multimap<std::string, std::string> letters;
    examine(window, faults, letters);
    // The map is sorted, so equal shortcuts are neighbours. Three widgets with Alt+S give two
    // faults: first and second, second and third.
    for (auto letter = letters.begin(); letter != letters.end(); ++letter) {
        const auto next = std::next(letter);
        if (next != letters.end() && next->first == letter->first) {
            faults.push_back("both " + letter->first + ": " + letter->second + " and " + next->second);
        }
    }
    return faults;
}
