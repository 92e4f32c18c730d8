/*
 * Shared helpers that make test pictures, send them through the writer and the platform's reader,
 * and measure what changed. A picture from paint goes through write into a file in memory, load
 * turns that back into pictures, and difference compares the two. Both ends keep pixels as blue,
 * green, red, alpha, so channel 3 is alpha throughout.
 */
#pragma once

#include "platform/direct3d/ImageFile.h"
#include "zoneforge/dds/DDSWriter.h"
#include "zoneforge/dds/WorkImage.h"

#include <gmock/gmock.h>

#include <functional>

using Bytes = std::vector<std::uint8_t>;

// Calls colourAt once for each pixel, row by row from the top. Callers that draw random numbers in
// it rely on that order for repeatable pictures.
inline zoneforge::DDSWorkImage paint(int width, int height,
                                     const std::function<zoneforge::DDSPixel(int, int)>& colourAt) {
    zoneforge::DDSWorkImage image(width, height);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) image.at(x, y) = colourAt(x, y);
    return image;
}

// A different slope in each channel.
inline zoneforge::DDSWorkImage paintSlopes(int width, int height) {
    return paint(width, height, [&](int x, int y) -> zoneforge::DDSPixel {
        // Stays within 30 and 230, clear of both ends of a byte; halfway along it gives 130.
        const auto slope = [](int at, int count) { return std::uint8_t(30 + 200 * at / count); };
        return {slope(x, width), slope(y, height), slope(x + y, width + height), slope(height - y, height)};
    });
}

inline int write(const zoneforge::DDSWorkImage& image, const zoneforge::DDSWriteOptions& options,
                 Bytes& file) {
    return zoneforge::writeDDSTexture(image.pixels[0].data(), image.width, image.height, image.width * 4,
                                      options, 4, &file);
}

// What the device makes of a file: of each face its levels.
inline std::vector<std::vector<zoneforge::DDSWorkImage>> load(const Bytes& file) {
    std::string error;
    const direct3d::ImageFile read = direct3d::readImageFile(file, error);
    // Does not stop the test, so the loop below still runs over whatever faces were read.
    EXPECT_EQ(error, "");
    std::vector<std::vector<zoneforge::DDSWorkImage>> faces;
    for (const auto& levels : read.faces) {
        faces.emplace_back();
        for (const direct3d::PixelView& level : levels) {
            const direct3d::Image image = direct3d::decodePixels(level);
            const auto at = [&](int x, int y) -> zoneforge::DDSPixel {
                const auto& [r, g, b, a] = image.pixels[std::size_t(y) * image.width + std::size_t(x)];
                // Decoded channels run from 0 to 1. Adding a half rounds to the nearest byte,
                // where plain truncation could turn a 77 that decodes slightly low into 76.
                const auto store = [](float value) { return std::uint8_t(value * 255 + 0.5f); };
                return {store(b), store(g), store(r), store(a)};
            };
            faces.back().push_back(paint(int(image.width), int(image.height), at));
        }
    }
    return faces;
}

inline zoneforge::DDSWorkImage writeAndLoad(const zoneforge::DDSWorkImage& image,
                                            const zoneforge::DDSWriteOptions& options,
                                            std::size_t level = 0) {
    Bytes file;
    EXPECT_EQ(write(image, options, file), 0);
    const auto faces = load(file);
    // The empty check must come first, as faces[0] needs a face. The tiny picture returned then
    // gives callers something to hold, and difference rejects it against one of another size.
    if (faces.empty() || faces[0].size() <= level) {
        ADD_FAILURE() << "level " << level << " is missing";
        return {1, 1};
    }
    return faces[0][level];
}

// The largest difference in the channels from `first` to `last`.
inline int difference(const zoneforge::DDSWorkImage& a, const zoneforge::DDSWorkImage& b,
                      std::size_t first = 0, std::size_t last = 3) {
    // More than two bytes can ever differ by, so pictures of unlike size fail any sensible limit.
    if (a.width != b.width || a.height != b.height) return 1000;
    int largest = 0;
    for (std::size_t i = 0; i < a.pixels.size(); ++i)
        for (std::size_t c = first; c <= last; ++c)
            largest = std::max(largest, std::abs(a.pixels[i][c] - b.pixels[i][c]));
    return largest;
}
