#pragma once

#include "common/values/LxName.h"

namespace TrelCommon {

enum class SVGNameEnum : std::int32_t { none = 0 };

// One of the SVG names that the library knows. They have numbers of their own, from 1 to 134.
class TRELCOMMON_EXPORT SVGName {
public:
    constexpr SVGName() = default;
    constexpr SVGName(SVGNameEnum id) : id_(id) {}
    // Any other name gives the number 0.
    explicit SVGName(LxName name);
    explicit SVGName(const LxValue& value);

    bool isEmpty() const { return id_ == SVGNameEnum::none; }
    explicit operator LxName() const;  // empty when no name has this number
    constexpr operator SVGNameEnum() const { return id_; }

    friend constexpr bool operator==(SVGName left, SVGName right) { return left.id_ == right.id_; }
    friend constexpr bool operator==(SVGName left, SVGNameEnum right) { return left.id_ == right; }

private:
    SVGNameEnum id_ = SVGNameEnum::none;
};

}  // namespace TrelCommon
