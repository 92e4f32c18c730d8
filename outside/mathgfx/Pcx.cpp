/*
 * Decodes a PCX file with 8 bits a plane into an opaque image, from either one plane of palette
 * indices or three planes of red, green and blue. The header is checked first, then the palette is
 * cut off the end, and what remains is unpacked line by line. Whatever does not fit ends in fail,
 * which throws.
 */
#include "outside/mathgfx/ImageFormats.h"

[[noreturn]] static void fail(const char* reason) {
    R_throw<G_ImageLoaderException>("the PCX image", reason);
}

G_Image G_decodePcx(G_Bytes file) {
    constexpr std::size_t headerSize = 128, paletteSize = 1 + 3 * 256;
    if (file.size() < headerSize || file[0] != 10) fail("it is no PCX file or cut short");
    // Both corners in the header belong to the picture: columns 0 to 20 give 20 - 0 + 1 = 21.
    const int width = int(G_little16(&file[8])) - int(G_little16(&file[4])) + 1;
    const int height = int(G_little16(&file[10])) - int(G_little16(&file[6])) + 1;
    const int planes = file[65], planeWidth = G_little16(&file[66]);
    if (file[2] != 1 || file[3] != 8 || (planes != 1 && planes != 3))
        fail("only 256 colours and 24 bits a pixel are supported");
    // A plane may be wider than the picture, and the surplus is skipped. A narrower one would let
    // the pixel loop read past the end of the line.
    if (width <= 0 || height <= 0 || planeWidth < width) fail("its size makes no sense");

    G_Bytes data = file.subspan(headerSize);
    const std::uint8_t* palette = nullptr;
    if (planes == 1) {
        if (data.size() < paletteSize || data[data.size() - paletteSize] != 12)
            fail("its palette is missing");
        palette = &data[data.size() - paletteSize] + 1;
        data = data.first(data.size() - paletteSize);
    }

    // Two bytes give a run of up to 63.
    constexpr std::size_t longestRun = 63;
    const std::size_t lineSize = std::size_t(planes) * planeWidth;
    if (data.size() / 2 * longestRun + 1 < lineSize * height) fail("it is cut short");

    G_Image image(width, height);
    image.setAlpha(false);
    std::vector<std::uint8_t> line(lineSize);
    std::size_t at = 0;
    unsigned run = 0;
    std::uint8_t value = 0;
    for (int y = 0; y < height; ++y) {
        for (std::uint8_t& byte : line) { // a run may go on into the next line
            // A loop and not a condition, because a run may have the length 0 and then yields
            // nothing.
            while (run == 0) {
                if (at == data.size()) fail("it is cut short");
                value = data[at++];
                run = 1;
                // Values below 0xC0 stand for themselves. 0xC5 0x20 gives five bytes of 0x20, and
                // a single 0xC0 has to be stored as 0xC1 0xC0.
                if (value < 0xC0) break;
                run = value & 0x3F;
                if (at == data.size()) fail("it is cut short");
                value = data[at++];
            }
            byte = value;
            --run;
        }
        for (int x = 0; x < width; ++x) {
            if (palette) {
                const std::uint8_t* colour = palette + 3 * line[x];
                image.getPixel(x, y) = {colour[0], colour[1], colour[2]};
            } else {
                image.getPixel(x, y) = {line[x], line[planeWidth + x], line[2 * planeWidth + x]};
            }
        }
    }
    return image;
}
