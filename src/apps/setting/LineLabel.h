#pragma once

#include <QLabel>

namespace quillmark::setting {

// One line of any length: shortened in the middle when it is too long, with the whole text as its tool tip.
class LineLabel : public QLabel {
public:
    LineLabel();
    void setLine(const QString& line);
    const QString& line() const { return line_; }

private:
    void resizeEvent(QResizeEvent* event) override;
    void changeEvent(QEvent* event) override;
    void shorten();

    QString line_;
};

}  // namespace quillmark::setting
