#pragma once

#include <cstdint>
#include <iosfwd>
#include <memory>
#include <string>

#include "operations/errors.h"
#include "operations/export.h"
#include "operations/values/permissions.h"

namespace QMPlexaCP {

class QmCertInfo;
class QmCertInfos;
class QmDigsignInfo;
class QmFileInfo;
class SigningContext;
struct MergeState;

// What outputSignDigsign() puts into the signature field. The dummy signatures leave the signature's room
// empty, for one that is made elsewhere.
enum DUMMY_SIGN_TYPE : std::int32_t {
    SIGN_REAL = -1,
    SIGN_DUMMY = 0,  // of the description's /SubFilter
    SIGN_DUMMY_PKCS7_SHA1 = 1,
    SIGN_DUMMY_CADES = 2,
    SIGN_DUMMY_TIME_STAMP = 3,
};

// The operations on PDF documents. Each reads its input, and writes its output only when all of it went well;
// whatever fails is a QmToolException. Input and output are named by path (UTF-8, also a URI) or given as
// streams, passwords are narrow or UTF-16 texts, or bytes.
//
// The members for signatures are a conversation: inputDigsign() opens a document, the others work on it. Its
// stream must stay open and unchanged until the last output. A copied toolkit starts without a document, but
// with the inputs for merging. One toolkit serves one thread.
class QMPLEXACP_EXPORT QmToolkit {
public:
    QmToolkit();
    QmToolkit(const QmToolkit&);
    QmToolkit& operator=(const QmToolkit&);
    ~QmToolkit();

    // --- settings: a quick look, all of them, and a copy of the document with other settings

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

    // Writes the whole document anew, which ends the validity of its signatures.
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
    void changeInformationSub(std::istream& input, const std::string& password, int length,
                              std::ostream& output, const QmFileInfo& settings);

    // --- signatures: open a document, with a password or with the certificate that it is encrypted for

    void inputDigsign(const char* path, const char* password);
    void inputDigsign(std::istream& input, const char* password);
    void inputDigsign(const char* path, const QmCertInfo& certificate);
    void inputDigsign(std::istream& input, const QmCertInfo& certificate);
    void inputDigsign(std::istream& input, const char* password, const QmCertInfo& certificate);
    // What the certificate that opened the document may change.
    DOC_EDIT_TYPE getCertDocEdit();

    // --- signature fields. The numbers count them in the order of the form, from 1.

    // The first field (of a page, or of page 0 for all) and those after it; false when there is none.
    bool enumDigsign(int page, QmDigsignInfo& info);
    bool nextDigsign(QmDigsignInfo& info);
    bool getDigsign(QmDigsignInfo& info, const char16_t* name);
    bool getDigsign(QmDigsignInfo& info, const char* name);
    int getDigsign(QmDigsignInfo& info, int number);  // the number, or 0
    // How many there are, with those that the above cannot read; and whether one of these holds a signature.
    int getFieldCount() const;
    bool hasUnreadableSignature() const;
    // Makes a field; the description then stands for it, and gets a name if it had none.
    bool createDigsign(const QmDigsignInfo& info);
    bool deleteDigsign(const QmDigsignInfo& info);

    // --- revisions. Signatures are counted in the order of signing from 1, revisions of the file from 0.

    int getMaxVer() const;                 // the number of signatures
    int getFieldNum(int signature) const;  // the number of its field, or 0
    int getDocMaxVer() const;              // the last revision
    int getDocVerByDigsignName(const char16_t* name);
    int getDocVerByDigsignName(const char* name);
    int getDocVerByFieldNum(int number);
    bool getDocVerPdf(int revision, std::ostream& output) const;

    // --- output, as often as wanted; `recipients` may be null. The first two write the document as it is
    // now, the others also complete the field that `info` stands for. One signature an open document: sign
    // the next field on the output of the first.

    void outputDigsign(std::ostream& output, const QmFileInfo& settings, const QmCertInfos* recipients);
    void outputDigsign(const char* path, const QmFileInfo& settings, const QmCertInfos* recipients);
    void outputSignDigsign(std::ostream& output, const QmDigsignInfo& info, const QmFileInfo& settings,
                           const QmCertInfos* recipients, DUMMY_SIGN_TYPE mode);
    void outputSignDigsign(const char* path, const QmDigsignInfo& info, const QmFileInfo& settings,
                           const QmCertInfos* recipients, DUMMY_SIGN_TYPE mode);

    // --- merging: collect pages of up to 500 documents, then write them as one, as often as wanted. Pages
    // are "1-3,5"; an empty text and "0" are all pages. Streams must stay open until the last output. The
    // owner's password is needed, whatever the permissions. Signatures end, their fields stay.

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
    // More pages of an earlier input; the first one has number 1.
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

private:
    std::unique_ptr<SigningContext> signing_;  // never null, like the others
    std::unique_ptr<MergeState> merging_;
};

}  // namespace QMPlexaCP
