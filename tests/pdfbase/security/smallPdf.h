#pragma once

#include <map>
#include <string>

#include "pdfbase/object/dictionary.h"
#include "pdfbase/object/stream.h"
#include "pdfbase/security/pdfEncrypt.h"

// A PDF file as its numbered objects, just enough of it to try the security of a document on files of other
// programs: strings and streams are as stored, and object streams and references inside /Encrypt aren't
// known.
struct SmallPdf {
    std::map<unsigned, PDF_Base::PDFSmartPtr<PDF_Base::PDFObject>> objects;
    PDF_Base::PDFSmartPtr<PDF_Base::PDFDictionary> trailer;

    static SmallPdf parse(const std::string& bytes);
    PDF_Base::PDFDictionary* dictionary(unsigned number) const;
    // The object that the trailer names under the key, or the value itself.
    PDF_Base::PDFDictionary* fromTrailer(const char* key) const;

    // Hands the file's security to the handler, as a reader of documents does.
    void open(PDF_Base::PDFEncrypt& security) const;
    // The file with every string and stream decrypted. Throws when one can't be a content of this document.
    SmallPdf decrypted(const PDF_Base::PDFEncrypt& security) const;
    // The file with the security that the handler was asked for, as a writer of documents makes it.
    std::string write(PDF_Base::PDFEncrypt& security, int version = 4) const;
};

// One page with its contents, a title, XMP metadata and an attachment with a crypt filter of its own.
std::string samplePdf();
inline const std::string sampleTitle = "A title (with brackets)";
inline const std::string sampleContents = "0.5 g 10 10 50 50 re f";
inline const std::string sampleMetadata = "<x:xmpmeta xmlns:x='adobe:ns:meta/'>plain words</x:xmpmeta>";

// Checks what a reader of the sample gets to see, after it was protected with this security.
void expectReadable(const SmallPdf& stored, const PDF_Base::PDFEncrypt& security);
