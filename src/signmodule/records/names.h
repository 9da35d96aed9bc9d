#pragma once

#include <concepts>

#include "signmodule/export.h"
#include "signmodule/records/wideString.h"

namespace PdfDigSigSub {

// A list of names that an operation returns. Assigning a pointer copies the list that it points to. A null
// pointer changes nothing.
struct SIGNMODULE_EXPORT WynNamesSet {
    WynNamesSet() = default;
    WynNamesSet(const WynNamesSet& other) { *this = other; }
    WynNamesSet& operator=(const WynNamesSet& other);
    template <std::same_as<WynNamesSet> Same>
    WynNamesSet& operator=(const Same* other) {
        return other ? *this = *other : *this;
    }
    ~WynNamesSet() { allocate(0); }

    int count = 0;
    WynWString* names = nullptr;  // owned

    int size() const { return count; }
    bool empty() const { return count == 0; }
    const WynWString& operator[](int index) const { return names[index]; }
    WynWString& operator[](int index) { return names[index]; }
    int find(const char16_t* text) const;  // the name's index, or -1; empty names are never found

    void allocate(int number);  // replaces all names by this number of empty ones
};

// Names and validity of a certificate. Texts that the certificate doesn't have are empty.
struct SIGNMODULE_EXPORT WynCertNames {
    WynWString fingerPrint;
    WynWString serial;
    WynWString issuerCN;
    WynWString issuerOU;
    WynWString issuerO;
    WynWString issuer;
    WynWString subjectCN;
    WynWString subjectOU;
    WynWString subjectO;
    WynWString subject;
    WynWString notBefore;
    WynWString notAfter;
    WynWString option;  // always empty

    template <std::same_as<WynCertNames> Same>
    WynCertNames& operator=(const Same* other) {
        return other ? *this = *other : *this;
    }
};

// The alternative names of a certificate.
struct SIGNMODULE_EXPORT WynCertAltNames {
    WynWString issuerAltEmail;
    WynWString issuerAltCN;
    WynWString issuerAltOU;
    WynWString issuerAltO;
    WynWString issuerAlt;
    WynWString subjectAltEmail;
    WynWString subjectAltCN;
    WynWString subjectAltOU;
    WynWString subjectAltO;
    WynWString subjectAlt;
    WynWString optionAlt;  // always empty

    template <std::same_as<WynCertAltNames> Same>
    WynCertAltNames& operator=(const Same* other) {
        return other ? *this = *other : *this;
    }
};

}  // namespace PdfDigSigSub
