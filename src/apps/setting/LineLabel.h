#pragma once

#include <QLabel>

namespace quillmark::setting {

// A label with one line of text. A line that is too long is shortened in the middle; the tool tip shows the
// whole text.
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
