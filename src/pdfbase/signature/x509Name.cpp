/*
 * Turns the names in an X.509 certificate into Unicode text. X509_Name reads the subject once, in
 * its constructor, and afterwards only hands out references to the two stored texts. The free
 * functions ownerName() and issuerName() store nothing and go back to the certificate on each
 * call. Without a certificate, all of these texts are empty.
 */
#include "pdfbase/signature/x509Name.h"

#include <openssl/objects.h>

#include "pdfbase/signature/nameText.h"
#include "platform/asn1Values.h"

namespace PDF_Base {

namespace {

icu::UnicodeString toUnicode(const std::u16string& text) {
    return icu::UnicodeString(text.data(), static_cast<std::int32_t>(text.size()));
}

icu::UnicodeString firstCommonName(const X509_NAME* name) {
    // The search begins behind the given position, so -1 includes the first entry. A negative
    // result means that there is no common name.
    const int position = X509_NAME_get_index_by_NID(name, NID_commonName, -1);
    const X509_NAME_ENTRY* entry = position < 0 ? nullptr : X509_NAME_get_entry(name, position);
    return entry ? toUnicode(quillmark::textOfAsn1(X509_NAME_ENTRY_get_data(entry))) : icu::UnicodeString();
}

// The handle must be null or point to an X509, as the cast checks nothing. `get` chooses which
// name is read.
icu::UnicodeString nameOf(CryptoHandle certificate, std::u16string (*get)(const X509&)) {
    return certificate ? toUnicode(get(*reinterpret_cast<const X509*>(certificate))) : icu::UnicodeString();
}

}  // namespace

std::u16string textOfName(const X509_NAME* name) {
    std::u16string text;
    for (int index = 0; index < X509_NAME_entry_count(name); ++index) {
        const X509_NAME_ENTRY* entry = X509_NAME_get_entry(name, index);
        const std::string type = quillmark::typeNameOfAsn1(X509_NAME_ENTRY_get_object(entry));
        text += text.empty() ? u"" : u",";
        // Widens each char to one UTF-16 unit, which is right for ASCII type names such as "CN".
        text.append(type.begin(), type.end());
        text += u'=' + quillmark::textOfAsn1(X509_NAME_ENTRY_get_data(entry));
    }
    return text;
}

const char X509_Name::m_signer[] = "commonName";

X509_Name::X509_Name(const CryptoHandle& certificate) : certificate_(certificate) {
    const X509_NAME* name =
        certificate ? X509_get_subject_name(reinterpret_cast<const X509*>(certificate)) : nullptr;
    if (!name) {
        return;
    }
    signer_ = firstCommonName(name);
    subject_ = toUnicode(textOfName(name));
}

X509_Name::X509_Name(const X509_Name&) = default;
X509_Name& X509_Name::operator=(const X509_Name&) = default;
X509_Name::~X509_Name() = default;

const icu::UnicodeString& X509_Name::getsigner() const {
    return signer_;
}
const icu::UnicodeString& X509_Name::getsubject() const {
    return subject_;
}

icu::UnicodeString ownerName(CryptoHandle certificate) {
    return nameOf(certificate, quillmark::ownerName);
}
icu::UnicodeString issuerName(CryptoHandle certificate) {
    return nameOf(certificate, quillmark::issuerName);
}

}  // namespace PDF_Base
