/*
 * Defines the exception types of the library, each of which builds its message in its constructor,
 * and the check function that turns a failed HRESULT into one of them. Constructor arguments go to
 * R_throw, which is given the type.
 */
#pragma once

#include "bedrock/Exception.h"
#include "platform/direct3d/Types.h"
#include "platform/services/DiskPath.h"

#include <string>

// What this library throws, always with R_throw.
namespace D {

// The common base: catching it takes in all the types below, and R_Exception takes them in as
// well.
class Exception : public R_Exception {};

class Exception_D3DError : public Exception {
public:
    // Sets no message, as do the other defaulted constructors below.
    Exception_D3DError() = default;
    Exception_D3DError(const char* what, HRESULT result);
};

class Exception_Direct3DInitFailed : public Exception {
public:
    Exception_Direct3DInitFailed() = default;
    explicit Exception_Direct3DInitFailed(const char* reason) {
        // The reason is an argument and not the format, so percent signs in it do no harm.
        setError("Couldn't initialize Direct3D - %s", reason);
    }
};

// Nothing is wrong: the device must be reset, see Device::reset.
class Exception_DeviceLost : public Exception {
public:
    Exception_DeviceLost() { setError("Device lost"); }
};

class Exception_ShaderAssemblyError : public Exception {
public:
    Exception_ShaderAssemblyError() = default;
    explicit Exception_ShaderAssemblyError(const char* errors) {
        // The assembler's text may run over several lines and so starts on its own.
        setError("Shader assembly error:\n%s", errors);
    }
};

class Exception_TextureImageSizesDiffer : public Exception {
public:
    Exception_TextureImageSizesDiffer() = default;
    Exception_TextureImageSizesDiffer(const std::string& colourFile, const std::string& alphaFile) {
        // The strings behind both c_str() calls last until the statement ends, long enough for
        // setError.
        setError("Texture image files \"%s\" and \"%s\" have different sizes.",
                 platform::shownName(colourFile).c_str(), platform::shownName(alphaFile).c_str());
    }
};

class Exception_IllegalTextureSize : public Exception {
public:
    Exception_IllegalTextureSize() = default;
    Exception_IllegalTextureSize(int width, int height) {
        setError("Illegal texture size %dx%d", width, height);
    }
};

class Exception_UnsupportedTextureFormat : public Exception {
public:
    Exception_UnsupportedTextureFormat() { setError("Unsupported texture format"); }
};

class Exception_VertexBufferTooBig : public Exception {
public:
    Exception_VertexBufferTooBig() = default;
    explicit Exception_VertexBufferTooBig(int vertexCount) {
        setError("Vertex buffer is too big (%d vertices)", vertexCount);
    }
};

// Throws Exception_D3DError for a result that is a failure.
inline void check(HRESULT result, const char* what) {
    // FAILED looks at the sign of the result, so success codes other than D3D_OK, such as S_FALSE,
    // pass.
    if (FAILED(result)) R_throw<Exception_D3DError>(what, result);
}

} // namespace D
