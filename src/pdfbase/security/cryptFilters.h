#pragma once

#include <map>
#include <optional>
#include <string>

#include "pdfbase/object/reference.h"
#include "pdfbase/security/objectCipher.h"

namespace PDF_Base {

class PDFDictionary;
class PDFObject;

// The methods by which the strings and streams of a document are encrypted. From /V 4 on a document names
// filters for its strings and its streams, and a stream may choose another filter for itself.
struct CryptFilters {
    // The /Encrypt object, whose own strings aren't encrypted. 0 0 when it has no object number.
    IndirectObj encryptObject;
    bool named = false;  // /V is 4: the document names filters
    bool encryptMetadata = true;
    B_EncryptType strings = ENCRYPT_RC4;
    B_EncryptType streams = ENCRYPT_RC4;
    std::map<std::string, B_EncryptType> methods = {};  // by the filters' names, with their slash

    // The method for the data of an object's stream, whose dictionary is `stream`. When `stream` is null, the
    // method for the object's strings.
    B_EncryptType methodFor(const IndirectObj& object, const PDFDictionary* stream) const;
};

// The filters that /CF, /StmF and /StrF of a /V 4 dictionary name. readNamedFilters() returns no value when a
// filter uses an unknown method, or when the dictionary names a filter that is missing: nobody could read the
// contents then.
struct NamedFilters {
    B_EncryptType strings = ENCRYPT_RC4;
    B_EncryptType streams = ENCRYPT_RC4;
    std::map<std::string, B_EncryptType> methods;
    const PDFDictionary* streamFilter = nullptr;  // borrowed; holds /Recipients and /EncryptMetadata
};
std::optional<NamedFilters> readNamedFilters(const PDFDictionary& encrypt);

// The text of the name that the dictionary has under this key. Empty when the value is no name, and also when
// it is a reference.
std::string nameIn(const PDFDictionary& dictionary, const char* key);

}  // namespace PDF_Base
