#pragma once

#include "outside/mathgfx/Color.h"
#include "outside/maths/Matrix4.h"
#include "platform/direct3d/Device.h"
#include "render/dxshim/Caps.h"
#include "render/dxshim/Exception.h"

#include <array>
#include <optional>

class G_Image;

namespace D {

class IBuffer;
class PShader;
class Texture;
class VBuffer;
class VShader;

// The rendering device. Everything that draws reaches it through getInstance(), from one thread.
//
// A frame is clearScreen, beginScene, drawing, endScene and swapScreen. When swapScreen throws
// Exception_DeviceLost, release all dynamic buffers and call reset() in later frames until it returns true.
// Other failures throw Exception_D3DError.
class Device {
public:
    Device(IDirect3DDevice9* device, const D3DPRESENT_PARAMETERS* parameters);
    ~Device();
    Device(const Device&) = delete;
    Device& operator=(const Device&) = delete;

    static Device* getInstance() { return sm_pInstance; }

    IDirect3DDevice9* getD3DDevice() const { return m_device.get(); }
    const Caps* getCaps() const { return &m_caps; }

    void beginScene();
    void endScene();
    void setViewport(int x, int y, int width, int height);
    void clearScreen(const G_Color& colour, int flags); // D3DCLEAR_*
    void swapScreen();
    void swapScreen(int width, int height); // shows the top-left part in the whole window
    bool reset();                           // false while the device is still lost
    void grabScreen(G_Image* image) const;  // the picture shown last

    // A value that is set already does not reach the device again.
    void setRenderState(D3DRENDERSTATETYPE state, DWORD value);
    void setTextureStageState(int stage, D3DTEXTURESTAGESTATETYPE type, DWORD value);
    void setSamplerState(int sampler, D3DSAMPLERSTATETYPE type, DWORD value);

    void setLocalToWorldMatrix(const M_Matrix4x3& matrix);
    void setWorldToViewMatrix(const M_Matrix4x3& matrix);
    void setProjectionMatrix(const M_Matrix4& matrix);
    void setTextureMatrix(int stage, const M_Matrix3& matrix);
    void setTextureMatrix(int stage, const M_Matrix4x3& matrix);
    void setTextureMatrix(int stage, const M_Matrix4& matrix);

    void setVBuffer(const VBuffer* buffer);
    // These take null for none; no shader is the fixed pipeline.
    void setIBuffer(const IBuffer* buffer);
    void setVShader(const VShader* shader);
    void setPShader(const PShader* shader);
    void setTexture(int stage, const Texture* texture);

    void setVShaderConstants(int firstRegister, const M_Vector4* data, int count);
    void setPShaderConstants(int firstRegister, const M_Vector4* data, int count);

    void drawPrimitive(D3DPRIMITIVETYPE type, int startVertex, int primitiveCount);
    void drawIndexedPrimitive(D3DPRIMITIVETYPE type, int baseVertexIndex, int minIndex, int vertexCount,
                              int startIndex, int primitiveCount);

private:
    void setTransform(D3DTRANSFORMSTATETYPE type, const M_Matrix4& matrix);
    void present(const RECT* source);

    static Device* sm_pInstance;

    direct3d::Pointer<IDirect3DDevice9> m_device;
    Caps m_caps;
    D3DPRESENT_PARAMETERS m_parameters;
    std::array<std::optional<DWORD>, D3DRS_SRGBWRITEENABLE + 1> m_renderStates; // as the device has them
};

} // namespace D
