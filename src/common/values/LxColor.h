#pragma once

#include <unicode/unistr.h>

#include <cstdint>
#include <vector>

#include "common/export.h"

namespace TrelCommon {

// An RGB colour, which may also have its components in a colour profile.
class TRELCOMMON_EXPORT LxColor {
public:
    LxColor() = default;  // black
    explicit LxColor(std::uint32_t rgb) : rgb_(rgb & 0xFFFFFF) {}
    LxColor(std::uint32_t rgb, const icu::UnicodeString& profile, std::vector<double> components)
        : rgb_(rgb & 0xFFFFFF), profile_(profile), components_(std::move(components)) {}

    std::uint32_t getRGB() const { return rgb_; }  // 0xRRGGBB
    bool hasProfile() const { return !profile_.isEmpty(); }
    const icu::UnicodeString& getProfile() const { return profile_; }
    const std::vector<double>& getComponents() const { return components_; }

    // Returns "#RRGGBB", or "rgb-icc(profile,component...)" for a colour with a profile. When `svgStyle` is
    // true, a colour with a profile gives "#RRGGBB icc-color(profile,component...)" instead.
    icu::UnicodeString toString(bool svgStyle) const;

    bool operator==(const LxColor&) const = default;

private:
    std::uint32_t rgb_ = 0;
    icu::UnicodeString profile_;
    std::vector<double> components_;
};

}  // namespace TrelCommon
