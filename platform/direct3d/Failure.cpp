/*
 * Turns results into text that a person can read. fail remembers a result with its reason for the
 * calling thread, refuse and checkGl go through it, and DXGetErrorDescription9 later adds the
 * reason to the general sentence. Success does not clear the reason; it stays until the next fail
 * on that thread.
 */
#include "platform/direct3d/Failure.h"

#include "platform/direct3d/Utilities.h"

#include <epoxy/gl.h>

namespace direct3d {

namespace {

struct Reason {
    HRESULT result = D3D_OK;
    std::string text;
};
thread_local Reason lastReason;

const char* sentence(HRESULT result) {
    switch (result) {
    case D3D_OK:
        return "No error occurred";
    case E_FAIL:
        return "An undetermined error occurred";
    case E_INVALIDARG:
        return "An argument is invalid";
    case E_OUTOFMEMORY:
        return "Out of memory";
    case D3DERR_OUTOFVIDEOMEMORY:
        return "Out of video memory";
    case D3DERR_NOTFOUND:
        return "The requested item was not found";
    case D3DERR_DEVICELOST:
        return "The device is lost and cannot be reset yet";
    case D3DERR_DEVICENOTRESET:
        return "The device was lost and can be reset now";
    case D3DERR_NOTAVAILABLE:
        return "The device does not support this";
    case D3DERR_INVALIDCALL:
        return "Invalid call";
    case D3DERR_DRIVERINTERNALERROR:
        return "Internal driver error";
    case D3DERR_UNSUPPORTEDCOLOROPERATION:
        return "The device does not support this colour operation";
    case D3DXERR_INVALIDDATA:
        return "The data is invalid";
    default:
        return nullptr;
    }
}

} // namespace

HRESULT fail(HRESULT result, std::string reason) {
    lastReason = {result, std::move(reason)};
    return result;
}

HRESULT refuse(std::string reason) { return fail(D3DERR_INVALIDCALL, std::move(reason)); }

// glGetError returns and clears one error at a time, so the loop empties the rest; a leftover
// would be blamed on the next operation checked. Needs a current OpenGL context. Errors of earlier
// unchecked calls are reported under this operation too.
HRESULT checkGl(const char* operation) {
    GLenum error = glGetError();
    if (error == GL_NO_ERROR) return D3D_OK;
    while (glGetError() != GL_NO_ERROR) {
        // Later errors are mostly the consequence of the first.
    }
    if (error == GL_OUT_OF_MEMORY) return fail(D3DERR_OUTOFVIDEOMEMORY, operation);
    const char* name = error == GL_INVALID_ENUM                    ? "invalid enumeration"
                       : error == GL_INVALID_VALUE                 ? "invalid value"
                       : error == GL_INVALID_OPERATION             ? "invalid operation"
                       : error == GL_INVALID_FRAMEBUFFER_OPERATION ? "invalid framebuffer"
                                                                   : "unknown error";
    return fail(D3DERR_DRIVERINTERNALERROR, std::string("OpenGL reports an ") + name + " in " + operation);
}

} // namespace direct3d

// The text belongs to the thread and holds until its next call with a known result. After
// refuse("there is no such adapter"), D3DERR_INVALIDCALL gives "Invalid call: there is no such
// adapter".
const char* DXGetErrorDescription9(HRESULT result) {
    thread_local std::string description;
    const char* known = direct3d::sentence(result);
    if (!known) return "n/a";
    description = known;
    // A reason recorded with another result does not belong to this one and is left out.
    if (direct3d::lastReason.result == result && !direct3d::lastReason.text.empty()) {
        description += ": " + direct3d::lastReason.text;
    }
    return description.c_str();
}
