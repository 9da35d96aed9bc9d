#pragma once

#include <map>
#include <string>

#include "pdfbase/object/dictionary.h"
#include "pdfbase/object/stream.h"
#include "pdfbase/security/pdfEncrypt.h"

// A PDF file as a list of its numbered objects, for tests of encryption. parse() leaves strings and streams
// encrypted. Object streams, and references inside /Encrypt, aren't supported.
struct SmallPdf {
    std::map<unsigned, PDF_Base::PDFSmartPtr<PDF_Base::PDFObject>> objects;
    PDF_Base::PDFSmartPtr<PDF_Base::PDFDictionary> trailer;

    static SmallPdf parse(const std::string& bytes);
    PDF_Base::PDFDictionary* dictionary(unsigned number) const;
    // Returns the dictionary that the trailer has under this key, directly or by a reference.
    PDF_Base::PDFDictionary* fromTrailer(const char* key) const;

    // Gives `security` the file's /Encrypt and /ID, as the library does when it opens a document.
    void open(PDF_Base::PDFEncrypt& security) const;
    // Returns the file with every string and stream decrypted. Throws when one of them can't be decrypted.
    SmallPdf decrypted(const PDF_Base::PDFEncrypt& security) const;
    // Returns the bytes of the file, encrypted as `security` says.
    std::string write(PDF_Base::PDFEncrypt& security, int version = 4) const;
};

// A PDF file with one page, a title and XMP metadata.
std::string samplePdf();
inline const std::string sampleTitle = "A title (with brackets)";
inline const std::string sampleContents = "0.5 g 10 10 50 50 re f";
inline const std::string sampleMetadata = "<x:xmpmeta xmlns:x='adobe:ns:meta/'>plain words</x:xmpmeta>";

// Decrypts the file, and checks that it has the title, the page's contents and the metadata of samplePdf().
void expectReadable(const SmallPdf& stored, const PDF_Base::PDFEncrypt& security);
