#include "lighting/gridbake/InnerProduct.h"

#include "platform/direct3d/Utilities.h"
#include "platform/services/MessageBox.h"
#include "render/dxshim/Device.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <numbers>

namespace gridbake {

namespace {

constexpr DWORD PictureSampler = 2, MaskSampler = 3; // the first two are those of rooms

// Reads a picture at the middles of its texels, of four that belong together in a row.
constexpr const char* PlaceProgram = R"(vs_2_0
dcl_position v0
dcl_texcoord v1
mov oPos, v0
mad oT0, v1, c0, c1
mad oT1, v1, c0, c2
mad oT2, v1, c0, c3
mad oT3, v1, c0, c4
)";
// What the direction of light is worth follows from its strongest colour: the colour that is stored beside it
// has full value.
constexpr const char* ApplyMaskProgram = R"(ps_2_0
dcl t0.xy
dcl_2d s2
dcl_2d s3
texld r0, t0, s2
texld r1, t0, s3
#ifdef INTENSITY
max r2, r0.r, r0.g
max r2, r2, r0.b
mul r0, r2, r1
#else
mul r0, r0, r1.a
#endif
mov oC0, r0
)";
constexpr const char* ResizeProgram = R"(ps_2_0
dcl t0.xy
dcl t1.xy
dcl t2.xy
dcl t3.xy
dcl_2d s2
texld r0, t0, s2
texld r1, t1, s2
texld r2, t2, s2
texld r3, t3, s2
add r0, r0, r1
add r2, r2, r3
add r0, r0, r2
mov oC0, r0
)";

void require(HRESULT result, const char* failure) {
    if (FAILED(result)) R_throw<InnerProductException_InitializationError>(failure);
}

direct3d::Pointer<ID3DXBuffer> assemble(const char* text, const char* define, const char* title,
                                        const char* failure) {
    direct3d::Pointer<ID3DXBuffer> code, errors;
    const D3DXMACRO defines[] = {{define, ""}, {nullptr, nullptr}};
    const HRESULT result = D3DXAssembleShader(text, UINT(std::strlen(text)), define ? defines : nullptr, 0,
                                              code.receive(), errors.receive());
    if (FAILED(result) && errors)
        platform::messageBox({static_cast<const char*>(errors->GetBufferPointer()), title});
    require(result, failure);
    return code;
}

const DWORD* bytesOf(const direct3d::Pointer<ID3DXBuffer>& code) {
    return static_cast<const DWORD*>(code->GetBufferPointer());
}

} // namespace

const FaceBasis& cubeFaceBasis(int face) {
    static const FaceBasis faces[] = {
        {{0, 0, -1}, {0, 1, 0}, {1, 0, 0}}, {{0, 0, 1}, {0, 1, 0}, {-1, 0, 0}},
        {{1, 0, 0}, {0, 0, -1}, {0, 1, 0}}, {{1, 0, 0}, {0, 0, 1}, {0, -1, 0}},
        {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}},  {{-1, 0, 0}, {0, 1, 0}, {0, 0, -1}},
    };
    return faces[face];
}

InnerProduct::InnerProduct(int size) : m_device(*D::Device::getInstance()->getD3DDevice()), m_size(size) {
    createQuad();
    require(m_device.CreateVertexShader(
                bytesOf(assemble(PlaceProgram, nullptr, "VS error", "AssembleShader (VS) failed!")),
                m_place.receive()),
            "CreateVertexShader failed!");
    require(m_device.CreatePixelShader(bytesOf(assemble(ApplyMaskProgram, "INTENSITY", "PS error",
                                                        "AssembleShader (PS) (applymask intensity) failed!")),
                                       m_applyMask[Intensity].receive()),
            "CreatePixelShader (applymask intensity) failed!");
    require(m_device.CreatePixelShader(bytesOf(assemble(ApplyMaskProgram, nullptr, "PS error",
                                                        "AssembleShader (PS) (applymask color) failed!")),
                                       m_applyMask[Colour].receive()),
            "CreatePixelShader (applymask color) failed!");
    require(m_device.CreatePixelShader(
                bytesOf(assemble(ResizeProgram, nullptr, "PS error", "AssembleShader (PS) (resize) failed!")),
                m_resize.receive()),
            "CreatePixelShader (resize) failed!");
    for (int face = 0; face < 6; ++face) m_masks[std::size_t(face)] = createMask(face);
}

void InnerProduct::createQuad() {
    constexpr D3DVERTEXELEMENT9 elements[] = {
        {0, 0, D3DDECLTYPE_FLOAT3, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_POSITION, 0},
        {0, 12, D3DDECLTYPE_FLOAT2, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_TEXCOORD, 0},
        D3DDECL_END};
    constexpr float corners[6][5] = {{-1, 1, 0.5f, 0, 0}, {1, -1, 0.5f, 1, 1}, {1, 1, 0.5f, 1, 0},
                                     {-1, 1, 0.5f, 0, 0}, {1, -1, 0.5f, 1, 1}, {-1, -1, 0.5f, 0, 1}};
    require(m_device.CreateVertexDeclaration(elements, m_declaration.receive()),
            "CreateVertexDeclaration failed!");
    require(
        m_device.CreateVertexBuffer(sizeof corners, D3DUSAGE_WRITEONLY, 0, D3DPOOL_MANAGED, m_quad.receive()),
        "CreateVertexBuffer failed!");
    void* data;
    require(m_quad->Lock(0, 0, &data, 0), "VertexBuffer::Lock failed!");
    std::memcpy(data, corners, sizeof corners);
    m_quad->Unlock();
}

// How much each texel counts: by the share that it takes of all directions, and by its own direction.
InnerProduct::Texture InnerProduct::createMask(int face) const {
    static const double everywhere = std::sqrt(1 / (4 * std::numbers::pi)),
                        along = std::sqrt(3 / (4 * std::numbers::pi));
    Texture mask;
    D::check(m_device.CreateTexture(UINT(m_size), UINT(m_size), 1, 0, D3DFMT_A32B32G32R32F, D3DPOOL_MANAGED,
                                    mask.receive()),
             "Cannot create a weight texture");
    D3DLOCKED_RECT locked;
    D::check(mask->LockRect(0, &locked, nullptr, D3DLOCK_DISCARD), "Cannot write a weight texture");
    const FaceBasis& basis = cubeFaceBasis(face);
    for (int j = 0; j < m_size; ++j) {
        auto* texel =
            reinterpret_cast<float*>(static_cast<BYTE*>(locked.pBits) + std::ptrdiff_t(j) * locked.Pitch);
        for (int i = 0; i < m_size; ++i) {
            const double u = (i + 0.5) * 2 / m_size - 1, v = 1 - (j + 0.5) * 2 / m_size;
            const double squared = u * u + v * v + 1, distance = std::sqrt(squared);
            const double share = 4.0 / m_size / m_size / (squared * distance);
            const M_Vector3d direction =
                (M_Vector3d(basis.right) * u + M_Vector3d(basis.up) * v + M_Vector3d(basis.forward)) /
                distance;
            for (int axis = 0; axis < 3; ++axis) *texel++ = float(along * direction[axis] * share);
            *texel++ = float(everywhere * share);
        }
    }
    D::check(mask->UnlockRect(0), "Cannot write a weight texture");
    return mask;
}

void InnerProduct::createTargets() {
    const UINT size = UINT(m_size);
    const auto createTexture = [&](Texture& texture, const char* failure) {
        require(m_device.CreateTexture(size, size, 1, D3DUSAGE_RENDERTARGET, D3DFMT_A32B32G32R32F,
                                       D3DPOOL_DEFAULT, texture.receive()),
                failure);
    };
    require(m_device.CreateRenderTarget(size, size, D3DFMT_A32B32G32R32F, m_results.receive()),
            "CreateRenderTarget failed!");
    require(m_device.CreateDepthStencilSurface(size, size, D3DFMT_D24X8, m_depth.receive()),
            "CreateDepthStencilSurface failed!");
    createTexture(m_picture, "CreateTextureOriginal failed!");
    require(m_picture->GetSurfaceLevel(0, m_pictureSurface.receive()), "GetSurfaceLevel (original) failed!");
    createTexture(m_halves[0], "CreateTexture[0] failed!");
    createTexture(m_halves[1], "CreateTexture[1] failed!");
    require(m_halves[0]->GetSurfaceLevel(0, m_halfSurfaces[0].receive()), "GetSurfaceLevel[0] failed!");
    require(m_halves[1]->GetSurfaceLevel(0, m_halfSurfaces[1].receive()), "GetSurfaceLevel[1] failed!");

    for (const DWORD sampler : {PictureSampler, MaskSampler})
        for (const D3DSAMPLERSTATETYPE address : {D3DSAMP_ADDRESSU, D3DSAMP_ADDRESSV})
            m_device.SetSamplerState(sampler, address, D3DTADDRESS_CLAMP);
}

void InnerProduct::releaseTargets() {
    for (const DWORD sampler : {PictureSampler, MaskSampler}) m_device.SetTexture(sampler, nullptr);
    for (Texture* const texture : {&m_picture, &m_halves[0], &m_halves[1]}) *texture = {};
    for (Surface* const surface : {&m_pictureSurface, &m_halfSurfaces[0], &m_halfSurfaces[1], &m_depth,
                                   &m_results, &m_callersTarget, &m_callersDepth})
        *surface = {};
}

void InnerProduct::setTarget(const Surface& target, int x, int y, int side) const {
    D::check(m_device.SetRenderTarget(0, target.get()), "SetRenderTarget failed");
    const D3DVIEWPORT9 viewport{DWORD(x), DWORD(y), DWORD(side), DWORD(side), 0, 1};
    D::check(m_device.SetViewport(&viewport), "SetViewport failed");
}

void InnerProduct::beginFace(int cell, int face) {
    if (face == 0) {
        D::check(m_device.GetRenderTarget(0, m_callersTarget.receive()), "GetRenderTarget failed");
        D::check(m_device.GetDepthStencilSurface(m_callersDepth.receive()), "GetDepthStencilSurface failed");
        D::check(m_device.GetViewport(&m_callersViewport), "GetViewport failed");
        D::check(m_device.SetDepthStencilSurface(m_depth.get()), "SetDepthStencilSurface failed");
    }
    m_cell = cell;
    m_face = face;
    setTarget(m_pictureSurface, 0, 0, m_size);
    D::check(m_device.Clear(0, nullptr, D3DCLEAR_TARGET | D3DCLEAR_ZBUFFER, 0, 1, 0), "Clear failed");
}

void InnerProduct::reduce(Pass pass) {
    D::Device& device = *D::Device::getInstance();
    device.setRenderState(D3DRS_ZENABLE, FALSE);
    device.setRenderState(D3DRS_CULLMODE, D3DCULL_NONE);
    m_device.SetVertexDeclaration(m_declaration.get());
    m_device.SetStreamSource(0, m_quad.get(), 0, 5 * sizeof(float));
    m_device.SetVertexShader(m_place.get());

    m_device.SetTexture(MaskSampler, m_masks[std::size_t(m_face)].get());
    setTarget(m_halfSurfaces[1], 0, 0, m_size);
    drawQuad(m_picture, m_size, m_applyMask[pass].get());

    int source = 1;
    for (int side = m_size; side > 2 * BlockSize; side /= 2, source = 1 - source) {
        setTarget(m_halfSurfaces[1 - source], 0, 0, side / 2);
        drawQuad(m_halves[source], side, m_resize.get());
    }
    setTarget(m_results, BlockSize * m_face, BlockSize * (2 * m_cell + pass), BlockSize);
    drawQuad(m_halves[source], 2 * BlockSize, m_resize.get());
}

void InnerProduct::drawQuad(const Texture& source, int sourceSide, IDirect3DPixelShader9* program) const {
    m_device.SetTexture(PictureSampler, source.get());
    m_device.SetPixelShader(program);
    const float share = float(sourceSide) / float(m_size), half = 0.5f / float(m_size), next = 3 * half;
    const float registers[][4] = {
        {share, share, 0, 0}, {half, half, 0, 0}, {next, half, 0, 0}, {half, next, 0, 0}, {next, next, 0, 0}};
    m_device.SetVertexShaderConstantF(0, registers[0], 5);
    D::check(m_device.DrawPrimitive(D3DPT_TRIANGLELIST, 0, 2), "DrawPrimitive failed");
}

void InnerProduct::endFace() {
    if (m_face != 5) return;
    D::check(m_device.SetRenderTarget(0, m_callersTarget.get()), "SetRenderTarget failed");
    D::check(m_device.SetDepthStencilSurface(m_callersDepth.get()), "SetDepthStencilSurface failed");
    D::check(m_device.SetViewport(&m_callersViewport), "SetViewport failed");
}

void InnerProduct::fetchResults(int cellCount) {
    m_sums.assign(std::size_t(cellCount), {});
    const RECT part{0, 0, 6 * BlockSize, 2 * BlockSize * cellCount};
    D3DLOCKED_RECT locked;
    D::check(m_results->LockRect(&locked, &part, D3DLOCK_READONLY), "Cannot read the results");
    for (int y = 0; y < part.bottom; ++y) {
        const auto* texel = reinterpret_cast<const float*>(static_cast<const BYTE*>(locked.pBits) +
                                                           std::ptrdiff_t(y) * locked.Pitch);
        Sum& sum = m_sums[std::size_t(y / BlockSize / 2)][std::size_t(y / BlockSize % 2)];
        for (int i = 0; i < part.right * 4; ++i) sum[std::size_t(i % 4)] += texel[i];
    }
    D::check(m_results->UnlockRect(), "Cannot read the results");
}

} // namespace gridbake
