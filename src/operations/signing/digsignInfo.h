#pragma once

#include <cstdint>
#include <iosfwd>
#include <memory>
#include <string>

#include "operations/certificates/certLists.h"
#include "operations/export.h"
#include "operations/signing/digsignTypes.h"
#include "operations/values/appearance.h"
#include "operations/values/dateInfo.h"

namespace QMPlexaCP {

struct qm_DigsignInfo;

// A description of one signature field: as the caller wants to have the field, or as QmToolkit read it from a
// document. A copy doesn't change when the original is read anew or cleared.
//
// Texts are in the encoding that narrowEncoding() in platform/textEncoding.h returns, but paths are in UTF-8.
// A setter ignores a null text, unless its comment says something else. Buffers take at most size - 1 bytes
// and a zero.
class QMPLEXACP_EXPORT QmDigsignInfo {
public:
    QmDigsignInfo();
    QmDigsignInfo(const QmDigsignInfo&);
    QmDigsignInfo& operator=(const QmDigsignInfo&);
    ~QmDigsignInfo();

    void clear();
    qm_DigsignInfo* getDigsignInfo() const;  // for the other classes of this library

    // --- the signature dictionary

    std::string getFilter() const;
    char* getFilter(char* buffer, int size) const;
    void setFilter(const std::string& text);
    void setFilter(const char* text);
    std::string getSubFilter() const;
    char* getSubFilter(char* buffer, int size) const;
    void setSubFilter(const std::string& text);
    void setSubFilter(const char* text);
    std::string getSigLocation() const;
    char* getSigLocation(char* buffer, int size) const;
    void setSigLocation(const std::string& text);
    void setSigLocation(const char* text);
    std::string getSigContactInfo() const;
    char* getSigContactInfo(char* buffer, int size) const;
    void setSigContactInfo(const std::string& text);
    void setSigContactInfo(const char* text);
    std::string getSigReason() const;
    char* getSigReason(char* buffer, int size) const;
    void setSigReason(const std::string& text);
    void setSigReason(const char* text);
    void setPropBuild(const char* text);  // a PDF dictionary; null for none
    std::string getSigName() const;       // the name of the signer
    char* getSigName(char* buffer, int size) const;
    // Without a date (a negative year), signing takes the current time.
    QmDateInfo* getSigDate() const;
    void setSigDate(const QmDateInfo& date);
    std::string getSigDateStr() const;  // such as "20240131093005+0900"
    char* getSigDateStr(char* buffer, int size) const;
    // Give the offset and the length of the signed bytes in front of the signature, and then of those behind
    // it. The function with `int` gives the largest int in place of a larger number.
    void getByteRange(int& offset1, int& length1, int& offset2, int& length2) const;
    void getByteRange(std::int64_t& offset1, std::int64_t& length1, std::int64_t& offset2,
                      std::int64_t& length2) const;

    // --- the field and its place. Without a rectangle the signature is invisible.

    std::string getName() const;
    char* getName(char* buffer, int size) const;
    void setName(const std::string& text);
    void setName(const char* text);
    bool getVisible() const;
    void getRect(int& page, float& x1, float& y1, float& x2, float& y2) const;
    void setRect(int page, float x1, float y1, float x2, float y2);
    int getPage() const;
    void setPage(int page);  // removes the rectangle
    int getFlag() const;     // the flags of the annotation
    void setFlag(int flags);
    int getFieldFlag() const;
    void setFieldFlag(int flags);

    // --- how it looks

    int getRotate() const;
    void setRotate(int degrees);
    LINK_HIGHLIGHT_MODE_TYPE getHighlight() const;
    void setHighlight(LINK_HIGHLIGHT_MODE_TYPE mode);  // no effect: kept, but not written
    void getBackColor(float& red, float& green, float& blue) const;
    void setBackColor(float red, float green, float blue);
    void getBorderColor(float& red, float& green, float& blue) const;
    void setBorderColor(float red, float green, float blue);
    BORDER_STYLE_TYPE getBorderStyle() const;
    void setBorderStyle(BORDER_STYLE_TYPE style);
    float getBorderWidth() const;
    void setBorderWidth(float width);
    int getBorderPatternCounter() const;
    float* getBorderPattern(float* values, int count) const;
    void setBorderPattern(const float* values, int count);  // keeps at most 256 values
    // What a visible signature shows, as a sum: 1 name, 2 date, 4 reason, 8 location, 16 issuer, 32 labels in
    // front of these texts, 64 a picture of a pen behind them.
    int getDisplayInfo() const;
    void setDisplayInfo(int bits);
    std::string getFontName() const;
    char* getFontName(char* buffer, int size) const;
    void setFontName(std::string& name);
    void setFontName(const char* name);
    float getFontSize() const;  // 0: the size is chosen so that the text fits
    void setFontSize(float size);
    int getFontWeight() const;
    void setFontWeight(int weight);
    void getFontColor(float& red, float& green, float& blue) const;
    void setFontColor(float red, float green, float blue);
    DIGSIGN_GRAP_TYPE getGraphic() const;
    void setGraphic(DIGSIGN_GRAP_TYPE graphic);
    void setImage(const std::string& path);
    void setImage(const char* path);
    void setImportPdf(const std::string& path, int page);
    void setImportPdf(const char* path, int page);
    void setBackImage(std::string path);  // no effect: kept, but not drawn
    void setBackImage(const char* path);
    // The next three functions write nothing and always return false.
    bool getBackImage(std::ostream& output) const;
    bool getImage(std::ostream& output) const;
    bool getImportPdf(std::ostream& output) const;

    // --- how to sign

    // getPermission() returns whether the signature certifies the document. If it returns false, ignore the
    // two arguments. `permission` tells which changes the certified document still permits; see
    // DIGSIGN_PERMS_TYPE for its two scales. For a signature that was read, `flag` tells whether the
    // signature also locks fields. For a new signature, `flag` has no effect.
    bool getPermission(DIGSIGN_PERMS_TYPE& permission, bool& flag) const;
    void setPermission(DIGSIGN_PERMS_TYPE permission, bool flag);
    QmCertInfo* getCertInfo() const;
    void setCertInfo(const QmCertInfo& certificate, DIGSIGN_CERTADD_TYPE chain);
    // 0 SHA-1, 1 SHA-256, 2 SHA-384, 3 SHA-512. A new QmDigsignInfo has 0, but many viewers refuse signatures
    // with SHA-1.
    int getDigestMethod() const;
    void setDigestMethod(int method);
    void setTimeStampServer(const std::string& url, const std::string& userId, const std::string& password,
                            DIGSIGN_TIMESTAMP_TYPE type);
    // Here, a null text counts as empty.
    void setTimeStampServer(const char* url, const char* userId, const char* password,
                            DIGSIGN_TIMESTAMP_TYPE type);
    void clearTimeStampServer();

    // --- examining a signature that was read from a document, as long as the toolkit has that document open

    bool getHasSigDict() const;  // the field is signed
    // Returns true when the signature is valid. This shows that the signer signed the document that
    // getSignedPdf() writes. Bytes that were appended to the file after signing aren't checked. Whether to
    // trust the signer's certificate isn't decided here.
    [[nodiscard]] bool verifyDigsign() const;
    bool canBeJudged() const;          // false when it can't be found out whether the signature is valid
    bool isDocumentTimeStamp() const;  // made by an authority; no person has signed
    // Returns a pointer that identifies the signature. Fields that name the same signature return the same
    // pointer. A field without a signature returns null.
    const void* signatureIdentity() const;
    bool coversWholeInput() const;  // at most a line end was appended after signing
    [[nodiscard]] bool getContents(std::ostream& output) const;   // the signature and the zeros behind it
    [[nodiscard]] bool getSignedPdf(std::ostream& output) const;  // the document as it was signed
    // From here on, the functions that fill a buffer return null when there is no text.
    std::string getSignedDate() const;
    char* getSignedDate(char* buffer, int size) const;
    bool getSignedCertInfos(QmCertInfos& certificates) const;  // appends all certificates, the signer's first
    [[nodiscard]] bool getSignCert(std::ostream& output) const;  // the signer's certificate in DER

    bool getHasTimeStamp() const;
    DIGSIGN_TIMESTAMP_VERIFY verifyTimeStamp();
    [[nodiscard]] bool getTimeStamp(std::ostream& output) const;
    std::string getTimeStampDate() const;
    char* getTimeStampDate(char* buffer, int size) const;
    std::string getTimeStampType() const;
    char* getTimeStampType(char* buffer, int size) const;
    bool getTimeStampCertInfos(QmCertInfos& certificates) const;
    [[nodiscard]] bool getTimeStampCert(std::ostream& output) const;

private:
    std::unique_ptr<qm_DigsignInfo> record_;
};

}  // namespace QMPlexaCP
