#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

class G_Image;

// What a DDS file says about itself.
struct G_DdsHeader {
    static constexpr std::size_t size = 128; // with the four letters in front
    static constexpr std::uint32_t DXT1 = 0x31545844, DXT3 = 0x33545844, DXT5 = 0x35545844;

    int width, height;
    int mipmapCount;      // 1 when there is only the image itself
    bool cube;            // the faces follow each other, each with all its levels
    int faceCount;        // 1 unless it is a cube map
    std::uint32_t fourCC; // 0 for plain pixels
    bool alpha;

    // Plain pixels only.
    int bitsPerPixel;
    bool luminance;
    std::uint32_t redMask, greenMask, blueMask, alphaMask;

    // Throws G_ImageLoaderException_DDSDecode when the file is none, is cut short or of a kind not read.
    explicit G_DdsHeader(std::span<const std::uint8_t> file);

    // Bytes of one level of one face.
    std::size_t levelSize(int level) const;
    // Bytes of one face from a level on.
    std::size_t faceSize(int firstLevel = 0) const;
};

// Plain pixels of the largest level; the faces of a cube map side by side.
G_Image G_decodeDds(const G_DdsHeader& header, std::span<const std::uint8_t> file);
