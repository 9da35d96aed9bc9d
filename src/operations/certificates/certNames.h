#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "operations/export.h"

namespace QMPlexaCP {

struct qm_CertNames;

enum CERT_NAME_TYPE : std::int32_t {
    CERT_NAME_COMMON_NAME = 0,
    CERT_NAME_COUNTRY = 1,
    CERT_NAME_LOCALITY = 2,
    CERT_NAME_STATE = 3,
    CERT_NAME_ORGANIZATION = 4,
    CERT_NAME_ORGANIZATIONAL_UNIT = 5,
    CERT_NAME_EMAIL = 6,
};

// The attributes of a certificate's subject or issuer, or its alternative names. The type of an attribute is
// a numeric OID. Mail addresses among the alternative names have the type "email". A type can have several
// values.
class QMPLEXACP_EXPORT QmCertNames {
public:
    QmCertNames();
    QmCertNames(const QmCertNames&);
    QmCertNames& operator=(const QmCertNames&);  // assigning an empty object has no effect
    ~QmCertNames();

    void clear();

    // These functions return the first value of a type. When there is none, the result is an empty text, or
    // null from the functions that fill a buffer. Buffers take at most size - 1 bytes and a zero.
    std::string getName(CERT_NAME_TYPE type) const;
    char* getName(CERT_NAME_TYPE type, char* buffer, int size) const;
    std::string getNameByOID(const std::string& oid) const;
    char* getNameByOID(const char* oid, char* buffer, int size) const;
    // Returns the last value of a type. In some certificates, a group stands in front of the person:
    // "CN=Users, CN=John Doe".
    std::string getLastName(CERT_NAME_TYPE type) const;

    // Adds a value; an empty one is left out.
    void setName(CERT_NAME_TYPE type, const std::string& value);
    void setName(CERT_NAME_TYPE type, const char* value);
    void setName(CERT_NAME_TYPE type, std::u16string_view value);  // keeps letters that the encoding lacks
    void setNameByOID(const std::string& oid, const std::string& value);
    void setNameByOID(const char* oid, const char* value);

    // All values as one text, such as "CN=Test, O=Example".
    std::string getAllNames() const;
    char* getAllNames(char* buffer, int size) const;  // doesn't change the buffer when there are no values

    qm_CertNames* getCertNames() const;  // for the other classes of this library

private:
    std::unique_ptr<qm_CertNames> record_;
};

}  // namespace QMPlexaCP
