/*
 * Translates the older interface into calls of the generation 9 device from which this one
 * derives. Shaders are known to callers by handles, which two maps turn into the objects that the
 * base class expects. A vertex shader here includes its vertex layout, so creating one reads the
 * declaration tokens into elements, and setting one binds both. The base vertex index belongs to
 * the index buffer and is remembered until the next indexed draw.
 */
#include "platform/direct3d/Core.h"
#include "platform/direct3d/Direct3D8.h"
#include "platform/direct3d/Failure.h"
#include "platform/direct3d/ShaderCode.h"
#include "platform/services/Machine.h"

#include <algorithm>
#include <cstring>

// The calls in which a device of generation 8 differs.

using direct3d::Pointer;
using direct3d::refuse;

// In generation 8 the way a texture is sampled belongs to its stage. These states go to the
// sampler with the same number, and all others stay with the stage.
HRESULT IDirect3DDevice8::SetTextureStageState(DWORD stage, D3DTEXTURESTAGESTATETYPE state, DWORD value) {
    switch (state) {
    case D3DTSS_ADDRESSU:
        return SetSamplerState(stage, D3DSAMP_ADDRESSU, value);
    case D3DTSS_ADDRESSV:
        return SetSamplerState(stage, D3DSAMP_ADDRESSV, value);
    case D3DTSS_ADDRESSW:
        return SetSamplerState(stage, D3DSAMP_ADDRESSW, value);
    case D3DTSS_BORDERCOLOR:
        return SetSamplerState(stage, D3DSAMP_BORDERCOLOR, value);
    case D3DTSS_MAGFILTER:
        return SetSamplerState(stage, D3DSAMP_MAGFILTER, value);
    case D3DTSS_MINFILTER:
        return SetSamplerState(stage, D3DSAMP_MINFILTER, value);
    case D3DTSS_MIPFILTER:
        return SetSamplerState(stage, D3DSAMP_MIPFILTER, value);
    case D3DTSS_MIPMAPLODBIAS:
        return SetSamplerState(stage, D3DSAMP_MIPMAPLODBIAS, value);
    case D3DTSS_MAXMIPLEVEL:
        return SetSamplerState(stage, D3DSAMP_MAXMIPLEVEL, value);
    case D3DTSS_MAXANISOTROPY:
        return SetSamplerState(stage, D3DSAMP_MAXANISOTROPY, value);
    default:
        return IDirect3DDevice9::SetTextureStageState(stage, state, value);
    }
}

namespace {

// The vertex registers that a declaration may fill; each has one bit in the mask that finds
// duplicates.
constexpr DWORD registerCount = 16;

// The same vertex as generation 9 describes it. A shader finds its registers by what they usually hold.
HRESULT readDeclaration(const DWORD* declaration, const std::vector<direct3d::ShaderCode::Input>& inputs,
                        std::vector<D3DVERTEXELEMENT9>* elements) {
    // Walks the tokens up to the end mark and keeps a running offset. Three floats, a colour and
    // two floats come to lie at 0, 12 and 16, in a vertex of 24 bytes.
    constexpr WORD sizes[] = {4, 8, 12, 16, 4, 4, 4, 8}; // in the order of D3DVSDT
    DWORD offset = 0, filled = 0;
    for (; *declaration != D3DVSD_END(); ++declaration) {
        // The top four bits tell the kind of token, the next twelve the type or the length of a
        // gap, and the low sixteen the register.
        const DWORD token = *declaration, type = token >> 16 & 0xFFF, number = token & 0xFFFF;
        if (token == D3DVSD_STREAM(0)) continue;
        if (token >> 28 == D3DVSD_SKIP(0) >> 28) {
            // Gaps are counted in units of four bytes: a length of 3 moves the offset by 12.
            offset += 4 * type;
        } else if (token >> 28 == D3DVSD_REG(0, D3DVSDT_FLOAT1) >> 28 && type < std::size(sizes) &&
                   number < registerCount && !(filled >> number & 1)) {
            // What the shader itself says about a register goes first; the usual meaning only
            // fills in for a register that it does not name.
            const auto named = std::ranges::find(inputs, number, &direct3d::ShaderCode::Input::location);
            const direct3d::ShaderCode::Input input =
                named != inputs.end() ? *named : direct3d::usualInput(static_cast<BYTE>(number));
            // The type is passed on unchanged, which works because both generations number these
            // eight types alike.
            elements->push_back({0, static_cast<WORD>(offset), static_cast<BYTE>(type), D3DDECLMETHOD_DEFAULT,
                                 input.usage, input.index});
            filled |= 1u << number;
            offset += sizes[type];
        } else {
            // Other streams, unknown types and a register filled twice end up here.
            return refuse("entry " + std::to_string(token) + " of a vertex declaration is not supported");
        }
        // Checked after every entry, because the next element stores the offset in 16 bits and
        // would otherwise be cut short.
        if (offset > 0xFFFF) return refuse("a vertex of more than 65535 bytes");
    }
    elements->push_back(D3DDECL_END);
    return D3D_OK;
}

} // namespace

// The shader has to come first, since its inputs decide what the elements are called. The handle
// is written only when shader and declaration both exist; after a failure nothing is entered in
// the map.
HRESULT IDirect3DDevice8::CreateVertexShader(const DWORD* declaration, const DWORD* function, DWORD* handle,
                                             DWORD) {
    if (!declaration || !handle) return refuse("CreateVertexShader without a declaration");
    VertexShader created;
    std::vector<D3DVERTEXELEMENT9> elements;
    HRESULT result = IDirect3DDevice9::CreateVertexShader(function, created.shader.receive());
    if (SUCCEEDED(result)) result = readDeclaration(declaration, created.shader->code().inputs, &elements);
    if (SUCCEEDED(result)) result = CreateVertexDeclaration(elements.data(), created.declaration.receive());
    if (FAILED(result)) return result;
    *handle = takeHandle();
    m_vertexShaders[*handle] = std::move(created);
    return D3D_OK;
}

// Takes the shader and its declaration out of the map together. An unknown handle, or one deleted
// before, is refused.
HRESULT IDirect3DDevice8::DeleteVertexShader(DWORD handle) {
    return m_vertexShaders.erase(handle) ? D3D_OK
                                         : refuse("there is no vertex shader " + std::to_string(handle));
}

// One number can mean two things: isHandle tells shaders from vertex formats. A format selects the
// fixed pipeline, but only after it was accepted, so a bad one leaves the current shader in place.
HRESULT IDirect3DDevice8::SetVertexShader(DWORD handleOrFormat) {
    if (!isHandle(handleOrFormat)) {
        HRESULT result = SetFVF(handleOrFormat);
        return FAILED(result) ? result : IDirect3DDevice9::SetVertexShader(nullptr);
    }
    const auto found = m_vertexShaders.find(handleOrFormat);
    if (found == m_vertexShaders.end())
        return refuse("there is no vertex shader " + std::to_string(handleOrFormat));
    SetVertexDeclaration(found->second.declaration.get());
    return IDirect3DDevice9::SetVertexShader(found->second.shader.get());
}

HRESULT IDirect3DDevice8::CreatePixelShader(const DWORD* function, DWORD* handle) {
    if (!handle) return refuse("CreatePixelShader without a place for the shader");
    Pointer<IDirect3DPixelShader9> created;
    HRESULT result = IDirect3DDevice9::CreatePixelShader(function, created.receive());
    if (FAILED(result)) return result;
    *handle = takeHandle();
    m_pixelShaders[*handle] = std::move(created);
    return D3D_OK;
}

HRESULT IDirect3DDevice8::DeletePixelShader(DWORD handle) {
    return m_pixelShaders.erase(handle) ? D3D_OK
                                        : refuse("there is no pixel shader " + std::to_string(handle));
}

// 0 is no handle but the wish to draw without a pixel shader.
HRESULT IDirect3DDevice8::SetPixelShader(DWORD handle) {
    if (handle == 0) return IDirect3DDevice9::SetPixelShader(nullptr);
    const auto found = m_pixelShaders.find(handle);
    if (found == m_pixelShaders.end()) return refuse("there is no pixel shader " + std::to_string(handle));
    return IDirect3DDevice9::SetPixelShader(found->second.get());
}

// The untyped data is read as floats, and count is in registers of four floats: a matrix takes 4,
// not 16.
HRESULT IDirect3DDevice8::SetVertexShaderConstant(DWORD first, const void* data, DWORD count) {
    return SetVertexShaderConstantF(first, static_cast<const float*>(data), count);
}

HRESULT IDirect3DDevice8::SetPixelShaderConstant(DWORD first, const void* data, DWORD count) {
    return SetPixelShaderConstantF(first, static_cast<const float*>(data), count);
}

// Generation 8 has no offset into the buffer, so vertices start at its first byte.
HRESULT IDirect3DDevice8::SetStreamSource(UINT stream, IDirect3DVertexBuffer8* buffer, UINT stride) {
    return IDirect3DDevice9::SetStreamSource(stream, buffer, 0, stride);
}

// The base index is signed in generation 9, hence the limit. It is remembered only when the buffer
// was accepted, so that the two stay a pair.
HRESULT IDirect3DDevice8::SetIndices(IDirect3DIndexBuffer8* buffer, UINT baseVertexIndex) {
    if (baseVertexIndex > 0x7FFFFFFF)
        return refuse("indices from " + std::to_string(baseVertexIndex) + " on");
    HRESULT result = IDirect3DDevice9::SetIndices(buffer);
    if (SUCCEEDED(result)) m_baseVertexIndex = static_cast<INT>(baseVertexIndex);
    return result;
}

HRESULT IDirect3DDevice8::DrawIndexedPrimitive(D3DPRIMITIVETYPE type, UINT minIndex, UINT vertexCount,
                                               UINT startIndex, UINT primitiveCount) {
    return IDirect3DDevice9::DrawIndexedPrimitive(type, m_baseVertexIndex, minIndex, vertexCount, startIndex,
                                                  primitiveCount);
}

// Copies the caller's vertices into a buffer of the device and draws from there. The buffer is
// kept for later calls and replaced only when it is too small.
HRESULT IDirect3DDevice8::DrawPrimitiveUP(D3DPRIMITIVETYPE type, UINT primitiveCount, const void* vertices,
                                          UINT stride) {
    const std::uint64_t size = direct3d::vertexCount(type, primitiveCount) * stride;
    if (primitiveCount == 0) return D3D_OK;
    // A size of 0 with primitives to draw means an unknown type or a stride of 0.
    if (!vertices || size == 0 || size > 0x7FFFFFFF)
        return refuse("DrawPrimitiveUP without vertices or with too many");
    const auto bytes = static_cast<UINT>(size);
    if (!m_ownVertices || m_ownVertices->length() < bytes) {
        // Starting at 65536 bytes spares many small draws from making a new buffer each time they
        // grow a little.
        constexpr UINT usual = 1 << 16;
        HRESULT result =
            CreateVertexBuffer(std::max(bytes, usual), D3DUSAGE_DYNAMIC | D3DUSAGE_WRITEONLY, 0,
                               D3DPOOL_MANAGED, m_ownVertices.receive()); // which a reset may find alive
        if (FAILED(result)) return result;
    }
    void* data = nullptr;
    // Discarding the old contents lets earlier draws keep their data while the new vertices are
    // written.
    HRESULT result = m_ownVertices->Lock(0, bytes, &data, D3DLOCK_DISCARD);
    if (FAILED(result)) return result;
    std::memcpy(data, vertices, bytes);
    result = m_ownVertices->Unlock();
    if (SUCCEEDED(result)) result = SetStreamSource(0, m_ownVertices.get(), stride);
    if (SUCCEEDED(result)) result = DrawPrimitive(type, 0, primitiveCount);
    // Stream 0 is empty afterwards, whether the draw worked or not; callers must set their own
    // buffer again before DrawPrimitive.
    SetStreamSource(0, nullptr, 0);
    return result;
}

// Changes both surfaces or neither. Without a target only the depth surface changes, and without a
// depth surface there is none afterwards.
HRESULT IDirect3DDevice8::SetRenderTarget(IDirect3DSurface8* target, IDirect3DSurface8* depth) {
    // Holds a reference, so the old surface outlives its replacement and can be put back.
    const Pointer<IDirect3DSurface9> before = m_core->state.depth;
    HRESULT result = SetDepthStencilSurface(depth);
    if (SUCCEEDED(result) && target) result = IDirect3DDevice9::SetRenderTarget(0, target);
    if (FAILED(result)) SetDepthStencilSurface(before.get()); // it draws where it did
    return result;
}

HRESULT IDirect3DDevice8::GetRenderTarget(IDirect3DSurface8** target) {
    return IDirect3DDevice9::GetRenderTarget(0, target);
}

HRESULT IDirect3DDevice8::CreateImageSurface(UINT width, UINT height, D3DFORMAT format,
                                             IDirect3DSurface8** surface) {
    return CreateOffscreenPlainSurface(width, height, format, D3DPOOL_SYSTEMMEM, surface);
}

HRESULT IDirect3DDevice8::GetFrontBuffer(IDirect3DSurface8* surface) { return GetFrontBufferData(surface); }

// OpenGL moves textures between the card and the system's memory, so the latter is the limit.
UINT IDirect3DDevice8::GetAvailableTextureMem() const {
    // Rounded down to whole megabytes. More memory than 32 bits can tell is reported as 4095
    // megabytes.
    constexpr std::uint64_t megabyte = 1 << 20, limit = 0xFFFFFFFF;
    return static_cast<UINT>(std::min(platform::physicalMemory().available, limit) / megabyte * megabyte);
}

// Succeeds without discarding anything.
HRESULT IDirect3DDevice8::ResourceManagerDiscardBytes(DWORD) { return D3D_OK; }

// The ramp is taken without effect; pictures are shown with their colours unchanged.
void IDirect3DDevice8::SetGammaRamp(DWORD, const D3DGAMMARAMP*) {}
