#include "common/uri/LxDataUri.h"

#include "common/uri/uriText.h"
#include "common/values/LxTokenizer.h"

namespace TrelCommon {

namespace {

// Returns the page that a parameter such as "page=2" names, or 0 when it names no page.
int pageOf(UnicodeString parameter) {
    LxTokenizer tokens(parameter.getTerminatedBuffer());
    const LxName name(tokens.nextTokenValue());
    if (name.toString() != u"page" || tokens.nextToken() != u'=') {
        return 0;
    }
    LxValue value = tokens.nextTokenValue();
    if (value.getStorageClass() != LxValue::StorageClass::integer) {
        value = LxValue::parse(value.toString());
    }
    return value.getIntegerValue();
}

}  // namespace

LxDataUri::~LxDataUri() = default;

void LxDataUri::init() {
    const UnicodeString& uri = toString();
    const std::int32_t colon = uriText::schemeColon(uri);
    if (colon != 4 || !uri.startsWith(u"data")) {
        return;
    }
    const std::u16string_view text = uriText::view(uri);
    const auto mark = [&](std::size_t from) { return text.find_first_of(u";,", from); };
    std::size_t end = mark(5);
    if (end != text.npos && text[end] == u';') {
        mediaType_ = uri.tempSubStringBetween(5, static_cast<std::int32_t>(end));
        mediaType_.trim();
        // The part directly in front of the comma isn't read, because it normally names the encoding of the
        // data.
        for (std::size_t start = end + 1; (end = mark(start)) != text.npos && text[end] == u';';
             start = end + 1) {
            const int page = pageOf(
                uri.tempSubStringBetween(static_cast<std::int32_t>(start), static_cast<std::int32_t>(end)));
            if (page > 0) {
                pageNumber_ = page;
            }
        }
    }
    if (end != text.npos) {
        dataPosition_ = static_cast<int>(end) + 1;
    }
}

}  // namespace TrelCommon
