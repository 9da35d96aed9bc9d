#pragma once

#include <functional>
#include <memory>
#include <string>

#include "pdfbase/document/document.h"
#include "pdfcommon/documentInformation.h"
#include "pdfcommon/sourceSummary.h"

namespace PLEXO_ENCRYPT {

// An opened source and what was found in it, before any setting for an output changes the document.
struct CSourFile {
    PDF_Base::PDFDocument document;
    bool needsPassword = false;  // the one given is wrong, and nothing below is known but the state
    PdfCommon::PassWordTypeOU passwordState = PdfCommon::PASSWORD_NOT_TESTED;
    PdfCommon::SFileInfo summary;
    PdfCommon::EncryptOptionTD security;
    PdfCommon::PdfInfoDic information;
    std::string uriText;  // what GetUriEntry() handed out
};

using SourceLoader = std::function<int(PDF_Base::PDFDocument&)>;

// Null when `load` doesn't give a document; `result` gets the B_LoadResult.
std::shared_ptr<CSourFile> openSource(const SourceLoader& load, int* result = nullptr);

// For a stream or a path. A null password opens without one.
template <typename Input>
SourceLoader loadFrom(Input& input, const unsigned char* password, unsigned length) {
    return [&input, password, length](PDF_Base::PDFDocument& document) {
        return password ? document.load(input, password, length) : document.load(input);
    };
}

// For a document that is encrypted for certificates.
template <typename Input>
SourceLoader loadFrom(Input& input, CryptoHandle privateKey, CryptoHandle certificate) {
    return [&input, privateKey, certificate](PDF_Base::PDFDocument& document) {
        return document.load(input, privateKey, certificate);
    };
}

// Fills the records above.
void describe(CSourFile& source);

}  // namespace PLEXO_ENCRYPT
