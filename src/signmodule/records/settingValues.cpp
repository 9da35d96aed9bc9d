#include "signmodule/records/settingValues.h"

#include <algorithm>
#include <iterator>
#include <memory>
#include <tuple>

#include "pdfcommon/protection.h"
#include "portability/narrowText.h"
#include "signmodule/records/textConversion.h"

namespace PdfDigSigSub {

namespace {

static_assert(WYN_PASSWORD_BYTES == PdfCommon::PassWordTD::limit);

void setPassword(WynOutputInfo::PasswordField& field, const WynWString& text) {
    const std::string bytes =
        quillmark::passwordToNarrow(viewOf(text).substr(0, WYN_PASSWORD_BYTES), std::size(field) - 1);
    std::fill(std::copy(bytes.begin(), bytes.end(), std::begin(field)), std::end(field), '\0');
}

}  // namespace

bool WynSigField::operator<(const WynSigField& other) const {
    const auto order = [](const WynSigField& field) {
        return std::tie(field.page, field.ax, field.ay, field.bx, field.by, field.name);
    };
    return order(*this) < order(other);
}

WynErrCode WynCertDefine::setX509Data(const char* bytes, std::size_t size) {
    x509Data = hexOf({bytes, size}).c_str();
    return WYN_SUCCESS;
}

WynOutputInfo& WynOutputInfo::operator=(const WynOutputInfo& other) {
    if (this == &other) {
        return *this;
    }
    allocCerts(other.certsNum);
    std::copy_n(other.certs, other.certs ? certsNum : 0, certs);
    name = other.name;
    linearizeFlags = other.linearizeFlags;
    userAccessFlag = other.userAccessFlag;
    encryptionType = other.encryptionType;
    encryptionLength = other.encryptionLength;
    revision = other.revision;
    std::copy(std::begin(other.userPassword), std::end(other.userPassword), userPassword);
    std::copy(std::begin(other.ownerPassword), std::end(other.ownerPassword), ownerPassword);
    return *this;
}

void WynOutputInfo::setUserPasswd(const WynWString& text) {
    setPassword(userPassword, text);
}

void WynOutputInfo::setOwnerPasswd(const WynWString& text) {
    setPassword(ownerPassword, text);
}

WynWString WynOutputInfo::getUserPasswd() const {
    return quillmark::passwordToUtf16(userPassword).c_str();
}

WynWString WynOutputInfo::getOwnerPasswd() const {
    return quillmark::passwordToUtf16(ownerPassword).c_str();
}

WynEncryptionCert* WynOutputInfo::getCerts(int index) const {
    return certs && index >= 0 && index < certsNum ? certs + index : nullptr;
}

void WynOutputInfo::allocCerts(int count) {
    std::unique_ptr<WynEncryptionCert[]> fresh;
    if (count > 0) {
        fresh = std::make_unique<WynEncryptionCert[]>(static_cast<std::size_t>(count));
    }
    delete[] certs;
    certs = fresh.release();
    certsNum = count;
}

}  // namespace PdfDigSigSub
