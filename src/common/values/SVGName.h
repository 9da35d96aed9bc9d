#pragma once

#include "common/values/LxName.h"

namespace TrelCommon {

enum class SVGNameEnum : std::int32_t { none = 0 };

// A name of SVG. These names have their own numbers, from 1 to 134.
class TRELCOMMON_EXPORT SVGName {
public:
    constexpr SVGName() = default;
    constexpr SVGName(SVGNameEnum id) : id_(id) {}
    // The number is 0 when SVG has no such name.
    explicit SVGName(LxName name);
    explicit SVGName(const LxValue& value);

    bool isEmpty() const { return id_ == SVGNameEnum::none; }
    explicit operator LxName() const;  // empty when the number is no name
    constexpr operator SVGNameEnum() const { return id_; }

    friend constexpr bool operator==(SVGName left, SVGName right) { return left.id_ == right.id_; }
    friend constexpr bool operator==(SVGName left, SVGNameEnum right) { return left.id_ == right; }

private:
    SVGNameEnum id_ = SVGNameEnum::none;
};

}  // namespace TrelCommon
