#include "platform/pictures/PictureFile.h"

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

std::optional<Picture> read(std::span<const std::uint8_t> file, std::string& reason) {
    if (file.size() > 2 && file[0] == 0xFF && file[1] == 0xD8) return readJpeg(file, reason);
    if (file.size() > std::numeric_limits<int>::max()) return reason = "it is too large", std::nullopt;
    const int size = int(file.size());
    Picture picture;
    int channels = 0;
    const bool isKnown = stbi_info_from_memory(file.data(), size, &picture.width, &picture.height, &channels);
    if (isKnown && (long long)picture.width * picture.height > MostPixels)
        return reason = "it is too large", std::nullopt;
    const std::unique_ptr<stbi_uc, decltype(&std::free)> decoded(
        stbi_load_from_memory(file.data(), size, &picture.width, &picture.height, &channels, 4), std::free);
    if (!decoded) return reason = stbi_failure_reason(), std::nullopt;

    picture.hasAlpha = channels == 2 || channels == 4;
    picture.pixels.resize(std::size_t(picture.width) * std::size_t(picture.height));
    const stbi_uc* from = decoded.get();
    for (Pixel& pixel : picture.pixels) {
        pixel = {from[2], from[1], from[0], from[3]};
        from += 4;
    }
    return picture;
}

} // namespace pictures
