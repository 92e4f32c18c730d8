#pragma once

#include <array>
#include <cstdint>
#include <vector>

namespace zoneforge {

using DDSPixel = std::array<std::uint8_t, 4>; // blue, green, red, alpha

// One level of a texture on its way into the file.
struct DDSWorkImage {
    int width, height;
    std::vector<DDSPixel> pixels;

    DDSWorkImage(int imageWidth, int imageHeight)
        : width(imageWidth), height(imageHeight), pixels(std::size_t(imageWidth) * std::size_t(imageHeight)) {
    }

    DDSPixel& at(int x, int y) { return pixels[std::size_t(y) * std::size_t(width) + std::size_t(x)]; }
    const DDSPixel& at(int x, int y) const {
        return pixels[std::size_t(y) * std::size_t(width) + std::size_t(x)];
    }
};

} // namespace zoneforge
