#pragma once

#include "common/uri/LxUri.h"

namespace TrelCommon {

// A "data:" URI, which holds the resource itself, with what it says about it. Decoding the data is up to the
// caller. The members keep their values when the text is changed later.
class TRELCOMMON_EXPORT LxDataUri : public LxUri {
public:
    explicit LxDataUri(const UnicodeString& text) : LxUri(text) { init(); }
    LxDataUri(const LxUri& base, const UnicodeString& reference) : LxUri(base, reference) { init(); }
    LxDataUri(const LxDataUri&) = default;
    LxDataUri& operator=(const LxDataUri&) = default;
    ~LxDataUri() override;

    const UnicodeString& getMediaType() const { return mediaType_; }  // empty without parameters behind it
    int getDataPos() const { return dataPosition_; }                  // index into the text; -1: no data
    int getPageNumber() const { return pageNumber_; }                 // of a parameter "page"; 0: none

private:
    void init();

    int dataPosition_ = -1;
    UnicodeString mediaType_;
    int pageNumber_ = 0;
};

}  // namespace TrelCommon
