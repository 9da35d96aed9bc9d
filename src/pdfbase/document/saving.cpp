// A save first completes the document (fonts, catalog, form, /Info), then decides what belongs to this output
// alone (trailer, identifiers, security), and then writes. Whatever makes it impossible throws before the
// first byte.

#include <algorithm>
#include <set>

#include "pdfbase/annotations/linkCheck.h"
#include "pdfbase/copy/merging.h"
#include "pdfbase/copy/objectCopier.h"
#include "pdfbase/document/documentState.h"
#include "pdfbase/fonts/font.h"
#include "pdfbase/io/fileWriter.h"
#include "pdfbase/io/reader.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/failure.h"
#include "platform/fileReplacement.h"

namespace PDF_Base {

namespace {

// "%PDF-1.4" out of a text that contains "PDF-1.4". The source's own version may be one that we cannot ask
// for.
std::string versionIn(const std::string& text, const SourceState& source) {
    if (text == source.headerVersion) {
        return text;
    }
    const std::size_t at = text.find("PDF-1.");
    if (at == std::string::npos || at + 7 > text.size() || text[at + 6] < '0' || text[at + 6] > '9') {
        throw Failure(Failure::WRITING, "Wrong version.");
    }
    return "%" + text.substr(at, 7);
}

}  // namespace

void PDFDocImpl::save(const char* path, bool incremental, FileArrangement* arrangement) {
    if (!path) {
        return;
    }
    quillmark::FileReplacement file(path);
    if (!file.isOpen()) {
        throw Failure(Failure::WRITING, "can not write!");
    }
    save(file.stream(), incremental, arrangement);
    if (!file.commit()) {
        throw Failure(Failure::WRITING, "wrong write!");
    }
}

void PDFDocImpl::save(std::ostream& stream, bool incremental, FileArrangement* arrangement) {
    const bool isOwnSource = getIstream() && getIstream()->rdbuf() == stream.rdbuf();
    if (source.loadResult != LOAD_DONE || !stream || isOwnSource) {
        throw Failure(Failure::WRITING, "can not write!");
    }
    incremental = incremental && source.reader;
    if (!output.destVersion.empty()) {
        versionIn(output.destVersion, source);
    }
    if (incremental) {
        checkUpdate();
    }

    prepareFonts();
    if (!getCatalog()) {
        makeCatalog();
    }
    preparePages(*this);
    completeViewSettings(*getCatalog());
    if (output.checkAnnotation) {
        PDFCheck::initPagesAnnotation(*owner);
        PDFCheck::removeInvalidAnnotation_Link(*owner);
    }
    prepareOutline(incremental);
    prepareSignatureForm();
    if (incremental) {
        raiseVersion();
    }
    SavePlan plan;
    planSave(plan, incremental);
    for (const IndirectObj& erased : outline.erasedItems) {
        plan.replacements.emplace(erased, nullptr);
    }
    for (const IndirectObj& deleted : objectsOfDeletedPages()) {
        plan.replacements.emplace(deleted, nullptr);
    }
    if (incremental) {
        writeUpdate(stream, *this, plan);
    } else {
        writeFile(stream, *this, plan, arrangement);
    }
}

// Also those of the documents that pages and objects come from.
void PDFDocImpl::prepareFonts() const {
    std::set<const PDFDocImpl*> documents = {this};
    for (const auto& page : pages.pageList) {
        documents.insert(page->getOwner()->getDocImpl());
    }
    for (const PDFCommObject& copy : merge.putCopyList) {
        documents.insert(copy.getOwner()->getDocImpl());
    }
    for (const PDFDocImpl* const document : documents) {
        for (const auto& [key, font] : document->output.fonts) {
            font->prepareFont();
        }
    }
}

// An update shares the security of the bytes before it.
void PDFDocImpl::checkUpdate() const {
    const bool isPossible = source.encrypted ? !security.wantsPlainOutput()
                                             : !security.wantsEncryption() || security.wantsPlainOutput();
    const bool hasForeignPages = std::any_of(pages.pageList.begin(), pages.pageList.end(),
                                             [this](const auto& page) { return page->getOwner() != owner; });
    if (!isPossible || hasForeignPages) {
        throw Failure(Failure::WRITING, "can not write!");
    }
}

void PDFDocImpl::makeCatalog() {
    if (source.headerVersion.empty()) {
        source.headerVersion = "%PDF-1.3";
    }
    const auto pageTree = makeObject<PDFDictionary>("/Pages");
    pageTree->setValue("/Count", 0);
    pageTree->put("/Kids", new PDFObjectArray);
    const auto form = makeObject<PDFDictionary>();
    form->put("/Fields", new PDFObjectArray);
    const auto catalog = makeObject<PDFDictionary>("/Catalog");
    catalog->put("/Pages", addObject(pageTree.get()).get());
    catalog->put("/AcroForm", addObject(form.get()).get());
    source.trailer->store("/Root", addObject(catalog.get()).get());

    // What was set while there was no catalog.
    if (view.pageLayoutSet) {
        setPDFPageLayout(view.pageLayout);
    }
    if (view.viewPreferenceSet) {
        setViewPreference(view.viewPreference);
    }
    if (view.pageModeSet) {
        setPDFPageMode(view.pageMode);
    }
}

// The header of the source stays, so the catalog tells a higher version.
void PDFDocImpl::raiseVersion() {
    if (output.destVersion.empty()) {
        return;
    }
    const std::string wanted = versionIn(output.destVersion, source);
    if (wanted > getVersion()) {
        getCatalog()->put("/Version", new PDFName("/" + wanted.substr(5)));
    }
}

void PDFDocImpl::planSave(SavePlan& plan, bool incremental) {
    PDFDictionary& information = needFileInfo();
    plan.trailer = source.trailer->clone(true).get();
    plan.version = source.headerVersion;
    plan.copier = std::make_unique<ObjectCopier>(*this, plan);
    pruneThreads(*this, plan);
    mergeSources(*this, plan);
    plan.nextNumber = source.nextObjectNumber;
    security.keepSourceSecurity();
    if (!incremental && security.wantsPlainOutput()) {
        plan.keepsSourceSecurity = false;
    } else if (!incremental && security.wantsEncryption()) {
        plan.keepsSourceSecurity = false;
    }

    const PDFSmartPtr<PDFObject> sourceEncrypt(source.trailer->getValueOf("/Encrypt"));
    const auto* const reference = objectAs<PDFIndirect>(sourceEncrypt.get());
    if (!plan.keepsSourceSecurity) {
        plan.trailer->remove("/Encrypt");
        if (reference) {
            plan.replacements[reference->getReference()] = nullptr;
        }
        if (!security.wantsPlainOutput()) {
            protectOutput(plan, information);
        }
    } else if (auto* const encrypt = followed<PDFDictionary>(sourceEncrypt.get());
               encrypt && !(output.encryptStrings.empty() && output.encryptArrays.empty())) {
        const PDFSmartPtr<PDFDictionary> copy(encrypt->clone(true).get());
        putEncryptEntries(*copy);
        if (reference) {
            plan.replacements[reference->getReference()] = copy;
        } else {
            plan.trailer->put("/Encrypt", copy.get());
        }
    }
    if (!output.destVersion.empty()) {
        plan.version = std::max(plan.version, versionIn(output.destVersion, source));
    }
    putIdentifiers(plan, information);
}

void PDFDocImpl::putEncryptEntries(PDFDictionary& encrypt) const {
    for (const auto& [name, text] : output.encryptStrings) {
        encrypt.put(name, new PDFString(std::string_view(text)));
    }
    for (const auto& [name, value] : output.encryptArrays) {
        encrypt.put(name, value ? value->clone(true) : value);
    }
}

void PDFDocImpl::protectOutput(SavePlan& plan, PDFDictionary& information) {
    security.calcFileID(source.fileId1, information);
    source.fileId1 = security.fileIdentifier();

    int version = owner->CheckDestFilePDFVersion();
    if (version == 0) {
        version = 103;
        plan.version = "%PDF-1.3";
    }
    if (version >= 106) {
        security.setEncryptMode(ENCRYPT_AES);
    }
    if (security.getFilterType() == FILTER_STANDARD) {
        security.setRevision(version >= 104 ? 3 : 2);
    }
    const auto encrypt = makeObject<PDFDictionary>();
    const unsigned number = plan.nextNumber++;
    security.setValue(number, 0);
    security.doEncryption(*encrypt);
    putEncryptEntries(*encrypt);
    plan.replacements[IndirectObj(number, 0)] = encrypt;
    plan.trailer->put("/Encrypt", new PDFIndirect(number, 0, nullptr));

    if (security.getDestEncryptMode() == ENCRYPT_AES) {
        plan.version = std::max<std::string>(plan.version, "%PDF-1.6");
    } else if (security.getRivision() >= 3) {
        plan.version =
            std::max<std::string>(plan.version, security.getRivision() == 3 ? "%PDF-1.4" : "%PDF-1.5");
    }
}

void PDFDocImpl::putIdentifiers(SavePlan& plan, PDFDictionary& information) {
    std::string date;
    if (source.fileId1.empty()) {
        security.calcFileID(source.fileId1, date);
        if (!information.getValueOf("/CreationDate")) {
            information.setValue("/CreationDate", date.c_str(), false);
        }
    }
    security.calcFileID(source.fileId2, date);
    information.setValue("/ModDate", date.c_str(), false);

    // The first one is a part of the source's key.
    const bool isKeyPart = source.encrypted && plan.keepsSourceSecurity;
    const auto identifiers = makeObject<PDFObjectArray>();
    for (const std::string& bytes :
         {isKeyPart ? security.fileIdentifier() : source.fileId1, source.fileId2}) {
        const auto identifier = makeObject<PDFString>(std::string_view(bytes));
        identifier->putStringType(true);
        identifier->setWirteNotToBigEndian(true);
        appendTo(*identifiers, identifier.get());
    }
    plan.trailer->put("/ID", identifiers.get());
}

}  // namespace PDF_Base
