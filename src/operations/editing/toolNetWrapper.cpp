#include "operations/editing/toolNetWrapper.h"

#include <fstream>

#include "common/uri/LxUri.h"
#include "operations/documentFrame.h"
#include "operations/textBuffer.h"
#include "portability/narrowText.h"

namespace QMPlexaCP {

namespace {

// Writes a file. The destructor replaces the old file, but only when the stream is in a good state.
class OutputFile : public std::ostream {
public:
    explicit OutputFile(const std::string& path)
        : std::ostream(nullptr), target_(TrelCommon::LxUri::fromPath(path)) {
        file_ = path.empty() ? nullptr : target_.createOStream(target_.toString());
        if (file_ && file_->good()) {
            rdbuf(file_->rdbuf());  // this also makes the state good
        }
    }
    ~OutputFile() override {
        if (file_) {
            flush();
            file_->setstate(rdstate());
            // A failure can't be reported to the caller. The old file then stays unchanged.
            static_cast<void>(target_.releaseOStream(file_));
        }
    }
    OutputFile(const OutputFile&) = delete;
    OutputFile& operator=(const OutputFile&) = delete;

private:
    TrelCommon::LxUri target_;
    std::ostream* file_ = nullptr;
};

}  // namespace

QmToolNetWrapper::QmToolNetWrapper() = default;
QmToolNetWrapper::~QmToolNetWrapper() = default;

const char* QmToolNetWrapper::getTempfile() const {
    return temporaryFile_.data();
}

std::string* QmToolNetWrapper::newCstring(const char* text) {
    return new std::string(callerText(text));
}
std::string* QmToolNetWrapper::newCstring(const char16_t* text) {
    return new std::string(callerText(text));
}
void QmToolNetWrapper::deleteCstring(std::string* text) {
    delete text;
}
std::u16string* QmToolNetWrapper::newWstring(const char* text) {
    return new std::u16string(quillmark::narrowToUtf16(callerText(text)));
}
std::u16string* QmToolNetWrapper::newWstring(const char16_t* text) {
    return new std::u16string(orEmpty(text));
}
void QmToolNetWrapper::deleteWstring(std::u16string* text) {
    delete text;
}

std::istream* QmToolNetWrapper::newIstream(const char* path) {
    return newIstream(orEmpty(path));
}
std::istream* QmToolNetWrapper::newIstream(const char16_t* path) {
    return newIstream(orEmpty(path));
}
std::istream* QmToolNetWrapper::newIstream(std::string path) {
    return new std::ifstream(path, std::ios::binary);
}
std::istream* QmToolNetWrapper::newIstream(std::u16string path) {
    return newIstream(std::string(CallerPath(path)));
}
void QmToolNetWrapper::deleteIstream(std::istream* stream) {
    delete stream;
}

std::ostream* QmToolNetWrapper::newOstream(const char* path) {
    return newOstream(orEmpty(path));
}
std::ostream* QmToolNetWrapper::newOstream(const char16_t* path) {
    return newOstream(orEmpty(path));
}
std::ostream* QmToolNetWrapper::newOstream(std::string path) {
    return new OutputFile(path);
}
std::ostream* QmToolNetWrapper::newOstream(std::u16string path) {
    return newOstream(std::string(CallerPath(path)));
}
void QmToolNetWrapper::deleteOstream(std::ostream* stream) {
    delete stream;
}

}  // namespace QMPlexaCP
