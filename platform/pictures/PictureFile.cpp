/*
 * Turns the bytes of a picture file into pixels, or into nothing and a reason. The first two bytes
 * choose the way: JPEG goes to its own reader, BMP must first prove as long as its header claims,
 * and the rest goes straight to stb_image. BMP and the rest share one decoding step, which keeps
 * the size limit and reorders the channels.
 */
#include "platform/pictures/PictureFile.h"

#include <cstdlib>
#include <limits>
#include <memory>

#define STB_IMAGE_IMPLEMENTATION
#define STB_IMAGE_STATIC
#define STBI_ONLY_PNG
#define STBI_ONLY_BMP
#define STBI_ONLY_TGA
#define STBI_NO_STDIO
#include <stb/stb_image.h>

namespace pictures {

using Bytes = std::span<const std::uint8_t>;

static std::optional<Picture> decode(Bytes file, std::string& reason) {
    if (file.size() > std::numeric_limits<int>::max()) return reason = "it is too large", std::nullopt;
    const int size = int(file.size());
    Picture picture;
    int channels = 0;
    // Reads the header alone, so that a vast claim is refused before memory is taken for its
    // pixels.
    const bool isKnown = stbi_info_from_memory(file.data(), size, &picture.width, &picture.height, &channels);
    if (isKnown && (long long)picture.width * picture.height > MostPixels)
        return reason = "it is too large", std::nullopt;
    const std::unique_ptr<stbi_uc, decltype(&std::free)> decoded(
        stbi_load_from_memory(file.data(), size, &picture.width, &picture.height, &channels, 4), std::free);
    if (!decoded) {
        const char* const why = stbi_failure_reason(); // null or empty for some damaged PNG files
        return reason = why && *why ? why : "it is damaged", std::nullopt;
    }

    // The file's own count, though four were asked for: 2 is gray with alpha, 4 is color with
    // alpha.
    picture.hasAlpha = channels == 2 || channels == 4;
    picture.pixels.resize(std::size_t(picture.width) * std::size_t(picture.height));
    const stbi_uc* from = decoded.get();
    for (Pixel& pixel : picture.pixels) {
        pixel = {from[2], from[1], from[0], from[3]};
        from += 4;
    }
    return picture;
}

static bool beginsWith(Bytes file, std::uint8_t first, std::uint8_t second) {
    return file.size() > 1 && file[0] == first && file[1] == second;
}

std::optional<Picture> read(Bytes file, std::string& reason) {
    if (beginsWith(file, 0xFF, 0xD8)) return readJpeg(file, reason);
    if (beginsWith(file, 'B', 'M')) return readBmp(file, reason);
    return decode(file, reason);
}

// The decoder takes missing data for zeros, so what the header claims is compared with the file.
static bool isWholeBmp(Bytes file) {
    const auto number = [&](std::size_t at, int bytes) {
        std::uint32_t value = 0;
        while (bytes--) value = value << 8 | file[at + std::size_t(bytes)];
        return value;
    };
    constexpr std::size_t oldHeaderEnd = 26, headerEnd = 54;
    if (file.size() < oldHeaderEnd) return false;
    const bool isOld = number(14, 4) == 12;
    if (!isOld && file.size() < headerEnd) return false;
    // A negative height is widened before its sign goes, since the lowest 32-bit value has no
    // positive twin. Rows are padded to four bytes: 3 pixels of 24 bits fill 9 bytes and take 12.
    const long long width = isOld ? number(18, 2) : std::int32_t(number(18, 4)),
                    height = isOld ? number(20, 2) : std::abs((long long)std::int32_t(number(22, 4))),
                    bits = number(isOld ? 24 : 28, 2), rowSize = (width * bits + 31) / 32 * 4;
    // The last row counts without its padding: 3 x 2 pixels of 24 bits at offset 54 need 54 + 12 +
    // 9 = 75 bytes.
    return width > 0 && height > 0 && width * height <= MostPixels &&
           number(10, 4) + rowSize * (height - 1) + (width * bits + 7) / 8 <= (long long)file.size();
}

std::optional<Picture> readBmp(Bytes file, std::string& reason) {
    if (!beginsWith(file, 'B', 'M')) return reason = "it is of another kind", std::nullopt;
    if (!isWholeBmp(file)) return reason = "it is cut short", std::nullopt;
    return decode(file, reason);
}

} // namespace pictures
