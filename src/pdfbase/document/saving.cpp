// A save first completes the document (fonts, pages, form), then decides what belongs to this output alone
// (settings, information, identifiers, security), and then writes. Whatever makes it impossible throws before
// the first byte.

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

using PdfCommon::PdfVersion;

namespace {

// "%PDF-1.4" out of a text that contains "PDF-1.4". The source's own version may be one that we cannot ask
// for.
std::string versionIn(const std::string& text, const SourceState& source) {
    if (text == source.headerVersion) {
        return text;
    }
    const std::size_t at = text.find("PDF-1.");
    if (at == std::string::npos || at + 7 > text.size() || text[at + 6] < '0' || text[at + 6] > '9') {
        throw Failure(Failure::WRITING, "There is no such version", text);
    }
    return "%" + text.substr(at, 7);
}

// The first version in which viewers know these settings.
PdfVersion versionFor(const PdfCommon::ViewRequest& view) {
    if (view.pageMode == PdfCommon::MODE_USE_ATTACHMENTS) {
        return PdfVersion::V1_6;
    }
    return view.pageMode == PdfCommon::MODE_USE_OC || view.pageLayout >= PdfCommon::LAYOUT_TWO_PAGE_LEFT
               ? PdfVersion::V1_5
               : PdfVersion::UNKNOWN;
}

}  // namespace

void PDFDocImpl::save(const char* path, const OutputRequest& request) {
    if (!path) {
        return;
    }
    quillmark::FileReplacement file(path);
    if (!file.isOpen()) {
        throw Failure(Failure::WRITING, "The file can't be made", path);
    }
    save(file.stream(), request);
    if (!file.commit()) {
        throw Failure(Failure::WRITING, "The file can't be written", path);
    }
}

void PDFDocImpl::save(std::ostream& stream, const OutputRequest& wanted) {
    const bool isOwnSource = getIstream() && getIstream()->rdbuf() == stream.rdbuf();
    if (source.loadResult != LOAD_DONE) {
        throw Failure(Failure::WRITING, "The document wasn't opened");
    }
    if (!stream || isOwnSource) {
        throw Failure(Failure::WRITING, isOwnSource ? "A document can't be written over its own source"
                                                    : "The output can't be written");
    }
    OutputRequest request = wanted;
    request.isUpdate = wanted.isUpdate && source.reader;
    if (!output.destVersion.empty()) {
        versionIn(output.destVersion, source);
    }
    request.protection = wanted.protection ? wanted.protection : security.request();
    if (request.isUpdate) {
        checkUpdate(request);
    }

    prepareFonts();
    if (!getCatalog()) {
        makeCatalog();
    }
    needIdentity();
    preparePages(*this);
    if (output.checkAnnotation) {
        PDFCheck::initPagesAnnotation(*owner);
        PDFCheck::removeInvalidAnnotation_Link(*owner);
    }
    prepareOutline(request.isUpdate);
    prepareSignatureForm();
    SavePlan plan;
    planSave(plan, request);
    for (const IndirectObj& erased : outline.erasedItems) {
        plan.replacements.emplace(erased, nullptr);
    }
    for (const IndirectObj& deleted : objectsOfDeletedPages()) {
        plan.replacements.emplace(deleted, nullptr);
    }
    if (request.isUpdate) {
        writeUpdate(stream, *this, plan);
    } else {
        writeFile(stream, *this, plan, request.arrangement.get());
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
void PDFDocImpl::checkUpdate(const OutputRequest& request) const {
    const bool isPossible = !request.protection || request.protection->isPlain() != source.encrypted;
    const bool hasForeignPages = std::any_of(pages.pageList.begin(), pages.pageList.end(),
                                             [this](const auto& page) { return page->getOwner() != owner; });
    if (!isPossible || hasForeignPages) {
        throw Failure(Failure::WRITING,
                      "An update can't change the protection, or add pages of other documents");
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
    if (view.pageLayout) {
        setPDFPageLayout(*view.pageLayout);
    }
    if (view.viewPreference) {
        setViewPreference(*view.viewPreference);
    }
    if (view.pageMode) {
        setPDFPageMode(*view.pageMode);
    }
}

// A document without an identifier gets one, which all its outputs have.
void PDFDocImpl::needIdentity() {
    PDFDictionary& information = needFileInfo();
    if (source.fileId1.empty()) {
        std::string date;
        security.calcFileID(source.fileId1, date);
        if (!information.getValueOf("/CreationDate")) {
            information.setValue("/CreationDate", date.c_str(), false);
        }
    }
}

// Unknown for a new document of which nobody said anything.
PdfVersion PDFDocImpl::outputVersion(const OutputRequest& request) {
    const PdfVersion own = versionOf(getVersion());
    const PdfVersion wish = output.destVersion.empty() ? own : versionOf(output.destVersion);
    const PdfVersion asked = std::max(request.version, versionFor(request.view));
    return asked == PdfVersion::UNKNOWN ? wish : std::max({asked, wish, own});
}

void PDFDocImpl::planSave(SavePlan& plan, const OutputRequest& request) {
    plan.trailer = source.trailer->clone(true).get();
    plan.version = source.headerVersion;
    plan.preamble = request.preamble.empty() ? source.preamble : request.preamble;
    plan.copier = std::make_unique<ObjectCopier>(*this, plan);
    pruneThreads(*this, plan);
    mergeSources(*this, plan);
    plan.nextNumber = source.nextObjectNumber;
    branchPages(*this, plan);

    PlannedChanges changes(*this, plan);
    putViewSettings(changes, request.view);
    const std::string version = headerOf(outputVersion(request));
    if (request.isUpdate && version > getVersion()) {
        // The header of the source stays, so the catalog tells a higher version.
        changes.catalog().put("/Version", new PDFName("/" + version.substr(5)));
    }
    plan.version = std::max(plan.version, version);
    PDFDictionary& information = planInformation(plan, request);
    planSecurity(plan, request);
    putIdentifiers(plan, information);
}

PDFDictionary& PDFDocImpl::planInformation(SavePlan& plan, const OutputRequest& request) {
    PlannedChanges changes(*this, plan);
    PDFDictionary* const information = changes.entry(*plan.trailer, "/Info");
    if (request.information) {
        const auto adjusted = std::make_unique<InfoDic>(*request.information);
        for (B_DateDic* const date : {&adjusted->creationDate, &adjusted->modDate}) {
            const bool isEmpty = date->year == 0 && date->month == 0 && date->day == 0 && date->hour == 0 &&
                                 date->minute == 0 && date->second == 0;
            if (isEmpty) {
                *date = B_DateDic();
            }
        }
        putInformation(*information, *adjusted);
    }
    return *information;
}

void PDFDocImpl::planSecurity(SavePlan& plan, const OutputRequest& request) {
    plan.keepsSourceSecurity = request.isUpdate || !request.protection;
    if (plan.keepsSourceSecurity) {
        static_cast<ContentSecurity&>(plan.security) = security.source();
    }
    const PDFSmartPtr<PDFObject> sourceEncrypt(source.trailer->getValueOf("/Encrypt"));
    const auto* const reference = objectAs<PDFIndirect>(sourceEncrypt.get());
    if (!plan.keepsSourceSecurity) {
        plan.trailer->remove("/Encrypt");
        if (reference) {
            plan.replacements[reference->getReference()] = nullptr;
        }
        if (!request.protection->isPlain()) {
            protectOutput(plan, request);
        }
    } else if (auto* const encrypt = followed<PDFDictionary>(sourceEncrypt.get());
               encrypt && !(output.encryptStrings.empty() && output.encryptArrays.empty() &&
                            request.encryptEntries.empty())) {
        const PDFSmartPtr<PDFDictionary> copy(encrypt->clone(true).get());
        putEncryptEntries(*copy, request);
        if (reference) {
            plan.replacements[reference->getReference()] = copy;
        } else {
            plan.trailer->put("/Encrypt", copy.get());
        }
    }
}

void PDFDocImpl::putEncryptEntries(PDFDictionary& encrypt, const OutputRequest& request) const {
    for (const auto& [name, text] : output.encryptStrings) {
        encrypt.put(name, new PDFString(std::string_view(text)));
    }
    for (const auto& [name, value] : output.encryptArrays) {
        encrypt.put(name, value ? value->clone(true) : value);
    }
    for (const auto& [name, values] : request.encryptEntries) {
        const auto array = makeObject<PDFObjectArray>();
        for (const std::string& value : values) {
            storeIn(*array, new PDFString(std::string_view(value)));
        }
        encrypt.put(name, values.size() == 1 ? array->elements.front() : PDFSmartPtr<PDFObject>(array.get()));
    }
}

void PDFDocImpl::protectOutput(SavePlan& plan, const OutputRequest& request) {
    const PdfVersion version = std::max(outputVersion(request), PdfVersion::V1_3);
    PdfCommon::Protection protection = *request.protection;
    if (version >= PdfVersion::V1_6) {
        protection.method = PdfCommon::METHOD_AES;
    }
    const auto encrypt = makeObject<PDFDictionary>();
    const IndirectObj number(plan.nextNumber++, 0);
    plan.security =
        makeSecurity(protection, version >= PdfVersion::V1_4 ? 3 : 2, source.fileId1, number, *encrypt);
    putEncryptEntries(*encrypt, request);
    plan.replacements[number] = encrypt;
    plan.trailer->put("/Encrypt", new PDFIndirect(number.number, 0, nullptr));

    const PdfVersion lowest = protection.method == PdfCommon::METHOD_AES ? PdfVersion::V1_6
                              : protection.recipients                    ? PdfVersion::V1_5
                                                      : std::min(version, PdfVersion::V1_4);
    plan.version = std::max<std::string>(plan.version, headerOf(lowest));
}

void PDFDocImpl::putIdentifiers(SavePlan& plan, PDFDictionary& information) {
    std::string date, now;
    security.calcFileID(now, date);
    information.setValue("/ModDate", date.c_str(), false);
    putArchiveDate(plan, date);

    // The first identifier is a part of the source's key.
    const bool isKeyPart = source.encrypted && plan.keepsSourceSecurity;
    const std::string& first = isKeyPart ? plan.security.identifier : source.fileId1;
    const auto identifiers = makeObject<PDFObjectArray>();
    for (const std::string& bytes : {first, now}) {
        const auto identifier = makeObject<PDFString>(std::string_view(bytes));
        identifier->putStringType(true);
        identifier->setWirteNotToBigEndian(true);
        appendTo(*identifiers, identifier.get());
    }
    plan.trailer->put("/ID", identifiers.get());
}

}  // namespace PDF_Base
