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

// /UF, the name that newer programs write, and prefer. It is a text, but some programs write UTF-8 without
// the mark that belongs to it. Other texts hardly ever look like that.
std::string newerNameIn(PDFDictionary& specification, PDFDocument* document) {
    const auto* const string = entry<PDFString>(&specification, "/UF", document);
    if (!string) {
        return {};
    }
    const auto unmarked = string->isPDFDocEncoding()
                              ? quillmark::decodeText(string->bytes(), "UTF-8", quillmark::Unmappable::refuse)
                              : std::nullopt;
    return quillmark::encodeText(unmarked.value_or(string->text()), quillmark::narrowEncoding())
        .value_or(std::string());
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

std::string nameInFolder(const std::string& path) {
    std::string encoding = quillmark::narrowEncoding();
    auto text = quillmark::decodeText(path, encoding, quillmark::Unmappable::refuse);
    if (!text) {
        encoding = "ISO-8859-1";  // of malformed text, each byte counts as a character
        text = quillmark::decodeText(path, encoding);
    }
    std::u16string_view name = *text;
    name = name.substr(0, name.find(u'\0'));
    name.remove_prefix(name.find_last_of(u"\\/") + 1);
    const bool hasDrive = name.size() > 1 && name[1] == u':' &&
                          ((name[0] >= u'A' && name[0] <= u'Z') || (name[0] >= u'a' && name[0] <= u'z'));
    name.remove_prefix(hasDrive ? 2 : 0);
    if (name == u"." || name == u"..") {
        return {};
    }
    return name.size() == text->size() ? path : quillmark::encodeText(name, encoding).value();
}

bool readFileNames(PDFObject* specification, PDFDocument* document, OLFileSpecTD& names) {
    if (const auto* const name = objectAs<PDFString>(specification)) {
        names.fileName = narrowText(*name);
    } else if (auto* const dictionary = objectAs<PDFDictionary>(specification)) {
        for (const FileForm& form : fileForms) {
            names.*form.name = nameIn(*dictionary, form.key, document);
        }
        if (const std::string newer = newerNameIn(*dictionary, document); !newer.empty()) {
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
