// Protects a document, opens the result, and prints what its first page draws: protect IN.pdf OUT.pdf
#include <cstdlib>
#include <fstream>
#include <iostream>

#include "pdfbase/codecs/filterChain.h"
#include "pdfbase/copy/fileKey.h"
#include "pdfbase/document/document.h"
#include "pdfbase/io/memoryStream.h"
#include "pdfbase/object/stream.h"
#include "pdfbase/page/page.h"
#include "pdfbase/security/passwordBytes.h"
#include "pdfbase/security/pdfEncrypt.h"

using namespace PDF_Base;

int main(int, char** words) {
    const std::string typed = "Grüße";
    PDFMemStream output;
    PDFDocument document;
    if (document.load(words[1]) != LOAD_DONE) {
        return 1;
    }
    PDFEncrypt& encryption = *document.getEncrypt();
#include "passwordExample.h"  // from docs/libraries.md
    encryption.setEncryptMode(ENCRYPT_AES);
    encryption.setKeyLength(128);
    document.save(output, false);
    output.seekg(0);
    std::ofstream(words[2], std::ios::binary) << output.rdbuf();

    PDFDocument secured;
    const auto* const password = reinterpret_cast<const unsigned char*>(typed.data());
    if (secured.load(words[2], password, static_cast<unsigned>(typed.size())) != LOAD_DONE) {
        return 1;
    }
    CFileKey key;
    secured.getPDFFile(key);
    auto* const contents = objectAs<PDFStream>(secured.getPage(1)->getContents());
    PDFFilter filters;
    filters.read(contents->getParam());
    std::vector<std::uint8_t> drawn;
    if (filters.decode(contents->bytes(), drawn) != FILTER_SUCCESS || key.filePages != 1) {
        return 1;
    }
    std::cout << std::string(drawn.begin(), drawn.end());
}
