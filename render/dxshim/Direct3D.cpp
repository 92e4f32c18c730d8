/*
 * Opens Direct3D and makes the rendering device from a window, a size and flags. The object owns
 * the current Device: it deletes it when a new one replaces it or when it goes itself.
 */
#include "render/dxshim/Direct3D.h"

#include "bedrock/Memory.h"
#include "bedrock/System.h"

D::Direct3D* D::Direct3D::sm_pInstance = nullptr;

D::Direct3D::Direct3D() : m_d3d(direct3d::Pointer<IDirect3D9>::adopt(Direct3DCreate9(D3D_SDK_VERSION))) {
    // Direct3DCreate9 reports failure by null alone, so there is no result code to show.
    if (!m_d3d) R_throw<Exception_Direct3DInitFailed>("Direct3DCreate failed");
    sm_pInstance = this;
    D3DADAPTER_IDENTIFIER9 adapter;
    check(m_d3d->GetAdapterIdentifier(D3DADAPTER_DEFAULT, 0, &adapter), "GetAdapterIdentifier failed");
    Sys->verbose("Drawing with %s, driver %s %s\n", adapter.Description, adapter.Driver,
                 direct3d::driverVersion(adapter).c_str());
}

D::Direct3D::~Direct3D() {
    // Deleted here, before the member m_d3d that it came from is released.
    R_delete(m_device);
    if (sm_pInstance == this) sm_pInstance = nullptr;
}

D::Device* D::Direct3D::createDevice(HWND window, int width, int height, int flags) {
    DWORD behaviour = D3DCREATE_HARDWARE_VERTEXPROCESSING;
    D3DCAPS9 caps;
    // A pure device goes with hardware vertex processing and needs this capability. If the query
    // fails, the device is simply created without it.
    if (SUCCEEDED(m_d3d->GetDeviceCaps(D3DADAPTER_DEFAULT, D3DDEVTYPE_HAL, &caps)) &&
        caps.DevCaps & D3DDEVCAPS_PUREDEVICE) {
        behaviour |= D3DCREATE_PUREDEVICE;
        Sys->verbose("Pure device\n");
    }

    D3DPRESENT_PARAMETERS parameters{};
    parameters.BackBufferWidth = UINT(width);
    parameters.BackBufferHeight = UINT(height);
    parameters.BackBufferFormat = D3DFMT_X8R8G8B8;
    parameters.BackBufferCount = 1;
    parameters.SwapEffect = D3DSWAPEFFECT_DISCARD;
    parameters.hDeviceWindow = window;
    parameters.Windowed = bool(flags & Windowed);
    parameters.EnableAutoDepthStencil = TRUE;
    parameters.AutoDepthStencilFormat = D3DFMT_D24X8;
    // Depth and stencil contents are lost at each present, so a frame must clear them before it
    // draws.
    parameters.Flags = D3DPRESENTFLAG_DISCARD_DEPTHSTENCIL;
    parameters.PresentationInterval =
        flags & VerticalSync ? D3DPRESENT_INTERVAL_ONE : D3DPRESENT_INTERVAL_IMMEDIATE;

    direct3d::Pointer<IDirect3DDevice9> device;
    check(m_d3d->CreateDevice(D3DADAPTER_DEFAULT, D3DDEVTYPE_HAL, window, behaviour, &parameters,
                              device.receive()),
          "CreateDevice failed");
    // CreateDevice may have filled in the parameters, and Device copies them in that state. Its
    // constructor makes it the instance; the old Device, deleted afterwards, sees that and leaves
    // the pointer alone. An exception before that keeps the old device.
    Device* created = R_new<Device>(device.get(), &parameters);
    R_delete(m_device);
    return m_device = created;
}
