#pragma once

#include "platform/direct3d/Device.h"

inline constexpr UINT D3D_SDK_VERSION = 31;
inline constexpr UINT D3DADAPTER_DEFAULT = 0;

struct D3DADAPTER_IDENTIFIER9 {
    char Driver[512];
    char Description[512];
    struct {
        DWORD LowPart;
        LONG HighPart;
    } DriverVersion; // four numbers of 16 bits, the first in the highest
};

namespace direct3d {
std::string driverVersion(const D3DADAPTER_IDENTIFIER9& adapter); // "22.3.6.0"
}

// The one adapter there is: OpenGL on the graphics card or, without one, on the processor.
class IDirect3D9 : public direct3d::Object {
public:
    HRESULT GetAdapterIdentifier(UINT adapter, DWORD flags, D3DADAPTER_IDENTIFIER9* identifier) const;
    HRESULT GetDeviceCaps(UINT adapter, D3DDEVTYPE type, D3DCAPS9* caps) const;
    // Whether a device can use the format for this kind of resource and usage (D3DUSAGE_RENDERTARGET,
    // D3DUSAGE_DEPTHSTENCIL or 0).
    HRESULT CheckDeviceFormat(UINT adapter, D3DDEVTYPE type, D3DFORMAT adapterFormat, DWORD usage,
                              D3DRESOURCETYPE resource, D3DFORMAT format) const;
    HRESULT CreateDevice(UINT adapter, D3DDEVTYPE type, HWND focusWindow, DWORD behaviour,
                         const D3DPRESENT_PARAMETERS* parameters, IDirect3DDevice9** device);

protected:
    friend IDirect3D9* Direct3DCreate9(UINT version);
    explicit IDirect3D9(std::shared_ptr<direct3d::Context> context) : m_context(std::move(context)) {}

    // The device without its face, null on failure.
    HRESULT createCore(UINT adapter, D3DDEVTYPE type, HWND focusWindow,
                       const D3DPRESENT_PARAMETERS* parameters, std::unique_ptr<direct3d::Core>* core) const;

    std::shared_ptr<direct3d::Context> m_context; // answers what it can do
};

// Null for another version than D3D_SDK_VERSION and on a machine without OpenGL 3.3.
IDirect3D9* Direct3DCreate9(UINT version);
