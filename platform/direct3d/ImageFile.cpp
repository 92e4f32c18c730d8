#include "platform/direct3d/ImageFile.h"

#include "outside/dds/Header.h"

#include <bit>
#include <cstring>

#define STB_IMAGE_IMPLEMENTATION
#define STB_IMAGE_STATIC
#define STBI_NO_JPEG // damaged ones would write past its tables
#define STBI_NO_STDIO
#include <stb/stb_image.h>

namespace direct3d {

namespace {

using dds::Header;

const PixelFormat* ddsFormat(const Header& header) {
    if (header.pixelFlags & Header::HasFourCC) {
        const PixelFormat* format = findFormat(static_cast<D3DFORMAT>(header.fourCC));
        return format && format->kind == PixelFormat::Kind::Blocks ? format : nullptr;
    }
    constexpr D3DFORMAT candidates[] = {
        D3DFMT_A8R8G8B8, D3DFMT_X8R8G8B8, D3DFMT_R8G8B8,   D3DFMT_R5G6B5, D3DFMT_A1R5G5B5,
        D3DFMT_X1R5G5B5, D3DFMT_A4R4G4B4, D3DFMT_X4R4G4B4, D3DFMT_R3G3B2, D3DFMT_A8R3G3B2,
        D3DFMT_A8L8,     D3DFMT_L8,       D3DFMT_A8,
    };
    auto mask = [](Channel channel) { return ((1u << channel.bits) - 1) << channel.shift; };
    const DWORD alpha = header.pixelFlags & (Header::HasAlpha | Header::AlphaOnly) ? header.alphaMask : 0;
    for (D3DFORMAT candidate : candidates) {
        const PixelFormat* format = findFormat(candidate);
        if (format->bytes * 8 == header.bitsPerPixel && mask(format->red) == header.redMask &&
            mask(format->green) == header.greenMask && mask(format->blue) == header.blueMask &&
            mask(format->alpha) == alpha) {
            return format;
        }
    }
    return nullptr;
}

ImageFile readDds(std::span<const BYTE> file, std::string& error) {
    const std::optional<Header> header = Header::read(file);
    if (!header) return error = "the DDS header is cut off or damaged", ImageFile();
    const PixelFormat* format = ddsFormat(*header);
    const DWORD width = header->width, height = header->height;
    constexpr DWORD limit = 16384;
    if (!format) return error = "the DDS pixel format is not known", ImageFile();
    if (width == 0 || height == 0 || width > limit || height > limit) {
        error =
            "the DDS picture claims " + std::to_string(width) + " x " + std::to_string(height) + " pixels";
        return {};
    }
    const DWORD levels = header->flags & Header::HasLevelCount && header->levelCount ? header->levelCount : 1;
    if (levels > static_cast<DWORD>(std::bit_width(std::max(width, height)))) {
        return error = "the DDS picture claims " + std::to_string(levels) + " levels", ImageFile();
    }
    const bool isCube = header->caps2 & Header::CubeMap;
    if (isCube && ((header->caps2 & Header::AllFaces) != Header::AllFaces || width != height)) {
        return error = "the DDS cube map lacks faces", ImageFile();
    }
    ImageFile image;
    std::span<const BYTE> rest = file.subspan(sizeof(Header));
    image.faces.resize(isCube ? 6 : 1);
    for (std::vector<PixelView>& face : image.faces) {
        for (DWORD level = 0; level < levels; ++level) {
            const DWORD levelWidth = std::max(1u, width >> level),
                        levelHeight = std::max(1u, height >> level);
            const std::size_t pitch = format->rowBytes(levelWidth), size = pitch * format->rows(levelHeight);
            if (size > rest.size()) {
                error = "the DDS picture needs " + std::to_string(size) + " bytes for level " +
                        std::to_string(level) + " and has " + std::to_string(rest.size());
                return {};
            }
            face.push_back({format, rest.data(), pitch, levelWidth, levelHeight});
            rest = rest.subspan(size);
        }
    }
    return image;
}

} // namespace

ImageFile readImageFile(std::span<const BYTE> file, std::string& error) {
    if (file.size() >= 4 && std::memcmp(file.data(), "DDS ", 4) == 0) return readDds(file, error);
    int width = 0, height = 0, channels = 0;
    if (file.size() > 0x7FFFFFFF) return error = "the file is too large", ImageFile();
    const auto length = static_cast<int>(file.size());
    BYTE* pixels = stbi_load_from_memory(file.data(), length, &width, &height, &channels, 4);
    if (!pixels) return error = stbi_failure_reason(), ImageFile();
    ImageFile image;
    image.decoded.reset(pixels, stbi_image_free);
    const std::size_t count = std::size_t(width) * static_cast<std::size_t>(height);
    for (std::size_t i = 0; i < count; ++i) std::swap(pixels[4 * i], pixels[4 * i + 2]);
    const bool hasTransparency = channels == 2 || channels == 4;
    image.faces = {
        {{findFormat(hasTransparency ? D3DFMT_A8R8G8B8 : D3DFMT_X8R8G8B8), pixels,
          static_cast<std::size_t>(width) * 4, static_cast<UINT>(width), static_cast<UINT>(height)}}};
    return image;
}

} // namespace direct3d
