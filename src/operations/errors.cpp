#include "operations/errors.h"

#include <algorithm>
#include <string_view>

#include "operations/textBuffer.h"
#include "portability/narrowText.h"

namespace QMPlexaCP {

namespace {

struct ErrorText {
    int code;
    std::string_view english;  // ASCII
    std::u16string_view japanese;
};

// Some callers recognise an error by its text. So these texts stay as they are, misspellings included.
constexpr ErrorText errorTexts[] = {
    // clang-format off
    {100, "CPDFFileInfo: Exception error", u"CPDFFileInfo で例外が発生しました"},
    {101, "CPlexaMerge: Exception error", u"CPlexaMerge で例外が発生しました"},
    {102, "CPlexaMerge: Exception error in joint processing", u"CPlexaMerge 結合処理で例外が発生しました"},
    {103, "CPDFLinearizer: Exception error", u"CPDFLinearizer で例外が発生しました"},
    {104, "CPDFWaterMark: Exception error", u"CPDFWaterMark で例外が発生しました"},
    {110, "QmFileInfo::setPdfInfo: Exception error", u"QmFileInfo::setPdfInfo で例外が発生しました"},
    {130, "appendMergeFile: Maximum input file number is exceeded.", u"appendMergeFile 入力最大ファイル数を超えました"},
    {131, "mergeFile: No input file", u"mergeFile の入力ファイルが設定されていません"},
    {132, "mergeFile: Invalid input page parameter", u"mergeFile のページ範囲不正です"},
    {140, "WebOptimize: This PDF is optimized.", u"WebOptimize されています"},
    {150, "convertFile: Cannot read the input file", u"convertFile 入力ファイルの読み込みができません"},
    {151, "convertFile: Password is set to the input file.", u"convertFile 入力ファイルにパスワードが設定されています"},
    {152, "convertFile: Unsupported file", u"convertFile 対象外ファイルです"},
    {153, "convertFile: Converting input file to PDF file is failed.", u"ConvertFile PDFへの変換に失敗しました"},
    {154, "convertFile: Cannot write the output file", u"convertFile 出力PDFへ書き出しができません"},
    {155, "convertFile: Calling COM control file is failed.", u"ConvertFile COMコントロールの呼び出しに失敗しました"},
    {156, "getPageNumber: Cannot get page number", u"GetPageNumber ページ数の取得に失敗しました"},
    {160, "QmTookit::inputOutline has not been called.", u"QmToolkit::inputOutline が呼び出されていません"},
    {161, "CPdfOutlineEdit:  Exception error", u"CPdfOutlineEdit で例外が発生しました"},
    {162, "CPdfPageEdit:  Exception error", u"CPdfPageEdit で例外が発生しました"},
    {170, "CPDFEncryptFile:  Exception error", u"CPDFEncryptFile で例外が発生しました"},
    {172, "CPDFDigSign:  Certificate serial number too long.", u"CPDFDigSign 証明書のシリアル番号はLONG値よりも大きな値でした"},
    {173, "CPDFDigSign:  Invalid operaiotn for MDP signed file error", u"CPDFDigSign MDP署名済みファイルに実行してはいけない処理です"},
    {174, "CPDFDigSign:  Invalid operaiotn for signed file error", u"CPDFDigSign 署名済みファイルに実行してはいけない処理です"},
    {175, "CPDFDigSign:  Invalid decrypt password error", u"CPDFDigSign 復号に利用したパスワードが正しくありません"},
    {176, "CPDFDigSign:  Invalid decrypt key error", u"CPDFDigSign 復号に利用した鍵が正しくありません"},
    {177, "CPDFDigSign:  Invalid certificate error", u"CPDFDigSign 証明書が正しく無いかセットされていません"},
    {178, "CPDFDigSign:  DigSign name error", u"CPDFDigSign 既に使われている署名名称が指定されました"},
    {179, "CPDFDigSign:  Exception error", u"CPDFDigSign で例外が発生しました"},
    {190, "Other errors", u"その他のエラーです"},
    {1000, "This file is not PDF or may be corrupted.", u"ＰＤＦファイルではないか不正なファイルです"},
    {1001, "Invalid PDF file", u"ＰＤＦファイルが異常です"},
    {1002, "Cannot read PDF", u"ＰＤＦファイルの読み込みができません"},
    {1003, "Cannot write PDF", u"ＰＤＦファイルの書き出しができません"},
    {1004, "Cannot close PDF", u"ＰＤＦファイルのクローズができません"},
    {1005, "Cannot open PDF", u"ＰＤＦファイルのオープンができません"},
    {1006, "Invalid parameter value", u"パラメーターに問題があります"},
    {2000, "The filter is not supported.", u"サポートされないフィルタです"},
    {2001, "Invalid filter", u"フィルタの異常です"},
    {3000, "Cannot decipher", u"解読ができません"},
    {3001, "Invalid user password", u"ユーザーパスワード不正です"},
    {3002, "Invalid owner password", u"オーナーパスワード不正です"},
    {3104, "Printing is not allowed.", u"PRINT が許可されていません"},
    {3116, "Copying is not allowed.", u"COPY が許可されていません"},
    {4000, "Cannot open CMap file", u"CMap ファイルのオープンができません"},
    {4001, "Cannot close CMap file", u"CMap ファイルのクローズができません"},
    {4002, "Cannot write CMap file", u"CMap ファイルの書き出しができません"},
    {4003, "Cannot read CMap file", u"CMap ファイルの読み込みができません"},
    {4100, "Font processing error", u"Font 処理で問題が発生しました"},
    {5000, "Not enough memory", u"Memory が不足しています"},
    {5002, "Invalid password", u"パスワード不正です"},
    {5004, "Invalid CMap file", u"CMap ファイルが異常です"},
    {5006, "Invalid page number", u"ページの指定が間違っています"},
    {5100, "Image processing error", u"Image 処理で問題が発生しました"},
    // clang-format on
};

constexpr const ErrorText& otherError = *std::ranges::find(errorTexts, 190, &ErrorText::code);

const ErrorText& textOf(int code) {
    const auto* row = std::ranges::find(errorTexts, code, &ErrorText::code);
    return row == std::end(errorTexts) ? otherError : *row;
}

const ErrorText& textOf(const std::string& message) {
    const auto* row = std::ranges::find_if(errorTexts, [&](const ErrorText& candidate) {
        return candidate.english == message || quillmark::utf16ToNarrow(candidate.japanese) == message;
    });
    return row == std::end(errorTexts) ? otherError : *row;
}

}  // namespace

struct QmToolException::Record {
    Record(int errorCode, const ErrorText& text, const std::string& detail = {})
        : code(static_cast<QM_ERROR_CODE>(errorCode)),
          reason(detail),
          english(text.english),
          japaneseNarrow(quillmark::utf16ToNarrow(text.japanese)),
          japanese(text.japanese) {}

    QM_ERROR_CODE code;
    std::string reason;
    std::string english;
    std::string japaneseNarrow;
    std::u16string japanese;
};

QmToolException::QmToolException(QM_ERROR_CODE code)
    : record_(std::make_shared<Record>(code, textOf(code))) {}
QmToolException::QmToolException(QM_ERROR_CODE code, const std::string& reason)
    : record_(std::make_shared<Record>(code, textOf(code), reason)) {}
QmToolException::QmToolException(const std::string& message) {
    const ErrorText& text = textOf(message);
    record_ = std::make_shared<Record>(text.code, text);
}
QmToolException::QmToolException(const QmToolException&) = default;
QmToolException& QmToolException::operator=(const QmToolException&) = default;
QmToolException::~QmToolException() = default;

QM_ERROR_CODE QmToolException::getErrorCode() const {
    return record_->code;
}

std::string QmToolException::getReason() const {
    return record_->reason;
}

std::string QmToolException::getErrorMessage() const {
    return record_->english;
}
std::u16string QmToolException::getErrorMessageW() const {
    return {record_->english.begin(), record_->english.end()};
}
std::string QmToolException::getErrorMessageJpn() const {
    return record_->japaneseNarrow;
}
std::u16string QmToolException::getErrorMessageJpnW() const {
    return record_->japanese;
}

char* QmToolException::getErrorMessage(char* buffer, int size) const {
    return copyToBuffer(record_->english, buffer, size);
}
char16_t* QmToolException::getErrorMessageW(char16_t* buffer, int size) const {
    return copyToBuffer(getErrorMessageW(), buffer, size);
}
char* QmToolException::getErrorMessageJpn(char* buffer, int size) const {
    return copyToBuffer(record_->japaneseNarrow, buffer, size);
}
char16_t* QmToolException::getErrorMessageJpnW(char16_t* buffer, int size) const {
    return copyToBuffer(record_->japanese, buffer, size);
}

}  // namespace QMPlexaCP
