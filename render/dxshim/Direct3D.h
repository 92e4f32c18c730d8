#pragma once

#include "platform/direct3d/Direct3D9.h"
#include "render/dxshim/Device.h"

namespace D {

// The way to a device. One object for a program, which makes it and keeps it as long as it draws.
class Direct3D {
public:
    enum DeviceFlags { Windowed = 1, VerticalSync = 2 };

    Direct3D(); // throws Exception_Direct3DInitFailed
    ~Direct3D();
    Direct3D(const Direct3D&) = delete;
    Direct3D& operator=(const Direct3D&) = delete;

    static Direct3D* getInstance() { return sm_pInstance; }

    // Replaces the device made before, which stays when this fails.
    Device* createDevice(HWND window, int width, int height, int flags);

    IDirect3D9* getD3D() const { return m_d3d.get(); }

private:
    static Direct3D* sm_pInstance;

    direct3d::Pointer<IDirect3D9> m_d3d;
    Device* m_device = nullptr;
};

} // namespace D
