/*
 * Keeps the state that drivers share and passes the work on to the DRV_ functions that they
 * override. One static pointer names the running driver and returns to coreDriver when that one
 * stops. The usual path is init, then setWindowMode or setFullscreenMode, then beginScene,
 * drawing, endScene and swapScreen for a frame. Setting a mode and stopping both go through
 * freeMode, which takes the device parts from maps, shaders, buffers and output primitives before
 * the mode itself goes.
 */
#include "outside/enginecore/driver/Driver.h"

#include "bedrock/System.h"
#include "outside/enginecore/driver/CPUDriver.h"
#include "outside/enginecore/driver/Device.h"
#include "outside/enginecore/driver/DriverException.h"
#include "outside/enginecore/geometry/Buffer.h"
#include "outside/enginecore/geometry/PrimitiveInstance.h"
#include "outside/enginecore/materials/Map.h"
#include "outside/enginecore/materials/MaterialInfo.h"
#include "outside/enginecore/materials/Shader.h"

#include <algorithm>
#include <utility>

// Serves while no other is started.
static P_DriverCaps coreCaps;
static P_Driver coreDriver;
P_Driver* P_Driver::m_initializedDriver = &coreDriver;

P_DriverCaps& P_Driver::accessCoreDriverCaps() { return coreCaps; }

P_Driver::P_Driver() : m_caps(&coreCaps) {}

// By now virtual calls reach this class's own empty DRV_ functions, so a derived driver whose
// DRV_deinit must run has to be stopped before its own destructor ends. The last step keeps the
// device from deleting this driver again.
P_Driver::~P_Driver() {
    deinit();
    P_PrimitiveInstance::freeDeviceParts(this);
    if (P_Device* const device = getDevice()) std::erase(device->m_drivers, this);
}

P_Device* P_Driver::getDevice() { return P_Device::getInstance(); }

void P_Driver::linkHWAccelerationLevel(const char* name, int HWAccelerationID,
                                       std::unique_ptr<P_DriverCaps> caps) {
    m_levels.push_back(std::make_unique<P_HWAccelerationLevel>(
        P_HWAccelerationLevel{name, HWAccelerationID, std::move(caps)}));
}

// Without a device the driver is described but stands in no list, and nobody here takes ownership
// of it.
void P_Driver::linkDriver(const char* name, const char* description, const char* driverFile,
                          const char* version, int DriverID) {
    m_name = name;
    m_description = description;
    m_driverFile = driverFile;
    m_version = version;
    m_id = DriverID;
    if (P_Device* const device = getDevice()) device->m_drivers.push_back(this);
}

const P_HWAccelerationLevel* P_Driver::getFirstHWAccelerationLevel() const {
    return m_levels.empty() ? nullptr : m_levels.front().get();
}

// Looks for the level's predecessor position, so the last level, an unknown one and null all give
// null.
const P_HWAccelerationLevel* P_Driver::getNextHWAccelerationLevel(const P_HWAccelerationLevel* level) const {
    for (std::size_t i = 1; i < m_levels.size(); ++i)
        if (m_levels[i - 1].get() == level) return m_levels[i].get();
    return nullptr;
}

// --- starting and stopping it

void P_Driver::init(const P_HWAccelerationLevel* level) {
    // The old driver stops first, even if it is this one. From then on the core's driver is in
    // place, and it stays there if DRV_init throws, because the pointer is set last.
    m_initializedDriver->stop();
    // Searches from the fastest level down. With software, hardware and pure levels linked in that
    // order it takes hardware; if all are pure, the line after the loop takes the fastest.
    for (auto i = m_levels.rbegin(); !level && i != m_levels.rend(); ++i)
        if (!(*i)->caps->pureDevice) level = i->get();
    if (!level && !m_levels.empty()) level = m_levels.back().get();

    if (level) {
        DRV_init(*level);
        m_caps = level->caps.get();
    }
    m_frameTimer.reset();
    m_initializedDriver = this;
}

void P_Driver::deinit() {
    if (this == m_initializedDriver && this != &coreDriver) stop();
}

// A driver that stops is done with, also when something fails on the way.
template <class Step> static void tryTo(Step step) {
    try {
        step();
    } catch (R_Exception* error) {
        P_Device::verbose(R_STR("P_Driver: %s\n", error->getErrorMessage()));
    }
}

// The core's driver as well: what it made of materials is no use to the next one.
void P_Driver::stop() {
    freeMode();
    P_MaterialInfo::freeDeviceParts();
    m_initializedDriver = &coreDriver;
    if (this == &coreDriver) return;
    P_CPUDriver* const cpuDriver = P_CPUDriver::m_initializedCPUDriver;
    if (cpuDriver->getAPI_ID()) cpuDriver->deinit(); // its meshes are drawn by no other
    m_caps = &coreCaps;
    tryTo([&] { DRV_deinit(); });
}

// --- the screen

void P_Driver::setWindowMode(void* window, int width, int height, int multiSample) {
    ScreenMode screen;
    screen.mode = m_caps->windowMode.get();
    screen.window = window;
    screen.width = width;
    screen.height = height;
    screen.multiSample = multiSample;
    setMode(screen, &P_Driver::DRV_setWindow);
}

void P_Driver::setFullscreenMode(const ScreenMode& mode) {
    // The copy is needed: setMode clears m_screen, and the caller may have passed that very record
    // from getScreenMode().
    ScreenMode screen = mode;
    if (!screen.window) screen.window = m_screen.window;
    setMode(screen, &P_Driver::DRV_setFullscreen);
}

// Open points to a virtual function, so the call reaches the driver's override. The screen is
// stored before it because the override reads getScreenMode(), and after freeMode, which resets
// it. On failure the defaults return and m_hasMode stays false.
void P_Driver::setMode(ScreenMode screen, void (P_Driver::*open)()) {
    if (this != m_initializedDriver)
        R_throw<P_DriverException_Failed>("P_Driver::init() has to be called before the screen is set");
    screen.width = std::max(screen.width, 1); // a window may be closed up
    screen.height = std::max(screen.height, 1);
    freeMode();
    setScreen(screen);
    try {
        (this->*open)();
    } catch (R_Exception*) {
        setScreen({});
        throw;
    }
    m_hasMode = true;
    P_Map::restoreDeviceParts();
}

void P_Driver::setScreen(const ScreenMode& screen) {
    m_screen = screen;
    m_width = screen.width;
    m_height = screen.height;
    m_viewport = {0, 0, m_width, m_height};
}

void P_Driver::restoreDisplayMode() { freeMode(); }

// Also runs when no mode is set, as materials and buffers may hold parts even then. The flag is
// cleared before DRV_freeMode, so a failure there does not lead to a second call.
void P_Driver::freeMode() {
    tryTo([&] { endScene(); });
    P_OutputPrimitive::forgetCurrentMaterial();
    for (P_OutputPrimitive* output = P_OutputPrimitive::getFirstOutputPrimitive(); output;
         output = output->getNextOutputPrimitive())
        output->recycle();
    for (P_Buffer* buffer = P_Buffer::getFirstBuffer(); buffer; buffer = buffer->getNextBuffer())
        buffer->invalidateDeviceDependent();
    P_ShaderText::freeDeviceParts();
    P_Map::freeDeviceParts();

    if (std::exchange(m_hasMode, false)) tryTo([&] { DRV_freeMode(); });
    setScreen({});
}

void P_Driver::setGamma(float gamma) { DRV_setGamma(gamma); }

// --- a frame

// Effects that begin with the next level would be over before they are seen.
void P_Driver::beginFrameTimeAnew() {
    // The second sample follows at once, so the long pause lies before the first and next to
    // nothing lies between the two.
    m_frameTimer.sample();
    m_frameTimer.sample();
}

// A second call within a scene does nothing. If DRV_beginScene throws, the flag stays false and
// endScene has nothing to end.
void P_Driver::beginScene() {
    if (m_insideScene) return;
    constexpr double longestPause = 0.5; // in seconds; whoever plays takes less between two frames
    if (m_frameTimer.getAge() - m_frameTimer.getSampledAge() > longestPause) beginFrameTimeAnew();
    DRV_beginScene();
    m_insideScene = true;
}

void P_Driver::endScene() {
    if (std::exchange(m_insideScene, false)) DRV_endScene();
}

// Takes the size from m_screen, since m_width and m_height may be those of a render target.
void P_Driver::swapScreen() {
    DRV_swapBuffer({0, 0, m_screen.width, m_screen.height});
    m_frameTimer.sample();
}

bool P_Driver::playVideo(const char* fileName, bool withSound) {
    const bool played = DRV_playVideo(fileName, withSound);
    beginFrameTimeAnew();
    return played;
}

void P_Driver::clear(const G_Color& color, ClearMode mode) { DRV_clearBuffer(color, m_viewport, mode); }

void P_Driver::setViewport(const P_Rectangle& viewport, float nearDepth, float farDepth) {
    m_viewport = viewport;
    DRV_setViewport(viewport, nearDepth, farDepth);
}

void P_Driver::setSolidFill(bool solid) { DRV_setFillMode(solid); }

// Resets the viewport to the whole target and depths 0 to 1, so a smaller one must be set
// afterwards. A 256 by 256 map on an 800 by 600 screen gives 256 by 256; null brings back 800 by
// 600 from m_screen.
void P_Driver::setRenderTarget(P_Map* map) {
    DRV_setRenderTarget(map);
    m_width = map ? map->getWidth() : m_screen.width;
    m_height = map ? map->getHeight() : m_screen.height;
    setViewport({0, 0, m_width, m_height});
}

// --- what does nothing

std::unique_ptr<P_OutputPrimitive> P_Driver::createOutputPrimitive() {
    return std::make_unique<P_OutputPrimitive>();
}

void P_Driver::DRV_getScreen(G_Image& image, const P_Rectangle& area) {
    image = G_Image(area.width, area.height);
}
void P_Driver::DRV_getBackBuffer(G_Image& image, const P_Rectangle& area) {
    image = G_Image(area.width, area.height);
}

std::unique_ptr<P_DriverMap> P_Driver::DRV_createDriverMap() { return std::make_unique<P_DriverMap>(); }

// The header is read only once the image is known to be DDS.
bool P_Driver::DRV_isDDSTextureCubeMap(const G_Image& image) const {
    return image.isDdsFormat() && image.getDdsHeader()->cube;
}

std::unique_ptr<P_DeviceMaterialInfo> P_Driver::DRV_createDeviceMaterialInfo(P_MaterialInfo&) {
    return std::make_unique<P_DeviceMaterialInfo>();
}

// Null means that there is no shader, so callers have to allow for it.
std::unique_ptr<P_Shader> P_Driver::DRV_createVertexShader(const char*, const P_VertexFormat&) {
    return nullptr;
}
std::unique_ptr<P_Shader> P_Driver::DRV_createPixelShader(const char*) { return nullptr; }
