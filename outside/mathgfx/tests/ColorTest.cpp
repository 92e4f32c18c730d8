/*
 * Checks the byte layout of G_Color, its conversion from floats, and the way from RGB to HSV and
 * back.
 */
#include "outside/mathgfx/Color.h"

#include <gtest/gtest.h>

#include <cmath>

TEST(Color, KeepsItsByteOrder) {
    const G_Color color(1, 2, 3, 4);
    const auto* bytes = reinterpret_cast<const std::uint8_t*>(&color);
    EXPECT_EQ(std::vector<int>(bytes, bytes + 4), std::vector<int>({3, 2, 1, 4}));
    EXPECT_EQ(G_Color(G_FColor(color)), color);
    // Values are clamped and their fractions cut off: -5 becomes 0, 300.9 becomes 255 and 127.9
    // becomes 127. A NaN has to give 0.
    EXPECT_EQ(G_Color(G_FColor(-5, 300.9f, std::nanf(""), 127.9f)), G_Color(0, 255, 0, 127));
}

TEST(Color, TurnsIntoHueSaturationAndValueAndBack) {
    // Hue is in degrees, and a value of 1 means 255. For (0, 102, 204) the value is 204 / 255 =
    // 0.8 and the hue is 60 * (4 - 102 / 204) = 210.
    const struct {
        G_FColor rgb, hsv;
    } cases[] = {
        {{0, 0, 0}, {0, 0, 0}},
        {{51, 51, 51}, {0, 0, 0.2f}},
        {{255, 0, 0}, {0, 1, 1}},
        {{255, 255, 0}, {60, 1, 1}},
        {{0, 255, 0}, {120, 1, 1}},
        {{0, 102, 204}, {210, 1, 0.8f}},
        {{204, 102, 153}, {330, 0.5f, 0.8f}},
        {{510, 0, 510}, {300, 1, 2}}, // brighter than white, as lightmaps are
    };
    // Alpha is compared exactly, because the conversions must leave it alone.
    const auto near = [](const G_FColor& a, const G_FColor& b) {
        return std::abs(a.r - b.r) + std::abs(a.g - b.g) + std::abs(a.b - b.b) < 1e-3 && a.a == b.a;
    };
    for (const auto& [rgb, hsv] : cases) {
        G_FColor color = rgb;
        color.RGBtoHSV();
        EXPECT_TRUE(near(color, hsv)) << color.r << ' ' << color.g << ' ' << color.b;
        color.HSVtoRGB();
        EXPECT_TRUE(near(color, rgb)) << color.r << ' ' << color.g << ' ' << color.b;
    }
    G_FColor fullTurn(360, 1, 1);
    fullTurn.HSVtoRGB();
    EXPECT_TRUE(near(fullTurn, {255, 0, 0}));
}
