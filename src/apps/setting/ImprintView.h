#pragma once

#include <QImage>
#include <QWidget>

namespace quillmark::setting {

// A small preview of the picture in a visible signature.
class ImprintView : public QWidget {
public:
    explicit ImprintView(QWidget* parent = nullptr);

    void showNothing();  // says that no picture is chosen
    // Shows the picture in the file. For a PDF file, and for a file that can't be opened, shows words
    // instead. The view stays white when the file has no usable picture.
    void showFile(const QString& path);

private:
    void paintEvent(QPaintEvent* event) override;
    QSize sizeHint() const override;
    void showWords(const QString& words, const QColor& paper, const QColor& ink);

    QString words_;
    QColor paper_;
    QColor ink_;
    QImage picture_;  // null when words are shown, or when the file has no usable picture
};

// Looks only at the end of the file's name, not at the file.
bool isPdfFile(const QString& path);

}  // namespace quillmark::setting
