/*
 * Stands in for a real graphics driver by appending a line to recorder::calls for starts, windows,
 * modes and scenes. The methods that create parts hand out objects whose lifetime is counted in
 * heldCount instead. Refusals are thrown before anything is recorded, so a refused request leaves
 * no line. P_attachDriver creates both drivers, and their constructors announce themselves through
 * the link calls.
 */
#include "bedrock/System.h"
#include "outside/enginecore/driver/DriverException.h"
#include "outside/enginecore/materials/Map.h"
#include "outside/enginecore/materials/MaterialInfo.h"
#include "outside/enginecore/materials/Shader.h"
#include "outside/enginecore/scene/tests/Recorder.h"
#include "outside/enginecore/tests/driver/RecordingDriver.h"

#include <cstdlib>
#include <utility>

namespace {

int heldCount = 0;

// Its lifetime is what gets counted. Copying is barred because a copy would skip the increment and
// still be subtracted when it is destroyed.
struct Held {
    Held() { ++heldCount; }
    ~Held() { --heldCount; }
    Held(const Held&) = delete;
    Held& operator=(const Held&) = delete;
};

// The parts are deleted through a pointer to Base, so Base needs a virtual destructor for the
// count to fall again.
template <class Base> struct HeldPart : Base { Held held; };

class VertexBuffer : public P_VertexBuffer {
public:
    bool isDeviceDependentValidated() const override { return m_copy != nullptr; }

protected:
    void allocDeviceDependent() override { m_copy = std::make_unique<Held>(); }
    void deallocDeviceDependent() override { m_copy.reset(); }

private:
    std::unique_ptr<Held> m_copy;
};

void record(std::string call) { recorder::calls.push_back(std::move(call)); }

class Output : public recorder::Output {
public:
    void render(const std::vector<unsigned>* triangles) override {
        // The base must render first: the constants are added to the last entry of the list, and
        // back() needs one to be there. Each x is cut to a whole number, so 2.7 shows as " c2".
        recorder::Output::render(triangles);
        P_PrimitiveInstance& instance = *getPrimitiveInstance();
        for (int i = 0; i < instance.getPixelShaderConstantCount(); ++i)
            recorder::calls.back() += " c" + std::to_string(int(instance.getPixelShaderConstants()[i].x));
    }
};

class Driver : public RecordingDriver {
public:
    Driver() {
        for (const char* const name : {"slow", "fast", "pure"}) {
            auto caps = std::make_unique<P_DriverCaps>();
            caps->pureDevice = std::string(name) == "pure";
            caps->maximumTextureWidth = caps->maximumTextureHeight = 1024;
            // The code of the first letter serves as the level's number and keeps the levels
            // apart: 115 for 's', 102 for 'f', 112 for 'p'.
            linkHWAccelerationLevel(name, int(name[0]), std::move(caps));
        }
        linkDriver("Recorder", "writes down what it is asked to do", "recorder", "1.0", 1);
    }

    // Leaves an empty list behind, so the next call returns just what was recorded since this one.
    std::vector<std::string> takeCalls() override { return std::exchange(recorder::calls, {}); }
    int getHeldCount() const override { return heldCount; }

    int getAPI_ID() const override { return 1; }
    std::unique_ptr<P_OutputPrimitive> createOutputPrimitive() override { return std::make_unique<Output>(); }
    void DRV_init(const P_HWAccelerationLevel& level) override {
        if (level.caps->pureDevice) R_throw<P_DriverException_Failed>("there is no such device");
        record("start " + level.name);
    }
    void DRV_deinit() override { record("stop"); }
    void DRV_setWindow() override {
        if (getWidth() > 4096) R_throw<P_DriverException_OutOfVideoMemory>("the window is too large");
        record("window " + std::to_string(getWidth()) + " x " + std::to_string(getHeight()));
    }
    void DRV_freeMode() override { record("no window"); }
    void DRV_beginScene() override { record("begin"); }
    void DRV_endScene() override { record("end"); }
    void DRV_swapBuffer(const P_Rectangle&) override { record("swap"); }

    std::unique_ptr<P_DriverMap> DRV_createDriverMap() override {
        return std::make_unique<HeldPart<P_DriverMap>>();
    }
    unsigned DRV_allocateMap(P_Map& map, const G_Image* image) override {
        if (map.getKind() == P_Map::CUBE) R_throw<P_DriverException_Failed>("there are no cube maps");
        // Four bytes a pixel: 64 x 32 gives 8192. Without an image the map counts as 0 bytes.
        return image ? image->getWidth() * image->getHeight() * 4 : 0;
    }
    unsigned DRV_convertToDDS(P_Map& map) override {
        // The exchange sets the flag and yields its old value. A plain map of 8192 bytes returns
        // 1024 the first time and 0 from then on.
        return std::exchange(map.m_device.compressed, true) ? 0 : map.m_device.bytes / 8;
    }
    std::unique_ptr<P_DeviceMaterialInfo> DRV_createDeviceMaterialInfo(P_MaterialInfo&) override {
        return std::make_unique<HeldPart<P_DeviceMaterialInfo>>();
    }
    std::unique_ptr<P_Shader> DRV_createPixelShader(const char* text) override {
        if (!std::string(text).starts_with("ps"))
            R_throw<P_DriverException_Failed>("this is no pixel shader");
        return std::make_unique<HeldPart<P_Shader>>();
    }
};

class CPUDriver : public recorder::CPUDriver {
public:
    CPUDriver() {
        linkCPUDriver("Recorder", 1, 1);
        initialize();
    }
    ~CPUDriver() override { deinitialize(); }

    std::unique_ptr<P_VertexBuffer> createVertexBuffer() override { return std::make_unique<VertexBuffer>(); }
};

} // namespace

extern "C" bool P_attachDriver() {
    new Driver;
    new CPUDriver;
    // The variable's presence decides, whatever its value. Both drivers have been created by then,
    // also when the answer is false.
    return !std::getenv("RECORDER_FINDS_NOTHING");
}

extern "C" void P_detachDriver() { Sys->verbose("The recorder is detached\n"); }
