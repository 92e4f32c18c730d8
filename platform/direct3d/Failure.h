#pragma once

#include "platform/direct3d/Types.h"

#include <string>

// Inside this library: results that carry a reason for DXGetErrorDescription9.
namespace direct3d {

HRESULT fail(HRESULT result, std::string reason);
HRESULT refuse(std::string reason); // D3DERR_INVALIDCALL

// D3D_OK, or what OpenGL has objected to since the last check.
HRESULT checkGl(const char* operation);

} // namespace direct3d
