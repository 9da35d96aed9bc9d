#pragma once

#include <cstdint>

namespace PDF_Base {

// A colour of red, green, blue and alpha, each from 0 to 255; higher bits of a component are dropped. Alpha
// 255 covers what is below, smaller numbers let it show through. A colour whose four components are 0 stands
// for "no colour".
class Color {
public:
    explicit constexpr Color(int redPart = 0, int greenPart = 0, int bluePart = 0, int alpha = 255) {
        init(redPart, greenPart, bluePart, alpha);
    }
    // Components from 0 to 1.
    constexpr Color(float redPart, float greenPart, float bluePart, float alpha = 1)
        : Color(scaled(redPart), scaled(greenPart), scaled(bluePart), scaled(alpha)) {}

    constexpr int getRed() const { return static_cast<int>(value_ >> 16 & 255); }
    constexpr int getGreen() const { return static_cast<int>(value_ >> 8 & 255); }
    constexpr int getBlue() const { return static_cast<int>(value_ & 255); }
    constexpr int getAlpha() const { return static_cast<int>(value_ >> 24); }
    // 0xAARRGGBB.
    constexpr int getRGB() const { return static_cast<int>(value_); }

    constexpr bool equals(const Color& other) const { return value_ == other.value_; }
    constexpr bool isNULL() const { return value_ == 0; }
    constexpr void setNULLColor() { value_ = 0; }
    constexpr void setRGB(int redPart, int greenPart, int bluePart) {
        init(redPart, greenPart, bluePart, 255);
    }

    static const Color white, WHITE;
    static const Color lightGray, LIGHT_GRAY;
    static const Color gray, GRAY;
    static const Color darkGray, DARK_GRAY;
    static const Color black, BLACK;
    static const Color red, RED;
    static const Color pink, PINK;
    static const Color orange, ORANGE;
    static const Color yellow, YELLOW;
    static const Color green, GREEN;
    static const Color magenta, MAGENTA;
    static const Color cyan, CYAN;
    static const Color blue, BLUE;

protected:
    constexpr void init(int redPart, int greenPart, int bluePart, int alpha) {
        const auto byte = [](int component) { return static_cast<std::uint32_t>(component) & 255; };
        value_ = byte(alpha) << 24 | byte(redPart) << 16 | byte(greenPart) << 8 | byte(bluePart);
    }

private:
    static constexpr int scaled(float component) {
        const float value = component * 255 + 0.5f;
        return value > -1e9f && value < 1e9f ? static_cast<int>(value)
                                             : 0;  // other values may not fit into an int
    }

    std::uint32_t value_ = 0;
};

inline constexpr Color Color::white(255, 255, 255), Color::WHITE = white;
inline constexpr Color Color::lightGray(192, 192, 192), Color::LIGHT_GRAY = lightGray;
inline constexpr Color Color::gray(128, 128, 128), Color::GRAY = gray;
inline constexpr Color Color::darkGray(64, 64, 64), Color::DARK_GRAY = darkGray;
inline constexpr Color Color::black(0, 0, 0), Color::BLACK = black;
inline constexpr Color Color::red(255, 0, 0), Color::RED = red;
inline constexpr Color Color::pink(255, 175, 175), Color::PINK = pink;
inline constexpr Color Color::orange(255, 200, 0), Color::ORANGE = orange;
inline constexpr Color Color::yellow(255, 255, 0), Color::YELLOW = yellow;
inline constexpr Color Color::green(0, 255, 0), Color::GREEN = green;
inline constexpr Color Color::magenta(255, 0, 255), Color::MAGENTA = magenta;
inline constexpr Color Color::cyan(0, 255, 255), Color::CYAN = cyan;
inline constexpr Color Color::blue(0, 0, 255), Color::BLUE = blue;

}  // namespace PDF_Base
