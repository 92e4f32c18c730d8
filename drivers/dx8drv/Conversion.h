#pragma once

#include "outside/mathgfx/Color.h"
#include "outside/maths/Matrix4.h"
#include "platform/direct3d/Direct3D8.h"

#include <bit>

// From the engine's values to those of the device.

// From channels of 0 to 255.
inline D3DCOLORVALUE P_toColorValue(const G_FColor& color) {
    return {color.r / 255, color.g / 255, color.b / 255, color.a / 255};
}
inline D3DCOLOR P_toD3DColor(const G_FColor& color) {
    const G_Color bytes(color);
    return D3DCOLOR_ARGB(255, bytes.r, bytes.g, bytes.b);
}
inline D3DVECTOR P_toD3DVector(const M_Vector3& vector) { return {vector.x, vector.y, vector.z}; }
inline D3DMATRIX P_toD3DMatrix(const M_Matrix4& matrix) { return std::bit_cast<D3DMATRIX>(matrix); }
// Some render states hold the bits of a number.
inline DWORD P_toBits(float value) { return std::bit_cast<DWORD>(value); }
