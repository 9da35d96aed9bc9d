#pragma once

#include <cstdint>
#include <optional>
#include <string>

// How viewers open a document.

namespace PdfCommon {

enum PDFPageLayout : std::int32_t {
    LAYOUT_SINGLE_PAGE = 0,
    LAYOUT_ONE_COLUMN = 1,
    LAYOUT_TWO_COLUMN_LEFT = 2,
    LAYOUT_TWO_COLUMN_RIGHT = 3,
    LAYOUT_TWO_PAGE_LEFT = 4,
    LAYOUT_TWO_PAGE_RIGHT = 5,
};

enum PDFPageMode : std::int32_t {
    MODE_USE_NONE = 0,
    MODE_USE_OUTLINES = 1,
    MODE_USE_THUMBS = 2,
    MODE_FULL_SCREEN = 3,
    MODE_USE_OC = 4,
    MODE_USE_ATTACHMENTS = 5,
};

struct ViewPreference {
    bool hideToolbar = false;
    bool hideMenubar = false;
    bool hideWindowUI = false;
    bool fitWindow = false;
    bool centerWindow = false;
    bool displayDocTitle = false;
    bool rightToLeft = false;
    // 0 UseNone, 1 UseOutlines, 2 UseThumbs, 3 UseOC, 4 UseAttachments. These are not the codes of
    // PDFPageMode. With any other value, no mode is written into the document.
    std::int32_t nonFullScreenPageMode = 0;
};
static_assert(sizeof(ViewPreference) == 12);

// How the first page that is shown is fitted into the window. When no field is true, there is no particular
// zoom.
struct DisplayPos {
    bool fit = false;
    bool fitH = false;
    bool fitV = false;

    bool operator==(const DisplayPos&) const = default;
};
static_assert(sizeof(DisplayPos) == 3);

// The base of a document's relative links. The record doesn't own the text: copy the text before you use the
// document again.
struct URIEntry {
    const char* uriText = nullptr;
    std::int32_t uriLength = 0;  // in bytes
    std::int32_t uriIsHex = 0;   // 1: the bytes are hexadecimal digits
};

// The view settings that an output shall get.
struct ViewRequest {
    std::optional<PDFPageLayout> pageLayout = {};
    std::optional<PDFPageMode> pageMode = {};
    // Preferences of the document that have no member in ViewPreference, such as /PrintScaling, stay.
    std::optional<ViewPreference> preference = {};
    std::optional<int> firstPage = {};  // has no effect when there is no such page
    std::optional<DisplayPos> displayPosition = {};
    std::optional<std::string> baseUri = {};
};

}  // namespace PdfCommon

namespace PDF_Base {

using B_PDFPageLayout = PdfCommon::PDFPageLayout;
using B_PDFPageMode = PdfCommon::PDFPageMode;
using B_ViewPreference = PdfCommon::ViewPreference;
using B_DisplayPos = PdfCommon::DisplayPos;
using B_URIEntry = PdfCommon::URIEntry;

}  // namespace PDF_Base
