/*
 * Adds up the light around a cell on the graphics device. The scene is drawn into a strip of six
 * cube faces, which is multiplied by a mask of weights and halved again and again until a small
 * block per face is left. These blocks gather in one surface for many cells, and the processor
 * reads it once and finishes the sums. Quad, mask and shaders are made once with the object, while
 * the targets must be created before the first cell and released before the device is reset.
 */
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

// These numbers must agree with s2 and s3 in the shader texts.
constexpr DWORD PictureSampler = 2, MaskSampler = 3; // the first two are those of rooms

// Finds the middles of the four texels that become one.
constexpr const char* PlaceProgram = R"(vs_2_0
dcl_position v0
dcl_texcoord v1
mov oPos, v0
mad oT0, v1, c0, c1
mad oT1, v1, c0, c2
mad oT2, v1, c0, c3
mad oT3, v1, c0, c4
)";
// Adds the four texels without dividing, so the total of the picture stays the same through all
// halvings.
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

// Weighs the four texels before it adds them. What the direction of light is worth follows from its strongest
// colour: the colour that is stored beside it has full value.
std::string applyMaskProgram() {
    // r3 gathers the sum over four copies of the same steps and has to start at zero. With
    // INTENSITY the strongest colour, spread over all four channels, is multiplied by the whole
    // mask texel: x, y and z get the directional weights and w the even one. Without it the colour
    // is multiplied by the even weight in the mask's alpha.
    std::string text = "ps_2_0\ndcl_2d s2\ndcl_2d s3\ndef c0, 0, 0, 0, 0\nmov r3, c0\n";
    for (const std::string place : {"t0", "t1", "t2", "t3"})
        text += "dcl " + place + ".xy\ntexld r0, " + place + ", s2\ntexld r1, " + place +
                ", s3\n"
                "#ifdef INTENSITY\n"
                "max r2, r0.r, r0.g\n"
                "max r2, r2, r0.b\n"
                "mad r3, r2, r1, r3\n"
                "#else\n"
                "mad r3, r0, r1.a, r3\n"
                "#endif\n";
    return text + "mov oC0, r3\n";
}

void require(HRESULT result, const char* failure) {
    if (FAILED(result)) R_throw<InnerProductException_InitializationError>(failure);
}

// Shows the assembler's own message before it throws, as the exception only carries the fixed
// text. The define may be null; otherwise the list must end with a pair of nulls.
direct3d::Pointer<ID3DXBuffer> assemble(const std::string& text, const char* define, const char* title,
                                        const char* failure) {
    direct3d::Pointer<ID3DXBuffer> code, errors;
    const D3DXMACRO defines[] = {{define, ""}, {nullptr, nullptr}};
    const HRESULT result = D3DXAssembleShader(text.data(), UINT(text.size()), define ? defines : nullptr, 0,
                                              code.receive(), errors.receive());
    if (FAILED(result) && errors)
        platform::messageBox({static_cast<const char*>(errors->GetBufferPointer()), title});
    require(result, failure);
    return code;
}

// The pointer is good only as long as the buffer. In the constructor the temporary buffer lives
// until the end of the whole call, which is long enough.
const DWORD* bytesOf(const direct3d::Pointer<ID3DXBuffer>& code) {
    return static_cast<const DWORD*>(code->GetBufferPointer());
}

} // namespace

// The rows are right, up and ahead, so (u, v, 1) times the matrix is the direction through a point
// of the face: for face 0 that is (1, v, -u). The faces look along +x, -x, +y, -y, +z and -z. The
// index is not checked.
const M_Matrix3& cubeFaceBasis(int face) {
    static const M_Matrix3 faces[] = {
        {{0, 0, -1}, {0, 1, 0}, {1, 0, 0}}, {{0, 0, 1}, {0, 1, 0}, {-1, 0, 0}},
        {{1, 0, 0}, {0, 0, -1}, {0, 1, 0}}, {{1, 0, 0}, {0, 0, 1}, {0, -1, 0}},
        {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}},  {{-1, 0, 0}, {0, 1, 0}, {0, 0, -1}},
    };
    return faces[face];
}

// The size must be at least 8, because the last step of reduce reads 8 texels a face and leaves 4.
InnerProduct::InnerProduct(int size, int cellCount)
    : m_device(*D::Device::getInstance()->getD3DDevice()), m_size(size), m_cellCount(cellCount) {
    createQuad();
    createMask();
    require(m_device.CreateVertexShader(
                bytesOf(assemble(PlaceProgram, nullptr, "VS error", "AssembleShader (VS) failed!")),
                m_place.receive()),
            "CreateVertexShader failed!");
    // Both variants come from the same text, and the define alone tells them apart. They are
    // stored by their Pass, which reduce uses as the index.
    require(m_device.CreatePixelShader(bytesOf(assemble(applyMaskProgram(), "INTENSITY", "PS error",
                                                        "AssembleShader (PS) (applymask intensity) failed!")),
                                       m_applyMask[Intensity].receive()),
            "CreatePixelShader (applymask intensity) failed!");
    require(m_device.CreatePixelShader(bytesOf(assemble(applyMaskProgram(), nullptr, "PS error",
                                                        "AssembleShader (PS) (applymask color) failed!")),
                                       m_applyMask[Colour].receive()),
            "CreatePixelShader (applymask color) failed!");
    require(m_device.CreatePixelShader(
                bytesOf(assemble(ResizeProgram, nullptr, "PS error", "AssembleShader (PS) (resize) failed!")),
                m_resize.receive()),
            "CreatePixelShader (resize) failed!");
}

void InnerProduct::createQuad() {
    constexpr D3DVERTEXELEMENT9 elements[] = {
        {0, 0, D3DDECLTYPE_FLOAT3, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_POSITION, 0},
        {0, 12, D3DDECLTYPE_FLOAT2, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_TEXCOORD, 0},
        D3DDECL_END};
    // Two triangles cover the viewport, with positions already in clip space. They are wound in
    // opposite ways, so the quad is complete only with culling off.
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
void InnerProduct::createMask() {
    // The factors of the first two bands of spherical harmonics, about 0.282 and 0.489.
    static const double everywhere = std::sqrt(1 / (4 * std::numbers::pi)),
                        along = std::sqrt(3 / (4 * std::numbers::pi));
    // Laid out like the picture, so one pair of texture coordinates finds a texel and its weight.
    require(m_device.CreateTexture(UINT(6 * m_size), UINT(m_size), 1, 0, D3DFMT_A32B32G32R32F,
                                   D3DPOOL_MANAGED, m_mask.receive()),
            "CreateTexture (mask) failed!");
    D3DLOCKED_RECT locked;
    require(m_mask->LockRect(0, &locked, nullptr, D3DLOCK_DISCARD), "LockRect (mask) failed!");
    for (int j = 0; j < m_size; ++j) {
        auto* texel =
            reinterpret_cast<float*>(static_cast<BYTE*>(locked.pBits) + std::ptrdiff_t(j) * locked.Pitch);
        for (int i = 0; i < 6 * m_size; ++i) {
            // The middle of the texel on a face that reaches from -1 to 1, with v upwards. At size
            // 8 the first texel lies at u = -0.875, v = 0.875.
            const double u = (i % m_size + 0.5) * 2 / m_size - 1, v = 1 - (j + 0.5) * 2 / m_size;
            const double distance = std::sqrt(u * u + v * v + 1);
            // The solid angle: the texel's area, (2 / size) squared, shrinks with the cube of its
            // distance from the eye. At size 8 a texel near the middle has about 0.06 and one in a
            // corner 0.016. Over six faces the shares add up to nearly 4 pi.
            const double share = 4.0 / m_size / m_size / (distance * distance * distance);
            const M_Vector3d direction =
                M_Vector3d(u, v, 1) / distance * M_Matrix3d(cubeFaceBasis(i / m_size));
            for (int axis = 0; axis < 3; ++axis) *texel++ = float(along * direction[axis] * share);
            *texel++ = float(everywhere * share);
        }
    }
    require(m_mask->UnlockRect(0), "UnlockRect (mask) failed!");
}

// These lie in the default pool and do not survive a device reset, so they have to be made anew
// after each one. The sampler states are lost in the same way and are therefore set here too.
void InnerProduct::createTargets() {
    const UINT width = UINT(6 * m_size), height = UINT(m_size);
    const auto createTexture = [&](Texture& texture, const char* failure) {
        require(m_device.CreateTexture(width, height, 1, D3DUSAGE_RENDERTARGET, D3DFMT_A32B32G32R32F,
                                       D3DPOOL_DEFAULT, texture.receive()),
                failure);
    };
    // A cell takes two rows of blocks, one for each pass: 24 by 8 texels in all.
    require(m_device.CreateRenderTarget(6 * BlockSize, UINT(2 * BlockSize * m_cellCount),
                                        D3DFMT_A32B32G32R32F, m_results.receive()),
            "CreateRenderTarget failed!");
    require(m_device.CreateDepthStencilSurface(width, height, D3DFMT_D24X8, m_depth.receive()),
            "CreateDepthStencilSurface failed!");
    createTexture(m_picture, "CreateTextureOriginal failed!");
    require(m_picture->GetSurfaceLevel(0, m_pictureSurface.receive()), "GetSurfaceLevel (original) failed!");
    // As large as the picture, although less is drawn into them: drawQuad works out its
    // coordinates from m_size for each source.
    createTexture(m_halves[0], "CreateTexture[0] failed!");
    createTexture(m_halves[1], "CreateTexture[1] failed!");
    require(m_halves[0]->GetSurfaceLevel(0, m_halfSurfaces[0].receive()), "GetSurfaceLevel[0] failed!");
    require(m_halves[1]->GetSurfaceLevel(0, m_halfSurfaces[1].receive()), "GetSurfaceLevel[1] failed!");

    for (const DWORD sampler : {PictureSampler, MaskSampler})
        for (const D3DSAMPLERSTATETYPE address : {D3DSAMP_ADDRESSU, D3DSAMP_ADDRESSV})
            m_device.SetSamplerState(sampler, address, D3DTADDRESS_CLAMP);
}

void InnerProduct::releaseTargets() {
    // The device holds on to a bound texture, so it must be unbound before letting go of ours can
    // free it.
    for (const DWORD sampler : {PictureSampler, MaskSampler}) m_device.SetTexture(sampler, nullptr);
    for (Texture* const texture : {&m_picture, &m_halves[0], &m_halves[1]}) *texture = {};
    for (Surface* const surface :
         {&m_pictureSurface, &m_halfSurfaces[0], &m_halfSurfaces[1], &m_depth, &m_results})
        *surface = {};
}

void InnerProduct::setViewport(int x, int y, int width, int height) const {
    const D3DVIEWPORT9 viewport{DWORD(x), DWORD(y), DWORD(width), DWORD(height), 0, 1};
    D::check(m_device.SetViewport(&viewport), "SetViewport failed");
}

// Setting a render target also sets the viewport to all of it, so Clear wipes the six faces and
// their depth at once. That is why beginFace has to come afterwards. The cell must be below the
// count given to the constructor, and is remembered for reduce.
void InnerProduct::beginCell(int cell) {
    m_cell = cell;
    D::check(m_device.SetRenderTarget(0, m_pictureSurface.get()), "SetRenderTarget failed");
    D::check(m_device.SetDepthStencilSurface(m_depth.get()), "SetDepthStencilSurface failed");
    D::check(m_device.Clear(0, nullptr, D3DCLEAR_TARGET | D3DCLEAR_ZBUFFER, 0, 1, 0), "Clear failed");
}

// With 64 texels a face, face 2 covers x from 128 to 191.
void InnerProduct::beginFace(int face) { setViewport(face * m_size, 0, m_size, m_size); }

// Only reads the picture, so both passes can follow one drawing of the scene. It leaves its own
// target, shaders, culling and depth state on the device, so the next drawing has to set what it
// needs.
void InnerProduct::reduce(Pass pass) {
    D::Device& device = *D::Device::getInstance();
    device.setRenderState(D3DRS_ZENABLE, FALSE);
    device.setRenderState(D3DRS_CULLMODE, D3DCULL_NONE);
    m_device.SetVertexDeclaration(m_declaration.get());
    m_device.SetStreamSource(0, m_quad.get(), 0, 5 * sizeof(float));
    m_device.SetVertexShader(m_place.get());
    m_device.SetTexture(MaskSampler, m_mask.get());

    // Each step leaves a quarter of the texels, the first one weighed.
    const Texture* source = &m_picture;
    IDirect3DPixelShader9* program = m_applyMask[pass].get();
    // With a size of 64 this draws 32, 16 and 8 texels a face, into the halves 0, 1 and 0, and the
    // draw after the loop makes 4 of the last 8. The halves take turns because a texture cannot be
    // read while it is drawn into.
    for (int size = m_size / 2, half = 0; size > BlockSize; size /= 2, half = 1 - half) {
        D::check(m_device.SetRenderTarget(0, m_halfSurfaces[half].get()), "SetRenderTarget failed");
        setViewport(0, 0, 6 * size, size);
        drawQuad(*source, 2 * size, program);
        source = &m_halves[half];
        // The weights must be applied just once. At size 8 the loop does not run, and the draw
        // into the results does the weighing.
        program = m_resize.get();
    }
    D::check(m_device.SetRenderTarget(0, m_results.get()), "SetRenderTarget failed");
    // Cell 2 puts its Colour at row 4 * (2 * 2 + 1) = 20; fetchResults counts back the same way.
    setViewport(0, BlockSize * (2 * m_cell + pass), 6 * BlockSize, BlockSize);
    drawQuad(*source, 2 * BlockSize, program);
}

// Direct3D 9 has pixel centres at whole coordinates, so pixel x of the target arrives at the left
// edge of source texel 2x. Adding u leads to the middle of that texel and 3u to the middle of the
// next; the same goes for v downwards. Pixel 3 thus reads the columns 6 and 7.
void InnerProduct::drawQuad(const Texture& source, int sourceSize, IDirect3DPixelShader9* program) const {
    m_device.SetTexture(PictureSampler, source.get());
    m_device.SetPixelShader(program);
    // Only the top left part of the source is filled after the first step, and share cuts the
    // coordinates down to it. A texel is a sixth as wide as high in these units, since six faces
    // lie side by side.
    const float share = float(sourceSize) / float(m_size), v = 0.5f / float(m_size), u = v / 6;
    const float registers[][4] = {
        {share, share, 0, 0}, {u, v, 0, 0}, {3 * u, v, 0, 0}, {u, 3 * v, 0, 0}, {3 * u, 3 * v, 0, 0}};
    m_device.SetVertexShaderConstantF(0, registers[0], 5);
    D::check(m_device.DrawPrimitive(D3DPT_TRIANGLELIST, 0, 2), "DrawPrimitive failed");
}

// Locking has to wait until the device has drawn everything, so call it once after a batch of
// cells and not for each. It replaces the sums of the former batch, and cellCount must not exceed
// the constructor's.
void InnerProduct::fetchResults(int cellCount) {
    m_sums.assign(std::size_t(cellCount), {});
    const RECT part{0, 0, 6 * BlockSize, 2 * BlockSize * cellCount};
    D3DLOCKED_RECT locked;
    D::check(m_results->LockRect(&locked, &part, D3DLOCK_READONLY), "Cannot read the results");
    for (int y = 0; y < part.bottom; ++y) {
        const auto* texel = reinterpret_cast<const float*>(static_cast<const BYTE*>(locked.pBits) +
                                                           std::ptrdiff_t(y) * locked.Pitch);
        // Row 21 belongs to cell 21 / 4 / 2 = 2 and to pass 21 / 4 % 2 = 1, Colour.
        Sum& sum = m_sums[std::size_t(y / BlockSize / 2)][std::size_t(y / BlockSize % 2)];
        // Runs over all 24 texels of the row, four channels each, and so joins the six faces.
        for (int i = 0; i < part.right * 4; ++i) sum[std::size_t(i % 4)] += texel[i];
    }
    D::check(m_results->UnlockRect(), "Cannot read the results");
}

} // namespace gridbake
