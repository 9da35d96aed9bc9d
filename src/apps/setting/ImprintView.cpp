#include "apps/setting/ImprintView.h"

#include <QFileInfo>
#include <QImageReader>
#include <QPainter>
#include <algorithm>

#include "apps/certui/texts.h"

namespace quillmark::setting {

using certui::text;

namespace {

constexpr int side = 72;  // the width and height of the view, in logical pixels
constexpr int margin = 2;
constexpr int pictureSide = side - 2 * margin;
constexpr int decodedMegabytes = 128;  // a hostile picture may claim any size

// Reads the picture in the file, and scales it to fit into a square. `square` is the width of this square.
// Returns a null picture when the file has no readable picture in the format BMP, GIF, JPEG or PNG.
QImage readPicture(const QString& path, int square) {
    QImageReader::setAllocationLimit(decodedMegabytes);
    QImageReader reader(path);
    reader.setDecideFormatFromContent(true);
    reader.setAutoTransform(true);  // turns photographs upright, as the signature does
    const QByteArray format = reader.format();
    if (format != "bmp" && format != "gif" && format != "jpeg" && format != "png") {
        return {};
    }
    const QSize size = reader.size();
    if (size.isEmpty()) {
        return {};
    }
    reader.setScaledSize(size.scaled(square, square, Qt::KeepAspectRatio).expandedTo(QSize(1, 1)));
    return reader.read();
}

}  // namespace

ImprintView::ImprintView(QWidget* parent) : QWidget(parent) {
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    showNothing();
}

QSize ImprintView::sizeHint() const {
    return {side, side};
}

void ImprintView::showWords(const QString& words, const QColor& paper, const QColor& ink) {
    words_ = words;
    paper_ = paper;
    ink_ = ink;
    picture_ = QImage();
    setAccessibleName(text(u"Imprint", u"印影") + QStringLiteral(": ") + words);
    update();
}

void ImprintView::showNothing() {
    showWords(text(u"None\nSelected", u"未選択"), QColor(0xc0c0c0), QColor(0x303030));
}

void ImprintView::showFile(const QString& path) {
    const QFileInfo file(path);
    // Only regular files are read: a pipe, for example, could keep the window waiting.
    if (!file.isFile() || !file.isReadable()) {
        showWords(text(u"No\nImage", u"画像が\nありません"), QColor(0xc0c0c0), QColor(0x303030));
    } else if (isPdfFile(path)) {
        showWords(text(u"PDF\nImport", u"PDFから\n取り込み"), Qt::white, QColor(0x1040b0));
    } else {
        showWords(QString(), Qt::white, Qt::black);
        picture_ = readPicture(path, static_cast<int>(pictureSide * devicePixelRatio()));
    }
}

void ImprintView::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.fillRect(rect(), paper_);
    if (!picture_.isNull()) {
        const QSizeF size = QSizeF(picture_.size()).scaled(pictureSide, pictureSide, Qt::KeepAspectRatio);
        painter.setRenderHint(QPainter::SmoothPixmapTransform);
        painter.drawImage(QRectF(QPointF((side - size.width()) / 2, (side - size.height()) / 2), size),
                          picture_);
    }
    // The font is made so small that the words always fit, whatever the size of the user's font.
    QFont words = font();
    words.setPixelSize(14);
    const int width = QFontMetrics(words).size(0, words_).width();
    words.setPixelSize(std::min(14, 14 * pictureSide / std::max(width, 1)));
    painter.setFont(words);
    painter.setPen(ink_);
    painter.drawText(rect(), Qt::AlignCenter, words_);
}

bool isPdfFile(const QString& path) {
    return path.endsWith(QStringLiteral(".pdf"), Qt::CaseInsensitive);
}

}  // namespace quillmark::setting
