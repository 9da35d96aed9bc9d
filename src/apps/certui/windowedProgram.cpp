#include "apps/certui/windowedProgram.h"

#include <QIcon>
#include <QLibraryInfo>

#include "platform/language.h"
#include "platform/textEncoding.h"

// Nothing refers to the pictures of a static library, so the linker would leave them out.
static void loadPictures() {
    Q_INIT_RESOURCE(certui);
}

namespace quillmark::certui {

WindowedProgram::WindowedProgram(char** words, const QString& name) : words_{words[0], nullptr} {
    useUtf8WhenUnset();
    application_.emplace(count_, words_.data());
    QGuiApplication::setDesktopFileName(name);
    if (isJapaneseUser() &&
        translator_.load(QStringLiteral("qtbase_ja"), QLibraryInfo::path(QLibraryInfo::TranslationsPath))) {
        QCoreApplication::installTranslator(&translator_);
    }
    loadPictures();
    QGuiApplication::setWindowIcon(QIcon(QStringLiteral(":/certui/icon.png")));
}

}  // namespace quillmark::certui
