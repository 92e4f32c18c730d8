#pragma once

#include "drivers/dx8drv/DriverCaps.h"
#include "drivers/dx8drv/StateCache.h"
#include "outside/enginecore/driver/Device.h"
#include "outside/enginecore/driver/Driver.h"
#include "outside/enginecore/driver/DriverException.h"

#include <memory>

class P_D3DIndexBufferManager;
class P_D3DVertexBufferManager;
class P_D3DVideoTextures;

// The engine's driver for one adapter. The module makes one for each (`module.cpp`); the core starts it.
//
//     DriverTest.cpp    tests the adapter and links what it can do
//     D3D.cpp           the device: opening, losing and closing it
//     D3DScreen.cpp     scenes and the screen
//     D3DState.cpp      render states, which reach the device only when they change
//     D3DMap.cpp        textures, also those that are drawn on
//     D3DMaterial.cpp   shaders and passes of materials
//     D3DVideo.cpp      films
//
// One thread draws. What primitives need of the driver stands under "for primitives".
class P_D3D : public P_Driver {
public:
    explicit P_D3D(unsigned adapter); // throws P_DriverException
    ~P_D3D() override;

    // The driver that was started, when it is one of these; else null.
    static P_D3D* getRunning() { return sm_running; }
    static IDirect3DDevice8* getRunningDevice() { return sm_running ? sm_running->m_device : nullptr; }
    static IDirect3D8* m_direct3D; // while the module is attached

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
    void applyD3DStateInfo() {} // nothing waits: states go to the device at once
    void resetD3DStateInfo();   // nothing is known of the device's state any more
    bool validateDevice(unsigned& passes);
    void unbindTextures();

    // Throws P_DriverException_DirectDrawError with what was tried and why it failed.
    [[noreturn]] static void fail(const char* context, HRESULT result);
    static void check(const char* context, HRESULT result) {
        if (FAILED(result)) fail(context, result);
    }
    // A row of the engine's matrix is a row here; the last column is 0, 0, 0, 1.
    static D3DMATRIX convertMatrix(const M_Matrix4x3& matrix);

    // What the engine calls.
    int getAPI_ID() const override { return 1; }
    void resetDriver() override;
    std::unique_ptr<P_OutputPrimitive> createOutputPrimitive() override;
    void DRV_init(const P_HWAccelerationLevel& level) override;
    void DRV_deinit() override;
    void DRV_setFullscreen() override;
    void DRV_setWindow() override;
    void DRV_freeMode() override;
    void DRV_beginScene() override;
    void DRV_endScene() override;
    void DRV_swapBuffer(const P_Rectangle& area) override;
    void DRV_clearBuffer(const G_Color& color, const P_Rectangle& area, ClearMode mode) override;
    void DRV_getScreen(G_Image& image, const P_Rectangle& area) override;
    void DRV_getBackBuffer(G_Image& image, const P_Rectangle& area) override;
    void DRV_setViewport(const P_Rectangle& area, float nearDepth, float farDepth) override;
    void DRV_setFillMode(bool solid) override;
    void DRV_setGamma(float gamma) override;
    void DRV_setViewMatrix(const M_Matrix4x3& view) override;
    void DRV_setRenderTarget(P_Map* map) override;
    bool DRV_playVideo(const char* fileName, bool withSound) override;
    unsigned DRV_getAvailableTextureMemory() const override;
    void DRV_clearTextureMemory() override;
    std::unique_ptr<P_DriverMap> DRV_createDriverMap() override;
    unsigned DRV_allocateMap(P_Map& map, const G_Image* image) override;
    void DRV_deallocateMap(P_Map& map) override;
    unsigned DRV_convertToDDS(P_Map& map) override;
    void DRV_convertMap(P_Map& map, int level, const P_TextureFormat& format, const void* pixels, int pitch,
                        int width, int height) override;
    void DRV_unconvertMap(P_Map& map, int level, const P_TextureFormat& format, void* pixels, int pitch,
                          int width, int height) override;
    void DRV_getCompressedImage(P_Map& map, G_Image& image) override;
    void DRV_addToTextureMemory(P_Map& map) override;
    std::unique_ptr<P_DeviceMaterialInfo> DRV_createDeviceMaterialInfo(P_MaterialInfo& info) override;
    std::unique_ptr<P_Shader> DRV_createVertexShader(const char* text, const P_VertexFormat& format) override;
    std::unique_ptr<P_Shader> DRV_createPixelShader(const char* text) override;

private:
    void testAdapter();
    bool testLevel(const D3DCAPS8& d3d, const char* name, int HWAccelerationID, bool transforms, bool pure);

    void open(const char* createContext);
    void initDevice(); // after it was made, and after each reset
    void freeDeviceResources();
    void resetDevice();
    bool isLost() const { return m_device->TestCooperativeLevel() != D3D_OK; }
    const P_DisplayMode& getDisplayMode() const { return *getScreenMode().mode; }
    D3DPOOL getTexturePool() const;
    void createRenderTarget(P_Map& map);

    bool playFilm(const char* fileName, bool withSound);
    void showFrame(int width, int height);
    void setFilmStates();

    static P_D3D* sm_running;

    const unsigned m_adapter;
    bool m_linked = false;
    bool m_inScene = false, m_hasResources = false;
    IDirect3DDevice8* m_device = nullptr;
    IDirect3DSurface8* m_depthSurface = nullptr;
    D3DPRESENT_PARAMETERS m_parameters{};
    int m_levelID = 0;
    const P_D3DDriverCaps* m_d3dCaps = nullptr; // of the level that was started
    P_Map* m_renderTarget = nullptr;            // null for the screen
    P_D3DStateCache m_states;
    std::unique_ptr<P_D3DVertexBufferManager> m_vertexBuffers;
    std::unique_ptr<P_D3DIndexBufferManager> m_indexBuffers;
    std::unique_ptr<P_D3DVideoTextures> m_filmTextures; // while one plays
};

// Tells the log in which operation something failed, and lets the error go on.
template <class OPERATION> auto P_reportFailure(const char* name, OPERATION operation) {
    try {
        return operation();
    } catch (R_Exception* error) {
        P_Device::verbose((name + std::string(error->getErrorMessage()) + "\n").c_str());
        throw;
    }
}
