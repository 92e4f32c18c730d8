/*
 * Asks the device once for its abilities and display mode, then uses these values to ask Direct3D
 * about texture formats.
 */
#include "render/dxshim/Caps.h"

#include "render/dxshim/Direct3D.h"

D::Caps::Caps(const Device* device) {
    // D:: is needed, as the member check() hides the free function.
    D::check(device->getD3DDevice()->GetDeviceCaps(&m_caps), "GetDeviceCaps failed");
    D3DDISPLAYMODE mode;
    D::check(device->getD3DDevice()->GetDisplayMode(&mode), "GetDisplayMode failed");
    m_adapterFormat = mode.Format;
}

bool D::Caps::checkTextureFormat(D3DFORMAT format) const { return check(D3DRTYPE_TEXTURE, format); }
bool D::Caps::checkCubeTextureFormat(D3DFORMAT format) const { return check(D3DRTYPE_CUBETEXTURE, format); }

bool D::Caps::check(D3DRESOURCETYPE type, D3DFORMAT format) const {
    return SUCCEEDED(Direct3D::getInstance()->getD3D()->CheckDeviceFormat(
        m_caps.AdapterOrdinal, m_caps.DeviceType, m_adapterFormat, 0, type, format));
}
