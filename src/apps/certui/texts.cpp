#include "apps/certui/texts.h"

#include <QTextDocument>

#include "platform/language.h"
#include "platform/textEncoding.h"

namespace quillmark::certui {

namespace {

constexpr qsizetype longestLine = 400;

}  // namespace

QString text(std::u16string_view english, std::u16string_view japanese) {
    const std::u16string_view chosen = isJapaneseUser() ? japanese : english;
    return QString::fromUtf16(chosen.data(), static_cast<qsizetype>(chosen.size()));
}

QString lineOf(const QString& foreign) {
    QString line = foreign;
    if (line.size() > longestLine) {
        line = line.first(longestLine / 2) + QChar(0x2026) + line.last(longestLine / 2);
    }
    return QString::fromStdU16String(printableText(line.toStdU16String()));
}

QString toolTipOf(const QString& foreign) {
    return foreign.isEmpty() ? QString() : Qt::convertFromPlainText(lineOf(foreign));
}

QString expirationDate(const QString& notAfter) {
    if (notAfter.size() < 8) {
        return notAfter;
    }
    return notAfter.first(4) + u'-' + notAfter.mid(4, 2) + u'-' + notAfter.mid(6, 2);
}

}  // namespace quillmark::certui
