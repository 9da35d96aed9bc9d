#pragma once

#include <cstdint>
#include <iosfwd>
#include <memory>
#include <string>

// Bookmarks, with their destinations and actions, as callers see them. Links and attached files use the same
// records.

namespace PdfCommon {

enum DestKind : std::int32_t {
    DEST_NONE = 0,
    DEST_XYZ = 1,  // its parameters are left, top, zoom
    DEST_FIT = 2,
    DEST_FIT_H = 3,   // top
    DEST_FIT_V = 4,   // left
    DEST_FIT_R = 5,   // left, bottom, right, top
    DEST_FIT_B = 6,   // this and the next two fit the box around the page's contents, not the page
    DEST_FIT_BH = 7,  // top
    DEST_FIT_BV = 8,  // left
};

struct DestParameter {
    float value = 0;
    bool isNull = false;  // the viewer keeps its current value

    bool operator==(const DestParameter&) const = default;
};

// A place in a document: a page, and how the page is fitted into the window.
struct DestAnnot {
    DestKind kind = DEST_NONE;
    DestParameter parameters[4];  // the kind tells how many are used
    std::int32_t page = 0;        // from 1; 0 when there is none

    bool operator==(const DestAnnot&) const = default;
};

// The names of another file, and for an attachment also the file itself: `contentStream` is the file that was
// read from the document, and `contentStream2` is a new file to attach. The names have the encoding that
// narrowEncoding() returns, but `path` is in UTF-8.
struct OLFileSpecTD {
    enum Form : std::uint32_t { FILE_NAME = 1, MAC_NAME = 2, DOS_NAME = 4, UNIX_NAME = 8 };

    std::uint32_t mask = 0;  // the names that are given
    std::string path;        // only for attachments: becomes the name when no other name is given
    std::string fileName;
    std::string macName;
    std::string dosName;
    std::string unixName;
    std::string subtype;  // the type of an embedded file
    std::shared_ptr<std::istream> contentStream;
    std::shared_ptr<std::istream> contentStream2;
    std::int64_t contentLength = 0;  // -1 when there is a file that can't be read
    std::int64_t contentLength2 = 0;

    bool operator==(const OLFileSpecTD&) const = default;
};

// How Windows has to start a program.
struct OLWinLaunchTD {
    std::string file;
    std::string directory;
    bool print = false;  // print the file instead of opening it
    std::string parameters;

    bool operator==(const OLWinLaunchTD&) const = default;
};

enum OLActionKind : std::int32_t {
    ACTION_OTHER = -1,  // an unknown action; writing it changes nothing
    ACTION_GOTO = 0,
    ACTION_GOTO_R = 1,  // to a place in another PDF file
    ACTION_LAUNCH = 2,
    ACTION_URI = 3,
};

enum NewWindow : std::int32_t { NEW_WINDOW_NO = 0, NEW_WINDOW_NOT_SAID = 1, NEW_WINDOW_YES = 2 };

struct OLActionTD {
    OLActionKind kind = ACTION_GOTO;
    OLFileSpecTD fileSpec;                         // for ACTION_GOTO_R and ACTION_LAUNCH
    std::int32_t newWindow = NEW_WINDOW_NOT_SAID;  // for ACTION_GOTO_R and ACTION_LAUNCH
    OLWinLaunchTD winLaunch;                       // for ACTION_LAUNCH
    std::string uri;                               // for ACTION_URI
    bool isMap = false;                            // for ACTION_URI

    bool operator==(const OLActionTD&) const = default;
};

// The place or action to which a link or bookmark leads.
struct LinkTarget {
    OLActionTD action;
    DestAnnot destination;  // for ACTION_GOTO; for ACTION_GOTO_R it is in the other file

    bool operator==(const LinkTarget&) const = default;
};

struct OLCommTD {
    std::u16string title;
    float red = 0;  // from 0 to 1, like the other colours
    float green = 0;
    float blue = 0;
    std::int32_t style = 0;  // 1 italic, 2 bold, 3 both
    bool open = false;       // whether its children are shown

    bool operator==(const OLCommTD&) const = default;
};

// One bookmark.
struct OutlineTD : LinkTarget {
    bool isAction = false;  // whether it has an action, not only a destination
    OLCommTD common;
    std::uint32_t parentIndex = 0;  // 0: at the top level
    std::uint32_t index = 0;        // when 0, a new bookmark gets the next free index

    // These fields are filled when a bookmark is read, but ignored when one is written.
    std::string namedDestination;
    bool hasChildren = false;
};

enum TRACK_STATE : std::int32_t { TRACK_FOUND = 0, TRACK_NONE = 1 };

}  // namespace PdfCommon

namespace PDF_Base {

using PdfCommon::DestAnnot;
using PdfCommon::LinkTarget;
using PdfCommon::OLActionTD;
using PdfCommon::OLCommTD;
using PdfCommon::OLFileSpecTD;
using PdfCommon::OLWinLaunchTD;
using PdfCommon::OutlineTD;
using PdfCommon::TRACK_STATE;

}  // namespace PDF_Base
