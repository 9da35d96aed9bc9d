#pragma once

// qm_DigsignInfo holds the values of a QmDigsignInfo. For the library's own sources.

#include <array>
#include <cstdint>
#include <memory>
#include <string>

#include "digsign/verification/PDFDigSignVerify.h"
#include "operations/signing/digsignInfo.h"
#include "operations/signing/timeStampServer.h"
#include "operations/values/geometry.h"

namespace QMPlexaCP {

inline constexpr int maximumPattern = 256;

// Values that a record may have from a signature that was read.
enum SignatureValue : unsigned {
    VALUE_FILTER = 1,
    VALUE_SUB_FILTER = 2,
    VALUE_DATE = 4,
    VALUE_LOCATION = 8,
    VALUE_CONTACT = 16,
    VALUE_REASON = 32,
    VALUE_PERMISSION = 64,
    VALUE_FONT_NAME = 128,  // the file names another font than the one that the signature shows
    VALUE_FONT_WEIGHT = 256,
    VALUE_ROTATION = 512,  // that of the page, unless somebody has asked for another one
    ALL_VALUES = 1023,
};

QmPDFFont defaultSignatureFont();
QmDateInfo unsetDate();

struct qm_DigsignInfo {
    QmCertInfo certificate;
    DIGSIGN_CERTADD_TYPE chain = CERTADD_SIGNER;
    QmCertInfos signerChain;  // empty unless setSignerChain() was called
    qm_TimeStamp timeStampServer{TIMESTAMP_RFC3161_SHA1, {}, {}, {}};
    int digestMethod = 0;  // SHA-1, although many viewers refuse it. Callers rely on it.

    std::string filter = "/Adobe.PPKLite";
    std::string subFilter = "/adbe.pkcs7.detached";
    std::string propBuild;
    std::array<std::int64_t, 4> byteRange{};
    std::string signerName;
    std::u16string signerText;  // the same name with the letters that the narrow encoding lacks
    QmDateInfo date = unsetDate();
    std::string location;
    std::string contactInfo;
    std::string reason;

    int page = 1;
    int annotationFlags = 133;  // the flags Invisible, Print and Locked
    std::string name;
    int fieldFlags = 0;
    QmPDFRect rectangle;
    int rotation = 0;
    LINK_HIGHLIGHT_MODE_TYPE highlight = HIGHLIGHT_NONE;

    int displayInfo = 127;
    QmPDFColor backColor{1, 1, 1};
    std::string backImagePath;
    QmPDFColor borderColor{0.5, 0.5, 0.5};
    BORDER_STYLE_TYPE borderStyle = BORDER_NONE;
    float borderWidth = 0;
    int borderPatternCount = 0;
    std::array<float, maximumPattern> borderPattern{};
    QmPDFFont font = defaultSignatureFont();
    int fontWeight = 100;
    DIGSIGN_GRAP_TYPE graphic = GRAP_NAME;
    std::string imagePath;
    std::string importPath;
    int importPage = 1;

    bool certifies = false;
    DIGSIGN_PERMS_TYPE permission = PERMS_REQUEST_NO_CHANGES;
    bool permissionFlag = true;

    // The signature field that this record stands for. The pointer expires when the field is deleted, and
    // when the toolkit opens another document or is deleted.
    std::weak_ptr<PDF_Acroform::CSigField> field;
    // The sum of the values above that were read, and that the caller hasn't set since. They say something
    // about the signature that was read, and nothing about the next one.
    unsigned readValues = 0;
    bool hasChosenName = false;  // whether create() has chosen `name`, because the caller hadn't set any
    // Copies of this record share the contents of the verifier. So a record gets a new verifier before
    // another field is read into it. Otherwise the copies would change, too.
    PDF_DigSign::PDFDigSignVerify verifier;
};

}  // namespace QMPlexaCP
