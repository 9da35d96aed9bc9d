/*
 * Opens a PDF from a string through the form editor and wraps the steps that the signing tests
 * share. A field is created with newField(), prepared with beginSignature(), and signed with
 * sign(), which writes the document first and then fills in the signature. The result is a string
 * again, which can be opened as a new OpenForm or passed to checkedSignatures() for the verdict of
 * pdfsig.
 */
#include "openForm.h"

#include <stdexcept>

#include "support/runTool.h"
#include "support/temporaryFolder.h"

using namespace PDF_Acroform;
using namespace PDF_Base;

// The editor works on the members source and state, so both must be declared before edit. If state
// came later, its initializer would overwrite the result of opening the file.
OpenForm::OpenForm(const std::string& file, const std::string& password)
    : source(file),
      edit(std::make_unique<CPDFAcroformEdit>(
          source, state, password.empty() ? nullptr : reinterpret_cast<const unsigned char*>(password.data()),
          static_cast<unsigned>(password.size()))) {}

OpenForm::OpenForm(const std::string& file, const TestIdentity& recipient)
    : source(file),
      edit(std::make_unique<CPDFAcroformEdit>(source, state, recipient.keyHandle(),
                                              recipient.certificateHandle())) {}

// The function is const because only the pointer to the editor is constant, not the document. The
// name and the rectangle, 100 points wide and 40 high, are set before the field is added to the
// form.
CSigField& OpenForm::newField(const char16_t* name, int page) const {
    auto* const created = dynamic_cast<CSigField*>(edit->createNewAcroform(FIELD_SIGNATURE, page));
    if (!created) {
        throw std::runtime_error("no field");
    }
    created->setRectangle({10, 110, 20, 60}, true);
    created->setFflag(4);
    created->setTcontents(PDFString(std::u16string_view(name)));
    edit->addTAcroform(created->getacroform());
    return *created;
}

CSigField& OpenForm::field(const char16_t* name) const {
    CSigField* const found = edit->findSignature(icu::UnicodeString(name));
    if (!found) {
        throw std::runtime_error("field not found");
    }
    return *found;
}

std::string OpenForm::names() const {
    std::string names;
    // The editor itself remembers the position of the search, so the loop must not start another
    // search. Each UTF-16 unit is cut to one char, so only ASCII names come out unchanged.
    for (CBaseField* field = edit->findFirstAcroform(0); field; field = edit->findNextAcroform()) {
        PDFString name;
        field->getTcontents(name);
        const std::u16string text = name.text();
        names += (names.empty() ? "" : " ") + std::string(text.begin(), text.end());
    }
    return names;
}

std::string OpenForm::save(bool incremental) const {
    std::ostringstream output;
    edit->PDFAcroformOutput(output, incremental);
    return output.str();
}

// The position of the signature refers to the file just written, so it is asked for after the
// output. The stream must be readable and writable, because the signature is put into bytes that
// are already there.
std::string OpenForm::sign(CSigField& field, bool incremental, const TestIdentity& signer) const {
    std::stringstream file;
    edit->PDFAcroformOutput(file, incremental);
    edit->PDFSignatureOutput(file, edit->getSignaturePos(field.getSigIndObj()), signer.keyHandle(),
                             signer.certificateHandle(), nullptr, nullptr, 0, 1);
    return file.str();
}

// Only the certificate is used here. The private key comes with sign(), so both calls need the
// same signer.
void beginSignature(CSigField& field, const TestIdentity& signer) {
    field.setSigKey(signer.certificateHandle(), "<</App<</Name/QuillMark>>>>", "/Sig", "/Adobe.PPKLite",
                    "/adbe.pkcs7.detached");
    field.setMCreateDate({2026, 3, 31, 9, 5, 0, '+', 9, 0});
}

std::string checkedSignatures(const std::string& file, const std::string& password) {
    const TemporaryFolder folder;
    writeFile(folder.file("signed.pdf"), file);
    // With -nocert, pdfsig doesn't validate the certificates, so the test certificates need no
    // trusted root.
    std::vector<std::string> arguments = {"pdfsig", "-nocert", folder.file("signed.pdf")};
    if (!password.empty()) {
        // The password option goes in front of the last argument, which is the file.
        arguments.insert(arguments.end() - 1, {"-upw", password});
    }
    const ToolResult result = runTool(arguments);
    std::string signatures;
    std::istringstream lines(result.output);
    for (std::string line; std::getline(lines, line);) {
        // The value starts behind the first ": " of a line. It is only used for lines with one of
        // the labels below. The field name starts a new entry, and the lines that follow it add to
        // this entry.
        const std::size_t value = line.find(": ") + 2;
        if (line.find("Field Name:") != std::string::npos) {
            signatures += (signatures.empty() ? "" : "\n") + line.substr(value);
        } else if (line.find("Total document signed") != std::string::npos) {
            signatures += ", whole file";
        } else if (line.find("Signature Validation:") != std::string::npos) {
            signatures += ": " + (line.substr(value) == "Signature is Valid." ? "valid" : line.substr(value));
        }
    }
    return signatures;
}
