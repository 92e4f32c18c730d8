#pragma once

#include "outside/enginecore/driver/TextureFormat.h"
#include "platform/direct3d/Format.h"

// Where the channels of a pixel lie. All are 0 for a format that is not known.
int getBitsPerPixel(D3DFORMAT format);
std::uint32_t getAlphaMask(D3DFORMAT format);
std::uint32_t getRedMask(D3DFORMAT format);
std::uint32_t getGreenMask(D3DFORMAT format);
std::uint32_t getBlueMask(D3DFORMAT format);
std::uint32_t getZMask(D3DFORMAT format);
std::uint32_t getStencilMask(D3DFORMAT format);

P_TextureFormat describeTextureFormat(D3DFORMAT format);
