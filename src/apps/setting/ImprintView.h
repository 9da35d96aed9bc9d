#pragma once

#include <QImage>
#include <QWidget>

namespace quillmark::setting {

// The small picture of what a visible signature shows: a picture file, or some words in place of it.
class ImprintView : public QWidget {
public:
    explicit ImprintView(QWidget* parent = nullptr);

    void showNothing();  // nothing is chosen
    // Shows a PDF file, a picture, or that the file can't be read.
    void showFile(const QString& path);

private:
    void paintEvent(QPaintEvent* event) override;
    QSize sizeHint() const override;
    void showWords(const QString& words, const QColor& paper, const QColor& ink);

    QString words_;
    QColor paper_;
    QColor ink_;
    QImage picture_;  // may be null: then only the paper is drawn
};

// Looks only at the end of the file's name, not at the file.
bool isPdfFile(const QString& path);

}  // namespace quillmark::setting
