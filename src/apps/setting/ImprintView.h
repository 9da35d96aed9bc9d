#pragma once

#include <QImage>
#include <QWidget>

namespace quillmark::setting {

// The small picture of what a visible signature shows: a picture file, or some words in place of it.
class ImprintView : public QWidget {
public:
    explicit ImprintView(QWidget* parent = nullptr);

    void showNothing();  // nothing is chosen
    // A PDF file, a picture, or one that can't be read.
    void showFile(const QString& path);

private:
    void paintEvent(QPaintEvent* event) override;
    QSize sizeHint() const override;
    void showWords(const QString& words, const QColor& paper, const QColor& ink);

    QString words_;
    QColor paper_;
    QColor ink_;
    QImage picture_;  // may be null: then there is nothing but paper
};

// By the end of its name, whatever is in it.
bool isPdfFile(const QString& path);

}  // namespace quillmark::setting
