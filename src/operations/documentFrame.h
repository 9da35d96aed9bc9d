#pragma once

// What most operations on a document share. They open an input that the caller named in one of several ways,
// do their work, and hand out the result only when all went well. An exported member is then one line:
//
//     void QmToolkit::changeInformation(const char* input, const char* password, const char* output,
//                                       const QmFileInfo& settings) {
//         rewriteDocument(failures::settings, input, password, output, changeWith(settings));
//     }
//
// For the library's own sources.

#include <iosfwd>
#include <memory>
#include <optional>
#include <span>
#include <string>

#include "common/uri/LxUri.h"
#include "operations/errors.h"
#include "pdfbase/io/heldOutput.h"

namespace QMPlexaCP {

// --- failures

// Throws the QmToolException with this code; does nothing for 0.
void throwError(int code);
// The text of an exception, as a sentence.
std::string reasonOf(const std::exception& error);

// The codes for failures that have no code of their own.
namespace failures {
// The codes of whole operations.
inline constexpr QM_ERROR_CODE settings = QM_ERROR_NO_PDF;  // settings, editPDF() and outputOutline()
inline constexpr QM_ERROR_CODE digsign = QM_ERROR_DIGSIGN;  // operations on signatures
inline constexpr QM_ERROR_CODE merge = QM_ERROR_MERGE;
inline constexpr QM_ERROR_CODE outline = QM_ERROR_OUTLINE;  // bookmarks and annotations of an open document
inline constexpr QM_ERROR_CODE waterMark = QM_ERROR_NO_PDF;
// The codes of single steps in an operation.
inline constexpr QM_ERROR_CODE stamp = QM_ERROR_WATERMARK;
inline constexpr QM_ERROR_CODE readInfo = QM_ERROR_FILE_INFO;
inline constexpr QM_ERROR_CODE readSecurity = QM_ERROR_SECURITY;
inline constexpr QM_ERROR_CODE linearize = QM_ERROR_LINEARIZE;
inline constexpr QM_ERROR_CODE rewriteSecurity = QM_ERROR_SECURITY;
inline constexpr QM_ERROR_CODE checkInput = QM_ERROR_NO_PDF;
inline constexpr QM_ERROR_CODE join = QM_ERROR_JOIN;
inline constexpr QM_ERROR_CODE pageEdit = QM_ERROR_PAGE_EDIT;
inline constexpr QM_ERROR_CODE optimizeSigned = QM_ERROR_SIGN_OPTIMIZE;
inline constexpr QM_ERROR_CODE signature = QM_ERROR_SIGNATURE;
}  // namespace failures

// Throws the current exception again as a QmToolException, the only one that may leave this library.
[[noreturn]] void throwAsToolException(QM_ERROR_CODE step);

// Does a step, and turns every exception of it into a QmToolException.
template <typename Step>
decltype(auto) withFailures(QM_ERROR_CODE code, Step&& step) {
    try {
        return step();
    } catch (...) {
        throwAsToolException(code);
    }
}

// --- input

// Any path or URI of the caller, as UTF-8. Empty for null, and for a UTF-16 text that can't be a path.
struct CallerPath : std::string {
    // NOLINTBEGIN(google-explicit-constructor)
    CallerPath(const char* path) : std::string(path ? path : "") {}
    CallerPath(const std::string& path) : std::string(path) {}
    CallerPath(const char16_t* path);
    CallerPath(const std::u16string& path) : CallerPath(path.c_str()) {}
    // NOLINTEND(google-explicit-constructor)
};

// A document as a stream that can be read from any position. The constructor throws 1005 when the file can't
// be opened.
class InputDocument {
public:
    explicit InputDocument(const CallerPath& path);
    // Reads the stream from its start. A stream that can't seek is read from its present position.
    explicit InputDocument(std::istream& stream);

    std::istream& fromStart();
    const std::istream& stream() const { return *stream_; }

private:
    std::unique_ptr<std::istream> stream_;
};

// A password given as bytes, which may contain zeros. `length` may also be the size of a larger buffer, in
// which a zero ends the password.
struct PasswordBytes {
    const unsigned char* bytes;
    int length;
};

// Returns a text of the caller in the narrow encoding; see platform/textEncoding.h.
std::string callerText(const char* text);  // empty for null
std::string callerText(const std::string& text);
std::string callerText(const char16_t* text);
std::string callerText(const std::u16string& text);

// Returns a password of the caller in the form that is needed to open a document.
template <typename Password>
std::string callerPassword(const Password& password) {
    return callerText(password);
}
std::string callerPassword(const char16_t* password);
std::string callerPassword(const std::u16string& password);
std::string callerPassword(const PasswordBytes& password);

// --- output

// Throws 1003 when both are one stream: the result of the operation would mix with what it reads.
void refuseSameStream(const std::istream& source, const std::ostream& output);

// The document that an operation makes. It goes to a stream of the caller, or to the file at a path.
class OutputDocument {
public:
    explicit OutputDocument(const CallerPath& path);
    explicit OutputDocument(std::ostream& stream) : target_(&stream), document_(stream) {}

    std::iostream& stream() { return document_->stream(); }
    void refuseSource(const std::istream& source) const { refuseSameStream(source, *target_); }
    // Hands the document to the caller. Throws 1003 when the document couldn't be written completely.
    void handOut();
    // Throws 1003 if writing has already failed.
    void throwIfLost() const;

private:
    std::string path_;
    TrelCommon::LxUri uri_;
    std::unique_ptr<std::ostream> created_;  // the file, when a path was given
    std::ostream* target_ = nullptr;
    std::optional<PDF_Base::HeldOutput> document_;
};

// --- operations

// Opens the input and calls `work(InputDocument&, const std::string& password)`.
template <typename Input, typename Password, typename Work>
void readDocument(QM_ERROR_CODE code, Input& input, const Password& password, Work&& work) {
    withFailures(code, [&] {
        InputDocument document(input);
        work(document, callerPassword(password));
    });
}

// Hands out what `work(OutputDocument& result)` has written. `work` has to call refuseSource() for everything
// that it reads.
template <typename Output, typename Work>
void writeDocument(QM_ERROR_CODE code, Output& output, Work&& work) {
    withFailures(code, [&] {
        OutputDocument result(output);
        try {
            work(result);
        } catch (...) {
            result.throwIfLost();
            throw;
        }
        result.handOut();
    });
}

// Opens the input, calls `work(InputDocument&, const std::string& password, OutputDocument& result)`, and
// hands out what `work` has written.
template <typename Input, typename Password, typename Output, typename Work>
void rewriteDocument(QM_ERROR_CODE code, Input& input, const Password& password, Output& output,
                     Work&& work) {
    writeDocument(code, output, [&](OutputDocument& result) {
        InputDocument document(input);
        result.refuseSource(document.stream());
        work(document, callerPassword(password), result);
    });
}

}  // namespace QMPlexaCP
