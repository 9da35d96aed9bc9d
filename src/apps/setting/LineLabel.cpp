#include "apps/setting/LineLabel.h"

#include <QEvent>

#include "apps/certui/texts.h"

namespace quillmark::setting {

LineLabel::LineLabel() {
    setTextFormat(Qt::PlainText);
    setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
}

void LineLabel::setLine(const QString& line) {
    line_ = certui::lineOf(line);
    setToolTip(certui::toolTipOf(line));
    setAccessibleName(line_);
    shorten();
}

void LineLabel::resizeEvent(QResizeEvent* event) {
    QLabel::resizeEvent(event);
    shorten();
}

void LineLabel::changeEvent(QEvent* event) {
    QLabel::changeEvent(event);
    if (event->type() == QEvent::FontChange) {
        shorten();
    }
}

void LineLabel::shorten() {
    setText(fontMetrics().elidedText(line_, Qt::ElideMiddle, contentsRect().width()));
}

}  // namespace quillmark::setting
