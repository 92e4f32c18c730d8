#pragma once

#include "bedrock/Timer.h"
#include "outside/enginecore/driver/DriverCaps.h"
#include "outside/enginecore/driver/Rectangle.h"
#include "outside/mathgfx/Color.h"
#include "outside/maths/Matrix4x3.h"

#include <limits>
#include <memory>
#include <string>
#include <vector>

class G_Image;
class P_Device;
class P_DeviceMaterialInfo;
class P_DriverMap;
class P_Map;
class P_MaterialInfo;
class P_OutputPrimitive;
class P_Shader;
class P_VertexFormat;

// One way in which a driver can use its adapter.
struct P_HWAccelerationLevel {
    std::string name;
    int id;
    std::unique_ptr<P_DriverCaps> caps;
};

// Draws on one adapter.
//
// Programs call the functions of the first half, which keep the state. Drivers override those that begin with
// DRV_; what they leave out does nothing. So the class itself is the driver that draws nothing: one lives in
// the core and serves until another is started, and levels, models and materials load with it.
class P_Driver {
public:
    enum ClearMode { CLEAR_NOTHING, CLEAR_DEPTH, CLEAR_TARGET, CLEAR_ALL };

    struct ScreenMode {
        const P_DisplayMode* mode = nullptr;
        void* window = nullptr;
        int width = 640, height = 480; // of the picture, whatever the screen has
        int buffers = 2;               // 1 to 3: single, double and triple buffering
        int refreshRate = P_DisplayMode::REFRESHRATE_DEFAULT;
        int multiSample = P_DisplayMode::MULTISAMPLE_NONE;
    };

    P_Driver();
    virtual ~P_Driver();
    P_Driver(const P_Driver&) = delete;
    P_Driver& operator=(const P_Driver&) = delete;

    // The driver that was started last. Never null.
    static P_Driver* m_initializedDriver;
    static P_Device* getDevice(); // null while there is none

    // --- choosing it
    const char* getName() const { return m_name.c_str(); }
    const char* getDescription() const { return m_description.c_str(); }
    const char* getDriverFile() const { return m_driverFile.c_str(); }
    const char* getVersion() const { return m_version.c_str(); }
    int getDriverID() const { return m_id; }
    const P_HWAccelerationLevel* getFirstHWAccelerationLevel() const;
    const P_HWAccelerationLevel* getNextHWAccelerationLevel(const P_HWAccelerationLevel* level) const;

    // --- starting and stopping it
    // Stops the one that runs. Without a level it takes its fastest that can fall back on software.
    void init(const P_HWAccelerationLevel* level = nullptr);
    // Frees what maps, materials, buffers and output primitives hold in the device; they themselves stay and
    // serve the next driver. For the core's own driver it does nothing.
    void deinit();
    // What it can do at the level that it was started at.
    const P_DriverCaps& getDriverCaps() const { return *m_caps; }
    // For tests and programs that only prepare data: what the core's own driver answers.
    static P_DriverCaps& accessCoreDriverCaps();

    // --- the screen
    // After init(), and again when the window's size changes. Throws P_DriverException and then has no mode.
    void setWindowMode(void* window, int width, int height, int multiSample);
    // With one of the modes in getDriverCaps(). The window fills the screen until the next setWindowMode;
    // null stands for the one that the driver draws in now.
    void setFullscreenMode(const ScreenMode& mode);
    void restoreDisplayMode();
    bool hasMode() const { return m_hasMode; }
    const ScreenMode& getScreenMode() const { return m_screen; }
    int getWidth() const { return m_width; } // of the screen, or of the render target
    int getHeight() const { return m_height; }
    void setGamma(float gamma);

    // Wishes for the next mode that is set.
    bool m_bVerticalSync = false, m_bWBuffer = false, m_bLockableBackBuffer = false;
    int m_iDriverMode = 0; // below 3 colours are dithered

    // --- a frame
    void beginScene();
    void endScene();
    bool isInsideScene() const { return m_insideScene; }
    void swapScreen(); // shows the frame and samples the frame timer
    // A level that loads between two frames, or a film, is none of its time.
    const R_Timer& getFrameTimer() const { return m_frameTimer; }
    R_Timer& accessFrameTimer() { return m_frameTimer; }
    void clear(const G_Color& color, ClearMode mode); // within the viewport
    void setViewport(const P_Rectangle& viewport, float nearDepth = 0, float farDepth = 1);
    const P_Rectangle& getViewport() const { return m_viewport; }
    void setSolidFill(bool solid);    // else wires
    void setRenderTarget(P_Map* map); // null for the screen
    void setViewMatrix(const M_Matrix4x3& view) { DRV_setViewMatrix(view); }
    void getScreen(G_Image& image) { DRV_getScreen(image, {0, 0, m_screen.width, m_screen.height}); }
    void getBackBuffer(G_Image& image) { DRV_getBackBuffer(image, {0, 0, m_screen.width, m_screen.height}); }
    // Returns when the film has ended or the user stopped it; false when it cannot be played.
    bool playVideo(const char* fileName, bool withSound);

    // --- textures
    // Throws out what the device can load again.
    void clearTextureMemory() { DRV_clearTextureMemory(); }
    // Pixels from one plain format into another. Pitches are bytes from row to row.
    static void convertTexture(const P_TextureFormat& sourceFormat, const void* source, int sourcePitch,
                               const P_TextureFormat& targetFormat, void* target, int targetPitch, int width,
                               int height);

    // --- what drivers override
    virtual int getAPI_ID() const { return 0; } // CPU drivers with the same number, or 0, go with it
    virtual void resetDriver() {}
    // In the device's own numbers; objects that are called between materials use them.
    virtual bool setRenderState(unsigned /*state*/, unsigned /*value*/) { return true; }
    virtual bool setTextureStageState(int /*stage*/, unsigned /*state*/, unsigned /*value*/) { return true; }
    virtual std::unique_ptr<P_OutputPrimitive> createOutputPrimitive();

    // They report failures by throwing P_DriverException.
    virtual void DRV_init(const P_HWAccelerationLevel& /*level*/) {}
    virtual void DRV_deinit() {}
    virtual void DRV_setFullscreen() {} // these two read getScreenMode and the wishes
    virtual void DRV_setWindow() {}
    virtual void DRV_freeMode() {}
    virtual void DRV_beginScene() {}
    virtual void DRV_endScene() {}
    virtual void DRV_swapBuffer(const P_Rectangle& /*area*/) {}
    virtual void DRV_clearBuffer(const G_Color& /*color*/, const P_Rectangle& /*area*/, ClearMode /*mode*/) {}
    virtual void DRV_getScreen(G_Image& image, const P_Rectangle& area); // black
    virtual void DRV_getBackBuffer(G_Image& image, const P_Rectangle& area);
    virtual void DRV_setViewport(const P_Rectangle& /*area*/, float /*nearDepth*/, float /*farDepth*/) {}
    virtual void DRV_setFillMode(bool /*solid*/) {}
    virtual void DRV_setGamma(float /*gamma*/) {}
    virtual void DRV_setViewMatrix(const M_Matrix4x3& /*view*/) {}
    virtual void DRV_setRenderTarget(P_Map* /*map*/) {}
    virtual bool DRV_playVideo(const char* /*fileName*/, bool /*withSound*/) { return false; }

    // In bytes; the largest number stands for no figure.
    static constexpr unsigned UNKNOWN_MEMORY = std::numeric_limits<unsigned>::max();
    virtual unsigned DRV_getAvailableTextureMemory() const { return UNKNOWN_MEMORY; }
    virtual unsigned DRV_getAvailableVideoMemory() const { return UNKNOWN_MEMORY; }
    virtual unsigned DRV_getTotalTextureMemory() const { return UNKNOWN_MEMORY; }
    virtual unsigned DRV_getTotalVideoMemory() const { return UNKNOWN_MEMORY; }
    virtual void DRV_clearTextureMemory() {}

    // Maps. Those that answer a number give the bytes used in the device.
    virtual std::unique_ptr<P_DriverMap> DRV_createDriverMap();
    virtual unsigned DRV_allocateMap(P_Map& /*map*/, const G_Image* /*image*/) { return 0; }
    virtual void DRV_deallocateMap(P_Map& /*map*/) {}
    virtual unsigned DRV_convertToDDS(P_Map& /*map*/) { return 0; }
    virtual bool DRV_isDDSTextureCubeMap(const G_Image& image) const;
    virtual void DRV_convertMap(P_Map& /*map*/, int /*level*/, const P_TextureFormat& /*format*/,
                                const void* /*pixels*/, int /*pitch*/, int /*width*/, int /*height*/) {}
    virtual void DRV_unconvertMap(P_Map& /*map*/, int /*level*/, const P_TextureFormat& /*format*/,
                                  void* /*pixels*/, int /*pitch*/, int /*width*/, int /*height*/) {}
    virtual void DRV_getCompressedImage(P_Map& /*map*/, G_Image& /*image*/) {}
    virtual void DRV_addToTextureMemory(P_Map& /*map*/) {}
    virtual void DRV_removeFromTextureMemory(P_Map& /*map*/) {}

    // Materials.
    virtual std::unique_ptr<P_DeviceMaterialInfo> DRV_createDeviceMaterialInfo(P_MaterialInfo& info);
    virtual std::unique_ptr<P_Shader> DRV_createVertexShader(const char* text, const P_VertexFormat& format);
    virtual std::unique_ptr<P_Shader> DRV_createPixelShader(const char* text);

protected:
    // For a driver's constructor. The levels go from the slowest to the fastest; once a driver is linked, the
    // device owns it.
    void linkHWAccelerationLevel(const char* name, int HWAccelerationID, std::unique_ptr<P_DriverCaps> caps);
    void linkDriver(const char* name, const char* description, const char* driverFile, const char* version,
                    int DriverID);

private:
    void stop();
    void beginFrameTimeAnew();
    void setMode(ScreenMode screen, void (P_Driver::*open)());
    void freeMode();
    void setScreen(const ScreenMode& screen);

    std::string m_name, m_description, m_driverFile, m_version;
    int m_id = 0;
    std::vector<std::unique_ptr<P_HWAccelerationLevel>> m_levels;
    const P_DriverCaps* m_caps;
    ScreenMode m_screen;
    int m_width = m_screen.width, m_height = m_screen.height;
    P_Rectangle m_viewport{0, 0, m_width, m_height};
    R_Timer m_frameTimer;
    bool m_hasMode = false, m_insideScene = false;
};
