#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "operations/export.h"
#include "pdfcommon/resultCodes.h"

namespace QMPlexaCP {

// Why an operation failed. Some codes come from the libraries that this library uses. A comment such as
// "Throws 1003" means that a QmToolException with this code is thrown.
enum QM_ERROR_CODE : std::int32_t {
    QM_ERROR_NONE = 0,
    QM_ERROR_FILE_INFO = 100,
    QM_ERROR_MERGE = 101,
    QM_ERROR_JOIN = 102,
    QM_ERROR_LINEARIZE = 103,
    QM_ERROR_WATERMARK = 104,
    QM_ERROR_SET_INFO = 110,
    QM_ERROR_TOO_MANY_FILES = 130,
    QM_ERROR_NO_INPUT_FILE = PdfCommon::RESULT_NOTHING_SELECTED,
    QM_ERROR_PAGE_RANGE = 132,
    QM_ERROR_ALREADY_OPTIMIZED = 140,
    QM_ERROR_NO_OUTLINE_INPUT = 160,
    QM_ERROR_OUTLINE = 161,
    QM_ERROR_PAGE_EDIT = 162,
    QM_ERROR_SIGN_OPTIMIZE = 165,         // a signed document could not be web-optimised
    QM_ERROR_SIGNATURE = 166,             // the signature could not be made
    QM_ERROR_NO_CHANGES_PERMITTED = 167,  // a certification forbids the signature
    QM_ERROR_SECURITY = 170,
    QM_ERROR_TIME_STAMP = 171,
    QM_ERROR_LONG_SERIAL = 172,
    QM_ERROR_CERTIFIED = 173,
    QM_ERROR_SIGNED = 174,
    QM_ERROR_DECRYPT_PASSWORD = 175,
    QM_ERROR_DECRYPT_KEY = 176,
    QM_ERROR_CERTIFICATE = 177,
    QM_ERROR_FIELD_NAME = 178,
    QM_ERROR_DIGSIGN = 179,
    QM_ERROR_OTHER = 190,
    QM_ERROR_NO_PDF = PdfCommon::RESULT_NO_PDF,
    QM_ERROR_INVALID_PDF = 1001,
    QM_ERROR_READ = 1002,
    QM_ERROR_WRITE = PdfCommon::RESULT_NOT_WRITTEN,
    QM_ERROR_CLOSE = 1004,
    QM_ERROR_OPEN = PdfCommon::RESULT_NOT_OPENED,
    QM_ERROR_PARAMETER = 1006,
    QM_ERROR_DECIPHER = 3000,
    QM_ERROR_USER_PASSWORD = 3001,
    QM_ERROR_OWNER_PASSWORD = PdfCommon::RESULT_OWNER_PASSWORD,
    QM_ERROR_MEMORY = PdfCommon::RESULT_NO_MEMORY,
    QM_ERROR_PASSWORD = PdfCommon::RESULT_PASSWORD,
    QM_ERROR_PAGE_NUMBER = PdfCommon::RESULT_PAGE_NUMBER,
    QM_ERROR_IMAGE = 5100,
};

// The exception that an operation throws when it fails: a code with its English and Japanese text. It is
// thrown by value, and is no std::exception. But the functions of QmDigsignInfo that judge a signature throw
// a std::exception when the document can't be read.
//
// Narrow Japanese texts have the encoding that narrowEncoding() in platform/textEncoding.h returns. The
// functions that fill a buffer write at most size - 1 characters and a terminating zero.
class QMPLEXACP_EXPORT QmToolException {
public:
    explicit QmToolException(QM_ERROR_CODE code);
    QmToolException(QM_ERROR_CODE code, const std::string& reason);
    // Finds the code by its English or Japanese text; 190 when no text is equal.
    explicit QmToolException(const std::string& message);
    QmToolException(const QmToolException&);
    QmToolException& operator=(const QmToolException&);
    ~QmToolException();

    QM_ERROR_CODE getErrorCode() const;
    // Returns the exact reason of the failure in English, with file names in UTF-8. Returns an empty text
    // when only the code is known.
    std::string getReason() const;
    std::string getErrorMessage() const;
    std::u16string getErrorMessageW() const;
    std::string getErrorMessageJpn() const;
    std::u16string getErrorMessageJpnW() const;
    char* getErrorMessage(char* buffer, int size) const;
    char16_t* getErrorMessageW(char16_t* buffer, int size) const;
    char* getErrorMessageJpn(char* buffer, int size) const;
    char16_t* getErrorMessageJpnW(char16_t* buffer, int size) const;

private:
    struct Record;
    std::shared_ptr<const Record> record_;  // never changed, so copies may share it
};

}  // namespace QMPlexaCP
