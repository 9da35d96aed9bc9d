#pragma once

#include "operations/editing/linkInfo.h"

namespace QMPlexaCP {

struct qm_OutlineInfo;

// Describes one bookmark: its title and looks, its place among the others, and where it leads. QmToolkit
// fills such an object from a document, and makes bookmarks from such objects.
class QMPLEXACP_EXPORT QmOutlineInfo : public QmLinkInfo {
public:
    QmOutlineInfo();
    QmOutlineInfo(const QmOutlineInfo&);
    QmOutlineInfo& operator=(const QmOutlineInfo&);
    ~QmOutlineInfo();

    qm_OutlineInfo* getOutlineInfo() const;  // for the other classes of this library

    std::string getTitle() const { return narrow(TITLE); }
    std::u16string getTitleW() const { return wide(TITLE); }
    char* getTitle(char* buffer, int size) const { return copyToBuffer(narrow(TITLE), buffer, size); }
    char16_t* getTitleW(char16_t* buffer, int size) const { return copyToBuffer(wide(TITLE), buffer, size); }
    void setTitle(const std::string& text) { put(TITLE, text); }
    void setTitle(const char* text) { put(TITLE, orEmpty(text)); }
    void setTitleW(const std::u16string& text) { put(TITLE, text); }
    void setTitleW(const char16_t* text) { put(TITLE, orEmpty(text)); }

    void getColor(float& red, float& green, float& blue) const;  // from 0 to 1
    void setColor(float red, float green, float blue);
    int getFontType() const;  // 1 italic, 2 bold, 3 both
    void setFontType(int type);
    bool getOutlineExpand() const;  // whether the bookmarks below it are shown
    void setOutlineExpand(bool expand);

    // The index of a bookmark stays the same as long as the document is open. The parent's index is 0 for
    // bookmarks at the top level. getCurrentIndex() returns 0 for a bookmark that isn't in the document yet.
    int getParentIndex() const;
    void setParentIndex(int index);
    int getCurrentIndex() const;
    bool getHasChildren() const;

    LINK_DEST_TYPE getDestType() const;  // DEST_TYPE_PAGE also for targets of other kinds, such as scripts
    void setDestType(LINK_DEST_TYPE type);
    // The place to which the bookmark leads. Its coordinates are those of the page before the page is turned
    // and cropped.
    OUTLINE_VIEW_TYPE getViewStyle() const { return viewStyle(); }
    void setViewStyle(OUTLINE_VIEW_TYPE style) { setView(style); }
    void getViewParam(float& first, float& second, float& third, float& fourth) const {
        viewParameters(first, second, third, fourth);
    }
    void setViewParam(float first, float second, float third, float fourth) {
        setViewParameters(first, second, third, fourth);
    }
    // True means that the parameter is null: the viewer then keeps its present value.
    void getViewParamNullState(bool& first, bool& second, bool& third, bool& fourth) const {
        nullStates(first, second, third, fourth);
    }
    void setViewParamNullState(bool first, bool second, bool third, bool fourth) {
        setNullStates(first, second, third, fourth);
    }
    int getCurrentPage() const { return page(); }  // the first page is 1
    void setCurrentPage(int page) { setPage(page); }
};

}  // namespace QMPlexaCP
