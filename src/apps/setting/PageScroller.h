#pragma once

#include <QScrollArea>

namespace quillmark::setting {

// Shows a page whole, or with scroll bars when the screen is too small for the page.
class PageScroller : public QScrollArea {
public:
    explicit PageScroller(QWidget* page);

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;
    // How large the scroller may be at most on this screen.
    void setRoom(const QSize& room);

private:
    bool eventFilter(QObject* object, QEvent* event) override;

    QSize room_{QWIDGETSIZE_MAX, QWIDGETSIZE_MAX};
};

}  // namespace quillmark::setting
