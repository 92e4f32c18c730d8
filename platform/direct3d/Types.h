#pragma once

#include "platform/services/PlainTypes.h"

using HRESULT = std::int32_t;

// Failures are negative. DXGetErrorDescription9 (Utilities.h) turns them into a sentence, which for
// D3DERR_DRIVERINTERNALERROR and D3DERR_INVALIDCALL holds what this library or OpenGL said.
inline constexpr HRESULT failure(DWORD code) { return static_cast<HRESULT>(code); }
inline constexpr bool SUCCEEDED(HRESULT result) { return result >= 0; }
inline constexpr bool FAILED(HRESULT result) { return result < 0; }

inline constexpr HRESULT S_OK = 0;
inline constexpr HRESULT D3D_OK = 0;
inline constexpr HRESULT E_FAIL = failure(0x80004005);
inline constexpr HRESULT E_INVALIDARG = failure(0x80070057);
inline constexpr HRESULT E_OUTOFMEMORY = failure(0x8007000E);
inline constexpr HRESULT D3DERR_UNSUPPORTEDCOLOROPERATION = failure(0x88760819);
inline constexpr HRESULT D3DERR_OUTOFVIDEOMEMORY = failure(0x8876017C);
inline constexpr HRESULT D3DERR_NOTFOUND = failure(0x88760866);
inline constexpr HRESULT D3DERR_DEVICELOST = failure(0x88760868);
inline constexpr HRESULT D3DERR_DEVICENOTRESET = failure(0x88760869);
inline constexpr HRESULT D3DERR_NOTAVAILABLE = failure(0x8876086A);
inline constexpr HRESULT D3DERR_INVALIDCALL = failure(0x8876086C);
inline constexpr HRESULT D3DERR_DRIVERINTERNALERROR = failure(0x88760827);
inline constexpr HRESULT D3DXERR_INVALIDDATA = failure(0x88760B59);

// 0xAARRGGBB; in memory the bytes blue, green, red, alpha.
using D3DCOLOR = DWORD;

constexpr D3DCOLOR D3DCOLOR_ARGB(int a, int r, int g, int b) {
    return static_cast<D3DCOLOR>(a & 0xFF) << 24 | static_cast<D3DCOLOR>(r & 0xFF) << 16 |
           static_cast<D3DCOLOR>(g & 0xFF) << 8 | static_cast<D3DCOLOR>(b & 0xFF);
}

struct D3DCOLORVALUE {
    float r, g, b, a;
};

struct D3DVECTOR {
    float x, y, z;
};

// Points are rows: point * matrix, m[3] holds the translation.
struct D3DMATRIX {
    float m[4][4];
};

struct D3DRECT {
    LONG x1, y1, x2, y2;
};

struct D3DVIEWPORT9 {
    DWORD X, Y, Width, Height; // from the top-left corner of the render target
    float MinZ, MaxZ;
};

struct D3DMATERIAL9 {
    D3DCOLORVALUE Diffuse, Ambient, Specular, Emissive;
    float Power;
};

enum D3DLIGHTTYPE : DWORD { D3DLIGHT_POINT = 1, D3DLIGHT_SPOT = 2, D3DLIGHT_DIRECTIONAL = 3 };

struct D3DLIGHT9 {
    D3DLIGHTTYPE Type;
    D3DCOLORVALUE Diffuse, Specular, Ambient;
    D3DVECTOR Position, Direction; // in the world
    float Range, Falloff;
    float Attenuation0, Attenuation1, Attenuation2;
    float Theta, Phi; // the whole angles of the inner and the outer cone
};
