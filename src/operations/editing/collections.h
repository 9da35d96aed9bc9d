#pragma once

#include <cstdint>
#include <istream>
#include <string>
#include <vector>

#include "operations/editing/annotInfo.h"
#include "operations/editing/outlineInfo.h"
#include "operations/inputFile.h"
#include "operations/values/geometry.h"

// The kinds of edits, and lists of the values that describe edits.
namespace QMPlexaCP {

enum EDIT_ITEM_TYPE : std::int32_t {
    EDIT_CHANGE_PAGE_SIZE = 101,
    EDIT_ROTATE_PAGE = 102,
    EDIT_INSERT_BLANK_PAGE = 103,
    EDIT_DELETE_PAGE = 104,
    EDIT_WRITE_SHORT_STRING = 110,
    EDIT_FILL_RECT = 111,
    EDIT_ADD_OUTLINE = 201,
    EDIT_MODIFY_OUTLINE = 202,
    EDIT_DELETE_OUTLINE = 203,
    EDIT_INSERT_OUTLINE = 204,
    EDIT_APPEND_OUTLINE = 205,
    EDIT_CREATE_ANNOT = 301,
    EDIT_MODIFY_ANNOT = 302,
    EDIT_DELETE_ANNOT = 303,
    EDIT_DELETE_ALL_ANNOTS = 304,
};
// Rotations, clockwise. Functions that take a rotation also accept degrees, in multiples of 90.
enum PAGE_ROTATE_TYPE : std::int32_t {
    PAGE_ROTATE_NONE = 0,
    PAGE_ROTATE_QUARTER = 1,
    PAGE_ROTATE_HALF = 2,
    PAGE_ROTATE_THREE_QUARTERS = 3,
};
enum VALUE_TYPE : std::int32_t {
    VALUE_ABSOLUTE = 0,
    VALUE_RELATIVE = 1,  // added to the present value
};

// The pointers that begin() and end() return are valid until the collection changes.
template <typename Element>
class QmCollection {
public:
    void clear() { elements_.clear(); }
    void push(const Element& element) { elements_.push_back(element); }
    Element* begin() { return elements_.data(); }
    Element* end() { return elements_.data() + elements_.size(); }
    const Element* begin() const { return elements_.data(); }
    const Element* end() const { return elements_.data() + elements_.size(); }
    int size() const { return static_cast<int>(elements_.size()); }

private:
    std::vector<Element> elements_;
};

using QmEditItemTypeObject = QmCollection<EDIT_ITEM_TYPE>;
using QmIndexObject = QmCollection<int>;
using QmPageNoObject = QmCollection<int>;
using QmPageRotateObject = QmCollection<PAGE_ROTATE_TYPE>;
using QmValueTypeObject = QmCollection<VALUE_TYPE>;
using QmPDFSizeObject = QmCollection<QmPDFSize>;
using QmPDFPointObject = QmCollection<QmPDFPoint>;
using QmPDFRectObject = QmCollection<QmPDFRect>;
using QmPDFColorObject = QmCollection<QmPDFColor>;
using QmPDFFontObject = QmCollection<QmPDFFont>;
using QmOutlineInfoObject = QmCollection<QmOutlineInfo>;
using QmAnnotInfoObject = QmCollection<QmAnnotInfo>;

class QMPLEXACP_EXPORT QmStringObject : public QmCollection<std::u16string> {
public:
    void push(const std::u16string& text);
    void push(const char16_t* text);
    // The next two functions take texts in the encoding of narrowEncoding() (platform/textEncoding.h).
    void push(const std::string& text);
    void push(const char* text);
};

class QMPLEXACP_EXPORT QmStreamObject : public QmCollection<qm_Pdffile> {
public:
    void push(std::istream& stream);  // the stream must stay open as long as the collection is used
};

}  // namespace QMPlexaCP
