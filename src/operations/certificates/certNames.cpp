#include "operations/certificates/certNames.h"

#include <algorithm>
#include <array>

#include "operations/certificates/certRecords.h"
#include "operations/textBuffer.h"
#include "platform/textEncoding.h"

namespace QMPlexaCP {

namespace {

constexpr std::array oids = {
    "2.5.4.3", "2.5.4.6", "2.5.4.7", "2.5.4.8", "2.5.4.10", "2.5.4.11", "1.2.840.113549.1.9.1"};

const char* oidOf(CERT_NAME_TYPE type) {
    return type >= 0 && static_cast<std::size_t>(type) < oids.size() ? oids[static_cast<std::size_t>(type)]
                                                                     : "";
}

// Returns null when the attribute is missing, even if the caller gave a buffer.
char* fill(const std::string& name, char* buffer, int size) {
    return name.empty() ? nullptr : copyToBuffer(name, buffer, size);
}

}  // namespace

QmCertNames::QmCertNames() : record_(std::make_unique<qm_CertNames>()) {}
QmCertNames::QmCertNames(const QmCertNames& other)
    : record_(std::make_unique<qm_CertNames>(*other.record_)) {}
QmCertNames& QmCertNames::operator=(const QmCertNames& other) {
    if (!other.record_->attributes.empty()) {
        *record_ = *other.record_;
    }
    return *this;
}
QmCertNames::~QmCertNames() = default;

void QmCertNames::clear() {
    record_->attributes.clear();
}

qm_CertNames* QmCertNames::getCertNames() const {
    return record_.get();
}

std::string QmCertNames::getName(CERT_NAME_TYPE type) const {
    return getNameByOID(oidOf(type));
}
char* QmCertNames::getName(CERT_NAME_TYPE type, char* buffer, int size) const {
    return fill(getName(type), buffer, size);
}

std::string QmCertNames::getNameByOID(const std::string& oid) const {
    const auto& attributes = record_->attributes;
    const auto found = std::ranges::find(attributes, oid, &qm_CertName::type);
    return found == attributes.end() ? std::string() : found->value;
}
char* QmCertNames::getNameByOID(const char* oid, char* buffer, int size) const {
    return oid && buffer && size > 0 ? fill(getNameByOID(std::string(oid)), buffer, size) : buffer;
}

std::string QmCertNames::getLastName(CERT_NAME_TYPE type) const {
    const auto& attributes = record_->attributes;
    const auto found = std::find_if(attributes.rbegin(), attributes.rend(),
                                    [&](const auto& attribute) { return attribute.type == oidOf(type); });
    return found == attributes.rend() ? std::string() : found->value;
}

void QmCertNames::setName(CERT_NAME_TYPE type, const std::string& value) {
    setNameByOID(oidOf(type), value);
}
void QmCertNames::setName(CERT_NAME_TYPE type, const char* value) {
    setNameByOID(oidOf(type), value);
}
void QmCertNames::setName(CERT_NAME_TYPE type, std::u16string_view value) {
    const std::string oid = oidOf(type);
    if (!oid.empty() && !value.empty()) {
        const auto narrow = quillmark::encodeText(value, quillmark::narrowEncoding());
        record_->attributes.push_back({oid, narrow.value_or(std::string()), std::u16string(value)});
    }
}
void QmCertNames::setNameByOID(const std::string& oid, const std::string& value) {
    if (!oid.empty() && !value.empty()) {
        const auto text = quillmark::decodeText(value.c_str(), quillmark::narrowEncoding());
        record_->attributes.push_back({oid, value, text.value_or(std::u16string())});
    }
}
void QmCertNames::setNameByOID(const char* oid, const char* value) {
    if (oid && value) {
        setNameByOID(std::string(oid), std::string(value));
    }
}

std::string QmCertNames::getAllNames() const {
    const PDF_DigSign::PDFCert oidNames;
    std::string text;
    for (const auto& [oid, value, unused] : record_->attributes) {
        std::string shortName, longName;
        oidNames.getOidName(oid, shortName, longName);
        text += text.empty() ? "" : ", ";
        text += shortName.empty() || shortName == "UNDEF" ? oid : shortName;
        text += "=" + value;
    }
    return text;
}
char* QmCertNames::getAllNames(char* buffer, int size) const {
    return copyUnlessEmpty(getAllNames(), buffer, size);
}

}  // namespace QMPlexaCP
