#pragma once

#include "platform/mfc/String.h"

class CWinApp;
class P_CPUDriver;
class P_Driver;
struct P_HWAccelerationLevel;

namespace Q7T {

// How the preview is drawn. The names outlive the program, the objects belong to the engine's device.
struct Settings {
    P_Driver* driver = nullptr;
    P_CPUDriver* cpuDriver = nullptr;
    const P_HWAccelerationLevel* hwLevel = nullptr;
    CString driverName, cpuDriverName, hwLevelName;
    int screenWidth = 640, screenHeight = 480, screenDepth = 16;
    int screenBuffering = 3; // 1 to 3: single, double and triple

    void load(CWinApp& app);
    void save(CWinApp& app) const;
};

} // namespace Q7T
