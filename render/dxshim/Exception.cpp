/*
 * Joins what failed with Direct3D's text for the result.
 */
#include "render/dxshim/Exception.h"

#include "platform/direct3d/Utilities.h"

D::Exception_D3DError::Exception_D3DError(const char* what, HRESULT result) {
    setError("%s - %s", what, DXGetErrorDescription9(result));
}
