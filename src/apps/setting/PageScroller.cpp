#include "apps/setting/PageScroller.h"

#include <QApplication>
#include <QEvent>
#include <QScrollBar>

namespace quillmark::setting {

PageScroller::PageScroller(QWidget* page) {
    setFrameShape(QFrame::NoFrame);
    setFocusPolicy(Qt::NoFocus);  // the Tab key leads from field to field
    setWidgetResizable(true);
    setWidget(page);
    viewport()->setAutoFillBackground(false);  // the page keeps the background of its tab
    page->setAutoFillBackground(false);
    // Shortcuts lead to fields that may be out of sight. Whoever clicks sees the field, and it must not move
    // away below the pointer.
    connect(qApp, &QApplication::focusChanged, this, [this](QWidget*, QWidget* now) {
        if (now != nullptr && widget()->isAncestorOf(now) &&
            QGuiApplication::mouseButtons() == Qt::NoButton) {
            ensureWidgetVisible(now);
        }
    });
}

QSize PageScroller::sizeHint() const {
    return widget()->sizeHint().boundedTo(room_);
}

QSize PageScroller::minimumSizeHint() const {
    const QSize page = widget()->minimumSizeHint();
    constexpr int rounding = 2;  // large fonts scale the window, and its size is rounded
    const int bar = verticalScrollBar()->sizeHint().width() + rounding;
    return (page + QSize(page.height() > room_.height() ? bar : 0, 0)).boundedTo(room_);
}

bool PageScroller::eventFilter(QObject* object, QEvent* event) {
    if (object == widget() && event->type() == QEvent::LayoutRequest) {
        updateGeometry();  // the page needs another size, and so does the window
    }
    return QScrollArea::eventFilter(object, event);
}

void PageScroller::setRoom(const QSize& room) {
    room_ = room;
    updateGeometry();
}

}  // namespace quillmark::setting
