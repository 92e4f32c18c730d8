/*
 * Finds the pictures in the bytes of an image file and describes them as PixelViews. readImageFile
 * looks at the first four bytes: DDS files go to readDds, which checks the header and points into
 * the file itself, while everything else is decoded by pictures::read and the view points into the
 * decoded memory.
 */
#include "platform/direct3d/ImageFile.h"

#include "outside/dds/Header.h"
#include "platform/pictures/PictureFile.h"

#include <bit>
#include <cstring>

namespace direct3d {

namespace {

using dds::Header;

const PixelFormat* ddsFormat(const Header& header) {
    if (header.pixelFlags & Header::HasFourCC) {
        const PixelFormat* format = findFormat(static_cast<D3DFORMAT>(header.fourCC));
        // A code for any other kind of format is refused, even one that findFormat knows.
        return format && format->kind == PixelFormat::Kind::Blocks ? format : nullptr;
    }
    constexpr D3DFORMAT candidates[] = {
        D3DFMT_A8R8G8B8, D3DFMT_X8R8G8B8, D3DFMT_R8G8B8,   D3DFMT_R5G6B5, D3DFMT_A1R5G5B5,
        D3DFMT_X1R5G5B5, D3DFMT_A4R4G4B4, D3DFMT_X4R4G4B4, D3DFMT_R3G3B2, D3DFMT_A8R3G3B2,
        D3DFMT_A8L8,     D3DFMT_L8,       D3DFMT_A8,
    };
    // For the red of D3DFMT_R5G6B5, 5 bits at shift 11, this gives 31 << 11 = 0xF800. A channel
    // without bits gives 0, so the header must have 0 there too.
    auto mask = [](Channel channel) { return ((1u << channel.bits) - 1) << channel.shift; };
    // The alpha mask counts only if a flag says so; otherwise stray bits in it would keep the
    // picture from matching a format without alpha.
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
    // A side of 256 has a bit width of 9 and so at most 9 levels, from 256 down to 1.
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
        // The file holds all levels of one face before the next face. A picture of 8 x 2 has the
        // levels 8 x 2, 4 x 1, 2 x 1 and 1 x 1: a side that would shift to 0 stays 1.
        for (DWORD level = 0; level < levels; ++level) {
            const DWORD levelWidth = std::max(1u, width >> level),
                        levelHeight = std::max(1u, height >> level);
            const std::size_t pitch = format->rowBytes(levelWidth), size = pitch * format->rows(levelHeight);
            // Checked before the view is made, so that no view reaches past the end of the file.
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
    const auto decoded = std::make_shared<std::optional<pictures::Picture>>(pictures::read(file, error));
    if (!*decoded) return {};
    const auto& [width, height, hasAlpha, pixels] = **decoded;
    ImageFile image;
    // The view below points into this memory, which lives as long as some copy of the image holds
    // decoded.
    image.decoded = decoded;
    image.faces = {{{findFormat(hasAlpha ? D3DFMT_A8R8G8B8 : D3DFMT_X8R8G8B8),
                     reinterpret_cast<const BYTE*>(pixels.data()), static_cast<std::size_t>(width) * 4,
                     static_cast<UINT>(width), static_cast<UINT>(height)}}};
    return image;
}

} // namespace direct3d
