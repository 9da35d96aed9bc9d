#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "pdfcommon/documentInformation.h"
#include "pdfcommon/outlineRecords.h"

// Records for the annotations of a page, for writing and for reading them. Places are given as viewers show
// the page, which may be turned and cropped. They are in points of 1/72 inch from the lower left corner of
// what is shown. The texts of the type std::string in this file have the encoding that narrowEncoding() in
// platform/textEncoding.h names.

namespace PdfCommon {

// --- places

struct PointAnnot {
    float x = 0;
    float y = 0;

    bool operator==(const PointAnnot&) const = default;
};

struct RectangleAnnot {
    float left = 0;
    float top = 0;  // the larger y
    float right = 0;
    float bottom = 0;

    bool operator==(const RectangleAnnot&) const = default;
};

// --- the data of every annotation

enum AnnotsType : std::int32_t {
    ANNOT_LINK = 0,
    ANNOT_TEXT = 1,
    ANNOT_STAMP = 4,
    ANNOT_LINE = 5,
    ANNOT_SQUARE = 6,
    ANNOT_CIRCLE = 7,
    ANNOT_STRIKE_OUT = 8,
    ANNOT_HIGHLIGHT = 9,
    ANNOT_UNDERLINE = 10,
    ANNOT_INK = 11,
    ANNOT_FILE_ATTACHMENT = 12,
    ANNOT_FREE_TEXT = 13,
    ANNOT_POPUP = 14,
    ANNOT_SQUIGGLY = 15,
    ANNOT_WIDGET = 19,  // only for writing: it is read as ANNOT_OTHER. Callers rely on it.
    ANNOT_OTHER = 20,
};

enum BorderStyle : std::int32_t {
    BORDER_STYLE_SOLID = 0,
    BORDER_STYLE_DASHED = 1,
    BORDER_STYLE_BEVELED = 2,
    BORDER_STYLE_INSET = 3,
    BORDER_STYLE_UNDERLINE = 4,
    BORDER_STYLE_NONE = 5,
};

struct AnnotBaseData {
    // The bits of `mask` for the data that may be missing. All other fields always count.
    enum Given : std::uint32_t {
        COLOR = 1,
        BORDER_DICTIONARY = 2,  // the newer way to state a border
        CHANGE_DATE = 4,
        BORDER_ARRAY = 8,
    };

    AnnotsType type = ANNOT_OTHER;
    std::uint32_t mask = 0;
    RectangleAnnot rect;
    std::array<float, 3> color = {};  // red, green and blue from 0 to 1
    std::int32_t borderStyle = BORDER_STYLE_NONE;
    float borderWidth = 0;
    std::vector<float> dashValues;  // only the first ten are written
    DateDic modDate;
    std::u16string contents;
    std::uint32_t flags = 4;  // the sum of all flags, such as 2 (hidden), 4 (printed), 32 (not on the screen)
};

// The window in which a viewer shows the text.
struct PopUpAnnot {
    RectangleAnnot rect;
    bool open = false;

    bool operator==(const PopUpAnnot&) const = default;
};

// The data that all annotations except links may have.
struct MarkUpAnnot {
    enum Given : std::uint32_t { OPACITY = 1, CREATION_DATE = 2 };

    std::uint32_t mask = 0;
    std::u16string title;  // normally the author
    std::u16string subject;
    float opacity = 0;  // from 0 to 1
    DateDic creationDate;
    std::optional<PopUpAnnot> popup;
};

// --- the kinds of annotations. Icons and stamps have names, without a slash. When an annotation gets a new
// name for which we have no picture, the default name is written instead.

struct TextAnnot {
    std::string icon = "Note";  // or Comment, Key, Help, NewParagraph, Paragraph, Insert
};

struct StampAnnot {
    // Draft, Approved, Experimental, NotApproved, AsIs, Expired, NotForPublicRelease, Confidential, Final,
    // Sold, Departmental, ForComment, TopSecret or ForPublicRelease. A new name may also begin with "SB" or
    // "SBA": "SBDraft" and "SBADraft" are written as "Draft".
    std::string name = "Draft";

    // The picture of the stamp that was read. A new stamp gets this picture, unless the record has another
    // name meanwhile, or another opacity and the name of a picture that we draw. When the picture couldn't be
    // read, no new stamp can be made.
    struct Picture {
        std::shared_ptr<const std::string> form;  // see pdfbase/annotations/packedForm.h
        std::string name;                         // as it was stored; empty when there was none
        std::optional<float> opacity;
        int turn = 0;  // by how much the picture was turned on its page to stand upright, in degrees
    };
    std::optional<Picture> picture = {};
};

struct AnnotFAttach : OLFileSpecTD {
    std::string icon = "PushPin";  // or Graph, Paperclip, Tag
};

// --- links

enum HighlightMode : std::int32_t {
    HIGHLIGHT_INVERT = 0,
    HIGHLIGHT_NONE = 1,
    HIGHLIGHT_OUTLINE = 2,
    HIGHLIGHT_PUSH = 3,
};

struct NamedActionTD {
    std::string name;  // with its slash, such as "/NextPage"

    bool operator==(const NamedActionTD&) const = default;
};
struct JavaScriptActionTD {
    std::string script;

    bool operator==(const JavaScriptActionTD&) const = default;
};
struct ImportDataActionTD {
    std::string file;

    bool operator==(const ImportDataActionTD&) const = default;
};
struct SoundActionTD {
    std::string sound;
    float volume = 1;  // from 0 to 1
    bool synchronous = false;
    bool repeat = false;
    bool mix = false;

    bool operator==(const SoundActionTD&) const = default;
};
struct MovieActionTD {
    std::string title;
    std::int32_t operation = 0;

    bool operator==(const MovieActionTD&) const = default;
};
struct HideActionTD {
    std::string target;
    bool hide = true;

    bool operator==(const HideActionTD&) const = default;
};
struct SubmitFormActionTD {
    std::string url;
    std::vector<std::string> fields;
    std::int32_t flags = 0;

    bool operator==(const SubmitFormActionTD&) const = default;
};
struct ResetFormActionTD {
    std::vector<std::string> fields;
    std::int32_t flags = 0;

    bool operator==(const ResetFormActionTD&) const = default;
};
struct ThreadActionTD {
    std::string file;
    std::int32_t thread = 0;
    std::int32_t bead = 0;

    bool operator==(const ThreadActionTD&) const = default;
};

struct LinkAnnot {
    // A LinkTarget is for places, addresses, other documents and programs. std::monostate means that the link
    // has no action, or one that we don't know. Writing std::monostate doesn't change the link's action.
    using Action = std::variant<std::monostate, LinkTarget, NamedActionTD, JavaScriptActionTD,
                                ImportDataActionTD, SoundActionTD, MovieActionTD, HideActionTD,
                                SubmitFormActionTD, ResetFormActionTD, ThreadActionTD>;
    Action action;
    HighlightMode highlight = HIGHLIGHT_NONE;
};

// --- markings and figures. We write no pictures for them, so viewers draw them. The coordinates in these
// records are the numbers that the file holds. Unlike the other coordinates here, they aren't converted when
// the page is turned or cropped.

struct TextMarkUpAnnot {
    // x and y of each corner of the marked text: upper left, upper right, lower left, lower right.
    std::array<float, 8> corners = {};
};

struct InkAnnot {
    std::vector<std::vector<float>> strokes;  // x and y alternate
};

enum LineStyle : std::int32_t {
    LINE_END_NONE = 0,
    LINE_END_SQUARE = 1,
    LINE_END_CIRCLE = 2,
    LINE_END_DIAMOND = 3,
    LINE_END_OPEN_ARROW = 4,
    LINE_END_CLOSED_ARROW = 5,
};

struct LineAnnot {
    PointAnnot start;
    PointAnnot end;
    std::array<float, 3> interiorColor = {};
    LineStyle startStyle = LINE_END_NONE;
    LineStyle endStyle = LINE_END_NONE;
};

struct SquareCircleAnnot {
    std::array<float, 3> interiorColor = {};
};

}  // namespace PdfCommon

namespace PDF_Base {

using PdfCommon::AnnotBaseData;
using PdfCommon::AnnotFAttach;
using PdfCommon::AnnotsType;
using PdfCommon::InkAnnot;
using PdfCommon::LineAnnot;
using PdfCommon::LinkAnnot;
using PdfCommon::MarkUpAnnot;
using PdfCommon::PointAnnot;
using PdfCommon::PopUpAnnot;
using PdfCommon::RectangleAnnot;
using PdfCommon::SquareCircleAnnot;
using PdfCommon::StampAnnot;
using PdfCommon::TextAnnot;
using PdfCommon::TextMarkUpAnnot;

}  // namespace PDF_Base
