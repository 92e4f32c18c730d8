// Files that the device reads too.
#include "outside/mathgfx/ImageFormats.h"
#include "platform/pictures/PictureFile.h"

#include <cstdlib>
#include <cstring>
#include <limits>

static G_Image toImage(const pictures::Picture& picture) {
    G_Image image(picture.width, picture.height);
    image.setAlpha(picture.hasAlpha);
    static_assert(sizeof(G_Color) == sizeof(pictures::Pixel)); // with the channels in the same order
    std::memcpy(static_cast<void*>(image.getPixels()), picture.pixels.data(),
                picture.pixels.size() * sizeof(G_Color));
    return image;
}

G_Image G_decodeJpeg(G_Bytes file) {
    std::string reason;
    const auto picture = pictures::readJpeg(file, reason);
    if (!picture) R_throw<G_ImageLoaderException>("the JPEG image", reason.c_str());
    return toImage(*picture);
}

[[noreturn]] static void fail(const char* reason) {
    R_throw<G_ImageLoaderException>("the BMP image", reason);
}

// The decoder takes missing data for zeros, so what the header claims is checked here.
static void checkLength(G_Bytes file) {
    constexpr std::size_t oldHeaderEnd = 26, headerEnd = 54;
    if (file.size() < oldHeaderEnd) fail("it is cut short");
    const bool old = G_little32(&file[14]) == 12;
    if (!old && file.size() < headerEnd) fail("it is cut short");

    const long long width = old ? G_little16(&file[18]) : std::int32_t(G_little32(&file[18]));
    const long long height =
        std::abs(old ? (long long)G_little16(&file[20]) : std::int32_t(G_little32(&file[22])));
    const long long bits = G_little16(&file[old ? 24 : 28]);
    if (width <= 0 || height == 0 || width > std::numeric_limits<int>::max() / height)
        R_throw<G_ImageException_IllegalSize>(width, height);
    const long long rowSize = (width * bits + 31) / 32 * 4;
    if (G_little32(&file[10]) + rowSize * (height - 1) + (width * bits + 7) / 8 > (long long)file.size())
        fail("it is cut short");
}

G_Image G_decodeBmp(G_Bytes file) {
    checkLength(file);
    std::string reason;
    const auto picture = pictures::read(file, reason);
    if (!picture) fail(reason.c_str());
    return toImage(*picture);
}
