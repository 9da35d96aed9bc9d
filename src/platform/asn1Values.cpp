#include "platform/asn1Values.h"

#include <openssl/objects.h>
#include <openssl/x509v3.h>
#include <unicode/uscript.h>
#include <unicode/utf16.h>

#include <array>
#include <ctime>

#include "platform/cryptoErrors.h"
#include "platform/cryptoObjects.h"
#include "platform/textEncoding.h"

namespace quillmark {

namespace {

// Whether people who write in the script of this surname put it in front of the given name.
bool beginsNames(const std::u16string& surname) {
    UChar32 letter;
    U16_GET(surname, 0, 0, surname.size(), letter);
    UErrorCode error = U_ZERO_ERROR;
    switch (uscript_getScript(letter, &error)) {
        case USCRIPT_HAN:
        case USCRIPT_HIRAGANA:
        case USCRIPT_KATAKANA:
        case USCRIPT_HANGUL:
            return true;
        default:
            return false;
    }
}

// Given name and surname, or the one that is there.
std::u16string personName(const X509_NAME* name) {
    const std::u16string given = lastTextOf(name, NID_givenName), surname = lastTextOf(name, NID_surname);
    if (given.empty() || surname.empty()) {
        return given + surname;
    }
    return beginsNames(surname) ? surname + u' ' + given : given + u' ' + surname;
}

// Returns the first e-mail address among the alternative names.
std::u16string alternativeAddress(const X509& certificate, int extension) {
    const CryptoErrorScope errors;
    const CryptoOwner<GENERAL_NAMES, GENERAL_NAMES_free> names(
        static_cast<GENERAL_NAMES*>(X509_get_ext_d2i(&certificate, extension, nullptr, nullptr)));
    for (int index = 0; index < sk_GENERAL_NAME_num(names.get()); ++index) {
        const GENERAL_NAME* const name = sk_GENERAL_NAME_value(names.get(), index);
        if (name->type == GEN_EMAIL) {
            return textOfAsn1(name->d.rfc822Name);
        }
    }
    return {};
}

std::u16string knownName(const X509_NAME* name, const X509& certificate, int alternativeNames) {
    std::u16string text = lastTextOf(name, NID_commonName);
    const auto isMissing = [&text] { return text.find_first_not_of(u' ') == text.npos; };
    if (isMissing()) {
        text = personName(name);
    }
    for (const int type : {NID_organizationalUnitName, NID_organizationName, NID_pkcs9_emailAddress}) {
        if (isMissing()) {
            text = lastTextOf(name, type);
        }
    }
    return isMissing() ? alternativeAddress(certificate, alternativeNames) : text;
}

}  // namespace

std::string typeNameOfAsn1(const ASN1_OBJECT* type) {
    if (const int known = OBJ_obj2nid(type); known != NID_undef) {
        return OBJ_nid2sn(known);
    }
    std::array<char, 256> text{};
    OBJ_obj2txt(text.data(), text.size(), type, 1);
    return text.data();
}

std::u16string textOfPlainAsn1(std::string_view bytes) {
    auto text = decodeText(bytes, narrowEncoding(), Unmappable::refuse);
    return text ? *text : decodeText(bytes, "ISO-8859-1").value_or(std::u16string());
}

std::u16string textOfAsn1(const ASN1_STRING* value) {
    if (!value || ASN1_STRING_length(value) <= 0) {
        return {};
    }
    std::string_view bytes(reinterpret_cast<const char*>(ASN1_STRING_get0_data(value)),
                           static_cast<std::size_t>(ASN1_STRING_length(value)));
    std::string encoding;
    switch (ASN1_STRING_type(value)) {
        case V_ASN1_UTF8STRING:
            encoding = "UTF-8";
            break;
        case V_ASN1_BMPSTRING:
            encoding = "UTF-16BE";
            bytes.remove_suffix(bytes.size() % 2);
            break;
        case V_ASN1_UNIVERSALSTRING:
            encoding = "UTF-32BE";
            break;
        default:
            return textOfPlainAsn1(bytes);
    }
    return decodeText(bytes, encoding).value_or(std::u16string());
}

std::u16string lastTextOf(const X509_NAME* name, int type) {
    int last = -1;
    for (int next = last; (next = X509_NAME_get_index_by_NID(name, type, next)) >= 0;) {
        last = next;
    }
    return last < 0 ? std::u16string()
                    : textOfAsn1(X509_NAME_ENTRY_get_data(X509_NAME_get_entry(name, last)));
}

std::u16string ownerName(const X509& certificate) {
    return knownName(X509_get_subject_name(&certificate), certificate, NID_subject_alt_name);
}
std::u16string issuerName(const X509& certificate) {
    return knownName(X509_get_issuer_name(&certificate), certificate, NID_issuer_alt_name);
}

std::optional<std::int64_t> secondsOfAsn1(const ASN1_TIME* time) {
    std::tm fields{};
    // ASN1_TIME_to_tm() would give the current time for a null pointer.
    if (!time || ASN1_TIME_to_tm(time, &fields) != 1) {
        return std::nullopt;
    }
    return timegm(&fields);
}

std::u16string generalizedTimeNow() {
    const CryptoOwner<ASN1_GENERALIZEDTIME, ASN1_GENERALIZEDTIME_free> time(
        ASN1_GENERALIZEDTIME_set(nullptr, std::time(nullptr)));
    const auto digits = bytesOfAsn1(time.get());
    return {digits.begin(), digits.end()};
}

}  // namespace quillmark
