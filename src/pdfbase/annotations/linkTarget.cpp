// A link or bookmark has an action (/A) or a destination (/Dest). The action "go to" has a destination, too,
// under the key /D. A destination is an array, or a name. The document keeps the array for such a name in
// another place.

#include "pdfbase/annotations/linkTarget.h"

#include <algorithm>
#include <iterator>

#include "pdfbase/annotations/fileNames.h"
#include "pdfbase/document/destinations.h"
#include "pdfbase/document/documentState.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/uriText.h"

namespace PDF_Base {

namespace {

struct DestForm {
    const char* name;
    int parameters;
};
// For each DestKind, its name in the file, and how many parameters follow this name.
constexpr DestForm destForms[] = {{"", 0},      {"/XYZ", 3},  {"/Fit", 0},   {"/FitH", 1}, {"/FitV", 1},
                                  {"/FitR", 4}, {"/FitB", 0}, {"/FitBH", 1}, {"/FitBV", 1}};

constexpr const char* actionNames[] = {"/GoTo", "/GoToR", "/Launch", "/URI"};  // indexed by OLActionKind

std::string stringEntry(PDFDictionary& dictionary, const char* key, PDFDocument& document) {
    const auto* const text = entry<PDFString>(&dictionary, key, &document);
    return text ? std::string(text->bytes()) : std::string();
}

PDFString* newString(const std::string& bytes) {
    return new PDFString(std::string_view(bytes));
}

// --- reading

std::string textOf(PDFObject* name) {
    if (const auto* const string = objectAs<PDFString>(name)) {
        return std::string(string->bytes());
    }
    const auto* const key = objectAs<PDFName>(name);
    return key ? key->text() : std::string();
}

CDest readDestination(const PDFObjectArray& array, PDFDocument& document) {
    CDest read;
    read.document = document.getDocImpl();
    DestAnnot& dest = read.dest;
    PDFObject* const first = array.elements.empty() ? nullptr : array.elements[0].get();
    if (const auto* const reference = objectAs<PDFIndirect>(first)) {
        read.page = reference->getReference();
        dest.page = read.document->outline.pageNumbers.find(*read.document, read.page, read.document);
    } else if (const auto* const number = objectAs<PDFNumeric>(first);
               number && number->getInt() >= 0 && number->getInt() < INT32_MAX) {
        dest.page = static_cast<int>(number->getInt()) + 1;
    }
    std::size_t parameters = 0;
    for (std::size_t i = 1; i < array.elements.size(); ++i) {
        PDFObject* const element = followed(array.elements[i].get(), &document);
        if (const auto* const name = objectAs<PDFName>(element)) {
            const auto* const form = std::find_if(std::begin(destForms) + 1, std::end(destForms),
                                                  [name](const DestForm& f) { return *name == f.name; });
            if (form != std::end(destForms)) {
                dest.kind = static_cast<PdfCommon::DestKind>(form - std::begin(destForms));
            }
        } else if (parameters < std::size(dest.parameters)) {
            if (const auto* const number = numberIn(element)) {
                dest.parameters[parameters++].value = number->getReal();
            } else if (!isPresent(element)) {
                dest.parameters[parameters++].isNull = true;
            }
        }
    }
    return read;
}

void readWinLaunch(PDFDictionary& win, OLWinLaunchTD& launch, PDFDocument& document) {
    launch.file = stringEntry(win, "/F", document);
    launch.directory = stringEntry(win, "/D", document);
    launch.print = stringEntry(win, "/O", document) == "print";
    launch.parameters = stringEntry(win, "/P", document);
}

// Reads an action. Returns false when we don't know this kind of action, when a /GoToR action has no file
// specification, or when a /URI action has no URI.
bool readAction(PDFDictionary& dictionary, OLActionTD& action, PDFDocument& document) {
    const auto* const type = entry<PDFName>(&dictionary, "/S", &document);
    const auto* const name = type ? std::find_if(std::begin(actionNames), std::end(actionNames),
                                                 [type](const char* known) { return *type == known; })
                                  : std::end(actionNames);
    if (name == std::end(actionNames)) {
        action.kind = PdfCommon::ACTION_OTHER;
        return false;
    }
    action.kind = static_cast<PdfCommon::OLActionKind>(name - std::begin(actionNames));
    const auto* const newWindow = entry<PDFBoolean>(&dictionary, "/NewWindow", &document);
    if (newWindow && newWindow->getValue()) {
        action.newWindow = PdfCommon::NEW_WINDOW_YES;
    }
    switch (action.kind) {
        case PdfCommon::ACTION_GOTO_R:
            return readFileNames(entry(&dictionary, "/F", &document), &document, action.fileSpec);
        case PdfCommon::ACTION_LAUNCH:
            readFileNames(entry(&dictionary, "/F", &document), &document, action.fileSpec);
            if (auto* const win = entry<PDFDictionary>(&dictionary, "/Win", &document)) {
                readWinLaunch(*win, action.winLaunch, document);
            }
            return true;
        case PdfCommon::ACTION_URI: {
            const auto* const isMap = entry<PDFBoolean>(&dictionary, "/IsMap", &document);
            action.isMap = isMap && isMap->getValue();
            action.uri = uriToText(stringEntry(dictionary, "/URI", document));
            return entry<PDFString>(&dictionary, "/URI", &document) != nullptr;
        }
        default:
            return true;
    }
}

// --- writing

// Writes the values of `wanted` that differ from `before`. For a new action, `before` is empty.
void writeAction(PDFDictionary& action, PDFDocument& document, const OLActionTD& wanted,
                 const OLActionTD& before) {
    action.put("/S", new PDFName(actionNames[wanted.kind]));
    if (wanted.kind == PdfCommon::ACTION_URI) {
        if (wanted.uri != before.uri || !action.getValueOf("/URI")) {
            action.put("/URI", newString(textToUri(wanted.uri)));
        }
        if (wanted.isMap != before.isMap || !action.getValueOf("/IsMap")) {
            action.setValue("/IsMap", wanted.isMap);
        }
        return;
    }
    if (wanted.fileSpec != before.fileSpec) {
        auto* const old = entry<PDFDictionary>(&action, "/F", &document);
        const PDFSmartPtr<PDFDictionary> file =
            old ? PDFSmartPtr<PDFDictionary>(old->clone(true).get()) : makeObject<PDFDictionary>("/Filespec");
        writeFileNames(*file, wanted.fileSpec, old ? before.fileSpec : OLFileSpecTD());
        action.put("/F", file.get());
    }
    if (wanted.newWindow != before.newWindow) {
        action.remove("/NewWindow");
        if (wanted.newWindow != PdfCommon::NEW_WINDOW_NOT_SAID) {
            action.setValue("/NewWindow", wanted.newWindow == PdfCommon::NEW_WINDOW_YES);
        }
    }
    if (wanted.winLaunch != before.winLaunch) {
        const auto win = makeObject<PDFDictionary>();
        const OLWinLaunchTD& launch = wanted.winLaunch;
        for (const auto& [key, text] : {std::pair("/F", launch.file), std::pair("/D", launch.directory),
                                        std::pair("/O", std::string(launch.print ? "print" : "")),
                                        std::pair("/P", launch.parameters)}) {
            if (!text.empty()) {
                win->put(key, newString(text));
            }
        }
        action.put("/Win", win->size() > 0 ? win.get() : nullptr);
    }
}

// Makes the array of a destination. Returns null when the record has no destination, or when its page doesn't
// exist. The link or bookmark is then written without a target, and that is no error. Callers rely on it.
// `isRemote` means that the page belongs to another file; such a page isn't looked for.
PDFSmartPtr<PDFObjectArray> newDestination(const DestAnnot& destination, bool isRemote,
                                           PDFDocument& document) {
    if (parameterCount(destination.kind) < 0 || destination.page < 1) {
        return nullptr;
    }
    PDFSmartPtr<PDFObject> first;
    if (isRemote) {
        first = new PDFNumeric(destination.page - 1);
    } else {
        PDFPage* const page = document.getPage(destination.page);
        auto* const reference = page ? objectAs<PDFIndirect>(page->getPageIndObj()) : nullptr;
        if (!reference) {
            return nullptr;
        }
        first = reference->clone(true);
    }
    const auto array = makeObject<PDFObjectArray>();
    fillDestination(*array, first.get(), destination);
    return array;
}

}  // namespace

int parameterCount(PdfCommon::DestKind kind) {
    return kind > PdfCommon::DEST_NONE && kind <= PdfCommon::DEST_FIT_BV ? destForms[kind].parameters : -1;
}

TargetEntry readTarget(PDFDictionary& item, PDFDocument& document) {
    TargetEntry target;
    PDFDictionary* holder = &item;
    const char* key = "/Dest";
    if (item.getValueOf("/A")) {
        auto* const action = entry<PDFDictionary>(&item, "/A", &document);
        target.isAction = true;
        if (!action || !readAction(*action, target.action, document)) {
            target.action.kind = PdfCommon::ACTION_OTHER;
            target.isReadable = false;
            return target;
        }
        if (target.action.kind > PdfCommon::ACTION_GOTO_R) {
            return target;
        }
        holder = action;
        key = action->getValueOf("/D") ? "/D" : "/Dest";
    }
    PDFObject* const value = entry(holder, key, &document);
    if (!value) {
        return target;
    }
    if (holder == &item || !objectAs<PDFIndirect>(item.getValueOf("/A"))) {
        target.holder = holder;
        target.key = key;
    }
    target.array = objectAs<PDFObjectArray>(value);
    if (!target.array) {
        target.namedDestination = textOf(value);
        PDFObjectArray* const found = destinationArray(&document, findNamedDestination(&document, value));
        // When the target is in another file, the name stands for a destination there, not in this document.
        const bool isRemote = target.isAction && target.action.kind == PdfCommon::ACTION_GOTO_R;
        target.array = isRemote ? nullptr : found;
        target.isReadable = found || (isRemote && !target.namedDestination.empty());
    }
    if (target.array) {
        target.destination = readDestination(*target.array, document);
    }
    return target;
}

void writeTarget(PDFDictionary& item, PDFDocument& document, const LinkTarget& wanted, bool isAction) {
    const TargetEntry before = readTarget(item, document);
    const bool sameDestination = wanted.destination == before.destination.dest;
    if (isAction == before.isAction && sameDestination && (!isAction || wanted.action == before.action)) {
        return;
    }
    if (!isAction) {
        item.remove("/A");
        item.put("/Dest", newDestination(wanted.destination, false, document).get());
        return;
    }
    const PdfCommon::OLActionKind kind = wanted.action.kind;
    if (kind < PdfCommon::ACTION_GOTO || kind > PdfCommon::ACTION_URI) {
        return;
    }
    // Other items may share the old action, so a copy of it is changed.
    const bool isNew = !before.isAction || before.action.kind != kind;
    PDFSmartPtr<PDFDictionary> action;
    if (isNew) {
        action = PDFDictionary::create();
    } else {
        action = entry<PDFDictionary>(&item, "/A", &document)->clone(true).get();
    }
    writeAction(*action, document, wanted.action, isNew ? OLActionTD() : before.action);
    if (kind <= PdfCommon::ACTION_GOTO_R && (isNew || !sameDestination)) {
        action->remove("/Dest");
        action->put("/D",
                    newDestination(wanted.destination, kind == PdfCommon::ACTION_GOTO_R, document).get());
    }
    item.remove("/Dest");
    // An action "go to" without a destination would do nothing, so it isn't written.
    item.put("/A", kind != PdfCommon::ACTION_GOTO || action->getValueOf("/D") || action->getValueOf("/Dest")
                       ? action.get()
                       : nullptr);
}

void fillDestination(PDFObjectArray& array, PDFObject* page, const DestAnnot& destination) {
    const PDFSmartPtr<PDFObject> first(page);  // keeps `page` alive when only the array holds it
    eraseFrom(array, 0, array.elements.size());
    const auto append = [&array](PDFObject* element) {
        storeIn(array, element);
        array.setModified(true);
    };
    append(page);
    const int count = parameterCount(destination.kind);
    if (count < 0) {
        return;
    }
    append(new PDFName(destForms[destination.kind].name));
    for (int i = 0; i < count; ++i) {
        const PdfCommon::DestParameter& parameter = destination.parameters[i];
        if (parameter.isNull) {
            append(new PDFNull);
        } else {
            append(new PDFNumeric(parameter.value));
        }
    }
}

}  // namespace PDF_Base
