/*
 * Decodes a BMP file in memory into a G_Image by way of stb_image. checkLength has to run first,
 * because the decoder would fill in missing data instead of failing.
 */
#include "outside/mathgfx/ImageFormats.h"

#include <cstdlib>
#include <limits>
#include <memory>

#define STB_IMAGE_IMPLEMENTATION
#define STB_IMAGE_STATIC
#define STBI_ONLY_BMP
#define STBI_NO_STDIO
#include <stb/stb_image.h>

[[noreturn]] static void fail(const char* reason) {
    R_throw<G_ImageLoaderException>("the BMP image", reason);
}

// The decoder takes missing data for zeros, so what the header claims is checked here.
static void checkLength(G_Bytes file) {
    // The file header takes 14 bytes; the old info header adds 12 and the newer one at least 40.
    constexpr std::size_t oldHeaderEnd = 26, headerEnd = 54;
    if (file.size() < oldHeaderEnd) fail("it is cut short");
    const bool old = G_little32(&file[14]) == 12;
    if (!old && file.size() < headerEnd) fail("it is cut short");

    const long long width = old ? G_little16(&file[18]) : std::int32_t(G_little32(&file[18]));
    // A negative height marks rows stored from the top. The value is widened to long long before
    // abs, so the lowest 32-bit number has a positive counterpart.
    const long long height =
        std::abs(old ? (long long)G_little16(&file[20]) : std::int32_t(G_little32(&file[22])));
    const long long bits = G_little16(&file[old ? 24 : 28]);
    if (width <= 0 || height == 0 || width > std::numeric_limits<int>::max() / height)
        R_throw<G_ImageException_IllegalSize>(width, height);
    // Rows are padded to four bytes: 3 pixels of 24 bits take 9 bytes and occupy 12. The last row
    // is counted without its padding below.
    const long long rowSize = (width * bits + 31) / 32 * 4;
    if (G_little32(&file[10]) + rowSize * (height - 1) + (width * bits + 7) / 8 > (long long)file.size())
        fail("it is cut short");
}

G_Image G_decodeBmp(G_Bytes file) {
    checkLength(file);
    int width, height, channels;
    const std::unique_ptr<stbi_uc, decltype(&std::free)> decoded(
        stbi_load_from_memory(file.data(), int(file.size()), &width, &height, &channels, 4), std::free);
    if (!decoded) fail(stbi_failure_reason());

    G_Image image(width, height);
    // Four channels were asked for, but `channels` still tells how many the file itself had.
    image.setAlpha(channels == 4);
    G_Color* pixels = image.getPixels();
    const stbi_uc* from = decoded.get();
    for (std::size_t i = 0, count = std::size_t(width) * height; i < count; ++i, from += 4)
        pixels[i] = {from[0], from[1], from[2], from[3]};
    return image;
}
