/*
 * Opens, sets up, resets and closes the Direct3D device. DRV_setWindow() and DRV_setFullscreen()
 * fill in m_parameters, open() completes them and creates the device, and initDevice() gives it
 * its states and render targets. freeDeviceResources() undoes that last step, so that the device
 * can be reset, set up again or released. DRV_init() has to come first, since all of this reads
 * the capabilities of the chosen level.
 */
#include "drivers/dx8drv/D3D.h"

#include "bedrock/System.h"
#include "drivers/dx8drv/Map.h"
#include "drivers/dx8drv/OutputPrimitive.h"
#include "drivers/dx8drv/VideoTextures.h"
#include "outside/enginecore/geometry/Buffer.h"

void P_D3D::DRV_init(const P_HWAccelerationLevel& level) {
    m_levelID = level.id;
    // Only borrowed: the level must keep its capabilities until DRV_deinit(). The cast relies on
    // the level being one that this driver linked.
    m_d3dCaps = static_cast<const P_D3DDriverCaps*>(level.caps.get());
    sm_running = this;
}

void P_D3D::DRV_deinit() {
    m_d3dCaps = nullptr;
    sm_running = nullptr;
}

std::unique_ptr<P_OutputPrimitive> P_D3D::createOutputPrimitive() {
    return std::make_unique<P_D3DOutputPrimitive>(*this);
}

// --- opening and closing

void P_D3D::DRV_setWindow() {
    P_reportFailure("P_D3D::DRV_setWindow - ", [this] {
        D3DDISPLAYMODE desktop;
        check("setWindow - GetAdapterDisplayMode", m_direct3D->GetAdapterDisplayMode(m_adapter, &desktop));
        check("setWindow - display mode not supported",
              m_direct3D->CheckDeviceType(m_adapter, m_d3dCaps->d3d.DeviceType, desktop.Format,
                                          desktop.Format, true));
        // open() reads the depth formats through this pointer without a test of its own.
        if (!getScreenMode().mode)
            R_throw<P_DriverException_Failed>("setWindow - display mode not supported");
        // Clears what an earlier fullscreen opening left, such as a refresh rate or an interval,
        // which don't belong to a window.
        m_parameters = {};
        m_parameters.BackBufferFormat = desktop.Format;
        m_parameters.BackBufferCount = 1;
        m_parameters.Windowed = true;
        open("setWindow - creating the device failed");
    });
}

void P_D3D::DRV_setFullscreen() {
    P_reportFailure("P_D3D::DRV_setFullscreen - ", [this] {
        const ScreenMode& screen = getScreenMode();
        if (!screen.mode) R_throw<P_DriverException_Failed>("setFullscreen - no display mode");
        m_parameters = {};
        m_parameters.BackBufferFormat = D3DFORMAT(screen.mode->getFormat());
        // The engine counts the front buffer too: 3 buffers mean 2 back buffers. For 1 or less
        // there is still one to draw on.
        m_parameters.BackBufferCount = UINT(std::max(screen.buffers - 1, 1));
        m_parameters.FullScreen_RefreshRateInHz = UINT(screen.refreshRate);
        const DWORD intervals = m_d3dCaps->d3d.PresentationIntervals;
        // The first interval that the device offers wins. With vertical sync that is ONE, or
        // IMMEDIATE if ONE is missing; without it the first entry is 0 and matches nothing. If
        // neither is offered, the field stays 0, Direct3D's default.
        for (const DWORD interval :
             {m_bVerticalSync ? D3DPRESENT_INTERVAL_ONE : 0, D3DPRESENT_INTERVAL_IMMEDIATE})
            if (intervals & interval && !m_parameters.PresentationInterval)
                m_parameters.PresentationInterval = interval;
        open("setFullscreen - creating the device failed");
    });
}

static DWORD chooseVertexProcessing(int level) {
    switch (level) {
    case 4:
        return D3DCREATE_MIXED_VERTEXPROCESSING;
    case 5:
        return D3DCREATE_HARDWARE_VERTEXPROCESSING | D3DCREATE_PUREDEVICE;
    default:
        return D3DCREATE_SOFTWARE_VERTEXPROCESSING;
    }
}

// Expects the format, buffer count and windowed flag in m_parameters, and a display mode that is
// not null.
void P_D3D::open(const char* createContext) {
    const ScreenMode& screen = getScreenMode();
    m_parameters.BackBufferWidth = UINT(screen.width);
    m_parameters.BackBufferHeight = UINT(screen.height);
    m_parameters.MultiSampleType = D3DMULTISAMPLE_TYPE(screen.multiSample);
    // The one swap effect with which Direct3D 8 allows multisampling.
    m_parameters.SwapEffect = D3DSWAPEFFECT_DISCARD;
    m_parameters.hDeviceWindow = screen.window;
    const auto& depthFormats = screen.mode->getDepthFormats();
    m_parameters.EnableAutoDepthStencil = !depthFormats.empty();
    // The first depth format of the mode is taken. A mode without one runs without a depth buffer,
    // and initDevice() then fetches no depth surface.
    if (!depthFormats.empty()) m_parameters.AutoDepthStencilFormat = D3DFORMAT(depthFormats.front().format);
    if (m_bLockableBackBuffer) m_parameters.Flags = D3DPRESENTFLAG_LOCKABLE_BACKBUFFER;

    const auto create = [&] {
        return m_direct3D->CreateDevice(m_adapter, m_d3dCaps->d3d.DeviceType, screen.window,
                                        chooseVertexProcessing(m_levelID), &m_parameters, &m_device);
    };
    HRESULT result = create();
    // What another program gives back may be there a moment later.
    if (result == D3DERR_OUTOFVIDEOMEMORY && !m_parameters.Windowed) result = create();
    // Has its own exception type, so that callers can tell it from other failures. A window gets
    // here after one attempt, fullscreen after two.
    if (result == D3DERR_OUTOFVIDEOMEMORY)
        R_throw<P_DriverException_OutOfVideoMemory>(
            "Out of video memory when creating the D3D device and opening a display mode");
    check(createContext, result);
    try {
        initDevice();
    } catch (R_Exception*) {
        // The device exists by now although its setup failed. Releasing it leaves m_device null,
        // as if the mode had never been opened.
        DRV_freeMode();
        throw;
    }
}

// May be called again or without a mode. What the device made is given up before the device
// itself; a count above 0 after its release means that something still holds a reference, and goes
// to the log.
void P_D3D::DRV_freeMode() {
    if (!m_device) return;
    m_filmTextures.reset();
    freeDeviceResources();
    if (const unsigned references = std::exchange(m_device, nullptr)->Release())
        P_Device::verbose(R_STR("P_D3D::deleteBuffers - device->Release ref count = %u\n", references));
}

// --- what the device holds

void P_D3D::initDevice() {
    // The cache may still know values from before. Without this, setRenderState() would take them
    // for the device's own and skip calls that a new or reset device needs.
    resetD3DStateInfo();
    const P_Rectangle& viewport = getViewport();
    DRV_setViewport(viewport, 0, 1);

    const P_D3DDriverCaps& caps = *m_d3dCaps;
    // A wish for a w-buffer that the device can't meet is dropped for good, also for later
    // openings.
    m_bWBuffer &= caps.wBuffer;
    const std::pair<D3DRENDERSTATETYPE, DWORD> states[] = {
        {D3DRS_ZENABLE, m_bWBuffer ? D3DZB_USEW : D3DZB_TRUE},
        {D3DRS_ZFUNC, caps.compareLessEqual ? D3DCMP_LESSEQUAL
                      : caps.compareLess    ? D3DCMP_LESS
                                            : D3DCMP_ALWAYS},
        {D3DRS_CULLMODE, caps.cullCounterClockwise ? D3DCULL_CCW : D3DCULL_NONE},
        {D3DRS_ALPHAFUNC, D3DCMP_GREATEREQUAL},
        {D3DRS_FILLMODE, D3DFILL_SOLID},
        {D3DRS_SHADEMODE, D3DSHADE_GOURAUD},
        {D3DRS_LASTPIXEL, true},
        {D3DRS_DITHERENABLE, m_iDriverMode < 3},
        {D3DRS_ZVISIBLE, false},
        {D3DRS_CLIPPING, false},
        {D3DRS_LIGHTING, false},
        {D3DRS_SPECULARENABLE, false},
        {D3DRS_EDGEANTIALIAS, false},
        {D3DRS_RANGEFOGENABLE, false},
        {D3DRS_FOGTABLEMODE, D3DFOG_NONE},
        {D3DRS_STENCILENABLE, false},
        {D3DRS_COLORVERTEX, false},
        {D3DRS_NORMALIZENORMALS, true},
        {D3DRS_LOCALVIEWER, true},
        {D3DRS_TEXTUREFACTOR, 0}};
    for (const auto& [state, value] : states) setRenderState(state, value);
    if (caps.d3d.MaxAnisotropy)
        for (unsigned stage = 0; stage < P_D3DStateCache::STAGES; ++stage)
            setTextureStageState(int(stage), D3DTSS_MAXANISOTROPY, caps.d3d.MaxAnisotropy);

    if (m_parameters.EnableAutoDepthStencil)
        check("GetDepthStencilSurface", m_device->GetDepthStencilSurface(&m_depthSurface));
    // Set before the render targets are made, so that if one of them fails, freeDeviceResources()
    // still releases the depth surface and the targets already there.
    m_hasResources = true;
    // Only maps that are drawn on are made anew here; plain textures are passed over.
    for (P_Map* map = P_Map::getFirstMap(); map; map = map->getNextMap())
        if (map->getDriverMap() && map->getMapType() != P_Map::TYPE_TEXTURE) createRenderTarget(*map);

    P_Device::verbose(R_STR(" video memory total:%u  available: %u\n", DRV_getTotalVideoMemory(),
                            DRV_getAvailableVideoMemory()));
    P_Device::verbose(R_STR(" texture memory total:%u  available: %u\n", DRV_getTotalTextureMemory(),
                            DRV_getAvailableTextureMemory()));
}

void P_D3D::freeDeviceResources() {
    // Makes a second call harmless, for example when a reset failed and is tried again.
    if (!std::exchange(m_hasResources, false)) return;
    DRV_clearTextureMemory();
    // Back to the screen first, as the device holds a reference to the surface it draws on and the
    // loop below releases the targets.
    if (m_renderTarget) setRenderTarget(nullptr);
    for (P_Map* map = P_Map::getFirstMap(); map; map = map->getNextMap())
        if (map->getDriverMap() && map->getMapType() != P_Map::TYPE_TEXTURE)
            static_cast<P_D3DMap*>(map->getDriverMap())->release();
    // The engine's buffers live on, but what they keep for this device is no longer valid.
    for (P_Buffer* buffer = P_Buffer::getFirstBuffer(); buffer; buffer = buffer->getNextBuffer())
        buffer->invalidateDeviceDependent();
    P_OutputPrimitive::forgetCurrentMaterial();
    P_D3DOutputPrimitive::deleteVertexBuffers(*this);
    P_D3DOutputPrimitive::deleteIndexBuffers(*this);
    if (m_depthSurface) {
        // The device holds it too.
        std::exchange(m_depthSurface, nullptr)->Release();
    }
    unbindTextures();
}

// Direct3D refuses a reset while resources in its default memory pool exist, and a reset loses all
// states, so both neighbours of Reset() are needed. If it fails, the device stays but without
// resources, and the call can be repeated.
void P_D3D::resetDevice() {
    freeDeviceResources();
    check("Reset", m_device->Reset(&m_parameters));
    initDevice();
}

// Like resetDevice() but without Reset(): the device and its mode stay, while its resources and
// states are built afresh.
void P_D3D::resetDriver() {
    if (!m_device) return;
    P_reportFailure("P_D3D::resetDriver - ", [this] {
        freeDeviceResources();
        initDevice();
    });
}
