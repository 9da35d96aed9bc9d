// The overloads of addPDFWaterMark() and addImageWaterMark(). They differ in how the caller gives the files
// and the passwords.

#include "operations/documentFrame.h"
#include "operations/toolkit.h"
#include "operations/watermarks/waterMarkRecord.h"

namespace QMPlexaCP {

namespace {

template <typename Source, typename Password>
auto stampWith(WATERMARK_IMAGE_TYPE type, Source& source, const Password& sourcePassword,
               const QmWaterMarkInfo& info, const QmFileInfo& settings, std::string& warning) {
    warning.clear();
    return
        [&, mark = Mark{type, [&source] { return InputDocument(source); }, callerPassword(sourcePassword)}](
            InputDocument& input, const std::string& password, OutputDocument& result) {
            warning = stampDocument(input.fromStart(), password, mark, result, info, settings);
        };
}

}  // namespace

void QmToolkit::addPDFWaterMark(const char* input, const char* password, const char* source,
                                const char* sourcePassword, const char* output, const QmWaterMarkInfo& info,
                                const QmFileInfo& settings) {
    rewriteDocument(failures::waterMark, input, password, output,
                    stampWith(WATERMARK_PDF, source, sourcePassword, info, settings, warning_));
}
void QmToolkit::addPDFWaterMark(const char16_t* input, const char16_t* password, const char16_t* source,
                                const char16_t* sourcePassword, const char16_t* output,
                                const QmWaterMarkInfo& info, const QmFileInfo& settings) {
    rewriteDocument(failures::waterMark, input, password, output,
                    stampWith(WATERMARK_PDF, source, sourcePassword, info, settings, warning_));
}
void QmToolkit::addPDFWaterMark(const std::string& input, const std::string& password,
                                const std::string& source, const std::string& sourcePassword,
                                const std::string& output, const QmWaterMarkInfo& info,
                                const QmFileInfo& settings) {
    rewriteDocument(failures::waterMark, input, password, output,
                    stampWith(WATERMARK_PDF, source, sourcePassword, info, settings, warning_));
}
void QmToolkit::addPDFWaterMark(const std::u16string& input, const std::u16string& password,
                                const std::u16string& source, const std::u16string& sourcePassword,
                                const std::u16string& output, const QmWaterMarkInfo& info,
                                const QmFileInfo& settings) {
    rewriteDocument(failures::waterMark, input, password, output,
                    stampWith(WATERMARK_PDF, source, sourcePassword, info, settings, warning_));
}
void QmToolkit::addPDFWaterMark(std::istream& input, const std::string& password, std::istream& source,
                                const std::string& sourcePassword, std::ostream& output,
                                const QmWaterMarkInfo& info, const QmFileInfo& settings) {
    rewriteDocument(failures::waterMark, input, password, output,
                    stampWith(WATERMARK_PDF, source, sourcePassword, info, settings, warning_));
}
void QmToolkit::addPDFWaterMark(std::istream& input, const std::u16string& password, std::istream& source,
                                const std::u16string& sourcePassword, std::ostream& output,
                                const QmWaterMarkInfo& info, const QmFileInfo& settings) {
    rewriteDocument(failures::waterMark, input, password, output,
                    stampWith(WATERMARK_PDF, source, sourcePassword, info, settings, warning_));
}
void QmToolkit::addPDFWaterMark(std::istream& input, const char* password, std::istream& source,
                                const char* sourcePassword, std::ostream& output, const QmWaterMarkInfo& info,
                                const QmFileInfo& settings) {
    rewriteDocument(failures::waterMark, input, password, output,
                    stampWith(WATERMARK_PDF, source, sourcePassword, info, settings, warning_));
}
void QmToolkit::addPDFWaterMark(std::istream& input, const char16_t* password, std::istream& source,
                                const char16_t* sourcePassword, std::ostream& output,
                                const QmWaterMarkInfo& info, const QmFileInfo& settings) {
    rewriteDocument(failures::waterMark, input, password, output,
                    stampWith(WATERMARK_PDF, source, sourcePassword, info, settings, warning_));
}
void QmToolkit::addPDFWaterMark(const char* input, const unsigned char* password, int length,
                                const char* source, const unsigned char* sourcePassword, int sourceLength,
                                const char* output, const QmWaterMarkInfo& info, const QmFileInfo& settings) {
    rewriteDocument(failures::waterMark, input, PasswordBytes{password, length}, output,
                    stampWith(WATERMARK_PDF, source, PasswordBytes{sourcePassword, sourceLength}, info,
                              settings, warning_));
}
void QmToolkit::addPDFWaterMark(const char16_t* input, const unsigned char* password, int length,
                                const char16_t* source, const unsigned char* sourcePassword, int sourceLength,
                                const char16_t* output, const QmWaterMarkInfo& info,
                                const QmFileInfo& settings) {
    rewriteDocument(failures::waterMark, input, PasswordBytes{password, length}, output,
                    stampWith(WATERMARK_PDF, source, PasswordBytes{sourcePassword, sourceLength}, info,
                              settings, warning_));
}
void QmToolkit::addPDFWaterMark(std::istream& input, const unsigned char* password, int length,
                                std::istream& source, const unsigned char* sourcePassword, int sourceLength,
                                std::ostream& output, const QmWaterMarkInfo& info,
                                const QmFileInfo& settings) {
    rewriteDocument(failures::waterMark, input, PasswordBytes{password, length}, output,
                    stampWith(WATERMARK_PDF, source, PasswordBytes{sourcePassword, sourceLength}, info,
                              settings, warning_));
}
void QmToolkit::addImageWaterMark(const char* input, const char* password, WATERMARK_IMAGE_TYPE type,
                                  const char* image, const char* output, const QmWaterMarkInfo& info,
                                  const QmFileInfo& settings) {
    rewriteDocument(failures::waterMark, input, password, output,
                    stampWith(type, image, "", info, settings, warning_));
}
void QmToolkit::addImageWaterMark(const char16_t* input, const char16_t* password, WATERMARK_IMAGE_TYPE type,
                                  const char16_t* image, const char16_t* output, const QmWaterMarkInfo& info,
                                  const QmFileInfo& settings) {
    rewriteDocument(failures::waterMark, input, password, output,
                    stampWith(type, image, "", info, settings, warning_));
}
void QmToolkit::addImageWaterMark(const std::string& input, const std::string& password,
                                  WATERMARK_IMAGE_TYPE type, const std::string& image,
                                  const std::string& output, const QmWaterMarkInfo& info,
                                  const QmFileInfo& settings) {
    rewriteDocument(failures::waterMark, input, password, output,
                    stampWith(type, image, "", info, settings, warning_));
}
void QmToolkit::addImageWaterMark(const std::u16string& input, const std::u16string& password,
                                  WATERMARK_IMAGE_TYPE type, const std::u16string& image,
                                  const std::u16string& output, const QmWaterMarkInfo& info,
                                  const QmFileInfo& settings) {
    rewriteDocument(failures::waterMark, input, password, output,
                    stampWith(type, image, "", info, settings, warning_));
}
void QmToolkit::addImageWaterMark(std::istream& input, const std::string& password, WATERMARK_IMAGE_TYPE type,
                                  std::istream& image, std::ostream& output, const QmWaterMarkInfo& info,
                                  const QmFileInfo& settings) {
    rewriteDocument(failures::waterMark, input, password, output,
                    stampWith(type, image, "", info, settings, warning_));
}
void QmToolkit::addImageWaterMark(std::istream& input, const std::u16string& password,
                                  WATERMARK_IMAGE_TYPE type, std::istream& image, std::ostream& output,
                                  const QmWaterMarkInfo& info, const QmFileInfo& settings) {
    rewriteDocument(failures::waterMark, input, password, output,
                    stampWith(type, image, "", info, settings, warning_));
}
void QmToolkit::addImageWaterMark(std::istream& input, const char* password, WATERMARK_IMAGE_TYPE type,
                                  std::istream& image, std::ostream& output, const QmWaterMarkInfo& info,
                                  const QmFileInfo& settings) {
    rewriteDocument(failures::waterMark, input, password, output,
                    stampWith(type, image, "", info, settings, warning_));
}
void QmToolkit::addImageWaterMark(std::istream& input, const char16_t* password, WATERMARK_IMAGE_TYPE type,
                                  std::istream& image, std::ostream& output, const QmWaterMarkInfo& info,
                                  const QmFileInfo& settings) {
    rewriteDocument(failures::waterMark, input, password, output,
                    stampWith(type, image, "", info, settings, warning_));
}
void QmToolkit::addImageWaterMark(const char* input, const unsigned char* password, int length,
                                  WATERMARK_IMAGE_TYPE type, const char* image, const char* output,
                                  const QmWaterMarkInfo& info, const QmFileInfo& settings) {
    rewriteDocument(failures::waterMark, input, PasswordBytes{password, length}, output,
                    stampWith(type, image, "", info, settings, warning_));
}
void QmToolkit::addImageWaterMark(const char16_t* input, const unsigned char* password, int length,
                                  WATERMARK_IMAGE_TYPE type, const char16_t* image, const char16_t* output,
                                  const QmWaterMarkInfo& info, const QmFileInfo& settings) {
    rewriteDocument(failures::waterMark, input, PasswordBytes{password, length}, output,
                    stampWith(type, image, "", info, settings, warning_));
}
void QmToolkit::addImageWaterMark(std::istream& input, const unsigned char* password, int length,
                                  WATERMARK_IMAGE_TYPE type, std::istream& image, std::ostream& output,
                                  const QmWaterMarkInfo& info, const QmFileInfo& settings) {
    rewriteDocument(failures::waterMark, input, PasswordBytes{password, length}, output,
                    stampWith(type, image, "", info, settings, warning_));
}

}  // namespace QMPlexaCP
