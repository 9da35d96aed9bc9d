#include <cstdint>

#include "pdfbase/object/dictionary.h"
#include "pdfbase/security/pdfEncrypt.h"

using namespace PDF_Base;

// The input is used twice: as the encryption dictionary of a document that is opened with the password
// "user", and as encrypted content of this document.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    const std::string text(reinterpret_cast<const char*>(data), size);
    PDFDictionary encrypt;
    encrypt.setContent(text.data(), static_cast<long>(text.size()));
    PDFEncrypt security;
    security.setOpenPwd(reinterpret_cast<const unsigned char*>("user"), 4);
    security.initParams("identifier");
    security.setDictionary(&encrypt);
    security.calPassWordState();
    security.calcPKIKeyState();
    const IndirectObj object(7, 0);
    security.decrypt(object, text);
    security.decrypt(object, text, &encrypt);
    for (const B_EncryptType method : {ENCRYPT_NONE, ENCRYPT_RC4, ENCRYPT_AES}) {
        decryptContent(method, text.substr(0, 16), text);
    }
    return 0;
}
