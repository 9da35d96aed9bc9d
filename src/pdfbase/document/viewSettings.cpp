// How a viewer is to open the document. Layout, mode and preferences go into the catalog at once, or with the
// catalog when a new document gets one; the base address and the open action when the document is saved.

#include <algorithm>
#include <array>
#include <string_view>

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

// 0 for an unknown name.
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
    // the first one set counts
    {"/FitH", &B_DisplayPos::fitH, 1},
    {"/Fit", &B_DisplayPos::fit, 0},
    {"/FitV", &B_DisplayPos::fitV, 1},
};
constexpr FitKind keepZoom = {"/XYZ", nullptr, 3};

}  // namespace

bool PDFDocImpl::getPDFPageLayout(B_PDFPageLayout& layout) {
    PDFDictionary* const catalog = getCatalog();
    const auto* const name = entry<PDFName>(catalog, "/PageLayout", owner);
    view.pageLayout = static_cast<B_PDFPageLayout>(name ? codeOf(layouts, *name) : 0);
    if (name) {
        layout = view.pageLayout;
    }
    return name != nullptr;
}

bool PDFDocImpl::getPDFPageMode(B_PDFPageMode& mode) {
    PDFDictionary* const catalog = getCatalog();
    const auto* const name = entry<PDFName>(catalog, "/PageMode", owner);
    view.pageMode = static_cast<B_PDFPageMode>(name ? codeOf(modes, *name) : 0);
    if (name) {
        mode = view.pageMode;
    }
    return name != nullptr;
}

void PDFDocImpl::setPDFPageLayout(B_PDFPageLayout layout) {
    view.pageLayout = layout;
    view.pageLayoutSet = true;
    if (PDFDictionary* const catalog = getCatalog()) {
        putName(*catalog, "/PageLayout", layouts, layout);
    }
}

void PDFDocImpl::setPDFPageMode(B_PDFPageMode mode) {
    view.pageMode = mode;
    view.pageModeSet = true;
    if (PDFDictionary* const catalog = getCatalog()) {
        putName(*catalog, "/PageMode", modes, mode);
    }
}

bool PDFDocImpl::readViewPreference() {
    PDFDictionary* const catalog = getCatalog();
    auto* const values = entry<PDFDictionary>(catalog, "/ViewerPreferences", owner);
    if (!values) {
        return false;
    }
    for (const Flag& flag : flags) {
        if (const auto* const value = entry<PDFBoolean>(values, flag.key, owner)) {
            view.viewPreference.*flag.value = value->getValue();
        }
    }
    if (const auto* const mode = entry<PDFName>(values, "/NonFullScreenPageMode", owner)) {
        view.viewPreference.nonFullScreenPageMode = codeOf(modesBesideFullScreen, *mode);
    }
    if (const auto* const direction = entry<PDFName>(values, "/Direction", owner)) {
        view.viewPreference.rightToLeft = direction->text() == "/R2L";
    }
    return true;
}

bool PDFDocImpl::getViewPreference(B_ViewPreference& preference) {
    if (!readViewPreference()) {
        return false;
    }
    preference = view.viewPreference;
    return true;
}

void PDFDocImpl::setViewPreference(const B_ViewPreference& preference) {
    view.viewPreference = preference;
    view.viewPreferenceSet = true;
    PDFDictionary* const catalog = getCatalog();
    if (!catalog) {
        return;
    }
    const auto values = makeObject<PDFDictionary>();
    for (const Flag& flag : flags) {
        if (preference.*flag.value) {
            values->setValue(flag.key, true);
        }
    }
    if (preference.rightToLeft) {
        values->setValue("/Direction", "/R2L", true);
    }
    putName(*values, "/NonFullScreenPageMode", modesBesideFullScreen, preference.nonFullScreenPageMode);
    catalog->put("/ViewerPreferences", values.get());
}

bool PDFDocImpl::getURIEntry(B_URIEntry& entry) {
    PDFDictionary* const catalog = getCatalog();
    auto* const uri = PDF_Base::entry<PDFDictionary>(catalog, "/URI", owner);
    const auto* const base = uri ? objectAs<PDFString>(uri->getValueOf("/Base")) : nullptr;
    if (!base) {
        return false;
    }
    view.uriText = uriToText(base->bytes());
    view.uriIsHex = false;  // whatever the form in the file, these are no digits
    entry = {view.uriText.c_str(), static_cast<std::int32_t>(view.uriText.size()), 0};
    return true;
}

void PDFDocImpl::setURIEntry(const B_URIEntry& entry) {
    const std::size_t length =
        entry.uriText && entry.uriLength > 0 ? static_cast<std::size_t>(entry.uriLength) : 0;
    view.uriText = std::string(entry.uriText ? entry.uriText : "", length);
    view.uriIsHex = entry.uriIsHex == 1;
    view.uriSet = true;
}

bool PDFDocImpl::getDisplayPos(B_DisplayPos& position) {
    if (view.openActionPresent) {
        position = view.displayPos;
    }
    return view.openActionPresent;
}

void PDFDocImpl::setDisplayPos(const B_DisplayPos& position) {
    if (position == view.displayPos) {
        return;
    }
    view.displayPos = position;
    replaceOpenAction();
}

bool PDFDocImpl::getPageNo(unsigned& number) {
    if (view.openActionPresent) {
        number = static_cast<unsigned>(view.openPageNo);
    }
    return view.openActionPresent;
}

void PDFDocImpl::setPageNo(int number) {
    loadPages();
    if (number < 1 || number > static_cast<int>(pages.pageList.size())) {
        return;
    }
    const PDFPage& page = *pages.pageList[static_cast<std::size_t>(number) - 1];
    const auto* const reference = objectAs<PDFIndirect>(page.getPageIndObj());
    const PDFDocImpl* const pageOwner = page.getOwner()->getDocImpl();
    const bool isOpenPage = reference && reference->getReference() == view.openPageRef &&
                            pageOwner == (view.openPageDoc ? view.openPageDoc : this);
    if (isOpenPage && view.openActionPresent) {
        return;  // it may open at a place there
    }
    view.openPageNo = number;
    view.openPageRef = reference ? reference->getReference() : IndirectObj();
    view.openPageDoc = pageOwner;
    replaceOpenAction();
}

void PDFDocImpl::replaceOpenAction() {
    view.openActionChanged = true;
    if (PDFDictionary* const catalog = getCatalog()) {
        catalog->remove("/OpenAction");
    }
}

void PDFDocImpl::completeViewSettings(PDFDictionary& catalog) {
    if (view.openActionChanged) {
        putOpenAction(catalog);
    }
    if (view.uriSet) {
        const auto base = makeObject<PDFString>();
        if (view.uriIsHex) {
            base->setHexStr(view.uriText.data(), static_cast<int>(view.uriText.size()));
        } else {
            base->putString(view.uriText);
        }
        base->toURIEncode();
        needDictionary(catalog, "/URI").put("/Base", base.get());
    }
}

// The dictionary under this key; a new object when there is none.
PDFDictionary& PDFDocImpl::needDictionary(PDFDictionary& catalog, const char* key) {
    auto* dictionary = entry<PDFDictionary>(&catalog, key, owner);
    if (!dictionary) {
        dictionary = PDFDictionary::create();
        catalog.put(key, addObject(dictionary).get());
    }
    return *dictionary;
}

void PDFDocImpl::putOpenAction(PDFDictionary& catalog) {
    loadPages();
    const PDFDocImpl* const pageOwner = view.openPageDoc ? view.openPageDoc : this;
    const PDFIndirect* target = nullptr;  // the first page when the one asked for has gone
    for (const auto& page : pages.pageList) {
        const auto* const reference = objectAs<PDFIndirect>(page->getPageIndObj());
        const bool isOpenPage = reference && reference->getReference() == view.openPageRef &&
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
    const FitKind* fit = std::find_if(std::begin(fitKinds), std::end(fitKinds),
                                      [this](const FitKind& kind) { return view.displayPos.*kind.flag; });
    if (fit == std::end(fitKinds)) {
        fit = &keepZoom;
    }
    const auto destination = makeObject<PDFObjectArray>();
    appendTo(*destination, makeObject<PDFIndirect>(*target));
    appendTo(*destination, new PDFName(fit->name));
    for (int i = 0; i < fit->arguments; ++i) {
        appendTo(*destination, new PDFNull);
    }
    PDFDictionary& action = needDictionary(catalog, "/OpenAction");
    action.put("/D", destination.get());
    action.setValue("/S", "/GoTo", true);
}

}  // namespace PDF_Base
