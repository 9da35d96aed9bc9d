#pragma once

#include "common/uri/LxUri.h"

namespace TrelCommon {

// A "data:" URI, whose text contains the resource itself. The class finds the media type, the page number and
// the start of the data; the caller has to decode the data. These values stay the same when the text is
// changed later.
class TRELCOMMON_EXPORT LxDataUri : public LxUri {
public:
    explicit LxDataUri(const UnicodeString& text) : LxUri(text) { init(); }
    LxDataUri(const LxUri& base, const UnicodeString& reference) : LxUri(base, reference) { init(); }
    LxDataUri(const LxDataUri&) = default;
    LxDataUri& operator=(const LxDataUri&) = default;
    ~LxDataUri() override;

    const UnicodeString& getMediaType() const { return mediaType_; }  // empty when no ";" follows the type
    // The index in the text where the data begins; -1 when the text doesn't begin with "data:" or has no ",".
    int getDataPos() const { return dataPosition_; }
    // The value of the parameter "page"; 0 when there is none, or when no ";" follows it.
    int getPageNumber() const { return pageNumber_; }

private:
    void init();

    int dataPosition_ = -1;
    UnicodeString mediaType_;
    int pageNumber_ = 0;
};

}  // namespace TrelCommon
