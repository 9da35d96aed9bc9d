#pragma once

#include <QLabel>

namespace quillmark::setting {

// A label with one line of text. A line that is too long for the label is shortened in the middle. The tool
// tip shows up to 400 characters of the line.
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
