#pragma once

#include "zoneforge/dds/DDSWriter.h"
#include "zoneforge/dds/WorkImage.h"

namespace zoneforge {

// How a format describes itself in the header, and the bytes of a pixel; none for blocks.
struct DDSFormatRecord {
    DDSTextureFormat format;
    int pixelSize;
    std::uint32_t flags, fourCC, bitCount, redMask, greenMask, blueMask, alphaMask;

    bool isDXT() const { return !pixelSize; }
};

// Null for what is no format.
const DDSFormatRecord* findFormat(DDSTextureFormat format);

// Rounds a pixel to what the format can store, up or down by its place, so that an area keeps its colour.
DDSPixel ditherPixelToFormat(DDSTextureFormat format, DDSPixel pixel, int x, int y);

// For all formats but the blocks and the one with a palette.
std::vector<std::uint8_t> packPixels(DDSTextureFormat format, const DDSWorkImage& image);

} // namespace zoneforge
