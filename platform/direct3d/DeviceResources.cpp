/*
 * Makes the textures, surfaces, buffers, vertex declarations and shaders that a device hands out.
 * For textures and surfaces a description first becomes a shared Storage, and the interface object
 * then takes that storage over. Shaders arrive as the DWORDs that the assembler packed and are
 * translated here, at creation. Requests are checked first and the caller's pointer is written
 * only on success, so after a failure it still holds what it held before.
 */
#include "platform/direct3d/Core.h"
#include "platform/direct3d/Device.h"
#include "platform/direct3d/Failure.h"

// What a device makes.

using direct3d::refuse;
using direct3d::Storage;

namespace {

// Turns away only the default pool on a lost device. Storage of the other pools goes on to
// Storage::create, so a program can make it before the device is back.
HRESULT createStorage(direct3d::Core& core, Storage::Description description,
                      std::shared_ptr<Storage>* storage) {
    const bool needsDevice = description.pool == D3DPOOL_DEFAULT;
    if (needsDevice && core.presence != direct3d::Core::Presence::Here) return D3DERR_DEVICELOST;
    return Storage::create(core.context, description, storage);
}

} // namespace

HRESULT IDirect3DDevice9::CreateTexture(UINT width, UINT height, UINT levels, DWORD usage, D3DFORMAT format,
                                        D3DPOOL pool, IDirect3DTexture9** texture) {
    if (!texture) return refuse("CreateTexture without a place for the texture");
    std::shared_ptr<Storage> storage;
    // The description takes the format before the usage, the other way round than the parameters
    // of this method. Its first flag is set for cube maps alone.
    HRESULT result =
        createStorage(*m_core, {width, height, levels, format, usage, pool, false, false}, &storage);
    if (SUCCEEDED(result)) *texture = new IDirect3DTexture9(std::move(storage));
    return result;
}

HRESULT IDirect3DDevice9::CreateCubeTexture(UINT edge, UINT levels, DWORD usage, D3DFORMAT format,
                                            D3DPOOL pool, IDirect3DCubeTexture9** texture) {
    if (!texture) return refuse("CreateCubeTexture without a place for the texture");
    // Looks at the usage bit, not at the format, and comes before any storage is made. Other usage
    // bits go on to Storage::create.
    if (usage & D3DUSAGE_DEPTHSTENCIL) return refuse("a cube map cannot hold depths");
    std::shared_ptr<Storage> storage;
    // The edge serves as both width and height: an edge of 256 describes faces of 256 by 256.
    HRESULT result = createStorage(*m_core, {edge, edge, levels, format, usage, pool, true, false}, &storage);
    if (SUCCEEDED(result)) *texture = new IDirect3DCubeTexture9(std::move(storage));
    return result;
}

HRESULT IDirect3DDevice9::CreateRenderTarget(UINT width, UINT height, D3DFORMAT format,
                                             IDirect3DSurface9** surface) {
    if (!surface) return refuse("CreateRenderTarget without a place for the surface");
    std::shared_ptr<Storage> storage;
    // A render target has a single level and always lies in the default pool, so this fails with
    // D3DERR_DEVICELOST while the device is away.
    HRESULT result = createStorage(
        *m_core, {width, height, 1, format, D3DUSAGE_RENDERTARGET, D3DPOOL_DEFAULT, false, false}, &storage);
    if (SUCCEEDED(result)) *surface = new IDirect3DSurface9(std::move(storage), 0, 0);
    return result;
}

HRESULT IDirect3DDevice9::CreateDepthStencilSurface(UINT width, UINT height, D3DFORMAT format,
                                                    IDirect3DSurface9** surface) {
    if (!surface) return refuse("CreateDepthStencilSurface without a place for the surface");
    std::shared_ptr<Storage> storage;
    HRESULT result = createStorage(
        *m_core, {width, height, 1, format, D3DUSAGE_DEPTHSTENCIL, D3DPOOL_DEFAULT, false, false}, &storage);
    if (SUCCEEDED(result)) *surface = new IDirect3DSurface9(std::move(storage), 0, 0);
    return result;
}

HRESULT IDirect3DDevice9::CreateOffscreenPlainSurface(UINT width, UINT height, D3DFORMAT format, D3DPOOL pool,
                                                      IDirect3DSurface9** surface) {
    if (!surface) return refuse("CreateOffscreenPlainSurface without a place for the surface");
    std::shared_ptr<Storage> storage;
    // Goes past createStorage and passes no context. The presence of the device is therefore not
    // asked for, even if the pool is D3DPOOL_DEFAULT.
    HRESULT result = Storage::create(nullptr, {width, height, 1, format, 0, pool, false, false}, &storage);
    if (SUCCEEDED(result)) *surface = new IDirect3DSurface9(std::move(storage), 0, 0);
    return result;
}

namespace {

// Takes over a buffer that was just constructed. A constructor returns no HRESULT, so what OpenGL
// made of it is asked afterwards through checkGl. On failure the only reference is released here,
// because the caller never gets to see the object.
template <class Buffer> HRESULT finishBuffer(Buffer* created, Buffer** buffer) {
    HRESULT result = direct3d::checkGl("creating a buffer");
    if (FAILED(result))
        created->Release();
    else
        *buffer = created;
    return result;
}

} // namespace

HRESULT IDirect3DDevice9::CreateVertexBuffer(UINT length, DWORD usage, DWORD fvf, D3DPOOL pool,
                                             IDirect3DVertexBuffer9** buffer) {
    // The length may be 1 to 2147483647 bytes, which is the range of a positive signed 32-bit
    // number; 0x80000000 is the first that is too long.
    if (length == 0 || length > 0x7FFFFFFF || !buffer)
        return refuse("a buffer of " + std::to_string(length) + " bytes");
    // Must come before the constructor in the return below, which already works with the context.
    if (pool == D3DPOOL_DEFAULT && m_core->presence != direct3d::Core::Presence::Here)
        return D3DERR_DEVICELOST;
    return finishBuffer(new IDirect3DVertexBuffer9(m_core->context, length, usage, fvf, pool), buffer);
}

HRESULT IDirect3DDevice9::CreateIndexBuffer(UINT length, DWORD usage, D3DFORMAT format, D3DPOOL pool,
                                            IDirect3DIndexBuffer9** buffer) {
    if (length == 0 || length > 0x7FFFFFFF || !buffer)
        return refuse("a buffer of " + std::to_string(length) + " bytes");
    // The format decides whether an index takes 2 or 4 bytes, so a buffer of another format could
    // not be read as indices.
    if (format != D3DFMT_INDEX16 && format != D3DFMT_INDEX32) return refuse("indices have 16 or 32 bits");
    if (pool == D3DPOOL_DEFAULT && m_core->presence != direct3d::Core::Presence::Here)
        return D3DERR_DEVICELOST;
    return finishBuffer(new IDirect3DIndexBuffer9(m_core->context, length, usage, format, pool), buffer);
}

// Copies the elements, so the caller may drop the array after the call. The array must end with
// D3DDECL_END, as no count is passed; the stream number alone marks the end.
HRESULT IDirect3DDevice9::CreateVertexDeclaration(const D3DVERTEXELEMENT9* elements,
                                                  IDirect3DVertexDeclaration9** declaration) {
    if (!elements || !declaration) return refuse("CreateVertexDeclaration without elements");
    constexpr std::size_t limit = 64;
    std::vector<D3DVERTEXELEMENT9> read;
    for (; elements->Stream != D3DDECL_END.Stream; ++elements) {
        // Tested before the element is added: 64 elements followed by the end mark pass, while a
        // 65th element is refused.
        if (read.size() == limit) return refuse("a vertex of more than 64 elements");
        // The comparison of types relies on their order, in which D3DDECLTYPE_SHORT4 is the last
        // one supported. The number in the message counts from 0, since read holds the elements
        // accepted so far.
        if (elements->Stream != 0 || elements->Type > D3DDECLTYPE_SHORT4 ||
            elements->Method != D3DDECLMETHOD_DEFAULT) {
            return refuse("element " + std::to_string(read.size()) + " of the vertex is not supported");
        }
        read.push_back(*elements);
    }
    if (read.empty()) return refuse("a vertex without elements");
    *declaration = new IDirect3DVertexDeclaration9(std::move(read));
    return D3D_OK;
}

namespace {

// What D3DXAssembleShader has made: the version, the length and the text.
HRESULT readShader(const DWORD* function, bool isPixel, std::shared_ptr<const direct3d::ShaderCode>* code) {
    // The mark is compared before the other DWORDs are used. After it, function[1] is the length
    // of the text in bytes and the text itself starts at function + 2.
    if (!function || function[0] != direct3d::assembledMark) return refuse("this is no assembled shader");
    std::string errors;
    *code = direct3d::translateShader({reinterpret_cast<const char*>(function + 2), function[1]}, errors);
    // A null result is how translateShader reports failure, and errors then holds the reason.
    if (!*code) return refuse(errors);
    // The code is already stored when the kind turns out wrong, so callers must go by the result
    // and not by the pointer.
    return (*code)->isPixel == isPixel ? D3D_OK : refuse("this shader is of the other kind");
}

} // namespace

HRESULT IDirect3DDevice9::CreateVertexShader(const DWORD* function, IDirect3DVertexShader9** shader) {
    if (!shader) return refuse("CreateVertexShader without a place for the shader");
    std::shared_ptr<const direct3d::ShaderCode> code;
    // Passing false asks for a vertex shader. A pixel shader would translate well and still be
    // refused, so the mix-up shows at creation and not at the first draw.
    HRESULT result = readShader(function, false, &code);
    if (SUCCEEDED(result)) *shader = new IDirect3DVertexShader9(std::move(code));
    return result;
}

HRESULT IDirect3DDevice9::CreatePixelShader(const DWORD* function, IDirect3DPixelShader9** shader) {
    if (!shader) return refuse("CreatePixelShader without a place for the shader");
    std::shared_ptr<const direct3d::ShaderCode> code;
    HRESULT result = readShader(function, true, &code);
    if (SUCCEEDED(result)) *shader = new IDirect3DPixelShader9(std::move(code));
    return result;
}
