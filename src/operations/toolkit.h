#pragma once

#include <cstdint>
#include <iosfwd>
#include <memory>
#include <string>

#include "operations/errors.h"
#include "operations/export.h"
#include "operations/values/permissions.h"

namespace QMPlexaCP {

class EditingContext;
class QmAnnotInfo;
class QmCertInfo;
class QmCertInfos;
class QmDigsignInfo;
class QmEditItem;
class QmFileInfo;
class QmOutlineInfo;
class QmStreamObject;
class QmStringObject;
class QmWaterMarkInfo;
class SigningContext;
struct MergeState;

enum WATERMARK_IMAGE_TYPE : std::int32_t;

// The kind of signature that outputSignDigsign() puts into the field. Dummy signatures leave their room
// empty, for a signature that is made elsewhere.
enum DUMMY_SIGN_TYPE : std::int32_t {
    SIGN_REAL = -1,
    SIGN_DUMMY = 0,  // the /SubFilter of the QmDigsignInfo tells the kind
    SIGN_DUMMY_PKCS7_SHA1 = 1,
    SIGN_DUMMY_CADES = 2,
    SIGN_DUMMY_TIME_STAMP = 3,
};

// The operations on PDF documents. An operation writes its output only when everything went well. A function
// that fails throws a QmToolException, or returns false.
//
// Inputs are streams, paths or URIs, but inputDigsign() takes no URIs. Outputs are streams, paths or URIs of
// files. Narrow paths are in UTF-8. The path of an output may be that of an input, but a stream can't be
// both: the function then throws 1003 and writes nothing.
//
// The members for signatures belong together: inputDigsign() opens a document, the others work on it. The
// document's stream must stay open and unchanged until the last output. A copy of a toolkit has no open
// document, but it has the inputs for merging. Use a toolkit and its copies in one thread only, because they
// read the same inputs.
class QMPLEXACP_EXPORT QmToolkit {
public:
    QmToolkit();
    QmToolkit(const QmToolkit&);
    QmToolkit& operator=(const QmToolkit&);
    ~QmToolkit();

    // --- settings: getFileInfoSimple() reads a few of them quickly, getFileInfo() reads all, and
    // changeInformation() writes the document with other settings

    void getFileInfoSimple(const char* path, const char* password, QmFileInfo& info);
    void getFileInfoSimple(const char16_t* path, const char16_t* password, QmFileInfo& info);
    void getFileInfoSimple(const std::string& path, const std::string& password, QmFileInfo& info);
    void getFileInfoSimple(const std::u16string& path, const std::u16string& password, QmFileInfo& info);
    void getFileInfoSimple(std::istream& input, const std::string& password, QmFileInfo& info);
    void getFileInfoSimple(std::istream& input, const std::u16string& password, QmFileInfo& info);
    void getFileInfoSimpleSub(std::istream& input, const std::string& password, int length, QmFileInfo& info);

    void getFileInfo(const char* path, const char* password, QmFileInfo& info);
    void getFileInfo(const char16_t* path, const char16_t* password, QmFileInfo& info);
    void getFileInfo(const std::string& path, const std::string& password, QmFileInfo& info);
    void getFileInfo(const std::u16string& path, const std::u16string& password, QmFileInfo& info);
    void getFileInfo(std::istream& input, const std::string& password, QmFileInfo& info);
    void getFileInfo(std::istream& input, const std::u16string& password, QmFileInfo& info);
    void getFileInfo(std::istream& input, const char* password, QmFileInfo& info);
    void getFileInfo(std::istream& input, const char16_t* password, QmFileInfo& info);
    void getFileInfo(const char* path, const unsigned char* password, int length, QmFileInfo& info);
    void getFileInfo(const char16_t* path, const unsigned char* password, int length, QmFileInfo& info);
    void getFileInfo(std::istream& input, const unsigned char* password, int length, QmFileInfo& info);
    void getFileInfoSub(std::istream& input, const std::string& password, int length, QmFileInfo& info);

    // Writes the whole document anew, so its signatures aren't valid in the output. A protected document
    // needs the owner's password. With a new QmFileInfo, the output loses its protection, its title, and the
    // other texts that STRING_TYPE names. After setDocInfo(false), the output keeps these texts. After
    // setEncryption(false), the output keeps the protection. The output is arranged for the web only after
    // setWebOptimize(true). Everything else that isn't set stays as it is. The functions for watermarks,
    // outputOutline() and editPDF() use the settings in the same way.
    void changeInformation(const char* input, const char* password, const char* output,
                           const QmFileInfo& settings);
    void changeInformation(const char16_t* input, const char16_t* password, const char16_t* output,
                           const QmFileInfo& settings);
    void changeInformation(const std::string& input, const std::string& password, const std::string& output,
                           const QmFileInfo& settings);
    void changeInformation(const std::u16string& input, const std::u16string& password,
                           const std::u16string& output, const QmFileInfo& settings);
    void changeInformation(std::istream& input, const std::string& password, std::ostream& output,
                           const QmFileInfo& settings);
    void changeInformation(std::istream& input, const std::u16string& password, std::ostream& output,
                           const QmFileInfo& settings);
    void changeInformation(std::istream& input, const char* password, std::ostream& output,
                           const QmFileInfo& settings);
    void changeInformation(std::istream& input, const char16_t* password, std::ostream& output,
                           const QmFileInfo& settings);
    void changeInformation(const char* input, const unsigned char* password, int length, const char* output,
                           const QmFileInfo& settings);
    void changeInformation(const char16_t* input, const unsigned char* password, int length,
                           const char16_t* output, const QmFileInfo& settings);
    void changeInformation(std::istream& input, const unsigned char* password, int length,
                           std::ostream& output, const QmFileInfo& settings);
    // Here, the user's password is enough when the output is arranged for the web and keeps the texts and the
    // protection of the input.
    void changeInformationSub(std::istream& input, const std::string& password, int length,
                              std::ostream& output, const QmFileInfo& settings);

    // --- watermarks: a PDF file's first page, or a picture, on chosen pages of a document. The whole
    // document is written anew with the settings, as by changeInformation().

    void addPDFWaterMark(const char* input, const char* password, const char* source,
                         const char* sourcePassword, const char* output, const QmWaterMarkInfo& info,
                         const QmFileInfo& settings);
    void addPDFWaterMark(const char16_t* input, const char16_t* password, const char16_t* source,
                         const char16_t* sourcePassword, const char16_t* output, const QmWaterMarkInfo& info,
                         const QmFileInfo& settings);
    void addPDFWaterMark(const std::string& input, const std::string& password, const std::string& source,
                         const std::string& sourcePassword, const std::string& output,
                         const QmWaterMarkInfo& info, const QmFileInfo& settings);
    void addPDFWaterMark(const std::u16string& input, const std::u16string& password,
                         const std::u16string& source, const std::u16string& sourcePassword,
                         const std::u16string& output, const QmWaterMarkInfo& info,
                         const QmFileInfo& settings);
    void addPDFWaterMark(std::istream& input, const std::string& password, std::istream& source,
                         const std::string& sourcePassword, std::ostream& output, const QmWaterMarkInfo& info,
                         const QmFileInfo& settings);
    void addPDFWaterMark(std::istream& input, const std::u16string& password, std::istream& source,
                         const std::u16string& sourcePassword, std::ostream& output,
                         const QmWaterMarkInfo& info, const QmFileInfo& settings);
    void addPDFWaterMark(std::istream& input, const char* password, std::istream& source,
                         const char* sourcePassword, std::ostream& output, const QmWaterMarkInfo& info,
                         const QmFileInfo& settings);
    void addPDFWaterMark(std::istream& input, const char16_t* password, std::istream& source,
                         const char16_t* sourcePassword, std::ostream& output, const QmWaterMarkInfo& info,
                         const QmFileInfo& settings);
    void addPDFWaterMark(const char* input, const unsigned char* password, int length, const char* source,
                         const unsigned char* sourcePassword, int sourceLength, const char* output,
                         const QmWaterMarkInfo& info, const QmFileInfo& settings);
    void addPDFWaterMark(const char16_t* input, const unsigned char* password, int length,
                         const char16_t* source, const unsigned char* sourcePassword, int sourceLength,
                         const char16_t* output, const QmWaterMarkInfo& info, const QmFileInfo& settings);
    void addPDFWaterMark(std::istream& input, const unsigned char* password, int length, std::istream& source,
                         const unsigned char* sourcePassword, int sourceLength, std::ostream& output,
                         const QmWaterMarkInfo& info, const QmFileInfo& settings);
    void addImageWaterMark(const char* input, const char* password, WATERMARK_IMAGE_TYPE type,
                           const char* image, const char* output, const QmWaterMarkInfo& info,
                           const QmFileInfo& settings);
    void addImageWaterMark(const char16_t* input, const char16_t* password, WATERMARK_IMAGE_TYPE type,
                           const char16_t* image, const char16_t* output, const QmWaterMarkInfo& info,
                           const QmFileInfo& settings);
    void addImageWaterMark(const std::string& input, const std::string& password, WATERMARK_IMAGE_TYPE type,
                           const std::string& image, const std::string& output, const QmWaterMarkInfo& info,
                           const QmFileInfo& settings);
    void addImageWaterMark(const std::u16string& input, const std::u16string& password,
                           WATERMARK_IMAGE_TYPE type, const std::u16string& image,
                           const std::u16string& output, const QmWaterMarkInfo& info,
                           const QmFileInfo& settings);
    void addImageWaterMark(std::istream& input, const std::string& password, WATERMARK_IMAGE_TYPE type,
                           std::istream& image, std::ostream& output, const QmWaterMarkInfo& info,
                           const QmFileInfo& settings);
    void addImageWaterMark(std::istream& input, const std::u16string& password, WATERMARK_IMAGE_TYPE type,
                           std::istream& image, std::ostream& output, const QmWaterMarkInfo& info,
                           const QmFileInfo& settings);
    void addImageWaterMark(std::istream& input, const char* password, WATERMARK_IMAGE_TYPE type,
                           std::istream& image, std::ostream& output, const QmWaterMarkInfo& info,
                           const QmFileInfo& settings);
    void addImageWaterMark(std::istream& input, const char16_t* password, WATERMARK_IMAGE_TYPE type,
                           std::istream& image, std::ostream& output, const QmWaterMarkInfo& info,
                           const QmFileInfo& settings);
    void addImageWaterMark(const char* input, const unsigned char* password, int length,
                           WATERMARK_IMAGE_TYPE type, const char* image, const char* output,
                           const QmWaterMarkInfo& info, const QmFileInfo& settings);
    void addImageWaterMark(const char16_t* input, const unsigned char* password, int length,
                           WATERMARK_IMAGE_TYPE type, const char16_t* image, const char16_t* output,
                           const QmWaterMarkInfo& info, const QmFileInfo& settings);
    void addImageWaterMark(std::istream& input, const unsigned char* password, int length,
                           WATERMARK_IMAGE_TYPE type, std::istream& image, std::ostream& output,
                           const QmWaterMarkInfo& info, const QmFileInfo& settings);

    void addWaterMarkSub(std::istream& input, const std::string& password, int length,
                         WATERMARK_IMAGE_TYPE type, std::istream& source, const std::string& sourcePassword,
                         int sourceLength, std::ostream& output, const QmWaterMarkInfo& info,
                         const QmFileInfo& settings);

    // --- signatures: open a document, with a password or with the certificate that it is encrypted for

    void inputDigsign(const char* path, const char* password);
    void inputDigsign(std::istream& input, const char* password);
    void inputDigsign(const char* path, const QmCertInfo& certificate);
    void inputDigsign(std::istream& input, const QmCertInfo& certificate);
    void inputDigsign(std::istream& input, const char* password, const QmCertInfo& certificate);
    // Returns which changes are permitted with the certificate that opened the document. Returns EDIT_ALL
    // when the document isn't encrypted for certificates.
    DOC_EDIT_TYPE getCertDocEdit();
    // Reads the settings of the open document, as getFileInfo() does.
    void getDigsignFileInfo(QmFileInfo& info) const;
    // Puts a picture onto pages of the open document. All later outputs have this picture. After a failure,
    // some of the pages may have the picture.
    void markDigsignInput(std::istream& picture, const QmWaterMarkInfo& info);

    // --- signature fields. They are numbered from 1, in the order of the form. When a function has read or
    // made a field, `info` belongs to this field. deleteDigsign() and outputSignDigsign() need an `info` that
    // belongs to a field. One `info` can serve for all documents: when another field is made, or when none is
    // found, it loses what was read of the last signature, and keeps what the caller has set since.

    // enumDigsign() reads the first signature field of a page, or of all pages when `page` is 0.
    // nextDigsign() reads the next one. Both return false when there is no such field, but also when the
    // field can't be read.
    bool enumDigsign(int page, QmDigsignInfo& info);
    bool nextDigsign(QmDigsignInfo& info);
    bool getDigsign(QmDigsignInfo& info, const char16_t* name);
    bool getDigsign(QmDigsignInfo& info, const char* name);
    // Returns the number of the field, or 0 when there is no such field or it can't be read.
    int getDigsign(QmDigsignInfo& info, int number);
    // The number of signature fields, including fields that can't be read. This function and the next one
    // tell what the document had when it was opened.
    int getFieldCount() const;
    bool hasUnreadableSignature() const;
    // Makes a field. If `info` has no name, it gets an unused name. Returns false when the page that `info`
    // names doesn't exist.
    bool createDigsign(const QmDigsignInfo& info);
    bool deleteDigsign(const QmDigsignInfo& info);

    // --- revisions. Signatures are counted in the order of signing from 1, revisions of the file from 0. A
    // revision is found only when it ends with "%%EOF", CR and LF. This library writes such ends, but other
    // programs may write other ends.

    int getMaxVer() const;                 // the number of signatures that can be read
    int getFieldNum(int signature) const;  // the number of its field; 0 when there is no such signature
    // Returns the number of the last revision. Returns -1 when none is found, and 0 when no document is open.
    int getDocMaxVer() const;
    // Return the number of the revision that the signature in this field covers. Return 0 also when there is
    // no such signature or revision.
    int getDocVerByDigsignName(const char16_t* name);
    int getDocVerByDigsignName(const char* name);
    int getDocVerByFieldNum(int number);
    bool getDocVerPdf(int revision, std::ostream& output) const;

    // --- output, as often as wanted. outputDigsign() writes the document as it is now. outputSignDigsign()
    // also signs the field to which `info` belongs. The signature is only in this output, not in the open
    // document, and after a failure another field can be signed. After a success, this takes another
    // inputDigsign(), which opens the output. Of `settings`, only the protection, the
    // arrangement for the web and the PDF version have an effect. The PDF version only decides how the output
    // is encrypted.
    //
    // The protection of a signed document can't change. Call setEncryption(false) for such a document:
    // otherwise the functions may throw 174.
    //
    // A document without signatures keeps its protection after setEncryption(false). Without this call,
    // `recipients` decides:
    // - When `recipients` has certificates, the output is encrypted for them. The functions throw 3002 when
    //   the document has limited permissions and its owner hasn't opened it. There is one exception:
    //   `recipients` may have only the certificate that opened the document. Then the protection stays as it
    //   is.
    // - When `recipients` is null or empty, a document that is encrypted for certificates stays so. Any other
    //   document gets the passwords and permissions in `settings`. When these differ from those of a
    //   protected document, the functions need its owner's password, in inputDigsign() or in `settings`.
    //   Without this password, they throw 3002.
    //
    // The open document takes over the protection that an output gets. So after setEncryption(false), the
    // next output has the protection of the one before. After an output for `recipients`, later outputs stay
    // encrypted for certificates until the source is opened again.

    void outputDigsign(std::ostream& output, const QmFileInfo& settings, const QmCertInfos* recipients);
    void outputDigsign(const char* path, const QmFileInfo& settings, const QmCertInfos* recipients);
    void outputSignDigsign(std::ostream& output, const QmDigsignInfo& info, const QmFileInfo& settings,
                           const QmCertInfos* recipients, DUMMY_SIGN_TYPE mode);
    void outputSignDigsign(const char* path, const QmDigsignInfo& info, const QmFileInfo& settings,
                           const QmCertInfos* recipients, DUMMY_SIGN_TYPE mode);
    // Returns a warning about the last signature and the open document, in English sentences; usually empty.
    // It tells, for example, that the page doesn't show the whole text of the signature, or that the document
    // is damaged.
    std::string getSignatureWarning() const;

    // --- merging. Up to 500 calls of appendMergeFile() collect pages. mergeFile() writes them as one
    // document, as often as wanted. `pages` is a text such as "1-3,5"; an empty text or "0" means all pages.
    // Streams must stay open until the last output. A protected input needs the owner's password. Signatures
    // are lost: their pictures stay, their fields don't. When any page of a document is collected, the files
    // attached to the document are added, too. The output gets its title, the other texts that STRING_TYPE
    // names, and its protection from `settings`. It has none of these texts after setDocInfo(false), and no
    // protection after setEncryption(false).

    void appendMergeFile(const char* path, const char* password, const char* pages);
    void appendMergeFile(const char16_t* path, const char16_t* password, const char16_t* pages);
    void appendMergeFile(const std::string& path, const std::string& password, const std::string& pages);
    void appendMergeFile(const std::u16string& path, const std::u16string& password,
                         const std::u16string& pages);
    void appendMergeFile(std::istream& input, const std::string& password, const std::string& pages);
    void appendMergeFile(std::istream& input, const std::u16string& password, const std::u16string& pages);
    void appendMergeFile(std::istream& input, const char* password, const char* pages);
    void appendMergeFile(std::istream& input, const char16_t* password, const char16_t* pages);
    void appendMergeFile(const char* path, const unsigned char* password, int length, const char* pages);
    void appendMergeFile(const char16_t* path, const unsigned char* password, int length,
                         const char16_t* pages);
    void appendMergeFile(std::istream& input, const unsigned char* password, int length, const char* pages);
    // Adds more pages of an earlier input; the first input has number 1.
    void appendMergeFile(int input, const char* pages);
    void appendMergeFile(int input, const char16_t* pages);
    void appendMergeFile(int input, const std::string& pages);
    void appendMergeFile(int input, const std::u16string& pages);
    void clearMergeFile();
    void mergeFile(const char* path, const QmFileInfo& settings);
    void mergeFile(const char16_t* path, const QmFileInfo& settings);
    void mergeFile(const std::string& path, const QmFileInfo& settings);
    void mergeFile(const std::u16string& path, const QmFileInfo& settings);
    void mergeFile(std::ostream& output, const QmFileInfo& settings);

    // --- bookmarks and annotations. inputOutline() opens a document. Then its bookmarks and annotations can
    // be listed and changed, and the document can be written as often as wanted. Its stream must stay open
    // until closeOutline() or the next inputOutline(). Without an open document, the functions that read,
    // change or write it throw 160. When a protected document was opened without the owner's password,
    // changes and outputs throw 3002. A function that returns false hasn't changed the document. Each output
    // is a whole new file, so the document's signatures aren't valid in it.

    void inputOutline(const char* path, const char* password);
    void inputOutline(const char16_t* path, const char16_t* password);
    void inputOutline(const std::string& path, const std::string& password);
    void inputOutline(const std::u16string& path, const std::u16string& password);
    void inputOutline(std::istream& input, const std::string& password);
    void inputOutline(std::istream& input, const std::u16string& password);
    void inputOutline(std::istream& input, const char* password);
    void inputOutline(std::istream& input, const char16_t* password);
    void inputOutline(const char* path, const unsigned char* password, int length);
    void inputOutline(const char16_t* path, const unsigned char* password, int length);
    void inputOutline(std::istream& input, const unsigned char* password, int length);
    void outputOutline(const char* path, const QmFileInfo& settings);
    void outputOutline(const char16_t* path, const QmFileInfo& settings);
    void outputOutline(const std::string& path, const QmFileInfo& settings);
    void outputOutline(const std::u16string& path, const QmFileInfo& settings);
    void outputOutline(std::ostream& output, const QmFileInfo& settings);
    void closeOutline();

    int getOutlineMaxpage() const;
    // The size of the page as it is shown: turned and cropped.
    void getOutlinePaperSize(int page, float& width, float& height) const;
    int getOutlineRotate(int page) const;  // 0, 90, 180 or 270

    // Each bookmark has an index, which stays the same as long as the document is open. enumOutline() reads
    // the first bookmark below the bookmark with this index; the index 0 stands for the top level.
    // nextOutline() reads the next bookmark at the same level. To read the children of a bookmark during an
    // enumeration, call enumOutline() with its index. Behind the last child, nextOutline() returns false
    // once. After that, it goes on at the level above.
    bool enumOutline(int index, QmOutlineInfo& info);
    bool nextOutline(QmOutlineInfo& info);
    int getOutlineMaxIndex() const;  // the index that the next new bookmark gets
    // The functions that make a bookmark write its index into `info`. addOutline() puts the new bookmark
    // behind all others that have the same parent. In addOutline(), `index` is the index that the new
    // bookmark gets; 0 asks for an unused index. insertOutline() and appendOutline() return false when `info`
    // has the index of an existing bookmark.
    bool addOutline(const QmOutlineInfo& info);
    bool addOutline(int index, const QmOutlineInfo& info);
    bool insertOutline(int index, const QmOutlineInfo& info);  // in front of the bookmark `index`
    bool appendOutline(int index, const QmOutlineInfo& info);  // behind the bookmark `index`
    bool modifyOutline(const QmOutlineInfo& info);
    bool deleteOutline(int index);  // with all bookmarks below it; 0 deletes all

    // enumAnnot() reads the first annotation of a page, and nextAnnot() reads the next one. Both find only
    // links, notes, stamps and attached files. When a function has read or made an annotation, `info` belongs
    // to it. modifyAnnot() and deleteAnnot() need an `info` that belongs to an annotation.
    bool enumAnnot(int page, QmAnnotInfo& info);
    bool nextAnnot(QmAnnotInfo& info);
    bool createAnnot(int page, const QmAnnotInfo& info);
    bool modifyAnnot(int page, const QmAnnotInfo& info);  // may also change its type
    bool deleteAnnot(int page, const QmAnnotInfo& info);  // with all replies to it
    // Deletes the links, notes, stamps and attached files of a page, or of all pages when `page` is 0.
    bool deleteAllAnnots(int page);

    // Adds an entry of the caller, with one text or an array of texts, to the /Encrypt dictionary that
    // outputOutline() writes when the output is protected. Returns false when there are no values, when a
    // stream can't be read, and for a name that the protection itself uses.
    bool addEncryptDictionaryData(const std::string& name, QmStringObject& values);
    bool addEncryptDictionaryData(const std::string& name, QmStreamObject& values);
    bool addEncryptDictionaryData(const char* name, QmStringObject& values);
    bool addEncryptDictionaryData(const char* name, QmStreamObject& values);
    bool addEncryptDictionaryData(const char16_t* name, QmStringObject& values);
    bool addEncryptDictionaryData(const char16_t* name, QmStreamObject& values);
    void outputTopPagePreviewData(const char*, const char*, const char*, int);  // no effect

    // --- lists of edits: changes of pages, bookmarks and annotations, made one after the other. editPDF()
    // throws 162 when an edit can't be made; then there is no output. The output is a whole new file, so
    // signatures aren't valid in it. A protected document needs the owner's password.

    void editPDF(const char* input, const char* password, const char* output, const QmEditItem& edits,
                 const QmFileInfo& settings);
    void editPDF(const char16_t* input, const char16_t* password, const char16_t* output,
                 const QmEditItem& edits, const QmFileInfo& settings);
    void editPDF(const std::string& input, const std::string& password, const std::string& output,
                 const QmEditItem& edits, const QmFileInfo& settings);
    void editPDF(const std::u16string& input, const std::u16string& password, const std::u16string& output,
                 const QmEditItem& edits, const QmFileInfo& settings);
    void editPDF(std::istream& input, const std::string& password, std::ostream& output,
                 const QmEditItem& edits, const QmFileInfo& settings);
    void editPDF(std::istream& input, const std::u16string& password, std::ostream& output,
                 const QmEditItem& edits, const QmFileInfo& settings);
    void editPDF(std::istream& input, const char* password, std::ostream& output, const QmEditItem& edits,
                 const QmFileInfo& settings);
    void editPDF(std::istream& input, const char16_t* password, std::ostream& output, const QmEditItem& edits,
                 const QmFileInfo& settings);
    void editPDF(const char* input, const unsigned char* password, int length, const char* output,
                 const QmEditItem& edits, const QmFileInfo& settings);
    void editPDF(const char16_t* input, const unsigned char* password, int length, const char16_t* output,
                 const QmEditItem& edits, const QmFileInfo& settings);
    void editPDF(std::istream& input, const unsigned char* password, int length, std::ostream& output,
                 const QmEditItem& edits, const QmFileInfo& settings);
    std::string getEditWarning() const;  // the same as getWarning()

    // Returns a warning for the user about the last document that this toolkit wrote, in English sentences;
    // usually empty. The warning tells when an input was cut off or damaged and has lost something. After
    // mergeFile(), it also tells which inputs have form fields that may look otherwise than before, and after
    // editPDF(), which edits wrote characters that no installed font has. After outputDigsign() and
    // outputSignDigsign(), it is the text of getSignatureWarning(). inputDigsign() and inputOutline() empty
    // it, because they open another document.
    std::string getWarning() const;

private:
    void outputOutlineSub(std::ostream& output, const QmFileInfo& settings);
    void editPDFSub(std::istream& input, const std::string& password, int length, std::ostream& output,
                    const QmEditItem& edits, const QmFileInfo& settings);

    friend QmCertInfos timeStampCertificates(const QmToolkit& toolkit);

    std::unique_ptr<SigningContext> signing_;  // this pointer and the next two are never null
    std::unique_ptr<EditingContext> outlineEditing_;
    std::unique_ptr<MergeState> merging_;
    std::string warning_;
};

}  // namespace QMPlexaCP
