/*
 * Checks that a colour packs into one number as alpha, red, green and blue, and that no colour
 * differs from opaque black until setRGB() is called.
 */
#include <gtest/gtest.h>

#include <limits>

#include "pdfbase/fonts/color.h"

using PDF_Base::Color;

TEST(Color, PacksItsComponents) {
    const float tooLarge = std::numeric_limits<float>::infinity();
    // Whole numbers keep their lowest eight bits, so 300 gives 0x2c and -1 gives 0xff. Fractions
    // are scaled to 255 and rounded, so 0.5 gives 0x80.
    const struct {
        Color color;
        unsigned packed;
    } cases[] = {
        {Color(), 0xff000000},
        {Color(1, 2, 3, 4), 0x04010203},
        {Color(300, 0, -1, 255), 0xff2c00ff},
        {Color(0.0f, 0.5f, 1.0f), 0xff0080ff},
        {Color(0.2f, 0.0f, 0.0f, 0.5f), 0x80330000},
        {Color(tooLarge, 0.0f, 0.0f), 0xff000000},
        {Color::PINK, 0xffffafaf},
        {Color::darkGray, 0xff404040},
    };
    for (const auto& [color, packed] : cases) {
        EXPECT_EQ(static_cast<unsigned>(color.getRGB()), packed);
        EXPECT_TRUE(color.equals(Color(color.getRed(), color.getGreen(), color.getBlue(), color.getAlpha())));
    }
}

TEST(Color, NoColourIsNotBlack) {
    Color color = Color::BLACK;
    EXPECT_FALSE(color.isNULL());
    color.setNULLColor();
    EXPECT_TRUE(color.isNULL());
    EXPECT_TRUE(color.equals(Color(0, 0, 0, 0)));
    color.setRGB(0, 0, 0);
    EXPECT_TRUE(color.equals(Color::black));
}
