/*
 * Keeps a device's capabilities and display format, read at construction, so that texture formats
 * can later be tested against them.
 */
#pragma once

#include "platform/direct3d/Caps.h"
#include "platform/direct3d/Format.h"

namespace D {

class Device;

// What a device can do.
class Caps {
public:
    explicit Caps(const Device* device);

    bool checkTextureFormat(D3DFORMAT format) const;
    bool checkCubeTextureFormat(D3DFORMAT format) const;

private:
    bool check(D3DRESOURCETYPE type, D3DFORMAT format) const;

    D3DCAPS9 m_caps{};
    D3DFORMAT m_adapterFormat;
};

} // namespace D
