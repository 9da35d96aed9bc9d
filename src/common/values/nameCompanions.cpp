#include <algorithm>

#include "common/values/LxNameList.h"
#include "common/values/LxValue.h"
#include "common/values/SVGName.h"
#include "common/values/nameList.h"
#include "common/values/svgNames.h"

namespace TrelCommon {

using icu::UnicodeString;

namespace {

const std::vector<UnicodeString>& svgTexts() {
    static const auto& texts = *new std::vector<UnicodeString>(splitNames(svgNames));
    return texts;
}

SVGNameEnum findSvgName(const UnicodeString& text) {
    const auto& texts = svgTexts();
    const auto found = std::find(texts.begin(), texts.end(), text);
    return found == texts.end() ? SVGNameEnum::none : static_cast<SVGNameEnum>(found - texts.begin());
}

}  // namespace

SVGName::SVGName(LxName name) : id_(findSvgName(name.toString())) {}

SVGName::SVGName(const LxValue& value) : id_(findSvgName(value.toString())) {}

SVGName::operator LxName() const {
    const auto index = static_cast<std::size_t>(id_);
    return index < svgTexts().size() ? LxName(svgTexts()[index]) : LxName();
}

LxNameList::LxNameList(const LxNameEnum* items) : items_(items) {
    while (items && items[count_] != LxNameEnum::none) {
        ++count_;
    }
}

LxName LxNameList::getItem(int index) const {
    return index >= 0 && index < count_ ? LxName(items_[index]) : LxName();
}

int LxNameList::indexOf(LxName name) const {
    const LxNameEnum* end = items_ + count_;
    const LxNameEnum* found = std::find(items_, end, static_cast<LxNameEnum>(name));
    return found == end ? -1 : static_cast<int>(found - items_);
}

}  // namespace TrelCommon
