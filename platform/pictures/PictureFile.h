#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

namespace pictures {

struct Pixel {
    std::uint8_t blue, green, red, alpha;
};

struct Picture {
    int width = 0, height = 0;
    bool hasAlpha = false;     // else all of it is opaque
    std::vector<Pixel> pixels; // the top row first
};

// PNG, JPEG, BMP and TGA. Nothing for what is damaged, or of another kind; `reason` says what is wrong.
std::optional<Picture> read(std::span<const std::uint8_t> file, std::string& reason);
std::optional<Picture> readBmp(std::span<const std::uint8_t> file, std::string& reason);
std::optional<Picture> readJpeg(std::span<const std::uint8_t> file, std::string& reason);

// The largest cube map of the tools, six faces of 4096 x 4096 side by side, fits.
constexpr long long MostPixels = 1 << 27;

} // namespace pictures
