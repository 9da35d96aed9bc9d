// How a viewer is to open the document. Layout, mode and preferences that callers set go into the catalog at
// once; a new document gets them together with its catalog. A base address and an open action that callers
// set don't change this catalog: they are put into each output when it is written. The same is done with the
// settings of a ViewRequest, which are for one output only.

#include <algorithm>
#include <array>
#include <string_view>

#include "pdfbase/copy/plannedChanges.h"
#include "pdfbase/document/documentState.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/uriText.h"

namespace PDF_Base {

namespace {

constexpr std::array<std::string_view, 6> layouts = {"/SinglePage",     "/OneColumn",   "/TwoColumnLeft",
                                                     "/TwoColumnRight", "/TwoPageLeft", "/TwoPageRight"};
constexpr std::array<std::string_view, 6> modes = {"/UseNone",    "/UseOutlines", "/UseThumbs",
                                                   "/FullScreen", "/UseOC",       "/UseAttachments"};
constexpr std::array<std::string_view, 5> modesBesideFullScreen = {"/UseNone", "/UseOutlines", "/UseThumbs",
                                                                   "/UseOC", "/UseAttachments"};

// The code of a name; 0 for an unknown name.
template <std::size_t Count>
int codeOf(const std::array<std::string_view, Count>& names, const PDFName& name) {
    const auto found = std::find(names.begin(), names.end(), name.text());
    return found == names.end() ? 0 : static_cast<int>(found - names.begin());
}

template <std::size_t Count>
void putName(PDFDictionary& dictionary, const char* key, const std::array<std::string_view, Count>& names,
             int code) {
    if (code >= 0 && code < static_cast<int>(Count)) {
        dictionary.put(key, new PDFName(std::string(names[static_cast<std::size_t>(code)])));
    } else {
        dictionary.remove(key);
    }
}

// Reads a setting from the catalog. As long as there is no catalog, the value that was set counts.
template <std::size_t Count, typename Code>
bool readCode(PDFDocImpl& document, const char* key, const std::array<std::string_view, Count>& names,
              const std::optional<Code>& set, Code& code) {
    PDFDictionary* const catalog = document.getCatalog();
    const auto* const name = entry<PDFName>(catalog, key, document.owner);
    if (name) {
        code = static_cast<Code>(codeOf(names, *name));
    } else if (!catalog && set) {
        code = *set;
    }
    return name || (!catalog && set);
}

struct Flag {
    const char* key;
    bool B_ViewPreference::*value;
};
constexpr Flag flags[] = {
    {"/HideToolbar", &B_ViewPreference::hideToolbar},
    {"/HideMenubar", &B_ViewPreference::hideMenubar},
    {"/HideWindowUI", &B_ViewPreference::hideWindowUI},
    {"/FitWindow", &B_ViewPreference::fitWindow},
    {"/CenterWindow", &B_ViewPreference::centerWindow},
    {"/DisplayDocTitle", &B_ViewPreference::displayDocTitle},
};

struct FitKind {
    const char* name;
    bool B_DisplayPos::*flag;
    int arguments;
};
constexpr FitKind fitKinds[] = {
    // the first kind whose flag is set counts
    {"/FitH", &B_DisplayPos::fitH, 1},
    {"/Fit", &B_DisplayPos::fit, 0},
    {"/FitV", &B_DisplayPos::fitV, 1},
};
constexpr FitKind keepZoom = {"/XYZ", nullptr, 3};

// Writes viewer preferences. Entries for which B_ViewPreference has no member stay.
void putPreference(PDFDictionary& values, const B_ViewPreference& preference) {
    const auto put = [&values](const char* key, bool isSet, PDFObject* value) {
        const PDFSmartPtr<PDFObject> held(value);
        isSet ? values.put(key, value) : values.remove(key);
    };
    for (const Flag& flag : flags) {
        put(flag.key, preference.*flag.value, new PDFBoolean(true));
    }
    put("/Direction", preference.rightToLeft, new PDFName("/R2L"));
    putName(values, "/NonFullScreenPageMode", modesBesideFullScreen, preference.nonFullScreenPageMode);
}

}  // namespace

bool PDFDocImpl::getPDFPageLayout(B_PDFPageLayout& layout) {
    return readCode(*this, "/PageLayout", layouts, view.pageLayout, layout);
}

bool PDFDocImpl::getPDFPageMode(B_PDFPageMode& mode) {
    return readCode(*this, "/PageMode", modes, view.pageMode, mode);
}

void PDFDocImpl::setPDFPageLayout(B_PDFPageLayout layout) {
    view.pageLayout = layout;
    if (PDFDictionary* const catalog = getCatalog()) {
        putName(*catalog, "/PageLayout", layouts, layout);
    }
}

void PDFDocImpl::setPDFPageMode(B_PDFPageMode mode) {
    view.pageMode = mode;
    if (PDFDictionary* const catalog = getCatalog()) {
        putName(*catalog, "/PageMode", modes, mode);
    }
}

bool PDFDocImpl::getViewPreference(B_ViewPreference& preference) {
    PDFDictionary* const catalog = getCatalog();
    auto* const values = entry<PDFDictionary>(catalog, "/ViewerPreferences", owner);
    if (!values) {
        if (!catalog && view.viewPreference) {
            preference = *view.viewPreference;
        }
        return !catalog && view.viewPreference;
    }
    preference = {};
    for (const Flag& flag : flags) {
        if (const auto* const value = entry<PDFBoolean>(values, flag.key, owner)) {
            preference.*flag.value = value->getValue();
        }
    }
    if (const auto* const mode = entry<PDFName>(values, "/NonFullScreenPageMode", owner)) {
        preference.nonFullScreenPageMode = codeOf(modesBesideFullScreen, *mode);
    }
    if (const auto* const direction = entry<PDFName>(values, "/Direction", owner)) {
        preference.rightToLeft = direction->text() == "/R2L";
    }
    return true;
}

void PDFDocImpl::setViewPreference(const B_ViewPreference& preference) {
    view.viewPreference = preference;
    if (PDFDictionary* const catalog = getCatalog()) {
        putPreference(neededEntry(*catalog, "/ViewerPreferences", owner), preference);
    }
}

bool PDFDocImpl::getURIEntry(B_URIEntry& entry) {
    if (view.baseUri) {
        entry = {view.baseUri->text.c_str(), static_cast<std::int32_t>(view.baseUri->text.size()),
                 view.baseUri->isHex ? 1 : 0};
        return true;
    }
    PDFDictionary* const catalog = getCatalog();
    auto* const uri = PDF_Base::entry<PDFDictionary>(catalog, "/URI", owner);
    const auto* const base = uri ? objectAs<PDFString>(uri->getValueOf("/Base")) : nullptr;
    if (!base) {
        return false;
    }
    view.uriOfSource = uriToText(base->bytes());
    // The text is returned as plain text, even when the file has it in hexadecimal digits.
    entry = {view.uriOfSource.c_str(), static_cast<std::int32_t>(view.uriOfSource.size()), 0};
    return true;
}

void PDFDocImpl::setURIEntry(const B_URIEntry& entry) {
    const std::size_t length =
        entry.uriText && entry.uriLength > 0 ? static_cast<std::size_t>(entry.uriLength) : 0;
    view.baseUri = {std::string(entry.uriText ? entry.uriText : "", length), entry.uriIsHex == 1};
}

bool PDFDocImpl::getDisplayPos(B_DisplayPos& position) {
    if (view.openActionPresent) {
        position = view.displayPos;
    }
    return view.openActionPresent;
}

// Answers only for what the source says, not for what setPageNo() has set. Callers rely on it.
bool PDFDocImpl::getPageNo(unsigned& number) {
    if (view.openActionPresent) {
        number = static_cast<unsigned>(view.openPageNo);
    }
    return view.openActionPresent;
}

void PDFDocImpl::setDisplayPos(const B_DisplayPos& position) {
    chooseDisplay(view, position);
}

void PDFDocImpl::setPageNo(int number) {
    choosePage(view, number);
}

void PDFDocImpl::chooseDisplay(ViewState& chosen, const B_DisplayPos& position) const {
    chosen.openActionChanged = chosen.openActionChanged || position != chosen.displayPos;
    chosen.displayPos = position;
}

void PDFDocImpl::choosePage(ViewState& chosen, int number) {
    loadPages();
    if (number < 1 || number > static_cast<int>(pages.pageList.size())) {
        return;
    }
    const PDFPage& page = *pages.pageList[static_cast<std::size_t>(number) - 1];
    const auto* const reference = objectAs<PDFIndirect>(page.getPageIndObj());
    const PDFDocImpl* const pageOwner = page.getOwner()->getDocImpl();
    const bool isOpenPage = reference && reference->getReference() == chosen.openPageRef &&
                            pageOwner == (chosen.openPageDoc ? chosen.openPageDoc : this);
    if (isOpenPage && chosen.openActionPresent) {
        return;  // the open action stays, because it may lead to a certain place on the page
    }
    chosen.openPageNo = number;
    chosen.openPageRef = reference ? reference->getReference() : IndirectObj();
    chosen.openPageDoc = pageOwner;
    chosen.openActionChanged = true;
}

void PDFDocImpl::putViewSettings(PlannedChanges& changes, const PdfCommon::ViewRequest& request) {
    if (request.pageLayout) {
        putName(changes.catalog(), "/PageLayout", layouts, *request.pageLayout);
    }
    if (request.pageMode) {
        putName(changes.catalog(), "/PageMode", modes, *request.pageMode);
    }
    if (request.preference) {
        putPreference(changes.neededEntry(changes.catalog(), "/ViewerPreferences"), *request.preference);
    }
    const auto base = makeObject<PDFString>();
    if (request.baseUri || !view.baseUri || !view.baseUri->isHex) {
        base->putString(request.baseUri ? *request.baseUri : view.baseUri ? view.baseUri->text : "");
    } else {
        base->setHexStr(view.baseUri->text.data(), static_cast<int>(view.baseUri->text.size()));
    }
    if (request.baseUri || view.baseUri) {
        base->toURIEncode();
        changes.neededEntry(changes.catalog(), "/URI").put("/Base", base.get());
    }
    ViewState chosen = view;
    if (request.displayPosition) {
        chooseDisplay(chosen, *request.displayPosition);
    }
    if (request.firstPage) {
        choosePage(chosen, *request.firstPage);
    }
    if (chosen.openActionChanged) {
        putOpenAction(changes.catalog(), chosen);
    }
}

void PDFDocImpl::putOpenAction(PDFDictionary& catalog, const ViewState& chosen) {
    loadPages();
    const PDFDocImpl* const pageOwner = chosen.openPageDoc ? chosen.openPageDoc : this;
    const PDFIndirect* target = nullptr;  // the page to open at, or the first page when that page is gone
    for (const auto& page : pages.pageList) {
        const auto* const reference = objectAs<PDFIndirect>(page->getPageIndObj());
        const bool isOpenPage = reference && reference->getReference() == chosen.openPageRef &&
                                page->getOwner()->getDocImpl() == pageOwner;
        if (reference && (!target || isOpenPage)) {
            target = reference;
        }
        if (isOpenPage) {
            break;
        }
    }
    if (!target) {
        return;
    }
    const FitKind* fit =
        std::find_if(std::begin(fitKinds), std::end(fitKinds),
                     [&chosen](const FitKind& kind) { return chosen.displayPos.*kind.flag; });
    if (fit == std::end(fitKinds)) {
        fit = &keepZoom;
    }
    const auto destination = makeObject<PDFObjectArray>();
    appendTo(*destination, makeObject<PDFIndirect>(*target));
    appendTo(*destination, new PDFName(fit->name));
    for (int i = 0; i < fit->arguments; ++i) {
        appendTo(*destination, new PDFNull);
    }
    const auto action = makeObject<PDFDictionary>();
    action->put("/D", destination.get());
    action->setValue("/S", "/GoTo", true);
    catalog.put("/OpenAction", action.get());
}

}  // namespace PDF_Base
