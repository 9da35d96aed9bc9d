#include "apps/certui/windowedProgram.h"

#include <QIcon>
#include <QLibraryInfo>
#include <cstdlib>
#include <iostream>
#include <utility>

#include "platform/language.h"
#include "platform/textEncoding.h"

// Loads the pictures of this static library: nothing else refers to them, so the linker would leave them out.
static void loadPictures() {
    Q_INIT_RESOURCE(certui);
}

namespace quillmark::certui {

namespace {

std::function<void()> whenUnreachable;
QtMessageHandler usualHandler = nullptr;

// Ends the program with a message when the display can't be reached. Without this function, Qt would abort,
// which looks like a crash.
void endWithoutDisplay(QtMsgType type, const QMessageLogContext& context, const QString& message) {
    if (type == QtFatalMsg) {
        whenUnreachable();
        std::_Exit(1);
    }
    usualHandler(type, context, message);
}

}  // namespace

WindowedProgram::WindowedProgram(char** words, const QString& name, std::function<void()> unreachable)
    : words_{words[0], nullptr} {
    useUtf8WhenUnset();
    whenUnreachable = unreachable ? std::move(unreachable)
                                  : [name] { std::cerr << name.toStdString() << " needs a display.\n"; };
    usualHandler = qInstallMessageHandler(endWithoutDisplay);
    application_.emplace(count_, words_.data());
    qInstallMessageHandler(usualHandler);
    QGuiApplication::setDesktopFileName(name);
    if (isJapaneseUser() &&
        translator_.load(QStringLiteral("qtbase_ja"), QLibraryInfo::path(QLibraryInfo::TranslationsPath))) {
        QCoreApplication::installTranslator(&translator_);
    }
    loadPictures();
    QGuiApplication::setWindowIcon(QIcon(QStringLiteral(":/certui/icon.png")));
}

}  // namespace quillmark::certui
