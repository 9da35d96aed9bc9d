#include "pdfbase/annotations/fileNames.h"

#include <algorithm>

#include "pdfbase/object/entries.h"
#include "platform/textEncoding.h"

namespace PDF_Base {

namespace {

struct FileForm {
    const char* key;
    OLFileSpecTD::Form form;
    std::string OLFileSpecTD::*name;
};
constexpr FileForm fileForms[] = {{"/F", OLFileSpecTD::FILE_NAME, &OLFileSpecTD::fileName},
                                  {"/Mac", OLFileSpecTD::MAC_NAME, &OLFileSpecTD::macName},
                                  {"/DOS", OLFileSpecTD::DOS_NAME, &OLFileSpecTD::dosName},
                                  {"/Unix", OLFileSpecTD::UNIX_NAME, &OLFileSpecTD::unixName}};

bool isAscii(std::string_view text) {
    return std::all_of(text.begin(), text.end(), [](char c) { return static_cast<unsigned char>(c) < 0x80; });
}

std::string nameIn(PDFDictionary& specification, const char* key, PDFDocument* document) {
    const auto* const string = entry<PDFString>(&specification, key, document);
    return string ? narrowText(*string) : std::string();
}

std::string given(const OLFileSpecTD& names, const FileForm& form) {
    return (names.mask & form.form) ? names.*form.name : std::string();
}

}  // namespace

std::string narrowText(const PDFString& string) {
    if (string.isPDFDocEncoding()) {
        return std::string(string.bytes());
    }
    return quillmark::encodeText(string.text(), quillmark::narrowEncoding()).value_or(std::string());
}

PDFSmartPtr<PDFString> textString(const std::string& narrow) {
    const auto text = isAscii(narrow) ? std::nullopt
                                      : quillmark::decodeText(narrow, quillmark::narrowEncoding(),
                                                              quillmark::Unmappable::refuse);
    return text ? textForFile(*text) : makeObject<PDFString>(std::string_view(narrow));
}

bool readFileNames(PDFObject* specification, PDFDocument* document, OLFileSpecTD& names) {
    if (const auto* const name = objectAs<PDFString>(specification)) {
        names.fileName = narrowText(*name);
    } else if (auto* const dictionary = objectAs<PDFDictionary>(specification)) {
        for (const FileForm& form : fileForms) {
            names.*form.name = nameIn(*dictionary, form.key, document);
        }
        // /UF is the name that newer programs write, and prefer.
        if (const std::string newer = nameIn(*dictionary, "/UF", document); !newer.empty()) {
            names.fileName = newer;
        }
    } else {
        return false;
    }
    for (const FileForm& form : fileForms) {
        names.mask |= (names.*form.name).empty() ? 0U : form.form;
    }
    return true;
}

void writeFileNames(PDFDictionary& specification, const OLFileSpecTD& names, const OLFileSpecTD& before) {
    for (const FileForm& form : fileForms) {
        const std::string name = given(names, form);
        if (name == given(before, form)) {
            continue;
        }
        const PDFSmartPtr<PDFString> string = name.empty() ? nullptr : textString(name);
        specification.put(form.key, string.get());
        if (form.form == OLFileSpecTD::FILE_NAME && (specification.getValueOf("/UF") || !isAscii(name))) {
            specification.put("/UF", string ? string->clone(true).get() : nullptr);
        }
    }
}

}  // namespace PDF_Base
