/*
 * Passes drawing calls on to the Direct3D device, counts them in Stats and turns failures into
 * exceptions. Render states go through a memory of what the device holds, so that repeated values
 * are dropped; textures, shaders, buffers, transforms and the other states go through on each
 * call. The present parameters are kept so that reset() can bring a lost device back, and it
 * empties that memory in the same step. The newest Device is the one that getInstance() returns.
 */
#include "render/dxshim/Device.h"

#include "outside/mathgfx/Image.h"
#include "render/dxshim/IBuffer.h"
#include "render/dxshim/Shader.h"
#include "render/dxshim/Stats.h"
#include "render/dxshim/Texture.h"
#include "render/dxshim/VBuffer.h"

#include <bit>
#include <cstring>

D::Device* D::Device::sm_pInstance = nullptr;

// Adds one call to a statistic. The setters and draw calls below count before they call the
// device, so a call that fails is counted too.
static void tally(D::Stats::DynamicStat stat) { D::Stats::getInstance()->add(stat, 1); }

// m_device is declared before m_caps and so is set when Caps receives this object. m_parameters
// and sm_pInstance are not set yet at that point. The parameters are copied, so the caller's
// structure may go away.
D::Device::Device(IDirect3DDevice9* device, const D3DPRESENT_PARAMETERS* parameters)
    : m_device(device), m_caps(this), m_parameters(*parameters) {
    sm_pInstance = this;
}

D::Device::~Device() {
    // The device would keep what is bound to it alive.
    m_device->SetVertexShader(nullptr);
    // Each kind of binding is cleared in turn: shaders, vertex stream, indices, then texture
    // stages 0 to 7, the same eight that a Material can fill. Results are ignored, since a
    // destructor should not throw.
    m_device->SetPixelShader(nullptr);
    m_device->SetStreamSource(0, nullptr, 0, 0);
    m_device->SetIndices(nullptr);
    for (DWORD stage = 0; stage < 8; ++stage) m_device->SetTexture(stage, nullptr);
    // A device that replaces this one is the instance already.
    if (sm_pInstance == this) sm_pInstance = nullptr;
}

void D::Device::beginScene() { check(m_device->BeginScene(), "BeginScene failed"); }
void D::Device::endScene() { check(m_device->EndScene(), "EndScene failed"); }

void D::Device::setViewport(int x, int y, int width, int height) {
    // The last two values are the depth range, here the full 0 to 1.
    const D3DVIEWPORT9 viewport{DWORD(x), DWORD(y), DWORD(width), DWORD(height), 0, 1};
    check(m_device->SetViewport(&viewport), "SetViewport failed");
}

void D::Device::clearScreen(const G_Color& colour, int flags) {
    // Direct3D wants at least one flag, so a clear of nothing ends here instead of failing.
    if (flags == 0) return;
    // Depth is cleared to 1, the farthest value, and stencil to 0. The bit_cast compiles only
    // while G_Color has the size of a D3DCOLOR, 32 bits.
    check(m_device->Clear(0, nullptr, DWORD(flags), std::bit_cast<D3DCOLOR>(colour), 1, 0), "Clear failed");
}

void D::Device::swapScreen() { present(nullptr); }

void D::Device::swapScreen(int width, int height) {
    // Right and bottom of a RECT are exclusive, so this covers exactly width by height pixels.
    const RECT part{0, 0, width, height};
    present(&part);
}

void D::Device::present(const RECT* source) {
    const HRESULT result = m_device->Present(source);
    // A lost device gets its own exception type, so that the frame loop can tell it from real
    // errors and go on to reset().
    if (result == D3DERR_DEVICELOST) R_throw<Exception_DeviceLost>();
    check(result, "Present failed");
}

bool D::Device::reset() {
    // There are three outcomes: still lost gives false, ready for a reset goes on, and anything
    // else throws. That includes D3D_OK, so reset() must be called only after a loss.
    const HRESULT state = m_device->TestCooperativeLevel();
    if (state == D3DERR_DEVICELOST) return false;
    if (state != D3DERR_DEVICENOTRESET) R_throw<Exception_D3DError>("TestCooperativeLevel failed", state);
    // Direct3D refuses this while resources in the default pool still exist, so they must be
    // released before. Textures in the managed pool may stay.
    check(m_device->Reset(&m_parameters), "Reset failed");
    // A reset puts the render states back to their defaults. With the old values still remembered,
    // setRenderState would skip states that the device no longer has.
    m_renderStates = {};
    return true;
}

// Copies the front buffer into a new image. The size is that of the display mode, not of the
// window, because GetFrontBufferData delivers the whole screen, and it does so in A8R8G8B8.
void D::Device::grabScreen(G_Image* image) const {
    D3DDISPLAYMODE mode;
    check(m_device->GetDisplayMode(&mode), "GetDisplayMode failed");
    direct3d::Pointer<IDirect3DSurface9> surface;
    check(m_device->CreateOffscreenPlainSurface(mode.Width, mode.Height, D3DFMT_A8R8G8B8, D3DPOOL_SCRATCH,
                                                surface.receive()),
          "CreateOffscreenPlainSurface failed");
    check(m_device->GetFrontBufferData(surface.get()), "GetFrontBufferData failed");
    *image = G_Image(int(mode.Width), int(mode.Height));
    D3DLOCKED_RECT locked;
    check(surface->LockRect(&locked, nullptr, D3DLOCK_READONLY), "LockRect failed");
    // Rows are copied one by one because the pitch may be larger than the pixels need: a row of
    // 1366 pixels has 5464 bytes, but the next may start later.
    for (UINT y = 0; y < mode.Height; ++y) {
        std::memcpy(static_cast<void*>(&image->getPixel(0, int(y))),
                    static_cast<const char*>(locked.pBits) + std::size_t(y) * UINT(locked.Pitch),
                    std::size_t(mode.Width) * sizeof(G_Color));
    }
    check(surface->UnlockRect(), "UnlockRect failed");
}

void D::Device::setRenderState(D3DRENDERSTATETYPE state, DWORD value) {
    // States beyond the last one that has a name are not remembered.
    std::optional<DWORD>* known = state < m_renderStates.size() ? &m_renderStates[state] : nullptr;
    // An empty optional equals no value, so the first call for a state after creation or reset
    // gets through. Calls that stop here are not counted.
    if (known && *known == value) return;
    tally(Stats::SetRenderState);
    check(m_device->SetRenderState(state, value), "SetRenderState failed");
    // Stored only after the check: if the device refuses the value, the memory still holds the
    // previous one.
    if (known) *known = value;
}

// Unlike render states, texture stage and sampler states are not remembered, so each call reaches
// the device, even with an unchanged value.
void D::Device::setTextureStageState(int stage, D3DTEXTURESTAGESTATETYPE type, DWORD value) {
    tally(Stats::SetTextureStageState);
    check(m_device->SetTextureStageState(DWORD(stage), type, value), "SetTextureStageState failed");
}

void D::Device::setSamplerState(int sampler, D3DSAMPLERSTATETYPE type, DWORD value) {
    tally(Stats::SetSamplerState);
    check(m_device->SetSamplerState(DWORD(sampler), type, value), "SetSamplerState failed");
}

void D::Device::setTransform(D3DTRANSFORMSTATETYPE type, const M_Matrix4& matrix) {
    tally(Stats::SetTransform);
    // The sixteen floats are copied as they lie, without transposing, so M_Matrix4 must have the
    // size and layout of a D3DMATRIX.
    const auto plain = std::bit_cast<D3DMATRIX>(matrix);
    check(m_device->SetTransform(type, &plain), "SetTransform failed");
}

void D::Device::setLocalToWorldMatrix(const M_Matrix4x3& matrix) {
    setTransform(D3DTS_WORLD, M_Matrix4(matrix));
}
void D::Device::setWorldToViewMatrix(const M_Matrix4x3& matrix) {
    setTransform(D3DTS_VIEW, M_Matrix4(matrix));
}
void D::Device::setProjectionMatrix(const M_Matrix4& matrix) { setTransform(D3DTS_PROJECTION, matrix); }

void D::Device::setTextureMatrix(int stage, const M_Matrix3& matrix) {
    setTextureMatrix(stage, M_Matrix4(matrix));
}
void D::Device::setTextureMatrix(int stage, const M_Matrix4x3& matrix) {
    setTextureMatrix(stage, M_Matrix4(matrix));
}
void D::Device::setTextureMatrix(int stage, const M_Matrix4& matrix) {
    // The texture transforms have consecutive numbers: stage 2 gives D3DTS_TEXTURE2. Stages run
    // from 0 to 7.
    setTransform(D3DTRANSFORMSTATETYPE(D3DTS_TEXTURE0 + stage), matrix);
}

// Sets declaration, buffer and stride together, so that the device reads the vertices in the
// layout they were written in. The buffer must not be null here. Both device calls count as one.
void D::Device::setVBuffer(const VBuffer* buffer) {
    tally(Stats::SetStreamSource);
    check(m_device->SetVertexDeclaration(buffer->getD3DDecl()), "SetVertexDeclaration failed");
    check(m_device->SetStreamSource(0, buffer->getD3DBuffer(), 0, UINT(buffer->getFormat().getSize())),
          "SetStreamSource failed");
}

void D::Device::setIBuffer(const IBuffer* buffer) {
    tally(Stats::SetIndices);
    check(m_device->SetIndices(buffer ? buffer->getD3DBuffer() : nullptr), "SetIndices failed");
}

void D::Device::setVShader(const VShader* shader) {
    tally(Stats::SetVertexShader);
    check(m_device->SetVertexShader(shader ? shader->getD3DShader() : nullptr), "SetVertexShader failed");
}

void D::Device::setPShader(const PShader* shader) {
    tally(Stats::SetPixelShader);
    check(m_device->SetPixelShader(shader ? shader->getD3DShader() : nullptr), "SetPixelShader failed");
}

void D::Device::setTexture(int stage, const Texture* texture) {
    tally(Stats::SetTexture);
    check(m_device->SetTexture(DWORD(stage), texture ? texture->getD3DTexture() : nullptr),
          "SetTexture failed");
}

void D::Device::setVShaderConstants(int firstRegister, const M_Vector4* data, int count) {
    tally(Stats::SetVertexShaderConstant);
    // The count is in registers of four floats: 3 reads twelve floats from data->x on. This needs
    // the vectors to lie in memory without gaps.
    check(m_device->SetVertexShaderConstantF(UINT(firstRegister), &data->x, UINT(count)),
          "SetVertexShaderConstantF failed");
}

void D::Device::setPShaderConstants(int firstRegister, const M_Vector4* data, int count) {
    tally(Stats::SetPixelShaderConstant);
    check(m_device->SetPixelShaderConstantF(UINT(firstRegister), &data->x, UINT(count)),
          "SetPixelShaderConstantF failed");
}

void D::Device::drawPrimitive(D3DPRIMITIVETYPE type, int startVertex, int primitiveCount) {
    tally(Stats::DrawPrimitive);
    check(m_device->DrawPrimitive(type, UINT(startVertex), UINT(primitiveCount)), "DrawPrimitive failed");
}

// The range from minIndex, vertexCount long, must cover the vertices that the indices name, before
// baseVertexIndex is added. With a base of 100, index 5 fetches vertex 105. startIndex counts
// indices, not primitives.
void D::Device::drawIndexedPrimitive(D3DPRIMITIVETYPE type, int baseVertexIndex, int minIndex,
                                     int vertexCount, int startIndex, int primitiveCount) {
    tally(Stats::DrawIndexedPrimitive);
    check(m_device->DrawIndexedPrimitive(type, baseVertexIndex, UINT(minIndex), UINT(vertexCount),
                                         UINT(startIndex), UINT(primitiveCount)),
          "DrawIndexedPrimitive failed");
}
