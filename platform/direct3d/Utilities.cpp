/*
 * Assembles shaders into buffers and brings pictures from memory, from surfaces and from image
 * files into textures, with conversion and scaling done on the processor. The surface loaders and
 * the file loaders meet in load, which writes the source straight to the storage where layout and
 * size agree and otherwise goes through converted pixels. The file loaders read the image first,
 * create the texture from its size and format, let loadFile fill the faces and then have
 * fillLevels derive the levels that the file lacks. Errors travel up as an HRESULT, and a step
 * that fails ends the work.
 */
#include "platform/direct3d/Utilities.h"

#include "platform/direct3d/Failure.h"
#include "platform/direct3d/ImageFile.h"
#include "platform/direct3d/ShaderCode.h"
#include "platform/direct3d/Storage.h"

#include <cstring>

using direct3d::fail;
using direct3d::Image;
using direct3d::PixelFormat;
using direct3d::PixelView;
using direct3d::Pointer;
using direct3d::refuse;
using direct3d::Storage;

// The source is translated here just to find its errors: the buffer carries the preprocessed text,
// and the result of the translation is dropped.
HRESULT D3DXAssembleShader(const char* source, UINT length, const D3DXMACRO* defines, DWORD,
                           ID3DXBuffer** shader, ID3DXBuffer** errors) {
    // Cleared before the first check, so that a failure leaves no old pointer in the caller's
    // hands.
    if (shader) *shader = nullptr;
    if (errors) *errors = nullptr;
    if (!source) return refuse("D3DXAssembleShader without a source");
    std::string problems;
    const std::string text = direct3d::preprocessShader({source, length}, defines, problems);
    // Text that the preprocessor complained about is not translated, so the errors of the first
    // step are not mixed with those that follow from them.
    if (problems.empty()) direct3d::translateShader(text, problems);
    if (!problems.empty()) {
        // The added zero byte lets the buffer be read as a C string; GetBufferSize counts it.
        if (errors) *errors = new ID3DXBuffer(problems + '\0');
        return fail(D3DXERR_INVALIDDATA, problems);
    }
    if (shader) {
        // The mark and the length of the text stand before it, eight bytes together, so a text of
        // 100 bytes makes a buffer of 108.
        const DWORD head[] = {direct3d::assembledMark, static_cast<DWORD>(text.size())};
        *shader = new ID3DXBuffer(std::string(reinterpret_cast<const char*>(head), sizeof head) + text);
    }
    return D3D_OK;
}

namespace {

// Pictures are scaled and converted on the processor; the common case of equal sizes and a plain filter goes
// row by row without a detour.
HRESULT load(Storage& target, UINT face, UINT level, const RECT& part, const PixelView& source,
             DWORD filter) {
    // The rectangle must have passed checkPart: a right edge left of the left one would turn into
    // a huge unsigned width.
    const auto width = static_cast<UINT>(part.right - part.left),
               height = static_cast<UINT>(part.bottom - part.top);
    const PixelFormat& format = target.format();
    // The source keeps its own pitch here, so padding between its rows does no harm. The filter
    // does not matter, as nothing is scaled.
    if (isSameLayout(*source.format, format) && source.width == width && source.height == height) {
        return target.write(face, level, part, source.data, source.pitch);
    }
    // The rows of the converted picture follow each other without a gap. Both numbers come from
    // the format, because block formats count rows of blocks and not of pixels.
    const UINT pitch = format.rowBytes(width);
    std::vector<BYTE> converted(std::size_t(pitch) * format.rows(height));
    const direct3d::PixelTarget to{&format, converted.data(), pitch, width, height};
    if (source.width == width && source.height == height) {
        direct3d::copyPixels(source, to);
    } else {
        // Point sampling has its own path; the other filters share one resize, so linear, triangle
        // and box give the same picture.
        const Image image = direct3d::decodePixels(source);
        direct3d::encodePixels(filter == D3DX_FILTER_POINT ? direct3d::resizeNearest(image, width, height)
                                                           : direct3d::resize(image, width, height),
                               to);
    }
    return target.write(face, level, part, converted.data(), pitch);
}

// The part of a picture in memory.
bool cut(const PixelView& whole, const RECT& part, PixelView* result) {
    // Blocks cannot be split, so in block formats a part must begin at multiples of four. Its
    // right and bottom edges are free, since a picture may end inside a block.
    const bool isBlocks = whole.format->kind == PixelFormat::Kind::Blocks;
    if (part.left < 0 || part.top < 0 || part.left >= part.right || part.top >= part.bottom ||
        (isBlocks && (part.left % 4 || part.top % 4))) {
        return false;
    }
    const auto left = static_cast<UINT>(part.left), top = static_cast<UINT>(part.top);
    *result = whole;
    // In a block format, a part at left 8 and top 4 starts one pitch down, for one row of blocks,
    // and two blocks in.
    result->data += std::size_t(whole.format->rows(top)) * whole.pitch + whole.format->rowBytes(left);
    result->width = static_cast<UINT>(part.right) - left;
    result->height = static_cast<UINT>(part.bottom) - top;
    return true;
}

} // namespace

HRESULT D3DXLoadSurfaceFromMemory(IDirect3DSurface9* target, const RECT* targetPart, const void* source,
                                  D3DFORMAT sourceFormat, UINT sourcePitch, const RECT* sourcePart,
                                  DWORD filter) {
    // An unknown source format gives null and is refused along with the depth formats, whose
    // values are no colours.
    const PixelFormat* format = direct3d::findFormat(sourceFormat);
    if (!target || !source || !sourcePart || !format || format->kind == PixelFormat::Kind::Depth) {
        return refuse("D3DXLoadSurfaceFromMemory without a picture that it can read");
    }
    RECT part;
    if (HRESULT result = target->storage().checkPart(target->level(), targetPart, &part); FAILED(result))
        return result;
    PixelView view;
    // Bare memory has no size to check against, hence the zeros: cut takes width and height from
    // the source rectangle, and the caller answers for the memory behind it.
    if (!cut({format, static_cast<const BYTE*>(source), sourcePitch, 0, 0}, *sourcePart, &view)) {
        return refuse("the source rectangle makes no sense");
    }
    // A source of 64 x 64 and a target part of 32 x 128 leave 32 x 64 pixels, copied to the part's
    // top-left corner. Both sizes are then equal, so load does not scale.
    if (filter == D3DX_FILTER_NONE) {
        // Without scaling, the smaller of both counts.
        view.width = std::min(view.width, static_cast<UINT>(part.right - part.left));
        view.height = std::min(view.height, static_cast<UINT>(part.bottom - part.top));
        part.right = part.left + static_cast<LONG>(view.width);
        part.bottom = part.top + static_cast<LONG>(view.height);
    }
    return load(target->storage(), target->face(), target->level(), part, view, filter);
}

HRESULT D3DXLoadSurfaceFromSurface(IDirect3DSurface9* target, const RECT* targetPart,
                                   IDirect3DSurface9* source, const RECT* sourcePart, DWORD filter) {
    if (!source) return refuse("D3DXLoadSurfaceFromSurface without a source");
    RECT part;
    if (HRESULT result = source->storage().checkPart(source->level(), sourcePart, &part); FAILED(result))
        return result;
    D3DLOCKED_RECT locked;
    // Locked for reading, so that ending the lock costs no upload.
    if (HRESULT result = source->LockRect(&locked, &part, D3DLOCK_READONLY); FAILED(result)) return result;
    // The locked bits begin at the corner of the part, so the rectangle is moved to 0, 0; the old
    // corner would be counted twice.
    const RECT read{0, 0, part.right - part.left, part.bottom - part.top};
    HRESULT result =
        D3DXLoadSurfaceFromMemory(target, targetPart, locked.pBits, source->storage().description().format,
                                  static_cast<UINT>(locked.Pitch), &read, filter);
    // The result is kept until here so that the lock ends after a failed load too. The bits must
    // stay locked while the load reads them.
    source->UnlockRect();
    return result;
}

namespace {

// Halves a picture in bands, since a whole one takes sixteen bytes a pixel in between.
Image halve(const PixelView& from) {
    // Must stay a multiple of four, so that a band starts on a whole row of blocks, and even, so
    // that it gives whole rows of the half picture. A height of 20 is read in bands of 8, 8 and 4
    // rows, which land at rows 0, 4 and 8 of the result. Width and height of the source must be
    // even.
    constexpr UINT Rows = 8; // what stays in the cache
    Image half(from.width / 2, from.height / 2);
    for (UINT y = 0; y < from.height; y += Rows) {
        const UINT rows = std::min(Rows, from.height - y);
        const Image band = direct3d::decodePixels(
            {from.format, from.data + from.format->rows(y) * from.pitch, from.pitch, from.width, rows});
        std::ranges::copy(direct3d::resize(band, half.width, rows / 2).pixels,
                          half.pixels.begin() + std::size_t(y / 2) * half.width);
    }
    return half;
}

// Each level from the one above it, starting below the given one.
HRESULT fillLevels(Storage& storage, UINT face, UINT from, DWORD filter) {
    const UINT levels = storage.description().levels;
    // No level lies below, as in a texture with a single level or after a file that brought the
    // whole chain.
    if (from + 1 >= levels) return D3D_OK;
    const PixelFormat& format = storage.format();
    const UINT width = storage.width(from), height = storage.height(from), pitch = format.rowBytes(width);
    std::vector<BYTE> pixels(std::size_t(pitch) * format.rows(height));
    const RECT whole{0, 0, static_cast<LONG>(width), static_cast<LONG>(height)};
    // Read back from the storage, so the lower levels follow what was really stored, after scaling
    // and conversion.
    if (HRESULT result = storage.read(face, from, whole, pixels.data(), pitch); FAILED(result)) return result;
    const PixelView top{&format, pixels.data(), pitch, width, height};
    // An odd edge, 1 included, cannot be halved in bands; such a picture is decoded whole and
    // scaled in the loop.
    const bool halves = filter != D3DX_FILTER_POINT && width % 2 == 0 && height % 2 == 0;
    Image image = halves ? halve(top) : direct3d::decodePixels(top);
    for (UINT level = from + 1; level < levels; ++level) {
        const UINT nextWidth = storage.width(level), nextHeight = storage.height(level);
        // After halve the image already has the size of the next level, so the first pass just
        // encodes it. Later passes scale the decoded image and not the encoded bytes, so that the
        // losses of a compressed format do not add up from level to level.
        if (image.width != nextWidth || image.height != nextHeight)
            image = filter == D3DX_FILTER_POINT ? direct3d::resizeNearest(image, nextWidth, nextHeight)
                                                : direct3d::resize(image, nextWidth, nextHeight);
        const UINT nextPitch = format.rowBytes(nextWidth);
        pixels.resize(std::size_t(nextPitch) * format.rows(nextHeight));
        direct3d::encodePixels(image, {&format, pixels.data(), nextPitch, nextWidth, nextHeight});
        const RECT part{0, 0, static_cast<LONG>(nextWidth), static_cast<LONG>(nextHeight)};
        HRESULT result = storage.write(face, level, part, pixels.data(), nextPitch);
        if (FAILED(result)) return result;
    }
    return D3D_OK;
}

// The storage must have a face for each one in the file, which openFile and the kind of texture
// created see to. A face needs at least one picture, since levels - 1 names the last one loaded.
HRESULT loadFile(Storage& storage, const direct3d::ImageFile& image, DWORD filter, DWORD mipFilter) {
    for (UINT face = 0; face < image.faces.size(); ++face) {
        const std::vector<PixelView>& pictures = image.faces[face];
        // With three levels in the file and nine in the texture, levels 0 to 2 are loaded and
        // fillLevels makes 3 to 8 from level 2. Surplus levels of the file are left out.
        const UINT levels = std::min(storage.description().levels, static_cast<UINT>(pictures.size()));
        for (UINT level = 0; level < levels; ++level) {
            RECT whole;
            storage.checkPart(level, nullptr, &whole);
            HRESULT result = load(storage, face, level, whole, pictures[level], filter);
            if (FAILED(result)) return result;
        }
        if (mipFilter == D3DX_FILTER_NONE) continue;
        if (HRESULT result = fillLevels(storage, face, levels - 1, mipFilter); FAILED(result)) return result;
    }
    return D3D_OK;
}

// The file's own format where a device can use it.
D3DFORMAT textureFormat(D3DFORMAT wanted, const PixelView& picture) {
    // D3DX_DEFAULT counts as no wish, like D3DFMT_UNKNOWN.
    if (wanted != D3DFMT_UNKNOWN && wanted != static_cast<D3DFORMAT>(D3DX_DEFAULT)) return wanted;
    if (picture.format->internalFormat) return picture.format->format;
    return picture.format->alpha.bits ? D3DFMT_A8R8G8B8 : D3DFMT_X8R8G8B8;
}

// An image without faces is the sign of failure, for a null file, an unreadable one and one of the
// wrong kind; both callers test for it before they touch faces[0][0].
direct3d::ImageFile openFile(const void* file, UINT size, bool isCube) {
    std::string error;
    direct3d::ImageFile image;
    if (file) image = direct3d::readImageFile({static_cast<const BYTE*>(file), size}, error);
    // Six faces make a cube map, and any other count is taken for a flat picture.
    if (!image.faces.empty() && isCube != (image.faces.size() == 6)) {
        error = isCube ? "the file holds no cube map" : "the file holds a cube map";
        image.faces.clear();
    }
    if (image.faces.empty()) fail(D3DXERR_INVALIDDATA, error);
    return image;
}

UINT orDefault(UINT wanted, UINT own) { return wanted == D3DX_DEFAULT || wanted == 0 ? own : wanted; }

} // namespace

// The loop runs until the storage has no further face, so flat textures and cube maps share it.
HRESULT D3DXFilterTexture(IDirect3DBaseTexture9* texture, DWORD filter) {
    if (!texture) return refuse("D3DXFilterTexture without a texture");
    Storage& storage = *texture->storage();
    for (UINT face = 0; storage.has(face, 0); ++face) {
        if (HRESULT result = fillLevels(storage, face, 0, filter); FAILED(result)) return result;
    }
    return D3D_OK;
}

HRESULT D3DXCreateTextureFromFileInMemoryEx(IDirect3DDevice9* device, const void* file, UINT size, UINT width,
                                            UINT height, UINT levels, DWORD usage, D3DFORMAT format,
                                            D3DPOOL pool, DWORD filter, DWORD mipFilter,
                                            IDirect3DTexture9** texture) {
    if (!device || !texture) return refuse("a texture without a device or a place for it");
    const direct3d::ImageFile image = openFile(file, size, false);
    if (image.faces.empty()) return D3DXERR_INVALIDDATA;
    const PixelView& picture = image.faces[0][0];
    Pointer<IDirect3DTexture9> created;
    // For levels Direct3D takes 0 as the whole chain down to 1 x 1, hence the change from
    // D3DX_DEFAULT.
    HRESULT result = device->CreateTexture(orDefault(width, picture.width), orDefault(height, picture.height),
                                           levels == D3DX_DEFAULT ? 0 : levels, usage,
                                           textureFormat(format, picture), pool, created.receive());
    if (SUCCEEDED(result)) result = loadFile(*created->storage(), image, filter, mipFilter);
    // The caller's pointer is set once the pictures are in; after a failure it keeps its old
    // value.
    if (SUCCEEDED(result)) *texture = created.detach();
    return result;
}

HRESULT D3DXCreateCubeTextureFromFileInMemoryEx(IDirect3DDevice9* device, const void* file, UINT size,
                                                UINT edge, UINT levels, DWORD usage, D3DFORMAT format,
                                                D3DPOOL pool, DWORD filter, DWORD mipFilter,
                                                IDirect3DCubeTexture9** texture) {
    if (!device || !texture) return refuse("a texture without a device or a place for it");
    const direct3d::ImageFile image = openFile(file, size, true);
    if (image.faces.empty()) return D3DXERR_INVALIDDATA;
    // The first face stands for all six: its width is the default edge, and its format decides
    // that of the texture.
    const PixelView& picture = image.faces[0][0];
    Pointer<IDirect3DCubeTexture9> created;
    HRESULT result =
        device->CreateCubeTexture(orDefault(edge, picture.width), levels == D3DX_DEFAULT ? 0 : levels, usage,
                                  textureFormat(format, picture), pool, created.receive());
    if (SUCCEEDED(result)) result = loadFile(*created->storage(), image, filter, mipFilter);
    if (SUCCEEDED(result)) *texture = created.detach();
    return result;
}
