/*
 * Converts between TGA files and images. Decoding compares the header with the length of the file
 * before it allocates the image, reads the palette if the pixels need one, and then converts the
 * pixels either directly or through readPackets. PixelReader serves both palette entries and
 * pixels. Rows and columns are put in order last, so the steps before need not care where the
 * picture starts. Encoding writes plain 32-bit pixels from the bottom row up.
 */
#include "outside/mathgfx/ImageFormats.h"

#include <algorithm>
#include <array>
#include <cstring>

namespace {

constexpr std::size_t headerSize = 18;

[[noreturn]] void fail(const char* reason) { R_throw<G_ImageLoaderException>("the TGA image", reason); }

// RunLength is a bit added to one of the others: 10 is packed TrueColour, since 10 & ~8 = 2.
enum Encoding { Indexed = 1, TrueColour = 2, Grey = 3, RunLength = 8 };

// Turns the pixels of a file, or the entries of its palette, into colours.
struct PixelReader {
    int bits;
    const G_Color* palette = nullptr;

    // Rounded up to whole bytes, so 15 bits take 2.
    std::size_t size() const { return (bits + 7) / 8; }

    G_Color read(const std::uint8_t* at) const {
        // No check is needed: the palette has 256 entries, as many as a byte has values.
        if (palette) return palette[*at];
        switch (bits) {
        case 8:
            return {*at, *at, *at};
        case 24:
            return {at[2], at[1], at[0]};
        case 32:
            return {at[2], at[1], at[0], at[3]};
        default: {
            const unsigned pixel = G_little16(at);
            const auto channel = [&](int shift) {
                const unsigned five = pixel >> shift & 31;
                // The upper bits are repeated below, so that the range is filled: 31 becomes 248 |
                // 7 = 255 and 16 becomes 128 | 4 = 132.
                return std::uint8_t(five << 3 | five >> 2);
            };
            return {channel(10), channel(5), channel(0)};
        }
        }
    }

    void read(const std::uint8_t* from, G_Color* to, std::size_t count) const {
        if (bits == 32) {
            // The file stores blue, green, red, alpha, which is the layout of G_Color in memory.
            std::memcpy(static_cast<void*>(to), from, count * sizeof(G_Color));
        } else if (bits == 24) {
            for (std::size_t i = 0; i < count; ++i) to[i] = {from[3 * i + 2], from[3 * i + 1], from[3 * i]};
        } else {
            for (std::size_t i = 0; i < count; ++i) to[i] = read(from + i * size());
        }
    }
};

// A packet holds up to 128 pixels: a count, then one pixel to repeat or all of them. Packets may cross rows.
void readPackets(G_Bytes data, const PixelReader& reader, G_Color* to, std::size_t count) {
    std::size_t at = 0;
    while (count > 0) {
        if (at == data.size()) fail("it is cut short");
        const std::uint8_t packet = data[at++];
        // Cut to what the image still has room for, as the last packet may claim more. 0x82
        // repeats one pixel three times, while 0x02 is followed by three pixels.
        const std::size_t length = std::min<std::size_t>((packet & 127) + 1, count);
        const bool repeats = packet & 128;
        const std::size_t bytes = (repeats ? 1 : length) * reader.size();
        // Compared with the remainder, which cannot wrap because `at` never exceeds the size.
        if (bytes > data.size() - at) fail("it is cut short");
        if (repeats)
            std::fill_n(to, length, reader.read(&data[at]));
        else
            reader.read(&data[at], to, length);
        at += bytes;
        to += length;
        count -= length;
    }
}

} // namespace

G_Image G_decodeTga(G_Bytes file) {
    if (file.size() < headerSize) fail("it is cut short");
    const int encoding = file[2] & ~RunLength, bits = file[16], flags = file[17];
    const bool packed = file[2] & RunLength;
    const int width = G_little16(&file[12]), height = G_little16(&file[14]);
    // True-colour files may carry a palette too. It is not used then, but its length is still
    // needed to find the pixels.
    const std::size_t paletteFirst = G_little16(&file[3]), paletteCount = file[1] ? G_little16(&file[5]) : 0;
    const PixelReader paletteReader{file[7]};

    const auto isColour = [](int size) { return size == 15 || size == 16 || size == 24 || size == 32; };
    const bool known =
        (encoding == Indexed && bits == 8 && paletteCount > 0 && isColour(paletteReader.bits)) ||
        (encoding == TrueColour && isColour(bits)) || (encoding == Grey && bits == 8);
    if (!known) fail("its kind of pixels is not supported");
    if (width == 0 || height == 0) fail("it has no pixels");

    const std::size_t paletteStart = headerSize + file[0];
    const std::size_t dataStart = paletteStart + paletteCount * paletteReader.size();
    if (dataStart > file.size()) fail("it is cut short");
    const G_Bytes data = file.subspan(dataStart);

    PixelReader reader{bits};
    std::array<G_Color, 256> palette;
    if (encoding == Indexed) {
        // Indices for which the file stores no entry come out black.
        palette.fill({0, 0, 0});
        for (std::size_t i = 0; i < paletteCount && paletteFirst + i < palette.size(); ++i)
            palette[paletteFirst + i] = paletteReader.read(&file[paletteStart + i * paletteReader.size()]);
        reader.palette = palette.data();
    }

    const std::size_t count = std::size_t(width) * height;
    // The least a packed file can take is one packet for every 128 pixels: 300 pixels of 3 bytes
    // need 3 * (1 + 3) = 12 bytes. readPackets still checks each packet, since shorter ones need
    // more.
    const std::size_t least = packed ? (count + 127) / 128 * (1 + reader.size()) : count * reader.size();
    if (data.size() < least) fail("it is cut short");

    G_Image image(width, height);
    // With a palette, the size of its entries decides about alpha, not the 8 bits of an index.
    image.setAlpha((encoding == Indexed ? paletteReader.bits : bits) == 32);
    G_Color* pixels = image.getPixels();
    if (packed)
        readPackets(data, reader, pixels, count);
    else
        reader.read(data.data(), pixels, count);

    constexpr int fromRight = 16, fromTop = 32;
    if (flags & fromRight)
        for (int y = 0; y < height; ++y) std::reverse(pixels + y * width, pixels + (y + 1) * width);
    // Swapping stops at half the height; the middle row of an odd number stays where it is.
    if (!(flags & fromTop))
        for (int y = 0; y < height / 2; ++y)
            std::swap_ranges(pixels + y * width, pixels + (y + 1) * width, pixels + (height - 1 - y) * width);
    return image;
}

G_Image::Buffer G_encodeTga(const G_Image& image) {
    const int width = image.getWidth(), height = image.getHeight();
    // The header has 16 bits for each side.
    if (width > 0xFFFF || height > 0xFFFF) R_throw<G_ImageException_IllegalSize>(width, height);

    constexpr int alphaBits = 8;
    const std::size_t rowSize = std::size_t(width) * sizeof(G_Color);
    G_Image::Buffer file(headerSize + rowSize * height);
    file[2] = TrueColour;
    file[12] = std::uint8_t(width), file[13] = std::uint8_t(width >> 8);
    file[14] = std::uint8_t(height), file[15] = std::uint8_t(height >> 8);
    file[16] = 32;
    file[17] = alphaBits; // rows from the bottom, which every reader knows
    // An empty row has no first pixel to take the address of, hence the test of the width.
    for (int y = 0; y < height && width > 0; ++y)
        std::memcpy(&file[headerSize + (height - 1 - y) * rowSize], &image.getPixel(0, y), rowSize);
    return file;
}
