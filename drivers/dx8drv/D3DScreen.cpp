/*
 * Runs the frame on the screen: opens and closes scenes, presents them, clears, sets viewport,
 * fill mode and gamma, and reads pixels back. A frame goes from DRV_beginScene() through the
 * drawing to DRV_endScene() and DRV_swapBuffer(). m_inScene tells whether a scene is really open,
 * since on a lost device DRV_beginScene() returns without one and reports no failure.
 */
#include "bedrock/System.h"
#include "drivers/dx8drv/BufferManager.h"
#include "drivers/dx8drv/D3D.h"
#include "drivers/dx8drv/Format.h"
#include "outside/enginecore/driver/Statistics.h"
#include "outside/mathgfx/Image.h"

#include <cmath>
#include <cstring>

using direct3d::Pointer;

// --- scenes

void P_D3D::DRV_beginScene() {
    if (!m_device) return;
    P_reportFailure("P_D3D::beginScene - ", [this] {
        HRESULT result = m_device->TestCooperativeLevel();
        if (result == D3DERR_DEVICENOTRESET) {
            resetDevice();
            result = D3D_OK;
        }
        if (result == D3DERR_DEVICELOST) return; // nobody would see the scene
        result = m_device->BeginScene();
        // The device can be lost between the test and BeginScene(). That is no failure: m_inScene
        // stays false and the next frame tests again.
        if (result == D3DERR_DEVICELOST || result == D3DERR_DEVICENOTRESET) return;
        check("BeginScene", result);
        m_inScene = true;
    });
}

void P_D3D::DRV_endScene() {
    // Clearing the flag first makes a second call, or one after a scene that did not open, do
    // nothing.
    if (!std::exchange(m_inScene, false)) return;
    if (FAILED(m_device->EndScene())) P_Device::verbose("P_D3D::endScene - EndScene failed\n");
    P_Statistics::m_outputVertexBufferCount =
        int(m_vertexBuffers->getUsedCount() + m_vertexBuffers->getFreeCount());
    P_Statistics::m_outputTriangleBufferCount =
        int(m_indexBuffers->getUsedCount() + m_indexBuffers->getFreeCount());
}

void P_D3D::DRV_swapBuffer(const P_Rectangle& area) {
    if (!m_device) return;
    P_reportFailure("P_D3D::swapBuffer - ", [&] {
        const RECT source{0, 0, area.width, area.height};
        // A window shows the part from (0, 0) to the size of area, whose x and y do not count;
        // full screen shows the whole buffer.
        const HRESULT result = m_device->Present(m_parameters.Windowed ? &source : nullptr);
        if (result == D3DERR_DEVICELOST)
            P_Device::verbose("P_D3D::swapBuffer - device temporarily lost\n");
        else
            check("swapBuffer:Present", result);
    });
}

// --- where it draws

void P_D3D::DRV_clearBuffer(const G_Color& color, const P_Rectangle& area, ClearMode mode) {
    if (!m_device || mode == CLEAR_NOTHING) return;
    P_reportFailure("P_D3D::clear - ", [&] {
        // Clear() without rectangles covers the viewport, so this is what limits it to area. The
        // viewport stays set afterwards.
        DRV_setViewport(area, 0, 1);
        DWORD flags = mode == CLEAR_DEPTH ? 0 : D3DCLEAR_TARGET;
        Pointer<IDirect3DSurface8> depth;
        // Clear() fails when asked for a depth or stencil buffer that is not there, so both flags
        // depend on the surface attached now. CLEAR_DEPTH on a render target without depth ends
        // with flags 0 and no call.
        if (mode != CLEAR_TARGET && SUCCEEDED(m_device->GetDepthStencilSurface(depth.receive())) && depth) {
            D3DSURFACE_DESC description;
            check("Clear", depth->GetDesc(&description));
            flags |= D3DCLEAR_ZBUFFER;
            if (getStencilMask(description.Format)) flags |= D3DCLEAR_STENCIL;
        }
        if (flags)
            check("Clear",
                  m_device->Clear(0, nullptr, flags, D3DCOLOR_ARGB(0, color.r, color.g, color.b), 1, 0));
    });
}

void P_D3D::DRV_setViewport(const P_Rectangle& area, float, float) {
    if (!m_device || isLost()) return;
    const D3DVIEWPORT8 viewport{DWORD(area.x), DWORD(area.y), DWORD(area.width), DWORD(area.height), 0, 1};
    check("SetViewport", m_device->SetViewport(&viewport));
}

void P_D3D::DRV_setViewMatrix(const M_Matrix4x3& view) { setTransform(D3DTS_VIEW, convertMatrix(view)); }

void P_D3D::DRV_setFillMode(bool solid) {
    setRenderState(D3DRS_FILLMODE, solid ? D3DFILL_SOLID : D3DFILL_WIREFRAME);
    setRenderState(D3DRS_ZENABLE, !solid ? D3DZB_FALSE : m_bWBuffer ? D3DZB_USEW : D3DZB_TRUE);
}

void P_D3D::DRV_setGamma(float gamma) {
    // Written as !(gamma > 0) to turn away NaN as well as zero and negative values.
    if (!m_device || !m_d3dCaps->gammaControl || !(gamma > 0)) return;
    D3DGAMMARAMP ramp;
    for (int i = 0; i < 256; ++i) {
        // The ramp has 16 bits, so the 8-bit result goes into the high byte. With gamma 2, entry
        // 64 becomes 255 * sqrt(64 / 255), rounded to 128, and so 32768.
        const auto value = WORD(std::lround(255 * std::pow(float(i) / 255, 1 / gamma)) << 8);
        ramp.red[i] = ramp.green[i] = ramp.blue[i] = value;
    }
    m_device->SetGammaRamp(0, &ramp);
}

// --- pictures of it

static void copyPixels(G_Image& image, IDirect3DSurface8& surface, const P_Rectangle& area) {
    image = G_Image(area.width, area.height);
    if (!area.width || !area.height) return;
    const RECT part{area.x, area.y, area.x + area.width, area.y + area.height};
    D3DLOCKED_RECT locked;
    P_D3D::check("P_D3D::getScreen - LockRect failed", surface.LockRect(&locked, &part, D3DLOCK_READONLY));
    for (int y = 0; y < area.height; ++y) {
        // Copied row by row, because Pitch can be wider than a row of pixels. pBits already points
        // at the first pixel of part, so area.x and area.y are not added again.
        std::memcpy(&image.getPixel(0, y),
                    static_cast<std::uint8_t*>(locked.pBits) + std::ptrdiff_t(y) * locked.Pitch,
                    sizeof(G_Color) * area.width);
        for (int x = 0; x < area.width; ++x) image.getPixel(x, y).a = 255;
    }
    P_D3D::check("P_D3D::getScreen - UnlockRect failed", surface.UnlockRect());
}

void P_D3D::DRV_getScreen(G_Image& image, const P_Rectangle& area) {
    if (!m_device) return P_Driver::DRV_getScreen(image, area);
    D3DDISPLAYMODE mode;
    check("P_D3D::getScreen - GetDisplayMode failed", m_device->GetDisplayMode(&mode));
    Pointer<IDirect3DSurface8> surface;
    // GetFrontBuffer() delivers the whole screen as A8R8G8B8, so the surface needs the size of the
    // display mode, and area counts in screen coordinates.
    check("P_D3D::getScreen - CreateImageSurface failed",
          m_device->CreateImageSurface(mode.Width, mode.Height, D3DFMT_A8R8G8B8, surface.receive()));
    check("P_D3D::getScreen - GetFrontBuffer failed", m_device->GetFrontBuffer(surface.get()));
    copyPixels(image, *surface, area);
}

void P_D3D::DRV_getBackBuffer(G_Image& image, const P_Rectangle& area) {
    if (!m_device) return P_Driver::DRV_getBackBuffer(image, area);
    Pointer<IDirect3DSurface8> surface;
    check("GetBackBuffer", m_device->GetBackBuffer(surface.receive()));
    copyPixels(image, *surface, area);
}
