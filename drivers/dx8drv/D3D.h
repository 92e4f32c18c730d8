#pragma once

#include "drivers/dx8drv/DriverCaps.h"
#include "outside/enginecore/driver/Driver.h"

#include <memory>

class P_D3DIndexBufferManager;
class P_D3DVertexBufferManager;

// The engine's driver for one adapter. The module makes one for each (`Module.cpp`); the core starts it.
//
//     DriverTest.cpp    tests the adapter and links what it can do
//     D3D.cpp           the device: opening, losing and closing it, scenes, the screen
//     D3DState.cpp      render states, which reach the device only when they change
//     D3DMap.cpp        textures
//     D3DVideo.cpp      films
//
// One thread draws. What primitives need of the driver stands under "for primitives".
class P_D3D : public P_Driver {
public:
    explicit P_D3D(unsigned adapter); // throws P_DriverException
    ~P_D3D() override;

    // The driver that was started, when it is one of these; else null.
    static P_D3D* getRunning();

    bool isLinked() const { return m_linked; } // the core owns it then

    // --- for primitives
    IDirect3DDevice8* getDirect3DDevice() const { return m_device; } // null without a mode
    const P_D3DDriverCaps& getD3DCaps() const { return *m_d3dCaps; }
    P_D3DVertexBufferManager& getVertexBufferManager() const { return *m_vertexBuffers; }
    P_D3DIndexBufferManager& getIndexBufferManager() const { return *m_indexBuffers; }

    // Each reaches the device only when it changes something. False when the device refuses.
    bool setRenderState(unsigned state, unsigned value) override;
    bool setTextureStageState(int stage, unsigned state, unsigned value) override;
    bool setVertexShader(unsigned shaderOrFormat);
    bool setPixelShader(unsigned shader);
    bool setTransform(unsigned transform, const D3DMATRIX& matrix); // always reaches it
    void applyD3DStateInfo() {}
    void resetD3DStateInfo(); // nothing is known of the device's state any more
    bool validateDevice(unsigned& passes);

    // Throws P_DriverException_DirectDrawError with what was tried and why it failed.
    [[noreturn]] static void fail(const char* context, HRESULT result);
    static void check(const char* context, HRESULT result) {
        if (FAILED(result)) fail(context, result);
    }
    // A row of the engine's matrix is a row here; the last column is 0, 0, 0, 1.
    static D3DMATRIX convertMatrix(const M_Matrix4x3& matrix);

    int getAPI_ID() const override { return 1; }

private:
    unsigned m_adapter;
    bool m_linked = false;
    IDirect3DDevice8* m_device = nullptr;
    const P_D3DDriverCaps* m_d3dCaps = nullptr; // of the level that was started
    std::unique_ptr<P_D3DVertexBufferManager> m_vertexBuffers;
    std::unique_ptr<P_D3DIndexBufferManager> m_indexBuffers;
};
