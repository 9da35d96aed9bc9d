#pragma once

#include <map>
#include <optional>
#include <string>

#include "pdfbase/object/reference.h"
#include "pdfbase/security/objectCipher.h"

namespace PDF_Base {

class PDFDictionary;
class PDFObject;

// The methods by which the strings and streams of a document are encrypted. When /V is 4 in the /Encrypt
// dictionary, methods have names and are called filters. The document names one filter for its strings and
// one for its streams, and a stream may choose another filter for itself.
struct CryptFilters {
    // The /Encrypt object, whose own strings aren't encrypted. 0 0 when it has no object number.
    IndirectObj encryptObject;
    bool named = false;  // /V is 4: the document names filters
    bool encryptMetadata = true;
    B_EncryptType strings = ENCRYPT_RC4;
    B_EncryptType streams = ENCRYPT_RC4;
    std::map<std::string, B_EncryptType> methods = {};  // by the filters' names, such as "/StdCF"
    // Some documents encrypt their attached files, but no other streams. Then this is the name of the filter
    // that a new attached file must choose for itself. In all other documents it is empty.
    std::string attachmentFilter = {};

    // The method for the data of an object's stream, whose dictionary is `stream`. When `stream` is null, the
    // method for the object's strings.
    B_EncryptType methodFor(const IndirectObj& object, const PDFDictionary* stream) const;
};

// The filters that an /Encrypt dictionary with /V 4 names under /CF, /StmF, /StrF and /EFF.
// readNamedFilters() returns no value when a filter uses a method that we don't know, or when /StmF or /StrF
// names a filter that is missing.
struct NamedFilters {
    B_EncryptType strings = ENCRYPT_RC4;
    B_EncryptType streams = ENCRYPT_RC4;
    std::map<std::string, B_EncryptType> methods;
    std::string attachmentFilter;  // see CryptFilters
    // The filter that may hold /Recipients and /EncryptMetadata. The /Encrypt dictionary owns it. Null when
    // there is no such filter.
    const PDFDictionary* streamFilter = nullptr;
};
std::optional<NamedFilters> readNamedFilters(const PDFDictionary& encrypt);

// The text of the name that the dictionary has under this key. Empty when the value is no name, and also when
// it is a reference.
std::string nameIn(const PDFDictionary& dictionary, const char* key);

}  // namespace PDF_Base
