#include "signmodule/pipeline/signatureDescription.h"

#include <cctype>
#include <ctime>
#include <fstream>
#include <sstream>

#include "digsign/certificates/pkcs12Container.h"
#include "operations/certificates/windowsStore.h"
#include "operations/signing/timeStampServer.h"
#include "operations/toolkit.h"
#include "platform/cryptoMemory.h"
#include "platform/hexText.h"
#include "platform/language.h"
#include "platform/paths.h"
#include "platform/textEncoding.h"
#include "portability/narrowText.h"
#include "signmodule/api/WynModuleImpl.h"
#include "signmodule/records/choices.h"
#include "signmodule/records/textConversion.h"

namespace PdfDigSigSub {

using namespace QMPlexaCP;

namespace {

std::string buildProperties() {
    const std::string revision = "/R " + std::to_string(WYN_REVISION);
    return "<</Filter<</Name/QuillMark.Wyn" + revision +
           "/Date(" QUILLMARK_DATE ")>>/App<</TrustedMode false/OS[/Win]/Name/QuillMark_Sealwright_Kit" +
           revision + ">>>>";
}

bool isRealSignature(const signing::Job& job) {
    return job.mode == SIGN_REAL;
}

// Finds the signer's certificate. A dummy signature doesn't need a certificate.
WynErrCode findSigner(QmCertInfo& signer, const signing::Job& job) {
    const WynCertDefine& define = job.certInfo->certDefine;
    if (!define.x509Data.empty() && !isRealSignature(job)) {
        std::istringstream der(quillmark::bytesOfLooseHex(viewOf(define.x509Data)));
        return signer.inputCertFile(der, true) ? WYN_SUCCESS : WYN_ERROR_X509_DATA;
    }
    if (!define.filePath.empty()) {
        const auto path = quillmark::pathFromUtf16(viewOf(define.filePath));
        if (!path || define.pkcs12Passwd.empty() ||
            !signer.inputP12File(path->c_str(),
                                 quillmark::passwordToNarrow(viewOf(define.pkcs12Passwd)).c_str())) {
            return WYN_ERROR_PKCS12;
        }
    } else if (!define.fingerPrint.empty()) {
        const quillmark::CryptoMemory memoryLeft;
        signer = QmWindowsStore().selectCertByHash(narrowOf(define.fingerPrint), STORE_PERSONAL);
        if (!signer.getHasPrivateKey()) {
            memoryLeft.throwIfShort();
        }
    }
    return isRealSignature(job) && !(signer.getHasCetificate() && signer.getHasPrivateKey())
               ? WYN_ERROR_NO_SIGN_CERTIFICATE
               : WYN_SUCCESS;
}

void setTexts(QmDigsignInfo& description, const WynSignInfo& info) {
    const auto set = [&](void (QmDigsignInfo::*setter)(const std::string&), const WynWString& text) {
        if (!text.empty()) {
            (description.*setter)(signedTextOf(text));
        }
    };
    set(&QmDigsignInfo::setSigLocation, info.location);
    set(&QmDigsignInfo::setSigContactInfo, info.contactInfo);
    set(&QmDigsignInfo::setSigReason, info.reason);
}

WynErrCode setKind(QmDigsignInfo& description, const WynSignInfo& info) {
    const Choice& type = signatureType(info.signType);
    if (type.certifies) {
        if (info.mdpPermissionType < 1 || info.mdpPermissionType > 3) {
            return WYN_ERROR_ARGUMENTS_MISMATCH;
        }
        // The settings count the permissions from 1, but setPermission() counts them from 0.
        description.setPermission(static_cast<DIGSIGN_PERMS_TYPE>(info.mdpPermissionType - 1), true);
    }
    if (type.digest != 0) {
        description.setDigestMethod(type.digest);
    }
    return WYN_SUCCESS;
}

WynErrCode setAppearance(QmDigsignInfo& description, const signing::Job& job, bool isNewField) {
    description.setFontName(quillmark::isJapaneseUser() ? quillmark::utf16ToNarrow(u"ＭＳ 明朝").c_str()
                                                        : "Times New Roman");
    enum { INVISIBLE = 0, VISIBLE = 1, IMAGE_ON_PAGE = 2 };
    int appearance = job.signInfo->appearanceType;
    if (!isNewField) {
        int page;
        float x1, y1, x2, y2;
        description.getRect(page, x1, y1, x2, y2);
        appearance = x1 != 0 || y1 != 0 || x2 != 0 || y2 != 0 ? VISIBLE : INVISIBLE;
    }
    if (appearance == INVISIBLE || appearance == IMAGE_ON_PAGE) {
        description.setRect(1, 0, 0, 0, 0);
    } else if (appearance == VISIBLE) {
        const int graphic = job.certInfo->graphicType;
        if (graphic >= GRAP_NONE && graphic <= GRAP_PDF_PAGE) {
            description.setGraphic(static_cast<DIGSIGN_GRAP_TYPE>(graphic));
        }
        if (graphic == GRAP_IMAGE || graphic == GRAP_PDF_PAGE) {
            const auto path = quillmark::pathFromUtf16(viewOf(job.certInfo->filePath));
            if (!path || path->empty()) {
                return WYN_ERROR_APPEARANCE_FILE;
            }
            if (graphic == GRAP_IMAGE) {
                description.setImage(*path);
            } else {
                description.setImportPdf(*path, 1);
            }
        }
        description.setDisplayInfo(static_cast<int>(job.certInfo->textFlag));
    }
    return WYN_SUCCESS;
}

}  // namespace

std::optional<QmDateInfo> signingTimeIn(const std::string& text) {
    std::tm time{};
    const char* const end = strptime(text.c_str(), "%Y%m%d%H%M%S", &time);
    std::tm existing = time;
    timegm(&existing);  // turns 30 February into 1 or 2 March
    const bool isTime = text.size() == 15 && end == &text[14] &&
                        std::isalpha(static_cast<unsigned char>(*end)) && existing.tm_mday == time.tm_mday &&
                        existing.tm_sec == time.tm_sec;
    if (!isTime) {
        return std::nullopt;
    }
    QmDateInfo date;
    date.setYear(time.tm_year + 1900);
    date.setMonth(time.tm_mon + 1);
    date.setDay(time.tm_mday);
    date.setHour(time.tm_hour);
    date.setMin(time.tm_min);
    date.setSec(time.tm_sec);
    return date;
}

WynErrCode checkTimeStampSettings(const WynSignInfo& info) {
    if (info.timestampType == TIMESTAMP_NONE) {
        return WYN_SUCCESS;
    }
    const auto* const kind = QMPlexaCP::timeStampKind(info.timestampType);
    const bool isComplete =
        kind && !(kind->needsAddress && info.timestampUrl.empty()) &&
        !(kind->needsAccount && (info.timestampUserId.empty() || info.timestampPasswd.empty())) &&
        (!kind->isForJapanese || quillmark::isJapaneseUser());
    // An unknown kind is refused, too. Otherwise the signature would get no time stamp, and nobody would
    // notice.
    return isComplete ? WYN_SUCCESS : WYN_ERROR_TIME_STAMP_SETTINGS;
}

std::string signerObstacle(WynErrCode failure, const WynCertDefine& define) {
    if (failure == WYN_ERROR_PKCS12) {
        const auto path = quillmark::pathFromUtf16(viewOf(define.filePath));
        std::ifstream file(path.value_or(""), std::ios::binary);
        if (!file.is_open()) {
            return "The file cannot be opened.";
        }
        const auto password = quillmark::encodeText(viewOf(define.pkcs12Passwd), "UTF-8");
        return PDF_DigSign::pkcs12Failure(file, password.value_or(""));
    }
    if (failure != WYN_ERROR_NO_SIGN_CERTIFICATE) {
        return "";
    }
    return define.filePath.empty() && define.fingerPrint.empty()
               ? "Neither a PKCS#12 file with its password nor a fingerprint was given."
               : "There is no certificate with its key.";
}

WynErrCode describeSignature(QmDigsignInfo& description, const signing::Job& job, bool isNewField) {
    const WynSignInfo& info = *job.signInfo;
    QmCertInfo signer;
    if (const WynErrCode failure = findSigner(signer, job); failure != WYN_SUCCESS) {
        return failure;
    }
    description.setCertInfo(signer, info.addCert & 1 ? CERTADD_CHAIN : CERTADD_SIGNER);
    description.setPropBuild(buildProperties().c_str());
    if (info.timestampType != TIMESTAMP_NONE) {
        description.setTimeStampServer(narrowOf(info.timestampUrl), narrowOf(info.timestampUserId),
                                       narrowOf(info.timestampPasswd),
                                       static_cast<DIGSIGN_TIMESTAMP_TYPE>(info.timestampType));
    }
    setTexts(description, info);
    if (job.signingTime) {
        description.setSigDate(*job.signingTime);
    }
    if (const WynErrCode failure = setKind(description, info); failure != WYN_SUCCESS) {
        return failure;
    }
    return setAppearance(description, job, isNewField);
}

}  // namespace PdfDigSigSub
