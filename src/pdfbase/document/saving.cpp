// A save first adds settings of the document to the request. Then it completes the document (fonts, pages,
// bookmarks, form), and decides what belongs to this output alone (view settings, information, identifiers,
// security). Only then it writes, so most failures happen before the first byte is written.

#include <algorithm>
#include <set>

#include "pdfbase/annotations/linkCheck.h"
#include "pdfbase/copy/merging.h"
#include "pdfbase/copy/objectCopier.h"
#include "pdfbase/document/documentState.h"
#include "pdfbase/document/documentVersion.h"
#include "pdfbase/document/wholeOutput.h"
#include "pdfbase/fields/signatureSearch.h"
#include "pdfbase/fonts/font.h"
#include "pdfbase/io/fileWriter.h"
#include "pdfbase/io/heldOutput.h"
#include "pdfbase/io/reader.h"
#include "pdfbase/io/structureReader.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/failure.h"
#include "platform/fileReplacement.h"
#include "platform/silentStream.h"

namespace PDF_Base {

using PdfCommon::PdfVersion;

namespace {

// Returns the first version in which viewers know these settings; UNKNOWN when the version doesn't matter.
PdfVersion versionFor(const PdfCommon::ViewRequest& view) {
    if (view.pageMode == PdfCommon::MODE_USE_ATTACHMENTS) {
        return PdfVersion::V1_6;
    }
    return view.pageMode == PdfCommon::MODE_USE_OC || view.pageLayout >= PdfCommon::LAYOUT_TWO_PAGE_LEFT
               ? PdfVersion::V1_5
               : PdfVersion::UNKNOWN;
}

constexpr const char* informationTexts[] = {"/Title",    "/Author",  "/Subject",
                                            "/Keywords", "/Creator", "/Producer"};

// Returns the document, and those that its pages and other objects come from.
std::set<PDFDocImpl*> involvedDocuments(const PDFDocImpl& document) {
    std::set<PDFDocImpl*> documents = {document.owner->getDocImpl()};
    for (const auto& page : document.pages.pageList) {
        documents.insert(page->getOwner()->getDocImpl());
    }
    for (const PDFCommObject& copy : document.merge.putCopyList) {
        documents.insert(copy.getOwner()->getDocImpl());
    }
    return documents;
}

// Usage rights make some viewers offer more for a document, such as saving a form that was filled in. They
// are signed, and the signature covers the bytes of the source. In a new file it would be wrong, and these
// viewers would warn people.
void leaveOutUsageRights(PDFDocument& document, PlannedChanges& changes, SavePlan& plan) {
    auto* const before = entry<PDFDictionary>(document.getCatalog(), "/Perms", &document);
    if (!before || (!before->getValueOf("/UR") && !before->getValueOf("/UR3"))) {
        return;
    }
    PDFDictionary& permissions = changes.neededEntry(changes.catalog(), "/Perms");
    permissions.remove("/UR");
    permissions.remove("/UR3");
    if (permissions.size() == 0) {
        changes.catalog().remove("/Perms");
    }
    plan.hasLostObjects = true;
}

void putEncryptEntries(PDFDictionary& encrypt, const OutputRequest& request) {
    for (const auto& [name, value] : request.encryptEntries) {
        encrypt.put(name, value ? value->clone(true) : value);
    }
}

// Makes the annotations of each page that an update changes an object of their own, and so the form in the
// catalog. When the cross references are a stream, LibreOffice takes the objects of the last update for
// deleted ones. When it signs next, it writes this back for each page and catalog that it changes, and the
// page is lost. It changes only the annotations and the form where these are objects. In a whole file, only
// the form becomes an object: Poppler doesn't list its signature in another one.
void separateAnnotationsAndForm(PDFDocImpl& document, SavePlan& plan, PlannedChanges& changes,
                                bool isUpdate) {
    std::set<IndirectObj> written;
    for (const auto& [reference, entry] : document.source.xrefEntries) {
        if (hasChanges(entry.object.get())) {
            written.insert(reference);
        }
    }
    for (const auto& [reference, object] : plan.replacements) {
        written.insert(reference);
    }
    for (const IndirectObj& reference : written) {
        const auto planned = plan.replacements.find(reference);
        auto* const holder = objectAs<PDFDictionary>(planned != plan.replacements.end()
                                                         ? planned->second.get()
                                                         : document.parseIndirectObj(reference));
        const char* const key = !holder                                        ? nullptr
                                : isUpdate && holder->isType(PDFName("/Page")) ? "/Annots"
                                : holder->isType(PDFName("/Catalog"))          ? "/AcroForm"
                                                                               : nullptr;
        PDFObject* const value = key ? holder->getValueOf(key) : nullptr;
        if (isPresent(value) && !objectAs<PDFIndirect>(value)) {
            PDFDictionary& changed = *changes.dictionary(reference);
            changed.put(key, new PDFIndirect(plan.add(*changed.getValueOf(key)).number, 0, nullptr));
        }
    }
}

}  // namespace

// In an update with a cross-reference stream, separateAnnotationsAndForm() changes the pages. Programs with
// PDFBox change them back when they sign visibly, and so break the author's certification. But a whole file
// has a row of 20 bytes for each number, used or not, and these rows mustn't take most of it. Nor is anything
// lost that somebody may have signed, such as usage rights.
bool isBetterWhole(PDFDocument& document) {
    constexpr std::int64_t rowLength = 20;
    const SourceState& source = document.getDocImpl()->source;
    return source.reader && source.trailer->isType(PDFName("/XRef")) &&
           2 * rowLength * source.nextObjectNumber <= source.reader->sourceLength() &&
           !mayHoldSignatures(document);
}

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
    if (source.loadResult != LOAD_DONE) {
        throw Failure(Failure::WRITING, "The document wasn't opened");
    }
    for (PDFDocImpl* const document : involvedDocuments(*this)) {
        const std::istream* const input = document->getIstream();
        if (const std::string obstacle = input ? obstacleBetween(*input, stream) : ""; !obstacle.empty()) {
            throw Failure(Failure::WRITING, obstacle);
        }
    }
    if (!stream) {
        throw Failure(Failure::WRITING, "The output can't be written");
    }
    const quillmark::SilentStream silent(stream);
    const OutputRequest request = completed(wanted);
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
    SavePlan plan(*this);
    planSave(plan, request);
    if (!outline.erasedItems.empty()) {
        const std::set<IndirectObj> frame = frameOf(*this, *plan.trailer);
        for (const IndirectObj& erased : outline.erasedItems) {
            if (!frame.contains(erased)) {  // in an odd file, a bookmark may also be a page
                plan.replacements.emplace(erased, nullptr);
            }
        }
    }
    leaveOutDeletedPages(plan, request.isUpdate);
    if (request.isUpdate) {
        writeUpdate(stream, *this, plan);
    } else {
        writeFile(stream, *this, plan, request.arrangement.get());
    }
}

// Returns the request with the settings of the document added. The version stays UNKNOWN when the document
// has none yet and nobody asked for one.
OutputRequest PDFDocImpl::completed(const OutputRequest& wanted) {
    OutputRequest request = wanted;
    request.isUpdate = wanted.isUpdate && source.reader;
    if (!request.protection) {
        request.protection = security.request();
    }
    if (request.preamble.empty()) {
        request.preamble = source.preamble;
    }
    request.encryptEntries = output.encryptEntries;
    request.encryptEntries.insert(request.encryptEntries.end(), wanted.encryptEntries.begin(),
                                  wanted.encryptEntries.end());

    if (output.version == PdfVersion::UNKNOWN) {
        throw Failure(Failure::WRITING, "There is no such version");
    }
    const PdfVersion own = sourceVersion(*owner);
    const PdfVersion asked = std::max(wanted.version, versionFor(wanted.view));
    request.version = outputVersion(*owner);
    if (asked != PdfVersion::UNKNOWN) {
        request.version = std::max({asked, request.version, own});
    }
    return request;
}

// Refuses updates that would add or remove the protection, or add pages of other documents. Requests for
// other passwords have no effect on an update, because the output begins with the source, which needs the old
// passwords.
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

    // Settings that were made while there was no catalog now go into the catalog.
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

// Gives the document an /Info dictionary and an identifier if it lacks them. A document that gets an
// identifier also gets a creation date if it has none.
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

void PDFDocImpl::planSave(SavePlan& plan, const OutputRequest& request) {
    plan.trailer = source.trailer->clone(true).get();
    plan.preamble = request.preamble;
    plan.copier = std::make_unique<ObjectCopier>(*this, plan);
    pruneThreads(*this, plan);
    mergeSources(*this, plan);
    plan.nextNumber = source.nextObjectNumber;
    branchPages(*this, plan);
    keepPageLabels(*this, plan);

    PlannedChanges changes(*this, plan);
    if (!request.isUpdate) {
        leaveOutUsageRights(*owner, changes, plan);
    }
    putViewSettings(changes, request.view);
    if (request.isUpdate && request.version > sourceVersion(*owner)) {
        // An update keeps the header of the source, so a higher version is written into the catalog.
        const std::string header = headerOf(request.version);
        changes.catalog().put("/Version", new PDFName("/" + header.substr(5)));
    }
    // A version below that of the source has no effect. Callers rely on it.
    plan.version = std::max<std::string>(source.headerVersion, headerOf(request.version));
    if (plan.trailer->isType(PDFName("/XRef"))) {
        separateAnnotationsAndForm(*this, plan, changes, request.isUpdate);
    }
    PDFDictionary& information = planInformation(plan, request);
    planSecurity(plan, request);
    const std::string date = putIdentifiers(plan);
    const bool hasNewTexts = request.information || output.hasNewInformation;
    // The metadata of an archive repeat the date of the last change. When a signature covers them, both stay:
    // other programs call the signature invalid when a later update changes the metadata.
    if (hasNewTexts || !request.isUpdate || archivePart() == 0 || signaturesIn(*owner).empty()) {
        information.setValue("/ModDate", date.c_str(), false);
        putMetadata(plan, information, hasNewTexts);
    }
}

PDFDictionary& PDFDocImpl::planInformation(SavePlan& plan, const OutputRequest& request) {
    PlannedChanges changes(*this, plan);
    PDFDictionary* const information = changes.entry(*plan.trailer, "/Info");
    plan.hasLostObjects = plan.hasLostObjects || output.hasNewInformation;
    if (request.information) {
        const auto adjusted = std::make_unique<InfoDic>(*request.information);
        for (B_DateDic* const date : {&adjusted->creationDate, &adjusted->modDate}) {
            const bool isEmpty = date->year == 0 && date->month == 0 && date->day == 0 && date->hour == 0 &&
                                 date->minute == 0 && date->second == 0;
            if (isEmpty) {
                *date = B_DateDic();
            }
        }
        const PDFSmartPtr<PDFDictionary> before(information->clone(true).get());
        putInformation(*information, *adjusted);
        for (const char* const key : informationTexts) {
            const auto text = textOf(before.get(), key, owner).value_or(u"");
            plan.hasLostObjects =
                plan.hasLostObjects || (!text.empty() && text != textOf(information, key, owner));
        }
    }
    if ((request.information || output.hasNewInformation) && archivePart() != 0) {
        for (const char* const key : informationTexts) {
            // The XMP metadata of archive files repeat each text of /Info, but they can't have an empty text.
            if (textOf(information, key, owner) == u"") {
                information->remove(key);
            }
        }
    }
    return *information;
}

void PDFDocImpl::planSecurity(SavePlan& plan, const OutputRequest& request) {
    plan.keepsSourceSecurity = request.isUpdate || !request.protection;
    if (plan.keepsSourceSecurity) {
        static_cast<ContentSecurity&>(plan.security) = security.source();
    }
    if (!plan.keepsSourceSecurity) {
        const PDFSmartPtr<PDFObject> former(plan.trailer->getValueOf("/Encrypt"));
        const auto* const reference = objectAs<PDFIndirect>(former.get());
        plan.trailer->remove("/Encrypt");
        // In an odd file, this object may also be the catalog or a page.
        if (reference && !frameOf(*this, *plan.trailer).contains(reference->getReference())) {
            plan.replacements[reference->getReference()] = nullptr;
        }
        if (!request.protection->isPlain()) {
            protectOutput(plan, request);
        }
    } else if (!request.encryptEntries.empty()) {
        PlannedChanges changes(*this, plan);
        if (PDFDictionary* const encrypt = changes.entry(*plan.trailer, "/Encrypt")) {
            putEncryptEntries(*encrypt, request);
        }
    }
}

void PDFDocImpl::protectOutput(SavePlan& plan, const OutputRequest& request) {
    const PdfVersion version = std::max(request.version, PdfVersion::V1_3);
    PdfCommon::Protection protection = *request.protection;
    // The version chooses the cipher: RC4 with 40 bits up to PDF 1.3, RC4 with 128 bits up to 1.5, AES after
    // that. Callers rely on it.
    if (version >= PdfVersion::V1_6) {
        protection.method = PdfCommon::METHOD_AES;
    }
    const auto encrypt = makeObject<PDFDictionary>();
    const IndirectObj number(takeNumber(plan.nextNumber), 0);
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

std::string PDFDocImpl::putIdentifiers(SavePlan& plan) {
    std::string date, now;
    security.calcFileID(now, date);

    // The key of an encrypted source depends on the first identifier. So this identifier stays as long as the
    // output keeps the security of the source.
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
    return date;
}

}  // namespace PDF_Base
